#include "tag_files/plugins.h"

#include "cseries/byte_swapping.h"
#include "cseries/errors.h"
#include "cseries/text.h"
#include "tag_files/tag_groups.h"
#include "tag_files/tag_store.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace vask {

namespace {

constexpr size_t maximum_plugins = 512;
constexpr int32_t first_load_order = 2;

struct plugin {
    std::string path;
    tag_file_header header;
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
    std::vector<tag_header> tags; // only to see that they are sound
    std::vector<tag_file_entry_point> entry_points;
    if (!open_data_file(path, file) || (file.header.type != plugin_file && file.header.type != ordered_plugin_file) ||
        !read_tag_headers(file, tags) || !read_entry_points(file, entry_points))
        return;
    const int16_t index = static_cast<int16_t>(state.plugins.size());
    add_entry_points(
        entry_points, index, file.header.type == ordered_plugin_file ? file.header.version : plain_plugin_load_order);
    state.plugins.push_back({path, file.header});
}

// The list as it is sent: a count, then for each plug-in its data checksum, name and address.
class packet_reader {
public:
    packet_reader(const void *data, int32_t size) : position(static_cast<const uint8_t *>(data)), end(position + size) {}

    bool read_16(uint16_t &value)
    {
        const uint8_t *bytes = take(2);
        if (bytes)
            value = read_big_endian_16(bytes);
        return bytes;
    }
    bool read_32(uint32_t &value)
    {
        const uint8_t *bytes = take(4);
        if (bytes)
            value = read_big_endian_32(bytes);
        return bytes;
    }
    template <size_t size> bool read_text(char (&text)[size]) // with its end
    {
        const uint8_t *limit = position + std::min<ptrdiff_t>(size, end - position);
        const uint8_t *zero = std::find(position, limit, 0);
        if (zero == limit)
            return false;
        std::copy(position, zero + 1, text);
        position = zero + 1;
        return true;
    }

private:
    const uint8_t *take(ptrdiff_t count)
    {
        return end - position >= count ? std::exchange(position, position + count) : nullptr;
    }

    const uint8_t *position;
    const uint8_t *end;
};

void append_text(std::vector<uint8_t> &packet, const char *text)
{
    packet.insert(packet.end(), text, text + std::strlen(text) + 1);
}

int16_t find_plugin(const char *name, uint32_t data_checksum)
{
    for (size_t i = 0; i < state.plugins.size(); ++i) {
        const tag_file_header &header = state.plugins[i].header;
        if (header.data_checksum == data_checksum && compare_strings_ignoring_case(header.name, name) == 0)
            return static_cast<int16_t>(i);
    }
    return NONE;
}

} // namespace

void scan_plugin_folder()
{
    state.plugins.clear();
    remove_entry_points(true);
    for (const platform::folder_entry &entry : platform::list_folder(plugins_folder))
        if (!entry.is_folder && state.plugins.size() < maximum_plugins)
            add_plugin(std::string(plugins_folder) + '\\' + entry.name);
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
    for (int16_t index : found)
        data_checksum ^= state.plugins[static_cast<size_t>(index)].header.data_checksum;
    return open_plugin_files(found);
}

bool open_plugin_files(std::span<const int16_t> plugins)
{
    bool all_are_open = true;
    for (int16_t index : plugins) {
        const plugin *found = get_plugin(index);
        all_are_open &= found && add_data_file(found->path) != NONE;
    }
    return all_are_open;
}

int16_t load_plugin(int16_t index)
{
    unload_plugin();
    const plugin *found = get_plugin(index);
    if (!found)
        return NONE;
    const int16_t slot = find_open_tag_file(found->header.name, found->header.data_checksum);
    if (slot != NONE)
        return slot;
    return state.extra_file = add_data_file(found->path);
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
    std::vector<uint8_t> packet(2);
    uint16_t count = 0;
    for (int16_t index : plugins) {
        const plugin *found = get_plugin(index);
        if (!found)
            continue;
        std::vector<uint8_t> packed(4);
        write_big_endian_32(packed.data(), found->header.data_checksum);
        append_text(packed, found->header.name);
        append_text(packed, found->header.url);
        if (count == maximum_plugins_in_game || packet.size() + packed.size() > encoded_plugin_list_size) {
            log_message(__FILE__, __LINE__, "the game's list has no room for the plug-in '%s'", found->header.name);
            continue;
        }
        packet.insert(packet.end(), packed.begin(), packed.end());
        ++count;
    }
    write_big_endian_16(packet.data(), count);
    std::memcpy(buffer, packet.data(), packet.size());
    return static_cast<int32_t>(packet.size());
}

bool decode_plugin_list(std::vector<int16_t> &plugins, const void *encoded, int32_t size, std::string *missing)
{
    plugins.clear();
    if (missing)
        missing->clear();
    uint16_t count;
    if (size < 0 || size > encoded_plugin_list_size)
        return false;
    packet_reader packet(encoded, size);
    if (!packet.read_16(count) || count > maximum_plugins_in_game)
        return false;

    bool all_are_here = true;
    for (; count > 0; --count) {
        uint32_t data_checksum;
        char name[sizeof(tag_file_header::name)];
        char url[sizeof(tag_file_header::url)];
        const bool has_checksum = packet.read_32(data_checksum);
        const bool has_name = packet.read_text(name);
        const bool has_url = packet.read_text(url);
        const int16_t index = has_checksum && has_name && has_url ? find_plugin(name, data_checksum) : NONE;
        if (index != NONE) {
            plugins.push_back(index);
            continue;
        }
        all_are_here = false;
        if (missing)
            *missing += std::string(has_name ? name : "<unknown>") + " - http://" + (has_url ? url : "<unknown>") + '\r';
    }
    return all_are_here;
}

} // namespace vask
