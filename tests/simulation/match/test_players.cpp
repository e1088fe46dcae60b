#include "simulation/match/players.h"

#include "cseries/text.h"
#include "interface/screen_messages.h"
#include "simulation/match/alliances.h"
#include "simulation/units/unit_command_codes.h"
#include "simulation/units/unit_commands.h"
#include "tests/support/running_game.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

using namespace vask;

namespace {

player_information make_player(int32_t identifier, int32_t captain, uint16_t order_key = 0)
{
    player_information record{};
    record.identifier = identifier;
    record.captain_identifier = captain;
    record.appearance.order_key = order_key;
    return record;
}

std::string order_of(const std::vector<player_information> &list)
{
    std::string text;
    for (const player_information &record : list)
        text += std::to_string(record.identifier);
    return text;
}

} // namespace

TEST(PlayerList, FollowersStandBehindTheirLeader)
{
    struct {
        const char *what;
        std::vector<player_information> list;
        const char *order;
    } cases[] = {
        {"by key, then identifier", {make_player(3, 3, 1), make_player(2, 2, 1), make_player(1, 1, 5)}, "123"},
        {"teams", {make_player(1, 3), make_player(2, 2), make_player(3, 3), make_player(4, 2)}, "2431"},
        {"a missing leader", {make_player(1, 9), make_player(2, NONE)}, "21"},
        {"in a circle", {make_player(1, 2), make_player(2, 1), make_player(3, 3)}, "312"},
    };
    for (auto &row : cases) {
        sort_player_list_by_team(row.list.data(), static_cast<int32_t>(row.list.size()), true);
        EXPECT_EQ(order_of(row.list), row.order) << row.what;
    }
}

TEST(PlayerList, CloseColorsAreReplaced)
{
    std::vector<player_information> list = {make_player(1, 1), make_player(2, 2), make_player(3, 1)};
    for (player_information &record : list)
        record.appearance.primary_color = {60000, 0, 0, 0};
    resolve_player_color_conflicts(list.data(), 3);
    EXPECT_EQ(list[0].appearance.primary_color.red, 60000); // the later one gives way
    EXPECT_FALSE(list[1].appearance.primary_color == list[0].appearance.primary_color);
    EXPECT_TRUE(list[2].appearance.primary_color == list[0].appearance.primary_color); // the leader's
}

namespace {

// A map with units of some teams, and the players of a game on it.
struct PlayerSetUp : running_game {
    PlayerSetUp()
    {
        start_single_player_map(first_map, false);
        run_passes(1);
        set_game_random_seed(1);
    }
    ~PlayerSetUp() override
    {
        quit_game();
        run_passes(1);
    }

    // The team of each player, "-" for none.
    static std::string assign(int32_t team_count, std::vector<player_information> list, int32_t local_player, uint32_t options)
    {
        mesh_file &map = *get_loaded_mesh_file();
        map.palette = {{.type = marker_unit, .team = static_cast<int16_t>(team_count - 1)}};
        map.markers = {{.type = marker_unit}};
        game_data->options = options;
        game_data->first_team_offset = 0;
        game_data->team_limit = 0xFFFF;
        set_up_players_and_teams(static_cast<int32_t>(list.size()), list.data(), local_player);
        std::string result;
        for (int16_t index = 0; index < players.high_water_count; ++index)
            result += players[index].team == NONE ? "-" : std::to_string(players[index].team);
        return result;
    }
};

player_information with_team(player_information record, uint16_t team)
{
    record.requested_team = team;
    return record;
}

player_information watching(player_information record)
{
    record.flags = player_wants_to_watch;
    return record;
}

} // namespace

