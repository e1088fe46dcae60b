// Harm of every kind, dealt through one entry.
//
// A damage definition is part of the tag that causes it; the context says who, where and how
// strongly. Area damage either comes at once or spreads as an explosion, ring by ring.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"

namespace vask {

enum damage_type : int16_t {
    damage_explosion,
    damage_magical,
    damage_holding,
    damage_healing,
    damage_kinetic,
    damage_slashing_metal,
    damage_stoning,
    damage_slashing_claws,
    damage_explosive_electricity,
    damage_fire,
    damage_gas,
    damage_charm,
};

enum damage_flags : uint16_t {
    damage_proportional_to_velocity = 0x1,
    damage_has_area = 0x2,
    damage_does_not_interrupt = 0x4,
    damage_is_from_missile = 0x8, // of every projectile that is no melee attack
    damage_can_paralyse = 0x10,
    damage_can_stun = 0x20,
    damage_cannot_be_blocked = 0x40,
    damage_cannot_be_healed = 0x80,
    damage_spares_monsters = 0x100,
    damage_detonates_explosives = 0x200,
    damage_proportional_to_mana = 0x400,
    damage_destroys_large_objects = 0x800,
    damage_is_instantaneous = 0x1000,
    damage_spares_owner = 0x2000,
    damage_causes_no_flinch = 0x4000,
    damage_can_confuse = 0x8000,
};

struct damage_definition { // stored inside other tags
    int16_t type;          // NONE: none
    uint16_t flags;
    int16_t damage; // 8.8
    int16_t damage_range;
    int16_t radius;
    int16_t radius_range;
    int16_t rate_of_expansion; // world units a tick; below 1: it reaches nobody
    int16_t damage_to_velocity;
};
static_assert(sizeof(damage_definition) == 16);

enum damage_mode : int16_t {
    damage_reported_impact = 1, // set by the unit hit: start impact_group instead of the detonation's
    damage_is_continual = 2,
};

struct damage_context {
    int16_t owner_unit_type = NONE; // credited with the damage
    int16_t owner = NONE;           // monster
    uint16_t owner_identifier = 0;
    int16_t impact_group = NONE;
    world_point3d centre{};
    world_vector3d velocity{};
    int16_t scale = 256; // 8.8
    int16_t push = 0;
    int16_t amount = 0;
    int16_t mode = 0;
    int16_t mana = 0;
};

void initialize_damage();
void initialize_damage_for_new_map();
void dispose_damage();

void cause_damage(int16_t object, const damage_definition &definition, damage_context &context); // object may be NONE
void update_explosions();                                                                        // once a tick
void deliver_damage(int16_t object, const damage_definition &definition, damage_context &context);
void discard_most_advanced_explosion();
const data_array &get_explosions();

} // namespace vask
