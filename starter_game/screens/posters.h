// Pictures in free colours, up to the size of the screen, and how they get into a collection.
#pragma once

#include "starter_game/maps/land.h"
#include "starter_game/screens/interface_art.h"
#include "starter_game/screens/letters.h"

#include <utility>

namespace starter_game {

constexpr int32_t screen_width = 640, screen_height = 480;
constexpr paint by_night = {0.36, 0.36, 0.5}; // a tint, for what lies behind a text

template <class painter> // paint(x, y, ink), from the letters' top left; the result is where they end
int32_t write(const vask::font_source &font, const char *text, int32_t left, int32_t top, painter &&paint_pixel)
{
    for (; *text; ++text)
        for (const vask::font_glyph &glyph : font.glyphs)
            if (glyph.code == static_cast<uint8_t>(*text)) {
                for (int32_t y = 0; y < glyph.height; ++y)
                    for (int32_t x = 0; x < glyph.width; ++x)
                        if (const int32_t ink = 255 - glyph.pixels[static_cast<size_t>(y * glyph.width + x)])
                            paint_pixel(left - glyph.origin_x + x, top + font.ascent - glyph.origin_y + y, ink / 255.0);
                left += glyph.advance;
            }
    return left;
}

struct poster {
    std::vector<color_sample> pixels;
    int32_t width = screen_width, height = screen_height;

    void blend(int32_t x, int32_t y, const paint &color, double part)
    {
        if (x < 0 || y < 0 || x >= width || y >= height || part <= 0)
            return;
        color_sample &pixel = pixels[static_cast<size_t>(y * width + x)];
        pixel = to_sample(mix(get_paint(pixel), color, std::min(part, 1.0)));
    }

    poster tinted(const paint &factors) const
    {
        poster result = *this;
        for (color_sample &pixel : result.pixels)
            pixel = {static_cast<uint8_t>(pixel[0] * factors.red), static_cast<uint8_t>(pixel[1] * factors.green),
                static_cast<uint8_t>(pixel[2] * factors.blue)};
        return result;
    }

    poster cut(int32_t left, int32_t top, int32_t new_width, int32_t new_height) const
    {
        poster result = {{}, new_width, new_height};
        for (int32_t y = 0; y < new_height; ++y)
            for (int32_t x = 0; x < new_width; ++x)
                result.pixels.push_back(pixels[static_cast<size_t>((top + y) * width + left + x)]);
        return result;
    }

    void draw(int32_t left, int32_t top, const picture &figure)
    {
        static const vask::color_table colors = make_palette();
        for (int32_t y = 0; y < figure.height; ++y)
            for (int32_t x = 0; x < figure.width; ++x)
                if (const uint8_t index = figure.pixels[static_cast<size_t>(y * figure.width + x)])
                    blend(left + x, top + y, get_paint(colors.colors[index]), 1);
    }

    // Dark glass in a gilded frame, which lies outside the area.
    void add_field(const area &a)
    {
        constexpr paint dark = {18, 14, 22}, rims[] = {{110, 72, 28}, {226, 184, 92}, {24, 18, 14}};
        for (int32_t y = a.top - 3; y < a.bottom + 3; ++y)
            for (int32_t x = a.left - 3; x < a.right + 3; ++x) {
                const int32_t outside = std::max({a.left - x, a.top - y, x + 1 - a.right, y + 1 - a.bottom});
                blend(x, y, outside > 0 ? rims[outside - 1] : dark, outside > 0 ? 1 : 0.72);
            }
    }

    void write_title(const char *text, int32_t left, int32_t top)
    {
        const vask::font_source font = get_letters("titles");
        for (const auto &[shift, color] : {std::pair{2, paint{24, 18, 30}}, {1, {24, 18, 30}}, {0, get_paint(gold_letters)}})
            write(font, text, left + shift, top + shift,
                [&, tone = color](int32_t x, int32_t y, double part) { blend(x, y, tone, part); });
    }

    void write_emblem(int32_t left, int32_t top)
    {
        const vask::font_source font = get_letters("emblem");
        constexpr paint dark = {24, 18, 30}, bright_gold = {255, 236, 160}, deep_gold = {190, 118, 34};
        for (int32_t y = -3; y <= 5; ++y)
            for (int32_t x = -3; x <= 5; ++x)
                write(font, "Vask II", left + x, top + y,
                    [&](int32_t px, int32_t py, double ink) { blend(px, py, dark, ink * 0.16); });
        write(font, "Vask II", left, top, [&](int32_t x, int32_t y, double ink) {
            const double down = (y - top - 18.0) / 62;
            const paint metal =
                down < 0.5 ? mix(bright_gold, deep_gold, down * 1.7) : mix(bright_gold, deep_gold, (down - 0.42) * 1.5);
            blend(x, y, metal * (0.94 + 0.12 * noise(x * 0.5, y * 0.12, 95)), ink);
        });
        write(font, "Vask II", left, top, [&](int32_t x, int32_t y, double ink) { // a lit upper edge
            if (ink > 0.5)
                return;
            blend(x, y + 1, bright_gold, ink * 0.35);
        });
    }
};

// All posters of a collection share its palette. The rows of buttons and of numbered colours stay as
// they are.
class poster_wall {
public:
    poster_wall(vask::collection_contents &collection, std::initializer_list<const poster *> shown)
        : contents(collection), find(contents.color_tables[0])
    {
        constexpr bool is_kept[number_of_materials] = {true, true, true, false, false, true, false, false, true, true};
        std::vector<color_sample> samples;
        for (const poster *it : shown)
            for (size_t i = 0; i < it->pixels.size(); i += 7)
                samples.push_back(it->pixels[i]);
        std::vector<size_t> free_entries;
        for (size_t i = 0; i < vask::maximum_colors; ++i)
            if (!is_kept[i / shades_per_material])
                free_entries.push_back(i);
        vask::color_table found{};
        fill_palette(samples, found, 0, free_entries.size());
        for (size_t i = 0; i < free_entries.size(); ++i)
            contents.color_tables[0].colors[free_entries[i]] = found.colors[i];
    }

    void add(const char *name, std::initializer_list<const poster *> frames)
    {
        canvas_view drawn;
        for (const poster *it : frames)
            drawn.push_back(draw(*it));
        add_canvas_sequence(contents, name, {drawn});
    }

private:
    vask::collection_contents &contents;
    color_finder find;

    canvas draw(const poster &it)
    {
        canvas drawn(it.width, it.height);
        for (int32_t y = 0; y < it.height; ++y)
            for (int32_t x = 0; x < it.width; ++x) { // neighbours lean to the two sides of a colour
                color_sample color = it.pixels[static_cast<size_t>(y * it.width + x)];
                for (uint8_t &channel : color)
                    channel = static_cast<uint8_t>(std::clamp(channel + ((x ^ y) & 1 ? 2 : -2), 0, 255));
                drawn.set(x, y, find(color));
            }
        if (it.width < screen_width)
            drawn.put_origin_in_the_middle(); // of the item that shows it
        return drawn;
    }
};

} // namespace starter_game
