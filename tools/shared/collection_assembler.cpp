#include "tools/shared/collection_assembler.h"

#include "platform/system_files.h"
#include "tag_files/tag_formats.h"

#include <algorithm>
#include <bit>

using namespace vask;

namespace tools {

namespace {

constexpr uint32_t picture_sequence_flags = 2;
constexpr int16_t picture_ticks = 4;

int16_t texture_size_exponent(int16_t size)
{
    return static_cast<int16_t>(std::max<int>(1, std::bit_width(static_cast<uint16_t>(size - 1))));
}

int16_t power_of_two(int16_t exponent) { return static_cast<int16_t>(1 << exponent); }

} // namespace

void add_collection_sequence(collection_builder &builder, const char *name, const collection_sequence &sequence)
{
    builder.sequences.push_back({name, encode_sequence(sequence)});
}

void add_collection_bitmap(
    collection_builder &builder, const char *name, const bitmap_header &header, std::span<const uint8_t> pixels)
{
    builder.bitmaps.push_back({name, encode_plain_bitmap(header, pixels), header.width, header.height});
}

std::vector<uint8_t> assemble_collection(const collection_builder &builder)
{
    collection_writer writer;
    collection_definition definition{builder.first_flags, builder.flags};
    const auto place = [&](const collection_section &section) {
        return section.count > 0 || builder.places_empty_sections ? section : collection_section{};
    };
    definition.color_tables = place(writer.write_color_tables(builder.color_tables));
    definition.hue_changes = place(writer.write_records(builder.hue_changes, hue_change_order));
    definition.instances = place(writer.write_records(builder.instances, bitmap_instance_order));
    definition.sequences = place(writer.write_referenced(builder.sequences, sequence_reference_order));
    definition.shadow_maps = place(writer.write_records(builder.shadow_maps, shadow_map_order));
    definition.bitmaps = place(writer.write_referenced(builder.bitmaps, bitmap_reference_order));
    return writer.finish(definition);
}

std::vector<uint8_t> encode_plain_bitmap(const bitmap_header &header, std::span<const uint8_t> pixels)
{
    collection_writer writer;
    writer.write_record(header, bitmap_header_order);
    writer.block.resize(static_cast<size_t>(get_bitmap_header_size(header.height, header.flags)));
    writer.write_bytes(pixels);
    return std::move(writer.block);
}

bitmap_header make_bitmap_header(int32_t width, int32_t height, uint16_t flags)
{
    return {static_cast<int16_t>(width), static_cast<int16_t>(height), static_cast<int16_t>(width), flags, 8};
}

void add_texture_size(bitmap_header &header)
{
    header.texture_log2_width = texture_size_exponent(header.width);
    header.texture_log2_height = texture_size_exponent(header.height);
    header.texture_width = power_of_two(header.texture_log2_width);
    header.texture_height = power_of_two(header.texture_log2_height);
}

void add_picture(collection_builder &builder, const bmp_picture &picture, const picture_layout &layout)
{
    builder.color_tables.push_back(picture.palette);
    add_collection_bitmap(builder, layout.bitmap_name, layout.header, picture.pixels);
    const sequence_header header = {.flags = picture_sequence_flags,
        .view_count = 1,
        .frame_count = 1,
        .ticks_per_frame = picture_ticks,
        .action_ticks = picture_ticks,
        .pixel_radius = layout.pixel_radius,
        .pixel_highest_point = layout.pixel_height};
    for (int16_t index = 0; index < layout.sequence_count; ++index) {
        builder.instances.push_back({.flags = instance_is_streak,
            .unused = {0, NONE},
            .origin_x = static_cast<int16_t>(picture.width / 2),
            .origin_y = static_cast<int16_t>(picture.height - 1),
            .bitmap = 0});
        add_collection_sequence(builder, layout.sequence_name, {.header = header, .frames = {{}}, .instances = {index}});
        builder.shadow_maps.emplace_back();
    }
}

tag get_typed_tag(std::string_view code) { return read_big_endian_32(code.data()); }

bool write_tag_file(const std::string &path, const void *header, std::span<const uint8_t> data)
{
    std::string content(static_cast<const char *>(header), sizeof(tag_header));
    return platform::write_system_file(path, content.append(data.begin(), data.end()));
}

} // namespace tools
