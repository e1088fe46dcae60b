// One sheet with everything that can be drawn, to be looked at: drawing_sheet.png in the folder where
// the test runs.

#include "images/drawing.h"
#include "images/font_building.h"
#include "platform/png.h"
#include "tests/support/images_on_a_map.h"

#include <algorithm>
#include <cmath>

using namespace vask;

namespace {

constexpr tag sprites = "shee"_tag, sans = "sans"_tag, sans_bold = "sabo"_tag, serif = "seri"_tag;
constexpr rgb_color gold = {62000, 50000, 20000, 0}, grey = {30000, 30000, 34000, 0}, blue = {9000, 20000, 60000, 0};
constexpr rgb_color tunic_red = {60000, 6000, 6000, 0};

// Colours 1 to 63 are greys, 64 to 127 browns, 128 to 191 reds.
color_table make_colors()
{
    color_table colors = {};
    colors.color_count = 256;
    for (int i = 0; i < 64; ++i) {
        uint16_t level = static_cast<uint16_t>(i * 1040);
        colors.colors[i] = {level, level, level, 0};
        colors.colors[64 + i] = {level, static_cast<uint16_t>(level * 0.7), static_cast<uint16_t>(level * 0.4), 0};
        colors.colors[128 + i] = {level, static_cast<uint16_t>(level * 0.15), static_cast<uint16_t>(level * 0.1), 0};
    }
    return colors;
}

// A lit ball with a brown cap, standing in nothing.
owned_bitmap make_ball(int16_t size)
{
    owned_bitmap image = new_bitmap(size, size, 0, pixel_format_8_bit);
    double radius = size / 2.0;
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x) {
            double dx = (x + 0.5 - radius) / radius, dy = (y + 0.5 - radius) / radius, rest = 1 - dx * dx - dy * dy;
            if (rest <= 0)
                continue;
            double light = std::clamp(0.25 + 0.75 * (-0.5 * dx - 0.6 * dy + 0.6 * std::sqrt(rest)), 0.05, 1.0);
            *get_bitmap_pixel_address(image, x, y) = static_cast<uint8_t>((dy < -0.2 ? 64 : 128) + light * 62);
        }
    }
    return image;
}

// A piece of a frame 8 pixels wide: bevelled on its sides, a pattern inside.
owned_bitmap make_piece(int16_t width, int16_t height, bool left, bool top, bool right, bool bottom)
{
    owned_bitmap image = new_bitmap(width, height, 0, pixel_format_8_bit);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            int depth = std::min({left ? x : 99, top ? y : 99, right ? width - 1 - x : 99, bottom ? height - 1 - y : 99});
            bool is_lit = depth == (left ? x : 99) || depth == (top ? y : 99);
            int shade = depth >= 8 ? ((x / 4 + y / 4) % 2 ? 18 : 21) : (is_lit ? 60 : 34) - 3 * std::abs(depth - 3);
            *get_bitmap_pixel_address(image, x, y) = static_cast<uint8_t>(64 + shade);
        }
    }
    return image;
}

collection_contents make_sprites()
{
    collection_contents contents;
    contents.color_tables.push_back(make_colors());
    hue_change change;
    change.first_hue = 64000;
    change.end_hue = 1500;
    change.minimum_saturation = 50000;
    build_hue_change_mask(contents.color_tables[0], change);
    contents.hue_changes.push_back(change);

    sequence_header header;
    header.view_count = 1;
    std::vector<int16_t> instances;
    auto add = [&](owned_bitmap &&image) {
        int16_t width = image.width, height = image.height;
        int16_t index = add_collection_bitmap(contents, "piece", std::move(image));
        instances.push_back(add_bitmap_instance(contents, index, width / 2, height / 2));
    };
    auto add_sequence = [&](const char *name) {
        header.frame_count = static_cast<int16_t>(instances.size());
        add_collection_sequence(contents, name, header, instances);
        instances.clear();
    };
    add(make_ball(48));
    add(run_length_encode_bitmap(make_ball(48)));
    add_sequence("balls");
    add(make_piece(16, 16, false, false, false, false));
    for (int side = 0; side < 4; ++side)
        add(make_piece(16, 16, side % 2 == 0, side < 2, side % 2 == 1, side >= 2));
    add(make_piece(16, 8, false, true, false, false));
    add(make_piece(8, 16, true, false, false, false));
    add(make_piece(16, 8, false, false, false, true));
    add(make_piece(8, 16, false, false, true, false));
    add_sequence("box");
    return contents;
}

