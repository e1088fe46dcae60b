#include "platform/lock.h"

#include "platform/files.h"

#include <cerrno>
#include <fcntl.h>
#include <string>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

namespace {

struct {
    file_handle file = no_file;
    std::string path;
} held_lock;

// The holder before us may have deleted the file between our opening and locking it: then the lock
// is on a file that nobody else will ever find.
bool path_still_names(const std::string &path, file_handle file)
{
    struct stat by_path, by_file;
    return stat(path.c_str(), &by_path) == 0 && fstat(file, &by_file) == 0 && by_path.st_dev == by_file.st_dev &&
        by_path.st_ino == by_file.st_ino;
}

} // namespace

bool try_lock(const char *file_name)
{
    if (held_lock.file != no_file)
        return false;
    for (int attempt = 0; attempt < 100; ++attempt) {
        const file_error error = create_new_file(file_name);
        if (error && error != file_already_exists)
            return false;
        file_handle file;
        if (open_file(file_name, read_write_access, file))
            continue;
        if (flock(file, LOCK_EX | LOCK_NB) != 0) {
            close_file(file);
            return false;
        }
        const std::string path = get_system_path(file_name);
        if (path_still_names(path, file)) {
            held_lock = {file, path};
            return true;
        }
        close_file(file);
    }
    return false;
}

void release_lock()
{
    if (held_lock.file == no_file)
        return;
    unlink(held_lock.path.c_str());
    close_file(held_lock.file);
    held_lock = {};
}

bool claim_game_folder()
{
    const int folder = open(get_game_folder().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    return flock(folder, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

} // namespace platform
