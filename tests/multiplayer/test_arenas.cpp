// The starter game's maps for many players. Only a network game leaves out what is not meant for its type.

#include "simulation/match/flags.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/models.h"
#include "simulation/world/objects.h"
#include "tests/multiplayer/party.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <sstream>

using namespace vask;

namespace {

struct arenas : party_test {
    static inline tag map;
    static inline uint16_t type;
    static inline int32_t planning_time;

    static void describe(game_description &game)
    {
        game.parameters.map = map;
        game.parameters.net_game_type = type;
        game.parameters.time_limit = 10 * 60 * ticks_per_second;
        game.parameters.planning_time = planning_time;
    }

    // Nobody gives an order.
    bool begin(tag on_map, uint16_t of_type, int32_t team_count, int32_t planning_ticks = 0)
    {
        map = on_map, type = of_type, planning_time = planning_ticks;
        machines.clear();
        port = 0;
        for (int32_t i = 0; i < team_count; ++i)
            add_player(describe);
        return get_ready() && press(host(), start_button) && reach_tick(45);
    }

    bool reach_tick(int32_t tick)
    {
        return run_until([&] { return host().ask([=] { return is_in_battle() && game_data->game_time >= tick; }); },
            static_cast<uint32_t>(tick) * 40 + 5000);
    }

    static std::vector<int16_t> find_units(int16_t team, uint32_t status = 0)
    {
        std::vector<int16_t> units;
        for (int16_t index = 0; index < monsters.high_water_count; ++index)
            if (const monster *it = monsters.get(index); it && it->team == team && is_in_play(*it) &&
                (status ? it->status_flags & status : takes_part_in_battle(*get_definition_of(*it))))
                units.push_back(index);
        return units;
    }

    int32_t count_units(int16_t player, uint32_t status = 0)
    {
        return host().ask([=] { return static_cast<int32_t>(find_units(players[player].team, status).size()); });
    }

    bool has_reports()
    {
        std::stringstream log;
        log << std::ifstream(host().folder.path + "/vask_log.txt").rdbuf();
        return log.str().find("line #") != std::string::npos;
    }
};

TEST_F(arenas, have_what_each_type_of_game_needs)
{
    constexpr struct {
        int16_t flags, key_units, targets;
    } needs[number_of_scoring_types] = {{0}, {1}, {1}, {4}, {4}, {2}, {2}, {5}, {5}, {1}, {2, 6}, {0, 1}, {0, 0, 24}, {0}};
    for (uint16_t kind = 0; kind < number_of_scoring_types; ++kind) {
        SCOPED_TRACE(kind);
        ASSERT_TRUE(begin(kind % 2 ? "thhi"_tag : "85gi"_tag, kind, 2));
        EXPECT_EQ(host().ask([] { return flags.active_count; }), needs[kind].flags);
        EXPECT_EQ(count_units(1, monster_is_key_unit), needs[kind].key_units);
        EXPECT_EQ(count_units(0, monster_is_target), needs[kind].targets);
        EXPECT_EQ(count_units(0), count_units(1));
        EXPECT_EQ(host().ask([] {
            return find_units(0).empty() + find_units(1).empty() + find_units(2).empty() + find_units(3).empty();
        }),
            2);
        EXPECT_FALSE(host().ask([] { return game_data->flags & game_has_ended; }));
        EXPECT_FALSE(has_reports());
    }
}

TEST_F(arenas, are_as_far_from_each_camp_to_the_middle)
{
    for (const auto &[code, camps] : {std::pair{"85gi"_tag, 4}, {"thhi"_tag, 4}, {"thre"_tag, 3}}) {
        SCOPED_TRACE(tag_to_string(code));
        ASSERT_TRUE(begin(code, scoring_body_count, camps));
        constexpr world_point2d middle = {80 * world_one, 80 * world_one};
        for (game_machine &machine : machines)
            machine.ask([=] {
                issue_movement_command(issued_by_player, {}, 1, find_units(get_local_team_index()).data() + 2, 1, &middle);
            });
        std::vector<int32_t> arrivals(static_cast<size_t>(camps));
        ASSERT_TRUE(run_until(
            [&] {
                for (int16_t team = 0; team < std::ssize(arrivals); ++team)
                    if (!arrivals[team])
                        arrivals[team] = host().ask([=] {
                            const auto is_there = [&](int16_t it) {
                                return distance2d(get_position(monsters[it]), middle) < 9 * world_one;
                            };
                            return std::ranges::any_of(find_units(team), is_there) ? game_data->game_time : 0;
                        });
                return std::ranges::min(arrivals) > 0;
            },
            60000));
        EXPECT_LT(std::ranges::max(arrivals), std::ranges::min(arrivals) * 1.06) << testing::PrintToString(arrivals);
    }
}

TEST_F(arenas, the_hill_lights_its_beacons_after_planning_and_counts_goals_in_manned_camps)
{
    const auto count_lit_beacons = [] {
        int32_t count = 0;
        for (int16_t index = 0; index < models.high_water_count; ++index)
            count += models[index].permutation == 1;
        return count;
    };
    ASSERT_TRUE(begin("thhi"_tag, scoring_stampede, 2, 150));
    EXPECT_EQ(host().ask(count_lit_beacons), 0);
    ASSERT_TRUE(reach_tick(300));
    EXPECT_EQ(host().ask(count_lit_beacons), 4);

    // The first player's team has the ball, behind each camp in turn.
    constexpr world_point2d behind_camps[] = {{32, 80}, {80, 32}, {128, 80}, {80, 128}};
    for (int16_t camp = 0; camp < 4; ++camp) {
        const int32_t before = host().ask([] { return teams[players[0].team].points; });
        for (game_machine &machine : machines)
            machine.ask([=, place = behind_camps[camp]] {
                int32_t aside = 0;
                for (const int16_t moved : {flags[0].object, monsters[find_units(players[0].team)[0]].object}) {
                    remove_object_from_mesh(moved);
                    objects[moved].location = {place.x * world_one + (aside += 300), place.y * world_one, 200};
                    add_object_to_mesh(moved);
                }
            });
        run_for(1500);
        EXPECT_EQ(host().ask([] { return teams[players[0].team].points; }) - before, host().ask([=] {
            return camp == players[1].team;
        })) << camp;
    }
}

TEST_F(arenas, a_plain_battle_brings_each_team_its_captain)
{
    ASSERT_TRUE(begin("85gi"_tag, scoring_custom, 2));
    const int32_t at_first = count_units(0);
    ASSERT_TRUE(reach_tick(125 * ticks_per_second));
    EXPECT_EQ(count_units(0), at_first + 5);
    EXPECT_EQ(count_units(1), at_first + 5);
    EXPECT_FALSE(has_reports());
}

} // namespace
