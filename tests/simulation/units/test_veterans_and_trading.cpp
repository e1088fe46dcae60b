#include "tests/support/soldiers.h"

#include "simulation/combat/damage_reactions.h"
#include "simulation/match/game_data.h"
#include "simulation/units/active_squads.h"
#include "simulation/units/monster_initializers.h"
#include "simulation/units/monster_visibility.h"
#include "simulation/units/unit_markers.h"
#include "simulation/units/unit_trading.h"
#include "simulation/world/markers.h"

using namespace vask;

namespace {

struct veterans : battlefield {};
struct sight : battlefield {};

struct trading : battlefield {
    // Swordsmen cost 2, bowmen 4; half of each wait beside the map: 4 and 2 are placed.
    static void start_market()
    {
        std::vector<placed_soldier> army;
        for (int32_t i = 0; i < 12; ++i)
            army.push_back({i < 8 ? swordsman : bowman, 0, 20 + i * 2, 60});
        start_battle(army);
        game_data->options |= option_unit_trading;
        for (int16_t kind : {swordsman, bowman}) {
            get_marker_palette_entry(marker_unit, kind)->flags |= unit_palette_can_be_traded;
            get_monster_definition(monsters[kind * 8].definition)->cost = kind == swordsman ? 2 : 4;
        }
        for (marker_data &marker : get_marker_list())
            if (marker.type == marker_unit && marker.instance & 1) {
                delete_monster(marker.instance, false);
                marker.instance = NONE;
                marker.flags |= unit_marker_waits;
            }
    }
    static std::pair<int32_t, int32_t> count_soldiers()
    {
        std::pair<int32_t, int32_t> count{0, 0};
        for (int16_t i = 0; i < monsters.high_water_count; ++i)
            if (const monster *it = monsters.get(i))
                ++(get_definition_of(*it)->monster_class == class_melee ? count.first : count.second);
        return count;
    }
    static void trade(uint16_t bowmen, uint16_t swordsmen) // the dearer come first
    {
        const uint16_t counts[] = {bowmen, swordsmen};
        apply_unit_trading(0, counts, 2);
    }
};

using soldiers = std::pair<int32_t, int32_t>; // swordsmen, bowmen

} // namespace

TEST_F(trading, exchanges_units_within_the_budget)
{
    start_market();
    game_data->phase = phase_planning;
    const trading_table table = build_unit_trading_table(0);
    ASSERT_EQ(table.count, 2);
    EXPECT_EQ(get_trading_budget(table), 16);
    EXPECT_EQ(table.rows[0].cost, 4);
    EXPECT_EQ(table.rows[1].maximum, 8);

    trade(1, 8); // 20 points
    EXPECT_EQ(count_soldiers(), soldiers(4, 2));
    trade(0, 9); // there are no more than 8
    EXPECT_EQ(count_soldiers(), soldiers(4, 2));
    trade(0, 8);
    EXPECT_EQ(count_soldiers(), soldiers(8, 0));
    trade(0, 0); // what is left buys the first that can grow
    EXPECT_EQ(count_soldiers(), soldiers(0, 4));

    game_data->phase = phase_time_limit;
    game_data->time_limit = 9000;
    game_data->phase_countdown = 9000 - 20 * ticks_per_second;
    trade(2, 4);
    EXPECT_EQ(count_soldiers(), soldiers(0, 4)) << "too late";
    game_data->phase_countdown = 9000 - 10 * ticks_per_second;
    trade(2, 4);
    EXPECT_EQ(count_soldiers(), soldiers(4, 2));
}

TEST_F(trading, touches_only_who_comes_or_goes)
{
    start_market();
    game_data->phase = phase_planning;
    std::vector<int16_t> placed;
    for (int16_t i = 0; i < monsters.high_water_count; ++i)
        if (monsters.get(i)) {
            set_monster_own_name(i, "Olga");
            placed.push_back(i);
        }
    const auto count_old_hands = [] {
        int32_t count = 0;
        for (int16_t i = 0; i < monsters.high_water_count; ++i)
            count += monsters.get(i) && std::string_view(monsters[i].own_name) == "Olga";
        return count;
    };
    trade(2, 4);
    EXPECT_EQ(count_old_hands(), 6);
    trade(1, 6);
    EXPECT_EQ(count_soldiers(), soldiers(6, 1));
    EXPECT_EQ(count_old_hands(), 5);
}

