#include "images/pixel_blending.h"
#include "images/processor.h"
#include "render/landscape_texels.h"
#include "render/rasterizers.h"
#include "render/triangle_rows.h"
#include "render/volatile_maps.h"
#include "tests/support/rendered_map.h"

#include <algorithm>
#include <random>

using namespace vask;

namespace {

// Each is there twice: run-length, then plain.
constexpr struct {
    int16_t width, height;
    uint16_t flags;
} pictures[] = {{16, 32}, {48, 20}, {1, 1}, {64, 1}, {16, 16}, {256, 128}, {8, 16, bitmap_has_alpha_index},
    {128, 32, bitmap_has_alpha_index}, {32, 4, bitmap_is_alpha_texture}};
constexpr int32_t last_picture = std::size(pictures) - 1;

// Pictures full of chance in a collection of their own, for items that are just as random.
struct rasterizers : rendered_map {
    std::mt19937 chance{1};
    int16_t art = NONE;
    std::vector<view_vertex> vertices{3};

    rasterizers()
    {
        collection_contents contents;
        contents.color_tables.push_back({.color_count = 256});
        for (rgb_color &color : contents.color_tables[0].colors)
            color = {static_cast<uint16_t>(chance()), static_cast<uint16_t>(chance()), static_cast<uint16_t>(chance()), 0};
        for (const auto &[width, height, flags] : pictures) {
            owned_bitmap plain = new_bitmap(width, height, 0, flags ? pixel_format_565 : pixel_format_8_bit, flags);
            std::generate_n(
                plain.pixels, plain.bytes_per_row * height, [&] { return static_cast<uint8_t>(chance() % 3 ? chance() : 0); });
            add_collection_bitmap(contents, "run-length", run_length_encode_bitmap(plain));
            add_collection_bitmap(contents, "plain", std::move(plain));
        }
        make_collection_tag("art "_tag, contents);
        start_map();
        art = load_collection("art "_tag);
        add_collection_shading_table(art, {}, shading_table_tinted);
        EXPECT_EQ(add_collection_shading_table(art, {&white_color, 1}, shading_table_tinted, 128, white_color), 1);
    }

    ~rasterizers() override { allow_wide_pixels(true); }

    int32_t pick(int32_t first, int32_t last) { return std::uniform_int_distribution<int32_t>(first, last)(chance); }

    render_item make_item(render_item_kind kind)
    {
        render_item item{};
        item.kind = kind;
        item.collection = art;
        item.flags = pick(0, 3) == 0 ? render_item_glows | render_item_is_translucent : 0u;
        item.transparency = static_cast<uint16_t>(pick(0, 1) * pick(0, 65535));
        item.shading_table = static_cast<uint8_t>(pick(0, 1));
        item.shade_level = static_cast<uint8_t>(pick(0, 63));
        return item;
    }

    render_item make_rectangle()
    {
        render_item item = make_item(bitmap_item);
        item.bitmap = static_cast<int16_t>(2 * pick(0, last_picture));
        item.flags |= static_cast<uint32_t>(pick(0, 3)) * render_item_is_mirrored; // or upside down, or both
        const int32_t left = pick(-60, 330), top = pick(-60, 250);
        item.rectangle = {static_cast<int16_t>(left), static_cast<int16_t>(top), static_cast<int16_t>(left + pick(1, 150)),
            static_cast<int16_t>(top + pick(1, 150)), static_cast<int16_t>(pick(-50, 50)), static_cast<int16_t>(pick(100, 400)),
            {}};
        return item;
    }

    render_item make_triangle(render_item_kind kind, int32_t reach)
    {
        render_item item = make_item(kind);
        item.bitmap = static_cast<int16_t>(pick(0, 2 * last_picture + 2));
        for (size_t i = 0; i < 3; ++i) {
            vertices[i].screen_x = static_cast<int16_t>(std::clamp(pick(-reach, reach), INT16_MIN, INT16_MAX));
            vertices[i].screen_y = static_cast<int16_t>(std::clamp(pick(-reach, reach), INT16_MIN, INT16_MAX));
            vertices[i].position.z = static_cast<int16_t>(pick(-9000, -3000));
            item.corners[i] = {&vertices[i], pick(0, 65536), pick(0, 65536)};
        }
        return item;
    }

