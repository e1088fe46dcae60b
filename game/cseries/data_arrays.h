// Fixed-capacity arrays of identified records.
//
// All that lives on a map is kept in these arrays: allocated once at start-up, cleared for each map.
// A record is named by its index and its identifier. The identifier changes whenever the slot is
// used again, so a reference that outlived its record finds nothing instead of a stranger.
//
//     data_array_of<projectile> projectiles{"projectile", 1024};
//     for (int16_t index = 0; index < projectiles.high_water_count; ++index)
//         if (projectile *it = projectiles.get(index)) ...
//
// Today's programs don't call reinitialize_data_array, iterate_data_array, compact_data_array,
// insert_data, get_data_array_globals, checksum_data_array and get_data_arrays_in_use.
#pragma once

#include "cseries/codes.h"

#include <cstdint>
#include <span>
#include <type_traits>
#include <vector>

namespace vask {

// Every record begins with its identifier: 0 is a free slot. New records get 0x8000 to 0xFFFF;
// records that came with a map keep theirs, which may be small.
struct datum {
    uint16_t identifier;
};

struct data_array {
    char name[18];
    int16_t maximum_count;
    uint32_t element_size;
    uint32_t globals_size;
    int16_t first_free_hint = 0;
    int16_t high_water_count = -1; // one past the last record in use; -1: not ready for a map
    int16_t active_count = 0;
    uint16_t next_identifier = 0x8000;
    uint8_t *elements = nullptr; // addresses stay valid until compact_data_array
    void *globals = nullptr;
};

bool allocate_data_array(data_array &array);   // at start-up
void initialize_data_array(data_array &array); // for a new map
void dispose_data_array(data_array &array);    // at a map's end; harmless when there was none
void reinitialize_data_array(data_array &array);

int16_t new_datum(data_array &array); // the lowest free slot, zeroed; NONE when full
void delete_datum(data_array &array, int16_t index);
inline datum *datum_pointer(const data_array &array, int16_t index) // in use or not
{
    return reinterpret_cast<datum *>(array.elements + static_cast<uint32_t>(index) * array.element_size);
}
inline datum *get_datum(const data_array &array, int32_t index) // null when free or out of range
{
    if (index < 0 || index >= array.high_water_count)
        return nullptr;
    datum *element = datum_pointer(array, static_cast<int16_t>(index));
    return element->identifier ? element : nullptr;
}
inline datum *get_datum_with_identifier(const data_array &array, int32_t index, uint16_t identifier)
{
    datum *element = get_datum(array, index);
    return element && element->identifier == identifier ? element : nullptr;
}
void set_datum_identifier(data_array &array, int16_t index, uint16_t identifier);

void iterate_data_array(data_array &array, void (*procedure)(int16_t index));
void recount_data_array(data_array &array);
void compact_data_array(data_array &array);
void insert_data(data_array &array, const void *records, int16_t count);
inline void *get_data_array_globals(const data_array &array) { return array.globals; }
uint32_t checksum_data_array(const data_array &array);

// All arrays of the running map, in the order in which they were made ready for it.
std::span<data_array *const> get_data_arrays_in_use();

// A data array whose records have a type.
template <class record> struct data_array_of : data_array {
    static_assert(std::is_trivially_copyable_v<record>);

    constexpr data_array_of(const char *array_name, int16_t count) : data_array{}
    {
        for (int i = 0; i < 17 && array_name[i]; ++i)
            name[i] = array_name[i];
        maximum_count = count;
        element_size = sizeof(record);
        high_water_count = -1;
        next_identifier = 0x8000;
    }

    record &operator[](int32_t index) const // known to be in range
    {
        return reinterpret_cast<record *>(elements)[index];
    }
    record *get(int32_t index) const { return reinterpret_cast<record *>(get_datum(*this, index)); }
    record *get(int32_t index, uint16_t identifier) const
    {
        return reinterpret_cast<record *>(get_datum_with_identifier(*this, index, identifier));
    }
};

// What a module keeps of its own about another's records. Whatever takes a record's slot starts afresh.
template <class value> class kept_beside {
public:
    explicit kept_beside(const data_array &array) : records(array), slots(static_cast<size_t>(array.maximum_count)) {}

    value &operator[](int32_t index)
    {
        slot &it = slots[static_cast<size_t>(index)];
        const uint16_t identifier = datum_pointer(records, static_cast<int16_t>(index))->identifier;
        if (it.identifier != identifier)
            it = {identifier, {}};
        return it.kept;
    }
    void clear() { slots.assign(slots.size(), {}); } // for a new map, where identifiers begin again

private:
    struct slot {
        uint16_t identifier;
        value kept;
    };
    const data_array &records;
    std::vector<slot> slots;
};

} // namespace vask