TEST_F(trading, that_changes_nothing_leaves_all_where_they_are)
{
    start_market();
    game_data->phase = phase_planning;
    const auto get_entry = [](int16_t kind) { return get_marker_palette_entry(marker_unit, kind); };
    get_entry(bowman)->definition = get_entry(swordsman)->definition; // two entries of one kind: those of the first all wait
    for (marker_data &marker : get_marker_list())
        if (marker.type == marker_unit && marker.palette_index == swordsman && !(marker.flags & unit_marker_waits)) {
            delete_monster(marker.instance, false);
            marker.instance = NONE;
            marker.flags |= unit_marker_waits;
        }
    const uint16_t count = 2;
    apply_unit_trading(0, &count, 1);
    EXPECT_EQ(count_soldiers(), soldiers(0, 2));
}

TEST_F(trading, brings_back_no_veteran_who_has_fallen_and_doubles_none)
{
    start_market();
    game_data->phase = phase_planning;
    game_data->options |= option_veterans;
    for (const int16_t kind : {swordsman, bowman})
        get_marker_palette_entry(marker_unit, kind)->flags |= unit_palette_prefers_veteran;
    int8_t experience = 0;
    for (int16_t i = 0; i < monsters.high_water_count; ++i)
        if (monster *it = monsters.get(i))
            it->experience = ++experience;
    clear_monster_initializers();
    build_monster_initializers();
    for (marker_data &marker : get_marker_list()) // they serve again
        if (marker.type == marker_unit && !(marker.flags & unit_marker_waits)) {
            delete_monster(marker.instance, false);
            new_monster(&marker);
        }

    trade(2, 4);
    for (int16_t i = 0; i < monsters.high_water_count; ++i)
        if (monsters.get(i) && monsters[i].experience == 6)
            delete_monster(i, true);
    trade(2, 4);
    build_monster_initializers();
    std::string experiences;
    int16_t count;
    for (const monster_initializer *it = get_monster_initializers(&count), *end = it + count; it != end; ++it)
        experiences += static_cast<char>('0' + it->experience);
    EXPECT_EQ(experiences, "543210");
}

TEST_F(veterans, the_most_experienced_serve_first)
{
    start_battle({{swordsman, 0, 20, 60}, {swordsman, 0, 24, 60}, {bowman, 1, 90, 60}});
    monsters[0].experience = 40;
    monsters[1].experience = 60;
    set_monster_own_name(1, "Ragnhild the Unforgettable");
    clear_monster_initializers();
    build_monster_initializers();
    game_data->options &= ~option_veterans;
    EXPECT_EQ(take_monster_initializer(monsters[0].unit_definition), nullptr) << "not in this game";

    int32_t size;
    get_monster_initializers_for_recording(nullptr, &size);
    std::vector<uint8_t> stored(static_cast<size_t>(size));
    get_monster_initializers_for_recording(stored.data(), &size);
    set_monster_initializers(stored.data(), size);
    game_data->options |= option_veterans;
    const monster_initializer *first = take_monster_initializer(monsters[0].unit_definition);
    const monster_initializer *second = take_monster_initializer(monsters[0].unit_definition);
    ASSERT_TRUE(first && second);
    EXPECT_EQ(first->experience, 60);
    EXPECT_STREQ(first->own_name, "Ragnhild the Unfo");
    EXPECT_EQ(second->experience, 40);
    EXPECT_EQ(take_monster_initializer(monsters[0].unit_definition), nullptr);
}

TEST_F(veterans, in_reserve_make_room_for_who_has_fought)
{
    start_battle({{swordsman, 0, 20, 60}, {bowman, 1, 90, 60}});
    monsters[0].experience = 40;
    clear_monster_initializers();
    build_monster_initializers();
    int16_t count;
    std::vector reserve(maximum_monster_initializers, *get_monster_initializers(&count));
    byte_swap_monster_initializers(reserve.data(), maximum_monster_initializers);
    set_monster_initializers(reserve.data(), maximum_monster_initializers * sizeof(monster_initializer));
    monsters[0].experience = 1;
    build_monster_initializers();
    EXPECT_EQ(get_monster_initializers(&count)[maximum_monster_initializers - 1].experience, 1);
    EXPECT_EQ(count, maximum_monster_initializers);
}

