#include "hardware/screen.h"
#include "interface/game_view.h"
#include "interface/overhead_map.h"
#include "interface/overhead_map_picture.h"
#include "interface/selected_units.h"
#include "simulation/match/alliances.h"
#include "simulation/match/commands.h"
#include "simulation/match/recording.h"
#include "simulation/presentation.h"
#include "simulation/units/monster_visibility.h"
#include "tests/support/contest.h"
#include "tests/support/played_battle.h"

#include <cstdlib>

using namespace vask;

namespace {

constexpr tag picture_tag = "over"_tag, large_picture_tag = "larg"_tag;
constexpr int16_t picture_size = 128; // a cell a pixel
constexpr int16_t margin = 5;

// A picture that needs all of its 256 greys.
void make_overhead_picture(tag code, int16_t size)
{
    collection_contents contents;
    color_table greys{.color_count = 256};
    for (int32_t i = 0; i < 256; ++i)
        greys.colors[i] = {static_cast<uint16_t>(i * 257), static_cast<uint16_t>(i * 257), static_cast<uint16_t>(i * 257), 0};
    contents.color_tables.push_back(greys);
    owned_bitmap picture = new_bitmap(size, size, size, pixel_format_8_bit);
    for (int32_t i = 0; i < size * size; ++i)
        picture.pixels[i] = static_cast<uint8_t>(1 + i % 255);
    const int16_t bitmap = add_collection_bitmap(contents, "overhead", std::move(picture));
    const int16_t instance = add_bitmap_instance(contents, bitmap, 0, 0);
    sequence_header header;
    header.view_count = header.frame_count = 1;
    add_collection_sequence(contents, "overhead", header, {&instance, 1});
    make_collection_tag(code, contents);
}

struct overhead_map : played_battle {
    overhead_map()
    {
        static bool has_picture = false;
        if (!has_picture) {
            make_overhead_picture(picture_tag, picture_size);
            make_overhead_picture(large_picture_tag, 2 * picture_size);
        }
        has_picture = true;
    }
    void start(bool shows_explored_only)
    {
        static bool is_limited;
        is_limited = shows_explored_only;
        start_battle({{swordsman, 0, 30, 40}, {swordsman, 0, 100, 90}}, 1, [](mesh_file &mesh) {
            mesh.header.overhead_map_collection_tag = picture_tag;
            if (is_limited)
                mesh.header.flags |= map_has_limited_visibility | map_has_large_overhead_map;
        });
        wait(2);
        show_overhead_map(true);
        wait(20);
    }
    // The screen's pixel that shows a cell; x grows to the left.
    void aim_at_cell(int32_t x, int32_t y)
    {
        rectangle area;
        get_game_view_rectangle(area);
        mouse = {static_cast<int16_t>(area.right - margin - 1 - x), static_cast<int16_t>(area.top + margin + y)};
    }
    static bool shows(int32_t x, int32_t y, uint16_t pixel)
    {
        const owned_bitmap destination = new_bitmap(2, 2, 0, pixel_format_565);
        const auto *shading = static_cast<const uint16_t *>(get_overhead_shading(overhead_shows_sides, destination));
        return shading[get_bitmap_row(get_overhead_picture(), y)[x]] == pixel;
    }
    static constexpr uint16_t red = 0xF800, green = 0x07E0, yellow = 0xFFE0, blue = 0x001F;
    static bool shows_soldier(size_t number, uint16_t color)
    {
        const point2d dot = get_overhead_point(get_position(contest::soldier(number)));
        return shows(dot.x - 1, dot.y, color);
    }
    // The second is the enemy's.
    static void start_contest_of_two(void (*prepare)(game_setup &setup))
    {
        contest::start_contest(scoring_body_count, {{swordsman, 0, 30, 40}, {swordsman, 1, 100, 90}}, {}, 0, prepare);
        const_cast<mesh_header *>(get_mesh_header())->overhead_map_collection = load_collection(picture_tag);
        ASSERT_TRUE(prepare_overhead_picture());
    }

