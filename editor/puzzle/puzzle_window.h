// The puzzle's window: the board, dragging on it, the clock, the buttons, and the items that fly off after a win.
#pragma once

#include "editor/puzzle/puzzle_board.h"
#include "editor/puzzle/puzzle_help.h"

class QLabel;
class QPushButton;

namespace vask::puzzle {

// Shows a picture, and leaves the mouse to the window.
struct CBoardPicture : QWidget {
    explicit CBoardPicture(QWidget *parent);
    void paintEvent(QPaintEvent *) override;
    void start_picture(QSize size);

    QPixmap picture;
};

class CPuzzleGameDlg : public QDialog {
public:
    explicit CPuzzleGameDlg(QWidget *parent);

    void start_game(int32_t number);
    void pass_time();       // every 50 milliseconds
    void reject() override; // Escape, and the button in the title bar

    puzzle_game game{};
    board_display display{};
    CBoardPicture *const board;

private:
    QPushButton *add_button(const char *text, void (*command)(puzzle_game &));
    void show_game_menu();
    void show_game();
    void update_puzzle_buttons();

    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void begin_board_drag(QPoint point, bool is_left);
    void drop_on(const board_hit &target);
    void end_board_drag();

    void begin_flight();
    void throw_next_item();
    void fly();
    void blink();

    CBoardPicture *const trail, *const carried;
    QPushButton *hint_button, *undo_button, *page_button, *game_button;
    QLabel *number_label, *clock_label;
    puzzle_state shown_state = state_idle;
    help_image help;

    struct board_drag {
        board_hit source;
        bool is_left;
        QPoint grab; // in the carried picture
    };
    std::optional<board_drag> drag;

    struct {
        by_column_and_row<bool> is_thrown;
        int thrown_count, item;
        QPoint place, velocity;
    } flight{};
};

} // namespace vask::puzzle
