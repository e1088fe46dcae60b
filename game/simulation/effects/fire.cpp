#include "simulation/effects/fire.h"

#include "simulation/combat/damage.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/effects/mirror_groups.h"
#include "simulation/match/game_data.h"
#include "simulation/presentation.h"
#include "simulation/units/monsters.h"
#include "simulation/units/movement.h"
#include "simulation/units/path.h"
#include "simulation/world/mesh.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/objects.h"
#include "tag_files/tag_files.h"

#include <algorithm>

namespace vask {

data_array_of<fire_cell> fire_cells{"fire cells", 128};

namespace {

constexpr int32_t flame_group_count = 5, smoke_group_count = 6, used_smoke_groups = 3;
constexpr int32_t smoke_height = 640;
constexpr int32_t reach_on_the_way = 3 * world_one / 4; // from its middle: whoever passes farther off is hardly hurt
constexpr uint16_t fade_ticks = 150;
constexpr uint16_t full_strength = 65535, strength_lost_by_spreading = 21845;
constexpr int32_t maximum_candidates = 128;
constexpr world_point2d neighbours[] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}};

constexpr damage_definition fire_damage = {.type = damage_fire,
    .flags = damage_is_instantaneous | damage_causes_no_flinch,
    .damage = 64,
    .damage_range = 32,
    .radius = 256,
    .radius_range = 256};

// Chances of 65536, by terrain type.
constexpr uint16_t lit_by_projectile[number_of_terrain_types] = {
    0, 0, 0, 0, 65535, 65535, 65535, 65535, 65535, 65535, 0, 65535, 65535, 65535, 65535, 65535};
constexpr uint16_t lit_by_neighbour[number_of_terrain_types] = {
    0, 0, 0, 0, 32768, 0, 32768, 0, 0, 32768, 0, 32768, 0, 0, 32768, 32768};

struct {
    int32_t ticks_to_spreading;
    // Local projectile groups that the mirror groups show.
    int16_t flame_groups[flame_group_count], smoke_groups[smoke_group_count];
} fire;

struct fire_candidate {
    int16_t x, y;
    uint16_t strength;
    int16_t owner_unit_type, owner;
    uint16_t owner_identifier;
};
struct fire_candidates {
    int32_t count = 0;
    fire_candidate list[maximum_candidates];
};

bool map_can_burn() { return get_mesh_header() && get_mesh_header()->flags & map_can_catch_fire; }

bool catches_fire(int32_t x, int32_t y, const uint16_t (&chances)[number_of_terrain_types])
{
    const mesh_cell &cell = *get_mesh_cell(x, y);
    const int32_t chance = (chances[get_first_terrain_type(cell)] + chances[get_second_terrain_type(cell)]) >> 1;
    return game_random() <= chance;
}

bool cell_cannot_burn(int32_t x, int32_t y)
{
    if (!cell_is_on_mesh(x, y) || get_mesh_cell(x, y)->flags & cell_is_burning)
        return true;
    bool is_beside_model = false;
    for_each_cell(
        get_cells_around(x, y, 1), [&](const mesh_cell &cell, int32_t, int32_t) { is_beside_model |= cell.model != NONE; });
    return is_beside_model;
}

world_point2d get_middle(int32_t x, int32_t y) { return {x * world_one + world_one / 2, y * world_one + world_one / 2}; }
world_point3d get_fire_center(int32_t x, int32_t y)
{
    const world_point2d middle = get_middle(x, y);
    return {middle.x, middle.y, get_mesh_height(middle, surface_ground)};
}

bool fears_fire(const monster &it)
{
    return get_effect_modifiers(get_body(it))[fire_modifier] > 0 && !(get_definition_of(it)->flags & monster_flies);
}

// Calls visit(index) for each unit within so many cells of the fire that it can hurt.
template <class visitor> void for_each_endangered_unit(int32_t x, int32_t y, int32_t reach, visitor &&visit)
{
    for_each_cell(get_cells_around(x, y, reach), [&](const mesh_cell &cell, int32_t, int32_t) {
        for (int16_t index = cell.first_object, next; index != NONE; index = next) {
            const object &body = objects[index];
            next = body.next_object;
            if (body.owner_kind == owner_monster && fears_fire(monsters[body.owner]))
                visit(body.owner);
        }
    });
}

void let_units_plan_anew(int32_t x, int32_t y)
{
    for_each_endangered_unit(x, y, 2, [](int16_t index) {
        if (!(monsters[index].flags & monster_sidesteps))
            monsters[index].flags |= monster_plans_movement;
    });
}

