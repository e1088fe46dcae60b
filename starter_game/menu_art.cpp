#include "starter_game/menu_art.h"

#include "starter_game/art.h"
#include "starter_game/figures.h"
#include "starter_game/interface_art.h"
#include "starter_game/land.h"
#include "starter_game/letters.h"
#include "starter_game/maps.h"
#include "starter_game/panorama.h"

#include <array>
#include <utility>

namespace starter_game {

using namespace vask;

namespace {

constexpr int32_t screen_width = 640, screen_height = 480;

template <class painter> // paint(x, y, ink), from the letters' top left; the result is where they end
int32_t write(const font_source &font, const char *text, int32_t left, int32_t top, painter &&paint_pixel)
{
    for (; *text; ++text)
        for (const font_glyph &glyph : font.glyphs)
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
        static const color_table colors = make_palette();
        for (int32_t y = 0; y < figure.height; ++y)
            for (int32_t x = 0; x < figure.width; ++x)
                if (const uint8_t index = figure.pixels[static_cast<size_t>(y * figure.width + x)])
                    blend(left + x, top + y, get_paint(colors.colors[index]), 1);
    }

    void write_emblem(int32_t left, int32_t top)
    {
        const font_source font = get_letters("emblem");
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
    poster_wall(collection_contents &collection, std::initializer_list<const poster *> shown)
        : contents(collection), find(contents.color_tables[0])
    {
        constexpr bool is_kept[number_of_materials] = {true, true, true, false, false, true, false, false, true, true};
        std::vector<color_sample> samples;
        for (const poster *it : shown)
            for (size_t i = 0; i < it->pixels.size(); i += 7)
                samples.push_back(it->pixels[i]);
        std::vector<size_t> free_entries;
        for (size_t i = 0; i < maximum_colors; ++i)
            if (!is_kept[i / shades_per_material])
                free_entries.push_back(i);
        color_table found{};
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
    collection_contents &contents;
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

bool write_main_menu(const poster &evening)
{
    poster shown = evening;
    shown.write_emblem(34, 22);
    collection_contents contents = make_interface_collection();
    constexpr const char *names[] = {
        "new game", "load game", "network game", "films", "tutorial", "prologue", "preferences", "quit"};
    for (const char *name : names)
        add_canvas_sequence(contents, name, {make_button(170, 28)});
    add_unused_sequences(contents, 9);
    poster_wall(contents, {&shown}).add("background", {&shown});
    return write_collection("imm6"_tag, "main menu", contents);
}

constexpr paint by_night = {0.36, 0.36, 0.5};

bool write_end(const poster &morning)
{
    const poster shown = morning.tinted(by_night);
    collection_contents contents = make_interface_collection(std::array{parchment, parchment});
    poster_wall(contents, {&shown}).add("background", {&shown});
    add_color_sequence(contents);
    return write_collection("inge"_tag, "end", contents);
}

// An old man tells what happened.
poster draw_narrator(const poster &behind, int32_t frame, double angle)
{
    constexpr int32_t width = 180, height = 240;
    poster shown = behind.cut(230, 40, width, height).tinted({0.6, 0.56, 0.66});
    const picture figure = draw_figure(healer, figure_idles, frame, angle, 8.5);
    shown.draw((width - figure.width) / 2, 14, figure);
    for (int32_t i = 0; i < 3; ++i) {
        const paint gilding = i == 1 ? paint{244, 204, 104} : paint{120, 78, 30};
        for (int32_t x = i; x < width - i; ++x)
            for (int32_t y : {i, height - 1 - i})
                shown.blend(x, y, gilding, 1);
        for (int32_t y = i; y < height - i; ++y)
            for (int32_t x : {i, width - 1 - i})
                shown.blend(x, y, gilding, 1);
    }
    return shown;
}

// Dark where the report stands.
poster shade_for_report(poster shown)
{
    for (int32_t y = 0; y < shown.height; ++y)
        for (int32_t x = 0; x < 470; ++x)
            shown.blend(x, y, {14, 14, 26}, 0.74 * std::min((470 - x) / 90.0, 1.0));
    return shown;
}

bool write_story(const poster &evening, const poster &morning, const poster &night)
{
    const poster behind_text = evening.tinted(by_night), map_picture = evening.cut(20, 110, 377, 190);
    const poster narrator[] = {draw_narrator(evening, 0, 25), draw_narrator(evening, 1, 8), draw_narrator(evening, 2, 335)};
    collection_contents before = make_interface_collection(std::array{gold_letters, parchment});
    poster_wall wall(before, {&evening, &behind_text, &narrator[0]});
    wall.add("background", {&behind_text});
    wall.add("map", {&map_picture});
    wall.add("9,8,9", {&narrator[0], &narrator[1], &narrator[2]}); // how many seconds each is shown
    add_color_sequence(before);
    wall.add("opening", {&evening});

    collection_contents after = make_interface_collection(std::array{gold_letters, gold_letters, parchment});
    const poster won = shade_for_report(morning), lost = shade_for_report(night);
    poster_wall endings(after, {&won, &lost});
    endings.add("won", {&won});
    endings.add("lost", {&lost});
    add_color_sequence(after);
    return write_collection(before_battle_art, "before the battle", before) &&
        write_collection(after_battle_art, "after the battle", after);
}

// In a battle: leave, save, restart, load, go back.
bool write_quit_dialog()
{
    const canvas book =
        draw_sketch({" hhhhhh hhhhhh ", "hkkkkkkhkkkkkkh", "hkccckkhkccckkh", "hkkkkkkhkkkkkkh", "hkcccckhkcccckh",
                        "hkkkkkkhkkkkkkh", "hkccckkhkccckkh", "hkkkkkkhkkkkkkh", " hhhhhh hhhhhh "},
            linen);
    const canvas quill = draw_sketch({"          mm", "        mmm ", "      mmmk  ", "    mmmkk   ", "   mmkk     ",
                                         "  mkk       ", " hk         ", "h           ", "  eeeeeeee  "},
        linen);
    const canvas circle = draw_sketch({"   kkkk  k  ", "  kk  kkkk  ", " kk    kkk  ", " k    kkkk  ", " k          ",
                                          " k        k ", " kk      kk ", "  kk    kk  ", "   kkkkkk   "},
        gold);
    const canvas glass = draw_sketch(
        {"kkkkkkkk", " hmmmmh ", " hmmmmh ", "  hmmh  ", "   hh   ", "  h mh  ", " h  m h ", " hmmmmh ", "kkkkkkkk"}, gold);
    collection_contents contents = make_interface_collection();
    add_canvas_sequence(contents, "background", {make_box(4)});
    const font_source letters = get_letters("titles");
    for (const char *text : {"The battle waits.", "Leave this battle?"}) { // a banner over the buttons
        canvas banner(260, 40);
        banner.cover(banner.whole(), leather, 4, 2, 3);
        banner.frame(banner.whole(), gold, 11, 5);
        const int32_t left = (banner.width - write(letters, text, 0, 0, [](int32_t, int32_t, double) {})) / 2;
        write(letters, text, left + 1, 10, [&](int32_t x, int32_t y, double part) {
            if (part > 0.4)
                banner.set(x, y, get_color(ink, 2));
        });
        write(letters, text, left, 9, [&](int32_t x, int32_t y, double part) {
            if (part > 0.25)
                banner.set(x, y, get_color(gold, 4 + static_cast<int32_t>(part * 9)));
        });
        add_canvas_sequence(contents, "banner", {{banner}});
    }
    for (const canvas *icon : {&quill, &circle, &book, &glass})
        add_canvas_sequence(contents, "button", {make_button(40, 24, icon)});
    return write_collection("ingp"_tag, "quit", contents);
}

// Boards for one dialog each, with what its items leave to the background: the tracks of sliders and bars,
// and dark fields under lists that have none of their own.
bool write_boards()
{
    struct board {
        tag code;
        const char *name;
        int32_t width, height;
        std::vector<area> tracks, fields;
        material track = ink;
        int32_t shade = 3;
    };
    const board boards[] = {
        {"inmp"_tag, "preferences", 520, 400, {{104, 50, 246, 57}, {104, 70, 246, 77}}, {{20, 174, 250, 234}}},
        {"incp"_tag, "keys", 600, 440, {}, {{20, 30, 170, 104}}},
        {"inbp"_tag, "progress", 360, 110, {{20, 42, 340, 56}}, {}, linen, 7}, // the bar is a dark blue
    };
    for (const board &it : boards) {
        canvas whole = make_board(it.width, it.height, 4);
        for (const area &track : it.tracks) {
            whole.fill(track, it.track, it.shade);
            whole.frame({track.left - 1, track.top - 1, track.right + 1, track.bottom + 1}, gold, 4, 9);
        }
        for (const area &field : it.fields) {
            whole.cover(field, wood, 0, 1);
            whole.frame(field, ink, 2, 2);
        }
        collection_contents contents = make_interface_collection();
        add_canvas_sequence(contents, "background", {{whole}});
        if (!write_collection(it.code, it.name, contents))
            return false;
    }
    return true;
}

bool write_backgrounds()
{
    // clang-format off
    constexpr struct { tag code; const char *name; int32_t shade; } backgrounds[] = {
        {"innb"_tag, "questions", 4}, {"insh"_tag, "file names", 4},
        {"inut"_tag, "unit trading 640", 3}, {"inuu"_tag, "unit trading 800", 3}, {"inuv"_tag, "unit trading 1024", 3},
    };
    // clang-format on
    for (const auto &background : backgrounds) {
        collection_contents contents = make_interface_collection();
        add_canvas_sequence(contents, "background", {make_box(background.shade)});
        if (!write_collection(background.code, background.name, contents))
            return false;
    }
    return true;
}

} // namespace

panoramas draw_valley() { return draw_panoramas(land(get_valley()), screen_width, screen_height); }

bool write_menu_art(const panoramas &valley)
{
    const poster evening = {valley.pixels[evening_before]}, morning = {valley.pixels[morning_of_victory]},
                 night = {valley.pixels[night_of_defeat]};
    return write_main_menu(evening) && write_end(morning) && write_story(evening, morning, night) && write_quit_dialog() &&
        write_boards() && write_backgrounds();
}

} // namespace starter_game
