#include "tag_files/tag_files.h"

#include "cseries/errors.h"
#include "cseries/exit_procedures.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "tag_files/plugins.h"
#include "tag_files/tag_groups.h"
#include "tag_files/tag_store.h"
#include "tag_files/tag_table.h"

#include <array>

namespace vask {

namespace {

constexpr int32_t maximum_open_data_files = 64; // all installed ones, ordered plug-ins, a game's list and one extra
constexpr int32_t maximum_listed_tags = 1024;
constexpr uint32_t checksum_without_data = 258;

struct {
    std::array<data_file, maximum_open_data_files> files;
    uint32_t checksum = checksum_without_data;
} store;

void create_tag_folders()
{
    for (const char *folder : {local_tags_folder, plugins_folder, installed_tags_folder})
        if (platform::find_entry(folder) != platform::entry_kind::folder &&
            platform::create_folder(folder) != platform::file_ok)
            report_error(error_file_create, __FILE__, __LINE__, "couldn't create tags folder '%s'.", folder);
}

void open_install_files()
{
    for (int destination = small_install; destination < number_of_destinations; ++destination) {
        data_file file;
        if (!open_data_file(get_install_file_path(static_cast<tag_destination>(destination)), file) ||
            file.header.type != install_file)
            continue;
        const int16_t slot = add_data_file(file);
        std::vector<tag_file_entry_point> entry_points;
        if (slot == NONE)
            continue;
        store.checksum ^= store.files[slot].header.data_checksum;
        if (read_entry_points(store.files[slot], entry_points))
            add_entry_points(entry_points, no_plugin, installed_load_order);
    }
}

void open_local_tags()
{
    bool changes_game = false;
    scan_local_tags(changes_game);
    if (changes_game)
        store.checksum ^= machine_tick_count(); // nobody else has this data
    add_local_entry_points();
}

} // namespace

void initialize_tag_files()
{
    static bool is_registered = false;
    if (!is_registered)
        register_atexit_function(__FILE__, __LINE__, close_tag_files);
    is_registered = true;
    create_tag_folders();
    scan_plugin_folder();
}

bool open_tag_files(bool data_files_only, std::span<const int16_t> plugins, uint16_t highest_load_order)
{
    close_tag_files();
    remove_entry_points(false);
    store.checksum = checksum_without_data;

    open_install_files();
    const int32_t highest = highest_load_order == every_load_order ? get_highest_plugin_order() : highest_load_order;
    bool all_are_open = open_ordered_plugins(highest, store.checksum);
    all_are_open &= open_plugin_files(plugins);
    if (!data_files_only)
        open_local_tags();
    return all_are_open;
}

void close_tag_files()
{
    close_local_tag_file();
    forget_extra_plugin();
    for (data_file &file : store.files)
        file.file.close();
    clear_tag_table();
}

void flush_tag_files() { close_local_tag_file(); }

uint32_t get_tag_checksum() { return store.checksum; }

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
    const bool lies_in_tag = uint64_t{offset} + size <= static_cast<uint32_t>(header->data_size);
    if (header->file_index == NONE) {
        if (lies_in_tag && read_local_tag(identifier, offset, size, buffer))
            return true;
        return report_error(error_warning, __FILE__, __LINE__, "single_file_read() failed in tag_file_read()");
    }
    if (lies_in_tag && store.files[header->file_index].file.read(int64_t{header->data_offset} + offset, size, buffer))
        return true;
    return report_error(error_warning, __FILE__, __LINE__, "file_read_from_position() failed in tag_file_read()");
}

} // namespace vask
