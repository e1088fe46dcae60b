#include "editor/prompts.h"
#include "editor/puzzle/puzzle_texts.h"
#include "editor/puzzle/puzzle_window.h"
#include "platform/clock.h"
#include "tests/support/qt_application.h"

#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QScrollBar>
#include <QTest>
#include <QTimer>
#include <gtest/gtest.h>

using namespace vask::puzzle;

namespace {

struct puzzle_window : testing::Test {
    CPuzzleGameDlg window{nullptr};
    puzzle_game &game = window.game;

    puzzle_window()
    {
        platform::use_stepped_clock(100000);
        window.show();
        window.start_game(1);
    }

    void drag(Qt::MouseButton button, const QRect &from, const QRect &to)
    {
        QTest::mousePress(&window, button, {}, window.board->pos() + from.center());
        QTest::mouseRelease(&window, button, {}, window.board->pos() + to.center());
    }
    QRect get_picture(int column, int row, int member) const
    {
        return get_item_area(game.grid[column][row], column, row, member);
    }
    void click(Qt::MouseButton button, const QRect &area) { drag(button, area, area); }
    template <class widget> widget *find(const QString &text) const
    {
        for (widget *it : window.findChildren<widget *>())
            if (it->text() == text)
                return it;
        return nullptr;
    }
    bool choose_from_menu(const QString &text) // false: it is grey
    {
        find<QPushButton>("Game")->click();
        auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        const QList<QAction *> commands = menu->actions();
        QAction *command = *std::ranges::find(commands, text, &QAction::text);
        menu->hide();
        const bool is_enabled = command->isEnabled();
        command->trigger();
        delete menu;
        return is_enabled;
    }
    void fill_grid(const puzzle_solution &members)
    {
        for (int column = 0; column < side; ++column)
            for (int row = 0; row < side; ++row)
                click(Qt::LeftButton, get_picture(column, row, members[column][row]));
    }
    void wait(int ticks, uint32_t milliseconds)
    {
        for (int tick = 0; tick < ticks; ++tick) {
            platform::step_clock(milliseconds);
            window.pass_time();
        }
    }
};

TEST_F(puzzle_window, the_mouse_moves_items_and_clues_and_undo_takes_each_step_back)
{
    const puzzle_snapshot start = game;
    game.is_locked[5][0] = true;
    for (const QRect &refused : {get_cell_area(5, 0), get_cell_area(1, 1), get_slot_area(0), QRect(78, 3, 3, 50)})
        drag(Qt::LeftButton, get_picture(0, 0, 2), refused);
    EXPECT_TRUE(game.history.empty());

    drag(Qt::LeftButton, get_picture(0, 0, 2), get_cell_area(3, 0));
    EXPECT_EQ(game.grid[3][0], solved_with(2));
    click(Qt::RightButton, get_picture(0, 1, 4));
    EXPECT_EQ(game.grid[0][1], 47);
    drag(Qt::RightButton, get_picture(1, 1, 4), get_cell_area(0, 1));
    EXPECT_EQ(game.grid[0][1], all_members);
    drag(Qt::LeftButton, get_slot_area(0), get_slot_area(20));
    EXPECT_EQ(game.pages[0][20], start.pages[0][0]);
    click(Qt::RightButton, get_slot_area(22));
    EXPECT_EQ(game.pages[1][21], start.pages[0][22]);
    EXPECT_EQ(game.pages[0][22].kind, clue_empty);
    toggle_clue_page(game);

    for (int step = 0; step < 6; ++step) {
        EXPECT_FALSE(static_cast<puzzle_snapshot &>(game) == start);
        undo_step(game);
    }
    EXPECT_TRUE(static_cast<puzzle_snapshot &>(game) == start);
}

TEST_F(puzzle_window, a_hint_blinks_costs_time_and_is_taken_with_the_left_button)
{
    const puzzle_grid start = game.grid;
    find<QPushButton>("Hint")->click();
    ASSERT_TRUE(game.hint.slot);
    EXPECT_FALSE(find<QPushButton>("Hint")->isEnabled() || find<QPushButton>("Game")->isEnabled());
    const QRect cell = get_cell_area(game.hint.deduction.column, game.hint.deduction.row);
    const QPoint beside_tile = get_slot_area(*game.hint.slot).topLeft() - QPoint(2, 2);
    wait(1, 500);
    const QImage outlined = window.board->picture.toImage();
    wait(1, 500);
    const QImage deduced = window.board->picture.toImage();
    EXPECT_EQ(outlined.pixelColor(beside_tile), Qt::magenta);
    EXPECT_NE(deduced.pixelColor(beside_tile), Qt::magenta);
    EXPECT_NE(outlined.copy(cell), deduced.copy(cell));

    click(Qt::RightButton, cell);
    EXPECT_EQ(game.grid, start);
    find<QPushButton>("Hint")->click();
    const puzzle_deduction hint = game.hint.deduction;
    click(Qt::LeftButton, get_slot_area(0));
    EXPECT_EQ(game.grid[hint.column][hint.row], hint.value);
    wait(1, 0);
    EXPECT_TRUE(find<QLabel>("01:01"));
    find<QPushButton>("Undo")->click();
    EXPECT_EQ(game.grid, start);

    EXPECT_TRUE(hint_explanation(reason_between_solves, {30, 27, 7, clue_between}).starts_with("sun, gate and two stand"));
}

TEST_F(puzzle_window, escape_closes_the_hint_and_asks_before_it_gives_up_what_was_done)
{
    drag(Qt::LeftButton, get_picture(0, 0, 2), get_cell_area(3, 0));
    std::string asked;
    for (const bool gives_up : {false, true}) {
        vask::editor::set_prompt_answers({.to_message = [&](const std::string &text) { return asked = text, gives_up; }});
        find<QPushButton>("Hint")->click();
        QTest::keyClick(&window, Qt::Key_Escape);
        EXPECT_EQ(std::exchange(asked, ""), "");
        EXPECT_EQ(game.state, state_playing);
        QTest::keyClick(&window, Qt::Key_Escape);
        EXPECT_EQ(std::exchange(asked, ""), "Do you want to give up this puzzle?");
        EXPECT_EQ(window.isVisible(), !gives_up);
    }
    vask::editor::set_prompt_answers({});
}

TEST_F(puzzle_window, the_menu_starts_games_shows_the_help_and_quits)
{
    const puzzle_snapshot first = game;
    click(Qt::RightButton, get_slot_area(0));
    EXPECT_FALSE(choose_from_menu("Play"));
    EXPECT_TRUE(choose_from_menu("Restart"));
    EXPECT_TRUE(static_cast<puzzle_snapshot &>(game) == first);

    QTimer::singleShot(0, [] {
        QLineEdit *edit = QApplication::activeModalWidget()->findChild<QLineEdit *>();
        QTest::keyClicks(edit, "77");
        QTest::keyClick(edit, Qt::Key_Return);
    });
    choose_from_menu("Game Number");
    EXPECT_TRUE(find<QLabel>("Game #77"));

    QTimer::singleShot(0, [] {
        QScrollBar *scroll_bar = QApplication::activeModalWidget()->findChild<QScrollBar *>();
        for (const Qt::Key key : {Qt::Key_PageDown, Qt::Key_Down})
            QTest::keyClick(scroll_bar, key);
        EXPECT_EQ(scroll_bar->value(), 25 + 10);
        scroll_bar->window()->close();
    });
    choose_from_menu("HELP!!");

    fill_grid(game.solution);
    click(Qt::LeftButton, get_slot_area(0));
    EXPECT_FALSE(choose_from_menu("Restart"));
    EXPECT_TRUE(choose_from_menu("Play"));
    EXPECT_TRUE(game.state == state_playing && game.number == 78);
    choose_from_menu("Quit");
    EXPECT_FALSE(window.isVisible());
}

TEST_F(puzzle_window, a_win_throws_the_items_off_and_offers_the_next_game)
{
    fill_grid(game.solution);
    ASSERT_EQ(game.state, state_won);
    wait(36 * 210, 50);
    EXPECT_EQ(game.state, state_idle);
    EXPECT_EQ(game.number, 2);
}

TEST_F(puzzle_window, wrong_cells_are_shown_one_after_the_other)
{
    puzzle_solution members = game.solution;
    std::swap(members[1][0], members[4][0]);
    std::swap(members[0][2], members[1][2]);
    std::swap(members[1][2], members[2][2]);
    fill_grid(members);
    ASSERT_EQ(game.state, state_wrong_cells_shown);
    EXPECT_TRUE(get_completion_text(count_wrong_cells(game)).starts_with("A good try, but 5 cells"));
    window.display.blink_phase = true;
    wait(11, 500);
    EXPECT_EQ(window.display.wrong_cell, 1);
    wait(1, 500);
    EXPECT_EQ(window.display.wrong_cell, 4);
    click(Qt::LeftButton, get_cell_area(0, 0));
    EXPECT_EQ(game.state, state_idle);
    EXPECT_EQ(game.number, 1);
}

TEST_F(puzzle_window, the_help_has_room_for_each_example)
{
    help_image image;
    CPuzzleHelpDlg help(image, &window);
    help.grab();
    ASSERT_EQ(image.example_tops.size(), std::size(help_examples));
    image.example_tops.push_back(image.height);
    for (size_t index = 0; index < std::size(help_examples); ++index)
        EXPECT_GE(image.example_tops[index + 1] - image.example_tops[index], 127);
}

TEST_F(puzzle_window, only_game_numbers_in_range_are_taken)
{
    for (const auto &[text, is_taken] : {std::pair("0", false), {"2000000001", false}, {"x", false}, {"2000000000", true}}) {
        CGameNumberDlg dialog(1, &window);
        dialog.findChild<QLineEdit *>()->setText(text);
        QTimer::singleShot(0, &dialog, [] { QApplication::activeModalWidget()->close(); });
        dialog.accept();
        EXPECT_EQ(dialog.result() == QDialog::Accepted, is_taken) << text;
    }
}

} // namespace
