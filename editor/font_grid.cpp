#include "editor/font_grid.h"

#include "editor/widgets.h"

#include <QKeyEvent>
#include <QPainter>
#include <QWidget>
#include <cmath>

namespace vask::editor {

namespace {

constexpr double largest_scale = 4;
constexpr int magnified_width = 100;

struct glyph {
    QImage image; // null when it has no pixels
    int origin_x, origin_y;
};

} // namespace

font_grid_layout lay_out_font_grid(int32_t width, int32_t height, int32_t cell_width, int32_t cell_height, int32_t count)
{
    if (width <= 0 || height <= 0 || cell_width <= 0 || cell_height <= 0 || count <= 0)
        return {};
    double scale = std::sqrt(1.0 * width * height / count / cell_width / cell_height);
    if (scale > 1)
        scale = std::min(std::trunc(scale), largest_scale);
    for (;; scale *= 0.99) {
        font_grid_layout it = {scale, static_cast<int32_t>(cell_width * scale), static_cast<int32_t>(cell_height * scale)};
        if (it.cell_width == 0 || it.cell_height == 0)
            return {};
        it.columns = width / it.cell_width;
        it.rows = height / it.cell_height;
        if (it.columns * it.rows >= count)
            return it;
    }
}

struct CFontCharGrid::grid : QWidget {
    explicit grid(control &its_owner) : owner(its_owner) { setFocusPolicy(Qt::StrongFocus); }

    control &owner;
    std::vector<glyph> glyphs;
    QSize cell;
    int ascent = 0;
    int32_t selection = NONE;
    bool is_magnified = false;

    QSize sizeHint() const override { return QSize(5, 3) * get_text_columns_width(this, 15); }

    int32_t count_glyphs() const { return static_cast<int32_t>(glyphs.size()); }

    // One pixel is left for the last border.
    font_grid_layout get_layout() const
    {
        return lay_out_font_grid(width() - 1, height() - 1, cell.width(), cell.height(), count_glyphs());
    }

    QRect get_cell(const font_grid_layout &it, int32_t index) const
    {
        const QPoint corner((width() - 1 - it.columns * it.cell_width) / 2, (height() - 1 - it.rows * it.cell_height) / 2);
        return {corner + QPoint(index % it.columns * it.cell_width, index / it.columns * it.cell_height),
            QSize(it.cell_width, it.cell_height)};
    }

    int32_t find_glyph(QPoint point) const
    {
        const font_grid_layout it = get_layout();
        for (int32_t index = 0; it.scale > 0 && index < count_glyphs(); ++index)
            if (get_cell(it, index).contains(point))
                return index;
        return NONE;
    }

    void draw_cell(QPainter &painter, const QRect &area, const glyph &it, double scale) const
    {
        painter.fillRect(area, Qt::white);
        const QSize size = it.image.size() * scale;
        const int x = area.left() - static_cast<int>(scale * it.origin_x - (area.width() - size.width()) / 2.0) + 1;
        const int y = area.top() + static_cast<int>(scale * (ascent - it.origin_y)) + 1;
        painter.setClipRect(area);
        painter.drawImage(QRect({x, y}, size), it.image);
        painter.setClipping(false);
        painter.drawRect(area);
    }

    void draw_magnified(QPainter &painter, const QRect &selected) const
    {
        const int scale = std::max(magnified_width / cell.width(), 1);
        QRect area({}, cell * scale);
        area.moveCenter(selected.center());
        area.moveTo(std::max(std::min(area.left(), width() - 1 - area.width()), 0),
            std::max(std::min(area.top(), height() - 1 - area.height()), 0));
        draw_cell(painter, area, glyphs[selection], scale);
    }

    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setPen(Qt::black);
        const font_grid_layout it = get_layout();
        if (it.scale == 0)
            return;
        for (int32_t index = 0; index < count_glyphs(); ++index)
            draw_cell(painter, get_cell(it, index), glyphs[index], it.scale);
        if (selection == NONE)
            return;
        painter.drawRect(get_cell(it, selection).adjusted(1, 1, -1, -1));
        if (is_magnified)
            draw_magnified(painter, get_cell(it, selection));
    }

    void select(int32_t index)
    {
        update();
        if (index < 0 || index >= count_glyphs() || index == selection)
            return;
        selection = index;
        owner.report_change();
    }

    void mousePressEvent(QMouseEvent *event) override
    {
        is_magnified = event->button() == Qt::LeftButton && find_glyph(event->pos()) != NONE;
        mouseMoveEvent(event);
    }
    void mouseMoveEvent(QMouseEvent *event) override
    {
        if (is_magnified)
            select(find_glyph(event->pos()));
    }
    void mouseReleaseEvent(QMouseEvent *) override
    {
        is_magnified = false;
        update();
    }
    void keyPressEvent(QKeyEvent *event) override
    {
        const int32_t columns = get_layout().columns;
        const std::pair<int, int32_t> steps[] = {
            {Qt::Key_Left, -1}, {Qt::Key_Right, 1}, {Qt::Key_Up, -columns}, {Qt::Key_Down, columns}};
        for (const auto &[key, step] : steps)
            if (event->key() == key)
                return select(selection == NONE ? 0 : selection + step);
        QWidget::keyPressEvent(event);
    }
};

QWidget *CFontCharGrid::make_widget()
{
    widget = new grid(*this);
    widget->setAccessibleName("Characters");
    return widget;
}

void CFontCharGrid::SetFont(const font_definition &font, std::span<const font_character> characters)
{
    widget->glyphs.clear();
    int widest = 0;
    for (const font_character &it : characters) {
        const QImage image(it.pixels, it.width, it.height, it.width, QImage::Format_Grayscale8);
        widget->glyphs.push_back({image.copy(), it.origin_x, it.origin_y});
        widest = std::max<int>(widest, it.width);
    }
    widget->cell = {widest + 1, font.ascent + font.descent + 1};
    widget->ascent = font.ascent;
    widget->selection = NONE;
    widget->update();
}

int32_t CFontCharGrid::GetSelection() const { return widget->selection; }

} // namespace vask::editor