struct picture_sheet : images_on_a_map {
    owned_bitmap sheet = new_bitmap(800, 600, 0, pixel_format_565);
    int16_t font = NONE, collection = NONE;

    bool add_fonts()
    {
        const struct {
            const char *path;
            tag code;
        } wanted[] = {{"/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", sans},
            {"/usr/share/fonts/truetype/dejavu/DejaVuSans-Bold.ttf", sans_bold},
            {"/usr/share/fonts/truetype/dejavu/DejaVuSerif.ttf", serif}};
        for (const auto &it : wanted) {
            font_source source;
            if (it.code == sans) {
                source.style_fonts[bold_text] = sans_bold;
                source.style_fonts[italic_text] = serif;
            }
            if (!rasterize_font(it.path, 14, true, source))
                return false;
            make_font_tag(it.code, source);
        }
        return true;
    }

    void write(const rectangle &r, const char *content, uint32_t flags, const rgb_color &color = white_color,
        uint16_t transparency = 0)
    {
        draw_text(sheet, nullptr, r, nullptr, font, plain_text, color, content, flags, transparency);
    }
    uint16_t get(int x, int y) const { return *reinterpret_cast<uint16_t *>(get_bitmap_pixel_address(sheet, x, y)); }

    void draw_background()
    {
        for (int16_t y = 0; y < 600; ++y) {
            uint16_t level = static_cast<uint16_t>(6000 + y * 30);
            fill_rect(sheet, {static_cast<uint16_t>(level / 2), level, static_cast<uint16_t>(level * 5 / 4), 0},
                {y, 0, static_cast<int16_t>(y + 1), 800}, nullptr);
        }
    }

    void draw_texts()
    {
        const struct {
            uint32_t flags;
            const char *content;
        } cases[] = {
            {0, "left and top"},
            {text_is_centered, "centred"},
            {text_is_right_aligned, "right"},
            {text_is_centered | text_is_centered_vertically, "in the very middle"},
            {text_grows_upward, "last line at the bottom,\rthis one above"},
            {text_wraps, "Long text wraps at the right edge of its rectangle, and goes on below."},
            {0, "A long text on one line, which does not fit"},
            {text_has_shadow | text_is_centered | text_is_centered_vertically, "plain, |bbold|p, |iitalic|p"},
        };
        for (int16_t i = 0; i < 8; ++i) {
            int16_t left = static_cast<int16_t>(10 + i % 4 * 197), top = static_cast<int16_t>(10 + i / 4 * 75);
            rectangle r = {top, left, static_cast<int16_t>(top + 68), static_cast<int16_t>(left + 189)};
            frame_rect(sheet, grey, r, nullptr);
            write(r, cases[i].content, cases[i].flags);
        }
        for (int16_t i = 0; i < 8; ++i) {
            int16_t left = static_cast<int16_t>(10 + i * 98);
            write({162, left, 182, static_cast<int16_t>(left + 98)}, "fading away", 0, gold, static_cast<uint16_t>(i * 0x2000));
        }
    }

    void draw_sprites()
    {
        const rgb_color green[] = {{0, 52000, 12000, 0}};
        const struct {
            int16_t frame;
            uint16_t transparency;
            int16_t table;
            std::span<const rgb_color> hues;
            const char *name;
        } cases[] = {
            {0, 0, plain_transparency, {}, "raw"},
            {1, 0, plain_transparency, {}, "spans"},
            {0, 0x8000, plain_transparency, {}, "blended"},
            {1, 0x8000, plain_transparency, {}, "spans"},
            {0, 1, glow_transparency, {}, "glowing"},
            {1, 0, plain_transparency, green, "green"},
        };
        for (int16_t i = 0; i < 6; ++i) {
            int16_t left = static_cast<int16_t>(10 + i * 75);
            rectangle r = {190, left, 260, static_cast<int16_t>(left + 70)};
            fill_rect(sheet, i % 2 ? grey : blue, {225, left, 260, r.right}, nullptr);
            draw_shape(sheet, collection, 0, 0, cases[i].frame, r, nullptr, {cases[i].hues}, cases[i].transparency,
                cases[i].table, shape_by_origin);
            write({260, left, 280, r.right}, cases[i].name, text_is_centered);
        }
        // Through the tints of units: none, stone, paralysed, under water, burnt.
        for (int16_t i = 0; i < number_of_shading_tints; ++i)
            draw_bitmap(sheet, {static_cast<int16_t>(470 + i * 62), 200}, *get_collection_bitmap(collection, 1), nullptr,
                get_collection_shading_table(collection, 0, i));
        write({260, 470, 280, 780}, "the five tints", text_is_centered);
    }

