// Turns render items into pixels of a 16-bit bitmap.
//
// Colour 0 of a texture is not drawn. What can't be drawn, damaged art among it, draws nothing.
#pragma once

#include "render/render_list.h"

namespace vask {

struct bitmap;

void rasterize_landscape_triangle(bitmap &destination, const render_item &item);
void rasterize_model_triangle(bitmap &destination, const render_item &item);
void rasterize_sprite_triangle(bitmap &destination, const render_item &item);
void rasterize_bitmap_rectangle(bitmap &destination, const render_item &item);
void rasterize_filled_rectangle(bitmap &destination, const render_item &item);

} // namespace vask
