// Whom a unit fights.

#include "simulation/combat/attacks.h"
#include "simulation/effects/fire.h"
#include "simulation/match/alliances.h"
#include "simulation/units/cell_squares.h"
#include "simulation/units/monsters.h"
#include "simulation/units/movement.h"
#include "simulation/world/objects.h"

namespace vask {

namespace {

int32_t get_distance(const monster &a, const monster &b) { return distance2d(get_body(a).location, get_body(b).location); }

int32_t get_turn_to(const monster &from, const monster &to)
{
    const object &body = get_body(from), &other = get_body(to);
    return angle_difference(body.facing, get_direction(body.location, other.location));
}

bool targets(const monster &it, int16_t other) { return it.flags & monster_attacks_target && it.target == other; }

// Whether the unit leaves its target for another.
bool prefers_candidate(int16_t index, int16_t candidate_index, uint16_t priority)
{
    const monster &it = monsters[index], &candidate = monsters[candidate_index];
    const monster *target = monsters.get(it.target);
    const monster_definition &definition = *get_definition_of(it);
    if (!(it.flags & monster_attacks_target) || !target)
        return true;

    const bool is_forced = it.flags & monster_attack_is_forced, could_not_attack = it.status_flags & monster_could_not_attack;
    const bool is_same_kind = candidate.definition == target->definition;
    if (definition.monster_class == class_missile) {
        if (could_not_attack && !is_forced)
            return true;
    } else if (could_not_attack && priority & target_prefers_facing) {
        return true;
    }

    const bool may_change =
        !(it.flags & monster_is_locked_on_target) && (!is_forced || priority & target_overrides_orders || is_same_kind);
    if (!may_change || !targets(candidate, index) || targets(*target, index))
        return false;
    if (!(priority & target_prefers_facing))
        return get_distance(it, candidate) < get_distance(it, *target) - 2048;
    return !(definition.flags & monster_concentrates_on_single_target) ||
        get_turn_to(it, candidate) < get_turn_to(it, *target) - 4096;
}

bool keeps_away_from(const monster &it, const monster &candidate)
{
    switch (get_definition_of(it)->monster_class) {
    case class_melee:
    case class_special: return get_definition_of(candidate)->monster_class == class_suicide;
    case class_missile: return false;
    case class_suicide: return it.flags & monster_attacks_target ? (it.flags & monster_keeps_away) != 0 : true;
    default: return true;
    }
}

struct target_search_state {
    int16_t index;
    int16_t target_definition; // of the present target; NONE: none that counts
    int16_t excluded;
    world_point2d point;
    int16_t best = NONE;
    int32_t best_score = 0, best_distance = 0;

