#include "simulation/combat/damage_reactions.h"

#include "simulation/combat/artifacts.h"
#include "simulation/combat/attacks.h"
#include "simulation/combat/monster_sounds.h"
#include "simulation/combat/projectiles.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/match/game_data.h"
#include "simulation/match/players.h"
#include "simulation/match/statistics.h"
#include "simulation/presentation.h"
#include "simulation/units/monsters.h"
#include "simulation/units/path.h"
#include "simulation/units/unit_commands.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/objects.h"
#include "simulation/world/unit_definitions.h"

#include <algorithm>

namespace vask {

namespace {

constexpr tag built_in_group_tags[number_of_built_in_effects] = {"inhs"_tag, "inhe"_tag, "inps"_tag, "inpe"_tag, "inpd"_tag,
    "inss"_tag, "inse"_tag, "insi"_tag, "insd"_tag, "inti"_tag, "into"_tag, "inte"_tag, "inte"_tag, "in01"_tag};
int16_t built_in_groups[number_of_built_in_effects];

// A unit's reactions may start projectiles that end it. Its index tells: no unit comes into being
// meanwhile, but a unit that is charmed or goes berserk changes its identifier.
bool is_gone(int16_t index) { return !monsters.get(index); }

void abort_attack(int16_t index)
{
    if (monsters[index].action == action_attacking)
        fire_monster_attack(index, static_cast<int8_t>(monsters[index].sub_action), fire_abort);
}

bool is_in_timed_state(const monster &it) { return it.action >= action_being_healed && it.action <= action_paralysed; }

void report_impact(damage_context &context, int16_t group)
{
    context.mode |= damage_reported_impact;
    context.impact_group = group;
}

int32_t get_shock(int32_t amount, int32_t maximum)
{
    return maximum <= 0 || amount > maximum ? 65535 : std::min(amount * 65536 / maximum, 65535);
}

void gain_experience(int16_t index, int32_t points)
{
    monster &it = monsters[index];
    it.experience = static_cast<int8_t>(std::min(it.experience + std::abs(points), INT8_MAX));
    refresh_unit_description(index);
}

// Friends and enemies count alike for a unit that everybody hunts.
bool counts_as_enemy_anyway(const monster &victim)
{
    return game_data->net_game_type == scoring_hunting && victim.status_flags & monster_is_target;
}

// What is known of a hit while the unit reacts to it.
struct hit {
    const damage_definition &damage;
    damage_context &context;
    int16_t index;
    int32_t amount = 0, shock = 0;
    bool has_impact = false;
    int16_t impact_group = NONE;
    bool is_killed = false, was_absorbed = false, is_stunned = false, flinches = false;

