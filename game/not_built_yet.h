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

// networking/: the online service as the carrier of a transport
struct network_transport;
int32_t start_ten_transport(network_transport &transport); // 0: started
int32_t stop_ten_transport();
void send_ten_packets(network_transport &transport);
void idle_ten_arena();
void set_ten_accepting(bool is_accepting);

void build_ten_game_description(game_description &description);
void report_ten_game_results(const game_setup &setup);

// metaserver/
void run_update_download(uint32_t size, uint32_t address, uint16_t port);
int32_t get_local_update_number();

} // namespace vask
