#include "platform/files.h"

#include "platform/system_files.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <memory>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

namespace platform {

namespace {

// Files on their way to replace others; listings leave them out.
constexpr char unfinished_prefix[] = ".unfinished ";

struct {
    int descriptor = -1;
    std::string path;
    bool (*is_double_byte)(uint8_t first, uint8_t second) = nullptr;
    name_conversion conversion;
} game_folder;

std::string disc_folder;

int get_folder_descriptor()
{
    if (game_folder.descriptor == -1)
        set_game_folder(".");
    return game_folder.descriptor;
}

file_error convert_error(int system_error)
{
    switch (system_error) {
    case 0: return file_ok;
    case ENOENT:
    case ENOTDIR: return file_missing;
    case EMFILE:
    case ENFILE: return too_many_open_files;
    case EACCES:
    case EPERM:
    case EROFS:
    case EISDIR: return file_access_denied;
    case EBUSY:
    case ETXTBSY: return file_in_use;
    case EEXIST: return file_already_exists;
    case ENOSPC:
    case EDQUOT: return disk_is_full;
    case ENAMETOOLONG:
    case EINVAL: return file_name_invalid;
    default: return file_failure;
    }
}

file_error result_of(int answer) { return answer == 0 ? file_ok : convert_error(errno); }

std::string lower_case(std::string text)
{
    for (char &c : text)
        if (c >= 'A' && c <= 'Z')
            c = char(c + 'a' - 'A');
    return text;
}

bool is_safe_component(const std::string &component)
{
    return !component.empty() && component != "." && component != ".." && component.size() <= NAME_MAX &&
        component.find('/') == std::string::npos;
}

// Empty for a name that is refused.
std::vector<std::string> split_name(const char *name)
{
    std::vector<std::string> components(1);
    for (const char *c = name; *c; ++c) {
        if (game_folder.is_double_byte && c[1] && game_folder.is_double_byte(uint8_t(c[0]), uint8_t(c[1]))) {
            components.back().append(c, 2);
            ++c;
        } else if (*c == '\\') {
            components.emplace_back();
        } else {
            components.back() += *c;
        }
    }
    if (!std::all_of(components.begin(), components.end(), is_safe_component))
        components.clear();
    return components;
}

// How the system writes a component.
std::string get_system_name(const std::string &component)
{
    return game_folder.conversion.to_utf8 ? game_folder.conversion.to_utf8(component) : component;
}

std::string read_system_name(const std::string &entry)
{
    const auto read = game_folder.conversion.from_utf8;
    return read ? read(entry).value_or(entry) : entry;
}

struct folder_closer {
    void operator()(DIR *folder) const { closedir(folder); }
};

std::unique_ptr<DIR, folder_closer> open_folder(const std::string &path)
{
    const int descriptor =
        openat(get_folder_descriptor(), path.empty() ? "." : path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    DIR *const folder = descriptor == -1 ? nullptr : fdopendir(descriptor);
    if (!folder && descriptor != -1)
        close(descriptor);
    return std::unique_ptr<DIR, folder_closer>(folder);
}

bool entry_exists(const std::string &path)
{
    struct stat status;
    return fstatat(get_folder_descriptor(), path.c_str(), &status, AT_SYMLINK_NOFOLLOW) == 0;
}

std::string join(const std::string &folder, const std::string &component)
{
    return folder.empty() ? component : folder + '/' + component;
}

// The entry that a component means; empty when there is none.
std::string find_in_folder(const std::string &folder, const std::string &component)
{
    const std::string system_name = get_system_name(component);
    if (entry_exists(join(folder, system_name)))
        return system_name;
    const std::string wanted = lower_case(component);
    std::string found;
    if (const auto entries = open_folder(folder))
        while (const dirent *entry = readdir(entries.get())) {
            const std::string name = read_system_name(entry->d_name);
            if (name == component)
                return entry->d_name;
            if (lower_case(name) == wanted && (found.empty() || entry->d_name < found))
                found = entry->d_name;
        }
    return found;
}

// Where a name leads, as a path from the game folder; on the disc, as an absolute one.
struct location {
    file_error error = file_ok; // the name is refused, or one of its folders is missing
    bool exists = false;
    std::string path;            // of the entry that exists, else of the one to make
    std::string path_as_written; // the same, with the last component as the name has it
};

location locate(const char *name, file_root root = file_root::game_folder)
{
    location found;
    const std::vector<std::string> components = split_name(name);
    if (components.empty()) {
        found.error = file_name_invalid;
        return found;
    }
    std::string folder = root == file_root::disc ? get_disc_folder() : "";
    if (root == file_root::disc && folder.empty()) {
        found.error = file_missing;
        return found;
    }
    found.path = folder;
    for (const std::string &component : components)
        found.path = join(found.path, get_system_name(component));
    found.path_as_written = found.path;
    found.exists = entry_exists(found.path);
    if (found.exists)
        return found;

    for (size_t i = 0; i + 1 < components.size(); ++i) {
        const std::string entry = find_in_folder(folder, components[i]);
        if (entry.empty()) {
            found.error = file_missing;
            return found;
        }
        folder = join(folder, entry);
    }
    const std::string entry = find_in_folder(folder, components.back());
    found.exists = !entry.empty();
    found.path_as_written = join(folder, get_system_name(components.back()));
    found.path = found.exists ? join(folder, entry) : found.path_as_written;
    return found;
}

// The same, of something that must exist.
location locate_existing(const char *name, file_root root = file_root::game_folder)
{
    location found = locate(name, root);
    if (found.error == file_ok && !found.exists)
        found.error = file_missing;
    return found;
}

int open_path(const std::string &path, int flags)
{
    // Without O_NONBLOCK a pipe would wait for its other end.
    const int descriptor = openat(get_folder_descriptor(), path.c_str(), flags | O_CLOEXEC | O_NONBLOCK, 0666);
    struct stat status;
    if (descriptor != -1 && (fstat(descriptor, &status) != 0 || !S_ISREG(status.st_mode))) {
        close(descriptor);
        errno = EACCES;
        return -1;
    }
    return descriptor;
}

void make_writable(const std::string &path)
{
    struct stat status;
    if (fstatat(get_folder_descriptor(), path.c_str(), &status, 0) != 0)
        return;
    [[maybe_unused]] const int result = // the next try to open it tells
        fchmodat(get_folder_descriptor(), path.c_str(), (status.st_mode & 07777) | S_IWUSR, 0);
}

int open_for_writing(const std::string &path, int flags)
{
    int descriptor = open_path(path, flags);
    if (descriptor == -1 && errno == EACCES) {
        make_writable(path);
        descriptor = open_path(path, flags);
    }
    return descriptor;
}

file_error create_and_close(const std::string &path, int flags)
{
    const int descriptor = open_for_writing(path, O_WRONLY | O_CREAT | flags);
    return descriptor == -1 ? convert_error(errno) : close_file(descriptor);
}

file_error move_over(const std::string &from, const std::string &to)
{
    return result_of(renameat(get_folder_descriptor(), from.c_str(), get_folder_descriptor(), to.c_str()));
}

// To another disk, or where the player's own link leads.
file_error copy_and_delete(const char *name, const char *new_name)
{
    const file_error error = copy_file(name, new_name);
    return error ? error : delete_file(name);
}

bool is_link(const std::string &path)
{
    struct stat status;
    return fstatat(get_folder_descriptor(), path.c_str(), &status, AT_SYMLINK_NOFOLLOW) == 0 && S_ISLNK(status.st_mode);
}

// The player's own link stays a link: what it leads to is written, as it is read.
std::string find_written_path(const std::string &path)
{
    return is_link(path) ? follow_links(get_game_folder() + '/' + path) : path;
}

// Writes a new file and lets it take the place of the old one only when all of it is on the disk.
template <typename writer> file_error write_and_replace(const char *name, writer write)
{
    const location found = locate(name);
    if (found.error)
        return found.error;
    const std::string target = find_written_path(found.path);
    struct stat old;
    if (fstatat(get_folder_descriptor(), target.c_str(), &old, 0) == 0 && !S_ISREG(old.st_mode))
        return file_access_denied; // renaming would replace even a device
    const std::string unfinished = target.substr(0, target.rfind('/') + 1) + unfinished_prefix + std::to_string(getpid());
    const int file = open_path(unfinished, O_RDWR | O_CREAT | O_TRUNC);
    if (file == -1)
        return convert_error(errno);
    file_error error = write(file);
    if (!error)
        error = result_of(fsync(file));
    const file_error close_error = close_file(file);
    if (!error)
        error = close_error;
    if (!error)
        error = move_over(unfinished, target);
    if (error)
        unlinkat(get_folder_descriptor(), unfinished.c_str(), 0);
    return error;
}

} // namespace

bool set_game_folder(const char *system_path)
{
    std::error_code error;
    std::filesystem::create_directories(system_path, error);
    const std::unique_ptr<char, void (*)(void *)> path(realpath(system_path, nullptr), free);
    const int descriptor = path ? open(path.get(), O_PATH | O_DIRECTORY | O_CLOEXEC) : -1;
    if (descriptor == -1)
        return false;
    if (game_folder.descriptor != -1)
        close(game_folder.descriptor);
    game_folder.descriptor = descriptor;
    game_folder.path = path.get();
    return faccessat(AT_FDCWD, path.get(), W_OK, AT_EACCESS) == 0;
}

const std::string &get_game_folder()
{
    get_folder_descriptor();
    return game_folder.path;
}

void set_disc_folder(const char *system_path) { disc_folder = system_path; }

std::string get_disc_folder()
{
    std::error_code error;
    return std::filesystem::is_directory(disc_folder, error) ? std::filesystem::canonical(disc_folder, error).string() : "";
}

void set_double_byte_test(bool (*is_double_byte)(uint8_t first, uint8_t second))
{
    game_folder.is_double_byte = is_double_byte;
}

void set_name_conversion(const name_conversion &conversion) { game_folder.conversion = conversion; }

file_error open_file(const char *name, file_access access, file_handle &file)
{
    if (access == read_access)
        return open_file_for_reading(name, file_root::game_folder, file);
    file = no_file;
    const location found = locate_existing(name);
    if (found.error)
        return found.error;
    file = open_for_writing(found.path, access == write_access ? O_WRONLY : O_RDWR);
    return file == no_file ? convert_error(errno) : file_ok;
}

file_error open_file_for_reading(const char *name, file_root root, file_handle &file)
{
    file = no_file;
    const location found = locate_existing(name, root);
    if (found.error)
        return found.error;
    file = open_path(found.path, O_RDONLY);
    return file == no_file ? convert_error(errno) : file_ok;
}

file_error close_file(file_handle file) { return result_of(close(file)); }

int64_t get_file_length(file_handle file)
{
    struct stat status;
    return fstat(file, &status) == 0 ? status.st_size : -1;
}

file_error set_file_length(file_handle file, int64_t length) { return result_of(ftruncate(file, length)); }

file_error read_at(file_handle file, int64_t position, uint32_t count, void *buffer, uint32_t *read_count)
{
    uint32_t done = 0;
    ssize_t part = 1;
    while (done < count && part > 0) {
        part = pread(file, static_cast<char *>(buffer) + done, count - done, position + done);
        if (part > 0)
            done += uint32_t(part);
        else if (part < 0 && errno == EINTR)
            part = 1;
    }
    if (read_count)
        *read_count = done;
    return part < 0 ? convert_error(errno) : file_ok;
}

file_error write_at(file_handle file, int64_t position, uint32_t count, const void *buffer)
{
    for (uint32_t done = 0; done < count;) {
        const ssize_t part = pwrite(file, static_cast<const char *>(buffer) + done, count - done, position + done);
        if (part > 0)
            done += uint32_t(part);
        else if (part == 0 || errno != EINTR)
            return part == 0 ? disk_is_full : convert_error(errno);
    }
    return file_ok;
}

bool read_whole_file(const char *name, std::string &content)
{
    content.clear();
    file_handle file;
    if (open_file(name, read_access, file))
        return false;
    const int64_t length = get_file_length(file);
    bool complete = length >= 0 && length <= int64_t(UINT32_MAX);
    if (complete) {
        content.resize(size_t(length));
        uint32_t count = 0;
        complete = !read_at(file, 0, uint32_t(length), content.data(), &count) && count == length;
    }
    close_file(file);
    if (!complete)
        content.clear();
    return complete;
}

file_error write_whole_file(const char *name, const void *content, size_t size)
{
    if (size > UINT32_MAX)
        return disk_is_full;
    return write_and_replace(name, [&](file_handle file) { return write_at(file, 0, uint32_t(size), content); });
}

entry_kind find_entry(const char *name, file_root root)
{
    const location found = locate_existing(name, root);
    struct stat status;
    if (found.error || fstatat(get_folder_descriptor(), found.path.c_str(), &status, 0) != 0)
        return entry_kind::missing;
    return S_ISDIR(status.st_mode) ? entry_kind::folder : entry_kind::file;
}

file_error create_new_file(const char *name)
{
    const location target = locate(name);
    if (target.error || target.exists)
        return target.error ? target.error : file_already_exists;
    return create_and_close(target.path, O_EXCL);
}

file_error create_or_empty_file(const char *name)
{
    const location target = locate(name);
    return target.error ? target.error : create_and_close(target.path, O_TRUNC);
}

file_error create_folder(const char *name)
{
    const location target = locate(name);
    if (target.error || target.exists)
        return target.error ? target.error : file_already_exists;
    return result_of(mkdirat(get_folder_descriptor(), target.path.c_str(), 0777));
}

file_error delete_file(const char *name)
{
    const location found = locate_existing(name);
    return found.error ? found.error : result_of(unlinkat(get_folder_descriptor(), found.path.c_str(), 0));
}

file_error rename_file(const char *name, const char *new_name)
{
    const location from = locate_existing(name), to = locate(new_name);
    if (from.error || to.error)
        return from.error ? from.error : to.error;
    if (to.exists && to.path != from.path)
        return file_already_exists;
    const file_error error = move_over(from.path, to.path_as_written);
    return error && errno == EXDEV ? copy_and_delete(name, new_name) : error;
}

file_error replace_file(const char *name, const char *new_name)
{
    const location from = locate_existing(name), to = locate(new_name);
    if (from.error || to.error)
        return from.error ? from.error : to.error;
    if (is_link(to.path))
        return copy_and_delete(name, new_name);
    const file_error error = move_over(from.path, to.path);
    return error && errno == EXDEV ? copy_and_delete(name, new_name) : error;
}

file_error copy_file(const char *source, const char *destination)
{
    file_handle from;
    if (const file_error error = open_file(source, read_access, from))
        return error;
    const file_error error = write_and_replace(destination, [&](file_handle to) {
        std::vector<char> buffer(1 << 20);
        for (int64_t position = 0;;) {
            uint32_t count = 0;
            if (const file_error read_error = read_at(from, position, uint32_t(buffer.size()), buffer.data(), &count))
                return read_error;
            if (count == 0)
                return file_ok;
            if (const file_error write_error = write_at(to, position, count, buffer.data()))
                return write_error;
            position += count;
        }
    });
    close_file(from);
    return error;
}

std::vector<folder_entry> list_folder(const char *name)
{
    std::vector<folder_entry> list;
    location found;
    if (*name)
        found = locate_existing(name);
    const auto entries = found.error ? nullptr : open_folder(found.path);
    while (const dirent *entry = entries ? readdir(entries.get()) : nullptr) {
        // A name that can't be written here could not be opened either, nor could one that another entry has in UTF-8.
        const std::string entry_name = read_system_name(entry->d_name), system_name = get_system_name(entry_name);
        struct stat status;
        if (entry_name.rfind(unfinished_prefix, 0) == 0 || split_name(entry_name.c_str()).size() != 1 ||
            (system_name != entry->d_name && entry_exists(join(found.path, system_name))) ||
            fstatat(dirfd(entries.get()), entry->d_name, &status, 0) != 0)
            continue;
        list.push_back({entry_name, S_ISDIR(status.st_mode)});
    }
    std::sort(list.begin(), list.end(), [](const folder_entry &a, const folder_entry &b) {
        const int order = lower_case(a.name).compare(lower_case(b.name));
        return order != 0 ? order < 0 : a.name < b.name;
    });
    return list;
}

int64_t get_file_time(const char *name)
{
    const location found = locate_existing(name);
    struct stat status;
    if (found.error || fstatat(get_folder_descriptor(), found.path.c_str(), &status, 0) != 0)
        return -1;
    return status.st_mtime;
}

int64_t get_free_disk_space()
{
    struct statvfs status;
    if (fstatvfs(get_folder_descriptor(), &status) != 0)
        return -1;
    return int64_t(status.f_bavail) * int64_t(status.f_frsize);
}

std::string get_system_path(const char *name, file_root root)
{
    const location found = locate(name, root);
    if (found.error)
        return "";
    return root == file_root::disc ? found.path : get_game_folder() + '/' + found.path;
}

std::string get_name_of_path(const std::string &system_path)
{
    const std::string folder = get_game_folder() + '/';
    if (!system_path.starts_with(folder))
        return "";
    std::string name;
    for (const std::filesystem::path &component : std::filesystem::path(system_path.substr(folder.size())))
        name += (name.empty() ? "" : "\\") + read_system_name(component);
    return name;
}

} // namespace platform
