// Sprites for effects and objects: flat bitmaps that face the viewer, or quads along a direction.
#pragma once

#include "cseries/world_math.h"
#include "render/render_list.h"
#include "render/view.h"

#include <algorithm>
#include <cstdint>

namespace vask {

struct bitmap_instance;
struct shadow_map;

// Screen positions of world offsets from a sprite's place.
class screen_scale {
public:
    screen_scale(const view_data &view, const view_point &place)
        : view(view), place(place), x_factor(view.horizontal_focal_length * (1.0f / place.z)),
          y_factor(view.vertical_focal_length * (1.0f / place.z))
    {
    }
    int16_t get_x(int32_t offset) const { return hold(view.center_x - static_cast<float>(place.x + offset) * x_factor); }
    int16_t get_y(int32_t offset) const { return hold(static_cast<float>(place.y + offset) * y_factor + view.center_y); }

private:
    static int16_t hold(float value) { return static_cast<int16_t>(std::clamp(value, -32768.0f, 32767.0f)); }

    const view_data &view;
    const view_point &place;
    float x_factor, y_factor;
};

template <class box> bool is_on_screen(const view_data &view, const box &r)
{
    return r.left < r.right && r.right > 0 && r.left < view.width && r.top < r.bottom && r.bottom > 0 && r.top < view.height;
}

// Which of a sequence's views is shown to a camera that stands so far round from the sprite's facing.
constexpr int32_t get_nearest_view(int32_t turned, int32_t view_count)
{
    const int32_t view = ((turned & 0xFFFF) * view_count + half_circle) >> 16;
    return view < view_count ? view : 0;
}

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

// So high above the ground, in world units, nothing is left of a shadow, or of a light.
constexpr int32_t shadow_reach = 3072, light_reach = 1024;
shadow_splat &add_shadow_splat(
    const view_data &view, int16_t collection, const shadow_map &map, const world_point2d &place, uint16_t intensity);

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
