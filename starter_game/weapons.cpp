#include "starter_game/weapons.h"

#include "combat/projectile_definitions.h"
#include "starter_game/art.h"
#include "world/objects.h"

#include <string>

namespace starter_game {

using namespace vask;

namespace {

constexpr tag thrown_body = "thro"_tag, still_body = "stil"_tag; // how projectiles move

bool write_projectile(tag code, const char *name, const projectile_definition &projectile)
{
    return write_tag("proj"_tag, code, name, 1, encode_definition(projectile_definitions, projectile));
}

struct group_part { tag projectile; int16_t least, more; uint32_t flags; };
bool write_group(tag code, const char *name, std::initializer_list<group_part> parts)
{
    projectile_group_definition group = get_default_projectile_group_definition();
    for (const group_part &part : parts) {
        projectile_group_element &element = group.elements[group.element_count++];
        element.projectile_tag = part.projectile;
        element.count = {part.least, part.more};
        element.flags = part.flags;
    }
    return write_tag("prgr"_tag, code, name, 1, encode_definition(projectile_group_definitions, group));
}

bool write_bodies()
{
    object_definition thrown = default_object_definition, still = default_object_definition;
    thrown.elasticity = 90;
    still.gravity = -1;
    return write_tag("obje"_tag, thrown_body, "thrown things", 1, encode_definition(object_definitions, thrown)) &&
        write_tag("obje"_tag, still_body, "light things", 1, encode_definition(object_definitions, still));
}

projectile_definition make_flying(effect_sequence sequence)
{
    projectile_definition it = get_default_projectile_definition();
    it.collection_tag = effect_art;
    it.flight_sequence = sequence;
    it.object_tag = thrown_body;
    return it;
}

projectile_definition make_blow(int16_t damage, int16_t range)
{
    projectile_definition blow = get_default_projectile_definition();
    blow.flags = projectile_is_melee_attack;
    blow.object_tag = still_body;
    blow.damage.type = damage_slashing_metal;
    blow.damage.damage = damage;
    blow.damage.damage_range = range;
    return blow;
}

bool write_weapons()
{
    projectile_definition arrow = make_flying(arrow_flies);
    arrow.damage.type = damage_kinetic;
    arrow.damage.damage = 84;
    arrow.damage.damage_range = 60;

    projectile_definition bomb = make_flying(bomb_flies);
    bomb.tracking_priority = 3;
    bomb.damage = {.type = damage_explosion, .flags = damage_has_area | damage_can_stun, .damage = 330, .damage_range = 120,
        .radius = 900, .radius_range = 200, .rate_of_expansion = 90, .damage_to_velocity = 40};

    projectile_definition healing = get_default_projectile_definition();
    healing.flags = projectile_is_centered_on_target;
    healing.object_tag = still_body;
    healing.damage.type = damage_healing;
    healing.damage.damage = 256;
    return write_projectile(sword_blow, "sword blow", make_blow(76, 70)) && write_projectile(flying_arrow, "arrow", arrow) &&
        write_projectile(thrown_bomb, "bomb", bomb) && write_projectile(healing_touch, "healing touch", healing);
}

// The dying figure falls, and then lies where it fell.
bool write_death(figure_kind kind)
{
    const figure_art &art = figure_arts[kind];
    const std::string name = art.name;
    const tag falling = (art.collection & 0xFFFFFF00) | 'f', lying = (art.collection & 0xFFFFFF00) | 'l';

    projectile_definition corpse = get_default_projectile_definition();
    corpse.flags = projectile_uses_owner_colors | projectile_becomes_dormant_at_rest | projectile_cannot_be_accelerated;
    corpse.collection_tag = art.collection;
    corpse.flight_sequence = figure_lies_dead;
    corpse.object_tag = thrown_body;
    corpse.detonation_frequency = corpse.media_detonation_frequency = 0;

    projectile_definition fall = corpse;
    fall.flags = projectile_uses_owner_colors | projectile_detonates_when_animation_loops | projectile_animates_at_rest | projectile_cannot_be_accelerated;
    fall.flight_sequence = figure_dies;
    fall.promotion_fraction = 65535;
    fall.promotion_projectile_tag = lying;
    return write_projectile(lying, (name + " lying").c_str(), corpse) && write_projectile(falling, (name + " falling").c_str(), fall) &&
        write_group(death_groups[kind], (name + " dies").c_str(), {{falling, 1, 0, projectile_group_element_is_central | projectile_group_element_is_on_ground}});
}

// Effects that the game itself starts; it looks for each of them.
bool write_built_in_effects()
{
    projectile_definition mark = get_default_projectile_definition();
    mark.object_tag = still_body;
    mark.lifespan = {30, 0};
    if (!write_projectile("indc"_tag, "first indicator trail", mark) || !write_projectile("inst"_tag, "second indicator trail", mark))
        return false;
    constexpr struct { tag code; const char *name; } groups[] = {
        {"inhs"_tag, "healing begins"}, {"inhe"_tag, "being healed"}, {"inps"_tag, "paralysis begins"}, {"inpe"_tag, "being paralysed"},
        {"inpd"_tag, "paralysed death"}, {"inss"_tag, "stoning begins"}, {"inse"_tag, "turning to stone"}, {"insi"_tag, "stone is hit"},
        {"insd"_tag, "stone breaks"}, {"inti"_tag, "brought in"}, {"into"_tag, "taken out"}, {"inte"_tag, "brought in slowly"},
        {"in01"_tag, "being held"},
    };
    for (const auto &group : groups)
        if (!write_group(group.code, group.name, {}))
            return false;
    return true;
}

} // namespace

bool write_weapon_tags()
{
    for (int32_t kind = 0; kind < number_of_figure_kinds; ++kind)
        if (!write_death(static_cast<figure_kind>(kind)))
            return false;
    return write_bodies() && write_weapons() && write_built_in_effects() && write_group(wound_group, "wound", {}) && write_group(parry_group, "parry", {});
}

} // namespace starter_game