TEST_F(PlayerSetUp, GivesEveryPlayerATeam)
{
    const player_information one = with_team(make_player(1, 1), no_requested_team),
                             two = with_team(make_player(2, 2), no_requested_team),
                             three = with_team(make_player(3, 1), no_requested_team),
                             four = with_team(make_player(4, NONE), no_requested_team);
    const player_information light = with_team(make_player(0, NONE), 0), dark = with_team(make_player(1, NONE), 1),
                             neutral = with_team(make_player(2, NONE), 2);
    const player_information computer = with_team(make_player(NONE, NONE), 1);
    struct {
        const char *what;
        int32_t team_count;
        std::vector<player_information> list;
        int32_t local_player;
        uint32_t options;
        const char *teams;
        int16_t local_team;
    } cases[] = {
        {"single player", 3, {light, dark, neutral}, 0, option_campaign, "012", 0},
        {"more sides than the map has", 2, {light, dark, neutral}, 0, option_campaign, "01-", 0},
        {"one captain and his follower, one alone", 4, {one, two, three}, 2, 0, "010", 0},
        {"two ask for the same team", 4, {with_team(two, 2), with_team(four, 2)}, 1, 0, "23", 3},
        {"a spectator before the local player", 4, {watching(one), two, four}, 2, 0, "01-", 1},
        {"the local player watches", 4, {two, watching(one)}, 1, 0, "0-", NONE},
        {"computer sides without identifiers", 3, {light, computer, computer}, 0, option_campaign, "012", 0},
        {"no units on the map", 0, {one, two}, 0, 0, "--", NONE},
    };
    for (const auto &row : cases) {
        EXPECT_EQ(assign(row.team_count, row.list, row.local_player, row.options), row.teams) << row.what;
        EXPECT_EQ(get_local_team_index(), row.local_team) << row.what;
    }
}

TEST_F(PlayerSetUp, FitsAnyNumberOfPlayersToFewTeams)
{
    for (int32_t count = 1; count <= 16; ++count)
        for (int32_t team_count = 1; team_count <= 4; ++team_count) {
            std::vector<player_information> list;
            for (int32_t i = 0; i < count; ++i)
                list.push_back(with_team(make_player(i + 1, i % 3 ? i + 1 : NONE), no_requested_team));
            std::string result = assign(team_count, list, 0, 0);
            EXPECT_EQ(result.find('-'), std::string::npos) << count << " players, " << team_count << " teams: " << result;
            EXPECT_EQ(count_teams_with_players(), std::min(count, team_count));
        }
}

TEST_F(PlayerSetUp, TheHeirOfACaptainWhoLeavesIsCaptain)
{
    const player_information leader = make_player(1, 1), follower = make_player(2, 1);
    assign(2, {leader, follower}, 1, 0);
    EXPECT_FALSE(local_player_is_captain());
    alignas(4) uint8_t buffer[4096];
    execute_command(*build_player_quit_command(buffer, 0), issued_by_player);
    EXPECT_TRUE(local_player_is_captain());
}

TEST_F(PlayerSetUp, AnAllianceGoesOneWay)
{
    const player_information one = make_player(1, 1), two = make_player(2, 2);
    assign(2, {one, two}, 0, 0);
    set_team_alliance(0, 1, true);
    EXPECT_FALSE(teams_are_allied(0, 1)); // not in this game
    game_data->options = option_alliances;
    set_team_alliance(0, 1, true);
    set_team_alliance(0, 5, true);
    EXPECT_TRUE(teams_are_allied(0, 1));
    EXPECT_FALSE(teams_are_allied(1, 0));
    EXPECT_FALSE(teams_are_allied(0, 5));
    EXPECT_TRUE(teams_are_allied(1, 1));
    break_all_alliances();
    EXPECT_FALSE(teams_are_allied(0, 1));
}

TEST_F(PlayerSetUp, TheOthersReadWhoAlliesWithWhom)
{
    std::vector<player_information> list = {make_player(1, 1), make_player(2, 2), make_player(3, 3)};
    const char *names[] = {"one", "two", "three"};
    for (size_t i = 0; i < list.size(); ++i)
        copy_text(list[i].appearance.player_name, names[i]);
    const std::vector<std::string> messages[] = {{}, {"one joins you", "one leaves you"}, {"one joins two", "one leaves two"}};
    for (int32_t reader = 0; reader < 3; ++reader) {
        assign(3, list, reader, option_alliances);
        set_message_history(nullptr, 0);
        for (const bool is_allied : {true, false})
            set_team_alliance(0, 1, is_allied);
        std::vector<std::string> read;
        for (const auto &it : get_message_history())
            read.push_back(it.text);
        EXPECT_EQ(read, messages[reader]) << names[reader];
    }
}
