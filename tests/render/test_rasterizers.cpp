#include "images/pixel_blending.h"
#include "render/rasterizers.h"
#include "tests/support/rendered_map.h"

#include <algorithm>
#include <random>

using namespace vask;

namespace {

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
        for (const auto &[width, height] : {std::pair{16, 32}, {48, 20}, {1, 1}, {64, 1}}) {
            owned_bitmap plain = new_bitmap(static_cast<int16_t>(width), static_cast<int16_t>(height), 0, pixel_format_8_bit);
            std::generate(plain.pixels, plain.pixels + width * height, [&] { return static_cast<uint8_t>(chance() % 3 ? chance() : 0); });
            add_collection_bitmap(contents, "run-length", run_length_encode_bitmap(plain));
            add_collection_bitmap(contents, "plain", std::move(plain));
        }
        make_collection_tag("art "_tag, contents);
        start_map();
        art = load_collection("art "_tag);
        add_collection_shading_table(art, {}, shading_table_tinted);
    }

    int32_t pick(int32_t first, int32_t last) { return std::uniform_int_distribution<int32_t>(first, last)(chance); }

    render_item make_rectangle()
    {
        render_item item{};
        item.kind = bitmap_item;
        item.collection = art;
        item.bitmap = static_cast<int16_t>(2 * pick(0, 3));
        item.flags = static_cast<uint32_t>(pick(0, 3)) << 5 | (pick(0, 3) == 0 ? render_item_glows | render_item_is_translucent : 0u);
        item.transparency = static_cast<uint16_t>(pick(0, 1) * pick(0, 65535));
        const int32_t left = pick(-60, 330), top = pick(-60, 250);
        item.rectangle = {static_cast<int16_t>(left), static_cast<int16_t>(top), static_cast<int16_t>(left + pick(1, 150)),
            static_cast<int16_t>(top + pick(1, 150)), static_cast<int16_t>(pick(-50, 50)), static_cast<int16_t>(pick(100, 400)), {}};
        return item;
    }

    render_item make_triangle(render_item_kind kind, int32_t reach)
    {
        render_item item{};
        item.kind = kind;
        item.collection = art;
        item.bitmap = static_cast<int16_t>(pick(0, 9));
        item.transparency = static_cast<uint16_t>(pick(0, 65535));
        for (size_t i = 0; i < 3; ++i) {
            vertices[i].screen_x = static_cast<int16_t>(std::clamp(pick(-reach, reach), INT16_MIN, INT16_MAX));
            vertices[i].screen_y = static_cast<int16_t>(std::clamp(pick(-reach, reach), INT16_MIN, INT16_MAX));
            item.corners[i] = {&vertices[i], pick(0, 65536), pick(0, 65536)};
        }
        return item;
    }

    // Pixel by pixel, as it is meant.
    void draw_rectangle_plainly(bitmap &target, const render_item &item)
    {
        const bitmap &image = *get_collection_bitmap(art, item.bitmap + 1); // the same, not encoded
        const item_rectangle &r = item.rectangle;
        const auto *shading = static_cast<const uint16_t *>(get_collection_shading_table(art, 0, 0));
        const int32_t x_step = (image.width << 16) / (r.right - r.left), y_step = (image.height << 16) / (r.bottom - r.top);
        for (int32_t y = std::max<int32_t>({r.top, r.first_row, 0}); y < std::min({r.bottom, r.end_row, target.height}); ++y)
            for (int32_t x = std::max<int32_t>(r.left, 0); x < std::min(r.right, target.width); ++x) {
                int32_t source_x = (x - r.left) * x_step >> 16, source_y = (y - r.top) * y_step >> 16;
                if (item.flags & render_item_is_mirrored)
                    source_x = image.width - 1 - source_x;
                if (item.flags & render_item_is_upside_down)
                    source_y = image.height - 1 - source_y;
                const uint8_t index = get_bitmap_row(image, source_y)[source_x];
                uint16_t &pixel = reinterpret_cast<uint16_t *>(get_bitmap_row(target, y))[x];
                if (!index)
                    continue;
                const bool is_blended = item.transparency || item.flags & render_item_is_translucent;
                const int16_t table = item.flags & render_item_glows ? glow_transparency : plain_transparency;
                pixel = !is_blended ? shading[index]
                                    : blend_pixel<pixel_format_565>(get_transparency_level(table, item.transparency >> 12), pixel, shading[index]);
            }
    }
};

