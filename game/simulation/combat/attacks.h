// Whom a unit fights, with what, and the shot itself.
#pragma once

#include "cseries/world_math.h"
#include "simulation/units/monster_definitions.h"

namespace vask {

struct projectile_definition;

// Targets.
enum target_priority : uint16_t {
    target_overrides_orders = 0x1,
    target_calls_for_help = 0x2,
    target_prefers_facing = 0x4,
    target_found_by_search = 0x8,
};

enum target_search : int16_t {
    search_ahead,
    search_for_another,
    search_around_target,
    search_for_friends_fights,
};

bool set_monster_target(int16_t monster, int16_t candidate, uint16_t priority); // true when it is now the target
void call_monsters_for_help(int16_t monster, int16_t enemy);
int16_t find_monster_target(int16_t monster, int16_t mode); // NONE

// Choosing an attack.
enum attack_choice : int16_t {
    choose_for_planning,
    choose_in_range,
    choose_special_ability,
    choose_reflexive_special_ability,
};

enum aim_height : int16_t { aim_at_feet, aim_at_body, aim_at_location };

inline bool is_lob(const monster_attack &attack, int32_t height_difference, int32_t distance)
{
    constexpr int32_t lowest_lob = -768, longest_lob = 2048;
    return attack.flags & attack_lobs_at_lower_nearby_units && height_difference < lowest_lob && distance < longest_lob;
}

int16_t choose_monster_attack(int16_t monster, int16_t mode); // an index, artifact_attack or NONE
monster_attack *get_monster_attack(int16_t monster, int16_t attack);
void get_monster_aim_point(int16_t monster, world_point3d *point, aim_height height, int32_t lead_ticks);
int32_t get_monster_attack_distance(int16_t monster); // negative too close, 0 in range, positive too far
void adjust_range_for_height(int32_t height_difference, int32_t speed, int32_t minimum, int32_t *maximum);
bool try_monster_attack(int16_t monster);
int16_t get_monster_experience_level(int16_t monster); // 0 to 5
void fire_monster_special_ability(int16_t monster);
uint16_t get_monster_special_ability(int16_t monster, int16_t *string_list); // 0xFFFF none, 1 needs a target
bool can_use_special_ability(int16_t monster, bool at_place);                // now
bool monster_has_marked_special_ability(int16_t monster);

// Firing.
enum fire_mode : int16_t { fire_prepare, fire_launch, fire_abort };

bool fire_monster_attack(int16_t monster, int16_t attack, int16_t mode);
void begin_monster_attack(int16_t monster);
int16_t choose_attack_sequence(const monster_attack &attack, int32_t elevation);
bool solve_ballistic_shot(const projectile_definition &definition, const world_point3d &origin, world_point3d *target,
    int32_t speed, int32_t *flight_time, angle *elevation, bool high_arc);
bool solve_fixed_pitch_shot(const projectile_definition &definition, const world_point3d &origin, const world_point3d &target,
    int32_t *speed, int32_t *flight_time, angle elevation);
int16_t find_line_obstruction(int16_t own_object, const world_point3d &from, const world_point3d &to, int32_t maximum_distance,
    angle elevation, bool check_height, bool any_monster_height, bool wide);
bool terrain_blocks_shot(const world_point3d &from, const world_point3d &to, angle elevation);
bool friends_near_target(const world_point3d &point, int16_t team, int32_t radius, int16_t shooter);

} // namespace vask
