#include "simulation/world/spatial_groups.h"

#include "cseries/errors.h"
#include "simulation/match/alliances.h"
#include "simulation/units/monster_definitions.h"
#include "simulation/units/monsters.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"

#include <algorithm>
#include <cstdlib>

namespace vask {

namespace {

// Groups and supergroups share one budget, counted in the bytes of their stored form: where it ends
// decides which groups there are, and so what the attack AI does.
constexpr int32_t buffer_size = 24576;
constexpr int32_t group_size = 56, member_size = 2, supergroup_size = 32;
constexpr int32_t maximum_members = 400;
constexpr int32_t full_group = 30; // looks for no further members

constexpr int32_t supergroup_members = 16;
constexpr int32_t neighbour_distance = 2048; // between the edges of groups
constexpr int32_t touching_distance = 768;   // between units

struct {
    spatial_group groups[buffer_size / (group_size + member_size)];
    spatial_supergroup supergroups[buffer_size / supergroup_size];
    int16_t members[maximum_members];
    bool is_grouped[maximum_members];
    int32_t group_count, supergroup_count, member_count;
    int32_t bytes_used;
} armies;

bool has_reported_overflow;

// Once a map: a large battle can stay that way.
bool report_overflow(const char *message)
{
    if (!has_reported_overflow)
        log_message(__FILE__, __LINE__, "%s", message);
    has_reported_overflow = true;
    return false;
}

bool can_be_grouped(int16_t index)
{
    const monster *unit = monsters.get(index);
    if (!unit || armies.is_grouped[index] || unit->status_flags & monster_is_not_autotargeted ||
        get_body(*unit).flags & object_is_hidden)
        return false;
    const monster_definition *definition = get_monster_definition(unit->definition);
    return definition && definition->monster_class != class_ambient_life;
}

void add_member(int16_t index)
{
    armies.is_grouped[index] = true;
    armies.members[armies.member_count++] = index;
}

void add_neighbours(const monster &unit)
{
    const object &body = get_body(unit);
    const int32_t x0 = std::max(0, std::min((body.location.x >> world_one_bits) - 1, loaded_mesh.columns - 3));
    const int32_t y0 = std::max(0, std::min((body.location.y >> world_one_bits) - 1, loaded_mesh.rows - 3));
    for (int32_t y = y0; y < y0 + 3; ++y)
        for (int32_t x = x0; x < x0 + 3; ++x)
            for (int16_t at = get_mesh_cell(x, y)->first_object; at != NONE; at = objects[at].next_object) {
                const object &it = objects[at];
                const monster *other = it.flags & object_is_hidden ? nullptr : get_monster_of(it);
                if (other && other->definition == unit.definition && other->team == unit.team &&
                    !(other->status_flags & monster_is_not_autotargeted) && !armies.is_grouped[it.owner])
                    add_member(it.owner);
            }
}

void summarize_group(spatial_group &group)
{
    const monster &first = monsters[group.members[0]];
    const monster_definition &definition = *get_monster_definition(first.definition);
    const int32_t count = static_cast<int32_t>(group.members.size());
    int32_t x = 0, y = 0, velocity_x = 0, velocity_y = 0, facing_x = 0, facing_y = 0;
    for (const int16_t member : group.members) {
        const object &body = get_body(monsters[member]);
        x += body.location.x;
        y += body.location.y;
        velocity_x += body.velocity.i;
        velocity_y += body.velocity.j;
        facing_x += cosine_of(body.facing);
        facing_y += sine_of(body.facing);
    }
    group.team = first.team;
    group.monster_definition = first.definition;
    group.centre = {x / count, y / count};
    group.velocity = {static_cast<int16_t>(velocity_x / count), static_cast<int16_t>(velocity_y / count)};
    group.facing = arctangent(facing_x, facing_y);
    group.power = static_cast<int16_t>(definition.combined_power * count);
    group.reach = definition.longest_range;
    int32_t radius = 0;
    for (const int16_t member : group.members) {
        const world_point3d &at = get_body(monsters[member]).location;
        radius = std::max({radius, std::abs(at.x - group.centre.x), std::abs(at.y - group.centre.y)});
    }
    group.radius = static_cast<uint16_t>(radius);
}

void build_group(int16_t first)
{
    const int32_t start = armies.member_count;
    add_member(first);
    for (int32_t next = start; next < armies.member_count && armies.member_count - start < full_group; ++next)
        add_neighbours(monsters[armies.members[next]]);

    spatial_group &group = armies.groups[armies.group_count++];
    group = {};
    group.members =
        std::span(armies.members).subspan(static_cast<size_t>(start), static_cast<size_t>(armies.member_count - start));
    summarize_group(group);
    if (armies.group_count > 1)
        (&group)[-1].next = &group;
    armies.bytes_used += group_size + member_size * static_cast<int32_t>(group.members.size());
}

bool build_groups()
{
    for (int16_t index = 0; index < monsters.high_water_count; ++index) {
        if (!can_be_grouped(index))
            continue;
        if (armies.bytes_used + group_size + member_size * maximum_members > buffer_size) {
            return report_overflow("### spatial groups overflowed internal buffer");
        }
        build_group(index);
    }
    return true;
}

// Supergroups.

bool groups_touch(const spatial_group &a, const spatial_group &b)
{
    for (const int16_t one : a.members)
        for (const int16_t other : b.members) {
            const world_point3d &p = get_body(monsters[one]).location, &q = get_body(monsters[other]).location;
            const int32_t dx = std::abs(p.x - q.x), dy = std::abs(p.y - q.y);
            if (std::max(dx, dy) + std::min(dx, dy) / 2 < touching_distance)
                return true;
        }
    return false;
}

bool is_neighbour(const spatial_group &member, const spatial_group &other, const spatial_group &first)
{
    return !other.is_taken && other.team == first.team && other.monster_definition != first.monster_definition &&
        distance2d(other.centre, member.centre) - other.radius - member.radius < neighbour_distance &&
        groups_touch(member, other);
}

struct supergroup_sums {
    int64_t x = 0, y = 0, velocity_x = 0, velocity_y = 0, facing_x = 0, facing_y = 0;
    int32_t power = 0, unit_count = 0;

