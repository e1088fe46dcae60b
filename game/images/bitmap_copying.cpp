// Copying bitmaps: one loop for each way to turn a run of source pixels into destination pixels.

#include "images/drawing.h"
#include "images/hardware_drawing.h"
#include "images/pixel_blending.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

struct copy_state {
    const void *shading_table;
    uint16_t transparency;
    int16_t table;
    int32_t level;
    int16_t pixel_format; // of the destination
    int32_t step;         // 2 when the source is halved
};

using copy_run = void (*)(const copy_state &state, uint8_t *destination, const uint8_t *source, int32_t count);

template <class pixel> void copy_pixels(const copy_state &state, uint8_t *destination, const uint8_t *source, int32_t count)
{
    if (state.step == 1) {
        std::memcpy(destination, source, static_cast<size_t>(count) * sizeof(pixel));
        return;
    }
    for (int32_t i = 0; i < count; ++i)
        reinterpret_cast<pixel *>(destination)[i] = reinterpret_cast<const pixel *>(source)[i * state.step];
}

template <int16_t from> void convert_pixels(const copy_state &state, uint8_t *destination, const uint8_t *source, int32_t count)
{
    for (int32_t i = 0; i < count; ++i) {
        uint32_t pixel = reinterpret_cast<const uint16_t *>(source)[i * state.step];
        reinterpret_cast<uint16_t *>(destination)[i] = static_cast<uint16_t>(
            from == pixel_format_555 ? (pixel & 0xFFE0) << 1 | (pixel & 0x3F) : (pixel >> 1 & 0x7FE0) | (pixel & 0x1F));
    }
}

// Takes every second index of a halved source.
const uint8_t *gather_indexes(const copy_state &state, const uint8_t *source, int32_t count, uint8_t *gathered)
{
    if (state.step == 1)
        return source;
    for (int32_t i = 0; i < count; ++i)
        gathered[i] = source[i * state.step];
    return gathered;
}

template <bool leaves_out_0, bool blends>
void draw_indexes(const copy_state &state, uint8_t *destination, const uint8_t *source, int32_t count)
{
    constexpr int32_t chunk = 640;
    const uint16_t *shading = static_cast<const uint16_t *>(state.shading_table);
    uint16_t *out = reinterpret_cast<uint16_t *>(destination), colors[chunk];
    uint8_t gathered[chunk];
    for (; count > 0; count -= chunk, out += chunk, source += chunk * state.step) {
        int32_t length = std::min(count, chunk);
        const uint8_t *indexes = gather_indexes(state, source, length, gathered);
        if constexpr (blends) {
            shade_run(colors, indexes, length, shading);
            blend_run(out, colors, length, state.pixel_format, state.table, state.level, leaves_out_0 ? indexes : nullptr);
        } else {
            shade_run(out, indexes, length, shading, leaves_out_0);
        }
    }
}

template <bool leaves_out_0, bool blends>
void draw_indexes_in_32_bits(const copy_state &state, uint8_t *destination, const uint8_t *source, int32_t count)
{
    const uint32_t *shading = static_cast<const uint32_t *>(state.shading_table);
    uint32_t *out = reinterpret_cast<uint32_t *>(destination);
    const uint8_t *level = get_transparency_level(state.table, state.level);
    for (int32_t i = 0; i < count; ++i) {
        uint8_t index = source[i * state.step];
        if (!leaves_out_0 || index)
            out[i] = blends ? blend_pixel<pixel_format_8888>(level, out[i], shading[index]) : shading[index];
    }
}

// Source pixels with a level of their own; a transparency that says more takes its place.
template <int16_t format>
void blend_alpha_indexes(const copy_state &state, uint8_t *destination, const uint8_t *source, int32_t count)
{
    using pixel = pixel_of<format>;
    const pixel *shading = static_cast<const pixel *>(state.shading_table);
    const uint8_t *table = get_transparency_table(state.table);
    uint16_t least = static_cast<uint16_t>(state.transparency >> 4);
    for (int32_t i = 0; i < count; ++i) {
        uint16_t word = reinterpret_cast<const uint16_t *>(source)[i * state.step];
        int32_t level = std::max(word, least) >> 8 & 15;
        pixel &out = reinterpret_cast<pixel *>(destination)[i];
        pixel color = shading[word & 0xFF];
        out = level ? blend_pixel<format>(table + level * transparency_level_size, out, color) : color;
    }
}

template <bool leaves_out_0, bool blends> copy_run choose_indexed_copy(const bitmap &destination)
{
    return destination.bits_per_pixel == 32 ? draw_indexes_in_32_bits<leaves_out_0, blends>
                                            : draw_indexes<leaves_out_0, blends>;
}

copy_run choose_indexed_copy(const bitmap &destination, const bitmap &source, uint16_t transparency)
{
    if (source.has_transparent_index())
        return transparency ? choose_indexed_copy<true, true>(destination) : choose_indexed_copy<true, false>(destination);
    return transparency ? choose_indexed_copy<false, true>(destination) : choose_indexed_copy<false, false>(destination);
}

copy_run choose_alpha_copy(const bitmap &destination, const bitmap &source)
{
    if (source.bits_per_pixel != 16 || source.has_transparent_index())
        return nullptr;
    if (destination.bits_per_pixel == 32)
        return blend_alpha_indexes<pixel_format_8888>;
    return destination.pixel_format == pixel_format_555 ? blend_alpha_indexes<pixel_format_555>
                                                        : blend_alpha_indexes<pixel_format_565>;
}

