// Parameters that name tags. In a loaded map they hold the index of what was loaded, or NONE; the
// tags are kept aside for whoever shows or writes the map.
//
// Today's programs don't call get_parameter_tag_group, get_stored_parameter_tag and
// restore_parameter_tags.
#pragma once

#include "simulation/map_actions/parameters.h"

#include <span>

namespace vask {

tag get_parameter_tag_group(int16_t type); // no_tag: its values are no tags

void postprocess_map_action_parameters(); // once, after loading
void forget_stored_parameter_tags();

tag get_stored_parameter_tag(const map_action_parameter_reference &reference, int32_t index);
void restore_parameter_tags(std::span<uint8_t> area); // in a copy of the parameter area

} // namespace vask
