// Definitions: the records that say what each kind of thing on a map is like.
//
// A definition is read from its tag on first use, together with what it refers to, and named by its
// index in its group until the map ends. The module that owns the records declares their group:
//
//     definition_group_of<monster_definition> monster_definitions{{
//         .name = "monster", .group_tag = "mons"_tag, .version = 1, .maximum = 32,
//         .codes = monster_definition_codes, .postprocess = postprocess_monster_definition}};
//
//     int16_t index = load_definition(monster_definitions, subgroup_tag);
//     if (const monster_definition *monster = monster_definitions.get(index)) ...
//
// An index does not promise a usable definition: one of a wrong version, or whose postprocess
// failed, stays in its slot as the file has it. Its load was reported, so the map will not start;
// until then, whoever follows indexes inside a definition asks is_usable or calls get_usable.
//
// Today's programs don't call allocate_dependency_list, dispose_dependency_list, add_dependency,
// count_dependencies and get_dependency.
#pragma once

#include "cseries/byte_swapping.h"
#include "cseries/codes.h"
#include "tag_files/tag_files.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <type_traits>
#include <vector>

namespace vask {

constexpr tag detached_definition_tag = "????"_tag;
constexpr tag variant_definition_tag = 0;

enum definition_flags : uint8_t {
    definition_version_is_accepted = 0x01, // set before the postprocess, so that circles end
    definition_is_preloaded = 0x02,        // its data was read with it
    definition_postprocess_failed = 0x04,
};

// Hears of a tag that a definition refers to, and of the field that holds its index once it is loaded.
using dependency_report = void (*)(tag group_tag, tag subgroup_tag, const int16_t *index);

// What the engine knows about any group. Modules declare a definition_group_of.
struct definition_group {
    const char *name; // for messages
    tag group_tag;
    int32_t version;
    int16_t maximum;
    int32_t size; // of one definition, stored and in memory
    std::optional<registered_byte_swap_definition> byte_order;

    int16_t count = -1; // slots in use; -1: not ready for a map
    uint8_t *definitions = nullptr;
    tag *subgroup_tags = nullptr; // no_tag: a free slot
    uint8_t *flags = nullptr;
    std::vector<std::vector<uint8_t>> preloaded_data; // by index, until it is taken

    definition_group(
        const char *group_name, tag code, int32_t current_version, int16_t capacity, int32_t record_size, const int16_t *codes);
    definition_group(const definition_group &) = delete;
    definition_group &operator=(const definition_group &) = delete;

    bool is_loaded(int32_t index) const { return index >= 0 && index < count && subgroup_tags[index] != no_tag; }
    bool is_usable(int32_t index) const // also while its own postprocess runs
    {
        return is_loaded(index) &&
            (flags[index] & (definition_version_is_accepted | definition_postprocess_failed)) == definition_version_is_accepted;
    }

