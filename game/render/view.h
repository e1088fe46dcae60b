// One frame's view: where the camera stands, and how a point of the world gets to the screen.
//
// The camera fills in the first part and hands the view to render_view, which computes the rest.
// In view space x goes right, y up, and z is negative in front of the eye.
#pragma once

#include "cseries/world_math.h"
#include "render/render_list.h"

#include <cstdint>

namespace vask {

struct bitmap;

constexpr int32_t nearest_depth = -34;       // what is nearer to the eye is not drawn
constexpr uint8_t reflected_shade_level = 3; // of what the water mirrors

enum view_flags : uint32_t {
    view_filters_landscape = 0x1,
    view_is_demo = 0x10, // neither collectors nor hooks run
    view_has_no_reflections = 0x20,
    view_is_preview = 0x40,     // no selection boxes and health bars
    view_is_on_hardware = 0x80, // set by render_view, as are the next two
    view_has_changed = 0x200,   // since the last frame
    view_has_low_resolution = 0x400,
};

enum graphics_device_type : uint16_t {
    software_device = 0,
    rendition_device = 1,
    direct3d_device = 2,
    glide_device = 4,
};

struct view_data {
    bitmap *destination = nullptr;
    uint32_t flags = 0;
    uint16_t device = software_device;
    float field_of_view = 50;                       // degrees
    float vertical_scale = 1, horizontal_scale = 1; // the focal length is divided by them
    float vertical_offset = -1.0f / 7;              // of the centre, in heights
    float horizontal_offset = 0;                    // and widths
    world_point3d camera{};
    angle yaw = 0, pitch = 0;
    uint32_t time = 0;           // real-time ticks: waves and textures move on in a pause
    uint16_t ticks_advanced = 0; // of real time, since the last frame
    uint16_t world_ticks = 0;    // that the world has run since then: none in a pause, more at a high speed

    // From here on render_view fills in.
    int16_t width = 0, height = 0, half_width = 0, half_height = 0;
    int16_t center_x = 0, center_y = 0;                                               // on screen, of the view's axis
    int16_t left_extent = 0, top_extent = 0, right_extent = 0, bottom_extent = 0;     // pixels from there to the edges
    int16_t focal_length = 0, horizontal_focal_length = 0, vertical_focal_length = 0; // pixels
    angle half_field_of_view = 0;
    world_matrix matrix{};
    int16_t camera_cell_x = 0, camera_cell_y = 0; // under the camera
    int16_t first_column = 0, first_row = 0;      // of the visible cells; both even
    depth_buckets *buckets = nullptr;             // of the frame being collected, as the next two
    shadow_splats *shadows = nullptr, *lights = nullptr;
};

struct view_point {
    int16_t x, y, z;
};

enum view_vertex_flags : uint16_t {
    vertex_is_left = 0x1, // of the screen
    vertex_is_on_left_edge = 0x2,
    vertex_is_right = 0x4,
    vertex_is_on_right_edge = 0x8,
    vertex_is_above = 0x10,
    vertex_is_on_top_edge = 0x20,
    vertex_is_below = 0x40,
    vertex_is_on_bottom_edge = 0x80,
    vertex_cannot_be_projected = 0x100, // not in front of the eye, or far off the screen
    vertex_is_projected = 0x600,

    vertex_outside_mask = vertex_is_left | vertex_is_right | vertex_is_above | vertex_is_below,
};

struct view_vertex {
    uint16_t flags;
    uint16_t source_x, source_y; // a landscape vertex's cell; 0 and a model vertex's index
    view_point position;
    int16_t screen_x, screen_y;
};

// A reflected point is mirrored about height 0: subtract twice the media height from it first.
view_point transform_world_point_to_view(const view_data &view, const world_point3d &point, bool is_reflected = false);

// False when the point is too far away for view coordinates.
bool transform_nearby_point_to_view(const view_data &view, const world_point3d &point, view_point &result);

void project_view_vertex(const view_data &view, view_vertex &vertex);

} // namespace vask
