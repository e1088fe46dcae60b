#include "render/landscape_texels.h"
#include "simulation/combat/damage.h"
#include "tests/support/small_map.h"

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
    int16_t add_house_at(int32_t x, int32_t y, int degrees = 0)
    {
        return new_model({.definition = 0,
            .location = {x, y, 0},
            .facing = static_cast<angle>(upright_facing + degrees * full_circle / 360),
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

    const int16_t ball = add_bare_object({5100, 5600, 100}, {100, 0, 0});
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

TEST_F(map_with_houses, stop_shots_from_all_sides_however_they_are_turned)
{
    ASSERT_TRUE(start_map());
    load_model_definition("hous"_tag);
    for (const int degrees : {0, 15, 45, 100}) {
        const int16_t house = add_house_at(20 * cell, 20 * cell, degrees);
        world_point3d middle;
        transform_model_point_to_world(models[house].location, {}, {cell, cell, 100}, models[house].matrix, &middle);
        int stopped = 0;
        for (int side = 0; side < 24; ++side) {
            world_point3d shot = middle;
            translate_point2d(shot, 3 * cell, static_cast<angle>((side * 15 + 7) * full_circle / 360));
            const int32_t dx = (middle.x - shot.x) / 16, dy = (middle.y - shot.y) / 16;
            for (bool flies = true; flies && distance2d(shot, middle) > 100;) {
                world_point3d next = {shot.x + dx, shot.y + dy, shot.z};
                world_vector3d normal;
                int16_t model;
                flies = !models_collide_with_segment(shot, &next, &normal, &model, 0);
                stopped += !flies;
                shot = next;
            }
        }
        EXPECT_EQ(stopped, 24) << degrees;
        delete_model(house);
    }
}

// Products of such sizes pass 32 bits.
TEST_F(map_with_houses, stop_it_however_large_the_wall_or_its_normal)
{
    const struct {
        const char *what;
        int16_t size, normal;
        world_point3d from, to;
    } cases[] = {
        {"a large wall", 16000, 11585, {500, 500, 6000}, {-500, -500, 6000}},
        {"a long way to a long normal", 500, 32767, {16000, 16000, 100}, {-26000, -26000, 100}},
    };
    ASSERT_TRUE(start_map());
    const int16_t house = add_house_at(0, 0);
    geometry_data &geometry = *geometry_definitions.get_run_time(0);
    for (const auto &it : cases) {
        // One upright triangle across the line x = y.
        const auto back = static_cast<int16_t>(-it.size);
        geometry.vertices = {{it.size, back, 0}, {0, 0, it.size}, {back, it.size, 0}};
        geometry.surfaces = {{.normal = {it.normal, it.normal, 0}, .corners = {{.vertex = 0}, {.vertex = 1}, {.vertex = 2}}}};
        models[house].lowest = {back, back, 0};
        models[house].highest = {it.size, it.size, it.size};
        world_point3d end = it.to;
        world_vector3d normal;
        EXPECT_TRUE(model_intersect_segment(house, it.from, &end, &normal, 0)) << it.what;
        EXPECT_NEAR(end.x, 0, (it.from.x - it.to.x) / 512 + 1) << it.what;
    }
}

TEST_F(map_with_houses, let_neighbours_stand_in_the_corners_that_a_slanted_one_leaves)
{
    ASSERT_TRUE(start_map());
    load_model_definition("hous"_tag);
    const int16_t slanted = add_house_at(20 * cell, 20 * cell, 45);
    const std::string with_one = get_footprints();
    const auto x = static_cast<int16_t>(models[slanted].lowest.x / cell),
               y = static_cast<int16_t>(models[slanted].lowest.y / cell);
    EXPECT_EQ(get_cell_model(x, y), slanted);
    const int16_t neighbour = add_house_at((x - 1) * cell, (y - 1) * cell);
    ASSERT_NE(neighbour, NONE);
    EXPECT_EQ(get_cell_model(x, y), neighbour);
    delete_model(neighbour);
    EXPECT_EQ(get_cell_model(x, y), slanted);
    EXPECT_TRUE(get_footprints() == with_one);
}

TEST_F(map_with_houses, carry_what_keeps_its_height_over_their_roofs)
{
    ASSERT_TRUE(start_map());
    add_house_at(10 * cell, 10 * cell);
    object_definition hovering = get_default_object_definition();
    hovering.flags = object_keeps_height | object_ignores_collisions;
    add_definition(object_definitions, "bird"_tag, &hovering);
    const int16_t bird = new_object({.location = {{9 * cell, 11 * cell, 100}, {32, 0, 0}}, .collection = 0});
    std::vector<int32_t> heights;
    for (int tick = 0; tick < 70; ++tick) {
        move_object(bird);
        heights.push_back(objects[bird].location.z);
    }
    EXPECT_EQ(heights[14], 100);
    EXPECT_EQ(heights[16], 100 + 2 * 32) << "it climbs 32 a tick";
    EXPECT_EQ(heights[40], 512 + 100);
    EXPECT_EQ(heights.back(), 100);

    delete_model(0);
    add_house_at(10 * cell, 10 * cell, 45);
    const world_point3d corner = models[0].lowest;
    const int16_t passer = new_object({.location = {{corner.x - cell, corner.y + cell, 100}, {32, 0, 0}}, .collection = 0});
    for (int tick = 0; tick < 70; ++tick) {
        move_object(passer);
        EXPECT_GE(objects[passer].location.z, 100) << "where a solid cell reaches beyond the wall";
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

// An animation of four frames that stands still, with a shadow of 2 x 1 texels that darkens from frame to frame.
// Its facing is always 0, so the house stands a quarter turn from upright, on the marker's low x side.
struct map_with_a_gate : map_with_houses {
    map_with_a_gate()
    {
        const uint8_t shadows[4][4] = {{200, 255}, {150, 255}, {100, 255}, {50, 255}};
        model_animation_definition gate = get_default_model_animation_definition();
        gate.frame_count = 4;
        for (int16_t frame = 0; frame < 4; ++frame)
            gate.frames[frame] = {.model_tag = "hous"_tag, .permutation = static_cast<int16_t>(frame % 3)};
        gate.shadow_width = 2;
        gate.shadow_height = 1;
        gate.shadow_row_length = 4;
        gate.shadow_offset_x = -64;
        gate.shadows_offset = sizeof(gate);
        gate.shadows_size = sizeof(shadows);
        tag_identifier gate_tag = make_definition_tag(model_animation_definitions, "gate"_tag, gate);
        tag_file_write(gate_tag, sizeof(gate), sizeof(shadows), shadows);
        add_marker(marker_model_animation, add_palette_entry(marker_model_animation, "gate"_tag), 32 * cell, 10 * cell);
    }
};

TEST_F(map_with_a_gate, stamps_the_shadow_of_its_frame_while_it_is_seen)
{
    ASSERT_TRUE(start_map());
    ASSERT_EQ(get_pending_error(), error_none);
    auto draw_frame = [](int16_t frame, cell_span seen) {
        set_model_animation_frame(0, frame);
        render_model_animation_shadows({.first_row = 10, .end_row = 11, .spans = &seen});
        return get_landscape_shadow_texel(32 * 8 - 1, 10 * 8); // the last of its submesh
    };
    EXPECT_EQ(draw_frame(3, {0, 20}), 255);
    EXPECT_EQ(draw_frame(3, {20, 40}), 50);
    EXPECT_EQ(draw_frame(0, {20, 40}), 200) << "a darker frame leaves nothing behind";
    EXPECT_EQ(get_landscape_shadow_texel(32 * 8, 10 * 8), 255);
}

TEST_F(map_with_a_gate, shows_the_damage_of_the_scenery_on_it)
{
    add_scenery_definition("lock"_tag, scenery_affects_model_animation_frame);
    add_scenery_definition("rope"_tag, scenery_destruction_starts_model_animation);
    for (const tag code : {"lock"_tag, "rope"_tag})
        add_marker(marker_scenery, add_palette_entry(marker_scenery, code), 32 * cell - 300, 10 * cell + 200);
    ASSERT_TRUE(start_map());
    const int16_t lock = find_marker(marker_scenery, 1000)->instance, rope = find_marker(marker_scenery, 1001)->instance;
    auto hit = [](int16_t index, int16_t amount) {
        damage_context context;
        context.amount = amount;
        damage_scenery({.type = damage_explosion}, context, index);
        return model_animations[0].frame;
    };
    EXPECT_EQ(hit(lock, 80), 0);
    EXPECT_EQ(hit(lock, 20), 1);
    EXPECT_EQ(objects[lock].location.z, 512) << "it lies on the new frame's roof";
    EXPECT_EQ(hit(lock, 155), 2);
    EXPECT_EQ(hit(lock, 1), 3);

    hit(rope, 255);
    EXPECT_FALSE(model_animations[0].is_running);
    hit(rope, 1);
    EXPECT_TRUE(model_animations[0].is_running);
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
