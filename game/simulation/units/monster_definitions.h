// What a kind of unit is like: looks, speeds, terrain, attacks, sequences, sounds, deaths.
//
// A 'mons' tag is stored as it stands here. The indexes at its end are filled at load.
// Fractions are of 65535, distances of 512 to a cell, times in ticks (30 a second).
#pragma once

#include "cseries/codes.h"
#include "definitions/definition_groups.h"

#include <cstddef>
#include <cstdint>

namespace vask {

enum monster_definition_flags : uint32_t {
    monster_translates_continuously = 1u << 0, // moves each tick, not only when a frame advances
    monster_holds_with_clear_shot = 1u << 1,
    monster_floats = 1u << 2,
    monster_flies = 1u << 3,
    monster_lets_projectiles_pass = 1u << 4,
    monster_experience_grows_with_damage = 1u << 5,
    monster_is_anti_missile_unit = 1u << 6,
    monster_is_anti_missile_target = 1u << 7,
    monster_turns_to_stone_when_killed = 1u << 8,
    monster_concentrates_on_single_target = 1u << 9,
    monster_is_undead = 1u << 10,
    monster_cannot_be_autotargeted = 1u << 11,
    monster_is_giant = 1u << 12,
    monster_ignores_visibility = 1u << 13,
    monster_is_not_solid = 1u << 14,
    monster_leaves_contrail = 1u << 15,
    monster_is_invisible_on_overhead_map = 1u << 16,
    monster_cannot_be_healed = 1u << 17,
    monster_keeps_ammunition_when_dying = 1u << 18,
    monster_is_inanimate = 1u << 19,
    monster_is_skittish = 1u << 20,
};

enum monster_sequence : int16_t {
    sequence_primary_idle,
    sequence_moving,
    sequence_placeholder,
    sequence_pausing,
    sequence_turning,
    sequence_blocking,
    sequence_flinching,
    sequence_picking_up,
    sequence_head_shots,
    sequence_celebration,
    sequence_transition_to_secondary,
    sequence_secondary_idle,
    sequence_transition_to_primary,
    sequence_running,
    sequence_ammunition_icon,
    sequence_holding_for_attack,
    sequence_taunting,
    sequence_gliding,
    number_of_monster_sequences,
};

enum monster_size : int16_t { monster_is_small, monster_is_man_sized, monster_is_giant_sized };

enum monster_class : int16_t {
    class_melee,
    class_missile,
    class_suicide,
    class_special,
    class_harmless,
    class_ambient_life,
    class_observer, // only looks on
};

enum monster_sound_kind : int8_t {
    sound_attack_order,
    sound_multiple_attack_order,
    sound_attack_order_vs_undead,
    sound_move_order,
    sound_multiple_move_order,
    sound_selection,
    sound_multiple_selection,
    sound_hit_friendly_unit,
    sound_hit_by_friendly_unit,
    sound_attack_obstructed_by_friendly_unit,
    sound_attack_enemy_unit,
    sound_attack_enemy_unit_with_friends_nearby,
    sound_sprayed_by_gore,
    sound_caused_enemy_death,
    sound_caused_friendly_death,
    sound_caused_death_of_enemy_undead,
    sound_caused_multiple_enemy_deaths,
};

enum monster_attack_flags : uint16_t {
    attack_is_indirect = 1 << 0,
    attack_does_not_require_solution = 1 << 1,
    attack_aims_at_feet = 1 << 2,
    attack_leads_target = 1 << 3,
    attack_uses_ammunition = 1 << 4,
    attack_uses_carried_projectile = 1 << 5,
    attack_is_reflexive = 1 << 6,
    attack_is_special_ability = 1 << 7,
    attack_cannot_be_aborted = 1 << 8,
    attack_is_primary = 1 << 9,
    attack_avoids_friendly_units = 1 << 10,
    attack_only_vs_giants = 1 << 11,
    attack_never_vs_giants = 1 << 12,
    attack_is_fixed_pitch = 1 << 13,
    attack_does_not_shoot_over_nearby_units = 1 << 14,
    attack_lobs_at_lower_nearby_units = 1 << 15,
};

enum attack_sequence_flags : uint16_t {
    attack_sequence_normal = 1,
    attack_sequence_declinated = 2,
    attack_sequence_elevated = 4,
};

struct monster_attack_sequence {
    uint16_t flags;
    int16_t sequence;
    uint16_t skip_fraction;
    uint16_t unused;
};

struct monster_attack {
    uint16_t flags;
    uint16_t miss_fraction;
    tag projectile_tag;
    int16_t minimum_range;
    int16_t maximum_range;
    monster_attack_sequence sequences[4];
    int16_t repetitions;
    int16_t initial_velocity;
    int16_t initial_velocity_range;
    int16_t initial_velocity_error;
    int16_t recovery_time;
    int16_t recovery_time_experience_delta;
    int16_t velocity_experience_delta;
    int16_t mana_cost;                 // 8.8
    uint8_t is_marked_special_ability; // bit 0
    uint8_t unused;
    int16_t projectile; // run time
};
static_assert(sizeof(monster_attack) == 64 && offsetof(monster_attack, repetitions) == 44);

constexpr int32_t maximum_monster_attacks = 4;
constexpr int32_t number_of_monster_sounds = 10;

struct monster_definition {
    uint32_t flags;
    tag collection_tag;
    int16_t sequences[32];
    int8_t terrain_costs[16];         // negative: impassable
    uint16_t impassable_terrain_mask; // run time
    int16_t pathfinding_radius;
    uint8_t terrain_speeds[16]; // 255 is full speed
    uint16_t absorbed_fraction;
    int16_t warning_distance;
    int16_t critical_distance;
    int16_t healing_fraction; // the low byte, of 255; 0: healing harms
    int16_t initial_ammunition;
    int16_t initial_ammunition_range;
    int16_t activation_distance;
    uint16_t unused_122;
    uint16_t turning_speed;
    int16_t base_movement_speed;
    uint16_t left_handed_fraction;
    int16_t size;
    tag object_tag;
    int16_t attack_count;
    int16_t desired_projectile_volume;
    monster_attack attacks[maximum_monster_attacks];
    tag map_action_tag;
    uint16_t unused_400;
    uint16_t unused_402;
    tag exploding_tag;
    uint16_t unused_408;
    int16_t maximum_ammunition;
    uint16_t hard_death_system_shock;
    uint16_t flinch_system_shock;
    tag melee_impact_tag;
    tag dying_tag;
    tag spelling_tag;
    tag names_tag;
    tag flavor_tag;
    uint16_t unused_436;
    int16_t monster_class;
    int16_t allegiance; // 0 light, 1 dark
    int16_t experience_point_value;
    tag sound_tags[number_of_monster_sounds];
    tag blocked_impact_tag;
    tag absorbed_impact_tag;
    tag ammunition_tag;
    int16_t visibility; // -1 none, 0 nearsighted, 1 farsighted
    int16_t combined_power;
    int16_t longest_range;
    int16_t cost;
    int8_t sound_kinds[number_of_monster_sounds];
    uint16_t unused_514;
    tag entrance_tag;
    tag local_projectile_group_tag;
    tag special_ability_tag;
    tag exit_tag;
    int16_t maximum_mana;       // 8.8
    int16_t mana_recharge_rate; // 8.8 a tick
    uint16_t berserk_system_shock;
    uint16_t berserk_health_fraction;
    uint8_t unused_540[432];
    // Run time.
    int16_t name_counter;
    int16_t ammunition_projectile;
    int16_t sounds[number_of_monster_sounds];
    int16_t spelling_list;
    int16_t names_list;
    int16_t flavor_list;
    int16_t special_ability_list;
    int16_t exploding_group;
    int16_t melee_impact_group;
    int16_t dying_group;
    int16_t blocked_impact_group;
    int16_t absorbed_impact_group;
    int16_t entrance_group;
    int16_t exit_group;
    int16_t local_projectile_group;
    int16_t collection;
    int16_t object_definition;
};
static_assert(sizeof(monster_definition) == 1024);
static_assert(offsetof(monster_definition, attacks) == 140 && offsetof(monster_definition, map_action_tag) == 396);
static_assert(offsetof(monster_definition, sound_tags) == 444 && offsetof(monster_definition, entrance_tag) == 516);
static_assert(offsetof(monster_definition, name_counter) == 972 && offsetof(monster_definition, object_definition) == 1022);

extern definition_group_of<monster_definition> monster_definitions;

inline monster_definition *get_monster_definition(int32_t index) // null when there is no usable one
{
    return monster_definitions.is_usable(index) ? monster_definitions.get_for_change(index) : nullptr;
}
inline bool takes_part_in_battle(const monster_definition &it) // counts for scores and takes flags
{
    return it.monster_class != class_ambient_life && it.monster_class != class_observer;
}
int16_t load_monster_definition(tag subgroup);

void preload_monster_sequences(); // of all loaded kinds, what they show first
const monster_definition &get_default_monster_definition();
const monster_attack &get_default_monster_attack();

// From the file's byte order to ours and back.
void byte_swap_monster_attacks(monster_attack *attacks, int32_t count);

} // namespace vask
