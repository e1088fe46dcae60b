// Orders: what each command does, and how it is written.
//
// An order of this machine's player is queued and runs on every machine at the same tick. An order
// of a map action or the attack AI is given on every machine anyway, and runs at once.
//
// Today's programs don't call toggle_monster_command_debug and build_empty_command.
#pragma once

#include "cseries/world_math.h"
#include "simulation/units/formations.h"
#include "simulation/units/monsters.h"

#include <cstdint>

namespace vask {

struct command_header;

enum command_type : uint8_t {
    command_empty,
    command_synchronization,
    command_monster_order,
    command_movement,
    command_attack,
    command_attack_location,
    command_pick_up,
    command_rename,
    command_rotation,
    command_player_quit,
    command_chat,
    command_detach,
    command_unit_trading,
    command_overhead_map_drawing,
    command_alliance,
    command_selection,
    command_formation,
    number_of_command_types,
};

constexpr int16_t issued_by_player = -1;
constexpr int16_t issued_by_attack_ai = -2; // any other: a map action's identifier

enum monster_order : uint16_t {
    order_stop,
    order_scatter,
    order_retreat,
    order_special_ability,
    order_stand_ground,
    order_taunt,
    order_celebrate,
};

enum movement_options : uint16_t {
    movement_loops = 0x1,
    movement_turns_back = 0x2,
    movement_keeps_attack_order = 0x4,
    movement_takes_formation = 0x8,
    movement_has_facing = 0x10,
    movement_runs = 0x20,
    movement_comes_back = 0x40,
};

enum attack_options : uint16_t {
    attack_with_secondary = 0x1,
    attack_with_special_ability = 0x2,
    attack_keeps_locked_target = 0x4,
    attack_concentrates = 0x8,
    attack_keeps_orders = 0x10,
};

enum attack_location_options : uint16_t {
    attack_location_with_special_ability = 0x1,
    attack_location_past_models = 0x2,
};

// Payload blocks, in our byte order.
struct synchronization_payload {
    uint16_t unused, pad;
    uint32_t random_seed;
    int32_t game_time;
};
struct monster_order_payload {
    uint16_t unused, order;
};
struct movement_payload {
    uint16_t options, formation_type;
    angle facing;
    uint16_t unused;
};
struct attack_payload {
    uint16_t options;
};
struct attack_location_payload {
    uint16_t options, unused;
    world_point3d location;
};
struct pick_up_payload {
    uint16_t unused, unused_2;
    int16_t object;
    uint16_t object_identifier;
};
struct rename_payload {
    uint16_t unused;
};
struct rotation_payload {
    uint16_t options;
    angle rotation;
    world_point2d pivot;
};
struct chat_payload {
    uint16_t options;
};
struct detach_payload {
    uint16_t unused, player;
};
struct unit_trading_payload {
    uint16_t unused;
};
struct map_drawing_payload {
    uint16_t options;
};
struct alliance_payload {
    uint16_t unused, unused_2, team_a, team_b;
};
struct selection_payload {
    uint16_t unused, group;
};

void execute_incoming_commands(int32_t game_time); // first thing of every tick
void toggle_monster_command_debug();
bool player_orders_reach(int16_t monster); // those of its own player; else they are lost

// Builders. More units than one command holds get the same order in several.
void issue_monster_order(int16_t issuer, const monster_order_payload &payload, int16_t count, const int16_t *units);
void issue_movement_command(int16_t issuer, const movement_payload &payload, int16_t count, const int16_t *units,
    int16_t waypoint_count, const world_point2d *waypoints);
void issue_attack_command(int16_t issuer, const attack_payload &payload, int16_t count, const int16_t *units,
    int16_t target_count, const int16_t *targets);
void issue_attack_location_command(int16_t issuer, const attack_location_payload &payload, int16_t count, const int16_t *units);
void issue_pick_up_command(int16_t issuer, const pick_up_payload &payload, int16_t count, const int16_t *units);
void issue_rename_command(int16_t issuer, const rename_payload &payload, int16_t count, const int16_t *units, const char *name);
void issue_rotation_command(int16_t issuer, const rotation_payload &payload, int16_t count, const int16_t *units);
void issue_detach_command(int16_t issuer, const detach_payload &payload, int16_t count, const int16_t *units);
void issue_alliance_command(int16_t issuer, const alliance_payload &payload);
void issue_formation_command(int16_t issuer, const formation_definition &definition);
void send_synchronization_command();
void send_chat_command(uint16_t options, const char *text);
void send_unit_trading_command(const unit_trading_payload &payload, int16_t count, const uint16_t *unit_counts);
void send_overhead_map_drawing_command(uint16_t options, int16_t count, const void *points); // two bytes a point
void send_selection_command(const selection_payload &payload, int16_t count, const uint16_t *identifiers);
command_header *build_synchronization_command(void *buffer); // 4096 bytes
command_header *build_player_quit_command(void *buffer, int16_t player);
command_header *build_empty_command(void *buffer);

// What the orders do to one unit or a list of them.
void set_monster_movement(
    int16_t monster, int16_t waypoint_count, const world_point2d *waypoints, uint16_t options, angle facing);
void set_monster_attack_target(int16_t monster, uint8_t options, int16_t target);
void set_monster_attack_location(int16_t monster, const world_point3d &location, uint16_t options);
void set_monster_fetch_object(int16_t monster, int16_t object, uint16_t object_identifier);
void set_monster_own_name(int16_t monster, const char *name);
void set_monster_order_flags(int16_t count, const int16_t *units, bool stop, bool stand_ground, bool special_ability);
void scatter_monsters(int16_t count, const int16_t *units);
void retreat_monsters(int16_t count, const int16_t *units);

// One point for each waypoint and unit, one facing for each unit. Also draws the preview of an order.
void layout_movement_targets(const movement_payload &payload, int16_t sender, const int16_t *units, int16_t count,
    const world_point2d *waypoints, int16_t waypoint_count, world_point2d (*points)[maximum_commanded_monsters],
    angle *facings);

} // namespace vask
