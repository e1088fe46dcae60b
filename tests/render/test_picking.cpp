#include "tests/support/rendered_map.h"

#include "render/landscape_texels.h"
#include "render/picking.h"

#include <cmath>
#include <cstdlib>

using namespace vask;

namespace {

struct picking : rendered_map {
    picking() { frame = new_bitmap(1024, 768, 0, pixel_format_565); }

    // Steep enough to hide ground, and smooth enough for blocks of low detail.
    void start_hills()
    {
        for (int32_t y = 0; y < mesh.rows(); ++y)
            for (int32_t x = 0; x < mesh.columns(); ++x)
                mesh.cells[static_cast<size_t>(y * mesh.columns() + x)].height =
                    static_cast<int16_t>(1100 * std::sin(x * 0.37) * std::cos(y * 0.23));
        start_map();
    }

    // Calls check(pixel, ground picked there) all over the frame, to its last row and column, from all sides.
    template <class checker> void pick_ground_everywhere(checker check)
    {
        for (int camera = 0; camera < 6; ++camera) {
            SCOPED_TRACE(camera);
            look_at(64 + 9 * std::sin(camera), 64 + 9 * std::cos(camera), camera * 61, 33 + camera % 3 * 4, 8 + camera);
            draw();
            for (int16_t y = 0; y < frame.height; y += 13)
                for (int16_t x = 0; x < frame.width; x += 31) {
                    const pick_query query = pick({x, y}, pick_ground_point);
                    ASSERT_EQ(query.result, picked_ground_point) << x << ", " << y;
                    ASSERT_NO_FATAL_FAILURE(check(point2d{x, y}, query.ground_point)) << x << ", " << y;
                }
        }
    }

    static pick_query pick(const point2d &pixel, uint32_t flags)
    {
        pick_query query;
        start_pick_at_point(query, pixel, flags);
        pick_next_object(query);
        return query;
    }
};

TEST_F(picking, the_ground_that_is_picked_is_the_one_painted_there)
{
    constexpr seen_thing colors[4] = {land, water, red_figure, yellow_figure};
    const auto get_color = [&](int32_t x, int32_t y) {
        return colors[(x >> 2 & 1) | (y >> 1 & 2)];
    }; // of a texel; squares of half a cell
    start_hills();
    for (int32_t y = 0; y < mesh.rows() * 8; ++y)
        for (int32_t x = 0; x < mesh.columns() * 8; ++x)
            get_landscape_texture((y >> 8) * mesh.header.submesh_width + (x >> 8))[(y & 255) * 256 + (x & 255)] =
                get_color(x, y);

    constexpr int32_t reach = 2; // pixels share a sample in pairs
    int32_t picks = 0, agreements = 0;
    pick_ground_everywhere([&](const point2d &pixel, const world_point2d &ground) {
        bool is_there = false;
        for (int32_t y = std::max(pixel.y - reach, 0); y <= std::min(pixel.y + reach, frame.height - 1); ++y)
            for (int32_t x = std::max(pixel.x - reach, 0); x <= std::min(pixel.x + reach, frame.width - 1); ++x)
                is_there |= get_thing_at(x, y) == get_color(ground.x >> 6, ground.y >> 6);
        ++picks;
        agreements += is_there;
    });
    EXPECT_GT(
        agreements, picks * 99 / 100); // a row of pixels is in perspective only at its ends: long ones across a slope stray
}

// Blocks of low detail are drawn a little above or below the ground on which units stand.
TEST_F(picking, in_full_detail_what_stands_on_the_picked_ground_is_under_the_mouse)
{
    start_hills();
    mark_mesh_lod_full_detail(0, 0, mesh.columns(), mesh.rows());
    pick_ground_everywhere([&](const point2d &pixel, const world_point2d &ground) {
        const point2d feet = find_on_screen({ground.x, ground.y, get_mesh_height(ground, surface_ground)});
        ASSERT_LE(std::max(std::abs(feet.x - pixel.x), std::abs(feet.y - pixel.y)), 2);
    });
}

TEST_F(picking, a_house_gives_its_points_back_and_hides_who_is_behind_it)
{
    start_map();
    const int16_t house = add_house(64, 64);
    const int32_t x = 64 * world_one, y = 64 * world_one;
    const int16_t hidden = add_figure(red_figure, x, y + 620);
    look_at(64, 64, 80, 25);
    draw();
    for (const world_point3d &point : {world_point3d{x - 480, y - 512, 570}, {x + 480, y - 512, 30}, {x + 400, y + 400, 600}}) {
        const pick_query query = pick(find_on_screen(point), pick_model_point | pick_ground_point);
        ASSERT_EQ(query.result, picked_model_point);
        EXPECT_EQ(query.model, house);
        EXPECT_LT(distance3d(query.model_point, point), 24);
    }
    const point2d covered = find_on_screen({x, y + 620, 200});
    EXPECT_EQ(pick(covered, pick_objects | pick_model_point).result, picked_model_point);
    EXPECT_EQ(pick(covered, pick_objects).object, hidden);

    // As are the triangles of an object.
    const point2d corner = find_on_screen({x - 512, y - 512, 600});
    EXPECT_EQ(pick(corner, pick_model_vertices).result, picked_model_vertex);
    for (render_item *item : *get_current_render_list())
        item->flags |= render_item_is_not_pickable;
    EXPECT_EQ(pick(corner, pick_model_vertices).result, picked_nothing);
    EXPECT_EQ(pick(covered, pick_model_point).result, picked_nothing);
}

TEST_F(picking, a_near_miss_finds_the_nearest_figure_once)
{
    start_map();
    const int32_t x = 64 * world_one, y = 64 * world_one;
    const int16_t figures_seen[2] = {add_figure(red_figure, x - 120, y), add_figure(yellow_figure, x + 120, y)};
    look_at(64, 64, 90);
    draw();
    for (const int side : {0, 1}) {
        objects[figures_seen[side]].flags &= ~static_cast<uint32_t>(object_is_solid);
        const point2d between = find_on_screen({x + (side ? 17 : -17), y, 200});
        EXPECT_EQ(pick(between, pick_objects).result, picked_nothing);
        pick_query query = pick(between, pick_objects | pick_is_tolerant | pick_ground_point);
        ASSERT_EQ(query.result, picked_object);
        EXPECT_EQ(query.object, figures_seen[side]);
        EXPECT_TRUE(query.is_near_miss);
        EXPECT_EQ(pick_next_object(query), picked_ground_point);
        EXPECT_EQ(pick_next_object(query), picked_nothing);
        EXPECT_EQ(pick(find_on_screen({x + (side ? 120 : -120), y, 200}), pick_objects | pick_solid_objects_only).result,
            picked_nothing);
    }
}

} // namespace
