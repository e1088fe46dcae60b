// The three small pictures that are made of a BMP file, each a collection with one bitmap.
#pragma once

#include "images/collection_format.h"
#include "tag_files/plugins.h"
#include "tag_files/tag_files.h"

namespace vask::editor {

enum bitmap_kind { overhead_map_bitmap, netmap_preview_bitmap, plugin_icon_bitmap };

// Asks for the file, and names the tag after it. no_tag_identifier: nothing was made, and the user knows.
tag_identifier import_map_bitmap(bitmap_kind kind);

tag_identifier write_bitmap_collection(
    bitmap_kind kind, const std::string &name, const bitmap &image, const color_table &colors);

} // namespace vask::editor
