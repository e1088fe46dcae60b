#include "screens/plugin_lists.h"

#include "cseries/text.h"

#include <algorithm>

namespace vask {

namespace {

int32_t compare_plugin_rows(const void *a, uint16_t, const void *b, uint16_t)
{
    return static_cast<const plugin_list_row *>(a)->plugin - static_cast<const plugin_list_row *>(b)->plugin;
}

void draw_plugin_row(
    bitmap &destination, const rectangle &row, const rectangle &clip, const void *data, uint16_t, int16_t font, uint16_t state)
{
    const int16_t color = state & row_is_selectable ? get_row_color(state) : other_row_color;
    draw_text_row(destination, row, clip, font, state, color, static_cast<const plugin_list_row *>(data)->name);
}

} // namespace

int32_t plugin_list_handler(const control_event &event)
{
    return handle_text_list(event, {draw_plugin_row, compare_plugin_rows, offsetof(plugin_list_row, name)});
}

std::vector<int16_t> get_plugins_without_maps(std::span<const uint8_t> encoded_list)
{
    std::vector<int16_t> plugins;
    decode_plugin_list(plugins, encoded_list.data(), static_cast<int32_t>(encoded_list.size()));
    std::erase_if(plugins, [](int16_t plugin) {
        plugin_info info;
        return !get_plugin_info(plugin, info) || info.has_entry_points;
    });
    return plugins;
}

void plugin_list_fill(dialog *owner, uint16_t item, std::span<const uint8_t> encoded_list, plugin_list_mode mode)
{
    const std::vector<int16_t> active = get_plugins_without_maps(encoded_list);
    plugin_info info;
    for (int16_t plugin = 0; get_plugin_info(plugin, info); ++plugin) {
        const bool is_active = std::ranges::count(active, plugin) > 0;
        if (mode == list_active_plugins ? is_active : !is_active && !info.is_ordered && !info.has_entry_points)
            plugin_list_add_plugin(owner, item, plugin);
    }
}

bool plugin_list_add_plugin(dialog *owner, uint16_t item, int16_t plugin)
{
    plugin_info info;
    if (!get_plugin_info(plugin, info))
        return false;
    plugin_list_row row = {plugin, {}};
    copy_text(row.name, info.name);
    list_control_add_record(owner, item, row, true);
    return true;
}

bool plugin_list_remove_plugin(dialog *owner, uint16_t item, int16_t plugin)
{
    const int32_t row =
        list_control_find_record<plugin_list_row>(owner, item, [=](const plugin_list_row &it) { return it.plugin == plugin; });
    if (row != NONE)
        list_control_remove_row(owner, item, row);
    return row != NONE;
}

uint16_t plugin_list_encode(dialog *owner, uint16_t item, uint8_t (&encoded_list)[encoded_plugin_list_size])
{
    std::vector<int16_t> plugins;
    for (int32_t i = 0; const auto *row = list_control_get_record<plugin_list_row>(owner, item, i); ++i)
        plugins.push_back(row->plugin);
    std::ranges::fill(encoded_list, 0);
    encode_plugin_list(plugins, encoded_list);
    return static_cast<uint16_t>(plugins.size());
}

const plugin_list_row *plugin_list_get_selected(dialog *owner, uint16_t item)
{
    return list_control_get_record<plugin_list_row>(owner, item, list_control_get_selection(owner, item));
}

} // namespace vask
