// The icon popup: a box with one frame of a sequence, which opens to a grid of all while the mouse is held.
//
// Entries are named by their frames. Other popups are this control with procedures of their own: their
// handlers set it up when they are initialized, and pass everything to icon_popup_handler.
#pragma once

#include "bitmap_dialogs/dialogs.h"

#include <span>

namespace vask {

struct icon_popup_cell {
    int16_t collection, sequence, frame;
    rectangle area, clip;
    std::span<const rgb_color> hue_values;
    uint16_t transparency;
    bool is_open, is_hovered;
};
using icon_frame_procedure = void (*)(bitmap &destination, const icon_popup_cell &cell);
using icon_enabled_procedure = bool (*)(int16_t frame);

int32_t icon_popup_handler(const control_event &event); // 'ipop'

// The highlight (NONE: plain white) lies under the hovered icon and gives all cells their size. False:
// there is no such sequence, and the popup stays empty.
bool icon_popup_setup(dialog *owner, uint16_t item, int16_t collection, int16_t icon_sequence, int16_t highlight_sequence,
    uint16_t selected_frame);
void icon_popup_set_colors(dialog *owner, uint16_t item, std::span<const rgb_color> hue_values);
void icon_popup_set_columns(dialog *owner, uint16_t item, uint16_t columns);
void icon_popup_set_rows(dialog *owner, uint16_t item, uint16_t rows); // until then as many as the entries need
void icon_popup_set_compact(dialog *owner, uint16_t item, bool is_compact);
void icon_popup_set_frame_proc(dialog *owner, uint16_t item, icon_frame_procedure draw);
void icon_popup_set_enabled_proc(dialog *owner, uint16_t item, icon_enabled_procedure is_enabled); // null: all are

int32_t icon_popup_get_count(dialog *owner, uint16_t item);                 // of the sequence's frames
int16_t icon_popup_get_selection(dialog *owner, uint16_t item);             // NONE: no entry is shown
bool icon_popup_is_hovered(dialog *owner, uint16_t item);                   // a release would choose an entry
void icon_popup_select_value(dialog *owner, uint16_t item, uint16_t frame); // one that is shown
void icon_popup_show_entry(dialog *owner, uint16_t item, uint16_t frame, bool is_shown);

} // namespace vask
