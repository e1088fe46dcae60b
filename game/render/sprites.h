// Sprites for effects and objects: flat bitmaps that face the viewer, or quads along a direction.
#pragma once

#include "cseries/world_math.h"
#include "render/render_list.h"
#include "render/view.h"

#include <cstdint>

namespace vask {

struct bitmap_instance;

// Without a list the items go into the view's buckets.
struct oriented_bitmap {
    bool is_reflected = false;
    bool has_fixed_length = false;
    int16_t collection = -1;
    uint8_t shading_table = 0;
    uint16_t transparency = 0;
    int16_t length_scale = 256, width_scale = 256; // 8.8
    int32_t extra_length = 0;
};
void render_oriented_bitmap(const view_data &view, const bitmap_instance &instance, const view_point &position,
    const world_vector3d &direction, const oriented_bitmap &parameters, render_list *list = nullptr);

struct sprite_quad {
    uint32_t flags = 0; // render_item_flags
    bool is_reflected = false;
    int16_t collection = -1;
    uint8_t shading_table = 0;
    uint16_t transparency = 0;
    const bitmap_instance *instance = nullptr;
    view_vertex *corners[4] = {}; // null ones draw nothing
    int32_t depth = 0;
};
void add_sprite_quad_to_render_list(const view_data &view, const sprite_quad &quad, render_list *list = nullptr);

// A bitmap as a screen rectangle, at the end of the list.
struct bitmap_rectangle {
    int16_t left, top, right, bottom;
    int32_t depth;
};
void add_bitmap_rectangle_to_render_list(const bitmap_instance &instance, render_list &list, int16_t collection,
    uint8_t shading_table, uint16_t transparency, const bitmap_rectangle &rectangle);

uint32_t get_mirror_flags(const bitmap_instance &instance); // of a render item: mirrored, upside down, glowing
uint16_t get_reflected_transparency(uint16_t transparency); // as the map's media weaken it

// How an object's action fades it.
enum fade_mode : int16_t {
    fade_none = 0,
    fade_out = 1,
    fade_in = 2,
    fade_in_by_half = 5,
    fade_out_by_half = 6,
    fade_pulses = 7,
};
void set_render_item_fade(render_item &item, int16_t mode, uint16_t value); // value: of 65535
void set_shadow_splat_fade(shadow_splat &splat, int16_t mode, uint16_t value);

} // namespace vask
