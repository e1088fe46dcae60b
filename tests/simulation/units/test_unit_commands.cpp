#include "tests/support/soldiers.h"

#include "interface/screen_messages.h"
#include "interface/selected_units.h"
#include "render/object_rendering.h"
#include "simulation/combat/attacks.h"
#include "simulation/match/commands.h"
#include "simulation/match/world_checksum.h"
#include "simulation/units/movement.h"
#include "simulation/units/unit_command_codes.h"
#include "simulation/world/mesh.h"

#include <set>
#include <utility>

using namespace vask;

namespace {

struct raw_command {
    alignas(4) uint8_t buffer[2048];
    command_writer writer;

    explicit raw_command(uint8_t type) { start_command(writer, buffer, sizeof(buffer), type); }
    raw_command &words(std::vector<uint16_t> values)
    {
        for (uint16_t value : values)
            append_command_data(writer, 2, &value, command_codes_2);
        return *this;
    }
    raw_command &units(int32_t count)
    {
        const std::vector<uint16_t> identifiers(static_cast<size_t>(count), monsters[0].identifier);
        append_command_array(writer, static_cast<uint16_t>(count), 2, identifiers.data(), command_codes_2);
        return *this;
    }
    raw_command &points(int32_t count)
    {
        const std::vector<world_point2d> way(static_cast<size_t>(count), {30000, 30000});
        append_command_array(writer, static_cast<uint16_t>(count), sizeof(world_point2d), way.data(), command_codes_point);
        return *this;
    }
    void send(int32_t bytes_missing = 0)
    {
        writer.command->size = static_cast<int16_t>(writer.command->size - bytes_missing);
        ASSERT_TRUE(enqueue_outgoing_command(writer.command));
        running_game::run_to(game_data->game_time + 3);
    }
};

struct unit_commands : battlefield {
    static std::vector<placed_soldier> pair()
    {
        return {{swordsman, 0, 20, 60}, {swordsman, 0, 22, 60}, {swordsman, 1, 100, 60}};
    }

    // The places of the waypoints that a patrol heads for, one after another.
    static std::string watch_patrol(uint16_t options, std::vector<world_point2d> way, size_t legs)
    {
        start_battle({{swordsman, 0, 20, 60}});
        const int16_t unit = 0;
        issue_movement_command(issued_by_player, {options, 0, 0, 0}, 1, &unit, static_cast<int16_t>(way.size()), way.data());
        std::string seen;
        for (int32_t time = 5; time < 3000 && seen.size() < legs; time += 2) {
            run_to(time);
            if (!monsters[0].waypoint_count) {
                seen += monsters[0].action == action_idle ? "." : "";
                continue;
            }
            const char place = static_cast<char>('0' + monsters[0].waypoint_index);
            if (seen.empty() || seen.back() != place)
                seen += place;
        }
        return seen;
    }
};

} // namespace

TEST_F(unit_commands, damaged_and_hostile_ones_change_nothing)
{
    auto play = [](void (*send)()) {
        start_battle(pair(), 3);
        run_to(10);
        send();
        run_to(60);
        return checksum_world();
    };
    const uint32_t undisturbed = play([] {});
    constexpr struct {
        const char *name;
        void (*send)();
    } cases[] = {
        {"no such type",
            [] {
                raw_command(number_of_command_types).send();
                raw_command(200).units(1).send();
            }},
        {"31 units",
            [] {
                raw_command(command_movement).words({0, 0, 0, 0}).units(31).points(1).send();
            }},
        {"5 waypoints",
            [] {
                raw_command(command_movement).words({0, 0, 0, 0}).units(1).points(5).send();
            }},
        {"no waypoint",
            [] {
                raw_command(command_movement).words({0, 0, 0, 0}).units(1).points(0).send();
            }},
        {"a waypoint cut off",
            [] {
                raw_command(command_movement).words({0, 0, 0, 0}).units(1).points(2).send(3);
            }},
        {"units cut off",
            [] {
                raw_command(command_monster_order).words({0, order_stop}).units(9).send(5);
            }},
        {"no such order",
            [] {
                raw_command(command_monster_order).words({0, 7}).units(1).send();
            }},
        {"targets cut off", [] { raw_command(command_attack).words({0}).units(1).units(20).send(10); }},
        {"31 targets", [] { raw_command(command_attack).words({0}).units(1).units(31).send(); }},
        {"a target off the map",
            [] {
                raw_command(command_attack_location).words({0, 0, 0x7FFF, 0, 0, 30000, 0, 0}).units(1).send();
            }},
        {"a name without end", [] { raw_command(command_rename).words({0}).units(1).send(); }},
        {"a new owner out of range",
            [] {
                raw_command(command_detach).words({0, 99}).units(1).send();
            }},
        {"teams out of range",
            [] {
                raw_command(command_alliance).words({0, 0, 0, 0xFFFF}).send();
            }},
        {"a friend for the other team",
            [] {
                raw_command(command_alliance).words({0, 0, 1, 0}).send();
            }},
        {"more trade than there are kinds", [] { raw_command(command_unit_trading).words({0}).units(300).send(); }},
        {"a group out of range",
            [] {
                raw_command(command_selection).words({0, 99}).units(1).send();
            }},
        {"half a formation",
            [] {
                raw_command(command_formation).words({1, 2, 3}).send();
            }},
        {"another player's unit",
            [] {
                const uint16_t enemy = monsters[2].identifier;
                raw_command order(command_monster_order);
                order.words({0, order_scatter});
                append_command_array(order.writer, 1, 2, &enemy, command_codes_2);
                order.send();
            }},
    };
    for (const auto &it : cases)
        EXPECT_EQ(play(it.send), undisturbed) << it.name;
}

