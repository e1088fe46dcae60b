// String lists: list controls of texts, each with a number that names it, sorted by text.
//
// Today's programs don't call string_list_set_string and string_list_get_next_selected.
#pragma once

#include "bitmap_dialogs/list_control.h"

namespace vask {

struct string_row {
    int32_t value;
    char text[256];
};
static_assert(sizeof(string_row) == 260);

int32_t string_list_handler(const control_event &event);

// The strings with a bit in the mask can be selected, the others are left out or only shown.
void string_list_add_strings(dialog *owner, uint16_t item, tag strings, uint32_t selectable_mask, bool add_all);
int16_t string_list_add_string(dialog *owner, uint16_t item, const char *text, int32_t value, bool selectable);

int32_t string_list_get_selected_value(dialog *owner, uint16_t item);       // NONE
bool string_list_select_value(dialog *owner, uint16_t item, int32_t value); // false: there is none to select
void string_list_select_first(dialog *owner, uint16_t item);
bool string_list_set_string(dialog *owner, uint16_t item, int32_t value, const char *text);
void string_list_remove_value(dialog *owner, uint16_t item, int32_t value);
const string_row *string_list_get_next_selected(dialog *owner, uint16_t item, int32_t &row); // moves the row past it
void string_list_set_sorted(dialog *owner, uint16_t item, bool is_sorted);

} // namespace vask
