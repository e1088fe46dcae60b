#include "tag_files/entry_points.h"

#include "cseries/errors.h"
#include "cseries/text.h"
#include "tag_files/plugins.h"
#include "tag_files/tag_store.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <unordered_map>

namespace vask {

namespace {

constexpr size_t maximum_offered_maps = 4096; // of the game's own and local ones, and as many of plug-ins
constexpr int16_t listed_plugin_load_order = local_load_order - 1;

struct offered_map {
    tag_file_entry_point entry_point;
    int16_t plugin;
    int16_t load_order;

    bool needs_plugin() const { return load_order == plain_plugin_load_order; }
};

struct {
    std::vector<offered_map> own, of_plugins;
} maps;

std::string lower_case(const char *name)
{
    std::string text = name;
    lowercase_string(text.data(), static_cast<int32_t>(text.size()));
    return text;
}

std::vector<const offered_map *> list_maps()
{
    std::vector<const offered_map *> list;
    for (const std::vector<offered_map> *part : {&maps.of_plugins, &maps.own})
        for (const offered_map &map : *part)
            list.push_back(&map);
    return list;
}

// The maps that were taken so far, none of a lower load order than those to come.
class taken_maps {
public:
    bool replace(const offered_map &map) const
    {
        const auto same_code = codes.find(map.entry_point.subgroup);
        if (map.needs_plugin()) // which is opened for it, and hides all but a local tag
            return same_code != codes.end() && same_code->second == local_load_order;
        return same_code != codes.end() || has_better(map.entry_point.name, map) ||
            has_better(map.entry_point.printed_name, map);
    }

    void add(const offered_map &map)
    {
        codes.emplace(map.entry_point.subgroup, map.load_order);
        for (const char *name : {map.entry_point.name, map.entry_point.printed_name})
            names.emplace(lower_case(name), map.load_order);
    }

private:
    std::unordered_map<tag, int16_t> codes;
    std::unordered_map<std::string, int16_t> names;

    bool has_better(const char *name, const offered_map &map) const
    {
        const auto found = names.find(lower_case(name));
        return found != names.end() && found->second > map.load_order;
    }
};

entry_point_info describe(const offered_map &map)
{
    entry_point_info info;
    info.plugin = map.plugin;
    copy_text(info.printed_name, map.entry_point.printed_name);
    info.subgroup = map.entry_point.subgroup;
    info.user_data = map.entry_point.user_data;
    copy_text(info.name, map.entry_point.name);
    return info;
}

} // namespace

void add_entry_points(const std::vector<tag_file_entry_point> &entry_points, int16_t plugin, int16_t load_order)
{
    std::vector<offered_map> &part = plugin == no_plugin ? maps.own : maps.of_plugins;
    const size_t count = std::min(entry_points.size(), maximum_offered_maps - part.size());
    for (size_t i = 0; i < count; ++i)
        part.push_back({entry_points[i], plugin, load_order});
    if (count < entry_points.size())
        log_message(__FILE__, __LINE__, "the list of maps has no room for '%s' and %d more", entry_points[count].name,
            static_cast<int>(entry_points.size() - count - 1));
}

void remove_entry_points(bool of_plugins) { (of_plugins ? maps.of_plugins : maps.own).clear(); }

void add_local_entry_points()
{
    tag_info criteria;
    criteria.group = "mesh"_tag;
    criteria.file_type = local_tag_file;
    add_entry_points(build_entry_points(search_tags(criteria)), no_plugin, local_load_order);
}

std::vector<entry_point_info> get_entry_point_list(const std::function<bool(const entry_point_info &)> &is_offered)
{
    std::vector<const offered_map *> list = list_maps();
    std::ranges::stable_sort(list, {}, &offered_map::load_order);
    std::ranges::reverse(list); // of equals the later one's tags are visible
    std::vector<entry_point_info> offered;
    taken_maps taken;
    for (const offered_map *map : list) {
        const entry_point_info info = describe(*map);
        if (taken.replace(*map) || (is_offered && !is_offered(info)))
            continue;
        taken.add(*map);
        offered.push_back(info);
    }
    std::ranges::reverse(offered);
    return offered;
}

std::string get_entry_point_name(tag mesh_subgroup, std::span<const uint8_t> encoded_plugins)
{
    std::vector<int16_t> plugins;
    decode_plugin_list(plugins, encoded_plugins.data(), static_cast<int32_t>(encoded_plugins.size()));
    const offered_map *best = nullptr;
    const auto get_order = [&](const offered_map &map) {
        return std::ranges::count(plugins, map.plugin) ? listed_plugin_load_order : map.load_order;
    };
    for (const offered_map *map : list_maps())
        if (map->entry_point.subgroup == mesh_subgroup && get_order(*map) != plain_plugin_load_order &&
            (!best || get_order(*map) >= get_order(*best)))
            best = map;
    return best ? best->entry_point.printed_name : "";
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
