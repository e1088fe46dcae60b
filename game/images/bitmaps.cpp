#include "images/bitmaps.h"

#include "cseries/byte_swapping.h"
#include "cseries/errors.h"
#include "images/collection_writer.h"
#include "images/hardware_drawing.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace vask {

namespace {

// Copies 2-byte units and turns each.
void copy_swapped(uint8_t *destination, const uint8_t *source, size_t count)
{
    for (size_t i = 0; i < count; ++i) {
        uint16_t value;
        std::memcpy(&value, source + 2 * i, 2);
        value = swap_bytes(value);
        std::memcpy(destination + 2 * i, &value, 2);
    }
}

void copy_pixels(uint8_t *destination, const uint8_t *source, size_t count, int16_t pixel_shift)
{
    if (pixel_shift == 1)
        copy_swapped(destination, source, count);
    else
        std::memcpy(destination, source, count << pixel_shift);
}

uint8_t *allocate_pixels(owned_bitmap &image, size_t size)
{
    image.bytes.reset(new (std::nothrow) uint8_t[size + 1]());
    return image.pixels = image.bytes.get();
}

// In memory every run-length row starts at an even address.
constexpr size_t even(size_t size) { return (size + 1) & ~size_t{1}; }

size_t memory_row_size(span_header row, int16_t pixel_shift)
{
    return even(static_cast<size_t>(get_run_length_row_size(row, pixel_shift, 0)));
}

span_header read_span_header(const uint8_t *row)
{
    return {static_cast<int16_t>(read_big_endian_16(row)), static_cast<int16_t>(read_big_endian_16(row + 2))};
}

bool row_is_sound(span_header row, const uint8_t *spans, int32_t width)
{
    if (row.span_count > std::max(width, 1))
        return false; // thousands of empty spans would hold up each frame
    int32_t column = 0, pixels = 0;
    for (int32_t i = 0; i < row.span_count; ++i) {
        int16_t first = static_cast<int16_t>(read_big_endian_16(spans + 4 * i));
        int16_t end = static_cast<int16_t>(read_big_endian_16(spans + 4 * i + 2));
        if (first < column || end < first || end > width)
            return false;
        column = end;
        pixels += end - first;
    }
    return pixels == row.pixel_count;
}

bool decode_run_length_rows(owned_bitmap &image, std::span<const uint8_t> stored)
{
    size_t size = 0;
    std::span<const uint8_t> rest = stored;
    for (int32_t y = 0; y < image.height; ++y) {
        if (rest.size() < sizeof(span_header))
            return false;
        span_header row = read_span_header(rest.data());
        if (row.span_count < 0 || row.pixel_count < 0)
            return false;
        // The last row may end without its padding.
        size_t needed = static_cast<size_t>(get_run_length_row_size(row, image.pixel_shift, 0));
        if (needed > rest.size() || !row_is_sound(row, rest.data() + sizeof(span_header), image.width))
            return false;
        size_t step = static_cast<size_t>(get_run_length_row_size(row, image.pixel_shift, image.flags));
        rest = rest.subspan(std::min(step, rest.size()));
        size += memory_row_size(row, image.pixel_shift);
    }

    image.offsets.reset(new (std::nothrow) uint32_t[static_cast<size_t>(image.height) + 1]());
    if (!image.offsets || !allocate_pixels(image, size))
        return false;
    image.row_offsets = image.offsets.get();
    image.bytes_per_row = -1;
    const uint8_t *source = stored.data();
    uint32_t offset = 0;
    for (int32_t y = 0; y < image.height; ++y) {
        span_header row = read_span_header(source);
        size_t head = sizeof(span_header) + sizeof(encoded_span) * static_cast<size_t>(row.span_count);
        image.offsets[y] = offset;
        copy_swapped(image.pixels + offset, source, head / 2);
        copy_pixels(image.pixels + offset + head, source + head, static_cast<size_t>(row.pixel_count), image.pixel_shift);
        source += get_run_length_row_size(row, image.pixel_shift, image.flags);
        offset += static_cast<uint32_t>(memory_row_size(row, image.pixel_shift));
    }
    return true;
}

bool decode_raw_rows(owned_bitmap &image, std::span<uint8_t> stored)
{
    size_t size = static_cast<size_t>(std::max(image.bytes_per_row, 0)) * static_cast<size_t>(image.height);
    const bool has_whole_pixels = image.bytes_per_row % (1 << image.pixel_shift) == 0;
    if (image.bytes_per_row < image.width << image.pixel_shift || !has_whole_pixels || size > stored.size())
        return false;
    if (image.pixel_shift == 0) {
        image.pixels = stored.data();
        return true;
    }
    if (!allocate_pixels(image, size))
        return false;
    copy_pixels(image.pixels, stored.data(), size >> image.pixel_shift, image.pixel_shift);
    return true;
}

bool is_transparent(const bitmap &image, const uint8_t *row, int32_t x)
{
    if (image.bits_per_pixel == 8)
        return row[x] == 0;
    uint16_t pixel = reinterpret_cast<const uint16_t *>(row)[x];
    return image.has_alpha_pixels() && (pixel >> 8 & 15) == 15;
}

std::vector<encoded_span> find_spans(const bitmap &image, const uint8_t *row)
{
    std::vector<encoded_span> spans;
    for (int16_t x = 0; x < image.width; ++x) {
        if (is_transparent(image, row, x))
            continue;
        if (spans.empty() || spans.back().end != x)
            spans.push_back({x, x});
        ++spans.back().end;
    }
    return spans;
}

// Textures.

struct texel_row {
    uint8_t *bytes;
    texel_kind kind;

