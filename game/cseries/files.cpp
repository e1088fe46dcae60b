#include "cseries/files.h"

#include "cseries/characters.h"
#include "cseries/file_kinds.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "platform/file_chooser.h"
#include "platform/files.h"
#include "platform/system.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

namespace vask {

namespace {

constexpr int16_t error_not_found = platform::file_missing;
constexpr int16_t error_invalid_reference = 6;
constexpr int32_t deepest_scan = 8;

struct open_file_entry {
    platform::file_handle handle = platform::no_file;
    uint32_t position = 0;
};

std::vector<open_file_entry> open_files;

open_file_entry *get_open_file(file_reference file)
{
    if (file < 0 || static_cast<size_t>(file) >= open_files.size() || open_files[file].handle == platform::no_file)
        return nullptr;
    return &open_files[file];
}

// And for reading, which leaves a protected file protected.
int16_t open_file_for_writing(const char *name, file_reference *file, platform::file_access access)
{
    *file = NONE;
    open_file_entry opened;
    const platform::file_error error = platform::open_file(name, access, opened.handle);
    if (error != platform::file_ok)
        return error;
    auto slot = std::find_if(
        open_files.begin(), open_files.end(), [](const open_file_entry &entry) { return entry.handle == platform::no_file; });
    if (slot == open_files.end())
        slot = open_files.insert(slot, open_file_entry{});
    *slot = opened;
    *file = static_cast<file_reference>(slot - open_files.begin());
    return 0;
}

// The part behind the last separator.
const char *find_file_name(const char *path)
{
    const char *name = path;
    for (const char *position = path; const uint16_t character = get_next_character(position);)
        if (character == '\\')
            name = position;
    return name;
}

// Files outside the game folder have no name here.
bool choose_file(const platform::file_choice &choice, char *path)
{
    const std::string chosen = platform::choose_file(choice), name = platform::get_name_of_path(chosen);
    if (chosen.empty())
        return false;
    if (name.empty() || name.size() >= maximum_path_length) {
        alert_printf("The file must be in the game folder, %s/.", platform::get_game_folder().c_str());
        return false;
    }
    copy_text(path, maximum_path_length, name.c_str());
    return true;
}

void add_files(const std::string &folder, int32_t levels_below, std::vector<std::string> &paths)
{
    for (const platform::folder_entry &entry : platform::list_folder(folder.c_str())) {
        const std::string path = folder.empty() ? entry.name : folder + '\\' + entry.name;
        if (!entry.is_folder)
            paths.push_back(path);
        else if (levels_below > 0)
            add_files(path, levels_below - 1, paths);
    }
}

int16_t existence_result(const char *path) { return file_exists(path) ? 0 : error_not_found; }

} // namespace

int16_t create_file(const char *name, tag) { return platform::create_or_empty_file(name); }

int16_t create_directory(const char *path) { return platform::create_folder(path); }

int16_t open_file_for_reading(const char *name, file_reference *file)
{
    return open_file_for_writing(name, file, platform::read_access);
}
int16_t open_file_write_only(const char *name, file_reference *file)
{
    return open_file_for_writing(name, file, platform::write_access);
}
int16_t open_file_read_write(const char *name, file_reference *file)
{
    return open_file_for_writing(name, file, platform::read_write_access);
}

int16_t close_file(file_reference file)
{
    open_file_entry *entry = get_open_file(file);
    if (!entry)
        return error_invalid_reference;
    const platform::file_error error = platform::close_file(entry->handle);
    *entry = {};
    return error;
}

uint32_t get_file_position(file_reference file)
{
    const open_file_entry *entry = get_open_file(file);
    return entry ? entry->position : 0;
}

int16_t set_file_position(file_reference file, uint32_t position)
{
    open_file_entry *entry = get_open_file(file);
    if (!entry)
        return error_invalid_reference;
    entry->position = position;
    return 0;
}

uint32_t get_file_length(file_reference file)
{
    const open_file_entry *entry = get_open_file(file);
    return entry ? static_cast<uint32_t>(std::clamp<int64_t>(platform::get_file_length(entry->handle), 0, UINT32_MAX)) : 0;
}

int16_t set_file_length(file_reference file, uint32_t length)
{
    open_file_entry *entry = get_open_file(file);
    if (!entry)
        return error_invalid_reference;
    entry->position = length;
    return platform::set_file_length(entry->handle, length);
}

int16_t read_file(file_reference file, uint32_t count, void *buffer)
{
    open_file_entry *entry = get_open_file(file);
    if (!entry)
        return error_invalid_reference;
    uint32_t read_count = 0;
    const platform::file_error error = platform::read_at(entry->handle, entry->position, count, buffer, &read_count);
    entry->position += read_count;
    return error;
}

int16_t write_file(file_reference file, uint32_t count, const void *buffer)
{
    open_file_entry *entry = get_open_file(file);
    if (!entry)
        return error_invalid_reference;
    const platform::file_error error = platform::write_at(entry->handle, entry->position, count, buffer);
    if (error == platform::file_ok)
        entry->position += count;
    return error;
}

int16_t read_file_at_position(file_reference file, uint32_t position, uint32_t count, void *buffer)
{
    const int16_t error = set_file_position(file, position);
    return error ? error : read_file(file, count, buffer);
}

int16_t write_file_at_position(file_reference file, uint32_t position, uint32_t count, const void *buffer)
{
    const int16_t error = set_file_position(file, position);
    return error ? error : write_file(file, count, buffer);
}

int16_t delete_file(const char *name) { return platform::delete_file(name); }

bool rename_file(const char *path, const char *new_file_name)
{
    char new_path[maximum_path_length];
    copy_text(new_path, path);
    set_file_name_in_path(new_path, new_file_name);
    return platform::rename_file(path, new_path) == platform::file_ok;
}

int16_t copy_file(const char *source, const char *destination) { return platform::copy_file(source, destination); }

bool file_exists(const char *name) { return platform::find_entry(name) == platform::entry_kind::file; }

int16_t get_file_creation_time(const char *name, uint32_t *time)
{
    const int64_t seconds = platform::get_file_time(name);
    *time = seconds < 0 ? 0 : static_cast<uint32_t>(seconds);
    return seconds < 0 ? error_not_found : 0;
}

bool get_free_disk_space(const char *, uint32_t *bytes)
{
    const int64_t free_space = platform::get_free_disk_space();
    *bytes = static_cast<uint32_t>(std::clamp<int64_t>(free_space, 0, UINT32_MAX));
    return free_space >= 0;
}

void get_program_file_name(char *path) { copy_text(path, maximum_path_length, platform::get_program_path().c_str()); }

void get_file_name_from_path(const char *path, char *name) { copy_text(name, maximum_path_length, find_file_name(path)); }

void set_file_name_in_path(char *path, const char *name)
{
    char *file_name = const_cast<char *>(find_file_name(path));
    copy_text(file_name, maximum_path_length - static_cast<int32_t>(file_name - path), name);
}

int16_t convert_colon_path(const char *colon_path, char *path)
{
    copy_text(path, maximum_path_length, colon_path);
    for (int32_t i = 0; path[i]; ++i)
        if (i >= 2 && path[i] == ':')
            path[i] = '\\';
    return existence_result(path);
}

int16_t build_path(const char *folder, const char *relative_path, char *path)
{
    std::string built = folder;
    if (!built.empty() && built.back() != '\\')
        built += '\\';
    relative_path += std::strspn(relative_path, ":");
    relative_path += std::strspn(relative_path, "\\");
    for (const char *c = relative_path; *c; ++c)
        built += *c == ':' ? '\\' : *c;
    copy_text(path, maximum_path_length, built.c_str());
    uppercase_string(path, maximum_path_length);
    return existence_result(path);
}

int16_t get_full_path(const char *relative_path, char *path)
{
    return build_path("", relative_path, path); // names begin in the game folder
}

bool get_windows_folder(char *path)
{
    *path = 0;
    return false;
}

bool same_file_name(const char *a, const char *b) { return std::strcmp(a, b) == 0; }

bool same_file_name_ignoring_case(char *a, char *b)
{
    return same_file_name(lowercase_string(a, maximum_path_length), lowercase_string(b, maximum_path_length));
}

std::string format_file_specification_path(const char *path, uint16_t parts)
{
    const char *name = find_file_name(path), *end = name + std::strlen(name), *dot = std::strrchr(name, '.');
    std::string text;
    if (parts & path_folder && name != path)
        text.assign(path, parts & path_base_name ? name : name - 1);
    if (parts & path_base_name)
        text.append(name, dot ? dot : end);
    if (parts & path_extension && dot)
        text.append(parts & path_base_name ? dot : dot + 1, end);
    return text;
}

std::vector<std::string> scan_directory(const std::string &folder, bool enters_folders)
{
    std::vector<std::string> paths;
    add_files(folder, enters_folders ? deepest_scan : 0, paths);
    return paths;
}

bool find_cd_drive_by_volume_name(const char *volume_name, char *drive_name)
{
    const std::string folder = platform::get_disc_folder();
    if (folder.empty() || compare_strings_ignoring_case(volume_name, game_disc_label) != 0)
        return false;
    copy_text(drive_name, maximum_path_length, folder.c_str());
    return true;
}

bool choose_file_to_open(char *path, tag file_type)
{
    platform::file_choice choice;
    choice.title = "Open";
    choice.start = platform::get_game_folder() + '/';
    const char *filter = "", *default_extension = "";
    get_file_type_filter(file_type, &filter, &default_extension);
    if (*filter) {
        const std::string pattern = filter + std::strlen(filter) + 1;
        std::string lower_case_pattern = pattern;
        lowercase_string(lower_case_pattern.data(), maximum_path_length);
        choice.file_kind = filter;
        choice.patterns = pattern + ' ' + lower_case_pattern;
    }
    return choose_file(choice, path);
}

bool choose_file_to_save(char *path, const char *prompt, const char *default_name, bool *exists)
{
    platform::file_choice choice;
    choice.title = prompt;
    choice.start = platform::get_system_path(default_name);
    choice.for_saving = true;
    if (!choose_file(choice, path))
        return false;
    *exists = file_exists(path);
    return true;
}

int16_t open_with_shell(const char *path)
{
    const bool is_open =
        file_exists(path) ? platform::open_document(platform::get_system_path(path)) : platform::open_web_address(path);
    return is_open ? 0 : error_not_found;
}

} // namespace vask