TEST_F(unit_commands, units_that_are_gone_drop_out_of_an_order)
{
    start_battle(pair());
    run_to(10);
    const int16_t both[] = {0, 1};
    const world_point2d goal{40 * world_one, 60 * world_one};
    issue_movement_command(issued_by_player, {0, 0, 0, 0}, 2, both, 1, &goal);
    delete_monster(0, false);
    run_to(200);
    EXPECT_GT(where_is(1).x, 25 * world_one);
}

TEST_F(unit_commands, reach_more_units_than_one_command_holds)
{
    std::vector<placed_soldier> soldiers = {{swordsman, 1, 100, 60}};
    std::vector<int16_t> attackers;
    for (int16_t i = 1; i <= 45; ++i) {
        soldiers.push_back({swordsman, 0, 20 + i % 5, 55 + i / 5});
        attackers.push_back(i);
    }
    start_battle(soldiers);
    const int16_t enemy = 0;
    issue_attack_command(issued_by_player, {}, 45, attackers.data(), 1, &enemy);
    run_to(game_data->game_time + 5);
    EXPECT_EQ(std::ranges::count_if(attackers, [](int16_t it) { return get_target(monsters[it]); }), 45);
}

TEST_F(unit_commands, a_unit_that_goes_forgets_itself_as_a_target_too)
{
    start_battle(pair());
    monsters[0].flags |= monster_attacks_target;
    monsters[0].target = 0;
    monster_removed_by_monsters(0, false);
    EXPECT_NE(monsters[0].target, 0);
}

TEST_F(unit_commands, patrols_go_round_or_back_and_forth)
{
    const std::vector<world_point2d> way = {{22 * 512, 60 * 512}, {24 * 512, 60 * 512}, {24 * 512, 62 * 512}};
    EXPECT_EQ(watch_patrol(0, way, 4), "012.");
    EXPECT_EQ(watch_patrol(movement_loops, way, 7), "0120120");
    EXPECT_EQ(watch_patrol(movement_loops | movement_turns_back, way, 8), "01210121");
    EXPECT_EQ(watch_patrol(movement_loops, {way[0]}, 2), "0.");
}

TEST_F(unit_commands, a_patrol_fights_back_and_goes_on)
{
    start_battle({{swordsman, 0, 20, 60}, {swordsman, 0, 22, 60}, {swordsman, 1, 40, 60}});
    const int16_t patrol[] = {0, 1}, enemy = 2;
    const world_point2d way[] = {{24 * 512, 60 * 512}, {24 * 512, 66 * 512}, {20 * 512, 66 * 512}};
    issue_movement_command(issued_by_player, {movement_loops}, 2, patrol, 3, way);
    run_to(game_data->game_time + 10);
    issue_attack_command(issued_by_attack_ai, {}, 1, &enemy, 2, patrol);
    while (monsters.get(enemy) && game_data->game_time < 3000)
        run_passes(1);
    run_passes(100);
    EXPECT_EQ(count_team(1), 0);
    for (const int16_t man : patrol)
        EXPECT_TRUE(!monsters.get(man) || (is_on_patrol(monsters[man]) && monsters[man].action == action_moving)) << man;
}

