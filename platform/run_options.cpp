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
std::string refusal; // of the last options

// In the settings file no shell puts the home folder in.
std::string read_folder_setting(const char *name)
{
    const std::string folder = get_setting(name);
    const char *home = getenv("HOME");
    return folder.starts_with("~/") && home ? home + folder.substr(1) : folder;
}

// Anything else would be another folder wherever the program is started.
bool is_whole_path(const char *setting, const std::string &folder)
{
    if (folder.empty() || folder.starts_with('/'))
        return true;
    refusal = std::string("The setting ") + setting + " must begin with / or ~/, but is \"" + folder + "\".";
    return false;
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
    const std::string chosen = read_folder_setting("data_folder");
    return chosen.empty() ? get_user_data_folder() + "/vask2" : chosen;
}

} // namespace

run_options read_run_options()
{
    run_options options;
    options.full_screen = setting_is_on("full_screen");
    options.game_folder = find_game_folder();
    options.disc_folder = read_folder_setting("disc_folder");
    return options;
}

run_options make_unattended(run_options options)
{
    options.has_window = options.has_sound = false;
    options.stepped_clock = true;
    return options;
}

bool use_run_options(const run_options &options)
{
    if (!is_whole_path("data_folder", options.game_folder) || !is_whole_path("disc_folder", options.disc_folder))
        return false;
    refusal = "The game's folder can't be written to.";
    current_options = options;
    set_disc_folder(options.disc_folder.c_str());
    if (options.stepped_clock)
        use_stepped_clock(1000);
    else
        use_real_clock();
    return set_game_folder(options.game_folder.c_str());
}

std::string get_run_options_error() { return refusal; }
const run_options &get_run_options() { return current_options; }

} // namespace platform
