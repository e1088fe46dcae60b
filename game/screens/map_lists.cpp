#include "screens/map_lists.h"

#include "cseries/errors.h"
#include "cseries/text.h"
#include "simulation/match/game_data.h"
#include "simulation/match/game_preferences.h"
#include "simulation/world/mesh_file.h"
#include "tag_files/entry_points.h"
#include "tag_files/plugins.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace vask {

namespace {

// Not even the override shows these before they are reached.
constexpr tag kept_secret[] = {"dm12"_tag, "ph30"_tag};

int32_t compare_map_rows(const void *a, uint16_t, const void *b, uint16_t)
{
    return static_cast<const map_list_row *>(a)->level - static_cast<const map_list_row *>(b)->level;
}

void draw_map_row(
    bitmap &destination, const rectangle &row, const rectangle &clip, const void *data, uint16_t, int16_t font, uint16_t state)
{
    const map_list_row &it = *static_cast<const map_list_row *>(data);
    const int16_t color = !(state & row_is_selectable) ? other_row_color
        : state & row_is_selected                      ? selected_row_text_color
        : it.flags & map_is_complete                   ? selectable_row_color
                                                       : marked_row_color;
    draw_text_row(destination, row, clip, font, state, color, it.shown_name);
}

bool read_map_row(const entry_point_info &entry_point, map_list_row &row)
{
    mesh_header header;
    if (!read_mesh_header(entry_point.subgroup, &header)) {
        log_message(__FILE__, __LINE__,
            "could not read mesh header of map? subgroup tag = %d plugin index = %d, printed name = %s, name = %s",
            static_cast<int32_t>(entry_point.subgroup), entry_point.plugin, entry_point.printed_name, entry_point.name);
        return false;
    }
    row = {entry_point.subgroup, header.flags, entry_point.plugin, static_cast<int16_t>(std::atoi(entry_point.name)), {}, {}};
    copy_text(row.printed_name, entry_point.printed_name);
    plugin_info plugin;
    const char *origin = get_plugin_info(entry_point.plugin, plugin) ? plugin.name : entry_point.name;
    fill_text(row.shown_name, sizeof(row.shown_name), "%s (%s)", {entry_point.printed_name, origin});
    return true;
}

void shorten_unique_names(std::vector<map_list_row> &rows)
{
    for (map_list_row &row : rows)
        if (std::ranges::count_if(rows, [&](const map_list_row &other) {
                return compare_strings_ignoring_case(other.printed_name, row.printed_name) == 0;
            }) == 1)
            copy_text(row.shown_name, row.printed_name);
}

bool is_offered(const map_list_row &row, uint32_t mask, tag wanted_map, bool shows_all)
{
    if (!(row.flags & mask) || row.flags & map_is_training_map || !(shows_all || row.flags & map_is_complete))
        return false;
    if (!(row.flags & map_is_single_player))
        return true;
    const bool is_secret = !shows_all || row.map == kept_secret[0] || row.map == kept_secret[1];
    if (is_secret && row.map != wanted_map && !level_is_reached(row.map))
        return false;
    int16_t lowest, highest;
    get_allowed_level_range(lowest, highest);
    return (shows_all || (row.level >= lowest && row.level <= highest)) && (row.map != tutorial_map || mask == every_map);
}

// Several plug-ins, and the game itself, may have a map of that code.
void select_wanted_map(dialog *owner, uint16_t item, tag map, std::span<const uint8_t> encoded_plugins)
{
    std::vector<int16_t> plugins;
    decode_plugin_list(plugins, encoded_plugins.data(), static_cast<int32_t>(encoded_plugins.size()));
    const auto rate = [&](const map_list_row &row) {
        return row.map != map ? 0 : std::ranges::count(plugins, row.plugin) ? 3 : row.plugin == NONE ? 2 : 1;
    };
    int32_t best = 0, best_rating = 0;
    for (int32_t i = 0; const auto *row = list_control_get_record<map_list_row>(owner, item, i); ++i)
        if (rate(*row) > best_rating) {
            best_rating = rate(*row);
            best = i;
        }
    list_control_select_row(owner, item, best);
}

} // namespace

int32_t map_list_handler(const control_event &event)
{
    return handle_text_list(
        event, {draw_map_row, compare_map_rows, offsetof(map_list_row, printed_name), list_keeps_selection});
}

bool map_list_fill(dialog *owner, uint16_t item, uint32_t map_flag_mask, tag wanted_map, bool shows_all,
    std::span<const uint8_t> wanted_plugins)
{
    if (shows_all)
        map_flag_mask = map_is_single_player;
    std::vector<map_list_row> rows;
    int16_t open_plugin = NONE; // one may have hundreds of maps, which come one after the other
    get_entry_point_list([&](const entry_point_info &entry_point) {
        if (std::exchange(open_plugin, entry_point.plugin) != entry_point.plugin)
            load_plugin(entry_point.plugin); // or none
        map_list_row row;
        const bool is_listed = read_map_row(entry_point, row) && is_offered(row, map_flag_mask, wanted_map, shows_all);
        if (is_listed)
            rows.push_back(row);
        return is_listed;
    });
    unload_plugin();
    shorten_unique_names(rows);
    std::ranges::reverse(rows); // the list puts each before its equals
    for (const map_list_row &row : rows)
        list_control_add_record(owner, item, row, true);

    select_wanted_map(owner, item, wanted_map, wanted_plugins);
    const auto is_level = [](const map_list_row &row) { return (row.flags & map_is_single_player) != 0; };
    return std::ranges::count_if(rows, is_level) == 1 && std::ranges::find_if(rows, is_level)->map == wanted_map;
}

const map_list_row *map_list_get_selected(dialog *owner, uint16_t item)
{
    return list_control_get_record<map_list_row>(owner, item, list_control_get_selection(owner, item));
}

} // namespace vask
