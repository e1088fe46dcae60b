#include "starter_game/screens/menu_art.h"

#include "starter_game/art/art.h"
#include "starter_game/maps/land.h"
#include "starter_game/maps/valley.h"
#include "starter_game/screens/interface_art.h"
#include "starter_game/screens/letters.h"
#include "starter_game/screens/panorama.h"
#include "starter_game/screens/posters.h"
#include "starter_game/screens/story_art.h"

#include <array>
#include <utility>

namespace starter_game {

using namespace vask;

namespace {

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

bool write_end(const poster &morning)
{
    const poster shown = morning.tinted(by_night);
    collection_contents contents = make_interface_collection(std::array{parchment, parchment});
    poster_wall(contents, {&shown}).add("background", {&shown});
    add_color_sequence(contents);
    return write_collection("inge"_tag, "end", contents);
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
        {"insp"_tag, "plug-ins", 3},
        {"injg"_tag, "missing plug-ins", 4},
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

panoramas draw_valley()
{
    return draw_panoramas(land(get_valley()),
        {{33.5, 71, 2.6}, {64, 55}, evening_sun,
            {{swordsman, figure_idles, 7.4, -3.4, 180}, {swordsman, figure_idles, 7.2, -2.7, 188},
                {swordsman, figure_idles, 7.5, -2, 174}, {swordsman, figure_idles, 7.1, -1.3, 183},
                {swordsman, figure_idles, 7.4, -0.6, 190}, {bowman, figure_idles, 5.9, -2.9, 178},
                {bowman, figure_idles, 5.7, -2.2, 170}, {bowman, figure_idles, 6, -1.5, 186},
                {healer, figure_idles, 4.7, -2, 176}, {bomb_thrower, figure_idles, 4.9, -0.9, 192}}});
}

bool write_menu_art(const panoramas &valley)
{
    const poster evening = {valley.pixels[evening_before]}, morning = {valley.pixels[morning_of_victory]};
    return write_main_menu(evening) && write_end(morning) &&
        write_story_art(before_battle_art, after_battle_art, "the battle", valley) && write_quit_dialog() && write_boards() &&
        write_backgrounds();
}

} // namespace starter_game
