// The view of one frame: where the camera is and how the world falls onto the bitmap.
#pragma once

#include "cseries/world_math.h"
#include "images/bitmaps.h"

#include <cstdint>

namespace vask {

struct depth_buckets;
struct shadow_splat;

enum view_flags : uint32_t {
    view_filters_landscape = 0x1,
    view_is_demo = 0x10, // neither collectors nor hooks run
    view_has_no_reflections = 0x20,
    view_is_preview = 0x40,
    view_is_on_hardware = 0x80,
    view_has_changed = 0x200,
    view_has_low_resolution = 0x400,
};

struct view_data {
    bitmap *destination;
    uint32_t flags;
    uint16_t device; // graphics_device_type
    float field_of_view; // degrees
    float vertical_scale, horizontal_scale;
    float vertical_offset, horizontal_offset; // of the centre, in heights and widths
    world_point3d camera;
    uint32_t observer_words[2];
    angle yaw, pitch;
    uint32_t game_time;
    uint16_t ticks_advanced;
    uint16_t camera_cell_x, camera_cell_y;
    uint16_t first_column, first_row; // of what can be seen
    int16_t focal_length, horizontal_focal_length, vertical_focal_length; // pixels
    int16_t right_extent, left_extent, top_extent, bottom_extent; // pixels from the centre
    int16_t center_x, center_y;
    int16_t width, height, half_width, half_height;
    angle half_field_of_view;
    int16_t matrix[9]; // 16384 is 1.0
    depth_buckets *buckets;
    shadow_splat *shadows, *lights;
};

// Negative z is in front of the eye. Reflected: as seen mirrored in the water at height 0.
void transform_world_point_to_view(const view_data &view, const world_point3d &point, int16_t result[3], bool is_reflected);

} // namespace vask
