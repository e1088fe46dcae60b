#include "simulation/match/game_preferences.h"

#include "cseries/bit_vectors.h"
#include "definitions/preferences.h"
#include "simulation/match/game_data.h"

#include <algorithm>

namespace vask {

game_preferences_record *game_preferences;

namespace {

const int16_t codes[] = {_begin_bs_array, 1, _4byte, _2byte, _2byte, _begin_bs_array, maximum_reached_levels, _4byte,
    _end_bs_array, _2byte, _2byte, 64, _end_bs_array};

void game_preferences_defaults(game_preferences_record &settings)
{
    settings = {
        .flags = preference_always_set | preference_sound_option | preference_warn_without_network |
            preference_show_status_bar | preference_show_control_panel | preference_open_information,
        .difficulty = 2,
        .reached_count = 1,
        .reached_levels = {first_map},
    };
}

preferences_of<game_preferences_record> stored_settings{
    {.name = "game", .version = 1, .codes = codes, .set_defaults = game_preferences_defaults}};
bool levels_are_saved = true;

void validate_game_preferences(game_preferences_record &settings)
{
    settings.flags |= preference_always_set;
    settings.difficulty = std::min(settings.difficulty, highest_difficulty);
    settings.lock_password[sizeof(settings.lock_password) - 1] = 0;
    if (settings.reached_count < 0 || settings.reached_count > maximum_reached_levels)
        settings.reached_count = 0;
}

} // namespace

void initialize_game_preferences()
{
    game_preferences = load_preferences(stored_settings);
    validate_game_preferences(*game_preferences);
    ++game_preferences->launch_count;
    save_game_preferences();
}

bool save_game_preferences() { return save_preferences(stored_settings); }

bool game_preference_is_set(uint32_t flag) { return game_preferences && game_preferences->flags & flag; }

void set_game_preference(uint32_t flag, bool is_on)
{
    if (game_preferences)
        set_flags(game_preferences->flags, flag, is_on);
}

bool level_is_reached(tag map)
{
    const tag *end = game_preferences->reached_levels + game_preferences->reached_count;
    return std::find<const tag *>(game_preferences->reached_levels, end, map) != end;
}

void mark_level_reached(tag map)
{
    if (level_is_reached(map) || game_preferences->reached_count >= maximum_reached_levels)
        return;
    game_preferences->reached_levels[game_preferences->reached_count++] = map;
    levels_are_saved = false;
    save_reached_levels();
}

bool save_reached_levels()
{
    levels_are_saved = levels_are_saved || save_preferences(stored_settings);
    return levels_are_saved;
}

void get_allowed_level_range(int16_t &lowest, int16_t &highest)
{
    lowest = INT16_MIN;
    highest = INT16_MAX;
}

} // namespace vask
