#include "render/view.h"

namespace vask {

view_point transform_world_point_to_view(const view_data &view, const world_point3d &point, bool is_reflected)
{
    const uint32_t dx = static_cast<uint32_t>(point.x) - static_cast<uint32_t>(view.camera.x);
    const uint32_t dy = static_cast<uint32_t>(point.y) - static_cast<uint32_t>(view.camera.y);
    const uint32_t z = static_cast<uint32_t>(point.z), camera_z = static_cast<uint32_t>(view.camera.z);
    // What lies under the surface keeps its depth, so that its mirror image sorts like itself.
    const uint32_t height = is_reflected ? 0u - z - camera_z : z - camera_z;
    const uint32_t depth_height = is_reflected && point.z <= 0 ? z - camera_z : height;

    const world_vector3d *m = view.matrix.rows;
    auto component = [&](int16_t mx, int16_t my, int16_t mz, uint32_t dz) {
        const uint32_t sum = static_cast<uint32_t>(mx) * dx + static_cast<uint32_t>(my) * dy + static_cast<uint32_t>(mz) * dz;
        return static_cast<int16_t>(static_cast<int32_t>(sum) >> 14);
    };
    return {component(m[0].i, m[1].i, m[2].i, depth_height), component(m[0].j, m[1].j, m[2].j, height),
        component(m[0].k, m[1].k, m[2].k, depth_height)};
}

bool transform_nearby_point_to_view(const view_data &view, const world_point3d &point, view_point &result)
{
    const int64_t dx = int64_t{point.x} - view.camera.x, dy = int64_t{point.y} - view.camera.y,
                  dz = int64_t{point.z} - view.camera.z;
    const world_vector3d *m = view.matrix.rows;
    const int64_t x = (m[0].i * dx + m[1].i * dy + m[2].i * dz) >> 14;
    const int64_t y = (m[0].j * dx + m[1].j * dy + m[2].j * dz) >> 14;
    const int64_t z = (m[0].k * dx + m[1].k * dy + m[2].k * dz) >> 14;
    result = {static_cast<int16_t>(x), static_cast<int16_t>(y), static_cast<int16_t>(z)};
    return result.x == x && result.y == y && result.z == z;
}

void project_view_vertex(const view_data &view, view_vertex &vertex)
{
    vertex.flags |= vertex_is_projected;
    const view_point &p = vertex.position;
    if (p.z >= 0) {
        vertex.flags |= vertex_cannot_be_projected;
        return;
    }

    const float r = 1.0f / p.z;
    int32_t x = static_cast<int32_t>(view.center_x - static_cast<float>(view.horizontal_focal_length * p.x) * r);
    int32_t y = static_cast<int32_t>(static_cast<float>(view.vertical_focal_length * p.y) * r + view.center_y);
    if (x != static_cast<int16_t>(x) || y != static_cast<int16_t>(y)) {
        vertex.flags |= vertex_cannot_be_projected;
        return;
    }

    if (vertex.flags & vertex_is_on_top_edge)
        y = 0;
    else if (y <= 0)
        vertex.flags |= vertex_is_above;
    if (vertex.flags & vertex_is_on_bottom_edge)
        y = view.height;
    else if (y >= view.height)
        vertex.flags |= vertex_is_below;

    if (vertex.flags & vertex_is_on_left_edge)
        x = 0;
    else if (x <= 0)
        vertex.flags |= vertex_is_left;
    if (vertex.flags & vertex_is_on_right_edge)
        x = view.width;
    else if (x >= view.width)
        vertex.flags |= vertex_is_right;

    vertex.screen_x = static_cast<int16_t>(x);
    vertex.screen_y = static_cast<int16_t>(y);
}

} // namespace vask
