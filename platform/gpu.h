// Polygons drawn by the graphics card, into one image of its own.
//
// The image keeps its contents and is never shown: whoever wants to see it reads it. There is no depth
// buffer. A pixel is the texel times its polygon's colour. Polygons gather until the state changes, and
// all that is handed over is copied at once.
#pragma once

#include "platform/display.h"

#include <cstdint>
#include <span>
#include <string>

namespace platform {

bool open_gpu(); // false: there is no OpenGL 3.3. It stays open until the program ends

struct gpu_description {
    std::string name;
    int32_t largest_texture_side;
};
const gpu_description &describe_gpu();

// All that follows needs the frame.
bool open_gpu_frame(int32_t width, int32_t height); // black; an open one is replaced
void close_gpu_frame();                             // deletes all textures

// 5-6-5, top row first. The area lies inside the frame.
void read_gpu_pixels(const area &from, uint16_t *pixels, int32_t row_bytes);
void write_gpu_pixels(const area &to, const uint16_t *pixels, int32_t row_bytes);

// Textures. Their edges clamp.

enum class gpu_format : uint8_t {
    rgb_565,
    rgb_555,
    argb_1555,
    argb_4444,
    alpha,       // 1 byte; white
    index,       // 1 byte, into the palette
    alpha_index, // 2 bytes, alpha above the index
};
constexpr int32_t get_texel_bytes(gpu_format format)
{
    return format == gpu_format::alpha || format == gpu_format::index ? 1 : 2;
}

using gpu_texture = uint32_t;
gpu_texture new_gpu_texture(int32_t width, int32_t height, gpu_format format); // 0: failed
void delete_gpu_texture(gpu_texture texture);
void write_gpu_texture(gpu_texture texture, const area &to, const void *texels, int32_t row_bytes);

// Drawing. Colours are 8-8-8-8, alpha in the high byte.

void set_gpu_palette(const uint32_t *colors);    // 256; their alpha is ignored
void set_gpu_fog(uint32_t color, float density); // the fog's share is 1 - exp(-density * depth)

enum class gpu_blending : uint8_t {
    opaque,
    blended,
    cut_out, // opaque where alpha is above 127, else not drawn
};

struct gpu_state {
    gpu_texture texture; // 0: white
    gpu_blending blending;
    bool is_filtered, is_fogged, is_dithered;
    area clip;
    bool operator==(const gpu_state &) const = default;
};
void set_gpu_state(const gpu_state &state);

struct gpu_vertex {
    float x, y;          // pixels from the top left: a quad on whole numbers covers whole pixels
    float inverse_depth; // above 0
    float u, v;          // 0 to 1
    uint32_t color;      // the same in all corners
};
void draw_gpu_polygon(std::span<const gpu_vertex> vertices);  // as a fan
void draw_gpu_line(const gpu_vertex &a, const gpu_vertex &b); // with the pixels at both ends
void draw_gathered_polygons();

uint32_t count_gpu_batches(); // since the program's start

} // namespace platform
