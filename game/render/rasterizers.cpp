#include "render/rasterizers.h"

#include "images/collections.h"
#include "images/drawing.h"
#include "images/pixel_blending.h"
#include "images/processor.h"
#include "render/texel_drawing.h"

#include <algorithm>
#include <bit>

namespace vask {

namespace {

constexpr int texture_coordinate_bits = 16;

struct texel_loops {
    decltype(draw_sprite_plainly) *draw_sprite;
    decltype(draw_texture_plainly) *draw_texture;
};

texel_loops choose_texel_loops()
{
#if defined(__x86_64__)
    if (has_wide_pixels())
        return {draw_sprite_widely, draw_texture_widely};
#endif
    return {draw_sprite_plainly, draw_texture_plainly};
}

// False when nothing of the item would be seen.
bool choose_paint(const render_item &item, const bitmap &source, texel_paint &paint)
{
    const bool has_alpha_index = source.flags & bitmap_has_alpha_index;
    const bool is_blended = item.transparency != 0 || item.flags & render_item_is_translucent;
    paint.shading =
        static_cast<const uint16_t *>(get_collection_shading_table(item.collection, item.shading_table, item.shade_level));
    paint.table = is_blended && item.flags & render_item_glows && !has_alpha_index ? glow_transparency : plain_transparency;
    paint.level = static_cast<uint16_t>(transparency_level(item.transparency));
    paint.added_level = has_alpha_index ? uint16_t{0} : paint.level;
    paint.is_opaque = paint.level == 0 && paint.table == plain_transparency;
    return paint.shading && paint.level < transparency_levels - 1;
}

bool is_usable_texture(const bitmap *texture)
{
    return texture && texture->pixels && !texture->is_run_length() && texture->width > 0 && texture->height > 0 &&
        std::has_single_bit(static_cast<uint32_t>(texture->width)) &&
        std::has_single_bit(static_cast<uint32_t>(texture->height)) && texture->bits_per_pixel == 8 << texture->pixel_shift &&
        texture->pixel_shift <= 1 && texture->bytes_per_row == texture->width << texture->pixel_shift;
}

bool is_usable_sprite(const bitmap *image)
{
    return image && image->is_run_length() && image->width > 0 && image->height > 0 && image->pixel_shift <= 1;
}

// So many texels lie between the two edges, of which the range may be a part.
void stretch(stretched_range &range, int32_t texels, int32_t first_edge, int32_t end_edge, bool is_turned_over)
{
    range.step = (texels << 16) / (end_edge - first_edge);
    range.position = (range.first - first_edge) * range.step;
    if (is_turned_over) {
        range.position = (texels << 16) - 1 - range.position;
        range.step = -range.step;
    }
}

void rasterize_textured_triangle(bitmap &destination, const render_item &item, const bitmap &texture)
{
    texel_paint paint;
    if (!choose_paint(item, texture, paint))
        return;
    triangle_scan scan(destination, item, texture_coordinate_bits, widest_textured_row);
    choose_texel_loops().draw_texture(destination, scan, texture, paint);
}

} // namespace

void rasterize_model_triangle(bitmap &destination, const render_item &item)
{
    const bitmap *texture = get_collection_bitmap(item.collection, item.bitmap);
    if (is_usable_texture(texture))
        rasterize_textured_triangle(destination, item, *texture);
}

void rasterize_sprite_triangle(bitmap &destination, const render_item &item)
{
    const bitmap *texture = get_collection_bitmap(item.collection, item.bitmap);
    if (is_usable_texture(texture) && (texture->pixel_shift == 0 || texture->flags & bitmap_has_alpha_index))
        rasterize_textured_triangle(destination, item, *texture);
}

void rasterize_bitmap_rectangle(bitmap &destination, const render_item &item)
{
    const bitmap *image = get_collection_bitmap(item.collection, item.bitmap);
    const item_rectangle &r = item.rectangle;
    stretched_range columns = {std::max<int32_t>(r.left, 0), std::min(r.right, destination.width)};
    stretched_range rows = {std::max<int32_t>({r.top, r.first_row, 0}), std::min({r.bottom, r.end_row, destination.height})};
    texel_paint paint;
    if (!is_usable_sprite(image) || columns.first >= columns.end || rows.first >= rows.end ||
        !choose_paint(item, *image, paint))
        return;
    stretch(columns, image->width, r.left, r.right, item.flags & render_item_is_mirrored);
    stretch(rows, image->height, r.top, r.bottom, item.flags & render_item_is_upside_down);
    choose_texel_loops().draw_sprite(destination, {*image, columns, rows}, paint);
}

void rasterize_filled_rectangle(bitmap &destination, const render_item &item)
{
    const item_rectangle &r = item.rectangle;
    const rectangle area = {std::max(r.top, r.first_row), r.left, std::min(r.bottom, r.end_row), r.right};
    if (area.top < area.bottom && area.left < area.right)
        fill_rect(destination, r.color, area, nullptr, item.transparency);
}

} // namespace vask
