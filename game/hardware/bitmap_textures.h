// What the back ends keep of a bitmap: its texels, and the textures made of them.
//
// Texels are colour indexes, with or without alpha. They wait in the hardware format cache, so that a
// texture which the card had to give up is soon made again. Where textures have their colours baked in,
// a bitmap has one for each shading table. Tables are told apart by their contents: they are filled anew
// in place, and their memory is used again.
#pragma once

#include "cseries/codes.h"
#include "hardware/hardware_texture_cache.h"
#include "images/bitmaps.h"
#include "platform/gpu.h"

#include <array>
#include <list>

namespace vask {

struct cached_bitmap;

struct bitmap_texture {
    cached_bitmap *owner;
    platform::gpu_format format;
    int32_t width, height; // the bitmap lies in its top left corner
    bool is_cut_out = false;
    std::array<uint16_t, maximum_colors> shading{}; // baked in

    int16_t slot = NONE; // in the back end's cache
    platform::gpu_texture texture = 0;
    bool is_up_to_date = false;
};

struct cached_bitmap {
    void *texels = nullptr; // null: never made, or purged
    std::list<bitmap_texture> textures;
};

bool initialize_bitmap_textures();
void dispose_bitmap_textures();
void drop_all_bitmap_textures();

// When the bitmap has changed, its texels are gone and its textures out of date. Null: it has no
// pixels, or is too large for the card.
cached_bitmap *get_cached_bitmap(const bitmap &image);

// Made when they aren't there, and good until the next are. Null: there is no room. A bitmap is always
// asked for in one kind and size.
struct converted_texels {
    const uint8_t *texels;
    texel_kind kind;
    int32_t width, height;
    int32_t get_row_bytes() const { return kind == index_texels ? width : 2 * width; }
};
converted_texels get_converted_texels(
    cached_bitmap &cached, const bitmap &image, texel_kind kind, int32_t width, int32_t height);

// For textures whose sides are powers of two. A bitmap that fills its texture never takes alpha from brightness.
texel_kind get_texel_kind(const bitmap &image);
bitmap get_texture_source(const bitmap &image);

bitmap_texture *find_shaded_texture(cached_bitmap &cached, platform::gpu_format format, const void *shading_table);
bitmap_texture &add_bitmap_texture(cached_bitmap &cached, platform::gpu_format format, int32_t width, int32_t height,
    const void *baked_shading_table = nullptr);
bool upload_bitmap_texture(bitmap_texture &texture, const void *texels); // all its rows. False: the card has no room
void drop_bitmap_texture(bitmap_texture &texture);

// A ring whose owners are textures: those that it evicts are dropped.
std::unique_ptr<hardware_texture_cache> new_bitmap_texture_ring(
    uint32_t start, uint32_t limit, int16_t slot_count, int16_t alignment, int16_t boundary);

// Texels to the 16 bits of a format, through a shading table of 5-6-5 or 5-5-5. Texels without alpha
// make colour 0 transparent where the format can.
void shade_texels(const converted_texels &source, const uint16_t *shading, int16_t shading_format, platform::gpu_format format,
    uint16_t *target, int32_t target_width);

} // namespace vask
