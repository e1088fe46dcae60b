// Makes the starter game: build_starter_game FOLDER writes its tags into the folder.

#include "cseries/errors.h"
#include "platform/files.h"
#include "starter_game/army.h"
#include "starter_game/art.h"
#include "starter_game/dialogs.h"
#include "starter_game/interface_art.h"
#include "starter_game/landmarks.h"
#include "starter_game/letters.h"
#include "starter_game/maps.h"
#include "starter_game/menu_art.h"
#include "starter_game/rules.h"
#include "starter_game/texts.h"
#include "starter_game/weapons.h"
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
    using namespace starter_game;
    const bool is_written = write_texts() && write_fonts() && write_rule_tags() && write_interface_art() && write_menu_art() && write_dialogs() && write_art_tags() &&
        write_landmark_tags() && write_weapon_tags() && write_army_tags() && write_map_tags();
    vask::close_tag_files();
    vask::close_error_log();
    return is_written ? 0 : 1;
}