    static int32_t get_distance_to_view(int32_t cell_x, int32_t cell_y) // of its middle
    {
        const observer_location camera = get_observer_location();
        world_point2d middle = {camera.x, camera.y};
        translate_point2d(middle, observer_focus_distance, camera.facing);
        return distance2d(middle, {cell_x * world_one, cell_y * world_one});
    }
};

TEST_F(overhead_map, takes_the_camera_where_it_is_clicked)
{
    for (const bool is_high_resolution : {true, false}) {
        start(false);
        if (!is_high_resolution)
            screen.flags &= ~screen_high_resolution;
        wait(2);
        for (const point2d cell : {point2d{100, 90}, {30, 40}, {64, 20}}) {
            aim_at_cell(cell.x, cell.y);
            click();
            EXPECT_LT(get_distance_to_view(cell.x, cell.y), 3 * world_one)
                << cell.x << ", " << cell.y << (is_high_resolution ? "" : " at low resolution");
        }
        screen.flags |= screen_high_resolution;
    }
}

TEST_F(overhead_map, sends_the_selection_where_the_right_button_is_pressed)
{
    start(false);
    select_alone(0);
    aim_at_cell(50, 70);
    press_key(action_right_button);
    wait(8);
    ASSERT_EQ(monsters[0].waypoint_count, 1);
    EXPECT_LT(distance2d(monsters[0].waypoints[0], {50 * world_one, 70 * world_one}), 2 * world_one);
    EXPECT_GT(get_distance_to_view(50, 70), 10 * world_one) << "the camera stays";

    hold(action_left_button);
    sample();
    press_key(action_order_stop);
    release(action_left_button);
    wait(8);
    EXPECT_EQ(monsters[0].waypoint_count, 0) << "keys count while the camera is taken";
}

TEST_F(overhead_map, hides_the_ground_behind_it_while_the_player_may_not_move_the_camera)
{
    start(false);
    select_alone(0);
    set_camera_mode(camera_is_automatic);
    const observer_location before = get_observer_location();
    aim_at_cell(50, 70);
    click();
    wait(8);
    EXPECT_EQ(monsters[0].waypoint_count, 0);
    EXPECT_EQ(get_observer_location().x, before.x);
}

TEST_F(overhead_map, shows_flags_in_the_colors_of_their_holders_and_lets_them_blink)
{
    contest::start_contest(scoring_territories, {{swordsman, 0, 10, 10}, {swordsman, 1, 110, 110}},
        {{40, 40, 0}, {60, 60, 1}, {80, 80}, {100, 40, NONE, NONE, true}});
    const_cast<mesh_header *>(get_mesh_header())->overhead_map_collection = load_collection(picture_tag);
    ASSERT_TRUE(prepare_overhead_picture());
    const struct {
        int32_t cell_x, cell_y;
        uint16_t color;
        bool is_cross; // else a ring
    } symbols[] = {{40, 40, get_local_team_index() == 0 ? green : red}, {60, 60, get_local_team_index() == 0 ? red : green},
        {80, 80, yellow}, {100, 40, yellow, true}};
    for (const bool blinks : {false, true}) {
        compose_overhead_picture({.blinks = blinks});
        for (const auto &it : symbols) {
            const point2d at = get_overhead_point({it.cell_x * world_one + 256, it.cell_y * world_one + 256});
            EXPECT_EQ(shows(at.x - 5, at.y - 3, it.color), !blinks) << it.cell_x;
            EXPECT_EQ(shows(at.x - 3, at.y - 1, it.color), blinks != it.is_cross) << it.cell_x;
        }
    }
}

TEST_F(overhead_map, does_not_answer_for_unexplored_ground)
{
    start(true);
    ASSERT_FALSE(get_permanent_cell_visibility(110, 20));
    aim_at_cell(100, 90); // a soldier stands there
    click();
    EXPECT_LT(get_distance_to_view(100, 90), 4 * world_one);
    aim_at_cell(110, 20);
    click();
    EXPECT_LT(get_distance_to_view(100, 90), 4 * world_one);
}

TEST_F(overhead_map, keeps_a_long_drawing_of_somebody_else)
{
    start(false);
    std::vector<drawing_point> points(1000, {200, 200}); // more than are kept, most beside the picture
    points[0] = {10, 10}, points[1] = {20, 10};
    points[997] = {0, 0}, points[998] = {10, 20}, points[999] = {20, 20};
    add_overhead_map_drawing(1, 1000, points.data());
    wait(2);
    EXPECT_FALSE(shows(15, 10, red)) << "the oldest go";
    EXPECT_TRUE(shows(15, 20, red));
    clear_overhead_map_drawing(false);
    wait(2);
    EXPECT_FALSE(shows(15, 20, red));
}

TEST_F(overhead_map, shows_what_a_team_mate_sends_and_not_what_an_enemy_does)
{
    start(false);
    ASSERT_TRUE(players.get(1));
    for (const bool is_team_mate : {false, true}) {
        players[1].team = is_team_mate ? get_local_team_index() : int16_t{1};
        const drawing_point stroke[] = {{10, 20}, {20, 20}};
        while (dequeue_outgoing_command()) {
        }
        send_overhead_map_drawing_command(0, 2, stroke);
        command_header *command = dequeue_outgoing_command();
        command->player = 1;
        command->time = game_data->command_time;
        enqueue_incoming_command(command);
        wait(3);
        EXPECT_EQ(shows(15, 20, red), is_team_mate);
    }
}

TEST_F(overhead_map, draws_the_players_stroke_and_sends_it)
{
    start(false);
    set_overhead_map_drawing_mode(true);
    wait(2);
    aim_at_cell(100, 20);
    hold(action_left_button);
    wait(2);
    aim_at_cell(80, 20);
    wait(1);
    while (dequeue_outgoing_command()) {
    }
    handle_overhead_map_input({}); // the button is let go
    const command_header *sent = dequeue_outgoing_command();
    ASSERT_TRUE(sent);
    EXPECT_EQ(sent->type, command_overhead_map_drawing);
    release(action_left_button);
    wait(20);
    EXPECT_TRUE(shows(37, 20, red));
}

// Of a large picture only a part around the player's units is shown, which wanders with them.
TEST_F(overhead_map, names_the_same_ground_in_a_drawing_whatever_part_is_shown)
{
    start(true);
    const_cast<mesh_header *>(get_mesh_header())->flags &= ~map_has_large_overhead_map;
    const_cast<mesh_header *>(get_mesh_header())->overhead_map_collection = load_collection(large_picture_tag);
    ASSERT_TRUE(prepare_overhead_picture());
    const auto look_from = [](int16_t cell_x, int16_t cell_y) {
        swap_visibility_buffers();
        stamp_visibility(visibility_nearsighted, cell_x, cell_y);
        swap_visibility_buffers();
        compose_overhead_picture({});
        return get_overhead_point({64 * world_one, 64 * world_one});
    };
    const point2d here = look_from(50, 50);
    const drawing_point drawn_here = get_drawing_point(here);
    const point2d there = look_from(80, 60);
    const drawing_point drawn_there = get_drawing_point(there);
    EXPECT_NE(there.x, here.x);
    EXPECT_EQ(std::pair(drawn_there.x, drawn_there.y), std::pair(drawn_here.x, drawn_here.y));
}

TEST_F(overhead_map, sends_nothing_when_the_map_has_no_picture)
{
    start_battle({{swordsman, 0, 30, 40}});
    while (dequeue_outgoing_command()) {
    }
    set_overhead_map_drawing_mode(true);
    clear_overhead_map_drawing(true);
    EXPECT_FALSE(dequeue_outgoing_command());
}

TEST_F(overhead_map, shows_animals_only_when_they_are_hunted)
{
    start(false);
    get_monster_definition(monsters[0].definition)->monster_class = class_ambient_life;
    monsters[0].status_flags |= monster_is_target;
    const point2d dot = get_overhead_point(get_position(monsters[0]));
    for (const bool is_hunting : {false, true}) {
        game_data->net_game_type = is_hunting ? scoring_hunting : 0;
        compose_overhead_picture({});
        EXPECT_EQ(shows(dot.x - 1, dot.y, yellow), is_hunting);
    }
}

TEST_F(overhead_map, shows_both_sides_in_the_film_of_a_game_that_hid_enemies)
{
    constexpr void (*films[])(game_setup &) = {
        [](game_setup &setup) {
            setup.game_type = game_type_network;
            setup.options &= ~option_enemies_on_overhead_map;
            prepare_playback_setup(setup);
        },
        [](game_setup &setup) { // of who only watched a campaign
            setup.game_type = game_type_network;
            setup.options = (setup.options & ~option_enemies_on_overhead_map) | option_campaign;
            setup.local_player = NONE;
            prepare_playback_setup(setup);
        },
    };
    for (const auto film : films) {
        start_contest_of_two(film);
        compose_overhead_picture({});
        EXPECT_TRUE(shows_soldier(0, green));
        EXPECT_TRUE(shows_soldier(1, red));
    }
}

TEST_F(overhead_map, shows_hidden_men_of_a_team_that_spares_the_players_and_not_of_one_that_they_spare)
{
    for (const int16_t ally : {0, 1}) {
        start_contest_of_two([](game_setup &setup) {
            setup.options &= ~option_enemies_on_overhead_map;
            setup.options |= option_alliances;
        });
        set_team_alliance(ally, 1 - ally, true);
        compose_overhead_picture({});
        EXPECT_EQ(shows_soldier(1, blue), ally == 1);
    }
}

// Units stand out in colours that the picture had no room for.
TEST_F(overhead_map, shows_own_units_in_green)
{
    start(false);
    rectangle area;
    get_game_view_rectangle(area);
    bitmap *frame = get_frame_bitmap(area);
    ASSERT_TRUE(frame);
    int32_t green_pixels = 0;
    for (int32_t y = 0; y < picture_size; ++y)
        for (int32_t x = frame->width - picture_size; x < frame->width; ++x) {
            const uint16_t pixel = *reinterpret_cast<const uint16_t *>(get_bitmap_pixel_address(*frame, x, y));
            const int32_t red = pixel >> 11, level = pixel >> 6 & 31, blue = pixel & 31;
            green_pixels += level > red + 8 && level > blue + 8;
        }
    release_frame_bitmap(frame);
    EXPECT_GE(green_pixels, 8);
    EXPECT_LE(green_pixels, 60) << "grass shines through a little, dots are small";
}

} // namespace
