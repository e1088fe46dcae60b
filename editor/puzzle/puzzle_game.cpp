#include "editor/puzzle/puzzle_game.h"

#include "platform/clock.h"

#include <algorithm>
#include <utility>

namespace vask::puzzle {

namespace {

constexpr uint32_t hint_penalty = 30000; // milliseconds

bool is_empty(const puzzle_clue &clue) { return clue.kind == clue_empty; }

std::span<puzzle_clue> get_area(clue_page &page, bool horizontal)
{
    return horizontal ? std::span(page).first(horizontal_slots) : std::span(page).subspan(horizontal_slots);
}

bool put_in_first_empty_slot(clue_page &page, const puzzle_clue &clue)
{
    const std::span<puzzle_clue> area = get_area(page, is_horizontal(clue));
    const auto slot = std::ranges::find_if(area, is_empty);
    if (slot != area.end())
        *slot = clue;
    return slot != area.end();
}

void lay_out_clues(puzzle_game &game, const std::vector<puzzle_clue> &clues)
{
    std::array<bool, cell_count> is_mentioned{};
    for (const puzzle_clue &clue : clues) {
        if (clue.kind == clue_given) {
            const int row = clue.a / side, column = clue.a % side, member = game.solution[column][row];
            set_cell(game.grid, column, row, solved_with(member));
            game.is_locked[column][row] = is_mentioned[row * side + member] = true;
            continue;
        }
        put_in_first_empty_slot(game.pages[0], clue);
        is_mentioned[clue.a] = is_mentioned[clue.b] = true;
        if (names_three(clue))
            is_mentioned[clue.c] = true;
    }
    for (int item = 0; item < cell_count; ++item)
        if (!is_mentioned[item])
            put_in_first_empty_slot(game.pages[0], {item, 0, 0, clue_unmentioned});
}

void save_undo_snapshot(puzzle_game &game)
{
    const puzzle_snapshot &now = game;
    if (game.history.empty() || game.history.back() != now)
        game.history.push_back(now);
}

// The area has an empty slot. The clues between that and the target make way.
void insert_clue_at_slot(std::span<puzzle_clue> area, const puzzle_clue &clue, std::span<puzzle_clue>::iterator target)
{
    if (const auto after = std::find_if(target, area.end(), is_empty); after != area.end())
        std::move_backward(target, after, after + 1);
    else {
        const auto before = std::find_if(std::reverse_iterator(target), area.rend(), is_empty).base() - 1;
        std::move(before + 1, target + 1, before);
    }
    *target = clue;
}

std::optional<puzzle_hint> search_clues(puzzle_game &game, bool must_solve)
{
    const clue_page &page = game.pages[game.page];
    std::array<bool, std::tuple_size_v<clue_page>> is_visited{};
    for (size_t count = 0; count < page.size(); ++count) {
        int slot;
        do
            slot = game.random.draw(page.size());
        while (std::exchange(is_visited[slot], true));
        const auto found = deduce(&page[slot], game.grid, game.solution);
        if (found && (!must_solve || is_solved(found->value)))
            return {{*found, slot}};
    }
    return {};
}

std::optional<puzzle_hint> search_hint(puzzle_game &game)
{
    if (const auto general = deduce(nullptr, game.grid, game.solution))
        return {{*general}};
    const std::optional<puzzle_hint> solving = search_clues(game, true);
    return solving ? solving : search_clues(game, false);
}

bool cell_is_wrong(const puzzle_game &game, int cell)
{
    const int row = cell / side, column = cell % side;
    return game.grid[column][row] != solved_with(game.solution[column][row]);
}

} // namespace

void new_puzzle_game(puzzle_game &game, int32_t number)
{
    game = {};
    game.number = number;
    game.random = {static_cast<uint32_t>(number)};
    game.solution = draw_solution(game.random);
    game.grid = make_open_grid();
    lay_out_clues(game, draw_clues(game.random, game.solution));
    game.start_time = platform::milliseconds();
    game.state = state_playing;
}

void end_puzzle_game(puzzle_game &game)
{
    if (game.state == state_won)
        game.number = game.number % highest_game_number + 1;
    game.state = state_idle;
}

void place_in_cell(puzzle_game &game, int column, int row, puzzle_cell value)
{
    // A given can't be taken out of its cell: nothing could put it back.
    for (int other = 0; other < side; ++other)
        if (game.is_locked[other][row] && (other == column || game.grid[other][row] == value))
            return;
    save_undo_snapshot(game);
    for (auto &other : game.grid)
        if (is_solved(value) && other[row] == value)
            other[row] = 0;
    set_cell(game.grid, column, row, value);
    if (std::ranges::all_of(game.grid, [](const auto &cells) { return std::ranges::all_of(cells, is_solved); }))
        game.state = count_wrong_cells(game) == 0 ? state_won : state_wrong_cells_shown;
}

void drop_candidate(puzzle_game &game, int item, int from_column, int to_column)
{
    const int row = get_row(item), member = get_member(item);
    const puzzle_cell cell = game.grid[to_column][row];
    if (from_column == to_column)
        place_in_cell(game, to_column, row, is_solved(cell) ? puzzle_cell{0} : without(cell, member));
    else if (!is_solved(cell))
        place_in_cell(game, to_column, row, static_cast<puzzle_cell>(cell | 1 << member));
}

int count_wrong_cells(const puzzle_game &game)
{
    int count = 0;
    for (int cell = 0; cell < cell_count; ++cell)
        count += cell_is_wrong(game, cell);
    return count;
}

int next_wrong_cell(const puzzle_game &game, int after)
{
    for (int cell = after + 1; cell < cell_count; ++cell)
        if (cell_is_wrong(game, cell))
            return cell;
    return cell_count;
}

void move_clue(puzzle_game &game, int from, int to)
{
    save_undo_snapshot(game);
    clue_page &page = game.pages[game.page];
    const std::span<puzzle_clue> area = get_area(page, slot_is_horizontal(to));
    insert_clue_at_slot(area, std::exchange(page[from], {}), area.begin() + (&page[to] - area.data()));
}

void send_clue_to_other_page(puzzle_game &game, int slot)
{
    save_undo_snapshot(game);
    if (put_in_first_empty_slot(game.pages[1 - game.page], game.pages[game.page][slot]))
        game.pages[game.page][slot] = {};
}

void toggle_clue_page(puzzle_game &game)
{
    save_undo_snapshot(game);
    game.page = 1 - game.page;
}

void find_hint(puzzle_game &game)
{
    const std::optional<puzzle_hint> found = search_hint(game);
    if (found)
        game.start_time -= hint_penalty;
    game.hint = found.value_or(puzzle_hint{});
    game.state = state_hint_shown;
}

void close_hint(puzzle_game &game, bool applies)
{
    game.state = state_playing; // first: the hint may be the last move
    const puzzle_deduction &deduction = game.hint.deduction;
    if (applies && deduction.reason != reason_none)
        place_in_cell(game, deduction.column, deduction.row, deduction.value);
}

void undo_step(puzzle_game &game)
{
    if (game.history.empty())
        return;
    static_cast<puzzle_snapshot &>(game) = game.history.back();
    game.history.pop_back();
}

} // namespace vask::puzzle
