// Each back end beside the software renderer, on a small map. Filtering, perspective and blending differ,
// so pictures are compared by what they show and by their mean colours.

#include "definitions/memory_budget.h"
#include "hardware/direct3d/direct3d.h"
#include "hardware/glide/glide.h"
#include "hardware/rendition/rendition.h"
#include "hardware/screen_windows.h"
#include "images/drawing.h"
#include "tests/support/graphics_card.h"
#include "tests/support/rendered_map.h"

using namespace vask;

namespace {

using pixels = std::vector<uint16_t>;
constexpr int16_t width = 320, height = 240;
constexpr rectangle place = {50, 30, 50 + height, 30 + width}; // of the view on the screen

pixels get_pixels(const bitmap &image)
{
    const auto *first = reinterpret_cast<const uint16_t *>(image.pixels);
    return {first, first + width * height};
}

// In steps of 5 bits, of the component that differs most.
double compare_blocks(const pixels &a, const pixels &b, int32_t side = 8)
{
    double worst = 0;
    for (int32_t block = 0; block < width / side * (height / side); ++block)
        for (const int shift : {0, 6, 11}) {
            int32_t sum = 0;
            for (int32_t i = 0; i < side * side; ++i) {
                const auto at = static_cast<size_t>(
                    (block / (width / side) * side + i / side) * width + block % (width / side) * side + i % side);
                sum += (a[at] >> shift & 31) - (b[at] >> shift & 31);
            }
            worst = std::max(worst, std::abs(sum) / static_cast<double>(side * side));
        }
    return worst;
}

struct back_ends : rendered_map, testing::WithParamInterface<graphics_device_type> {
    static constexpr int16_t first_color = land, huge = 2, smoke = 3, solid = 4; // of the collection "arts"
    int16_t arts = NONE;

    back_ends()
    {
        offer_graphics_card();
        allocate_memory_budget();
        scan_screen_devices();
        EXPECT_TRUE(probe_rendition_device());
        add_screen_device(describe_rendition_device());
        add_pond();
        make_arts("arts"_tag, 65535);
    }
    ~back_ends() override { stop_hardware_renderer(); }

    // Four colours in the quarters of a sprite; one without size; one that no cache has room for; soft smoke;
    // one of a single colour.
    static void make_arts(tag code, uint16_t brightness)
    {
        collection_contents contents;
        color_table &colors = contents.color_tables.emplace_back(color_table{.color_count = 256});
        owned_bitmap quarters = new_bitmap(24, 40, 0, pixel_format_8_bit);
        for (int32_t i = 0; i < 24 * 40; ++i)
            quarters.pixels[i] = static_cast<uint8_t>(first_color + i % 24 / 12 + i / 24 / 20 * 2);
        for (int32_t i = 1; i <= 4; ++i)
            set_rgb_color(colors.colors[i], i & 1 ? brightness : 0, i & 2 ? brightness : 0, i & 4 ? brightness : 0);
        add_collection_bitmap(contents, "quarters", run_length_encode_bitmap(quarters));
        add_collection_bitmap(contents, "empty", new_bitmap(0, 0, 0, pixel_format_8_bit));
        owned_bitmap rows = run_length_encode_bitmap(new_bitmap(1, 9000, 0, pixel_format_8_bit));
        rows.width = 9000;
        add_collection_bitmap(contents, "huge", std::move(rows));
        owned_bitmap soft = new_bitmap(24, 40, 0, pixel_format_565, bitmap_has_alpha_index);
        std::fill_n(reinterpret_cast<uint16_t *>(soft.pixels), 24 * 40, 5 << 8 | first_color);
        add_collection_bitmap(contents, "smoke", run_length_encode_bitmap(soft));
        owned_bitmap plain = new_bitmap(16, 16, 0, pixel_format_8_bit);
        std::fill_n(plain.pixels, 16 * 16, first_color);
        add_collection_bitmap(contents, "solid", std::move(plain));
        make_collection_tag(code, contents);
    }

