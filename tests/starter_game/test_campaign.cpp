// The tutorial and the campaign, played. Where a fight would be slow or a matter of luck, the enemy is struck down.

#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "interface/map_description.h"
#include "interface/selected_units.h"
#include "render/auto_camera.h"
#include "render/camera_flights.h"
#include "render/observer.h"
#include "render/picking.h"
#include "shell/saved_games.h"
#include "simulation/combat/damage_reactions.h"
#include "simulation/combat/projectile_definitions.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/effects/particle_systems.h"
#include "simulation/map_actions/map_actions.h"
#include "simulation/match/commands.h"
#include "simulation/match/recording.h"
#include "simulation/match/world_checksum.h"
#include "simulation/units/unit_commands.h"
#include "simulation/world/markers.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/models.h"
#include "tests/starter_game/started_game.h"
#include "tests/support/hands.h"

#include <algorithm>
#include <functional>

namespace {

using units = std::vector<int16_t>;
constexpr tag swordsman = "swor"_tag, bowman = "bowm"_tag, thrower = "bomb"_tag, healer = "heal"_tag, guide = "guid"_tag;

struct campaign : starter_game {
    campaign()
    {
        set_game_preference(preference_open_information, false);
        set_drawing_enabled(false);
    }
    ~campaign()
    {
        EXPECT_EQ(read_reports(), "");
        set_drawing_enabled(true);
    }

    static void start(tag map)
    {
        start_single_player_map(map, true);
        get_game_setup()->random_seed = 0x5EED;
        run_passes(2);
        ASSERT_EQ(game_data->state, game_state_playing);
    }

    static world_point2d at(int32_t cell_x, int32_t cell_y) { return {cell_x * world_one, cell_y * world_one}; }
    static bool has_ended() { return game_data->flags & game_has_ended; }

    static units find_units(int16_t team, tag kind = no_tag) // of the player's, without a kind: those that he commands
    {
        units found;
        for (int16_t index = 0; index < monsters.high_water_count; ++index)
            if (const monster *it = monsters.get(index); it && is_in_play(*it) && it->team == team &&
                (kind == no_tag ? !(it->flags & monster_cannot_be_commanded)
                                : get_definition_subgroup(monster_definitions, it->definition) == kind))
                found.push_back(index);
        return found;
    }

    static void send(units men, const world_point2d &goal)
    {
        men.resize(std::min<size_t>(men.size(), maximum_commanded_monsters));
        issue_movement_command(issued_by_player, {movement_takes_formation, formation_box, 0, 0},
            static_cast<int16_t>(men.size()), men.data(), 1, &goal);
    }

    static void strike_down(const units &victims)
    {
        for (int16_t unit : victims) {
            damage_context context;
            context.centre = get_body(monsters[unit]).location;
            kill_monster(unit, nullptr, context, death_quiet);
        }
    }

    static void strike_down_near_enemies()
    {
        const units own = find_units(0);
        units near = find_units(1);
        std::erase_if(near, [&](int16_t enemy) {
            return std::ranges::none_of(own, [=](int16_t man) {
                return distance2d(get_position(monsters[man]), get_position(monsters[enemy])) < 14 * world_one;
            });
        });
        strike_down(near);
    }

    // False: the time ran out, or the game ended first.
    static bool play_until(const std::function<bool()> &holds, int32_t seconds, const std::function<void()> &each_second = {})
    {
        for (; seconds > 0 && !holds() && !has_ended(); --seconds) {
            if (each_second)
                each_second();
            run_passes(ticks_per_second);
        }
        return holds();
    }
    static bool reaches_page(int16_t page, int32_t seconds, const std::function<void()> &each_second = {})
    {
        return play_until([=] { return get_map_description_page() == page; }, seconds, each_second);
    }
    static bool march_to(const world_point2d &goal)
    {
        const auto urge = [&, second = 0]() mutable { // again and again, for those who join on the way
            if (second++ % 10 == 0)
                send(find_units(0), goal);
            strike_down_near_enemies();
        };
        const auto is_there = [&] {
            const units men = find_units(0);
            world_point2d centre;
            get_monsters_center(static_cast<int16_t>(men.size()), men.data(), &centre);
            return distance2d(centre, goal) < 3 * world_one;
        };
        return play_until(is_there, 90, urge) || has_ended();
    }

