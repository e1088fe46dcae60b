#include "starter_game/art/sprites.h"

#include "cseries/text.h"
#include "images/collections.h"

#include <algorithm>

namespace starter_game {

using namespace vask;

namespace {

void add_hue_change(collection_contents &contents, const char *name, material cloth, uint16_t flags)
{
    const color_table &palette = contents.color_tables[0];
    hsv_color middle;
    rgb_to_hsv(palette.colors[cloth * shades_per_material + shades_per_material / 2], middle);
    hue_change &change = contents.hue_changes.emplace_back();
    copy_text(change.name, name);
    change.reference_hue = middle.hue;
    change.first_hue = static_cast<uint16_t>(middle.hue - 2500);
    change.end_hue = static_cast<uint16_t>(middle.hue + 2500);
    change.minimum_saturation = 28000;
    change.flags = flags;
    build_hue_change_mask(palette, change);
}

owned_bitmap make_bitmap(const picture &drawn)
{
    owned_bitmap image =
        new_bitmap(static_cast<int16_t>(drawn.width), static_cast<int16_t>(drawn.height), 0, pixel_format_8_bit);
    std::copy(drawn.pixels.begin(), drawn.pixels.end(), image.pixels);
    return image;
}

} // namespace

collection_contents make_sprite_collection()
{
    collection_contents contents;
    contents.color_tables.push_back(make_palette());
    add_hue_change(contents, "primary", primary_cloth, hue_change_takes_primary_color);
    add_hue_change(contents, "secondary", secondary_cloth, hue_change_takes_secondary_color);
    add_soft_shadow(contents, 5, 120);
    return contents;
}

int16_t add_soft_shadow(collection_contents &contents, int32_t width, int32_t darkness)
{
    owned_bitmap soft = new_bitmap(static_cast<int16_t>(width), static_cast<int16_t>(width), 0, pixel_format_8_bit);
    for (int32_t y = 0; y < width; ++y)
        for (int32_t x = 0; x < width; ++x) {
            const int32_t dx = 2 * x + 1 - width, dy = 2 * y + 1 - width, edge = width * width;
            get_bitmap_row(soft, y)[x] = static_cast<uint8_t>(std::max(0, darkness * (edge - dx * dx - dy * dy) / edge));
        }
    constexpr int32_t texel = 64 * 1024;
    shadow_map &shadow = contents.shadow_maps.emplace_back();
    shadow.x = shadow.y = width * texel / 2;
    shadow.bitmap = add_collection_bitmap(contents, "shadow", std::move(soft));
    return static_cast<int16_t>(contents.shadow_maps.size() - 1);
}

int16_t add_texture(collection_contents &contents, const char *name, const picture &drawn)
{
    const int16_t bitmap = add_collection_bitmap(contents, name, make_bitmap(drawn));
    return add_bitmap_instance(contents, bitmap, static_cast<int16_t>(drawn.origin_x), static_cast<int16_t>(drawn.origin_y));
}

int16_t add_picture(collection_contents &contents, const char *name, const picture &drawn)
{
    const int16_t bitmap = add_collection_bitmap(contents, name, run_length_encode_bitmap(make_bitmap(drawn)));
    const int16_t instance =
        add_bitmap_instance(contents, bitmap, static_cast<int16_t>(drawn.origin_x), static_cast<int16_t>(drawn.origin_y));
    contents.instances.back().key_point_x = static_cast<int16_t>(drawn.key_point_x);
    contents.instances.back().key_point_y = static_cast<int16_t>(drawn.key_point_y);
    return instance;
}

sequence_header make_sequence_header(int32_t views, int32_t frames, int32_t ticks_per_frame, int32_t radius, int32_t height)
{
    sequence_header header;
    header.scale = collection_scale_one * world_units_per_pixel / 10 + 1; // rounded up, so that a pixel is no less
    header.view_count = static_cast<int16_t>(views);
    header.frame_count = static_cast<int16_t>(frames);
    header.ticks_per_frame = static_cast<int16_t>(ticks_per_frame);
    header.pixel_radius = radius << 16;
    header.pixel_highest_point = height << 16;
    return header;
}

} // namespace starter_game
