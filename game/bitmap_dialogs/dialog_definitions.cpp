// Dialog layouts: a header, the items' definitions, and their texts one after the other. A 'ditl' tag of
// the same code holds other texts, for another language.

#include "bitmap_dialogs/open_dialogs.h"
#include "cseries/byte_swapping.h"
#include "cseries/errors.h"
#include "definitions/string_definitions.h"
#include "tag_files/tag_files.h"

#include <algorithm>

namespace vask {

namespace {

struct dialog_header { // stored
    int16_t version, control_count;
    rectangle bounds;
};
static_assert(sizeof(dialog_header) == 12);

constexpr int16_t dialog_header_codes[] = {_begin_bs_array, 1, _2byte, _2byte, _2byte, _2byte, _2byte, _2byte, _end_bs_array};
constexpr int16_t control_definition_codes[] = {
    _begin_bs_array, 1, _4byte, _2byte, _2byte, _2byte, _2byte, _2byte, _2byte, _2byte, _2byte, _2byte, _2byte, _end_bs_array};
const registered_byte_swap_definition header_byte_order("dialog header", sizeof(dialog_header), dialog_header_codes);
const registered_byte_swap_definition control_byte_order(
    "control definition", sizeof(control_definition), control_definition_codes);

// The text at the position, which moves behind it. A text without an end has the area's end.
const char *take_text(const std::vector<char> &texts, size_t &position)
{
    const char *text = texts.data() + std::min(position, texts.size() - 1);
    position = static_cast<size_t>(std::find(texts.begin() + (text - texts.data()), texts.end(), '\0') - texts.begin()) + 1;
    return text;
}

} // namespace

void load_dialog_definition(dialog *owner, tag layout, rectangle *bounds, int16_t base_item)
{
    const tag_identifier found = find_tag("bina"_tag, layout);
    if (found == no_tag_identifier) {
        log_message(__FILE__, __LINE__, "Didn't get header of dialog '%s'", tag_to_string(layout));
        return;
    }
    dialog_header header;
    if (!tag_file_read(found, 0, sizeof(header), &header)) {
        log_message(__FILE__, __LINE__, "Didn't read the version of dialog '%s'", tag_to_string(layout));
        log_tag_file(found);
        return;
    }
    byte_swap_data(header_byte_order, &header);
    if (bounds)
        *bounds = header.bounds;

    const int32_t count = header.control_count, size = get_tag_size(found);
    const int32_t text_offset =
        static_cast<int32_t>(sizeof(header) + sizeof(control_definition) * static_cast<size_t>(std::max(count, 0)));
    if (count < 0 || text_offset > size) {
        log_message(__FILE__, __LINE__, "dialog '%s' is damaged", tag_to_string(layout));
        log_tag_file(found);
        return;
    }
    std::vector<control_definition> definitions(static_cast<size_t>(count));
    std::vector<char> texts(static_cast<size_t>(size - text_offset) + 1); // ends the last one
    if (!tag_file_read(found, sizeof(header), static_cast<uint32_t>(text_offset) - sizeof(header), definitions.data()) ||
        !tag_file_read(found, static_cast<uint32_t>(text_offset), static_cast<uint32_t>(size - text_offset), texts.data()))
        return;
    byte_swap_data(control_byte_order, definitions.data(), count);

    const int16_t own_texts = load_dialog_string_list(layout);
    size_t position = 0;
    for (const control_definition &definition : definitions) {
        const char *text = take_text(texts, position);
        if (own_texts != NONE)
            text = get_string_from_list(own_texts, definition.item + base_item - 1);
        instantiate_dialog_item(owner, definition, text, base_item);
    }
}

} // namespace vask
