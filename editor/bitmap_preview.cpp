#include "editor/bitmap_preview.h"

#include "editor/widgets.h"

#include <QPainter>
#include <QWidget>

namespace vask::editor {

struct CBitmapPreview::picture : QWidget {
    QImage image;

    QSize sizeHint() const override { return QSize(1, 1) * get_text_columns_width(this, 30); }
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), palette().button());
        if (image.isNull())
            return;
        const QSize fitted = image.size().scaled(size(), Qt::KeepAspectRatio);
        painter.drawImage(QRect({(width() - fitted.width()) / 2, (height() - fitted.height()) / 2}, fitted), image);
    }
};

uint32_t blend_with_tint(const rgb_color &color, const rgb_color &tint, int32_t amount)
{
    amount = std::clamp(amount, 0, 256);
    const int32_t brightness = (2 * color.red + 3 * color.green + color.blue) / 5, tint_share = brightness * amount >> 16;
    const auto blend = [&](int32_t own, int32_t tinting) {
        return static_cast<uint32_t>(std::min((own * (256 - amount) + tinting * tint_share) >> 16, 255));
    };
    return blend(color.red, tint.red) << 16 | blend(color.green, tint.green) << 8 | blend(color.blue, tint.blue);
}

QWidget *CBitmapPreview::make_widget()
{
    widget = new picture;
    widget->setAccessibleName("Preview");
    return widget;
}

void CBitmapPreview::SetImage(
    point2d size, std::span<const uint8_t> pixels, const color_table &colors, const rgb_color &tint, int16_t tint_amount)
{
    widget->image = {};
    widget->update();
    if (size.x <= 0 || size.y <= 0 || std::ssize(pixels) < size.x * size.y)
        return;
    QList<QRgb> shown = {qRgba(0, 0, 0, 0)};
    for (int32_t index = 1; index < maximum_colors; ++index)
        shown << (qRgb(0, 0, 0) | blend_with_tint(colors.colors[index], tint, tint_amount));
    QImage indexed(pixels.data(), size.x, size.y, size.x, QImage::Format_Indexed8);
    indexed.setColorTable(shown);
    widget->image = indexed.convertToFormat(QImage::Format_ARGB32_Premultiplied);
}

} // namespace vask::editor
