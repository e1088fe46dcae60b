#include "interface/scoreboard.h"

#include "bitmap_dialogs/control_drawing.h"
#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "input/action_queue.h"
#include "input/key_codes.h"
#include "interface/game_type_texts.h"
#include "render/scene.h"
#include "simulation/match/alliances.h"
#include "simulation/match/game_data.h"
#include "simulation/match/scoring.h"
#include "simulation/world/mesh_file.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace vask {

namespace {

constexpr int32_t ticks_per_minute = 60 * ticks_per_second, ticks_per_hour = 60 * ticks_per_minute,
                  ticks_per_day = 24 * ticks_per_hour;
constexpr int32_t glance_ticks = 5 * ticks_per_second, final_ticks = 30 * ticks_per_second;
constexpr int16_t phase_overtime = 3;
enum phase_text : int16_t { other_phase_text, overtime_text, sudden_death_text, game_over_text, planning_text };

const char *get_phase_text(phase_text text) { return get_string_from_list(load_string_list("inne"_tag), text); }

std::string as_number(const team_result &it) { return std::to_string(it.score); }
std::string as_count(const team_result &it) { return it.score ? as_number(it) : ""; }
std::string as_symbol(const team_result &it) { return it.score ? get_list_symbol_text() : ""; }
std::string as_captures(const team_result &it) { return get_captured_flags_text(it.team); }
std::string as_nothing(const team_result &) { return ""; }
std::string as_time(const team_result &it)
{
    const int32_t seconds = it.score / ticks_per_second;
    return it.score ? fill_text("%02d:%02d", {seconds / 60, seconds % 60}) : "";
}

struct score_column {
    int32_t width;
    std::string (*get_text)(const team_result &result);
};
constexpr score_column score_columns[number_of_scoring_types] = {{50, as_number}, {20, as_symbol}, {20, as_symbol},
    {130, as_captures}, {130, as_captures}, {50, as_count}, {50, as_count}, {50, as_count}, {50, as_count}, {60, as_time},
    {40, as_count}, {40, as_count}, {35, as_count}, {0, as_nothing}};

const score_column &get_score_column()
{
    return score_columns[std::min(game_data->net_game_type, net_game_type_single_player)];
}

constexpr uint16_t fallen_row_transparency = 0xE000;

struct scoreboard_row {
    const rgb_color *fill = nullptr;
    std::optional<std::string> score = {}; // none: no room is kept for one
    const char *name;
    std::string value;
    bool is_alive = true, is_player = false;
    std::vector<rgb_color> allies = {};
};

void draw_ally_star(bitmap &view, const rgb_color &fill, const rgb_color &outline, const point2d &corner, int32_t size)
{
    point2d points[] = {{50, 0}, {62, 36}, {100, 36}, {70, 60}, {82, 100}, {50, 76}, {16, 100}, {30, 60}, {0, 36}, {38, 36}};
    const auto place = [=](int32_t start, int32_t percent) {
        return static_cast<int16_t>(start + ((percent - 50) * 80 / 100 + 50) * size / 100);
    };
    for (point2d &it : points)
        it = {place(corner.x, it.x), place(corner.y, it.y)};
    fill_polygon(view, fill, points, nullptr);
    frame_polygon(view, outline, points, nullptr);
}

void draw_scoreboard_row(overlay_canvas &canvas, rectangle box, const scoreboard_row &row)
{
    if (row.is_player)
        box.left += canvas.length(get_score_column().width + 20);
    const auto write = [&](const char *text, uint32_t alignment) {
        canvas.write(text, box, text_is_centered_vertically | text_has_shadow | alignment, canvas.color,
            row.is_alive ? 0 : half_transparency);
    };
    if (row.fill)
        fill_rect(canvas.view, *row.fill, box, nullptr, row.is_alive ? half_transparency : fallen_row_transparency);
    if (row.score) {
        write(row.score->c_str(), 0);
        box.left += canvas.length(get_score_column().width);
    }
    write(row.value.c_str(), text_is_right_aligned);
    box.right -= canvas.length(10) + get_text_width(canvas.font, plain_text, row.value.c_str());
    for (auto ally = row.allies.rbegin(); ally != row.allies.rend() && rect_width(box) >= rect_height(box); ++ally) {
        draw_ally_star(canvas.view, *ally, canvas.color, {box.left, box.top}, rect_height(box));
        box.left += rect_height(box);
    }
    write(row.name, 0);
}

std::vector<rgb_color> get_ally_colors(int16_t team_index)
{
    std::vector<rgb_color> colors;
    for (int16_t other = 0; other < teams.high_water_count; ++other)
        if (const player *captain = players.get(teams[other].captain);
            captain && other != team_index && teams_are_allied(team_index, other))
            colors.push_back(captain->appearance.primary_color);
    return colors;
}

void add_team_rows(std::vector<scoreboard_row> &rows, const team_result &result)
{
    const team &it = teams[result.team];
    const player *captain = players.get(it.captain);
    if (it.player_count < 1 || !captain || captain->flags & player_is_spectator || captain->is_computer_controlled)
        return;
    const int64_t total = int64_t{result.value_lost} + result.value_alive;
    const auto get_share = [=](const battle_result &part) {
        return fill_text("%d%%", {total ? part.value_alive * int64_t{100} / total : int64_t{0}});
    };
    const bool is_alive = result.units_alive != 0;
    rows.push_back({&captain->appearance.primary_color, get_score_text(result), get_team_name(result.team), get_share(result),
        is_alive, false, get_ally_colors(result.team)});
    if (it.player_count == 1)
        return;
    for (const player_result &part : get_player_rankings())
        if (const player &member = players[part.player]; member.team == result.team && !(member.flags & player_is_spectator))
            rows.push_back(
                {&member.appearance.secondary_color, {}, member.appearance.player_name, get_share(part), is_alive, true});
}

void draw_scoreboard(const view_data &view)
{
    const scoreboard_extent extent = get_scoreboard_extent();
    if (extent == scoreboard_extent::nothing)
        return;
    overlay_canvas canvas(*view.destination);
    const bool tells_planning = game_data->phase == phase_planning && game_data->real_time_ticks & 0x40;
    std::string clock = get_game_clock_text();
    std::erase(clock, '\r'); // a second line would push it out of its row
    std::vector<scoreboard_row> rows = {
        {.name = tells_planning ? get_phase_text(planning_text) : get_net_game_type_name(), .value = clock}};
    if (extent == scoreboard_extent::all)
        for (const team_result &result : get_team_rankings())
            add_team_rows(rows, result);
    for (int32_t number = 0; number < std::ssize(rows); ++number)
        draw_scoreboard_row(canvas, get_scoreboard_row_box(canvas, number, static_cast<int32_t>(rows.size())), rows[number]);
}

bool clock_matters()
{
    const int32_t left = game_data->phase_countdown;
    if (game_data->flags & game_had_sudden_death)
        return true;
    if (game_data->phase != phase_time_limit)
        return game_data->phase != phase_no_time_limit;
    return left < final_ticks || left % ticks_per_minute < glance_ticks || left > game_data->time_limit - glance_ticks;
}

std::string get_time_text(int32_t ticks)
{
    const int32_t days = ticks / ticks_per_day, hours = ticks % ticks_per_day / ticks_per_hour,
                  minutes = ticks % ticks_per_hour / ticks_per_minute, seconds = ticks % ticks_per_minute / ticks_per_second;
    return (days ? fill_text("%d day%s ", {days, days == 1 ? "" : "s"}) : "") +
        (hours ? fill_text("%d:%02d:%02d\r", {hours, minutes, seconds}) : fill_text("%d:%02d\r", {minutes, seconds}));
}

} // namespace