    void write(int32_t x, uint8_t index, uint8_t alpha) const
    {
        if (kind == index_texels)
            bytes[x] = index;
        else
            reinterpret_cast<uint16_t *>(bytes)[x] = static_cast<uint16_t>(alpha << 8 | index);
    }
};

void write_texels(
    const color_table *colors, const bitmap &image, const uint8_t *pixels, int32_t first, int32_t end, const texel_row &row)
{
    for (int32_t x = first; x < end; ++x, pixels += 1 << image.pixel_shift) {
        uint8_t index = *pixels;
        uint8_t alpha = index ? 255 : 0;
        if (image.has_alpha_pixels()) {
            uint16_t pixel = *reinterpret_cast<const uint16_t *>(pixels);
            index = static_cast<uint8_t>(pixel);
            alpha = static_cast<uint8_t>(255 - 17 * (pixel >> 8 & 15));
        }
        if (image.flags & bitmap_alpha_is_brightness && colors) {
            const rgb_color &color = colors->colors[index];
            alpha = static_cast<uint8_t>(std::max({color.red, color.green, color.blue}) >> 8);
        }
        row.write(x, index, alpha);
    }
}

// Filtering reads the neighbours of a sprite's edge: give the empty texels there its colour.
void bleed_colors(uint8_t *texels, int32_t width, int32_t height, int32_t row_bytes)
{
    auto texel = [&](int32_t x, int32_t y) -> uint16_t & {
        x = x < 0 ? width - 1 : x == width ? 0 : x;
        y = y < 0 ? height - 1 : y == height ? 0 : y;
        return reinterpret_cast<uint16_t *>(texels + static_cast<ptrdiff_t>(y) * row_bytes)[x];
    };
    for (int32_t y = 0; y < height; ++y) {
        for (int32_t x = 0; x < width; ++x) {
            if (texel(x, y))
                continue;
            for (uint16_t neighbour : {texel(x + 1, y), texel(x, y + 1), texel(x - 1, y), texel(x, y - 1)}) {
                if (neighbour) {
                    texel(x, y) = neighbour & 0xFF;
                    break;
                }
            }
        }
    }
}

} // namespace

int32_t get_pixel_format_bytes(int16_t pixel_format)
{
    constexpr int32_t bytes[] = {2, 2, 4, 2, 1};
    return pixel_format >= 0 && pixel_format <= pixel_format_8_bit ? bytes[pixel_format] : 0;
}

owned_bitmap new_bitmap(int16_t width, int16_t height, int32_t bytes_per_row, int16_t pixel_format, uint16_t flags)
{
    owned_bitmap image;
    int32_t pixel_bytes = get_pixel_format_bytes(pixel_format);
    if (bytes_per_row == 0)
        bytes_per_row = width * pixel_bytes;
    if (width < 0 || height < 0 || bytes_per_row < width * pixel_bytes)
        return image;
    image.width = width;
    image.height = height;
    image.bytes_per_row = bytes_per_row;
    image.flags = flags;
    image.pixel_format = pixel_format;
    image.pixel_shift = static_cast<int16_t>(pixel_bytes ? log2_floor(pixel_bytes) : 1);
    image.bits_per_pixel = static_cast<int16_t>(8 << image.pixel_shift);
    if (pixel_bytes && !allocate_pixels(image, static_cast<size_t>(bytes_per_row) * static_cast<size_t>(height)))
        return image;
    set_bitmap_texture_size(image);
    image.exists = true;
    return image;
}