    void start_on(uint16_t kind, uint32_t flags = 0)
    {
        dispose_map();
        stop_hardware_renderer();
        choose_screen(kind, 640, flags);
        apply_screen_settings();
        set_current_screen_mode(screen.device, screen.mode);
        partition_memory_pools(false, screen_is_hardware(), false);
        start_map();
        ASSERT_TRUE(start_renderer_for_map());
        initialize_hardware_renderer_for_new_map();
        ASSERT_EQ(hardware_renderer_is_running(), kind != software_device);
        arts = load_collection("arts"_tag);
        add_house(68, 68);
        add_figure(red_figure, 62 * world_one, 55 * world_one);
        add_figure(yellow_figure, 66 * world_one, 67 * world_one);
        look_at(64, 60, 80, 30, 14);
    }

    template <class painter> pixels paint(painter draw_on)
    {
        view.device = screen.device_type;
        view.destination = screen_is_hardware() ? get_hardware_screen_bitmap(place) : &frame;
        begin_hardware_scene();
        draw_on(*view.destination);
        end_hardware_scene();
        read_hardware_frame_buffer(place, frame);
        return get_pixels(frame);
    }

    pixels draw_view()
    {
        return paint([&](bitmap &) { draw(view_is_demo); });
    }

    pixels draw_items(std::vector<render_item> items)
    {
        render_list list;
        for (render_item &item : items)
            list.push_back(&item);
        view.width = width;
        view.height = height;
        view.flags = view_is_demo;
        return paint([&](bitmap &) { draw_frame(view, list); });
    }

