// Which parts of the map lie under its media, in 1/8 cells.
#pragma once

#include <cstdint>
#include <span>

namespace vask {

// A list of ascending boundaries for each 1/8 row, ended by a value that is at least the map's width.
// An empty region covers nothing. False when a list has no end.
bool initialize_media_coverage(std::span<const uint16_t> region);
void dispose_media_coverage();

bool point_in_media_coverage(int32_t x, int32_t y);         // world coordinates >> 6; beside the map all is dry
std::span<const int16_t> get_media_coverage_row(int32_t y); // without the end value

} // namespace vask
