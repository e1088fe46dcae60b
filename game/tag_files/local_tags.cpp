#include "tag_files/local_tags.h"

#include "cseries/errors.h"
#include "cseries/text.h"
#include "tag_files/tag_groups.h"
#include "tag_files/tag_store.h"
#include "tag_files/tag_table.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

constexpr uint32_t local_data_offset = sizeof(tag_header);

struct {
    tag_identifier tag = no_tag_identifier;
    bool is_writable = false;
    open_file file;
    std::string path;
} cached_file;

std::string get_local_tag_path(const tag_header &header)
{
    return get_group_folder_specification(header.group) + '\\' + header.name;
}

void set_name(tag_header &header, const char *name)
{
    std::memset(header.name, 0, sizeof(header.name));
    copy_text(header.name, name);
}

bool name_is_valid(const std::string &name)
{
    if (name.size() > maximum_tag_name_length)
        return false;
    std::string cleaned = name;
    return !clean_tag_name(cleaned.data());
}

bool is_valid_destination(int32_t destination) { return destination >= no_destination && destination < number_of_destinations; }

bool is_valid(const tag_header &header, tag group)
{
    return header.signature == tag_header::expected_signature && header.group == group && header.file_type == local_tag_file &&
        header.data_offset == local_data_offset && header.file_index == NONE && is_valid_destination(header.destination);
}

bool read_local_tag_header(const std::string &folder, const std::string &name, tag group, tag_header &header)
{
    open_file file;
    if (!name_is_valid(name) || !file.open(folder + '\\' + name, platform::read_access) ||
        !file.read(0, sizeof(header), &header))
        return false;
    const int64_t data_size = file.length() - local_data_offset;
    byte_swap_data(tag_header_byte_swapping, &header);
    if (!is_valid(header, group) || data_size > INT32_MAX)
        return false;
    header.data_size = static_cast<int32_t>(data_size);
    set_name(header, name.c_str());
    return true;
}

tag make_unique_subgroup(tag group, tag subgroup)
{
    while (subgroup == no_tag || find_tag(group, subgroup) != no_tag_identifier)
        ++subgroup;
    return subgroup;
}

// These don't change how a game plays.
bool is_standard_local_group(tag group)
{
    constexpr tag groups[] = {"obpc"_tag, "form"_tag, "stli"_tag, "pref"_tag, "prel"_tag, "reco"_tag, "save"_tag};
    return std::find(std::begin(groups), std::end(groups), group) != std::end(groups);
}

// Opening a file for writing takes its write protection away.
bool open_local_tag_file(tag_identifier identifier, platform::file_access access)
{
    const tag_header *header = get_tag_header(identifier);
    if (!header)
        return false;
    identifier = get_tag_identifier(static_cast<int32_t>(identifier & 0xFFFF));
    if (cached_file.tag == identifier && (cached_file.is_writable || access == platform::read_access))
        return true;
    close_local_tag_file();
    cached_file.path = get_local_tag_path(*header);
    if (!cached_file.file.open(cached_file.path, access))
        return report_error(error_file_open, __FILE__, __LINE__, "couldn't open local tag file '%s'.", header->name);
    cached_file.tag = identifier;
    cached_file.is_writable = access != platform::read_access;
    return true;
}

int32_t get_local_tag_data_size()
{
    return static_cast<int32_t>(std::clamp<int64_t>(cached_file.file.length() - local_data_offset, 0, INT32_MAX));
}

bool single_file_read(uint32_t position, uint32_t size, void *buffer)
{
    if (cached_file.file.read(position, size, buffer))
        return true;
    return report_error(error_file_read, __FILE__, __LINE__, "couldn't read #%u bytes from offset #%u in local tag '%s'", size,
        position, cached_file.path.c_str());
}

bool single_file_write(uint32_t position, uint32_t size, const void *data)
{
    if (cached_file.file.write(position, size, data))
        return true;
    return report_error(error_file_write, __FILE__, __LINE__, "couldn't write #%u bytes to offset #%u in local tag '%s'", size,
        position, cached_file.path.c_str());
}

bool write_local_tag_header(tag_identifier identifier)
{
    if (!open_local_tag_file(identifier, platform::read_write_access))
        return false;
    tag_header stored = *get_tag_header(identifier);
    byte_swap_data(tag_header_byte_swapping, &stored);
    return single_file_write(0, sizeof(stored), &stored);
}

bool create_group_folder(tag group)
{
    const std::string folder = get_group_folder_specification(group);
    return platform::find_entry(folder.c_str()) == platform::entry_kind::folder ||
        platform::create_folder(folder.c_str()) == platform::file_ok ||
        report_error(error_file_create, __FILE__, __LINE__, "couldn't create tag subfolder '%s'", folder.c_str());
}

