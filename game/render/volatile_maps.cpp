#include "render/volatile_maps.h"

#include "images/collections.h"
#include "render/landscape.h"
#include "render/landscape_texels.h"
#include "simulation/presentation.h"
#include "simulation/world/mesh.h"
#include "simulation/world/mesh_file.h"

#include <algorithm>
#include <cstring>

#if defined(__x86_64__)
#include <emmintrin.h>
#endif

namespace vask {

namespace {

constexpr int32_t spare_texels = volatile_map_size + 8; // filters look at neighbours
constexpr int32_t darkest_light = 64;
constexpr int32_t maximum_splat_width = 32;
constexpr int32_t light_steps = 32;

struct {
    uint8_t shadows[volatile_map_size * volatile_map_size + 8]; // eight are read and written at once
    uint16_t texels[volatile_map_size * volatile_map_size + 2 * spare_texels];
    uint16_t shading[light_steps * 256];
    bool has_shading;
    int32_t first_column, first_row;
    bool is_invalid, is_rebuilt;
} maps;

// Calls visit for each run of visible cells that lies in one submesh.
template <class visitor> void for_each_texture_piece(const visible_cell_rows &rows, visitor &&visit)
{
    const int32_t end_row = std::min((rows.end_row + 1) & ~1, loaded_mesh.rows);
    for (int32_t row = rows.first_row & ~1; row < end_row; ++row) {
        const cell_span columns = get_visible_block_columns(rows, row);
        for (int32_t column = columns.first; column < columns.end;) {
            const int32_t end = std::min<int32_t>(columns.end, (column | (submesh_cells - 1)) + 1);
            const int32_t submesh = (row / submesh_cells) * loaded_mesh.submesh_width + column / submesh_cells;
            const int32_t source =
                (row % submesh_cells) * texels_per_cell * submesh_texels + column % submesh_cells * texels_per_cell;
            const int32_t target =
                (row - maps.first_row) * texels_per_cell * volatile_map_size + (column - maps.first_column) * texels_per_cell;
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

__attribute__((optimize("O3"))) void pack_texels(
    uint16_t *__restrict packed, const uint8_t *__restrict colors, const uint8_t *__restrict shadows, int32_t count)
{
    for (int32_t i = 0; i < count; ++i)
        packed[i] = static_cast<uint16_t>((shadows[i] & 0xF8) << 5 | colors[i]);
}

// The part of a splat's picture that lies on the map. The weight of each value spreads to the next column
// and row by the parts of a texel.
struct placed_splat {
    const bitmap &image;
    int32_t left, top, first_x, end_x, first_y, end_y;
    uint16_t intensity;
    int32_t right_part, lower_part; // of 63: what stays

    const uint8_t *get_source(int32_t y) const { return get_bitmap_row(image, y) + first_x; }
    uint8_t *get_target(int32_t y) const { return maps.shadows + (top + y) * volatile_map_size + left + first_x; }
};

#if defined(__x86_64__)

// Eight texels a step: burning grass and crowds cast hundreds of small splats.
void stamp_rows(const placed_splat &it, splat_mode mode)
{
    const __m128i zero = _mm_setzero_si128(), intensity = _mm_set1_epi16(static_cast<int16_t>(it.intensity));
    const __m128i stays = _mm_set1_epi16(static_cast<int16_t>(it.right_part)),
                  moves = _mm_set1_epi16(static_cast<int16_t>(63 - it.right_part));
    const __m128i row_parts = _mm_set1_epi32((63 - it.lower_part) << 16 | it.lower_part);
    const uint8_t *const image_end = get_bitmap_row(it.image, it.image.height - 1) + it.image.width;
    const int32_t width = it.end_x - it.first_x;
    __m128i row_above[maximum_splat_width / 8] = {};
    for (int32_t y = it.first_y; y < it.end_y; ++y) {
        const uint8_t *source = it.get_source(y);
        uint8_t *target = it.get_target(y);
        __m128i last_values = zero;
        for (int32_t x = 0; x < width; x += 8) {
            uint64_t texels = 0;
            if (const int64_t there = image_end - (source + x); there >= 8)
                std::memcpy(&texels, source + x, 8);
            else
                std::memcpy(&texels, source + x, static_cast<size_t>(there));
            const uint64_t used = ~uint64_t{0} >> 8 * std::max(x + 8 - width, 0);
            const __m128i values =
                _mm_mulhi_epu16(_mm_unpacklo_epi8(_mm_cvtsi64_si128(static_cast<int64_t>(texels & used)), zero), intensity);
            const __m128i from_left = _mm_or_si128(_mm_slli_si128(values, 2), _mm_srli_si128(last_values, 14));
            last_values = values;
            const __m128i row = _mm_add_epi16(_mm_mullo_epi16(values, stays), _mm_mullo_epi16(from_left, moves)),
                          above = row_above[x / 8];
            row_above[x / 8] = row;
            const __m128i amounts =
                _mm_packs_epi32(_mm_srli_epi32(_mm_madd_epi16(_mm_unpacklo_epi16(row, above), row_parts), 12),
                    _mm_srli_epi32(_mm_madd_epi16(_mm_unpackhi_epi16(row, above), row_parts), 12));

            const __m128i old = _mm_loadl_epi64(reinterpret_cast<const __m128i *>(target + x));
            __m128i lit;
            if (mode == splats_lighten) {
                lit = _mm_adds_epu8(
                    old, _mm_and_si128(_mm_packus_epi16(amounts, zero), _mm_cvtsi64_si128(static_cast<int64_t>(used))));
            } else {
                const __m128i left_over =
                    _mm_mullo_epi16(_mm_sub_epi16(_mm_set1_epi16(255), amounts), _mm_unpacklo_epi8(old, zero));
                const __m128i dark =
                    _mm_packus_epi16(_mm_max_epi16(_mm_srli_epi16(left_over, 8), _mm_set1_epi16(darkest_light)), zero);
                const __m128i is_empty = _mm_packs_epi16(_mm_cmpeq_epi16(values, zero), zero);
                lit = _mm_or_si128(_mm_and_si128(is_empty, old), _mm_andnot_si128(is_empty, dark));
            }
            _mm_storel_epi64(reinterpret_cast<__m128i *>(target + x), lit);
        }
    }
}

#else

void stamp_rows(const placed_splat &it, splat_mode mode)
{
    int32_t row_above[maximum_splat_width] = {};
    for (int32_t y = it.first_y; y < it.end_y; ++y) {
        const uint8_t *source = it.get_source(y);
        uint8_t *target = it.get_target(y);
        int32_t last_value = 0;
        for (int32_t x = 0; x < it.end_x - it.first_x; ++x) {
            const int32_t value = source[x] * it.intensity >> 16;
            const int32_t row = value * it.right_part + last_value * (63 - it.right_part);
            const int32_t amount = (row * it.lower_part + row_above[x] * (63 - it.lower_part)) >> 12;
            if (mode == splats_lighten)
                target[x] = static_cast<uint8_t>(std::min(255, target[x] + amount));
            else if (value != 0)
                target[x] = static_cast<uint8_t>(std::max(darkest_light, (255 - amount) * target[x] >> 8));
            last_value = value;
            row_above[x] = row;
        }
    }
}

#endif

void stamp_splat(const shadow_splat &splat, const bitmap &image, splat_mode mode)
{
    const int32_t left = splat.x >> 6, top = splat.y >> 6;
    const placed_splat placed = {image, left, top, std::max(0, -left), std::min<int32_t>(image.width, volatile_map_size - left),
        std::max(0, -top), std::min<int32_t>(image.height, volatile_map_size - top), splat.intensity, 63 - (splat.x & 63),
        63 - (splat.y & 63)};
    const int32_t width = placed.end_x - placed.first_x;
    if (width >= maximum_splat_width)
        add_screen_message(false, "### %s shadow width #%d not in [#%d,#%d]", get_collection_name(splat.collection), width, 0,
            maximum_splat_width);
    else if (width > 0 && placed.first_y < placed.end_y)
        stamp_rows(placed, mode);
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
            std::memcpy(
                maps.shadows + target + y * volatile_map_size, shadows + y * submesh_texels, static_cast<size_t>(width));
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
    constexpr int32_t border = 4;
    auto get_first_texel = [](int32_t number, int32_t first_cell) {
        const int32_t first_tile = first_cell / hardware_tile_cells;
        return ((first_tile + ((number - first_tile) & 255)) * hardware_tile_cells - first_cell) * texels_per_cell - 2 * border;
    };
    const int32_t left = get_first_texel(tile & 255, maps.first_column), top = get_first_texel(tile >> 8, maps.first_row);
    if (!maps.has_shading)
        return;
    for (int32_t y = border; y < 64 - border; ++y)
        for (int32_t x = border; x < 64 - border; ++x)
            if (((left + x) | (top + y)) >= 0 && left + x < volatile_map_size && top + y < volatile_map_size)
                texels[y * 64 + x] = maps.shading[get_volatile_texels()[(top + y) * volatile_map_size + left + x]];
}

} // namespace vask
