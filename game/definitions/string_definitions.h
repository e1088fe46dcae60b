// Texts from tags: single strings and numbered string lists.
//
// Nearly all text that the game shows comes from here. A list is loaded on first use and named by
// its index until the map ends, when all texts go. NONE stands for an empty list everywhere.
//
//     const char *title = get_string_from_list(load_string_list("inms"_tag), 3);
//
// Today's programs don't call load_template_string_list and unload_string_list.
#pragma once

#include "cseries/codes.h"

#include <cstdint>
#include <string>

namespace vask {

void initialize_string_definitions(); // at start-up
void initialize_string_definitions_for_new_map();
void dispose_string_definitions(); // at a map's end

// Each gives the index, or NONE after a report.
int16_t load_string_definition(tag group_tag, tag subgroup_tag, bool reads_ahead); // any of the four below
int16_t load_string(tag subgroup_tag);
int16_t load_string_list(tag subgroup_tag); // lines; empty ones don't count
int16_t load_template_string_list(tag subgroup_tag);
int16_t load_dialog_string_list(tag subgroup_tag); // lines, empty ones too; no report when there is no such tag

const char *get_string_text(int16_t string_index, int16_t *length = nullptr); // "" for NONE

int32_t get_string_list_count(int16_t list_index);
const char *get_string_from_list(int16_t list_index, int32_t string_index); // "" when there is none

// From the tag as it is without plug-ins: strangers must not name the game's files.
std::string get_string_without_plugins(tag list, int32_t string_index);

// Only the list loaded last gives its memory back at once: others may hold an address of its texts.
void unload_string_list(int16_t list_index);

// The list keeps its index, and the next load of its tag makes another copy.
void detach_string_list(int16_t list_index);

} // namespace vask
