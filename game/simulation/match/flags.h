// The flags and balls that flag games fight over.
//
// A flag is scenery that belongs to the game's type. A neutral one is held by the team that last
// stood near it alone; a team's flag is captured once by each team that reaches it. A ball is a flag
// that units push and blasts throw.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"
#include "simulation/match/players.h"

#include <cstdint>

namespace vask {

struct damage_context;
struct damage_definition;
struct marker_data;

enum flag_flags : uint32_t {
    flag_returns_when_touched = 0x1, // to its marker, and never changes hands
    flag_is_marked = 0x2,
};

struct flag {
    uint16_t identifier;
    uint16_t is_movable; // units can push it
    uint32_t flags;
    int16_t object;
    int16_t projectile_definition; // of a movable one
    int16_t holder;                // team; NONE: nobody
    int16_t last_holder;
    int16_t home_team;  // its first holder
    int16_t owner_team; // NONE: a neutral flag
    marker_data *marker;
    uint32_t held_time;
};
extern data_array_of<flag> flags;

enum flag_mode : uint32_t {
    flags_score_goals = 0x1,       // balls over a goal line, and key units at a flag
    flags_are_shared = 0x2,        // by all teams that are near
    flags_return_to_holder = 0x4,  // when those who fought over one have left
    flags_must_be_held_long = 0x8, // to be complete
    flags_need_holder = 0x10,      // to be complete
};

void initialize_flags();
void initialize_flags_for_new_map();
void dispose_flags_map();

bool new_flag(marker_data *marker, int16_t owner_team); // of the marker's object. False: delete that
void set_team_goal_rectangle(int16_t team_index, int16_t point_count, const world_point2d *points); // a line, of the first two
int16_t get_flag_team_count();                                                                      // that own flags
int16_t get_neutral_flag_count();
bool is_near_flag(const world_point3d &point); // as near as who holds it

// Flags change hands, and each team's are counted. True: they are complete, none is in dispute.
bool evaluate_flags(int16_t (&counts)[maximum_teams], uint32_t mode, int32_t ticks);

// Balls.
void damage_movable_flag(const damage_definition &definition, damage_context &context, int16_t flag_index);
bool push_movable_flag(int16_t monster_index, int16_t object_index, int16_t push); // false: it is fixed
void flag_came_to_rest(int16_t object_index);

} // namespace vask