    void set_impact(int16_t group)
    {
        has_impact = true;
        impact_group = group;
    }
};

// Holding, healing and stoning replace the damage. True: that was all. What is held already is hurt.
bool enter_special_state(hit &it)
{
    monster &victim = monsters[it.index];
    switch (it.damage.type) {
    case damage_holding:
        if (victim.action == action_held)
            return false;
        abort_attack(it.index);
        if (is_gone(it.index))
            return true;
        set_monster_action(it.index, action_held, 0);
        victim.action_timer = static_cast<int16_t>(it.context.amount * ticks_per_second / 256);
        break;
    case damage_healing:
        abort_attack(it.index);
        if (is_gone(it.index))
            return true;
        set_monster_action(it.index, action_being_healed, 0);
        break;
    case damage_stoning:
        if (!get_effect_modifiers(get_body(victim))[stone_modifier])
            return true;
        if (victim.action != action_stoned)
            set_monster_action(it.index, action_stoned, sub_action_turning_to_stone);
        break;
    default: return false;
    }
    report_impact(it.context, NONE);
    return true;
}

// True: the blow was parried altogether.
bool block_blow(hit &it)
{
    const monster &victim = monsters[it.index];
    if (victim.action != action_blocking || !(victim.flags & monster_attacks_target) || victim.target != it.context.owner)
        return false;
    it.set_impact(get_definition_of(victim)->blocked_impact_group);
    if (!(it.damage.flags & damage_cannot_be_blocked))
        return true;
    it.amount /= 2;
    return false;
}

void adjust_for_stone_and_difficulty(hit &it)
{
    monster &victim = monsters[it.index];
    const object &body = get_body(victim);
    if (victim.status_flags & monster_is_invisible)
        set_monster_invisibility(it.index, false);
    if (victim.action == action_stoned) {
        it.amount *= 2;
        it.set_impact(get_built_in_projectile_group(effect_stone_is_hit));
    } else if (get_definition_of(victim)->flags & monster_turns_to_stone_when_killed &&
        body.vitality < body.maximum_vitality / 4) {
        set_monster_action(it.index, action_stoned, sub_action_turning_to_stone);
    }

    const player *owner = players.get(victim.player);
    if (game_has_option(option_campaign) && owner && !owner->is_computer_controlled &&
        !(victim.flags & monster_cannot_be_commanded)) {
        if (game_data->difficulty == 0)
            it.amount /= 2;
        else if (game_data->difficulty == 1)
            it.amount = it.amount * 3 / 4;
    }
}

void charm(hit &it)
{
    monster &victim = monsters[it.index];
    const unit_definition *charmer = unit_definitions.get(it.context.owner_unit_type);
    if (!charmer || charmer->player == NONE || charmer->player == victim.player)
        return;
    assign_new_monster_identifier(it.index);
    notify_monster_removed(it.index, false);
    change_monster_owner(it.index, charmer->player);
    forget_monster_target(victim);
    resume_monster(it.index);
    it.has_impact = false;
}

void confuse(hit &it)
{
    monster &victim = monsters[it.index];
    if (victim.status_flags & monster_is_confused)
        return;
    victim.status_flags |= monster_is_confused;
    victim.status_flags &= ~(monster_could_not_attack | monster_shoots_past_models);
    victim.target = NONE;
    victim.waypoint_count = 0;
    victim.confusion_timer = static_cast<int16_t>(it.context.mana * ticks_per_second / 256 / 5);
    victim.flags &= ~(monster_has_attack_order | monster_has_order | monster_attack_is_forced | monster_attacks_target |
        monster_attacks_location | monster_plans_movement | monster_keeps_going | monster_found_no_solution |
        monster_special_ability_requested | monster_idles_after_attack | monster_is_locked_on_target);
    victim.flags |= monster_target_changed;
    delete_path(&victim.path);

    const object &body = get_body(victim);
    new_local_projectile_group_request request;
    request.definition = load_optional_definition(local_projectile_group_definitions, "coef"_tag);
    if (request.definition == NONE)
        return;
    request.center = body.location;
    request.central_object = victim.object;
    request.central_object_identifier = body.identifier;
    victim.effect_group = new_local_projectile_group(request);
}

void suffer(hit &it)
{
    monster &victim = monsters[it.index];
    uint16_t result = 0;
    int16_t damage_done = 0;
    it.is_killed = damage_object(victim.object, it.damage, static_cast<int16_t>(std::min(it.amount, 32767)),
        get_definition_of(victim)->absorbed_fraction, &result, &damage_done);
    it.amount = damage_done;
    it.was_absorbed = result & damage_result_missed;
    it.is_stunned = result & damage_result_stuns;
    if (it.is_killed)
        return;
    if (result & damage_result_paralyses && !is_in_timed_state(victim)) {
        set_monster_action(it.index, action_paralysed, sub_action_paralysis_begins);
        if (is_gone(it.index))
            return;
    }
    if (it.was_absorbed)
        it.set_impact(get_definition_of(victim)->absorbed_impact_group);
    else if (!it.amount)
        it.impact_group = NONE;
    if (result & damage_result_charms)
        charm(it);
    if (result & damage_result_confuses)
        confuse(it);
}

void decide_flinch(hit &it)
{
    const monster &victim = monsters[it.index];
    const bool is_frozen = victim.action == action_paralysed || victim.action == action_held || victim.action == action_stoned;
    const bool is_healing_in_vain = victim.action == action_being_healed && victim.flags & monster_healing_does_not_restore;
    it.flinches = (it.shock >= get_definition_of(victim)->flinch_system_shock || it.is_stunned) && !is_frozen &&
        (it.amount || it.was_absorbed) && !is_healing_in_vain && !(it.damage.flags & damage_causes_no_flinch);
}

void go_berserk(hit &it)
{
    monster &victim = monsters[it.index];
    const monster_definition &definition = *get_definition_of(victim);
    const object &body = get_body(victim);
    const bool is_shocked = definition.berserk_system_shock && it.shock > definition.berserk_system_shock;
    const bool is_weak = definition.berserk_health_fraction && body.maximum_vitality > 0 &&
        body.vitality * 65536 / body.maximum_vitality < definition.berserk_health_fraction;
    if (victim.status_flags & monster_is_berserk || (!is_shocked && !is_weak))
        return;
    assign_new_monster_identifier(it.index);
    victim.status_flags |= monster_is_berserk;
    victim.flags &= ~(monster_has_attack_order | monster_has_order | monster_attack_is_forced | monster_attacks_target |
        monster_special_ability_requested | monster_idles_after_attack | monster_is_locked_on_target);
    victim.target = NONE;
    start_monster_taunt(it.index);
}

void interrupt_attack(hit &it)
{
    const monster &victim = monsters[it.index];
    if (!it.flinches || victim.action != action_attacking)
        return;
    const monster_attack *attack = get_monster_attack(it.index, static_cast<int8_t>(victim.sub_action));
    if ((attack && attack->flags & attack_cannot_be_aborted) || it.damage.flags & damage_does_not_interrupt)
        it.flinches = false;
    else
        abort_attack(it.index);
}

void complain_about_friend(const hit &it)
{
    if (game_random() & 1)
        play_monster_sound(it.context.owner, it.is_killed ? sound_caused_friendly_death : sound_hit_friendly_unit);
    else
        play_monster_sound(it.index, sound_hit_by_friendly_unit);
}

void reward_attacker(const hit &it)
{
    const monster &attacker = monsters[it.context.owner];
    const monster_definition &definition = *get_definition_of(monsters[it.index]);
    if (!(definition.flags & monster_is_inanimate)) {
        play_monster_sound(it.context.owner,
            definition.flags & monster_is_undead ? sound_caused_death_of_enemy_undead : sound_caused_enemy_death);
        if (attacker.status_flags & monster_is_berserk && game_random() & 3)
            start_monster_taunt(it.context.owner);
    }
    gain_experience(it.context.owner, definition.experience_point_value);
}

void retaliate(const hit &it)
{
    monster &victim = monsters[it.index];
    const monster_definition &definition = *get_definition_of(victim);
    if (victim.action == action_attacking && !it.flinches)
        return;

    const bool is_forced = victim.flags & monster_attack_is_forced;
    uint16_t priority = target_calls_for_help;
    bool keeps_away = definition.monster_class >= class_suicide;
    if (!(it.damage.flags & damage_is_from_missile)) {
        // Who is held up on his way to what he was told to attack strikes back all the same.
        const bool gets_on = victim.action == action_moving && victim.status_flags & monster_moved && !victim.counter;
        const bool is_held_up =
            victim.flags & monster_has_attack_order && victim.status_flags & monster_could_not_attack && !gets_on;
        priority |= target_prefers_facing | (is_held_up ? target_overrides_orders : 0);
    } else {
        const int32_t distance = distance2d(get_body(victim).location, get_body(monsters[it.context.owner]).location);
        if (definition.monster_class == class_melee && distance > definition.critical_distance)
            return;
        if (definition.monster_class == class_missile) {
            if (victim.flags & monster_attacks_target && victim.status_flags & monster_could_not_attack && !is_forced) {
                victim.flags &= ~monster_attacks_target;
                if (!(victim.flags & monster_attacks_location))
                    victim.flags &= ~monster_has_attack_order;
            }
            keeps_away = distance > definition.activation_distance;
        }
    }
    if (!set_monster_target(it.index, it.context.owner, priority))
        return;
    if (definition.monster_class == class_melee && !(it.damage.flags & damage_is_from_missile))
        victim.flags |= monster_is_locked_on_target;
    if (keeps_away && !is_forced)
        victim.flags |= monster_keeps_away;
}

void react_to_attacker(const hit &it)
{
    const monster &victim = monsters[it.index];
    const monster *attacker = monsters.get(it.context.owner, it.context.owner_identifier);
    if (!attacker || (!it.is_killed && victim.status_flags & (monster_is_confused | monster_is_berserk)))
        return;
    if (attacker->team == victim.team && !counts_as_enemy_anyway(victim))
        complain_about_friend(it);
    else if (it.is_killed)
        reward_attacker(it);
    else
        retaliate(it);
}

int16_t get_death_kind(const hit &it)
{
    const monster &victim = monsters[it.index];
    switch (it.damage.type) {
    case damage_gas: return death_soft;
    case damage_explosion:
    case damage_magical:
    case damage_explosive_electricity: return death_hard;
    default:
        return victim.action == action_stoned || it.shock > get_definition_of(victim)->hard_death_system_shock ? death_hard
                                                                                                               : death_soft;
    }
}

void note_damage(const hit &it)
{
    const monster &victim = monsters[it.index];
    const uint16_t key_status = victim.status_flags & (monster_is_key_unit | monster_is_target);
    if (!(victim.flags & monster_cannot_be_commanded) || key_status)
        record_damage_statistics(it.context.owner_unit_type, victim.unit_definition, static_cast<int16_t>(it.amount),
            it.is_killed, key_status != 0, victim.status_flags & monster_is_unscored, victim.player);
}

void note_harmful_healing(const monster &it, int32_t amount, bool is_killed)
{
    const monster *healer = monsters.get(it.last_attacker);
    record_damage_statistics(healer ? healer->unit_definition : NONE, it.unit_definition, static_cast<int16_t>(amount),
        is_killed, it.status_flags & monster_is_key_unit, it.status_flags & monster_is_unscored, it.player);
}

// The healer's art kills the undead.
void kill_healed_undead(int16_t index)
{
    monster &it = monsters[index];
    const monster *healer = monsters.get(it.last_attacker);
    note_harmful_healing(it, 0, true);
    if (healer && (healer->team != it.team || counts_as_enemy_anyway(it)))
        gain_experience(it.last_attacker, get_definition_of(it)->experience_point_value);
    damage_context context;
    get_object_point(object_point_middle, it.object, &context.centre);
    kill_monster(index, nullptr, context, death_soft);
}

} // namespace

damage_context &monster_hit_by_damage(const damage_definition &damage, damage_context &context, int16_t index)
{
    monster &victim = monsters[index];
    if (victim.is_dying)
        return context;
    victim.last_attacker = context.owner;
    hit it{damage, context, index};
    if (enter_special_state(it))
        return context;

    if (damage.type == damage_slashing_metal || damage.type == damage_slashing_claws)
        it.set_impact(get_definition_of(victim)->melee_impact_group);
    it.amount = context.amount;
    it.shock = get_shock(it.amount, get_body(victim).maximum_vitality);
    if (!block_blow(it)) {
        // Whoever is killed in the middle of an attack still looses it, anywhere.
        constexpr void (*reactions[])(hit & it) = {
            adjust_for_stone_and_difficulty, suffer, decide_flinch, go_berserk, interrupt_attack};
        for (void (*react)(hit & it) : reactions) {
            react(it);
            if (is_gone(index))
                return context;
        }
        react_to_attacker(it);
        note_damage(it);
        if (it.is_killed) {
            kill_monster(index, &damage, context, get_death_kind(it));
            it.impact_group = NONE;
        } else if (it.flinches) {
            set_monster_action(index, action_flinching, 0);
        }
    }
    if (it.has_impact)
        report_impact(context, it.impact_group);
    return context;
}

int32_t get_healed_vitality(const monster &it)
{
    return get_body(it).maximum_vitality * (get_definition_of(it)->healing_fraction & 0xFF) / 256;
}

void update_healed_monster(int16_t index)
{
    constexpr int32_t healing_ticks = 75;
    monster &it = monsters[index];
    object &body = get_body(it);
    const int32_t fraction = get_definition_of(it)->healing_fraction & 0xFF;
    bool is_done = true;
    if (!fraction) {
        const int32_t step = body.maximum_vitality / healing_ticks;
        is_done = body.vitality < 0;
        if (!is_done) {
            note_harmful_healing(it, step, false);
            body.vitality = static_cast<int16_t>(std::max(body.vitality - std::max(step, 1), -1));
        }
    } else if (!(it.flags & monster_healing_does_not_restore)) {
        const int32_t goal = get_healed_vitality(it);
        is_done = body.vitality >= goal;
        if (!is_done)
            body.vitality = static_cast<int16_t>(std::min(body.vitality + std::max(goal / healing_ticks, 1), goal));
    }
    start_built_in_effect(index, effect_healing);
    if (is_gone(index) || !is_done || it.action_timer >= 0)
        return;
    if (fraction)
        resume_monster(index);
    else
        kill_healed_undead(index);
}

void update_held_monster(int16_t index)
{
    start_built_in_effect(index, effect_held);
    if (!is_gone(index) && monsters[index].action_timer < 0)
        resume_monster(index);
}

void update_stoned_monster(int16_t index)
{
    monster &it = monsters[index];
    if (it.sub_action != sub_action_turning_to_stone)
        return;
    start_built_in_effect(index, effect_stoning);
    if (!is_gone(index) && it.action_timer < 0)
        it.sub_action = sub_action_stone;
}

void update_paralysed_monster(int16_t index)
{
    monster &it = monsters[index];
    start_built_in_effect(index, effect_paralysis);
    if (is_gone(index) || it.action_timer >= 0)
        return;
    switch (it.sub_action) {
    case sub_action_paralysis_begins:
        it.sub_action = sub_action_paralysis_lasts;
        it.action_timer =
            static_cast<int16_t>((150 + game_random_below(210)) * get_effect_modifiers(get_body(it))[paralysis_modifier] / 256);
        break;
    case sub_action_paralysis_lasts:
        set_monster_tint(index, 0, 30);
        it.sub_action = sub_action_paralysis_ends;
        it.action_timer = 30;
        start_built_in_effect(index, effect_paralysis_changes);
        break;
    default: resume_monster(index);
    }
}

void wander_confused_monster(int16_t index)
{
    monster &it = monsters[index];
    if (it.flags & monster_attacks_target)
        forget_monster_target(it);
    const bool wants_to_strike = game_random() & 1;
    const angle direction = game_random();
    world_point3d point = get_body(it).location;
    translate_point2d(point, world_one, direction);
    if (!point_is_on_mesh(point.x, point.y))
        return;
    point.z = get_mesh_height(point, surface_ground);

    const monster_definition &definition = *get_definition_of(it);
    const bool can_strike = definition.monster_class != class_missile && // who would shoot at the place, and hit his friends
        std::any_of(definition.attacks, definition.attacks + definition.attack_count, [](const monster_attack &attack) {
            const projectile_definition *projectile = get_projectile_definition(attack.projectile);
            return projectile && projectile->flags & projectile_is_melee_attack;
        });
    if (wants_to_strike && can_strike) {
        set_monster_attack_location(index, point, 0);
    } else {
        const world_point2d goal = without_height(point);
        const angle facing = game_random();
        set_monster_movement(index, 1, &goal, 0, facing);
    }
}

void resolve_built_in_projectile_groups()
{
    for (int32_t i = 0; i < number_of_built_in_effects; ++i)
        built_in_groups[i] = load_optional_definition(projectile_group_definitions, built_in_group_tags[i]);
}

int16_t get_built_in_projectile_group(int16_t effect) { return built_in_groups[effect]; }

void start_built_in_effect(int16_t index, int16_t effect)
{
    if (built_in_groups[effect] == NONE)
        return;
    projectile_group_request request;
    request.group = built_in_groups[effect];
    request.source_object = request.origin_object = monsters[index].object;
    request.owner = index;
    get_object_point(object_point_location, monsters[index].object, &request.point);
    new_projectile_group(request);
}

void delete_tint_overlay(int16_t object_index)
{
    object &body = objects[object_index];
    const object *overlay = objects.get(body.attached_object);
    if (!overlay)
        return;
    if (overlay->owner_kind == owner_expiring && projectiles.get(overlay->owner))
        delete_datum(projectiles, overlay->owner);
    delete_object(body.attached_object);
    body.attached_object = NONE;
}

void set_monster_tint(int16_t index, int16_t tint, int16_t ticks)
{
    monster &it = monsters[index];
    object &body = get_body(it);
    delete_tint_overlay(it.object);
    // The old look fades out over the new one.
    const int16_t old_look = new_expiring_copy(it.object, object_fades, 0, ticks);
    if (old_look != NONE)
        attach_object(it.object, projectiles[old_look].object);
    refresh_unit_description(index);
    body.tint = static_cast<uint8_t>(tint);
}

void set_monster_invisibility(int16_t index, bool is_invisible)
{
    monster &it = monsters[index];
    object &body = get_body(it);
    body.flags &= ~(object_is_carried | object_is_translucent | object_is_not_drawn);
    it.status_flags &= ~monster_invisibility;
    if (!is_invisible)
        return;
    body.flags |= object_is_carried | (it.team == get_local_team_index() ? object_is_translucent : object_is_not_drawn);
    it.status_flags |= monster_invisibility;
}

void assign_new_monster_identifier(int16_t index)
{
    uint16_t identifier = 0x8000;
    for (int16_t other = 0; other < monsters.high_water_count; ++other)
        if (monsters[other].identifier == identifier) {
            ++identifier;
            other = -1; // from the start
        }
    monsters[index].identifier = identifier;
}

} // namespace vask
