// The installers' windows on copies of their folders as the build lays them out.

#include "platform/files.h"
#include "platform/settings.h"
#include "tag_files/plugins.h"
#include "tests/support/qt_application.h"
#include "tests/support/starter_data.h"
#include "tests/support/system_files.h"
#include "tests/support/tag_store.h"
#include "tests/support/without_roots_rights.h"
#include "tools/installers/installer_window.h"

#include <QLabel>
#include <QLayout>
#include <QListWidget>
#include <QPushButton>

using namespace installers;
namespace files = std::filesystem;

namespace {

struct installation : testing::Test {
    temporary_folder home;
    const files::path game = home.path + "/game", patch = home.path + "/patch", started_in = files::current_path();

    ~installation() override { files::current_path(started_in); }

    // An old game, and the current folder with the files of the patch. Programs are small here.
    void lay_out(const std::string &name)
    {
        files::current_path(home.path);
        for (const auto &entry : files::directory_iterator(home.path))
            files::remove_all(entry);
        setenv("XDG_CONFIG_HOME", (home.path + "/config").c_str(), 1);
        setenv("XDG_DATA_HOME", (home.path + "/data").c_str(), 1);
        put_content(game / "vask2", "old");
        platform::set_setting("installed_program", game / "vask2");
        files::copy(build_folder / "patches" / name, patch, files::copy_options::recursive);
        const files::path program = patch / (name == "tools_patch_installer" ? "tesk" : "vask2");
        ASSERT_TRUE(files::remove(program));
        put_content(program, "#!/bin/sh\necho new\n");
        files::current_path(patch);
    }

    static std::vector<std::string> run(const installer &program)
    {
        installer_window window(program);
        window.action->click();
        EXPECT_EQ(window.status->text(), "Patch successful!");
        EXPECT_EQ(window.cancel->text(), "Done");
        EXPECT_FALSE(window.action->isEnabled());
        EXPECT_EQ(window.log->count(), std::ssize(window.report.log));
        return window.report.log;
    }

