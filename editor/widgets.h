// What the editor's files that work with Qt share. Qt's headers are slow to compile: no header that a
// dialog's table needs includes this one.
#pragma once

#include <QString>
#include <functional>
#include <string_view>

class QDialog;
class QDialogButtonBox;
class QLabel;
class QListWidget;
class QWidget;

namespace vask::editor {

inline QString to_qt(std::string_view text) // of UTF-8
{
    return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size()));
}
QString game_text_to_qt(std::string_view game_text);
std::string to_game_text(const QString &text);

void set_item_number(QWidget *widget, int number); // by which dialog_items.h finds it

QLabel *new_label(const QString &text);        // never read as markup
QListWidget *new_short_list(int rows = 5);     // as high as these, until there is room to spare
int get_selected_row(const QListWidget *list); // the one lit, which need not be the current; -1: none
void on_row_opened(QListWidget *list, std::function<void(int row)> open); // by a double-click or Enter

// OK (1) and Cancel (2). Cancel closes the dialog; what OK does is the caller's.
QDialogButtonBox *new_dialog_buttons(QDialog *dialog);

void bring_into_view(QWidget *widget); // turns to the page that holds it, and scrolls there

// Scrolling through a long dialog must not change the values that pass under the pointer.
void ignore_wheel_without_focus(QWidget *widget);

int get_text_columns_width(const QWidget *widget, int columns);

struct wait_cursor {
    wait_cursor();
    ~wait_cursor();
};

} // namespace vask::editor
