// What the three installers share: the installed game, the files that they bring, and what they tell their window.
#pragma once

#include <string>
#include <vector>

namespace installers {

struct installer_report {
    std::string status;
    std::vector<std::string> log;
};

struct installer {
    const char *caption, *action;
    bool has_log;
    int result;                              // of the program
    bool (*check)(installer_report &report); // true: it is ready
    bool (*run)(installer_report &report);
};
extern const installer patcher, tools_patch_installer, patch_installer;

std::string find_installation(); // the folder of the setting installed_program, with a slash at its end; "": none
bool open_installation(const std::string &folder, installer_report &report); // it becomes the game folder

// Names have backslashes, as in the game, and are found in the installation whatever their letter case.
struct patch_file {
    const char *name;
    bool is_program = false;
};
std::string with_slashes(std::string name);
std::string get_target_path(const std::string &name);

// The files lie in the current folder when the first of them does, else beside the installer. An earlier patch may have left
// its files in the installation, which is therefore never the source: "".
std::string get_source_path(const patch_file &first, const patch_file &file);
bool source_is_present(const patch_file &first, const patch_file &file);

} // namespace installers
