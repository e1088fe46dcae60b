#include "editor/puzzle/puzzle_game.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <string>

using namespace vask::puzzle;

namespace {

int get_column(const puzzle_solution &solution, int item)
{
    int column = 0;
    while (solution[column][get_row(item)] != get_member(item))
        ++column;
    return column;
}

bool is_true_of(const puzzle_solution &solution, const puzzle_clue &clue)
{
    const int a = get_column(solution, clue.a), b = get_column(solution, clue.b), c = get_column(solution, clue.c);
    switch (clue.kind) {
    case clue_between: return std::abs(a - c) == 2 && 2 * b == a + c;
    case clue_not_between: return std::abs(a - c) == 2 && 2 * b != a + c;
    case clue_left_of: return a < b;
    case clue_next_to: return std::abs(a - b) == 1;
    case clue_not_next_to: return std::abs(a - b) != 1;
    case clue_above: return a == b && get_row(clue.a) < get_row(clue.b);
    case clue_not_above: return a != b && get_row(clue.a) < get_row(clue.b);
    default: return clue.kind == clue_given;
    }
}

TEST(puzzle_rules, game_1_is_the_same_everywhere)
{
    puzzle_random random{1};
    const puzzle_solution solution = draw_solution(random);
    std::string rows;
    for (int row = 0; row < side; ++row, rows += ' ')
        for (int column = 0; column < side; ++column)
            rows += static_cast<char>('0' + solution[column][row]);
    EXPECT_EQ(rows, "123450 124350 541203 254301 514230 254103 ");

    puzzle_random copy = random;
    for (const puzzle_clue first : {puzzle_clue{31, 3, 0, clue_next_to}, {28, 0, 0, clue_left_of}, {19, 27, 4, clue_between}})
        EXPECT_EQ(draw_random_clue(copy, solution), first);
    const std::vector<puzzle_clue> clues = draw_clues(random, solution);
    EXPECT_EQ(clues.size(), 26u);
    EXPECT_EQ(std::ranges::count_if(clues, is_horizontal), 15);
    EXPECT_EQ(std::ranges::count_if(clues, is_vertical), 11);
}

TEST(puzzle_rules, clues_are_true_enough_and_all_needed)
{
    for (uint32_t number = 0; number <= 30; ++number) {
        puzzle_random random{number ? number : highest_game_number};
        const puzzle_solution solution = draw_solution(random);
        const std::vector<puzzle_clue> clues = draw_clues(random, solution);
        EXPECT_TRUE(puzzle_solvable(clues, -1, solution)) << number;
        EXPECT_LT(std::ranges::count_if(clues, is_horizontal), horizontal_slots) << number;
        EXPECT_LT(std::ranges::count_if(clues, is_vertical), vertical_slots) << number;
        for (int index = 0; index < std::ssize(clues); ++index) {
            EXPECT_TRUE(is_true_of(solution, clues[index])) << number;
            EXPECT_FALSE(puzzle_solvable(clues, index, solution)) << number;
        }
    }
}

TEST(puzzle_rules, each_reason_is_found_where_it_holds)
{
    // In the solution member and column are the same. A, B and C are member 0 of rows 0, 1 and 2.
    constexpr puzzle_cell placed = solved_with(0), struck = 62, open = all_members;
    constexpr clue_kind general = clue_empty;
    const struct {
        clue_kind kind;
        std::array<puzzle_cell, side> rows[3]; // none given: open
        puzzle_deduction expected;
    } cases[] = {
        {general, {{struck, open, placed, open, open, open}}, {0, 2, open, reason_wrong_item}},
        {general, {{struck, open, open, open, open, open}}, {0, 0, open, reason_right_item_removed}},
        {general, {{open, 2, open, open, open, open}}, {0, 1, solved_with(1), reason_single_candidate}},
        {general, {{open, struck, struck, struck, struck, struck}}, {0, 0, placed, reason_single_place}},
        {general, {{placed, struck, open, open, open, open}}, {0, 2, struck, reason_taken}},
        {clue_above, {{}, {struck, struck, placed, struck, struck, struck}}, {0, 2, placed, reason_above_solves}},
        {clue_above, {{open, open, open, struck, open, open}}, {1, 3, struck, reason_above_removes}},
        {clue_not_above, {{struck, placed, struck, struck, struck, struck}}, {1, 1, struck, reason_not_above}},
        {clue_next_to, {{placed, struck, struck, struck, struck, struck}}, {1, 1, placed, reason_next_to_solves}},
        {clue_next_to, {{}, {open, open, struck, open, struck, open}}, {0, 3, struck, reason_next_to_removes}},
        {clue_not_next_to, {{}, {struck, struck, placed, struck, struck, struck}}, {0, 1, struck, reason_not_next_to}},
        {clue_left_of, {}, {1, 0, struck, reason_left_of}},
        {clue_left_of, {{}, {struck, struck, open, open, struck, struck}}, {0, 5, struck, reason_left_of}},
        {clue_between, {{placed, struck, struck, struck, struck, struck}}, {1, 1, placed, reason_between_solves}},
        {clue_between, {}, {1, 0, struck, reason_between_removes}},
        {clue_not_between, {{struck, placed, struck, struck, struck, struck}}, {2, 3, placed, reason_not_between_solves}},
        {clue_not_between, {{}, {struck, placed, struck, struck, struck, struck}}, {0, 0, struck, reason_not_between_removes}},
        {clue_not_between,
            {{struck, struck, placed, struck, struck, struck}, {}, {placed, struck, struck, struck, struck, struck}},
            {1, 1, struck, reason_not_between_removes}},
    };
    puzzle_solution solution;
    for (int column = 0; column < side; ++column)
        solution[column].fill(column);
    for (const auto &it : cases) {
        puzzle_grid grid = make_open_grid();
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < side && it.rows[row][0]; ++column)
                grid[column][row] = it.rows[row][column];
        const puzzle_clue clue = {0, 6, 12, it.kind};
        EXPECT_EQ(deduce(it.kind == general ? nullptr : &clue, grid, solution), it.expected) << &it - cases;
    }
}

