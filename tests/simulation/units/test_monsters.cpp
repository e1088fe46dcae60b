#include "tests/simulation/combat/duel.h"

#include "render/landscape_texels.h"
#include "simulation/combat/damage_reactions.h"
#include "simulation/units/unit_markers.h"
#include "simulation/world/markers.h"
#include "simulation/world/media.h"
#include "simulation/world/mesh.h"

#include <set>

using namespace vask;

namespace {

constexpr int16_t idle_pictures = 0, walking_pictures = 1, striking_pictures = 2; // the soldiers' sequences

struct unit_lives : duel {
    static monster_definition &kind_of(int16_t unit) { return *get_monster_definition(monsters[unit].definition); }

    // Of so many of this projectile.
    static int16_t add_group(tag code, const projectile_definition &projectile, int16_t count = 1)
    {
        make_definition_tag(projectile_definitions, code, projectile);
        make_definition_tag(projectile_group_definitions, code, make_group(code, count));
        return load_usable_definition(projectile_group_definitions, code);
    }

    static void run_for(int32_t ticks) { run_to(game_data->game_time + ticks); }

    static void send_to(world_point2d goal, angle facing = 0) { set_monster_movement(0, 1, &goal, 0, facing); }
};

} // namespace

TEST_F(unit_lives, end_without_a_trace_while_an_old_look_still_fades)
{
    start_battle({{swordsman, 0, 20, 60}, {swordsman, 0, 24, 60}});
    set_monster_action(0, action_paralysed, sub_action_paralysis_begins);
    ASSERT_EQ(projectiles.active_count, 1);
    delete_monster(0, false);
    EXPECT_EQ(projectiles.active_count, 0) << "it would fade out whatever takes the place of its object";
}

TEST_F(unit_lives, leave_and_enter_behind_their_own_effects)
{
    start_battle({{swordsman, 0, 20, 60}, {swordsman, 0, 24, 60}});
    kind_of(0).exit_group = add_group("exit"_tag, make_thing(), 2);
    kind_of(0).entrance_group = add_group("entr"_tag, make_thing(projectile_makes_owner_visible));
    const uint16_t marker = monsters[0].identifier;

    teleport_out_monster(marker, transition_with_own_effect);
    EXPECT_EQ(projectiles.active_count, 2);
    run_for(100);
    EXPECT_FALSE(is_in_play(monsters[0]));
    EXPECT_TRUE(body_of(0).flags & object_is_hidden);

    EXPECT_EQ(bring_in_monster(marker, transition_with_own_effect), 0);
    EXPECT_FALSE(is_in_play(monsters[0]));
    run_for(100);
    EXPECT_TRUE(is_in_play(monsters[0]));
    EXPECT_FALSE(body_of(0).flags & object_is_hidden);
}

TEST_F(unit_lives, that_their_own_entrance_or_exit_ends_hide_nothing_else)
{
    start_battle({{swordsman, 0, 20, 60}, {swordsman, 0, 30, 60}, {swordsman, 0, 40, 60}});
    add_group("bits"_tag, make_thing(), 3);
    projectile_definition blast = make_thing(projectile_detonates_immediately);
    blast.damage = {damage_explosion, damage_is_instantaneous, 5000, 0, 1024, 0, 0, 0};
    blast.detonation_tag = "bits"_tag;
    kind_of(0).exit_group = kind_of(0).entrance_group = add_group("boom"_tag, blast);

    teleport_out_monster(monsters[0].identifier, transition_with_own_effect);
    EXPECT_EQ(bring_in_monster(monsters[1].identifier, transition_with_own_effect), NONE);
    EXPECT_EQ(count_team(0), 1);
    for (int16_t index = 0; index < objects.high_water_count; ++index)
        EXPECT_FALSE(objects.get(index) && objects[index].flags & object_is_hidden) << index;
}

TEST_F(unit_lives, that_the_map_marks_as_over_leave_only_remains)
{
    start_battle({{swordsman, 0, 20, 60}, {swordsman, 0, 24, 60}});
    kind_of(0).dying_group = add_group("body"_tag, make_thing(), 3); // stands in for the hard death
    marker_data &marker = *find_marker(marker_unit, monsters[0].identifier);
    delete_monster(0, false);
    marker.flags |= unit_marker_is_corpse;
    EXPECT_EQ(new_monster(&marker), NONE);
    EXPECT_EQ(count_team(0), 1);
    EXPECT_EQ(projectiles.active_count, 3);
}

TEST_F(unit_lives, that_are_healed_of_stone_move_their_limbs_again)
{
    start_battle({{swordsman, 0, 20, 60}});
    set_monster_action(0, action_stoned, sub_action_turning_to_stone);
    run_for(60);
    EXPECT_EQ(body_of(0).ticks_per_frame, 0);
    set_monster_action(0, action_being_healed, 0);
    run_for(100);
    EXPECT_EQ(monsters[0].action, action_idle);
    EXPECT_EQ(body_of(0).tint, 0);
    EXPECT_GT(body_of(0).ticks_per_frame, 0);
}

TEST_F(unit_lives, that_end_as_stone_leave_harmless_rubble)
{
    start_battle({{swordsman, 0, 20, 60}, {swordsman, 0, 24, 60}});
    kind_of(0).exploding_group = add_group("limb"_tag, make_thing(projectile_becomes_dormant_at_rest), 2);
    add_group("insd"_tag, make_thing(projectile_becomes_dormant_at_rest), 3);
    resolve_built_in_projectile_groups();
    set_monster_action(0, action_stoned, sub_action_turning_to_stone);
    damage_context context;
    kill_monster(0, nullptr, context, death_soft);
    ASSERT_EQ(projectiles.active_count, 2 + 3);
    for (int16_t index = 0; index < projectiles.high_water_count; ++index)
        EXPECT_TRUE(!projectiles.get(index) || projectiles[index].flags & projectile_is_harmless) << index;
}

