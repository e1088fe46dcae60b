// The tutorial waits for the player to do one particular thing, and lets nothing else through.
//
// A map action starts the watch (start_sniffing, in simulation/presentation.h). It succeeds when the
// player does that thing; when the player does something else, it is told so now and then, so that
// the map can repeat its lesson.
//
// This machine's input steers the script here, and reminders draw game_random outside the recording.
// That is safe on the training map alone, which is never recorded, saved or played with others.
#pragma once

#include <cstdint>

namespace vask {

struct command_header;
struct input_sample;

enum watch_code : uint16_t {
    watch_nothing,
    watch_overhead_map_is_shown, // only a question, answered at once
    watch_overhead_map_key = 50,
    watch_orbit,
    watch_move,
    watch_turn,
    watch_slide,
    watch_zoom,
    watch_stop = 100, // five orders, as they are numbered
    watch_scatter,
    watch_retreat,
    watch_special_ability,
    watch_stand_ground,
    watch_movement,
    watch_attack,
    watch_attack_location,
    watch_pick_up,
    watch_fighting, // an attack, a movement or a stop
    watch_special_attack_on_self = 150,
    watch_special_attack_on_others,
    watch_special_attack,
    watch_loose_line = 160,
    watch_vanguard,
    watch_any_formation,
};

void initialize_sniffing_for_new_map();
void dispose_sniffing_for_map();

void sniff_input_sample(input_sample &sample);     // wipes one that is not what is waited for
bool sniff_command(const command_header &command); // false: it is to be dropped

} // namespace vask
