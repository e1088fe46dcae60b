#include "definitions/definition_groups.h"

#include "cseries/errors.h"
#include "cseries/memory.h"

#include <cstring>
#include <utility>
#include <vector>

namespace vask {

namespace {

constexpr int maximum_definition_groups = 64;
constexpr size_t maximum_dependencies = 1000;

struct {
    definition_group *groups[maximum_definition_groups];
    int16_t group_count;
    bool has_dependency_list;
    std::vector<definition_dependency> dependencies;
} state;

template <class record> bool allocate_table(record *&table, size_t size, const char *what, const char *group_name)
{
    if (!table)
        table = static_cast<record *>(new_pointer(size));
    return table ||
        report_error(error_out_of_memory, __FILE__, __LINE__, "couldn't allocate %d bytes for %s for %s definitions.",
            static_cast<int>(size), what, group_name);
}

int16_t find_or_read_definition(definition_group &group, tag subgroup_tag, bool reads_ahead)
{
    if (subgroup_tag == no_tag) {
        report_error(
            error_data_corrupted, __FILE__, __LINE__, "tried to read non-existant (i.e., NONE) %s definition", group.name);
        return NONE;
    }
    if (const int16_t index = find_definition(group, subgroup_tag); index != NONE)
        return index;
    tag_identifier source = find_tag(group.group_tag, subgroup_tag);
    if (source == no_tag_identifier) {
        report_error(reads_ahead ? error_file_read : error_file_open, __FILE__, __LINE__,
            "couldn't read header for %s definition '%s'.", group.name, tag_to_string(subgroup_tag));
        return NONE;
    }
    std::vector<uint8_t> definition;
    if (!read_tag_data(source, 0, group.size, definition, reads_ahead)) {
        report_error(error_file_read, __FILE__, __LINE__, "couldn't read %s definition for '%s' (%s).", group.name,
            get_tag_name(source), tag_to_string(subgroup_tag));
        log_tag_file(source);
        return NONE;
    }
    if (group.byte_order)
        byte_swap_data(*group.byte_order, definition.data());
    return add_definition(group, subgroup_tag, definition.data());
}

// An older definition is converted; one that can't be is examined and reported at each request.
bool accept_version(definition_group &group, int16_t index)
{
    tag_identifier source = get_definition_tag(group, index);
    int16_t stored_version = get_tag_version(source);
    if (stored_version == group.version)
        return true;
    if (stored_version > group.version)
        return report_error(error_version_mismatch, __FILE__, __LINE__, "%s definition for '%s' is too new (#%d>#%d).",
            group.name, get_tag_name(source), stored_version, group.version);
    return group.convert(index, stored_version) ||
        report_error(error_version_mismatch, __FILE__, __LINE__, "%s definition for '%s' is too old (#%d<#%d).", group.name,
            get_tag_name(source), stored_version, group.version);
}

} // namespace

definition_group::definition_group(
    const char *group_name, tag code, int32_t current_version, int16_t capacity, int32_t record_size, const int16_t *codes)
    : name(group_name), group_tag(code), version(current_version), maximum(capacity), size(record_size)
{
    if (codes)
        byte_order.emplace(group_name, record_size, codes);
}

void initialize_definitions() { state.group_count = 0; }

int16_t allocate_definition_group(definition_group &group)
{
    if (allocate_table(group.subgroup_tags, group.maximum * sizeof(tag), "subgroup_tags", group.name) &&
        allocate_table(group.definitions, group.maximum * static_cast<size_t>(group.size), "definitions", group.name) &&
        allocate_table(group.flags, group.maximum, "definition flags", group.name)) {
        group.allocate_run_time();
        group.preloaded_data.resize(group.maximum);
        group.count = -1;
        if (state.group_count < maximum_definition_groups)
            state.groups[state.group_count++] = &group;
        else
            report_error(error_array_full, __FILE__, __LINE__, "there is no room for the %s definitions.", group.name);
    }
    return state.group_count;
}

definition_group *get_definition_group(int16_t index)
{
    return index >= 0 && index < state.group_count ? state.groups[index] : nullptr;
}

definition_group *find_definition_group(tag group_tag)
{
    for (int16_t index = 0; index < state.group_count; ++index)
        if (state.groups[index]->group_tag == group_tag)
            return state.groups[index];
    return nullptr;
}

void initialize_definition_group(definition_group &group)
{
    if (group.count < 0)
        group.count = 0;
}

void dispose_definition_group(definition_group &group)
{
    for (int16_t index = 0; index < group.count; ++index) {
        group.reset_run_time(index);
        group.preloaded_data[index] = std::vector<uint8_t>();
    }
    group.count = -1;
}

int16_t load_definition(definition_group &group, tag subgroup_tag)
{
    const int16_t index = find_or_read_definition(group, subgroup_tag, false);
    if (index == NONE || group.flags[index] & definition_version_is_accepted)
        return index;

    const bool was_sound = get_pending_error() == error_none;
    if (accept_version(group, index)) {
        group.flags[index] |= definition_version_is_accepted;
        if (!group.postprocess(index)) {
            group.flags[index] |= definition_postprocess_failed;
            report_error(error_unknown, __FILE__, __LINE__, "%s definition postprocess failed on '%s'.", group.name,
                get_definition_tag_name(group, index));
        }
    }
    if (was_sound && get_pending_error() != error_none) // perhaps only because of what it refers to
        log_tag_file(get_definition_tag(group, index));
    return index;
}

int16_t load_preloaded_definition(definition_group &group, tag subgroup_tag)
{
    const int16_t index = find_or_read_definition(group, subgroup_tag, true);
    if (index != NONE && !group.flags[index] && group.read_data(index, true, group.preloaded_data[index]))
        group.flags[index] = definition_is_preloaded;
    return index;
}

bool take_definition_data(definition_group &group, int16_t index, std::vector<uint8_t> &data)
{
    data = std::exchange(group.preloaded_data[index], {});
    return (group.flags[index] & definition_is_preloaded && !data.empty()) || group.read_data(index, false, data);
}

int16_t load_usable_definition(definition_group &group, tag subgroup_tag)
{
    const int16_t index = load_definition(group, subgroup_tag);
    return group.is_usable(index) ? index : NONE;
}

int16_t load_optional_definition(definition_group &group, tag subgroup_tag)
{
    return find_tag(group.group_tag, subgroup_tag) == no_tag_identifier ? NONE : load_usable_definition(group, subgroup_tag);
}

int16_t find_definition(const definition_group &group, tag subgroup_tag)
{
    int16_t index = group.count - 1;
    while (index >= 0 && group.subgroup_tags[index] != subgroup_tag)
        --index;
    return index < 0 ? NONE : index;
}

int16_t add_definition(definition_group &group, tag subgroup_tag, const void *definition)
{
    initialize_definition_group(group); // menus load texts between maps
    if (group.count >= group.maximum) {
        report_error(error_array_full, __FILE__, __LINE__, "there are no more free %s definitions for '%s'.", group.name,
            get_tag_name(find_tag(group.group_tag, subgroup_tag)));
        return NONE;
    }
    int16_t index = group.count++;
    memcpy(group.definitions + index * group.size, definition, group.size);
    group.subgroup_tags[index] = subgroup_tag;
    group.flags[index] = 0;
    group.reset_run_time(index);
    return index;
}

int16_t copy_definition(definition_group &group, int16_t index)
{
    const void *original = get_definition(group, index);
    int16_t copy = original ? add_definition(group, variant_definition_tag, original) : NONE;
    if (copy != NONE)
        group.flags[copy] = group.flags[index];
    return copy;
}

bool remove_definition(definition_group &group, int16_t index)
{
    if (!group.is_loaded(index))
        return false;
    if (index != group.count - 1) {
        group.subgroup_tags[index] = no_tag;
        return false;
    }
    group.reset_run_time(index);
    do
        --group.count;
    while (group.count > 0 && group.subgroup_tags[group.count - 1] == no_tag); // freed earlier
    return true;
}

void detach_definition(definition_group &group, int16_t index)
{
    if (group.is_loaded(index))
        group.subgroup_tags[index] = detached_definition_tag;
}

bool resolve_reference(tag subgroup_tag, int16_t (*load)(tag subgroup_tag), int16_t &index)
{
    index = subgroup_tag == no_tag ? NONE : load(subgroup_tag);
    return subgroup_tag == no_tag || index != NONE;
}

bool resolve_late_reference(tag subgroup_tag, int16_t (*load)(tag subgroup_tag), int16_t &index)
{
    return resolve_reference(subgroup_tag ? subgroup_tag : no_tag, load, index);
}

tag get_definition_subgroup(const definition_group &group, int32_t index)
{
    return group.is_loaded(index) ? group.subgroup_tags[index] : no_tag;
}

tag_identifier get_definition_tag(const definition_group &group, int32_t index)
{
    return group.is_loaded(index) ? find_tag(group.group_tag, group.subgroup_tags[index]) : no_tag_identifier;
}

const char *get_definition_tag_name(const definition_group &group, int32_t index)
{
    return get_tag_name(get_definition_tag(group, index));
}

void allocate_dependency_list()
{
    state.dependencies.clear();
    state.has_dependency_list = true;
}

void dispose_dependency_list()
{
    state.dependencies = {};
    state.has_dependency_list = false;
}

void add_dependency(tag group_tag, tag subgroup_tag, const int16_t *)
{
    if (!state.has_dependency_list || state.dependencies.size() >= maximum_dependencies || group_tag == "pref"_tag)
        return;
    for (const definition_dependency &known : state.dependencies)
        if (known.group_tag == group_tag && known.subgroup_tag == subgroup_tag)
            return;
    state.dependencies.push_back({group_tag, subgroup_tag});
}

int16_t count_dependencies() { return static_cast<int16_t>(state.dependencies.size()); }

definition_dependency get_dependency(int16_t index) { return state.dependencies[index]; }

} // namespace vask
