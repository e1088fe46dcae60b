#include "screens/player_list.h"

#include "bitmap_dialogs/control_drawing.h"
#include "cseries/bit_vectors.h"
#include "cseries/text.h"
#include "images/collections.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "images/interface_definition.h"
#include "screens/banners.h"

#include <algorithm>

namespace vask {

namespace {

enum player_art : int16_t { icon_sequence, chosen_row_sequence, rank_sequence, badge_sequence = 4 };
constexpr int16_t player_row_height = 21, player_row_margin = 2;
constexpr int32_t later_rows = 6000, key_step = 10; // of sort keys

constexpr tag player_pictures = "nepi"_tag;
constexpr uint16_t solid_fill = 16384, faint_fill = 49152; // transparencies

// Rows.

int32_t find_row(dialog *owner, uint16_t item, uint32_t id, bool is_team)
{
    return list_control_find_record<player_list_row>(
        owner, item, [=](const player_list_row &row) { return row.id == id && !(row.flags & player_row_is_team) == !is_team; });
}

template <class change_procedure> void change_row(dialog *owner, uint16_t item, int32_t index, change_procedure change)
{
    if (const auto *row = list_control_get_record<player_list_row>(owner, item, index)) {
        player_list_row changed = *row;
        change(changed);
        list_control_set_row(owner, item, index, &changed, sizeof(changed));
    }
}

template <class change_procedure> void change_all_rows(dialog *owner, uint16_t item, change_procedure change)
{
    for (int32_t i = list_control_get_row_count(owner, item) - 1; i >= 0; --i)
        change_row(owner, item, i, change);
}

void add_team_row(dialog *owner, uint16_t item, const player_information &player, uint32_t id)
{
    const player_list_row row = {player, id, 0, player_row_leads_list | player_row_is_team, 0};
    list_control_add_record(owner, item, row, true);
}

// Drawing.

rectangle get_box(const rectangle &row, int32_t left, int32_t width)
{
    return {static_cast<int16_t>(row.top + 2), static_cast<int16_t>(row.left + left), static_cast<int16_t>(row.top + 19),
        static_cast<int16_t>(row.left + left + width)};
}

void draw_pattern(bitmap &destination, const rectangle &box, const rectangle &clip, int16_t font, uint16_t transparency)
{
    rectangle visible;
    if (!intersect_rect(box, clip, visible))
        return;
    for (int16_t line = 0; line < 3; ++line) {
        rectangle area = box;
        area.top = static_cast<int16_t>(box.top - 3 + 10 * line);
        area.left = static_cast<int16_t>(box.left + line % 2 * 20);
        draw_text(destination, nullptr, area, &visible, font, plain_text, white_color,
            "TALSEK   TALSEK   TALSEK   TALSEK   TALSEK   TALSEK", 0, transparency);
    }
}

void draw_player(bitmap &destination, const rectangle &row_area, const rectangle &clip, const player_list_row &row,
    int16_t collection, int16_t font, uint16_t transparency, uint16_t fill_transparency)
{
    const player_appearance &appearance = row.player.appearance;
    const rgb_color colors[] = {appearance.primary_color, appearance.secondary_color};
    rectangle icon = get_box(row_area, 2, 22), name = get_box(row_area, 26, 164);
    draw_shape(
        destination, collection, icon_sequence, 0, static_cast<int16_t>(appearance.icon), icon, &clip, {colors}, transparency);

    const bool is_in_team = row.player.captain_identifier != NONE && !(row.flags & player_row_has_no_team);
    name.left = static_cast<int16_t>(name.left + (is_in_team ? 10 : 0));
    fill_rect(destination, is_in_team ? appearance.secondary_color : appearance.primary_color, name, &clip, fill_transparency);
    if (row.player.flags & player_has_pattern)
        draw_pattern(destination, name, clip, font, fill_transparency);
    const bool is_host = row.flags & player_row_is_host;
    if (!(row.flags & player_row_is_dimmed) && (row.player.is_ready || is_host))
        draw_shape(destination, collection, badge_sequence, 0, !is_host, icon, &clip, {}, transparency);
    draw_text(destination, nullptr, name, &clip, font, plain_text, white_color, appearance.player_name,
        text_is_centered_vertically | text_has_shadow, transparency);

    const uint16_t rank = appearance.order_key;
    const int32_t last_frame = get_sequence_frame_count(collection, rank_sequence, count_frames) - 1;
    if (rank != no_rank)
        draw_shape(destination, collection, rank_sequence, 0, static_cast<int16_t>(rank == last_rank ? last_frame : rank), name,
            &clip, {}, transparency, plain_transparency, shape_at_right, 2);
}

} // namespace

void draw_player_row(bitmap &destination, const rectangle &row_area, const rectangle &clip, const void *data, uint16_t,
    int16_t font, uint16_t state)
{
    const player_list_row &row = *static_cast<const player_list_row *>(data);
    const int16_t collection = find_collection(player_pictures);
    const uint16_t transparency = state & row_is_selectable ? 0 : third_transparency,
                   fill_transparency = state & row_is_selectable ? solid_fill : faint_fill;
    rectangle area = row_area;
    if (state & row_is_selected)
        draw_shape(destination, collection, chosen_row_sequence, 0, 0, area, &clip, {}, 0, plain_transparency, shape_by_origin);
    if (!(row.flags & player_row_is_team))
        return draw_player(destination, row_area, clip, row, collection, font, transparency, fill_transparency);
    const rectangle box = get_box(row_area, 2, 188);
    fill_rect(destination, row.player.appearance.primary_color, box, &clip, solid_fill);
    draw_text(destination, nullptr, box, &clip, get_interface_font(system_font), italic_text, white_color,
        row.player.appearance.team_name, text_is_centered_vertically | text_has_shadow, transparency);
}

int32_t compare_player_rows(const void *a, uint16_t, const void *b, uint16_t)
{
    const auto &first = *static_cast<const player_list_row *>(a), &second = *static_cast<const player_list_row *>(b);
    return first.sort_key != second.sort_key
        ? first.sort_key - second.sort_key
        : compare_strings_ignoring_case(first.player.appearance.player_name, second.player.appearance.player_name);
}

int32_t player_list_handler(const control_event &event)
{
    const int32_t result = list_control_handler(event);
    if (event.message == control_dispose)
        unload_collection(static_cast<int16_t>(event.item->user_data));
    if (event.message != control_initialize)
        return result;
    event.item->user_data = static_cast<uint32_t>(load_optional_collection(player_pictures)); // kept for its rows
    dialog *owner = event.owner;
    const uint16_t item = event.item->id;
    list_control_set_draw_proc(owner, item, draw_player_row);
    list_control_set_compare_proc(owner, item, compare_player_rows);
    list_control_set_row_height(owner, item, player_row_height);
    list_control_set_margins(owner, item, player_row_margin, player_row_margin);
    list_control_set_flags(owner, item, list_takes_the_focus | list_has_dark_background, false);
    list_control_set_flags(owner, item, list_has_scroll_bar_background | list_every_row_is_selectable, true);
    return result;
}

// Each captain with his team after him; the team's own row comes just before him.
void player_list_sort(dialog *owner, uint16_t item)
{
    std::vector<player_information> sorted;
    change_all_rows(owner, item, [&](const player_list_row &row) {
        if (!(row.flags & player_row_is_team))
            sorted.push_back(row.player);
    });
    sort_player_list_by_team(sorted.data(), static_cast<int32_t>(sorted.size()), false);
    change_all_rows(owner, item, [&](player_list_row &row) {
        const bool is_team = row.flags & player_row_is_team;
        const int32_t identifier = is_team ? row.player.captain_identifier : row.player.identifier;
        const auto place = std::find_if(
            sorted.begin(), sorted.end(), [=](const player_information &it) { return it.identifier == identifier; });
        if (place == sorted.end())
            return;
        row.sort_key = static_cast<int16_t>(
            (row.flags & player_row_leads_list ? 0 : later_rows) + key_step * (place - sorted.begin()) - is_team);
        if (!is_team)
            row.player.flags = place->flags;
    });
    list_control_sort(owner, item);
}

void player_list_add_player(
    dialog *owner, uint16_t item, const player_information &player, uint32_t id, uint32_t extra, bool is_selectable)
{
    list_control_remove_row(owner, item, find_row(owner, item, id, false));
    if (!is_selectable)
        list_control_deselect_all(owner, item);
    const auto flags = static_cast<uint16_t>((is_selectable ? player_row_leads_list : 0) | (id ? 0 : player_row_is_host));
    list_control_add_record(owner, item, player_list_row{player, id, extra, flags, 0}, is_selectable);
    player_list_update_player(owner, item, player, id);
}

void player_list_update_player(dialog *owner, uint16_t item, const player_information &player, uint32_t id)
{
    if (!player_list_get_player(owner, item, id))
        return;
    const auto set_player = [&](player_list_row &row) { row.player = player; };
    change_row(owner, item, find_row(owner, item, id, false), set_player);
    const int32_t team_row = find_row(owner, item, id, true);
    if (!is_captain(player))
        list_control_remove_row(owner, item, team_row);
    else if (team_row == NONE)
        add_team_row(owner, item, player, id);
    else
        change_row(owner, item, team_row, set_player);
    player_list_sort(owner, item);
}

void player_list_set_player_display_data(dialog *owner, uint16_t item, const player_appearance &appearance, uint32_t id)
{
    change_row(
        owner, item, find_row(owner, item, id, false), [&](player_list_row &row) { row.player.appearance = appearance; });
    player_list_sort(owner, item);
}

void player_list_put_player(
    dialog *owner, uint16_t item, const player_information &player, uint32_t id, uint32_t extra, bool is_selectable)
{
    if (find_row(owner, item, id, false) == NONE)
        list_control_add_record(owner, item, player_list_row{.player = player, .id = id, .sort_key = INT16_MAX}, false);
    const int32_t index = find_row(owner, item, id, false);
    change_row(owner, item, index, [&](player_list_row &row) {
        row.player = player;
        row.extra = extra;
        set_flags(row.flags, player_row_leads_list, is_selectable);
    });
    list_control_set_row_selectable(owner, item, index, is_selectable);
}

void player_list_drop_player(dialog *owner, uint16_t item, uint32_t id)
{
    list_control_remove_row(owner, item, find_row(owner, item, id, false));
}

void player_list_remove_player(dialog *owner, uint16_t item, uint32_t id)
{
    player_list_drop_player(owner, item, id);
    list_control_remove_row(owner, item, find_row(owner, item, id, true));
    player_list_sort(owner, item);
}

const player_list_row *player_list_get_player(dialog *owner, uint16_t item, uint32_t id)
{
    return list_control_get_record<player_list_row>(owner, item, find_row(owner, item, id, false));
}

const player_list_row *player_list_get_selected(dialog *owner, uint16_t item)
{
    return list_control_get_record<player_list_row>(owner, item, list_control_get_selection(owner, item));
}

void player_list_select_player(dialog *owner, uint16_t item, uint32_t id)
{
    if (const int32_t row = find_row(owner, item, id, false); row != NONE)
        list_control_select_row(owner, item, row);
}

void player_list_set_player_muted(dialog *owner, uint16_t item, uint32_t id, bool is_muted)
{
    change_row(owner, item, find_row(owner, item, id, false),
        [=](player_list_row &row) { set_flags(row.flags, player_row_is_muted, is_muted); });
}

void player_list_set_enabled(dialog *owner, uint16_t item, bool is_enabled)
{
    change_all_rows(owner, item, [=](player_list_row &row) { set_flags(row.flags, player_row_is_dimmed, !is_enabled); });
}

} // namespace vask
