// A bitmap as a map's preview or overhead map, in a local tag file that the game loads as it is.
#pragma once

#include "tools/shared/collection_assembler.h"

namespace ambrel {

enum picture_type { pregame_picture, overhead_picture };

// Answers what is wrong with the file; null: the picture is in the builder.
const char *build_picture_collection(tools::collection_builder &builder, const std::string &bitmap_path, picture_type type);

bool write_collection(
    const tools::collection_builder &builder, const std::string &path, const std::string &name, vask::tag code);

} // namespace ambrel
