#include "hardware/direct3d/direct3d.h"

#include "cseries/errors.h"
#include "hardware/bitmap_textures.h"
#include "hardware/interface_tiles.h"

#include <algorithm>
#include <list>

namespace vask {

namespace {

using platform::gpu_format;

constexpr int16_t ground_tile_count = 32;
constexpr size_t tables_per_collection_bitmap = 6, tables_per_other_bitmap = 2;

struct texture_entry {
    int16_t slot;
    bitmap_texture *texture; // null: free
};

struct {
    const d3d_driver *driver;
    std::list<texture_entry> entries;                       // the free ones, then from the least recently used on
    std::vector<std::list<texture_entry>::iterator> places; // of the slots
    std::vector<uint16_t> conversion_pixmap;
} d3d;

int16_t get_shading_format(const d3d_driver &driver) { return driver.has_565 ? pixel_format_565 : pixel_format_555; }
gpu_format get_world_format() { return d3d.driver->has_565 ? gpu_format::rgb_565 : gpu_format::rgb_555; }

device_abilities get_d3d_abilities(const screen_device &device)
{
    const d3d_driver &driver = get_d3d_driver(device);
    return {driver.has_fog_tables && driver.has_shaded_fog, driver.has_gamma, driver.shows_system_cursor,
        driver.needs_square_textures, get_shading_format(driver)};
}

void initialize_d3d_texture_caches()
{
    for (int16_t slot = 0; slot < d3d.driver->texture_count; ++slot)
        d3d.places.push_back(d3d.entries.insert(d3d.entries.end(), {slot, nullptr}));
}

bool start_d3d_renderer(const screen_device &device)
{
    d3d.driver = &get_d3d_driver(device);
    initialize_d3d_texture_caches();
    return initialize_interface_tiles({ground_tile_count, get_world_format(), gpu_format::argb_4444, true}) ||
        report_error(error_unknown, __FILE__, __LINE__, "couldn't create the device %s", device.name);
}

void stop_d3d_renderer() { d3d = {}; }

// Each is made again at its next use.
void restore_d3d_surfaces()
{
    forget_bar_images();
    drop_all_bitmap_textures();
}

void restore_d3d_surfaces_on_activation(bool is_paused)
{
    if (!is_paused)
        restore_d3d_surfaces();
}

void release_d3d_entry(int16_t slot)
{
    const auto place = d3d.places[static_cast<size_t>(slot)];
    place->texture = nullptr;
    d3d.entries.splice(d3d.entries.begin(), d3d.entries, place);
}

// The least recently used. False: no other is left.
bool evict_d3d_texture(const bitmap_texture &spared)
{
    const auto oldest = std::ranges::find_if(
        d3d.entries, [&](const texture_entry &entry) { return entry.texture && entry.texture != &spared; });
    if (oldest == d3d.entries.end())
        return false;
    drop_bitmap_texture(*oldest->texture);
    return true;
}

int64_t get_texture_bytes()
{
    int64_t bytes = 0;
    for (const texture_entry &entry : d3d.entries)
        if (entry.texture)
            bytes += int64_t{entry.texture->width} * entry.texture->height * get_texel_bytes(entry.texture->format);
    return bytes;
}

// A bitmap that has all the tables it may have gives up its first, and the new one takes that place: the
// others stay, however many more take turns.
bitmap_texture &add_texture(cached_bitmap &cached, const bitmap &source, gpu_format format, const void *shading_table)
{
    const bool is_full = cached.textures.size() ==
        (source.flags & bitmap_is_handed_out ? tables_per_collection_bitmap : tables_per_other_bitmap);
    if (is_full)
        drop_bitmap_texture(cached.textures.front());
    bitmap_texture &texture = add_bitmap_texture(cached, format, source.texture_width, source.texture_height, shading_table);
    if (is_full)
        cached.textures.splice(cached.textures.begin(), cached.textures, std::prev(cached.textures.end()));
    if (d3d.entries.front().texture)
        evict_d3d_texture(texture);
    d3d.entries.front().texture = &texture;
    texture.slot = d3d.entries.front().slot;
    while (get_texture_bytes() > d3d.driver->texture_bytes && evict_d3d_texture(texture)) {
    }
    return texture;
}

bool create_d3d_texture_surfaces(bitmap_texture &texture, const converted_texels &texels)
{
    d3d.conversion_pixmap.assign(static_cast<size_t>(texture.width) * static_cast<size_t>(texture.height), 0);
    shade_texels(texels, texture.shading.data(), get_shading_format(*d3d.driver), texture.format, d3d.conversion_pixmap.data(),
        texture.width);
    while (!upload_bitmap_texture(texture, d3d.conversion_pixmap.data()))
        if (!evict_d3d_texture(texture))
            return false;
    return true;
}

// With one bit of alpha, nothing would be left of smoke.
gpu_format choose_alpha_format(const bitmap &image, bool wants_fine_alpha)
{
    return wants_fine_alpha || image.has_alpha_pixels() || !d3d.driver->has_1555 ? gpu_format::argb_4444
                                                                                 : gpu_format::argb_1555;
}

const bitmap_texture *prepare_d3d_texture(const bitmap &image, const void *shading_table, bool wants_fine_alpha)
{
    cached_bitmap *cached = get_cached_bitmap(image);
    if (!cached)
        return nullptr;
    const texel_kind kind = get_texel_kind(image);
    const gpu_format format = kind == index_texels ? get_world_format() : choose_alpha_format(image, wants_fine_alpha);
    bitmap_texture *texture = find_shaded_texture(*cached, format, shading_table);
    if (!texture || !texture->is_up_to_date) {
        constexpr int64_t most_texels = 4096 * 4096; // a thin bitmap can ask for a huge square
        const bitmap source = get_texture_source(image);
        if (int64_t{source.texture_width} * source.texture_height > most_texels)
            return nullptr;
        const converted_texels texels = get_converted_texels(*cached, source, kind, source.width, source.height);
        if (!texels.texels)
            return nullptr;
        if (!texture)
            texture = &add_texture(*cached, source, format, shading_table);
        if (!create_d3d_texture_surfaces(*texture, texels)) {
            drop_bitmap_texture(*texture);
            return nullptr;
        }
    }
    d3d.entries.splice(d3d.entries.end(), d3d.entries, d3d.places[static_cast<size_t>(texture->slot)]);
    return texture;
}

} // namespace

const back_end direct3d_back_end = {
    .kind = direct3d_device,
    .pixel_format = pixel_format_direct3d,
    .get_abilities = get_d3d_abilities,
    .start = start_d3d_renderer,
    .stop = stop_d3d_renderer,
    .pause = restore_d3d_surfaces_on_activation,
    .prepare_texture = prepare_d3d_texture,
    .release_slot = release_d3d_entry,
    .world_style = {.is_filtered = true, .is_fogged = true, .is_dithered = true},
    .draws_glyphs_as_world = true,
    .get_alpha = [](uint16_t transparency) { return static_cast<uint8_t>((0xFF000000u - transparency * 0xFF00u) >> 24); },
    .apply_gamma = [](double brightness, double gamma) { return brightness * gamma; },
    .sprite_shortening = 1,
};

} // namespace vask
