// The inner loops of sprites and textured triangles, in two forms that draw the same pixels: a plain one
// for every processor, and one of 32 pixels a step (has_wide_pixels).
#pragma once

#include "images/bitmaps.h"
#include "render/triangle_rows.h"

#include <cstdint>
#include <cstring>
#include <utility>

namespace vask {

// How the texels of one item get to the screen. A texel is a colour index; one of 16 bits has a level of
// its own above it.
struct texel_paint {
    const uint16_t *shading;
    int16_t table;
    bool is_opaque;
    uint16_t level;       // the least of any texel
    uint16_t added_level; // to texels of 16 bits
};

// The columns or the rows of the screen that a sprite is drawn on, and which of its own they show.
struct stretched_range {
    int32_t first, end;
    int32_t position, step; // 16.16 texels, at the first and a pixel; backwards when the sprite is turned over

    int32_t get_source(int32_t pixel) const { return (position + (pixel - first) * step) >> 16; }
};

struct stretched_sprite {
    const bitmap &image; // run-length
    stretched_range columns, rows;
};

// The spans of a run-length row, one after the other.
struct span_reader {
    explicit span_reader(const uint8_t *row) : spans(row + sizeof(span_header))
    {
        span_header header;
        std::memcpy(&header, row, sizeof(header));
        texels = spans_end = spans + header.span_count * sizeof(encoded_span);
    }
    bool has_more() const { return spans != spans_end; }

    // Answers where the span's texels begin.
    const uint8_t *read(encoded_span &span, int32_t texel_size)
    {
        std::memcpy(&span, spans, sizeof(span));
        spans += sizeof(span);
        return std::exchange(texels, texels + (span.end - span.first) * texel_size);
    }

private:
    const uint8_t *spans, *spans_end, *texels;
};

// Textures are raw, and both their sides powers of two. Index 0 of an 8-bit one is a hole.
constexpr int32_t widest_textured_row = 128; // of their scans: so often the perspective is exact

void draw_sprite_plainly(const bitmap &destination, const stretched_sprite &sprite, const texel_paint &paint);
void draw_texture_plainly(const bitmap &destination, triangle_scan &scan, const bitmap &texture, const texel_paint &paint);

#if defined(__x86_64__)
void draw_sprite_widely(const bitmap &destination, const stretched_sprite &sprite, const texel_paint &paint);
void draw_texture_widely(const bitmap &destination, triangle_scan &scan, const bitmap &texture, const texel_paint &paint);
#endif

} // namespace vask