bitmap get_bitmap_part(const bitmap &image, const rectangle &area)
{
    bitmap part = image;
    rectangle visible;
    if (image.is_run_length() || !intersect_rect(get_bitmap_bounds(image), area, visible)) {
        part.width = part.height = 0;
        return part;
    }
    part.width = rect_width(visible);
    part.height = rect_height(visible);
    part.screen_left = static_cast<int16_t>(image.screen_left + visible.left);
    part.screen_top = static_cast<int16_t>(image.screen_top + visible.top);
    if (image.pixels)
        part.pixels = get_bitmap_pixel_address(image, visible.left, visible.top);
    return part;
}

void find_transparent_pixels(bitmap &image)
{
    if (image.bits_per_pixel != 8 || image.flags & (bitmap_has_transparent_index | bitmap_undrawable_flags))
        return;
    for (int32_t y = 0; y < image.height; ++y) {
        if (std::memchr(get_bitmap_row(image, y), 0, static_cast<size_t>(image.width))) {
            image.flags |= bitmap_has_transparent_index;
            return;
        }
    }
}

void remap_bitmap(bitmap &image, const color_table &source, const color_table &target)
{
    if (image.bits_per_pixel != 8 || image.flags & bitmap_undrawable_flags) {
        log_message(__FILE__, __LINE__, "remap_bitmap(#%d of collection #%d, ...) failed", image.index, image.collection);
        return;
    }
    uint8_t nearest[256] = {};
    for (int32_t i = 1; i < std::min(source.color_count, maximum_colors); ++i)
        nearest[i] = static_cast<uint8_t>(std::max<int16_t>(find_nearest_color(target, source.colors[i]), 0));
    for (int32_t y = 0; y < image.height; ++y)
        translate_bytes({get_bitmap_row(image, y), static_cast<size_t>(image.width)}, nearest);
}

owned_bitmap run_length_encode_bitmap(const bitmap &image)
{
    owned_bitmap result;
    if (image.is_run_length() || !image.pixels)
        return result;
    static_cast<bitmap &>(result) = image;
    result.flags &= static_cast<uint16_t>(~(bitmap_has_transparent_index | bitmap_has_no_row_table));
    result.flags |= bitmap_is_run_length | bitmap_rows_are_padded;
    result.bytes_per_row = -1;
    result.offsets = std::make_unique<uint32_t[]>(static_cast<size_t>(image.height) + 1);
    std::vector<uint8_t> rows;
    auto append = [&](const void *bytes, size_t size) {
        rows.insert(rows.end(), static_cast<const uint8_t *>(bytes), static_cast<const uint8_t *>(bytes) + size);
    };
    for (int32_t y = 0; y < image.height; ++y) {
        const uint8_t *pixels = get_bitmap_row(image, y);
        std::vector<encoded_span> spans = find_spans(image, pixels);
        span_header row = {static_cast<int16_t>(spans.size()), 0};
        for (const encoded_span &span : spans)
            row.pixel_count = static_cast<int16_t>(row.pixel_count + span.end - span.first);
        result.offsets[y] = static_cast<uint32_t>(rows.size());
        append(&row, sizeof row);
        append(spans.data(), spans.size() * sizeof(encoded_span));
        for (const encoded_span &span : spans)
            append(pixels + (span.first << image.pixel_shift), static_cast<size_t>(span.end - span.first) << image.pixel_shift);
        rows.resize(even(rows.size()));
    }
    if (!allocate_pixels(result, rows.size()))
        return {};
    std::copy(rows.begin(), rows.end(), result.pixels);
    result.row_offsets = result.offsets.get();
    set_bitmap_texture_size(result);
    result.exists = true;
    return result;
}

owned_bitmap decode_bitmap(std::span<uint8_t> stored)
{
    owned_bitmap image;
    if (stored.size() < sizeof(bitmap_header))
        return image;
    bitmap_header header;
    std::memcpy(&header, stored.data(), sizeof header);
    byte_swap_data(bitmap_header_order, &header);
    bool has_known_depth = header.bits_per_pixel == 8 || header.bits_per_pixel == 16 || header.bits_per_pixel == 32;
    if (header.width < 0 || header.height < 0 || !has_known_depth || is_hardware_pixel_format(header.pixel_format))
        return image;
    size_t header_size = static_cast<size_t>(get_bitmap_header_size(header.height, header.flags));
    if (header_size > stored.size())
        return image;

    image.width = header.width;
    image.height = header.height;
    image.bytes_per_row = header.bytes_per_row;
    image.flags = header.flags;
    image.pixel_format = header.pixel_format;
    image.bits_per_pixel = header.bits_per_pixel;
    image.pixel_shift = static_cast<int16_t>(log2_floor(header.bits_per_pixel / 8));
    image.exists = image.is_run_length() ? decode_run_length_rows(image, stored.subspan(header_size))
                                         : decode_raw_rows(image, stored.subspan(header_size));
    if (image.exists)
        set_bitmap_texture_size(image);
    return image;
}

