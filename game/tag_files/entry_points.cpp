#include "tag_files/entry_points.h"

#include "cseries/text.h"
#include "tag_files/tag_store.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <unordered_map>

namespace vask {

namespace {

constexpr size_t maximum_offered_maps = 512;

struct offered_map {
    tag_file_entry_point entry_point;
    int16_t plugin;
    int16_t load_order;
};

std::vector<offered_map> offered_maps;

std::string lower_case(const char *name)
{
    std::string text = name;
    lowercase_string(text.data(), static_cast<int32_t>(text.size()));
    return text;
}

// The best map for each name.
class name_owners {
public:
    void offer(const char *name, const offered_map &map)
    {
        const offered_map *&owner = owners[lower_case(name)];
        if (!owner || map.load_order >= owner->load_order) // of equals the later one
            owner = &map;
    }
    bool owns(const char *name, const offered_map &map) const { return owners.at(lower_case(name)) == &map; }

private:
    std::unordered_map<std::string, const offered_map *> owners;
};

} // namespace

void add_entry_points(const std::vector<tag_file_entry_point> &entry_points, int16_t plugin, int16_t load_order)
{
    for (const tag_file_entry_point &entry_point : entry_points)
        if (offered_maps.size() < maximum_offered_maps)
            offered_maps.push_back({entry_point, plugin, load_order});
}

void remove_entry_points(bool of_plugins)
{
    std::erase_if(offered_maps, [&](const offered_map &map) { return (map.plugin != no_plugin) == of_plugins; });
}

void add_local_entry_points()
{
    tag_info criteria;
    criteria.group = "mesh"_tag;
    criteria.file_type = local_tag_file;
    add_entry_points(build_entry_points(search_tags(criteria)), no_plugin, local_load_order);
}

std::vector<entry_point_info> get_entry_point_list()
{
    name_owners names, printed_names;
    for (const offered_map &map : offered_maps) {
        names.offer(map.entry_point.name, map);
        printed_names.offer(map.entry_point.printed_name, map);
    }
    std::vector<entry_point_info> list;
    for (const offered_map &map : offered_maps) {
        const tag_file_entry_point &entry_point = map.entry_point;
        if (!names.owns(entry_point.name, map) || !printed_names.owns(entry_point.printed_name, map))
            continue;
        entry_point_info &info = list.emplace_back();
        info.plugin = map.plugin;
        copy_text(info.printed_name, entry_point.printed_name);
        info.subgroup = entry_point.subgroup;
        info.user_data = entry_point.user_data;
        copy_text(info.name, entry_point.name);
    }
    return list;
}

std::string get_entry_point_name(tag mesh_subgroup)
{
    std::string name;
    for (const entry_point_info &entry_point : get_entry_point_list())
        if (entry_point.subgroup == mesh_subgroup)
            name = entry_point.printed_name;
    return name;
}

bool get_entry_point_printed_name(tag_identifier mesh, char (&printed_name)[64])
{
    if (get_tag_group(mesh) != "mesh"_tag)
        return false;
    uint8_t description[4];
    printed_name[0] = 0;
    if (get_tag_size(mesh) >= static_cast<int32_t>(mesh_description_offset + sizeof(description)) &&
        tag_file_read(mesh, mesh_description_offset, sizeof(description), description)) {
        const tag_identifier texts = find_tag("stli"_tag, read_big_endian_32(description));
        const int32_t length = std::min<int32_t>(get_tag_size(texts), sizeof(printed_name) - 1);
        const bool is_read = length > 0 && tag_file_read(texts, 0, static_cast<uint32_t>(length), printed_name);
        printed_name[is_read ? length : 0] = 0;
        printed_name[std::strcspn(printed_name, "\r\n")] = 0;
    }
    if (!printed_name[0])
        copy_text(printed_name, get_tag_name(mesh));
    return true;
}

std::vector<tag_file_entry_point> build_entry_points(std::span<const tag_identifier> tags)
{
    std::vector<tag_file_entry_point> entry_points;
    for (tag_identifier identifier : tags) {
        tag_file_entry_point entry_point{};
        char printed_name[sizeof(entry_point.printed_name)];
        if (!get_entry_point_printed_name(identifier, printed_name))
            continue;
        entry_point.subgroup = get_tag_subgroup(identifier);
        entry_point.user_data = get_tag_user_data(identifier);
        copy_text(entry_point.name, get_tag_name(identifier));
        copy_text(entry_point.printed_name, printed_name);
        entry_points.push_back(entry_point);
    }
    return entry_points;
}

} // namespace vask
