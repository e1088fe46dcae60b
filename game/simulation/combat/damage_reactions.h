// What being hit does to a unit: states, flinching, retaliation, death.
#pragma once

#include "simulation/combat/damage.h"

namespace vask {

struct monster;

damage_context &monster_hit_by_damage(const damage_definition &definition, damage_context &context, int16_t monster);

int32_t get_healed_vitality(const monster &it); // the most that healing brings it to; 0: healing harms

// Handlers of the timed states, each tick.
void update_healed_monster(int16_t monster);
void update_held_monster(int16_t monster);
void update_stoned_monster(int16_t monster);
void update_paralysed_monster(int16_t monster);
void wander_confused_monster(int16_t monster);

enum built_in_effect : int16_t {
    effect_healing_begins,
    effect_healing,
    effect_paralysis_changes,
    effect_paralysis,
    effect_unused,
    effect_stoning_begins,
    effect_stoning,
    effect_stone_is_hit,
    effect_stone_dies,
    effect_appears,
    effect_vanishes,
    effect_appears_electric,
    effect_vanishes_electric,
    effect_held,
    number_of_built_in_effects,
};
void resolve_built_in_projectile_groups(); // for a new map
int16_t get_built_in_projectile_group(int16_t effect);
void start_built_in_effect(int16_t monster, int16_t effect);

void set_monster_tint(int16_t monster, int16_t tint, int16_t ticks); // an object_tint; 0: none
void delete_tint_overlay(int16_t object);                            // the old look that still fades
void set_monster_invisibility(int16_t monster, bool is_invisible);
void assign_new_monster_identifier(int16_t monster); // old references no longer find it

enum death_kind : int16_t { death_soft = 38, death_hard = 39, death_quiet = 40 };
void kill_monster(int16_t monster, const damage_definition *definition, damage_context &context, int16_t kind);

} // namespace vask
