#include "definitions/preload_lists.h"

#include "cseries/errors.h"
#include "cseries/sorting.h"
#include "definitions/definition_groups.h"
#include "definitions/loading_progress.h"
#include "definitions/string_definitions.h"
#include "tag_files/data_files.h"
#include "tag_files/local_tags.h"

#include <algorithm>
#include <vector>

namespace vask {

namespace {

struct preload_header {
    int32_t tag_count, tags_offset, tags_size;
    uint32_t unused_12;
    int32_t bitmap_count, bitmaps_offset, bitmaps_size;
    uint32_t unused_28;
};
static_assert(sizeof(preload_header) == 32);

constexpr int16_t preload_header_codes[] = {
    _begin_bs_array, 1, _4byte, _4byte, _4byte, _4byte, _4byte, _4byte, _4byte, _4byte, _end_bs_array};
constexpr int16_t preload_entry_codes[] = {_begin_bs_array, 1, _4byte, _4byte, _end_bs_array};
const registered_byte_swap_definition preload_entry_order{"preload_data", sizeof(preload_entry), preload_entry_codes};

using preload_list = std::vector<preload_entry>;
definition_group_of<preload_header, preload_list> preloads{
    {.name = "preload", .group_tag = "prel"_tag, .version = 1, .maximum = 1, .codes = preload_header_codes}};

tag cached_map = no_tag;

// What the interface draws with is there without a map.
constexpr tag interface_collections[] = {"isb6"_tag, "isb8"_tag, "isb1"_tag, "icb6"_tag, "icb8"_tag, "icb1"_tag};

bool belongs_in_list(const definition_group &group, int16_t index)
{
    return group.is_loaded(index) &&
        !(group.group_tag == ".256"_tag && std::ranges::count(interface_collections, group.subgroup_tags[index]));
}

struct located_entry {
    uint16_t destination; // tags without one come last
    int32_t data_offset;
    preload_entry entry;
};

preload_list list_loaded_definitions()
{
    std::vector<located_entry> found;
    for (int16_t n = 0; const definition_group *group = get_definition_group(n); ++n)
        for (int16_t index = 0; index < group->count && found.size() < maximum_preload_entries; ++index) {
            tag_identifier source = get_definition_tag(*group, index);
            if (source != no_tag_identifier && belongs_in_list(*group, index))
                found.push_back({static_cast<uint16_t>(get_tag_destination(source)), get_tag_offset(source),
                    {group->group_tag, group->subgroup_tags[index]}});
        }
    heapsort(found.data(), static_cast<uint32_t>(found.size()), [](const located_entry &a, const located_entry &b) {
        return a.destination != b.destination ? a.destination - b.destination : a.data_offset - b.data_offset;
    });

    preload_list list;
    for (const located_entry &it : found)
        list.push_back(it.entry);
    return list;
}

bool map_is_loaded()
{
    const definition_group *meshes = find_definition_group("mesh"_tag);
    return meshes && meshes->count > 0;
}

// For what the map can do without: a failure stays in the log, and does not keep the map from starting.
template <class procedure> bool attempt(procedure run)
{
    const bool had_error = get_pending_error() != error_none;
    const bool succeeded = run();
    if (!had_error)
        clear_pending_error();
    return succeeded;
}

bool map_uses_cache() { return !get_preload_definition().empty() && is_root_available(platform::file_root::disc); }

bool read_list(tag_identifier source, const preload_header &header, preload_list &list)
{
    if (header.tag_count < 0 || header.tag_count > maximum_preload_entries || header.tags_offset < 0 ||
        header.tags_size != header.tag_count * static_cast<int32_t>(sizeof(preload_entry)))
        return false;
    list.resize(header.tag_count);
    if (!list.empty() && !tag_file_read(source, header.tags_offset, header.tags_size, list.data()))
        return false;
    byte_swap_data(preload_entry_order, list.data(), header.tag_count);
    return true;
}

bool load_list(tag map_tag)
{
    const int16_t index = load_definition(preloads, map_tag);
    if (preloads.is_usable(index) &&
        read_list(get_definition_tag(preloads, index), *preloads.get(index), *preloads.get_run_time(index)))
        return true;
    remove_definition(preloads, index);
    return report_error(
        error_file_read, __FILE__, __LINE__, "couldn't write read preload data for map %s", tag_to_string(map_tag));
}

// All bitmaps of a collection are loaded with it, so a map's preload list names none.
void save_bitmap_preload_data(preload_header &header)
{
    header.bitmap_count = header.bitmaps_size = 0;
    header.bitmaps_offset = header.tags_offset + header.tags_size;
}

} // namespace

void initialize_preload_definitions() { allocate_definition_group(preloads); }

void load_preload_data(tag map_tag)
{
    initialize_definition_group(preloads);
    if (find_tag(preloads.group_tag, map_tag) != no_tag_identifier)
        attempt([=] { return load_list(map_tag); });
}

std::span<const preload_entry> get_preload_definition()
{
    const preload_list *list = preloads.get_run_time(0);
    return list ? std::span<const preload_entry>(*list) : std::span<const preload_entry>();
}

void dispose_preload_data() { dispose_definition_group(preloads); }

void save_preload_data(tag map_tag)
{
    if (!map_is_loaded())
        return;
    const preload_list list = list_loaded_definitions();
    const int32_t count = static_cast<int32_t>(list.size());
    const int32_t list_size = count * static_cast<int32_t>(sizeof(preload_entry));

    tag_identifier target = create_local_tag(preloads.group_tag, tag_to_string(map_tag), 1);
    if (target == no_tag_identifier)
        return;
    preload_header header{.tag_count = count, .tags_offset = sizeof(header), .tags_size = list_size};
    save_bitmap_preload_data(header);
    if (!tag_file_write_byte_swapped(target, 0, sizeof(header), 1, &header, preload_header_codes))
        report_error(
            error_file_write, __FILE__, __LINE__, "couldn't write header for preload data for map %s", tag_to_string(map_tag));
    else if (!tag_file_write_byte_swapped(
                 target, sizeof(header), sizeof(preload_entry), count, list.data(), preload_entry_codes))
        report_error(error_file_write, __FILE__, __LINE__, "couldn't write preload data for map %s", tag_to_string(map_tag));
    cached_map = no_tag; // the list may name more now
}

bool map_cache_must_be_written(tag map_tag) { return map_uses_cache() && cached_map != map_tag; }

void open_map_cache(tag map_tag)
{
    if (map_cache_must_be_written(map_tag)) {
        cached_map =
            attempt([] { return write_tag_cache_file(get_preload_definition(), step_loading_progress); }) ? map_tag : no_tag;
        reset_loading_progress();
    }
    if (map_uses_cache() && !attempt(read_tag_cache_file))
        cached_map = no_tag;
}

std::span<const preload_entry> get_preload_data() { return {}; }

void load_preloaded_tags(std::span<const preload_entry> tags)
{
    for (const preload_entry &entry : tags)
        if (definition_group *group = find_definition_group(entry.group_tag))
            preload_definition(*group, entry.subgroup_tag);
}

void preload_definition(definition_group &group, tag subgroup_tag)
{
    initialize_definition_group(group);
    if (group.group_tag == "stli"_tag || group.group_tag == "text"_tag)
        load_string_definition(group.group_tag, subgroup_tag, true);
    else
        load_preloaded_definition(group, subgroup_tag);
}

} // namespace vask