void initialize_scoreboard() { add_post_draw_hook(2, draw_scoreboard); }

scoreboard_extent get_scoreboard_extent()
{
    if (game_data->state != game_state_playing || get_team_rankings().empty() || game_has_option(option_no_scoreboard))
        return scoreboard_extent::nothing;
    if (game_has_option(option_campaign))
        return key_is_down(key_f7) ? scoreboard_extent::all : scoreboard_extent::nothing;
    if (game_data->game_time < glance_ticks || key_is_down(key_f7) || game_data->flags & game_has_ended)
        return scoreboard_extent::all;
    return clock_matters() ? scoreboard_extent::title : scoreboard_extent::nothing;
}

rectangle get_scoreboard_row_box(const overlay_canvas &canvas, int32_t number, int32_t row_count)
{
    const int32_t gap = canvas.length(5), width = canvas.length(get_score_column().width + 290);
    const int32_t room = std::max(canvas.view.height - gap, 1), columns = std::max(canvas.view.width / (gap + width), 1);
    const int32_t usual_height = canvas.length(22), rows_needed = (row_count + columns - 1) / columns;
    const int32_t pitch = std::clamp(room / rows_needed, 1, gap + usual_height), rows = room / pitch;
    return make_rect(
        (gap + width) * (number / rows) + gap, pitch * (number % rows) + gap, width, std::min(usual_height, pitch - 1));
}

std::string get_game_clock_text()
{
    switch (game_data->phase) {
    case phase_no_time_limit: return get_time_text(game_data->game_time);
    case phase_planning:
    case phase_time_limit: return get_time_text(game_data->phase_countdown);
    case phase_overtime: return game_data->real_time_ticks & 16 ? "" : get_phase_text(overtime_text);
    case phase_sudden_death: return game_data->real_time_ticks & 8 ? "" : get_phase_text(sudden_death_text);
    case phase_game_over: return get_phase_text(game_over_text);
    default: return get_phase_text(other_phase_text);
    }
}

std::string get_score_text(const team_result &result) { return get_score_column().get_text(result); }

std::string get_captured_flags_text(int16_t team_index)
{
    std::string text;
    for (int32_t number = 0; number < 9; ++number)
        text += teams[team_index].captured_flag_teams >> number & 1 ? static_cast<char>('1' + number) : ' ';
    return text;
}

} // namespace vask
