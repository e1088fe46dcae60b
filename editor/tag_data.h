// Reading and writing tags as the editor does it: whole, checked, and all or nothing.
#pragma once

#include "tag_files/tag_files.h"

#include <span>
#include <string>
#include <vector>

namespace vask::editor {

std::vector<tag_identifier> list_all_tags_of_group(tag group); // in the store's order, however many they are
std::vector<tag_identifier> list_tags_by_name(tag group);      // ignoring case
std::string get_shown_tag_name(tag_identifier identifier);     // UTF-8
std::string get_shown_code(tag code);                          // its four characters, in UTF-8

bool read_whole_tag(tag_identifier identifier, std::vector<uint8_t> &data);

// The record at the start of a tag, in memory order. False when there is no such tag or it is too short.
bool read_definition(tag group, tag subgroup, void *record, uint32_t size);
template <class record> bool read_definition(tag group, tag subgroup, record &value)
{
    return read_definition(group, subgroup, &value, sizeof(value));
}

// In UTF-8. None for a collection that is missing or damaged.
std::vector<std::string> read_collection_sequence_names(tag collection);
std::vector<std::string> read_core_sequence_names(tag collection_reference);
tag get_core_collection(tag collection_reference); // no_tag when it is missing

// Names in the game's characters. The store keeps a name cut and cleaned, and ignores its case.
std::string get_stored_name(const std::string &name);
bool tag_name_is_taken(tag group, const std::string &name);

// A local tag with this data. One of that name is replaced and lends its code; a failure leaves it as it was.
tag_identifier save_tag(tag group, const std::string &name, int16_t version, uint32_t user_data, std::span<const uint8_t> data);

} // namespace vask::editor
