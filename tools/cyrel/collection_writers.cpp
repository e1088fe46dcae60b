#include "tools/cyrel/collection_writers.h"

#include "cseries/text.h"
#include "cseries/unicode.h"
#include "platform/system_files.h"
#include "tools/cyrel/texture_colors.h"
#include "tools/shared/collection_assembler.h"

#include <algorithm>
#include <new>

using namespace vask;
using namespace tools;

namespace cyrel {

namespace {

struct old_tag_header { // stored
    char name[32];
    tag group, subgroup;
    int32_t version;
    uint16_t unused_44, flags;
    int32_t data_offset, data_size;
    uint32_t user_data;
    tag signature;
};
static_assert(sizeof(old_tag_header) == 64 && offsetof(old_tag_header, flags) == 46);
constexpr int16_t old_tag_header_codes[] = {
    _begin_bs_array, 1, 32, _4byte, _4byte, _4byte, _2byte, _2byte, _4byte, _4byte, _4byte, _4byte, _end_bs_array};

struct collection_kind {
    int32_t version;
    uint16_t header_flags;
};
constexpr collection_kind texture_kind = {3, 0x2002}, picture_kind = {4, 0x0002};

constexpr int32_t tile_side = 256, largest_overhead_side = 512;
constexpr uint16_t texture_tile_flags = 0x04A1, shadow_tile_flags = 0x0421;

write_result write_old_tag(const std::string &path, tag code, collection_kind kind, const std::vector<uint8_t> &data)
{
    old_tag_header header = {{}, collection_group, code, kind.version, 0, kind.header_flags, sizeof(header),
        static_cast<int32_t>(data.size()), 0, "vask"_tag};
    const std::string file_name = path.substr(path.rfind('/') + 1);
    copy_text(header.name, read_shown_text(file_name).value_or(file_name).c_str());
    byte_swap_data("old tag header", &header, sizeof(header), 1, old_tag_header_codes);
    return write_tag_file(path, &header, data) ? collection_written : file_not_written;
}

void mirror_bmp_rows(bmp_picture &image)
{
    for (auto row = image.pixels.begin(); row != image.pixels.end(); row += image.width)
        std::reverse(row, row + image.width);
}

std::vector<uint8_t> copy_bmp_rect(const bmp_picture &image, int32_t x, int32_t y, int32_t width, int32_t height)
{
    std::vector<uint8_t> pixels;
    for (int64_t row = y; row < y + height; ++row)
        std::copy_n(image.pixels.begin() + row * image.width + x, width, std::back_inserter(pixels));
    return pixels;
}

referenced_data cut_tile(const bmp_picture &image, int32_t x, int32_t y, uint16_t flags)
{
    bitmap_header header = make_bitmap_header(tile_side, tile_side, flags);
    add_texture_size(header);
    header.log2_width = header.log2_height = header.texture_log2_width;
    return {"color map section (cyrel)", encode_plain_bitmap(header, copy_bmp_rect(image, x, y, tile_side, tile_side))};
}

write_result write_picture(const std::string &path, tag code, const bmp_picture &image, const picture_layout &layout)
{
    collection_builder builder{.flags = collection_holds_overhead_map, .places_empty_sections = false};
    add_picture(builder, image, layout);
    return write_old_tag(path, code, picture_kind, assemble_collection(builder));
}

} // namespace

bool read_bmp_file(bmp_picture &image, const std::string &path)
try {
    std::string content;
    if (!platform::read_whole_system_file(path, content))
        return false;
    const bmp_fault fault = decode_bmp_file({reinterpret_cast<const uint8_t *>(content.data()), content.size()}, image);
    const bool is_whole = fault == bmp_fault::none || fault == bmp_fault::other_planes;
    return fault == bmp_fault::other_depth || (is_whole && image.stated_color_count <= maximum_colors);
} catch (const std::bad_alloc &) {
    return false;
}

write_result write_texture_collection(const std::string &path, tag code, bmp_picture texture, bmp_picture shadow)
{
    const palette_histogram histogram = count_palette_use(texture);
    if (texture.pixels.empty() || shadow.pixels.empty() || texture.width % tile_side || texture.height % tile_side ||
        shadow.width != texture.width || shadow.height != texture.height || !has_room_for_blood(histogram))
        return bitmap_unsuitable;
    mirror_bmp_rows(texture);
    mirror_bmp_rows(shadow);
    std::vector<referenced_data> tiles;
    for (int32_t y = 0; y < texture.height; y += tile_side)
        for (int32_t x = 0; x < texture.width; x += tile_side) {
            tiles.push_back(cut_tile(texture, x, y, texture_tile_flags));
            tiles.push_back(cut_tile(shadow, x, y, shadow_tile_flags));
        }

    // The blends are those of the palette as it was before the shades of blood came into it.
    const std::vector<uint8_t> blend_table = build_blend_table(texture.palette);
    const std::vector<uint8_t> blood_table = build_blood_colors(texture.palette, histogram);
    collection_writer writer;
    collection_definition definition{.flags = collection_holds_terrain};
    definition.color_tables = writer.write_color_tables({&texture.palette, 1});
    definition.blend_table = writer.write_color_map(blend_table);
    definition.blood_table = writer.write_color_map(blood_table);
    definition.bitmaps = writer.write_referenced(tiles, bitmap_reference_order);
    return write_old_tag(path, code, texture_kind, writer.finish(definition));
}

write_result write_preview_collection(const std::string &path, tag code, const bmp_picture &image)
{
    if (image.pixels.empty() || image.width != preview_width || image.height != preview_height)
        return bitmap_unsuitable;
    bitmap_header header = make_bitmap_header(image.width, image.height, 0);
    add_texture_size(header);
    return write_picture(path, code, image, {"preview image (cyrel)", "preview sequence (cyrel)", 2, header, NONE, 0});
}

write_result write_overhead_collection(const std::string &path, tag code, const bmp_picture &image)
{
    if (image.pixels.empty() || std::max(image.width, image.height) > largest_overhead_side)
        return bitmap_unsuitable;
    const bitmap_header header = make_bitmap_header(image.width, image.height, 0);
    return write_picture(path, code, image, {"overhead image (cyrel)", "overhead sequence (cyrel)", 1, header, NONE, 0});
}

} // namespace cyrel