    // Pixel by pixel, as it is meant.
    void draw_texel_plainly(uint16_t &pixel, const render_item &item, const bitmap &image, int32_t x, int32_t y)
    {
        const uint8_t *texel = get_bitmap_pixel_address(image, x, y);
        const uint16_t color =
            static_cast<const uint16_t *>(get_collection_shading_table(art, item.shading_table, item.shade_level))[texel[0]];
        const bool glows = item.flags & render_item_glows && !(image.flags & bitmap_has_alpha_index);
        int32_t level = item.transparency >> 12;
        if (image.has_alpha_pixels())
            level = std::min((image.flags & bitmap_has_alpha_index ? 0 : level) + std::max<int32_t>(level, texel[1] & 15), 15);
        else if (texel[0] == 0)
            return;
        const uint8_t *table = get_transparency_level(glows ? glow_transparency : plain_transparency, level);
        pixel = frame.pixel_format == pixel_format_555 ? blend_pixel<pixel_format_555>(table, pixel, color)
                                                       : blend_pixel<pixel_format_565>(table, pixel, color);
    }

    void draw_rectangle_plainly(bitmap &target, const render_item &item)
    {
        const bitmap &image = *get_collection_bitmap(art, item.bitmap + 1); // the same, not encoded
        const item_rectangle &r = item.rectangle;
        const int32_t x_step = (image.width << 16) / (r.right - r.left), y_step = (image.height << 16) / (r.bottom - r.top);
        for (int32_t y = std::max<int32_t>({r.top, r.first_row, 0}); y < std::min({r.bottom, r.end_row, target.height}); ++y)
            for (int32_t x = std::max<int32_t>(r.left, 0); x < std::min(r.right, target.width); ++x) {
                int32_t source_x = (x - r.left) * x_step >> 16, source_y = (y - r.top) * y_step >> 16;
                if (item.flags & render_item_is_mirrored)
                    source_x = image.width - 1 - source_x;
                if (item.flags & render_item_is_upside_down)
                    source_y = image.height - 1 - source_y;
                draw_texel_plainly(get_pixels(target, y)[x], item, image, source_x, source_y);
            }
    }

    void draw_triangle_plainly(bitmap &target, const render_item &item)
    {
        const bitmap &image = *get_collection_bitmap(art, item.bitmap);
        for (triangle_scan scan(target, item, 16, 128); scan.find_next_rows();)
            for (int32_t row = 0; row < scan.rows.count; ++row)
                for (uint32_t i = 0; i < static_cast<uint32_t>(scan.rows.widths[row]); ++i) {
                    const int64_t u = scan.rows.u[row] + i * scan.rows.u_steps[row],
                                  v = scan.rows.v[row] + i * scan.rows.v_steps[row];
                    uint16_t *pixels = get_pixels(target, scan.rows.first_y + row) + scan.rows.first_x[row];
                    draw_texel_plainly(pixels[i], item, image, static_cast<int32_t>(u * image.width >> 32),
                        static_cast<int32_t>(v * image.height >> 32));
                }
    }

    void draw_land_plainly(bitmap &target, const render_item &item)
    {
        constexpr int32_t neighbours[16] = {-1, -512, -511, -512, -513, 0, 0, 1, -1, 0, 0, 513, 512, 511, 512, 1};
        for (triangle_scan scan(target, item, 6, target.width); scan.find_next_rows();)
            for (int32_t row = 0; row < scan.rows.count; ++row) {
                uint16_t *pixels = get_pixels(target, scan.rows.first_y + row);
                const int32_t first = scan.rows.first_x[row], end = first + scan.rows.widths[row];
                uint32_t u = scan.rows.u[row], v = scan.rows.v[row];
                for (int32_t x = first; x < end; ++x, u += scan.rows.u_steps[row], v += scan.rows.v_steps[row]) {
                    const bool starts_pair = x % 2 == 0 && x + 1 < end;
                    const uint16_t *texel = get_volatile_texels() + (v >> 23) * 512 + (u >> 23);
                    const uint16_t a = *texel, b = texel[neighbours[(u >> 21 & 3) + 4 * (v >> 21 & 3)]];
                    const int32_t blended =
                        ((a >> 8) + (b >> 8)) / 2 << 8 | get_landscape_blend_table()[(b & 255) << 8 | (a & 255)];
                    const uint16_t sample =
                        get_volatile_texel_shading()[starts_pair && item.flags & render_item_is_filtered ? blended : a];
                    pixels[x] = starts_pair || x == first ? sample : pixels[x - 1];
                }
            }
    }

