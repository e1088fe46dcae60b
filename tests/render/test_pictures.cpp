#include "tests/support/rendered_map.h"

#include "render/landscape_texels.h"
#include "render/object_rendering.h"
#include "render/render_list_debug.h"
#include "render/sprites.h"
#include "render/volatile_maps.h"
#include "simulation/presentation.h"

#include <cmath>

using namespace vask;

namespace {

struct pictures : rendered_map {
    void add_hills()
    {
        for (int32_t y = 0; y < mesh.rows(); ++y)
            for (int32_t x = 0; x < mesh.columns(); ++x)
                mesh.cells[static_cast<size_t>(y * mesh.columns() + x)].height =
                    static_cast<int16_t>(400 * std::sin(x * 0.37) * std::cos(y * 0.23) + 60 * std::sin(x * 1.9 + y));
    }
};

} // namespace

TEST_F(pictures, the_ground_has_no_cracks)
{
    add_hills();
    add_pond();
    start_map();
    for (int camera = 0; camera < 24; ++camera)
        for (const uint32_t filter : {0u, uint32_t{view_filters_landscape}}) {
            look_at(
                75 + 11 * std::sin(camera), 64 + 13 * std::cos(camera), camera * 15, 32 + camera % 5 * 3, 3 + camera % 4 * 3);
            view.time = static_cast<uint32_t>(camera * 50);
            draw(filter);
            EXPECT_EQ(count(nothing), 0) << "camera " << camera;
        }
}

TEST_F(pictures, only_the_water_moves_while_all_else_rests)
{
    add_hills();
    add_pond();
    start_map();
    add_house(70, 70);
    look_at(pond_column, pond_row + 3, 60);
    draw(view_filters_landscape);
    const std::vector<uint8_t> first(frame.pixels, frame.pixels + frame.bytes_per_row * frame.height);
    int32_t moved = 0;
    for (view.time = 1; view.time < 64; ++view.time) {
        draw(view_filters_landscape);
        for (int32_t y = 0; y < frame.height; ++y)
            for (int32_t x = 0; x < frame.width; ++x)
                if (std::memcmp(&first[static_cast<size_t>(y * frame.bytes_per_row + 2 * x)], get_bitmap_row(frame, y) + 2 * x,
                        2) != 0) {
                    const bool is_shore = get_thing_at(x, y) == water || (x > 1 && get_thing_at(x - 2, y) == water) ||
                        (y > 1 && get_thing_at(x, y - 2) == water) ||
                        (x < frame.width - 2 && get_thing_at(x + 2, y) == water) ||
                        (y < frame.height - 2 && get_thing_at(x, y + 2) == water);
                    ASSERT_TRUE(is_shore) << x << ", " << y;
                    ++moved;
                }
    }
    EXPECT_GT(moved, 0);
}

TEST_F(pictures, a_fence_is_seen_from_its_front_while_both_its_posts_stand)
{
    make_definition_tag(connector_definitions, "fenc"_tag,
        {.collection_reference_tag = "figs"_tag, .normal_sequence = 2, .height_fraction = 256, .piece_length = world_one});
    start_map();
    connector_point posts[2];
    for (int32_t i = 0; i < 2; ++i) {
        const int32_t x = 64 * world_one, y = (61 + 6 * i) * world_one;
        const int16_t post = add_figure(red_figure, x, y);
        posts[i] = {i == 0, post, objects[post].identifier, x, y};
    }
    ASSERT_NE(new_connector(load_definition(connector_definitions, "fenc"_tag), posts, 2), NONE);
    const auto look_at_middle = [&](double yaw) {
        look_at(64, 64, yaw);
        draw();
        const point2d middle = find_on_screen({64 * world_one, 64 * world_one + 256, 200});
        return get_thing_at(middle.x, middle.y);
    };
    EXPECT_EQ(look_at_middle(20), white_wall);
    EXPECT_EQ(look_at_middle(200), land);
    get_mesh_cell(64, 61)->flags |= cell_is_reflective;
    look_at_middle(20);
    const auto pieces = get_items(sprite_triangle_item);
    const auto is_reflection = [](const render_item *item) { return (item->flags & render_item_is_in_second_pass) != 0; };
    EXPECT_EQ(2 * std::ranges::count_if(pieces, is_reflection), std::ssize(pieces)) << "one post stands by the water";
    delete_object(posts[1].object);
    EXPECT_EQ(look_at_middle(20), land);
}

