// The game and the editor as their users start them: whole programs, on the real clock.

#include "tests/support/starter_data.h"
#include "tests/support/system_files.h"
#include "tests/support/temporary_folder.h"

#include <csignal>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

struct programs : testing::Test {
    temporary_folder folder;
    std::string log_name = "vask_log.txt";
    pid_t process = 0;
    int status = -1;

    programs() { link_starter_game(folder.path); }
    ~programs() override { stop(SIGKILL); }

    std::string get_command(const std::string &program) const
    {
        // Under nohup a program would never hear that its terminal is closed.
        return "exec env --default-signal=HUP QT_QPA_PLATFORM=offscreen VASK_DATA_FOLDER=" + quote(folder.path) + " " +
            quote(build_folder) + "/" + program;
    }

    void start(const std::string &program) { start_command(get_command(program)); }

    void start_command(const std::string &command)
    {
        if ((process = fork()) == 0)
            _exit(execl("/bin/sh", "sh", "-c", command.c_str(), nullptr));
    }

    bool runs_on_for(useconds_t milliseconds)
    {
        usleep(1000 * milliseconds);
        if (process > 0 && waitpid(process, &status, WNOHANG) != 0)
            process = 0;
        return process > 0;
    }

    std::string get_log() const { return get_content(folder.path + "/" + log_name); }

    // For as long as the program runs, and two minutes at most.
    bool wait_for_log(const char *text)
    {
        for (int tries = 0; tries < 1200 && runs_on_for(100); ++tries)
            if (get_log().find(text) != std::string::npos)
                return true;
        return false;
    }

    void stop(int signal)
    {
        if (process > 0 && kill(process, signal) == 0)
            waitpid(process, &status, 0);
        process = 0;
    }
};

} // namespace

TEST_F(programs, the_game_starts_in_a_named_map_and_ends_in_good_order)
{
    start("vask2 -mesh mt00");
    ASSERT_TRUE(wait_for_log("Running Software")) << get_log();
    EXPECT_NE(run_in(folder.path, get_command("vask2 2>&1")).find("one copy"), std::string::npos);
    EXPECT_TRUE(runs_on_for(500));
    stop(SIGHUP); // closing its terminal does the same as closing its window
    EXPECT_EQ(status, 0) << get_log();
}

TEST_F(programs, the_game_does_not_run_unseen_where_there_is_no_display)
{
    const std::string bare = "env -u SDL_VIDEODRIVER -u DISPLAY -u WAYLAND_DISPLAY ";
    start_command("exec " + bare + get_command("vask2").substr(std::string("exec ").size()));
    EXPECT_FALSE(wait_for_log("Running Software"));
    EXPECT_NE(get_log().find("no display"), std::string::npos) << get_log();
}

TEST_F(programs, an_installed_game_keeps_to_its_own_folder)
{
    std::filesystem::copy_file(build_folder / "vask2", folder.path + "/vask2");
    put_content(folder.path + "/config/vask2/settings", "data_folder=" + folder.path + "/elsewhere\n");
    start_command("exec env -u VASK_DATA_FOLDER XDG_CONFIG_HOME=" + quote(folder.path + "/config") + " " +
        quote(folder.path + "/vask2") + " -mesh mt00");
    EXPECT_TRUE(wait_for_log("Running Software")) << get_log();
}

#ifdef VASK_TOOLS
TEST_F(programs, the_editor_starts_and_keeps_the_game_from_its_folder)
{
    put_content(folder.path + "/vask_log.txt", "Why a map doesn't start.");
    log_name = "tesk_log.txt";
    start("tesk");
    ASSERT_TRUE(wait_for_log("WinQuillon"));
    EXPECT_NE(run_in(folder.path, get_command("vask2 2>&1")).find("Tesk"), std::string::npos);
    EXPECT_EQ(get_content(folder.path + "/vask_log.txt"), "Why a map doesn't start.");
    EXPECT_TRUE(runs_on_for(1000)); // the splash has gone by then
}
#endif
