#include "bitmap_dialogs/value_controls.h"

#include "bitmap_dialogs/control_drawing.h"
#include "cseries/world_math.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "images/interface_definition.h"
#include "input/action_queue.h"
#include "simulation/match/game_data.h"

#include <algorithm>
#include <cstdio>

namespace vask {

namespace {

constexpr int16_t slider_sequence = 14, number_arrows_sequence = 15;
constexpr rgb_color blue_color = {0, 0, 65535, 0};

template <class data_type> data_type *get_data(const control_event &event)
{
    return dynamic_cast<data_type *>(event.item->data.get());
}

bool is_held(const control_event &event) { return test_action_flag(*event.sample, action_left_button); }
point2d get_point(const control_event &event) { return {event.sample->mouse_x, event.sample->mouse_y}; }

// Numbers.

constexpr uint32_t ticks_between_steps = 15;
constexpr int16_t number_arrow_width = 20;

enum number_arrow : int16_t { no_arrow, up_arrow, down_arrow };

struct number_field_data : control_data {
    int32_t minimum = 0, maximum = 0, value = 0;
    std::vector<number_step> steps;
    number_formatter format = format_number;
    rectangle bounds{};
    number_arrow arrow = no_arrow;
    bool has_stepped = false; // in this press
    uint32_t last_step_time = 0;
};

int32_t get_step(const number_field_data &data, bool up)
{
    for (const number_step &it : data.steps)
        if (it.threshold > data.value || (!up && it.threshold == data.value))
            return it.step;
    return data.steps.empty() ? 1 : data.steps.back().step;
}

void step_value(number_field_data &data, bool up, bool to_the_limit)
{
    const int64_t step = get_step(data, up), next = data.value + (up ? step : -step);
    if (to_the_limit)
        data.value = up ? data.maximum : data.minimum;
    else
        data.value = static_cast<int32_t>(std::clamp<int64_t>(next, data.minimum, std::max(data.minimum, data.maximum)));
}

void hold_arrow(const control_event &event, number_field_data &data)
{
    const point2d point = get_point(event);
    data.arrow = !point_in_rect(data.bounds, point)                ? no_arrow
        : point.y < data.bounds.top + rect_height(data.bounds) / 2 ? up_arrow
                                                                   : down_arrow;
    const uint32_t now = game_data->real_time_ticks;
    if (data.arrow == no_arrow || (data.has_stepped && now - data.last_step_time <= ticks_between_steps))
        return;
    data.has_stepped = true;
    data.last_step_time = now;
    step_value(data, data.arrow == up_arrow, test_action_flag(*event.sample, action_shift_key));
}

int32_t track_number(const control_event &event, number_field_data &data)
{
    const int32_t result = default_control_handler(event);
    if (is_held(event)) {
        hold_arrow(event, data);
    } else {
        data.arrow = no_arrow;
        data.has_stepped = false;
    }
    redraw_control(event.owner, event.item->id);
    return result;
}

void draw_number(const control_event &event, number_field_data &data)
{
    const uint16_t transparency = event.item->is_enabled() ? 0 : half_transparency;
    rectangle field = data.bounds;
    field.right = static_cast<int16_t>(field.right - number_arrow_width);
    draw_dark_field(*event.destination, field);
    char text[256];
    data.format(text, data.value);
    draw_text(*event.destination, nullptr, inset_rect(field, 1, 1), nullptr, get_interface_font(system_font), plain_text,
        get_dialog_color(field_text_color), text, text_is_centered_vertically | text_is_right_aligned, transparency);
    draw_shape(*event.destination, get_dialog_collection(), number_arrows_sequence, -1, data.arrow, data.bounds, nullptr, {},
        transparency, plain_transparency, shape_at_right);
}

// Sliders.

constexpr int16_t thumb_width = 16;

struct slider_data : control_data {
    int32_t minimum = 0, maximum = 0, value = 0;
    bool is_dragged = false;
};

int32_t get_track_length(const rectangle &bounds) { return std::max(0, rect_width(bounds) - thumb_width); }

rectangle get_thumb(const rectangle &bounds, const slider_data &data)
{
    const int64_t range = int64_t{data.maximum} - data.minimum;
    const int64_t moved = range > 0 ? (int64_t{data.value} - data.minimum) * get_track_length(bounds) / range : 0;
    const int16_t left = static_cast<int16_t>(bounds.left + moved);
    return {bounds.top, left, bounds.bottom, static_cast<int16_t>(left + thumb_width)};
}

int32_t track_slider(const control_event &event, slider_data &data)
{
    const rectangle &bounds = event.item->bounds;
    const int32_t length = get_track_length(bounds);
    if (!is_held(event)) {
        data.is_dragged = false;
    } else if (data.is_dragged && length > 0) {
        const int64_t range = int64_t{data.maximum} - data.minimum,
                      moved = event.sample->mouse_x - bounds.left - thumb_width / 2;
        data.value = static_cast<int32_t>(
            std::clamp<int64_t>(moved * range / length + data.minimum, data.minimum, std::max(data.minimum, data.maximum)));
    } else if (point_in_rect(get_thumb(bounds, data), get_point(event))) {
        data.is_dragged = true;
    } else {
        return 0;
    }
    redraw_control(event.owner, event.item->id);
    return !is_held(event);
}

// Bars.

constexpr int16_t full_bar = 256;

struct progress_bar_data : control_data {
    int16_t value = 0;
};
struct gauge_data : control_data {
    int16_t first_value = 0, second_value = 0;
};

int16_t get_filled_width(const rectangle &bounds, int16_t value)
{
    return static_cast<int16_t>(value * rect_width(bounds) / full_bar);
}

void draw_bar(const control_event &event, int16_t value)
{
    rectangle bar = event.item->bounds;
    bar.right = static_cast<int16_t>(bar.left + get_filled_width(bar, value));
    fill_rect(*event.destination, blue_color, bar, nullptr, half_transparency);
}

template <class data_type> void set_bar_value(dialog *owner, uint16_t item, int16_t data_type::*field, int16_t value)
{
    auto *data = get_control_data<data_type>(owner, item);
    const int16_t held = std::clamp<int16_t>(value, 0, full_bar);
    if (!data || data->*field == held)
        return;
    data->*field = held;
    redraw_control(owner, item);
}

// Colours.

struct color_control_data : control_data {
    rgb_color color = black_color;
    hsv_color hsv{}; // the same, with the hue that black and grey don't have
    rectangle wheel, bar, sample;
};

struct wheel_place {
    bool is_inside;
    uint16_t hue, saturation;
};

wheel_place get_wheel_place(const rectangle &wheel, int32_t x, int32_t y)
{
    const int32_t radius = std::min(rect_width(wheel), rect_height(wheel)) / 2, dx = x - radius, dy = y - radius;
    const int32_t distance = integer_square_root(static_cast<uint32_t>(dx * dx + dy * dy));
    if (distance >= radius)
        return {false, 0, 0};
    return {true, static_cast<uint16_t>(arctangent(dx, dy)), static_cast<uint16_t>(distance * 65536 / radius)};
}

rgb_color to_rgb(uint16_t hue, uint16_t saturation, uint16_t value)
{
    rgb_color color{};
    hsv_to_rgb({hue, saturation, value, 0}, color);
    return color;
}

void create_color_control(const control_event &event)
{
    auto data = std::make_unique<color_control_data>();
    const rectangle &bounds = event.definition->bounds;
    const int16_t part = static_cast<int16_t>((std::max(rect_width(bounds), rect_height(bounds)) - 3) / 4);
    const int16_t wheel_end = static_cast<int16_t>(3 * part), bar_start = static_cast<int16_t>(wheel_end + 3),
                  end = static_cast<int16_t>(4 * part + 3);
    data->wheel = {0, 0, wheel_end, wheel_end};
    data->bar = {0, bar_start, wheel_end, end};
    data->sample = {bar_start, 0, end, end};
    for (rectangle *area : {&data->wheel, &data->bar, &data->sample})
        offset_rect(*area, bounds.left, bounds.top);
    event.item->data = std::move(data);
}

void draw_color_wheel(bitmap &destination, const rectangle &wheel, uint16_t value)
{
    rectangle visible;
    if (destination.bits_per_pixel != 16 || destination.flags & bitmap_undrawable_flags ||
        !intersect_rect(wheel, get_bitmap_bounds(destination), visible))
        return;
    for (int32_t y = visible.top; y < visible.bottom; ++y) {
        auto *row = reinterpret_cast<uint16_t *>(get_bitmap_row(destination, y));
        for (int32_t x = visible.left; x < visible.right; ++x)
            if (const wheel_place place = get_wheel_place(wheel, x - wheel.left, y - wheel.top); place.is_inside)
                row[x] =
                    static_cast<uint16_t>(encode_pixel(to_rgb(place.hue, place.saturation, value), destination.pixel_format));
    }
}

void draw_color_control(const control_event &event, const color_control_data &data)
{
    bitmap &destination = *event.destination;
    const hsv_color &hsv = data.hsv;
    draw_color_wheel(destination, data.wheel, hsv.value);
    const int16_t steps = rect_height(data.bar);
    for (int16_t k = 0; k < steps; ++k) {
        const int16_t y = static_cast<int16_t>(data.bar.top + k);
        draw_line(destination, to_rgb(hsv.hue, hsv.saturation, static_cast<uint16_t>(k * 65535 / steps)), {data.bar.left, y},
            {static_cast<int16_t>(data.bar.right - 1), y}, nullptr);
    }
    fill_rect(destination, data.color, data.sample, nullptr);
    frame_rect(destination, black_color, data.sample, nullptr);
}

int32_t track_color(const control_event &event, color_control_data &data)
{
    if (!is_held(event))
        return 0;
    const point2d point = get_point(event);
    hsv_color &hsv = data.hsv;
    const wheel_place place = get_wheel_place(data.wheel, point.x - data.wheel.left, point.y - data.wheel.top);
    if (point_in_rect(data.wheel, point) && place.is_inside) {
        hsv.hue = place.hue;
        hsv.saturation = place.saturation;
    } else if (point_in_rect(data.bar, point)) {
        hsv.value = static_cast<uint16_t>(65535 * (point.y - data.bar.top) / rect_height(data.bar));
    } else {
        return 0;
    }
    hsv_to_rgb(hsv, data.color);
    redraw_control(event.owner, event.item->id);
    return 1;
}

} // namespace

// Number fields.

int32_t number_field_handler(const control_event &event)
{
    if (event.message == control_create) {
        event.item->data = std::make_unique<number_field_data>();
        return 0;
    }
    auto *data = get_data<number_field_data>(event);
    switch (event.message) {
    case control_initialize:
        data->bounds = event.item->bounds;
        set_dialog_item_bounds(
            event.owner, event.item->id, include_shapes(data->bounds, get_dialog_collection(), number_arrows_sequence));
        return 0;
    case control_track_click: return track_number(event, *data);
    case control_draw: draw_number(event, *data); return 0;
    default: return default_control_handler(event);
    }
}

void number_field_set(dialog *owner, uint16_t item, int32_t minimum, int32_t maximum, int32_t value)
{
    auto *data = get_control_data<number_field_data>(owner, item);
    if (!data)
        return;
    data->minimum = minimum == NONE ? data->minimum : minimum;
    data->maximum = std::max(data->minimum, maximum == NONE ? data->maximum : maximum);
    data->value = std::clamp(value == NONE ? data->value : value, data->minimum, data->maximum);
    redraw_control(owner, item);
}

int32_t number_field_get_value(dialog *owner, uint16_t item)
{
    const auto *data = get_control_data<number_field_data>(owner, item);
    return data ? data->value : 0;
}

void number_field_set_steps(dialog *owner, uint16_t item, std::span<const number_step> steps)
{
    if (auto *data = get_control_data<number_field_data>(owner, item))
        data->steps.assign(steps.begin(), steps.end());
}

void number_field_set_formatter(dialog *owner, uint16_t item, number_formatter formatter)
{
    if (auto *data = get_control_data<number_field_data>(owner, item))
        data->format = formatter;
}

void format_number(char (&text)[256], int32_t value) { snprintf(text, sizeof(text), "%d", value); }

void format_ticks_as_time(char (&text)[256], int32_t ticks)
{
    constexpr int32_t longest = 99 * 60 + 59;
    const int32_t seconds = std::clamp(ticks, 0, longest * ticks_per_second) / ticks_per_second;
    snprintf(text, sizeof(text), "%d:%02d", seconds / 60, seconds % 60);
}

// Sliders.

int32_t slider_handler(const control_event &event)
{
    if (event.message == control_create) {
        event.item->data = std::make_unique<slider_data>();
        return 0;
    }
    auto *data = get_data<slider_data>(event);
    if (event.message == control_track_click)
        return track_slider(event, *data);
    if (event.message != control_draw)
        return default_control_handler(event);
    rectangle thumb = get_thumb(event.item->bounds, *data);
    draw_shape(*event.destination, get_dialog_collection(), slider_sequence, data->is_dragged, 0, thumb, nullptr, {},
        event.item->is_enabled() ? 0 : half_transparency, plain_transparency, shape_by_origin);
    return 0;
}

void slider_set_range(dialog *owner, uint16_t item, int32_t minimum, int32_t maximum)
{
    if (auto *data = get_control_data<slider_data>(owner, item)) {
        data->minimum = minimum;
        data->maximum = maximum;
    }
}

void slider_set_value(dialog *owner, uint16_t item, int32_t value)
{
    if (auto *data = get_control_data<slider_data>(owner, item))
        data->value = value;
}

int32_t slider_get_value(dialog *owner, uint16_t item)
{
    const auto *data = get_control_data<slider_data>(owner, item);
    return data ? data->value : 0;
}

// Bars.

int32_t progress_bar_handler(const control_event &event)
{
    if (event.message == control_create)
        event.item->data = std::make_unique<progress_bar_data>();
    else if (event.message == control_draw)
        draw_bar(event, get_data<progress_bar_data>(event)->value);
    return 0;
}

void progress_bar_set_value(dialog *owner, uint16_t item, int16_t value)
{
    set_bar_value(owner, item, &progress_bar_data::value, value);
}

int32_t gauge_handler(const control_event &event)
{
    if (event.message == control_create)
        event.item->data = std::make_unique<gauge_data>();
    if (event.message != control_draw)
        return 0;
    const gauge_data &data = *get_data<gauge_data>(event);
    draw_bar(event, data.first_value);
    rectangle marker = event.item->bounds;
    marker.left = static_cast<int16_t>(marker.left + get_filled_width(marker, data.second_value));
    marker.right = static_cast<int16_t>(marker.left + 2);
    fill_rect(*event.destination, white_color, marker, nullptr, half_transparency);
    return 0;
}

void gauge_set_first_value(dialog *owner, uint16_t item, int16_t value)
{
    set_bar_value(owner, item, &gauge_data::first_value, value);
}
void gauge_set_second_value(dialog *owner, uint16_t item, int16_t value)
{
    set_bar_value(owner, item, &gauge_data::second_value, value);
}

// Colours.

int32_t color_control_handler(const control_event &event)
{
    if (event.message == control_create) {
        create_color_control(event);
        return 0;
    }
    auto *data = get_data<color_control_data>(event);
    if (event.message == control_track_click)
        return track_color(event, *data);
    if (event.message != control_draw)
        return default_control_handler(event);
    draw_color_control(event, *data);
    return 0;
}

void color_control_set_color(dialog *owner, uint16_t item, const rgb_color &color)
{
    if (auto *data = get_control_data<color_control_data>(owner, item)) {
        if (color != data->color)
            rgb_to_hsv(color, data->hsv);
        data->color = color;
        redraw_control(owner, item);
    }
}

rgb_color color_control_get_color(dialog *owner, uint16_t item)
{
    const auto *data = get_control_data<color_control_data>(owner, item);
    return data ? data->color : black_color;
}

} // namespace vask
