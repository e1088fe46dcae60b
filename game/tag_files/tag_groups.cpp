#include "tag_files/tag_groups.h"

#include "cseries/files.h"

#include <algorithm>
#include <iterator>

namespace vask {

namespace {

constexpr tag_group_entry tag_groups[] = {
    {"ambient sounds", 0, "amso"_tag, 1, small_install},
    {"artifacts", group_is_game_data, "arti"_tag, 1, small_install},
    {"collection references", 0, "core"_tag, 1, small_install},
    {"collections", group_is_game_data, ".256"_tag, 4, large_install},
    {"dialog string lists", 0, "ditl"_tag, 1, international_small_install},
    {"dialogs", 0, "bina"_tag, 1, small_install},
    {"fonts", 0, "font"_tag, 1, international_small_install},
    {"geometries", group_is_game_data, "geom"_tag, 1, medium_install},
    {"interface", 0, "inte"_tag, 1, small_install},
    {"lightning", group_is_game_data, "ligh"_tag, 1, small_install},
    {"local physics", 0, "phys"_tag, 1, small_install},
    {"local projectile groups", 0, "lpgr"_tag, 1, small_install},
    {"media types", group_is_game_data, "medi"_tag, 1, small_install},
    {"mesh effect", group_is_game_data, "meef"_tag, 1, small_install},
    {"mesh lighting", 0, "meli"_tag, 1, small_install},
    {"meshes", group_is_game_data, "mesh"_tag, 11, small_install},
    {"models", group_is_game_data, "mode"_tag, 4, small_install},
    {"model animations", group_is_game_data, "anim"_tag, 1, small_install},
    {"monsters", group_is_game_data, "mons"_tag, 1, small_install},
    {"objects", group_is_game_data, "obje"_tag, 1, small_install},
    {"observer constants", 0, "obpc"_tag, 1, small_install},
    {"particle systems", group_is_game_data, "part"_tag, 1, small_install},
    {"preferences", group_is_personal, "pref"_tag, 1, small_install},
    {"projectile groups", group_is_game_data, "prgr"_tag, 1, small_install},
    {"projectiles", group_is_game_data, "proj"_tag, 1, small_install},
    {"recordings", group_is_personal | group_has_unique_codes, "reco"_tag, 3, small_install},
    {"saved games", group_is_personal | group_has_unique_codes, "save"_tag, 3, small_install},
    {"scenery", group_is_game_data, "scen"_tag, 2, small_install},
    {"sound lists", 0, "soli"_tag, 1, small_install},
    {"sounds", 0, "soun"_tag, 1, small_install},
    {"string lists", 0, "stli"_tag, 1, international_small_install},
    {"text", 0, "text"_tag, 1, small_install},
    {"templates", 0, "temp"_tag, 1, small_install},
    {"units", group_is_game_data, "unit"_tag, 1, small_install},
    {"wind", group_is_game_data, "wind"_tag, 1, small_install},
    {"connectors", group_is_game_data, "conn"_tag, 1, small_install},
    {"preloaded data", 0, "prel"_tag, 1, small_install},
    {"formations", 0, "form"_tag, 1, small_install},
};
static_assert(std::size(tag_groups) == get_tag_group_count());

constexpr const char *folder_and_file_names[number_of_tag_folders + number_of_destinations + 1] = {
    local_tags_folder,
    plugins_folder,
    installed_tags_folder,
    "small install",
    "medium install",
    "large install",
    "international small install",
    "international large install",
    game_disc_label,
};

} // namespace

std::array<tag, get_tag_group_count()> get_tag_group_tags()
{
    std::array<tag, get_tag_group_count()> tags;
    std::ranges::transform(tag_groups, tags.begin(), &tag_group_entry::group);
    return tags;
}

const tag_group_entry *next_tag_group(const tag_group_entry *entry)
{
    const tag_group_entry *next = entry ? entry + 1 : tag_groups;
    return next == std::end(tag_groups) ? nullptr : next;
}

const tag_group_entry *find_tag_group(tag group)
{
    for (const tag_group_entry &entry : tag_groups)
        if (entry.group == group)
            return &entry;
    return nullptr;
}

const char *get_tag_group_name(tag group)
{
    const tag_group_entry *entry = find_tag_group(group);
    return entry ? entry->name : "<invalid group>";
}

int16_t get_tag_group_version(tag group)
{
    const tag_group_entry *entry = find_tag_group(group);
    return entry ? entry->version : 0;
}

std::string get_group_folder_specification(tag group)
{
    const tag_group_entry *entry = find_tag_group(group);
    if (!entry)
        return "";
    return entry->flags & group_is_personal ? entry->name : std::string(local_tags_folder) + '\\' + entry->name;
}

const char *get_tag_file_folder_name(int32_t index) { return folder_and_file_names[index]; }

std::string get_install_file_path(tag_destination destination)
{
    return std::string(installed_tags_folder) + '\\' + get_tag_file_folder_name(number_of_tag_folders + destination);
}

} // namespace vask