TEST_F(unit_commands, a_patrol_of_bowmen_lets_go_who_gets_away)
{
    start_battle({{bowman, 0, 20, 60}, {bowman, 1, 26, 60}});
    const int16_t patrol = 0, enemy = 1;
    const world_point2d way[] = {{20 * 512, 64 * 512}, {20 * 512, 56 * 512}};
    issue_movement_command(issued_by_player, {movement_loops}, 1, &patrol, 2, way);
    run_to(game_data->game_time + 10);
    set_monster_target(patrol, enemy, target_overrides_orders);
    ASSERT_TRUE(get_target(monsters[patrol]));
    remove_object_from_mesh(monsters[enemy].object);
    get_body(monsters[enemy]).location.x = 100 * world_one;
    add_object_to_mesh(monsters[enemy].object);
    run_to(game_data->game_time + 200);
    EXPECT_TRUE(is_on_patrol(monsters[patrol]) && monsters[patrol].action == action_moving);
}

TEST_F(unit_commands, a_whole_squad_shoots_at_a_place_far_away)
{
    std::vector<placed_soldier> soldiers;
    std::vector<int16_t> squad;
    for (int16_t i = 0; i < 24; ++i) {
        soldiers.push_back({bowman, 0, 20 + i / 8, 56 + i % 8});
        squad.push_back(i);
    }
    start_battle(soldiers);
    issue_attack_location_command(issued_by_player, {0, 0, {45 * world_one, 60 * world_one, 0}}, 24, squad.data());
    std::set<int16_t> have_shot;
    for (int32_t pass = 0; pass < 2400 && have_shot.size() < squad.size(); ++pass) {
        run_passes(1);
        for (const int16_t man : squad)
            if (monsters[man].action == action_attacking)
                have_shot.insert(man);
    }
    EXPECT_EQ(have_shot.size(), squad.size());
}

TEST_F(unit_commands, turn_a_unit_where_it_stands)
{
    for (const monster_action during : {action_idle, action_flinching}) {
        start_battle(pair());
        const int16_t unit = 0;
        const world_point3d place = where_is(unit);
        set_monster_action(unit, during, 0);
        issue_movement_command(issued_by_player, {movement_has_facing, 0, quarter_circle, 0}, 1, &unit, 0, nullptr);
        run_to(game_data->game_time + 90);
        EXPECT_EQ(get_body(monsters[unit]).facing, quarter_circle) << during;
        EXPECT_EQ(distance2d(where_is(unit), place), 0);
        EXPECT_EQ(monsters[unit].action, action_idle);
        issue_rotation_command(issued_by_player, {0, quarter_circle, without_height(place)}, 1, &unit);
        run_to(game_data->game_time + 90);
        EXPECT_EQ(get_body(monsters[unit]).facing, half_circle) << "he stands in the middle of those who turn";
    }
}

TEST_F(unit_commands, to_be_where_he_is_turn_a_man_and_end_all_but_a_fight_of_his_own)
{
    static constexpr int16_t man = 0, enemy = 2;
    static const world_point2d way[] = {{30 * world_one, 60 * world_one}, {30 * world_one, 70 * world_one}};
    constexpr struct {
        const char *name;
        void (*give_order)();
    } earlier[] = {
        {"none", [] {}},
        {"a march", [] { issue_movement_command(issued_by_player, {}, 1, &man, 1, way); }},
        {"a patrol", [] { issue_movement_command(issued_by_player, {movement_loops}, 1, &man, 2, way); }},
        {"an attack", [] { issue_attack_command(issued_by_player, {}, 1, &man, 1, &enemy); }},
        {"a pick up",
            [] {
                const int16_t thing = monsters[enemy].object;
                objects[thing].flags |= object_is_movable_flag;
                issue_pick_up_command(issued_by_player, {0, 0, thing, objects[thing].identifier}, 1, &man);
            }},
        {"to stop",
            [] {
                issue_monster_order(issued_by_player, {0, order_stop}, 1, &man);
            }},
    };
    const auto keep_him = [](const world_point2d &place) {
        issue_movement_command(issued_by_player, {movement_has_facing, 0, quarter_circle, 0}, 1, &man, 1, &place);
        run_to(game_data->game_time + 90);
    };
    for (const auto &it : earlier) {
        start_battle(pair());
        const world_point2d place = get_position(monsters[man]);
        it.give_order();
        keep_him(place);
        EXPECT_EQ(distance2d(get_position(monsters[man]), place), 0) << it.name;
        EXPECT_EQ(get_body(monsters[man]).facing, quarter_circle) << it.name;
        EXPECT_FALSE(monsters[man].flags & monster_stands_ground) << it.name;
    }
    start_battle({{bowman, 0, 20, 60}, {swordsman, 0, 10, 60}, {bowman, 1, 28, 60}});
    while (monsters[man].action != action_attacking && game_data->game_time < 500)
        run_passes(1);
    keep_him(get_position(monsters[man]));
    EXPECT_EQ(get_target(monsters[man]), &monsters[enemy]);
}

