#include "tools/installers/uninstaller_repair.h"

#include "platform/settings.h"
#include "platform/system_files.h"

#include <QDir>
#include <algorithm>
#include <cstdio>

namespace installers {

namespace {

constexpr const char *harmful_option = " -c";

void log_fix(installer_report &report, const std::string &text) { report.log.push_back("-- 1.0 uninstaller fix --" + text); }

void delete_library(installer_report &report)
{
    const std::string path = get_target_path("nuke.dll");
    if (platform::get_system_file_info(path))
        log_fix(report, std::remove(path.c_str()) == 0 ? " deleted " + path : " failed to delete " + path + "!");
}

bool repair_setting(installer_report &report)
{
    constexpr const char *setting = "uninstall_command";
    const std::string command = platform::get_setting(setting), mended = command.substr(0, command.find(harmful_option));
    if (mended == command)
        return true;
    // The environment overrides what is stored, and can't be mended from here.
    if (platform::set_setting(setting, mended) && platform::get_setting(setting) == mended) {
        log_fix(report, " altered registry entry " + command + " to " + mended);
        return true;
    }
    log_fix(report, " An error occured while trying to modify the uninstallation registry key!");
    report.status = "An error occured while trying to patch the Vask II 1.0 uninstaller fix!\n\n"
                    "DO NOT use the automatic uninstallation process to remove Vask II";
    return false;
}

// Depth first; "": it is nowhere.
QString find_file_in_tree(const QString &name, const QDir &folder)
{
    for (const QFileInfo &entry : folder.entryInfoList(QDir::Dirs | QDir::Files | QDir::NoDotAndDotDot, QDir::Name)) {
        if (entry.isFile() && entry.fileName().compare(name, Qt::CaseInsensitive) == 0)
            return entry.canonicalFilePath();
        if (entry.isDir() && !entry.isSymLink())
            if (const QString found = find_file_in_tree(name, entry.filePath()); !found.isEmpty())
                return found;
    }
    return "";
}

// What follows the program, which may be quoted, and its space.
std::string_view get_arguments(std::string_view command)
{
    command.remove_prefix(std::min(command.find_first_not_of(' '), command.size()));
    size_t at = 0;
    for (bool is_quoted = false; at < command.size() && (is_quoted || command[at] != ' '); ++at)
        if (command[at] == '\\')
            at += command.substr(at).starts_with("\\\\") ? 2 : 1; // the file doubles the backslash that guards a character
        else if (command[at] == '"')
            is_quoted = !is_quoted;
    return command.substr(std::min(at + 1, command.size()));
}

std::string_view find_shortcut_arguments(std::string_view shortcut)
{
    for (bool is_main_section = false; !shortcut.empty();) {
        const std::string_view line = shortcut.substr(0, shortcut.find_first_of("\r\n"));
        shortcut.remove_prefix(std::min(line.size() + 1, shortcut.size()));
        const std::string_view key = line.substr(0, line.find_first_of(" ="));
        if (line.starts_with('['))
            is_main_section = line == "[Desktop Entry]";
        else if (is_main_section && key == "Exec")
            return get_arguments(line.substr(line.find('=') + 1));
    }
    return {};
}

void repair_shortcut(installer_report &report, const std::string &path)
{
    std::string shortcut;
    if (!platform::read_whole_system_file(path, shortcut))
        return;
    const std::string_view found = find_shortcut_arguments(shortcut);
    const std::string arguments(found), mended = arguments.substr(0, arguments.find(harmful_option));
    if (mended == arguments)
        return;
    shortcut.replace(static_cast<size_t>(found.data() - shortcut.data()), found.size(), mended);
    if (platform::write_system_file(path, shortcut))
        log_fix(report, " altered shortcut arguments " + arguments + " to " + mended);
}

} // namespace

bool fix_old_uninstaller(installer_report &report)
{
    delete_library(report);
    if (!repair_setting(report))
        return false;
    const QDir programs(QString::fromStdString(platform::get_user_data_folder() + "/applications"));
    if (!programs.exists())
        log_fix(report, " Could not find the Programs folder! (bad craziness)");
    else if (const QString shortcut = find_file_in_tree("Uninstall Vask II.desktop", programs); shortcut.isEmpty())
        log_fix(report, "Could not find the uninstall shortcut! (bad craziness)");
    else
        repair_shortcut(report, shortcut.toStdString());
    return true;
}

} // namespace installers
