// With what a unit attacks, and from how far.

#include "cseries/bit_vectors.h"
#include "simulation/combat/artifacts.h"
#include "simulation/combat/attacks.h"
#include "simulation/combat/damage.h"
#include "simulation/combat/projectile_definitions.h"
#include "simulation/match/flags.h"
#include "simulation/match/game_data.h"
#include "simulation/match/players.h"
#include "simulation/units/monsters.h"
#include "simulation/world/objects.h"

#include <algorithm>

namespace vask {

namespace {

bool offers_artifact_attack(const monster &it)
{
    const artifact_definition *artifact = get_artifact_definition(it.carried_artifact);
    if (!artifact || !(artifact->flags & artifact_overrides_attack))
        return false;
    const object *carried = objects.get(it.carried_object);
    return !artifact->initial_charges || (carried && carried->charges > 0);
}

bool target_is_giant(const monster &it)
{
    const monster *target = get_target(it);
    return target && get_definition_of(*target)->flags & monster_is_giant;
}

struct attack_range {
    int32_t minimum, maximum;
};

// Downhill a shot reaches farther, uphill less.
attack_range get_attack_range(const monster &it, const monster_attack &attack, const world_point3d &aim, int32_t distance)
{
    attack_range range{attack.minimum_range, attack.maximum_range};
    const projectile_definition *projectile = get_projectile_definition(attack.projectile);
    const object_definition *body = projectile ? object_definitions.get(projectile->object_definition) : nullptr;
    const int32_t speed = attack.initial_velocity + attack.initial_velocity_range;
    const int32_t height = get_body(it).location.z - aim.z;
    if (!body || projectile->flags & (projectile_is_melee_attack | projectile_is_lightning) ||
        body->flags & object_keeps_height || !speed)
        return range;
    adjust_range_for_height(height, speed, range.minimum, &range.maximum);
    if (is_lob(attack, height, distance))
        range.minimum = 0;
    return range;
}

bool has_means(const monster &it, const monster_attack &attack, int16_t mana)
{
    return (!(attack.flags & attack_uses_carried_projectile) || it.carried_object != NONE) &&
        (!(attack.flags & attack_uses_ammunition) || it.ammunition > 0) && attack.mana_cost <= mana;
}

// A healing touch needs somebody, and who shoots has his blade for those who come too close.
bool suits_place(const monster &it, const monster_attack &attack)
{
    const projectile_definition *projectile = get_projectile_definition(attack.projectile);
    const bool needs_target = projectile && projectile->flags & projectile_is_melee_attack &&
        (projectile->flags & projectile_is_centered_on_target || get_definition_of(it)->monster_class == class_missile);
    return !(attack.flags & attack_is_reflexive) && !needs_target;
}

bool has_special_ability(int16_t index, bool at_place, int16_t mana)
{
    const monster &it = monsters[index];
    const auto can_use = [&](const monster_attack &attack) {
        return attack.flags & attack_is_special_ability && has_means(it, attack, mana) &&
            (!at_place || suits_place(it, attack));
    };
    const monster_definition &definition = *get_definition_of(it);
    return (offers_artifact_attack(it) && can_use(*get_monster_attack(index, artifact_attack))) ||
        std::any_of(definition.attacks, definition.attacks + definition.attack_count, can_use);
}

// Whether the attack fits the target and what the unit was told to do with it.
bool suits_target(const monster &it, const monster_attack &attack, int16_t mode)
{
    const projectile_definition *projectile = get_projectile_definition(attack.projectile);
    const monster *target = get_target(it);
    if (target && target->status_flags & monster_is_confused && projectile && projectile->damage.flags & damage_can_confuse)
        return false;
    if (static_cast<bool>(attack.flags & attack_is_special_ability) !=
        static_cast<bool>(it.flags & monster_special_ability_requested))
        return false;
    if (!(attack.flags & attack_is_primary)) {
        const int16_t kind = get_definition_of(it)->monster_class;
        const bool uses_secondary = it.flags & monster_uses_secondary_attack;
        if ((kind == class_melee && mode == choose_for_planning && uses_secondary) ||
            (kind == class_missile && !uses_secondary))
            return false;
    }
    const bool is_giant = target_is_giant(it);
    return !(attack.flags & attack_only_vs_giants && !is_giant) && !(attack.flags & attack_never_vs_giants && is_giant);
}

enum class fit { none, too_close, too_far, in_range };

fit judge_attack(const monster &it, const monster_attack &attack, int16_t mode, const world_point3d &aim, int32_t distance)
{
    const attack_range range = get_attack_range(it, attack, aim, distance);
    if (mode == choose_in_range && it.flags & monster_backs_away) {
        const monster *target = get_target(it);
        const int32_t turning_speed = std::max<int32_t>(get_definition_of(it)->turning_speed, 1);
        distance -= (half_circle / turning_speed + 45) * (target ? *target : it).base_speed;
    }
    const fit result = distance < range.minimum ? fit::too_close : distance > range.maximum ? fit::too_far : fit::in_range;
    if (!suits_target(it, attack, mode) || (mode == choose_in_range && result != fit::in_range))
        return fit::none;
    return result;
}

} // namespace

monster_attack *get_monster_attack(int16_t index, int16_t attack)
{
    const monster &it = monsters[index];
    if (attack == artifact_attack) {
        artifact_definition *artifact = get_artifact_definition(it.carried_artifact);
        return artifact ? &artifact->attack : nullptr;
    }
    monster_definition *definition = get_monster_definition(it.definition);
    return definition && attack >= 0 && attack < definition->attack_count ? &definition->attacks[attack] : nullptr;
}

int16_t choose_monster_attack(int16_t index, int16_t mode)
{
    const monster &it = monsters[index];
    const bool needs_target = mode == choose_for_planning || mode == choose_in_range;
    world_point3d aim{};
    int32_t distance = 0;
    if (needs_target) {
        get_monster_aim_point(index, &aim, aim_at_feet, 0);
        distance = distance2d(get_body(it).location, aim);
    }

    int16_t chosen = NONE;
    fit chosen_fit = fit::none;
    auto try_attack = [&](int16_t candidate) { // true: look no further
        const monster_attack &attack = *get_monster_attack(index, candidate);
        fit result = fit::in_range;
        if (needs_target)
            result = judge_attack(it, attack, mode, aim, distance);
        else if (!(attack.flags & attack_is_special_ability) ||
            (mode == choose_reflexive_special_ability && !(attack.flags & attack_is_reflexive)))
            result = fit::none;
        const bool is_worse = result == fit::too_close && chosen_fit == fit::too_far;
        const bool is_for_place = needs_target && has_location_order(it);
        if (result == fit::none || is_worse || !has_means(it, attack, it.mana) || (is_for_place && !suits_place(it, attack)))
            return false;
        chosen = candidate;
        chosen_fit = result;
        return result == fit::in_range;
    };
    if (offers_artifact_attack(it) && try_attack(artifact_attack))
        return chosen;
    for (int16_t attack = 0; attack < get_definition_of(it)->attack_count; ++attack)
        if (try_attack(attack))
            break;
    return chosen;
}

void get_monster_aim_point(int16_t index, world_point3d *point, aim_height height, int32_t lead_ticks)
{
    const monster &it = monsters[index];
    const monster *target = get_target(it);
    if (it.flags & monster_attacks_location || !target) {
        *point = it.flags & monster_attacks_location
            ? world_point3d{it.attack_location.x, it.attack_location.y, it.attack_location_height}
            : get_body(it).location;
        return;
    }
    const object &body = get_body(*target);
    *point = body.location;
    if (height == aim_at_feet)
        point->z += body.lowest;
    else if (height == aim_at_body)
        point->z += 3 * (body.highest - body.lowest) / 4;
    if (lead_ticks > 0) {
        point->x += body.velocity.i * lead_ticks;
        point->y += body.velocity.j * lead_ticks;
        point->z += body.velocity.k * lead_ticks;
    }
}

void adjust_range_for_height(int32_t height_difference, int32_t speed, int32_t minimum, int32_t *maximum)
{
    constexpr int32_t reach_for_height = 204 * fixed_one; // at a speed of 1
    if (speed)
        *maximum =
            std::max(minimum, *maximum + static_cast<int32_t>(int64_t{reach_for_height / speed} * height_difference / 65536));
}

int32_t get_monster_attack_distance(int16_t index)
{
    constexpr int32_t back_away = INT32_MIN, close_distance = 4 * world_one;
    monster &it = monsters[index];
    const world_point3d &location = get_body(it).location;
    world_point3d aim;
    get_monster_aim_point(index, &aim, aim_at_feet, it.action_timer);
    const int32_t distance = distance2d(location, aim);
    if (distance < close_distance)
        it.flags |= monster_target_is_close;
    else
        it.flags &= ~monster_target_is_close;

    if (it.flags & monster_keeps_away) {
        const monster *target = get_target(it);
        if (!target)
            return back_away;
        const monster_definition &definition = *get_definition_of(*target);
        // At a flag nobody gives way to a powder carrier: he would be followed, and led off it.
        const bool stands_firm = definition.monster_class == class_suicide && is_near_flag(location);
        if (distance < definition.longest_range && !stands_firm)
            return back_away;
        it.flags &= ~monster_backs_away;
        return 0;
    }
    const int16_t choice = choose_monster_attack(index, choose_for_planning);
    if (choice == NONE)
        return 0;
    const attack_range range = get_attack_range(it, *get_monster_attack(index, choice), aim, distance);
    if (distance < range.minimum)
        return distance - range.minimum;
    if (distance >= range.maximum && distance - it.base_speed * it.action_timer >= range.minimum)
        return distance - range.maximum;
    it.goal = without_height(location);
    return 0;
}

bool try_monster_attack(int16_t index)
{
    monster &it = monsters[index];
    const monster_definition &definition = *get_definition_of(it);
    const int16_t mana = definition.mana_recharge_rate > 0 ? definition.maximum_mana : it.mana; // he waits until it is back
    if (it.flags & monster_special_ability_requested && !has_special_ability(index, has_location_order(it), mana)) {
        set_monster_action(index, action_idle, 0); // or it would wait for that, and not even defend itself
        return false;
    }
    const bool sidesteps = it.flags & monster_sidesteps;
    it.flags &= ~monster_found_no_solution;
    bool has_started = false;
    if (!sidesteps) {
        const int16_t attack = choose_monster_attack(index, choose_in_range);
        has_started = attack != NONE && fire_monster_attack(index, attack, fire_prepare);
        const player *owner = players.get(it.player);
        const bool is_slowed = game_has_option(option_campaign) && owner && owner->is_computer_controlled == 1;
        it.action_timer = is_slowed && game_data->difficulty == 0 ? 45 : is_slowed && game_data->difficulty == 1 ? 30 : 15;

        if (has_started) {
            it.flags &= ~monster_backs_away;
        } else {
            it.flags &= ~monster_is_locked_on_target;
            if (it.action == action_holding)
                it.flags = (it.flags & ~monster_keeps_going) | monster_plans_movement;
        }
    }
    set_flags(it.status_flags, monster_could_not_attack, !has_started);
    return has_started;
}

int16_t get_monster_experience_level(int16_t index)
{
    const monster &it = monsters[index];
    const object &body = get_body(it);
    const bool grows = get_definition_of(it)->flags & monster_experience_grows_with_damage;
    return static_cast<int16_t>(std::min(5, it.experience + (grows ? (body.maximum_vitality - body.vitality) / 256 : 0)));
}

void fire_monster_special_ability(int16_t index)
{
    const int16_t attack = choose_monster_attack(index, choose_reflexive_special_ability);
    if (attack != NONE) {
        fire_monster_attack(index, attack, fire_prepare);
        monsters[index].flags |= monster_idles_after_attack;
    }
    monsters[index].flags &= ~monster_special_ability_requested;
}

uint16_t get_monster_special_ability(int16_t index, int16_t *string_list)
{
    const int16_t choice = choose_monster_attack(index, choose_special_ability);
    if (choice == NONE)
        return 0xFFFF;
    const monster &it = monsters[index];
    *string_list = choice == artifact_attack ? get_artifact_definition(it.carried_artifact)->special_ability_list
                                             : get_definition_of(it)->special_ability_list;
    return !(get_monster_attack(index, choice)->flags & attack_is_reflexive);
}

bool can_use_special_ability(int16_t index, bool at_place)
{
    return has_special_ability(index, at_place, monsters[index].mana);
}

bool monster_has_marked_special_ability(int16_t index)
{
    const monster_definition &definition = *get_definition_of(monsters[index]);
    return std::any_of(definition.attacks, definition.attacks + definition.attack_count, [](const monster_attack &attack) {
        return attack.flags & attack_is_special_ability && attack.is_marked_special_ability & 1;
    });
}

} // namespace vask
