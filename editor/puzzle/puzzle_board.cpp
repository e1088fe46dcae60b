#include "editor/puzzle/puzzle_board.h"

#include "editor/puzzle/puzzle_texts.h"

namespace vask::puzzle {

namespace {

constexpr QRect areas[] = {{0, 0, 471, 321}, {489, 0, 468, 374}, {0, 379, 957, 109}}; // grid, horizontal and vertical clues
constexpr QRect hint_box(547, 278, 400, 200), completion_box(627, 358, 300, 100);
constexpr int margin = 10, text_line = 15;
constexpr int flips_before_solution = 6;

void draw_relief(QPainter &painter, const QRect &area, const QBrush &top_left, const QBrush &bottom_right)
{
    painter.fillRect(area.left(), area.top(), area.width(), 1, top_left);
    painter.fillRect(area.left(), area.top(), 1, area.height(), top_left);
    painter.fillRect(area.left(), area.bottom(), area.width(), 1, bottom_right);
    painter.fillRect(area.right(), area.top(), 1, area.height(), bottom_right);
}

void draw_box(QPainter &painter, const QPalette &palette, const QRect &area)
{
    painter.fillRect(area, palette.button());
    draw_relief(painter, area, palette.light(), palette.shadow());
}

void draw_text(QPainter &painter, const QPalette &palette, const QRect &area, const std::string &text)
{
    painter.setFont(get_board_font());
    painter.setPen(palette.buttonText().color());
    painter.drawText(area, Qt::AlignHCenter | Qt::TextWordWrap | Qt::TextDontClip, QString::fromStdString(text));
}

void use_highlight_pen(QPainter &painter)
{
    painter.setPen(QPen(Qt::magenta, 3, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
    painter.setBrush(Qt::NoBrush);
}

void draw_cell(QPainter &painter, int column, int row, puzzle_cell cell)
{
    draw_frame(painter, get_cell_area(column, row), get_row_color(row));
    for (int member = 0; member < side; ++member) {
        const QRect area = get_item_area(cell, column, row, member);
        if (cell == solved_with(member))
            draw_big_item(painter, row * side + member, area.topLeft());
        else if (lists(cell, member)) {
            draw_item(painter, row * side + member, area.topLeft(), small_picture);
            draw_frame(painter, area.adjusted(0, 0, 1, 1), get_row_color(row));
        }
    }
}

// The cells before the one on show are put right already. That one blinks, at last in turn with its solution.
void draw_cell_of_lost_game(QPainter &painter, const puzzle_game &game, const board_display &display, int column, int row)
{
    const int index = row * side + column;
    const bool is_on_show = index == display.wrong_cell, is_crossed = is_on_show && display.wrong_cell_flips % 2;
    const bool shows_solution =
        index < display.wrong_cell || (is_on_show && !is_crossed && display.wrong_cell_flips >= flips_before_solution);
    const puzzle_cell cell = shows_solution ? solved_with(game.solution[column][row]) : game.grid[column][row];
    draw_cell(painter, column, row, cell);
    if (is_crossed)
        draw_not_sign(painter, get_item_area(cell, column, row, ~cell).topLeft());
    if (is_on_show) {
        use_highlight_pen(painter);
        painter.drawRect(get_cell_area(column, row));
    }
}

void draw_grid(QPainter &painter, const puzzle_game &game, const board_display &display)
{
    puzzle_grid shown = game.grid;
    if (const puzzle_deduction &hint = game.hint.deduction;
        game.state == state_hint_shown && hint.reason != reason_none && display.blink_phase)
        shown[hint.column][hint.row] = hint.value;
    for (int column = 0; column < side; ++column)
        for (int row = 0; row < side; ++row)
            if (game.state == state_wrong_cells_shown)
                draw_cell_of_lost_game(painter, game, display, column, row);
            else
                draw_cell(painter, column, row, shown[column][row]);
}

void draw_hint(QPainter &painter, const QPalette &palette, const puzzle_game &game, bool blink_phase)
{
    const auto &[deduction, slot] = game.hint;
    const puzzle_clue clue = slot ? game.pages[game.page][*slot] : puzzle_clue{};
    QRect box = hint_box;
    use_highlight_pen(painter);
    if (slot) {
        const QRect outline = get_slot_area(*slot).adjusted(-2, -2, 1, 1);
        if (box.intersects(outline))
            box.moveTop(margin);
        if (!blink_phase)
            painter.drawRect(outline);
    }
    if (deduction.reason != reason_none) {
        const QRect cell = get_cell_area(deduction.column, deduction.row);
        const int level = box.top() + box.height() / 2, x = cell.center().x();
        painter.drawPolyline(QPolygon({{box.left(), level}, {x, level}, {x, cell.bottom() + 1}}));
    }

    draw_box(painter, palette, box);
    QRect rest = box.adjusted(margin, margin, -margin, -margin);
    draw_text(painter, palette, rest.adjusted(0, rest.height() - text_line, 0, 0), get_hint_title());
    if (slot) {
        const QSize tile = get_tile_size(is_horizontal(clue));
        draw_tile(painter, palette, clue, is_horizontal(clue), {box.left() + (box.width() - tile.width()) / 2, rest.top()});
        draw_text(painter, palette, rest.adjusted(0, tile.height(), 0, 0), clue_text(clue));
        rest.setTop(rest.top() + tile.height() + text_line);
    }
    draw_text(painter, palette, rest.adjusted(0, margin, 0, -margin - text_line), hint_explanation(deduction.reason, clue));
}

} // namespace

QRect get_cell_area(int column, int row) { return {3 + 78 * column, 3 + 53 * row, 75, 50}; }

QRect get_slot_area(int slot)
{
    if (slot_is_horizontal(slot))
        return {QPoint(492 + 155 * (slot / 7), 3 + 53 * (slot % 7)), horizontal_tile};
    return {QPoint(3 + 53 * (slot - horizontal_slots), 382), vertical_tile};
}

QRect get_item_area(puzzle_cell cell, int column, int row, int member)
{
    const QPoint corner = get_cell_area(column, row).topLeft();
    if (is_solved(cell))
        return {corner + QPoint(12, 0), QSize(big_picture, big_picture)};
    return {corner + QPoint(member % 3, member / 3) * small_picture, QSize(small_picture, small_picture)};
}

board_hit hit_test_board(const puzzle_game &game, QPoint point)
{
    for (int slot = 0; slot < horizontal_slots + vertical_slots; ++slot)
        if (get_slot_area(slot).contains(point))
            return {.kind = slot_is_horizontal(slot) ? board_hit::horizontal_slot : board_hit::vertical_slot, .slot = slot};
    for (int column = 0; column < side; ++column)
        for (int row = 0; row < side; ++row) {
            if (game.is_locked[column][row] || !get_cell_area(column, row).contains(point))
                continue;
            const puzzle_cell cell = game.grid[column][row];
            board_hit hit{board_hit::cell, column, row};
            for (int member = 0; member < side; ++member)
                if ((lists(cell, member) || cell == solved_with(member)) &&
                    get_item_area(cell, column, row, member).adjusted(0, 0, is_solved(cell), 0).contains(point))
                    hit.member = member;
            return hit;
        }
    return {};
}

void draw_puzzle_board(QPainter &painter, const QPalette &palette, const puzzle_game &game, const board_display &display)
{
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillRect(QRect({}, board_size), palette.button());
    for (const QRect &area : areas)
        draw_relief(painter, area, palette.dark(), palette.light());
    for (int slot = 0; slot < horizontal_slots + vertical_slots; ++slot) {
        const bool is_shown = game.state != state_idle && display.carried_slot != slot;
        const puzzle_clue clue = is_shown ? game.pages[game.page][slot] : puzzle_clue{};
        draw_tile(painter, palette, clue, slot_is_horizontal(slot), get_slot_area(slot).topLeft());
    }
    if (game.state != state_idle)
        draw_grid(painter, game, display);
    if (game.state == state_hint_shown)
        draw_hint(painter, palette, game, display.blink_phase);
    if (game.state == state_wrong_cells_shown) {
        draw_box(painter, palette, completion_box);
        draw_text(painter, palette, completion_box.adjusted(margin, margin, -margin, -margin),
            get_completion_text(count_wrong_cells(game)));
    }
}

} // namespace vask::puzzle