// How far a point is inside the room that one wants around each fire.
int32_t get_danger(const world_point2d &point, int32_t room)
{
    int32_t nearest = room;
    for_each_cell(get_cells_around(point.x >> world_one_bits, point.y >> world_one_bits, 1),
        [&](const mesh_cell &cell, int32_t x, int32_t y) {
            if (cell.flags & cell_is_burning && fire_at_cell(static_cast<int16_t>(x), static_cast<int16_t>(y)))
                nearest = std::min(nearest, distance2d(point, get_middle(x, y)));
        });
    return room - nearest;
}

bool fire_bars_way(const monster &it)
{
    if (fire_cells.active_count == 0 || it.path == NONE || !fears_fire(it))
        return false;
    world_point2d ahead = get_position(it);
    translate_point2d(ahead, world_one, it.facing_goal);
    return get_danger(clamp_to_mesh(ahead), reach_on_the_way) > 0;
}

// The nearest place that is safe, or safer by far.
world_point2d find_refuge(const monster &it, int32_t room)
{
    constexpr int32_t reach = 3, weight_of_danger = 4;
    const world_point2d position = get_position(it);
    world_point2d refuge = position;
    int32_t least_effort = weight_of_danger * get_danger(position, room);
    for (int32_t y = -reach; y <= reach; ++y)
        for (int32_t x = -reach; x <= reach; ++x) {
            const world_point2d point = clamp_to_mesh({position.x + x * world_one, position.y + y * world_one});
            const int32_t effort = distance2d(position, point) + weight_of_danger * get_danger(point, room);
            if (effort < least_effort &&
                cell_is_passable(it.impassable_mask, false, static_cast<int16_t>(point.x >> world_one_bits),
                    static_cast<int16_t>(point.y >> world_one_bits))) {
                least_effort = effort;
                refuge = point;
            }
        }
    return refuge;
}

// Whoever stands too near steps aside, be it in the middle of a blow. He keeps his orders, and in the end faces where he did.
void drive_away(int16_t index)
{
    monster &it = monsters[index];
    object &body = get_body(it);
    const bool is_fighting = it.flags & monster_has_attack_order;
    const bool is_on_its_way = it.path != NONE && !(body.flags & object_is_pausing) && !fire_bars_way(it) &&
        (it.action == action_moving || it.action == action_turning);
    const bool has_new_order = it.flags & monster_has_order && it.flags & monster_plans_movement;
    // A sword reaches from there whoever stands in the flames.
    const int32_t room = is_fighting ? 5 * world_one / 4 : 3 * world_one / 2;
    const world_point2d position = get_position(it);
    if (is_on_its_way || has_new_order || it.action > action_attacking || !get_danger(position, room) ||
        (it.flags & monster_sidesteps && !get_danger(it.goal, room)))
        return;
    const world_point2d refuge = find_refuge(it, room);
    if (refuge.x == position.x && refuge.y == position.y)
        return;
    if (!is_fighting && !(it.flags & monster_takes_final_facing)) {
        it.final_facing = body.facing;
        it.flags |= monster_takes_final_facing;
    }
    delete_path(&it.path);
    body.flags &= ~object_is_pausing;
    step_aside(index, refuge);
    it.flags = (it.flags | monster_sidesteps) & ~monster_plans_movement;
}

int16_t new_fire_cell(int16_t x, int16_t y, uint16_t strength)
{
    const int16_t index = new_datum(fire_cells);
    if (index == NONE)
        return NONE;
    fire_cells[index].x = x;
    fire_cells[index].y = y;
    fire_cells[index].spread_strength = strength;
    return index;
}

int16_t find_fire_cell(int16_t x, int16_t y)
{
    for (int16_t index = 0; index < fire_cells.high_water_count; ++index)
        if (const fire_cell *it = fire_cells.get(index); it && it->x == x && it->y == y)
            return index;
    return NONE;
}

void ignite_cell(const fire_candidate &lit)
{
    get_mesh_cell(lit.x, lit.y)->flags |= cell_is_burning;
    const int16_t index = new_fire_cell(lit.x, lit.y, lit.strength);
    if (index == NONE)
        return;
    fire_cell &it = fire_cells[index];
    it.owner_unit_type = lit.owner_unit_type;
    it.owner = lit.owner;
    it.owner_identifier = lit.owner_identifier;
    let_units_plan_anew(lit.x, lit.y);

    new_mirror_group_request place;
    place.position = get_fire_center(lit.x, lit.y);
    place.fade_in_ticks = place.fade_out_ticks = fade_ticks;
    place.hold_ticks = 90 + (game_random() * 15 >> 13);
    place.group = fire.flame_groups[game_random_below(flame_group_count)];
    place.is_fire = true;
    it.flames = new_mirror_group(place);

    place.position.z += smoke_height;
    place.group = fire.smoke_groups[game_random_below(used_smoke_groups)];
    place.is_fire = false;
    new_mirror_group(place);
}

