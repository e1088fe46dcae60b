// The units of a map.
//
// Each unit owns one object, through which it is placed, drawn, animated and hurt. Other modules
// name a unit by its index in `monsters`; a reference that outlives a tick keeps the identifier too.
//
// Today's programs don't call get_monster_placeholder_sequence.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"
#include "simulation/units/monster_definitions.h"
#include "simulation/world/objects.h"

#include <algorithm>

namespace vask {

struct marker_data;
struct marker_palette_entry;

constexpr int16_t maximum_monsters = 400;
constexpr int32_t maximum_waypoints = 4;
constexpr int32_t maximum_commanded_monsters = 30; // units of one command

enum monster_action : uint8_t {
    action_idle = 1,
    action_celebrating,
    action_taunting,
    action_moving,
    action_turning,
    action_holding,
    action_turning_to_attack,
    action_attacking,
    action_blocking,
    action_picking_up,
    action_being_healed,
    action_held,
    action_stoned,
    action_paralysed,
    action_flinching,
};

// Sub-actions with a fixed meaning. Otherwise: the attack's index, a count of repetitions or ticks.
enum monster_sub_action : uint8_t {
    sub_action_walking = 18,
    sub_action_running = 19,
    sub_action_gliding = 20,
    sub_action_turning_to_stone = 21,
    sub_action_stone = 22,
    sub_action_paralysis_begins = 23,
    sub_action_paralysis_lasts = 24,
    sub_action_paralysis_ends = 25,
    sub_action_primary_idle = 26,
    sub_action_transition_to_primary = 27,
    sub_action_secondary_idle = 28,
    sub_action_transition_to_secondary = 29,
};
constexpr int8_t artifact_attack = -69; // as an attack's index

enum monster_flags : uint32_t {
    monster_has_attack_order = 0x1,
    monster_has_order = 0x2, // does not look for targets of its own
    monster_attack_is_forced = 0x4,
    monster_attacks_target = 0x8,
    monster_attacks_location = 0x10,
    monster_plans_movement = 0x20,
    monster_stops = 0x40,
    monster_keeps_going = 0x80,
    monster_target_is_close = 0x100,
    monster_waypoints_loop = 0x200,
    monster_waypoints_turn_back = 0x400,
    monster_walks_backwards = 0x800,
    monster_takes_final_facing = 0x1000,
    monster_attack_has_fired = 0x2000,
    monster_fetches_object = 0x4000,
    monster_target_changed = 0x8000,
    monster_found_no_solution = 0x10000,
    monster_sidesteps = 0x20000,
    monster_sidestep_is_new = 0x40000,
    monster_keeps_away = 0x80000,
    monster_backs_away = 0x100000,
    monster_uses_secondary_attack = 0x200000,
    monster_stands_ground = 0x400000,
    monster_special_ability_requested = 0x800000,
    monster_idles_after_attack = 0x1000000,
    monster_has_celebrated = 0x2000000,
    monster_healing_does_not_restore = 0x4000000,
    monster_is_ordered_by_player = 0x8000000,
    monster_cannot_be_commanded = 0x10000000,
    monster_is_locked_on_target = 0x20000000,
    monster_is_inactive = 0x40000000, // not in play: not yet brought in, or taken out
    monster_never_moves = 0x80000000, // on guard; a shooter still steps aside or back for his shot
};

enum monster_status_flags : uint16_t {
    monster_moved = 0x1,
    monster_gives_no_visibility = 0x2,
    monster_is_invisible = 0x4, // set together with the next two
    monster_is_passive = 0x8,
    monster_is_not_autotargeted = 0x10,
    monster_invisibility = 0x1C,
    monster_could_not_attack = 0x20,
    monster_sidesteps_left = 0x40,
    monster_is_confused = 0x100,
    monster_shoots_past_models = 0x200,
    monster_runs = 0x400,
    monster_is_key_unit = 0x800, // these three come from its marker and palette entry
    monster_is_unscored = 0x1000,
    monster_is_target = 0x2000, // that every player hunts
    monster_is_berserk = 0x4000,
};

struct monster {
    uint16_t identifier;
    uint8_t carried_byte; // comes from and goes back to the veterans' list
    int8_t name_index;
    uint32_t flags;
    int8_t definition;
    uint8_t neighbourhood; // impassable halves around the unit, see movement.h
    int16_t unit_definition;
    int8_t re_aim_countdown;
    int8_t team;
    uint16_t impassable_mask;
    int8_t player;
    uint8_t action;
    uint8_t sub_action;
    int8_t ammunition;
    uint8_t unused_20;
    int8_t waypoint_count;
    int8_t waypoint_index;
    int8_t experience;
    angle facing_goal;
    int16_t counter; // blocked ticks while moving; repetitions left while attacking
    int16_t path;
    uint16_t distance_to_goal; // counted down past 0: read it as signed
    world_point2d waypoints[maximum_waypoints];
    world_point2d goal;
    uint16_t status_flags;
    angle final_facing;
    int16_t target;
    int16_t action_timer;
    uint16_t flight_time;
    angle aim_elevation;
    int16_t launch_speed;
    int16_t carried_object;
    world_point2d attack_location;
    int16_t attack_location_height;
    char own_name[18];
    int16_t steering_value;
    int16_t fetch_object;
    uint16_t fetch_object_identifier;
    int16_t last_attacker;
    int16_t commanding_action; // identifier of the map action that ordered it, or NONE
    int16_t object;
    int16_t carried_artifact;
    int16_t ambient_state; // NONE, or a place in the ambient life's pool
    int16_t mana;          // 8.8
    int16_t base_speed;
    uint16_t formation_identifier;
    int16_t formation_slot;
    uint16_t unused_140;
    angle formation_facing;
    int16_t confusion_timer;
    int16_t pacing_ticks; // for which it has walked to and fro
    world_point2d paces_round;
    bool is_dying; // its death is under way, and nothing hurts it any more
    int16_t effect_group;
    int16_t veteran; // its place in the veterans' list, or NONE
};

extern data_array_of<monster> monsters;

// Lifecycle.
void initialize_monsters();
void initialize_monsters_for_new_map();
void dispose_monsters_map();
void update_monsters(); // once a tick

int16_t new_monster(marker_data *marker); // NONE: no unit
void delete_monster(int16_t index, bool is_death);
using monster_removal_hook = void (*)(int16_t monster, bool is_death);
void add_monster_removal_hook(monster_removal_hook hook); // at start-up
void notify_monster_removed(int16_t index, bool is_death);
void monster_removed_by_monsters(int16_t index, bool is_death);

// Commands carry identifiers. The count of those found is returned.
void get_monster_identifiers(const int16_t *indices, uint16_t *identifiers, int16_t count);
int16_t find_monsters_by_identifier(const uint16_t *identifiers, int16_t *indices, int16_t count);

// Lists are compacted in place; the new count is returned.
int16_t remove_monsters_in_action_13(int16_t *indices, int16_t count);
int16_t remove_player_commanded_monsters(int16_t *indices, int16_t count);
int16_t remove_inactive_monsters(int16_t *indices, int16_t count);

enum monster_control_flags : uint16_t {
    monster_is_commandable = 1,
    monster_is_allied = 2,
    monster_is_owned = 4,
};
uint16_t get_monster_control_flags(int16_t index); // for the local player

const char *get_monster_definition_name(int16_t definition, int16_t count);
const char *get_monster_name(int16_t index);
int32_t get_monsters_center(int16_t count, const int16_t *indices, world_point2d *center);
int16_t get_monster_placeholder_sequence(int16_t definition);

void change_monster_owner(int16_t index, int16_t player);
enum monster_transition : int16_t { // how a unit enters and leaves the battle; NONE: at once
    transition_with_own_effect,
    transition_with_light,
    transition_with_lightning,
    transition_fades, // only leaving
};
int16_t bring_in_monster(uint16_t marker_identifier, int16_t transition);
void teleport_out_monster(uint16_t marker_identifier, int16_t transition);
void kill_team_monsters(int16_t team);
void prepare_unit_marker_palette_entry(marker_palette_entry *entry);
void prepare_unit_marker_palette_entries(int16_t team); // for its new captain, whose men are still to come
void forget_monster_target(monster &it);                // and the attack order with it
inline const monster_definition *get_definition_of(const monster &it) { return get_monster_definition(it.definition); }
inline object &get_body(monster &it) { return objects[it.object]; } // each has one for as long as it exists
inline const object &get_body(const monster &it) { return objects[it.object]; }
inline monster *get_monster_of(const object &body) // null: it isn't a unit's
{
    return body.owner_kind == owner_monster ? monsters.get(body.owner) : nullptr;
}
world_point2d get_position(const monster &it);
inline const world_point2d &get_current_waypoint(const monster &it) // while it has some
{
    return it.waypoints[std::clamp<int32_t>(it.waypoint_index, 0, it.waypoint_count - 1)];
}
inline monster *get_target(const monster &it) { return it.flags & monster_attacks_target ? monsters.get(it.target) : nullptr; }
inline bool has_location_order(const monster &it) // to attack a place
{
    constexpr uint32_t location_order = monster_has_attack_order | monster_attacks_location;
    return (it.flags & location_order) == location_order;
}
inline bool is_in_play(const monster &it) { return !(it.flags & monster_is_inactive); }

// Actions.
void set_monster_action(int16_t index, int16_t action, int16_t parameter);
void resume_monster(int16_t index);                       // ends the action and chooses the next
void set_monster_idle(int16_t index, int16_t sub_action); // enters the moving action; 19 runs, 20 glides
void start_monster_taunt(int16_t index);
void start_monster_celebration(int16_t index);
void update_all_monster_visibility(); // at a map's start

} // namespace vask
