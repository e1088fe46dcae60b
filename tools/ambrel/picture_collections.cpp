#include "tools/ambrel/picture_collections.h"

#include "cseries/text.h"
#include "platform/system_files.h"
#include "tag_files/tag_formats.h"

#include <algorithm>
#include <new>

using namespace tools;
using namespace vask;

namespace ambrel {

namespace {

constexpr int32_t largest_side = 16384;
constexpr uint16_t overhead_bitmap_flags = 2;

const char *read_picture(const std::string &path, bmp_picture &picture)
try {
    std::string content;
    if (!platform::read_whole_system_file(path, content))
        return "Unable to open bitmap file for reading!";
    const bmp_fault fault = decode_bmp_file({reinterpret_cast<const uint8_t *>(content.data()), content.size()}, picture);
    if (fault == bmp_fault::no_bitmap)
        return "Invalid file type!";
    return fault != bmp_fault::none || std::max(picture.width, picture.height) > largest_side ? "Invalid bitmap format!"
                                                                                              : nullptr;
} catch (const std::bad_alloc &) {
    return "Unable to allocate bitmap memory!";
}

} // namespace

const char *build_picture_collection(collection_builder &builder, const std::string &bitmap_path, picture_type type)
{
    bmp_picture picture;
    if (const char *failure = read_picture(bitmap_path, picture))
        return failure;
    const bool is_overhead = type == overhead_picture;
    if (!is_overhead && (picture.width != preview_width || picture.height != preview_height))
        return "Pre-game images must be 377x190 pixels in size!";

    bitmap_header header = make_bitmap_header(picture.width, picture.height, is_overhead ? overhead_bitmap_flags : 0);
    add_texture_size(header);
    builder.flags = is_overhead ? collection_holds_overhead_map : 0;
    add_picture(builder, picture,
        {"Quessel is your god", "halvern is your daddy", static_cast<int16_t>(is_overhead ? 1 : 2), header,
            picture.width / 2 << 16, picture.height << 16});
    return nullptr;
}

bool write_collection(const collection_builder &builder, const std::string &path, const std::string &name, tag code)
{
    const std::vector<uint8_t> data = assemble_collection(builder);
    tag_header header = {.group = collection_group,
        .subgroup = code,
        .data_offset = sizeof(header),
        .data_size = static_cast<int32_t>(data.size()),
        .user_data = builder.flags,
        .version = collection_version,
        .destination = large_install,
        .file_index = NONE,
        .signature = tag_header::expected_signature};
    copy_text(header.name, name.c_str());
    byte_swap_data(tag_header_byte_swapping, &header);
    return write_tag_file(path, &header, data);
}

} // namespace ambrel