    std::string get_patch_level() const
    {
        platform::set_game_folder(game.c_str());
        vask::initialize_error_manager("tests");
        vask::initialize_tag_files();
        vask::open_tag_files();
        const std::string level = read_tag(vask::find_tag(vask::string_to_tag("text"), vask::string_to_tag("ptch")));
        vask::close_tag_files();
        return level + " of order " + std::to_string(vask::get_highest_plugin_order());
    }
};

TEST_F(installation, each_patch_gives_programs_that_run_and_plugins_that_load)
{
    lay_out("tools_patch_installer");
    run(tools_patch_installer);
    EXPECT_EQ(run_in(game, "./tesk; ls *.txt"), "new\nTools 1.2 Readme.txt\n");

    files::current_path(game); // where the old program is no source for a patch
    EXPECT_TRUE(installer_window(tools_patch_installer).report.status.starts_with("Could not locate"));
    files::current_path(patch);

    put_content(patch / "brelloch", "#!/bin/sh\necho maps\n");
    put_content(patch / "Brelloch.html", "manual");
    run(tools_patch_installer);
    EXPECT_EQ(run_in(game, "./brelloch; cat *.html"), "maps\nmanual");

    lay_out("patch_installer");
    files::remove("Read Me 1.2.1.txt");
    run(patch_installer);
    EXPECT_EQ(run_in(game, "./vask2"), "new\n");
    EXPECT_EQ(get_patch_level(), "Patch 1.2 of order 2");

    lay_out("patcher");
    put_content(game / "Plugins/patch 1.2", "old");
    run(patcher);
    EXPECT_EQ(run_in(game, "./vask2; ls Plugins | wc -l"), "new\n2\n");
    EXPECT_EQ(get_patch_level(), "Patch 1.3 of order 3");
    const std::vector<std::string> again = run(patcher);
    ASSERT_EQ(again.size(), 7u);
    EXPECT_EQ(again[2], "No need to create directory " + (game / "Plugins").string() + ", it already exists");
    EXPECT_EQ(std::ranges::count_if(again, [](const std::string &line) { return line.ends_with(" is up to date"); }), 4);
}

TEST_F(installation, the_patcher_mends_the_old_uninstaller)
{
    lay_out("patcher");
    put_content(game / "nuke.dll", "harm");
    platform::set_setting("uninstall_command", "/old/remove -fgame -cnuke.dll -x");
    const files::path shortcut = home.path + "/data/applications/games/uninstall vask ii.desktop";
    const std::string before = "[Other]\nExec=a b -c\n[Desktop Entry]\nExec=\"/old -c/remove\" -fgame",
                      after = "\nName=Remove -c\n";
    put_content(shortcut, before + " -cnuke.dll" + after);

    const std::vector<std::string> log = run(patcher);
    EXPECT_FALSE(files::exists(game / "nuke.dll"));
    EXPECT_EQ(platform::get_setting("uninstall_command"), "/old/remove -fgame");
    EXPECT_EQ(get_content(shortcut), before + after);
    EXPECT_EQ(
        log[2], "-- 1.0 uninstaller fix -- altered registry entry /old/remove -fgame -cnuke.dll -x to /old/remove -fgame");
    EXPECT_EQ(log[3], "-- 1.0 uninstaller fix -- altered shortcut arguments -fgame -cnuke.dll to -fgame");
}

TEST_F(installation, the_patchers_details_tell_what_is_missing)
{
    lay_out("patcher");
    files::remove("plugins/Patch 1.3");
    installer_window window(patcher);
    window.show();
    const auto press_details = [&] {
        window.details->click();
        window.layout()->activate();
        return window.details->text();
    };
    const int height = window.height();
    EXPECT_EQ(press_details(), "Details <<");
    EXPECT_GT(window.height(), height);
    EXPECT_EQ(window.log->item(1)->text(), "Unable to locate required file \"plugins/Patch 1.3\"");
    EXPECT_EQ(press_details(), "Details >>");
    EXPECT_EQ(window.height(), height);
}

TEST_F(installation, what_goes_wrong_is_told_and_leaves_a_whole_game)
{
    const std::string failed = "Failed to copy file " + game.string();
    const struct {
        std::string name, spoil, status;
    } cases[] = {
        {"patcher", "rm -r ../config", "Could not find Vask II installed on this machine!"},
        {"patcher", "mv ../game ../gone", "Could not find Vask II installed on this machine!"},
        {"patcher", "chmod a-w ../game", "You have no right to change the installed Vask II:"},
        {"patcher", "rm plugins/*3", "Could not locate all files required for Vask II 1.3 patch!"},
        {"patcher", "touch ../game/plugins", "Failed to create directory " + game.string() + "/plugins!"},
        {"patcher", "mkdir -p '../game/plugins/Patch 1.3'", failed + "/plugins/Patch 1.3!"},
        {"patcher", "cd ../config/vask2 && echo 'uninstall_command=a -c' >>settings && chmod a-w .",
            "An error occured while trying to patch the Vask II 1.0 uninstaller fix!"},
        {"tools_patch_installer", "rm *.txt", "Could not locate an essential file needed to run the Tesk and Brelloch patch!"},
        {"tools_patch_installer", "touch brelloch", "Could not locate an essential file"},
        {"tools_patch_installer", "rm -r ../config", "Vask II does not appear to be installed on this machine."},
        {"tools_patch_installer", "mkdir ../game/tesk", "An error occured while copying files!"},
        {"patch_installer", "chmod a-w ../game", "You have no right to change the installed Vask II:"},
        {"patch_installer", "rm Patch*", "Could not locate Vask II 1.2.1 patch!"},
        {"patch_installer", "mv ../game ../gone", "Vask II does not appear to be installed on this machine!"},
        {"patch_installer", "touch ../game/plugins", "Failed to copy the Vask II 1.2.1 patch!"},
    };
    for (const auto &it : cases) {
        lay_out(it.name);
        ASSERT_EQ(run_in(patch, it.spoil), "");
        const without_roots_rights rights;
        installer_window window(it.name == "patcher" ? patcher
                : it.name == "patch_installer"       ? patch_installer
                                                     : tools_patch_installer);
        window.action->click();
        EXPECT_TRUE(window.report.status.starts_with(it.status)) << it.spoil << ": " << window.report.status;
        EXPECT_FALSE(window.action->isEnabled());
        EXPECT_EQ(window.cancel->text(), "Cancel");
        EXPECT_EQ(
            run_in(home.path, "chmod -R u+w . && find . -name '.unfinished*'; find g* -name vask2 -size +0 | wc -l"), "1\n");
    }
}

TEST_F(installation, the_programs_open_their_windows_and_wait)
{
    for (const char *name : {"patcher", "tools_patch_installer", "patch_installer"})
        expect_program_to_wait(build_folder / name);
}

} // namespace
