// A puzzle in play: the player's grid, the clues on their two pages, hints, and the way back.
#pragma once

#include "editor/puzzle/puzzle_rules.h"

namespace vask::puzzle {

constexpr int32_t highest_game_number = 2000000000;

enum puzzle_state { state_idle, state_playing, state_won, state_hint_shown, state_wrong_cells_shown };

// The horizontal slots, then the vertical ones.
using clue_page = std::array<puzzle_clue, horizontal_slots + vertical_slots>;
constexpr bool slot_is_horizontal(int slot) { return slot < horizontal_slots; }

struct puzzle_snapshot {
    puzzle_grid grid;
    std::array<clue_page, 2> pages;
    int page;
    bool operator==(const puzzle_snapshot &) const = default;
};

struct puzzle_hint {
    puzzle_deduction deduction; // reason_none: there is none
    std::optional<int> slot;    // of its clue
};

struct puzzle_game : puzzle_snapshot {
    puzzle_solution solution;
    by_column_and_row<bool> is_locked;
    int32_t number = 1;
    uint32_t start_time;
    puzzle_state state;
    puzzle_random random;
    puzzle_hint hint;
    std::vector<puzzle_snapshot> history; // oldest first
};

void new_puzzle_game(puzzle_game &game, int32_t number);
void end_puzzle_game(puzzle_game &game); // after a win the next number is up

// Cells.
void place_in_cell(puzzle_game &game, int column, int row, puzzle_cell value); // the last one ends the play
void drop_candidate(puzzle_game &game, int item, int from_column, int to_column);
int count_wrong_cells(const puzzle_game &game);
int next_wrong_cell(const puzzle_game &game, int after); // in reading order, row x 6 + column; 36: none

// Clues, by their slots on the page that is shown.
void move_clue(puzzle_game &game, int from, int to); // within one area
void send_clue_to_other_page(puzzle_game &game, int slot);
void toggle_clue_page(puzzle_game &game);

void find_hint(puzzle_game &game); // shows it
void close_hint(puzzle_game &game, bool applies);
void undo_step(puzzle_game &game);

} // namespace vask::puzzle
