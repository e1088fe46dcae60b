#include "editor/puzzle/puzzle_pictures.h"

#include <QPainterPath>

namespace vask::puzzle {

namespace {

constexpr QRgb ink = 0x2A2622, white = 0xFFFFFF, green = 0x3F9B3A, dark_green = 0x1F6B3C, wood = 0x93602F, red = 0xD8382E,
               gold = 0xF6C22B, orange = 0xEE8422, blue = 0x2F6FD0, water = 0x58A8E8, violet = 0x8A4CC0, steel = 0xD5DCE4,
               stone = 0x9A9690, slate = 0x69768A;

using points = QList<QPointF>;

// Outlined shapes in a square of 50.
struct sketch {
    QPainter &painter;

    sketch &fill(const QPainterPath &path, QRgb color)
    {
        painter.setPen(QPen(QColor(ink), 1.4, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.setBrush(QColor(color));
        painter.drawPath(path);
        return *this;
    }
    sketch &polygon(QRgb color, const points &corners)
    {
        QPainterPath path;
        path.addPolygon(corners);
        path.closeSubpath();
        return fill(path, color);
    }
    sketch &box(QRgb color, const QRectF &area, qreal rounding = 0)
    {
        QPainterPath path;
        path.addRoundedRect(area, rounding, rounding);
        return fill(path, color);
    }
    sketch &stroke(QRgb color, qreal width, const QPainterPath &path)
    {
        painter.strokePath(path, QPen(QColor(color), width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        return *this;
    }
    sketch &line(QRgb color, qreal width, const points &corners)
    {
        QPainterPath path;
        path.addPolygon(corners);
        return stroke(color, width, path);
    }
    // Draws a part so many times round the middle.
    sketch &around(int count, auto draw)
    {
        for (int index = 0; index < count; ++index) {
            draw();
            painter.translate(25, 25);
            painter.rotate(360.0 / count);
            painter.translate(-25, -25);
        }
        return *this;
    }
};

// A start, then a control point and an end for each bend.
QPainterPath curve(const points &corners)
{
    QPainterPath path(corners[0]);
    for (qsizetype index = 1; index + 1 < corners.size(); index += 2)
        path.quadTo(corners[index], corners[index + 1]);
    return path;
}

QPainterPath disc(qreal x, qreal y, qreal radius)
{
    QPainterPath path;
    path.addEllipse({x, y}, radius, radius);
    return path;
}

// Joining paths cuts curves into straight pieces; enlarged, those are too small to be seen.
QPainterPath join(std::initializer_list<QPainterPath> parts, const QPainterPath &hole = {})
{
    const QTransform enlarge = QTransform::fromScale(20, 20);
    QPainterPath whole;
    for (const QPainterPath &part : parts)
        whole |= enlarge.map(part);
    return enlarge.inverted().map(whole - enlarge.map(hole));
}

QPainterPath cloud(qreal y)
{
    return join({disc(13, y + 4, 8), disc(24, y - 3, 11), disc(36, y + 3, 9), disc(24, y + 5, 7.5)});
}

// The pips are bits of a square of three by three.
void draw_die(sketch &it, QRgb color, unsigned pips)
{
    it.box(white, {5, 5, 40, 40}, 7);
    for (int pip = 0; pip < 9; ++pip)
        if (pips >> pip & 1)
            it.painter.fillPath(disc(14.5 + pip % 3 * 10.5, 14.5 + pip / 3 * 10.5, pips == 0020 ? 7 : 4.4), QColor(color));
}

void draw_oak(sketch &it)
{
    it.polygon(wood, {{22, 28}, {28, 28}, {30, 46}, {20, 46}});
    it.fill(join({disc(14, 24, 9), disc(36, 24, 9), disc(19, 14, 9), disc(31, 14, 9), disc(25, 25, 9)}), green);
}

void draw_pine(sketch &it)
{
    it.box(wood, {22, 39, 6, 8});
    it.polygon(dark_green,
        {{25, 3}, {34, 17}, {30, 17}, {39, 29}, {34, 29}, {43, 41}, {7, 41}, {16, 29}, {11, 29}, {20, 17}, {16, 17}});
}

void draw_palm(sketch &it)
{
    it.stroke(wood, 5, curve({{19, 45}, {19, 28}, {25, 17}}));
    for (const qreal way : {-1, 1}) {
        it.fill(curve({{25, 16}, {25 + 17 * way, 9}, {25 + 20 * way, 30}, {25 + 12 * way, 19}, {25, 16}}), green);
        it.fill(curve({{25, 16}, {25 + 5 * way, 0}, {25 + 20 * way, 9}, {25 + 9 * way, 10}, {25, 16}}), green);
    }
}

void draw_tulip(sketch &it)
{
    it.line(dark_green, 3, {{25, 24}, {25, 46}});
    it.fill(curve({{25, 45}, {27, 32}, {40, 30}, {38, 43}, {25, 45}}), green);
    it.fill(curve({{14, 5}, {10, 27}, {25, 27}, {40, 27}, {36, 5}, {32, 8}, {30, 12}, {28, 6}, {25, 4}, {22, 6}, {20, 12},
                {18, 8}, {14, 5}}),
        red);
}

void draw_cactus(sketch &it)
{
    for (const auto &[color, edge] : {std::pair(ink, 2.8), std::pair(QRgb{0x8DBB3C}, 0.0)}) {
        it.line(color, 9 + edge, {{25, 9}, {25, 42}});
        it.line(color, 6 + edge, {{11, 18}, {11, 30}, {25, 31}}).line(color, 6 + edge, {{39, 12}, {39, 23}, {25, 24}});
    }
    it.box(gold, {12, 42, 26, 5}, 2);
}

void draw_leaf(sketch &it)
{
    it.fill(curve({{11, 39}, {4, 7}, {44, 6}, {43, 46}, {11, 39}}), orange).line(ink, 1.8, {{5, 45}, {36, 14}});
    it.line(ink, 1.2, {{18, 21}, {19, 31}, {29, 32}}).line(ink, 1.2, {{26, 15}, {27, 23}, {35, 24}});
}

void draw_ring(sketch &it) { it.fill(join({disc(25, 25, 19)}, disc(25, 25, 10)), orange); }
void draw_square(sketch &it) { it.box(blue, {8, 8, 34, 34}); }

void draw_star(sketch &it)
{
    it.polygon(
        gold, {{25, 4}, {30.5, 19}, {46, 19.5}, {34, 29}, {38, 45}, {25, 36}, {12, 45}, {16, 29}, {4, 19.5}, {19.5, 19}});
}

void draw_cross(sketch &it)
{
    it.polygon(green,
        {{19, 6}, {31, 6}, {31, 19}, {44, 19}, {44, 31}, {31, 31}, {31, 44}, {19, 44}, {19, 31}, {6, 31}, {6, 19}, {19, 19}});
}

void draw_heart(sketch &it)
{
    it.fill(curve({{25, 45}, {4, 28}, {5, 18}, {6, 8}, {15, 8}, {22, 8}, {25, 15}, {28, 8}, {35, 8}, {44, 8}, {45, 18},
                {46, 28}, {25, 45}}),
        red);
}

void draw_wedge(sketch &it) { it.polygon(violet, {{25, 6}, {45, 42}, {5, 42}}); }

void draw_sword(sketch &it)
{
    it.polygon(steel, {{45, 5}, {43, 13}, {20, 35}, {15, 30}, {37, 7}}).line(wood, 4.5, {{16, 34}, {8, 42}});
    it.polygon(gold, {{11, 23}, {27, 39}, {24, 42}, {8, 26}}).fill(disc(7, 43, 3), gold);
}

void draw_axe(sketch &it)
{
    it.box(wood, {14, 4, 5, 42}, 2);
    it.fill(curve({{11, 10}, {28, 13}, {35, 4}, {49, 17}, {35, 32}, {28, 19}, {11, 20}, {11, 15}, {11, 10}}), steel);
}

void draw_bow(sketch &it)
{
    it.line(ink, 1.2, {{19, 5}, {9, 25}, {19, 45}}).stroke(wood, 4.5, curve({{19, 5}, {48, 25}, {19, 45}}));
    it.line(ink, 2, {{8, 25}, {41, 25}}).polygon(steel, {{47, 25}, {39, 21}, {39, 29}});
}

void draw_spear(sketch &it)
{
    it.line(wood, 3.5, {{45, 45}, {17, 17}}).polygon(red, {{20, 20}, {40, 17}, {29, 29}});
    it.polygon(steel, {{4, 4}, {19, 10}, {20, 20}, {10, 19}});
}

void draw_shield(sketch &it)
{
    it.fill(curve({{8, 7}, {25, 3}, {42, 7}, {45, 36}, {25, 47}, {5, 36}, {8, 7}}), blue);
    it.polygon(white, {{12, 25}, {25, 14}, {38, 25}, {35, 32}, {25, 23}, {15, 32}});
}

void draw_helmet(sketch &it)
{
    it.fill(curve({{8, 44}, {5, 7}, {25, 6}, {45, 7}, {42, 44}, {25, 47}, {8, 44}}), stone);
    it.polygon(ink, {{13, 23}, {37, 23}, {37, 28}, {28, 29}, {28, 45}, {22, 45}, {22, 29}, {13, 28}});
    it.box(gold, {23, 3, 4, 17}, 2);
}

void draw_tower(sketch &it)
{
    it.polygon(stone,
        {{14, 46}, {17, 17}, {12, 13}, {12, 4}, {18, 4}, {18, 9}, {22, 9}, {22, 4}, {28, 4}, {28, 9}, {32, 9}, {32, 4}, {38, 4},
            {38, 13}, {33, 17}, {36, 46}});
    it.box(ink, {23.5, 19, 3, 7}, 1.5).box(wood, {21, 35, 8, 11}, 1);
}

void draw_tent(sketch &it)
{
    it.polygon(blue, {{25, 3}, {36, 6}, {25, 10}, {25, 14}}).polygon(orange, {{25, 13}, {47, 44}, {3, 44}});
    it.polygon(ink, {{25, 24}, {32, 44}, {18, 44}});
}

void draw_bridge(sketch &it)
{
    it.box(water, {4, 36, 42, 8}, 2);
    it.fill(join({curve({{3, 40}, {3, 30}, {3, 22}, {25, 2}, {47, 22}, {47, 30}, {47, 40}})}, disc(25, 37, 14)), 0xB5654A);
}

void draw_gate(sketch &it)
{
    it.fill(
        curve({{8, 46}, {8, 30}, {8, 22}, {9, 5}, {25, 4}, {41, 5}, {42, 22}, {42, 30}, {42, 46}, {25, 46}, {8, 46}}), wood);
    it.line(ink, 2, {{25, 4}, {25, 46}}).line(ink, 2.5, {{9, 19}, {41, 19}}).line(ink, 2.5, {{9, 38}, {41, 38}});
    it.fill(disc(20, 29, 2.5), gold).fill(disc(30, 29, 2.5), gold);
}

void draw_well(sketch &it)
{
    it.box(wood, {12, 14, 3, 20}).box(wood, {35, 14, 3, 20}).line(ink, 1.4, {{25, 14}, {25, 24}}).box(water, {22, 22, 6, 6});
    it.polygon(red, {{15, 4}, {35, 4}, {44, 15}, {6, 15}}).box(stone, {9, 33, 32, 13}, 2);
}

void draw_boat(sketch &it)
{
    it.polygon(white, {{27, 3}, {43, 31}, {27, 31}}).polygon(gold, {{23, 10}, {23, 31}, {10, 31}});
    it.polygon(wood, {{4, 35}, {46, 35}, {38, 45}, {12, 45}});
}

void draw_sun(sketch &it)
{
    it.around(8, [&] { it.polygon(orange, {{25, 3}, {29.5, 14}, {20.5, 14}}); }).fill(disc(25, 25, 12), gold);
}

void draw_moon(sketch &it) { it.fill(join({disc(26, 25, 19)}, disc(37, 20, 16)), 0xFFF0B0); }
void draw_cloud(sketch &it) { it.fill(cloud(25), white); }

void draw_rain(sketch &it)
{
    for (const qreal x : {15, 26, 37})
        it.line(0x123F9A, 3.5, {{x, 35}, {x - 4, 45}});
    it.fill(cloud(18), slate);
}

void draw_snow(sketch &it)
{
    for (const auto &[color, width] : {std::pair(ink, 4.8), std::pair(white, 2.6)})
        it.around(6, [&, color = color, width = width] {
            it.line(color, width, {{25, 25}, {25, 5}}).line(color, width, {{20, 8}, {25, 13}, {30, 8}});
        });
}

void draw_bolt(sketch &it) { it.polygon(gold, {{22, 3}, {37, 3}, {28, 19}, {39, 19}, {15, 47}, {22, 27}, {12, 27}}); }

template <QRgb color, unsigned pips> void die(sketch &it) { draw_die(it, color, pips); }

// clang-format off
constexpr void (*item_drawings[cell_count])(sketch &) = {
    draw_oak,       draw_pine,       draw_palm,            draw_tulip,        draw_cactus,     draw_leaf,
    die<red, 0020>, die<blue, 0104>, die<dark_green, 0421>, die<violet, 0505>, die<wood, 0525>, die<ink, 0555>,
    draw_ring,      draw_square,     draw_star,            draw_cross,        draw_heart,      draw_wedge,
    draw_sword,     draw_axe,        draw_bow,             draw_spear,        draw_shield,     draw_helmet,
    draw_tower,     draw_tent,       draw_bridge,          draw_gate,         draw_well,       draw_boat,
    draw_sun,       draw_moon,       draw_cloud,           draw_rain,         draw_snow,       draw_bolt,
};
// clang-format on

constexpr struct {
    QRgb frame, background;
} row_colors[side] = {{0x00FF00, 0xE2F3CF}, {0x000000, 0xC9C3DE}, {0x000000, 0xFFF6D8}, {0xFF0000, 0xF8D9CF},
    {0x000000, 0xD3EDE8}, {0xFFFFFF, 0x8FC0EE}};

void draw_arrow(QPainter &painter, QPoint corner)
{
    const QPolygon arrow({{15, 0}, {4, 5}, {15, 11}, {15, 7}, {137, 7}, {137, 11}, {148, 5}, {137, 0}, {137, 4}, {15, 4}});
    painter.setPen(Qt::black);
    painter.setBrush(QColor(128, 128, 128));
    painter.drawPolygon(QPolygonF(arrow.translated(corner)).translated(0.5, 0.5));
}

void draw_dots(QPainter &painter, QPoint corner)
{
    painter.fillRect(QRect(corner, QSize(big_picture, big_picture)), QColor(192, 192, 0));
    painter.setPen(QColor(0, 0, 192));
    painter.setBrush(QColor(0, 192, 192));
    for (int dot = 0; dot < 3; ++dot)
        painter.drawEllipse(corner.x() + 2 + 16 * dot, corner.y() + 18, 14, 14);
}

} // namespace

QPixmap make_picture(QSize size, qreal pixel_ratio)
{
    QPixmap picture(size * pixel_ratio);
    picture.setDevicePixelRatio(pixel_ratio);
    picture.fill(Qt::transparent);
    return picture;
}

QFont get_board_font()
{
    QFont font;
    font.setPixelSize(11);
    return font;
}

QColor get_row_color(int row) { return row_colors[row].frame; }

void draw_frame(QPainter &painter, const QRect &area, const QColor &color)
{
    painter.setPen(QPen(color, 1, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(QRectF(area).adjusted(0.5, 0.5, -0.5, -0.5));
}

void draw_item(QPainter &painter, int item, QPoint corner, int size)
{
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillRect(QRect(corner, QSize(size, size)), QColor(row_colors[get_row(item)].background));
    painter.save();
    painter.translate(corner);
    painter.scale(qreal(size) / big_picture, qreal(size) / big_picture);
    sketch it{painter};
    item_drawings[item](it);
    painter.restore();
}

void draw_big_item(QPainter &painter, int item, QPoint corner)
{
    draw_item(painter, item, corner, big_picture);
    draw_frame(painter, {corner, QSize(big_picture, big_picture)}, get_row_color(get_row(item)));
}

void draw_not_sign(QPainter &painter, QPoint corner)
{
    painter.setPen(QPen(QColor(192, 0, 0), 3, Qt::SolidLine, Qt::FlatCap));
    painter.setBrush(Qt::NoBrush);
    painter.drawEllipse(corner.x() + 1, corner.y() + 1, big_picture - 2, big_picture - 2);
    painter.drawLine(QLineF(42.675, 7.325, 7.325, 42.675).translated(corner));
}

void draw_tile(QPainter &painter, const QPalette &palette, const puzzle_clue &clue, bool horizontal, QPoint corner)
{
    constexpr int nothing = -1, dots = -2;
    std::array<int, 3> places = {clue.a, clue.b, names_three(clue) ? clue.c : clue.a};
    if (clue.kind == clue_empty)
        places = {nothing, nothing, nothing};
    else if (clue.kind == clue_left_of)
        places = {clue.a, dots, clue.b};
    else if (clue.kind == clue_unmentioned)
        places = {clue.a, nothing};

    const QPoint step = horizontal ? QPoint(51, 0) : QPoint(0, 53);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillRect(QRect(corner, get_tile_size(horizontal)), palette.dark());
    for (int index = 0; index < (horizontal ? 3 : 2); ++index) {
        const QPoint place = corner + step * index;
        if (places[index] == nothing)
            draw_frame(painter, {place, QSize(big_picture, big_picture)}, Qt::black);
        else if (places[index] == dots)
            draw_dots(painter, place);
        else
            draw_big_item(painter, places[index], place);
    }
    if (clue.kind == clue_not_between || clue.kind == clue_not_next_to)
        draw_not_sign(painter, corner + step);
    if (clue.kind == clue_not_above)
        draw_not_sign(painter, corner + QPoint(0, 26));
    if (names_three(clue))
        draw_arrow(painter, corner);
}

} // namespace vask::puzzle
