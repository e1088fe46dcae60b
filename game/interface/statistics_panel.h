// The status bar's panel about the selected units: what they are on the left; on the right what a single
// one carries, and its record in small figures.
#pragma once

#include "bitmap_dialogs/dialogs.h"
#include "interface/selection_description.h"

namespace vask {

tag get_status_bar_tag(); // of the layout and the pictures for the screen's size

int32_t statistics_panel_handler(const control_event &event); // type 'STAT'
void statistics_panel_set_color(dialog *owner, uint16_t item, const rgb_color &color);
void statistics_panel_set_title(dialog *owner, uint16_t item, const char *text);
void statistics_panel_set_subtitle(dialog *owner, uint16_t item, const char *text);
void statistics_panel_set_record(dialog *owner, uint16_t item, const unit_record &record);
void statistics_panel_set_frame(dialog *owner, uint16_t item, uint16_t frame); // of the pictures; doesn't redraw
void statistics_panel_set_first_picture(dialog *owner, uint16_t item, const unit_picture &picture);  // with its number
void statistics_panel_set_second_picture(dialog *owner, uint16_t item, const unit_picture &picture); // with its number unless it is 0

} // namespace vask
