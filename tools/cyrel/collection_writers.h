// Cyrel's three kinds of collection. Their tag header is the older one: the game loads them once Pelhune has converted it.
#pragma once

#include "cseries/codes.h"
#include "images/bmp_files.h"

#include <string>

namespace cyrel {

// An undamaged file of another depth than 8 bits is read too, without its pixels.
bool read_bmp_file(vask::bmp_picture &image, const std::string &path);

enum write_result { collection_written = 0, file_not_written = 1, bitmap_unsuitable = 3 };

write_result write_texture_collection(
    const std::string &path, vask::tag code, vask::bmp_picture texture, vask::bmp_picture shadow);
write_result write_preview_collection(const std::string &path, vask::tag code, const vask::bmp_picture &image);
write_result write_overhead_collection(const std::string &path, vask::tag code, const vask::bmp_picture &image);

} // namespace cyrel