TEST(puzzle_game, hints_alone_win_also_after_wrong_moves)
{
    for (const int32_t number : {1, 3, 4, 77}) {
        puzzle_game game{};
        new_puzzle_game(game, number);
        place_in_cell(game, 0, 0, solved_with(game.solution[1][0]));
        drop_candidate(game, 3 * side + game.solution[2][3], 2, 2);
        const uint32_t start = game.start_time;
        uint32_t hints = 0;
        for (; game.state == state_playing && hints < 400; ++hints) {
            find_hint(game);
            close_hint(game, true);
        }
        EXPECT_EQ(game.state, state_won) << number;
        EXPECT_EQ(start - game.start_time, hints * 30000);
    }
}

TEST(puzzle_game, a_member_stands_in_one_cell_and_a_given_stays)
{
    puzzle_game game{};
    new_puzzle_game(game, 1);
    place_in_cell(game, 0, 0, solved_with(4));
    place_in_cell(game, 1, 0, solved_with(4));
    EXPECT_EQ(game.grid[0][0], 0);

    game.is_locked[1][0] = true;
    const puzzle_grid before = game.grid;
    place_in_cell(game, 2, 0, solved_with(4));
    EXPECT_EQ(game.grid, before);
}

TEST(puzzle_game, a_moved_clue_pushes_the_others_towards_the_nearest_gap)
{
    const struct {
        int from, to;
        std::array<int, 4> last_four;
    } cases[] = {{20, 17, {20, 17, 18, 19}}, {17, 19, {18, 19, 17, 20}}, {18, 20, {17, 19, 20, 18}}};
    for (const auto &it : cases) {
        puzzle_game game{};
        for (int slot = 0; slot < horizontal_slots; ++slot)
            game.pages[0][slot] = {slot, 0, 0, clue_next_to};
        move_clue(game, it.from, it.to);
        const clue_page &page = game.pages[0];
        EXPECT_EQ((std::array{page[17].a, page[18].a, page[19].a, page[20].a}), it.last_four);
    }
}

} // namespace
