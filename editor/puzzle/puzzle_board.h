// The puzzle's board: where cells and clues lie on it, and its picture in each state of the game.
#pragma once

#include "editor/puzzle/puzzle_game.h"
#include "editor/puzzle/puzzle_pictures.h"

namespace vask::puzzle {

constexpr QSize board_size(957, 488);

QRect get_cell_area(int column, int row);
QRect get_slot_area(int slot);
QRect get_item_area(puzzle_cell cell, int column, int row, int member); // of a member that the cell lists or is solved with

struct board_hit {
    enum { nothing, cell, horizontal_slot, vertical_slot } kind;
    int column, row;
    std::optional<int> member; // whose picture is hit
    int slot;
};
board_hit hit_test_board(const puzzle_game &game, QPoint point); // a locked cell is nothing

// What the picture shows beyond the game itself.
struct board_display {
    std::optional<int> carried_slot;
    bool blink_phase;
    int wrong_cell, wrong_cell_flips; // the one on show, in reading order, and for how long
};
void draw_puzzle_board(QPainter &painter, const QPalette &palette, const puzzle_game &game, const board_display &display);

} // namespace vask::puzzle