TEST_F(pictures, the_nearer_thing_covers_the_farther_one)
{
    start_map();
    ASSERT_NE(add_house(64, 64), NONE);
    const int32_t x = 64 * world_one, y = 64 * world_one;
    add_figure(red_figure, x, y - 700); // in front, seen from lower y
    add_figure(yellow_figure, x, y + 620);
    look_at(64, 64, 90, 20);
    draw();
    EXPECT_GT(count(red_figure), 100);
    EXPECT_EQ(count(yellow_figure), 0);
    EXPECT_GT(count(white_wall), 2000);

    look_at(64, 64, 270, 20);
    draw();
    EXPECT_EQ(count(red_figure), 0);
    EXPECT_GT(count(yellow_figure), 100);

    add_figure(red_figure, x + 20, y + 800);
    draw();
    const point2d middle = find_on_screen({x + 20, y + 800, 200});
    EXPECT_EQ(get_thing_at(middle.x, middle.y), red_figure);
}

TEST_F(pictures, water_cuts_and_mirrors_what_stands_in_it_and_nothing_else)
{
    add_pond();
    start_map();
    const int32_t x = pond_column * world_one, y = pond_row * world_one;
    const int16_t wading = add_figure(red_figure, x, y);
    const int16_t beside = add_figure(yellow_figure, x, y - (pond_radius + 1) * world_one); // nearer, on dry land
    look_at(pond_column, pond_row, 90, 30, 18);
    draw();
    EXPECT_EQ(objects[wading].location.z, -200);

    const point2d surface = find_on_screen({x, y, 0}), head = find_on_screen({x, y, 190}), image = find_on_screen({x, y, -190});
    EXPECT_EQ(get_thing_at(head.x, (surface.y + head.y) / 2), red_figure);
    EXPECT_EQ(get_thing_at(image.x, (surface.y + image.y) / 2), red_figure); // its upper half, upside down
    EXPECT_NE(get_thing_at(head.x, head.y - 8), red_figure);
    EXPECT_EQ(get_thing_at(image.x, image.y + 8), water);

    const world_point3d &feet = objects[beside].location;
    const point2d below = find_on_screen({feet.x, feet.y, feet.z - 150});
    EXPECT_EQ(get_thing_at(below.x, below.y), land);

    draw(view_has_no_reflections);
    EXPECT_EQ(get_thing_at(image.x, (surface.y + image.y) / 2), water);
}

TEST_F(pictures, the_water_dims_what_it_mirrors_while_that_fades)
{
    media_definition media = get_default_media_definition();
    media.collection_reference_tag = "figs"_tag;
    media.reflection_transparency = 20000;
    make_definition_tag(media_definitions, "pond"_tag, media);
    add_pond();
    start_map();
    object &figure = objects[add_figure(red_figure, pond_column * world_one, pond_row * world_one)];
    look_at(pond_column, pond_row, 90, 30, 18);
    const struct {
        uint8_t action;
        int8_t tick;
        uint16_t own, mirrored;
    } cases[] = {{object_action_none, 0, 0, 20000}, {fade_out, 0, 0, 20000}, {fade_out, 5, 32768, 42768},
        {fade_in, 10, 0, 20000}, {fade_in_by_half, 5, 49151, 54151}, {fade_out_by_half, 0, 32768, 42768},
        {fade_pulses, 5, 32767, 42767}};
    for (const auto &it : cases) {
        figure.action = it.action;
        figure.action_tick = it.tick;
        figure.action_ticks = 10;
        draw();
        ASSERT_EQ(get_items(bitmap_item).size(), 2u);
        for (const render_item *item : get_items(bitmap_item))
            EXPECT_NEAR(item->transparency, item->flags & render_item_is_in_second_pass ? it.mirrored : it.own, 1);
    }
}

