// The installers of the editors and of version 1.2.1: they copy their files and keep no log.

#include "platform/files.h"
#include "platform/system_files.h"
#include "tools/installers/installation.h"

namespace installers {

namespace {

struct copy_step {
    patch_file file;
    const char *missing, *failure; // null: it is no fault
    const char *folder = nullptr;  // in the installation
};

struct small_patch {
    std::vector<copy_step> steps;
    const char *not_installed, *ready;
};

small_patch get_tools_patch()
{
    constexpr const char *missing = "Could not locate an essential file needed to run the Tesk and Brelloch patch!";
    constexpr const char *failure = "An error occured while copying files!";
    constexpr patch_file tag_editor{"tesk", true}, read_me{"Tools 1.2 Readme.txt"};
    constexpr patch_file map_editor{"brelloch", true}, map_editor_manual{"Brelloch.html"};

    // The map editor and its manual come together or not at all.
    const bool has_map_editor = source_is_present(tag_editor, map_editor) || source_is_present(tag_editor, map_editor_manual);
    small_patch patch{{}, "Vask II does not appear to be installed on this machine.", "Ready to install patched tools to\n\t"};
    for (const patch_file &file :
        has_map_editor ? std::vector{tag_editor, map_editor, read_me, map_editor_manual} : std::vector{tag_editor, read_me})
        patch.steps.push_back({file, missing, failure});
    return patch;
}

small_patch get_game_patch()
{
    return {
        {
            {{"vask2", true}, "Could not locate Vask II 1.2.1 executable!", "Failed to copy the Vask II 1.2.1 executable!"},
            {{"Read Me 1.2.1.txt"}, nullptr, nullptr},
            {{"Patch 1.2"}, "Could not locate Vask II 1.2.1 patch!", "Failed to copy the Vask II 1.2.1 patch!", "plugins"},
        },
        "Vask II does not appear to be installed on this machine!",
        "Ready to install Vask II 1.2.1 patch to path:\n\t",
    };
}

template <small_patch get_patch()> bool check_install_sources(installer_report &report)
{
    const small_patch patch = get_patch();
    for (const copy_step &step : patch.steps)
        if (step.missing && !source_is_present(patch.steps[0].file, step.file)) {
            report.status = step.missing;
            return false;
        }
    const std::string folder = find_installation();
    report.status = folder.empty() ? patch.not_installed : patch.ready + folder;
    return !folder.empty() && open_installation(folder, report);
}

template <small_patch get_patch()> bool copy_patched_files(installer_report &report)
{
    const small_patch patch = get_patch();
    for (const copy_step &step : patch.steps) {
        std::string name = step.file.name;
        if (step.folder) {
            platform::create_folder(step.folder);
            name = step.folder + ("\\" + name);
        }
        const std::string source = get_source_path(patch.steps[0].file, step.file);
        if (!platform::copy_system_file(source, get_target_path(name), step.file.is_program) && step.failure) {
            report.status = step.failure;
            return false;
        }
    }
    report.status = "Patch successful!";
    return true;
}

} // namespace

const installer tools_patch_installer = {"Tesk and Brelloch 1.2 Patch Installer", "Patch", false, 0,
    check_install_sources<get_tools_patch>, copy_patched_files<get_tools_patch>};

const installer patch_installer = {"Vask II 1.2.1 Patch Installer", "Install", false, 0, check_install_sources<get_game_patch>,
    copy_patched_files<get_game_patch>};

} // namespace installers
