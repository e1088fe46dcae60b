// Makes the starter game: build_starter_game FOLDER writes its tags into the folder.

#include "cseries/errors.h"
#include "platform/files.h"
#include "starter_game/art.h"
#include "tag_files/tag_files.h"

#include <cstdio>

int main(int argument_count, char **arguments)
{
    if (argument_count != 2 || !platform::set_game_folder(arguments[1])) {
        fprintf(stderr, "usage: %s FOLDER\n", arguments[0]);
        return 2;
    }
    vask::initialize_error_manager("starter game");
    vask::initialize_tag_files();
    vask::open_tag_files();
    const bool is_written = starter_game::write_art_tags();
    vask::close_tag_files();
    vask::close_error_log();
    return is_written ? 0 : 1;
}
