// Texts of the program itself, named by a list (from 128) and an index in it.
#pragma once

#include <cstdint>

namespace vask {

constexpr int16_t first_resource_string_list = 128;
constexpr int16_t file_location_list = 132; // by file kind

enum resource_string_index : int16_t { // of the first list
    string_not_enough_memory,
    string_application_name,
    string_replace_saved_game,
    string_delete_saved_game,
    string_replace_film,
    string_delete_film,
    string_first_key_set, // five
    string_no_display = 20,
    string_one_copy_only,
    string_graphics_missing,
    string_graphics_too_old,
    string_system_too_old,
};

const char *find_resource_string(int16_t list, int16_t index); // empty when there is none

} // namespace vask
