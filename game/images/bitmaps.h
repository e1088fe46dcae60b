// Bitmaps: the screen, its buffers, sprites, glyph caches and textures.
//
// A bitmap is a small view of pixels that somebody else owns, freely copied: a part of a bitmap is a
// copy with another size and pixel address. An owned_bitmap is a view together with its pixels.
//
// Sprites may be run-length encoded: each row lists its spans of pixels, and what lies between the
// spans is transparent.
#pragma once

#include "images/colors.h"
#include "images/rectangles.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <utility>
#include <vector>

namespace vask {

enum bitmap_flags : uint16_t {
    bitmap_is_power_of_two = 0x0001,
    bitmap_has_transparent_index = 0x0002, // colour 0 isn't drawn
    bitmap_is_run_length = 0x0004,
    bitmap_is_alpha_texture = 0x0008, // as the next, but only textures are made of it
    bitmap_has_alpha_index = 0x0010,  // 16 bits: colour index, and above it a level, 0 opaque to 15
    bitmap_has_no_row_table = 0x0020, // stored bitmaps: nothing lies between header and pixels
    bitmap_rows_are_padded = 0x0040,  // stored run-length rows have an even size
    bitmap_is_undrawn = 0x0080,
    bitmap_is_low_resolution = 0x0100, // halved when drawn on one that isn't, and the other way round
    bitmap_is_remapped_for_stains = 0x0200,
    bitmap_is_landscape = 0x0400,
    bitmap_alpha_is_brightness = 0x0800, // for textures
    bitmap_has_changed = 0x1000,         // since the last texture upload
    bitmap_is_handed_out = 0x2000,       // by its collection, which has looked for transparent pixels
};

// Kinds whose pixels can't be written one by one.
constexpr uint16_t bitmap_undrawable_flags =
    bitmap_is_run_length | bitmap_is_alpha_texture | bitmap_has_alpha_index | bitmap_is_undrawn;

struct bitmap {
    int16_t width = 0, height = 0;
    int32_t bytes_per_row = 0; // -1: rows are run-length encoded
    uint16_t flags = 0;
    int16_t pixel_format = pixel_format_8_bit;
    int16_t bits_per_pixel = 8;
    int16_t pixel_shift = 0; // log2 of the bytes of a pixel
    int16_t screen_left = 0, screen_top = 0;
    int16_t collection = -1, index = -1; // of a collection's bitmap
    int32_t texture_width = 0, texture_height = 0;
    uint8_t *pixels = nullptr;
    const uint32_t *row_offsets = nullptr; // from pixels, of run-length rows only

    bool is_run_length() const { return flags & bitmap_is_run_length; }
    bool has_transparent_index() const { return flags & bitmap_has_transparent_index; }
    bool has_alpha_pixels() const { return flags & (bitmap_is_alpha_texture | bitmap_has_alpha_index) && bits_per_pixel == 16; }
};

// A bitmap with its pixels; false when there is none. Copying the bitmap part gives a view.
struct owned_bitmap : bitmap {
    owned_bitmap() = default;
    owned_bitmap(owned_bitmap &&other) noexcept { swap(other); }
    owned_bitmap &operator=(owned_bitmap &&other) noexcept
    {
        owned_bitmap taken(std::move(other));
        swap(taken);
        return *this;
    }
    void swap(owned_bitmap &other) noexcept
    {
        std::swap(static_cast<bitmap &>(*this), static_cast<bitmap &>(other));
        std::swap(bytes, other.bytes);
        std::swap(offsets, other.offsets);
        std::swap(exists, other.exists);
    }
    explicit operator bool() const { return exists; }

