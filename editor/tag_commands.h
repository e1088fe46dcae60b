// The commands that change which tags exist and what their headers say. Each asks what it needs.
#pragma once

#include "tag_files/tag_files.h"

#include <span>
#include <string>

namespace vask::editor {

tag choose_new_tag_group(tag preselected); // no_tag: cancelled

// The new tag; no_tag_identifier when there is none to open.
tag_identifier run_new_tag(tag group);
tag_identifier run_duplicate(tag_identifier source);

bool run_delete(tag_identifier identifier); // false: the user said no
void run_tag_info(tag_identifier identifier);
void dump_text(tag group); // its tags' names and codes, to a file in the game folder

// Steps that the imports share. Names are in the game's characters.
std::string ask_for_tag_name(tag group, const std::string &title, const std::string &proposed); // empty: cancelled
bool confirm_tag_name(tag group, const std::string &typed); // in UTF-8: it is usable, and free or may be replaced
tag_identifier save_tag_or_tell(
    tag group, const std::string &name, int16_t version, uint32_t user_data, std::span<const uint8_t> data);

} // namespace vask::editor
