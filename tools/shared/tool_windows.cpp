#include "tools/shared/tool_windows.h"

#include "cseries/unicode.h"
#include "platform/files.h"
#include "tag_files/tag_groups.h"

#include <QFile>
#include <QGuiApplication>
#include <QLineEdit>
#include <QPainter>
#include <cmath>

namespace tools {

namespace {

// Ridges before an evening sky.
void draw_landscape(QPainter &painter, QSizeF size)
{
    QLinearGradient sky(0, 0, 0, size.height());
    sky.setStops({{0, QColor(0x24365A)}, {0.55, QColor(0x8A6A78)}, {0.8, QColor(0xF0B070)}});
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillRect(QRectF({}, size), sky);
    painter.setPen(Qt::NoPen);
    const QRgb ridges[] = {0x5C5870, 0x36464E, 0x1C2C28};
    for (int ridge = 0; ridge < 3; ++ridge) {
        QList<QPointF> outline = {{size.width(), size.height()}, {0, size.height()}};
        for (qreal x = 0; x < size.width() + 2; x += 2) {
            const qreal along = x / size.height() * 2 + ridge * 2.1;
            outline << QPointF(
                x, size.height() * (0.72 + 0.09 * ridge + 0.05 * std::sin(along) + 0.02 * std::sin(along * 2.7)));
        }
        painter.setBrush(QColor(ridges[ridge]));
        painter.drawPolygon(outline);
    }
}

void draw_words(QPainter &painter, const QRectF &area, int pixel_size, bool is_bold, const QString &text)
{
    QFont font;
    font.setPixelSize(pixel_size);
    font.setBold(is_bold);
    painter.setFont(font);
    painter.setPen(QColor(0xFFF4DC));
    painter.drawText(area, Qt::AlignCenter, text);
}

} // namespace

QPixmap draw_banner(QSize size, const QString &name, const QString &purpose)
{
    QPixmap picture(size * qApp->devicePixelRatio());
    picture.setDevicePixelRatio(qApp->devicePixelRatio());
    QPainter painter(&picture);
    draw_landscape(painter, size);
    draw_words(painter, QRectF(0, size.height() * 0.08, size.width(), size.height() * 0.4), size.height() * 3 / 10, true, name);
    draw_words(painter, QRectF(0, size.height() * 0.46, size.width(), size.height() * 0.2), 13, false, purpose);
    painter.end();
    return picture;
}

QIcon draw_icon(QChar initial)
{
    QPixmap picture(128, 128);
    QPainter painter(&picture);
    draw_landscape(painter, picture.size());
    draw_words(painter, QRectF(0, 0, 128, 110), 96, true, initial);
    painter.end();
    return picture;
}

void show_message(QWidget *window, QMessageBox::Icon icon, const QString &caption, const QString &text)
{
    QMessageBox box(icon, caption, text, QMessageBox::Ok, window);
    box.setTextFormat(Qt::PlainText);
    box.exec();
}

QString show_game_text(std::string_view text)
{
    return QString::fromStdString(vask::get_shown_text(text.substr(0, text.find('\0'))));
}

std::string get_game_text(const QLineEdit *edit)
{
    return vask::get_game_characters(edit->text().normalized(QString::NormalizationForm_C).toStdU32String());
}

QLineEdit *new_line_edit(const char *name, int longest)
{
    auto *edit = new QLineEdit;
    edit->setObjectName(name);
    edit->setMaxLength(longest);
    if (longest == tag_code_length)
        edit->setMaximumWidth(edit->fontMetrics().horizontalAdvance('W') * (longest + 2));
    return edit;
}

std::string get_system_path(const QString &path) { return QFile::encodeName(path).toStdString(); }
QString show_system_path(const std::string &path) { return QFile::decodeName(path.c_str()); }

QString make_tag_folder(vask::tag group)
{
    const std::string folder = vask::get_group_folder_specification(group);
    if (folder.empty())
        return show_system_path(platform::get_game_folder());
    for (const std::string &part : {folder.substr(0, folder.find('\\')), folder})
        platform::create_folder(part.c_str());
    return show_system_path(platform::get_system_path(folder.c_str()));
}

} // namespace tools
