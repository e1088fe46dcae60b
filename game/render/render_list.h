// What a frame draws: items in a list, farther ones after nearer ones, and who adds to them.
#pragma once

#include "images/colors.h"
#include "render/view.h"

#include <cstdint>

namespace vask {

struct visible_cell_rows;

enum render_item_geometry : uint16_t { triangle_geometry, polygon_geometry, rectangle_geometry };

enum render_item_kind : int16_t {
    render_model_triangle,
    render_landscape_triangle,
    render_sprite_triangle,
    render_scaled_bitmap = 5,
    render_filled_rectangle = 6,
};

struct render_item {
    render_item *previous, *next;
    uint32_t flags;
    uint16_t geometry;
    int16_t kind;
    int32_t depth; // larger is nearer
};

struct rectangle_item : render_item {
    int16_t left, top, right, bottom; // right and bottom are outside
    int16_t first_row, end_row;       // -32768 and 32767: all
    uint16_t transparency;
};

struct filled_rectangle_item : rectangle_item {
    rgb_color color;
};

struct render_list {
    render_item *first, *last;
};

void *allocate_render_memory(uint32_t size); // until the next frame; null when the frame has too much
void add_render_item(render_list &list, render_item *item, bool is_sorted);

// At start-up; those of higher priority come first.
void add_scene_collector(int32_t priority, void (*collect)(view_data &view, const visible_cell_rows &rows, render_list &list));
void add_post_draw_hook(int32_t priority, void (*draw)(view_data &view));

} // namespace vask
