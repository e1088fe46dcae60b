#include "cseries/lock_file.h"

#include "cseries/exit_procedures.h"
#include "platform/files.h"
#include "platform/lock.h"

namespace vask {

namespace {

constexpr char lock_folder[] = "local";
constexpr char lock_file_name[] = "local\\vask2";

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

} // namespace vask
