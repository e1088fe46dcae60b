#include "hardware/bitmap_textures.h"

#include "cseries/errors.h"
#include "definitions/caches.h"
#include "definitions/memory_budget.h"
#include "hardware/back_end.h"
#include "images/collections.h"
#include "images/hardware_drawing.h"

#include <algorithm>
#include <cstring>
#include <span>
#include <tuple>
#include <vector>

namespace vask {

namespace {

using platform::gpu_format;

// One bitmap that is no collection's, the overhead map. Nothing names it, so it is known by its pixels.
struct loose_bitmap {
    cached_bitmap cached;
    bitmap shape;
    std::vector<uint8_t> pixels;
};

struct {
    cache *format_cache;
    std::vector<cached_bitmap> collections[maximum_collections]; // never resized: the caches point into them
    loose_bitmap loose;
} bitmaps;

void drop_texels(cached_bitmap &cached)
{
    if (cached.texels)
        free_cache_block(*bitmaps.format_cache, cached.texels);
}

void drop_textures(cached_bitmap &cached)
{
    while (!cached.textures.empty())
        drop_bitmap_texture(cached.textures.front());
}

void mark_as_changed(cached_bitmap &cached)
{
    drop_texels(cached);
    for (bitmap_texture &texture : cached.textures)
        texture.is_up_to_date = false;
}

cached_bitmap *get_cached_collection_bitmap(const bitmap &image)
{
    bitmap *original = get_collection_bitmap(image.collection, image.index);
    if (!original || original->pixels != image.pixels || original->width != image.width || original->height != image.height)
        return nullptr;
    std::vector<cached_bitmap> &collection = bitmaps.collections[image.collection];
    if (collection.empty())
        collection.resize(static_cast<size_t>(get_collection_bitmap_count(image.collection)));
    cached_bitmap &cached = collection[static_cast<size_t>(image.index)];
    if (original->flags & bitmap_has_changed)
        mark_as_changed(cached);
    original->flags &= static_cast<uint16_t>(~bitmap_has_changed);
    return &cached;
}

size_t get_pixel_bytes(const bitmap &image)
{
    const uint8_t *last_row = get_bitmap_row(image, image.height - 1);
    const int32_t last_row_bytes = image.is_run_length()
        ? get_run_length_row_size(*reinterpret_cast<const span_header *>(last_row), image.pixel_shift, 0)
        : image.width << image.pixel_shift;
    return static_cast<size_t>(last_row - image.pixels + last_row_bytes);
}

cached_bitmap *get_cached_loose_bitmap(const bitmap &image)
{
    loose_bitmap &loose = bitmaps.loose;
    const auto get_shape = [](const bitmap &it) {
        return std::tuple(it.width, it.height, it.bytes_per_row, it.pixel_shift, it.flags & ~bitmap_has_changed);
    };
    const std::span<const uint8_t> pixels(image.pixels, get_pixel_bytes(image));
    if (get_shape(image) != get_shape(loose.shape))
        drop_textures(loose.cached);
    else if (std::ranges::equal(pixels, loose.pixels))
        return &loose.cached;
    mark_as_changed(loose.cached);
    loose.shape = image;
    loose.pixels.assign(pixels.begin(), pixels.end());
    return &loose.cached;
}

constexpr uint16_t get_555(uint16_t pixel, int16_t pixel_format)
{
    return pixel_format == pixel_format_565 ? static_cast<uint16_t>((pixel >> 1 & 0x7FE0) | (pixel & 0x1F)) : pixel;
}

constexpr uint16_t shade_texel(uint16_t pixel, int16_t pixel_format, uint8_t alpha, gpu_format format)
{
    const uint16_t color = get_555(pixel, pixel_format);
    if (format == gpu_format::argb_1555)
        return alpha == 255 ? color | 0x8000 : 0;
    if (format == gpu_format::argb_4444)
        return static_cast<uint16_t>(alpha >> 4 << 12 | (color >> 3 & 0xF00) | (color >> 2 & 0xF0) | (color >> 1 & 0xF));
    return pixel;
}

} // namespace

bool initialize_bitmap_textures()
{
    uint32_t size;
    void *pool = get_memory_pool(hardware_texture_pool, &size);
    bitmaps.format_cache = pool ? new_cache("hardware format cache", size, nullptr, nullptr, pool) : nullptr;
    return bitmaps.format_cache ||
        report_error(error_out_of_memory, __FILE__, __LINE__, "couldn't allocate hardware format cache");
}

// The back end's cache and the card's textures go as a whole.
void dispose_bitmap_textures()
{
    dispose_cache(bitmaps.format_cache);
    bitmaps = {};
}

cache *get_hardware_format_cache(uint16_t kind)
{
    const back_end *device = get_running_back_end();
    return device && device->kind == kind && kind != rendition_device ? bitmaps.format_cache : nullptr;
}

void drop_all_bitmap_textures()
{
    for (std::vector<cached_bitmap> &collection : bitmaps.collections)
        std::ranges::for_each(collection, drop_textures);
    drop_textures(bitmaps.loose.cached);
}

void forget_hardware_textures(int16_t collection)
{
    for (cached_bitmap &cached : bitmaps.collections[collection]) {
        drop_texels(cached);
        drop_textures(cached);
    }
    bitmaps.collections[collection].clear();
}

cached_bitmap *get_cached_bitmap(const bitmap &image)
{
    if (!image.pixels || std::min(image.width, image.height) < 1 ||
        std::max(image.width, image.height) > platform::describe_gpu().largest_texture_side)
        return nullptr;
    cached_bitmap *of_collection = get_cached_collection_bitmap(image);
    return of_collection ? of_collection : get_cached_loose_bitmap(image);
}

converted_texels get_converted_texels(
    cached_bitmap &cached, const bitmap &image, texel_kind kind, int32_t width, int32_t height)
{
    converted_texels converted = {nullptr, kind, width, height};
    const uint32_t size = static_cast<uint32_t>(converted.get_row_bytes()) * static_cast<uint32_t>(height);
    if (!cached.texels && allocate_cache_block(*bitmaps.format_cache, size, &cached.texels)) {
        auto *texels = static_cast<uint8_t *>(cached.texels);
        build_bitmap_texels(
            get_collection_color_table(image.collection), image, texels, width, height, converted.get_row_bytes(), kind);
        ++count_hardware_work().conversions;
    }
    converted.texels = static_cast<const uint8_t *>(cached.texels);
    return converted;
}

texel_kind get_texel_kind(const bitmap &image)
{
    constexpr uint16_t see_through =
        bitmap_has_transparent_index | bitmap_is_run_length | bitmap_is_alpha_texture | bitmap_has_alpha_index;
    return image.flags & see_through ? alpha_index_texels : index_texels;
}

bitmap get_texture_source(const bitmap &image)
{
    bitmap source = image;
    set_bitmap_texture_size(source);
    if (source.flags & bitmap_is_power_of_two && !source.is_run_length()) // encoding leaves a sprite that flag
        source.flags &= static_cast<uint16_t>(~bitmap_alpha_is_brightness);
    return source;
}

bitmap_texture *find_shaded_texture(cached_bitmap &cached, gpu_format format, const void *shading_table)
{
    for (bitmap_texture &texture : cached.textures)
        if (texture.format == format && std::memcmp(texture.shading.data(), shading_table, sizeof texture.shading) == 0)
            return &texture;
    return nullptr;
}

bitmap_texture &add_bitmap_texture(
    cached_bitmap &cached, gpu_format format, int32_t width, int32_t height, const void *baked_shading_table)
{
    bitmap_texture &texture = cached.textures.emplace_back(bitmap_texture{&cached, format, width, height});
    if (baked_shading_table)
        std::memcpy(texture.shading.data(), baked_shading_table, sizeof texture.shading);
    return texture;
}

bool upload_bitmap_texture(bitmap_texture &texture, const void *texels)
{
    if (!texture.texture)
        texture.texture = platform::new_gpu_texture(texture.width, texture.height, texture.format);
    if (!texture.texture)
        return false;
    platform::write_gpu_texture(
        texture.texture, {0, 0, texture.width, texture.height}, texels, texture.width * get_texel_bytes(texture.format));
    ++count_hardware_work().other_uploads;
    return texture.is_up_to_date = true;
}

void drop_bitmap_texture(bitmap_texture &texture)
{
    if (texture.slot != NONE)
        get_running_back_end()->release_slot(texture.slot);
    platform::delete_gpu_texture(texture.texture);
    texture.owner->textures.remove_if([dropped = &texture](const bitmap_texture &it) { return &it == dropped; });
}

std::unique_ptr<hardware_texture_cache> new_bitmap_texture_ring(
    uint32_t start, uint32_t limit, int16_t slot_count, int16_t alignment, int16_t boundary)
{
    return new_hardware_texture_cache(
        start, limit, slot_count, alignment, boundary,
        [](void *owner, int16_t slot) { static_cast<bitmap_texture *>(owner)->slot = slot; },
        [](void *owner) { drop_bitmap_texture(*static_cast<bitmap_texture *>(owner)); });
}

void shade_texels(const converted_texels &source, const uint16_t *shading, int16_t shading_format, gpu_format format,
    uint16_t *target, int32_t target_width)
{
    const bool has_alpha = source.kind == alpha_index_texels;
    for (ptrdiff_t y = 0; y < source.height; ++y) {
        const uint8_t *row = source.texels + y * source.get_row_bytes();
        for (int32_t x = 0; x < source.width; ++x) {
            const uint16_t texel = has_alpha ? reinterpret_cast<const uint16_t *>(row)[x] : row[x] ? 0xFF00 | row[x] : 0;
            target[y * target_width + x] =
                shade_texel(shading[texel & 255], shading_format, static_cast<uint8_t>(texel >> 8), format);
        }
    }
}

} // namespace vask
