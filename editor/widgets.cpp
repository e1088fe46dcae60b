#include "editor/widgets.h"

#include "editor/character_table.h"
#include "editor/dialog_items.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QEvent>
#include <QGuiApplication>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QScrollArea>
#include <QShortcut>
#include <QTabWidget>

namespace vask::editor {

namespace {

struct wheel_filter : QObject {
    using QObject::QObject;
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() != QEvent::Wheel || static_cast<QWidget *>(watched)->hasFocus())
            return false;
        event->ignore();
        return true;
    }
};

struct short_list : QListWidget {
    int rows = 0;
    QSize sizeHint() const override
    {
        return {get_text_columns_width(this, 24), rows * (fontMetrics().height() + 2) + 4 * frameWidth()};
    }
};

} // namespace

QString game_text_to_qt(std::string_view game_text) { return to_qt(get_shown_text(game_text)); }

std::string to_game_text(const QString &text) { return get_game_text(text.toStdString()); }

void set_item_number(QWidget *widget, int number) { widget->setObjectName(QString::number(number)); }

QLabel *new_label(const QString &text)
{
    auto *label = new QLabel;
    label->setTextFormat(Qt::PlainText);
    label->setText(text);
    return label;
}

QListWidget *new_short_list(int rows)
{
    auto *list = new short_list;
    list->rows = rows;
    return list;
}

int get_selected_row(const QListWidget *list) { return list->row(list->selectedItems().value(0)); }

void on_row_opened(QListWidget *list, std::function<void(int row)> open)
{
    const auto open_selected = [list, open] {
        if (const int row = get_selected_row(list); row >= 0)
            open(row);
    };
    QObject::connect(list, &QListWidget::itemDoubleClicked, open_selected);
    auto *enter = new QShortcut(list);
    enter->setKeys({Qt::Key_Return, Qt::Key_Enter});
    enter->setContext(Qt::WidgetShortcut);
    QObject::connect(enter, &QShortcut::activated, open_selected);
}

QDialogButtonBox *new_dialog_buttons(QDialog *dialog)
{
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    QPushButton *ok = buttons->button(QDialogButtonBox::Ok);
    set_item_number(ok, IDOK);
    buttons->ensurePolished();
    if (!ok->findChild<QShortcut *>())              // KDE's style adds the same key, and Qt would obey neither
        ok->setShortcut(Qt::CTRL | Qt::Key_Return); // a text takes Enter and Tab for itself
    set_item_number(buttons->button(QDialogButtonBox::Cancel), IDCANCEL);
    QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    return buttons;
}

void bring_into_view(QWidget *widget)
{
    for (QWidget *outer = widget; !outer->isWindow(); outer = outer->parentWidget()) {
        if (auto *area = qobject_cast<QScrollArea *>(outer))
            area->ensureWidgetVisible(widget);
        if (auto *pages = qobject_cast<QTabWidget *>(outer))
            for (int page = 0; page < pages->count(); ++page)
                if (pages->widget(page)->isAncestorOf(widget))
                    pages->setCurrentIndex(page);
    }
}

void ignore_wheel_without_focus(QWidget *widget)
{
    widget->setFocusPolicy(Qt::StrongFocus);
    widget->installEventFilter(new wheel_filter(widget));
}

int get_text_columns_width(const QWidget *widget, int columns)
{
    return widget->fontMetrics().horizontalAdvance('0') * columns;
}

wait_cursor::wait_cursor() { QGuiApplication::setOverrideCursor(Qt::WaitCursor); }

wait_cursor::~wait_cursor() { QGuiApplication::restoreOverrideCursor(); }

} // namespace vask::editor
