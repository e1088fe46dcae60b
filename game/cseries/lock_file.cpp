#include "cseries/lock_file.h"

#include "cseries/exit_procedures.h"
#include "cseries/files.h"
#include "cseries/resource_strings.h"
#include "platform/files.h"
#include "platform/lock.h"

namespace vask {

namespace {

constexpr char lock_folder[] = "local";
constexpr char lock_file_name[] = "local\\vask2";
constexpr int16_t file_location_list = 132;

} // namespace

bool create_lock_file()
{
    if (platform::find_entry(lock_folder) == platform::entry_kind::missing)
        platform::create_folder(lock_folder);
    if (!platform::try_lock(lock_file_name))
        return false;
    register_atexit_function(__FILE__, __LINE__, delete_lock_file);
    return true;
}

void delete_lock_file() { platform::release_lock(); }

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
    case 0: return "TAGS"_tag;
    case 1: return "pref"_tag;
    default: return static_cast<tag>(kind);
    }
}

int16_t find_file_location(char *path, int16_t kind)
{
    return get_full_path(find_resource_string(file_location_list, kind), path);
}

} // namespace vask
