#include "images/collections.h"
#include "render/effects/effect_rendering.h"
#include "render/effects/effect_sprites.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/world/mesh.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int32_t nearly_opaque = 65280; // no eye sees the difference, and blending takes its time

// Everything that the projectiles of one group share.
struct drawn_group {
    const view_data &view;
    const local_projectile_group &group;
    const local_projectile_group_definition &definition;
    const collection_sequence &sequence;
    int16_t physics_kind; // NONE: none
    uint16_t opacity;
};

int32_t get_part(int32_t value, int32_t whole)
{
    return whole > 0 ? static_cast<int32_t>(std::clamp<int64_t>(int64_t{value} * 65535 / whole, 0, 65535)) : 65535;
}

// How much of it is there, of 65535.
int32_t get_local_projectile_presence(const drawn_group &drawn, const local_projectile &it)
{
    const int32_t animation_ticks = drawn.sequence.header.frame_count * it.ticks_per_frame;
    const int32_t animated = it.frame * it.ticks_per_frame + it.frame_tick;
    switch (drawn.definition.transfer) {
    case transfer_fades_in_over_time: return get_part(it.age, it.expiration);
    case transfer_fades_out_over_time: return it.expiration > 0 ? 65535 - get_part(it.age, it.expiration) : 65535;
    case transfer_fades_in_over_animation: return get_part(animated, animation_ticks);
    case transfer_fades_out_over_animation: return 65535 - get_part(animated, animation_ticks);
    default: return 65535;
    }
}

int32_t choose_view(const drawn_group &drawn, const local_projectile &it, const world_point3d &location)
{
    const sequence_header &header = drawn.sequence.header;
    if (header.flags & sequence_has_no_rotation || header.view_count == 1)
        return 0;
    return get_nearest_view(get_direction(location, drawn.view.camera) - it.facing, header.view_count);
}

// Streaks point along their flight; round the centre they lie along x.
world_vector3d get_streak_direction(const drawn_group &drawn, const local_projectile &it)
{
    if (drawn.physics_kind == cylindrical_physics)
        return {256, 0, 0};
    fixed_vector3d velocity = it.motion.velocity;
    if (drawn.physics_kind != linear_physics && drawn.physics_kind != point_attractor_physics)
        velocity = {cosine_of(it.facing), sine_of(it.facing), 0};
    while (std::max({std::abs(int64_t{velocity.i}), std::abs(int64_t{velocity.j}), std::abs(int64_t{velocity.k})}) > 16384)
        velocity = {velocity.i / 2, velocity.j / 2, velocity.k / 2};
    return {static_cast<int16_t>(velocity.i), static_cast<int16_t>(velocity.j), static_cast<int16_t>(velocity.k)};
}

void add_shadow(
    const drawn_group &drawn, const local_projectile &it, const world_point3d &location, int32_t height, int32_t opacity)
{
    const int16_t index = drawn.sequence.frames[static_cast<size_t>(it.frame)].shadow_map;
    const shadow_map *map = index == NONE ? nullptr : get_shadow_map(drawn.definition.collection, index);
    if (!map)
        return;
    const bool is_light = map->flags & shadow_map_is_light;
    const int32_t reach = is_light ? light_reach : shadow_reach;
    const int64_t strength = height >= reach ? 0 : int64_t{opacity} * (reach - height) / reach;
    if (strength <= 0)
        return;
    const int32_t shift = is_light ? 0 : height / 2;
    add_shadow_splat(drawn.view, drawn.definition.collection, *map, {location.x + shift, location.y + shift},
        static_cast<uint16_t>(strength));
}

