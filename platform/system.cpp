#include "platform/system.h"

#include <cstdlib>
#include <pwd.h>
#include <spawn.h>
#include <strings.h>
#include <sys/stat.h>
#include <sys/utsname.h>
#include <unistd.h>

extern char **environ;

namespace platform {

namespace {

// A name without a slash is looked for in the search path.
bool start_program(char *const arguments[], const std::string &working_folder)
{
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_addchdir_np(&actions, working_folder.c_str());
    posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);
    pid_t process;
    const int error = posix_spawnp(&process, arguments[0], &actions, &attributes, arguments, environ);
    posix_spawn_file_actions_destroy(&actions);
    posix_spawnattr_destroy(&attributes);
    return error == 0;
}

bool start_opener(std::string target, const std::string &working_folder)
{
    char program[] = "xdg-open";
    char *const arguments[] = {program, target.data(), nullptr};
    return start_program(arguments, working_folder);
}

} // namespace

std::string get_user_name()
{
    const passwd *user = getpwuid(getuid());
    if (user && user->pw_name)
        return user->pw_name;
    const char *name = getenv("USER");
    return name ? name : "";
}

std::string get_system_name()
{
    utsname name;
    if (uname(&name) != 0)
        return "Linux";
    return std::string(name.sysname) + ' ' + name.release + ' ' + name.machine;
}

std::string get_program_path()
{
    char path[4096];
    const ssize_t length = readlink("/proc/self/exe", path, sizeof path);
    return std::string(path, length > 0 ? size_t(length) : 0);
}

int64_t get_memory_size() { return int64_t(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE); }

bool open_web_address(const char *address)
{
    return (strncasecmp(address, "http://", 7) == 0 || strncasecmp(address, "https://", 8) == 0) && start_opener(address, ".");
}

bool open_document(const std::string &system_path)
{
    return system_path.starts_with('/') && start_opener(system_path, system_path.substr(0, system_path.rfind('/') + 1));
}

bool is_program(const std::string &system_path)
{
    struct stat status;
    return stat(system_path.c_str(), &status) == 0 && S_ISREG(status.st_mode) && status.st_mode & (S_IXUSR | S_IXGRP | S_IXOTH);
}

bool make_program(const std::string &system_path)
{
    struct stat status;
    return stat(system_path.c_str(), &status) == 0 && chmod(system_path.c_str(), status.st_mode | S_IXUSR) == 0;
}

bool start_other_program(const std::string &system_path, const std::string &working_folder)
{
    std::string program = system_path;
    char *const arguments[] = {program.data(), nullptr};
    return program.starts_with('/') && start_program(arguments, working_folder);
}

} // namespace platform
