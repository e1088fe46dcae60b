#include "tag_files/tag_formats.h"

#include "cseries/characters.h"
#include "cseries/text.h"

#include <cstring>

namespace vask {

namespace {

// clang-format off
constexpr int16_t tag_header_codes[] = {
    _begin_bs_array, 1,
    _2byte, 1, 1, 32, _4byte, _4byte, _4byte, _4byte, _4byte, _2byte, 1, 1, _4byte,
    _end_bs_array,
};
// clang-format on

// clang-format off
constexpr int16_t tag_file_header_codes[] = {
    _begin_bs_array, 1,
    _2byte, _2byte, 32, 64, _2byte, _2byte, _4byte, _4byte, _4byte, _4byte, 4, _4byte,
    _end_bs_array,
};
// clang-format on

// clang-format off
constexpr int16_t tag_file_entry_point_codes[] = {
    _begin_bs_array, 1,
    _4byte, 8, _4byte, 32, 64,
    _end_bs_array,
};
// clang-format on

bool is_forbidden_in_name(char character) { return std::strchr("\\/|\"<>*?:", character); }

bool separates_words(char character) { return std::strchr(" \t\n()[]{}?!:;-", character); }

} // namespace

const registered_byte_swap_definition tag_header_byte_swapping{"tag_header", sizeof(tag_header), tag_header_codes};
const registered_byte_swap_definition tag_file_header_byte_swapping{
    "tag_file_header", sizeof(tag_file_header), tag_file_header_codes};
const registered_byte_swap_definition tag_file_entry_point_byte_swapping{
    "tag_file_entry_point", sizeof(tag_file_entry_point), tag_file_entry_point_codes};

bool clean_tag_name(char *name)
{
    bool is_changed = false;
    char *end = name;
    for (const char *next = name; get_next_character(next);) {
        const int32_t length = static_cast<int32_t>(next - end);
        if (end + length - name > maximum_tag_name_length) {
            is_changed = true;
            break;
        }
        if (length == 1 && is_forbidden_in_name(*end)) {
            *end = '_';
            is_changed = true;
        }
        end += length;
    }
    while (end > name && (end[-1] == '.' || end[-1] == ' '))
        --end;
    *end = 0;
    return is_changed;
}

tag derive_subgroup_from_name(const char *name)
{
    const int32_t length = bounded_strlen(name, maximum_tag_name_length);
    char code[4] = {' ', ' ', ' ', ' '};
    int32_t word = 0;
    for (int32_t i = 0; i < length && word < 3;) {
        if (separates_words(name[i])) {
            ++i;
            continue;
        }
        // The first word fills the code, the second its last two places, the third the last one.
        constexpr int32_t first_places[] = {0, 2, 3};
        for (int32_t place = first_places[word]; i < length && !separates_words(name[i]); ++i, ++place)
            if (place < 4)
                code[place] = lowercase_character(name[i]);
        ++word;
    }
    return read_big_endian_32(code);
}

} // namespace vask
