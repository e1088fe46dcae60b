// What texts over the view are drawn with. Lengths are those of a view in full resolution; in the
// small one they are half as long.
#pragma once

#include "images/bitmaps.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "images/interface_definition.h"

namespace vask {

struct overlay_canvas {
    bitmap &view;
    bool is_half_size;
    int16_t font;
    rgb_color color;

    explicit overlay_canvas(bitmap &destination)
        : view(destination), is_half_size(destination.flags & bitmap_is_low_resolution),
          font(get_interface_font(is_half_size ? low_resolution_font : high_resolution_font))
    {
        get_interface_color(message_color, color);
    }

    int16_t length(int32_t pixels) const { return static_cast<int16_t>(is_half_size ? pixels / 2 : pixels); }
    rectangle box_above_middle(int32_t width) const // one line high
    {
        const int32_t height = length(22);
        return make_rect((view.width - width) / 2, (view.height - height) / 3, width, height);
    }
    void write(
        const char *text, const rectangle &r, uint32_t text_flags, const rgb_color &text_color, uint16_t transparency = 0)
    {
        draw_text(view, nullptr, r, nullptr, font, plain_text, text_color, text, text_flags, transparency);
    }
};

} // namespace vask
