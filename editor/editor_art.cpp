#include "editor/editor_art.h"

#include "editor/prompts.h"

#include <QPainter>
#include <QPainterPath>

namespace vask::editor {

namespace {

// Middle tones, which stand out on a light background and on a dark one.
constexpr QColor amber(0xE8, 0xA9, 0x35), green(0x5C, 0xB8, 0x5C), steel(0x86, 0x9D, 0xB8), grey(0xA4, 0xA4, 0xA4);
constexpr QColor night(0x1C, 0x24, 0x33);

void use_color(QPainter &painter, const QColor &color)
{
    painter.setPen(QPen(color.darker(170), 0.9, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(color);
}

// All of these fill 16 x 16.
void draw_tag(QPainter &painter, const QColor &color)
{
    QPainterPath label;
    label.addPolygon(QPolygonF({{1.5, 1.5}, {7.5, 1.5}, {14.5, 8.5}, {8.5, 14.5}, {1.5, 7.5}}));
    label.closeSubpath();
    label.addEllipse(QPointF(5, 5), 1.3, 1.3);
    use_color(painter, color);
    painter.drawPath(label);
}

void draw_padlock(QPainter &painter)
{
    painter.setPen(QPen(amber.darker(140), 1.3));
    painter.drawArc(QRectF(10.2, 7, 3.8, 7), 0, 180 * 16);
    use_color(painter, amber);
    painter.drawRoundedRect(QRectF(9, 10.5, 6.2, 4.8), 0.8, 0.8);
}

void draw_folder(QPainter &painter, const QColor &color, bool is_open)
{
    use_color(painter, color.darker(115));
    painter.drawPolygon(QPolygonF({{1, 2.5}, {5.5, 2.5}, {7, 4}, {14, 4}, {14, 13.5}, {1, 13.5}}));
    use_color(painter, color.lighter(112));
    const double lean = is_open ? 1.6 : 0, top = is_open ? 7.5 : 5.5;
    painter.drawPolygon(QPolygonF({{1 + 1.5 * lean, top}, {14 + lean, top}, {14, 13.5}, {1, 13.5}}));
}

template <class drawing> QIcon make_icon(drawing draw)
{
    QIcon icon;
    for (const int size : {16, 24, 32, 64}) {
        QPixmap picture(size, size);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.scale(size / 16.0, size / 16.0);
        draw(painter);
        painter.end();
        icon.addPixmap(picture);
    }
    return icon;
}

} // namespace

QIcon draw_tree_icon(tree_image image)
{
    return make_icon([image](QPainter &painter) {
        if (image >= closed_group_image)
            return draw_folder(painter, image < closed_group_without_editor_image ? amber : grey,
                image == open_group_image || image == open_group_without_editor_image);
        draw_tag(painter, image == local_tag_image ? green : steel);
        if (image == installed_tag_image)
            draw_padlock(painter);
    });
}

QIcon get_program_icon()
{
    return make_icon([](QPainter &painter) { draw_tag(painter, amber); });
}

QPixmap draw_splash(double pixel_ratio)
{
    constexpr QSize size(400, 180);
    QPixmap picture(size * pixel_ratio);
    picture.setDevicePixelRatio(pixel_ratio);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    QLinearGradient sky(0, 0, 0, size.height());
    sky.setStops({{0, night}, {1, night.lighter(190)}});
    painter.fillRect(QRect({}, size), sky);

    const auto write = [&](int y, int height, const QColor &color, const char *text) {
        QFont font;
        font.setPixelSize(height);
        painter.setFont(font);
        painter.setPen(color);
        painter.drawText(184, y, text);
    };
    write(96, 60, Qt::white, program_name);
    write(126, 15, amber, "The tag editor of Vask II");

    painter.translate(30, 30);
    painter.scale(6, 6);
    for (const QColor &color : {steel, green, amber}) {
        draw_tag(painter, color);
        painter.translate(2.4, 2);
    }
    return picture;
}

} // namespace vask::editor