bool is_empty_file(const std::string &path)
{
    open_file file;
    return file.open(path, platform::read_access) && file.length() == 0;
}

// An empty file, which a full disk or a crash left behind, is no tag: nobody would ever delete it.
bool create_local_tag_file(const tag_header &header)
{
    if (!create_group_folder(header.group))
        return false;
    const std::string path = get_local_tag_path(header);
    if (platform::create_new_file(path.c_str()) != platform::file_ok && !is_empty_file(path))
        return report_error(error_file_create, __FILE__, __LINE__, "couldn't create local tag file '%s'", path.c_str());
    return true;
}

// The tag leaves the store only when its file is gone.
bool delete_local_tag_file(tag_identifier identifier)
{
    close_local_tag_file();
    const std::string path = get_local_tag_path(*get_tag_header(identifier));
    const platform::file_error error = platform::delete_file(path.c_str());
    if (error != platform::file_ok && error != platform::file_missing)
        return report_error(error_file_create, __FILE__, __LINE__, "couldn't delete local tag file '%s'", path.c_str());
    remove_tag_header(identifier);
    return true;
}

std::vector<tag_identifier> find_tags_by_name(tag group, const char *name)
{
    tag_info criteria;
    criteria.group = group;
    copy_text(criteria.name, name);
    return search_tags(criteria);
}

// Hidden ones too, as their files hold the name.
std::vector<tag_identifier> find_local_tags_by_name(tag group, const char *name)
{
    std::vector<tag_identifier> found;
    for (int16_t slot : get_tag_slots(group)) {
        const tag_header *header = get_tag_header(slot);
        if (header->group == group && header->file_index == NONE && compare_strings_ignoring_case(header->name, name) == 0)
            found.push_back(get_tag_identifier(slot));
    }
    return found;
}

tag_header build_local_header(tag group, tag subgroup, const char *name, int16_t version)
{
    tag_header header{};
    set_name(header, name);
    header.group = group;
    header.subgroup = subgroup;
    header.data_offset = local_data_offset;
    header.version = version;
    header.destination = find_tag_group(group)->destination;
    header.file_index = NONE;
    header.signature = tag_header::expected_signature;
    return header;
}

// A tag that replaces another keeps its subgroup.
tag choose_subgroup(tag group, const char *name)
{
    const std::vector<tag_identifier> replaced = find_tags_by_name(group, name);
    return replaced.empty() ? make_unique_subgroup(group, derive_subgroup_from_name(name)) : get_tag_subgroup(replaced.back());
}

// The tag whose file a name means: where several differ only in case, the one spelt so.
tag_identifier find_owner_of_file(tag group, const char *name)
{
    const std::vector<tag_identifier> found = find_local_tags_by_name(group, name);
    for (tag_identifier identifier : found)
        if (!std::strcmp(get_tag_name(identifier), name))
            return identifier;
    return found.empty() ? no_tag_identifier : found.front();
}

tag_identifier add_local_tag(const tag_header &header)
{
    if (!create_local_tag_file(header))
        return no_tag_identifier;
    const tag_identifier identifier = add_tag_header(header);
    if (identifier == no_tag_identifier || write_local_tag_header(identifier))
        return identifier;
    delete_local_tag_file(identifier); // an empty one would hide the installed tag
    return no_tag_identifier;
}

// The file is complete, or as it was. One that it replaces takes the letter case of the header's name.
bool write_whole_local_tag_file(tag_header header, std::span<const uint8_t> data)
{
    const std::string path = get_local_tag_path(header);
    header.data_size = static_cast<int32_t>(data.size());
    std::vector<uint8_t> file(local_data_offset + data.size());
    byte_swap_copy_data(tag_header_byte_swapping.name, file.data(), &header, sizeof(header), 1, tag_header_byte_swapping.codes);
    std::ranges::copy(data, file.begin() + local_data_offset);

    close_local_tag_file();
    if (platform::write_whole_file(path.c_str(), file.data(), file.size()) != platform::file_ok)
        return false;
    platform::rename_file(path.c_str(), path.c_str());
    return true;
}

struct clean_name {
    char text[sizeof(tag_header::name)];
    explicit clean_name(const char *name)
    {
        copy_text(text, name);
        clean_tag_name(text);
    }
};

template <class number> bool set_tag_number(tag_identifier &identifier, number tag_info::*which, number value)
{
    tag_info info;
    if (!get_tag_info(identifier, info))
        return false;
    info.*which = value;
    return set_tag_info(identifier, info);
}

} // namespace

