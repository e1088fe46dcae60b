// What procedures do with units: finding them, ordering them, and looking at their enemies.
//
// A list of units holds indexes. It is dead after a trigger, which may delete any of them.
#pragma once

#include "simulation/map_actions/procedure_parameters.h"
#include "simulation/match/alliances.h"
#include "simulation/units/monsters.h"
#include "simulation/units/unit_commands.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"
#include "simulation/world/spatial_groups.h"

namespace vask {

constexpr tag subjects_parameter = "subj"_tag; // the units that an action is about

using monster_list = value_list<int16_t, maximum_monsters>;
using monster_span = std::span<const int16_t>;

// Those that exist, in play or not.
monster_list find_units(const identifier_list &identifiers);
monster_list read_units(int16_t action, tag name = subjects_parameter, int16_t maximum = maximum_monsters);
monster_list read_units_in_play(int16_t action, tag name = subjects_parameter, int16_t maximum = maximum_monsters);
monster_list read_units_left_to_script(int16_t action, int16_t maximum = maximum_monsters); // that no player has taken over
int16_t read_unit(int16_t action, tag name);                                                // NONE

// The result of an action that has nobody to command.
uint32_t end_without_units(int16_t action, uint32_t result = 0);

template <class test> monster_list find_all_units(test &&is_wanted)
{
    monster_list units;
    for (int16_t index = 0; index < monsters.high_water_count; ++index)
        if (const monster *it = monsters.get(index); it && is_wanted(*it))
            units.add(index);
    spend_script_effort(units.count * looks_for_a_listed_thing);
    return units;
}

// Of a state's list of units, by index and identifier: each one that is gone sets off the action's "casu".
template <class member, int16_t capacity> void drop_casualties(int16_t action, value_list<member, capacity> &members)
{
    members.keep_if([&](const member &it) {
        const bool lives = monsters.get(it.unit, it.identifier);
        if (!lives)
            activate_listed(action, "casu"_tag);
        return lives;
    });
}

inline bool is_invisible(int16_t unit) { return monsters[unit].status_flags & monster_is_invisible; }
world_point2d get_centre(monster_span units, int32_t *extent = nullptr);
int32_t sum_power(monster_span units);
fixed get_power_ratio(int32_t own, int32_t other); // the greatest against none
fixed get_vitality_fraction(int32_t vitality, int32_t maximum);
inline fixed get_health(int16_t unit)
{
    const object &body = get_body(monsters[unit]);
    return get_vitality_fraction(body.vitality, body.maximum_vitality);
}
int16_t find_nearest_unit(monster_span units, const world_point2d &point); // the first of equals; NONE
int32_t get_travel_ticks(int16_t unit, const world_point2d &destination);
bool carries_projectile(int16_t unit, tag projectile);
bool is_resting_projectile(const object &it, tag projectile);
int16_t find_object_in_use(uint16_t identifier); // hidden or not; NONE

// Orders. One that carries an action's identifier reports its success when a unit has carried it out.
inline int16_t get_issuer(int16_t action) { return static_cast<int16_t>(map_actions[action].identifier); }
constexpr int16_t issued_by_no_action = issued_by_attack_ai;

inline int16_t count_of(monster_span units) { return static_cast<int16_t>(units.size()); }
void order_units(int16_t issuer, monster_span units, uint16_t order);
void send_units(int16_t issuer, monster_span units, const world_point2d &destination, const movement_payload &how = {});
inline void send_unit(int16_t issuer, int16_t unit, const world_point2d &destination, const movement_payload &how = {})
{
    send_units(issuer, {&unit, 1}, destination, how);
}
constexpr movement_payload facing_toward(angle facing) { return {movement_has_facing, 0, facing}; }
constexpr movement_payload in_formation(int32_t formation, angle facing)
{
    return {movement_takes_formation | movement_has_facing, static_cast<uint16_t>(formation), facing};
}
void order_pick_up(int16_t issuer, int16_t unit, int16_t object);
void order_attack_on_ground(int16_t issuer, monster_span units, const world_point2d &point, uint16_t options);

// The attack AI chooses their targets when the pass ends.
void request_attack_anywhere(monster_span units);
void request_attack_within(monster_span units, const world_point2d &centre, world_distance radius);
void request_attack_in_area_of(int16_t action, monster_span units, const world_point2d &centre);

void relocate_unit(int16_t unit, const world_point3d &location); // at once
world_point3d place_on_ground(const world_point2d &point);       // and on the map

// What has one of these flags isn't in the way.
bool somebody_stands_at(const world_point2d &point, uint32_t ignored = object_is_hidden); // or something, on the same cell
world_point2d find_free_place_near(const world_point2d &point, uint32_t ignored = object_is_hidden);
// Up to so many, the nearest first. From one to the other it is a straight way on open terrain.
using place_list = value_list<world_point2d, maximum_listed_things>;
place_list find_free_places_near(const world_point2d &point, int32_t most, uint32_t ignored, uint16_t closed_terrain);

// Geometry that holds for any point that a script can name.
bool is_within(const world_point2d &point, const world_point2d &centre, world_distance radius); // the rim is outside
world_point2d get_point_at(world_point2d origin, world_distance distance, angle direction);
world_point2d draw_point_around(const world_point2d &centre, world_distance radius);
world_point2d draw_point_in_square(const world_point2d &centre, world_distance half_side);
inline bool is_in_polygon(const world_point2d &point, std::span<const world_point2d> corners, bool is_closed)
{
    spend_script_effort(std::ssize(corners));
    return point_in_convex_polygon(point, corners.data(), static_cast<int16_t>(corners.size()), is_closed);
}
constexpr angle opposite_of(angle direction) { return static_cast<angle>(direction + half_circle); }
inline world_point2d operator+(const world_point2d &a, const world_point2d &b) { return {a.x + b.x, a.y + b.y}; }
inline world_point2d operator-(const world_point2d &a, const world_point2d &b) { return {a.x - b.x, a.y - b.y}; }
inline bool operator==(const world_point2d &a, const world_point2d &b) { return a.x == b.x && a.y == b.y; }
inline int64_t dot_product(const world_point2d &u, const world_point2d &v) { return int64_t{u.x} * v.x + int64_t{u.y} * v.y; }
inline world_point2d get_unit_vector(angle direction) { return {cosine_of(direction), sine_of(direction)}; }
world_point2d get_unit_vector(const world_point2d &from, const world_point2d &to); // 0 when they are the same
angle get_vector_direction(int64_t x, int64_t y);
int32_t find_nearest_point(std::span<const world_point2d> points, const world_point2d &from); // the first of equals; NONE

// Groups and supergroups. The first of equally near ones is found; null: none.
template <class group> int32_t get_edge_distance(const world_point2d &point, const group &it)
{
    return distance2d(point, it.centre) - it.radius;
}

int32_t get_rough_edge_distance(const world_point2d &point, const spatial_supergroup &it); // has no greatest value

template <class group> struct nearest_of {
    const group *found = nullptr;
    int32_t distance = 0;

    explicit operator bool() const { return found; }
    const group *operator->() const { return found; }
    void offer(const group &it, int32_t its_distance)
    {
        if (!found || its_distance < distance)
            *this = {&it, its_distance};
    }
    void offer_or_prefer_stronger(const group &it, int32_t its_distance, world_distance farther_by)
    {
        if (!found || its_distance < distance || (it.power > found->power && its_distance - farther_by < distance))
            *this = {&it, its_distance};
    }
};

template <class visitor> void for_each_enemy_group(int16_t team, visitor &&visit)
{
    for (const spatial_group *it = get_first_spatial_group(); it; it = it->next)
        if (it->team != team && !teams_are_allied(team, it->team))
            visit(*it);
}

template <class visitor> void for_each_enemy_force(int16_t team, visitor &&visit)
{
    for (const spatial_supergroup *it = get_first_spatial_supergroup(); it; it = it->next)
        if (it->team != team && !teams_are_allied(team, it->team))
            visit(*it);
}

nearest_of<spatial_group> find_nearest_enemy_group(int16_t team, const world_point2d &point); // by its edge
nearest_of<spatial_group> find_nearest_enemy_reach(int16_t team, const world_point2d &point); // by how far it strikes
bool is_of_class(int16_t definition, int16_t monster_class);

// Whether those who guard a point attack: always within the inner radius, by chance up to the outer one.
bool guards_engage(int16_t action, int16_t team, const world_point2d &point, bool were_engaged);

// The visible units on a rectangle of cells, row by row; what lies beside the map is left out.
template <class visitor> void for_each_unit_on_cells(const cell_rectangle &area, visitor &&visit)
{
    for_each_cell(area, [&](const mesh_cell &cell, int32_t, int32_t) {
        spend_script_effort(1);
        for (int16_t index = cell.first_object; index != NONE; index = objects[index].next_object)
            if (const object &it = objects[index]; get_monster_of(it) && !(it.flags & object_is_hidden))
                visit(it.owner);
    });
}

// The nearest one within so many cells that is not invisible and counts; NONE.
template <class test> int16_t find_unit_near(const world_point2d &point, int32_t cells, test &&counts)
{
    const int32_t x = point.x >> world_one_bits, y = point.y >> world_one_bits;
    int16_t nearest = NONE;
    int32_t shortest = INT32_MAX;
    for_each_unit_on_cells(get_cells_around(x, y, cells), [&](int16_t unit) {
        if (is_invisible(unit) || !counts(monsters[unit]))
            return;
        if (const int32_t distance = distance2d(point, get_position(monsters[unit])); distance < shortest) {
            nearest = unit;
            shortest = distance;
        }
    });
    return nearest;
}

} // namespace vask
