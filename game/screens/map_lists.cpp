#include "screens/map_lists.h"

#include "cseries/errors.h"
#include "cseries/text.h"
#include "input/action_queue.h"
#include "input/key_codes.h"
#include "simulation/match/game_data.h"
#include "simulation/match/game_preferences.h"
#include "simulation/world/mesh_file.h"
#include "tag_files/entry_points.h"
#include "tag_files/plugins.h"

#include <cstdlib>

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
    draw_text_row(destination, row, clip, font, state, color, it.printed_name);
}

bool read_map_row(const entry_point_info &entry_point, map_list_row &row)
{
    mesh_header header;
    if (entry_point.plugin != NONE)
        load_plugin(entry_point.plugin);
    const bool is_read = read_mesh_header(entry_point.subgroup, &header);
    if (entry_point.plugin != NONE)
        unload_plugin();
    if (!is_read) {
        log_message(__FILE__, __LINE__,
            "could not read mesh header of map? subgroup tag = %d plugin index = %d, printed name = %s, name = %s",
            static_cast<int32_t>(entry_point.subgroup), entry_point.plugin, entry_point.printed_name, entry_point.name);
        return false;
    }
    row = {entry_point.subgroup, header.flags, entry_point.plugin, static_cast<int16_t>(std::atoi(entry_point.name)), {}};
    copy_text(row.printed_name, entry_point.printed_name);
    return true;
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

} // namespace

int32_t map_list_handler(const control_event &event)
{
    return handle_text_list(
        event, {draw_map_row, compare_map_rows, offsetof(map_list_row, printed_name), list_keeps_selection});
}

bool map_list_fill(dialog *owner, uint16_t item, uint32_t map_flag_mask, tag wanted_map, bool allows_override)
{
    const bool shows_all = allows_override && key_is_down(key_shift);
    if (shows_all)
        map_flag_mask = map_is_single_player;
    bool has_wanted_level = false, has_other_levels = false;
    for (const entry_point_info &entry_point : get_entry_point_list()) {
        map_list_row row;
        if (!read_map_row(entry_point, row) || !is_offered(row, map_flag_mask, wanted_map, shows_all))
            continue;
        list_control_add_record(owner, item, row, true);
        if (row.flags & map_is_single_player)
            (row.map == wanted_map ? has_wanted_level : has_other_levels) = true;
    }
    const int32_t wanted =
        list_control_find_record<map_list_row>(owner, item, [=](const map_list_row &row) { return row.map == wanted_map; });
    list_control_select_row(owner, item, wanted == NONE ? 0 : wanted);
    return has_wanted_level && !has_other_levels;
}

const map_list_row *map_list_get_selected(dialog *owner, uint16_t item)
{
    return list_control_get_record<map_list_row>(owner, item, list_control_get_selection(owner, item));
}

} // namespace vask
