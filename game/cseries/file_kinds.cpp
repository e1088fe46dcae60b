#include "cseries/file_kinds.h"

#include "cseries/files.h"
#include "cseries/resource_strings.h"
#include "cseries/text.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "platform/system_files.h"

#include <algorithm>
#include <string>

namespace vask {

namespace {

enum file_kind : int16_t { tags_file_kind, preferences_file_kind };

bool find_in_installed_game(std::string name, char *path)
{
    const std::string program = platform::get_setting("installed_program");
    std::ranges::replace(name, '\\', '/');
    const std::string found = program.substr(0, program.rfind('/') + 1) + name;
    return !program.empty() && platform::get_system_file_info(found) &&
        copy_text(path, maximum_path_length, found.c_str()) < maximum_path_length;
}

} // namespace

void get_file_type_filter(tag file_type, const char **filter, const char **default_extension)
{
    if (file_type != "TEXT"_tag)
        return;
    *filter = "Text Files (*.TXT)\0*.TXT\0";
    *default_extension = "TXT";
}

tag get_file_kind_code(int16_t kind)
{
    switch (kind) {
    case tags_file_kind: return "TAGS"_tag;
    case preferences_file_kind: return "pref"_tag;
    default: return static_cast<tag>(kind);
    }
}

int16_t find_file_location(char *path, int16_t kind)
{
    const char *name = find_resource_string(file_location_list, kind);
    const bool is_found =
        get_full_path(name, path) == 0 || (kind != preferences_file_kind && find_in_installed_game(name, path));
    return is_found ? platform::file_ok : platform::file_missing;
}

} // namespace vask
