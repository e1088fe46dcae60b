#include "editor/puzzle/puzzle_window.h"

#include "editor/prompts.h"
#include "editor/puzzle/puzzle.h"
#include "platform/clock.h"

#include <QBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QMouseEvent>
#include <QPushButton>
#include <QTimer>

namespace vask::puzzle {

namespace {

constexpr int timer_period = 50, blink_period = 500; // milliseconds
constexpr int flips_for_a_wrong_cell = 12;
constexpr int icon_item = 14;

QIcon make_icon()
{
    QPixmap picture = make_picture({128, 128}, 1);
    QPainter painter(&picture);
    draw_item(painter, icon_item, {}, picture.width());
    painter.end();
    return picture;
}

} // namespace

CBoardPicture::CBoardPicture(QWidget *parent) : QWidget(parent) { setAttribute(Qt::WA_TransparentForMouseEvents); }

void CBoardPicture::paintEvent(QPaintEvent *) { QPainter(this).drawPixmap(0, 0, picture); }

void CBoardPicture::start_picture(QSize size)
{
    setFixedSize(size);
    picture = make_picture(size, devicePixelRatio());
    raise();
    show();
    update();
}

CPuzzleGameDlg::CPuzzleGameDlg(QWidget *parent)
    : QDialog(parent), board(new CBoardPicture(this)), trail(new CBoardPicture(this)), carried(new CBoardPicture(this)),
      number_label(new QLabel), clock_label(new QLabel("00:00"))
{
    setWindowTitle("Dezida Rirevi Divaze Vozi");
    setWindowIcon(make_icon());
    setContextMenuPolicy(Qt::PreventContextMenu);
    hint_button = add_button("Hint", find_hint);
    undo_button = add_button("Undo", undo_step);
    page_button = add_button("Other Clues", toggle_clue_page);
    game_button = new QPushButton("Game", this);
    game_button->setDefault(true);
    connect(game_button, &QPushButton::clicked, this, [this] { show_game_menu(); });

    auto *labels = new QVBoxLayout;
    labels->setSpacing(0);
    labels->addWidget(number_label);
    labels->addWidget(clock_label);
    auto *below = new QHBoxLayout;
    below->addLayout(labels, 1);
    for (QPushButton *button : {hint_button, undo_button, page_button, game_button})
        below->addWidget(button);
    auto *layout = new QVBoxLayout(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->addWidget(board);
    layout->addLayout(below);

    auto *timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, [this] { pass_time(); });
    timer->start(timer_period);
    show_game();
}

QPushButton *CPuzzleGameDlg::add_button(const char *text, void (*command)(puzzle_game &))
{
    auto *button = new QPushButton(text, this);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, [this, command] {
        command(game);
        end_board_drag();
    });
    return button;
}

void CPuzzleGameDlg::show_game_menu()
{
    auto *menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction("Play", this, [this] { start_game(game.number); })->setEnabled(game.state == state_idle);
    menu->addSeparator();
    menu->addAction("Restart", this, [this] { start_game(game.number); })->setEnabled(game.state == state_playing);
    menu->addAction("Game Number", this, [this] {
        if (CGameNumberDlg dialog(game.number, this); dialog.exec() == Accepted)
            start_game(dialog.get_number());
    });
    menu->addAction("HELP!!", this, [this] { CPuzzleHelpDlg(help, this).exec(); });
    menu->addSeparator();
    menu->addAction("Quit", this, &QDialog::accept);
    menu->popup(game_button->mapToGlobal(QPoint(0, -menu->sizeHint().height())));
}

void CPuzzleGameDlg::start_game(int32_t number)
{
    new_puzzle_game(game, number);
    end_board_drag();
}

// Follows every change of the game.
void CPuzzleGameDlg::show_game()
{
    const bool has_new_state = std::exchange(shown_state, game.state) != game.state;
    if (has_new_state && game.state == state_wrong_cells_shown) {
        display.wrong_cell = next_wrong_cell(game, -1);
        display.wrong_cell_flips = 0;
    }
    board->start_picture(board_size);
    QPainter painter(&board->picture);
    draw_puzzle_board(painter, palette(), game, display);
    trail->hide();
    if (game.state == state_won)
        begin_flight();
    update_puzzle_buttons();
}

void CPuzzleGameDlg::update_puzzle_buttons()
{
    const bool is_playing = game.state == state_playing;
    hint_button->setEnabled(is_playing);
    page_button->setEnabled(is_playing);
    undo_button->setEnabled(is_playing && !game.history.empty());
    game_button->setEnabled(is_playing || game.state == state_idle);
    number_label->setText(QString("Game #%1").arg(game.number));
}

void CPuzzleGameDlg::pass_time()
{
    const uint32_t seconds = (platform::milliseconds() - game.start_time) / 1000;
    if (game.state == state_playing)
        clock_label->setText(QString::asprintf("%02u:%02u", seconds / 60, seconds % 60));
    else if (game.state == state_won)
        fly();
    else if (game.state != state_idle)
        blink();
}

void CPuzzleGameDlg::blink()
{
    const bool phase = platform::milliseconds() / blink_period % 2 == 0;
    if (std::exchange(display.blink_phase, phase) == phase)
        return;
    if (game.state == state_wrong_cells_shown && ++display.wrong_cell_flips == flips_for_a_wrong_cell) {
        display.wrong_cell = next_wrong_cell(game, display.wrong_cell);
        display.wrong_cell_flips = 0;
    }
    show_game();
}

