#include "bitmap_dialogs/string_lists.h"

#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "images/fonts.h"
#include "images/interface_definition.h"

namespace vask {

namespace {

int32_t compare_string_rows(const void *a, uint16_t, const void *b, uint16_t)
{
    return compare_strings_ignoring_case(static_cast<const string_row *>(a)->text, static_cast<const string_row *>(b)->text);
}

void draw_string_row(
    bitmap &destination, const rectangle &row, const rectangle &clip, const void *data, uint16_t, int16_t font, uint16_t state)
{
    draw_text_row(destination, row, clip, font, state, get_row_color(state), static_cast<const string_row *>(data)->text);
}

int32_t find_value(dialog *owner, uint16_t item, int32_t value)
{
    return list_control_find_record<string_row>(owner, item, [=](const string_row &row) { return row.value == value; });
}

} // namespace

int32_t string_list_handler(const control_event &event)
{
    // Other machines fill some of these: the games on the network, the players that a search has found.
    return handle_text_list(
        event, {draw_string_row, compare_string_rows, offsetof(string_row, text), list_keeps_selection, usual_row_limit});
}

void string_list_add_strings(dialog *owner, uint16_t item, tag strings, uint32_t selectable_mask, bool add_all)
{
    const int16_t texts = load_string_list(strings);
    const int32_t count = get_string_list_count(texts);
    for (int32_t n = 0; n < count; ++n) {
        const bool selectable = n < 32 && selectable_mask >> n & 1;
        if (selectable || add_all)
            string_list_add_string(owner, item, get_string_from_list(texts, n), n, selectable);
    }
}

int16_t string_list_add_string(dialog *owner, uint16_t item, const char *text, int32_t value, bool selectable)
{
    string_row row = {value, {}};
    copy_text(row.text, text);
    uint16_t height = 0;
    measure_wrapped_text(row.text, get_interface_font(system_font), list_control_get_width(owner, item), height);
    return list_control_add_record(owner, item, row, selectable, static_cast<int16_t>(height));
}

int32_t string_list_get_selected_value(dialog *owner, uint16_t item)
{
    const auto *row = list_control_get_record<string_row>(owner, item, list_control_get_selection(owner, item));
    return row ? row->value : NONE;
}

bool string_list_select_value(dialog *owner, uint16_t item, int32_t value)
{
    for (int32_t row = 0; const auto *found = list_control_get_record<string_row>(owner, item, row); ++row)
        if (found->value == value && list_control_row_is_selectable(owner, item, row)) {
            list_control_select_row(owner, item, row);
            return true;
        }
    return false;
}

void string_list_select_first(dialog *owner, uint16_t item)
{
    for (int32_t row = 0; row < list_control_get_row_count(owner, item); ++row)
        if (list_control_row_is_selectable(owner, item, row))
            return list_control_select_row(owner, item, row);
}

bool string_list_set_string(dialog *owner, uint16_t item, int32_t value, const char *text)
{
    const int32_t row = find_value(owner, item, value);
    if (row == NONE)
        return false;
    string_row changed = {value, {}};
    copy_text(changed.text, text);
    list_control_set_row(owner, item, row, &changed, sizeof(changed));
    return true;
}

void string_list_remove_value(dialog *owner, uint16_t item, int32_t value)
{
    const int32_t row = find_value(owner, item, value);
    if (row != NONE)
        list_control_remove_row(owner, item, row);
}

const string_row *string_list_get_next_selected(dialog *owner, uint16_t item, int32_t &row)
{
    const int32_t selected = list_control_get_next_selected(owner, item, row);
    if (selected == NONE)
        return nullptr;
    row = selected + 1;
    return list_control_get_record<string_row>(owner, item, selected);
}

void string_list_set_sorted(dialog *owner, uint16_t item, bool is_sorted)
{
    list_control_set_compare_proc(owner, item, is_sorted ? compare_string_rows : nullptr);
    list_control_sort(owner, item);
}

} // namespace vask
