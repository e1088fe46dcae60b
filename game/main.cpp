#include "platform/message_box.h"
#include "platform/run_options.h"
#include "shell/main_loop.h"

#include <string>

int main(int argument_count, char **arguments)
{
    if (!platform::use_run_options(platform::read_run_options())) {
        platform::show_message_box("Vask II", platform::get_run_options_error().c_str());
        return 1;
    }
    std::string command_line;
    for (int i = 1; i < argument_count; ++i)
        command_line += (i > 1 ? " " : "") + std::string(arguments[i]);
    vask::game_main(command_line.c_str());
}
