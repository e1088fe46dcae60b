#include "images/fonts.h"

#include "cseries/errors.h"
#include "definitions/definition_groups.h"
#include "definitions/string_definitions.h"
#include "tag_files/tag_files.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <span>

namespace vask {

namespace {

// clang-format off
constexpr int16_t character_codes[] = {
    _begin_bs_array, 1, _2byte, _2byte, _2byte, _2byte, _2byte, _2byte, 4, _end_bs_array,
};
// clang-format on

constexpr uint16_t not_cached = 65535;
constexpr font_character built_in_space = {' ', 4, 0, 0, 0, 0, not_cached, nullptr};

struct loaded_font {
    using trail_table = std::array<const font_character *, 256>;

    std::vector<uint8_t> data;
    std::vector<font_character> characters;
    std::array<std::unique_ptr<trail_table>, 256> lead_table;

    bool add(const font_character &character) // false when the code is taken
    {
        std::unique_ptr<trail_table> &trail = lead_table[character.code >> 8];
        if (!trail)
            trail = std::make_unique<trail_table>();
        const font_character *&entry = (*trail)[character.code & 255];
        if (entry)
            return false;
        entry = &character;
        return true;
    }
    const font_character *find(uint16_t code) const
    {
        const trail_table *trail = lead_table[code >> 8].get();
        return trail ? (*trail)[code & 255] : nullptr;
    }
};

bool read_font_characters(tag_identifier source, const font_definition &font, bool reads_ahead, std::vector<uint8_t> &data)
{
    return read_tag_data(source, font.characters_offset, font.characters_size, data, reads_ahead) ||
        report_error(error_file_read, __FILE__, __LINE__, "couldn't read characters from font %s.", get_tag_name(source));
}

bool postprocess_font(int16_t index, font_definition &font);

definition_group_of<font_definition, loaded_font> fonts{{.name = "font",
    .group_tag = "font"_tag,
    .version = 1,
    .maximum = 16,
    .codes = font_codes,
    .read_data = read_font_characters,
    .postprocess = postprocess_font}};

int16_t language_list = NONE; // "in#1"

bool postprocess_font(int16_t index, font_definition &font)
{
    std::fill(std::begin(font.style_indexes), std::end(font.style_indexes), int16_t{NONE});
    loaded_font &loaded = *fonts.get_run_time(index);
    const char *name = get_definition_tag_name(fonts, index);
    if (!take_definition_data(fonts, index, loaded.data))
        return false;
    if (!split_characters(loaded.data, font.character_count, loaded.characters))
        return report_error(error_data_corrupted, __FILE__, __LINE__, "the characters of font %s are damaged.", name);
    for (const font_character &character : loaded.characters)
        if (!loaded.add(character))
            log_message(__FILE__, __LINE__, "character 0x%04x appears in font %s twice", character.code, name);
    if (!loaded.find(' '))
        loaded.add(built_in_space);

    font.margin = static_cast<int16_t>((font.ascent + font.descent) / 5);
    for (int32_t style = 0; style < number_of_text_styles; ++style)
        if (font.style_fonts[style] != no_tag)
            font.style_indexes[style] = load_font(font.style_fonts[style]);
    return true;
}

} // namespace

// clang-format off
const int16_t font_codes[] = {
    _begin_bs_array, 1, _4byte, _2byte, _2byte, _2byte, _2byte, _4byte, _4byte, _4byte, _4byte, _4byte, _4byte, _4byte,
    8, 8, 4, 4, _end_bs_array,
};
// clang-format on
const registered_byte_swap_definition character_byte_order("font character", sizeof(character_header), character_codes);

size_t get_font_character_size(const character_header &header)
{
    size_t pixels = static_cast<size_t>(header.bytes_per_row) * static_cast<size_t>(header.height);
    return sizeof(character_header) + ((pixels + 1) & ~size_t{1});
}

bool split_characters(std::span<const uint8_t> data, int32_t count, std::vector<font_character> &characters)
{
    for (int32_t i = 0; i < count; ++i) {
        if (data.size() < sizeof(character_header))
            return false;
        character_header header;
        std::memcpy(&header, data.data(), sizeof header);
        byte_swap_data(character_byte_order, &header);
        if (header.bytes_per_row < 0 || header.height < 0)
            return false;
        size_t pixels = static_cast<size_t>(header.bytes_per_row) * static_cast<size_t>(header.height);
        if (sizeof header + pixels > data.size())
            return false;
        characters.push_back({header.code, header.advance, header.bytes_per_row, header.height, header.origin_x,
            header.origin_y, not_cached, data.data() + sizeof header});
        data = data.subspan(std::min(get_font_character_size(header), data.size()));
    }
    return true;
}

void initialize_bitmap_text() { allocate_definition_group(fonts); }

void initialize_bitmap_text_for_new_map()
{
    initialize_definition_group(fonts);
    language_list = load_string_list("in#1"_tag);
    set_character_layout(static_cast<int16_t>(std::clamp(std::atoi(get_language_text(character_layout_number)), 0, 5)));
}

void dispose_fonts()
{
    dispose_definition_group(fonts);
    language_list = NONE;
}

int16_t load_font(tag font) { return load_usable_definition(fonts, font); }

font_metrics get_font_metrics(int16_t font)
{
    const font_definition *definition = fonts.get_usable(font);
    return definition ? font_metrics{definition->ascent, definition->descent, definition->leading, definition->margin}
                      : font_metrics{};
}

int16_t get_font_ascent(int16_t font) { return get_font_metrics(font).ascent; }

int16_t get_font_line_height(int16_t font)
{
    font_metrics metrics = get_font_metrics(font);
    return static_cast<int16_t>(metrics.ascent + metrics.descent);
}

void adjust_font_leading(int16_t font, int16_t difference)
{
    font_definition *definition = fonts.get_for_change(font);
    if (!definition)
        return;
    definition->leading = static_cast<int16_t>(definition->leading + difference);
    for (int16_t style_font : definition->style_indexes)
        if (font_definition *style = fonts.get_for_change(style_font))
            style->leading = static_cast<int16_t>(style->leading + difference);
}

const font_character *get_font_character(int16_t font, int16_t style, uint16_t code)
{
    const font_definition *definition = fonts.get_usable(font);
    if (!definition)
        return nullptr;
    if (style >= 0 && style < number_of_text_styles && fonts.is_usable(definition->style_indexes[style]))
        font = definition->style_indexes[style];
    return fonts.get_run_time(font)->find(code);
}

const char *get_language_text(language_text text) { return get_string_from_list(language_list, text); }

int16_t get_language_code() { return static_cast<int16_t>(std::atoi(get_language_text(language_code_number))); }

const char *get_list_symbol_text() { return get_character_layout() ? "!" : "\xC3"; }

std::vector<uint8_t> encode_font(const font_source &font)
{
    std::vector<uint8_t> data(sizeof(font_definition));
    for (const font_glyph &glyph : font.glyphs) {
        character_header header = {glyph.code, glyph.advance, glyph.width, glyph.height, glyph.origin_x, glyph.origin_y, 0, 0};
        size_t start = data.size(), size = get_font_character_size(header);
        byte_swap_data(character_byte_order, &header);
        data.resize(start + size);
        std::memcpy(data.data() + start, &header, sizeof header);
        std::copy_n(glyph.pixels.begin(), std::min(glyph.pixels.size(), size - sizeof header),
            data.begin() + static_cast<ptrdiff_t>(start + sizeof header));
    }

    font_definition definition = {};
    definition.ascent = font.ascent;
    definition.descent = font.descent;
    definition.leading = font.leading;
    definition.character_count = static_cast<int32_t>(font.glyphs.size());
    definition.characters_offset = sizeof definition;
    definition.characters_size = static_cast<int32_t>(data.size() - sizeof definition);
    std::copy(std::begin(font.style_fonts), std::end(font.style_fonts), definition.style_fonts);
    byte_swap_data("font", &definition, sizeof definition, 1, font_codes);
    std::memcpy(data.data(), &definition, sizeof definition);
    return data;
}

} // namespace vask
