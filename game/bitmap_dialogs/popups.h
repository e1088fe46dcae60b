// Popups: a box with the current entry that opens to the list of all while the mouse is held.
//
// The popup menu 'popm' is one whose entries carry two numbers besides their text.
//
// Today's programs call only popup_control_handler, popup_menu_handler and popup_set_draw_proc.
#pragma once

#include "bitmap_dialogs/dialogs.h"

namespace vask {

struct popup_menu_entry {
    uint32_t first_value, second_value;
    char text[128];
};
static_assert(sizeof(popup_menu_entry) == 136);

enum popup_entry_state : uint16_t {
    entry_is_disabled = 1,
    entry_is_hovered = 2, // while the popup is open
};
using popup_draw_procedure = void (*)(
    bitmap &destination, const rectangle &entry, const void *data, int16_t size, int16_t font, uint16_t state);

int32_t popup_control_handler(const control_event &event);
int32_t popup_menu_handler(const control_event &event);

int32_t popup_add_entry(dialog *owner, uint16_t item, const void *data, int16_t size); // the entry; NONE
int32_t popup_add_string(dialog *owner, uint16_t item, const char *text);
void popup_add_strings(dialog *owner, uint16_t item, tag strings, uint32_t enabled_mask);
void popup_add_all_strings(dialog *owner, uint16_t item, tag strings);
void popup_set_entry_enabled(dialog *owner, uint16_t item, int32_t entry, bool is_enabled);
void popup_remove_all(dialog *owner, uint16_t item);
int32_t popup_get_count(dialog *owner, uint16_t item);                                    // NONE without the item
const std::vector<uint8_t> *popup_get_entry(dialog *owner, uint16_t item, int32_t entry); // null when there is none
void popup_select(dialog *owner, uint16_t item, int32_t entry);
int32_t popup_get_selection(dialog *owner, uint16_t item); // NONE
void popup_set_draw_proc(dialog *owner, uint16_t item, popup_draw_procedure draw);
const popup_menu_entry *popup_menu_get_selected(dialog *owner, uint16_t item); // null: none

} // namespace vask
