// A logic puzzle: six rows of six items each, and clues that tell which item stands in which column.
//
// A puzzle follows from its number alone. Its clues are just enough for the rules of `deduce`, which also give the hints.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace vask::puzzle {

constexpr int side = 6, cell_count = side * side;

// An item of the whole puzzle is row x 6 + its member of that row.
constexpr int get_row(int item) { return item / side; }
constexpr int get_member(int item) { return item % side; }

// 0 and up: a bit for each member that may still stand there. Below: solved with the member ~cell.
using puzzle_cell = int8_t;
constexpr puzzle_cell all_members = 63;
constexpr bool is_solved(puzzle_cell cell) { return cell < 0; }
constexpr puzzle_cell solved_with(int member) { return static_cast<puzzle_cell>(~member); }
constexpr bool lists(puzzle_cell cell, int member) { return cell >= 0 && cell >> member & 1; }
constexpr puzzle_cell without(puzzle_cell cell, int member) { return static_cast<puzzle_cell>(cell & ~(1 << member)); }

template <typename value> using by_column_and_row = std::array<std::array<value, side>, side>;
using puzzle_grid = by_column_and_row<puzzle_cell>;
using puzzle_solution = by_column_and_row<int>; // members

enum clue_kind : int32_t {
    clue_empty,
    clue_given, // a is a cell, row x 6 + column
    clue_between,
    clue_not_between,
    clue_left_of,
    clue_next_to,
    clue_not_next_to,
    clue_above,
    clue_not_above,
    clue_unmentioned,
};

struct puzzle_clue {
    int32_t a, b, c; // items
    clue_kind kind;
    bool operator==(const puzzle_clue &) const = default;
};
constexpr bool is_horizontal(const puzzle_clue &clue) { return clue.kind >= clue_between && clue.kind <= clue_not_next_to; }
constexpr bool is_vertical(const puzzle_clue &clue) { return clue.kind >= clue_above; }
constexpr bool names_three(const puzzle_clue &clue) { return clue.kind == clue_between || clue.kind == clue_not_between; }

constexpr int horizontal_slots = 21, vertical_slots = 18; // on a page

enum deduction_reason : int32_t {
    reason_none,
    reason_wrong_item,
    reason_right_item_removed,
    reason_single_candidate,
    reason_single_place,
    reason_taken,
    reason_above_solves,
    reason_above_removes,
    reason_not_above,
    reason_next_to_solves,
    reason_next_to_removes,
    reason_not_next_to,
    reason_left_of,
    reason_between_solves,
    reason_between_removes,
    reason_not_between_solves,
    reason_not_between_removes,
    number_of_reasons,
};

struct puzzle_deduction {
    int32_t row, column;
    puzzle_cell value;
    deduction_reason reason;
    bool operator==(const puzzle_deduction &) const = default;
};

// The puzzle's own numbers: the same on every machine.
struct puzzle_random {
    uint32_t state;
    int draw(int range)
    {
        state = state * 214013 + 2531011;
        return static_cast<int>(state >> 16 & 0x7FFF) % range;
    }
};

// Null: the general rules. A clue's rules are sound only where the general ones find nothing.
std::optional<puzzle_deduction> deduce(const puzzle_clue *clue, const puzzle_grid &grid, const puzzle_solution &solution);
void set_cell(puzzle_grid &grid, int column, int row, puzzle_cell value); // a solved member leaves the row's open cells
puzzle_grid make_open_grid();
bool puzzle_solvable(std::span<const puzzle_clue> clues, int left_out, const puzzle_solution &solution); // -1: none

puzzle_solution draw_solution(puzzle_random &random);
puzzle_clue draw_random_clue(puzzle_random &random, const puzzle_solution &solution);
std::vector<puzzle_clue> draw_clues(puzzle_random &random, const puzzle_solution &solution); // each is needed; all fit a page

} // namespace vask::puzzle
