#include "editor/bitmap_import.h"

#include "editor/character_table.h"
#include "editor/prompts.h"
#include "editor/tag_commands.h"
#include "editor/tag_data.h"
#include "images/bmp_files.h"
#include "images/collection_writer.h"
#include "tag_files/local_tags.h"

#include <algorithm>

namespace vask::editor {

namespace {

constexpr struct {
    int16_t width, height;
    uint16_t flags;
} bitmap_shapes[] = {
    {128, 128, bitmap_is_handed_out | bitmap_has_transparent_index},
    {377, 190, bitmap_is_handed_out},
    {415, 120, bitmap_is_handed_out},
};

constexpr uint32_t picture_sequence_flags = 0x2;

bool read_picture(const std::string &path, bmp_picture &picture)
{
    std::vector<uint8_t> file;
    if (!read_chosen_file(path, file)) {
        show_error(path + " could not be read.");
        return false;
    }
    const bmp_fault fault = decode_bmp_file(file, picture);
    if (fault == bmp_fault::no_bitmap || fault == bmp_fault::damaged)
        show_error(path + " is not a valid bitmap file!");
    else if (fault != bmp_fault::none)
        show_error("Tesk only supports 8-bit uncompressed Windows bitmaps");
    return fault == bmp_fault::none;
}

// Its top left corner; what the picture doesn't reach is colour 0.
owned_bitmap cut_picture(const bmp_picture &picture, bitmap_kind kind)
{
    const auto [width, height, flags] = bitmap_shapes[kind];
    owned_bitmap image = new_bitmap(width, height, width, pixel_format_8_bit, flags);
    for (int32_t y = 0; y < std::min<int32_t>(height, picture.height); ++y)
        std::copy_n(&picture.pixels[static_cast<size_t>(y) * picture.width], std::min<int32_t>(width, picture.width),
            get_bitmap_row(image, y));
    return image;
}

referenced_data make_sequence(const char *name, int16_t frame_count)
{
    collection_sequence sequence;
    sequence.header = {.flags = picture_sequence_flags, .scale = 0, .view_count = frame_count, .frame_count = frame_count};
    sequence.frames.resize(frame_count);
    sequence.instances.resize(frame_count);
    return {name, encode_sequence(sequence)};
}

std::vector<uint8_t> encode_bitmap_collection(bitmap_kind kind, const bitmap &image, const color_table &colors)
{
    std::vector<referenced_data> sequences = {make_sequence("fire upon the deep", 1)};
    if (kind == netmap_preview_bitmap)
        sequences.insert(sequences.begin(), make_sequence("before the preview", 0));
    const bitmap_instance instances[] = {
        {.origin_x = static_cast<int16_t>(image.width / 2), .origin_y = static_cast<int16_t>(image.height / 2), .bitmap = 0}};
    const shadow_map shadows[] = {{.bitmap = 0}};
    const referenced_data picture = {"excession", encode_bitmap(image), image.width, image.height};

    collection_writer writer;
    collection_definition definition;
    definition.color_tables = writer.write_color_tables({&colors, 1});
    definition.hue_changes = writer.start_section(0, sizeof(hue_change));
    definition.instances = writer.write_records(instances, bitmap_instance_order);

    // The shadow lies between the sequences' references and their data.
    definition.sequences = writer.start_section(sequences.size(), sizeof(stored_reference));
    size_t offset = writer.get_offset() + definition.sequences.size + sizeof(shadows);
    for (const referenced_data &sequence : sequences) {
        writer.write_record(sequence.make_reference(static_cast<int32_t>(offset)), sequence_reference_order);
        offset += sequence.bytes.size();
    }
    definition.shadow_maps = writer.write_records(shadows, shadow_map_order);
    for (const referenced_data &sequence : sequences)
        writer.write_bytes(sequence.bytes);

    const stored_reference references[] = {picture.make_reference(writer.get_offset())};
    writer.write_bytes(picture.bytes);
    definition.bitmaps = writer.write_records(references, bitmap_reference_order);
    return writer.finish(definition);
}

// The icon is known by its code. An earlier one stays as it is until the new one is written.
tag_identifier save_icon(const std::string &name, std::span<const uint8_t> data)
{
    tag_identifier icon = find_tag(collection_group, plugin_icon_code);
    const bool is_new = get_tag_file_type(icon) != local_tag_file;
    if (is_new)
        icon = create_local_tag_with_subgroup(
            collection_group, plugin_icon_code, tag_to_string(plugin_icon_code), collection_version);
    const bool is_written =
        icon != no_tag_identifier && replace_tag_data(icon, data) && set_tag_version(icon, collection_version);
    if (is_written)
        set_tag_name(icon, name.c_str()) || set_tag_name(icon, ("icon " + name).c_str()); // a preview may have the name
    else if (is_new)
        delete_local_tag(icon);
    flush_tag_files();
    return is_written ? icon : no_tag_identifier;
}

} // namespace

tag_identifier import_map_bitmap(bitmap_kind kind)
{
    const std::string path = choose_file_to_open("Select a bitmap to import", "Bitmap Files (*.BMP *.bmp)");
    bmp_picture picture;
    if (path.empty() || !read_picture(path, picture))
        return no_tag_identifier;
    const std::string name = path.substr(path.rfind('/') + 1);
    if (kind != plugin_icon_bitmap && !confirm_tag_name(collection_group, name))
        return no_tag_identifier;
    const tag_identifier made = write_bitmap_collection(kind, get_game_text(name), cut_picture(picture, kind), picture.palette);
    if (made == no_tag_identifier)
        show_error("Error writing tag file!");
    return made;
}

tag_identifier write_bitmap_collection(
    bitmap_kind kind, const std::string &name, const bitmap &image, const color_table &colors)
{
    const std::vector<uint8_t> data = encode_bitmap_collection(kind, image, colors);
    return kind == plugin_icon_bitmap ? save_icon(name, data) : save_tag(collection_group, name, collection_version, 0, data);
}

} // namespace vask::editor
