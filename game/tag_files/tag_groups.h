// The kinds of tags that the engine knows, and where their files lie.
//
//     local\GROUP NAME\TAG NAME    local tags
//     GROUP NAME\TAG NAME          preferences, recordings, saved games
//     plugins\FILE                 plug-ins
//     tags\small install ...       the installed data
#pragma once

#include "cseries/codes.h"
#include "tag_files/tag_formats.h"

#include <array>
#include <string>

namespace vask {

enum tag_group_flags : uint8_t {
    group_is_game_data = 1,     // changes how the game plays
    group_is_personal = 2,      // has its folder beside "local", and is never packed into data files
    group_has_unique_codes = 4, // files of one code get different ones while the store is open
};

struct tag_group_entry {
    const char *name; // plural; also the folder's name
    uint8_t flags;
    tag group;
    int16_t version;             // current layout of the data
    tag_destination destination; // of new tags
};

constexpr tag film_group = "reco"_tag, saved_game_group = "save"_tag;

constexpr int32_t get_tag_group_count() { return 38; }
std::array<tag, get_tag_group_count()> get_tag_group_tags();
const tag_group_entry *next_tag_group(const tag_group_entry *entry); // the first for null, null behind the last

const tag_group_entry *find_tag_group(tag group);      // null when unknown
const char *get_tag_group_name(tag group);             // "<invalid group>" when unknown
int16_t get_tag_group_version(tag group);              // 0 when unknown
std::string get_group_folder_specification(tag group); // "" when unknown

constexpr const char *local_tags_folder = "local";
constexpr const char *plugins_folder = "plugins";
constexpr const char *installed_tags_folder = "tags";
constexpr int32_t number_of_tag_folders = 3;

// Those three, then the install files by their destinations, then the label of the game's disc.
const char *get_tag_file_folder_name(int32_t index);
std::string get_install_file_path(tag_destination destination);

} // namespace vask
