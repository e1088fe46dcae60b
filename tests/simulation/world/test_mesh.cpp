#include "render/landscape_texels.h"
#include "simulation/presentation.h"
#include "simulation/world/media_coverage.h"
#include "tests/support/small_map.h"

#include <gtest/gtest.h>
#include <set>

using namespace vask;

namespace {

struct flat_mesh : testing::Test {
    flat_mesh()
    {
        initialize_world_math();
        build_normal_table();
        mesh_file mesh;
        build_new_mesh(mesh, "map "_tag, "dry "_tag, 2, 2);
        set_loaded_mesh(std::move(mesh));
        set_game_random_seed(7);
    }
    ~flat_mesh() override { dispose_mesh(); }

    // Heights 0, 100, 200 and 400 around a cell, clockwise but for the last two: (0, 0) (1, 0) (0, 1) (1, 1).
    static void tilt(int32_t x, int32_t y)
    {
        get_mesh_cell(x, y)->height = 0;
        get_mesh_cell(x + 1, y)->height = 100;
        get_mesh_cell(x, y + 1)->height = 200;
        get_mesh_cell(x + 1, y + 1)->height = 400;
    }
};

TEST_F(flat_mesh, interpolates_heights_in_each_kind_of_triangle)
{
    tilt(4, 4); // split from (0, 0) to (1, 1)
    tilt(9, 4); // split from (1, 0) to (0, 1)
    // clang-format off
    const struct { int32_t cell, fx, fy, height; triangle_kind kind; } cases[] = {
        {4, 0, 0, 0, triangle_even_second}, {4, 128, 384, 200, triangle_even_first}, {4, 384, 128, 150, triangle_even_second},
        {4, 256, 256, 200, triangle_even_second}, {4, 0, 256, 100, triangle_even_first},
        {9, 0, 0, 0, triangle_odd_first}, {9, 128, 128, 75, triangle_odd_first}, {9, 384, 384, 275, triangle_odd_second},
        {9, 256, 256, 150, triangle_odd_second}, {9, 256, 255, 149, triangle_odd_first},
    };
    // clang-format on
    for (const auto &it : cases) {
        const world_point2d point = {it.cell * 512 + it.fx, 4 * 512 + it.fy};
        EXPECT_EQ(get_mesh_height(point, surface_ground), it.height) << it.cell << " " << it.fx << " " << it.fy;
        EXPECT_EQ(get_cell_triangle(point.x, point.y), it.kind) << it.cell << " " << it.fx << " " << it.fy;
    }
}

TEST_F(flat_mesh, tells_media_and_terrain_of_each_triangle)
{
    mesh_cell &cell = *get_mesh_cell(4, 4);
    cell.flags = 0x3A | cell_first_triangle_has_media;
    cell.media_height = 50;
    EXPECT_EQ(get_terrain_type(4 * 512 + 100, 4 * 512 + 400), 3);
    EXPECT_EQ(get_terrain_type(4 * 512 + 400, 4 * 512 + 100), 10);
    EXPECT_TRUE(point_in_media(4 * 512 + 100, 4 * 512 + 400));
    EXPECT_FALSE(point_in_media(4 * 512 + 400, 4 * 512 + 100));
    EXPECT_EQ(get_mesh_height(4 * 512, 4 * 512, surface_top), 50);
    EXPECT_EQ(get_mesh_height(4 * 512, 4 * 512, surface_ground), 0);
    cell.flags |= cell_is_under_model;
    EXPECT_EQ(get_mesh_height(4 * 512, 4 * 512, surface_top), -4096);
    EXPECT_EQ(get_mesh_height(64 * 512 - 1, 64 * 512 - 1, surface_top), 0) << "the far corner";
}

TEST_F(flat_mesh, has_normals_in_rings_around_straight_up)
{
    constexpr int ring_sizes[] = {1, 7, 13, 19, 25, 31, 36, 41, 45, 38};
    int index = 0;
    for (const int size : ring_sizes) {
        for (int i = 0; i < size; ++i)
            EXPECT_EQ(mesh_normals[index + i].z, mesh_normals[index].z) << index + i;
        index += size;
        EXPECT_TRUE(index == 256 || mesh_normals[index].z < mesh_normals[index - 1].z) << index;
    }
    EXPECT_EQ(index, 256);

    tilt(4, 4);
    recalculate_mesh_normals(0, 0, 64, 64);
    EXPECT_EQ(get_mesh_cell(20, 20)->normals, 0);
    const mesh_normal *slope = get_mesh_normal(4 * 512 + 400, 4 * 512 + 100); // rises 100 along x, 300 along y
    EXPECT_LT(slope->x, -1000);
    EXPECT_LT(slope->y, 2 * slope->x);
}

TEST_F(flat_mesh, walks_every_cell_of_a_line_and_none_beside_the_map)
{
    for (int round = 0; round < 20000; ++round) {
        world_point2d from, to;
        for (int32_t *coordinate : {&from.x, &from.y, &to.x, &to.y})
            *coordinate = game_random() % (64 * 512);
        if (round % 4 == 0)
            to.x = from.x % 2048; // along the edge too
        int32_t x = from.x >> 9, y = from.y >> 9, count = 0;
        EXPECT_FALSE(walk_cells_along_line(from, to, [&](int16_t next_x, int16_t next_y) {
            EXPECT_TRUE(cell_is_on_mesh(next_x, next_y));
            EXPECT_LE(std::abs(next_x - x) + std::abs(next_y - y), count++ ? 3 : 0);
            x = next_x, y = next_y;
            return false;
        }));
        EXPECT_LE(std::abs((to.x >> 9) - x) + std::abs((to.y >> 9) - y), 2)
            << from.x << "," << from.y << " " << to.x << "," << to.y;
    }
    int calls = 0;
    EXPECT_FALSE(walk_cells_along_line({905, 1500}, {5, 505}, [&](int16_t x, int16_t) { return ++calls, x < 0; }));
    EXPECT_TRUE(walk_cells_along_line({0, 0}, {5000, 5000}, [&](int16_t x, int16_t) { return x == 3; }));
}

TEST_F(flat_mesh, needs_detail_where_it_bends_or_something_stands)
{
    const uint16_t *lod = get_mesh_lod_data();
    EXPECT_EQ(lod[5 * 32 + 5], 0x00F0);
    get_mesh_cell(10, 10)->model = 0;
    rebuild_mesh_lod_data(10, 10, 10, 10);
    EXPECT_EQ(lod[5 * 32 + 5], 0x00F0 | 8 | 1);
    EXPECT_EQ(lod[4 * 32 + 5], 0x00F0 | 4) << "the block above shares the edge";
    get_mesh_cell(10, 10)->model = NONE;
    for (int i = 0; i < 4; ++i)
        get_mesh_cell(10 + i % 2, 10 + i / 2)->flags |= cell_has_media_mask;
    rebuild_mesh_lod_data(10, 10, 10, 10);
    EXPECT_EQ(lod[5 * 32 + 5], 0xFFF0);
    EXPECT_EQ(lod[4 * 32 + 5], 0x00F0);
    mark_mesh_lod_full_detail(20, 20, 20, 20);
    EXPECT_EQ(lod[10 * 32 + 10] & 15, 15);
    EXPECT_EQ(lod[10 * 32 + 11] & 15, 8);
}

TEST_F(flat_mesh, derives_where_media_meets_the_ground)
{
    for (int i = 0; i < 4; ++i)
        get_mesh_cell(10 + i % 2, 10 + i / 2)->flags |= cell_has_media_mask;
    update_vertex_flags(0, 0, 64, 64);
    EXPECT_EQ(get_mesh_cell(10, 10)->flags & 0x500, cell_vertex_at_media_height);
    EXPECT_EQ(get_mesh_cell(11, 11)->flags & 0x500, cell_vertex_at_media_height | cell_vertex_moves_with_waves);
    EXPECT_EQ(get_mesh_cell(12, 12)->flags & 0x500, cell_vertex_at_media_height);
    EXPECT_EQ(get_mesh_cell(13, 12)->flags & 0x500, 0);
}

TEST_F(small_map, the_sea_ends_with_the_map)
{
    mesh.media_coverage.clear();
    for (int row = 0; row < 512; ++row)
        mesh.media_coverage.insert(mesh.media_coverage.end(), {400, 512});
    ASSERT_TRUE(start_map());
    const struct {
        int32_t x, y;
        bool is_wet;
    } cases[] = {{511, 0, true}, {511, 511, true}, {512, 5, false}, {-1, 5, false}, {450, -1, false}, {450, 512, false}};
    for (const auto &it : cases)
        EXPECT_EQ(point_in_media_coverage(it.x, it.y), it.is_wet) << it.x << ", " << it.y;
}

TEST_F(small_map, blood_stays_on_dry_land)
{
    mesh.media_coverage.clear();
    for (int row = 0; row < 64 * 8; ++row)
        mesh.media_coverage.insert(mesh.media_coverage.end(), {100, 200, 64 * 8});
    ASSERT_TRUE(start_map());
    EXPECT_FALSE(point_in_media_coverage(100, 5)) << "a boundary itself lies outside";
    EXPECT_TRUE(point_in_media_coverage(101, 5));
    EXPECT_TRUE(point_in_media_coverage(200, 5));
    EXPECT_FALSE(point_in_media_coverage(201, 5));
    bloody_landscape_at_point({300 * 64, 300 * 64});
    EXPECT_EQ(get_landscape_texel(300, 300), 99);
    EXPECT_LT(get_landscape_shadow_texel(300, 300), 250);
    bloody_landscape_at_point({150 * 64, 300 * 64});
    EXPECT_EQ(get_landscape_texel(150, 300), 10);
}

} // namespace
