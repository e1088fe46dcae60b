// All data arrays of the running map, kept in a tag.
//
// The records are stored as they lie in memory: only the same program reads them back, with the same
// arrays in use.
//
// Today's programs call none of it.
#pragma once

#include "tag_files/tag_files.h"

#include <cstdint>

namespace vask {

bool save_data_arrays(tag_identifier tag, uint32_t offset);
bool load_data_arrays(tag_identifier tag, uint32_t offset);

} // namespace vask
