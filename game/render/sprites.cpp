#include "render/sprites.h"

#include "images/collection_format.h"
#include "simulation/world/media.h"

namespace vask {

namespace {

constexpr int32_t texture_inset = 64; // keeps the samples inside the texture's edges

void add_item(const view_data &view, render_item *item, render_list *list)
{
    if (list)
        list->push_back(item);
    else if (view.buckets)
        insert_render_item_by_depth(*view.buckets, item);
}

uint16_t get_faded_transparency(uint16_t transparency, int16_t mode, uint16_t value)
{
    switch (mode) {
    case fade_out: return value;
    case fade_in: return static_cast<uint16_t>(65535 - value);
    case fade_in_by_half: return static_cast<uint16_t>(65535 - (value >> 1));
    case fade_out_by_half: return static_cast<uint16_t>((value >> 1) + 32768);
    case fade_pulses: return static_cast<uint16_t>(sine_of(value) + 32767);
    default: return transparency;
    }
}

} // namespace

uint32_t get_mirror_flags(const bitmap_instance &instance)
{
    uint32_t flags = 0;
    if (instance.flags & instance_is_mirrored)
        flags |= render_item_is_mirrored;
    if (instance.flags & instance_is_flipped)
        flags |= render_item_is_upside_down;
    if (instance.flags & instance_glows)
        flags |= render_item_glows | render_item_is_translucent;
    return flags;
}

void add_sprite_quad_to_render_list(const view_data &view, const sprite_quad &quad, render_list *list)
{
    for (const view_vertex *corner : quad.corners)
        if (!corner)
            return;
    constexpr int triangles[2][3] = {{0, 3, 2}, {2, 1, 0}};
    for (const auto &triangle : triangles) {
        render_item *item = new_render_item(sprite_triangle_item);
        if (!item)
            return;
        item->flags = quad.flags;
        item->depth = quad.depth;
        item->transparency = quad.transparency;
        item->collection = quad.collection;
        item->bitmap = quad.instance->bitmap;
        item->shading_table = quad.shading_table;
        item->shade_level = quad.is_reflected ? reflected_shade_level : 0;
        for (int i = 0; i < 3; ++i) {
            const int corner = triangle[i];
            item->corners[i] = {quad.corners[corner], corner & 2 ? texture_inset : fixed_one - texture_inset,
                (corner + 1) & 2 ? fixed_one - texture_inset : texture_inset};
        }
        add_item(view, item, list);
    }
}

void render_oriented_bitmap(const view_data &view, const bitmap_instance &instance, const view_point &position,
    const world_vector3d &direction, const oriented_bitmap &parameters, render_list *list)
{
    world_vector3d along;
    transpose_transform_vector3d(along, view.matrix, direction);
    const int32_t length = integer_square_root(static_cast<uint32_t>(along.i * along.i) +
        static_cast<uint32_t>(along.j * along.j) + static_cast<uint32_t>(along.k * along.k));
    if (length == 0)
        return;
    const int64_t unit[3] = {along.i * fixed_one / length, along.j * fixed_one / length, along.k * fixed_one / length};

    auto scaled = [](int32_t value, int16_t scale) { return value * scale >> 8; };
    int32_t tail = length + parameters.extra_length, head = 0;
    if (parameters.has_fixed_length) {
        tail = scaled(instance.right, parameters.length_scale);
        head = scaled(instance.left, parameters.length_scale);
    }
    int32_t upper = scaled(instance.top, parameters.width_scale), lower = scaled(instance.bottom, parameters.width_scale);
    if (parameters.is_reflected) {
        const int32_t old_upper = upper;
        upper = -lower;
        lower = -old_upper;
    }

    sprite_quad quad;
    const struct {
        int32_t back, side;
    } places[4] = {{tail, upper}, {tail, lower}, {head, lower}, {head, upper}};
    for (int i = 0; i < 4; ++i) {
        view_vertex *corner = quad.corners[i] = new_view_vertex();
        if (!corner)
            return;
        const auto [back, side] = places[i];
        corner->position = {static_cast<int16_t>(position.x + ((-unit[0] * back - unit[1] * side) >> 16)),
            static_cast<int16_t>(position.y + ((-unit[1] * back + unit[0] * side) >> 16)),
            static_cast<int16_t>(position.z + (-unit[2] * back >> 16))};
    }
    quad.flags = render_item_shows_nothing | render_item_is_translucent;
    if (parameters.is_reflected)
        quad.flags |= render_item_is_upside_down | render_item_is_in_second_pass;
    quad.is_reflected = parameters.is_reflected;
    quad.collection = parameters.collection;
    quad.shading_table = parameters.shading_table;
    quad.transparency = parameters.transparency;
    quad.instance = &instance;
    quad.depth = position.z;
    add_sprite_quad_to_render_list(view, quad, list);
}

void add_bitmap_rectangle_to_render_list(const bitmap_instance &instance, render_list &list, int16_t collection,
    uint8_t shading_table, uint16_t transparency, const bitmap_rectangle &rectangle)
{
    render_item *item = new_render_item(bitmap_item);
    if (!item)
        return;
    item->flags = render_item_shows_nothing | get_mirror_flags(instance);
    if (transparency)
        item->flags |= render_item_is_translucent;
    item->depth = rectangle.depth;
    item->transparency = transparency;
    item->collection = collection;
    item->bitmap = instance.bitmap;
    item->shading_table = shading_table;
    item->rectangle.left = rectangle.left;
    item->rectangle.top = rectangle.top;
    item->rectangle.right = rectangle.right;
    item->rectangle.bottom = rectangle.bottom;
    list.push_back(item);
}

uint16_t get_reflected_transparency(uint16_t transparency)
{
    const media_definition *media = get_map_media();
    const uint32_t opacity = media ? 65535u - media->reflection_transparency : 65535u;
    return static_cast<uint16_t>(65535u - (opacity * (65536u - transparency) >> 16));
}

shadow_splat &add_shadow_splat(
    const view_data &view, int16_t collection, const shadow_map &map, const world_point2d &place, uint16_t intensity)
{
    shadow_splats &splats = map.flags & shadow_map_is_light ? *view.lights : *view.shadows;
    splats.push_back({place.x - (view.first_column << world_one_bits) - (map.x >> 10),
        place.y - (view.first_row << world_one_bits) - (map.y >> 10), collection, map.bitmap, intensity});
    return splats.back();
}

void set_render_item_fade(render_item &item, int16_t mode, uint16_t value)
{
    item.flags |= render_item_is_translucent;
    item.transparency = get_faded_transparency(item.transparency, mode, value);
}

void set_shadow_splat_fade(shadow_splat &splat, int16_t mode, uint16_t value)
{
    if (mode == fade_pulses)
        return;
    const int32_t opacity = (65535 - get_faded_transparency(0, mode, value)) >> 8;
    splat.intensity = static_cast<uint16_t>(opacity * (splat.intensity >> 8));
}

} // namespace vask