// Only who has nothing else to do turns where he stands.
TEST_F(unit_commands, a_turn_ends_no_march_no_fight_and_no_guard)
{
    start_battle({{swordsman, 0, 60, 60}, {swordsman, 0, 60, 70}, {swordsman, 0, 60, 110}, {bowman, 0, 60, 115},
        {swordsman, 1, 62, 70}});
    const int16_t all[] = {0, 1, 2, 3}, marcher = 0, fighter = 1, foe = 4;
    const world_point2d goal = {80 * world_one, 60 * world_one};
    issue_movement_command(issued_by_player, {}, 1, &marcher, 1, &goal);
    issue_attack_command(issued_by_player, {}, 1, &fighter, 1, &foe);
    issue_monster_order(issued_by_player, {0, order_stand_ground}, 2, all + 2);
    run_to(game_data->game_time + 20);
    issue_movement_command(issued_by_player, {movement_has_facing, 0, quarter_circle, 0}, 4, all, 0, nullptr);
    run_to(game_data->game_time + 90);
    EXPECT_EQ(monsters[marcher].waypoint_count, 1);
    EXPECT_EQ(monsters[fighter].target, foe);
    for (const int16_t guard : {2, 3}) {
        EXPECT_EQ(get_body(monsters[guard]).facing, quarter_circle) << guard;
        EXPECT_TRUE(monsters[guard].flags & monster_never_moves) << guard;
        EXPECT_EQ(monsters[guard].action, action_idle) << guard;
    }
}

TEST_F(unit_commands, stop_ends_a_pick_up)
{
    start_battle(pair());
    const int16_t unit = 0, thing = monsters[2].object;
    objects[thing].flags |= object_is_movable_flag;
    issue_pick_up_command(issued_by_player, {0, 0, thing, objects[thing].identifier}, 1, &unit);
    run_to(game_data->game_time + 20);
    EXPECT_EQ(monsters[unit].action, action_moving);
    for (const monster_order order : {order_stop, order_taunt}) {
        issue_monster_order(issued_by_player, {0, order}, 1, &unit);
        run_to(game_data->game_time + 300);
        EXPECT_EQ(monsters[unit].action, action_idle);
    }
}

TEST_F(unit_commands, a_retreat_leads_away_from_bowmen)
{
    std::vector<placed_soldier> soldiers = {{bowman, 1, 72, 60, half_circle}};
    std::vector<int16_t> squad;
    for (int16_t i = 1; i <= 12; ++i) {
        soldiers.push_back({swordsman, 0, 57 + i % 4, 58 + i / 4});
        squad.push_back(i);
    }
    start_battle(soldiers);
    issue_monster_order(issued_by_player, {0, order_retreat}, 12, squad.data());
    run_to(game_data->game_time + 200);
    for (const int16_t man : squad)
        EXPECT_LT(where_is(man).x, (soldiers[man].cell_x - 2) * world_one) << man;
}

