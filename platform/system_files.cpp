#include "platform/system_files.h"

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace platform {

namespace {

constexpr int64_t largest_whole_file = int64_t{1} << 30;

int create_exclusively(const std::string &path) { return open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666); }

bool copy_content(const std::string &source, unfinished_file &copy)
{
    std::ifstream file(source, std::ios::binary);
    char buffer[1 << 16];
    while (file.read(buffer, sizeof(buffer)) || file.gcount() > 0)
        if (!copy.write({buffer, static_cast<size_t>(file.gcount())}))
            return false;
    return file.eof() && !file.bad();
}

// Whoever may read it may run it.
bool make_executable(const std::string &path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 && chmod(path.c_str(), (status.st_mode & 0777) | (status.st_mode & 0444) >> 2) == 0;
}

} // namespace

std::string follow_links(const std::string &path)
{
    std::error_code error;
    const std::filesystem::path followed = std::filesystem::weakly_canonical(path, error);
    return error ? path : followed.string();
}

std::optional<system_file_info> get_system_file_info(const std::string &path)
{
    struct stat status;
    if (stat(path.c_str(), &status) != 0 || !S_ISREG(status.st_mode) || access(path.c_str(), R_OK) != 0)
        return {};
    return {{status.st_size, status.st_mtime}};
}

bool read_system_file(const std::string &path, int64_t position, size_t size, std::string &content)
{
    const std::optional<system_file_info> info = get_system_file_info(path);
    if (!info || position < 0 || position > info->size || size > static_cast<uint64_t>(info->size - position))
        return false;
    content.resize(size);
    std::ifstream file(path, std::ios::binary);
    return !file.seekg(position).read(content.data(), static_cast<std::streamsize>(size)).fail();
}

bool read_whole_system_file(const std::string &path, std::string &content)
{
    const std::optional<system_file_info> info = get_system_file_info(path);
    return info && info->size <= largest_whole_file && read_system_file(path, 0, static_cast<size_t>(info->size), content);
}

unfinished_file::unfinished_file(std::string path, int descriptor)
    : path(descriptor >= 0 ? std::move(path) : ""), descriptor(descriptor)
{
}

unfinished_file unfinished_file::create(const std::string &path) { return {path, create_exclusively(path)}; }

unfinished_file unfinished_file::create_beside(const std::string &target)
{
    for (int number = 0;; ++number) {
        const std::string path = std::filesystem::path(target).replace_filename(".unfinished " + std::to_string(number));
        if (const int descriptor = create_exclusively(path); descriptor >= 0 || errno != EEXIST)
            return {path, descriptor};
    }
}

unfinished_file::~unfinished_file()
{
    if (is_open())
        ::close(descriptor);
    if (!path.empty())
        unlink(path.c_str());
}

bool unfinished_file::write(std::string_view bytes)
{
    while (!bytes.empty()) {
        const ssize_t count = ::write(descriptor, bytes.data(), bytes.size());
        if (count < 0 && errno != EINTR)
            return false;
        bytes.remove_prefix(count < 0 ? 0 : static_cast<size_t>(count));
    }
    return is_open();
}

bool unfinished_file::close()
{
    const bool is_on_disk = fsync(descriptor) == 0;
    return ::close(std::exchange(descriptor, -1)) == 0 && is_on_disk;
}

bool unfinished_file::move_to(const std::string &target)
{
    struct stat old;
    if (lstat(target.c_str(), &old) == 0 && !S_ISREG(old.st_mode) && !S_ISLNK(old.st_mode))
        return false; // renaming would replace even a device
    if ((is_open() && !close()) || rename(path.c_str(), target.c_str()) != 0)
        return false;
    path.clear();
    return true;
}

bool may_replace_system_file(const std::string &path)
{
    struct stat old;
    return stat(path.c_str(), &old) != 0 || (S_ISREG(old.st_mode) && old.st_mode & 0222 && access(path.c_str(), W_OK) == 0);
}

bool write_system_file(const std::string &path, std::string_view content)
{
    if (!may_replace_system_file(path))
        return false;
    const std::string target = follow_links(path);
    unfinished_file file = unfinished_file::create_beside(target);
    if (struct stat old; stat(path.c_str(), &old) == 0)
        chmod(file.get_path().c_str(), old.st_mode & 0777);
    return file.write(content) && file.move_to(target);
}

bool copy_system_file(const std::string &source, const std::string &target, bool is_program)
{
    const std::optional<system_file_info> info = get_system_file_info(source);
    const std::string followed = follow_links(target);
    unfinished_file copy = unfinished_file::create_beside(followed);
    if (!info || !copy_content(source, copy) || !copy.close() || (is_program && !make_executable(copy.get_path())))
        return false;
    const timespec times[] = {{info->time, 0}, {info->time, 0}};
    return utimensat(AT_FDCWD, copy.get_path().c_str(), times, 0) == 0 && copy.move_to(followed);
}

bool overwrite_start_of_system_file(const std::string &path, std::string_view bytes)
{
    const int descriptor = open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0666);
    if (descriptor < 0)
        return false;
    const bool is_written = pwrite(descriptor, bytes.data(), bytes.size(), 0) == std::ssize(bytes);
    return close(descriptor) == 0 && is_written;
}

bool is_same_system_file(const std::string &path, const std::string &other_path)
{
    std::error_code error;
    return std::filesystem::equivalent(path, other_path, error);
}

bool rename_system_file(const std::string &path, const std::string &new_path)
{
    if (renameat2(AT_FDCWD, path.c_str(), AT_FDCWD, new_path.c_str(), RENAME_NOREPLACE) == 0)
        return true;
    struct stat status; // some file systems know only the plain way
    return errno == EINVAL && lstat(new_path.c_str(), &status) != 0 && rename(path.c_str(), new_path.c_str()) == 0;
}

std::string get_user_data_folder()
{
    const char *data = getenv("XDG_DATA_HOME"), *home = getenv("HOME");
    return data && *data ? data : std::string(home && *home ? home : ".") + "/.local/share";
}

} // namespace platform
