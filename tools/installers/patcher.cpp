// The installer of version 1.3: it mends the first release's uninstaller, copies what is not up to date, and keeps a log.

#include "platform/files.h"
#include "platform/system_files.h"
#include "tools/installers/uninstaller_repair.h"

#include <QDateTime>
#include <QLocale>

namespace installers {

namespace {

constexpr patch_file patch_files[] = {{"vask2", true}, {"Read Me 1.3.txt"}, {"plugins\\Patch 1.2"}, {"plugins\\Patch 1.3"}};

bool fail(installer_report &report, const std::string &text)
{
    report.log.push_back(report.status = text);
    return false;
}

bool init_patcher_dialog(installer_report &report)
{
    const QString now = QLocale::system().toString(QDateTime::currentDateTime(), QLocale::LongFormat);
    report.log.push_back("== Vask II 1.3 Patcher launched at " + now.toStdString() + " ==");
    const std::string folder = find_installation();
    if (folder.empty()) {
        report.log.push_back(R"(Could not find registry key \HKEY_LOCAL_MACHINE\Software\Talsek\Vask II\1.0\.EXE!)");
        report.status = "Could not find Vask II installed on this machine!";
        return false;
    }
    bool has_all = true;
    for (const patch_file &file : patch_files)
        if (!source_is_present(patch_files[0], file)) {
            report.log.push_back("Unable to locate required file \"" + with_slashes(file.name) + "\"");
            has_all = false;
        }
    report.status = has_all ? "Ready to install Vask II 1.3 patch to\n\t" + folder
                            : "Could not locate all files required for Vask II 1.3 patch!";
    return has_all && (open_installation(folder, report) || fail(report, report.status));
}

bool ensure_folder(installer_report &report, const char *name)
{
    const std::string path = get_target_path(name);
    if (platform::find_entry(name) == platform::entry_kind::folder)
        report.log.push_back("No need to create directory " + path + ", it already exists");
    else if (platform::create_folder(name) == platform::file_ok)
        report.log.push_back("Created directory " + path);
    else
        return fail(report, "Failed to create directory " + path + "!");
    return true;
}

bool bring_up_to_date(installer_report &report, const patch_file &file)
{
    const std::string source = get_source_path(patch_files[0], file), target = get_target_path(file.name);
    const auto brought = platform::get_system_file_info(source), installed = platform::get_system_file_info(target);
    if (brought && installed && brought->time == installed->time && brought->size == installed->size)
        report.log.push_back(target + " is up to date");
    else if (platform::copy_system_file(source, target, file.is_program))
        report.log.push_back(source + " copied to " + target);
    else
        return fail(report, "Failed to copy file " + target + "!");
    return true;
}

bool run_patch(installer_report &report)
{
    if (!fix_old_uninstaller(report) || !ensure_folder(report, "plugins"))
        return false;
    for (const patch_file &file : patch_files)
        if (!bring_up_to_date(report, file))
            return false;
    report.status = "Patch successful!";
    return true;
}

} // namespace

const installer patcher = {"Vask II 1.3 Patcher", "Patch", true, -1, init_patcher_dialog, run_patch};

} // namespace installers