    render_item make_sprite(int16_t left, int16_t top, uint32_t flags = 0, int16_t image = 0) const
    {
        render_item item = {.flags = flags, .depth = -1000, .kind = bitmap_item, .collection = arts, .bitmap = image};
        item.rectangle = {left, top, static_cast<int16_t>(left + 48), static_cast<int16_t>(top + 80), INT16_MIN, INT16_MAX};
        return item;
    }
};

INSTANTIATE_TEST_SUITE_P(, back_ends, each_back_end, name_back_end);

TEST_P(back_ends, leave_dialogs_their_colours_whatever_the_format_of_their_tables)
{
    start_on(GetParam());
    rectangle area = get_bitmap_bounds(frame);
    draw_shape(frame, figures, 1, 0, 0, area, nullptr, {.shading_table = get_collection_shading_table(figures, 0, 0)}, 0,
        plain_transparency, shape_has_shading_table);
    EXPECT_EQ(count(yellow_figure), 16 * 40);
}

TEST_P(back_ends, show_the_scene_that_software_shows)
{
    start_on(software_device);
    draw_view();
    std::vector<seen_thing> seen;
    for (int32_t i = 0; i < width * height; ++i)
        seen.push_back(get_thing_at(i % width, i / width));

    start_on(GetParam());
    draw_view();
    int32_t compared[number_of_seen_things] = {}, wrong = 0;
    for (int32_t y = 2; y < height - 2; ++y)
        for (int32_t x = 2; x < width - 2; ++x) {
            const seen_thing thing = seen[static_cast<size_t>(y * width + x)];
            bool is_alone = true;
            for (int32_t i = 0; i < 25; ++i)
                is_alone &= seen[static_cast<size_t>((y - 2 + i / 5) * width + x - 2 + i % 5)] == thing;
            compared[thing] += is_alone;
            wrong += is_alone && get_thing_at(x, y) != thing;
        }
    for (const seen_thing thing : {land, water, red_figure, yellow_figure, white_wall})
        EXPECT_GT(compared[thing], 5) << int{thing};
    EXPECT_LE(wrong, 20); // the shore's texels are blended
}

TEST_P(back_ends, lay_the_ground_s_texture_where_software_does)
{
    pixels pictures[2];
    for (const uint16_t kind : {software_device, GetParam()}) {
        start_on(kind);
        for (int32_t submesh = 0; submesh < 16; ++submesh)
            for (int32_t i = 0; i < 256 * 256; ++i)
                get_submesh_texture(get_mesh_header()->landscape_collection, 2 * submesh)[i] =
                    (i ^ i >> 8) & 8 ? land : red_figure;
        look_at(40, 40, 30, 60, 12);
        pictures[kind != software_device] = draw_view();
    }
    EXPECT_LT(compare_blocks(pictures[0], pictures[1], 16), 4);
}

TEST_P(back_ends, leave_no_holes_while_the_camera_turns_with_more_tiles_in_sight_than_slots)
{
    std::vector<pixels> pictures[2];
    uint32_t most_fills = 0;
    view.field_of_view = 75;
    for (const uint16_t kind : {software_device, GetParam()}) {
        start_on(kind);
        for (int32_t yaw = 0; yaw < 360; yaw += 37) {
            look_at(60, 66, yaw, 60, 21);
            pictures[kind != software_device].push_back(draw_view());
            most_fills = std::max(most_fills, get_hardware_counts().tile_fills);
        }
    }
    int32_t whole_views = 0;
    for (size_t i = 0; i < pictures[0].size(); ++i)
        if (std::ranges::count(pictures[0][i], 0) == 0) { // else the view reaches past what is drawn of the map
            EXPECT_EQ(std::ranges::count(pictures[1][i], 0), 0) << i;
            ++whole_views;
        }
    EXPECT_GT(whole_views, 4);
    EXPECT_GT(most_fills, 32u);
}

TEST_P(back_ends, turn_cut_and_blend_sprites_as_software_does)
{
    pixels pictures[2];
    for (const uint16_t kind : {software_device, GetParam()}) {
        start_on(kind);
        std::vector<render_item> items = {make_sprite(-16, 80, render_item_is_mirrored),
            make_sprite(288, 80, render_item_is_mirrored), make_sprite(64, -24, render_item_is_upside_down),
            make_sprite(64, 184), make_sprite(144, 80), make_sprite(208, 80), make_sprite(208, 160, 0, smoke)};
        items[4].rectangle.first_row = 96;
        items[4].rectangle.end_row = 136;
        items[5].transparency = 0x8000;
        pictures[kind != software_device] = draw_items(items);
    }
    EXPECT_LT(compare_blocks(pictures[0], pictures[1]), GetParam() == direct3d_device ? 9 : 5); // it stretches them by a texel
}

TEST_P(back_ends, draw_lines_fills_and_bitmaps_on_the_pixels_that_software_does)
{
    constexpr rgb_color red = {65535, 0, 0, 0};
    pixels pictures[2];
    for (const uint16_t kind : {software_device, GetParam()}) {
        start_on(kind);
        pictures[kind != software_device] = paint([&](bitmap &destination) {
            fill_rect(destination, black_color, get_bitmap_bounds(destination), nullptr);
            fill_rect(destination, red, {5, 7, 20, 31}, nullptr);
            frame_rect(destination, white_color, {30, -10, 60, 90}, nullptr);
            draw_line(destination, white_color, {100, 10}, {130, 40}, nullptr);
            draw_line(destination, white_color, {150, 10}, {150, 10}, nullptr);
            fill_polygon(destination, red, {{{200, 10}, {240, 10}, {240, 30}, {200, 30}}}, nullptr);
            const rectangle clip = {105, 110, 130, 200};
            const void *colors = get_collection_color_lookup(arts, {}, !screen_is_hardware());
            draw_bitmap(destination, {100, 100}, *get_collection_bitmap(arts, 0), &clip, colors);
        });
    }
    EXPECT_LE(compare_blocks(pictures[0], pictures[1], 1), 1);

    owned_bitmap beside = new_bitmap(place.left, 480, 0, pixel_format_565);
    read_hardware_frame_buffer(get_bitmap_bounds(beside), beside);
    EXPECT_EQ(std::count(beside.pixels, beside.pixels + place.left * 480 * 2, 0), place.left * 480 * 2);
}

TEST_P(back_ends, fill_a_star_without_its_notches)
{
    constexpr point2d star[] = {
        {100, 0}, {124, 72}, {200, 72}, {140, 120}, {164, 200}, {100, 152}, {32, 200}, {60, 120}, {0, 72}, {76, 72}};
    pixels pictures[2];
    for (const uint16_t kind : {software_device, GetParam()}) {
        start_on(kind);
        pictures[kind != software_device] = paint([&](bitmap &destination) {
            fill_rect(destination, black_color, get_bitmap_bounds(destination), nullptr);
            fill_polygon(destination, white_color, star, nullptr);
        });
    }
    EXPECT_LT(compare_blocks(pictures[0], pictures[1], 16), 6); // software fills every pixel that an edge touches
}

TEST_P(back_ends, move_shadows_while_the_camera_rests_and_upload_only_the_ground_again)
{
    start_on(GetParam());
    look_at(40, 40, 30, 60, 8);
    const pixels without = draw_view();
    const hardware_counts bare = get_hardware_counts();
    EXPECT_GT(bare.tile_fills, 3u);
    EXPECT_EQ(bare.batches, 2u); // the background, and all of the ground

    const int16_t figure = add_figure(red_figure, 40 * world_one, 40 * world_one);
    EXPECT_NE(draw_view(), without);
    draw_view();
    EXPECT_EQ(get_hardware_counts().other_uploads + get_hardware_counts().conversions, 0u);
    objects[figure].flags |= object_is_hidden;
    EXPECT_EQ(draw_view(), without);
}

TEST_P(back_ends, have_fog_that_grows_with_depth_where_device_player_and_map_agree)
{
    const auto get_red = [&](float density, uint32_t flags, int32_t y) {
        mesh.header.fog_color = {65535, 0, 0, 0};
        mesh.header.fog_density = density;
        start_on(GetParam(), flags);
        look_at(30, 30, 45);
        return draw_view()[static_cast<size_t>(y * width + 160)] >> 11;
    };
    const int32_t near = get_red(0.0001f, screen_fog, 235), far = get_red(0.0001f, screen_fog, 5);
    EXPECT_EQ(near > 5 && far > near + 4, GetParam() != rendition_device) << near << " " << far;
    render_item overlay = make_sprite(0, 0);
    overlay.kind = filled_rectangle_item;
    overlay.rectangle.color = {0, 0, 65535, 0};
    EXPECT_EQ(draw_items({overlay})[0], 0x001F);
    EXPECT_EQ(get_red(0.0001f, 0, 5) + get_red(-0.0001f, screen_fog, 5) + get_red(NAN, screen_fog, 5), 0);
}

TEST_P(back_ends, draw_the_same_with_tiny_caches)
{
    start_on(GetParam());
    const pixels roomy = draw_view();
    constexpr uint32_t ground_and_glyphs = 512 * 192 * 2 + 256 * 256;
    d3d_driver driver = describe_graphics_card();
    driver.texture_count = 1;
    stop_hardware_renderer();
    enumerate_d3d_devices({&driver, 1});
    enumerate_3dfx_boards({{{.texture_memory = 2100}}});
    add_screen_device(describe_rendition_device(ground_and_glyphs + 2100));
    start_on(GetParam());
    EXPECT_EQ(draw_view(), roomy);
    EXPECT_EQ(draw_view(), roomy);
    EXPECT_GT(get_hardware_counts().other_uploads, 1u);
}

TEST_P(back_ends, show_no_old_colours)
{
    start_on(GetParam());
    render_item sprite = make_sprite(0, 0);
    sprite.shade_level = 4;
    const auto get_corner = [&] { return draw_items({sprite})[10 * width + 10]; };
    set_shading_tint(4, {tint_flat, 256, {0, 0, 65535, 0}});
    EXPECT_EQ(get_corner(), 0x001F);
    set_shading_tint(4, {no_tint, 0, black_color});
    EXPECT_EQ(get_corner(), 0xF800);

    make_arts("dark"_tag, 0x4210);
    unload_collection(arts);
    ASSERT_EQ(load_collection("dark"_tag), arts);
    EXPECT_EQ(get_corner(), 0x4000);
    EXPECT_EQ(get_hardware_counts().conversions, 1u);

    // One that is no collection's, larger than any sprite, and changed in place.
    owned_bitmap loose = new_bitmap(384, 300, 0, pixel_format_8_bit);
    for (const auto &[color, expected] : {std::pair{1, 0x4000}, {4, 0x0008}}) {
        loose.pixels[0] = static_cast<uint8_t>(color);
        const void *colors = get_collection_color_lookup(arts, {}, false);
        EXPECT_EQ(paint([&](bitmap &destination) { draw_bitmap(destination, {0, 0}, loose, nullptr, colors); })[0], expected);
    }
}

TEST_P(back_ends, show_the_new_pixels_of_a_collection_s_bitmap_that_has_changed)
{
    start_on(GetParam());
    const render_item sprite = make_sprite(0, 0, 0, solid);
    EXPECT_EQ(draw_items({sprite})[10 * width + 10], 0xF800);
    bitmap &image = *get_collection_bitmap(arts, solid);
    std::fill_n(image.pixels, image.bytes_per_row * image.height, 4);
    image.flags |= bitmap_has_changed;
    EXPECT_EQ(draw_items({sprite})[10 * width + 10], 0x001F);
    draw_items({sprite});
    EXPECT_EQ(get_hardware_counts().other_uploads, 0u);
}

// Fog gives colours that lie between those of the screen.
TEST_P(back_ends, dither_sprites_as_the_device_and_the_item_want)
{
    mesh.header.fog_density = 0.0005f;
    mesh.header.fog_color = {0, 30000, 50000, 0};
    start_on(GetParam(), screen_fog);
    const auto is_dithered = [&](uint32_t flags) {
        const pixels picture = draw_items({make_sprite(0, 0, flags, solid)});
        return std::count(&picture[10 * width + 8], &picture[10 * width + 16], picture[11 * width + 8]) != 8;
    };
    EXPECT_EQ(is_dithered(render_item_is_not_dithered), GetParam() == direct3d_device);
    EXPECT_EQ(is_dithered(0), GetParam() != rendition_device);
}

TEST_P(back_ends, skip_art_that_is_missing_or_too_large)
{
    start_on(GetParam());
    const pixels alone = draw_items({make_sprite(0, 0)});
    std::vector<render_item> items = {make_sprite(100, 0, 0, 1), make_sprite(100, 0, 0, huge), make_sprite(100, 0, 0, 77),
        make_sprite(100, 0), make_sprite(100, 0), make_sprite(0, 0)};
    items[3].collection = 63;
    items[4].shading_table = 9;
    EXPECT_EQ(draw_items(items), alone);
    EXPECT_EQ(get_pending_error(), error_none);
}

TEST_P(back_ends, only_3dfx_can_load_a_texture_ahead_of_its_use)
{
    start_on(GetParam());
    prepare_hardware_texture(*get_collection_bitmap(arts, 0));
    draw_items({make_sprite(0, 0)});
    EXPECT_EQ(get_hardware_counts().other_uploads, GetParam() == glide_device ? 0u : 1u);
    for (const graphics_device_type kind : {software_device, rendition_device, direct3d_device, glide_device})
        EXPECT_EQ(get_hardware_format_cache(kind) != nullptr, kind == GetParam() && kind != rendition_device);
}

using direct3d = back_ends;

TEST_F(direct3d, keeps_six_tables_of_a_bitmap_and_gives_up_only_the_first)
{
    start_on(direct3d_device);
    const auto draw_with_seven_tables = [&](bitmap &destination) {
        for (uint16_t color = 1; color <= 7; ++color)
            draw_bitmap(destination, {0, 0}, *get_collection_bitmap(arts, 0), nullptr, pixels(maximum_colors, color).data());
    };
    paint(draw_with_seven_tables);
    EXPECT_EQ(get_hardware_counts().other_uploads, 7u);
    EXPECT_EQ(paint(draw_with_seven_tables)[0], 7);
    EXPECT_EQ(get_hardware_counts().other_uploads, 2u); // the first and the seventh take turns
    EXPECT_EQ(get_hardware_counts().conversions, 0u);
}

TEST_F(direct3d, gives_up_textures_when_they_take_too_much_memory)
{
    d3d_driver driver = describe_graphics_card();
    driver.texture_bytes = 32 * 64 * 2;
    enumerate_d3d_devices({&driver, 1});
    start_on(direct3d_device);
    for (int32_t frame = 0; frame < 2; ++frame) {
        EXPECT_EQ(draw_items({make_sprite(0, 0), make_sprite(100, 0, 0, solid)})[10 * width + 110], 0xF800);
        EXPECT_EQ(get_hardware_counts().other_uploads, 2u);
    }
}

TEST_F(direct3d, draws_the_same_scene_on_a_poorer_card)
{
    start_on(direct3d_device);
    const pixels usual = draw_view();
    d3d_driver driver = describe_graphics_card();
    driver.has_565 = driver.has_1555 = false;
    driver.needs_square_textures = true;
    stop_hardware_renderer();
    enumerate_d3d_devices({&driver, 1});
    start_on(direct3d_device);
    EXPECT_LT(compare_blocks(usual, draw_view()), 1.5);
}

} // namespace