TEST_F(pictures, both_pixel_formats_show_the_same)
{
    add_hills();
    add_pond();
    start_map();
    ASSERT_NE(add_house(68, 70), NONE);
    for (int i = 0; i < 12; ++i) {
        const int16_t figure = add_figure(i & 1 ? red_figure : yellow_figure, (60 + i) * world_one, (62 + i % 4) * world_one);
        if (i % 3 == 0)
            objects[figure].flags |= object_is_translucent;
    }
    look_at(65, 64, 90);
    draw(view_filters_landscape);

    owned_bitmap other = new_bitmap(frame.width, frame.height, 0, pixel_format_555);
    std::swap(frame, other);
    ASSERT_EQ(get_shapes_pixel_format(), pixel_format_565);
    for (const int32_t collection : {int32_t{figures}, int32_t{get_mesh_header()->landscape_collection}})
        for (shading_table &table : get_loaded_collection(collection)->shading_tables)
            for (size_t i = 0; i < table.pixels.size(); i += 2) {
                uint16_t pixel;
                std::memcpy(&pixel, &table.pixels[i], 2);
                pixel = static_cast<uint16_t>((pixel >> 1 & 0x7FE0) | (pixel & 31));
                std::memcpy(&table.pixels[i], &pixel, 2);
            }
    draw(view_filters_landscape);
    int32_t differences = 0;
    for (int32_t y = 0; y < frame.height; ++y)
        for (int32_t x = 0; x < frame.width; ++x) {
            const uint16_t with_555 = reinterpret_cast<uint16_t *>(get_bitmap_row(frame, y))[x];
            const uint16_t with_565 = reinterpret_cast<uint16_t *>(get_bitmap_row(other, y))[x];
            differences += with_555 != ((with_565 >> 1 & 0x7FE0) | (with_565 & 31));
        }
    EXPECT_EQ(differences, 0);
}

TEST_F(pictures, shadows_go_with_their_figure_and_stains_stay)
{
    start_map();
    look_at(64, 64, 90);
    auto get_light = [&](int32_t x, int32_t y) { // of the ground, 5 bits
        return get_volatile_texels()[((y >> 6) - view.first_row * 8) * volatile_map_size + (x >> 6) - view.first_column * 8] >>
            8;
    };
    const int32_t x = 64 * world_one, y = 64 * world_one;
    const int16_t figure = add_figure(red_figure, x, y);
    draw();
    EXPECT_LT(get_light(x, y), 20);
    EXPECT_EQ(get_light(x + 1024, y), 31);

    remove_object_from_mesh(figure);
    objects[figure].location.x += 1024;
    add_object_to_mesh(figure);
    draw();
    EXPECT_EQ(get_light(x, y), 31);
    EXPECT_LT(get_light(x + 1024, y), 20);

    EXPECT_FALSE(volatile_maps_rebuilt());

    draw_mesh_stain({figures, stain_sequence, 0, static_cast<int16_t>(x >> 6), static_cast<int16_t>(y >> 6)});
    draw();
    EXPECT_TRUE(volatile_maps_rebuilt());
    draw();
    EXPECT_FALSE(volatile_maps_rebuilt());
    EXPECT_EQ(
        get_volatile_texels()[((y >> 6) - view.first_row * 8) * volatile_map_size + (x >> 6) - view.first_column * 8] & 255,
        red_figure);
    EXPECT_EQ(get_light(x, y), 15);
}

TEST_F(pictures, shadows_and_lights_weaken_with_the_height)
{
    start_map();
    look_at(64, 64, 90);
    object &figure = objects[add_figure(red_figure, 64 * world_one, 64 * world_one)];
    const struct {
        bool is_light;
        int32_t height, intensity, shift;
    } cases[] = {
        {false, 0, 65535, 0}, {false, 1536, 32768, 768}, {false, -256, 32768, 0}, {true, 512, 32768, 0}, {true, 1536, 0, 0}};
    for (const auto &it : cases) {
        get_shadow_map(figures, 0)->flags = it.is_light ? shadow_map_is_light : 0u;
        figure.location.z = it.height;
        draw();
        const shadow_splats &splats = it.is_light ? *view.lights : *view.shadows;
        ASSERT_EQ(splats.size(), it.intensity ? 1u : 0u) << it.height;
        for (const shadow_splat &splat : splats) {
            EXPECT_EQ(splat.intensity, it.intensity) << it.height;
            EXPECT_EQ(splat.x, (64 - view.first_column) * world_one - 256 + it.shift) << it.height;
        }
    }
}