    // The two ways may differ in the bit that blending loses, where one knows that nothing or all shines through.
    bool is_like_frame(const bitmap &other) const
    {
        const int lost_bit = frame.pixel_format == pixel_format_555 ? 0x8000 : 0x20;
        const uint16_t *pixels = get_pixels(frame, 0);
        return std::equal(pixels, pixels + frame.width * frame.height, get_pixels(other, 0),
            [=](uint16_t a, uint16_t b) { return !((a ^ b) & ~lost_bit); });
    }
};

} // namespace

TEST_F(rasterizers, sprites_and_textures_are_drawn_as_pixel_by_pixel_on_every_processor)
{
    for (const int16_t format : {pixel_format_555, pixel_format_565}) {
        frame = new_bitmap(317, 240, 0, format);
        owned_bitmap plain = new_bitmap(317, 240, 0, format);
        for (int i = 0; i < 1200; ++i) {
            allow_wide_pixels(i % 2);
            const render_item sprite = make_rectangle();
            rasterize_bitmap_rectangle(frame, sprite);
            draw_rectangle_plainly(plain, sprite);
            ASSERT_TRUE(is_like_frame(plain)) << "sprite " << i;

            render_item triangle = make_triangle(model_triangle_item, 350);
            triangle.bitmap = static_cast<int16_t>(2 * pick(2, last_picture) + 1);
            const bool is_for_models_only = get_collection_bitmap(art, triangle.bitmap)->flags & bitmap_is_alpha_texture;
            (is_for_models_only || pick(0, 1) ? rasterize_model_triangle : rasterize_sprite_triangle)(frame, triangle);
            draw_triangle_plainly(plain, triangle);
            ASSERT_TRUE(is_like_frame(plain)) << "triangle " << i;
        }
    }
}

TEST_F(rasterizers, land_is_drawn_as_pixel_by_pixel)
{
    for (int32_t submesh = 0; submesh < 16; ++submesh) {
        std::generate_n(
            get_landscape_texture(submesh), 256 * 256, [&] { return static_cast<uint8_t>(pick(land, white_wall)); });
        std::generate_n(get_landscape_shadow_map(submesh), 256 * 256, [&] { return static_cast<uint8_t>(chance()); });
    }
    for (uint8_t &blended : get_loaded_collection(get_mesh_header()->landscape_collection)->blend_table)
        blended = static_cast<uint8_t>(pick(land, white_wall));
    look_at(64, 64, 90);
    draw();
    owned_bitmap plain = new_bitmap(frame.width, frame.height, 0, pixel_format_565);
    std::memcpy(plain.pixels, frame.pixels, static_cast<size_t>(frame.bytes_per_row * frame.height));
    for (int i = 0; i < 500; ++i) {
        render_item item = make_triangle(landscape_triangle_item, 400);
        item.flags = i % 4 ? render_item_is_filtered : 0u;
        for (vertex_entry &corner : item.corners)
            corner.u = pick(10, 18), corner.v = pick(10, 18);
        rasterize_landscape_triangle(frame, item);
        draw_land_plainly(plain, item);
        ASSERT_TRUE(is_like_frame(plain)) << i;
    }
}