    void consider(int16_t candidate_index)
    {
        const monster *candidate = monsters.get(candidate_index);
        if (!candidate || candidate_index == excluded || candidate_index == index ||
            candidate->status_flags & monster_is_not_autotargeted)
            return;
        const int32_t distance = distance2d(get_position(*candidate), point);
        int32_t score = target_definition != NONE && candidate->definition == target_definition;
        score += distance < get_definition_of(monsters[index])->critical_distance;
        if (score > 0 || target_definition == NONE)
            score += targets(*candidate, index);
        if (best == NONE || score > best_score || (score == best_score && distance < best_distance)) {
            best = candidate_index;
            best_score = score;
            best_distance = distance;
        }
    }
};

} // namespace

bool set_monster_target(int16_t index, int16_t candidate_index, uint16_t priority)
{
    monster &it = monsters[index];
    const monster &candidate = monsters[candidate_index];
    const bool follows_order = it.flags & monster_has_order && !is_kept_by_fire(it) && !is_on_patrol(it);
    if (it.status_flags & monster_is_confused || monsters_are_allied(it, candidate) ||
        (follows_order && !(priority & target_overrides_orders)) || !prefers_candidate(index, candidate_index, priority))
        return targets(it, candidate_index);
    if (targets(it, candidate_index))
        return true;

    const bool was_engaged = it.flags & monster_attacks_target && !(it.status_flags & monster_could_not_attack);
    const bool keeps_away = keeps_away_from(it, candidate);
    get_body(it).flags &= ~object_is_pausing;
    it.status_flags &= ~monster_could_not_attack;
    it.target = candidate_index;
    it.flags &= ~(monster_keeps_going | monster_target_is_close | monster_found_no_solution | monster_keeps_away |
        monster_backs_away | monster_special_ability_requested | monster_idles_after_attack | monster_is_locked_on_target |
        monster_attacks_location);
    it.flags |= monster_has_attack_order | monster_attacks_target | monster_plans_movement | monster_target_changed |
        (keeps_away ? monster_keeps_away : static_cast<monster_flags>(0));
    if (!was_engaged && priority & target_calls_for_help && !keeps_away)
        call_monsters_for_help(index, candidate_index);
    it.flags &= ~monster_stands_ground; // which had told who hears the call
    return true;
}

void call_monsters_for_help(int16_t index, int16_t enemy)
{
    const monster &it = monsters[index];
    const monster_definition &definition = *get_definition_of(it);
    const world_point3d &location = get_body(it).location;
    const int32_t reach = std::max<int32_t>(definition.warning_distance, 0);
    const cell_rectangle area = place_cell_square(location.x - reach, location.y - reach, reach / world_one * 2 + 1, 0, 0);

    // Friends that take the enemy change no cell's list, so it can be walked while they do.
    for_each_cell(area, [&](const mesh_cell &cell, int32_t, int32_t) {
        for (int16_t other = cell.first_object; other != NONE; other = objects[other].next_object) {
            const object &body = objects[other];
            const monster *friendly = body.flags & object_is_hidden ? nullptr : get_monster_of(body);
            if (!friendly || friendly->team != it.team || body.owner == index)
                continue;
            // Who was told to stop joins no fight of others, but a squad that was answers together.
            if (friendly->flags & monster_stands_ground && !(it.flags & monster_stands_ground))
                continue;
            const int16_t kind = get_definition_of(*friendly)->monster_class;
            if (kind == definition.monster_class && kind != class_ambient_life)
                set_monster_target(body.owner, enemy, 0);
        }
    });
}

int16_t find_monster_target(int16_t index, int16_t mode)
{
    const monster &it = monsters[index];
    if (it.status_flags & monster_is_confused)
        return NONE;
    const monster_definition &definition = *get_definition_of(it);
    const object &body = get_body(it);
    const monster *target = get_target(it);
    const bool target_counts = target &&
        !(definition.monster_class == class_missile && !(it.flags & monster_attack_is_forced) &&
            it.status_flags & monster_could_not_attack);

    target_search_state search;
    search.index = index;
    search.target_definition = target_counts ? target->definition : NONE;
    search.excluded = mode == search_for_another || mode == search_around_target ? it.target : NONE;
    search.point = get_position(mode == search_around_target && target ? *target : it);

    int32_t side = target ? 21 : definition.activation_distance / world_one + 1;
    if (mode == search_around_target)
        side = 12;
    else if (mode == search_for_friends_fights)
        side = 4;
    cell_rectangle area;
    if (it.status_flags & monster_is_berserk) {
        area = get_cell_square_around(search.point.x, search.point.y, 20);
    } else if (mode == search_around_target) {
        area = get_cell_square_around(search.point.x, search.point.y, side);
    } else {
        const angle facing = target ? get_direction(body.location, get_body(*target).location) : body.facing;
        area = get_cell_square_ahead(search.point.x, search.point.y, std::max(side, 1), facing);
    }

    for_each_cell(area, [&](const mesh_cell &cell, int32_t, int32_t) {
        for (int16_t other = cell.first_object; other != NONE; other = objects[other].next_object) {
            const object &found = objects[other];
            const monster *neighbor = get_monster_of(found);
            if (!neighbor || found.flags & object_is_hidden || (found.flags ^ body.flags) & object_is_under_media)
                continue;
            if (!monsters_are_allied(it, *neighbor)) {
                if (mode != search_for_friends_fights)
                    search.consider(found.owner);
            } else if (neighbor->flags & monster_attacks_target &&
                !(neighbor->flags & (monster_attack_is_forced | monster_keeps_away)) &&
                neighbor->unit_definition == it.unit_definition) {
                search.consider(neighbor->target);
            }
        }
    });
    return search.best;
}

} // namespace vask
