#include "render/volatile_maps.h"

#include "images/collections.h"
#include "interface/screen_messages.h"
#include "render/landscape.h"
#include "world/media_coverage.h"
#include "world/mesh.h"
#include "world/mesh_file.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

constexpr int32_t submesh_texels = submesh_cells * texels_per_cell;
constexpr int32_t spare_texels = volatile_map_size + 8; // filters look at neighbours
constexpr int32_t darkest_light = 64;
constexpr int32_t maximum_splat_width = 32;
constexpr int32_t light_steps = 32;

struct {
    uint8_t shadows[volatile_map_size * volatile_map_size];
    uint16_t texels[volatile_map_size * volatile_map_size + 2 * spare_texels];
    uint16_t shading[light_steps * 256];
    bool has_shading;
    int32_t first_column, first_row;
    bool is_invalid, is_rebuilt;
} maps;

// Calls visit for each run of visible cells that lies in one submesh.
template <class visitor>
void for_each_texture_piece(const visible_cell_rows &rows, visitor &&visit)
{
    const int32_t end_row = std::min((rows.end_row + 1) & ~1, loaded_mesh.rows);
    for (int32_t row = rows.first_row & ~1; row < end_row; ++row) {
        const cell_span columns = get_visible_block_columns(rows, row);
        for (int32_t column = columns.first; column < columns.end;) {
            const int32_t end = std::min<int32_t>(columns.end, (column | (submesh_cells - 1)) + 1);
            const int32_t submesh = (row / submesh_cells) * loaded_mesh.submesh_width + column / submesh_cells;
            const int32_t source = (row % submesh_cells) * texels_per_cell * submesh_texels + column % submesh_cells * texels_per_cell;
            const int32_t target = (row - maps.first_row) * texels_per_cell * volatile_map_size + (column - maps.first_column) * texels_per_cell;
            visit(submesh, source, target, (end - column) * texels_per_cell);
            column = end;
        }
    }
}

// The 32 even rows of the landscape's shading table, in the order of the texels.
void copy_shading()
{

    const loaded_collection *landscape = get_loaded_collection(get_mesh_header()->landscape_collection);
    maps.has_shading = landscape && !landscape->shading_tables.empty() && landscape->shading_tables[0].row_bytes == 512 &&
        landscape->shading_tables[0].row_count >= 2 * light_steps;
    for (int32_t step = 0; maps.has_shading && step < light_steps; ++step)
        std::memcpy(maps.shading + step * 256, landscape->shading_tables[0].pixels.data() + step * 1024, 512);
}

__attribute__((optimize("O3")))
void pack_texels(uint16_t *__restrict packed, const uint8_t *__restrict colors, const uint8_t *__restrict shadows, int32_t count)
{
    for (int32_t i = 0; i < count; ++i)
        packed[i] = static_cast<uint16_t>((shadows[i] & 0xF8) << 5 | colors[i]);
}

void stamp_splat(const shadow_splat &splat, const bitmap &image, splat_mode mode)
{
    const int32_t left = splat.x >> 6, top = splat.y >> 6;
    const int32_t first_x = std::max(0, -left), end_x = std::min<int32_t>(image.width, volatile_map_size - left);
    const int32_t first_y = std::max(0, -top), end_y = std::min<int32_t>(image.height, volatile_map_size - top);
    if (end_x - first_x >= maximum_splat_width) {
        add_screen_message(false, "### %s shadow width #%d not in [#%d,#%d]", get_collection_name(splat.collection),
            end_x - first_x, 0, maximum_splat_width);
        return;
    }

    // The weight of each value spreads to the next column and row by the parts of a texel.
    const int32_t right_part = 63 - (splat.x & 63), lower_part = 63 - (splat.y & 63);
    int32_t from_row_above[maximum_splat_width] = {};
    for (int32_t y = first_y; y < end_y; ++y) {
        const uint8_t *source = get_bitmap_row(image, y);
        uint8_t *target = maps.shadows + (top + y) * volatile_map_size + left;
        int32_t from_left = 0;
        for (int32_t x = first_x; x < end_x; ++x) {
            const int32_t value = source[x] * splat.intensity >> 16;
            const int32_t stays = value * right_part;
            const int32_t row_sum = stays + from_left;
            const int32_t stays_in_row = row_sum * lower_part;
            const int32_t amount = (stays_in_row + from_row_above[x - first_x]) >> 12;
            if (mode == splats_lighten)
                target[x] = static_cast<uint8_t>(std::min(255, target[x] + amount));
            else if (value != 0)
                target[x] = static_cast<uint8_t>(std::max(darkest_light, (255 - amount) * target[x] >> 8));
            from_left = value * 63 - stays;
            from_row_above[x - first_x] = row_sum * 63 - stays_in_row;
        }
    }
}

} // namespace

