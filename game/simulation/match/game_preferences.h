// The player's general settings: what is shown, the difficulty, the maps reached, the gore lock.
#pragma once

#include "cseries/codes.h"

#include <cstdint>

namespace vask {

enum game_preference_flags : uint32_t {
    preference_reduced_gore = 0x1, // changed only through the lock
    preference_always_set = 0x2,
    preference_sound_option = 0x4,
    preference_warn_without_network = 0x8,
    preference_show_status_bar = 0x10,
    preference_show_control_panel = 0x20,
    preference_interface_option = 0x40,
    preference_automatic_camera = 0x80,  // for films, and when the player's team is gone
    preference_open_information = 0x100, // on the first tick of a single-player game
};

constexpr int maximum_reached_levels = 300;

struct game_preferences_record { // stored
    uint32_t flags;
    uint16_t difficulty; // 0 to 4
    int16_t reached_count;
    tag reached_levels[maximum_reached_levels];
    uint16_t launch_count;
    int16_t tip_page;
    char lock_password[64]; // a digest; empty: none
};
static_assert(sizeof(game_preferences_record) == 1276);

extern game_preferences_record *game_preferences;

void initialize_game_preferences();
bool save_game_preferences();
bool game_preference_is_set(uint32_t flag);
void set_game_preference(uint32_t flag, bool is_on);

bool level_is_reached(tag map);
void mark_level_reached(tag map);
bool save_reached_levels();                                      // false: the disk has had no room for the last of them
void get_allowed_level_range(int16_t &lowest, int16_t &highest); // of the levels that the list of maps offers

} // namespace vask
