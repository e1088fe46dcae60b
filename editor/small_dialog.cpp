#include "editor/small_dialog.h"

#include "editor/dialog_items.h"
#include "editor/prompts.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QScreen>

namespace vask::editor {

namespace {

QLabel *new_label_of(QWidget *widget, const QString &text)
{
    QLabel *label = new_label(text);
    label->setBuddy(widget);
    return label;
}

} // namespace

small_dialog::small_dialog(const std::string &title)
    : QDialog(get_front_window()), grid(new QGridLayout(this)), buttons(new_dialog_buttons(this))
{
    setWindowTitle(to_qt(title));
    grid->setColumnStretch(1, 1);
    connect(buttons, &QDialogButtonBox::accepted, this, [this] {
        if (finish())
            accept();
    });
}

int small_dialog::exec()
{
    if (grid->indexOf(buttons) < 0) {
        grid->addWidget(buttons, grid->rowCount(), 0, 1, 2, Qt::AlignBottom); // last, for the Tab key too
        resize(sizeHint().expandedTo({get_text_columns_width(this, 48), 0}).boundedTo(screen()->availableSize()));
    }
    return QDialog::exec() == Accepted ? IDOK : IDCANCEL;
}

void small_dialog::add_line(const QString &label, QWidget *widget) { add_line(label, std::vector{widget}); }

void small_dialog::add_line(const QString &label, const std::vector<QWidget *> &widgets)
{
    const int row = grid->rowCount();
    auto *line = new QHBoxLayout;
    if (label.isEmpty()) {
        grid->addLayout(line, row, 0, 1, 2);
    } else {
        grid->addWidget(new_label_of(widgets.front(), label), row, 0);
        grid->addLayout(line, row, 1);
    }
    for (QWidget *widget : widgets)
        line->addWidget(widget, !label.isEmpty() && widget == widgets.front());
}

void small_dialog::add_area(const QString &label, QWidget *widget)
{
    const int row = grid->rowCount();
    grid->addWidget(new_label_of(widget, label), row, 0, 1, 2);
    grid->addWidget(widget, row + 1, 0, 1, 2);
    grid->setRowStretch(row + 1, 1);
}

QPushButton *small_dialog::new_button(const QString &text, std::function<void()> run)
{
    auto *button = new QPushButton(text);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, run);
    return button;
}

QPushButton &small_dialog::get_ok_button() { return *buttons->button(QDialogButtonBox::Ok); }

} // namespace vask::editor