    std::unique_ptr<uint8_t[]> bytes; // none when the pixels are used where they were stored
    std::unique_ptr<uint32_t[]> offsets;
    bool exists = false;
};

// Zeroed pixels. 0 bytes a row means the width's own. Empty when there is no memory or the sizes make no sense.
owned_bitmap new_bitmap(int16_t width, int16_t height, int32_t bytes_per_row, int16_t pixel_format, uint16_t flags = 0);

int32_t get_pixel_format_bytes(int16_t pixel_format);
constexpr bool is_hardware_pixel_format(int16_t format)
{
    return format >= first_hardware_pixel_format && format <= last_hardware_pixel_format;
}
constexpr rectangle get_bitmap_bounds(const bitmap &image) { return {0, 0, image.height, image.width}; }

inline uint8_t *get_bitmap_row(const bitmap &image, int32_t y)
{
    return image.pixels +
        (image.row_offsets ? static_cast<ptrdiff_t>(image.row_offsets[y]) : static_cast<ptrdiff_t>(y) * image.bytes_per_row);
}
inline uint8_t *get_bitmap_pixel_address(const bitmap &image, int32_t x, int32_t y) // raw rows only
{
    return get_bitmap_row(image, y) + (static_cast<ptrdiff_t>(x) << image.pixel_shift);
}

// The part of a raw bitmap inside the area, as a bitmap of its own. The area is cut to the bitmap.
bitmap get_bitmap_part(const bitmap &image, const rectangle &area);

// Looks for colour 0 in a raw 8-bit bitmap and sets its flag for transparent pixels.
void find_transparent_pixels(bitmap &image);

// The nearest colours of the target table take the place of the bitmap's own; 0 stays 0.
void remap_bitmap(bitmap &image, const color_table &source, const color_table &target);

// Run-length rows.

struct span_header { // starts a row, followed by its spans and then by all their pixels
    int16_t span_count, pixel_count;
};
struct encoded_span {
    int16_t first, end;
}; // columns, left to right

// The stored size of a run-length row.
constexpr int32_t get_run_length_row_size(span_header row, int16_t pixel_shift, uint16_t flags)
{
    int32_t size = 4 + 4 * row.span_count + (row.pixel_count << pixel_shift);
    return flags & bitmap_rows_are_padded ? (size + 1) & ~1 : size;
}

// The bitmap with its transparent pixels (colour 0, or level 15 of alpha pixels) left out.
owned_bitmap run_length_encode_bitmap(const bitmap &image);

// Stored bitmaps: header, room for a row table, pixels.

struct bitmap_header {
    int16_t width, height;
    int16_t bytes_per_row;
    uint16_t flags;
    int16_t bits_per_pixel;
    int16_t log2_width, log2_height;
    int16_t pixel_shift;
    int16_t pixel_format; // may be 0 in bitmaps of any depth: the bits per pixel decide
    int16_t unused_18;
    uint32_t unused_20, unused_24;
    int16_t texture_log2_width, texture_log2_height;
    int16_t texture_height, texture_width;
    int16_t screen_left, screen_top;
    int16_t collection, index;
    uint32_t unused_44, unused_48;
};
static_assert(sizeof(bitmap_header) == 52 && offsetof(bitmap_header, collection) == 40);

constexpr int32_t get_bitmap_header_size(int32_t height, uint16_t flags)
{
    return flags & bitmap_has_no_row_table || height < 1 ? 52 : 48 + 4 * height;
}

// Empty when the bitmap is damaged or reaches behind the bytes. Plain 8-bit pixels are used where
// they lie, so the bytes must outlive the bitmap.
owned_bitmap decode_bitmap(std::span<uint8_t> stored);
std::vector<uint8_t> encode_bitmap(const bitmap &image);

// Textures.

int32_t next_power_of_two(int32_t n); // n or above, at least 1
int32_t log2_floor(int32_t n);        // 0 below 2
void set_bitmap_texture_size(bitmap &image);

enum texel_kind { index_texels, alpha_index_texels }; // 1 byte; 2 bytes, alpha above the index

// Writes the bitmap into a texture's rows, clears the rest, and moves the pointer behind them.
void build_bitmap_texels(const color_table *colors, const bitmap &image, uint8_t *&texels, int32_t texture_width,
    int32_t texture_rows, int32_t texture_row_bytes, texel_kind kind);

} // namespace vask
