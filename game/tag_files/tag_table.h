// The store's table: one header for each tag that any open file holds.
//
// Of the tags with the same codes all but one are hidden, and everything outside this folder sees only
// that one. A new tag takes the lowest free slot; all lists are in the order of the slots.
#pragma once

#include "tag_files/tag_files.h"

#include <span>

namespace vask {

constexpr int32_t maximum_tags = 32000;

void clear_tag_table();
int32_t count_free_tag_slots();

tag_identifier add_tag_header(const tag_header &header); // no_tag_identifier when the table is full
void remove_tag_header(tag_identifier identifier);       // shows the one that it hid

tag_header *get_tag_header(tag_identifier identifier);         // null when there is none
tag_header *get_visible_tag_header(tag_identifier identifier); // null when hidden, too
tag_identifier get_tag_identifier(int32_t slot);

// Of the tags with these codes this file's is shown, if it has one, until one of them is added or removed.
void show_tag_of_file(tag group, tag subgroup, int16_t file_index);

tag_identifier find_tag_without_plugins(tag group, tag subgroup); // a hidden one, where a plug-in replaces it

// The slots of a group's tags, hidden ones too; of all tags for no_tag. Groups that the engine doesn't
// know share one list. Valid until the table changes.
std::span<const int16_t> get_tag_slots(tag group);

} // namespace vask
