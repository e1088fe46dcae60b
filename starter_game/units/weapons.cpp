#include "starter_game/units/weapons.h"

#include "simulation/combat/projectile_definitions.h"
#include "simulation/world/objects.h"
#include "starter_game/art/art.h"
#include "starter_game/sounds/sounds.h"
#include "starter_game/units/effect_tags.h"

#include <string>
#include <vector>

namespace starter_game {

using namespace vask;

namespace {

// How projectiles move.
constexpr tag thrown_body = "thro"_tag, floating_body = "floa"_tag, rising_body = "risi"_tag, small_rising_body = "puff"_tag,
              heavy_body = "heav"_tag, touchy_body = "touc"_tag;

bool write_projectile(tag code, const char *name, projectile_definition projectile)
{
    projectile.flight_sound_tag = get_flight_sound(code);
    projectile.rebound_sound_tag = get_rebound_sound(code);
    return write_tag("proj"_tag, code, name, 1, encode_definition(projectile_definitions, projectile));
}

struct group_part {
    tag projectile;
    int16_t least, more;
    uint32_t flags = 0;
    double chance = 1;
};
bool write_group(tag code, const char *name, const std::vector<group_part> &parts, tag cloud = no_tag, tag wave = no_tag)
{
    projectile_group_definition group = get_default_projectile_group_definition();
    group.local_projectile_group_tag = cloud;
    group.mesh_effect_tag = wave;
    group.sound_tag = get_group_sound(code);
    for (const group_part &part : parts) {
        projectile_group_element &element = group.elements[group.element_count++];
        element.projectile_tag = part.projectile;
        element.count = {part.least, part.more};
        element.flags = part.flags;
        element.appearing_fraction = static_cast<uint16_t>(part.chance * 65535);
    }
    return write_tag("prgr"_tag, code, name, 1, encode_definition(projectile_group_definitions, group));
}

bool write_bodies()
{
    object_definition thrown = get_default_object_definition(), floating = get_default_object_definition(),
                      rising = get_default_object_definition();
    thrown.elasticity = 90;
    floating.gravity = 0;
    rising.gravity = 1;
    rising.terminal_velocity = 9;
    object_definition puff = rising;
    puff.scale = 110;
    puff.scale_range = 60;
    object_definition heavy = thrown, touchy = thrown;
    heavy.elasticity = 70;
    heavy.vitality = 500;
    touchy.vitality = 50;
    touchy.scale = 400; // to be found in the grass
    return write_tag("obje"_tag, heavy_body, "heavy things", 1, encode_definition(object_definitions, heavy)) &&
        write_tag("obje"_tag, touchy_body, "touchy things", 1, encode_definition(object_definitions, touchy)) &&
        write_tag("obje"_tag, small_rising_body, "small rising things", 1, encode_definition(object_definitions, puff)) &&
        write_tag("obje"_tag, thrown_body, "thrown things", 1, encode_definition(object_definitions, thrown)) &&
        write_tag("obje"_tag, floating_body, "floating things", 1, encode_definition(object_definitions, floating)) &&
        write_tag("obje"_tag, rising_body, "rising things", 1, encode_definition(object_definitions, rising));
}

projectile_definition make_flying(effect_sequence sequence, tag body = thrown_body)
{
    projectile_definition it = get_default_projectile_definition();
    it.collection_tag = effect_art;
    it.flight_sequence = sequence;
    it.object_tag = body;
    return it;
}

// Only to look at: it touches nothing and ends with its pictures.
projectile_definition make_sight(effect_sequence sequence, tag body, int16_t scatter)
{
    projectile_definition it = make_flying(sequence, body);
    it.flags = projectile_detonates_when_animation_loops | projectile_cannot_be_accelerated | projectile_animates_at_rest;
    it.detonation_frequency = it.media_detonation_frequency = 0;
    it.random_initial_velocity = scatter;
    it.splash_type = NONE;
    return it;
}

bool write_sights()
{
    projectile_definition blood = make_sight(blood_sprays, thrown_body, 9), stain = make_sight(blood_drops, thrown_body, 14);
    blood.flags |= projectile_is_bloody;
    stain.flags = projectile_is_bloody | projectile_bloodies_landscape | projectile_cannot_be_accelerated;
    stain.detonation_frequency = 65535;
    stain.lifespan = {60, 0};
    stain.debris_sequence = blood_stain;
    stain.splash_type = NONE;

    projectile_definition splinter = make_flying(splinter_flies), stone = make_flying(stone_flies);
    for (projectile_definition *it : {&splinter, &stone}) {
        it->flags = projectile_cannot_be_accelerated;
        it->detonation_frequency = 16000;
        it->random_initial_velocity = 22;
        it->lifespan = {40, 60};
        it->splash_type = NONE;
    }
    stone.contrail_tag = "dust"_tag;
    stone.ticks_between_contrails = 4;
    stone.maximum_contrails = 4;

    // An arrow that has missed, or gone through, stands in the ground for up to half a minute. If they all stayed, a
    // long battle would run out of objects, and nobody could shoot or strike any more.
    projectile_definition stuck = make_flying(arrow_sticks);
    stuck.flags = projectile_cannot_be_accelerated;
    stuck.detonation_frequency = stuck.media_detonation_frequency = 0;
    stuck.lifespan = {450, 450};
    return write_projectile("bloo"_tag, "blood spray", blood) && write_projectile("drop"_tag, "blood drop", stain) &&
        write_projectile("spar"_tag, "spark", make_sight(spark_glows, thrown_body, 12)) &&
        write_projectile("dust"_tag, "dust", make_sight(dust_rises, rising_body, 3)) &&
        write_projectile("smok"_tag, "smoke", make_sight(smoke_rises, rising_body, 5)) &&
        write_projectile("puff"_tag, "puff", make_sight(smoke_rises, small_rising_body, 2)) &&
        write_projectile("fire"_tag, "fireball", make_sight(explosion_bursts, floating_body, 0)) &&
        write_projectile("wave"_tag, "splash", make_sight(water_splashes, floating_body, 0)) &&
        write_projectile("glow"_tag, "healing light", make_sight(healing_light_shines, floating_body, 2)) &&
        write_projectile("spli"_tag, "splinter", splinter) && write_projectile("ston"_tag, "stone", stone) &&
        write_projectile("stuc"_tag, "stuck arrow", stuck);
}

constexpr uint32_t central = projectile_group_element_is_central, on_ground = projectile_group_element_is_on_ground;

bool write_sight_groups()
{
    return write_group(wound_group, "wound", {{"bloo"_tag, 1, 2}, {"drop"_tag, 1, 2}}) &&
        write_group(parry_group, "parry", {{"spar"_tag, 2, 3}}) &&
        write_group("gore"_tag, "body bursts", {{"bloo"_tag, 4, 4}, {"drop"_tag, 6, 6}, {"dust"_tag, 1, 2}}) &&
        write_group(splash_group, "splash", {{"wave"_tag, 1, 0, central}}) &&
        write_group("stuc"_tag, "arrow lands", {{"stuc"_tag, 1, 0, central, 0.6}}) &&
        write_group(splinter_group, "wood breaks", {{"spli"_tag, 3, 4}, {"dust"_tag, 2, 2}}) &&
        write_group("heal"_tag, "wound closes", {{"glow"_tag, 1, 0, central}}) &&
        write_group(burst_group, "explosion",
            {{"fire"_tag, 1, 0, central}, {"smok"_tag, 3, 3, central}, {"ston"_tag, 4, 5, central}}, spark_burst,
            explosion_wave) &&
        write_group("zapp"_tag, "lightning strikes", {{"smok"_tag, 2, 2, central}}, spark_burst);
}

bool write_weapons()
{
    projectile_definition blow = get_default_projectile_definition();
    blow.flags = projectile_is_melee_attack;
    blow.object_tag = floating_body;
    blow.splash_type = NONE;
    blow.damage = {.type = damage_slashing_metal,
        .flags = 0,
        .damage = 76,
        .damage_range = 70,
        .radius = 0,
        .radius_range = 0,
        .rate_of_expansion = 0,
        .damage_to_velocity = 0};

    projectile_definition axe = blow, knife = blow;
    axe.damage.damage = 170;
    knife.damage.damage = knife.damage.damage_range = 44;

    projectile_definition arrow = make_flying(arrow_flies);
    arrow.detonation_tag = "stuc"_tag;
    arrow.damage = {.type = damage_slashing_metal,
        .flags = 0,
        .damage = 84,
        .damage_range = 60,
        .radius = 0,
        .radius_range = 0,
        .rate_of_expansion = 0,
        .damage_to_velocity = 0};

    projectile_definition bomb = make_flying(bomb_flies);
    bomb.flags = projectile_can_set_landscape_on_fire;
    bomb.tracking_priority = 3;
    bomb.detonation_tag = burst_group;
    bomb.debris_sequence = scorch_mark;
    bomb.contrail_tag = "puff"_tag;
    bomb.ticks_between_contrails = 5;
    bomb.splash_type = 1;
    bomb.damage = {.type = damage_explosion,
        .flags = damage_has_area | damage_can_stun | damage_detonates_explosives,
        .damage = 330,
        .damage_range = 120,
        .radius = 900,
        .radius_range = 200,
        .rate_of_expansion = 90,
        .damage_to_velocity = 620};

    // What a dead thrower leaves behind lies in wait for the next explosion.
    projectile_definition charge = bomb;
    charge.object_tag = touchy_body;
    charge.flags = projectile_becomes_dormant_at_rest;
    charge.projectile_class = projectile_explosive_object;
    charge.contrail_tag = no_tag;
    charge.detonation_frequency = charge.media_detonation_frequency = 0;
    charge.random_initial_velocity = 12;
    charge.volume = bomb_volume;

    projectile_definition keg = bomb;
    keg.flags |= projectile_detonates_immediately;
    keg.contrail_tag = no_tag;
    keg.damage.damage = 620;
    keg.damage.radius = 1400;

    projectile_definition healing = make_flying(healing_light_shines, floating_body);
    healing.flags = projectile_is_centered_on_target | projectile_is_melee_attack;
    healing.splash_type = NONE;
    healing.detonation_tag = "heal"_tag;
    healing.damage = {.type = damage_healing,
        .flags = 0,
        .damage = 256,
        .damage_range = 0,
        .radius = 0,
        .radius_range = 0,
        .rate_of_expansion = 0,
        .damage_to_velocity = 0};

    projectile_definition bolt = get_default_projectile_definition();
    bolt.flags = projectile_is_lightning;
    bolt.lightning_tag = lightning_strike;
    bolt.object_tag = floating_body;
    bolt.detonation_tag = "zapp"_tag;
    bolt.damage = {.type = damage_explosive_electricity,
        .flags = damage_has_area | damage_is_instantaneous | damage_spares_owner,
        .damage = 150,
        .damage_range = 90,
        .radius = 320,
        .radius_range = 0,
        .rate_of_expansion = 0,
        .damage_to_velocity = 0};
    return write_projectile(axe_blow, "axe blow", axe) && write_projectile(knife_stab, "knife stab", knife) &&
        write_projectile(keg_blast, "powder keg", keg) && write_projectile(called_lightning, "lightning", bolt) &&
        write_projectile(carried_bomb, "carried bomb", charge) && write_projectile(sword_blow, "sword blow", blow) &&
        write_projectile(flying_arrow, "arrow", arrow) && write_projectile(thrown_bomb, "bomb", bomb) &&
        write_projectile(healing_touch, "healing touch", healing);
}

// The dying figure falls, and then lies where it fell. Explosions throw the dead about, and in the end
// tear them apart.
bool write_death(tag collection, const std::string &name, int16_t dies, int16_t lies_dead)
{
    const tag falling = change_last_letter(collection, 'f'), lying = change_last_letter(collection, 'l'),
              flung = change_last_letter(collection, 'g');
    const bool bleeds = collection != straw_unit;
    const tag spray = bleeds ? "bloo"_tag : "dust"_tag, drop = bleeds ? "drop"_tag : "spli"_tag;

    projectile_definition corpse = get_default_projectile_definition();
    corpse.flags = projectile_uses_owner_colors | projectile_becomes_dormant_at_rest;
    corpse.collection_tag = collection;
    corpse.flight_sequence = lies_dead;
    corpse.object_tag = heavy_body;
    corpse.splash_type = NONE;
    corpse.detonation_tag = bleeds ? "gore"_tag : splinter_group;
    corpse.detonation_frequency = corpse.media_detonation_frequency = 0;

    projectile_definition fall = corpse;
    fall.flags = projectile_uses_owner_colors | projectile_detonates_when_animation_loops | projectile_animates_at_rest |
        projectile_cannot_be_accelerated;
    fall.flight_sequence = dies;
    fall.promotion_fraction = 65535;
    fall.promotion_projectile_tag = lying;

    projectile_definition flight = corpse; // away from what killed it
    flight.inertia = {-330, 120};
    flight.random_initial_velocity = 14;

    std::vector<group_part> death = {{falling, 1, 0, central | on_ground}, {drop, 2, 3}, {"dust"_tag, 1, 1, on_ground}};
    if (collection == figure_arts[powder_carrier_figure].collection) // his fuse burns on
        death.push_back({keg_blast, 1, 0, central});
    return write_projectile(lying, (name + " lying").c_str(), corpse) &&
        write_projectile(falling, (name + " falling").c_str(), fall) &&
        write_projectile(flung, (name + " flung").c_str(), flight) &&
        write_group(get_violent_death_group(collection), (name + " is torn away").c_str(),
            {{flung, 1, 0}, {spray, 2, 3}, {drop, 4, 4}, {"dust"_tag, 1, 1}}) &&
        write_group(get_death_group(collection), (name + " dies").c_str(), death);
}

// Effects that the game itself starts; it looks for each of them.
bool write_built_in_effects()
{
    projectile_definition mark = get_default_projectile_definition();
    mark.object_tag = floating_body;
    mark.lifespan = {30, 0};
    if (!write_projectile("indc"_tag, "first indicator trail", mark) ||
        !write_projectile("inst"_tag, "second indicator trail", mark))
        return false;
    struct effect {
        tag code;
        const char *name;
        tag projectile;
    };
    constexpr effect groups[] = {
        {"inhs"_tag, "healing begins", "glow"_tag},
        {"inhe"_tag, "being healed", no_tag},
        {"inps"_tag, "paralysis begins", "spar"_tag},
        {"inpe"_tag, "being paralysed", no_tag},
        {"inpd"_tag, "paralysed death", no_tag},
        {"inss"_tag, "stoning begins", "dust"_tag},
        {"inse"_tag, "turning to stone", no_tag},
        {"insi"_tag, "stone is hit", "ston"_tag},
        {"insd"_tag, "stone breaks", "ston"_tag},
        {"inti"_tag, "brought in", "glow"_tag},
        {"into"_tag, "taken out", "glow"_tag},
        {"inte"_tag, "brought in slowly", "glow"_tag},
        {"in01"_tag, "being held", no_tag},
    };
    for (const effect &it : groups)
        if (!(it.projectile == no_tag ? write_group(it.code, it.name, {})
                                      : write_group(it.code, it.name, {{it.projectile, 1, 1, central}})))
            return false;
    return true;
}

} // namespace

bool write_weapon_tags()
{
    for (const figure_art &art : figure_arts)
        if (!write_death(art.collection, art.name, figure_dies, figure_lies_dead))
            return false;
    for (const named_code &art : creature_arts)
        if (!write_death(art.code, art.name, creature_dies, creature_lies_dead))
            return false;
    return write_bodies() && write_sights() && write_sight_groups() && write_weapons() && write_built_in_effects();
}

} // namespace starter_game
