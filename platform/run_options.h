// How the program runs: one value, chosen before anything else starts. All else is the same code.
#pragma once

#include <string>

namespace platform {

struct run_options {
    bool has_window = true; // false: the screen is only an image in memory
    bool has_sound = true;
    bool full_screen = false;   // the monitor's mode never changes
    bool stepped_clock = false; // time moves only when a test steps it
    std::string game_folder;
    std::string disc_folder; // stands for the game's disc; "": there is none
};

// From the settings data_folder, disc_folder and full_screen (see settings.h). The game folder is an installed game's own,
// that of the setting, or vask2 in the user's data folder.
run_options read_run_options();

// For tests and benchmarks: no window, no sound, and time that only they step.
run_options make_unattended(run_options options);

bool use_run_options(const run_options &options); // false: the game folder can't be written to, or isn't a whole path
std::string get_run_options_error();              // why not, for the player
const run_options &get_run_options();

} // namespace platform