TEST_F(unit_commands, nobody_of_a_group_is_sent_behind_a_wall)
{
    std::vector<placed_soldier> soldiers;
    std::vector<int16_t> squad;
    for (int16_t i = 0; i < 16; ++i) {
        soldiers.push_back({swordsman, 0, 40 + i % 4 * 2, 60 + i / 4 * 2});
        squad.push_back(i);
    }
    constexpr int32_t wall_x = 60;
    start_battle(soldiers, 1, [](mesh_file &mesh) {
        for (int32_t y = 20; y < 100; ++y)
            set_cell_terrain_type(mesh.cells[y * mesh.columns() + wall_x], terrain_walking_impassable);
    });
    const world_point2d goal{(wall_x - 1) * world_one, 62 * world_one};
    for (const uint16_t options : {0, +movement_takes_formation}) {
        issue_movement_command(issued_by_attack_ai, {options, formation_circle, 0, 0}, 16, squad.data(), 1, &goal);
        for (const int16_t man : squad) {
            const world_point2d place = monsters[man].waypoints[0];
            EXPECT_LT(place.x, wall_x * world_one) << man;
            EXPECT_LT(distance2d(place, goal), 6 * world_one) << man;
            for (const int16_t other : squad)
                EXPECT_TRUE(other == man || distance2d(place, monsters[other].waypoints[0]) > world_one) << man;
        }
    }
}

TEST_F(unit_commands, all_of_a_group_go_to_the_bank_that_was_pressed)
{
    std::vector<placed_soldier> soldiers;
    std::vector<int16_t> squad;
    for (int16_t i = 0; i < 16; ++i) {
        soldiers.push_back({swordsman, 0, 40 + i % 4, 60 + i / 4});
        squad.push_back(i);
    }
    constexpr int32_t river_x = 60, river_end = river_x + 5, bridge_y = 64, islet_x = river_x + 2, islet_y = 50;
    start_battle(soldiers, 1, [](mesh_file &mesh) {
        for (int32_t y = 0; y < mesh.rows(); ++y)
            for (int32_t x = river_x; x < river_end; ++x)
                if (std::abs(y - bridge_y) > 1 && !(x == islet_x && y == islet_y))
                    set_cell_terrain_type(mesh.cells[y * mesh.columns() + x], terrain_walking_impassable);
    });
    constexpr struct {
        int32_t x, y;
        bool is_far_bank;
    } cases[] = {
        {river_x + 1, 50, false}, {river_x + 1, bridge_y + 6, false}, {river_end - 2, 70, true}, {river_end + 1, 62, true}};
    for (const auto &it : cases)
        for (const uint16_t formation : {formation_long_line, formation_deep_encirclement}) {
            const world_point2d goal{it.x * world_one + 256, it.y * world_one + 256};
            issue_movement_command(
                issued_by_attack_ai, {movement_takes_formation, formation, 0, 0}, 16, squad.data(), 1, &goal);
            for (const int16_t man : squad) {
                const int32_t x = monsters[man].waypoints[0].x / world_one;
                EXPECT_TRUE(it.is_far_bank ? x >= river_end : x < river_x) << man << " of " << it.x << ", " << it.y;
            }
        }
}

TEST_F(unit_commands, a_rock_beside_the_goal_moves_only_those_who_would_stand_in_it)
{
    constexpr int32_t rock_x = 62, rock_y = 62, rock_width = 12, rock_height = 3;
    std::vector<placed_soldier> soldiers;
    std::vector<int16_t> squad;
    for (int16_t i = 0; i < 16; ++i) {
        soldiers.push_back({swordsman, 0, 40 + i % 4, 60 + i / 4});
        squad.push_back(i);
    }
    auto get_places = [&](void (*land)(mesh_file &)) {
        start_battle(soldiers, 1, land);
        const world_point2d goal{(rock_x + 1) * world_one, (rock_y - 1) * world_one};
        issue_movement_command(
            issued_by_attack_ai, {movement_takes_formation, formation_long_line, 0, 0}, 16, squad.data(), 1, &goal);
        std::vector<world_point2d> places;
        for (const int16_t man : squad)
            places.push_back(monsters[man].waypoints[0]);
        return places;
    };
    const std::vector<world_point2d> in_the_open = get_places(nullptr), beside_a_rock = get_places([](mesh_file &mesh) {
        for (int32_t cell = 0; cell < rock_width * rock_height; ++cell)
            set_cell_terrain_type(mesh.cells[(rock_y + cell / rock_width) * mesh.columns() + rock_x + cell % rock_width],
                terrain_walking_impassable);
    });
    for (const world_point2d &place : in_the_open) {
        const int32_t x = place.x / world_one - rock_x, y = place.y / world_one - rock_y;
        const bool is_in_rock = std::min(x, y) >= 0 && x < rock_width && y < rock_height;
        EXPECT_TRUE(is_in_rock ||
            std::ranges::any_of(beside_a_rock, [&](const world_point2d &other) { return distance2d(place, other) == 0; }))
            << x << ", " << y;
    }
}

