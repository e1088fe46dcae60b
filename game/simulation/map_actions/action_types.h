// The types of map actions: the procedure that carries out each, and the parameters that it reads. The table in
// action_types.cpp says what they do.
//
// A procedure is given its action and answers with bits of map_action_result. One that needs many
// checks answers 0 and keeps its progress in parameters of its own, whose names begin with "#".
#pragma once

#include "simulation/map_actions/parameters.h"
#include "simulation/map_actions/scheduler.h"

#include <initializer_list>
#include <span>

namespace vask {

using map_action_procedure = uint32_t (*)(int16_t action);
constexpr uint32_t succeeds_if(bool condition) { return condition ? uint32_t{result_succeeded} : 0; }

constexpr auto any_parameter = static_cast<parameter_type>(NONE);
struct map_action_parameter {
    parameter_type type; // any_parameter: it counts by being there, whatever its type
    tag name;
    const char *meaning;
};
constexpr tag named_by_number = "2\xFF\xFF\xFF"_tag; // stands for all names that string_to_tag makes of a number

struct map_action_type {
    tag type;
    map_action_procedure procedure; // null: such an action only holds data
    std::initializer_list<map_action_parameter> parameters;
};
std::span<const map_action_type> get_map_action_types();
std::span<const map_action_parameter> get_parameters_of_all_types();
const map_action_type *find_map_action_type(tag type); // null
map_action_procedure find_map_action_proc(tag type);   // null
void check_map_action_types();                         // at start-up

// selections.cpp
uint32_t run_geometry_filter(int16_t action);
uint32_t run_delayed_hand_over(int16_t action);
uint32_t run_end_of_game(int16_t action);

// conditions.cpp
uint32_t run_unit_test(int16_t action);
uint32_t run_standing_test(int16_t action);
uint32_t run_phase_test(int16_t action);

// action_lists.cpp, script_editing.cpp
uint32_t run_action_list(int16_t action);
uint32_t run_munger(int16_t action);

// flow.cpp. The tutorial's watch depends on this machine's player: it is for maps that are never recorded or shared.
uint32_t run_lock(int16_t action);
uint32_t run_goal(int16_t action);
uint32_t run_mission_page(int16_t action);
uint32_t run_tutorial_watch(int16_t action);
uint32_t run_music(int16_t action);

// unit_control.cpp
uint32_t run_unit_control(int16_t action);
uint32_t run_relocation(int16_t action);

// simple_orders.cpp
uint32_t run_move(int16_t action);
uint32_t run_rout(int16_t action);
uint32_t run_wander(int16_t action);
uint32_t run_pick_up(int16_t action);
uint32_t run_surround(int16_t action);
uint32_t run_look(int16_t action);
uint32_t run_healer(int16_t action);

// group_orders.cpp
uint32_t run_general_order(int16_t action);
uint32_t run_attack(int16_t action);
uint32_t run_group(int16_t action);
uint32_t run_group_split(int16_t action);
uint32_t run_guard(int16_t action);
uint32_t run_follow(int16_t action);

// platoons.cpp
uint32_t run_platoon(int16_t action);
uint32_t run_platoon_state(int16_t action);
uint32_t run_squad(int16_t action);

// skirmishers.cpp, search_parties.cpp, leaders.cpp, legions.cpp
uint32_t run_assassins(int16_t action);
uint32_t run_suicide_squad(int16_t action);
uint32_t run_harassers(int16_t action);
uint32_t run_search_party(int16_t action);
uint32_t run_leader(int16_t action);
uint32_t run_legion(int16_t action);

// group_behaviours.cpp
uint32_t run_meander(int16_t action);
uint32_t run_melee(int16_t action);

// ambient_creatures.cpp
uint32_t run_chicken(int16_t action);
uint32_t run_deer(int16_t action);
uint32_t run_peasant(int16_t action);
uint32_t run_soaring_bird(int16_t action);

// waves.cpp
uint32_t run_gate(int16_t action);

// world_effects.cpp
uint32_t run_cell_change(int16_t action);
uint32_t run_model_animation(int16_t action);
uint32_t run_model_effect(int16_t action);
uint32_t run_object_reveal(int16_t action);
uint32_t run_weather(int16_t action);
uint32_t run_lightning(int16_t action);
uint32_t run_local_projectile_groups(int16_t action);
uint32_t run_sound(int16_t action);
uint32_t run_ambient_sound_fade(int16_t action);

// scripted_camera.cpp
uint32_t run_camera(int16_t action);

} // namespace vask
