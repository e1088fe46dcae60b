#include "platform/system.h"

#include <cstdlib>
#include <pwd.h>
#include <spawn.h>
#include <strings.h>
#include <sys/utsname.h>
#include <unistd.h>

extern char **environ;

namespace platform {

namespace {

bool start_opener(std::string target, const std::string &working_folder)
{
    char program[] = "xdg-open";
    char *arguments[] = {program, target.data(), nullptr};
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_addchdir_np(&actions, working_folder.c_str());
    pid_t opener;
    const int error = posix_spawnp(&opener, program, &actions, &attributes, arguments, environ);
    posix_spawn_file_actions_destroy(&actions);
    posix_spawnattr_destroy(&attributes);
    return error == 0;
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

} // namespace platform
