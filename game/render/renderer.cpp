#include "render/renderer.h"

#include "images/bitmaps.h"
#include "render/object_rendering.h"
#include "render/scene.h"
#include "simulation/world/mesh.h"

#include <cmath>
#include <numbers>

namespace vask {

namespace {

struct {
    bool has_view, has_list;
    view_data view; // as it was before the frame was collected
    render_list list;
} renderer;

bool looks_the_same(const view_data &a, const view_data &b)
{
    return a.width == b.width && a.height == b.height && a.camera.x == b.camera.x && a.camera.y == b.camera.y &&
        a.camera.z == b.camera.z && a.yaw == b.yaw && a.pitch == b.pitch;
}

void set_up_projection(view_data &view)
{
    const double half_angle = view.field_of_view * std::numbers::pi / 360;
    const double focal_length = view.half_width / std::tan(half_angle);
    view.half_field_of_view = static_cast<angle>(half_angle * full_circle / (2 * std::numbers::pi));
    view.focal_length = static_cast<int16_t>(focal_length);
    view.horizontal_focal_length = static_cast<int16_t>(focal_length / view.horizontal_scale + 0.5);
    view.vertical_focal_length = static_cast<int16_t>(focal_length / view.vertical_scale + 0.5);

    const int16_t x = static_cast<int16_t>(static_cast<float>(view.width) * view.horizontal_offset + 0.5f);
    const int16_t y = static_cast<int16_t>(static_cast<float>(view.height) * view.vertical_offset + 0.5f);
    view.left_extent = view.center_x = static_cast<int16_t>(view.half_width + x);
    view.top_extent = view.center_y = static_cast<int16_t>(view.half_height + y);
    view.right_extent = static_cast<int16_t>(view.half_width - x);
    view.bottom_extent = static_cast<int16_t>(view.half_height - y);
}

void set_up_view(view_data &view)
{
    view.width = view.destination->width;
    view.height = view.destination->height;
    view.half_width = static_cast<int16_t>(view.width >> 1);
    view.half_height = static_cast<int16_t>(view.height >> 1);
    if (!renderer.has_view || !looks_the_same(view, renderer.view))
        view.flags |= view_has_changed;
    if (view.destination->flags & bitmap_is_low_resolution)
        view.flags |= view_has_low_resolution;

    set_up_projection(view);
    build_rotation_matrix(view.matrix, view.yaw, view.pitch);
    view.camera_cell_x = static_cast<int16_t>(view.camera.x >> world_one_bits);
    view.camera_cell_y = static_cast<int16_t>(view.camera.y >> world_one_bits);
    renderer.view = view;
    renderer.has_view = true;
    if (view.device != software_device)
        view.flags |= view_is_on_hardware;
}

} // namespace

void initialize_renderer()
{
    allocate_render_memory_pool();
    reset_command_markers();
}

void initialize_renderer_for_new_map()
{
    reset_object_highlights();
    reset_command_markers();
    renderer.has_view = renderer.has_list = false;
}

void dispose_renderer_for_map() { renderer.has_view = renderer.has_list = false; }

void render_view(view_data &view)
{
    if (!view.destination || !loaded_mesh.cells)
        return;
    reset_render_memory();
    set_up_view(view);
    collect_scene(view, renderer.list);
    cull_render_items(view, renderer.list);
    renderer.has_list = true;
    draw_frame(view, renderer.list);
    if (view.flags & view_is_preview)
        renderer.has_view = renderer.has_list = false;
}

const view_data *get_current_view() { return renderer.has_view ? &renderer.view : nullptr; }
const render_list *get_current_render_list() { return renderer.has_list ? &renderer.list : nullptr; }

} // namespace vask