TEST_F(veterans, serve_again_when_they_fall_after_the_end)
{
    start_battle({{swordsman, 0, 20, 60}, {swordsman, 0, 24, 60}, {bowman, 1, 90, 60}});
    const auto get_experiences = [] {
        build_monster_initializers();
        int16_t count;
        const monster_initializer *first = get_monster_initializers(&count);
        std::vector<int32_t> all;
        std::transform(first, first + count, std::back_inserter(all), [](const auto &it) { return it.experience; });
        return all;
    };
    monsters[0].experience = 40;
    monsters[1].experience = 60;
    clear_monster_initializers();
    end_game();
    delete_monster(0, true);
    monsters[1].experience = 61;
    assign_new_monster_identifier(1); // he goes berserk
    EXPECT_EQ(get_experiences(), (std::vector<int32_t>{61, 40}));
}

TEST_F(veterans, stay_in_reserve_when_an_easy_level_leaves_their_unit_out)
{
    start_battle({{swordsman, 0, 20, 60}, {bowman, 1, 90, 60}});
    monsters[0].experience = 40;
    clear_monster_initializers();
    build_monster_initializers();
    game_data->options |= option_veterans;
    get_marker_palette_entry(marker_unit, swordsman)->flags |= unit_palette_prefers_veteran;
    marker_data marker = *find_marker(marker_unit, monsters[0].identifier);
    marker.minimum_difficulty = highest_difficulty + 1;
    EXPECT_EQ(new_monster(&marker), NONE);
    EXPECT_TRUE(take_monster_initializer(monsters[0].unit_definition));
}

TEST_F(sight, is_a_circle_that_ends_at_the_edge_of_the_map)
{
    start_battle({{swordsman, 0, 60, 60}});
    initialize_visibility_for_new_map();
    game_data->options |= option_units_need_visible_cells;
    stamp_visibility(visibility_nearsighted, 0, 5);
    swap_visibility_buffers();
    constexpr struct {
        int16_t x, y, seen;
    } cells[] = {{0, 5, 3}, {20, 5, 3}, {21, 5, 1}, {22, 5, 1}, {23, 5, 0}, {0, 24, 3}, {0, 25, 1}, {0, 28, 0}, {127, 4, 0},
        {127, 5, 0}};
    for (const auto &cell : cells)
        EXPECT_EQ(get_cell_visibility(cell.x, cell.y), cell.seen) << cell.x << ", " << cell.y;
    stamp_visibility(visibility_nearsighted, 100, 100);
    swap_visibility_buffers();
    EXPECT_EQ(get_cell_visibility(0, 5), 0);
    EXPECT_EQ(get_permanent_cell_visibility(0, 5), 3);
    game_data->options &= ~option_units_need_visible_cells;
    swap_visibility_buffers();
    swap_visibility_buffers();
    EXPECT_EQ(get_cell_visibility(50, 5), 3);
}

TEST_F(sight, comes_from_the_own_team_and_from_those_who_watch_from_outside)
{
    start_battle({{swordsman, 0, 20, 20}, {swordsman, 1, 100, 20}, {swordsman, 1, 100, 100}, {swordsman, 0, 20, 100}});
    game_data->options |= option_units_need_visible_cells;
    find_marker(marker_unit, monsters[2].identifier)->flags |= unit_marker_is_taken_out;
    for (const int16_t unit : {2, 3})
        teleport_out_monster(monsters[unit].identifier, NONE);
    update_all_monster_visibility();
    EXPECT_EQ(get_cell_visibility(20, 20), 3);
    EXPECT_EQ(get_cell_visibility(100, 20), 0);
    EXPECT_EQ(get_cell_visibility(100, 100), 3);
    EXPECT_EQ(get_cell_visibility(20, 100), 0);
}

TEST(squads, a_unit_is_in_one_squad_and_empty_squads_go)
{
    initialize_active_squads();
    initialize_active_squads_for_new_map();
    const int16_t first = new_active_squad({{5, 6, 7}, 3, 0}), second = new_active_squad({{7}, 1, 0});
    const int16_t seven = 7, others[] = {5, 6};
    EXPECT_EQ(get_squad_link(active_squads[second].first_link).monster, 7);
    add_monsters_to_active_squad(second, &seven, 1);
    ASSERT_TRUE(active_squads.get(second)) << "it held only whom it was given again";
    EXPECT_EQ(get_squad_link(active_squads[second].first_link).monster, 7);
    remove_monsters_from_active_squads(others, 2);
    EXPECT_FALSE(active_squads.get(first));
    dispose_active_squads();
}