TEST_F(pictures, a_frame_without_a_picture_still_casts_its_shadow_and_shows_what_is_carried)
{
    start_map();
    look_at(64, 64, 90);
    object &carrier = objects[add_figure(red_figure, 64 * world_one, 64 * world_one)];
    carrier.attached_object = add_figure(yellow_figure, 64 * world_one + 200, 64 * world_one);
    remove_object_from_mesh(carrier.attached_object);
    objects[carrier.attached_object].flags |= object_is_carried;
    get_sequence_instance(figures, 0, 0, 0)->bitmap = NONE;
    draw();
    EXPECT_EQ(count(red_figure), 0);
    EXPECT_GT(count(yellow_figure), 100);
    EXPECT_EQ(view.shadows->size(), 1u);
}

TEST_F(pictures, an_object_and_its_picture_may_each_turn_it_over)
{
    start_map();
    look_at(64, 64, 90);
    object &figure = objects[add_figure(red_figure, 64 * world_one, 64 * world_one)];
    const uint32_t plain = figure.flags;
    const struct {
        uint32_t object, instance, item;
    } cases[] = {{0, instance_is_mirrored, render_item_is_mirrored}, {object_is_mirrored, instance_is_mirrored, 0},
        {object_is_mirrored, instance_is_flipped, render_item_is_mirrored | render_item_is_upside_down},
        {object_is_upside_down, 0, render_item_is_upside_down}};
    for (const auto &it : cases) {
        figure.flags = plain | it.object;
        get_sequence_instance(figures, 0, 0, 0)->flags = it.instance;
        draw();
        const render_item &item = *get_items(bitmap_item).at(0);
        EXPECT_EQ(item.flags & (render_item_is_mirrored | render_item_is_upside_down), it.item);
        const int32_t feet = it.object & object_is_upside_down ? item.rectangle.top : item.rectangle.bottom;
        EXPECT_NEAR(feet, find_on_screen(figure.location).y, 1);
    }
}

TEST_F(pictures, stains_leave_the_water_clean_and_end_at_the_map_s_edge)
{
    add_pond();
    start_map();
    const int32_t x = pond_column * 8, y = pond_row * 8;
    for (const auto &[stain_x, stain_y] : {std::pair{x, y}, {x + pond_radius * 8 + 20, y}, {0, 0}, {1023, 1023}, {256, 512}})
        draw_mesh_stain({figures, stain_sequence, 7, static_cast<int16_t>(stain_x), static_cast<int16_t>(stain_y)});
    EXPECT_EQ(get_landscape_texel(x, y), water);
    EXPECT_EQ(get_landscape_texel(x + pond_radius * 8 + 20, y), red_figure);
    for (const auto &[stained_x, stained_y] : {std::pair{0, 0}, {1023, 1023}, {255, 511}, {256, 511}, {255, 512}, {256, 512}})
        EXPECT_EQ(get_landscape_texel(stained_x, stained_y), red_figure) << stained_x;
}

TEST_F(pictures, the_ground_keeps_still_under_what_stands_on_it)
{
    start_map();
    for (int place = 0; place < 12; ++place) {
        const int32_t x = 50 * 8 + place * 21, y = 64 * 8 + place * 3;
        draw_mesh_stain({figures, stain_sequence, 0, static_cast<int16_t>(x), static_cast<int16_t>(y)});
        look_at(x / 8.0, y / 8.0, place * 40, 27, 4.5);
        draw();
        for (const int32_t side : {-1, 1})
            for (const auto &[distance, expected] :
                {std::pair{200, red_figure}, {310, land}}) { // the stain reaches 256 from its middle
                const point2d along_x = find_on_screen({x * 64 + side * distance, y * 64, 0}),
                              along_y = find_on_screen({x * 64, y * 64 + side * distance, 0});
                EXPECT_EQ(get_thing_at(along_x.x, along_x.y), expected) << place;
                EXPECT_EQ(get_thing_at(along_y.x, along_y.y), expected) << place;
            }
    }
}

