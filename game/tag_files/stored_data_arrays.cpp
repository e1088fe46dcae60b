#include "tag_files/stored_data_arrays.h"

#include "cseries/data_arrays.h"
#include "cseries/errors.h"
#include "tag_files/local_tags.h"

#include <cstddef>
#include <cstring>

namespace vask {

namespace {

// Little-endian, unlike all else that is stored.
struct stored_data_array {
    char name[18];
    int16_t maximum_count;
    uint16_t element_size;
    uint16_t globals_size;
    int16_t first_free_hint;
    int16_t high_water_count;
    int16_t active_count;
    uint16_t next_identifier;
    uint32_t unused[2]; // addresses
};
static_assert(sizeof(stored_data_array) == 40 && offsetof(stored_data_array, unused) == 32);

stored_data_array get_stored_form(const data_array &array)
{
    stored_data_array stored = {};
    std::memcpy(stored.name, array.name, sizeof(stored.name));
    stored.maximum_count = array.maximum_count;
    stored.element_size = static_cast<uint16_t>(array.element_size);
    stored.globals_size = static_cast<uint16_t>(array.globals_size);
    stored.first_free_hint = array.first_free_hint;
    stored.high_water_count = array.high_water_count;
    stored.active_count = array.active_count;
    stored.next_identifier = array.next_identifier;
    return stored;
}

bool is_stored_form_of(const stored_data_array &stored, const data_array &array)
{
    auto is_count = [&](int16_t count) { return count >= 0 && count <= array.maximum_count; };
    return std::memcmp(&stored, static_cast<const void *>(&array.name), sizeof(stored.name)) == 0 &&
        stored.maximum_count == array.maximum_count && stored.element_size == static_cast<uint16_t>(array.element_size) &&
        stored.globals_size == static_cast<uint16_t>(array.globals_size) && is_count(stored.first_free_hint) &&
        is_count(stored.high_water_count) && is_count(stored.active_count);
}

uint32_t get_elements_size(const data_array &array) { return static_cast<uint32_t>(array.maximum_count) * array.element_size; }

} // namespace

bool save_data_arrays(tag_identifier tag, uint32_t offset)
{
    auto write = [&](uint32_t size, const void *data) {
        const bool is_written = !size || tag_file_write(tag, offset, size, data);
        offset += size;
        return is_written;
    };
    for (const data_array *array : get_data_arrays_in_use()) {
        const stored_data_array header = get_stored_form(*array);
        if (!write(sizeof(header), &header))
            return report_error(error_file_write, __FILE__, __LINE__, "Unable to write the datum globals header");
        if (!write(get_elements_size(*array), array->elements))
            return report_error(error_file_write, __FILE__, __LINE__, "Unable to write the datum data");
        if (!write(array->globals_size, array->globals))
            return report_error(error_file_write, __FILE__, __LINE__, "Unable to write the datum globals");
    }
    return true;
}

bool load_data_arrays(tag_identifier tag, uint32_t offset)
{
    auto read = [&](uint32_t size, void *data) {
        const bool is_read = !size || tag_file_read(tag, offset, size, data);
        offset += size;
        return is_read;
    };
    for (data_array *array : get_data_arrays_in_use()) {
        stored_data_array header;
        if (!read(sizeof(header), &header))
            return report_error(error_file_read, __FILE__, __LINE__, "Unable to read the datum globals header");
        if (!is_stored_form_of(header, *array))
            return report_error(
                error_data_mismatch, __FILE__, __LINE__, "the stored data is not that of the %s data array", array->name);
        if (!read(get_elements_size(*array), array->elements))
            return report_error(error_file_read, __FILE__, __LINE__, "Unable to read the datum data");
        if (!read(array->globals_size, array->globals))
            return report_error(error_file_read, __FILE__, __LINE__, "Unable to read the datum globals");
        array->first_free_hint = header.first_free_hint;
        array->high_water_count = header.high_water_count;
        array->active_count = header.active_count;
        array->next_identifier = header.next_identifier;
    }
    return true;
}

} // namespace vask
