// The list of tags of one group: films, saved games.
#pragma once

#include "bitmap_dialogs/list_control.h"
#include "tag_files/tag_files.h"

namespace vask {

int32_t tag_list_handler(const control_event &event);

using tag_filter_procedure = bool (*)(tag_identifier identifier, void *argument);

// The tags that the filter accepts, or all; the first row is selected.
void tag_list_fill(dialog *owner, uint16_t item, tag group, tag_filter_procedure filter, void *argument, bool selectable);
tag_identifier tag_list_get_selected_tag(dialog *owner, uint16_t item); // no_tag_identifier: none
void tag_list_select_tag(dialog *owner, uint16_t item, tag subgroup);   // if it is there

} // namespace vask
