// What a frame draws: render items, the lists that hold them, and the buckets that sort them by depth.
//
// No depth is stored for a pixel: the order of the list alone decides what covers what. Items, their
// vertices and the lists live until the next frame begins. A frame has room for a limited number of
// records; beyond it the operations that make one answer null, and that item is simply not drawn.
#pragma once

#include "images/colors.h"

#include <cstdint>
#include <vector>

namespace vask {

struct view_data;
struct view_vertex;

enum render_item_flags : uint32_t {
    render_item_is_culled = 0x1,
    render_item_is_in_first_pass = 0x2,  // media surfaces and what lies behind them
    render_item_is_in_second_pass = 0x4, // reflections
    render_item_is_translucent = 0x8,    // drawn through a transparency table even when it is opaque
    render_item_is_filtered = 0x10,      // landscape
    render_item_is_mirrored = 0x20,      // bitmaps
    render_item_is_upside_down = 0x40,
    render_item_glows = 0x80,
    render_item_is_not_dithered = 0x200, // on hardware
    render_item_is_not_pickable = 0x400, // a triangle of no model, or one to walk through: the deck of a bridge

    render_item_shows_nothing = 0xFFFF0000, // the high 16 bits name what it shows to the mouse: an object,
                                            // or a model (7 bits) and its triangle (9 bits)
};
constexpr int32_t render_item_identifier_shift = 16;

enum render_item_kind : int16_t {
    model_triangle_item = 0,
    landscape_triangle_item = 1,
    sprite_triangle_item = 2,
    bitmap_item = 5,
    filled_rectangle_item = 6,
};

struct vertex_entry {
    view_vertex *vertex;
    // 65536 is one repeat of a texture, and a triangle's corners are less than two repeats apart. In the
    // landscape: cells from the visible region's origin.
    int32_t u, v;
};

struct item_rectangle {
    int16_t left, top, right, bottom; // on screen
    int16_t first_row, end_row;       // only these are drawn
    rgb_color color;                  // of a filled rectangle
};

struct render_item {
    uint32_t flags;
    int32_t depth; // view-space z: larger is nearer
    render_item_kind kind;
    uint16_t transparency; // 0 opaque to 65535
    int16_t collection, bitmap;
    uint8_t shading_table, shade_level;
    uint16_t hardware_tile; // of the landscape: row << 8 | column
    union {
        vertex_entry corners[3];
        item_rectangle rectangle;
    };
};
constexpr bool is_triangle(const render_item &item) { return item.kind <= sprite_triangle_item; }

// Front to back.
using render_list = std::vector<render_item *>;

// Zeroed, from the frame's memory; null when that is used up. A rectangle allows all rows.
render_item *new_render_item(render_item_kind kind);
view_vertex *new_view_vertex();
void *allocate_render_memory(uint32_t size); // null when it is used up
void reset_render_memory();
uint32_t get_used_render_memory();
bool allocate_render_memory_pool(); // at start-up
constexpr uint32_t render_memory_size = 4 << 20;

// 86 buckets of 256 world units of depth. Landscape triangles stay in the order of their arrival,
// all other items are sorted within their bucket.
struct depth_buckets;
constexpr int32_t number_of_depth_buckets = 86;
constexpr int32_t get_depth_bucket(int32_t depth)
{
    return depth >= 0 ? 0 : depth <= -256 * number_of_depth_buckets ? number_of_depth_buckets - 1 : -depth >> 8;
}
depth_buckets &get_depth_buckets(); // the frame's
void clear_depth_buckets(depth_buckets &buckets);
void insert_render_item_by_depth(depth_buckets &buckets, render_item *item); // null is left out
void merge_depth_buckets(render_list &list, depth_buckets &buckets);         // appends them, nearest first

void cull_render_items(const view_data &view, render_list &list);

// Shadows and lights that the frame lays on the ground.
struct shadow_splat {
    int32_t x, y; // world units from the corner of the view's first column and row
    int16_t collection, bitmap;
    uint16_t intensity;
};
using shadow_splats = std::vector<shadow_splat>;

} // namespace vask
