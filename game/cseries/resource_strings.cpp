#include "cseries/resource_strings.h"

namespace vask {

namespace {

struct resource_string {
    int16_t list, index;
    const char *text;
};

// 0xD2 and 0xD3 are the quotation marks of the game's fonts.
constexpr resource_string strings[] = {
    {128, string_not_enough_memory,
        "Vask II does not have enough free memory or swap space to launch.  Try closing any other applications "
        "you have open or freeing up more hard drive space and trying again."},
    {128, string_application_name, "Vask II"},
    {128, string_replace_saved_game, "Are you sure you want to replace the saved game \xD2%s\xD3?"},
    {128, string_delete_saved_game, "Are you sure you want to delete the saved game \xD2%s\xD3?"},
    {128, string_replace_film, "Are you sure you want to replace the film \xD2%s\xD3?"},
    {128, string_delete_film, "Are you sure you want to delete the film \xD2%s\xD3?"},
    {128, string_first_key_set, "Right Handed"},
    {128, string_first_key_set + 1, "Left Handed"},
    {128, string_first_key_set + 2, "User 1"},
    {128, string_first_key_set + 3, "User 2"},
    {128, string_first_key_set + 4, "User 3"},
    {128, string_no_display,
        "Vask II is unable to allocate the DirectDraw Surfaces it needs to run.  Check your installation of DirectX!"},
    {128, string_one_copy_only, "Only one copy of Vask II can be running at a time!"},
    {128, string_graphics_missing,
        "Vask II requires DirectX 6 or better to run.  Please install it from the CD or from a service pack."},
    {128, string_graphics_too_old, "Sorry, your version of DirectX is too old.  Vask II requires DirectX 6 or better to run."},
    {128, string_system_too_old, "Sorry, Vask II requires that you have Service Pack 3 installed to run under NT 4."},
    {file_location_list, 0, "tags\\small install"},
    {file_location_list, 1, "preferences\\game"},
};

} // namespace

const char *find_resource_string(int16_t list, int16_t index)
{
    for (const resource_string &string : strings)
        if (string.list == list && string.index == index)
            return string.text;
    return "";
}

} // namespace vask
