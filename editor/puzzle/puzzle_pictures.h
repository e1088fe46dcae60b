// The puzzle's items and the tiles that show its clues.
#pragma once

#include "editor/puzzle/puzzle_rules.h"

#include <QFont>
#include <QPainter>
#include <QPalette>
#include <QPixmap>

namespace vask::puzzle {

constexpr int big_picture = 50, small_picture = 25;
constexpr QSize horizontal_tile(152, 50), vertical_tile(50, 103);
constexpr QSize get_tile_size(bool horizontal) { return horizontal ? horizontal_tile : vertical_tile; }

QPixmap make_picture(QSize size, qreal pixel_ratio); // clear
QFont get_board_font();
QColor get_row_color(int row);

void draw_frame(QPainter &painter, const QRect &area, const QColor &color); // its outermost pixels
void draw_item(QPainter &painter, int item, QPoint corner, int size);       // without its frame
void draw_big_item(QPainter &painter, int item, QPoint corner);
void draw_not_sign(QPainter &painter, QPoint corner);
void draw_tile(QPainter &painter, const QPalette &palette, const puzzle_clue &clue, bool horizontal, QPoint corner);

} // namespace vask::puzzle
