#include "interface/statistics_panel.h"

#include "cseries/text.h"
#include "hardware/screen.h"
#include "images/collections.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "images/interface_definition.h"

#include <algorithm>
#include <iterator>
#include <string>

namespace vask {

namespace {

constexpr int16_t figure_sequence = 2; // light and dark ones, each for experience and for battles
constexpr int32_t last_figure_view = 3;
constexpr int32_t number_width = 20, gap = 10, figure_gap = 2;

struct statistics_panel_data : control_data {
    std::string title, subtitle;
    unit_record record;
    unit_picture first, second;
    uint16_t frame = 0;
    int16_t collection = NONE;
    rgb_color color = white_color;
};

// Draws from the item's right edge to the left, up to the texts.
struct panel_painter {
    bitmap &destination;
    const rectangle &bounds;
    const statistics_panel_data &data;
    int32_t text_end = 0, right = 0;

    void write(const char *text, point2d *pen, const rectangle &r, int16_t style)
    {
        draw_text(destination, pen, r, &bounds, get_interface_font(system_font), style, data.color, text, text_has_shadow);
    }

    void draw_texts()
    {
        point2d pen = {0, 0};
        if (!data.title.empty()) {
            write(data.title.c_str(), &pen, bounds, bold_text);
            pen.x = static_cast<int16_t>(pen.x + gap);
        }
        if (!data.subtitle.empty())
            write(data.subtitle.c_str(), &pen, bounds, italic_text);
        text_end = bounds.left + pen.x;
    }

    int32_t draw_image(int16_t collection, int16_t sequence, int32_t view, int32_t frame, std::span<const rgb_color> hue_values) // its width
    {
        const bitmap *image = get_sequence_bitmap(collection, sequence, view, frame);
        if (!image)
            return 0;
        draw_bitmap(destination, {static_cast<int16_t>(right - image->width), bounds.top}, *image, &bounds,
            get_collection_color_lookup(collection, hue_values, destination.bits_per_pixel == 16));
        return image->width;
    }

    void draw_picture(const unit_picture &picture, bool has_number)
    {
        if (picture.collection == NONE)
            return;
        if (has_number) {
            right -= number_width;
            rectangle place = bounds;
            place.left = static_cast<int16_t>(right);
            write(std::to_string(picture.number).c_str(), nullptr, place, plain_text);
        }
        right -= draw_image(picture.collection, picture.sequence, NONE, data.frame, picture.hue_values) + gap;
    }

    bool draw_figures(int32_t count, int32_t view)
    {
        for (int32_t figure = 0; figure < count; ++figure) {
            const bitmap *image = get_sequence_bitmap(data.collection, figure_sequence, view, data.frame + figure);
            if (!image || right - image->width < text_end + gap)
                return figure;
            right -= draw_image(data.collection, figure_sequence, view, data.frame + figure, {}) + figure_gap;
        }
        return count;
    }

    void draw()
    {
        right = bounds.right;
        draw_texts();
        draw_picture(data.first, true);
        draw_picture(data.second, data.second.number);
        if (data.record.allegiance == NONE || !get_sequence_data(data.collection, figure_sequence))
            return;
        if (draw_figures(data.record.battles, last_figure_view - data.record.allegiance))
            right -= gap;
        draw_figures(data.record.experience, data.record.allegiance);
    }
};

template <class change>
void change_panel(dialog *owner, uint16_t item, change &&apply)
{
    if (auto *data = get_control_data<statistics_panel_data>(owner, item)) {
        apply(*data);
        redraw_control(owner, item);
    }
}

} // namespace

tag get_status_bar_tag()
{
    constexpr tag tags[number_of_screen_sizes] = {"isb6"_tag, "isb8"_tag, "isb1"_tag};
    return tags[std::clamp<int16_t>(screen.size_index, 0, number_of_screen_sizes - 1)];
}

int32_t statistics_panel_handler(const control_event &event)
{
    if (event.message == control_create) {
        auto made = std::make_unique<statistics_panel_data>();
        made->collection = load_collection(get_status_bar_tag());
        event.item->data = std::move(made);
        return 0;
    }
    const auto *data = dynamic_cast<const statistics_panel_data *>(event.item->data.get());
    if (event.message != control_draw || !data)
        return default_control_handler(event);
    panel_painter{*event.destination, event.item->bounds, *data}.draw();
    return 0;
}

void statistics_panel_set_color(dialog *owner, uint16_t item, const rgb_color &color)
{
    change_panel(owner, item, [&](statistics_panel_data &data) { data.color = color; });
}

void statistics_panel_set_title(dialog *owner, uint16_t item, const char *text)
{
    change_panel(owner, item, [&](statistics_panel_data &data) { data.title.assign(text, static_cast<size_t>(bounded_strlen(text, 255))); });
}

void statistics_panel_set_subtitle(dialog *owner, uint16_t item, const char *text)
{
    change_panel(owner, item, [&](statistics_panel_data &data) { data.subtitle.assign(text, static_cast<size_t>(bounded_strlen(text, 255))); });
}

void statistics_panel_set_record(dialog *owner, uint16_t item, const unit_record &record)
{
    change_panel(owner, item, [&](statistics_panel_data &data) { data.record = record; });
}

void statistics_panel_set_frame(dialog *owner, uint16_t item, uint16_t frame)
{
    if (auto *data = get_control_data<statistics_panel_data>(owner, item))
        data->frame = frame;
}

void statistics_panel_set_first_picture(dialog *owner, uint16_t item, const unit_picture &picture)
{
    change_panel(owner, item, [&](statistics_panel_data &data) { data.first = picture; });
}

void statistics_panel_set_second_picture(dialog *owner, uint16_t item, const unit_picture &picture)
{
    change_panel(owner, item, [&](statistics_panel_data &data) { data.second = picture; });
}

} // namespace vask