    void draw_boxes()
    {
        const rectangle boxes[] = {{290, 10, 390, 250}, {290, 260, 330, 293}, {340, 260, 390, 283}, {290, 310, 390, 500}};
        for (const rectangle &r : boxes)
            draw_tiled_shape_box(sheet, collection, 1, 0, r, nullptr, {}, &r == &boxes[3] ? 0x6000 : 0);
        write(boxes[0], "A box of nine pieces", text_is_centered | text_is_centered_vertically | text_has_shadow, gold);
        const rectangle clip = {300, 520, 380, 620}, cut = {290, 510, 390, 700};
        draw_tiled_shape_box(sheet, collection, 1, 0, cut, &clip, {});
    }

    void draw_lines_and_polygons()
    {
        for (int i = 0; i < 24; ++i) {
            double turn = i * 3.14159265 / 12;
            point2d end = {static_cast<int16_t>(80 + 65 * std::cos(turn)), static_cast<int16_t>(490 + 65 * std::sin(turn))};
            draw_line(sheet, i % 3 ? white_color : gold, {80, 490}, end, nullptr, static_cast<uint16_t>(i % 2 * 0x8000));
        }
        point2d star[10];
        for (int i = 0; i < 10; ++i) {
            double turn = i * 3.14159265 / 5 - 3.14159265 / 2, length = i % 2 ? 28 : 70;
            star[i] = {
                static_cast<int16_t>(240 + length * std::cos(turn)), static_cast<int16_t>(495 + length * std::sin(turn))};
        }
        fill_polygon(sheet, tunic_red, star, nullptr);
        frame_polygon(sheet, white_color, star, nullptr);
        for (point2d &corner : star)
            offset_point(corner, 150, 0);
        fill_polygon(sheet, gold, star, nullptr, 0x8000);
        for (int16_t i = 0; i < 16; ++i)
            fill_rect(sheet, white_color, {430, static_cast<int16_t>(480 + i * 19), 480, static_cast<int16_t>(497 + i * 19)},
                nullptr, static_cast<uint16_t>(i << 12 | 1));
        for (int16_t i = 0; i < 16; ++i)
            fill_rect(sheet, tunic_red, {485, static_cast<int16_t>(480 + i * 19), 535, static_cast<int16_t>(497 + i * 19)},
                nullptr, static_cast<uint16_t>(i << 12 | 1), glow_transparency);
        write({540, 480, 560, 784}, "sixteen levels, plain and glowing", text_is_centered);
    }
};

TEST_F(picture_sheet, shows_everything)
{
    ASSERT_TRUE(add_fonts()) << "the package fonts-dejavu-core is missing";
    make_collection_tag(sprites, make_sprites());
    start_map();
    font = load_font(sans);
    collection = load_collection(sprites);
    ASSERT_NE(font, NONE);
    ASSERT_NE(collection, NONE);

    draw_background();
    draw_texts();
    draw_sprites();
    draw_boxes();
    draw_lines_and_polygons();
    EXPECT_TRUE(platform::write_png(
        "drawing_sheet.png", reinterpret_cast<uint16_t *>(sheet.pixels), sheet.width, sheet.height, sheet.bytes_per_row));
    EXPECT_EQ(get_pending_error(), error_none);

    // Raw and run-length sprites look the same, and a box covers its rectangle without gaps.
    for (int y = 196; y < 225; ++y)
        for (int x = 20; x < 70; ++x)
            ASSERT_EQ(get(x, y), get(x + 75, y)) << x << " " << y;
    for (int16_t height = 3; height < 60; height += 7) {
        fill_rect(sheet, white_color, {0, 0, 100, 100}, nullptr);
        rectangle box = {10, 10, static_cast<int16_t>(10 + height), 51};
        draw_tiled_shape_box(sheet, collection, 1, 0, box, nullptr, {});
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 100; ++x)
                ASSERT_EQ(get(x, y) != 0xFFFF, x >= 10 && x < 51 && y >= 10 && y < 10 + height) << x << " " << y;
    }
}

} // namespace
