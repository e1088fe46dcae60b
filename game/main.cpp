#include "platform/message_box.h"
#include "platform/run_options.h"
#include "shell/main_loop.h"

#include <string>

int main(int argument_count, char **arguments)
{
    if (!platform::use_run_options(platform::read_run_options())) {
        platform::show_message_box("Vask II", "The game's folder can't be written to.");
        return 1;
    }
    std::string command_line;
    for (int i = 1; i < argument_count; ++i)
        command_line += (i > 1 ? " " : "") + std::string(arguments[i]);
    vask::game_main(command_line.c_str());
}
