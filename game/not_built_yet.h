// Operations that have no module and no header yet. A module that arrives declares its own and
// deletes them here and in not_built_yet.cpp.
#pragma once

#include "cseries/codes.h"
#include "cseries/world_math.h"
#include "images/rectangles.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vask {

struct command_header;
struct game_description;
struct game_setup;
struct player_information;
struct input_sample;
struct marker_data;
struct marker_palette_entry;

// metaserver/
void run_update_download(uint32_t size, uint32_t address, uint16_t port);
int32_t get_local_update_number();

} // namespace vask
