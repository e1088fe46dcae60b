#include "bitmap_dialogs/scrolling_text.h"

#include "images/fonts.h"
#include "images/pixel_blending.h"
#include "images/shading_tables.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

constexpr int16_t image_height = 1536; // text beyond it is not shown
constexpr int32_t edge_height = 20;    // rows that fade
constexpr int32_t rows_after_end = 60;

struct scrolling_text_data : control_data {
    rgb_color color{};
    uint16_t parameter = 0;
    int32_t scroll_offset = 0;
    int32_t travel = 0;
    int32_t opacity = 255;
    bool was_clicked = false, is_finished = false;
    owned_bitmap image; // coverage: 255 is empty
};

int32_t get_row_opacity(const scrolling_text_data &data, int32_t row, int32_t height)
{
    int32_t opacity = 256;
    if (row < edge_height - 1)
        opacity = (row + 1) * 256 / edge_height;
    else if (row > height - edge_height)
        opacity = (height - row) * 256 / edge_height;
    return opacity * data.opacity / 256;
}

template <int16_t format> void draw_rows(const control_event &event, const scrolling_text_data &data)
{
    using pixel = pixel_of<format>;
    const rectangle &bounds = event.item->bounds;
    bitmap &destination = *event.destination;
    rectangle visible;
    if (!intersect_rect(bounds, get_bitmap_bounds(destination), visible))
        return;
    const uint32_t color = encode_pixel(data.color, destination.pixel_format);
    for (int32_t y = visible.top; y < visible.bottom; ++y) {
        const int32_t source_row = y - bounds.top + data.scroll_offset;
        if (source_row < 0 || source_row >= data.image.height)
            continue;
        const int32_t opacity = get_row_opacity(data, y - bounds.top, rect_height(bounds));
        const uint8_t *source = get_bitmap_row(data.image, source_row) + visible.left - bounds.left;
        auto *row = reinterpret_cast<pixel *>(get_bitmap_pixel_address(destination, visible.left, y));
        for (int32_t x = 0; x < rect_width(visible); ++x)
            if (source[x] != 255) {
                const uint8_t *level = get_transparency_level(plain_transparency, 15 - (opacity * (255 - source[x]) >> 12));
                row[x] = blend_pixel<format>(level, row[x], color);
            }
    }
}

void draw_scrolling_text(const control_event &event, const scrolling_text_data &data)
{
    if (!data.image || !event.destination->pixels)
        return;
    if (event.destination->bits_per_pixel == 32)
        draw_rows<pixel_format_8888>(event, data);
    else if (event.destination->pixel_format == pixel_format_555)
        draw_rows<pixel_format_555>(event, data);
    else if (event.destination->pixel_format == pixel_format_565)
        draw_rows<pixel_format_565>(event, data);
}

} // namespace

int32_t scrolling_text_handler(const control_event &event)
{
    if (event.message == control_create) {
        event.item->data = std::make_unique<scrolling_text_data>();
        return 0;
    }
    auto *data = dynamic_cast<scrolling_text_data *>(event.item->data.get());
    switch (event.message) {
    case control_initialize: data->scroll_offset = -rect_height(event.item->bounds); return 0;
    case control_track_click:
    case control_key: data->was_clicked = true; return 0;
    case control_change_focus: return 1; // so that keys reach it
    case control_draw: draw_scrolling_text(event, *data); return 0;
    default: return default_control_handler(event);
    }
}

void scrolling_text_set_text(
    dialog *owner, uint16_t item, uint16_t parameter, const rgb_color &color, int16_t font, const char *text)
{
    auto *data = get_control_data<scrolling_text_data>(owner, item);
    if (!data)
        return;
    const rectangle bounds = get_dialog_item_bounds(owner, item);
    data->parameter = parameter;
    data->color = color;
    data->image = new_bitmap(rect_width(bounds), image_height, 0, pixel_format_8_bit, bitmap_has_no_row_table);
    if (!data->image)
        return;
    std::memset(data->image.pixels, 255, static_cast<size_t>(data->image.bytes_per_row) * image_height);
    point2d end = {0, 0};
    draw_text(data->image, &end, get_bitmap_bounds(data->image), nullptr, font, plain_text, white_color, text, text_wraps);
    data->travel = end.y - rect_height(bounds) + edge_height;
    redraw_control(owner, item);
}

void scrolling_text_advance(dialog *owner, uint16_t item)
{
    if (auto *data = get_control_data<scrolling_text_data>(owner, item)) {
        data->is_finished = data->is_finished || data->scroll_offset > data->travel + rows_after_end;
        ++data->scroll_offset;
        redraw_control(owner, item);
    }
}

void scrolling_text_set_fade(dialog *owner, uint16_t item, uint32_t fraction)
{
    if (auto *data = get_control_data<scrolling_text_data>(owner, item))
        data->opacity = static_cast<int32_t>(255 - (fraction >> 8 & 255));
}

bool is_scrolling_text(dialog *owner, uint16_t item) { return get_control_data<scrolling_text_data>(owner, item); }

bool scrolling_text_is_finished(dialog *owner, uint16_t item)
{
    const auto *data = get_control_data<scrolling_text_data>(owner, item);
    return data && data->is_finished;
}

bool scrolling_text_was_clicked(dialog *owner, uint16_t item)
{
    const auto *data = get_control_data<scrolling_text_data>(owner, item);
    return data && data->was_clicked;
}

} // namespace vask
