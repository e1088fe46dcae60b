#include "tools/installers/installation.h"

#include "platform/files.h"
#include "platform/settings.h"
#include "platform/system.h"
#include "platform/system_files.h"

#include <algorithm>
#include <filesystem>

namespace installers {

namespace {

std::string get_folder_part(const std::string &path) { return path.substr(0, path.rfind('/') + 1); }

std::string get_noted_folder() { return get_folder_part(platform::get_setting("installed_program")); }

bool is_installation(const std::string &folder) { return platform::is_same_system_file(folder, get_noted_folder()); }

} // namespace

std::string find_installation()
{
    const std::string folder = get_noted_folder();
    std::error_code error;
    return folder.starts_with('/') && std::filesystem::is_directory(folder, error) ? folder : "";
}

bool open_installation(const std::string &folder, installer_report &report)
{
    if (platform::set_game_folder(folder.c_str()))
        return true;
    report.status = "You have no right to change the installed Vask II:\n\t" + folder;
    return false;
}

std::string with_slashes(std::string name)
{
    std::ranges::replace(name, '\\', '/');
    return name;
}

std::string get_target_path(const std::string &name)
{
    const std::string path = platform::get_system_path(name.c_str());
    return path.empty() ? platform::get_game_folder() + "/" + with_slashes(name) : path;
}

std::string get_source_path(const patch_file &first, const patch_file &file)
{
    const std::string name = with_slashes(file.name), own_folder = get_folder_part(platform::get_program_path());
    if (platform::get_system_file_info(with_slashes(first.name)) && !is_installation("."))
        return name;
    return is_installation(own_folder) ? "" : own_folder + name;
}

bool source_is_present(const patch_file &first, const patch_file &file)
{
    return platform::get_system_file_info(get_source_path(first, file)).has_value();
}

} // namespace installers
