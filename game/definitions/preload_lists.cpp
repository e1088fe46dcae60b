#include "definitions/preload_lists.h"

#include "cseries/errors.h"
#include "definitions/definition_groups.h"
#include "tag_files/local_tags.h"

#include <algorithm>
#include <tuple>
#include <vector>

namespace vask {

namespace {

struct preload_header {
    int32_t tag_count, tags_offset, tags_size;
    uint32_t unused_12;
    int32_t bitmap_count, bitmaps_offset, bitmaps_size; // the collections write these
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
    std::ranges::stable_sort(found, {}, [](const located_entry &it) { return std::tuple(it.destination, it.data_offset); });

    preload_list list;
    for (const located_entry &it : found)
        list.push_back(it.entry);
    return list;
}

bool map_is_loaded()
{
    for (int16_t n = 0; const definition_group *group = get_definition_group(n); ++n)
        if (group->group_tag == "mesh"_tag)
            return group->count > 0;
    return false;
}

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

// All bitmaps of a collection are loaded with it, so a map's preload list names none.
void save_bitmap_preload_data(tag map_tag, tag preload_tag)
{
    tag_identifier list = find_tag("prel"_tag, preload_tag);
    if (list == no_tag_identifier)
        return;
    struct {
        uint32_t unused_0, tag_list_offset, tag_list_size, unused_12;
        uint32_t bitmap_count, bitmap_list_offset, bitmap_list_size, unused_28;
    } header;
    if (!tag_file_read(list, 0, sizeof(header), &header)) {
        report_error(
            error_file_read, __FILE__, __LINE__, "couldn't read header for preload data for map %s", tag_to_string(map_tag));
        return;
    }
    header.bitmap_count = 0;
    header.bitmap_list_offset = swap_bytes(swap_bytes(header.tag_list_offset) + swap_bytes(header.tag_list_size));
    header.bitmap_list_size = 0;
    if (!tag_file_write(list, 0, sizeof(header), &header))
        report_error(
            error_file_write, __FILE__, __LINE__, "couldn't write preload definition for map %s", tag_to_string(map_tag));
}

} // namespace

void initialize_preload_definitions() { allocate_definition_group(preloads); }

void load_preload_data(tag map_tag)
{
    initialize_definition_group(preloads);
    tag_identifier source = find_tag(preloads.group_tag, map_tag);
    if (source == no_tag_identifier)
        return;
    int16_t index = load_definition(preloads, map_tag);
    if (index == NONE)
        return;
    if (!preloads.is_usable(index) || !read_list(source, *preloads.get(index), *preloads.get_run_time(index))) {
        report_error(
            error_file_read, __FILE__, __LINE__, "couldn't write read preload data for map %s", tag_to_string(map_tag));
        remove_definition(preloads, index);
    }
}

std::span<const preload_entry> get_preload_list()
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
    const preload_header header{.tag_count = count, .tags_offset = sizeof(header), .tags_size = list_size};
    if (!tag_file_write_byte_swapped(target, 0, sizeof(header), 1, &header, preload_header_codes))
        report_error(
            error_file_write, __FILE__, __LINE__, "couldn't write header for preload data for map %s", tag_to_string(map_tag));
    else if (!tag_file_write_byte_swapped(
                 target, sizeof(header), sizeof(preload_entry), count, list.data(), preload_entry_codes))
        report_error(error_file_write, __FILE__, __LINE__, "couldn't write preload data for map %s", tag_to_string(map_tag));
    else
        save_bitmap_preload_data(map_tag, get_tag_subgroup(target));
}

} // namespace vask
