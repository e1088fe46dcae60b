// The scripts that users start, in a copy of the project where the compiler and the package manager only pretend.

#include "tests/support/system_files.h"
#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

namespace {

struct scripts : testing::Test {
    temporary_folder home;

    scripts()
    {
        EXPECT_EQ(run("mkdir -p project/tools && (cd " + quote(SOURCE_FOLDER) +
                      " && cp -r --parents play tool tools/setup ~/project)"),
            "");
        add_program("bin/cmake", "[ ! -e ~/broken ]");
        add_program("bin/dpkg-query", "[ -e ~/\"missing $3\" ] || printf installed");
        add_program("bin/apt-get", "echo apt-get \"$@\"");
        add_program("bin/sudo", "exec \"$@\"");
        for (const std::string program : {"play/vask2", "tools/vask2", "tools/tesk"})
            add_program("project/build/" + program, "printf '%s|' " + program + " \"$@\"");
        build_starter_game("first");
    }

    void add_program(const std::string &name, const std::string &text) const
    {
        put_content(home.path + "/" + name, "#!/bin/sh\n" + text + "\n");
        std::filesystem::permissions(home.path + "/" + name, std::filesystem::perms::owner_all);
    }

    void build_starter_game(const std::string &content) const
    {
        for (const char *preset : {"play", "tools"})
            for (const char *name : {"large install", "small install"})
                put_content(home.path + "/project/build/" + preset + "/game_data/tags/" + name, content);
    }

    std::string run(const std::string &command) const
    {
        return run_in(
            home.path, "unset XDG_CONFIG_HOME XDG_DATA_HOME; export HOME=$PWD PATH=$PWD/bin:$PATH; (" + command + ") 2>&1");
    }
};

} // namespace

TEST_F(scripts, install_only_what_is_missing_and_start_only_what_was_built)
{
    EXPECT_EQ(run("touch 'missing qt6-base-dev'; project/play -mesh 'a b'"), "play/vask2|-mesh|a b|");
    const std::string printed = run("project/tool tesk 'a b'");
    EXPECT_TRUE(printed.ends_with("--no-install-recommends qt6-base-dev\ntools/tesk|a b|")) << printed;
    EXPECT_TRUE(run("project/tool ../play/vask2").starts_with("usage"));
    EXPECT_EQ(run("rm missing*; touch broken project/build/play/build.ninja; project/play || project/tool tesk"), "failed");
}

TEST_F(scripts, build_anew_in_a_folder_that_was_moved_or_copied_and_in_no_other)
{
    put_content(home.path + "/project/CMakeLists.txt", R"(cmake_minimum_required(VERSION 3.21)
project(small LANGUAGES NONE)
file(WRITE ${CMAKE_BINARY_DIR}/vask2 "#!/bin/sh\nreadlink -f \"${CMAKE_SOURCE_DIR}\"")
file(CHMOD ${CMAKE_BINARY_DIR}/vask2 PERMISSIONS OWNER_READ OWNER_EXECUTE)
file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/game_data)
file(APPEND ${CMAKE_SOURCE_DIR}/builds x)
add_custom_target(vask2)
add_custom_target(game_data)
)");
    const struct {
        std::string what_happens, folder, builds;
    } cases[] = {
        {"cp " + quote(SOURCE_FOLDER "/CMakePresets.json") + " project; rm -r bin/cmake project/build", "project", "x"},
        {"mv project 'my (neu) +ä'; ln -s my* project", "my (neu) +ä", "x"}, // its old name still leads there
        {"rm project", "my (neu) +ä", "xx"}, {"cp -r my* copy", "copy", "xxx"},
        {"rm copy/build/play/build.ninja", "copy", "xxxx"}, // as after a configuration that was broken off
        {"rm copy/build/play/CMakeCache.txt", "copy", "xxxxx"},
        {"mv copy/build large; ln -s ../large copy/build; cp -r copy third", "third", "xxxxxx"},
        {"rm -r third", "copy", "xxxxx"}, // whose build is still there
        {"mv copy fourth", "fourth", "xxxxxx"},
        {"rm large/play/CMakeCache.txt", "fourth", "xxxxxxx"}, // where its link still leads
    };
    const std::string real_home = std::filesystem::canonical(home.path).string();
    for (const auto &it : cases) {
        SCOPED_TRACE(it.what_happens);
        const std::string printed = run(it.what_happens + "; '" + it.folder + "/play'");
        EXPECT_TRUE(printed.ends_with("\n" + real_home + "/" + it.folder + "\n")) << printed;
        EXPECT_EQ(get_content(home.path + "/" + it.folder + "/builds"), it.builds);
    }
}

TEST_F(scripts, renew_the_starter_game_but_never_a_file_that_the_player_put_in_its_place)
{
    put_content(home.path + "/.config/vask2/settings", "data_folder=" + home.path + "/my game\n");
    EXPECT_EQ(run("project/play && cd my*/tags && cat * && printf mine >'large install'"), "play/vask2|firstfirst");
    build_starter_game("second");
    EXPECT_NE(run("project/play").find("large install may be your own"), std::string::npos);
    EXPECT_EQ(run("cat my*/tags/*"), "minesecond");
    EXPECT_EQ(run("VASK_DATA_FOLDER= project/play && cat .local/share/vask2/tags/*"), "play/vask2|secondsecond");
}

TEST_F(scripts, know_the_starter_game_again_in_a_folder_that_was_moved)
{
    put_content(home.path + "/.config/vask2/settings", "data_folder=~/old\n");
    EXPECT_EQ(run("project/play && mkdir new && mv old/* new"), "play/vask2|");
    build_starter_game("second");
    EXPECT_EQ(run("VASK_DATA_FOLDER=~/new project/play; cat new/tags/*"), "play/vask2|secondsecond");
    EXPECT_NE(run("VASK_DATA_FOLDER=new project/play").find("begin with /"), std::string::npos);
}

TEST_F(scripts, an_installation_is_noted_in_settings_that_stay_private)
{
    put_content(home.path + "/kept", "installed_program=/old/vask2\nlobby_password_key=1\n");
    EXPECT_EQ(run("mkdir -p .config/vask2 && ln -s ../../kept .config/vask2/settings"), "");
    EXPECT_TRUE(run("project/tools/setup/install.sh --help").starts_with("usage"));
    EXPECT_EQ(run("project/tools/setup/install.sh 'my game' >printed && my*/tesk && cat my*/tags/*"), "tools/tesk|firstfirst");
    EXPECT_EQ(run("cd .config/vask2 && readlink settings && stat -Lc %a settings && cat settings"),
        "../../kept\n600\nlobby_password_key=1\ninstalled_program=" + std::filesystem::canonical(home.path).string() +
            "/my game/vask2\n");
}
