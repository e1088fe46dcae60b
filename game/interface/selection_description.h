// The selection in words and pictures, for the status bar.
#pragma once

#include "cseries/codes.h"
#include "images/colors.h"

#include <cstdint>
#include <span>
#include <string>

namespace vask {

std::string get_selection_description(); // "(Archer)", or how many of what
std::string get_selection_names();       // a unit's story, or the names of several
std::string get_single_selection_name();
int16_t get_single_selection_name_index(); // of the first unit; NONE

struct unit_picture {
    int16_t collection = NONE; // NONE: nothing to show
    int16_t sequence = 0;
    int16_t number = 0;
    std::span<const rgb_color> hue_values;
};
unit_picture get_selection_portrait();       // of the commonest kind
unit_picture get_single_selection_counter(); // ammunition, and how much there is
unit_picture get_single_selection_carried(); // an artifact with its charges, or another thing

struct unit_record {
    int16_t experience = 0;
    int16_t battles = 0;       // survived
    int16_t allegiance = NONE; // 0 light, 1 dark; NONE: not a single unit
};
unit_record get_single_selection_details();

} // namespace vask