TEST_F(pictures, the_ground_is_drawn_when_the_camera_looks_over_the_map_s_edge)
{
    start_map();
    for (const double place : {122.0, 123.0, 124.0, 125.0})
        for (const bool looks_along_x : {true, false}) {
            const double column = looks_along_x ? place : 64, row = looks_along_x ? 64 : place;
            look_at(column, row, looks_along_x ? 0 : 90, 30, 3);
            draw();
            const point2d middle =
                find_on_screen({static_cast<int32_t>(column * world_one), static_cast<int32_t>(row * world_one), 0});
            EXPECT_EQ(get_thing_at(middle.x, middle.y), land) << column << ", " << row;
        }
}

TEST_F(pictures, on_hardware_a_triangle_s_corners_lie_in_its_own_tile)
{
    start_map();
    look_at(64, 64, 45);
    view.device = 1;
    draw();
    ASSERT_FALSE(get_current_render_list()->empty());
    for (const render_item *item : *get_current_render_list())
        for (const vertex_entry &corner : item->corners) {
            ASSERT_EQ((item->hardware_tile & 255) * 6 + corner.u / 8192 - 1, corner.vertex->source_x);
            ASSERT_EQ((item->hardware_tile >> 8) * 6 + corner.v / 8192 - 1, corner.vertex->source_y);
        }
}

TEST_F(pictures, on_hardware_the_far_end_of_a_wide_map_has_its_own_tiles)
{
    build_new_mesh(mesh, "map "_tag, "pond"_tag, 50, 2);
    start_map();
    constexpr int32_t column = 1539, row = 27; // the middle of a tile, more than 256 tiles from the edge
    draw_mesh_stain({figures, stain_sequence, 0, column * 8, row * 8});
    look_at(column, row, 90);
    view.device = 1;
    draw();
    const auto items = get_items(landscape_triangle_item);
    const auto stained = std::ranges::find_if(items, [](const render_item *item) {
        return item->corners[0].vertex->source_x == column + 1 && item->corners[0].vertex->source_y == row + 1 &&
            item->corners[0].u == 5 * 8192 && item->corners[0].v == 5 * 8192;
    });
    ASSERT_NE(stained, items.end());
    uint16_t texels[64 * 64] = {};
    fill_hardware_landscape_tile((*stained)->hardware_tile, texels);
    EXPECT_GT(texels[32 * 64 + 32] >> 11, 4) << "red";
    EXPECT_GT(texels[16 * 64 + 16] >> 5 & 63, 8) << "green";
}

TEST_F(pictures, a_house_that_changes_its_look_shows_both)
{
    start_map();
    model &house = models[add_house(64, 64)];
    look_at(64, 64, 90);
    draw();
    const size_t triangles = get_items(model_triangle_item).size();
    house.target_permutation = 1;
    house.transparency = 1000;
    house.progress = 50000;
    draw();
    for (const uint16_t transparency : {1000, 50000})
        EXPECT_EQ(std::ranges::count(get_items(model_triangle_item), transparency, &render_item::transparency), triangles);
}

TEST_F(pictures, a_house_is_mirrored_whole_also_when_seen_from_beside_the_map)
{
    start_map();
    models[add_house(4, 64)].flags |= model_is_reflective;
    look_at(4, 64, 0);
    ASSERT_LT(view.camera.x, 0);
    draw();
    const auto items = get_items(model_triangle_item);
    const auto is_mirrored = [](const render_item *item) { return (item->flags & render_item_is_in_second_pass) != 0; };
    EXPECT_EQ(std::count_if(items.begin(), items.end(), is_mirrored), 2) << "the wall, but not the roof";
    EXPECT_EQ(items.size(), 6u);
}

TEST_F(pictures, an_order_is_marked_for_eight_ticks_and_only_where_it_points)
{
    build_new_mesh(mesh, "map "_tag, "pond"_tag, 6, 2);
    start_map();
    look_at(32, 32, 90);
    for (const int32_t column : {32, 32 + 128})
        add_command_marker({{column * world_one, 32 * world_one, 0}, {}, 0, 0, 0}, figures, 0);
    game_data->game_time = 100;
    show_command_markers();
    for (const auto &[time, shown] : {std::pair{100, 1u}, {107, 1u}, {108, 0u}}) {
        game_data->game_time = time;
        draw();
        EXPECT_EQ(get_items(bitmap_item).size(), shown) << time;
    }
}

