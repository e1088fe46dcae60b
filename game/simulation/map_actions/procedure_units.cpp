#include "simulation/map_actions/procedure_units.h"

#include "simulation/combat/attack_ai.h"
#include "simulation/combat/projectile_definitions.h"
#include "simulation/units/movement.h"

#include <cstdlib>

namespace vask {

// Units.

monster_list find_units(const identifier_list &identifiers)
{
    monster_list units;
    units.count = find_monsters_by_identifier(identifiers.values, units.values, identifiers.count);
    return units;
}

monster_list read_units(int16_t action, tag name, int16_t maximum)
{
    return find_units(read_identifiers(action, name, parameter_monster, maximum));
}

monster_list read_units_in_play(int16_t action, tag name, int16_t maximum)
{
    monster_list units = read_units(action, name, maximum);
    units.count = remove_inactive_monsters(units.values, units.count);
    return units;
}

monster_list read_units_left_to_script(int16_t action, int16_t maximum)
{
    monster_list units = read_units(action, "subj"_tag, maximum);
    units.count = remove_player_commanded_monsters(units.values, units.count);
    return units;
}

int16_t read_unit(int16_t action, tag name)
{
    const monster_list units = read_units(action, name, 1);
    return units.is_empty() ? int16_t{NONE} : units[0];
}

uint32_t end_without_units(int16_t action, uint32_t result)
{
    trace_map_action(action, "nobody to command: its units are gone, haven't come yet, or obey the player");
    return result | result_deactivates;
}

world_point2d get_centre(monster_span units, int32_t *extent)
{
    world_point2d centre;
    const int32_t measured = get_monsters_center(count_of(units), units.data(), &centre);
    if (extent)
        *extent = measured;
    return centre;
}

int32_t sum_power(monster_span units)
{
    int32_t power = 0;
    for (int16_t unit : units)
        power += get_definition_of(monsters[unit])->combined_power;
    return power;
}

fixed get_power_ratio(int32_t own, int32_t other)
{
    return other ? static_cast<fixed>(std::clamp<int64_t>(int64_t{own} * fixed_one / other, INT32_MIN, INT32_MAX)) : INT32_MAX;
}

int16_t find_nearest_unit(monster_span units, const world_point2d &point)
{
    const auto get_distance = [&](int16_t unit) { return distance2d(point, get_position(monsters[unit])); };
    return units.empty() ? int16_t{NONE} : *std::ranges::min_element(units, {}, get_distance);
}

fixed get_vitality_fraction(int32_t vitality, int32_t maximum) { return maximum > 0 ? vitality * fixed_one / maximum : 0; }

int32_t get_travel_ticks(int16_t unit, const world_point2d &destination)
{
    return distance2d(get_position(monsters[unit]), destination) / std::max<int32_t>(monsters[unit].base_speed, 1);
}

bool carries_projectile(int16_t unit, tag projectile)
{
    const object *carried = objects.get(monsters[unit].carried_object);
    return carried && is_resting_projectile(*carried, projectile);
}

bool is_resting_projectile(const object &it, tag projectile)
{
    return it.owner_kind == owner_resting_projectile && get_definition_subgroup(projectile_definitions, it.owner) == projectile;
}

int16_t find_object_in_use(uint16_t identifier)
{
    for (int16_t index = 0; index < objects.high_water_count; ++index)
        if (objects.get(index, identifier))
            return index;
    return NONE;
}

// Orders.

void order_units(int16_t issuer, monster_span units, uint16_t order)
{
    issue_monster_order(issuer, {0, order}, count_of(units), units.data());
}

void send_units(int16_t issuer, monster_span units, const world_point2d &destination, const movement_payload &how)
{
    issue_movement_command(issuer, how, count_of(units), units.data(), 1, &destination);
}

void order_pick_up(int16_t issuer, int16_t unit, int16_t object)
{
    issue_pick_up_command(issuer, {.object = object, .object_identifier = objects[object].identifier}, 1, &unit);
}

void order_attack_on_ground(int16_t issuer, monster_span units, const world_point2d &point, uint16_t options)
{
    world_point3d target = place_on_ground(point);
    if (const mesh_cell &cell = *get_cell_at_point(target.x, target.y); cell_has_media(cell))
        target.z = std::max<int32_t>(target.z, cell.media_height);
    issue_attack_location_command(issuer, {options, 0, target}, count_of(units), units.data());
}

void request_attack_anywhere(monster_span units)
{
    attack_area area;
    initialize_attack_area(area);
    add_attack_request(units.data(), count_of(units), area);
}

void request_attack_within(monster_span units, const world_point2d &centre, world_distance radius)
{
    add_attack_request(units.data(), count_of(units), {0, centre, radius});
}

void request_attack_in_area_of(int16_t action, monster_span units, const world_point2d &centre)
{
    attack_area area;
    get_attack_area_from_action(area, action);
    area.centre = centre;
    add_attack_request(units.data(), count_of(units), area);
}

void relocate_unit(int16_t unit, const world_point3d &location)
{
    remove_object_from_mesh(monsters[unit].object);
    get_body(monsters[unit]).location = location;
    add_object_to_mesh(monsters[unit].object);
    refresh_media_flags(monsters[unit].object);
    invalidate_monsters_near_cell(
        static_cast<int16_t>(location.x >> world_one_bits), static_cast<int16_t>(location.y >> world_one_bits));
}

world_point3d place_on_ground(const world_point2d &point)
{
    const world_point2d on_map = clamp_to_mesh(point);
    return {on_map.x, on_map.y, get_mesh_height(on_map, surface_ground)};
}

bool somebody_stands_at(const world_point2d &point, uint32_t ignored)
{
    for (int16_t index = get_cell_at_point(point.x, point.y)->first_object; index != NONE; index = objects[index].next_object)
        if (objects[index].flags & object_is_solid && !(objects[index].flags & ignored))
            return true;
    return false;
}

world_point2d find_free_place_near(const world_point2d &point, uint32_t ignored)
{
    const place_list places = find_free_places_near(point, 1, ignored, 0);
    return places.is_empty() ? point : places[0];
}

// In growing squares: their sides first, then bottom and top.
place_list find_free_places_near(const world_point2d &point, int32_t most, uint32_t ignored, uint16_t closed_terrain)
{
    constexpr int32_t rings = 20;
    closed_terrain |= 1 << terrain_walking_impassable | 1 << terrain_flying_impassable;
    const auto is_closed = [=](int32_t x, int32_t y) { return cell_has_terrain_of(*get_mesh_cell(x, y), closed_terrain); };
    const int32_t x = point.x >> world_one_bits, y = point.y >> world_one_bits;
    place_list places;
    for (int32_t ring = 0; ring < rings; ++ring)
        for (const bool is_side : {true, false})
            for (int32_t along = -ring; along <= ring; ++along)
                for (const int32_t across : {-ring, ring}) {
                    const int32_t cell_x = x + (is_side ? across : along), cell_y = y + (is_side ? along : across);
                    const world_point2d middle = {cell_x * world_one + world_one / 2, cell_y * world_one + world_one / 2};
                    spend_script_effort(ring + places.count);
                    if (!cell_is_on_mesh(cell_x, cell_y) || get_mesh_cell(cell_x, cell_y)->model != NONE ||
                        is_closed(cell_x, cell_y) || somebody_stands_at(middle, ignored) ||
                        (!places.is_empty() && walk_cells_along_line(places[0], middle, is_closed)))
                        continue;
                    if (!places.contains(middle)) // a square's corners come twice
                        places.add(middle);
                    if (places.count >= most)
                        return places;
                }
    return places;
}

// Geometry.

bool is_within(const world_point2d &point, const world_point2d &centre, world_distance radius)
{
    return std::abs(int64_t{point.x} - centre.x) < radius && std::abs(int64_t{point.y} - centre.y) < radius &&
        squared_distance2d(point, centre) < int64_t{radius} * radius;
}

world_point2d get_point_at(world_point2d origin, world_distance distance, angle direction)
{
    return {origin.x + static_cast<int32_t>(int64_t{cosine_of(direction)} * distance >> 14),
        origin.y + static_cast<int32_t>(int64_t{sine_of(direction)} * distance >> 14)};
}

world_point2d draw_point_around(const world_point2d &centre, world_distance radius)
{
    const angle direction = game_random();
    return get_point_at(centre, draw_modulo(radius), direction);
}

world_point2d draw_point_in_square(const world_point2d &centre, world_distance half_side)
{
    const int32_t x = draw_modulo(2 * half_side) - half_side;
    const int32_t y = draw_modulo(2 * half_side) - half_side;
    return centre + world_point2d{x, y};
}

world_point2d get_unit_vector(const world_point2d &from, const world_point2d &to)
{
    const int64_t length = long_square_root(static_cast<uint64_t>(squared_distance2d(from, to)));
    if (!length)
        return {};
    return {static_cast<int32_t>(int64_t{to.x - from.x} * trig_one / length),
        static_cast<int32_t>(int64_t{to.y - from.y} * trig_one / length)};
}

angle get_vector_direction(int64_t x, int64_t y)
{
    while (std::max(std::abs(x), std::abs(y)) > fixed_one) { // the arctangent's own product would overflow
        x /= 2;
        y /= 2;
    }
    return arctangent(static_cast<int32_t>(x), static_cast<int32_t>(y));
}

int32_t find_nearest_point(std::span<const world_point2d> points, const world_point2d &from)
{
    spend_script_effort(4 * std::ssize(points)); // each takes a root
    const auto nearest = std::ranges::min_element(points, {}, [&](const world_point2d &it) { return distance2d(from, it); });
    return points.empty() ? NONE : static_cast<int32_t>(nearest - points.begin());
}

// Enemies.

int32_t get_rough_edge_distance(const world_point2d &point, const spatial_supergroup &it)
{
    const auto [shorter, longer] = std::minmax({std::abs(point.x - it.centre.x), std::abs(point.y - it.centre.y)});
    return longer + shorter / 2 - it.radius;
}

nearest_of<spatial_group> find_nearest_enemy_group(int16_t team, const world_point2d &point)
{
    nearest_of<spatial_group> nearest;
    for_each_enemy_group(team, [&](const spatial_group &it) { nearest.offer(it, get_edge_distance(point, it)); });
    return nearest;
}

nearest_of<spatial_group> find_nearest_enemy_reach(int16_t team, const world_point2d &point)
{
    nearest_of<spatial_group> nearest;
    for_each_enemy_group(team, [&](const spatial_group &it) { nearest.offer(it, get_edge_distance(point, it) - it.reach); });
    return nearest;
}

bool is_of_class(int16_t definition, int16_t monster_class)
{
    const monster_definition *it = get_monster_definition(definition);
    return it && it->monster_class == monster_class;
}

bool guards_engage(int16_t action, int16_t team, const world_point2d &point, bool were_engaged)
{
    constexpr int32_t widest_margin = 8192, greatest_chance = 16384;
    if (count_values(action, "radi"_tag, parameter_distance) != 2)
        return give_up(action, "no guard radius");
    const world_distance inner = *read_distance(action, "radi"_tag, 0), outer = *read_distance(action, "radi"_tag, 1);
    const nearest_of<spatial_group> enemy = find_nearest_enemy_group(team, point);
    const int32_t margin = enemy.distance - inner;
    if (!enemy || enemy.distance >= outer || margin >= widest_margin)
        return false;
    return margin < 0 || were_engaged || game_random() < greatest_chance - margin * greatest_chance / (outer - inner);
}

} // namespace vask
