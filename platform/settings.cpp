#include "platform/settings.h"

#include "platform/system_files.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <sys/stat.h>
#include <system_error>

namespace platform {

namespace {

std::filesystem::path get_settings_path()
{
    const char *folder = getenv("XDG_CONFIG_HOME");
    if (folder && *folder)
        return std::filesystem::path(folder) / "vask2" / "settings";
    const char *home = getenv("HOME");
    return std::filesystem::path(home && *home ? home : ".") / ".config" / "vask2" / "settings";
}

std::map<std::string, std::string> read_settings()
{
    std::map<std::string, std::string> settings;
    std::ifstream file(get_settings_path());
    for (std::string line; std::getline(file, line);) {
        const size_t equals = line.find('=');
        if (equals != std::string::npos)
            settings[line.substr(0, equals)] = line.substr(equals + 1);
    }
    return settings;
}

} // namespace

std::string get_setting(const char *name)
{
    std::string variable = "VASK_";
    for (const char *c = name; *c; ++c)
        variable += *c >= 'a' && *c <= 'z' ? char(*c - 'a' + 'A') : *c;
    if (const char *value = getenv(variable.c_str()))
        return value;
    const auto settings = read_settings();
    const auto setting = settings.find(name);
    return setting == settings.end() ? "" : setting->second;
}

bool setting_is_on(const char *name)
{
    const std::string value = get_setting(name);
    return !value.empty() && value != "0";
}

bool set_setting(const char *name, const std::string &value)
{
    if (value.find('\n') != std::string::npos)
        return false;
    auto settings = read_settings();
    settings[name] = value;
    if (value.empty())
        settings.erase(name);

    std::string content;
    for (const auto &[key, text] : settings)
        content += key + '=' + text + '\n';
    std::error_code error;
    std::filesystem::create_directories(get_settings_path().parent_path(), error);
    const std::string path = follow_links(get_settings_path());
    unfinished_file file = unfinished_file::create_beside(path);
    const bool is_private = chmod(file.get_path().c_str(), S_IRUSR | S_IWUSR) == 0; // it may hold a key
    return is_private && file.write(content) && file.move_to(path);
}

} // namespace platform