TEST_F(unit_lives, pass_idle_time_in_two_poses_with_a_transition_between)
{
    start_battle({{swordsman, 0, 20, 60}});
    kind_of(0).sequences[sequence_secondary_idle] = walking_pictures;
    kind_of(0).sequences[sequence_transition_to_secondary] = striking_pictures;
    kind_of(0).sequences[sequence_transition_to_primary] = striking_pictures;
    using pose = std::pair<int32_t, int32_t>;
    std::vector<pose> seen;
    for (int32_t tick = 0; tick < 3000 && seen.size() < 5; ++tick) {
        if (const pose now{monsters[0].sub_action, body_of(0).sequence}; seen.empty() || seen.back() != now)
            seen.push_back(now);
        update_monsters();
    }
    const std::vector<pose> round = {{sub_action_primary_idle, idle_pictures},
        {sub_action_transition_to_secondary, striking_pictures}, {sub_action_secondary_idle, walking_pictures},
        {sub_action_transition_to_primary, striking_pictures}, {sub_action_primary_idle, idle_pictures}};
    EXPECT_EQ(seen, round);
}

TEST_F(unit_lives, go_on_after_a_block_and_regain_mana_meanwhile)
{
    start_battle({{swordsman, 0, 20, 60}});
    kind_of(0).maximum_mana = 100;
    kind_of(0).mana_recharge_rate = 30;
    set_monster_action(0, action_blocking, 3);
    for (const int16_t mana : {30, 60, 90, 100}) {
        EXPECT_EQ(monsters[0].action, action_blocking);
        update_monsters();
        EXPECT_EQ(monsters[0].mana, mana);
    }
    EXPECT_EQ(monsters[0].action, action_idle);
}

TEST_F(unit_lives, turn_on_the_spot_before_and_after_a_march_when_they_have_pictures_for_it)
{
    start_battle({{swordsman, 0, 20, 60}});
    kind_of(0).sequences[sequence_turning] = striking_pictures;
    const world_point2d start = get_position(monsters[0]), goal{start.x - 4 * world_one, start.y};
    send_to(goal, quarter_circle);
    std::vector<int32_t> actions;
    for (int32_t tick = 0; tick < 400; ++tick) {
        const world_point2d before = get_position(monsters[0]);
        update_monsters();
        if (actions.empty() || actions.back() != monsters[0].action)
            actions.push_back(monsters[0].action);
        ASSERT_FALSE(monsters[0].action == action_turning && distance2d(before, get_position(monsters[0])));
    }
    std::erase(actions, action_moving);
    EXPECT_EQ(actions, (std::vector<int32_t>{action_turning, action_turning, action_idle}));
    EXPECT_LT(distance2d(goal, get_position(monsters[0])), 85);
    EXPECT_EQ(body_of(0).facing, quarter_circle);
}

TEST_F(unit_lives, leave_tracks_in_snow_and_none_on_grass)
{
    constexpr int32_t first_snow = 24, texels_in_cell = 8;
    start_battle({{swordsman, 0, 20, 60}}, 1, [](mesh_file &mesh) {
        for (int32_t x = first_snow; x < 30; ++x)
            set_cell_terrain_type(mesh.cells[60 * mesh.columns() + x], terrain_snow);
    });
    const auto for_each_texel = [](auto visit) {
        for (int32_t y = 60 * texels_in_cell; y < 61 * texels_in_cell; ++y)
            for (int32_t x = 20 * texels_in_cell; x < 30 * texels_in_cell; ++x)
                visit(*find_landscape_shadow_texel(x, y), x / texels_in_cell);
    };
    for_each_texel([](uint8_t &light, int32_t) { light = 200; });
    send_to({27 * world_one + 256, 60 * world_one + 256});
    run_for(300);
    std::set<int32_t> trodden;
    for_each_texel([&](uint8_t light, int32_t cell) {
        if (light < 200)
            trodden.insert(cell);
    });
    EXPECT_EQ(trodden, (std::set<int32_t>{24, 25, 26, 27}));
}

TEST_F(unit_lives, stir_the_water_that_they_wade_through)
{
    start_battle({{swordsman, 0, 20, 60}}, 1, [](mesh_file &mesh) {
        mesh.media_coverage.clear();
        for (int32_t row = 0; row < 8 * mesh.rows(); ++row)
            mesh.media_coverage.insert(mesh.media_coverage.end(), {24 * 8, 30 * 8, static_cast<uint16_t>(8 * mesh.columns())});
        for (int32_t x = 24; x < 30; ++x) {
            mesh_cell &cell = mesh.cells[60 * mesh.columns() + x];
            cell.flags |= cell_has_media_mask;
            cell.media_height = 4;
        }
    });
    const_cast<media_definition *>(get_map_media())->splash_groups[splash_disturbance] = add_group("ring"_tag, make_thing());
    send_to({27 * world_one, 60 * world_one + 256});
    for (int32_t tick = 0; tick < 300 && !projectiles.active_count; ++tick)
        update_monsters();
    ASSERT_EQ(projectiles.active_count, 1);
    EXPECT_TRUE(body_of(0).flags & object_is_in_media);
    EXPECT_EQ(objects[projectiles[0].object].location.x >> world_one_bits, 24);
}
