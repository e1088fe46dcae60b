// Armies seen as a whole: units of one kind that stand together form a group, neighbouring groups of
// one team a supergroup. Scripted maps and the attack AI think in these. All of it is built anew
// every 32 ticks.
#pragma once

#include "cseries/world_math.h"

#include <cstdint>
#include <span>

namespace vask {

struct spatial_supergroup {
    int16_t team;
    int16_t first_monster;
    world_point2d centre; // weighted by power, like velocity and facing
    int16_t radius;
    angle facing;
    int16_t power;
    int16_t unit_count;
    int16_t reach;
    world_vector2d velocity;
    spatial_supergroup *next;
};

struct spatial_group {
    uint16_t is_taken; // into a supergroup
    int16_t team;
    int16_t monster_definition;
    world_point2d centre;
    uint16_t radius;
    angle facing;
    int16_t power;
    int16_t reach;
    world_vector2d velocity;
    uint16_t assigned_power; // the attack AI's working values
    int32_t assigned_ratio;  // 16.16
    void *assignments;
    spatial_group *next;
    spatial_supergroup *supergroup;
    std::span<const int16_t> members; // monsters
};

void initialize_spatial_groups();
void reset_spatial_groups();
void dispose_spatial_groups();
void update_spatial_groups(); // every 32 ticks
spatial_group *get_first_spatial_group();
spatial_supergroup *get_first_spatial_supergroup();
spatial_group *find_spatial_group_toward_point(
    const world_point2d &point, const spatial_group &group, int16_t team); // null: none

} // namespace vask
