#include "bitmap_dialogs/list_control.h"
#include "bitmap_dialogs/open_dialogs.h"
#include "screens/post_game_graph.h"
#include "screens/replay_report_dialog.h"
#include "simulation/combat/projectiles.h"
#include "simulation/match/alliances.h"
#include "simulation/match/game_result.h"
#include "simulation/match/recording.h"
#include "simulation/match/world_checksum.h"
#include "simulation/units/unit_command_codes.h"
#include "simulation/world/markers.h"
#include "simulation/world/unit_definitions.h"
#include "tests/support/contest.h"
#include "tests/support/dialog_test.h"

using namespace vask;

namespace {

struct scoring : contest {
    // Soldiers 0 and 1 of team 0, and 2 and 3 of team 1, far from each other and from the flags.
    static inline const std::vector<placed_soldier> two_pairs = {
        {swordsman, 0, 10, 10}, {swordsman, 0, 10, 14}, {swordsman, 1, 110, 110}, {swordsman, 1, 110, 114}};

    static void mark(std::initializer_list<size_t> soldiers, uint16_t status)
    {
        for (size_t number : soldiers)
            soldier(number).status_flags |= status;
    }
    static void visit(size_t number, int32_t cell_x)
    {
        put_soldier(number, cell_x, 61 + static_cast<int32_t>(number));
        evaluate();
    }
    static void quit(int16_t player)
    {
        alignas(4) uint8_t buffer[64];
        execute_command(*build_player_quit_command(buffer, player), issued_by_player);
    }
    static void time_runs_out()
    {
        evaluate(12);
        end_game();
    }
    static int32_t get_score(int16_t team) { return find_team_result(team)->score; }
};

TEST_F(scoring, each_type_of_game_has_its_scores_and_its_winner)
{
    const placed_flag west = {40, 60}, east = {80, 60};
    const struct {
        std::vector<int16_t> types;
        std::vector<placed_flag> flags;
        void (*play)();
        int32_t scores[2];
        int16_t winner;
    } games[] = {
        {{0}, {}, [] { slay(2, 0), time_runs_out(); }, {0, 2}, 1},
        {{0}, {}, [] { slay(2, 0), slay(1, 3), time_runs_out(); }, {2, 2}, NONE},
        {{0}, {}, [] { slay(0, 2), quit(0), evaluate(); }, {2, 0}, 1}, // who runs away doesn't win
        {{1, 2}, {west}, [] { visit(0, 40), visit(0, 20), visit(2, 40), time_runs_out(); }, {0, 1}, 1},
        {{7, 8}, {west, east}, [] { visit(0, 40), visit(2, 80), time_runs_out(); }, {1, 1}, NONE},
        {{1, 2}, {west, east}, [] { visit(0, 40), visit(2, 80), time_runs_out(); }, {1, 1}, 1},            // who took one later
        {{1, 2, 7, 8}, {west, east}, [] { visit(0, 40), slay(2, 0), slay(2, 1), evaluate(); }, {0, 0}, 1}, // the dead hold none
        {{3, 4}, {{40, 60, NONE, 0}, {80, 60, NONE, 1}}, [] { visit(0, 40), visit(0, 20), visit(2, 80), visit(2, 40); }, {1, 2},
            1},
        {{3, 4}, {{40, 60, NONE, 0}, {80, 60, NONE, 1}}, [] { visit(2, 80), visit(0, 40), time_runs_out(); }, {1, 1}, 1},
        {{5, 6}, {{40, 60, 0}, {80, 60, 1}}, [] { visit(0, 80), evaluate(); }, {2, 0}, 0},
        {{7, 8}, {west, east}, [] { visit(2, 40), visit(2, 80); }, {0, 2}, 1},
        {{9}, {west}, [] { visit(0, 40), visit(2, 40), visit(0, 20), time_runs_out(); }, {30, 210}, 1},
        {{9}, {west}, [] { visit(0, 40), slay(2, 0), slay(2, 1), evaluate(); }, {30, 9000}, 1}, // the time left
        {{10}, {{40, 60, 0, NONE, false, 2}},
            [] {
                mark({0, 2}, monster_is_key_unit), visit(2, 40), visit(0, 40), slay(1, 2), evaluate();
            },
            {1, 0}, 0},
        {{10}, {},
            [] {
                mark({0, 1, 2}, monster_is_key_unit), slay(0, 2), slay(0, 3), evaluate();
            },
            {2, 0}, 0}, // unopposed
        {{10}, {{40, 60, 0, NONE, false, 2}},
            [] {
                mark({0}, monster_is_key_unit), assign_new_monster_identifier(find_soldier(0)); // as when he goes berserk
                visit(0, 40), slay(0, 2), slay(0, 3), evaluate();
            },
            {1, 0}, 0},
        {{13}, {}, [] { slay(2, 0), slay(2, 1), evaluate(); }, {0, 0}, 1},
    };
    for (const auto &game : games)
        for (int16_t type : game.types) {
            SCOPED_TRACE(testing::Message() << "type " << type << ", game " << &game - games);
            start_contest(type, two_pairs, game.flags, 9000);
            ASSERT_FALSE(has_ended());
            game.play();
            EXPECT_TRUE(has_ended());
            EXPECT_EQ(get_score(0), game.scores[0]);
            EXPECT_EQ(get_score(1), game.scores[1]);
            EXPECT_EQ(game_data->winning_team, game.winner);
            for (int16_t team = 0; team < 2 && type == scoring_stampede; ++team)
                EXPECT_EQ(get_postgame_graph_totals(team, graph_of_score).back(), game.scores[team]);
        }
}

TEST_F(scoring, key_units_and_targets_give_points)
{
    start_contest(scoring_body_count, two_pairs);
    game_data->net_game_type = scoring_assassination;
    mark({0, 1, 2, 3}, monster_is_key_unit);
    slay(0, 1); // his own
    slay(0, 2);
    soldier(3).status_flags &= ~monster_is_key_unit;
    soldier(0).status_flags |= monster_is_key_unit;
    evaluate(2);
    EXPECT_TRUE(teams[1].flags & team_is_out_of_the_game);
    EXPECT_TRUE(has_ended());
    EXPECT_EQ(get_score(0), 0);

    for (const int16_t points : {1, 2}) { // those of a destroyed team count; with as many, the living win
        start_contest(scoring_body_count, two_pairs);
        game_data->net_game_type = scoring_assassination;
        mark({0, 2}, monster_is_key_unit);
        teams[0].points = points;
        slay(2, 0), evaluate(2);
        EXPECT_EQ(game_data->winning_team, points == 1);
    }

    start_contest(scoring_body_count, two_pairs);
    game_data->net_game_type = scoring_hunting;
    mark({1}, monster_is_target);
    evaluate();
    EXPECT_FALSE(has_ended());
    slay(2, 1);
    evaluate();
    EXPECT_EQ(get_score(1), 1);
    EXPECT_EQ(game_data->winning_team, 1);

    start_contest(scoring_body_count, two_pairs);
    game_data->net_game_type = scoring_hunting;
    mark({0, 1}, monster_is_target);
    slay(0, 2), slay(0, 3), evaluate();
    EXPECT_EQ(get_score(0), 2) << "the last team gets what is left to hunt";
}

TEST_F(scoring, what_has_no_vitality_is_worth_nothing)
{
    start_contest(scoring_body_count, two_pairs);
    object_definitions.get_for_change(get_definition_of(soldier(2))->object_definition)->vitality = 0;
    slay(0, 2), evaluate();
    EXPECT_EQ(find_team_result(0)->kills, 1);
    EXPECT_EQ(find_team_result(0)->damage_score, 0);
}

TEST_F(scoring, a_contested_flag_means_sudden_death_until_it_was_held_long)
{
    start_contest(scoring_last_man_on_the_hill, two_pairs, {{40, 60}}, 9000);
    visit(0, 40), visit(2, 40);
    EXPECT_EQ(flags[0].holder, NONE);
    time_runs_out();
    EXPECT_EQ(game_data->phase, phase_sudden_death);
    visit(0, 20), evaluate(11), end_game();
    EXPECT_FALSE(has_ended());
    evaluate(), end_game();
    EXPECT_EQ(game_data->winning_team, 1);
}

TEST_F(scoring, nobody_has_friends_in_sudden_death)
{
    start_contest(scoring_last_man_on_the_hill, two_pairs, {{40, 60}}, 9000);
    game_data->options |= option_alliances;
    const auto ally = [] {
        set_team_alliance(0, 1, true);
        return teams_are_allied(0, 1);
    };
    visit(0, 40), visit(2, 40);
    EXPECT_TRUE(ally());
    end_game();
    ASSERT_EQ(game_data->phase, phase_sudden_death);
    EXPECT_FALSE(teams_are_allied(0, 1));
    EXPECT_FALSE(ally()) << "the battle would never end";
}

TEST_F(scoring, a_flag_is_taken_inside_its_radius_and_may_return_to_its_last_holder)
{
    start_contest(scoring_capture_the_flag, two_pairs, {{40, 60, 0}, {80, 60, 1}, {60, 90, 0}});
    const world_point3d at = objects[flags[0].object].location;
    const int16_t holder = flags[0].holder, stranger = soldier(holder ? 0 : 2).object,
                  friendly = soldier(holder ? 2 : 0).object;
    put(stranger, at.x + 2560, at.y), evaluate();
    EXPECT_EQ(flags[0].holder, holder);
    put(stranger, at.x + 2559, at.y), put(friendly, at.x, at.y), evaluate();
    EXPECT_EQ(flags[0].holder, NONE);
    put(stranger, 5000, 5000), put(friendly, 9000, 5000), evaluate();
    EXPECT_EQ(flags[0].holder, holder);
}

TEST_F(scoring, numbers_and_teams_that_do_not_exist_make_no_flag)
{
    start_contest(scoring_flag_rally, two_pairs,
        {{40, 60, NONE, 16}, {42, 60, NONE, -2}, {44, 60, 7, 0}, {46, 60, -5, 0}, {48, 60, 1, 15}});
    EXPECT_EQ(flags.active_count, 1);
    game_setup setup = *get_game_setup();
    EXPECT_TRUE(game_setup_is_valid(setup));
    setup.net_game_type = number_of_scoring_types;
    EXPECT_FALSE(game_setup_is_valid(setup));
}

TEST_F(scoring, a_ball_where_nobody_can_walk_is_back_and_without_a_goal_the_last_team_wins)
{
    start_contest(scoring_stampede, two_pairs, {{40, 60, NONE, NONE, true}});
    set_cell_terrain_type(*get_mesh_cell(60, 60), terrain_walking_impassable);
    put(flags[0].object, 60 * 512 + 256, 60 * 512 + 256);
    evaluate();
    EXPECT_EQ(objects[flags[0].object].location.x >> 9, 40);

    eliminate_team(0);
    evaluate(2);
    EXPECT_TRUE(has_ended());
    EXPECT_EQ(game_data->winning_team, 1);
    EXPECT_GT(find_player_result(0)->units_lost, 0) << "they fell with their team";
}

TEST_F(scoring, a_fight_over_a_flag_puts_off_the_end_only_if_it_can_change_who_wins)
{
    start_contest(scoring_flag_rally, two_pairs, {{40, 60, NONE, 0}, {60, 60, NONE, 1}, {80, 60, NONE, 2}});
    const auto fight_over_a_flag = [](int16_t lead) {
        teams[0].captured_count = lead;
        const world_point3d at = objects[flags[2].object].location;
        put(soldier(0).object, at.x, at.y), put(soldier(2).object, at.x + 100, at.y), evaluate();
        return (game_data->flags & game_scores_are_tied) != 0;
    };
    EXPECT_TRUE(fight_over_a_flag(0));
    EXPECT_FALSE(fight_over_a_flag(2));
}

TEST_F(scoring, a_ball_over_the_line_scores_once_and_is_back)
{
    for (bool is_in_flight : {false, true}) {
        start_contest(scoring_stampede, two_pairs, {{40, 60, NONE, NONE, true}});
        const world_point2d line[] = {{50 * 512, 0}, {50 * 512, 100 * 512}};
        set_team_goal_rectangle(1, 2, line);
        visit(0, 39);
        const int16_t ball = flags[0].object;
        if (is_in_flight) {
            ASSERT_TRUE(push_movable_flag(find_soldier(0), ball, 40));
            ASSERT_EQ(objects[ball].owner_kind, owner_projectile);
        }
        put(ball, 52 * 512, 60 * 512);
        evaluate(3);
        EXPECT_EQ(get_score(0), 1);
        ASSERT_EQ(flags.active_count, 1);
        EXPECT_EQ(objects[flags[0].object].location.x >> 9, 40);
        run_passes(60);
        EXPECT_FALSE(objects.get(ball));
        EXPECT_EQ(projectiles.active_count, 0);
    }
}

TEST_F(scoring, a_ball_comes_back_when_it_is_destroyed_or_touched)
{
    constexpr uint32_t returns_when_touched = 0x2;
    for (const uint32_t marker_flags : {0u, returns_when_touched}) {
        start_contest(scoring_captures, two_pairs, {{40, 60, NONE, NONE, true, marker_flags}, {80, 60}});
        if (marker_flags)
            visit(0, 40), visit(0, 20);
        else
            delete_object(flags[0].object), evaluate();
        ASSERT_EQ(flags.active_count, 2);
        EXPECT_TRUE(objects.get(flags[0].object));
        visit(2, 80), visit(3, 40);
        EXPECT_EQ(game_data->winning_team, 1) << "it holds all that there are";
    }
}

TEST_F(scoring, a_ball_can_be_kicked_after_a_blow_that_did_not_move_it)
{
    for (const uint16_t damage_flags : {uint16_t{0}, uint16_t{damage_is_instantaneous}}) {
        start_contest(scoring_last_man_on_the_hill, two_pairs, {{16, 10, NONE, NONE, true}});
        const int16_t runner = find_soldier(0), ball = flags[0].object;
        const world_point3d start = objects[ball].location;
        damage_context blow{.centre = start};
        damage_movable_flag({.type = damage_explosion, .flags = damage_flags}, blow, 0);
        issue_pick_up_command(issued_by_player, {0, 0, ball, objects[ball].identifier}, 1, &runner);
        run_to(300);
        EXPECT_NE(objects[ball].location.x, start.x) << damage_flags;
    }
}

TEST_F(scoring, who_comes_late_belongs_to_the_heir_of_a_captain_who_has_left)
{
    start_contest(scoring_body_count, two_pairs, {}, 9000, [](game_setup &setup) {
        setup.players[0].captain_identifier = setup.players[2].captain_identifier = setup.players[0].identifier;
        setup.players[2].is_computer_controlled = false;
        setup.player_count = 3;
    });
    const int16_t pair = players[0].team, heir = players[1].team == pair ? 1 : 2;
    const auto replace_soldier = [&] { // the first of the pair's
        marker_data &marker = *std::ranges::find_if(get_marker_list(), [&](const marker_data &it) {
            return it.type == marker_unit && get_marker_palette_entry(marker_unit, it.palette_index)->team == pair;
        });
        if (monsters.get(marker.instance, marker.instance_identifier))
            delete_monster(marker.instance, false);
        return new_monster(&marker);
    };
    quit(0);
    const monster &newcomer = monsters[replace_soldier()];
    EXPECT_EQ(newcomer.player, heir);
    EXPECT_EQ(unit_definitions.get(newcomer.unit_definition)->player, heir);
    quit(heir);
    EXPECT_EQ(replace_soldier(), NONE) << "nobody comes for a team that is gone";
}

TEST_F(scoring, a_film_ends_as_its_game_did_and_shows_its_report_once)
{
    constexpr int16_t close = 1, table = 2, graph = 3, series = 6, damage = 9;
    constexpr rectangle place = {0, 0, 100, 200};
    make_tag("bina"_tag, "pocr"_tag, "report",
        dialog_test::encode_layout({{"butt"_tag, close, place}, {"cstt"_tag, table, place}, {"cgrf"_tag, graph, place},
            {"butt"_tag, series, place}, {"butt"_tag, damage, place}}));
    for (bool is_ball : {false, true}) {
        start_contest(
            is_ball ? scoring_steal_the_bacon : scoring_last_man_on_the_hill, two_pairs, {{16, 10, NONE, NONE, is_ball}}, 500);
        const int16_t runner = find_soldier(0);
        const world_point2d goal = {16 * 512 + 256, 10 * 512 + 256};
        const pick_up_payload kick = {0, 0, flags[0].object, objects[flags[0].object].identifier};
        if (is_ball)
            issue_pick_up_command(issued_by_player, kick, 1, &runner);
        else
            issue_movement_command(issued_by_player, {}, 1, &runner, 1, &goal);
        run_to(501);
        ASSERT_EQ(game_data->winning_team, 0);
        EXPECT_EQ(objects[flags[0].object].location.x != 16 * 512 + 256, is_ball);
        const uint32_t played = checksum_world();
        run_to(540);
        quit_game(), run_passes(1);

        ASSERT_TRUE(open_recording_for_playback(find_last_recording(), *get_game_setup()));
        set_next_game_state(game_state_playing), run_state_transitions();
        run_to(501);
        EXPECT_EQ(game_data->winning_team, 0);
        EXPECT_EQ(checksum_world(), played);
        run_passes(10);
        ASSERT_TRUE(replay_report_dialog_is_open());
        dialog *report = open_dialogs.dialogs.back().get();
        EXPECT_EQ(list_control_get_row_count(report, table), 2);
        EXPECT_FALSE(dialog_item_enabled(report, series)) << "a film is no series";
        hit_dialog_item(report, nullptr, damage), run_passes(12);
        EXPECT_TRUE(dialog_item_visible(report, graph) && !dialog_item_visible(report, table));
        EXPECT_EQ(postgame_graph_get_mode(report, graph), graph_of_damage);
        EXPECT_EQ(game_data->game_time, 501);
        hit_dialog_item(report, nullptr, close);
        run_to(520);
        EXPECT_FALSE(replay_report_dialog_is_open());
    }
}

TEST_F(scoring, the_history_of_a_long_game_loses_nothing)
{
    start_contest(scoring_body_count, two_pairs);
    for (int32_t hit = 0; hit < 400; ++hit)
        record_damage_statistics(soldier(0).unit_definition, soldier(2).unit_definition, 512, false, false, false, 1);
    const auto pass = [](int32_t ticks) {
        while (ticks--)
            update_statistics();
    };
    pass(20 * 301 - 2);
    EXPECT_EQ(get_statistics_history().samples.size(), 20u);
    pass(1);
    EXPECT_EQ(get_statistics_history().samples.size(), 11u);
    EXPECT_EQ(get_statistics_history().ticks_per_sample, 600);
    pass(4 * 108000);
    EXPECT_EQ(get_statistics_history().ticks_per_sample, 38400);
    EXPECT_EQ(get_postgame_graph_totals(0, graph_of_damage).back(), 400 * 256);
    EXPECT_EQ(get_postgame_graph_totals(1, graph_of_damage).back(), 0);
}

TEST_F(scoring, a_series_adds_up_and_each_game_has_a_result)
{
    start_contest(scoring_body_count, two_pairs, {}, 9000);
    slay(0, 2), time_runs_out(), evaluate(2);
    const game_result &result = get_metaserver_game_result();
    EXPECT_EQ(result.version, 258u);
    EXPECT_EQ(result.teams[1].place, 1);
    EXPECT_EQ(result.players[0].kills, 1u);
    EXPECT_EQ(result.players[0].damage, 1u);
    EXPECT_EQ(result.players[1].units_lost, 1u);

    get_game_setup()->options |= option_series_goes_on;
    get_game_setup()->players[1].identifier = 77; // a newcomer
    set_next_game_state(game_state_playing), run_state_transitions();
    slay(2, 0), time_runs_out(), evaluate(2);
    const auto standings = get_post_game_player_records();
    ASSERT_EQ(standings.size(), 2u);
    EXPECT_EQ(standings[0].points, 65536u + 32768);
    EXPECT_EQ(standings[0].places[1], 1);
    EXPECT_EQ(standings[1].points, 65536u);
    EXPECT_EQ(standings[1].units_lost, 0u);
}

} // namespace
