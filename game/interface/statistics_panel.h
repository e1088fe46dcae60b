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

struct statistics_panel_contents {
    std::string title, subtitle;
    unit_picture ammunition, carried; // the latter's number is left out when it is 0
    unit_record record;
    int16_t frame = 0; // of all pictures, where there are several
};
void statistics_panel_set_contents(dialog *owner, uint16_t item, const statistics_panel_contents &contents);
void statistics_panel_set_color(dialog *owner, uint16_t item, const rgb_color &color);

} // namespace vask