// Null when nothing is drawn.
copy_run choose_copy(const bitmap &destination, const bitmap &source, const void *shading_table, uint16_t transparency)
{
    if (destination.flags & bitmap_undrawable_flags || source.flags & bitmap_is_undrawn)
        return nullptr;
    bool is_plain = !(source.flags & bitmap_has_alpha_index);
    if (is_plain && source.bits_per_pixel != 8) {
        if (transparency || source.bits_per_pixel != destination.bits_per_pixel)
            return nullptr;
        if (source.bits_per_pixel == 32)
            return copy_pixels<uint32_t>;
        if (source.pixel_format == destination.pixel_format)
            return copy_pixels<uint16_t>;
        if (source.pixel_format == pixel_format_555 && destination.pixel_format == pixel_format_565)
            return convert_pixels<pixel_format_555>;
        if (source.pixel_format == pixel_format_565 && destination.pixel_format == pixel_format_555)
            return convert_pixels<pixel_format_565>;
        return nullptr;
    }
    bool has_colors = destination.bits_per_pixel == 32 || destination.pixel_format == pixel_format_555 ||
        destination.pixel_format == pixel_format_565;
    if (!shading_table || destination.bits_per_pixel == 8 || !has_colors)
        return nullptr;
    return is_plain ? choose_indexed_copy(destination, source, transparency) : choose_alpha_copy(destination, source);
}

void copy_run_length_row(const copy_state &state, copy_run copy, const bitmap &destination, const bitmap &source,
    const point2d &position, const rectangle &area, int32_t y, int32_t source_y)
{
    const uint8_t *row = get_bitmap_row(source, source_y);
    const span_header &header = *reinterpret_cast<const span_header *>(row);
    const encoded_span *spans = reinterpret_cast<const encoded_span *>(row + sizeof header);
    const uint8_t *pixels = reinterpret_cast<const uint8_t *>(spans + header.span_count);
    for (int32_t i = 0; i < header.span_count; ++i) {
        // Of a halved source only the even columns are drawn.
        int32_t first = (spans[i].first + state.step - 1) / state.step, end = (spans[i].end + state.step - 1) / state.step;
        first = std::max(first, area.left - position.x);
        end = std::min(end, area.right - position.x);
        if (first < end)
            copy(state, get_bitmap_pixel_address(destination, position.x + first, y),
                pixels + ((first * state.step - spans[i].first) << source.pixel_shift), end - first);
        pixels += (spans[i].end - spans[i].first) << source.pixel_shift;
    }
}

} // namespace

void draw_bitmap(bitmap &destination, const point2d &position, const bitmap &source, const rectangle *clip,
    const void *shading_table, uint16_t transparency, int16_t transparency_table)
{
    copy_state state = {
        shading_table, transparency, transparency_table, transparency_level(transparency), destination.pixel_format, 1};
    if ((destination.flags ^ source.flags) & bitmap_is_low_resolution)
        state.step = 2;

    // In 32 bits: a position near the limit must not wrap around.
    rectangle area = get_bitmap_bounds(destination);
    if (clip && !intersect_rect(area, *clip, area))
        return;
    area.left = std::max(area.left, position.x);
    area.top = std::max(area.top, position.y);
    area.right = static_cast<int16_t>(std::min<int32_t>(area.right, position.x + source.width / state.step));
    area.bottom = static_cast<int16_t>(std::min<int32_t>(area.bottom, position.y + source.height / state.step));
    if (rect_is_empty(area))
        return;

    if (is_hardware_pixel_format(destination.pixel_format)) {
        draw_hardware_bitmap(destination, source, shading_table, area, position, transparency);
        return;
    }
    copy_run copy = choose_copy(destination, source, shading_table, transparency);
    if (!copy || !source.pixels)
        return;
    for (int32_t y = area.top; y < area.bottom; ++y) {
        int32_t source_y = (y - position.y) * state.step;
        if (source.is_run_length())
            copy_run_length_row(state, copy, destination, source, position, area, y, source_y);
        else
            copy(state, get_bitmap_pixel_address(destination, area.left, y),
                get_bitmap_pixel_address(source, (area.left - position.x) * state.step, source_y), area.right - area.left);
    }
}

void double_bitmap(const bitmap &source, bitmap &destination)
{
    if (source.bits_per_pixel != 16 || destination.bits_per_pixel != 16 ||
        (source.flags | destination.flags) & bitmap_is_run_length || !source.pixels || !destination.pixels)
        return;
    int32_t width = std::min<int32_t>(source.width, destination.width / 2);
    int32_t height = std::min<int32_t>(source.height, destination.height / 2);
    for (int32_t y = 0; y < height; ++y) {
        const uint16_t *in = reinterpret_cast<const uint16_t *>(get_bitmap_row(source, y));
        uint16_t *out = reinterpret_cast<uint16_t *>(get_bitmap_row(destination, 2 * y));
        for (int32_t x = 0; x < width; ++x)
            out[2 * x] = out[2 * x + 1] = in[x];
        std::memcpy(get_bitmap_row(destination, 2 * y + 1), out, static_cast<size_t>(width) * 4);
    }
}

void mirror_bitmap(bitmap &image)
{
    if (image.is_run_length() || image.bytes_per_row == -1 || !image.pixels)
        return;
    for (int32_t y = 0; y < image.height; ++y) {
        uint8_t *row = get_bitmap_row(image, y);
        if (image.bits_per_pixel == 8)
            std::reverse(row, row + image.width);
        else if (image.bits_per_pixel == 16)
            std::reverse(reinterpret_cast<uint16_t *>(row), reinterpret_cast<uint16_t *>(row) + image.width);
    }
}

} // namespace vask
