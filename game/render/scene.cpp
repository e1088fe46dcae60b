#include "render/scene.h"

#include "images/bitmaps.h"
#include "render/connector_rendering.h"
#include "render/effects/effect_rendering.h"
#include "render/effects/particles.h"
#include "render/frame_on_hardware.h"
#include "render/landscape.h"
#include "render/landscape_texels.h"
#include "render/model_rendering.h"
#include "render/object_rendering.h"
#include "render/rasterizers.h"
#include "render/renderer.h"
#include "render/volatile_maps.h"
#include "simulation/world/mesh_file.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace vask {

namespace {

template <class procedure> struct prioritized {
    int32_t priority;
    procedure call;
};

struct {
    std::vector<prioritized<scene_collector>> collectors;
    std::vector<prioritized<post_draw_hook>> hooks;
    shadow_splats shadows, lights;
} scene;

template <class procedure> void add_by_priority(std::vector<prioritized<procedure>> &table, int32_t priority, procedure call)
{
    auto comes_later = [&](const auto &entry) { return entry.priority < priority; };
    table.insert(std::find_if(table.begin(), table.end(), comes_later), {priority, call});
}

void draw_item_in_software(bitmap &destination, const render_item &item)
{
    switch (item.kind) {
    case model_triangle_item: rasterize_model_triangle(destination, item); break;
    case landscape_triangle_item: rasterize_landscape_triangle(destination, item); break;
    case sprite_triangle_item: rasterize_sprite_triangle(destination, item); break;
    case bitmap_item: rasterize_bitmap_rectangle(destination, item); break;
    case filled_rectangle_item: rasterize_filled_rectangle(destination, item); break;
    }
}

void clear_bitmap(bitmap &destination)
{
    for (int32_t y = 0; y < destination.height; ++y)
        std::memset(get_bitmap_row(destination, y), 0, static_cast<size_t>(destination.width) * 2);
}

void draw_frame_in_software(bitmap &destination, const render_list &list)
{
    clear_bitmap(destination); // past the map's edge nothing is drawn
    for_each_item_in_drawing_order(list, [&](const render_item &item) { draw_item_in_software(destination, item); });
}

} // namespace

void add_scene_collector(int32_t priority, scene_collector collector)
{
    add_by_priority(scene.collectors, priority, collector);
}
void add_post_draw_hook(int32_t priority, post_draw_hook hook) { add_by_priority(scene.hooks, priority, hook); }

void collect_scene(view_data &view, render_list &list)
{
    list.clear();
    const visible_cell_rows &rows = build_visible_cell_rows(view);
    view.first_column = static_cast<int16_t>(rows.smallest_first_column & ~1);
    view.first_row = static_cast<int16_t>(rows.first_row & ~1);
    view.buckets = &get_depth_buckets();
    clear_depth_buckets(*view.buckets);
    scene.shadows.clear();
    scene.lights.clear();
    view.shadows = &scene.shadows;
    view.lights = &scene.lights;

    if (!(view.flags & view_is_demo))
        for (const auto &collector : scene.collectors)
            collector.call(view, rows, list);
    update_media_surface_effects(static_cast<int16_t>(view.ticks_advanced), rows);
    update_particle_ground_effects(view, rows);
    render_mesh_effects(view, rows);
    render_lightning(view, rows);
    render_connectors(view, rows);
    render_local_projectiles(view, rows);
    if (get_mesh_header()->flags & map_can_catch_fire)
        render_mirror_groups(view, rows);
    render_visible_objects(view, rows);
    render_visible_models(view, rows);
    render_model_animation_shadows(rows);
    build_landscape_triangles(view, rows);
    merge_depth_buckets(list, *view.buckets);

    refresh_volatile_maps(view, rows);
    stamp_splats_into_shadow_map(scene.shadows, splats_darken);
    stamp_splats_into_shadow_map(scene.lights, splats_lighten);
    pack_volatile_texels(rows);
}

void draw_frame(const view_data &view, const render_list &list)
{
    bitmap &destination = *view.destination;
    if (is_hardware_pixel_format(destination.pixel_format))
        draw_frame_on_hardware(view, list);
    else if (destination.pixel_format == pixel_format_555 || destination.pixel_format == pixel_format_565)
        draw_frame_in_software(destination, list);
    if (view.flags & view_is_demo)
        return;
    for (size_t i = 0; i < scene.hooks.size(); ++i)
        scene.hooks[i].call(view);
}

void get_render_statistics(render_statistics &statistics)
{
    const render_list *list = get_current_render_list();
    if (!list)
        return;
    statistics = {get_used_render_memory(), render_memory_size, {}, {}};
    for (const render_item *item : *list) {
        uint16_t *counters = item->flags & render_item_is_culled ? statistics.culled : statistics.drawn;
        const int reflected = item->flags & render_item_is_in_second_pass ? 1 : 0;
        if (!is_triangle(*item)) {
            ++counters[counted_sprites + reflected];
            continue;
        }
        ++counters[counted_triangles];
        if (item->kind == landscape_triangle_item)
            ++counters[counted_landscape + reflected];
        else if (item->kind == model_triangle_item)
            ++counters[counted_models + reflected];
    }
}

} // namespace vask
