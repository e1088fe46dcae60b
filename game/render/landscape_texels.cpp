#include "render/landscape_texels.h"

#include "images/collections.h"
#include "render/volatile_maps.h"
#include "simulation/presentation.h"
#include "simulation/world/media_coverage.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/model_animations.h"

#include <algorithm>
#include <vector>

namespace vask {

// The landscape's pictures.

namespace {

int32_t get_landscape_collection()
{
    const mesh_header *header = get_mesh_header();
    return header ? header->landscape_collection : NONE;
}

struct landscape_texels {
    uint8_t *color, *shadow;
};

landscape_texels find_landscape_texels(int32_t x, int32_t y)
{
    const int32_t submesh = (y / submesh_texels) * loaded_mesh.submesh_width + x / submesh_texels;
    const int32_t texel = y % submesh_texels * submesh_texels + x % submesh_texels;
    return {get_landscape_texture(submesh) + texel, get_landscape_shadow_map(submesh) + texel};
}

} // namespace

uint8_t *get_landscape_texture(int32_t submesh) { return get_submesh_texture(get_landscape_collection(), 2 * submesh); }

uint8_t *get_landscape_shadow_map(int32_t submesh) { return get_submesh_texture(get_landscape_collection(), 2 * submesh + 1); }

const void *get_landscape_shading_table() { return get_collection_shading_table(get_landscape_collection(), 0, -1); }

const uint8_t *get_landscape_blend_table() { return get_collection_blend_table(get_landscape_collection()); }

uint8_t get_landscape_texel(int32_t x, int32_t y) { return *find_landscape_texels(x, y).color; }

uint8_t get_landscape_shadow_texel(int32_t x, int32_t y) { return *find_landscape_texels(x, y).shadow; }

uint8_t *find_landscape_shadow_texel(int32_t x, int32_t y)
{
    return point_is_on_mesh(x * 64, y * 64) && get_landscape_collection() != NONE ? find_landscape_texels(x, y).shadow
                                                                                  : nullptr;
}

void leave_footprint(const world_point2d &foot)
{
    uint8_t *texel = find_landscape_shadow_texel(foot.x >> 6, foot.y >> 6);
    if (texel && *texel > 80)
        *texel = static_cast<uint8_t>(*texel - 6 - (local_random() & 3));
}

void bloody_landscape_at_point(const world_point2d &point)
{
    const int32_t x = point.x >> 6, y = point.y >> 6;
    const int32_t collection = get_landscape_collection();
    const uint8_t *blood = collection == NONE ? nullptr : get_collection_blood_table(collection);
    if (blood && point_is_on_mesh(point.x, point.y) && !point_in_media_coverage(x, y)) {
        const landscape_texels texels = find_landscape_texels(x, y);
        const uint8_t bloody = blood[*texels.color];
        if (bloody != *texels.color && *texels.shadow > 40)
            *texels.shadow = static_cast<uint8_t>(*texels.shadow - 6 - (local_random() & 7));
        *texels.color = bloody;
    }
    invalidate_volatile_maps();
}

// Stains.

namespace {

struct stain_images {
    bitmap *color;
    const bitmap *shadow;
    const bitmap_instance *instance;
};

bool find_stain_images(const mesh_stain_request &request, stain_images &images)
{
    const collection_sequence *sequence = get_sequence_data(request.collection, request.sequence)
        ? get_sequence_reference(request.collection, request.sequence)
        : nullptr;
    if (!sequence || sequence->header.view_count < 1 || sequence->header.frame_count < 1)
        return false;
    const int32_t frame = request.random % sequence->header.frame_count;
    images.instance =
        get_bitmap_instance(request.collection, sequence->get_instance(frame, request.random % sequence->header.view_count));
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
            const landscape_texels texels = find_landscape_texels(map_x, map_y);
            *texels.shadow = static_cast<uint8_t>((255 - shadows[source_x]) * *texels.shadow >> 8);
            if (colors[source_x] && blend)
                *texels.color = blend[*texels.color << 8 | colors[source_x]];
        }
    }
    invalidate_volatile_maps();
}

// Shadows of model animations.

namespace {

std::vector<uint8_t> original_shadows[maximum_model_animations]; // of the ground under each

struct texel_position {
    int32_t x, y;
};

texel_position get_shadow_origin(const model_animation &it)
{
    const model_animation_definition &definition = get_definition_of(it);
    return {(it.location.x + definition.shadow_offset_x) >> 6, (it.location.y + definition.shadow_offset_y) >> 6};
}

// An area counts as seen when one of its sides is.
bool shadows_are_visible(
    const visible_cell_rows &rows, int32_t first_column, int32_t last_column, int32_t first_row, int32_t last_row)
{
    auto is_visible_row = [&](int32_t row) { return row >= rows.first_row && row < rows.end_row; };
    if (!is_visible_row(first_row) && !is_visible_row(last_row))
        return false;
    for (int32_t row = first_row; row <= last_row; ++row)
        if (cell_in_visible_region(first_column, row, rows) || cell_in_visible_region(last_column, row, rows))
            return true;
    return false;
}

} // namespace

void save_shadows_under_model_animation(int16_t index)
{
    const model_animation &it = model_animations[index];
    const model_animation_definition &definition = get_definition_of(it);
    std::vector<uint8_t> &saved = original_shadows[index];
    saved.clear();
    if (definition.shadows_size == 0)
        return;
    saved.resize(static_cast<size_t>(definition.shadow_height * definition.shadow_row_length));
    const texel_position origin = get_shadow_origin(it);
    for (int32_t row = 0; row < definition.shadow_height; ++row)
        for (int32_t column = 0; column < definition.shadow_width; ++column)
            if (const uint8_t *texel = find_landscape_shadow_texel(origin.x + column, origin.y + row))
                saved[static_cast<size_t>(row * definition.shadow_row_length + column)] = *texel;
}

void render_model_animation_shadows(const visible_cell_rows &rows)
{
    for (int16_t index = 0; index < model_animations.high_water_count; ++index) {
        const model_animation *it = model_animations.get(index);
        const std::vector<uint8_t> &saved = original_shadows[index];
        if (!it || saved.empty() || it->frame == NONE)
            continue;
        const model_animation_definition &definition = get_definition_of(*it);
        const texel_position origin = get_shadow_origin(*it);
        if (!shadows_are_visible(rows, origin.x >> 3, (origin.x + definition.shadow_width) >> 3, origin.y >> 3,
                (origin.y + definition.shadow_height) >> 3))
            continue;
        const uint8_t *shadows = model_animation_definitions.get_run_time(it->definition)->texels.data() +
            static_cast<size_t>(it->frame) * saved.size();
        for (int32_t row = 0; row < definition.shadow_height; ++row)
            for (int32_t column = 0; column < definition.shadow_width; ++column)
                if (uint8_t *texel = find_landscape_shadow_texel(origin.x + column, origin.y + row)) {
                    const size_t at = static_cast<size_t>(row * definition.shadow_row_length + column);
                    *texel = std::min(saved[at], shadows[at]);
                }
    }
}

} // namespace vask
