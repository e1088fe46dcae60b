// The pictures of the starter game's interface: dark wood and gold, parchment-coloured letters.
#pragma once

#include "starter_game/art/palettes.h"
#include "starter_game/screens/canvas.h"

namespace starter_game {

constexpr vask::rgb_color parchment = get_rgb({232, 216, 176}), gold_letters = get_rgb({244, 204, 104});

canvas draw_sketch(std::initializer_list<const char *> rows, material m); // a pixel a letter: a to p is dark to bright, # black
canvas_view make_button(int32_t width, int32_t height, const canvas *icon = nullptr); // free, and held down
canvas make_board(int32_t width, int32_t height, int32_t shade);                      // framed wood
canvas_view make_box(int32_t shade); // what boxes of any size are drawn of: the middle, the corners, the sides

bool write_interface_art();

} // namespace starter_game
