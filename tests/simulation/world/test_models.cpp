#include "tests/simulation/world/small_map.h"

#include <gtest/gtest.h>

using namespace vask;

namespace {

constexpr int32_t cell = 512;

struct map_with_houses : small_map {
    int16_t palette_index;

    map_with_houses()
    {
        add_house("hous"_tag, 3);
        palette_index = add_palette_entry(marker_model, "hous"_tag);
    }
    int16_t add_house_at(int32_t x, int32_t y, int16_t permutation = 0)
    {
        return new_model({.definition = 0,
            .permutation = permutation,
            .location = {x, y, 0},
            .facing = upright_facing,
            .elevation = upright_elevation});
    }
    static std::string get_footprints()
    {
        std::string terrain;
        for (int32_t i = 0; i < 64 * 64; ++i)
            terrain += std::to_string(loaded_mesh.cells[i].flags & (cell_is_under_model | 255)) + "," +
                std::to_string(loaded_mesh.cells[i].model) + " ";
        return terrain;
    }
};

TEST_F(map_with_houses, leave_no_trace_when_they_go_or_find_no_place)
{
    ASSERT_TRUE(start_map());
    ASSERT_EQ(get_pending_error(), error_none);
    const std::string empty = get_footprints();
    ASSERT_NE(load_model_definition("hous"_tag), NONE);
    const int16_t first = add_house_at(10 * cell, 10 * cell);
    ASSERT_EQ(first, 0);
    EXPECT_EQ(get_cell_model(11, 11), first);
    EXPECT_EQ(get_cell_model(12, 11), NONE);
    EXPECT_EQ(get_terrain_type(11 * cell, 11 * cell), terrain_impassable);
    EXPECT_EQ(get_mesh_height(11 * cell, 11 * cell, surface_top), no_height);

    const std::string with_one = get_footprints();
    EXPECT_EQ(add_house_at(11 * cell, 11 * cell), NONE);
    EXPECT_EQ(get_footprints(), with_one);
    for (const world_point2d &corner :
        {world_point2d{-cell, -cell}, world_point2d{63 * cell, 63 * cell}, world_point2d{70 * cell, 0}})
        EXPECT_NE(add_house_at(corner.x, corner.y), NONE) << "partly or wholly beside the map";
    for (int16_t index = 0; index < models.high_water_count; ++index)
        if (models.get(index))
            delete_model(index);
    EXPECT_EQ(get_footprints(), empty);
}

TEST_F(map_with_houses, leave_no_trace_when_they_have_turned_or_shrunk)
{
    ASSERT_TRUE(start_map());
    const std::string empty = get_footprints();
    load_model_definition("hous"_tag);
    for (const auto &[turn, scale] : {std::pair<angle, int16_t>{quarter_circle, 512}, {0, 64}}) {
        const int16_t house = add_house_at(10 * cell, 10 * cell);
        std::ranges::fill(models[house].scale, scale);
        set_model_angles(house, upright_facing + turn, upright_elevation);
        delete_model(house);
        EXPECT_TRUE(get_footprints() == empty) << turn << ", " << scale;
    }
}

TEST_F(map_with_houses, stop_what_meets_their_walls)
{
    ASSERT_TRUE(start_map());
    load_model_definition("hous"_tag);
    const int16_t house = add_house_at(10 * cell, 10 * cell); // x and y 5120 to 6144, z 0 to 512
    // clang-format off
    const struct { const char *what; world_point3d from, to; bool hits; world_point3d end; int32_t push; } cases[] = {
        {"through a wall", {5000, 5600, 100}, {5300, 5600, 100}, true, {5120, 5600, 100}, 0},
        {"pushed off it", {5000, 5600, 100}, {5300, 5600, 100}, true, {5090, 5600, 100}, 30},
        {"onto the roof", {5600, 5600, 1000}, {5600, 5600, 100}, true, {5600, 5600, 512}, 30},
        {"over it", {5000, 5600, 600}, {5300, 5600, 600}, false, {5300, 5600, 600}, 0},
        {"beside it", {5000, 5000, 100}, {5300, 5000, 100}, false, {5300, 5000, 100}, 0},
    };
    // clang-format on
    for (const auto &it : cases) {
        world_point3d end = it.to;
        world_vector3d normal;
        int16_t model = NONE;
        EXPECT_EQ(models_collide_with_segment(it.from, &end, &normal, &model, it.push), it.hits) << it.what;
        EXPECT_NEAR(end.x, it.end.x, 2) << it.what;
        EXPECT_NEAR(end.z, it.end.z, 2) << it.what;
        EXPECT_EQ(model, it.hits ? house : NONE) << it.what;
    }
    bool near_start, near_end;
    EXPECT_TRUE(models_obstruct_trajectory({4700, 5600, 100}, {5700, 5600, 100}, 0, &near_start, &near_end));
    EXPECT_FALSE(models_obstruct_trajectory({1000, 5600, 100}, {12000, 5600, 100}, 0, &near_start, &near_end))
        << "only the ends of a long way count";
    EXPECT_TRUE(models_obstruct_trajectory({1000, 5600, 100}, {7000, 5600, 100}, 0, &near_start, &near_end));
    EXPECT_FALSE(near_start);

    object_placement placement;
    placement.location.location = {5100, 5600, 100};
    placement.location.velocity = {100, 0, 0};
    placement.collection = 0;
    const int16_t ball = new_object(placement);
    EXPECT_EQ(move_object(ball), object_hit_ground);
    EXPECT_LT(objects[ball].velocity.i, 0);
    EXPECT_LE(objects[ball].location.x, 5120);

    for (const int16_t scale : {int16_t{32}, int16_t{2048}}) {
        std::fill(std::begin(models[house].scale), std::end(models[house].scale), scale);
        rebuild_model_transform(house);
        world_point3d end = {5300, 5600, 100};
        world_vector3d normal;
        EXPECT_FALSE(model_intersect_segment(house, {5000, 5600, 100}, &end, &normal, 0)) << scale;
    }
}

TEST(model_transform, takes_points_to_the_world_and_back)
{
    initialize_world_math();
    const int16_t scales[][3] = {{512, 512, 512}, {1024, 512, 512}, {300, 700, 512}};
    for (const int16_t(&scale)[3] : scales) {
        world_matrix rotation;
        build_rotation_matrix(rotation, 16384 * 2, upright_elevation);
        model_matrix matrix, inverse;
        ASSERT_TRUE(build_model_transform({rotation.rows[0].i, rotation.rows[1].i, rotation.rows[2].i},
            {rotation.rows[0].k, rotation.rows[1].k, rotation.rows[2].k}, scale, &matrix, &inverse));
        const world_vector3d origin = {5, 6, 7}, point = {300, -200, 90};
        world_point3d in_world;
        world_vector3d back;
        transform_model_point_to_world({1000, 1000, 0}, origin, point, matrix, &in_world);
        transform_world_point_to_model({1000, 1000, 0}, origin, in_world, inverse, &back);
        EXPECT_NEAR(back.i, point.i, scale[0] == 512 ? 0 : 5);
        EXPECT_NEAR(back.j, point.j, scale[0] == 512 ? 0 : 5);
        EXPECT_NEAR(back.k, point.k, scale[0] == 512 ? 0 : 5);
    }
}

TEST(model_transform, takes_the_largest_points_and_scales)
{
    model_matrix matrix;
    for (auto &row : matrix.elements)
        std::ranges::fill(row, 32000);
    world_point3d in_world;
    transform_model_point_to_world({}, {}, {32000, 32000, 32000}, matrix, &in_world);
    EXPECT_EQ(in_world.x, 3 * 32000 / 512.0 * 32000);
}

TEST(model_normals, end_straight_down)
{
    initialize_world_math();
    initialize_models();
    EXPECT_EQ(get_model_normal(0).k, 16384);
    EXPECT_EQ(get_model_normal(number_of_model_normals - 1).k, -16384);
    EXPECT_EQ(find_nearest_model_normal({0, 0, -9000}), number_of_model_normals - 1);
}

TEST_F(map_with_houses, follow_one_another_in_an_animation)
{
    add_house("wall"_tag);
    const struct {
        uint32_t flags;
        const char *frames;
    } cases[] = {
        {model_animation_starts_running | model_animation_loops, "012301230123"},
        {model_animation_starts_running | model_animation_goes_back_and_forth, "012332100123"},
        {model_animation_starts_running, "012333333333"},
        {0, "000000000000"},
    };
    tag code = "ani0"_tag;
    for (const auto &it : cases) {
        model_animation_definition definition{.flags = it.flags, .frame_count = 4, .ticks_per_frame = 0};
        for (int frame = 0; frame < 4; ++frame)
            definition.frames[frame] = {
                .model_tag = frame < 3 ? "hous"_tag : "wall"_tag, .permutation = static_cast<int16_t>(frame % 3)};
        definition.first_frame_sound_tag = definition.last_frame_sound_tag = no_tag;
        make_definition_tag(model_animation_definitions, code, definition);
        add_marker(marker_model_animation, add_palette_entry(marker_model_animation, code), 10 * cell,
            (10 + 4 * (&it - cases)) * cell);
        ++code;
    }
    ASSERT_TRUE(start_map());
    ASSERT_EQ(get_pending_error(), error_none);
    const int16_t house = model_animations[0].model;
    for (size_t tick = 0; tick < 12; ++tick) {
        for (int16_t i = 0; i < 4; ++i) {
            const model_animation &it = model_animations[i];
            EXPECT_EQ(it.identifier, 1000 + i);
            EXPECT_EQ(it.frame, cases[i].frames[tick] - '0') << i << " at tick " << tick;
            ASSERT_NE(models.get(it.model), nullptr);
            EXPECT_EQ(models[it.model].permutation, it.frame % 3);
            EXPECT_EQ(models[it.model].animation, i);
        }
        EXPECT_TRUE(tick > 2 || model_animations[0].model == house) << "another permutation keeps the model";
        update_model_animations();
    }

    delete_model(model_animations[0].model);
    ASSERT_EQ(add_house_at(30 * cell, 30 * cell), model_animations[0].model) << "another house takes the free place";
    delete_model_animation(0);
    EXPECT_NE(get_cell_model(30, 30), NONE);
}

TEST_F(map_with_houses, refuse_damaged_definitions)
{
    const struct {
        const char *what;
        tag group;
        uint32_t offset;
        uint16_t value;
    } cases[] = {
        {"a corner without its vertex", "geom"_tag, 128 + 48 + 32, 8},
        {"too many vertices", "geom"_tag, 10, 2049},
        {"surfaces", "geom"_tag, 12, 11},
        {"data", "geom"_tag, 76, 0x7FFF},
        {"negative data", "geom"_tag, 80, 0xFFFF},
        {"vertex flags", "mode"_tag, 10, 7},
        {"no permutations", "mode"_tag, 12, 0},
        {"footprint", "mode"_tag, 14, 5},
        {"data", "mode"_tag, 56, 0x7FFF},
    };
    ASSERT_TRUE(start_map());
    tag code = "bad0"_tag;
    for (const auto &it : cases) {
        add_house(++code);
        tag_identifier damaged = find_tag(it.group, code);
        uint8_t bytes[2];
        write_big_endian_16(bytes, it.value);
        tag_file_write(damaged, it.offset, 2, bytes);
        EXPECT_EQ(load_model_definition(code), NONE) << it.what;
        EXPECT_NE(get_pending_error(), error_none);
        clear_pending_error();
    }
}

} // namespace
