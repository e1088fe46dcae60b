#include "editor/puzzle/puzzle_help.h"

#include "editor/puzzle/puzzle_game.h"
#include "editor/puzzle/puzzle_pictures.h"
#include "editor/puzzle/puzzle_texts.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QMessageBox>
#include <QScrollBar>
#include <QWheelEvent>

namespace vask::puzzle {

namespace {

constexpr QSize example_box(172, 127), page(580, 400);
constexpr int margin = 10, line_step = 10, page_step = 25;

// Measures the text, and with a target draws it.
void layout_help_text(help_image &image, int width, QPainter *target, QFont regular, const QString &text)
{
    regular.setPixelSize(16); // 12 points, on the scale of the examples
    QFont bold = regular;
    bold.setBold(true);
    QFont heading = bold;
    heading.setUnderline(true);
    const int line_height = QFontMetrics(heading).size(0, "My").height();

    QFont font = regular;
    QPoint at;
    image.example_tops.clear();
    const auto start_line = [&] { at = {0, at.y() + line_height}; };
    const auto write = [&](const QString &piece) {
        const bool is_beside_example = !image.example_tops.empty() && at.y() < image.example_tops.back() + example_box.height();
        const QFontMetrics metrics(font);
        const int advance = metrics.horizontalAdvance(piece);
        if (at.x() > 0 && at.x() + advance > width - (is_beside_example ? example_box.width() + margin : 0))
            start_line();
        if (target) {
            target->setFont(font);
            target->drawText(at + QPoint(0, metrics.ascent()), piece);
        }
        at.rx() += advance;
    };

    QString piece;
    for (qsizetype index = 0; index < text.size(); ++index) {
        if (text[index] != '\\')
            piece += text[index];
        if (text[index] == ' ' || text[index] == '\\')
            write(std::exchange(piece, {}));
        if (text[index] != '\\')
            continue;
        const QChar code = text[++index];
        if (code == 'c')
            image.example_tops.push_back(at.y());
        else
            font = code == 'b' ? bold : code == 'u' ? heading : regular;
        if (code == 'n')
            start_line();
    }
    write(piece);
    image.height = at.y() + line_height;
}

void draw_example(QPainter &painter, const QPalette &palette, const puzzle_clue &clue, QPoint corner)
{
    draw_frame(painter, {corner, example_box}, Qt::black);
    draw_tile(painter, palette, clue, is_horizontal(clue), corner + (is_horizontal(clue) ? QPoint(10, 29) : QPoint(61, 3)));
    QFont font = get_board_font();
    font.setPixelSize(10); // in a larger one, the longest caption is wider than the box
    painter.setFont(font);
    painter.setPen(palette.windowText().color());
    painter.drawText(QRect(corner + QPoint(0, 109), QSize(example_box.width(), 15)), Qt::AlignCenter,
        QString::fromStdString(clue_text(clue)));
}

} // namespace

help_image build_help_image(int width, const QWidget &window)
{
    const QString text = QString::fromStdString(get_help_text());
    help_image image;
    layout_help_text(image, width, nullptr, window.font(), text);
    image.picture = make_picture({width, image.height}, window.devicePixelRatio());
    QPainter painter(&image.picture);
    painter.setPen(window.palette().windowText().color());
    layout_help_text(image, width, &painter, window.font(), text);
    painter.end();
    return image;
}

CPuzzleHelpDlg::CPuzzleHelpDlg(help_image &image, QWidget *parent) : QDialog(parent), image(image), scroll_bar(new QScrollBar)
{
    setWindowTitle("Vezava Dirude Vorode Help");
    if (image.picture.isNull())
        image = build_help_image(page.width(), *this);

    scroll_bar->setFixedHeight(page.height());
    scroll_bar->setRange(0, image.height - page.height());
    scroll_bar->setSingleStep(line_step);
    scroll_bar->setPageStep(page.height()); // the size of the thumb
    scroll_bar->setFocusPolicy(Qt::StrongFocus);
    connect(scroll_bar, &QScrollBar::valueChanged, this, [this] { update(); });
    connect(scroll_bar, &QScrollBar::actionTriggered, this, [this](int action) {
        if (action == QScrollBar::SliderPageStepAdd || action == QScrollBar::SliderPageStepSub)
            scroll_bar->setSliderPosition(
                scroll_bar->value() + (action == QScrollBar::SliderPageStepAdd ? page_step : -page_step));
    });
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);

    auto *layout = new QVBoxLayout(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->setContentsMargins(page.width() + 2 * margin - buttons->sizeHint().width(), margin, margin, margin);
    layout->addStrut(buttons->sizeHint().width() + scroll_bar->sizeHint().width());
    layout->addWidget(scroll_bar, 0, Qt::AlignRight);
    layout->addWidget(buttons);
    scroll_bar->setFocus();
}

void CPuzzleHelpDlg::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.translate(margin, scroll_bar->y());
    painter.setClipRect(QRect({}, page));
    painter.translate(0, -scroll_bar->value());
    painter.drawPixmap(0, 0, image.picture);
    for (size_t index = 0; index < image.example_tops.size(); ++index)
        draw_example(painter, palette(), help_examples[index], {page.width() - example_box.width(), image.example_tops[index]});
}

void CPuzzleHelpDlg::wheelEvent(QWheelEvent *event) { scroll_bar->setValue(scroll_bar->value() - event->angleDelta().y() / 2); }

CGameNumberDlg::CGameNumberDlg(int32_t number, QWidget *parent) : QDialog(parent), edit(new QLineEdit(QString::number(number)))
{
    setWindowTitle("Game Number");
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto *layout = new QFormLayout(this);
    layout->addRow("Enter a game number:", edit);
    layout->addRow(buttons);
    edit->selectAll();
}

int32_t CGameNumberDlg::get_number() const { return edit->text().trimmed().toInt(); }

void CGameNumberDlg::accept()
{
    if (get_number() >= 1 && get_number() <= highest_game_number)
        return QDialog::accept();
    QMessageBox::warning(this, windowTitle(), QString("Please enter an integer between 1 and %1.").arg(highest_game_number));
    edit->setFocus();
    edit->selectAll();
}

} // namespace vask::puzzle
