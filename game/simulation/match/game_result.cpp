#include "simulation/match/game_result.h"

#include "cseries/sorting.h"
#include "simulation/match/game_data.h"
#include "simulation/match/scoring.h"

#include <algorithm>
#include <array>

namespace vask {

namespace {

struct {
    game_result result;
    std::array<post_game_standing, maximum_players> standings;
    uint32_t standing_count;
} state;

game_result_team describe_team(int16_t index)
{
    const team &it = teams[index];
    if (!it.starting_player_count)
        return {};
    const team_result *result = find_team_result(index);
    return {
        result ? result->place : int16_t{NONE}, it.captain, true, (it.flags & team_is_out_of_the_game) != 0, it.reserved[0]};
}

game_result_player describe_player(int16_t index)
{
    const player &it = players[index];
    const player_result *found = find_player_result(index);
    const player_result result = found ? *found : player_result{};
    return {it.team, !(it.flags & player_is_spectator), it.result_word, static_cast<uint32_t>(result.kills),
        static_cast<uint32_t>(result.units_lost), static_cast<uint32_t>(result.damage_score >> 8),
        static_cast<uint32_t>(result.value_lost), it.lobby_word};
}

} // namespace

void clear_game_result() { state.result = {}; }

void build_game_result(uint16_t end_reason)
{
    clear_game_result();
    const player *local = players.get(get_local_player_index());
    if (!local)
        return;
    state.result = {end_reason, game_data->net_game_type, game_result_version, static_cast<uint32_t>(game_data->time_limit),
        static_cast<uint32_t>(game_data->game_time), local->lobby_word, players.active_count, teams.active_count};
    for (int16_t index = 0; index < teams.active_count; ++index)
        state.result.teams[index] = describe_team(index);
    for (int16_t index = 0; index < players.active_count; ++index)
        state.result.players[index] = describe_player(index);
}

const game_result &get_metaserver_game_result() { return state.result; }

void clear_post_game_standings() { state.standing_count = 0; }

void rebuild_post_game_standings()
{
    const auto before = get_post_game_player_records();
    std::array<post_game_standing, maximum_players> standings{};
    for (int16_t index = 0; index < players.active_count; ++index) {
        const int32_t identifier = players[index].identifier;
        if (const auto kept = std::ranges::find(before, identifier, &post_game_standing::identifier); kept != before.end())
            standings[index] = *kept;
        standings[index].player = index;
        standings[index].identifier = static_cast<int16_t>(identifier);
    }
    state.standings = standings;
    state.standing_count = static_cast<uint32_t>(players.active_count);
}

void update_post_game_standings()
{
    for (const player_result &result : get_player_rankings()) {
        const team_result *side = find_team_result(players[result.player].team);
        if (!side)
            continue;
        post_game_standing &it = state.standings[result.player];
        it.points += 65536 / (side->place + 1);
        if (side->place < std::ssize(it.places))
            ++it.places[side->place];
        it.units_lost += static_cast<uint32_t>(result.units_lost);
        it.kills += static_cast<uint32_t>(result.kills);
        it.damage_score += static_cast<uint32_t>(result.damage_score);
    }
    heapsort(state.standings.data(), state.standing_count, [](const post_game_standing &a, const post_game_standing &b) {
        return a.points > b.points ? -1 : a.points < b.points;
    });
}

std::span<const post_game_standing> get_post_game_player_records() { return {state.standings.data(), state.standing_count}; }

} // namespace vask