TEST_F(rasterizers, rows_fill_their_triangle_and_their_ends_lie_in_perspective)
{
    for (int i = 0; i < 200; ++i) {
        const render_item item = make_triangle(model_triangle_item, 0);
        const point2d corners[3] = {{10, 5}, {310, 100}, {60, 230}};
        for (size_t k = 0; k < 3; ++k) {
            vertices[k].screen_x = static_cast<int16_t>(corners[k].x + pick(-9, 9));
            vertices[k].screen_y = static_cast<int16_t>(corners[k].y + pick(-5, 9));
        }
        auto get_area = [&](size_t opposite, double x, double y) { // twice that of the point and the other two corners
            const view_vertex &a = vertices[(opposite + 1) % 3], &b = vertices[(opposite + 2) % 3];
            return (a.screen_x - x) * (b.screen_y - y) - (b.screen_x - x) * (a.screen_y - y);
        };
        int32_t pixels = 0;
        for (triangle_scan scan(frame, item, 16, 128); scan.find_next_rows();)
            for (int32_t row = 0; row < scan.rows.count; ++row) {
                const int32_t width = scan.rows.widths[row];
                pixels += width;
                for (int32_t x = 0; x <= width && width > 0; x += width) {
                    double nearness = 0, u = 0, v = 0;
                    for (size_t k = 0; k < 3; ++k) {
                        const double weight =
                            get_area(k, scan.rows.first_x[row] + x, scan.rows.first_y + row) / vertices[k].position.z;
                        nearness += weight, u += weight * item.corners[k].u, v += weight * item.corners[k].v;
                    }
                    auto get_error = [&](uint32_t start, uint32_t step, double exact) {
                        return std::abs(
                            std::remainder((start + static_cast<uint32_t>(x) * step) / 65536.0 - exact / nearness, 65536));
                    };
                    ASSERT_LT(get_error(scan.rows.u[row], scan.rows.u_steps[row], u), 512) << i;
                    ASSERT_LT(get_error(scan.rows.v[row], scan.rows.v_steps[row], v), 512) << i;
                }
            }
        ASSERT_NEAR(pixels, get_area(0, vertices[0].screen_x, vertices[0].screen_y) / 2, 150) << i;
    }
}

TEST_F(rasterizers, filled_rectangles_keep_to_their_rows_and_let_shine_through)
{
    const struct {
        uint16_t transparency, pixel;
    } cases[] = {{0, 0xF800}, {8 << 12, 14 << 11 | 17}, {15 << 12, 31}};
    for (const auto &it : cases) {
        std::fill_n(get_pixels(frame, 0), frame.width * frame.height, 31);
        render_item item{.kind = filled_rectangle_item, .transparency = it.transparency};
        item.rectangle = {-5, 10, 40, 50, 20, 30, {65535, 0, 0, 0}};
        rasterize_filled_rectangle(frame, item);
        for (int32_t y = 0; y < 60; ++y)
            for (int32_t x = 0; x < 60; ++x)
                ASSERT_EQ(get_pixels(frame, y)[x], x < 40 && y >= 20 && y < 30 ? it.pixel : 31) << it.transparency;
    }
}

TEST_F(rasterizers, triangles_with_a_common_edge_leave_no_gap_and_hardly_overlap)
{
    owned_bitmap counts = new_bitmap(frame.width, frame.height, 0, pixel_format_565);
    for (int i = 0; i < 300; ++i) {
        // A fan around a point: each pixel near the point belongs to one triangle.
        std::memset(counts.pixels, 0, static_cast<size_t>(counts.bytes_per_row * counts.height));
        const view_vertex center = {0, 0, 0, {}, static_cast<int16_t>(pick(100, 200)), static_cast<int16_t>(pick(100, 140))};
        view_vertex rim[5];
        for (int k = 0; k < 5; ++k)
            rim[k] = {0, 0, 0, {}, static_cast<int16_t>(center.screen_x + 90 * std::cos(k * 1.2566 + i) + pick(-9, 9)),
                static_cast<int16_t>(center.screen_y + 90 * std::sin(k * 1.2566 + i) + pick(-9, 9))};
        for (int k = 0; k < 5; ++k) {
            std::memset(frame.pixels, 0, static_cast<size_t>(frame.bytes_per_row * frame.height));
            render_item item = make_triangle(model_triangle_item, 10);
            item.collection = figures;
            item.bitmap = 3; // a plain white wall
            item.transparency = item.flags = item.shading_table = item.shade_level = 0;
            vertices = {center, rim[k], rim[(k + 1) % 5]};
            for (size_t corner = 0; corner < 3; ++corner)
                item.corners[corner].vertex = &vertices[corner];
            rasterize_model_triangle(frame, item);
            for (int32_t at = 0; at < frame.width * frame.height; ++at)
                reinterpret_cast<uint16_t *>(counts.pixels)[at] += reinterpret_cast<uint16_t *>(frame.pixels)[at] != 0;
        }
        int32_t gaps = 0, overlaps = 0;
        for (int32_t y = center.screen_y - 40; y < center.screen_y + 40; ++y)
            for (int32_t x = center.screen_x - 40; x < center.screen_x + 40; ++x) {
                const uint16_t count = reinterpret_cast<uint16_t *>(get_bitmap_row(counts, y))[x];
                gaps += count == 0;
                overlaps += count > 1;
            }
        ASSERT_EQ(gaps, 0) << i;
        ASSERT_LT(overlaps, 3) << i; // where the steps of one edge are rounded past another's
    }
}