void add_picture(const drawn_group &drawn, const local_projectile &it, const world_point3d &location, int32_t surface,
    uint16_t transparency, bool is_reflected)
{
    const local_projectile_group &group = drawn.group;
    const bool hangs = is_reflected && location.z > surface;
    const view_point place =
        transform_world_point_to_view(drawn.view, {location.x, location.y, hangs ? 2 * surface - location.z : location.z});
    if (place.z >= nearest_depth)
        return;
    const bitmap_instance *instance = get_bitmap_instance(
        drawn.definition.collection, drawn.sequence.get_instance(it.frame, choose_view(drawn, it, location)));
    if (!instance || instance->bitmap == NONE)
        return;
    const bool takes_owner_colors = drawn.definition.flags & projectiles_take_owner_colors && group.owner_color_table != NONE;
    const int16_t color_table = takes_owner_colors ? group.owner_color_table : it.color_table;
    const int16_t width_scale = group.width_scale == NONE ? it.scale : group.width_scale;
    const int16_t height_scale = group.height_scale == NONE ? it.scale : group.height_scale;
    if (is_reflected)
        transparency = get_reflected_transparency(transparency);

    if (instance->flags & instance_is_streak) {
        oriented_bitmap streak;
        streak.is_reflected = is_reflected;
        streak.has_fixed_length = true;
        streak.collection = drawn.definition.collection;
        streak.shading_table = static_cast<uint8_t>(color_table);
        streak.transparency = transparency;
        streak.length_scale = width_scale;
        streak.width_scale = height_scale;
        render_oriented_bitmap(drawn.view, *instance, place, get_streak_direction(drawn, it), streak);
        return;
    }
    add_effect_sprite(drawn.view,
        {*instance, place, drawn.definition.collection, color_table, transparency, width_scale, height_scale, is_reflected,
            hangs});
}

void render_local_projectile(const drawn_group &drawn, const local_projectile &it, world_point3d location)
{
    const view_data &view = drawn.view;
    const uint32_t flags = drawn.definition.flags;
    const mesh_cell &cell = *get_cell_at_point(location.x, location.y);
    const bool lies_on_media = flags & projectiles_lie_on_media;
    int32_t height = 0; // above the ground
    if (lies_on_media)
        location.z = cell.media_height;
    else if (!(flags & projectiles_ignore_ground))
        height = location.z - get_mesh_height(location, surface_top);
    const int32_t opacity = static_cast<int32_t>(int64_t{get_local_projectile_presence(drawn, it)} * drawn.opacity / 65535);
    if (height < 0 || opacity == 0 || distance2d(location, view.camera) >= farthest_effect)
        return;

    const uint16_t transparency = opacity < nearly_opaque ? static_cast<uint16_t>(65535 - opacity) : uint16_t{0};
    if (!lies_on_media) {
        add_picture(drawn, it, location, cell.media_height, transparency, false);
        add_shadow(drawn, it, location, height, opacity);
    }
    const bool is_mirrored = flags & (projectiles_are_reflected | projectiles_lie_on_media) && cell.flags & cell_is_reflective;
    if (is_mirrored && !(view.flags & view_has_no_reflections))
        add_picture(drawn, it, location, cell.media_height, transparency, true);
}

} // namespace

void render_local_projectile_group(const view_data &view, const visible_cell_rows &rows, const local_projectile_group &group,
    const world_point3d &center, uint16_t opacity)
{
    if (group.first_projectile == NONE) // as in every group without a sequence
        return;
    const local_projectile_group_definition &definition = *local_projectile_group_definitions.get(group.definition);
    const local_physics_definition *physics = local_physics_definitions.get_usable(definition.physics);
    const drawn_group drawn = {view, group, definition,
        *get_sequence_reference(definition.collection, definition.flight_sequence),
        physics ? physics->kind : static_cast<int16_t>(NONE), opacity};
    for (int16_t index = group.first_projectile; index != NONE; index = local_projectiles[index].next) {
        const local_projectile &it = local_projectiles[index];
        const world_point3d location = offset_point(center, it.offset);
        if (point_in_visible_region({location.x, location.y}, rows))
            render_local_projectile(drawn, it, location);
    }
}

void render_local_projectiles(const view_data &view, const visible_cell_rows &rows)
{
    advance_local_projectile_groups(view.world_ticks);
    for (int16_t index = 0; index < local_projectile_groups.high_water_count; ++index) {
        const local_projectile_group *group = local_projectile_groups.get(index);
        if (group && !group->is_hidden && !(group->flags & local_projectile_group_is_not_drawn))
            render_local_projectile_group(view, rows, *group, group->center, group->shown_opacity);
    }
}

} // namespace vask
