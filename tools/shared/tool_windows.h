// What the small tools' windows have in common: their look, texts in the game's characters, and where files lie.
#pragma once

#include "cseries/codes.h"

#include <QMessageBox>
#include <QPixmap>
#include <string>
#include <string_view>

class QLineEdit;

namespace tools {

QPixmap draw_banner(QSize size, const QString &name, const QString &purpose);
QIcon draw_icon(QChar initial);

void show_message(QWidget *window, QMessageBox::Icon icon, const QString &caption, const QString &text); // plain text

QString show_game_text(std::string_view text); // up to its first zero, if it has one
std::string get_game_text(const QLineEdit *edit);

constexpr int tag_code_length = 4, longest_line = 32767;
QLineEdit *new_line_edit(const char *name, int longest = longest_line); // one for a code is narrow

std::string get_system_path(const QString &path);
QString show_system_path(const std::string &path);

QString make_tag_folder(vask::tag group); // from which the game loads what a map maker has put there

} // namespace tools
