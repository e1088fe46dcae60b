#include "bitmap_dialogs/pictures.h"

#include "images/drawing.h"
#include "images/fonts.h"
#include "simulation/match/game_data.h"

#include <algorithm>
#include <optional>

namespace vask {

namespace {

constexpr uint32_t fade_ticks = 30;

struct picture_data : control_data {
    uint16_t transparency = 0;
    int16_t collection = NONE, sequence = NONE, frame = 0;
    uint32_t placement = shape_by_origin;
    std::optional<rgb_color> fill_color;
    std::vector<rgb_color> hue_values;
    bool is_selectable = false;
    int16_t caption_font = NONE;
    rgb_color caption_color{};
    uint32_t caption_flags = 0;
    std::string caption;
    std::optional<uint32_t> fade_start; // real-time ticks
};

void show_nothing(picture_data &data)
{
    data.collection = NONE;
    data.fill_color.reset();
}

// The frame before shines through until the fade is over.
uint16_t step_fade(const control_event &event, picture_data &data)
{
    const uint32_t elapsed = data.fade_start ? game_data->real_time_ticks - *data.fade_start : fade_ticks + 1;
    if (elapsed <= fade_ticks)
        return static_cast<uint16_t>(std::min<uint32_t>(65536 - elapsed * 65536 / fade_ticks, 65535));
    data.fade_start.reset();
    event.item->flags &= static_cast<uint16_t>(~item_wants_idle);
    return data.transparency;
}

void draw_frame(const control_event &event, picture_data &data, rectangle &area)
{
    auto draw = [&](int32_t frame, uint16_t transparency) {
        area = event.item->bounds;
        draw_shape(*event.destination, data.collection, data.sequence, -1, static_cast<int16_t>(frame), area, nullptr,
            {data.hue_values}, transparency, plain_transparency, (data.placement & ~picture_fades_over) | shape_returns_area);
    };
    const uint16_t transparency = data.fade_start ? step_fade(event, data) : data.transparency;
    if (data.fade_start)
        draw(data.frame - 1, 0);
    draw(data.frame, transparency);
}

void draw_picture(const control_event &event, picture_data &data)
{
    rectangle area = event.item->bounds;
    if (data.collection != NONE)
        draw_frame(event, data, area);
    else if (data.fill_color)
        fill_rect(*event.destination, *data.fill_color, area, nullptr, data.transparency);
    if (!data.caption.empty())
        draw_text(*event.destination, nullptr, {area.bottom, area.left, event.item->bounds.bottom, area.right}, nullptr,
            data.caption_font, plain_text, data.caption_color, data.caption.c_str(), data.caption_flags, data.transparency);
}

} // namespace

int32_t bitmap_control_handler(const control_event &event)
{
    if (event.message == control_create) {
        event.item->data = std::make_unique<picture_data>();
        return 0;
    }
    auto *data = dynamic_cast<picture_data *>(event.item->data.get());
    switch (event.message) {
    case control_key:
    case control_change_focus: return data->is_selectable;
    case control_draw: draw_picture(event, *data); return 0;
    case control_idle: return data->fade_start.has_value();
    default: return default_control_handler(event);
    }
}

void bitmap_control_set_shape(dialog *owner, uint16_t item, int16_t collection, int16_t sequence, int16_t frame)
{
    change_control<picture_data>(owner, item, [=](picture_data &data) {
        show_nothing(data);
        data.hue_values.clear();
        data.fade_start.reset();
        data.collection = collection;
        data.sequence = sequence;
        data.frame = frame;
    });
}

void bitmap_control_set_color(dialog *owner, uint16_t item, const rgb_color *color)
{
    change_control<picture_data>(owner, item, [=](picture_data &data) {
        show_nothing(data);
        if (color)
            data.fill_color = *color;
    });
}

void bitmap_control_set_colors(dialog *owner, uint16_t item, const rgb_color &primary, const rgb_color &secondary)
{
    change_control<picture_data>(owner, item, [&](picture_data &data) { data.hue_values = {primary, secondary}; });
}

void bitmap_control_set_flags(dialog *owner, uint16_t item, uint32_t flags)
{
    change_control<picture_data>(owner, item, [=](picture_data &data) {
        data.placement = flags;
        if (!(flags & picture_fades_over) || data.frame == 0)
            return;
        data.fade_start = game_data->real_time_ticks;
        find_dialog_item(owner, item)->flags |= item_wants_idle;
    });
}

void bitmap_control_set_transparency(dialog *owner, uint16_t item, uint16_t transparency)
{
    change_control<picture_data>(owner, item, [=](picture_data &data) { data.transparency = transparency; });
}

void bitmap_control_set_text(
    dialog *owner, uint16_t item, int16_t font, const rgb_color &color, uint32_t flags, const char *text)
{
    if (auto *data = get_control_data<picture_data>(owner, item)) {
        data->caption_font = font;
        data->caption_color = color;
        data->caption_flags = flags;
        data->caption = text ? text : "";
    }
}

void bitmap_control_set_selectable(dialog *owner, uint16_t item, bool is_selectable)
{
    if (auto *data = get_control_data<picture_data>(owner, item))
        data->is_selectable = is_selectable;
}

} // namespace vask
