// Collections as the two builders lay them out, and the one that shows a single picture.
#pragma once

#include "images/bmp_files.h"
#include "images/collection_writer.h"

#include <string_view>

namespace tools {

struct collection_builder {
    uint32_t first_flags = 0, flags = 0;
    bool places_empty_sections = true; // else they are all zero
    std::vector<vask::color_table> color_tables;
    std::vector<vask::hue_change> hue_changes;
    std::vector<vask::bitmap_instance> instances;
    std::vector<vask::referenced_data> sequences;
    std::vector<vask::shadow_map> shadow_maps;
    std::vector<vask::referenced_data> bitmaps;
};

void add_collection_sequence(collection_builder &builder, const char *name, const vask::collection_sequence &sequence);
void add_collection_bitmap(
    collection_builder &builder, const char *name, const vask::bitmap_header &header, std::span<const uint8_t> pixels);
std::vector<uint8_t> assemble_collection(const collection_builder &builder); // the tag's data

std::vector<uint8_t> encode_plain_bitmap(const vask::bitmap_header &header, std::span<const uint8_t> pixels);
vask::bitmap_header make_bitmap_header(int32_t width, int32_t height, uint16_t flags); // of 8 bits
void add_texture_size(vask::bitmap_header &header);                                    // sides up to 16384

// A preview or an overhead map.
constexpr int32_t preview_width = 377, preview_height = 190;
constexpr uint32_t collection_holds_overhead_map = 0x20;
struct picture_layout {
    const char *bitmap_name, *sequence_name;
    int16_t sequence_count; // the game shows a preview's second
    vask::bitmap_header header;
    vask::fixed pixel_radius, pixel_height;
};
void add_picture(collection_builder &builder, const vask::bmp_picture &picture, const picture_layout &layout);

vask::tag get_typed_tag(std::string_view code); // of four bytes

// A header in file order and the tag's data. The file is complete or as it was.
bool write_tag_file(const std::string &path, const void *header, std::span<const uint8_t> data);

} // namespace tools