TEST_F(unit_commands, a_way_back_ends_where_the_group_stood)
{
    start_battle(pair());
    const int16_t both[] = {0, 1};
    const world_point2d way[] = {{30 * 512, 60 * 512}, {30 * 512, 64 * 512}, {26 * 512, 64 * 512}, {26 * 512, 68 * 512}};
    for (const auto &[given, walked] : {std::pair<int16_t, int16_t>{1, 2}, {3, 4}, {4, 4}}) {
        issue_movement_command(issued_by_attack_ai, {movement_comes_back}, 2, both, given, way);
        for (const int16_t unit : both) {
            ASSERT_EQ(monsters[unit].waypoint_count, walked);
            EXPECT_EQ(distance2d(monsters[unit].waypoints[walked - 1], get_position(monsters[unit])), 0) << given;
        }
    }
}

TEST_F(unit_commands, reach_a_unit_in_a_fight)
{
    static constexpr int16_t unit = 0, other_enemy = 2;
    static constexpr auto give = [](monster_order order) { issue_monster_order(issued_by_player, {0, order}, 1, &unit); };
    constexpr auto nothing = [] {};
    constexpr auto move = [] {
        const world_point2d away{10 * world_one, 60 * world_one};
        issue_movement_command(issued_by_player, {}, 1, &unit, 1, &away);
    };
    constexpr auto attack = [] { issue_attack_command(issued_by_player, {}, 1, &unit, 1, &other_enemy); };
    constexpr auto attack_place = [] {
        issue_attack_location_command(issued_by_player, {0, 0, {24 * world_one, 66 * world_one, 0}}, 1, &unit);
    };
    constexpr auto moves = [] { return monsters[unit].waypoint_count == 1; };
    constexpr auto attacks = [] { return get_target(monsters[unit]) == &monsters[other_enemy]; };
    constexpr auto attacks_place = [] { return has_location_order(monsters[unit]); };
    constexpr struct {
        const char *name;
        monster_action during;
        void (*first)(), (*then)();
        bool (*is_obeyed)();
    } cases[] = {
        {"move after stop", action_attacking, [] { give(order_stop); }, move, moves},
        {"attack after guard", action_attacking, [] { give(order_stand_ground); }, attack, attacks},
        {"move during a special ability", action_attacking, [] { monsters[unit].flags |= monster_idles_after_attack; }, move,
            moves},
        {"attack after a retreat", action_turning_to_attack, move, attack, attacks},
        {"another target", action_attacking, nothing, attack, attacks},
        {"a place", action_attacking, nothing, attack_place, attacks_place},
        {"a place during an attack on all around", action_attacking,
            [] { get_monster_attack(unit, 0)->flags |= attack_is_reflexive; }, attack_place, attacks_place},
    };
    for (const auto &it : cases) {
        start_battle({{bowman, 0, 20, 60}, {swordsman, 1, 26, 60}, {swordsman, 1, 20, 80}});
        while (monsters[unit].action != it.during && game_data->game_time < 500)
            run_passes(1);
        it.first();
        run_passes(2);
        it.then();
        run_passes(20);
        EXPECT_TRUE(it.is_obeyed()) << it.name;
    }
}

TEST_F(unit_commands, attackers_share_out_their_targets)
{
    constexpr int16_t attackers[] = {0, 1, 2}, near = 3, far = 4, earlier = 5, targets[] = {far, near};
    const struct {
        uint16_t options;
        std::vector<int16_t> taken;
    } cases[] = {
        {0, {near, near, far}},
        {attack_concentrates, {near, near, near}},
        {attack_keeps_orders, {earlier, near, far}},
        {attack_keeps_orders | attack_concentrates, {earlier, near, near}},
    };
    for (const auto &it : cases) {
        start_battle({{swordsman, 0, 20, 56}, {swordsman, 0, 20, 60}, {swordsman, 0, 20, 64}, {swordsman, 1, 60, 60},
            {swordsman, 1, 70, 80}, {swordsman, 1, 100, 20}});
        set_monster_attack_target(0, 0, earlier);
        issue_attack_command(issued_by_attack_ai, {it.options}, 3, attackers, 2, targets);
        EXPECT_EQ((std::vector<int16_t>{monsters[0].target, monsters[1].target, monsters[2].target}), it.taken) << it.options;
    }
}

