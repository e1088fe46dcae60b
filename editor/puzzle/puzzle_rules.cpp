#include "editor/puzzle/puzzle_rules.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <utility>

namespace vask::puzzle {

namespace {

using deduction = std::optional<puzzle_deduction>;

// One item in its row of the grid. Beside the grid it is neither listed nor solved.
struct placed_item {
    const puzzle_grid &grid;
    int row, member;

    placed_item(const puzzle_grid &grid, int item) : grid(grid), row(get_row(item)), member(get_member(item)) {}

    puzzle_cell get_cell(int column) const { return column >= 0 && column < side ? grid[column][row] : 0; }
    bool is_listed(int column) const { return lists(get_cell(column), member); }
    bool is_at(int column) const { return get_cell(column) == solved_with(member); }
    bool is_possible(int column) const { return is_listed(column) || is_at(column); }
    unsigned get_possible_columns() const
    {
        unsigned columns = 0;
        for (int column = 0; column < side; ++column)
            columns |= unsigned{is_possible(column)} << column;
        return columns;
    }

    deduction solve(int column, deduction_reason reason) const { return {{row, column, solved_with(member), reason}}; }
    deduction remove(int column, deduction_reason reason) const
    {
        return {{row, column, without(get_cell(column), member), reason}};
    }
};

deduction find_mistake(const puzzle_grid &grid, const puzzle_solution &solution)
{
    for (const bool among_solved : {true, false})
        for (int row = 0; row < side; ++row)
            for (int column = 0; column < side; ++column) {
                const placed_item right(grid, row * side + solution[column][row]);
                if (is_solved(grid[column][row]) == among_solved && !right.is_possible(column))
                    return {{row, column, all_members, among_solved ? reason_wrong_item : reason_right_item_removed}};
            }
    return {};
}

deduction find_taken(const puzzle_grid &grid, int row)
{
    for (int column = 0; column < side; ++column) {
        if (!is_solved(grid[column][row]))
            continue;
        const placed_item taken(grid, row * side + ~grid[column][row]);
        for (int other = 0; other < side; ++other)
            if (taken.is_listed(other))
                return taken.remove(other, reason_taken);
    }
    return {};
}

deduction solve_single_column(const placed_item &item, unsigned columns, deduction_reason reason)
{
    const int column = std::countr_zero(columns);
    return std::has_single_bit(columns) && !item.is_at(column) ? item.solve(column, reason) : deduction{};
}

deduction find_single(const puzzle_grid &grid, int row)
{
    for (int column = 0; column < side; ++column)
        if (const auto members = static_cast<unsigned>(grid[column][row]); std::has_single_bit(members))
            return {{row, column, solved_with(std::countr_zero(members)), reason_single_candidate}};
    for (int member = 0; member < side; ++member) {
        const placed_item item(grid, row * side + member);
        if (const deduction found = solve_single_column(item, item.get_possible_columns(), reason_single_place))
            return found;
    }
    return {};
}

deduction deduce_general(const puzzle_grid &grid, const puzzle_solution &solution)
{
    if (const deduction found = find_mistake(grid, solution))
        return found;
    for (const auto rule : {find_taken, find_single})
        for (int row = 0; row < side; ++row)
            if (const deduction found = rule(grid, row))
                return found;
    return {};
}

// A rule that holds both ways: in each column it is tried from a to b, then from b to a.
deduction try_both_ways(const placed_item &a, const placed_item &b, auto rule)
{
    for (int column = 0; column < side; ++column) {
        if (const deduction found = rule(a, b, column))
            return found;
        if (const deduction found = rule(b, a, column))
            return found;
    }
    return {};
}

deduction deduce_above(const placed_item &a, const placed_item &b)
{
    const auto solves = [](const placed_item &one, const placed_item &other, int column) {
        return one.is_at(column) && !other.is_at(column) ? other.solve(column, reason_above_solves) : deduction{};
    };
    const auto removes = [](const placed_item &one, const placed_item &other, int column) {
        return !one.is_listed(column) && other.is_listed(column) ? other.remove(column, reason_above_removes) : deduction{};
    };
    const deduction solved = try_both_ways(a, b, solves);
    return solved ? solved : try_both_ways(a, b, removes);
}

deduction deduce_not_above(const placed_item &a, const placed_item &b)
{
    return try_both_ways(a, b, [](const placed_item &one, const placed_item &other, int column) {
        return one.is_at(column) && other.is_listed(column) ? other.remove(column, reason_not_above) : deduction{};
    });
}

deduction deduce_left_of(const placed_item &a, const placed_item &b)
{
    const unsigned of_a = a.get_possible_columns(), of_b = b.get_possible_columns();
    if (std::countr_zero(of_a) >= std::countr_zero(of_b))
        return b.remove(std::countr_zero(of_b), reason_left_of);
    if (std::bit_width(of_a) >= std::bit_width(of_b))
        return a.remove(static_cast<int>(std::bit_width(of_a)) - 1, reason_left_of);
    return {};
}

deduction deduce_next_to(const placed_item &a, const placed_item &b)
{
    const auto solves = [](const placed_item &one, const placed_item &other, int column) {
        const bool left = other.is_listed(column - 1), right = other.is_listed(column + 1);
        return one.is_at(column) && left != right ? other.solve(column + (left ? -1 : 1), reason_next_to_solves) : deduction{};
    };
    const auto removes = [](const placed_item &one, const placed_item &other, int column) {
        const bool has_partner = other.is_possible(column - 1) || other.is_possible(column + 1);
        return one.is_listed(column) && !has_partner ? one.remove(column, reason_next_to_removes) : deduction{};
    };
    const deduction solved = try_both_ways(a, b, solves);
    return solved ? solved : try_both_ways(a, b, removes);
}

deduction deduce_not_next_to(const placed_item &a, const placed_item &b)
{
    return try_both_ways(a, b, [](const placed_item &one, const placed_item &other, int column) {
        for (const int neighbour : {column - 1, column + 1})
            if (one.is_at(column) && other.is_listed(neighbour))
                return other.remove(neighbour, reason_not_next_to);
        return deduction{};
    });
}

// The columns that an item of a clue of three takes in any of the clue's possible placements.
struct item_reach {
    const placed_item &item;
    unsigned columns = 0;
};

// Answers the columns of the middle.
unsigned collect_placements(item_reach &a, item_reach &c, auto middle_allows)
{
    unsigned middles = 0;
    for (int middle = 1; middle < side - 1; ++middle)
        for (const int way : {1, -1})
            if (middle_allows(middle) && a.item.is_possible(middle - way) && c.item.is_possible(middle + way)) {
                a.columns |= 1u << (middle - way);
                c.columns |= 1u << (middle + way);
                middles |= 1u << middle;
            }
    return middles;
}

deduction keep_within_reach(std::initializer_list<item_reach> reaches, deduction_reason solves, deduction_reason removes)
{
    for (const item_reach &reach : reaches)
        if (const deduction found = solve_single_column(reach.item, reach.columns, solves))
            return found;
    for (int column = 0; column < side; ++column)
        for (const item_reach &reach : reaches)
            if (reach.item.is_listed(column) && !(reach.columns >> column & 1))
                return reach.item.remove(column, removes);
    return {};
}

deduction deduce_between(const placed_item &a, const placed_item &b, const placed_item &c)
{
    item_reach of_a{a}, of_b{b}, of_c{c};
    of_b.columns = collect_placements(of_a, of_c, [&](int middle) { return b.is_possible(middle); });
    return keep_within_reach({of_a, of_b, of_c}, reason_between_solves, reason_between_removes);
}

deduction deduce_not_between(const placed_item &a, const placed_item &b, const placed_item &c)
{
    for (int middle = 1; middle < side - 1; ++middle)
        for (const int way : {1, -1})
            if (a.is_at(middle - way) && c.is_at(middle + way) && b.is_listed(middle))
                return b.remove(middle, reason_not_between_removes);
    item_reach of_a{a}, of_c{c};
    collect_placements(of_a, of_c, [&](int middle) { return !b.is_at(middle); });
    return keep_within_reach({of_a, of_c}, reason_not_between_solves, reason_not_between_removes);
}

deduction deduce_given(int cell, const puzzle_grid &grid, const puzzle_solution &solution)
{
    const int row = cell / side, column = cell % side;
    if (is_solved(grid[column][row]))
        return {};
    return {{row, column, solved_with(solution[column][row]), reason_none}};
}

bool apply_all_deductions(const puzzle_clue *clue, puzzle_grid &grid, const puzzle_solution &solution)
{
    bool found_any = false;
    while (const deduction found = deduce(clue, grid, solution)) {
        set_cell(grid, found->column, found->row, found->value);
        found_any = true;
    }
    return found_any;
}

// Two numbers below six, both drawn again until their distance fits.
std::pair<int, int> draw_pair(puzzle_random &random, auto distance_fits)
{
    for (;;) {
        const int first = random.draw(side);
        const int second = random.draw(side);
        if (distance_fits(std::abs(first - second)))
            return {first, second};
    }
}

std::pair<int, int> draw_ordered_pair(puzzle_random &random)
{
    const auto [first, second] = draw_pair(random, [](int distance) { return distance != 0; });
    return {std::min(first, second), std::max(first, second)};
}

int draw_other_than(puzzle_random &random, int excluded)
{
    for (;;)
        if (const int number = random.draw(side); number != excluded)
            return number;
}

bool compare_clue_kinds(const puzzle_clue &a, const puzzle_clue &b) { return a.kind < b.kind; }

} // namespace

std::optional<puzzle_deduction> deduce(const puzzle_clue *clue, const puzzle_grid &grid, const puzzle_solution &solution)
{
    if (!clue)
        return deduce_general(grid, solution);
    const placed_item a(grid, clue->a), b(grid, clue->b), c(grid, clue->c);
    switch (clue->kind) {
    case clue_given: return deduce_given(clue->a, grid, solution);
    case clue_between: return deduce_between(a, b, c);
    case clue_not_between: return deduce_not_between(a, b, c);
    case clue_left_of: return deduce_left_of(a, b);
    case clue_next_to: return deduce_next_to(a, b);
    case clue_not_next_to: return deduce_not_next_to(a, b);
    case clue_above: return deduce_above(a, b);
    case clue_not_above: return deduce_not_above(a, b);
    default: return {};
    }
}

void set_cell(puzzle_grid &grid, int column, int row, puzzle_cell value)
{
    grid[column][row] = value;
    for (auto &other : grid)
        if (is_solved(value) && !is_solved(other[row]))
            other[row] = without(other[row], ~value);
}

puzzle_grid make_open_grid()
{
    puzzle_grid grid;
    for (auto &column : grid)
        column.fill(all_members);
    return grid;
}

bool puzzle_solvable(std::span<const puzzle_clue> clues, int left_out, const puzzle_solution &solution)
{
    puzzle_grid grid = make_open_grid();
    for (bool found_any = true; found_any;) {
        found_any = apply_all_deductions(nullptr, grid, solution);
        for (int index = 0; index < std::ssize(clues); ++index)
            if (index != left_out)
                found_any |= apply_all_deductions(&clues[index], grid, solution);
    }
    return std::ranges::all_of(grid, [](const auto &column) { return std::ranges::all_of(column, is_solved); });
}

puzzle_solution draw_solution(puzzle_random &random)
{
    puzzle_solution solution;
    by_column_and_row<bool> is_taken{};
    for (int member = 0; member < side; ++member)
        for (int row = 0; row < side; ++row) {
            int column;
            do
                column = random.draw(side);
            while (std::exchange(is_taken[column][row], true));
            solution[column][row] = member;
        }
    return solution;
}

puzzle_clue draw_random_clue(puzzle_random &random, const puzzle_solution &solution)
{
    static constexpr int kinds[] = {1, 1, 4, 4, 4, 2, 2, 3, 3, 7, 7, 7, 7, 7, 7, 8, 8, 5, 5, 5, 5, 5, 5, 5, 6, 6};
    const auto kind = static_cast<clue_kind>(kinds[random.draw(std::size(kinds))]);
    const auto get_item = [&](int column, int row) { return row * side + solution[column][row]; };
    const auto draw_rows_for = [&](std::pair<int, int> columns) {
        const int a = get_item(columns.first, random.draw(side));
        const int b = get_item(columns.second, random.draw(side));
        return puzzle_clue{a, b, 0, kind};
    };

    switch (kind) {
    case clue_left_of: return draw_rows_for(draw_ordered_pair(random));
    case clue_next_to:
    case clue_not_next_to:
        return draw_rows_for(draw_pair(random, [&](int distance) { return (distance == 1) == (kind == clue_next_to); }));
    case clue_between:
    case clue_not_between: {
        const auto columns = draw_pair(random, [](int distance) { return distance == 2; });
        const puzzle_clue ends = draw_rows_for(columns);
        const int row = random.draw(side), middle = (columns.first + columns.second) / 2;
        return {ends.a, get_item(kind == clue_between ? middle : draw_other_than(random, middle), row), ends.b, kind};
    }
    case clue_above:
    case clue_not_above: {
        const auto [upper, lower] = draw_ordered_pair(random);
        const int column = random.draw(side);
        return {
            get_item(column, upper), get_item(kind == clue_above ? column : draw_other_than(random, column), lower), 0, kind};
    }
    default: {
        const int column = random.draw(side);
        return {random.draw(side) * side + column, 0, 0, clue_given};
    }
    }
}

std::vector<puzzle_clue> draw_clues(puzzle_random &random, const puzzle_solution &solution)
{
    for (;;) {
        std::vector<puzzle_clue> clues;
        while (!puzzle_solvable(clues, -1, solution))
            clues.push_back(draw_random_clue(random, solution));
        // The order among equal kinds decides which clues stay, so it must be the same everywhere.
        std::ranges::stable_sort(clues, compare_clue_kinds);
        for (int index = 0; index < std::ssize(clues);)
            if (puzzle_solvable(clues, index, solution))
                clues.erase(clues.begin() + index);
            else
                ++index;
        if (std::ranges::count_if(clues, is_horizontal) < horizontal_slots &&
            std::ranges::count_if(clues, is_vertical) < vertical_slots)
            return clues;
    }
}

} // namespace vask::puzzle