// The two ways may differ in a 6-bit green's lowest bit where one knows that nothing shines through.
int32_t count_differences(const bitmap &a, const bitmap &b)
{
    int32_t count = 0;
    for (int32_t y = 0; y < a.height; ++y)
        for (int32_t x = 0; x < a.width; ++x)
            count += ((reinterpret_cast<uint16_t *>(get_bitmap_row(a, y))[x] ^ reinterpret_cast<uint16_t *>(get_bitmap_row(b, y))[x]) & ~0x20) != 0;
    return count;
}

} // namespace

TEST_F(rasterizers, sprites_are_drawn_as_pixel_by_pixel)
{
    owned_bitmap plain = new_bitmap(frame.width, frame.height, 0, pixel_format_565);
    for (int i = 0; i < 3000; ++i) {
        const render_item item = make_rectangle();
        rasterize_bitmap_rectangle(frame, item);
        draw_rectangle_plainly(plain, item);
        ASSERT_EQ(count_differences(frame, plain), 0) << i;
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
            rim[k] = {0, 0, 0, {}, static_cast<int16_t>(center.screen_x + 90 * std::cos(k * 1.2566 + i) + pick(-9, 9)), static_cast<int16_t>(center.screen_y + 90 * std::sin(k * 1.2566 + i) + pick(-9, 9))};
        for (int k = 0; k < 5; ++k) {
            std::memset(frame.pixels, 0, static_cast<size_t>(frame.bytes_per_row * frame.height));
            render_item item = make_triangle(model_triangle_item, 10);
            item.collection = figures;
            item.bitmap = 3; // a plain white wall
            item.transparency = 0;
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
        rasterize_model_triangle(frame, make_triangle(model_triangle_item, reach));
        rasterize_sprite_triangle(frame, make_triangle(sprite_triangle_item, reach));
        render_item landscape = make_triangle(landscape_triangle_item, reach);
        landscape.flags = i % 3 ? render_item_is_filtered : 0u;
        rasterize_landscape_triangle(frame, landscape);
        render_item sprite = make_rectangle();
        sprite.bitmap = static_cast<int16_t>(pick(-1, 9));
        sprite.shading_table = static_cast<uint8_t>(pick(0, 1));
        if (i % 2)
            sprite.rectangle = {INT16_MIN, INT16_MIN, INT16_MAX, INT16_MAX, INT16_MIN, INT16_MAX, {}};
        rasterize_bitmap_rectangle(frame, sprite);
    }
    std::memset(frame.pixels, 0, static_cast<size_t>(frame.bytes_per_row * frame.height));
    render_item not_a_power_of_two = make_triangle(sprite_triangle_item, 400);
    not_a_power_of_two.bitmap = 3;
    vertices[0].screen_x = vertices[0].screen_y = 0, vertices[1].screen_x = 300, vertices[1].screen_y = 0, vertices[2].screen_x = 0, vertices[2].screen_y = 200;
    rasterize_sprite_triangle(frame, not_a_power_of_two);
    EXPECT_EQ(std::count(frame.pixels, frame.pixels + frame.bytes_per_row * frame.height, 0), frame.bytes_per_row * frame.height);
}

TEST_F(rasterizers, items_are_in_the_order_of_their_depth_and_arrival)
{
    struct arrival { int32_t depth; int number; bool is_landscape; };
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
