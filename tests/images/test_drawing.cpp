#include "images/drawing.h"

#include <algorithm>
#include <cstring>
#include <gtest/gtest.h>
#include <string>

using namespace vask;

namespace {

constexpr rgb_color white = white_color;

// A black 16-bit bitmap whose drawn pixels can be read as text.
struct canvas {
    owned_bitmap image;
    canvas(int16_t width, int16_t height, int16_t format = pixel_format_565) : image(new_bitmap(width, height, 0, format)) {}

    uint16_t get(int x, int y) const { return *reinterpret_cast<uint16_t *>(get_bitmap_pixel_address(image, x, y)); }
    std::string text() const
    {
        std::string rows;
        for (int y = 0; y < image.height; ++y) {
            for (int x = 0; x < image.width; ++x)
                rows += get(x, y) ? '#' : '.';
            rows += '\n';
        }
        return rows;
    }
};

TEST(rectangles, meet_only_when_they_share_a_pixel)
{
    rectangle result = {9, 9, 9, 9};
    EXPECT_FALSE(intersect_rect({0, 0, 5, 5}, {0, 5, 5, 9}, result));
    EXPECT_EQ(result, (rectangle{9, 9, 9, 9}));
    EXPECT_TRUE(intersect_rect({0, 0, 5, 5}, {4, 4, 9, 9}, result));
    EXPECT_EQ(result, (rectangle{4, 4, 5, 5}));
    fit_rect({0, 0, 100, 200}, {0, 0, 10, 10}, result, 128);
    EXPECT_EQ(result, (rectangle{25, 75, 75, 125}));
    center_rect({0, 0, 300, 100}, {0, 0, 30, 20}, result, center_in_upper_third);
    EXPECT_EQ(result, (rectangle{90, 40, 120, 60}));
}

TEST(drawing, lines_have_both_ends_and_stay_inside)
{
    canvas lines(6, 5);
    draw_line(lines.image, white, {5, 0}, {5, 0}, nullptr);
    draw_line(lines.image, white, {0, 4}, {4, 2}, nullptr);
    const rectangle clip = {0, 1, 5, 3};
    draw_line(lines.image, white, {-30000, 0}, {30000, 0}, &clip);
    EXPECT_EQ(lines.text(),
        ".##..#\n"
        "......\n"
        "....#.\n"
        "..##..\n"
        "##....\n");

    canvas frame(4, 3);
    frame_rect(frame.image, white, {0, 0, 1, 1}, nullptr);
    frame_rect(frame.image, white, {0, 1, 3, 4}, nullptr);
    EXPECT_EQ(frame.text(), "####\n.#.#\n.###\n");
}

TEST(drawing, polygons_fill_what_is_inside_the_clip)
{
    const point2d diamond[] = {{4, 0}, {8, 4}, {4, 8}, {0, 4}};
    canvas whole(9, 8), part(9, 8);
    fill_polygon(whole.image, white, diamond, nullptr);
    EXPECT_EQ(whole.text(),
        ".........\n"
        "...##....\n"
        "..####...\n"
        ".######..\n"
        "########.\n"
        ".######..\n"
        "..####...\n"
        "...##....\n");
    const rectangle clip = {3, 0, 5, 4};
    fill_polygon(part.image, white, diamond, &clip);
    EXPECT_EQ(part.text(),
        ".........\n.........\n.........\n"
        ".###.....\n"
        "####.....\n"
        ".........\n.........\n.........\n");

    canvas empty(9, 8);
    const point2d flat[] = {{0, 3}, {8, 3}, {4, 3}};
    fill_polygon(empty.image, white, flat, nullptr);
    fill_polygon(empty.image, white, {}, nullptr);
    EXPECT_EQ(std::ranges::count(empty.text(), '#'), 0);
}

TEST(drawing, any_transparency_blends)
{
    canvas fill(4, 1);
    fill_rect(fill.image, white, {0, 0, 1, 1}, nullptr);
    fill_rect(fill.image, white, {0, 1, 1, 2}, nullptr, 0x0FFF); // level 0, which loses a bit of green
    fill_rect(fill.image, white, {-5, 2, 9, 3}, nullptr, 0x8000);
    EXPECT_EQ(fill.get(0, 0), 0xFFFF);
    EXPECT_EQ(fill.get(1, 0), 0xFFDF);
    EXPECT_EQ(fill.get(2, 0), 14 << 11 | 28 << 5 | 14);
    owned_bitmap indexes = new_bitmap(1, 1, 0, pixel_format_8_bit);
    fill_rect(indexes, white, {0, 0, 1, 1}, nullptr);
    EXPECT_EQ(indexes.pixels[0], 0);
    draw_line(indexes, {7, 0, 0, 0}, {0, 0}, {0, 0}, nullptr, 0x8000);
    EXPECT_EQ(indexes.pixels[0], 7);
}

// Each way to copy, on three pixels: the first is colour 0.
TEST(drawing, bitmaps_of_every_kind)
{
    uint16_t shading[256] = {0x1111, 0x2222, 0x3333};
    uint32_t wide_shading[256] = {0xFF101010, 0xFF202020, 0xFF303030};
    auto make_source = [](int16_t format, uint16_t flags, std::initializer_list<uint32_t> pixels) {
        owned_bitmap source = new_bitmap(3, 1, 0, format, flags);
        int x = 0;
        for (uint32_t pixel : pixels)
            std::memcpy(get_bitmap_pixel_address(source, x++, 0), &pixel, 1u << source.pixel_shift);
        return source;
    };
    const std::initializer_list<uint32_t> indexes = {0, 1, 2};
    const struct {
        const char *what;
        int16_t destination_format, source_format;
        uint16_t flags;
        std::initializer_list<uint32_t> source;
        uint16_t transparency;
        uint32_t expected[3]; // over pixels of 0x4444
    } cases[] = {
        {"indexes", pixel_format_565, pixel_format_8_bit, 0, indexes, 0, {0x1111, 0x2222, 0x3333}},
        {"without colour 0", pixel_format_565, pixel_format_8_bit, bitmap_has_transparent_index, indexes, 0,
            {0x4444, 0x2222, 0x3333}},
        {"nearly gone", pixel_format_565, pixel_format_8_bit, 0, indexes, 0xFFFF, {0x4444, 0x4444, 0x4444}},
        {"blended without colour 0", pixel_format_555, pixel_format_8_bit, bitmap_has_transparent_index, indexes, 0x0001,
            {0x4444, 0x2222, 0x3333}},
        {"the same format", pixel_format_555, pixel_format_555, 0, {1, 2, 3}, 0, {1, 2, 3}},
        {"another format", pixel_format_565, pixel_format_555, 0, {0x7FFF, 0x0020, 1}, 0, {0xFFFF, 0x0060, 1}},
        {"and back", pixel_format_555, pixel_format_565, 0, {0xFFFF, 0x0040, 1}, 0, {0x7FFF, 0x0020, 1}},
        {"16 bits can't be blended", pixel_format_565, pixel_format_565, 0, {1, 2, 3}, 0x8000, {0x4444, 0x4444, 0x4444}},
        {"levels of their own", pixel_format_565, pixel_format_565, bitmap_has_alpha_index, {0x0000, 0x0F01, 0x0002}, 0,
            {0x1111, 0x4444, 0x3333}},
        {"and a transparency that says more", pixel_format_565, pixel_format_565, bitmap_has_alpha_index, {0, 0xF01, 2}, 0xF000,
            {0x4444, 0x4444, 0x4444}},
        {"32 bits", pixel_format_8888, pixel_format_8_bit, bitmap_has_transparent_index, indexes, 0,
            {0x4444, 0xFF202020, 0xFF303030}},
        {"32 bits blended", pixel_format_8888, pixel_format_8_bit, 0, indexes, 0x0001, {0xFF101010, 0xFF202020, 0xFF303030}},
        {"32 bits with levels of their own", pixel_format_8888, pixel_format_565, bitmap_has_alpha_index, {0, 0xF01, 2}, 0,
            {0xFF101010, 0xFF004040, 0xFF303030}},
        {"32 bits as they are", pixel_format_8888, pixel_format_8888, 0, {1, 2, 0x12345678}, 0, {1, 2, 0x12345678}},
        {"undrawn", pixel_format_565, pixel_format_8_bit, bitmap_is_undrawn, indexes, 0, {0x4444, 0x4444, 0x4444}},
        {"onto indexes", pixel_format_8_bit, pixel_format_8_bit, 0, indexes, 0, {0x44, 0x44, 0x44}},
    };
    for (const auto &it : cases) {
        owned_bitmap destination = make_source(it.destination_format, 0, {0x4444, 0x4444, 0x4444});
        const void *table = it.destination_format == pixel_format_8888 ? static_cast<void *>(wide_shading) : shading;
        draw_bitmap(destination, {0, 0}, make_source(it.source_format, it.flags, it.source), nullptr, table, it.transparency);
        for (int x = 0; x < 3; ++x) {
            uint32_t pixel = 0;
            std::memcpy(&pixel, get_bitmap_pixel_address(destination, x, 0), 1u << destination.pixel_shift);
            EXPECT_EQ(pixel, it.expected[x]) << it.what << " " << x;
        }
    }
}

TEST(drawing, run_length_bitmaps_are_cut_and_halved_like_plain_ones)
{
    uint16_t shading[256];
    for (int i = 0; i < 256; ++i)
        shading[i] = static_cast<uint16_t>(i);
    owned_bitmap plain = new_bitmap(13, 9, 0, pixel_format_8_bit, bitmap_has_transparent_index);
    for (int i = 0; i < 13 * 9; ++i)
        plain.pixels[i] = static_cast<uint8_t>(i % 5 == 0 || i % 11 == 3 ? 0 : i);
    owned_bitmap spans = run_length_encode_bitmap(plain);
    const rectangle clip = {1, 2, 7, 9};
    for (uint16_t resolution : {uint16_t{0}, uint16_t{bitmap_is_low_resolution}}) {
        for (point2d position : {point2d{0, 0}, point2d{-5, -3}, point2d{6, 4}, point2d{-32768, 0}, point2d{32767, 32767}}) {
            for (const rectangle *area : {static_cast<const rectangle *>(nullptr), &clip}) {
                canvas a(10, 8), b(10, 8);
                a.image.flags |= resolution;
                b.image.flags |= resolution;
                draw_bitmap(a.image, position, plain, area, shading);
                draw_bitmap(b.image, position, spans, area, shading);
                EXPECT_EQ(std::memcmp(a.image.pixels, b.image.pixels, 160), 0) << position.x << " " << resolution << "\n"
                                                                               << a.text() << b.text();
                if (position == point2d{-5, -3} && !area) {
                    EXPECT_EQ(a.get(0, 0), plain.pixels[resolution ? 6 * 13 + 10 : 3 * 13 + 5]);
                }
            }
        }
    }
    canvas half(10, 8);
    half.image.flags |= bitmap_is_low_resolution;
    draw_bitmap(half.image, {1, 1}, plain, nullptr, shading);
    EXPECT_EQ(half.get(2, 1), 2);
    EXPECT_EQ(half.get(1 + 5, 1 + 3), plain.pixels[6 * 13 + 10]);
    EXPECT_EQ(half.get(7, 2), 0); // 13 pixels are halved to 6
}

} // namespace
