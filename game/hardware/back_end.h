// What a hardware back end is: one row of a table. All drawing is shared, and asks the row where they differ.
#pragma once

#include "hardware/hardware_renderer.h"
#include "hardware/screen.h"
#include "platform/gpu.h"

namespace vask {

struct bitmap_texture;

// Of the bitmaps that stand for a part of the frame.
constexpr int16_t pixel_format_3dfx = first_hardware_pixel_format, pixel_format_rendition = pixel_format_3dfx + 1,
                  pixel_format_direct3d = pixel_format_3dfx + 2;

struct device_abilities {
    bool has_fog, has_gamma;
    bool shows_system_cursor;
    bool needs_square_textures;
    int16_t shading_format; // pixel_format of the shading tables
};

enum drawing_kind {
    ground_drawing,
    thing_drawing, // models and sprites
    color_drawing, // rectangles, lines and polygons of one colour
    bitmap_drawing,
    glyph_drawing,
    bar_drawing,
};

struct drawing_style {
    bool is_filtered, is_fogged, is_dithered;
};

struct back_end {
    graphics_device_type kind;
    int16_t pixel_format; // of its screen bitmaps
    device_abilities (*get_abilities)(const screen_device &device);

    bool (*start)(const screen_device &device); // opens the frame, the interface's tiles and its own cache
    void (*stop)();
    void (*pause)(bool is_paused); // may be null

    // The bitmap as the shading table colours it; null: it can't be drawn.
    const bitmap_texture *(*prepare_texture)(const bitmap &image, const void *shading_table, bool wants_fine_alpha);
    const bitmap_texture *(*load_texture)(const bitmap &image); // null where colours are baked in
    void (*release_slot)(int16_t slot);                         // of a texture that goes

    drawing_style world_style, flat_style; // of the ground and things; of all else
    bool draws_glyphs_as_world;
    uint8_t (*get_alpha)(uint16_t transparency);
    double (*apply_gamma)(double brightness, double gamma); // 0 to 1; 1 is normal. Null without gamma
    int16_t sprite_shortening;                              // so many last columns and rows of a sprite aren't shown
    bool spares_items_dithering;                            // those that ask for it
    bool cuts_polygons;                                     // else a filled one that leaves its bitmap isn't drawn
    bool writes_bars;                                       // into the frame when they change, in place of drawing them
};

// For the shared drawing and the back ends themselves.

const back_end *get_running_back_end(); // null: none
hardware_counts &count_hardware_work();

constexpr uint8_t get_plain_alpha(uint16_t transparency) { return static_cast<uint8_t>(255 - (transparency >> 8)); }
constexpr uint32_t opaque_white = 0xFFFFFFFF;
uint32_t get_vertex_color(const rgb_color &color, uint16_t transparency);

platform::area get_screen_area(const bitmap &part); // of the frame

// Nothing is drawn outside the destination.
platform::gpu_state get_drawing_state(drawing_kind kind, const bitmap &destination, platform::gpu_texture texture = 0);
platform::gpu_state get_drawing_state(
    drawing_kind kind, const bitmap &destination, const bitmap_texture &texture, uint16_t transparency);

struct texture_area {
    float left, top, right, bottom; // 0 to 1
};
void draw_quad(
    const bitmap &destination, const rectangle &area, uint32_t color, const texture_area &texels = {}, float inverse_depth = 1);

} // namespace vask