    static void expect_end(int16_t end_state, int16_t page)
    {
        ASSERT_TRUE(play_until(has_ended, 60, strike_down_near_enemies));
        EXPECT_EQ(game_data->end_state, end_state);
        EXPECT_EQ(get_map_description_page(), page);
    }

    static void go_on()
    {
        epilogue_player::choice = epilogue_next_map;
        game_data->phase_countdown = 1;
        set_drawing_enabled(true); // the report is a dialog
        for (int32_t pass = 0;
             pass < 1000 && (has_ended() || game_data->state != game_state_playing) && game_data->state != game_state_main_menu;
             ++pass) {
            if (game_data->state != game_state_playing)
                get_game_setup()->random_seed = 0x5EED;
            run_main_loop_pass();
        }
        set_drawing_enabled(false);
    }

    static void win_the_crossing()
    {
        ASSERT_TRUE(march_to(at(53, 46)));
        ASSERT_TRUE(reaches_page(1, 5));
        ASSERT_TRUE(march_to(at(75, 47))) << "over the bridge";
        ASSERT_TRUE(reaches_page(2, 5));
        ASSERT_TRUE(march_to(at(82, 62)));
        expect_end(end_state_success, 3);
    }

    static void win_the_salt_road()
    {
        const struct {
            world_point2d goal;
            int16_t page;
        } legs[] = {{at(56, 37), 0}, {at(75, 41), 1}, {at(87, 57), 2}, {at(70, 67), 3}, {at(58, 67), 3}, {at(45, 73), 4},
            {at(43, 93), 5}, {at(46, 104), 5}};
        for (const auto &leg : legs) {
            ASSERT_TRUE(march_to(leg.goal)) << leg.goal.x / world_one << ", " << leg.goal.y / world_one;
            ASSERT_TRUE(reaches_page(leg.page, 30, strike_down_near_enemies)) << leg.page;
            if (leg.page == 4) {
                EXPECT_TRUE(play_until([] { return find_units(0, swordsman).size() > 12; }, 20)) << "the runner fetched help";
            }
        }
        expect_end(end_state_success, 5);
        strike_down(find_units(0, guide));
        run_passes(2 * ticks_per_second);
        EXPECT_EQ(get_map_description_page(), 5) << "a victory called a defeat";
    }

    static void win_the_quarry()
    {
        const auto rains = [] { return get_particle_density(hands::ground(48, 58)) > 0; };
        ASSERT_TRUE(play_until(rains, 400, strike_down_near_enemies));
        ASSERT_EQ(get_map_description_page(), 2) << "the storm comes with the beacons";
        const units men = find_units(0, swordsman);
        send({men[0]}, at(37, 53));
        send({men[1]}, at(59, 53));
        send(find_units(0, healer), at(48, 55));
        EXPECT_FALSE(reaches_page(3, 5, strike_down_near_enemies));
        send({men[2]}, at(48, 67));
        ASSERT_TRUE(reaches_page(3, 40, strike_down_near_enemies));
        send(find_units(0, swordsman), at(48, 25));
        const auto is_through = [](int16_t man) { return get_position(monsters[man]).y < 28 * world_one; };
        const auto spare_the_captain = [] {
            for (tag kind : {swordsman, bowman, healer})
                strike_down(find_units(1, kind));
        };
        ASSERT_TRUE(play_until([&] { return std::ranges::any_of(find_units(0), is_through); }, 90, spare_the_captain))
            << "the gate lets nobody through";
        expect_end(end_state_success, 3);
    }

