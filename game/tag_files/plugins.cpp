#include "tag_files/plugins.h"

#include "cseries/errors.h"
#include "cseries/files.h"
#include "cseries/packing_streams.h"
#include "cseries/text.h"
#include "cseries/unicode.h"
#include "tag_files/tag_groups.h"
#include "tag_files/tag_store.h"
#include "tag_files/tag_table.h"

#include <algorithm>
#include <cstring>
#include <set>

namespace vask {

namespace {

constexpr size_t maximum_plugins = 4096;
constexpr int32_t first_load_order = 2;

struct plugin {
    std::string path;
    tag_file_header header;
    std::string written_name;
};

struct {
    std::vector<plugin> plugins;
    int16_t extra_file = NONE; // slot of the plain plug-in opened on its own
} state;

const plugin *get_plugin(int32_t index)
{
    const bool exists = index >= 0 && index < static_cast<int32_t>(state.plugins.size());
    return exists ? &state.plugins[static_cast<size_t>(index)] : nullptr;
}

std::vector<int16_t> list_ordered_plugins(int32_t load_order)
{
    std::vector<int16_t> found;
    for (size_t i = 0; i < state.plugins.size(); ++i) {
        const tag_file_header &header = state.plugins[i].header;
        if (header.type == ordered_plugin_file && header.version == load_order)
            found.push_back(static_cast<int16_t>(i));
    }
    return found;
}

void add_plugin(const std::string &path)
{
    data_file file;
    std::vector<tag_header> tags; // only to see that they are sound, and the maps there
    std::vector<tag_file_entry_point> entry_points;
    if (!open_data_file(path, file) || (file.header.type != plugin_file && file.header.type != ordered_plugin_file) ||
        !read_tag_headers(file, tags) || !read_entry_points(file, entry_points))
        return;
    std::erase_if(entry_points, [&](const tag_file_entry_point &map) {
        return std::ranges::none_of(
            tags, [&](const tag_header &it) { return it.group == "mesh"_tag && it.subgroup == map.subgroup; });
    });
    const int16_t index = static_cast<int16_t>(state.plugins.size());
    add_entry_points(
        entry_points, index, file.header.type == ordered_plugin_file ? file.header.version : plain_plugin_load_order);
    state.plugins.push_back({path, file.header, file.written_name});
}

// The list as it is sent: a count, then for each plug-in its data checksum, name and address.
constexpr int16_t count_codes[] = {_begin_bs_array, 1, _2byte, _end_bs_array};
constexpr int16_t checksum_codes[] = {_begin_bs_array, 1, _4byte, _end_bs_array};
const registered_byte_swap_definition encoded_plugin_header{"encoded_plugin_header", sizeof(uint16_t), count_codes};
const registered_byte_swap_definition encoded_plugin_data{"encoded_plugin_data", sizeof(uint32_t), checksum_codes};

bool write_plugin(packing_writer &list, const plugin &it, bool has_address)
{
    const tag_file_header &header = it.header;
    const char *name = it.written_name.empty() ? header.name : it.written_name.c_str();
    return list.write_records(encoded_plugin_data, &header.data_checksum) && list.write_string(name, sizeof(header.name) - 1) &&
        list.write_string(has_address ? header.url : "", sizeof(header.url) - 1);
}

int16_t find_plugin(const char *name, uint32_t data_checksum)
{
    for (size_t i = 0; i < state.plugins.size(); ++i) {
        const auto &[path, header, written_name] = state.plugins[i];
        const bool has_name = compare_strings_ignoring_case(written_name.c_str(), name) == 0 ||
            compare_strings_ignoring_case(header.name, name) == 0 ||
            get_shown_text(header.name) == name; // in older films, when the file's name was UTF-8
        if (header.data_checksum == data_checksum && has_name)
            return static_cast<int16_t>(i);
    }
    return NONE;
}

} // namespace

void scan_plugin_folder()
{
    state.plugins.clear();
    remove_entry_points(true);
    for (const std::string &path : scan_directory(plugins_folder, false))
        if (state.plugins.size() < maximum_plugins)
            add_plugin(path);
}

void rescan_plugins()
{
    close_tag_files();
    scan_plugin_folder();
}

bool get_plugin_info(int32_t index, plugin_info &info)
{
    const plugin *found = get_plugin(index);
    if (!found)
        return false;
    copy_text(info.name, found->header.name);
    info.changes_game_data = found->header.flags & holds_game_data;
    info.is_ordered = found->header.type == ordered_plugin_file;
    info.has_entry_points = found->header.entry_point_count != 0;
    return true;
}

std::vector<plugin_info> get_plugin_list()
{
    std::vector<plugin_info> list(state.plugins.size());
    for (size_t i = 0; i < list.size(); ++i)
        get_plugin_info(static_cast<int32_t>(i), list[i]);
    return list;
}

int16_t get_highest_plugin_order()
{
    int16_t highest = first_load_order - 1;
    while (!list_ordered_plugins(highest + 1).empty())
        ++highest;
    return highest;
}

bool open_ordered_plugins(int32_t highest_load_order, uint32_t &data_checksum)
{
    std::vector<int16_t> found;
    for (int32_t load_order = first_load_order; load_order <= highest_load_order; ++load_order) {
        const std::vector<int16_t> plugins = list_ordered_plugins(load_order);
        if (plugins.empty())
            return false;
        found.insert(found.end(), plugins.begin(), plugins.end());
    }
    std::set<uint32_t> checksums; // a plug-in that lies there twice counts once
    for (int16_t index : found)
        if (const uint32_t checksum = state.plugins[static_cast<size_t>(index)].header.data_checksum;
            checksums.insert(checksum).second)
            data_checksum ^= checksum;
    return open_plugin_files(found);
}

bool open_plugin_files(std::span<const int16_t> plugins)
{
    bool all_are_open = true;
    for (int16_t index : plugins) {
        const plugin *found = get_plugin(index);
        // A game may name an ordered plug-in for its map. Opened again, it would hide the later ones.
        if (found &&
            (find_open_tag_file(found->header.name, found->header.data_checksum) != NONE || add_data_file(found->path) != NONE))
            continue;
        all_are_open = false;
        log_message(__FILE__, __LINE__, "the plug-in '%s' can't be opened", found ? found->path.c_str() : "<unknown>");
    }
    return all_are_open;
}

int16_t load_plugin(int16_t index)
{
    unload_plugin();
    const plugin *found = get_plugin(index);
    if (!found)
        return NONE;
    int16_t slot = find_open_tag_file(found->header.name, found->header.data_checksum);
    if (slot == NONE)
        slot = state.extra_file = add_data_file(found->path);
    if (slot != NONE)
        show_tag_of_file(".256"_tag, plugin_icon_code, slot);
    return slot;
}

void unload_plugin()
{
    if (state.extra_file != NONE)
        remove_data_file(state.extra_file);
    forget_extra_plugin();
}

void forget_extra_plugin() { state.extra_file = NONE; }

int32_t encode_plugin_list(std::span<const int16_t> plugins, void *buffer)
{
    std::vector<const plugin *> listed;
    for (int16_t index : plugins)
        if (const plugin *found = get_plugin(index))
            listed.push_back(found);
    uint8_t packed[encoded_plugin_list_size];
    int32_t size = 0;
    const auto pack = [&](bool has_addresses) {
        packing_writer list(packed);
        const auto count = static_cast<uint16_t>(listed.size());
        list.write_records(encoded_plugin_header, &count);
        const bool fits = count <= maximum_plugins_in_game &&
            std::ranges::all_of(listed, [&](const plugin *it) { return write_plugin(list, *it, has_addresses); });
        size = list.get_size();
        return fits;
    };
    if (!pack(true))
        while (!pack(false)) {
            const auto left_out = listed.end() - 2;
            log_message(__FILE__, __LINE__, "the game's list has no room for the plug-in '%s'", (*left_out)->header.name);
            listed.erase(left_out);
        }
    std::memcpy(buffer, packed, static_cast<size_t>(size));
    return size;
}

namespace {

std::string describe_missing_plugin(const std::string &name, const std::string &address)
{
    const std::string protocol = address.find("://") == address.npos ? "http://" : "";
    return name + (address.empty() ? "" : " - " + protocol + address) + '\r';
}

} // namespace

bool decode_plugin_list(std::vector<int16_t> &plugins, const void *encoded, int32_t size, std::string *missing)
{
    plugins.clear();
    if (missing)
        missing->clear();
    uint16_t count;
    if (size < 0 || size > encoded_plugin_list_size)
        return false;
    packing_reader packet({static_cast<const uint8_t *>(encoded), static_cast<size_t>(size)});
    if (!packet.read_records(encoded_plugin_header, &count) || count > maximum_plugins_in_game)
        return false;

    bool all_are_here = true;
    for (; count > 0; --count) {
        uint32_t data_checksum;
        char name[sizeof(tag_file_header::name)];
        char url[sizeof(tag_file_header::url)];
        const bool has_checksum = packet.read_records(encoded_plugin_data, &data_checksum);
        const bool has_name = packet.read_string(name);
        const bool has_url = packet.read_string(url);
        const int16_t index = has_checksum && has_name && has_url ? find_plugin(name, data_checksum) : NONE;
        if (index != NONE) {
            plugins.push_back(index);
            continue;
        }
        all_are_here = false;
        if (missing)
            *missing += describe_missing_plugin(has_name ? name : "<unknown>", has_url ? url : "<unknown>");
    }
    return all_are_here;
}

} // namespace vask
