#include "hardware/interface_tiles.h"

#include "images/fonts.h"
#include "images/interface_definition.h"
#include "render/volatile_maps.h"

#include <algorithm>
#include <vector>

namespace vask {

namespace {

using platform::gpu_format;

constexpr int32_t ground_tile_side = 64, ground_tiles_per_row = 8;
constexpr int32_t glyph_texture_side = 256;
constexpr int16_t bar_heights[number_of_bars] = {64, 32};

struct sheet {
    platform::gpu_texture texture;
    int32_t width, height;
    gpu_format format;

    interface_tile get_tile(int32_t left, int32_t top, int32_t tile_width, int32_t tile_height) const
    {
        const auto part = [](int32_t place, int32_t side) { return static_cast<float>(place) / static_cast<float>(side); };
        return {
            texture, {part(left, width), part(top, height), part(left + tile_width, width), part(top + tile_height, height)}};
    }
};

struct {
    sheet ground, glyphs, bars[number_of_bars];
    std::vector<int32_t> ground_identifiers; // of the tiles; NONE: free
    int32_t next_ground_tile, last_ground_tile;
    uint16_t ground_texels[ground_tile_side * ground_tile_side];
    std::vector<uint16_t> glyph_texels;
    rectangle filled_parts[number_of_bars]; // of their sheets
    bool has_bar_images;
} tiles;

platform::area get_ground_tile_area(int32_t tile)
{
    const int32_t left = tile % ground_tiles_per_row * ground_tile_side, top = tile / ground_tiles_per_row * ground_tile_side;
    return {left, top, left + ground_tile_side, top + ground_tile_side};
}

int32_t fill_next_ground_tile(uint16_t identifier)
{
    const int32_t tile = tiles.next_ground_tile;
    tiles.next_ground_tile = (tile + 1) % static_cast<int32_t>(tiles.ground_identifiers.size());
    tiles.ground_identifiers[static_cast<size_t>(tile)] = identifier;
    fill_hardware_landscape_tile(identifier, tiles.ground_texels);
    platform::write_gpu_texture(tiles.ground.texture, get_ground_tile_area(tile), tiles.ground_texels, 2 * ground_tile_side);
    ++count_hardware_work().tile_fills;
    return tile;
}

void upload_glyphs(const bitmap &image)
{
    constexpr platform::area whole = {0, 0, glyph_texture_side, glyph_texture_side};
    ++count_hardware_work().other_uploads;
    if (tiles.glyphs.format == gpu_format::alpha)
        return platform::write_gpu_texture(tiles.glyphs.texture, whole, image.pixels, image.bytes_per_row);
    tiles.glyph_texels.resize(glyph_texture_side * glyph_texture_side);
    std::transform(image.pixels, image.pixels + tiles.glyph_texels.size(), tiles.glyph_texels.begin(),
        [](uint8_t value) { return static_cast<uint16_t>((value >> 4) * 0x1111); });
    platform::write_gpu_texture(tiles.glyphs.texture, whole, tiles.glyph_texels.data(), 2 * glyph_texture_side);
}

void write_bar_into_frame(interface_bar bar, const bitmap &image)
{
    rectangle area;
    if (!get_bar_rectangle(bar, area) || image.width < rect_width(area) || image.height < rect_height(area))
        return;
    platform::write_gpu_pixels(
        {area.left, area.top, area.right, area.bottom}, reinterpret_cast<const uint16_t *>(image.pixels), image.bytes_per_row);
}

void draw_bar(interface_bar bar)
{
    rectangle area;
    if (!get_bar_rectangle(bar, area))
        return;
    const bitmap place = {
        .width = rect_width(area), .height = rect_height(area), .screen_left = area.left, .screen_top = area.top};
    const rectangle &filled = tiles.filled_parts[bar];
    const interface_tile tile = tiles.bars[bar].get_tile(0, 0, filled.right, filled.bottom);
    platform::set_gpu_state(get_drawing_state(bar_drawing, place, tile.texture));
    draw_quad(place, filled, opaque_white, tile.area);
}

} // namespace

uint32_t initialize_interface_tiles(const interface_tile_layout &layout)
{
    uint32_t size = 0;
    const auto make_sheet = [&size](sheet &made, int32_t width, int32_t height, gpu_format format) {
        made = {platform::new_gpu_texture(width, height, format), width, height, format};
        size += static_cast<uint32_t>(width * height * get_texel_bytes(format));
        return made.texture != 0;
    };
    if (!platform::open_gpu_frame(screen.width, screen.height) ||
        !make_sheet(tiles.ground, ground_tiles_per_row * ground_tile_side,
            get_ground_tile_area(layout.ground_tile_count - 1).bottom, layout.ground_format) ||
        !make_sheet(tiles.glyphs, glyph_texture_side, glyph_texture_side, layout.glyph_format))
        return 0;
    for (const interface_bar bar : {top_bar, bottom_bar})
        if (layout.has_bars && !make_sheet(tiles.bars[bar], screen.width, bar_heights[bar], gpu_format::rgb_565))
            return 0;
    tiles.ground_identifiers.assign(static_cast<size_t>(layout.ground_tile_count), NONE);
    return create_glyph_cache(get_interface_font(high_resolution_font)) ? size : 0;
}

void dispose_interface_tiles()
{
    dispose_glyph_cache();
    tiles = {};
}

void forget_ground_tiles()
{
    std::ranges::fill(tiles.ground_identifiers, NONE);
    tiles.next_ground_tile = 0;
}

interface_tile get_ground_tile(uint16_t identifier)
{
    const std::vector<int32_t> &identifiers = tiles.ground_identifiers;
    if (identifiers[static_cast<size_t>(tiles.last_ground_tile)] != identifier) {
        const auto found = std::ranges::find(identifiers, identifier);
        tiles.last_ground_tile =
            found != identifiers.end() ? static_cast<int32_t>(found - identifiers.begin()) : fill_next_ground_tile(identifier);
    }
    const platform::area place = get_ground_tile_area(tiles.last_ground_tile);
    return tiles.ground.get_tile(place.left, place.top, ground_tile_side, ground_tile_side);
}

interface_tile get_glyph_tile(const font_character &character, const rectangle &part)
{
    int16_t x, y;
    get_cached_glyph_position(character, x, y); // may add it
    if (const bitmap *changed = get_changed_glyph_cache_bitmap())
        upload_glyphs(*changed);
    return tiles.glyphs.get_tile(x + part.left, y + part.top, rect_width(part), rect_height(part));
}

bool upload_bar_image(interface_bar bar, const bitmap &image)
{
    const back_end *device = get_running_back_end();
    if (!device)
        return false;
    ++count_hardware_work().bar_uploads;
    if (device->writes_bars) {
        write_bar_into_frame(bar, image);
        return true;
    }
    // Its size comes from a tag.
    const rectangle filled = {0, 0, std::min(image.height, bar_heights[bar]), std::min(image.width, screen.width)};
    platform::write_gpu_texture(
        tiles.bars[bar].texture, {0, 0, filled.right, filled.bottom}, image.pixels, image.bytes_per_row);
    tiles.filled_parts[bar] = filled;
    return false;
}

void forget_bar_images() { tiles.has_bar_images = false; }

void draw_bars()
{
    for (const interface_bar bar : {top_bar, bottom_bar}) {
        if (const bitmap *image = tiles.has_bar_images ? nullptr : render_bar_image(bar))
            upload_bar_image(bar, *image);
        if (!get_running_back_end()->writes_bars)
            draw_bar(bar);
    }
    tiles.has_bar_images = true;
}

} // namespace vask