    static std::string get_state_at(int32_t time)
    {
        while (game_data->game_time < time && game_data->state == game_state_playing && !has_ended())
            run_main_loop_pass();
        return testing::PrintToString(std::tuple{game_data->game_time, checksum_world()});
    }
};

TEST_F(campaign, is_won_from_the_first_map_to_the_end_screen_by_the_same_men)
{
    start(first_map);
    ASSERT_NO_FATAL_FAILURE(win_the_crossing());
    monster &hero = monsters[find_units(0, bowman).front()];
    hero.experience = 99;
    copy_text(hero.own_name, "Our Own");
    const auto hero_serves = [] {
        return std::ranges::any_of(find_units(0), [](int16_t man) { return get_monster_name(man) == std::string("Our Own"); });
    };

    go_on();
    EXPECT_EQ(epilogue_player::cancel_item, no_item) << "Escape would send the veterans home";
    ASSERT_EQ(get_game_setup()->map, "l2"_tag);
    EXPECT_TRUE(hero_serves());
    ASSERT_NO_FATAL_FAILURE(win_the_salt_road());

    go_on();
    ASSERT_EQ(get_game_setup()->map, "l3"_tag);
    EXPECT_TRUE(hero_serves());
    ASSERT_NO_FATAL_FAILURE(win_the_quarry());
    go_on();
    EXPECT_EQ(game_data->state, game_state_main_menu);
}

// Films and saved games are the setup and the orders, played again: other numbers mean other battles.
TEST_F(campaign, a_battle_goes_as_it_went_when_players_kept_their_films_and_saved_games)
{
    start("l3"_tag);
    for (int32_t seconds = 0; seconds < 100; seconds += 10) {
        const units men = find_units(0), enemies = find_units(1);
        if (seconds % 20 == 0)
            send(men, at(40 + seconds / 5, 40));
        else
            issue_attack_command(issued_by_player, {}, static_cast<int16_t>(men.size()), men.data(),
                static_cast<int16_t>(std::min<size_t>(enemies.size(), 1)), enemies.data());
        get_state_at((seconds + 10) * ticks_per_second);
    }
    constexpr uint32_t seed = 2690575009, checksum = 1534720436;
    EXPECT_EQ(std::pair(get_game_random_seed(), checksum_world()), std::pair(seed, checksum))
        << "The simulation has changed, or the starter game's units, maps or scripts. Every film and saved game that players "
           "have kept now shows another battle. If the change is worth that, write down the new numbers.";
}

TEST_F(campaign, maps_are_lost_with_the_last_man_and_the_salt_road_with_its_guide_and_a_page_says_why)
{
    const struct {
        tag map, kind;
        const char *reason;
    } losses[] = {{first_map, no_tag, "your last man"}, {"l2"_tag, guide, "the guide, or"},
        {"l2"_tag, no_tag, "the last soldier"}, {"l3"_tag, no_tag, "your last man"}, {tutorial_map, swordsman, "All your men"}};
    for (const auto &it : losses) {
        start(it.map);
        strike_down(find_units(0, it.kind));
        ASSERT_TRUE(play_until(has_ended, 60, strike_down_near_enemies));
        EXPECT_EQ(game_data->end_state, end_state_over);
        strike_down(find_units(0, guide)); // whom nobody guards now
        run_passes(2 * ticks_per_second);
        EXPECT_NE(std::string(get_map_description_text()).find(it.reason), std::string::npos) << get_map_description_text();
    }
}

TEST_F(campaign, the_guide_goes_ahead_past_deer_and_sheep)
{
    start("l2"_tag);
    strike_down(find_units(1));
    send(find_units(0), at(49, 33));
    EXPECT_TRUE(play_until([] { return get_position(monsters[find_units(0, guide).front()]).x > 53 * world_one; }, 20));
}

TEST_F(campaign, a_short_opening_flight_ends_where_the_players_view_began)
{
    for (tag map : {"l1"_tag, "l3"_tag}) {
        start(map);
        const observer_location home = get_observer_location();
        run_passes(2 * ticks_per_second);
        EXPECT_TRUE(camera_is_flying());
        run_passes(7 * ticks_per_second / 2);
        EXPECT_EQ(get_camera_mode(), 0);
        EXPECT_LT(
            distance2d(world_point2d{home.x, home.y}, {get_observer_location().x, get_observer_location().y}), 3 * world_one);
    }
}

TEST_F(campaign, a_game_saved_during_a_flight_goes_on_with_the_view_that_was_saved)
{
    start("l1"_tag);
    get_state_at(2 * ticks_per_second);
    ASSERT_TRUE(camera_is_flying());
    const observer_location saved = get_observer_location();
    ASSERT_NE(write_saved_game("flight", make_snapshot(160, 120)), no_tag_identifier);
    reload_game();
    run_passes(ticks_per_second);
    EXPECT_EQ(get_observer_location().x, saved.x);
    EXPECT_EQ(get_camera_mode(), 0);
}

TEST_F(campaign, those_who_come_as_help_obey_at_once)
{
    start("l2"_tag);
    for (const world_point2d &leg : {at(56, 37), at(75, 41), at(87, 57), at(70, 67)})
        ASSERT_TRUE(march_to(leg));
    const units army = find_units(0);
    ASSERT_TRUE(play_until([&] { return find_units(0).size() > army.size(); }, 60, strike_down_near_enemies));
    units help = find_units(0);
    std::erase_if(help, [&](int16_t man) { return std::ranges::count(army, man) != 0; });
    const world_point2d post = at(83, 66);
    send(help, post);
    run_passes(12 * ticks_per_second);
    for (int16_t man : help)
        EXPECT_LT(distance2d(get_position(monsters[man]), post), 4 * world_one);
}

TEST_F(campaign, nobody_climbs_the_gorges_cliffs)
{
    start("l2"_tag);
    const auto is_closed = [](int32_t cell_x, int32_t cell_y) {
        const world_point2d middle = {cell_x * world_one + world_one / 2, cell_y * world_one + world_one / 2};
        return get_terrain_type(middle.x, middle.y) == terrain_walking_impassable;
    };
    constexpr int32_t west_height = 32, road = 43, east_height = 53;
    for (int32_t y = 79; y < 93; ++y)
        for (const auto &[from, to] : {std::pair{west_height, road}, {road, east_height}}) {
            int32_t x = from;
            while (x < to && !is_closed(x, y))
                ++x;
            EXPECT_LT(x, to) << y;
        }
}

TEST_F(campaign, a_newcomer_has_no_comrades_name)
{
    start(first_map);
    const int16_t man = find_units(0, swordsman).front();
    const monster_definition &kind = *get_monster_definition(monsters[man].definition);
    monsters[man].name_index = static_cast<int8_t>(kind.name_counter % get_string_list_count(kind.names_list)); // the next
    const int16_t newcomer = new_monster(find_marker(marker_unit, monsters[man].identifier));
    ASSERT_NE(newcomer, NONE);
    EXPECT_STRNE(get_monster_name(newcomer), get_monster_name(man));
}

TEST_F(campaign, an_army_goes_through_the_gorge_together)
{
    constexpr int32_t height = 700;
    for (uint16_t formation = 0; formation < 6; ++formation) {
        start("l2"_tag);
        strike_down(find_units(1));
        units men = find_units(0);
        men.resize(std::min<size_t>(men.size(), maximum_commanded_monsters));
        const world_point2d gorge = at(43, 85);
        issue_movement_command(issued_by_player, {movement_takes_formation, formation, 0, 0}, static_cast<int16_t>(men.size()),
            men.data(), 1, &gorge);
        run_passes(10);
        for (const int16_t man : men)
            EXPECT_LT(get_mesh_height(monsters[man].waypoints[0], surface_ground), height) << formation;
    }
}

TEST_F(campaign, nobody_leads_a_swordsman_across_the_map)
{
    for (const tag kind : {bowman, thrower}) {
        start("l3"_tag);
        const int16_t prey = find_units(0, kind).front(), hunter = find_units(1, swordsman).front();
        const world_point2d post = get_position(monsters[prey]);
        for (const int16_t team : {0, 1}) {
            units others = find_units(team);
            std::erase(others, team ? hunter : prey);
            strike_down(others);
        }
        int32_t farthest = 0;
        play_until(has_ended, 40, [&] {
            issue_attack_command(issued_by_attack_ai, {}, 1, &hunter, 1, &prey);
            farthest = std::max<int32_t>(farthest, distance2d(get_position(monsters[prey]), post));
        });
        EXPECT_LT(farthest, 6 * world_one) << tag_to_string(kind);
    }
}

TEST_F(campaign, idle_swordsmen_give_way_to_powder_carriers)
{
    start("l3"_tag);
    const auto find_carriers = [] { return find_units(1, "powd"_tag); };
    const auto spare_the_carriers = [] {
        for (tag kind : {swordsman, bowman})
            strike_down(find_units(1, kind));
    };
    for (tag kind : {bowman, thrower})
        strike_down(find_units(0, kind));
    send(find_units(0, swordsman), at(40, 60));
    ASSERT_TRUE(play_until([&] { return find_carriers().size() > 1; }, 90, spare_the_carriers));
    const units men = find_units(0, swordsman), carriers = find_carriers();
    issue_attack_command(issued_by_attack_ai, {}, static_cast<int16_t>(carriers.size()), carriers.data(),
        static_cast<int16_t>(men.size()), men.data());
    ASSERT_TRUE(play_until([&] { return find_carriers().empty(); }, 60, spare_the_carriers));
    EXPECT_EQ(find_units(0, swordsman), men);
    for (int16_t man : men)
        EXPECT_EQ(get_body(monsters[man]).vitality, get_body(monsters[man]).maximum_vitality);
}

TEST_F(campaign, each_of_the_two_hard_levels_brings_more_enemies)
{
    size_t enemies = 0;
    for (const uint16_t difficulty : {2, 3, 4}) {
        start_single_player_map(first_map, true);
        get_game_setup()->difficulty = difficulty;
        run_passes(2);
        EXPECT_LT(std::exchange(enemies, find_units(1).size()), find_units(1).size()) << difficulty;
    }
}

TEST_F(campaign, the_quarrys_gate_opens_when_too_few_are_left_for_its_beacons)
{
    start("l3"_tag);
    ASSERT_TRUE(reaches_page(2, 400, strike_down_near_enemies));
    EXPECT_FALSE(reaches_page(3, 20, strike_down_near_enemies));
    const units men = find_units(0);
    strike_down(units(men.begin() + 2, men.end()));
    EXPECT_TRUE(reaches_page(3, 40, strike_down_near_enemies));
}

TEST_F(campaign, the_quarry_is_not_won_by_sending_everybody_at_the_enemy)
{
    start("l3"_tag);
    const auto attack = [] {
        units men = find_units(0), enemies = find_units(1);
        men.resize(std::min<size_t>(men.size(), maximum_commanded_monsters));
        enemies.resize(std::min<size_t>(enemies.size(), maximum_commanded_monsters));
        if (game_data->game_time / ticks_per_second % 10 == 0 && !men.empty() && !enemies.empty())
            issue_attack_command(issued_by_player, {}, static_cast<int16_t>(men.size()), men.data(),
                static_cast<int16_t>(enemies.size()), enemies.data());
    };
    play_until(has_ended, 600, attack);
    EXPECT_NE(game_data->end_state, end_state_success);
}

int32_t count_bursts()
{
    int32_t count = 0;
    for (int16_t index = 0; index < local_projectile_groups.high_water_count; ++index)
        if (const local_projectile_group *it = local_projectile_groups.get(index))
            count += (local_projectile_group_definitions.get(it->definition)->flags & group_has_finite_duration) != 0;
    return count;
}

TEST_F(campaign, the_quarry_saved_between_waves_goes_on_as_it_did_and_as_its_film_does)
{
    constexpr int32_t saved = 100 * ticks_per_second, end = 160 * ticks_per_second;
    start("l3"_tag);
    send(find_units(0, swordsman), at(42, 60));
    get_state_at(saved);
    ASSERT_NE(write_saved_game("between waves", make_snapshot(160, 120)), no_tag_identifier);
    const std::string live = get_state_at(end);
    reload_game();
    run_main_loop_pass();
    EXPECT_EQ(count_bursts(), 0) << "they were over long ago";
    EXPECT_EQ(get_state_at(end), live) << "the saved game";
    run_passes(ticks_per_second); // so that the film goes beyond it

    set_next_game_state(game_state_main_menu);
    run_passes(2);
    ASSERT_TRUE(open_recording_for_playback(find_last_recording(), *get_game_setup()));
    set_next_game_state(game_state_playing);
    run_passes(2);
    EXPECT_EQ(get_state_at(end), live) << "the film";
}

struct tutorial : campaign, hands {
    // Frames are drawn only to aim by, and to let the camera arrive.
    void look()
    {
        set_drawing_enabled(true);
        for (wait(2); get_camera_mode();)
            wait(1);
        wait(1);
    }
    void finish_lesson(int16_t next_page)
    {
        set_drawing_enabled(false);
        for (int32_t second = 0; second < 40 && get_map_description_page() != next_page; ++second)
            wait(ticks_per_second);
        ASSERT_EQ(get_map_description_page(), next_page);
        wait(3 * ticks_per_second); // those who are new walk in
        look();
    }
    void drag_box_around(const units &men)
    {
        point2d low = {INT16_MAX, INT16_MAX}, high = {0, 0};
        for (int16_t man : men) {
            aim(body(man));
            low = {std::min<int16_t>(low.x, mouse.x - 25), std::min<int16_t>(low.y, mouse.y - 25)};
            high = {std::max<int16_t>(high.x, mouse.x + 25), std::max<int16_t>(high.y, mouse.y + 25)};
        }
        press_key(action_deselect_all);
        mouse = low;
        hold(action_left_button);
        wait(2);
        mouse = high;
        wait(2);
        release(action_left_button);
        wait(10);
    }
    static int32_t count_reminders()
    {
        int32_t count = 0;
        for (int16_t index = 0; index < map_actions.high_water_count; ++index)
            count +=
                get_map_action_name(index) == std::string("reminder") && map_actions[index].flags & map_action_was_activated;
        return count;
    }
    static world_point3d find_charge()
    {
        for (int16_t index = 0; index < objects.high_water_count; ++index)
            if (const object *it = objects.get(index); it && it->owner_kind == owner_resting_projectile &&
                get_definition_subgroup(projectile_definitions, it->owner) == "char"_tag)
                return {it->location.x, it->location.y, it->location.z + 20};
        return {};
    }
};

TEST_F(tutorial, a_house_can_be_shot_at_but_not_walked_to)
{
    start(first_map);
    set_drawing_enabled(true);
    game_data->speed_index = 0; // so that commands stay in their queue
    set_camera_mode(0);
    const auto aims_at_wall = [&](const world_point3d &place) { // not so the bridge, which is walked on
        place_observer_within_bounds({place.x, place.y, 0});
        wait(1);
        aim(place);
        pick_query query;
        start_pick_at_point(query, get_mouse_on_view(), pick_model_point | pick_ground_point);
        return pick_next_object(query) == picked_model_point;
    };
    for (int16_t index = 0; !aims_at_wall(models[index].location);)
        ASSERT_LT(++index, models.high_water_count);
    select_alone(find_units(0, bowman)[0]);
    while (dequeue_outgoing_command()) {
    }
    click();
    wait(10);
    EXPECT_FALSE(dequeue_outgoing_command());
    hold(action_attack_mode);
    wait(1);
    click();
    const command_header *command = dequeue_outgoing_command();
    ASSERT_TRUE(command);
    EXPECT_EQ(command->type, command_attack_location);
    EXPECT_EQ(read_big_endian_16(command + 1), attack_location_past_models);
}

TEST_F(tutorial, is_played_through_with_mouse_and_keys)
{
    start(tutorial_map);
    wait(3 * ticks_per_second);
    EXPECT_EQ(count_reminders(), 0);
    press_key(action_zoom_in);
    EXPECT_EQ(get_observer_zoom(), 0) << "a wrong key is swallowed";
    EXPECT_EQ(count_reminders(), 1);

    int16_t page = 0;
    for (action_flag key : {action_move_forward, action_turn_left, action_orbit_right, action_zoom_in}) {
        press_key(key);
        ASSERT_NO_FATAL_FAILURE(finish_lesson(++page));
    }
    press_key(action_overhead_map_key);
    wait(10 * ticks_per_second);
    EXPECT_EQ(get_map_description_page(), page) << "the map is still open";
    press_key(action_overhead_map_key);
    ASSERT_NO_FATAL_FAILURE(finish_lesson(++page));
    const std::function<void()> lessons[] = {
        [&] { drag_box_around(find_units(0)); },
        [&] { click_at(ground(47, 59)); },
        [&] {
            constexpr uint64_t ninth_formation = 8;
            sample(bit(action_number_key) | ninth_formation << (action_number_key + 1));
            click_at(ground(45, 63));
        },
        [&] { press_key(action_order_scatter); },
        [&] {
            drag_box_around(find_units(0, bowman));
            click_at(body(find_units(1).front()));
        },
        [&] {
            click_at(body(find_units(0, thrower).front()));
            aim(ground(54, 65));
            hold(action_attack_mode);
            wait(2);
            click();
            release(action_attack_mode);
        },
        [&] { click_at(find_charge()); },
        [&] {
            click_at(body(find_units(0, healer).front()));
            press_key(action_special_ability_mode);
            click_at(body(
                std::ranges::min(find_units(0, swordsman), {}, [](int16_t man) { return get_body(monsters[man]).vitality; })));
        },
    };
    for (const auto &lesson : lessons) {
        lesson();
        ASSERT_NO_FATAL_FAILURE(finish_lesson(++page));
    }
    EXPECT_EQ(monsters[find_units(0, thrower).front()].ammunition, 1);
    EXPECT_EQ(count_reminders(), 1);

    set_drawing_enabled(false);
    send(find_units(0, swordsman), at(53, 54));
    ASSERT_TRUE(play_until(has_ended, 120)) << "a real fight";
    expect_end(end_state_success, ++page);
}

} // namespace