void scan_local_tags(bool &changes_game)
{
    for (const tag_group_entry *group = next_tag_group(nullptr); group; group = next_tag_group(group)) {
        const std::string folder = get_group_folder_specification(group->group);
        for (const platform::folder_entry &entry : platform::list_folder(folder.c_str())) {
            tag_header header;
            if (entry.is_folder || !read_local_tag_header(folder, entry.name, group->group, header))
                continue;
            if (group->flags & group_has_unique_codes)
                header.subgroup = make_unique_subgroup(group->group, header.subgroup);
            if (!is_standard_local_group(group->group))
                changes_game = true;
            const tag_header *rival = get_visible_tag_header(find_tag(header.group, header.subgroup));
            if (add_tag_header(header) == no_tag_identifier)
                return;
            if (rival && rival->file_index == NONE && !(group->flags & group_is_personal)) // a player's own are read by name
                log_message(__FILE__, __LINE__, "'%s' and '%s' in '%s' have one code: '%s' is used", rival->name, header.name,
                    folder.c_str(), get_tag_name(find_tag(header.group, header.subgroup)));
        }
    }
}

bool read_local_tag(tag_identifier identifier, uint32_t offset, uint32_t size, void *buffer)
{
    return open_local_tag_file(identifier, platform::read_access) && single_file_read(local_data_offset + offset, size, buffer);
}

void close_local_tag_file()
{
    cached_file.file.close();
    cached_file.tag = no_tag_identifier;
}

tag_identifier create_local_tag(tag group, const char *name, int16_t version)
{
    const clean_name cleaned(name);
    return create_local_tag_with_subgroup(group, choose_subgroup(group, cleaned.text), cleaned.text, version);
}

tag_identifier write_whole_local_tag(tag group, const char *name, int16_t version, std::span<const uint8_t> data)
{
    const clean_name cleaned(name);
    if (!find_tag_group(group) || !create_group_folder(group))
        return no_tag_identifier;
    const tag_identifier replaced = find_owner_of_file(group, cleaned.text);
    const tag subgroup =
        replaced == no_tag_identifier ? choose_subgroup(group, cleaned.text) : get_tag_header(replaced)->subgroup;
    tag_header header = build_local_header(group, subgroup, cleaned.text, version);
    if (replaced == no_tag_identifier && count_free_tag_slots() == 0)
        return add_tag_header(header); // reports it, and leaves a file that is there: it may hold the player's progress
    if (!write_whole_local_tag_file(header, data)) {
        report_error(
            error_file_write, __FILE__, __LINE__, "couldn't create local tag file '%s'", get_local_tag_path(header).c_str());
        return no_tag_identifier;
    }
    remove_tag_header(replaced);
    header.data_size = static_cast<int32_t>(data.size());
    return add_tag_header(header);
}

bool read_whole_local_tag(tag group, const char *name, int16_t version, std::span<uint8_t> data)
{
    const tag_identifier identifier = find_owner_of_file(group, clean_name(name).text);
    const tag_header *header = get_tag_header(identifier);
    return header && header->version == version && static_cast<size_t>(header->data_size) == data.size() &&
        read_local_tag(identifier, 0, static_cast<uint32_t>(data.size()), data.data());
}

tag_identifier create_local_tag_with_subgroup(tag group, tag subgroup, const char *name, int16_t version)
{
    if (!find_tag_group(group)) {
        report_error(error_warning, __FILE__, __LINE__, "can't create '%s' in an unknown group", name);
        return no_tag_identifier;
    }
    const clean_name cleaned(name);
    for (tag_identifier replaced : find_local_tags_by_name(group, cleaned.text))
        delete_local_tag_file(replaced);
    return add_local_tag(build_local_header(group, subgroup, cleaned.text, version));
}

bool delete_local_tag(tag_identifier identifier)
{
    const tag_header *header = get_visible_tag_header(identifier);
    if (!header)
        return false;
    if (header->file_index != NONE)
        return report_error(
            error_warning, __FILE__, __LINE__, "can't delete '%s' because it is not a local tag.", header->name);
    return delete_local_tag_file(identifier);
}

tag_identifier find_renamed_copy(tag group, const char *name)
{
    const auto has_name = [name](const char *other) { return compare_strings_ignoring_case(other, name) == 0; };
    for (int16_t slot : get_tag_slots(group)) {
        const tag_header *header = get_tag_header(slot);
        const tag_identifier visible = find_tag(group, header->subgroup);
        if (header->file_index != NONE && has_name(header->name) && !has_name(get_tag_name(visible)))
            return visible;
    }
    return no_tag_identifier;
}

int32_t count_hidden_local_tags()
{
    return static_cast<int32_t>(std::ranges::count_if(get_tag_slots(no_tag), [](int16_t slot) {
        const tag_header &it = *get_tag_header(static_cast<uint16_t>(slot));
        return it.file_index == NONE && it.flags & tag_is_hidden && !(find_tag_group(it.group)->flags & group_is_personal) &&
            !std::strstr(it.name, get_tag_name(find_tag(it.group, it.subgroup)));
    }));
}

