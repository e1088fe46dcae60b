// Fades of a colour table: to black, to a flash of colour, by noise and other ways.
//
// A fade reads one table and writes another, with which its owner draws. One runs at a time; a more
// important one takes its place.
//
// Today's programs don't call start_fade, update_fades, stop_fade, run_fade_to_end, fade_finished,
// get_fade_duration and gamma_correct_color_table.
#pragma once

#include "images/colors.h"

#include <cstdint>

namespace vask {

constexpr int16_t number_of_fade_types = 32;

void initialize_fades(); // at start-up

// Both tables must last until the fade has ended. The first step is made at once.
void start_fade(int16_t type, const color_table &source, color_table &animated);
bool update_fades();                                           // one step; false when none runs
void stop_fade();                                              // with its last step
void run_fade_to_end(int16_t type, const color_table &colors); // waits for it; the table stays as it is
bool fade_finished();
int16_t get_fade_duration(int16_t type); // milliseconds

// 0 darkest to 3 brightest; 1 changes nothing.
void gamma_correct_color_table(const color_table &source, color_table &result, int16_t level);

} // namespace vask
