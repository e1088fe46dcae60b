// Lists of plug-ins, in the order of their folder.
#pragma once

#include "bitmap_dialogs/list_control.h"
#include "tag_files/plugins.h"

namespace vask {

struct plugin_list_row {
    int16_t plugin;
    char name[32];
};

int32_t plugin_list_handler(const control_event &event); // 'lstp'

// Plug-ins with maps are in neither: they come and go with their map.
enum plugin_list_mode : int16_t { list_active_plugins, list_inactive_plugins };
void plugin_list_fill(dialog *owner, uint16_t item, std::span<const uint8_t> encoded_list, plugin_list_mode mode);

bool plugin_list_add_plugin(dialog *owner, uint16_t item, int16_t plugin);    // false: there is no such plug-in
bool plugin_list_remove_plugin(dialog *owner, uint16_t item, int16_t plugin); // false: there is no such row
uint16_t plugin_list_encode(dialog *owner, uint16_t item, uint8_t (&encoded_list)[encoded_plugin_list_size]); // how many
const plugin_list_row *plugin_list_get_selected(dialog *owner, uint16_t item);                                // null: none

// Those of an encoded list that are here and have no maps.
std::vector<int16_t> get_plugins_without_maps(std::span<const uint8_t> encoded_list);

} // namespace vask
