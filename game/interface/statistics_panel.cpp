#include "interface/statistics_panel.h"

#include "hardware/screen.h"
#include "images/collections.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "images/interface_definition.h"

#include <algorithm>

namespace vask {

namespace {

constexpr tag status_bar_tags[number_of_screen_sizes] = {"isb6"_tag, "isb8"_tag, "isb1"_tag};
constexpr int16_t figure_sequence = 2, last_figure_view = 3;
constexpr int32_t title_gap = 10, number_width = 20, picture_gap = 10, figure_gap = 2;

struct panel_data : control_data {
    std::string title, subtitle;
    unit_picture ammunition, carried;
    unit_record record;
    int16_t frame = 0;
    rgb_color color = white_color;
    int16_t collection = load_collection(get_status_bar_tag());
};

// Draws from the left and from the right until both ends meet.
struct panel_painter {
    bitmap &destination;
    const panel_data &data;
    rectangle free; // between what is drawn

    void write(const std::string &text, const rectangle &area, int16_t style, point2d *pen = nullptr)
    {
        draw_text(
            destination, pen, area, nullptr, get_interface_font(system_font), style, data.color, text.c_str(), text_has_shadow);
    }

    void draw_title(const std::string &text, int16_t style)
    {
        if (text.empty())
            return;
        point2d pen = {0, 0};
        write(text, free, style, &pen);
        free.left = static_cast<int16_t>(free.left + pen.x + title_gap);
    }

    void draw_at_right(int16_t collection, int16_t sequence, int16_t view, int32_t frame, std::span<const rgb_color> hue_values)
    {
        rectangle area = free;
        draw_shape(destination, collection, sequence, view, static_cast<int16_t>(frame), area, nullptr, {hue_values}, 0,
            plain_transparency, shape_at_right | shape_returns_area);
        if (area != free)
            free.right = area.left;
    }

    void leave_gap(int32_t width) { free.right = static_cast<int16_t>(free.right - width); }

    void draw_picture(const unit_picture &picture, bool has_number)
    {
        if (picture.collection == NONE)
            return;
        if (has_number) {
            leave_gap(number_width);
            rectangle area = free;
            area.left = free.right;
            area.right = static_cast<int16_t>(free.right + number_width);
            write(std::to_string(picture.number), area, plain_text);
        }
        draw_at_right(picture.collection, picture.sequence, NONE, data.frame, picture.hue_values);
        leave_gap(picture_gap);
    }

    void draw_figures(int32_t count, int32_t view)
    {
        const bitmap *figure = get_sequence_bitmap(data.collection, figure_sequence, static_cast<int16_t>(view), 0);
        for (int32_t i = 0; figure && i < count && free.right - figure->width >= free.left; ++i) {
            draw_at_right(data.collection, figure_sequence, static_cast<int16_t>(view), data.frame + i, {});
            leave_gap(figure_gap);
        }
    }
};

void draw_panel(const control_event &event, const panel_data &data)
{
    const unit_record &record = data.record;
    panel_painter painter = {*event.destination, data, event.item->bounds};
    painter.draw_title(data.title, bold_text);
    painter.draw_title(data.subtitle, italic_text);
    painter.draw_picture(data.ammunition, true);
    painter.draw_picture(data.carried, data.carried.number != 0);
    if (record.allegiance == NONE)
        return;
    painter.draw_figures(record.battles, last_figure_view - record.allegiance);
    if (record.battles)
        painter.leave_gap(picture_gap);
    painter.draw_figures(record.experience, record.allegiance);
}

} // namespace

int32_t statistics_panel_handler(const control_event &event)
{
    if (event.message == control_create) {
        event.item->data = std::make_unique<panel_data>();
        return 0;
    }
    if (event.message != control_draw)
        return default_control_handler(event);
    if (const auto *data = dynamic_cast<const panel_data *>(event.item->data.get()))
        draw_panel(event, *data);
    return 0;
}

tag get_status_bar_tag() { return status_bar_tags[std::clamp<int16_t>(screen.size_index, 0, number_of_screen_sizes - 1)]; }

void statistics_panel_set_color(dialog *owner, uint16_t item, const rgb_color &color)
{
    change_control<panel_data>(owner, item, [&](panel_data &data) { data.color = color; });
}

void statistics_panel_set_title(dialog *owner, uint16_t item, const char *text)
{
    change_control<panel_data>(owner, item, [&](panel_data &data) { data.title = text; });
}

void statistics_panel_set_subtitle(dialog *owner, uint16_t item, const char *text)
{
    change_control<panel_data>(owner, item, [&](panel_data &data) { data.subtitle = text; });
}

void statistics_panel_set_counts(dialog *owner, uint16_t item, const unit_record &record)
{
    change_control<panel_data>(owner, item, [&](panel_data &data) { data.record = record; });
}

void statistics_panel_set_first_picture(dialog *owner, uint16_t item, const unit_picture &ammunition)
{
    change_control<panel_data>(owner, item, [&](panel_data &data) { data.ammunition = ammunition; });
}

void statistics_panel_set_second_picture(dialog *owner, uint16_t item, const unit_picture &carried)
{
    change_control<panel_data>(owner, item, [&](panel_data &data) { data.carried = carried; });
}

void statistics_panel_set_frame(dialog *owner, uint16_t item, int16_t frame)
{
    if (auto *data = get_control_data<panel_data>(owner, item))
        data->frame = frame;
}

} // namespace vask
