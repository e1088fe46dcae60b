#include "simulation/combat/damage.h"
#include "simulation/world/media_coverage.h"
#include "tests/support/small_map.h"

#include <gtest/gtest.h>

using namespace vask;

namespace {

struct objects_on_a_map : small_map {
    void SetUp() override
    {
        ASSERT_TRUE(start_map());
        add_definition(object_definitions, "fall"_tag, &get_default_object_definition());
        object_definitions.flags[0] = definition_version_is_accepted;
    }

    object_definition &definition() { return *object_definitions.get_for_change(0); }
};

constexpr int32_t middle = 32 * 512 + 256;

TEST_F(objects_on_a_map, move_collide_and_rest)
{
    const struct {
        const char *what;
        world_point3d location;
        world_vector3d velocity;
        int16_t obstacle_distance, second_distance; // along x; 0: none
        uint32_t result;
        world_point3d place;
        world_vector3d new_velocity;
    } cases[] = {
        {"falls", {middle, middle, 1000}, {10, 0, 0}, 0, 0, 0, {middle + 10, middle, 998}, {10, 0, -2}},
        {"turns back at the edge", {1000, middle, 1000}, {-50, 0, 0}, 0, 0, object_hit_map_edge, {992, middle, 998},
            {50, 0, -2}},
        {"turns back at the far edge", {64 * 512 - 1000, middle, 1000}, {50, 0, 0}, 0, 0, object_hit_map_edge,
            {64 * 512 - 993, middle, 998}, {-50, 0, -2}},
        {"bounces", {middle, middle, 50}, {0, 0, -98}, 0, 0, object_hit_ground, {middle, middle, 0}, {0, 0, 50}},
        {"rests", {middle, middle, 1}, {2, 0, -2}, 0, 0, object_hit_ground, {middle + 2, middle, 0}, {}},
        {"is pushed out of another object", {middle, middle, 50}, {40, 0, 0}, 220, 0, object_hit_object,
            {middle + 220 - 232, middle, 48}, {-20, 0, -1}},
        {"lands on another object", {middle, middle, 210}, {0, 0, -38}, 20, 0, object_hit_object, {middle, middle, 200},
            {0, 0, 20}},
        {"flies past", {middle, middle, 50}, {10, 0, 0}, 220, 0, 0, {middle + 10, middle, 48}, {10, 0, -2}},
        {"stops between two objects", {middle, middle, 50}, {40, 0, 0}, 220, -150, object_hit_object | object_hit_second_object,
            {middle, middle, 0}, {}},
    };
    for (const auto &it : cases) {
        std::vector<int16_t> others;
        // The cell lists are read from the head: the nearer obstacle is met first.
        for (const int16_t distance : {it.second_distance, it.obstacle_distance})
            if (distance)
                others.push_back(add_object({it.location.x + distance, it.location.y, 0}, {}, object_is_solid));
        const int16_t index = add_object(it.location, it.velocity);
        const uint32_t result = move_object(index);
        const object &moved = objects[index];
        EXPECT_EQ(result & 0xFF7F, it.result) << it.what;
        EXPECT_EQ(moved.location.x, it.place.x) << it.what;
        EXPECT_EQ(moved.location.y, it.place.y) << it.what;
        EXPECT_EQ(moved.location.z, it.place.z) << it.what;
        EXPECT_EQ(moved.velocity.i, it.new_velocity.i) << it.what;
        EXPECT_EQ(moved.velocity.k, it.new_velocity.k) << it.what;
        EXPECT_EQ(result >> 16, it.result & object_hit_object ? static_cast<uint32_t>(others.back()) : 0u) << it.what;
        for (const int16_t other : others)
            delete_object(other);
        delete_object(index);
    }
}

TEST_F(objects_on_a_map, stay_on_a_roof_between_two_others)
{
    get_mesh_cell(32, 32)->flags |= cell_is_under_model;
    add_object({middle - 150, middle, 600}, {}, object_is_solid);
    add_object({middle + 220, middle, 600}, {}, object_is_solid);
    const int16_t index = add_object({middle, middle, 650}, {40, 0, 0});
    EXPECT_TRUE(move_object(index) & object_hit_second_object);
    EXPECT_EQ(objects[index].location.z, 650);
}

TEST_F(objects_on_a_map, fall_and_rise_no_faster_than_their_terminal_velocity)
{
    for (const auto &[gravity, terminal] : {std::pair{-2, -40}, {1, 9}}) {
        definition().gravity = static_cast<int16_t>(gravity);
        definition().terminal_velocity = static_cast<int16_t>(terminal);
        const int16_t index = add_object({middle, middle, gravity < 0 ? 20000 : 1}, {0, 0, -2});
        for (int tick = 0; tick < 100; ++tick)
            move_object(index);
        EXPECT_EQ(objects[index].velocity.k, terminal);
    }
}

TEST_F(objects_on_a_map, come_to_rest_once)
{
    const int16_t index = add_object({middle, middle, 500}, {30, 7, 0});
    int ticks = 0;
    while (!(objects[index].flags & object_came_to_rest) && ++ticks < 1000)
        move_object(index);
    EXPECT_LT(ticks, 1000);
    EXPECT_TRUE(objects[index].flags & object_is_at_rest);
    EXPECT_EQ(objects[index].location.z, 0);
}

TEST_F(objects_on_a_map, swim_sink_and_surface)
{
    for (int i = 0; i < 9; ++i) {
        mesh_cell &cell = *get_mesh_cell(31 + i % 3, 31 + i / 3);
        cell.flags |= cell_has_media_mask;
        cell.media_height = 300;
    }
    std::vector<uint16_t> region;
    for (int row = 0; row < 64 * 8; ++row)
        region.insert(region.end(), {30 * 8, 35 * 8, 64 * 8});
    ASSERT_TRUE(initialize_media_coverage(region));
    const int16_t sinking = add_object({middle, middle, 310}, {0, 0, -20});
    EXPECT_EQ(move_object(sinking), object_entered_media);
    EXPECT_TRUE(objects[sinking].flags & object_is_in_media);
    EXPECT_FALSE(objects[sinking].flags & object_is_under_media);
    objects[sinking].velocity.k = 100;
    EXPECT_EQ(move_object(sinking), object_left_media);

    const int16_t floating = add_object({middle, middle, 301}, {0, 0, -2}, object_floats);
    EXPECT_TRUE(move_object(floating) & object_hit_ground);
    EXPECT_EQ(objects[floating].location.z, 300);
    EXPECT_TRUE(objects[floating].flags & object_rests_on_media);

    const int16_t wading =
        new_object({.at_rest = true, .location = {{middle, middle, 200}}, .collection = load_collection("post"_tag)});
    set_object_sequence(wading, 0);
    EXPECT_TRUE(objects[wading].flags & object_is_in_media);
    EXPECT_FALSE(objects[wading].flags & object_is_under_media) << "he is taller than the water is deep";
}

TEST_F(objects_on_a_map, keep_their_place_in_the_lists_of_the_cells)
{
    const int16_t a = add_object({middle, middle, 0}), b = add_object({middle, middle, 0}),
                  c = add_object({middle + 512, middle, 0});
    const mesh_cell &cell = *get_mesh_cell(32, 32);
    EXPECT_EQ(cell.first_object, b);
    const int16_t copy = duplicate_object(b);
    EXPECT_EQ(objects[b].next_object, copy);
    EXPECT_EQ(objects[copy].next_object, a);
    EXPECT_EQ(objects[copy].identifier, objects[b].identifier);

    attach_object(a, b);
    EXPECT_EQ(cell.first_object, copy);
    objects[a].velocity = {600, 0, 100};
    EXPECT_TRUE(move_object(a) & object_changed_cell);
    EXPECT_EQ(objects[b].location.x, objects[a].location.x);
    EXPECT_EQ(get_mesh_cell(33, 32)->first_object, a);
    EXPECT_EQ(objects[a].next_object, c);

    replace_object(c, copy);
    EXPECT_EQ(cell.first_object, c);
    EXPECT_EQ(objects.get(copy), nullptr);
    delete_object(a);
    EXPECT_EQ(objects.get(b), nullptr) << "what it carried goes with it";
    EXPECT_EQ(get_mesh_cell(33, 32)->first_object, NONE);
    rebuild_cell_object_lists();
    EXPECT_EQ(cell.first_object, c);
    EXPECT_EQ(objects[c].next_object, NONE);
}

TEST_F(objects_on_a_map, let_go_of_what_is_deleted_in_their_hands)
{
    const int16_t carrier = add_object({middle, middle, 0}), load = add_object({middle, middle, 0});
    attach_object(carrier, load);
    delete_object(load);
    const int16_t stranger = add_object({middle, middle, 0});
    ASSERT_EQ(stranger, load);
    delete_object(carrier);
    EXPECT_NE(objects.get(stranger), nullptr);
}

TEST_F(objects_on_a_map, tell_how_far_their_sequence_and_action_have_come)
{
    const int16_t index = add_object({middle, middle, 0});
    objects[index].collection = static_cast<int8_t>(load_collection("post"_tag));
    set_object_sequence(index, 0, 256, object_action_fades_out, 4); // two frames of three ticks; the first is the key
    std::vector<uint32_t> statuses;
    for (int tick = 0; tick < 6; ++tick) {
        animate_object(index);
        statuses.push_back(objects[index].flags & object_animation_mask);
    }
    constexpr uint32_t starts_again = object_advanced_frame | object_finished_sequence | object_reached_key_frame;
    EXPECT_EQ(statuses, (std::vector<uint32_t>{0, 0, object_advanced_frame, 0, object_finished_action, starts_again}));
    object_frame shown;
    get_object_frame(&shown, {}, index);
    EXPECT_EQ(shown.frame, 0);
    EXPECT_EQ(shown.action_progress, 65535 / 4);
}

TEST_F(objects_on_a_map, are_found_along_a_line_when_they_are_solid_and_near_it)
{
    const int16_t self = add_object({middle, middle, 0}, {}, object_is_solid);
    const struct {
        world_point3d offset;
        uint32_t flags;
        bool is_found;
    } cases[] = {
        {{400, 260, 0}, object_is_solid, true},
        {{400, 280, 0}, object_is_solid, false},
        {{400, 0, 300}, object_is_solid, false},
        {{-400, 0, 0}, object_is_solid, false},
        {{400, 0, 0}, 0, false},
    };
    const int16_t farther = add_object({middle + 700, middle, 0}, {}, object_is_solid);
    for (const auto &it : cases) {
        const int16_t other = add_object({middle + it.offset.x, middle + it.offset.y, it.offset.z}, {}, it.flags);
        EXPECT_EQ(find_object_along_line(self, {middle, middle, 100}, 0, 0, 0), it.is_found ? other : farther) << &it - cases;
        delete_object(other);
    }
}

TEST_F(objects_on_a_map, take_damage_as_their_definition_says)
{
    definition().effect_modifiers[fire_modifier] = 512;
    definition().minimum_damage = 10;
    const struct {
        int16_t type;
        uint16_t flags;
        int16_t amount;
        uint16_t result;
        int16_t done;
        bool destroyed;
    } cases[] = {
        {damage_explosion, 0, 100, 0, 100, false},
        {damage_fire, 0, 100, 0, 200, false},
        {damage_explosion, 0, 10, damage_result_missed, 0, false},
        {damage_explosion, 0, 5000, 0, 256, true},
        {damage_charm, 0, 5000, damage_result_missed | damage_result_charms, 0, false},
        {damage_kinetic, damage_can_paralyse | damage_can_stun, 50, damage_result_paralyses | damage_result_stuns, 50, false},
    };
    for (const auto &it : cases) {
        const int16_t index = add_object({middle, middle, 0});
        const damage_definition damage = {.type = it.type, .flags = it.flags};
        uint16_t result;
        int16_t done;
        EXPECT_EQ(damage_object(index, damage, it.amount, 0, &result, &done), it.destroyed) << it.type << " " << it.amount;
        EXPECT_EQ(result, it.result) << it.type << " " << it.amount;
        EXPECT_EQ(done, it.done) << it.type << " " << it.amount;
        EXPECT_EQ(objects[index].vitality, 256 - it.done);
    }
}

TEST_F(objects_on_a_map, run_the_same_from_the_same_seed)
{
    uint32_t checksums[2];
    for (uint32_t &checksum : checksums) {
        dispose_data_array(objects);
        initialize_data_array(objects);
        clear_cell_links(0, 0, 64, 64);
        set_game_random_seed(99);
        for (int i = 0; i < 200; ++i) {
            world_point3d location = {28 * 512, 28 * 512, 400};
            location.x += game_random() % 4096;
            location.y += game_random() % 4096;
            const int16_t index = add_object(
                location, {static_cast<int16_t>(i % 60 - 30), static_cast<int16_t>(i % 17 - 8), 20}, i % 2 * object_is_solid);
            set_object_sequence(index, 0, 256, 0, 0, sequence_all_random);
        }
        for (int tick = 0; tick < 1000; ++tick)
            for (int16_t index = 0; index < objects.high_water_count; ++index) {
                animate_object(index);
                if (!(objects[index].flags & object_is_at_rest))
                    move_object(index);
            }
        checksum = checksum_data_array(objects) ^ get_game_random_seed();
    }
    EXPECT_EQ(checksums[0], checksums[1]);
}

TEST_F(objects_on_a_map, collide_however_large_they_are)
{
    const int16_t moving = add_object({middle, middle, 50}, {10, 0, 0}),
                  standing = add_object({middle + 100, middle, 0}, {}, object_is_solid);
    objects[moving].radius = objects[standing].radius = 25000;
    EXPECT_TRUE(move_object(moving) & object_hit_object);
}

} // namespace
