// How the local team has fought, in a few lines, and the control that shows them.
//
// The report is made while the map is still there, and read when it is gone.
//
// Today's programs don't call get_post_game_report_text.
#pragma once

#include "bitmap_dialogs/dialogs.h"

namespace vask {

enum report_section : int16_t {
    report_title,
    report_own_units,
    report_veterans,
    report_enemy_losses,
    report_damage_ratio,
    report_kill_ratio,
    number_of_report_sections,
};

struct post_game_report {
    uint32_t sections; // one bit each
    uint16_t row_counts[number_of_report_sections];
    uint32_t text_size;
    char text[1024]; // each section's title, then its rows, a string a column
};

void build_post_game_report();
const post_game_report &get_post_game_report_text();
const char *next_post_game_report_string(const post_game_report &report, uint32_t &offset); // "" behind the last

int32_t report_control_handler(const control_event &event);
void report_control_set_colours( // null keeps one
    dialog *owner, uint16_t item, const rgb_color *title, const rgb_color *first_row, const rgb_color *other_rows);

} // namespace vask
