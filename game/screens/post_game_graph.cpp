#include "screens/post_game_graph.h"

#include "bitmap_dialogs/control_drawing.h"
#include "images/drawing.h"
#include "simulation/match/game_data.h"
#include "simulation/match/statistics.h"
#include "simulation/world/mesh_file.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int16_t header_height = 18;

struct graph_data : control_data {
    uint16_t mode = graph_of_kills;
};

bool plays_for(int16_t player_index, int16_t team_index)
{
    const player &it = players[player_index];
    return it.team == team_index && (!it.is_computer_controlled || game_has_option(option_campaign));
}

int32_t get_value(const statistics_sample &sample, int16_t team_index, uint16_t mode)
{
    if (mode == graph_of_score)
        return sample.team_points[team_index];
    uint32_t sum = 0;
    for (int16_t member = 0; member < players.high_water_count; ++member) {
        if (!plays_for(member, team_index))
            continue;
        const player_tally &tally = sample.tallies[member];
        for (int16_t other = 0; other < players.high_water_count; ++other) {
            const bool is_enemy = players[other].team != team_index;
            if (mode == graph_of_kills && is_enemy)
                sum += tally.kills_of[other];
            else if (mode == graph_of_damage && is_enemy)
                sum += tally.damage_dealt_to[other];
            else if (mode == graph_of_victims && plays_for(other, get_local_team_index()))
                sum += sample.tallies[other].kills_of[member];
        }
    }
    return static_cast<int32_t>(sum);
}

void draw_graph(bitmap &destination, const rectangle &bounds, uint16_t mode)
{
    fill_rect(destination, black_color, bounds, nullptr, third_transparency);
    rectangle plot = bounds;
    plot.top += header_height;

    std::vector<std::vector<int64_t>> lines;
    int64_t highest = 0, lowest = 0;
    for (int16_t index = 0; index < teams.high_water_count; ++index)
        for (int64_t total : lines.emplace_back(get_postgame_graph_totals(index, mode))) {
            highest = std::max(highest, total);
            lowest = std::min(lowest, total);
        }
    const statistics_history history = get_statistics_history();
    if (history.samples.empty())
        return;
    const int64_t top = highest + 1, bottom = mode == graph_of_score ? lowest - 1 : 0;
    const int64_t ticks = std::ssize(history.samples) * history.ticks_per_sample + history.ticks_into_sample;
    const auto get_point = [&](int64_t sample, int64_t total) {
        const int64_t height = (std::max(total, bottom) - bottom) * (rect_height(plot) - 1) / (top - bottom);
        return point2d{static_cast<int16_t>(plot.left + sample * history.ticks_per_sample * rect_width(plot) / ticks),
            static_cast<int16_t>(plot.bottom - 1 - height)};
    };

    const point2d origin = get_point(0, 0);
    if (bottom < 0)
        draw_line(destination, black_color, origin, {plot.right, origin.y}, &plot);
    for (int16_t index = 0; index < teams.high_water_count; ++index) {
        const player *captain = players.get(teams[index].captain);
        point2d from = origin;
        for (int32_t sample = 0; captain && sample < std::ssize(lines[index]); ++sample) {
            const point2d to = get_point(sample + 1, lines[index][sample]);
            draw_line(destination, captain->appearance.primary_color, from, to, &plot);
            from = to;
        }
    }
}

} // namespace

int32_t postgame_graph_handler(const control_event &event)
{
    if (event.message == control_create)
        event.item->data = std::make_unique<graph_data>();
    else if (event.message == control_draw)
        draw_graph(*event.destination, event.item->bounds, static_cast<const graph_data &>(*event.item->data).mode);
    return 0;
}

bool postgame_graph_mode_is_valid(uint16_t mode)
{
    return mode == graph_of_kills || mode == graph_of_damage || mode == graph_of_victims ||
        (mode == graph_of_score && game_data->net_game_type == scoring_stampede);
}

void postgame_graph_set_mode(dialog *owner, uint16_t item, uint16_t mode)
{
    if (auto *data = get_control_data<graph_data>(owner, item); data && postgame_graph_mode_is_valid(mode)) {
        data->mode = mode;
        invalidate_dialog(owner); // the header lies on it
    }
}

uint16_t postgame_graph_get_mode(dialog *owner, uint16_t item)
{
    const auto *data = get_control_data<graph_data>(owner, item);
    return data ? data->mode : uint16_t{graph_of_kills};
}

std::vector<int64_t> get_postgame_graph_totals(int16_t team_index, uint16_t mode)
{
    std::vector<int64_t> totals;
    int64_t total = 0;
    for (const statistics_sample &sample : get_statistics_history().samples)
        totals.push_back(total += get_value(sample, team_index, mode));
    return totals;
}

} // namespace vask
