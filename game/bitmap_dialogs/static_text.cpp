#include "bitmap_dialogs/static_text.h"

#include "bitmap_dialogs/control_drawing.h"
#include "cseries/text.h"
#include "images/fonts.h"
#include "images/interface_definition.h"

namespace vask {

namespace {

struct static_text_data : control_data {
    char text[256];
    rgb_color color = get_dialog_color(static_text_color);
    int16_t font = get_interface_font(system_font);
    int16_t style = plain_text;
    uint16_t extra = 0; // the caller's; it is not drawn
    uint32_t flags = text_wraps | text_has_shadow;
};

} // namespace

int32_t static_text_handler(const control_event &event)
{
    if (event.message == control_create) {
        auto made = std::make_unique<static_text_data>();
        copy_text(made->text, event.text);
        event.item->data = std::move(made);
        return 0;
    }
    const auto *data = dynamic_cast<const static_text_data *>(event.item->data.get());
    if (event.message != control_draw || !data)
        return default_control_handler(event);
    draw_text(*event.destination, nullptr, event.item->bounds, &event.item->bounds, data->font, data->style, data->color,
        data->text, data->flags, event.item->is_enabled() ? 0 : half_transparency);
    return 0;
}

void static_text_set_text(dialog *owner, uint16_t item, const char *text)
{
    if (auto *data = get_control_data<static_text_data>(owner, item)) {
        copy_text(data->text, text);
        redraw_control(owner, item);
    }
}

void static_text_get_text(dialog *owner, uint16_t item, char *text, int16_t size)
{
    const auto *data = get_control_data<static_text_data>(owner, item);
    copy_text(text, size, data ? data->text : "");
}

void static_text_set_style(dialog *owner, uint16_t item, int16_t font, int16_t style, const rgb_color *color, uint32_t flags)
{
    auto *data = get_control_data<static_text_data>(owner, item);
    if (!data)
        return;
    data->font = font == NONE ? data->font : font;
    data->style = style;
    data->color = color ? *color : data->color;
    data->flags = flags == keep_text_flags ? data->flags : flags;
    redraw_control(owner, item);
}

void static_text_set_extra(dialog *owner, uint16_t item, uint16_t value)
{
    if (auto *data = get_control_data<static_text_data>(owner, item))
        data->extra = value;
}

} // namespace vask
