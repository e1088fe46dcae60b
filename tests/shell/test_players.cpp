#include "shell/players.h"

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

}

TEST(PlayerList, FollowersStandBehindTheirLeader)
{
    struct { const char *what; std::vector<player_information> list; const char *order; } cases[] = {
        { "by key, then identifier", {make_player(3, 3, 1), make_player(2, 2, 1), make_player(1, 1, 5)}, "123" },
        { "teams", {make_player(1, 3), make_player(2, 2), make_player(3, 3), make_player(4, 2)}, "2431" },
        { "a missing leader", {make_player(1, 9), make_player(2, NONE)}, "21" },
        { "in a circle", {make_player(1, 2), make_player(2, 1), make_player(3, 3)}, "312" },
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