// Run with the sanitizers: wrong kinds of art and corners far outside touch no foreign memory.
TEST_F(rasterizers, what_makes_no_sense_draws_nothing_or_something_on_the_bitmap)
{
    for (int i = 0; i < 4000; ++i) {
        const int32_t reach = i % 2 ? 400 : 32768;
        allow_wide_pixels(i % 4 < 2);
        rasterize_model_triangle(frame, make_triangle(model_triangle_item, reach));
        rasterize_sprite_triangle(frame, make_triangle(sprite_triangle_item, reach));
        render_item landscape = make_triangle(landscape_triangle_item, reach);
        landscape.flags = i % 3 ? render_item_is_filtered : 0u;
        rasterize_landscape_triangle(frame, landscape);
        render_item sprite = make_rectangle();
        sprite.bitmap = static_cast<int16_t>(pick(-1, 2 * last_picture + 2));
        sprite.shading_table = static_cast<uint8_t>(pick(0, 2));
        if (i % 2)
            sprite.rectangle = {INT16_MIN, INT16_MIN, INT16_MAX, INT16_MAX, INT16_MIN, INT16_MAX, {}};
        rasterize_bitmap_rectangle(frame, sprite);
    }
    std::memset(frame.pixels, 0, static_cast<size_t>(frame.bytes_per_row * frame.height));
    render_item not_a_power_of_two = make_triangle(sprite_triangle_item, 400);
    not_a_power_of_two.bitmap = 3;
    vertices[0].screen_x = vertices[0].screen_y = 0, vertices[1].screen_x = 300, vertices[1].screen_y = 0,
    vertices[2].screen_x = 0, vertices[2].screen_y = 200;
    rasterize_sprite_triangle(frame, not_a_power_of_two);
    EXPECT_EQ(
        std::count(frame.pixels, frame.pixels + frame.bytes_per_row * frame.height, 0), frame.bytes_per_row * frame.height);
}

TEST_F(rasterizers, items_are_in_the_order_of_their_depth_and_arrival)
{
    struct arrival {
        int32_t depth;
        int number;
        bool is_landscape;
    };
    std::vector<arrival> expected;
    depth_buckets &buckets = get_depth_buckets();
    clear_depth_buckets(buckets);
    reset_render_memory();
    for (int i = 0; i < 2000; ++i) {
        const bool is_landscape = pick(0, 1);
        render_item *item = new_render_item(is_landscape ? landscape_triangle_item : bitmap_item);
        item->depth = pick(-25000, 40) / 7 * 7;
        item->transparency = static_cast<uint16_t>(i);
        insert_render_item_by_depth(buckets, item);
        const int32_t bucket = std::clamp(-item->depth >> 8, 0, 85);
        // Before the first one that belongs behind it.
        auto belongs_behind = [&](const arrival &other) {
            const int32_t other_bucket = std::clamp(-other.depth >> 8, 0, 85);
            if (other_bucket != bucket || is_landscape)
                return other_bucket > bucket;
            return other.is_landscape || other.depth <= item->depth;
        };
        expected.insert(std::find_if(expected.begin(), expected.end(), belongs_behind), {item->depth, i, is_landscape});
    }
    render_list list;
    merge_depth_buckets(list, buckets);
    ASSERT_EQ(list.size(), expected.size());
    for (size_t i = 0; i < list.size(); ++i)
        ASSERT_EQ(list[i]->transparency, expected[i].number) << i;
}
