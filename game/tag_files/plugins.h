// Plug-ins: data files that players exchange.
//
// They add and replace tags. Ordered ones are opened in every game, plain ones when a game names them.
// A game tells its players which it needs in an encoded list; each looks for the same files at home.
// A plug-in's index is its place in the sorted folder and changes when the folder is scanned again.
//
// Today's programs don't call get_plugin_list.
#pragma once

#include "cseries/codes.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vask {

constexpr int32_t maximum_plugins_in_game = 16;
constexpr int32_t encoded_plugin_list_size = 512;
constexpr tag plugin_icon_code = "##p#"_tag; // of each plug-in's own collection that shows it

struct plugin_info {
    char name[32];
    bool changes_game_data;
    bool is_ordered;
    bool has_entry_points;
};

void scan_plugin_folder(); // while the store is closed
void rescan_plugins();     // closes the store: open it again afterwards

std::vector<plugin_info> get_plugin_list();
bool get_plugin_info(int32_t index, plugin_info &info);
int16_t get_highest_plugin_order(); // the last before a gap; 1 without ordered plug-ins

// Adds one plain plug-in's tags to the open store, in place of the one added before. Its icon is shown, whoever else has
// one. The result is the slot of its file, -1 when it can't be opened.
int16_t load_plugin(int16_t index);
void unload_plugin();

// Where the buffer (512 bytes) has no room for all, their addresses are left out, which help only those who lack one, and then
// the last but one, as the last may hold the game's map. The result is the encoded size.
int32_t encode_plugin_list(std::span<const int16_t> plugins, void *buffer);

// True when all are here. Each missing one adds a line with its name and address, ended by '\r'.
bool decode_plugin_list(std::vector<int16_t> &plugins, const void *encoded, int32_t size, std::string *missing = nullptr);

} // namespace vask
