#include "shell/saved_games.h"
#include "simulation/combat/attacks.h"
#include "simulation/combat/projectile_definitions.h"
#include "simulation/combat/projectiles.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"
#include "tag_files/tag_files.h"
#include "tests/starter_game/started_game.h"

#include <span>

namespace {

// Where closed cells touch only at a corner, a squad is led between them and locks itself there.
std::string find_corner_gaps()
{
    constexpr uint16_t closed_ground = 1 << terrain_giant_depth_media | 1 << terrain_really_deep_media |
        1 << terrain_walking_impassable | 1 << terrain_flying_impassable;
    const auto is_closed = [](int32_t x, int32_t y) { return cell_has_terrain_of(*get_mesh_cell(x, y), closed_ground); };
    std::string corners;
    for (int32_t y = 1; y < loaded_mesh.rows; ++y)
        for (int32_t x = 1; x < loaded_mesh.columns; ++x)
            if (is_closed(x, y) == is_closed(x - 1, y - 1) && is_closed(x - 1, y) == is_closed(x, y - 1) &&
                is_closed(x, y) != is_closed(x - 1, y))
                corners += ' ' + std::to_string(x) + ',' + std::to_string(y);
    return corners;
}

std::string find_units_on_closed_ground()
{
    std::string units;
    for (int16_t index = 0; index < monsters.high_water_count; ++index)
        if (const monster *it = monsters.get(index))
            if (const world_point2d at = get_position(*it); it->impassable_mask >> get_terrain_type(at.x, at.y) & 1)
                units += ' ' + std::to_string(at.x / world_one) + ',' + std::to_string(at.y / world_one);
    return units;
}

TEST_F(starter_game, starts_each_of_its_maps_without_a_report_or_a_trap)
{
    const std::vector<tag_identifier> maps = list_tags_of_group("mesh"_tag);
    std::vector<tag> codes;
    for (tag_identifier map : maps)
        codes.push_back(get_tag_subgroup(map));
    ASSERT_FALSE(codes.empty());
    for (tag code : codes) {
        SCOPED_TRACE(tag_to_string(code));
        start_map(code);
        EXPECT_EQ(game_data->state, game_state_playing);
        EXPECT_GT(count_units(0), 0);
        EXPECT_GT(count_units(1), 0);
        EXPECT_EQ(find_corner_gaps(), "");
        EXPECT_EQ(find_units_on_closed_ground(), "");
        EXPECT_EQ(read_reports(), "");
    }
}

// There are only so many objects, and a battle may last an hour.
TEST_F(starter_game, spent_arrows_make_room_for_new_ones)
{
    set_game_preference(preference_open_information, false); // time stands still while it is open
    start_map("rive"_tag);
    const int32_t objects_before = objects.active_count;
    new_projectile_request arrow;
    arrow.definition = load_definition(projectile_definitions, "arro"_tag);
    for (int32_t i = 0; i < 200; ++i) {
        arrow.origin = {(40 + i % 20) * world_one, (40 + i / 20) * world_one, 2000};
        new_projectile(arrow);
    }
    EXPECT_EQ(objects.active_count, objects_before + 200);
    run_passes(1200);
    EXPECT_NEAR(objects.active_count, objects_before, 5);
}

// Else he stands there, and waits for what never comes.
TEST_F(starter_game, soldiers_can_attack_in_each_way_and_from_as_far_as_they_try_to)
{
    start_map("rive"_tag);
    for (tag_identifier kind : list_tags_of_group("mons"_tag)) {
        SCOPED_TRACE(get_tag_name(kind));
        const monster_definition *it = get_monster_definition(load_monster_definition(get_tag_subgroup(kind)));
        ASSERT_TRUE(it);
        bool has_plain_attack = !it->attack_count;
        for (const monster_attack &attack : std::span(it->attacks, it->attack_count)) {
            EXPECT_TRUE(attack.flags & attack_is_primary);
            has_plain_attack |= !(attack.flags & attack_is_special_ability);
            const projectile_definition &projectile = *get_projectile_definition(attack.projectile);
            if (projectile.flags & (projectile_is_melee_attack | projectile_is_lightning) || attack.flags & attack_is_reflexive)
                continue;
            world_point3d target = {attack.maximum_range, 0, 0};
            int32_t time;
            angle elevation;
            EXPECT_TRUE(solve_ballistic_shot(projectile, {}, &target, attack.initial_velocity, &time, &elevation, false));
        }
        EXPECT_TRUE(has_plain_attack);
    }
}

TEST_F(starter_game, goes_on_as_the_player_chooses_after_a_battle)
{
    const struct {
        int16_t end_state;
        bool has_saved;
        std::vector<uint16_t> offered;
        uint16_t choice; // the default
        tag next_map;
    } endings[] = {
        {end_state_over, false, {epilogue_try_again, epilogue_main_menu}, epilogue_try_again, first_map},
        {end_state_failure, true, {epilogue_load_game, epilogue_try_again, epilogue_main_menu, epilogue_go_on_beaten},
            epilogue_load_game, first_map},
        {end_state_success, false, {epilogue_next_map, epilogue_main_menu}, epilogue_next_map, "l2"_tag},
    };
    set_game_preference(preference_open_information, false);
    start_single_player_map(first_map, true);
    run_passes(2);
    for (const auto &it : endings) {
        if (it.has_saved)
            write_saved_game("before the end", make_snapshot(160, 120));
        for (int16_t index = 0; index < monsters.high_water_count; ++index)
            monsters[index].experience = 7;
        epilogue_player::end_battle(it.end_state, it.choice);
        EXPECT_EQ(epilogue_player::offered, it.offered);
        EXPECT_EQ(epilogue_player::default_item, it.choice);
        ASSERT_EQ(game_data->state, game_state_playing);
        EXPECT_EQ(get_game_setup()->map, it.next_map);
        int32_t veterans = 0;
        for (int16_t index = 0; index < monsters.high_water_count; ++index)
            veterans += monsters[index].experience == 7;
        EXPECT_EQ(veterans, it.end_state == end_state_success ? 23 : 0); // all but the guide's people
    }
    EXPECT_EQ(get_post_game_report_text().row_counts[report_veterans], 5);
    epilogue_player::end_battle(end_state_over, epilogue_try_again);
    EXPECT_EQ(epilogue_player::cancel_item, no_item) << "Escape would send the veterans home";

    start_single_player_map("l3"_tag, true); // the last: nothing is asked
    run_passes(2);
    epilogue_player::end_battle(end_state_success, epilogue_try_again);
    EXPECT_TRUE(epilogue_player::offered.empty());
    EXPECT_EQ(game_data->state, game_state_main_menu);
    EXPECT_EQ(read_reports(), "");
}

TEST_F(starter_game, opens_each_of_its_dialogs)
{
    for (tag_identifier layout : list_tags_of_group("bina"_tag)) {
        SCOPED_TRACE(get_tag_name(layout));
        dialog *opened = new_dialog(get_tag_subgroup(layout), nullptr, nullptr, no_idle_period, dialog_is_centered);
        ASSERT_NE(opened, nullptr);
        run_passes(2);
        EXPECT_GT(count_dialog_items(opened), 0);
        EXPECT_EQ(read_reports(), "");
        dispose_dialog(opened);
    }
}

} // namespace
