#include "screens/post_game_table.h"

#include "bitmap_dialogs/control_drawing.h"
#include "bitmap_dialogs/list_control.h"
#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "images/interface_definition.h"
#include "interface/scoreboard.h"
#include "simulation/match/game_data.h"
#include "simulation/match/game_result.h"
#include "simulation/match/scoring.h"
#include "simulation/world/mesh_file.h"

#include <algorithm>
#include <array>

namespace vask {

namespace {

constexpr int16_t row_height = 21, row_margin = 2, column_gap = 5, member_indent = 10;
constexpr size_t column_count = postgame_column_count, name_column = 1, first_measured_column = 2;
constexpr uint16_t header_transparency = 10922;

using cell_texts = std::array<std::string, column_count>;

struct table_state {
    uint16_t mode = table_of_game;
    uint16_t update_count = 0;
};

struct header_data : control_data {
    uint16_t mode = table_of_game;
    bool is_of_graph = false;
};

// Of the table that was filled last; its header follows them.
struct {
    uint32_t shown; // one bit a column
    int16_t widths[column_count];
} columns;

// The table of a game.

enum game_text : int16_t { no_text = NONE, damage_text = 5, time_format = 7, time_text, flags_text, balls_text, holder_text };
const char *get_game_text(int32_t text) { return get_string_from_list(load_string_list("in02"_tag), text); }

std::string get_time_text(int32_t ticks)
{
    const int32_t seconds = ticks / ticks_per_second;
    return ticks < 0 ? "" : fill_text(get_game_text(time_format), {seconds / 60, seconds % 60});
}

std::string as_damage(const team_result &it) { return std::to_string(it.damage_score / 100); }
std::string as_mark(const team_result &it) { return it.score ? get_game_text(holder_text) : ""; }
std::string as_captures(const team_result &it) { return get_captured_flags_text(it.team); }
std::string as_count(const team_result &it) { return it.score ? std::to_string(it.score) : ""; }
std::string as_time(const team_result &it) { return get_time_text(it.score); }
std::string as_nothing(const team_result &) { return ""; }

// A bit each, from the lowest: score, name, two times, alive, kills, damage, lost.
constexpr uint32_t first_time_column = 0x04, second_time_column = 0x08, lost_column = 0x80, all_columns = 0xFF;
constexpr uint32_t one_time = all_columns & ~second_time_column, no_times = one_time & ~first_time_column;

struct game_layout {
    uint32_t shown_columns;
    game_text score_header;
    int16_t score_width;
    std::string (*get_score)(const team_result &result);
};
constexpr game_layout game_layouts[number_of_scoring_types] = {
    {no_times, damage_text, 50, as_damage},
    {all_columns & ~lost_column, no_text, 13, as_mark},
    {all_columns & ~lost_column, no_text, 13, as_mark},
    {one_time, balls_text, 90, as_captures},
    {one_time, flags_text, 90, as_captures},
    {no_times, no_text, 25, as_count},
    {no_times, no_text, 25, as_count},
    {one_time, no_text, 25, as_count},
    {one_time, no_text, 25, as_count},
    {no_times, time_text, 50, as_time},
    {no_times & ~lost_column, no_text, 25, as_count},
    {no_times, no_text, 13, as_count},
    {no_times, no_text, 25, as_count},
    {no_times, no_text, 13, as_nothing},
};
const game_layout &get_layout() { return game_layouts[std::min(game_data->net_game_type, net_game_type_single_player)]; }

template <class result> bool damage_is_positive(std::span<const result> results)
{
    int64_t sum = 0;
    for (const result &it : results)
        sum += it.damage_score;
    return sum > 0;
}

// The team's own cells stand in its first row.
cell_texts get_game_cells(const char *name, const battle_result &result, const team_result *of_team)
{
    const auto get_time = [=](int32_t index) {
        return of_team ? get_time_text(static_cast<int32_t>(teams[of_team->team].reserved[index])) : "";
    };
    const bool shows_damage = damage_is_positive(get_player_rankings()) && damage_is_positive(get_team_rankings());
    return {of_team ? get_layout().get_score(*of_team) : "", name, get_time(1), get_time(0), std::to_string(result.units_alive),
        std::to_string(result.kills), shows_damage ? std::to_string(result.damage_score / 100) : "",
        std::to_string(result.units_lost)};
}

cell_texts get_headers(uint16_t mode)
{
    constexpr int32_t of_series[column_count] = {1, 0, 5, 6, 7, 2, 3, 4};
    cell_texts headers;
    for (size_t i = 0; i < column_count; ++i)
        headers[i] = mode == table_of_series ? get_string_from_list(load_string_list("in01"_tag), of_series[i])
                                             : get_game_text(i ? static_cast<int32_t>(i) - 1 : get_layout().score_header);
    return headers;
}

void widen_columns(const cell_texts &cells)
{
    for (size_t i = first_measured_column; i < column_count; ++i) {
        const int16_t width = get_text_width(get_interface_font(system_font), plain_text, cells[i].c_str());
        columns.widths[i] = std::max<int16_t>(columns.widths[i], width + column_gap);
    }
}

void add_row(dialog *owner, uint16_t item, postgame_row_kind kind, const rgb_color &color, const cell_texts &cells)
{
    postgame_row row = {color, kind, {}};
    for (size_t i = 0; i < column_count; ++i)
        copy_text(row.cells[i], cells[i].c_str());
    list_control_add_record(owner, item, row, false);
    widen_columns(cells);
}

void add_team_rows(dialog *owner, uint16_t item, const team_result &result)
{
    const auto is_member = [&](const player_result &it) {
        return players.get(it.player) && players[it.player].team == result.team;
    };
    const bool is_group = std::ranges::count_if(get_player_rankings(), is_member) > 1;
    if (const player *captain = is_group ? players.get(teams[result.team].captain) : nullptr)
        add_row(owner, item, row_of_team, captain->appearance.primary_color,
            get_game_cells(captain->appearance.team_name, result, &result));
    for (const player_result &it : get_player_rankings()) {
        if (!is_member(it) || players[it.player].is_computer_controlled)
            continue;
        const player_appearance &look = players[it.player].appearance;
        add_row(owner, item, is_group ? row_of_member : row_of_player, is_group ? look.secondary_color : look.primary_color,
            get_game_cells(look.player_name, it, is_group ? nullptr : &result));
    }
}

void add_series_row(dialog *owner, uint16_t item, const post_game_standing &it)
{
    const player *who = players.get(it.player);
    if (!who || who->is_computer_controlled || who->team == NONE)
        return;
    using std::to_string;
    add_row(owner, item, row_of_player, who->appearance.primary_color,
        {fill_text("%2.2f", {it.points / 65536.0}), who->appearance.player_name, to_string(it.places[0]),
            to_string(it.places[1]), to_string(it.places[2]), to_string(it.kills),
            to_string(static_cast<int32_t>(it.damage_score) / 100), to_string(it.units_lost)});
}

// Names get the room that the other columns leave.
void widen_name_column(int32_t table_width)
{
    int32_t room = table_width - scroll_bar_width - 2 * row_margin;
    for (size_t i = 0; i < column_count; ++i)
        if (columns.shown >> i & 1)
            room -= columns.widths[i] + column_gap;
    columns.widths[name_column] += static_cast<int16_t>(std::max(room, 0));
}

void fill_table(dialog *owner, uint16_t item, table_state &state)
{
    state.update_count = get_statistics_update_count();
    list_control_remove_all(owner, item);
    if (state.mode == table_of_series) {
        columns = {all_columns, {40, 90}};
        for (const post_game_standing &it : get_post_game_player_records())
            add_series_row(owner, item, it);
    } else {
        columns = {get_layout().shown_columns, {get_layout().score_width, 77}};
        for (const team_result &it : get_team_rankings())
            add_team_rows(owner, item, it);
    }
    widen_columns(get_headers(state.mode));
    widen_name_column(rect_width(get_dialog_item_bounds(owner, item)));
    redraw_control(owner, item);
}

// Drawing.

void draw_cells(
    bitmap &destination, const rectangle &row, const rectangle &clip, postgame_row_kind kind, const cell_texts &cells)
{
    rectangle cell = row;
    for (size_t i = 0; i < column_count; ++i) {
        if (!(columns.shown >> i & 1))
            continue;
        const bool is_name = i == name_column;
        cell.right = cell.left + columns.widths[i];
        if (is_name && kind == row_of_member)
            cell.left += member_indent;
        if (!is_name) // a number is never cut short
            inset_rect(cell, -scroll_bar_width, 0);
        draw_text(destination, nullptr, cell, &clip, get_interface_font(system_font),
            is_name && kind == row_of_team ? italic_text : plain_text, white_color, cells[i].c_str(),
            text_is_centered_vertically | text_has_shadow | (is_name ? 0u : text_is_centered));
        cell.left = cell.right + column_gap - (is_name ? 0 : scroll_bar_width);
    }
}

void draw_table_row(
    bitmap &destination, const rectangle &area, const rectangle &clip, const void *data, uint16_t, int16_t, uint16_t)
{
    const postgame_row &row = *static_cast<const postgame_row *>(data);
    rectangle band = area, visible;
    if (!intersect_rect(area, clip, visible))
        return;
    fill_rect(destination, row.color, inset_rect(band, 0, row_margin), &visible, half_transparency);
    cell_texts cells;
    std::ranges::copy(row.cells, cells.begin());
    draw_cells(destination, area, visible, row.kind, cells);
}

void draw_header(bitmap &destination, const rectangle &bounds, const header_data &data)
{
    fill_rect(destination, black_color, bounds, nullptr, header_transparency);
    if (data.is_of_graph)
        return draw_text(destination, nullptr, bounds, &bounds, get_interface_font(system_font), bold_text, white_color,
            get_string_from_list(load_string_list("ingn"_tag), data.mode), text_is_centered | text_is_centered_vertically);
    rectangle row = bounds;
    draw_cells(destination, inset_rect(row, row_margin, 0), bounds, row_of_player, get_headers(data.mode));
}

} // namespace

int32_t postgame_table_handler(const control_event &event)
{
    dialog *owner = event.owner;
    const uint16_t item = event.item->id;
    if (event.message == control_draw)
        if (auto *state = list_control_get_user_value<table_state>(owner, item);
            state && state->update_count != get_statistics_update_count())
            fill_table(owner, item, *state);
    const int32_t result = list_control_handler(event);
    if (event.message != control_initialize)
        return result;
    list_control_set_user_value(owner, item, std::make_shared<table_state>());
    list_control_set_draw_proc(owner, item, draw_table_row);
    list_control_set_row_height(owner, item, row_height);
    list_control_set_margins(owner, item, row_margin, row_margin);
    list_control_set_flags(owner, item, list_takes_the_focus | list_has_dark_background, false);
    list_control_set_flags(owner, item, list_has_scroll_bar_background, true);
    postgame_table_set_mode(owner, item, table_of_game);
    return result;
}

bool postgame_table_mode_is_valid(uint16_t mode)
{
    return mode == table_of_game || (mode == table_of_series && game_is_networked());
}

void postgame_table_set_mode(dialog *owner, uint16_t item, uint16_t mode)
{
    auto *state = list_control_get_user_value<table_state>(owner, item);
    if (!state || !postgame_table_mode_is_valid(mode))
        return;
    state->mode = mode;
    fill_table(owner, item, *state);
}

uint16_t postgame_table_get_mode(dialog *owner, uint16_t item)
{
    const auto *state = list_control_get_user_value<table_state>(owner, item);
    return state ? state->mode : uint16_t{table_of_game};
}

int32_t postgame_header_handler(const control_event &event)
{
    if (event.message == control_create)
        event.item->data = std::make_unique<header_data>();
    else if (event.message == control_draw)
        draw_header(*event.destination, event.item->bounds, static_cast<const header_data &>(*event.item->data));
    return 0;
}

void postgame_header_set_mode(dialog *owner, uint16_t item, uint16_t mode, bool is_of_graph)
{
    if (auto *data = get_control_data<header_data>(owner, item)) {
        data->mode = mode;
        data->is_of_graph = is_of_graph;
        redraw_control(owner, item);
    }
}

} // namespace vask
