#include "simulation/world/marker_instances.h"

#include "cseries/data_arrays.h"
#include "simulation/world/markers.h"

namespace vask {

int16_t bind_marker_instance(data_array &records, int16_t index, marker_data &marker, marker_palette_entry &entry)
{
    if (index == NONE)
        return NONE;
    set_datum_identifier(records, index, marker.identifier);
    marker.instance = index;
    marker.instance_identifier = get_datum(records, index)->identifier;
    ++entry.instance_count;
    return index;
}

int16_t find_marker_instance(const data_array &records, uint16_t identifier)
{
    for (int16_t index = 0; index < records.high_water_count; ++index)
        if (get_datum_with_identifier(records, index, identifier))
            return index;
    return NONE;
}

int16_t find_marker_instances(const data_array &records, const uint16_t *identifiers, int16_t *indices, int16_t count)
{
    int16_t found = 0;
    for (int16_t i = 0; i < count; ++i)
        if (const int16_t index = find_marker_instance(records, identifiers[i]); index != NONE)
            indices[found++] = index;
    return found;
}

} // namespace vask
