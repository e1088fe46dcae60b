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

bool offers[maximum_teams][maximum_teams]; // [a][b]: a to b

enum alliance_text { text_allied, text_no_longer_allied, text_you, text_both_allied };

void tell_players(int16_t team, int16_t other_team, bool is_allied, bool were_allied)
{
    int16_t texts = load_string_list("inal"_tag);
    const bool both_are = teams_are_allied(team, other_team) && get_string_list_count(texts) > text_both_allied;
    const bool is_offer_taken_back = !is_allied && !were_allied; // an alliance with others may go on
    if (team == get_local_team_index() && !both_are && !is_offer_taken_back) {
        queue_announcement(is_allied ? announcement_allied : announcement_no_longer_allied);
        if (!game_is_replay()) // who decided it needs no message
            return;
    }
    bool is_local = other_team == get_local_team_index() && !game_is_replay();
    const char *other_name = is_local ? get_string_from_list(texts, text_you) : get_team_name(other_team);
    const alliance_text text = both_are ? text_both_allied : is_allied ? text_allied : text_no_longer_allied;
    const char *format = get_string_from_list(texts, text);
    add_screen_message_text(false, NONE, fill_text(format, {get_team_name(team), other_name}).c_str());
}

void end_fights_between(int16_t team, int16_t other_team)
{
    for (int16_t index = 0; index < monsters.high_water_count; ++index) {
        monster *it = monsters.get(index);
        const monster *target = it ? get_target(*it) : nullptr;
        const bool is_between =
            target && ((it->team == team && target->team == other_team) || (it->team == other_team && target->team == team));
        if (!is_between || !monsters_are_allied(*it, *target)) // game stays game
            continue;
        forget_monster_target(*it);
        if (it->action <= action_attacking)
            resume_monster(index);
    }
}

} // namespace

void reset_alliances() { std::memset(offers, 0, sizeof(offers)); }

void break_all_alliances()
{
    const int16_t own_team = get_local_team_index();
    for (int16_t other_team = 0; other_team < teams.high_water_count; ++other_team)
        if (other_team != own_team && teams_are_allied(own_team, other_team)) {
            queue_announcement(announcement_no_longer_allied);
            break;
        }
    reset_alliances();
}

void set_team_alliance(int16_t team, int16_t other_team, bool is_offered)
{
    if (!game_has_option(option_alliances) || team == other_team || !teams.get(team) || !teams.get(other_team) ||
        (is_offered && game_data->phase == phase_sudden_death))
        return;
    const bool were_allied = teams_are_allied(team, other_team);
    offers[team][other_team] = is_offered;
    tell_players(team, other_team, is_offered, were_allied);
    if (teams_are_allied(team, other_team))
        end_fights_between(team, other_team);
}

void end_alliance(int16_t team, int16_t other_team)
{
    if (const int16_t own_team = get_local_team_index(); own_team == team || own_team == other_team)
        queue_announcement(announcement_no_longer_allied);
    offers[other_team][team] = false; // or the other could renew it alone, and stop the fight
    set_team_alliance(team, other_team, false);
}

bool team_offers_alliance(int16_t team, int16_t other_team)
{
    auto is_team = [](int16_t index) { return index >= 0 && index < maximum_teams; };
    return is_team(team) && is_team(other_team) && offers[team][other_team];
}

bool teams_are_allied(int16_t team, int16_t other_team)
{
    return team == other_team || (team_offers_alliance(team, other_team) && team_offers_alliance(other_team, team));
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
