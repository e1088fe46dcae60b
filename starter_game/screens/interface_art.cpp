#include "starter_game/screens/interface_art.h"

#include "images/interface_definition.h"
#include "simulation/units/formations.h"
#include "starter_game/art/art.h"
#include "starter_game/screens/canvas.h"
#include "starter_game/screens/letters.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>

namespace starter_game {

using namespace vask;

namespace {

constexpr rgb_color dim_letters = get_rgb({150, 136, 112}), rust_letters = get_rgb({240, 164, 124}),
                    dark_leather = get_rgb({96, 62, 36}), white = get_rgb({255, 250, 232});

canvas make_plate(int32_t width, int32_t height, bool is_pressed, int32_t seed = 0)
{
    canvas plate(width, height);
    plate.cover(plate.whole(), leather, is_pressed ? 4 : 6, 2, seed);
    plate.raise({2, 2, width - 2, height - 2}, is_pressed ? -2 : 3);
    plate.frame({1, 1, width - 1, height - 1}, gold, is_pressed ? 5 : 10, is_pressed ? 8 : 4);
    plate.frame(plate.whole(), ink, 1, 1);
    for (const auto &[x, y] : {std::pair{0, 0}, {width - 1, 0}, {0, height - 1}, {width - 1, height - 1}})
        plate.pixels[static_cast<size_t>(y * width + x)] = 0;
    plate.put_origin_in_the_middle();
    return plate;
}

canvas make_wood(int32_t width, int32_t height, int32_t shade = 4)
{
    canvas boards(width, height);
    boards.cover(boards.whole(), wood, shade, 2);
    return boards;
}

} // namespace

canvas draw_sketch(std::initializer_list<const char *> rows, material m)
{
    canvas sketch(static_cast<int32_t>(std::char_traits<char>::length(*rows.begin())), static_cast<int32_t>(rows.size()));
    int32_t y = 0;
    for (const char *row : rows) {
        for (int32_t x = 0; row[x]; ++x)
            if (row[x] != ' ')
                sketch.set(x, y, row[x] == '#' ? get_color(ink, 1) : get_color(m, row[x] - 'a'));
        ++y;
    }
    return sketch;
}

canvas_view make_button(int32_t width, int32_t height, const canvas *icon)
{
    canvas_view frames;
    for (const bool is_pressed : {false, true}) {
        canvas &plate = frames.emplace_back(make_plate(width, height, is_pressed, width));
        if (icon)
            plate.draw((width - icon->width) / 2 + is_pressed, (height - icon->height) / 2 + is_pressed, *icon);
    }
    return frames;
}

canvas make_board(int32_t width, int32_t height, int32_t shade)
{
    canvas whole(width, height);
    whole.cover(whole.whole(), wood, shade, 1);
    whole.frame(whole.whole(), ink, 1, 1);
    whole.frame({1, 1, width - 1, height - 1}, gold, 11, 5);
    whole.frame({2, 2, width - 2, height - 2}, gold, 7, 3);
    whole.frame({3, 3, width - 3, height - 3}, ink, 1, 1);
    whole.raise({4, 4, width - 4, height - 4}, 2);
    return whole;
}

canvas_view make_box(int32_t shade)
{
    constexpr int32_t size = 96, border = 8;
    canvas whole = make_board(size, size, shade);
    whole.cover_as_tile({border, border, size - border, size - border}, wood, shade, 1);
    const auto cut = [&whole](const area &a) {
        canvas piece(a.right - a.left, a.bottom - a.top);
        for (int32_t y = 0; y < piece.height; ++y)
            for (int32_t x = 0; x < piece.width; ++x)
                piece.set(x, y, whole.pixels[static_cast<size_t>((a.top + y) * size + a.left + x)]);
        return piece;
    };
    constexpr int32_t end = size - border;
    return {cut({border, border, end, end}), cut({0, 0, border, border}), cut({end, 0, size, border}),
        cut({0, end, border, size}), cut({end, end, size, size}), cut({border, 0, end, border}), cut({0, border, border, end}),
        cut({border, end, end, size}), cut({end, border, size, end})};
}

namespace {

// Off, and on: held down, the icon lit.
std::vector<canvas_view> make_toggle(int32_t width, int32_t height, const canvas &icon)
{
    canvas_view off = make_button(width, height, &icon), on;
    for (int i = 0; i < 2; ++i) {
        canvas &plate = on.emplace_back(make_plate(width, height, true, width));
        canvas lit = icon;
        lit.shade(lit.whole(), 3);
        plate.frame({1, 1, width - 1, height - 1}, gold, 14, 10);
        plate.draw((width - icon.width) / 2 + 1, (height - icon.height) / 2 + 1, lit);
    }
    return {off, on};
}

// The interface itself: what is drawn into the view.

std::vector<rgb_color> make_view_colors()
{
    std::vector<rgb_color> colors(message_color + 1, white);
    colors[backdrop_color] = get_rgb({16, 8, 0});
    colors[selection_color] = get_rgb({255, 224, 112});
    colors[own_unit_color] = get_rgb({120, 224, 96});
    colors[enemy_color] = get_rgb({236, 64, 48});
    colors[ally_color] = get_rgb({96, 168, 255});
    colors[other_object_color] = get_rgb({200, 192, 176});
    for (int32_t step = 0; step < 22; ++step) { // from red over yellow to green
        const int32_t red = step < 11 ? 230 : 230 - (step - 11) * 16, green = step < 11 ? 40 + step * 16 : 210;
        colors[static_cast<size_t>(first_health_color + step)] =
            get_rgb({static_cast<uint8_t>(red), static_cast<uint8_t>(green), 40});
        colors[static_cast<size_t>(first_missing_health_color + step)] =
            get_rgb({static_cast<uint8_t>(red / 4), static_cast<uint8_t>(green / 4), 16});
    }
    for (size_t i = 6; i < 12; ++i)
        colors[i] = get_rgb({static_cast<uint8_t>(40 * i - 200), 60, 80});
    return colors;
}

canvas make_ring(int32_t frame, material m, bool is_crossed)
{
    constexpr int32_t width = 27, height = 15;
    canvas ring(width, height);
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x) {
            const double dx = (x - width / 2) / 13.0, dy = (y - height / 2) / 7.0, distance = std::sqrt(dx * dx + dy * dy);
            const double radius = 0.9 - 0.12 * frame;
            const bool is_on_cross = is_crossed && std::abs(std::abs(dx) - std::abs(dy)) < 0.12 && distance < radius;
            if (std::abs(distance - radius) < 0.13 || distance < 0.12 || is_on_cross)
                ring.set(x, y, get_color(m, 13 - static_cast<int32_t>(4 * std::abs(distance - radius) * (distance > 0.2))));
        }
    ring.put_origin_in_the_middle();
    return ring;
}

std::vector<canvas_view> make_waypoint(material m, bool is_crossed)
{
    canvas_view frames;
    for (int32_t frame : {0, 1, 2, 3, 2, 1})
        frames.push_back(make_ring(frame, m, is_crossed));
    return {frames};
}

std::vector<canvas_view> make_cursors()
{
    canvas arrow =
        draw_sketch({"##          ", "#p##        ", "#pop#       ", " #pon##     ", " #ponnm#    ", "  #onnml##  ",
                        "  #onmmlkk# ", "   #nml###  ", "   #nl#     ", "   #mk#     ", "    #k#     ", "     #      "},
            gold);
    canvas sword = draw_sketch({"###           ", "#op#          ", "#pop#         ", " #pom#        ", "  #pom#       ",
                                   "   #pom#      ", "    #pom#  #  ", "     #pom##h# ", "      #pm#h#  ", "       ##h#   ",
                                   "       #h##   ", "      #h# #h# ", "       #   #h#", "            # "},
        steel);
    return {{arrow}, {arrow}, {sword}, {arrow}};
}

bool write_view_art()
{
    collection_contents contents = make_interface_collection(make_view_colors());
    add_canvas_sequence(contents, "last waypoint", make_waypoint(gold, false), 3);
    add_canvas_sequence(contents, "waypoint", make_waypoint(linen, false), 3);
    add_canvas_sequence(contents, "attack place", make_waypoint(fire, true), 3);
    add_canvas_sequence(contents, "cursors", make_cursors());
    add_canvas_sequence(contents, "impassable place", make_waypoint(tiles, true), 3);
    return write_collection(interface_art, "interface", contents);
}

// Dialogs.

canvas make_arrow(int32_t direction) // -1 up, 1 down
{
    canvas arrow(9, 5);
    for (int32_t y = 0; y < 5; ++y)
        for (int32_t x = 4 - y; x <= 4 + y; ++x)
            arrow.set(x, direction < 0 ? y : 4 - y, get_color(linen, 11 - y));
    return arrow;
}

canvas make_small_plate(int32_t width, int32_t height, bool is_pressed, const canvas *icon)
{
    canvas plate = make_plate(width, height, is_pressed);
    plate.pixels[0] = plate.pixels[static_cast<size_t>(width) - 1] = get_color(ink, 1);
    plate.pixels[plate.pixels.size() - 1] = plate.pixels[plate.pixels.size() - static_cast<size_t>(width)] = get_color(ink, 1);
    if (icon)
        plate.draw((width - icon->width) / 2, (height - icon->height) / 2, *icon);
    plate.origin_x = plate.origin_y = 0;
    return plate;
}

canvas make_check_box(bool is_on, bool is_pressed, bool is_round)
{
    canvas box(15, 15);
    for (int32_t y = 0; y < 15; ++y)
        for (int32_t x = 0; x < 15; ++x) {
            const int32_t dx = x - 7, dy = y - 7, distance = is_round ? dx * dx + dy * dy : std::max(dx * dx, dy * dy);
            if (distance > 49)
                continue;
            const bool is_edge = distance > 30;
            box.set(x, y, is_edge ? get_color(gold, x + y < 14 ? 5 : 10) : get_color(ink, is_pressed ? 5 : 3));
            if (is_on && distance < (is_round ? 14 : 17))
                box.set(x, y, get_color(gold, 14 - (x + y) / 4));
        }
    box.put_origin_in_the_middle();
    return box;
}

// A dark field of any size: its middle, its corners, its sides.
canvas_view make_icon_box()
{
    canvas_view pieces = {{8, 8}, {1, 1}, {1, 1}, {1, 1}, {1, 1}, {8, 1}, {1, 8}, {8, 1}, {1, 8}};
    for (canvas &piece : pieces)
        piece.fill(piece.whole(), &piece == &pieces.front() ? ink : gold, &piece == &pieces.front() ? 3 : 7);
    return pieces;
}

bool write_dialog_art()
{
    constexpr rgb_color colors[] = {
        parchment,    // static_text_color
        white,        // field_text_color
        parchment,    // label_color
        parchment,    // selectable_row_color
        dim_letters,  // other_row_color
        rust_letters, // marked_row_color
        dark_leather, // selected_row_fill_color
        gold_letters, // selected_row_text_color
    };
    collection_contents contents = make_interface_collection(colors);
    const canvas up = make_arrow(-1), down = make_arrow(1);
    std::vector<canvas_view> bar;
    for (int32_t state = 0; state < 3; ++state) {
        canvas_view &view = bar.emplace_back();
        for (const canvas *icon : {&up, &down, static_cast<const canvas *>(nullptr)}) {
            view.push_back(make_small_plate(16, 14, state == 1, icon));
            if (state == 2)
                view.back().shade(view.back().whole(), -3);
        }
    }
    add_canvas_sequence(contents, "scroll bar", bar);
    for (const bool is_round : {false, true})
        add_canvas_sequence(contents, is_round ? "radio button" : "check box",
            {{make_check_box(false, false, is_round), make_check_box(false, true, is_round)},
                {make_check_box(true, false, is_round), make_check_box(true, true, is_round)}});
    add_canvas_sequence(contents, "button", {make_button(80, 22)});
    canvas groove(16, 16);
    groove.fill(groove.whole(), ink, 3);
    groove.frame({0, -1, 16, 17}, ink, 1, 5);
    add_canvas_sequence(contents, "scroll bar back", {{groove}, {groove}, {groove}});
    add_canvas_sequence(contents, "dialog", {make_box(4)});
    add_canvas_sequence(contents, "icon box", {make_icon_box()});
    add_canvas_sequence(contents, "icon box arrow", {{down}});
    add_canvas_sequence(contents, "small button", {make_button(60, 22)});
    add_unused_sequences(contents, 10);
    add_canvas_sequence(contents, "view button", make_toggle(60, 20, canvas(1, 1)));
    add_canvas_sequence(contents, "wide button", {make_button(120, 22)});
    add_unused_sequences(contents, 13);
    add_color_sequence(contents);
    canvas thumb = make_small_plate(16, 16, false, nullptr), held_thumb = make_small_plate(16, 16, true, nullptr);
    thumb.put_origin_in_the_middle();
    held_thumb.put_origin_in_the_middle();
    add_canvas_sequence(contents, "slider", {{thumb}, {held_thumb}});
    canvas_view arrows;
    for (int32_t held = 0; held < 3; ++held) {
        canvas &both = arrows.emplace_back(16, 20);
        both.draw(0, 0, make_small_plate(16, 10, held == 1, &up));
        both.draw(0, 10, make_small_plate(16, 10, held == 2, &down));
        both.put_origin_in_the_middle(); // or the field grows over the one below it
    }
    add_canvas_sequence(contents, "number arrows", {{arrows[0]}, {arrows[1]}, {arrows[2]}});
    canvas tab(76, 20), back_tab(76, 20);
    tab.cover(tab.whole(), leather, 7, 2);
    tab.frame({0, 0, 76, 24}, gold, 15, 12);
    tab.frame({1, 1, 75, 24}, gold, 11, 8);
    back_tab.cover(back_tab.whole(), leather, 1, 1);
    back_tab.frame({0, 0, 76, 24}, gold, 5, 3);
    add_canvas_sequence(contents, "tab", {{tab, back_tab}});
    const canvas plus =
        draw_sketch({"   kk   ", "   kk   ", "   kk   ", "kkkkkkkk", "kkkkkkkk", "   kk   ", "   kk   ", "   kk   "}, linen);
    const canvas minus = draw_sketch({"kkkkkkkk", "kkkkkkkk"}, linen);
    add_canvas_sequence(contents, "add", {make_button(30, 22, &plus)});
    add_canvas_sequence(contents, "remove", {make_button(30, 22, &minus)});
    add_canvas_sequence(
        contents, "either, without, with", {make_button(30, 20), make_button(30, 20, &minus), make_button(30, 20, &plus)});
    add_canvas_sequence(contents, "lobby button", {make_button(100, 20)});
    return write_collection("baie"_tag, "dialogs", contents);
}

// The status bar at the top of a battle and the control panel at its bottom, for three screen widths.

bool write_status_bar(tag code, const char *name, int32_t width)
{
    constexpr rgb_color colors[] = {gold_letters, parchment, white, gold_letters};
    collection_contents contents = make_interface_collection(colors);
    const canvas map_icon = draw_sketch({"hhhhhhhhhhhhhh", "hkkkkcckkkkkkh", "hkkmkkcckkmkkh", "hkmmmkkckkkkkh",
                                            "hkkmkkkcckkkkh", "hkkkkkkkcckmkh", "hkkkmkkkkckkkh", "hhhhhhhhhhhhhh"},
        linen);
    const canvas way_out = draw_sketch({"mmmmmm        ", "m        p    ", "m        pp   ", "m   ppppppppp ",
                                           "m   ppppppppp ", "m        pp   ", "m        p    ", "mmmmmm        "},
        gold);
    const canvas question = draw_sketch({" kmmk ", "mm  mm", "    mm", "   mm ", "  mm  ", "      ", "  mm  "}, gold);
    const canvas quill =
        draw_sketch({"        mm", "      mmk ", "    mmmk  ", "   mmkk   ", "  mkk     ", " kk       ", "k         "}, linen);
    const canvas cross =
        draw_sketch({"mm    mm", " mm  mm ", "  mmmm  ", "   mm   ", "  mmmm  ", " mm  mm ", "mm    mm"}, tiles);
    const canvas hilt = draw_sketch({"#########", "#lllllll#", "#########", "   #i#   ", "   #i#   ", "   ###   "}, gold);
    canvas sword =
        draw_sketch({"    #    ", "   #p#   ", "  #pnj#  ", "  #pnj#  ", "  #pnj#  ", "  #pnj#  ", "  #pnj#  ", "  #pnj#  ",
                        "  #pnj#  ", "  #pnj#  ", "         ", "         ", "         ", "         ", "         ", "         "},
            steel);
    sword.draw(0, 10, hilt);
    const canvas shield =
        draw_sketch({"###########", "#mmmmpmmmm#", "#mjjjpjjjm#", "#mjjjpjjjm#", "#ppppppppp#", "#mjjjpjjjm#", "#mjjjpjjjm#",
                        "#mjjjpjjjm#", " #mjjpjjm# ", " #mjjpjjm# ", "  #mjpjm#  ", "   #mpm#   ", "    ###    "},
            gold);

    add_canvas_sequence(contents, "map button", make_toggle(34, 22, map_icon));
    add_unused_sequences(contents, 2);
    add_canvas_sequence(contents, "kills and battles of either side", {{sword}, {sword}, {shield}, {shield}});
    add_canvas_sequence(contents, "quit button", make_toggle(34, 22, way_out));
    add_canvas_sequence(contents, "tips button", make_toggle(34, 22, question));
    add_canvas_sequence(contents, "draw button", make_toggle(34, 22, quill));
    add_canvas_sequence(contents, "clear button", {make_button(34, 22, &cross)});
    canvas bar = make_wood(width, 64, 3);
    bar.raise({0, 0, width, 62}, 1);
    bar.fill({0, 61, width, 62}, gold, 11);
    bar.fill({0, 62, width, 63}, gold, 6);
    bar.fill({0, 63, width, 64}, ink, 1);
    add_canvas_sequence(contents, "background", {{bar}});
    canvas frame(60, 56);
    frame.frame(frame.whole(), gold, 11, 5);
    frame.frame({1, 1, 59, 55}, gold, 6, 3);
    frame.put_origin_in_the_middle();
    add_canvas_sequence(contents, "portrait frame", {{frame}});
    add_color_sequence(contents);
    return write_collection(code, name, contents);
}

// Seen from above, the front to the top.
canvas draw_formation(std::initializer_list<std::pair<int32_t, int32_t>> places)
{
    canvas drawn(22, 16);
    for (const auto &[x, y] : places) {
        drawn.fill({x, y, x + 2, y + 2}, linen, 13);
        drawn.set(x + 1, y + 1, get_color(linen, 8));
    }
    return drawn;
}

std::vector<canvas> draw_formations()
{
    return {
        draw_formation({{4, 5}, {8, 5}, {12, 5}, {16, 5}, {4, 9}, {8, 9}, {12, 9}, {16, 9}}),     // formation_short_line
        draw_formation({{0, 7}, {3, 7}, {6, 7}, {9, 7}, {12, 7}, {15, 7}, {18, 7}}),              // formation_long_line
        draw_formation({{0, 4}, {6, 4}, {12, 4}, {18, 4}, {0, 10}, {6, 10}, {12, 10}, {18, 10}}), // formation_loose_line
        draw_formation(
            {{2, 4}, {8, 4}, {14, 4}, {5, 8}, {11, 8}, {17, 8}, {2, 12}, {8, 12}, {14, 12}}), // formation_staggered_line
        draw_formation({{5, 3}, {10, 3}, {15, 3}, {5, 7}, {10, 7}, {15, 7}, {5, 11}, {10, 11}, {15, 11}}), // formation_box
        draw_formation({{4, 4}, {9, 2}, {15, 5}, {7, 8}, {12, 9}, {17, 11}, {4, 12}, {10, 13}}),           // formation_mob
        draw_formation({{2, 5}, {4, 9}, {8, 11}, {12, 11}, {16, 9}, {18, 5}}), // formation_shallow_encirclement
        draw_formation({{5, 1}, {2, 5}, {3, 10}, {8, 13}, {12, 13}, {17, 10}, {18, 5}, {15, 1}}), // formation_deep_encirclement
        draw_formation({{10, 2}, {7, 5}, {13, 5}, {4, 8}, {16, 8}, {1, 11}, {19, 11}}),           // formation_vanguard
        draw_formation({{10, 1}, {15, 3}, {17, 7}, {15, 11}, {10, 13}, {5, 11}, {3, 7}, {5, 3}}), // formation_circle
    };
}

// The narrow panel has no room for them all.
constexpr formation_type some_formations[] = {formation_short_line, formation_long_line, formation_staggered_line,
    formation_box, formation_deep_encirclement, formation_vanguard, formation_circle};
constexpr formation_type all_formations[] = {formation_short_line, formation_long_line, formation_loose_line,
    formation_staggered_line, formation_box, formation_mob, formation_shallow_encirclement, formation_deep_encirclement,
    formation_vanguard, formation_circle};

bool write_control_panel(
    tag code, const char *name, int32_t width, std::span<const formation_type> formations, int32_t button_width)
{
    collection_contents contents = make_interface_collection();
    canvas panel = make_wood(width, 32, 3);
    panel.fill({0, 0, width, 1}, ink, 1);
    panel.fill({0, 1, width, 2}, gold, 11);
    panel.fill({0, 2, width, 3}, gold, 6);
    add_canvas_sequence(contents, "background", {{panel}});
    add_canvas_sequence(contents, "button", {make_button(button_width, 24)});
    const std::vector<canvas> drawings = draw_formations();
    for (const formation_type formation : formations)
        add_canvas_sequence(contents, "formation", {make_button(34, 24, &drawings[static_cast<size_t>(formation)])});
    return write_collection(code, name, contents);
}

bool write_background(tag code, const char *name)
{
    collection_contents contents = make_interface_collection();
    add_canvas_sequence(contents, "background", {make_box(4)});
    return write_collection(code, name, contents);
}

} // namespace

bool write_interface_art()
{
    return write_view_art() && write_dialog_art() && write_status_bar("isb6"_tag, "status bar 640", 640) &&
        write_status_bar("isb8"_tag, "status bar 800", 800) && write_status_bar("isb1"_tag, "status bar 1024", 1024) &&
        write_control_panel("icb6"_tag, "control panel 640", 640, some_formations, 60) &&
        write_control_panel("icb8"_tag, "control panel 800", 800, all_formations, 60) &&
        write_control_panel("icb1"_tag, "control panel 1024", 1024, all_formations, 76) && write_background("ingh"_tag, "tips");
}

} // namespace starter_game