    virtual const void *get_default() const = 0;
    virtual bool read_data(int16_t index, bool reads_ahead, std::vector<uint8_t> &data) = 0;
    virtual void list_dependencies(int16_t index, dependency_report report) = 0;
    virtual bool postprocess(int16_t index) = 0;
    virtual bool convert(int16_t index, int16_t stored_version) = 0;
    virtual void allocate_run_time() = 0;
    virtual void reset_run_time(int16_t index) = 0;

protected:
    ~definition_group() = default;
};

// At start-up.
void initialize_definitions();
int16_t allocate_definition_group(definition_group &group); // the number of groups now registered
definition_group *get_definition_group(int16_t index);      // in the order of registration
definition_group *find_definition_group(tag group_tag);     // null when none is registered

// What a new tag of the group starts from, in the machine's byte order. Null: the group has none.
inline const void *get_default_definition(const definition_group &group) { return group.get_default(); }

// For each map.
void initialize_definition_group(definition_group &group);
void dispose_definition_group(definition_group &group); // forgets every definition

// The index, or NONE when there is no such tag, it can't be read or the group is full. Every failure
// is reported, no_tag too: a reference that may be empty is looked at first.
int16_t load_definition(definition_group &group, tag subgroup_tag);
int16_t load_usable_definition(definition_group &group, tag subgroup_tag);   // NONE also when it can't be used
int16_t load_optional_definition(definition_group &group, tag subgroup_tag); // the same; no such tag is no failure
int16_t find_definition(const definition_group &group, tag subgroup_tag);    // among the loaded ones
int16_t add_definition(definition_group &group, tag subgroup_tag, const void *definition);
int16_t copy_definition(definition_group &group, int16_t index); // a variant that no load finds; usable if the original is
bool remove_definition(definition_group &group, int16_t index);  // true: it was the last, the count dropped
void detach_definition(definition_group &group, int16_t index);  // stays, but the next load reads the tag again

// Reads a definition and its data through the read-ahead window. Its version is looked at, and its
// postprocess run, at the first load_definition.
int16_t load_preloaded_definition(definition_group &group, tag subgroup_tag);

// For a group's owner: what its read_data gives, read now or when the definition was preloaded.
bool take_definition_data(definition_group &group, int16_t index, std::vector<uint8_t> &data);

// Loads what a definition refers to. An empty reference gives NONE; one that names nothing usable is a
// failure. A late reference stands in a field that older tags have not filled: 0 is empty there too.
bool resolve_reference(tag subgroup_tag, int16_t (*load)(tag subgroup_tag), int16_t &index);
bool resolve_late_reference(tag subgroup_tag, int16_t (*load)(tag subgroup_tag), int16_t &index);

inline void *get_definition(const definition_group &group, int32_t index) // null when none is loaded there
{
    return group.is_loaded(index) ? group.definitions + index * group.size : nullptr;
}
tag get_definition_subgroup(const definition_group &group, int32_t index);
tag_identifier get_definition_tag(const definition_group &group, int32_t index);
const char *get_definition_tag_name(const definition_group &group, int32_t index); // "<unknown>" when none

// What a set of definitions refers to. add_dependency is the report procedure for list_dependencies.
struct definition_dependency {
    tag group_tag, subgroup_tag;
};
void allocate_dependency_list();
void dispose_dependency_list();
void add_dependency(tag group_tag, tag subgroup_tag, const int16_t *index = nullptr);
int16_t count_dependencies();
definition_dependency get_dependency(int16_t index);

// What a module says about its group. Procedures may be missing.
template <class record> struct definition_group_description {
    const char *name;
    tag group_tag;
    int32_t version;
    int16_t maximum;
    const int16_t *codes = nullptr;
    const record &(*get_default)() = nullptr;

    // Reads what the tag holds behind the definition, and reports a failure.
    bool (*read_data)(tag_identifier source, const record &definition, bool reads_ahead, std::vector<uint8_t> &data) = nullptr;

    // Calls report for every tag that the definition refers to.
    void (*list_dependencies)(const record &definition, dependency_report report) = nullptr;

    // Once after reading: sets every run-time index to NONE, then loads what the definition refers
    // to. False: the definition is not usable.
    bool (*postprocess)(int16_t index, record &definition) = nullptr;

    // Brings a definition of an older version to the current one. False: it is too old.
    bool (*convert)(int16_t stored_version, record &definition) = nullptr;
};

struct no_run_time {};

// A group whose definitions have a type. What does not fit into the stored record, pointers above
// all, goes into a run_time value beside it: new when a definition is read, and destroyed with what
// it owns when the map ends.
template <class record, class run_time = no_run_time> struct definition_group_of final : definition_group {
    static_assert(std::is_trivially_copyable_v<record>);

    explicit definition_group_of(const definition_group_description<record> &group_description)
        : definition_group(group_description.name, group_description.group_tag, group_description.version,
              group_description.maximum, sizeof(record), group_description.codes),
          description(group_description)
    {
    }

    const record *get(int32_t index) const { return get_for_change(index); }
    const record *get_usable(int32_t index) const { return is_usable(index) ? get_for_change(index) : nullptr; }
    record *get_for_change(int32_t index) const // for the owner of the records
    {
        return is_loaded(index) ? reinterpret_cast<record *>(definitions) + index : nullptr;
    }
    run_time *get_run_time(int32_t index) const { return is_loaded(index) ? &run_time_values[index] : nullptr; }

private:
    definition_group_description<record> description;
    std::unique_ptr<run_time[]> run_time_values;

    const void *get_default() const override { return description.get_default ? &description.get_default() : nullptr; }
    bool read_data(int16_t index, bool reads_ahead, std::vector<uint8_t> &data) override
    {
        return !description.read_data ||
            description.read_data(get_definition_tag(*this, index), *get(index), reads_ahead, data);
    }
    void list_dependencies(int16_t index, dependency_report report) override
    {
        if (description.list_dependencies)
            description.list_dependencies(*get(index), report);
    }
    bool postprocess(int16_t index) override
    {
        return !description.postprocess || description.postprocess(index, *get_for_change(index));
    }
    bool convert(int16_t index, int16_t stored_version) override
    {
        record converted = *get(index);
        if (!description.convert || !description.convert(stored_version, converted))
            return false;
        *get_for_change(index) = converted;
        return true;
    }
    void allocate_run_time() override { run_time_values = std::make_unique<run_time[]>(maximum); }
    void reset_run_time(int16_t index) override { run_time_values[index] = run_time{}; }
};

} // namespace vask
