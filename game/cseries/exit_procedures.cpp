#include "cseries/exit_procedures.h"

#include "cseries/errors.h"

#include <cstdio>
#include <cstdlib>
#include <vector>

namespace vask {

namespace {

struct exit_procedure {
    const char *source_file;
    int32_t line;
    void (*procedure)();
};

// Made on first use and never destroyed: static objects of other files may register, and the
// program may end while they are being destroyed.
std::vector<exit_procedure> &get_exit_procedures()
{
    static auto *procedures = new std::vector<exit_procedure>;
    return *procedures;
}

bool is_exiting = false;

int get_process_status(int32_t exit_code) { return exit_code == exit_code_player_quit ? EXIT_SUCCESS : exit_code; }

} // namespace

void register_atexit_function(const char *source_file, int32_t line, void (*procedure)())
{
    get_exit_procedures().push_back({source_file, line, procedure});
}

void call_atexit_functions()
{
    for (size_t i = get_exit_procedures().size(); i-- > 0;)
        get_exit_procedures()[i].procedure();
}

void exit_program(int32_t exit_code)
{
    if (is_exiting) {
        log_message(nullptr, 0, "the program failed while it was ending, and leaves the rest undone");
        std::fflush(nullptr);
        std::_Exit(get_process_status(exit_code));
    }
    is_exiting = true;
    call_atexit_functions();
    std::exit(get_process_status(exit_code));
}

} // namespace vask