void burn(const fire_cell &it)
{
    const int32_t x = it.x, y = it.y; // its record may go to another fire meanwhile
    damage_context context;
    context.owner_unit_type = it.owner_unit_type;
    context.owner = it.owner;
    context.owner_identifier = it.owner_identifier;
    context.centre = get_fire_center(it.x, it.y);
    cause_damage(NONE, fire_damage, context);
    for_each_endangered_unit(x, y, 1, drive_away);
}

void offer_candidate(fire_candidates &candidates, int32_t x, int32_t y, const fire_cell &from)
{
    if (cell_cannot_burn(x, y) || game_random() >= from.spread_strength)
        return;
    const uint16_t strength = static_cast<uint16_t>(std::max(from.spread_strength - strength_lost_by_spreading, 0));
    fire_candidate *end = candidates.list + candidates.count;
    fire_candidate *known =
        std::find_if(candidates.list, end, [&](const fire_candidate &other) { return other.x == x && other.y == y; });
    if (known != end)
        known->strength = std::max(known->strength, strength);
    else if (candidates.count < maximum_candidates)
        candidates.list[candidates.count++] = {static_cast<int16_t>(x), static_cast<int16_t>(y), strength, from.owner_unit_type,
            from.owner, from.owner_identifier};
}

void create_shared_groups(tag definition_tag, uint16_t flags, int16_t *groups, int32_t count)
{
    new_local_projectile_group_request request;
    request.definition = load_optional_definition(local_projectile_group_definitions, definition_tag);
    request.flags = flags;
    request.center = {loaded_mesh.width() / 2, loaded_mesh.height() / 2, 0};
    for (int32_t i = 0; i < count; ++i)
        groups[i] = new_local_projectile_group(request);
}

void draw_ticks_to_spreading() { fire.ticks_to_spreading = 120 + (game_random() * 75 >> 15); }

} // namespace

void initialize_fire()
{
    allocate_data_array(fire_cells);
    initialize_mirror_groups();
}

void initialize_fire_for_new_map()
{
    initialize_mirror_groups_for_new_map(); // on every map: what burnt at the end of the last one is gone
    initialize_data_array(fire_cells);
    if (!map_can_burn())
        return;
    create_shared_groups("ffms"_tag, local_projectile_group_is_not_drawn, fire.smoke_groups, smoke_group_count);
    create_shared_groups("fire"_tag, local_projectile_group_is_not_drawn | local_projectile_group_is_shared, fire.flame_groups,
        flame_group_count);
    draw_ticks_to_spreading();
    load_fire_ambient_sound();
}

int16_t load_fire_ambient_sound()
{
    return find_tag("amso"_tag, "amfi"_tag) == no_tag_identifier ? NONE : load_ambient_sound_definition("amfi"_tag);
}

void dispose_fire()
{
    dispose_mirror_groups();
    dispose_data_array(fire_cells);
}

void update_fire()
{
    if (!map_can_burn())
        return;
    const bool spreads = --fire.ticks_to_spreading < 1;
    if (spreads)
        draw_ticks_to_spreading();

    fire_candidates candidates;
    for (int16_t index = 0; index < fire_cells.high_water_count; ++index) { // may grow on the way: what burns may explode
        const fire_cell *it = fire_cells.get(index);
        if (!it)
            continue;
        if ((index & 7) == (game_data->game_time & 7))
            burn(*it);
        if (spreads)
            for (const world_point2d &neighbour : neighbours)
                offer_candidate(candidates, it->x + neighbour.x, it->y + neighbour.y, *it);
    }
    for (int32_t i = 0; i < candidates.count; ++i)
        if (catches_fire(candidates.list[i].x, candidates.list[i].y, lit_by_neighbour))
            ignite_cell(candidates.list[i]);
}

void try_ignite_cell(int16_t owner_unit_type, int16_t owner, uint16_t owner_identifier, int16_t x, int16_t y)
{
    if (!cell_cannot_burn(x, y) && catches_fire(x, y, lit_by_projectile))
        ignite_cell({x, y, full_strength, owner_unit_type, owner, owner_identifier});
}

void extinguish_fire_cell(int16_t x, int16_t y)
{
    const int16_t index = find_fire_cell(x, y);
    if (index == NONE)
        return;
    let_units_plan_anew(x, y);
    delete_datum(fire_cells, index);
}

bool fire_at_cell(int16_t x, int16_t y) { return find_fire_cell(x, y) != NONE; }

bool stops_before_fire(const monster &it) { return fire_bars_way(it) && !get_danger(get_position(it), world_one); }
bool is_kept_by_fire(const monster &it) { return it.flags & monster_sidesteps || stops_before_fire(it); }

} // namespace vask
