#include "interface/map_description.h"

#include "definitions/string_definitions.h"
#include "interface/game_type_texts.h"
#include "simulation/match/game_data.h"
#include "simulation/presentation.h"
#include "simulation/world/mesh_file.h"

namespace vask {

namespace {

constexpr uint32_t shown_ticks = 600, unread_ticks = 150; // in a fight there is always a click

struct {
    bool is_shown, has_changed;
    uint32_t hide_time;
    int16_t page;
} description;

int16_t get_description_list() { return get_mesh_header()->description_list; }

} // namespace

void initialize_map_description_for_new_map()
{
    description = {};
    set_map_description_page(0);
}

void dispose_map_description_for_map() { description.is_shown = false; }

void set_map_description_page(int16_t page)
{
    description.has_changed = true;
    if (!game_has_option(option_campaign))
        return;
    description.page = page;
    description.is_shown = true;
    description.hide_time = game_data->real_time_ticks + shown_ticks;
}

void keep_map_description(int32_t ticks) { description.hide_time += static_cast<uint32_t>(ticks); }

void turn_map_description_page(bool forward)
{
    const int32_t page = description.page + (forward ? 1 : -1);
    if (page >= 0 && page < get_string_list_count(get_description_list()) - 1) // the first string is the map's name
        set_map_description_page(static_cast<int16_t>(page));
}

void show_map_description(bool is_shown)
{
    const uint32_t now = game_data->real_time_ticks;
    const bool stays = now + map_description_fading_ticks < description.hide_time;
    if (stays && !is_shown) {
        if (now + shown_ticks - description.hide_time >= unread_ticks)
            description.hide_time = now + map_description_fading_ticks;
    } else if (!stays && is_shown) {
        description.is_shown = true;
        description.hide_time = now + shown_ticks;
    }
}

int16_t get_map_description_page() { return description.page; }
bool map_description_is_shown() { return description.is_shown && game_has_option(option_campaign) && !game_is_replay(); }

int32_t get_map_description_ticks_left()
{
    // Elsewhere the information dialog has the pages. A lesson would be lost with the first click that it asks for, and
    // the reason of a defeat with the next click of the fight.
    if (get_mesh_header()->flags & map_is_training_map || game_data->end_state == end_state_over)
        return shown_ticks;
    return static_cast<int32_t>(description.hide_time - game_data->real_time_ticks);
}

const char *get_map_description_text()
{
    return game_has_option(option_campaign) ? get_string_from_list(get_description_list(), description.page + 1)
                                            : get_net_game_type_rules();
}

bool map_description_changed() { return description.has_changed; }
void set_map_description_changed(bool has_changed) { description.has_changed = has_changed; }

} // namespace vask