const uint16_t *get_volatile_texels() { return maps.texels + spare_texels; }
const uint16_t *get_volatile_texel_shading() { return maps.has_shading ? maps.shading : nullptr; }

void invalidate_volatile_maps() { maps.is_invalid = true; }
bool volatile_maps_rebuilt() { return maps.is_rebuilt; }

void refresh_volatile_maps(const view_data &view, const visible_cell_rows &rows)
{
    // Waves move the border of what can be seen while the camera rests.
    maps.is_rebuilt = view.flags & view_has_changed || maps.is_invalid || maps.first_column != view.first_column ||
        maps.first_row != view.first_row;
    maps.is_invalid = false;
    maps.first_column = view.first_column;
    maps.first_row = view.first_row;
    copy_shading();
    for_each_texture_piece(rows, [](int32_t submesh, int32_t source, int32_t target, int32_t width) {
        const uint8_t *shadows = get_landscape_shadow_map(submesh) + source;
        for (int32_t y = 0; y < texels_per_cell; ++y)
            std::memcpy(maps.shadows + target + y * volatile_map_size, shadows + y * submesh_texels, static_cast<size_t>(width));
    });
}

void stamp_splats_into_shadow_map(const shadow_splats &splats, splat_mode mode)
{
    for (const shadow_splat &splat : splats) {
        const bitmap *image = get_collection_bitmap(splat.collection, splat.bitmap);
        if (image && image->bits_per_pixel == 8 && !image->is_run_length())
            stamp_splat(splat, *image, mode);
    }
}

void pack_volatile_texels(const visible_cell_rows &rows)
{
    for_each_texture_piece(rows, [](int32_t submesh, int32_t source, int32_t target, int32_t width) {
        const uint8_t *colors = get_landscape_texture(submesh) + source;
        for (int32_t y = 0; y < texels_per_cell; ++y) {
            const int32_t row = target + y * volatile_map_size;
            pack_texels(maps.texels + spare_texels + row, colors + y * submesh_texels, maps.shadows + row, width);
        }
    });
}

void fill_hardware_landscape_tile(uint16_t tile, uint16_t (&texels)[64 * 64])
{
    constexpr int32_t tile_cells = 6, border = 4;
    const int32_t left = ((tile & 255) * tile_cells - maps.first_column) * texels_per_cell - 2 * border;
    const int32_t top = ((tile >> 8) * tile_cells - maps.first_row) * texels_per_cell - 2 * border;
    if (!maps.has_shading)
        return;
    for (int32_t y = border; y < 64 - border; ++y)
        for (int32_t x = border; x < 64 - border; ++x)
            if (((left + x) | (top + y)) >= 0 && left + x < volatile_map_size && top + y < volatile_map_size)
                texels[y * 64 + x] = maps.shading[get_volatile_texels()[(top + y) * volatile_map_size + left + x]];
}

// Stains.