TEST_F(unit_commands, of_selected_units_are_logged_in_a_film_when_asked_for)
{
    start_battle(pair());
    const auto last_message = [] { return std::string(get_message_history().back().text); };
    const auto stop = [](int16_t unit) { issue_monster_order(issued_by_attack_ai, {0, order_stop}, 1, &unit); };
    const auto type = std::exchange(game_data->type, game_type_replay);
    set_unit_highlight(0, highlight_selected, true);
    toggle_monster_command_debug();
    stop(1);
    EXPECT_EQ(last_message(), "monster command debug ON\r");
    stop(0);
    EXPECT_TRUE(last_message().ends_with(" #2 #16 stop\r")) << last_message();
    toggle_monster_command_debug();
    stop(0);
    EXPECT_EQ(last_message(), "monster command debug OFF\r");
    game_data->type = type;
}

TEST_F(unit_commands, restore_the_players_groups_only_in_a_film)
{
    start_battle(pair());
    for (const auto type : {game_type_single_player, game_type_replay}) {
        raw_command group(command_selection);
        group.words({0, 3}).units(1).writer.command->player = static_cast<uint8_t>(get_local_player_index());
        game_data->type = type;
        execute_command(*group.writer.command, issued_by_player);
        game_data->type = game_type_single_player;
        recall_group(3);
        EXPECT_EQ(get_selection().contains(0), type == game_type_replay);
    }
}

TEST_F(unit_commands, nobody_enters_closed_ground_or_gets_stuck_whatever_is_ordered)
{
    std::vector<placed_soldier> army;
    for (int32_t i = 0; i < 40; ++i)
        army.push_back({i & 1 ? bowman : swordsman, 0, 40 + i % 8 * 3, 40 + i / 8 * 3});
    start_battle(army, 1, [](mesh_file &mesh) {
        random_stream dice{9};
        for (int32_t y = 3; y < mesh.rows() - 3; ++y)
            for (int32_t x = 3; x < mesh.columns() - 3; ++x)
                if (const int32_t draw = dice.draw() % 16; draw < 4 && (x % 3 != 1 || y % 3 != 1)) {
                    uint16_t &flags = mesh.cells[y * mesh.columns() + x].flags;
                    flags = static_cast<uint16_t>((flags & 0xFF00) | (draw & 1 ? 0xE0 : 0x60) | (draw & 2 ? 0x0E : 0x06));
                }
    });
    random_stream dice{4};
    for (int32_t time = 20; time < 4000; time += 4) {
        if (time % 100 == 0) {
            std::vector<int16_t> squad;
            for (int16_t i = 0; i < 40; ++i)
                if (dice.draw() & 1 && squad.size() < 30)
                    squad.push_back(i);
            const int32_t x = dice.draw();
            const world_point2d goal{x, dice.draw()};
            issue_movement_command(issued_by_player,
                {static_cast<uint16_t>(dice.draw() & 0x3F), static_cast<uint16_t>(dice.draw() % 12), 0, 0},
                static_cast<int16_t>(squad.size()), squad.data(), 1, &goal);
        }
        run_to(time);
        for (int16_t i = 0; i < 40; ++i)
            ASSERT_NE(get_impassable_neighbourhood(monsters[i].impassable_mask, {where_is(i).x, where_is(i).y}) & 3, 3)
                << i << " at " << time;
    }
    for (int16_t i = 0; i < 40; ++i) { // home again, where the ground is open
        const world_point2d home{army[i].cell_x * world_one + 256, army[i].cell_y * world_one + 256};
        issue_movement_command(issued_by_attack_ai, {}, 1, &i, 1, &home);
    }
    run_to(12000);
    for (int16_t i = 0; i < 40; ++i) {
        EXPECT_EQ(monsters[i].action, action_idle) << i;
        EXPECT_LT(distance2d(where_is(i), {army[i].cell_x * world_one, army[i].cell_y * world_one, 0}), 4 * world_one)
            << i << " is stuck at " << where_is(i).x / 512.0 << ", " << where_is(i).y / 512.0;
    }
}
