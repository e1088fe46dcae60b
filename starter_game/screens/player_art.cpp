#include "starter_game/screens/player_art.h"

#include "starter_game/art/art.h"
#include "starter_game/art/sprites.h"
#include "starter_game/screens/interface_art.h"

#include <cmath>

namespace starter_game {

using namespace vask;

namespace {

constexpr int32_t shield_width = 19, shield_height = 17;

// Places on a shield, from its middle: -1 to 1 across and down.
using shape = bool (*)(double x, double y);

constexpr shape divisions[] = {
    [](double, double) { return false; },
    [](double x, double) { return std::abs(x) < 0.3; },
    [](double, double y) { return std::abs(y + 0.1) < 0.3; },
    [](double x, double y) { return std::abs(x - y) < 0.4; },
    [](double x, double y) { return std::abs(x) < 0.22 || std::abs(y + 0.2) < 0.22; },
    [](double x, double y) { return std::abs(std::abs(x) - std::abs(y)) < 0.25; },
    [](double x, double y) { return std::abs(y - std::abs(x)) < 0.3; },
    [](double x, double) { return x > 0; },
    [](double x, double y) { return (x > 0) != (y > 0); },
};

constexpr shape charges[] = {
    [](double, double) { return false; },
    [](double x, double y) { return x * x + y * y < 0.14; },
    [](double x, double y) { return std::abs(x * x + y * y - 0.2) < 0.11; },
    [](double x, double y) { return std::abs(x) + std::abs(y) < 0.5; },
    [](double x, double y) { return x * x + y * y < 0.25 && (x - 0.25) * (x - 0.25) + y * y > 0.14; },
    [](double x, double y) { return std::abs(x) * std::abs(y) < 0.03 && x * x + y * y < 0.3; },
    [](double x, double y) { return std::abs(y) < 0.4 && std::abs(x) < 0.4 * (y + 0.45); },
};

bool is_on_shield(double x, double y)
{
    return y < 0.1 ? std::abs(x) <= 1 : std::abs(x) <= std::sqrt(std::max(0.0, 1.01 - (y - 0.1) * (y - 0.1) / 0.81));
}

canvas draw_shield(shape division, shape charge)
{
    canvas shield(shield_width, shield_height);
    for (int32_t y = 0; y < shield_height; ++y)
        for (int32_t x = 0; x < shield_width; ++x) {
            const double across = (x - shield_width / 2) / 9.0, down = (y - shield_height / 2) / 8.0;
            if (!is_on_shield(across, down))
                continue;
            const bool is_edge = !is_on_shield(across * 1.13, down * 1.13) || y == 0;
            const int32_t light = static_cast<int32_t>(std::lround(9 - 2 * across - 2 * down));
            const material field = division(across, down) ? secondary_cloth : primary_cloth;
            shield.set(x, y,
                is_edge                    ? get_color(gold, light)
                    : charge(across, down) ? get_color(linen, light + 3)
                                           : get_color(field, light));
        }
    shield.put_origin_in_the_middle();
    return shield;
}

// Bars, then stars.
canvas draw_rank(int32_t rank)
{
    canvas badge(13, 13);
    const canvas star = draw_sketch({"  m  ", "mmmmm", " mmm ", " m m "}, gold);
    if (rank < 4)
        for (int32_t bar = 0; bar < rank; ++bar)
            badge.fill({2, 8 - 3 * bar, 11, 10 - 3 * bar}, gold, 12 - bar);
    else
        for (int32_t i = 0; i < std::min(rank - 3, 4); ++i)
            badge.draw(1 + i % 2 * 6, 1 + i / 2 * 6, star);
    badge.put_origin_in_the_middle();
    return badge;
}

canvas draw_frame(int32_t width, int32_t height)
{
    canvas frame(width, height);
    frame.frame(frame.whole(), gold, 14, 11);
    frame.frame({1, 1, width - 1, height - 1}, gold, 9, 6);
    frame.put_origin_in_the_middle();
    return frame;
}

canvas draw_badge(const canvas &sign)
{
    canvas badge(sign.width, sign.height);
    badge.draw(0, 0, sign);
    badge.put_origin_in_the_middle();
    return badge;
}

} // namespace

bool write_player_art()
{
    collection_contents contents = make_sprite_collection();
    canvas_view shields, ranks;
    for (shape charge : charges)
        for (shape division : divisions)
            shields.push_back(draw_shield(division, charge));
    for (int32_t rank = 0; rank < 8; ++rank)
        ranks.push_back(draw_rank(rank));
    add_canvas_sequence(contents, "shields", {shields});
    add_canvas_sequence(contents, "chosen row", {{draw_frame(194, 21)}});
    add_canvas_sequence(contents, "ranks", {ranks});
    add_canvas_sequence(contents, "chosen shield", {{draw_frame(25, 21)}});
    // clang-format off
    const canvas crown = draw_sketch({
        " #   #   # ",
        "#p# #p# #p#",
        "#oo##o##oo#",
        "#nnonnnonn#",
        "#mmmmmmmmm#",
        "#jjjjjjjjj#",
        " ######### "}, gold);
    const canvas tick = draw_sketch({
        "         ## ",
        "        #pp#",
        "       #ppp#",
        " ##   #ppp# ",
        "#pp# #ppp#  ",
        "#ppp#ppp#   ",
        " #ppppp#    ",
        "  #ppp#     ",
        "   ###      "}, leaves);
    // clang-format on
    add_canvas_sequence(contents, "host and ready", {{draw_badge(crown), draw_badge(tick)}});
    return write_collection("nepi"_tag, "players", contents);
}

} // namespace starter_game
