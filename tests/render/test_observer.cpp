#include "interface/status_bar.h"
#include "render/auto_camera.h"
#include "render/observer.h"
#include "render/picking.h"
#include "shell/vask.h"
#include "simulation/match/recording.h"
#include "simulation/presentation.h"
#include "tests/support/played_battle.h"

#include <cstdlib>

using namespace vask;

namespace {

constexpr int32_t map_middle = 64 * world_one;

struct observer : played_battle {
    observer()
    {
        start_battle({{swordsman, 0, 76, 60}, {swordsman, 0, 80, 66}});
        set_observer_location({map_middle, map_middle, 0});
        set_status_bar_visible(false); // the view begins in the screen's corner
        wait(2);
    }
    static void TearDownTestSuite() // other tests here draw without a game, and without its messages
    {
        dispose_vask_map();
    }
    static observer_camera &camera() { return *get_observer_state(); }

    // The automatic camera alone runs: the units keep their places and the actions that they are given.
    void start_watching()
    {
        start_battle({{swordsman, 0, 40, 60}, {swordsman, 0, 48, 60}, {swordsman, 0, 60, 60}, {swordsman, 0, 64, 60},
            {swordsman, 0, 68, 60}, {swordsman, 0, 72, 60}, {swordsman, 0, 76, 60}});
        wait(2);
        set_camera_mode(camera_is_automatic);
    }
    static void offer(int16_t unit, monster_action action)
    {
        monsters[unit].action = action;
        auto_camera_consider_object(monsters[unit].object);
    }
    static void run(int32_t frames)
    {
        for (int32_t i = 0; i < frames; ++i) {
            update_auto_camera();
            update_auto_camera_frame();
        }
    }
    static bool looks_at(int16_t unit)
    {
        const object &it = get_body(monsters[unit]);
        const int32_t down = -get_last_view_pitch();
        world_point3d seen = camera().position;
        translate_point2d(seen, (seen.z - it.location.z - it.highest) * cosine_of(down) / sine_of(down), camera().facing);
        return distance2d(seen, it.location) < 16;
    }
};

TEST_F(observer, speeds_up_to_the_limit_and_brakes)
{
    const struct {
        const char *what;
        action_flag key;
        int32_t observer_camera::*speed;
        int32_t limit;
    } cases[] = {
        {"forward", action_move_forward, &observer_camera::forward_speed, 42},
        {"backward", action_move_backward, &observer_camera::forward_speed, -42},
        {"turn", action_turn_left, &observer_camera::turning_speed, 68},
        {"orbit", action_orbit_left, &observer_camera::orbit_speed, -546},
    };
    for (const auto &it : cases) {
        hold(it.key);
        wait(40);
        EXPECT_EQ(camera().*it.speed, it.limit) << it.what;
        release(it.key);
        wait(40);
        EXPECT_EQ(camera().*it.speed, 0) << it.what;
    }
    hold(action_zoom_out);
    wait(40);
    EXPECT_EQ(camera().zoom, -maximum_observer_zoom);
    EXPECT_EQ(camera().zoom_speed, 0);
}

TEST_F(observer, stays_on_the_map_whichever_way_it_faces)
{
    for (int32_t facing = 0; facing < full_circle; facing += 8192) {
        set_observer_location({map_middle, map_middle, static_cast<angle>(facing)}, maximum_observer_zoom);
        hold(action_move_forward);
        hold(action_slide_left);
        set_drawing_enabled(false);
        wait(1200);
        held = 0;
        set_drawing_enabled(true);
        wait(1);
        const view_data &view = *get_current_view();
        EXPECT_TRUE(point_is_on_mesh(view.camera.x, view.camera.y)) << facing;
        EXPECT_TRUE(point_is_on_mesh(camera().position.x, camera().position.y)) << facing;
    }
}

TEST_F(observer, shows_a_place_in_the_middle)
{
    for (const world_point2d place :
        {world_point2d{map_middle, map_middle}, {80 * world_one, 40 * world_one}, {8 * world_one, 100 * world_one}}) {
        place_observer_within_bounds({place.x, place.y, 9000});
        wait(1);
        aim({place.x, place.y, 0});
        const view_data &view = *get_current_view();
        EXPECT_LT(std::abs(mouse.x - view.width / 2), view.width / 8);
        EXPECT_LT(std::abs(mouse.y - view.height / 2), view.height / 4);
    }
}

TEST_F(observer, tells_the_view_how_far_the_world_has_run)
{
    game_data->ticks_run = 4;
    for (const int32_t world_ticks : {4, 0}) {
        view_data view;
        build_observer_view(view, 1);
        EXPECT_EQ(view.ticks_advanced, 1);
        EXPECT_EQ(view.world_ticks, world_ticks);
    }
}

TEST_F(observer, keeps_a_point_in_view)
{
    EXPECT_FALSE(keep_point_in_view({map_middle + 12288, map_middle, 0}));
    for (const world_point3d point : {world_point3d{map_middle + 12289, map_middle, 0}, {map_middle, map_middle + 900, 0}}) {
        EXPECT_TRUE(keep_point_in_view(point));
        world_point3d focus = camera().position;
        translate_point2d(focus, 8000, camera().facing);
        EXPECT_LT(distance2d(focus, point), 300);
    }
}

TEST_F(observer, is_steered_the_short_way)
{
    const struct {
        angle facing, wanted;
        bool turns_left, turns_right;
    } cases[] = {{100, 65000, false, true}, {65000, 100, true, false}, {100, 1124, false, false}, {100, 1125, true, false},
        {9000, 100, false, true}};
    for (const auto &it : cases) {
        camera().facing = it.facing;
        input_sample keys{};
        turn_observer_toward(keys, it.wanted);
        EXPECT_EQ(test_action_flag(keys, action_turn_left), it.turns_left) << it.wanted;
        EXPECT_EQ(test_action_flag(keys, action_turn_right), it.turns_right) << it.wanted;
    }
}

TEST_F(observer, is_steered_to_a_viewing_distance)
{
    const world_point3d point = {map_middle - 9000, map_middle + 9000, 0};
    for (int32_t tick = 0; tick < 900; ++tick) {
        input_sample keys{};
        steer_observer_toward(keys, point);
        sample(keys.flags[0]);
        set_drawing_enabled(false);
    }
    EXPECT_NEAR(distance2d(camera().position, point), 5120, 512);
    EXPECT_TRUE(observer_facing_near(get_direction(camera().position, point)));
    EXPECT_FALSE(observer_near_point(point));
}

// It rises before it comes to a peak, as over a blanket.
TEST_F(observer, follows_the_land_where_the_map_says_so)
{
    start_battle({{swordsman, 0, 76, 60}}, 1, [](mesh_file &mesh) {
        mesh.header.flags |= map_has_terrain_following_camera;
        mesh.cells[64 * mesh.columns() + 64].height = 2000;
    });
    const auto get_height = [](int32_t before_peak) {
        set_observer_location({map_middle - observer_focus_distance - before_peak, map_middle, 0});
        view_data view;
        build_observer_view(view, 0);
        return view.camera.z - observer_height;
    };
    for (const auto &[before_peak, height] : {std::pair{0, 2000}, {256, 1969}, {4 * world_one, 1213}, {7 * world_one, 0}})
        EXPECT_NEAR(get_height(before_peak), height, 1) << before_peak;
}

TEST_F(observer, begins_a_film_where_there_are_players)
{
    start_battle({{swordsman, 1, 80, 60}}, 1, [](mesh_file &mesh) {
        for (const int16_t team : {0, 1}) {
            mesh.palette.push_back({.type = marker_observer, .team = team});
            mesh.markers.push_back({.type = marker_observer, .palette_index = team, .location = {(40 + team) * 512, 4096, 0}});
        }
    });
    restart_map();
    game_setup &setup = *get_game_setup();
    setup.game_type = game_type_network;
    setup.options &= ~option_campaign;
    setup.player_count = 1;
    setup.players[0].requested_team = 1;
    prepare_playback_setup(setup);
    run_passes(1);
    EXPECT_EQ(get_observer_location().x, 41 * 512);
}

TEST_F(observer, a_shake_ends)
{
    const world_point3d still = get_current_view()->camera;
    const auto get_offset = [&] {
        const world_point3d &now = get_current_view()->camera;
        return std::abs(now.x - still.x) + std::abs(now.y - still.y) + std::abs(now.z - still.z);
    };
    for (int32_t duration : {0, 1, 30}) { // the shortest ones have no middle
        shake_observer(shake_swells, NONE, duration);
        wait(15);
        EXPECT_EQ(get_offset() > 0, duration == 30);
        wait(20);
        EXPECT_EQ(get_offset(), 0);
    }
}

TEST_F(observer, keeps_to_explored_ground_where_the_map_says_so)
{
    for (const bool is_limited : {false, true}) {
        start_battle({{swordsman, 0, 30, 64}}, 1,
            is_limited ? +[](mesh_file &mesh) { mesh.header.flags |= map_has_limited_visibility; } : nullptr);
        set_drawing_enabled(false);
        wait(60); // he looks around
        set_observer_location({20 * world_one, map_middle + 12 * world_one, 0});
        for (const int32_t turn : {0, 15}) { // at the edge, until nothing explored is in view
            hold(action_turn_left);
            wait(turn);
            release(action_turn_left);
            hold(action_move_forward);
            wait(600);
            release(action_move_forward);
            EXPECT_GT(camera().position.x, 30 * world_one);
            EXPECT_EQ(camera().position.x < 56 * world_one, is_limited);
        }
    }
}

TEST_F(observer, finds_back_from_the_dark_between_two_men)
{
    start_battle({{swordsman, 0, 20, 64}, {swordsman, 0, 108, 64}, {swordsman, 1, 39, 64}}, 1,
        [](mesh_file &mesh) { mesh.header.flags |= map_has_limited_visibility; });
    monsters[2].team = 0; // a friend whose sight doesn't count, as a deer's
    monsters[2].status_flags |= monster_gives_no_visibility;
    set_drawing_enabled(false);
    wait(60);
    set_observer_location({50 * world_one, map_middle, 0}); // as a script's flight may leave it
    hold(action_move_backward);
    wait(300);
    release(action_move_backward);
    EXPECT_LT(camera().position.x, 34 * world_one);
}

TEST_F(observer, takes_any_place_and_any_shake_that_a_file_names)
{
    for (const int32_t far : {INT32_MIN, INT32_MAX}) {
        set_observer_location({far, far, 8192}, far);
        shake_observer(shake_fades, far, INT32_MAX);
        view_data view;
        build_observer_view(view, 0);
        EXPECT_TRUE(point_is_on_mesh(camera().position.x, camera().position.y));
        EXPECT_LT(std::abs(view.camera.z), 65536);
    }
}

// Picking is the inverse of drawing.
TEST_F(observer, what_is_drawn_is_found_under_the_mouse)
{
    for (int32_t facing : {0, 12000, 40000}) {
        place_observer_within_bounds({78 * world_one, 63 * world_one, static_cast<angle>(facing)});
        wait(1);
        const view_data &view = *get_current_view();
        for (int32_t x = 10; x < view.width; x += 60)
            for (int32_t y = 10; y < view.height; y += 60) {
                const point2d pressed = {static_cast<int16_t>(x), static_cast<int16_t>(y)};
                pick_query query;
                start_pick_at_point(query, pressed, pick_ground_point);
                ASSERT_EQ(pick_next_object(query), picked_ground_point);
                aim({query.ground_point.x, query.ground_point.y, 0});
                EXPECT_LE(std::max(std::abs(mouse.x - x), std::abs(mouse.y - y)), 1) << x << ", " << y << " facing " << facing;
            }
        for (int16_t unit : {0, 1}) {
            aim(body(unit));
            pick_query query;
            start_pick_at_point(query, mouse, pick_objects | pick_ground_point);
            ASSERT_EQ(pick_next_object(query), picked_object);
            EXPECT_EQ(query.object, monsters[unit].object);
            EXPECT_FALSE(query.is_near_miss);
        }
    }
    pick_query query;
    start_pick_in_rect(query, {100, 100, 200, 90}, pick_objects | pick_ground_point);
    EXPECT_EQ(pick_next_object(query), picked_nothing);
}

TEST_F(observer, follows_the_most_interesting_unit_by_itself)
{
    const auto distance_to = [](int16_t unit) {
        const observer_location location = get_observer_location();
        const world_point3d &there = get_body(monsters[unit]).location;
        return distance2d({location.x, location.y}, world_point2d{there.x, there.y});
    };
    set_camera_mode(camera_is_automatic);
    offer(0, action_holding);
    offer(1, action_turning_to_attack);
    run(40);
    wait(1);
    const view_data &view = *get_current_view();
    aim(body(1));
    EXPECT_LT(std::abs(mouse.x - view.width / 2), view.width / 8);
    EXPECT_GT(distance_to(1), 2000);

    delete_monster(1, false);
    wait(40);
    aim(body(0));
    EXPECT_LT(std::abs(mouse.x - view.width / 2), view.width / 8);
    set_camera_mode(0);
}

TEST_F(observer, has_a_unit_on_a_hill_in_the_middle_too)
{
    start_battle({{swordsman, 0, 60, 60}}, 1, [](mesh_file &mesh) {
        mesh.header.flags |= map_has_terrain_following_camera;
        for (mesh_cell &cell : mesh.cells)
            cell.height = 2000;
    });
    get_body(monsters[0]).location.z = 2000;
    set_camera_mode(camera_is_automatic);
    offer(0, action_holding);
    run(1);
    wait(2);
    aim(body(0));
    const int32_t height = get_current_view()->height;
    EXPECT_LT(std::abs(mouse.y - height / 2), height / 4);
    set_camera_mode(0);
}

TEST_F(observer, glides_to_a_near_subject_and_jumps_to_a_far_one)
{
    start_watching();
    offer(0, action_holding);
    run(1);
    EXPECT_TRUE(looks_at(0));
    offer(1, action_turning_to_attack);
    run(29);
    EXPECT_FALSE(looks_at(1));
    run(2);
    EXPECT_TRUE(looks_at(1));
    offer(2, action_attacking);
    run(1);
    EXPECT_TRUE(looks_at(2));
}

TEST_F(observer, gives_the_dullest_of_five_places_to_something_better)
{
    start_watching();
    for (int16_t unit = 0; unit <= 6; ++unit)
        offer(unit, unit == 1 || unit == 6 ? action_holding : action_turning_to_attack); // the last comes too late
    for (const int16_t forgotten : {1, 6})
        monsters[forgotten].action = action_attacking;
    run(1);
    EXPECT_FALSE(looks_at(1) || looks_at(6));
    monsters[5].action = action_attacking;
    run(31);
    EXPECT_TRUE(looks_at(5));
}

TEST_F(observer, stays_with_its_subject_for_some_seconds)
{
    start_watching();
    offer(3, action_attacking);
    run(1);
    offer(3, action_idle);
    offer(0, action_attacking);
    for (const int16_t unit : {1, 2, 5, 6}) // more than there are places
        offer(unit, action_holding);
    run(110);
    EXPECT_TRUE(looks_at(3));
    run(140);
    EXPECT_TRUE(looks_at(0));
}

TEST_F(observer, does_not_give_up_its_only_subject_for_idle_units)
{
    start_watching();
    offer(0, action_holding);
    offer(1, action_idle);
    run(300);
    get_body(monsters[0]).location.x += 100;
    run(1);
    EXPECT_TRUE(looks_at(0));
}

} // namespace
