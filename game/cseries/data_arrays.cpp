#include "cseries/data_arrays.h"

#include "cseries/checksums.h"
#include "cseries/errors.h"
#include "cseries/memory.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace vask {

namespace {

constexpr uint16_t first_identifier = 0x8000;
constexpr int16_t unusable = -1;

std::vector<data_array *> arrays_in_use;

size_t get_storage_size(const data_array &array) { return static_cast<size_t>(array.maximum_count) * array.element_size; }

bool is_in_use(const data_array &array, int32_t index)
{
    return datum_pointer(array, static_cast<int16_t>(index))->identifier != 0;
}

void lower_high_water_count(data_array &array)
{
    while (array.high_water_count > 0 && !is_in_use(array, array.high_water_count - 1))
        --array.high_water_count;
}

} // namespace

bool allocate_data_array(data_array &array)
{
    arrays_in_use.clear();
    array.high_water_count = unusable;
    dispose_pointer(array.elements);
    dispose_and_clear_pointer(&array.globals);
    array.elements = static_cast<uint8_t *>(new_pointer(get_storage_size(array)));
    if (!array.elements)
        return report_error(error_out_of_memory, __FILE__, __LINE__, "couldn't allocate #%zu bytes for %s data array.",
            get_storage_size(array), array.name);
    if (array.globals_size) {
        array.globals = new_pointer(array.globals_size);
        if (!array.globals)
            return report_error(error_out_of_memory, __FILE__, __LINE__, "couldn't allocate #%u bytes for %s globals.",
                array.globals_size, array.name);
    }
    return true;
}

void initialize_data_array(data_array &array)
{
    array.first_free_hint = 0;
    array.high_water_count = 0;
    array.active_count = 0;
    array.next_identifier = first_identifier;
    for (int16_t index = 0; index < array.maximum_count; ++index)
        datum_pointer(array, index)->identifier = 0;
    if (std::find(arrays_in_use.begin(), arrays_in_use.end(), &array) == arrays_in_use.end())
        arrays_in_use.push_back(&array);
}

void dispose_data_array(data_array &array)
{
    if (array.elements)
        array.high_water_count = unusable;
    const auto found = std::find(arrays_in_use.begin(), arrays_in_use.end(), &array);
    if (found != arrays_in_use.end())
        arrays_in_use.erase(found);
}

void reinitialize_data_array(data_array &array)
{
    dispose_data_array(array);
    initialize_data_array(array);
}

int16_t new_datum(data_array &array)
{
    if (array.high_water_count == unusable)
        return NONE;
    int16_t index = array.first_free_hint;
    while (index < array.maximum_count && is_in_use(array, index))
        ++index;
    if (index >= array.maximum_count)
        return NONE;

    datum *element = datum_pointer(array, index);
    std::memset(static_cast<void *>(element), 0, array.element_size);
    element->identifier = array.next_identifier++;
    if (!array.next_identifier)
        array.next_identifier = first_identifier;

    ++array.active_count;
    array.high_water_count = std::max(array.high_water_count, static_cast<int16_t>(index + 1));
    // In a full array nothing is left to look at, however low this slot was.
    const bool is_full = array.active_count >= array.maximum_count;
    array.first_free_hint = is_full ? array.maximum_count : static_cast<int16_t>(index + 1);
    return index;
}

void delete_datum(data_array &array, int16_t index)
{
    datum *element = get_datum(array, index);
    if (!element)
        return;
    element->identifier = 0;
    array.first_free_hint = std::min(array.first_free_hint, index);
    if (index + 1 == array.high_water_count)
        lower_high_water_count(array);
    --array.active_count;
}

void set_datum_identifier(data_array &array, int16_t index, uint16_t identifier)
{
    if (!identifier)
        return;
    for (int16_t other = 0; other < array.high_water_count; ++other)
        if (other != index && datum_pointer(array, other)->identifier == identifier) {
            identifier = array.next_identifier;
            break;
        }
    datum_pointer(array, index)->identifier = identifier;
}

void iterate_data_array(data_array &array, void (*procedure)(int16_t index))
{
    for (int16_t index = 0; index < array.high_water_count; ++index)
        if (is_in_use(array, index))
            procedure(index);
}

void recount_data_array(data_array &array)
{
    array.high_water_count = array.maximum_count;
    lower_high_water_count(array);
}

void compact_data_array(data_array &array)
{
    if (array.high_water_count == unusable)
        return;
    int16_t count = 0;
    for (int16_t index = 0; index < array.high_water_count; ++index) {
        if (!is_in_use(array, index))
            continue;
        if (index != count)
            std::memcpy(static_cast<void *>(datum_pointer(array, count)), datum_pointer(array, index), array.element_size);
        ++count;
    }
    std::memset(array.elements + static_cast<size_t>(count) * array.element_size, 0,
        static_cast<size_t>(array.maximum_count - count) * array.element_size);
    array.first_free_hint = array.high_water_count = array.active_count = count;
}

void insert_data(data_array &array, const void *records, int16_t count)
{
    auto *record = static_cast<const uint8_t *>(records);
    for (int16_t i = 0; i < count; ++i, record += array.element_size) {
        const int16_t index = new_datum(array);
        if (index == NONE)
            return;
        datum *element = datum_pointer(array, index);
        std::memcpy(static_cast<void *>(element), record, array.element_size);
        if (element->identifier)
            set_datum_identifier(array, index, element->identifier);
        else
            --array.active_count; // stored as free
    }
}

std::span<data_array *const> get_data_arrays_in_use() { return arrays_in_use; }

uint32_t checksum_data_array(const data_array &array)
{
    const uint32_t count = array.high_water_count > 0 ? static_cast<uint32_t>(array.high_water_count) : 0;
    return calculate_data_crc(array.elements, count * array.element_size);
}

} // namespace vask
