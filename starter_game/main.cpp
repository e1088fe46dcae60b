// Makes the starter game: build_starter_game FOLDER writes its data files into the folder.
//
// The tags are made in a folder of their own and packed, so that what the player has in local tags
// and plug-ins stays as it is.

#include "cseries/errors.h"
#include "platform/files.h"
#include "starter_game/art/art.h"
#include "starter_game/maps/contests.h"
#include "starter_game/maps/landmarks.h"
#include "starter_game/maps/maps.h"
#include "starter_game/maps/rules.h"
#include "starter_game/screens/dialogs.h"
#include "starter_game/screens/interface_art.h"
#include "starter_game/screens/letters.h"
#include "starter_game/screens/lobby_screens.h"
#include "starter_game/screens/menu_art.h"
#include "starter_game/screens/network_screens.h"
#include "starter_game/screens/player_art.h"
#include "starter_game/screens/prologue.h"
#include "starter_game/screens/story_art.h"
#include "starter_game/sounds/sounds.h"
#include "starter_game/texts.h"
#include "starter_game/units/army.h"
#include "starter_game/units/effect_tags.h"
#include "starter_game/units/weapons.h"
#include "starter_game/units/wildlife.h"
#include "tag_files/data_file_builds.h"
#include "tag_files/tag_groups.h"

#include <cstdio>
#include <filesystem>
#include <future>

namespace {

bool write_all_tags()
{
    using namespace starter_game;
    art_in_work art = start_drawing_art();
    const std::shared_future<panoramas> valley = std::async(std::launch::async, draw_valley);
    campaign_art_in_work stories = start_drawing_campaign_art();
    std::future<bool> prologue = std::async(std::launch::async, write_prologue);
    return write_texts() && write_fonts() && write_rule_tags() && write_interface_art() && write_player_art() &&
        write_dialogs() && write_landmark_tags() && write_effect_tags() && write_weapon_tags() && write_army_tags() &&
        write_wildlife_tags() && write_contest_tags() && write_sound_tags() && write_music_tracks() && write_map_tags() &&
        write_menu_art(valley.get()) && write_network_screens(valley.get()) && write_lobby_screens(valley.get()) &&
        write_campaign_art(stories) && write_art_tags(art) && prologue.get();
}

bool build_data_files(const std::filesystem::path &workshop)
{
    if (!platform::set_game_folder(workshop.c_str()))
        return false;
    vask::initialize_error_manager("starter game");
    vask::initialize_tag_files();
    vask::open_tag_files();
    const bool is_built = write_all_tags() && vask::build_install_files();
    vask::close_tag_files();
    vask::close_error_log();
    return is_built;
}

} // namespace

int main(int argument_count, char **arguments)
{
    if (argument_count != 2) {
        fprintf(stderr, "usage: %s FOLDER\n", arguments[0]);
        return 2;
    }
    namespace files = std::filesystem;
    const files::path folder = files::absolute(arguments[1]), workshop = folder / "starter game";
    files::remove_all(workshop);
    if (!build_data_files(workshop)) {
        fprintf(stderr, "couldn't build the starter game; %s says why\n", (workshop / "vask_log.txt").c_str());
        return 1;
    }
    for (const char *part : {vask::installed_tags_folder, "cutscenes", "music"}) {
        files::create_directories(folder / part);
        for (const files::directory_entry &file : files::directory_iterator(workshop / part))
            files::rename(file.path(), folder / part / file.path().filename());
    }
    files::remove_all(workshop);
    return 0;
}
