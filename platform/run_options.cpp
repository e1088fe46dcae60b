#include "platform/run_options.h"

#include "platform/clock.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "platform/system.h"
#include "platform/system_files.h"

#include <cstdlib>
#include <filesystem>

namespace platform {

namespace {

run_options current_options;

bool is_switched_on(const char *setting)
{
    const std::string value = get_setting(setting);
    return !value.empty() && value != "0";
}

// An installed game has its data beside the program, and its patches come there. So the user's settings file, which is one for
// all games, can't send it elsewhere; the environment can.
std::string find_game_folder()
{
    const std::filesystem::path own_folder = std::filesystem::path(get_program_path()).parent_path();
    const char *named_now = getenv("VASK_DATA_FOLDER");
    std::error_code error;
    if (!(named_now && *named_now) && std::filesystem::is_directory(own_folder / "tags", error))
        return own_folder;
    const std::string chosen = get_setting("data_folder");
    return chosen.empty() ? get_user_data_folder() + "/vask2" : chosen;
}

} // namespace

run_options read_run_options()
{
    run_options options;
    options.full_screen = is_switched_on("full_screen");
    options.always_active = is_switched_on("always_active");
    options.game_folder = find_game_folder();
    options.disc_folder = get_setting("disc_folder");
    return options;
}

run_options make_unattended(run_options options)
{
    options.has_window = options.has_sound = false;
    options.always_active = options.stepped_clock = true;
    return options;
}

bool use_run_options(const run_options &options)
{
    current_options = options;
    set_disc_folder(options.disc_folder.c_str());
    if (options.stepped_clock)
        use_stepped_clock(1000);
    else
        use_real_clock();
    return set_game_folder(options.game_folder.c_str());
}

const run_options &get_run_options() { return current_options; }

} // namespace platform
