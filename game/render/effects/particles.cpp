#include "render/effects/particles.h"
#include "images/collections.h"
#include "render/effects/effect_sprites.h"
#include "render/observer.h"
#include "render/scene.h"
#include "render/visible_cells.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/effects/particle_systems.h"
#include "simulation/presentation.h"
#include "simulation/world/mesh.h"
#include "simulation/world/wind.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

namespace vask {

data_array_of<particle> particles{"particle data", 256};

namespace {

constexpr int32_t maximum_grid_width = 64, default_grid_width = 4;

// The drops of a square of the map, shown on all others alike.
struct {
    int32_t width = default_grid_width; // cells; a power of two
    int16_t first_particles[maximum_grid_width * maximum_grid_width];
    int16_t splash_group = NONE;
    uint16_t splash_group_identifier = 0;
    int32_t ticks_to_splashes = 0;
} grid;

void empty_grid() { std::fill_n(grid.first_particles, grid.width * grid.width, NONE); }

int16_t &get_first_particle(int32_t cell_x, int32_t cell_y)
{
    return grid.first_particles[(cell_y & (grid.width - 1)) * grid.width + (cell_x & (grid.width - 1))];
}

void start_splash_group(const particle_system_definition &definition)
{
    new_local_projectile_group_request request;
    request.definition = definition.splash_definition;
    request.center = {loaded_mesh.width() / 2, loaded_mesh.height() / 2, 0};
    grid.splash_group = new_local_projectile_group(request);
    grid.ticks_to_splashes = -1;
    if (grid.splash_group == NONE)
        return;
    grid.splash_group_identifier = local_projectile_groups[grid.splash_group].identifier;
    set_local_projectile_group_target_number(grid.splash_group, NONE); // it holds only what is added
}

bool create_particle(const particle_system_definition &definition)
{
    const int16_t index = new_datum(particles);
    if (index == NONE)
        return false;
    particle &it = particles[index];
    it.x = static_cast<uint16_t>(local_random_below(grid.width * world_one));
    it.y = static_cast<uint16_t>(local_random_below(grid.width * world_one));
    it.height = definition.respawn_height;
    it.velocity.i = draw_local_fixed(definition.velocity.i, definition.velocity_range.i);
    it.velocity.j = draw_local_fixed(definition.velocity.j, definition.velocity_range.j);
    it.velocity.k = draw_local_fixed(definition.velocity.k, definition.velocity_range.k);
    it.frame = static_cast<int16_t>(
        local_random_below(get_sequence_frame_count(definition.collection, definition.sequence, count_frames)));
    return true;
}

// False: it is gone.
bool move_particle(
    particle &it, const particle_system_definition &definition, const fixed_vector3d &wind, int32_t ticks, int32_t wanted)
{
    auto get_way = [&](fixed velocity, fixed drift) { return static_cast<int32_t>((int64_t{velocity} + drift) * ticks >> 16); };
    const uint32_t mask = static_cast<uint32_t>(grid.width * world_one - 1);
    it.x = static_cast<uint16_t>((it.x + static_cast<uint32_t>(get_way(it.velocity.i, wind.i))) & mask);
    it.y = static_cast<uint16_t>((it.y + static_cast<uint32_t>(get_way(it.velocity.j, wind.j))) & mask);
    it.height = wrap_add(it.height, get_way(it.velocity.k, wind.k));
    if (it.height >= definition.floor_height)
        return true;
    it.height = definition.respawn_height;
    return particles.active_count <= wanted;
}

void add_splashes(const particle_system_definition &definition, int32_t x, int32_t y)
{
    const mesh_cell &cell = *get_mesh_cell(x, y);
    if ((cell.flags & cell_has_media_mask) != cell_has_media_mask)
        return;
    const world_point3d center = {x * world_one + world_one / 2, y * world_one + world_one / 2, cell.media_height};
    const uint16_t chance = get_precipitation_chance(center);
    for (int16_t n = 0; n < definition.splashes_per_cell; ++n) {
        if (local_random() >= chance)
            continue;
        const int32_t offset_x = (local_random() >> 7) - 256, offset_y = (local_random() >> 7) - 256;
        add_local_projectile_to_group(grid.splash_group, {center.x + offset_x, center.y + offset_y, center.z});
    }
}

// What all drops of a frame share.
struct drawn_particles {
    const view_data &view;
    const particle_system_definition &definition;
    const fixed_vector3d *wind;
    render_list &list;
};

bool is_whole_on_screen(const view_data &view, const bitmap_rectangle &r)
{
    return r.left > 0 && r.top >= 1 && r.right < view.width && r.bottom < view.height;
}

uint16_t get_transparency_at(const particle_system_definition &it, int32_t distance)
{
    const int64_t range = int64_t{it.greatest_distance} - it.fading_distance;
    if (!(it.flags & particles_fade_with_distance) || distance <= it.fading_distance || range <= 0)
        return 0;
    return static_cast<uint16_t>(std::min<int64_t>((int64_t{distance} - it.fading_distance) * 65536 / range, 65535));
}

void add_streak(const drawn_particles &drawn, const particle &it, const bitmap_instance &instance, const view_point &place,
    uint16_t transparency)
{
    const fixed_vector3d velocity =
        drawn.wind ? fixed_vector3d{drawn.wind->i, drawn.wind->j, wrap_add(it.velocity.k, drawn.wind->k)} : it.velocity;
    oriented_bitmap streak;
    streak.has_fixed_length = true;
    streak.collection = drawn.definition.collection;
    streak.shading_table = static_cast<uint8_t>(drawn.definition.color_table);
    streak.transparency = transparency;
    streak.length_scale = streak.width_scale = drawn.definition.scale;
    const world_vector3d direction = {
        static_cast<int16_t>(velocity.i >> 16), static_cast<int16_t>(velocity.j >> 16), static_cast<int16_t>(velocity.k >> 16)};
    render_oriented_bitmap(drawn.view, instance, place, direction, streak, &drawn.list);
}

void render_particle(const drawn_particles &drawn, const particle &it, int32_t cell_x, int32_t cell_y)
{
    const particle_system_definition &definition = drawn.definition;
    const view_point place = transform_world_point_to_view(
        drawn.view, {cell_x * world_one + (it.x & (world_one - 1)), cell_y * world_one + (it.y & (world_one - 1)), it.height});
    const int32_t distance = -place.z;
    if (place.z >= nearest_depth || distance <= definition.minimum_distance ||
        (definition.flags & particles_fade_with_distance && distance >= definition.greatest_distance))
        return;
    const bitmap_instance *instance = get_sequence_instance(definition.collection, definition.sequence, 0, it.frame);
    if (!instance || instance->bitmap == NONE)
        return;
    const uint16_t transparency = get_transparency_at(definition, distance);
    const bitmap_rectangle rectangle = get_effect_sprite_rectangle(drawn.view,
        {*instance, place, definition.collection, definition.color_table, transparency, definition.scale, definition.scale});
    if (!is_whole_on_screen(drawn.view, rectangle))
        return;
    if (instance->flags & instance_is_streak)
        add_streak(drawn, it, *instance, place, transparency);
    else
        add_bitmap_rectangle_to_render_list(*instance, drawn.list, definition.collection,
            static_cast<uint8_t>(definition.color_table), transparency, rectangle);
}

} // namespace

void initialize_particles()
{
    allocate_data_array(particles);
    add_scene_collector(0, render_particles);
}

void dispose_particles() { dispose_data_array(particles); }

void initialize_particles_for_new_map()
{
    const particle_system_definition &definition = *get_particle_system();
    initialize_data_array(particles);
    const bool has_sound_width = definition.grid_width >= 1 && definition.grid_width <= maximum_grid_width &&
        std::has_single_bit(static_cast<uint32_t>(definition.grid_width));
    grid.width = has_sound_width ? definition.grid_width : default_grid_width;
    empty_grid();
    start_splash_group(definition);
    update_particles(0);
}

void update_particles(int16_t ticks)
{
    const particle_system_definition *definition = get_particle_system();
    const observer_camera *camera = get_observer_state();
    if (!definition || !camera)
        return;
    const int32_t wanted = std::max<int32_t>(definition->maximum_particles, 0) * get_particle_density(camera->position) >> 16;
    while (particles.active_count < wanted && create_particle(*definition)) {
    }

    const fixed_vector3d *wind = get_wind_velocity();
    empty_grid();
    for (int16_t index = 0; index < particles.high_water_count; ++index) {
        particle *it = particles.get(index);
        if (!it)
            continue;
        if (!move_particle(*it, *definition, wind ? *wind : fixed_vector3d{}, ticks, wanted)) {
            delete_datum(particles, index);
            continue;
        }
        int16_t &first = get_first_particle(it->x >> world_one_bits, it->y >> world_one_bits);
        it->next = first;
        first = index;
    }
}

void update_particle_ground_effects(const view_data &view, const visible_cell_rows &rows)
{
    const particle_system_definition *definition = get_particle_system();
    if (!definition || !local_projectile_groups.get(grid.splash_group, grid.splash_group_identifier))
        return;
    grid.ticks_to_splashes -= view.world_ticks;
    if (grid.ticks_to_splashes >= 0)
        return;
    for (int32_t y = rows.first_row; y < rows.end_row; ++y)
        for (int32_t x = rows.spans[y - rows.first_row].first; x < rows.spans[y - rows.first_row].end; ++x)
            add_splashes(*definition, x, y);
    grid.ticks_to_splashes = definition->ticks_between_splashes;
}

void render_particles(const view_data &view, const visible_cell_rows &rows, render_list &list)
{
    const particle_system_definition *definition = get_particle_system();
    if (!definition || particles.active_count == 0)
        return;
    const drawn_particles drawn = {view, *definition, get_wind_velocity(), list};
    const bool has_limit = definition->flags & particles_fade_with_distance;
    // A drop is at most this much nearer than the foot of its cell's corner.
    const int32_t margin = std::max(std::abs(definition->respawn_height), std::abs(definition->floor_height)) + 2 * world_one;
    const int64_t reach = int64_t{definition->greatest_distance} + margin;
    for (int32_t y = rows.first_row; y < rows.end_row; ++y)
        for (int32_t x = rows.spans[y - rows.first_row].first; x < rows.spans[y - rows.first_row].end; ++x) {
            if (has_limit && transform_world_point_to_view(view, {x * world_one, y * world_one, 0}).z < -reach)
                continue;
            for (int16_t index = get_first_particle(x, y); index != NONE; index = particles[index].next)
                render_particle(drawn, particles[index], x, y);
        }
}

bool get_particle_system_ambient_sound(int16_t *sound, int16_t *volume)
{
    const particle_system_definition *definition = get_particle_system();
    if (!definition || definition->ambient_sound == NONE)
        return false;
    *sound = definition->ambient_sound;
    // By the drops that there should be: the thickest weather asks for more than there is room for.
    *volume = definition->maximum_particles > 0
        ? static_cast<int16_t>(get_particle_density(get_observer_state()->position) >> 8)
        : int16_t{0};
    return true;
}

} // namespace vask
