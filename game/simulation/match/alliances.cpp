#include "simulation/match/alliances.h"

#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "simulation/match/game_data.h"
#include "simulation/presentation.h"
#include "simulation/units/monster_definitions.h"
#include "simulation/units/monsters.h"

#include <cstring>

namespace vask {

namespace {

bool alliances[maximum_teams][maximum_teams]; // [a][b]: a treats b as a friend

enum alliance_text { text_allied, text_no_longer_allied, text_you };

void tell_players(int16_t team, int16_t other_team, bool is_allied)
{
    if (team == get_local_team_index()) {
        queue_announcement(is_allied ? announcement_allied : announcement_no_longer_allied);
        if (!game_is_replay()) // who decided it needs no message
            return;
    }
    int16_t texts = load_string_list("inal"_tag);
    bool is_local = other_team == get_local_team_index() && !game_is_replay();
    const char *other_name = is_local ? get_string_from_list(texts, text_you) : get_team_name(other_team);
    const char *format = get_string_from_list(texts, is_allied ? text_allied : text_no_longer_allied);
    add_screen_message_text(false, NONE, fill_text(format, {get_team_name(team), other_name}).c_str());
}

// Or they would go on killing friends.
void let_go_of_friends(int16_t team, int16_t other_team)
{
    for (int16_t index = 0; index < monsters.high_water_count; ++index) {
        monster *it = monsters.get(index);
        const monster *target = it && it->team == team ? get_target(*it) : nullptr;
        if (!target || target->team != other_team || !monsters_are_allied(*it, *target)) // game stays game
            continue;
        forget_monster_target(*it);
        if (it->action <= action_attacking)
            resume_monster(index);
    }
}

} // namespace

void reset_alliances() { std::memset(alliances, 0, sizeof(alliances)); }

void break_all_alliances()
{
    const int16_t own_team = get_local_team_index();
    for (int16_t other_team = 0; other_team < teams.high_water_count; ++other_team)
        if (other_team != own_team && (teams_are_allied(own_team, other_team) || teams_are_allied(other_team, own_team))) {
            queue_announcement(announcement_no_longer_allied);
            break;
        }
    reset_alliances();
}

void set_team_alliance(int16_t team, int16_t other_team, bool is_allied)
{
    if (!game_has_option(option_alliances) || team == other_team || !teams.get(team) || !teams.get(other_team) ||
        (is_allied && game_data->phase == phase_sudden_death))
        return;
    alliances[team][other_team] = is_allied;
    tell_players(team, other_team, is_allied);
    if (is_allied)
        let_go_of_friends(team, other_team);
}

bool teams_are_allied(int16_t team, int16_t other_team)
{
    auto is_team = [](int16_t index) { return index >= 0 && index < maximum_teams; };
    return team == other_team || (is_team(team) && is_team(other_team) && alliances[team][other_team]);
}

bool monsters_are_allied(const monster &a, const monster &b)
{
    auto has_no_friends = [](const monster &it) {
        const monster_definition *definition = get_monster_definition(it.definition);
        return it.status_flags & monster_is_berserk || (definition && definition->monster_class == class_ambient_life);
    };
    return !has_no_friends(a) && !has_no_friends(b) && teams_are_allied(a.team, b.team);
}

} // namespace vask
