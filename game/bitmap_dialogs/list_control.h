// The list control: a list engine in a dialog item, with mouse, keys and type-ahead.
//
// The owner hears of each change of the selection. Other lists are this control with rows of their own:
// their handlers install a draw and a compare procedure when they are initialized, and pass everything to
// list_control_handler.
//
//     list_control_add_record(owner, item, map_row{...}, true);
//     const map_row *chosen = list_control_get_record<map_row>(owner, item, list_control_get_selection(owner, item));
//
// Today's programs don't call list_control_add_text_row and list_control_set_scroll_step.
#pragma once

#include "bitmap_dialogs/dialogs.h"
#include "bitmap_dialogs/list_engine.h"

#include <type_traits>

namespace vask {

struct list_control_data : control_data {
    list_engine list;
    std::shared_ptr<void> user_value; // of the type that is built on the control
};

int32_t list_control_handler(const control_event &event);

// Sorted lists of one text a row, on a dark ground. Their handlers pass everything on, with what sets them apart.
struct text_list_type {
    list_draw_procedure draw_row;
    list_compare_procedure compare;
    size_t text_offset; // in a row's data
    uint16_t options = 0;
    int32_t maximum_rows = most_rows; // of what is installed nothing may be missing
};
int32_t handle_text_list(const control_event &event, const text_list_type &type);

// For draw procedures: a row of one text, in a colour of dialog_color.
dialog_color get_row_color(uint16_t state); // the usual one
void draw_text_row(bitmap &destination, const rectangle &row, const rectangle &clip, int16_t font, uint16_t state,
    int16_t color, const char *text, uint16_t fill_transparency = 16384);

// Rows. NONE, null or false when there is no such row.
int16_t list_control_add_row(dialog *owner, uint16_t item, const void *data, int32_t size, int16_t row_height, bool selectable);
int16_t list_control_add_text_row(dialog *owner, uint16_t item, const char *text, bool selectable);
const list_row *list_control_get_row(dialog *owner, uint16_t item, int32_t row);
void list_control_set_row(dialog *owner, uint16_t item, int32_t row, const void *data, int32_t size);
void list_control_remove_row(dialog *owner, uint16_t item, int32_t row);
void list_control_remove_all(dialog *owner, uint16_t item);
int32_t list_control_get_row_count(dialog *owner, uint16_t item);

template <class record>
int16_t list_control_add_record(dialog *owner, uint16_t item, const record &row, bool selectable, int16_t row_height = 0)
{
    static_assert(std::is_trivially_copyable_v<record>);
    return list_control_add_row(owner, item, &row, sizeof(record), row_height, selectable);
}
template <class record>
const record *list_control_get_record(dialog *owner, uint16_t item, int32_t row) // until rows are added or removed
{
    const list_row *found = list_control_get_row(owner, item, row);
    return found && found->data.size() >= sizeof(record) ? reinterpret_cast<const record *>(found->data.data()) : nullptr;
}
template <class record, class predicate> int32_t list_control_find_record(dialog *owner, uint16_t item, predicate is_wanted)
{
    for (int32_t row = 0; const record *it = list_control_get_record<record>(owner, item, row); ++row)
        if (is_wanted(*it))
            return row;
    return NONE;
}

// Selection.
int32_t list_control_get_selection(dialog *owner, uint16_t item);                        // NONE
int32_t list_control_get_next_selected(dialog *owner, uint16_t item, int32_t first_row); // NONE
void list_control_select_row(dialog *owner, uint16_t item, int32_t row);                 // a new choice comes into view
void list_control_deselect_all(dialog *owner, uint16_t item);
void list_control_set_row_selectable(dialog *owner, uint16_t item, int32_t row, bool selectable);
bool list_control_row_is_selectable(dialog *owner, uint16_t item, int32_t row);

// Settings.
void list_control_set_flags(dialog *owner, uint16_t item, uint16_t options, bool on);
uint16_t list_control_test_flags(dialog *owner, uint16_t item, uint16_t options);
void list_control_set_draw_proc(dialog *owner, uint16_t item, list_draw_procedure draw_row);
void list_control_set_compare_proc(dialog *owner, uint16_t item, list_compare_procedure compare);
void list_control_sort(dialog *owner, uint16_t item);
void list_control_set_max_rows(dialog *owner, uint16_t item, int32_t count);
void list_control_set_margins(dialog *owner, uint16_t item, int16_t row_inset, int16_t vertical_margin); // NONE keeps one
void list_control_set_scroll_step(dialog *owner, uint16_t item, int16_t pixels);
void list_control_set_row_height(dialog *owner, uint16_t item, int16_t height);
void list_control_set_double_click_item(dialog *owner, uint16_t item, uint16_t hit_item);
void list_control_set_user_value(dialog *owner, uint16_t item, std::shared_ptr<void> value);
int16_t list_control_get_row_height(dialog *owner, uint16_t item);
int16_t list_control_get_width(dialog *owner, uint16_t item); // of a row
int16_t list_control_get_font(dialog *owner, uint16_t item);

template <class value> value *list_control_get_user_value(dialog *owner, uint16_t item)
{
    auto *data = get_control_data<list_control_data>(owner, item);
    return data ? static_cast<value *>(data->user_value.get()) : nullptr;
}

} // namespace vask
