// The panel that describes the selection in the status bar.
//
// Title and subtitle stand at the left. From the right come a unit's ammunition and what it carries, each
// a picture with a number, and two rows of small figures: the battles it survived and its experience.
#pragma once

#include "bitmap_dialogs/dialogs.h"
#include "interface/selection_description.h"

namespace vask {

int32_t statistics_panel_handler(const control_event &event); // 'STAT'

tag get_status_bar_tag(); // of the bar's dialog and of its pictures, by the screen's size

void statistics_panel_set_color(dialog *owner, uint16_t item, const rgb_color &color);
void statistics_panel_set_title(dialog *owner, uint16_t item, const char *text);
void statistics_panel_set_subtitle(dialog *owner, uint16_t item, const char *text);
void statistics_panel_set_counts(dialog *owner, uint16_t item, const unit_record &record);
void statistics_panel_set_first_picture(dialog *owner, uint16_t item, const unit_picture &ammunition);
void statistics_panel_set_second_picture(dialog *owner, uint16_t item, const unit_picture &carried); // a number 0 is left out
void statistics_panel_set_frame(dialog *owner, uint16_t item, int16_t frame); // of all pictures, where there are several

} // namespace vask