namespace {

struct stain_images { bitmap *color; const bitmap *shadow; const bitmap_instance *instance; };

bool find_stain_images(const mesh_stain_request &request, stain_images &images)
{
    const collection_sequence *sequence = get_sequence_data(request.collection, request.sequence)
        ? get_sequence_reference(request.collection, request.sequence) : nullptr;
    if (!sequence || sequence->header.view_count < 1 || sequence->header.frame_count < 1)
        return false;
    const int32_t frame = request.random % sequence->header.frame_count;
    images.instance = get_bitmap_instance(request.collection, sequence->get_instance(frame, request.random % sequence->header.view_count));
    const shadow_map *shadow = get_shadow_map(request.collection, sequence->frames[static_cast<size_t>(frame)].shadow_map);
    if (!images.instance || !shadow)
        return false;
    images.color = get_collection_bitmap(request.collection, images.instance->bitmap);
    images.shadow = get_collection_bitmap(request.collection, shadow->bitmap);
    auto is_plain = [](const bitmap *image) { return image && image->bits_per_pixel == 8 && !image->is_run_length(); };
    if (!is_plain(images.color) || !is_plain(images.shadow))
        return false;
    if (images.color->width != images.shadow->width || images.color->height != images.shadow->height) {
        add_screen_message(false, "### %s:%s color(#%dx#%d) != shadow(#%dx#%d)", get_collection_name(request.collection),
            get_sequence_name(request.collection, request.sequence), images.color->width, images.color->height,
            images.shadow->width, images.shadow->height);
        return false;
    }
    return true;
}

void adapt_stain_colors(bitmap &image, int16_t collection)
{
    if (image.flags & bitmap_is_remapped_for_stains)
        return;
    const color_table *from = get_collection_color_table(collection);
    const color_table *to = get_collection_color_table(get_mesh_header()->landscape_collection);
    if (from && to)
        remap_bitmap(image, *from, *to);
    image.flags |= bitmap_is_remapped_for_stains;
}

} // namespace

void draw_mesh_stain(const mesh_stain_request &request)
{
    stain_images images;
    if (!loaded_mesh.cells || !find_stain_images(request, images))
        return;
    const bool is_mirrored = local_random() & 1;
    const bool is_upside_down = local_random() & 1;
    adapt_stain_colors(*images.color, request.collection);

    const uint8_t *blend = get_landscape_blend_table();
    const int32_t width = images.color->width, height = images.color->height;
    const int32_t left = request.x - images.instance->origin_x, top = request.y - images.instance->origin_y;
    for (int32_t y = 0; y < height; ++y) {
        const int32_t map_y = top + y, source_y = is_upside_down ? height - 1 - y : y;
        if (map_y < 0 || map_y >= loaded_mesh.rows * texels_per_cell)
            continue;
        const uint8_t *colors = get_bitmap_row(*images.color, source_y), *shadows = get_bitmap_row(*images.shadow, source_y);
        const std::span<const int16_t> coverage = get_media_coverage_row(map_y);
        for (int32_t x = 0; x < width; ++x) {
            const int32_t map_x = left + x, source_x = is_mirrored ? width - 1 - x : x;
            if (map_x < 0 || map_x >= loaded_mesh.columns * texels_per_cell)
                continue;
            const auto boundaries = std::upper_bound(coverage.begin(), coverage.end(), map_x) - coverage.begin();
            if (boundaries & 1)
                continue; // in the media
            const int32_t submesh = (map_y / submesh_texels) * loaded_mesh.submesh_width + map_x / submesh_texels;
            const int32_t texel = map_y % submesh_texels * submesh_texels + map_x % submesh_texels;
            uint8_t &shadow = get_landscape_shadow_map(submesh)[texel];
            shadow = static_cast<uint8_t>((255 - shadows[source_x]) * shadow >> 8);
            uint8_t &color = get_landscape_texture(submesh)[texel];
            if (colors[source_x] && blend)
                color = blend[color << 8 | colors[source_x]];
        }
    }
    invalidate_volatile_maps();
}

} // namespace vask