void remeasure_local_tag(tag_identifier identifier)
{
    close_local_tag_file(); // its file may have been replaced
    tag_header *header = get_visible_tag_header(identifier);
    if (header && header->file_index == NONE && open_local_tag_file(identifier, platform::read_access) &&
        cached_file.file.length() >= local_data_offset)
        header->data_size = get_local_tag_data_size(); // from a shorter file, which is no tag, the old size can't be read
}

bool make_tag_local(tag_identifier &identifier)
{
    tag_info info;
    if (!get_tag_info(identifier, info))
        return false;
    if (info.file_type == local_tag_file)
        return true;
    if (!find_local_tags_by_name(info.group, clean_name(info.name).text).empty())
        return report_error(error_warning, __FILE__, __LINE__,
            "can't copy monolithic tag '%s' to local folder because a local tag already has the same name.", info.name);

    std::vector<uint8_t> data(static_cast<size_t>(info.size));
    const uint32_t size = static_cast<uint32_t>(info.size);
    if (!tag_file_read(identifier, 0, size, data.data()))
        return false;
    tag_identifier copy = create_local_tag_with_subgroup(info.group, info.subgroup, info.name, info.version);
    if (copy == no_tag_identifier)
        return false;
    if (!set_tag_info(copy, info) || !tag_file_write(copy, 0, size, data.data())) {
        delete_local_tag(copy); // half a copy must not hide the whole tag
        return false;
    }
    identifier = copy;
    return true;
}

bool tag_file_write(tag_identifier &identifier, uint32_t offset, uint32_t size, const void *data)
{
    if (!make_tag_local(identifier) || !open_local_tag_file(identifier, platform::read_write_access))
        return false;
    tag_header &header = *get_tag_header(identifier);
    if (uint64_t{offset} + size > INT32_MAX - local_data_offset)
        return report_error(error_file_write, __FILE__, __LINE__, "the local tag '%s' can't grow so large", header.name);
    const bool is_written = single_file_write(local_data_offset + offset, size, data);
    header.data_size = get_local_tag_data_size();
    return is_written;
}

bool tag_file_write_byte_swapped(tag_identifier &identifier, uint32_t offset, int32_t record_size, int32_t record_count,
    const void *records, const int16_t *codes)
{
    const uint32_t size = static_cast<uint32_t>(record_size) * static_cast<uint32_t>(record_count);
    if (!codes)
        return tag_file_write(identifier, offset, size, records);
    std::vector<uint8_t> stored(size);
    byte_swap_copy_data("tag_file_write_byte_swapped", stored.data(), records, record_size, record_count, codes);
    return tag_file_write(identifier, offset, size, stored.data());
}

bool replace_tag_data(tag_identifier &identifier, std::span<const uint8_t> data)
{
    if (data.size() > INT32_MAX - local_data_offset || !make_tag_local(identifier))
        return false;
    tag_header &header = *get_tag_header(identifier);
    if (!write_whole_local_tag_file(header, data))
        return report_error(error_file_write, __FILE__, __LINE__, "couldn't replace the local tag '%s'", header.name);
    header.data_size = static_cast<int32_t>(data.size());
    return true;
}

bool set_tag_info(tag_identifier &identifier, const tag_info &info)
{
    if (!make_tag_local(identifier))
        return false;
    tag_header &header = *get_tag_header(identifier);
    const clean_name name(info.name);
    if (std::strcmp(name.text, header.name) != 0) {
        for (tag_identifier other : find_tags_by_name(header.group, name.text))
            if (get_tag_header(other) != &header)
                return false;
        const std::string path = get_local_tag_path(header);
        const std::string new_path = get_group_folder_specification(header.group) + '\\' + name.text;
        close_local_tag_file();
        if (platform::rename_file(path.c_str(), new_path.c_str()) != platform::file_ok)
            return false;
        set_name(header, name.text);
    }
    header.user_data = info.user_data;
    header.version = info.version;
    header.destination =
        is_valid_destination(info.destination) ? static_cast<int8_t>(info.destination) : int8_t{no_destination};
    return write_local_tag_header(identifier);
}

bool set_tag_name(tag_identifier &identifier, const char *name)
{
    tag_info info;
    if (!get_tag_info(identifier, info))
        return false;
    copy_text(info.name, name);
    return set_tag_info(identifier, info);
}

bool set_tag_user_data(tag_identifier &identifier, uint32_t user_data)
{
    return set_tag_number(identifier, &tag_info::user_data, user_data);
}
bool set_tag_version(tag_identifier &identifier, int16_t version)
{
    return set_tag_number(identifier, &tag_info::version, version);
}
bool set_tag_destination(tag_identifier &identifier, int16_t destination)
{
    return set_tag_number(identifier, &tag_info::destination, destination);
}

} // namespace vask