std::vector<uint8_t> encode_bitmap(const bitmap &image)
{
    bitmap_header header = {};
    header.width = image.width;
    header.height = image.height;
    header.bytes_per_row = static_cast<int16_t>(image.bytes_per_row);
    header.flags = image.flags;
    header.bits_per_pixel = image.bits_per_pixel;
    header.pixel_shift = image.pixel_shift;
    header.pixel_format = image.pixel_format;
    if (image.flags & bitmap_is_power_of_two) {
        header.log2_width = static_cast<int16_t>(log2_floor(image.width));
        header.log2_height = static_cast<int16_t>(log2_floor(image.height));
    }
    byte_swap_data(bitmap_header_order, &header);

    std::vector<uint8_t> stored(static_cast<size_t>(get_bitmap_header_size(image.height, image.flags)));
    std::memcpy(stored.data(), &header, sizeof header);
    for (int32_t y = 0; y < image.height; ++y) {
        const uint8_t *row = get_bitmap_row(image, y);
        size_t start = stored.size();
        if (image.is_run_length()) {
            span_header spans;
            std::memcpy(&spans, row, sizeof spans);
            size_t head = sizeof(span_header) + sizeof(encoded_span) * static_cast<size_t>(spans.span_count);
            stored.resize(start + static_cast<size_t>(get_run_length_row_size(spans, image.pixel_shift, image.flags)));
            copy_swapped(stored.data() + start, row, head / 2);
            copy_pixels(stored.data() + start + head, row + head, static_cast<size_t>(spans.pixel_count), image.pixel_shift);
        } else {
            stored.resize(start + static_cast<size_t>(image.bytes_per_row));
            copy_pixels(stored.data() + start, row, static_cast<size_t>(image.width), image.pixel_shift);
        }
    }
    return stored;
}

int32_t next_power_of_two(int32_t n)
{
    int32_t power = 1;
    while (power < n && power < 1 << 30)
        power <<= 1;
    return power;
}

int32_t log2_floor(int32_t n)
{
    int32_t log = 0;
    for (; n >= 2; n >>= 1)
        ++log;
    return log;
}

void set_bitmap_texture_size(bitmap &image)
{
    int32_t width = next_power_of_two(image.width), height = next_power_of_two(image.height);
    if (!image.is_run_length() && width == image.width && height == image.height)
        image.flags |= bitmap_is_power_of_two;
    if (device_needs_square_textures())
        width = height = std::max(width, height);
    image.texture_width = width;
    image.texture_height = height;
}

void build_bitmap_texels(const color_table *colors, const bitmap &image, uint8_t *&texels, int32_t texture_width,
    int32_t texture_rows, int32_t texture_row_bytes, texel_kind kind)
{
    int32_t texel_bytes = kind == index_texels ? 1 : 2;
    int32_t visible_width = std::min<int32_t>(image.width, texture_row_bytes / texel_bytes);
    uint8_t *start = texels;
    std::memset(start, 0, static_cast<size_t>(texture_rows) * static_cast<size_t>(texture_row_bytes));
    for (int32_t y = 0; y < std::min<int32_t>(texture_rows, image.height); ++y) {
        texel_row row = {start + static_cast<ptrdiff_t>(y) * texture_row_bytes, kind};
        const uint8_t *pixels = get_bitmap_row(image, y);
        if (!image.is_run_length()) {
            write_texels(colors, image, pixels, 0, visible_width, row);
            continue;
        }
        const span_header &header = *reinterpret_cast<const span_header *>(pixels);
        const encoded_span *spans = reinterpret_cast<const encoded_span *>(pixels + sizeof header);
        pixels = reinterpret_cast<const uint8_t *>(spans + header.span_count);
        for (int32_t i = 0; i < header.span_count; ++i) {
            write_texels(colors, image, pixels, spans[i].first, std::min<int32_t>(spans[i].end, visible_width), row);
            pixels += (spans[i].end - spans[i].first) << image.pixel_shift;
        }
    }
    texels = start + static_cast<ptrdiff_t>(texture_rows) * texture_row_bytes;
    if (kind == alpha_index_texels)
        bleed_colors(start, std::min(texture_width, texture_row_bytes / 2), texture_rows, texture_row_bytes);
}

} // namespace vask
