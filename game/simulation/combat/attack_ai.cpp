#include "simulation/combat/attack_ai.h"

#include "cseries/text.h"
#include "simulation/map_actions/parameters.h"
#include "simulation/match/alliances.h"
#include "simulation/presentation.h"
#include "simulation/units/monsters.h"
#include "simulation/units/unit_commands.h"
#include "simulation/world/objects.h"
#include "simulation/world/spatial_groups.h"

#include <algorithm>

namespace vask {

namespace {

// The sizes decide which orders still fit, and so belong to the simulation.
constexpr int32_t buffer_size = 8192, request_size = 28, assignment_size = 8;
constexpr int32_t maximum_definitions = 32;
constexpr fixed ample_ratio = fixed_one * 3 / 2; // of the power sent against a group to its own

int32_t get_nearness(int32_t distance) { return std::max(0, 20 * world_one - distance); }

struct attack_request {
    attack_area area;
    int32_t first_unit, unit_count;
};

struct assignment {
    int16_t unit;
    int16_t target;   // in the end
    assignment *next; // assigned before this one
};

struct {
    attack_request requests[buffer_size / request_size]; // the newest last
    int16_t units[buffer_size / sizeof(int16_t)];
    assignment assignments[buffer_size / assignment_size];
    int32_t request_count, unit_count, assignment_count;
    int32_t bytes_used;
    bool needs_preferences;
    int32_t preferences[maximum_definitions][maximum_definitions]; // of an attacker for a target
} attack_ai;

bool take_bytes(int32_t size)
{
    if (attack_ai.bytes_used + size > buffer_size) {
        add_screen_message(false, "### overwrote attack ai buffer");
        return false;
    }
    attack_ai.bytes_used += size;
    return true;
}

void build_preferences()
{
    for (int16_t a = 0; a < maximum_definitions; ++a)
        for (int16_t b = 0; b < maximum_definitions; ++b) {
            const monster_definition *attacker = get_monster_definition(a), *target = get_monster_definition(b);
            if (!attacker || !target)
                continue;
            const bool hunts = attacker->flags & monster_is_anti_missile_unit && target->flags & monster_is_anti_missile_target;
            attack_ai.preferences[a][b] =
                (attacker->base_movement_speed - target->base_movement_speed) * 128 + (hunts ? 1024 : 0);
        }
    attack_ai.needs_preferences = false;
}

// The enemy group that is near and has least against it.
spatial_group *choose_group(const attack_area &area, int16_t unit)
{
    const monster &it = monsters[unit];
    const world_point2d position = get_position(it);
    spatial_group *best = nullptr;
    int32_t best_score = 0;
    for (spatial_group *group = get_first_spatial_group(); group; group = group->next) {
        if (group->team == it.team || teams_are_allied(it.team, group->team))
            continue;
        if (!(area.flags & attack_area_has_no_limit) && distance2d(area.centre, group->centre) - group->radius > area.radius)
            continue;
        const int32_t nearness = get_nearness(distance2d(position, group->centre) - group->radius);
        const int32_t score = ((ample_ratio - group->assigned_ratio) >> 4) + nearness;
        if (!best || score > best_score) {
            best = group;
            best_score = score;
        }
    }
    return best;
}

void assign_unit_to_enemy_group(const attack_area &area, int16_t unit)
{
    const monster *it = monsters.get(unit);
    if (!it)
        return;
    const monster_definition &definition = *get_definition_of(*it);
    constexpr uint32_t fights_nearby = monster_has_attack_order | monster_target_is_close;
    if (definition.monster_class == class_melee && (it->flags & fights_nearby) == fights_nearby)
        return;
    spatial_group *group = choose_group(area, unit);
    if (!group)
        return;
    group->assigned_power = static_cast<uint16_t>(group->assigned_power + definition.combined_power);
    group->assigned_ratio = group->power > 0
        ? static_cast<int32_t>(std::min<int64_t>((int64_t{group->assigned_power} << 16) / group->power, INT32_MAX))
        : INT32_MAX;
    if (!take_bytes(assignment_size))
        return;
    assignment &link = attack_ai.assignments[attack_ai.assignment_count++];
    link = {unit, NONE, static_cast<assignment *>(group->assignments)};
    group->assignments = &link;
}

int16_t choose_member(const spatial_group &group, int16_t attacker)
{
    int16_t best = NONE;
    int32_t best_score = 0;
    for (int16_t member : group.members) {
        const monster *target = monsters.get(member);
        if (!target)
            continue;
        const int32_t score = attack_ai.preferences[monsters[attacker].definition][target->definition] +
            get_nearness(distance2d(get_position(monsters[attacker]), get_position(*target)));
        if (best == NONE || score > best_score) {
            best = member;
            best_score = score;
        }
    }
    return best;
}

void issue_group_attacks(const spatial_group &group)
{
    assignment *newest = static_cast<assignment *>(group.assignments);
    for (assignment *link = newest; link; link = link->next)
        link->target = choose_member(group, link->unit);

    for (int16_t member : group.members) {
        int16_t attackers[maximum_monsters];
        int16_t count = 0;
        for (const assignment *link = newest; link && count < maximum_monsters; link = link->next)
            if (link->target == member)
                attackers[count++] = link->unit;
        if (count)
            issue_attack_command(issued_by_attack_ai, {attack_keeps_locked_target}, count, attackers, 1, &member);
    }
}

} // namespace

void initialize_attack_ai_for_new_map()
{
    clear_attack_requests();
    attack_ai.needs_preferences = true;
}

void clear_attack_requests() { attack_ai.request_count = attack_ai.unit_count = attack_ai.bytes_used = 0; }

void update_attack_ai()
{
    if (attack_ai.needs_preferences)
        build_preferences();
    attack_ai.assignment_count = 0;
    for (spatial_group *group = get_first_spatial_group(); group; group = group->next) {
        group->assigned_power = 0;
        group->assigned_ratio = 0;
        group->assignments = nullptr;
    }
    for (int32_t i = attack_ai.request_count - 1; i >= 0; --i) {
        const attack_request &request = attack_ai.requests[i];
        for (int32_t unit = 0; unit < request.unit_count; ++unit)
            assign_unit_to_enemy_group(request.area, attack_ai.units[request.first_unit + unit]);
    }
    for (const spatial_group *group = get_first_spatial_group(); group; group = group->next)
        if (group->assignments)
            issue_group_attacks(*group);
}

void add_attack_request(const int16_t *units, int16_t count, const attack_area &area)
{
    if (count < 1 || !take_bytes(request_size + 2 * count))
        return;
    attack_ai.requests[attack_ai.request_count++] = {area, attack_ai.unit_count, count};
    std::copy_n(units, count, attack_ai.units + attack_ai.unit_count);
    attack_ai.unit_count += count;
}

void request_attack_by_all_units(int16_t team)
{
    int16_t units[maximum_monsters];
    int16_t count = 0;
    for (int16_t index = 0; index < monsters.high_water_count; ++index)
        if (const monster *it = monsters.get(index); it && is_in_play(*it) && (team == NONE || it->team == team))
            units[count++] = index;
    attack_area area;
    initialize_attack_area(area);
    add_attack_request(units, count, area);
}

void initialize_attack_area(attack_area &area) { area = {attack_area_has_no_limit, {0, 0}, 0}; }

// The action may limit the area by a radius; the centre is the caller's.
void get_attack_area_from_action(attack_area &area, int16_t map_action)
{
    initialize_attack_area(area);
    map_action_parameter_reference radius;
    if (!find_map_action_parameter(radius, map_action, 0, "radi"_tag, parameter_distance) || radius.count != 2)
        return;
    area.radius = get_values<world_distance>(radius)[1];
    area.flags &= ~attack_area_has_no_limit;
}

void write_attack_requests_text(char *text, int32_t size)
{
    copy_text(text, size, "");
    for (int32_t i = attack_ai.request_count - 1; i >= 0; --i) {
        const attack_request &request = attack_ai.requests[i];
        append_sprintf(text, size, "#%d units @(%3.2f,%3.2f) r==%3.2f\r", request.unit_count, request.area.centre.x / 512.0,
            request.area.centre.y / 512.0, request.area.radius / 512.0);
    }
}

} // namespace vask
