// Asking for films and saved games: their names, a choice among them, and whether to replace or delete.
//
// Today's programs don't call save_tag_as_prompt and choose_tag_prompt.
#pragma once

#include "bitmap_dialogs/tag_lists.h"
#include "tag_files/tag_groups.h"

#include <string>

namespace vask {

std::string ask_for_tag_name(const char *title, tag group, const char *default_name); // empty: cancelled
void rename_tag_prompt(tag_identifier &identifier, const char *title, tag group);
tag_identifier save_tag_as_prompt(
    const char *title, tag group, const char *default_name, int16_t version); // a new local tag; NONE
tag_identifier choose_tag_prompt(const char *title, tag group, tag_filter_procedure filter, void *argument); // NONE
bool confirm_tag_replacement(tag group, const char *name); // true at once when the name is free
bool confirm_tag_deletion(tag_identifier identifier, tag group);
void show_notice(const char *text);                              // until the player has read it
bool offer_another_try(const char *text, const char *other_way); // of what has failed as the text says

} // namespace vask
