#include "definitions/preferences.h"

#include "cseries/errors.h"
#include "tag_files/local_tags.h"

#include <cstring>
#include <vector>

namespace vask {

namespace {

constexpr tag preferences_group = "pref"_tag;

bool read_stored_block(preferences_record &record)
{
    const std::span block(static_cast<uint8_t *>(record.get_block()), static_cast<size_t>(record.byte_order.size));
    if (!read_whole_local_tag(preferences_group, record.name, static_cast<int16_t>(record.version), block))
        return false;
    byte_swap_data(record.byte_order, record.get_block());
    return record.is_valid();
}

} // namespace

void load_preferences_block(preferences_record &record)
{
    if (!read_stored_block(record)) {
        memset(record.get_block(), 0, record.byte_order.size);
        record.set_defaults();
    }
    record.is_loaded = true;
}

bool save_preferences(preferences_record &record)
{
    if (!record.is_loaded)
        return false;
    std::vector<uint8_t> stored(static_cast<size_t>(record.byte_order.size));
    byte_swap_copy_data(record.name, stored.data(), record.get_block(), record.byte_order.size, 1, record.byte_order.codes);
    const int16_t version = static_cast<int16_t>(record.version);
    return write_whole_local_tag(preferences_group, record.name, version, stored) != no_tag_identifier ||
        report_error(error_file_write, __FILE__, __LINE__, "couldn't write %s preferences", record.name);
}

void dispose_preferences(preferences_record &record) { record.is_loaded = false; }

} // namespace vask