void CPuzzleGameDlg::mousePressEvent(QMouseEvent *event)
{
    const bool is_left = event->button() == Qt::LeftButton;
    if (!is_left && event->button() != Qt::RightButton)
        return;
    if (game.state == state_playing && !drag)
        return begin_board_drag(event->pos() - board->pos(), is_left);
    if (game.state == state_hint_shown)
        close_hint(game, is_left);
    else if (game.state != state_playing)
        end_puzzle_game(game);
    end_board_drag();
}

void CPuzzleGameDlg::reject()
{
    if (game.state == state_hint_shown) {
        close_hint(game, false);
        end_board_drag();
    } else if (game.state != state_playing || game.history.empty() ||
        editor::ask_yes_or_no("Do you want to give up this puzzle?", windowTitle().toStdString()))
        QDialog::reject();
}

void CPuzzleGameDlg::begin_board_drag(QPoint point, bool is_left)
{
    const board_hit hit = hit_test_board(game, point);
    if (hit.kind == board_hit::cell && hit.member) {
        const QRect taken = get_item_area(game.grid[hit.column][hit.row], hit.column, hit.row, *hit.member);
        const int size = is_left ? big_picture : small_picture;
        drag = {hit, is_left, taken.width() == size ? point - taken.topLeft() : QPoint(size / 2, size / 2)};
        carried->start_picture({size, size});
        QPainter painter(&carried->picture);
        draw_item(painter, hit.row * side + *hit.member, {}, size);
        draw_frame(painter, carried->rect(), get_row_color(hit.row));
    } else if (const puzzle_clue &clue = game.pages[game.page][hit.slot];
               hit.kind != board_hit::nothing && hit.kind != board_hit::cell && clue.kind != clue_empty) {
        display.carried_slot = hit.slot;
        show_game();
        drag = {hit, is_left, point - get_slot_area(hit.slot).topLeft()};
        carried->start_picture(get_slot_area(hit.slot).size());
        QPainter painter(&carried->picture);
        draw_tile(painter, palette(), clue, is_horizontal(clue), {});
    }
    if (drag)
        carried->move(board->pos() + point - drag->grab);
}

void CPuzzleGameDlg::mouseMoveEvent(QMouseEvent *event)
{
    if (drag)
        carried->move(event->pos() - drag->grab);
}

void CPuzzleGameDlg::mouseReleaseEvent(QMouseEvent *event)
{
    if (!drag || event->button() != (drag->is_left ? Qt::LeftButton : Qt::RightButton))
        return;
    const QPoint middle = event->pos() - drag->grab + QPoint(carried->width() / 2, carried->height() / 2);
    drop_on(hit_test_board(game, middle - board->pos()));
    end_board_drag();
}

void CPuzzleGameDlg::drop_on(const board_hit &target)
{
    const board_hit &source = drag->source;
    if (target.kind != source.kind)
        return;
    if (target.kind != board_hit::cell) {
        if (target.slot != source.slot)
            move_clue(game, source.slot, target.slot);
        else if (!drag->is_left)
            send_clue_to_other_page(game, source.slot);
    } else if (target.row == source.row) {
        if (drag->is_left)
            place_in_cell(game, target.column, target.row, solved_with(*source.member));
        else
            drop_candidate(game, source.row * side + *source.member, source.column, target.column);
    }
}

void CPuzzleGameDlg::end_board_drag()
{
    drag.reset();
    display.carried_slot.reset();
    carried->hide();
    show_game();
}

void CPuzzleGameDlg::begin_flight()
{
    flight = {};
    game.random = {platform::milliseconds()};
    trail->start_picture(size());
    throw_next_item();
}

void CPuzzleGameDlg::throw_next_item()
{
    int column, row;
    do {
        column = game.random.draw(side);
        row = game.random.draw(side);
    } while (std::exchange(flight.is_thrown[column][row], true));
    ++flight.thrown_count;
    flight.item = row * side + game.solution[column][row];
    flight.place = board->pos() + get_item_area(game.grid[column][row], column, row, 0).topLeft();
    do
        flight.velocity.setX(game.random.draw(30) - 15);
    while (std::abs(flight.velocity.x()) < 5);
    flight.velocity.setY(-game.random.draw(10));
}

void CPuzzleGameDlg::fly()
{
    int &falling = flight.velocity.ry();
    ++falling;
    flight.place += flight.velocity;
    if (flight.place.y() + big_picture > height() && falling > 0)
        falling = -falling * 9 / 10;
    QPainter painter(&trail->picture);
    draw_big_item(painter, flight.item, flight.place);
    painter.end();
    trail->update(QRect(flight.place, QSize(big_picture, big_picture)));

    if (flight.place.x() >= -big_picture && flight.place.x() <= width())
        return;
    if (flight.thrown_count < cell_count)
        return throw_next_item();
    end_puzzle_game(game);
    show_game();
}

} // namespace vask::puzzle

void vask::launch_puzzle_game(QWidget *parent) { puzzle::CPuzzleGameDlg(parent).exec(); }