TEST_F(pictures, the_health_bar_shows_what_is_left)
{
    make_definition_tag(object_definitions, "unit"_tag, {.flags = object_draws_vitality_box});
    start_map();
    const int16_t index = add_figure(red_figure, 64 * world_one, 64 * world_one);
    set_object_highlight(index, highlight_selected, true);
    object &figure = objects[index];
    figure.action = fade_out;
    figure.action_ticks = 0; // nothing may be divided by it
    figure.definition = static_cast<uint8_t>(load_definition(object_definitions, "unit"_tag));
    look_at(64, 64, 90, 30, 6);
    const struct {
        int16_t vitality, maximum;
        bool is_small;
        int32_t quarters;
    } cases[] = {{4000, 4000, false, 4}, {1000, 4000, false, 1}, {2000, 4000, true, 2}, {0, 0, false, 0}};
    for (const auto &it : cases) {
        figure.vitality = it.vitality;
        figure.maximum_vitality = it.maximum;
        draw(it.is_small ? view_has_low_resolution : 0u);
        const auto items = get_items(filled_rectangle_item); // the last one first: cap, lost and left health, then the box
        ASSERT_EQ(items.size(), 7u);
        const item_rectangle &health = items[2]->rectangle, &top_edge = items[6]->rectangle;
        const int32_t margin = it.is_small ? 1 : 2, length = health.bottom - top_edge.top - 3 * margin;
        EXPECT_EQ(health.left, top_edge.right + margin);
        EXPECT_EQ(health.bottom - health.top, margin + length * it.quarters / 4) << it.vitality;
    }
}

TEST_F(pictures, a_solid_body_is_drawn_but_is_no_model_to_the_mouse)
{
    start_map();
    const int16_t far_house = add_house(10, 10);
    objects[add_figure(red_figure, 64 * world_one, 64 * world_one)].geometry =
        static_cast<uint8_t>(model_definitions.get(models[far_house].definition)->geometry);
    look_at(64, 64, 90);
    draw();
    EXPECT_GT(count(white_wall), 100);
    for (const render_item *item : get_items(model_triangle_item))
        EXPECT_TRUE(item->flags & render_item_is_not_pickable);
}

TEST_F(pictures, each_wireframe_shows_its_own_lines)
{
    start_map();
    add_house(64, 64);
    look_at(64, 64, 60);
    auto count_lines = [&](wireframe_mode mode) {
        draw();
        draw_render_list_wireframe(frame, 0, mode);
        return count(red_figure);
    };
    EXPECT_EQ(count_lines(wireframe_nothing), 0);
    EXPECT_GT(count_lines(wireframe_models), 0);
    EXPECT_GT(count_lines(wireframe_submesh_edges), 0);
    EXPECT_GT(count_lines(wireframe_landscape_grid), count_lines(wireframe_submesh_edges));
    EXPECT_GT(count_lines(wireframe_landscape), count_lines(wireframe_landscape_grid));
    EXPECT_GT(count_lines(wireframe_everything), count_lines(wireframe_landscape));
    EXPECT_EQ(count_lines(wireframe_terrain_types), count_lines(wireframe_landscape)) << "all is grass";

    const auto green_around_grass = count(land);
    for (int32_t i = 0; i < loaded_mesh.columns * loaded_mesh.rows; ++i)
        set_cell_terrain_type(loaded_mesh.cells[i], terrain_marsh);
    count_lines(wireframe_terrain_types);
    EXPECT_LT(count(land), green_around_grass / 10) << "marsh is filled";
}

// Run with the sanitizers: nothing may be read or written outside its memory.
TEST_F(pictures, a_frame_with_too_much_in_it_leaves_items_out)
{
    add_hills();
    add_pond();
    start_map();
    add_house(66, 66);
    for (int i = 0; i < 60; ++i)
        add_figure(red_figure, (56 + i % 12) * world_one, (60 + i / 12) * world_one);
    look_at(64, 64, 90);
    static uint32_t left_over;
    add_scene_collector(0, [](const view_data &, const visible_cell_rows &, render_list &) {
        if (left_over)
            allocate_render_memory(render_memory_size - get_used_render_memory() - left_over);
    });
    for (left_over = 8; left_over < 40000; left_over += 1500)
        draw();
    left_over = 0;
    draw();
    EXPECT_GT(count(red_figure), 1000);
}
