#include "simulation/match/scoring.h"

#include "cseries/sorting.h"
#include "simulation/match/alliances.h"
#include "simulation/match/flags.h"
#include "simulation/match/game_data.h"
#include "simulation/presentation.h"
#include "simulation/units/monsters.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/unit_definitions.h"

#include <algorithm>

namespace vask {

namespace {

struct {
    player_result players[maximum_players];
    team_result teams[maximum_teams];
    uint32_t player_count, team_count;
    bool key_units_were_seen;
} rankings;

// What one evaluation has found.
struct evaluation {
    bool flags_are_complete;
    bool team_is_alive[maximum_teams];
    int16_t living_team_count;
    int16_t survivor = NONE; // the first living team
    int16_t key_units[maximum_teams];
    int16_t key_unit_count, target_count;
};

// Teams are never deleted.
std::span<team> get_teams() { return {&teams[0], rankings.team_count}; }
int16_t get_index(const team &it) { return static_cast<int16_t>(&it - &teams[0]); }

template <class number> int32_t higher_first(number a, number b) { return a > b ? -1 : a < b; }

void end_game_at_once()
{
    set_scores_tied(false);
    end_game();
}

// Scores.

int32_t by_damage(const team &, const team_result &result) { return result.damage_score / 100; }
int32_t by_flags_held(const team &it, const team_result &) { return it.flags_held; }
int32_t by_captures(const team &it, const team_result &) { return it.captured_count; }
int32_t by_time_held(const team &it, const team_result &) { return static_cast<int32_t>(it.ticks_holding_flags); }
int32_t by_points(const team &it, const team_result &) { return it.points; }

// Between equal scores. Negative: the first team ranks first.

int32_t later_flag(const team &a, const team &b) { return higher_first(a.time_of_last_flag, b.time_of_last_flag); }
int32_t earlier_flag(const team &a, const team &b) { return later_flag(b, a); }
int32_t earlier_point(const team &a, const team &b) { return higher_first(b.time_of_last_point, a.time_of_last_point); }
int32_t most_flags(const team &a, const team &b)
{
    return a.most_flags_held != b.most_flags_held ? higher_first(a.most_flags_held, b.most_flags_held)
                                                  : higher_first(a.time_at_maximum, b.time_at_maximum);
}

// What else each evaluation does.

void tie_while_contested(const evaluation &found) { set_scores_tied(!found.flags_are_complete); }

void end_when_all_captured(const evaluation &found)
{
    tie_while_contested(found);
    for (const team &it : get_teams())
        if (it.captured_count == get_flag_team_count() - 1)
            mark_team_one_capture_short(get_index(it));
        else if (it.captured_count == get_flag_team_count())
            end_game();
}

void eliminate_without_flag(const evaluation &found)
{
    tie_while_contested(found);
    for (const team &it : get_teams())
        if (!it.flags_held)
            eliminate_team(get_index(it));
}

void end_when_all_held(const evaluation &found)
{
    tie_while_contested(found);
    for (const team &it : get_teams())
        if (it.flags_held == get_neutral_flag_count())
            end_game_at_once();
}

void end_without_key_units(const evaluation &found)
{
    if (!found.key_unit_count && rankings.key_units_were_seen)
        end_game_at_once();
}

void eliminate_without_key_unit(const evaluation &found)
{
    for (const team &it : get_teams())
        if (!found.key_units[get_index(it)])
            eliminate_team(get_index(it));
}

void end_without_targets(const evaluation &found)
{
    if (!found.target_count)
        end_game_at_once();
}

// What the last team standing gets. The results are not sorted yet.

void wins(const evaluation &found) { game_data->winning_team = found.survivor; }

void gets_time_left(const evaluation &found)
{
    teams[found.survivor].ticks_holding_flags += static_cast<uint32_t>(game_data->phase_countdown);
    add_to_tally(rankings.teams[found.survivor].score, game_data->phase_countdown);
}

void give_points(int16_t team_index, int16_t points)
{
    teams[team_index].points += points;
    rankings.teams[team_index].score += points;
    record_team_points(team_index, points);
}
void gets_own_key_units(const evaluation &found)
{
    give_points(found.survivor, found.key_units[found.survivor]);
    if (std::ranges::none_of(get_teams(), [](const team &it) { return it.points > 0; })) // nobody has scored
        wins(found);
}
void gets_targets(const evaluation &found) { give_points(found.survivor, found.target_count); }

struct game_rules {
    uint32_t flag_mode;
    int32_t (*get_score)(const team &it, const team_result &result);
    int32_t (*break_tie)(const team &a, const team &b);
    void (*go_on)(const evaluation &found);
    void (*last_team)(const evaluation &found);
};

constexpr uint32_t held = flags_must_be_held_long, shared = held | flags_are_shared;

// By scoring_type.
// clang-format off
constexpr game_rules rules_of_types[number_of_scoring_types] = {
    {held,                              by_damage,     nullptr,       nullptr,                    nullptr},
    {shared | flags_need_holder,        by_flags_held, later_flag,    tie_while_contested,        wins},
    {shared | flags_need_holder,        by_flags_held, later_flag,    tie_while_contested,        wins},
    {held,                              by_captures,   earlier_flag,  end_when_all_captured,      wins},
    {held,                              by_captures,   earlier_flag,  end_when_all_captured,      wins},
    {shared | flags_return_to_holder,   by_flags_held, nullptr,       eliminate_without_flag,     wins},
    {shared | flags_return_to_holder,   by_flags_held, nullptr,       eliminate_without_flag,     wins},
    {held,                              by_flags_held, most_flags,    end_when_all_held,          wins},
    {held,                              by_flags_held, most_flags,    end_when_all_held,          wins},
    {shared,                            by_time_held,  nullptr,       nullptr,                    gets_time_left},
    {held | flags_score_goals,          by_points,     earlier_point, end_without_key_units,      gets_own_key_units},
    {held,                              by_points,     earlier_point, eliminate_without_key_unit, nullptr},
    {held,                              by_points,     nullptr,       end_without_targets,        gets_targets},
    {held,                              by_flags_held, nullptr,       nullptr,                    wins},
};
// clang-format on

const game_rules &get_rules() { return rules_of_types[std::min(game_data->net_game_type, net_game_type_single_player)]; }

// The steps of an evaluation.

void add_result(battle_result &sum, const battle_result &part)
{
    for (int32_t battle_result::*field : {&battle_result::units_lost, &battle_result::value_lost, &battle_result::units_alive,
             &battle_result::value_alive, &battle_result::kills, &battle_result::damage_score})
        add_to_tally(sum.*field, part.*field);
}

void sum_up_players()
{
    const statistics_sample &totals = get_statistics_totals();
    for (int16_t index = 0; index < static_cast<int16_t>(rankings.player_count); ++index) {
        const uint32_t own_fault =
            totals.tallies[index].damage_dealt_to[index] + totals.tallies[no_player_tally].damage_dealt_to[index];
        rankings.players[index] = {{.damage_score = static_cast<int32_t>(0 - own_fault)}, index};
    }
    for (int16_t index = 0; index < unit_definitions.count; ++index) {
        const unit_definition *unit = unit_definitions.get_usable(index);
        const player *owner = unit ? players.get(unit->player) : nullptr;
        const monster_definition *kind = owner ? get_monster_definition(unit->monster) : nullptr;
        if (!kind || !takes_part_in_battle(*kind))
            continue;
        const team *side = teams.get(owner->team);
        const unit_type_statistics &it = get_unit_type_statistics(index);
        const bool is_destroyed = side && side->flags & team_is_out_of_the_game; // with all that it had
        const int32_t lost = it.get_units_lost() + (is_destroyed ? it.units_alive : 0),
                      alive = side && !is_destroyed ? it.units_alive : 0;
        add_result(
            rankings.players[unit->player], {lost, lost * kind->cost, alive, alive * kind->cost, it.kills, it.damage_dealt});
    }
}

void count_flags(evaluation &found)
{
    int16_t counts[maximum_teams];
    found.flags_are_complete = evaluate_flags(counts, get_rules().flag_mode, ticks_between_evaluations);
    for (team &it : get_teams()) {
        it.flags_held = it.flags & team_is_out_of_the_game ? int16_t{0} : counts[get_index(it)];
        if (it.flags_held)
            it.ticks_holding_flags += ticks_between_evaluations;
        if (it.flags_held >= it.most_flags_held) {
            it.most_flags_held = it.flags_held;
            it.time_at_maximum = static_cast<uint32_t>(game_data->game_time);
        }
    }
}

void sum_up_teams(evaluation &found)
{
    for (const team &it : get_teams())
        rankings.teams[get_index(it)] = {{}, get_index(it), 0, it.points};
    for (const player_result &result : get_player_rankings()) {
        const player &it = players[result.player];
        const team *side = teams.get(it.starting_team);
        if (!side)
            continue;
        add_result(rankings.teams[it.starting_team], result);
        if (it.team == NONE || !result.units_alive || side->flags & team_is_out_of_the_game)
            continue;
        found.team_is_alive[it.starting_team] = true;
        if (found.survivor == NONE)
            found.survivor = it.starting_team;
    }
}

void score_teams(evaluation &found)
{
    for (const team &it : get_teams()) {
        const int16_t index = get_index(it);
        if (it.player_count <= 0)
            continue;
        if (found.team_is_alive[index])
            ++found.living_team_count;
        else if (!game_has_option(option_campaign))
            eliminate_team(index);
        rankings.teams[index].score = get_rules().get_score(it, rankings.teams[index]);
    }
}

void count_key_units(evaluation &found)
{
    if (get_rules().get_score != by_points)
        return;
    for (int16_t index = 0; index < monsters.high_water_count; ++index) {
        const monster *it = monsters.get(index);
        if (!it || !is_in_play(*it))
            continue;
        if (it->status_flags & monster_is_target)
            ++found.target_count;
        if (it->status_flags & monster_is_key_unit && teams.get(it->team)) {
            ++found.key_units[it->team];
            ++found.key_unit_count;
            rankings.key_units_were_seen = true;
        }
    }
}

// True: nobody is left to fight.
bool reward_last_team_standing(const evaluation &found)
{
    if (game_data->flags & game_has_ended || game_has_option(option_campaign))
        return false;
    if (found.living_team_count == 2)
        break_all_alliances();
    const int16_t started = count_teams_with_players();
    if (!started || found.living_team_count > (started >= 2))
        return false;
    if (get_rules().last_team == wins || (get_rules().last_team && found.survivor != NONE))
        get_rules().last_team(found);
    return true;
}

int32_t compare_team_results(const team_result &a, const team_result &b)
{
    const team &first = teams[a.team], &second = teams[b.team];
    if (a.team == game_data->winning_team || b.team == game_data->winning_team)
        return a.team == game_data->winning_team ? -1 : 1;
    if (!first.starting_player_count || !second.starting_player_count)
        return higher_first(first.starting_player_count != 0, second.starting_player_count != 0);
    if (const int32_t order = higher_first(!team_has_left(a.team), !team_has_left(b.team))) // whatever their scores
        return order;
    if (a.score != b.score)
        return higher_first(a.score, b.score);
    if (!get_rules().break_tie && get_rules().get_score != by_flags_held) // a draw, but where nobody can have a score
        return 0;
    if (const int32_t order = higher_first(!(first.flags & team_is_out_of_the_game), !(second.flags & team_is_out_of_the_game)))
        return order;
    return get_rules().break_tie ? get_rules().break_tie(first, second) : 0;
}

int32_t compare_player_results(const player_result &a, const player_result &b)
{
    const auto get_rank = [](int16_t index) {
        const team *side = teams.get(players[index].team);
        return !side ? 0 : side->captain != index ? 1 : 2;
    };
    if (const int32_t order = higher_first(get_rank(a.player), get_rank(b.player)))
        return order;
    return a.kills != b.kills ? higher_first(a.kills, b.kills) : higher_first(a.damage_score, b.damage_score);
}

void rank_results()
{
    heapsort(rankings.players, rankings.player_count, compare_player_results);
    heapsort(rankings.teams, rankings.team_count, compare_team_results);
    for (uint32_t i = 1; i < rankings.team_count; ++i) {
        const team_result &before = rankings.teams[i - 1];
        rankings.teams[i].place = static_cast<int16_t>(before.place + (compare_team_results(before, rankings.teams[i]) != 0));
    }
}

} // namespace

void clear_rankings() { rankings = {}; }

void evaluate_game_end()
{
    rankings.player_count = static_cast<uint32_t>(players.active_count);
    rankings.team_count = static_cast<uint32_t>(teams.active_count);
    evaluation found{};
    sum_up_players();
    count_flags(found);
    sum_up_teams(found);
    score_teams(found);
    count_key_units(found);
    const bool is_over = reward_last_team_standing(found);
    rank_results();
    if (is_over)
        end_game_at_once();
    if (get_rules().go_on)
        get_rules().go_on(found);
}

std::span<const player_result> get_player_rankings() { return {rankings.players, rankings.player_count}; }
std::span<const team_result> get_team_rankings() { return {rankings.teams, rankings.team_count}; }

const player_result *find_player_result(int16_t player_index)
{
    const auto results = get_player_rankings();
    const auto found = std::ranges::find(results, player_index, &player_result::player);
    return found == results.end() ? nullptr : &*found;
}

const team_result *find_team_result(int16_t team_index)
{
    const auto results = get_team_rankings();
    const auto found = std::ranges::find(results, team_index, &team_result::team);
    return found == results.end() ? nullptr : &*found;
}

void add_team_points(int16_t team_index, int16_t points)
{
    team *it = teams.get(team_index);
    if (!it)
        return;
    it->points += points;
    record_team_points(team_index, points);
    if (points >= 1)
        it->time_of_last_point = static_cast<uint32_t>(game_data->game_time);
}

void eliminate_team(int16_t team_index)
{
    team *it = teams.get(team_index);
    if (!it || game_data->flags & game_has_ended || it->flags & team_is_out_of_the_game || !it->player_count)
        return;
    it->flags |= team_is_out_of_the_game;
    it->flags_held = 0; // though its colours still fly
    const bool is_own = team_index == get_local_team_index();
    const announcement of_others = it->player_count == 1 ? announcement_single_player_out : announcement_team_out;
    queue_announcement(is_own ? announcement_own_team_out : of_others);
    kill_team_monsters(team_index);
    if (!is_own)
        return;
    if (game_is_networked())
        let_camera_follow_the_others();
    clear_option_4_unless_campaign();
}

void choose_winning_team()
{
    const auto results = get_team_rankings();
    if (game_data->winning_team != NONE || results.empty())
        return;
    if (count_teams_with_players() < 2 || results[0].place != results[1].place)
        game_data->winning_team = results[0].team;
}

} // namespace vask
