#include "platform/file_chooser.h"

#include <cerrno>
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

extern char **environ;

namespace platform {

namespace {

using arguments = std::vector<std::string>;

arguments get_zenity_call(const file_choice &choice)
{
    arguments call = {"zenity", "--file-selection", "--title=" + choice.title, "--filename=" + choice.start};
    if (!choice.file_kind.empty())
        call.push_back("--file-filter=" + choice.file_kind + " | " + choice.patterns);
    if (choice.for_saving)
        call.insert(call.end(), {"--save", "--confirm-overwrite"});
    return call;
}

arguments get_kdialog_call(const file_choice &choice)
{
    arguments call = {"kdialog", "--title", choice.title, choice.for_saving ? "--getsavefilename" : "--getopenfilename",
        choice.start.empty() ? "." : choice.start};
    if (!choice.file_kind.empty())
        call.push_back(choice.file_kind + " (" + choice.patterns + ")");
    return call;
}

std::string read_to_end(int descriptor)
{
    std::string text;
    char part[512];
    for (;;) {
        const ssize_t count = read(descriptor, part, sizeof part);
        if (count > 0)
            text.append(part, size_t(count));
        else if (count == 0 || errno != EINTR)
            return text;
    }
}

// False when there is no such program.
bool run(const arguments &call, std::string &output)
{
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0)
        return false;
    std::vector<char *> words;
    for (const std::string &word : call)
        words.push_back(const_cast<char *>(word.c_str()));
    words.push_back(nullptr);

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, ends[1], STDOUT_FILENO);
    pid_t process;
    const int error = posix_spawnp(&process, words[0], &actions, nullptr, words.data(), environ);
    posix_spawn_file_actions_destroy(&actions);
    close(ends[1]);
    if (!error) {
        output = read_to_end(ends[0]);
        int status = 0;
        while (waitpid(process, &status, 0) == -1 && errno == EINTR) {
        }
        if (!WIFEXITED(status) || WEXITSTATUS(status) != 0)
            output.clear();
    }
    close(ends[0]);
    return !error;
}

} // namespace

std::string choose_file(const file_choice &choice)
{
    std::string path;
    if (!run(get_zenity_call(choice), path))
        run(get_kdialog_call(choice), path);
    if (!path.empty() && path.back() == '\n')
        path.pop_back();
    return path;
}

} // namespace platform