    void add(const spatial_group &group)
    {
        power += group.power;
        unit_count += static_cast<int32_t>(group.members.size());
        x += int64_t{group.centre.x} * group.power;
        y += int64_t{group.centre.y} * group.power;
        velocity_x += group.velocity.i * group.power;
        velocity_y += group.velocity.j * group.power;
        facing_x += int64_t{cosine_of(group.facing)} * group.power;
        facing_y += int64_t{sine_of(group.facing)} * group.power;
    }
};

void summarize_supergroup(spatial_supergroup &result, const supergroup_sums &sums, std::span<spatial_group *const> members)
{
    result.power = static_cast<int16_t>(sums.power);
    result.unit_count = static_cast<int16_t>(sums.unit_count);
    if (sums.power == 0)
        return;
    result.centre = {static_cast<int32_t>(sums.x / sums.power), static_cast<int32_t>(sums.y / sums.power)};
    result.velocity = {static_cast<int16_t>(sums.velocity_x / sums.power), static_cast<int16_t>(sums.velocity_y / sums.power)};
    result.facing =
        arctangent(static_cast<int32_t>(sums.facing_x / sums.power), static_cast<int32_t>(sums.facing_y / sums.power));
    for (const spatial_group *member : members) {
        const int32_t distance = distance2d(member->centre, result.centre);
        result.radius = static_cast<int16_t>(std::clamp<int32_t>(distance + member->radius, result.radius, INT16_MAX));
        result.reach = static_cast<int16_t>(std::clamp<int32_t>(distance + member->reach, result.reach, INT16_MAX));
    }
}

void build_supergroup(spatial_group &first)
{
    spatial_supergroup &result = armies.supergroups[armies.supergroup_count++];
    result = {};
    result.team = first.team;
    result.first_monster = first.members[0];
    if (armies.supergroup_count > 1)
        (&result)[-1].next = &result;

    spatial_group *members[supergroup_members] = {&first};
    int32_t count = 1;
    first.is_taken = true;
    first.supergroup = &result;
    supergroup_sums sums;
    for (int32_t i = 0; i < count; ++i) {
        sums.add(*members[i]);
        for (spatial_group *other = members[i]->next; other; other = other->next) {
            if (!is_neighbour(*members[i], *other, first))
                continue;
            other->is_taken = true;
            other->supergroup = &result;
            if (count < supergroup_members)
                members[count++] = other;
        }
    }
    summarize_supergroup(result, sums, std::span(members, static_cast<size_t>(count)));
    armies.bytes_used += supergroup_size;
}

} // namespace

void initialize_spatial_groups() { reset_spatial_groups(); }

void reset_spatial_groups()
{
    armies = {};
    has_reported_overflow = false;
}

void dispose_spatial_groups() {}

void update_spatial_groups()
{
    armies = {};
    if (!build_groups())
        return;
    for (spatial_group *group = get_first_spatial_group(); group; group = group->next) {
        if (group->is_taken)
            continue;
        if (armies.bytes_used > buffer_size - supergroup_size) {
            report_overflow("### spatial supergroups overflowed internal buffer");
            return;
        }
        build_supergroup(*group);
    }
}

spatial_group *get_first_spatial_group() { return armies.group_count ? armies.groups : nullptr; }
spatial_supergroup *get_first_spatial_supergroup() { return armies.supergroup_count ? armies.supergroups : nullptr; }

spatial_group *find_spatial_group_toward_point(const world_point2d &point, const spatial_group &group, int16_t team)
{
    for (spatial_group *candidate = get_first_spatial_group(); candidate; candidate = candidate->next) {
        if (candidate == &group || candidate->team != group.team || candidate->team == team ||
            teams_are_allied(team, candidate->team))
            continue;
        const monster_definition *definition = get_monster_definition(candidate->monster_definition);
        if (definition && definition->monster_class == class_melee &&
            squared_distance2d(candidate->centre, point) - candidate->radius < squared_distance2d(group.centre, point) &&
            angle_difference(get_direction(candidate->centre, point), get_direction(group.centre, point)) < 8192)
            return candidate;
    }
    return nullptr;
}

} // namespace vask
