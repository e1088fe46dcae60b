// Settings that outlive the program.
//
// Each module that keeps some declares one block of them. It is stored as a local tag named after
// the block. A stored block that is missing, of another size or version, or refused by its owner
// is replaced by the defaults, so a changed layout needs a new version and nothing else.
//
//     preferences_of<sound_preferences> sound_settings{{
//         .name = "sound", .version = 1, .codes = sound_preferences_codes,
//         .set_defaults = default_sound_preferences}};
//
//     sound_preferences *settings = load_preferences(sound_settings);
#pragma once

#include "cseries/byte_swapping.h"

#include <cstdint>
#include <type_traits>

namespace vask {

struct preferences_record {
    const char *name;
    int32_t version;
    bool is_loaded = false;
    registered_byte_swap_definition byte_order; // with the block's size

    preferences_record(const char *record_name, int32_t current_version, int32_t size, const int16_t *codes)
        : name(record_name), version(current_version), byte_order(record_name, size, codes)
    {
    }
    preferences_record(const preferences_record &) = delete;
    preferences_record &operator=(const preferences_record &) = delete;

    virtual void *get_block() = 0;
    virtual void set_defaults() = 0; // of the zeroed block
    virtual bool is_valid() = 0;

protected:
    ~preferences_record() = default;
};

template <class block> struct preferences_description {
    const char *name;
    int32_t version;
    const int16_t *codes;
    void (*set_defaults)(block &settings) = nullptr;   // of a zeroed block
    bool (*is_valid)(const block &settings) = nullptr; // false refuses a stored block
};

template <class block> struct preferences_of final : preferences_record {
    static_assert(std::is_trivially_copyable_v<block>);

    explicit preferences_of(const preferences_description<block> &record_description)
        : preferences_record(record_description.name, record_description.version, sizeof(block), record_description.codes),
          description(record_description)
    {
    }

    block *get() { return is_loaded ? &settings : nullptr; }

private:
    preferences_description<block> description;
    block settings{};

    void *get_block() override { return &settings; }
    void set_defaults() override
    {
        if (description.set_defaults)
            description.set_defaults(settings);
    }
    bool is_valid() override { return !description.is_valid || description.is_valid(settings); }
};

void load_preferences_block(preferences_record &record);
template <class block> block *load_preferences(preferences_of<block> &record) // never null
{
    load_preferences_block(record);
    return record.get();
}
bool save_preferences(preferences_record &record); // when loaded
void dispose_preferences(preferences_record &record);

} // namespace vask
