#include "tag_files/tag_files.h"

#include "cseries/errors.h"
#include "cseries/exit_procedures.h"
#include "cseries/files.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "cseries/unicode.h"
#include "tag_files/plugins.h"
#include "tag_files/tag_groups.h"
#include "tag_files/tag_store.h"
#include "tag_files/tag_table.h"

#include <algorithm>
#include <array>
#include <bitset>

namespace vask {

namespace {

constexpr int32_t maximum_listed_tags = 1024;
constexpr uint32_t checksum_without_data = 258;
constexpr uint32_t read_ahead_size = 16384;

struct read_ahead_window {
    int16_t slot = NONE; // of the data file
    int64_t start = 0;
    std::vector<uint8_t> bytes;
};

struct {
    std::array<data_file, maximum_open_data_files> files;
    std::bitset<number_of_destinations> open_install_files;
    uint32_t data_checksum = 0; // of the install files and the ordered plug-ins
    bool local_tags_change_game = false;
    uint32_t checksum = checksum_without_data;
    read_ahead_window window;
} store;

void create_tag_folders()
{
    for (int32_t index = 0; index < number_of_tag_folders; ++index)
        if (const char *folder = get_tag_file_folder_name(index);
            platform::find_entry(folder) != platform::entry_kind::folder &&
            platform::create_folder(folder) != platform::file_ok)
            report_error(error_file_create, __FILE__, __LINE__, "couldn't create tags folder '%s'.", folder);
}

bool open_install_file(tag_destination destination, platform::file_root root)
{
    data_file file;
    if (!is_root_available(root) || !open_data_file(get_install_file_path(destination), file, root) ||
        file.header.type != install_file)
        return false;
    const int16_t slot = add_data_file(file);
    if (slot == NONE)
        return false;
    store.data_checksum ^= store.files[slot].header.data_checksum;
    if (std::vector<tag_file_entry_point> entry_points; read_entry_points(store.files[slot], entry_points))
        add_entry_points(entry_points, no_plugin, installed_load_order);
    return true;
}

void open_missing_install_files()
{
    for (size_t index = small_install; index < number_of_destinations; ++index)
        for (platform::file_root root : {platform::file_root::game_folder, platform::file_root::disc})
            if (!store.open_install_files[index])
                store.open_install_files[index] = open_install_file(static_cast<tag_destination>(index), root);
}

void update_checksum()
{
    store.checksum = checksum_without_data ^ store.data_checksum;
    if (store.local_tags_change_game)
        store.checksum ^= machine_tick_count(); // nobody else has this data
}

bool lies_in_tag(const tag_header &header, int64_t offset, int64_t size)
{
    return offset >= 0 && size >= 0 && offset + size <= header.data_size;
}

// Afterwards the window holds these bytes of the file.
bool move_window(int16_t slot, int64_t position, uint32_t size)
{
    read_ahead_window &window = store.window;
    if (window.slot == slot && position >= window.start && position + size <= window.start + std::ssize(window.bytes))
        return true;
    const data_file &file = store.files[slot];
    window.bytes.resize(static_cast<size_t>(std::min<int64_t>(read_ahead_size, file.header.file_size - position)));
    window.start = position;
    window.slot = file.file.read(position, static_cast<uint32_t>(window.bytes.size()), window.bytes.data()) ? slot : NONE;
    return window.slot != NONE;
}

} // namespace

void initialize_tag_files()
{
    static bool is_registered = false;
    if (!is_registered)
        register_atexit_function(__FILE__, __LINE__, close_tag_files);
    is_registered = true;
    platform::set_name_conversion({get_shown_text, read_shown_text}); // tag names are file names
    set_root_volume_label(game_disc_label);
    create_tag_folders();
    scan_plugin_folder();
}

bool open_tag_files(bool data_files_only, std::span<const int16_t> plugins, uint16_t highest_load_order)
{
    close_tag_files();
    remove_entry_points(false);

    open_missing_install_files();
    const int32_t highest = highest_load_order == every_load_order ? get_highest_plugin_order() : highest_load_order;
    bool all_are_open = open_ordered_plugins(highest, store.data_checksum);
    all_are_open &= open_plugin_files(plugins);
    if (!data_files_only) {
        scan_local_tags(store.local_tags_change_game);
        add_local_entry_points();
    }
    update_checksum();
    return all_are_open;
}

void close_tag_files()
{
    close_local_tag_file();
    forget_extra_plugin();
    for (data_file &file : store.files)
        file.file.close();
    store.open_install_files.reset();
    store.data_checksum = 0;
    store.local_tags_change_game = false;
    store.window = {};
    clear_tag_table();
}

void flush_tag_files() { close_local_tag_file(); }

uint32_t get_tag_checksum() { return store.checksum; }

void compute_tag_checksum()
{
    open_missing_install_files();
    update_checksum();
}

bool tag_lies_on_disc(tag_identifier identifier)
{
    const tag_header *header = get_visible_tag_header(identifier);
    return header && header->file_index != NONE && store.files[header->file_index].root == platform::file_root::disc;
}

int16_t add_data_file(const std::string &path)
{
    data_file file;
    return open_data_file(path, file) ? add_data_file(file) : NONE;
}

int16_t add_data_file(data_file &file)
{
    int16_t slot = 0;
    while (slot < maximum_open_data_files && store.files[slot].file.is_open())
        ++slot;
    if (slot == maximum_open_data_files || file.header.tag_count > count_free_tag_slots()) {
        log_message(__FILE__, __LINE__, "there is no room for the tags of '%s'", file.path.c_str());
        return NONE;
    }
    std::vector<tag_header> headers;
    if (!read_tag_headers(file, headers))
        return NONE;
    if (file.header.type == cache_file) // it stands in for the disc, never for a plug-in
        std::erase_if(headers, [](const tag_header &it) { return !tag_lies_on_disc(find_tag(it.group, it.subgroup)); });
    for (tag_header &header : headers) {
        header.file_index = static_cast<int8_t>(slot);
        add_tag_header(header);
    }
    store.files[slot] = std::move(file);
    return slot;
}

void remove_data_file(int16_t slot)
{
    std::vector<tag_identifier> tags;
    for (int16_t tag_slot : get_tag_slots(no_tag))
        if (get_tag_header(tag_slot)->file_index == slot)
            tags.push_back(get_tag_identifier(tag_slot));
    for (tag_identifier identifier : tags)
        remove_tag_header(identifier);
    store.files[slot].file.close();
    store.window = {};
}

int16_t find_open_tag_file(const char *name, uint32_t data_checksum)
{
    for (int16_t slot = 0; slot < maximum_open_data_files; ++slot) {
        const data_file &file = store.files[slot];
        if (file.file.is_open() && file.header.data_checksum == data_checksum &&
            compare_strings_ignoring_case(file.header.name, name) == 0)
            return slot;
    }
    return NONE;
}

bool tag_matches_criteria(const tag_header &header, const tag_info &criteria)
{
    const tag_info any;
    return (criteria.group == any.group || header.group == criteria.group) &&
        (criteria.subgroup == any.subgroup || header.subgroup == criteria.subgroup) &&
        (criteria.file_type == any.file_type || header.file_type == criteria.file_type) &&
        (criteria.destination == any.destination || header.destination == criteria.destination) &&
        (criteria.size == any.size || header.data_size == criteria.size) &&
        (criteria.user_data == any.user_data || header.user_data == criteria.user_data) &&
        (criteria.version == any.version || header.version >= criteria.version) &&
        (!criteria.name[0] || compare_strings_ignoring_case(header.name, criteria.name) == 0);
}

std::vector<tag_identifier> search_tags(const tag_info &criteria, int32_t maximum)
{
    std::vector<tag_identifier> found;
    for (int16_t slot : get_tag_slots(criteria.group)) {
        if (static_cast<int32_t>(found.size()) >= maximum)
            break;
        const tag_header *header = get_visible_tag_header(slot);
        if (header && tag_matches_criteria(*header, criteria))
            found.push_back(get_tag_identifier(slot));
    }
    return found;
}

tag_identifier find_tag_by_name(tag group, const char *name)
{
    if (!*name) // as a criterion it would stand for any
        return no_tag_identifier;
    tag_info criteria;
    criteria.group = group;
    copy_text(criteria.name, name);
    const std::vector<tag_identifier> found = search_tags(criteria, 1);
    return found.empty() ? no_tag_identifier : found.front();
}

std::vector<tag_identifier> list_tags_of_group(tag group)
{
    tag_info criteria;
    criteria.group = group;
    return search_tags(criteria, maximum_listed_tags);
}

int32_t count_tags_of_group(tag group) { return static_cast<int32_t>(list_tags_of_group(group).size()); }

tag_identifier get_nth_tag_of_group(tag group, int32_t n)
{
    if (n < 0 || n >= maximum_listed_tags)
        return no_tag_identifier;
    for (int16_t slot : get_tag_slots(group)) {
        const tag_header *header = get_visible_tag_header(slot);
        if (header && (group == no_tag || header->group == group) && n-- == 0)
            return get_tag_identifier(slot);
    }
    return no_tag_identifier;
}

bool get_tag_info(tag_identifier identifier, tag_info &info)
{
    const tag_header *header = get_visible_tag_header(identifier);
    if (!header)
        return false;
    copy_text(info.name, header->name);
    info.user_data = header->user_data;
    info.version = header->version;
    info.destination = header->destination;
    info.file_type = header->file_type;
    info.size = header->data_size;
    info.group = header->group;
    info.subgroup = header->subgroup;
    return true;
}

const char *get_tag_name(tag_identifier identifier)
{
    const tag_header *header = get_tag_header(identifier);
    return header ? header->name : "<unknown>";
}

tag get_tag_group(tag_identifier identifier)
{
    const tag_header *header = get_visible_tag_header(identifier);
    return header ? header->group : no_tag;
}

tag get_tag_subgroup(tag_identifier identifier)
{
    const tag_header *header = get_visible_tag_header(identifier);
    return header ? header->subgroup : no_tag;
}

int32_t get_tag_size(tag_identifier identifier)
{
    const tag_header *header = get_visible_tag_header(identifier);
    return header ? header->data_size : -1;
}

uint32_t get_tag_user_data(tag_identifier identifier)
{
    const tag_header *header = get_visible_tag_header(identifier);
    return header ? header->user_data : 0xFFFFFFFF;
}

int16_t get_tag_version(tag_identifier identifier)
{
    const tag_header *header = get_visible_tag_header(identifier);
    return header ? header->version : int16_t{-1};
}

int16_t get_tag_file_type(tag_identifier identifier)
{
    const tag_header *header = get_visible_tag_header(identifier);
    return header ? header->file_type : int16_t{-1};
}

int16_t get_tag_destination(tag_identifier identifier)
{
    const tag_header *header = get_visible_tag_header(identifier);
    return header ? header->destination : int16_t{-1};
}

int32_t get_tag_offset(tag_identifier identifier)
{
    const tag_header *header = get_tag_header(identifier);
    return header ? header->data_offset : -1;
}

bool tag_file_read(tag_identifier identifier, uint32_t offset, uint32_t size, void *buffer)
{
    const tag_header *header = get_visible_tag_header(identifier);
    if (!header)
        return false;

    if (header->file_index == NONE) {
        if (lies_in_tag(*header, offset, size) && read_local_tag(identifier, offset, size, buffer))
            return true;
        return report_error(error_warning, __FILE__, __LINE__, "single_file_read() failed in tag_file_read()");
    }
    if (lies_in_tag(*header, offset, size) &&
        store.files[header->file_index].file.read(int64_t{header->data_offset} + offset, size, buffer))
        return true;
    return report_error(error_warning, __FILE__, __LINE__, "file_read_from_position() failed in tag_file_read()");
}

bool tag_file_read_ahead(tag_identifier identifier, uint32_t offset, uint32_t size, void *buffer)
{
    const tag_header *header = get_visible_tag_header(identifier);
    if (!header || header->file_index == NONE || size > read_ahead_size || !lies_in_tag(*header, offset, size))
        return tag_file_read(identifier, offset, size, buffer);
    const int64_t position = int64_t{header->data_offset} + offset;
    if (!move_window(header->file_index, position, size))
        return report_error(error_warning, __FILE__, __LINE__, "file_read_from_position() failed in tag_file_read_ahead()");
    std::copy_n(store.window.bytes.begin() + (position - store.window.start), size, static_cast<uint8_t *>(buffer));
    return true;
}

bool read_tag_data(tag_identifier identifier, int64_t offset, int64_t size, std::vector<uint8_t> &data, bool reads_ahead)
{
    const tag_header *header = get_visible_tag_header(identifier);
    if (!header || !lies_in_tag(*header, offset, size))
        return false;
    data.resize(static_cast<size_t>(size));
    const auto read = reads_ahead ? tag_file_read_ahead : tag_file_read;
    return data.empty() || read(identifier, static_cast<uint32_t>(offset), static_cast<uint32_t>(size), data.data());
}

bool read_tag_without_plugins(tag group, tag subgroup, std::vector<uint8_t> &data)
{
    const tag_identifier identifier = find_tag_without_plugins(group, subgroup);
    const tag_header *header = get_tag_header(identifier);
    if (!header)
        return false;
    const auto size = static_cast<uint32_t>(header->data_size);
    data.resize(size);
    return header->file_index == NONE ? read_local_tag(identifier, 0, size, data.data())
                                      : store.files[header->file_index].file.read(header->data_offset, size, data.data());
}

void log_tag_file(tag_identifier identifier)
{
    const tag_header *header = get_tag_header(identifier);
    if (!header)
        return;
    const std::string file = header->file_index == NONE ? get_group_folder_specification(header->group) + '\\' + header->name
                                                        : store.files[header->file_index].path;
    log_message(
        nullptr, NONE, "\t'%s' (%s) came from the file '%s'", header->name, get_tag_group_name(header->group), file.c_str());
}

} // namespace vask
