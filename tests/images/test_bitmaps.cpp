#include "images/bitmaps.h"
#include "images/drawing.h"
#include "images/pixel_blending.h"
#include "images/processor.h"

#include <cstring>
#include <gtest/gtest.h>

using namespace vask;

namespace {

// 5 x 2: "1 0 2 3 4" and an empty row.
owned_bitmap make_sprite()
{
    owned_bitmap image = new_bitmap(5, 2, 0, pixel_format_8_bit);
    const uint8_t row[] = {1, 0, 2, 3, 4};
    std::memcpy(get_bitmap_row(image, 0), row, sizeof row);
    return image;
}

std::vector<uint8_t> get_pixels(std::vector<uint8_t> stored, size_t header_size)
{
    return {stored.begin() + static_cast<ptrdiff_t>(header_size), stored.end()};
}

TEST(bitmaps, stored_run_length_rows_are_padded_only_with_their_flag)
{
    owned_bitmap image = run_length_encode_bitmap(make_sprite());
    const std::vector<uint8_t> first = {0, 2, 0, 4, 0, 0, 0, 1, 0, 2, 0, 5, 1, 2, 3, 4}, empty = {0, 0, 0, 0};
    std::vector<uint8_t> rows = first;
    rows.insert(rows.end(), empty.begin(), empty.end());
    EXPECT_EQ(get_pixels(encode_bitmap(image), 56), rows);

    // One pixel less makes the first row odd.
    owned_bitmap odd = make_sprite();
    get_bitmap_row(odd, 0)[4] = 0;
    image = run_length_encode_bitmap(odd);
    for (bool is_padded : {true, false}) {
        image.flags =
            static_cast<uint16_t>(is_padded ? image.flags | bitmap_rows_are_padded : image.flags & ~bitmap_rows_are_padded);
        std::vector<uint8_t> stored = encode_bitmap(image);
        EXPECT_EQ(stored.size(), is_padded ? 76u : 75u);
        owned_bitmap decoded = decode_bitmap(stored);
        ASSERT_TRUE(decoded);
        EXPECT_EQ(encode_bitmap(decoded), stored);
        EXPECT_EQ(reinterpret_cast<const span_header *>(get_bitmap_row(decoded, 1))->span_count, 0);
    }
}

TEST(bitmaps, raw_16_bit_pixels_are_stored_with_their_high_byte_first)
{
    owned_bitmap image = new_bitmap(2, 1, 6, pixel_format_565);
    reinterpret_cast<uint16_t *>(image.pixels)[0] = 0x1234;
    std::vector<uint8_t> stored = encode_bitmap(image);
    EXPECT_EQ(get_pixels(stored, 52), (std::vector<uint8_t>{0x12, 0x34, 0, 0, 0, 0}));
    owned_bitmap decoded = decode_bitmap(stored);
    ASSERT_TRUE(decoded);
    EXPECT_EQ(*reinterpret_cast<uint16_t *>(decoded.pixels), 0x1234);
    EXPECT_EQ(encode_bitmap(decoded), stored);
    stored[5] = 5; // bytes a row
    EXPECT_FALSE(decode_bitmap(stored)) << "half a pixel at the end of a row";
}

TEST(bitmaps, damaged_spans_are_refused)
{
    const std::vector<uint8_t> sound = encode_bitmap(run_length_encode_bitmap(make_sprite()));
    const struct {
        const char *what;
        size_t position;
        uint8_t value;
    } cases[] = {
        {"more pixels than the spans have", 56 + 3, 5},
        {"span that ends before it begins", 56 + 9, 6},
        {"span that reaches into the one before", 56 + 9, 0},
        {"span behind the right edge", 56 + 11, 6},
        {"negative span count", 56, 0x80},
    };
    for (const auto &damage : cases) {
        std::vector<uint8_t> stored = sound;
        stored[damage.position] = damage.value;
        EXPECT_FALSE(decode_bitmap(stored)) << damage.what;
    }
    std::vector<uint8_t> empty_spans = sound;
    empty_spans.resize(1000);
    std::fill(empty_spans.begin() + 56, empty_spans.end(), 0);
    EXPECT_TRUE(decode_bitmap(empty_spans));
    empty_spans[56 + 1] = 100;
    EXPECT_FALSE(decode_bitmap(empty_spans)) << "more spans than columns";
}

TEST(bitmaps, textures_get_the_colours_of_their_neighbours_where_they_are_empty)
{
    owned_bitmap image = run_length_encode_bitmap(make_sprite());
    EXPECT_EQ(image.texture_width, 8);
    uint16_t texels[8 * 2];
    uint8_t *position = reinterpret_cast<uint8_t *>(texels);
    build_bitmap_texels(nullptr, image, position, 8, 2, 16, alpha_index_texels);
    EXPECT_EQ(position, reinterpret_cast<uint8_t *>(texels + 16));
    const uint16_t expected[16] = {0xFF01, 2, 0xFF02, 0xFF03, 0xFF04, 4, 4, 1, 1, 2, 2, 3, 4, 4, 4, 1};
    for (int i = 0; i < 16; ++i)
        EXPECT_EQ(texels[i], expected[i]) << i;
}

TEST(bitmaps, are_mirrored_and_take_the_nearest_colours_of_another_table)
{
    owned_bitmap image = make_sprite();
    mirror_bitmap(image);
    const color_table own = {.color_count = 5, .colors = {white_color, white_color, {60000, 0, 0, 0}, {}, {40000, 0, 9000, 0}}};
    const color_table other = {.color_count = 4, .colors = {{0, 65535, 0, 0}, black_color, {50000, 0, 0, 0}, white_color}};
    remap_bitmap(image, own, other);
    EXPECT_EQ(std::vector(image.pixels, image.pixels + 5), (std::vector<uint8_t>{2, 1, 2, 0, 3}));
}

TEST(colors, turn_into_hue_and_back)
{
    hsv_color green;
    rgb_to_hsv({0, 65535, 0, 7}, green);
    EXPECT_EQ(green.hue, 21845);
    EXPECT_EQ(green.saturation, 65535);
    rgb_color back;
    hsv_to_rgb(green, back);
    EXPECT_NEAR(back.green, 65535, 1);
    EXPECT_NEAR(back.red, 0, 2);
    EXPECT_EQ(back.flags, 7);
}

TEST(shading_tables, blend_and_light_as_they_always_did)
{
    auto blend = [](int16_t table, int level, int destination, int source) {
        return get_transparency_table(table)[level * transparency_level_size + destination * 32 + source];
    };
    EXPECT_EQ(blend(plain_transparency, 0, 31, 0), 0);
    EXPECT_EQ(blend(plain_transparency, 15, 31, 0), 31);
    EXPECT_EQ(blend(plain_transparency, 8, 31, 0), 17);
    EXPECT_EQ(blend(glow_transparency, 0, 12, 31), 31);
    EXPECT_EQ(blend(glow_transparency, 0, 12, 0), 12);

    color_table colors = {};
    colors.color_count = 1;
    colors.colors[0] = {40000, 20000, 10000, 0};
    uint32_t table[64 * 256];
    build_shading_table(32, pixel_format_8888, 64, colors, table, {256, black_color, 0x8000, 128, white_color});
    EXPECT_EQ(table[0], 0xFF000000);
    EXPECT_EQ(table[31 * 256], 0xFF9C4E27);
    EXPECT_EQ(table[63 * 256], 0xFFCEA793);
    uint16_t row[256];
    build_brightness_shading_table(
        16, pixel_format_565, 1, colors, row, {tint_by_luminance, 128, {65535, 0, 0, 0}}, 0, black_color);
    EXPECT_EQ(row[0], 0x8922); // half the colour, and red as bright as that was
    build_brightness_shading_table(32, pixel_format_8888, 64, colors, table, {no_tint, 0, black_color}, 0, black_color);
    EXPECT_EQ(table[0], 0xFF000000);
    EXPECT_EQ(table[32 * 256], 0xFF4F2713);
    EXPECT_EQ(table[63 * 256], 0xFF9C4E27);
}

TEST(pixel_blending, runs_give_what_the_tables_say)
{
    uint16_t source[1024], destination[1024], drawn[1024];
    uint8_t opaque[1024];
    for (int i = 0; i < 1024; ++i) {
        source[i] = static_cast<uint16_t>(i * 0x0821); // every component against every other
        destination[i] = static_cast<uint16_t>((i >> 5) * 0x0841);
        opaque[i] = i % 7 != 0;
    }
    for (const auto &[table, is_wide] : {std::pair{plain_transparency, false}, {glow_transparency, false},
             {plain_transparency, true}, {glow_transparency, true}}) {
        allow_wide_pixels(is_wide);
        for (int level = 0; level < transparency_levels; ++level) {
            std::memcpy(drawn, destination, sizeof drawn);
            blend_run(drawn, source, 1021, pixel_format_565, table, level, opaque);
            for (int i = 0; i < 1024; ++i)
                ASSERT_EQ(drawn[i],
                    opaque[i] && i < 1021
                        ? blend_pixel<pixel_format_565>(get_transparency_level(table, level), destination[i], source[i])
                        : destination[i])
                    << table << " " << level << " " << i;
        }
    }
}

} // namespace
