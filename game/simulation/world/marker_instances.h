// Records that were made from markers: they bear their markers' identifiers, by which scripts name them.
#pragma once

#include <cstdint>

namespace vask {

struct data_array;
struct marker_data;
struct marker_palette_entry;

// The record takes the marker's identifier, the marker remembers it and the entry counts it. Gives back the index, NONE too.
int16_t bind_marker_instance(data_array &records, int16_t index, marker_data &marker, marker_palette_entry &entry);

int16_t find_marker_instance(const data_array &records, uint16_t identifier); // NONE
int16_t find_marker_instances(
    const data_array &records, const uint16_t *identifiers, int16_t *indices, int16_t count); // the number found

} // namespace vask
