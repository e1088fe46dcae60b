#include "bitmap_dialogs/control_drawing.h"

#include "bitmap_dialogs/open_dialogs.h"
#include "images/collections.h"
#include "images/drawing.h"

namespace vask {

constexpr tag dialog_collection = "baie"_tag;

int16_t load_dialog_collection() { return load_collection(dialog_collection); }

int16_t get_dialog_collection()
{
    const int16_t loaded = find_collection(dialog_collection);
    return loaded == NONE ? load_dialog_collection() : loaded;
}

void draw_dark_field(bitmap &destination, const rectangle &r)
{
    rectangle inside = r;
    frame_rect(destination, black_color, r, nullptr, half_transparency);
    fill_rect(destination, black_color, inset_rect(inside, 1, 1), nullptr, third_transparency);
}

void draw_focus_frame(bitmap &destination, const control_event &event)
{
    if (event.item->flags & item_erases_background)
        return; // the item is redrawn alone: the frame is there, and would darken with each blink
    rectangle frame = event.item->bounds;
    frame_rect(destination, black_color, inset_rect(frame, -focus_frame_width, -focus_frame_width), nullptr, half_transparency);
    frame_rect(destination, black_color, inset_rect(frame, 1, 1), nullptr);
}

rectangle include_shapes(const rectangle &bounds, int16_t collection, int16_t sequence)
{
    rectangle shapes = empty_area;
    const int32_t count = get_sequence_frame_count(collection, sequence, count_frames_of_all_views);
    for (int32_t i = 0; i < count; ++i) {
        point2d origin;
        if (const bitmap *image = get_sequence_bitmap(collection, sequence, -1, i, &origin))
            include_rect(shapes,
                {static_cast<int16_t>(-origin.y), static_cast<int16_t>(-origin.x),
                    static_cast<int16_t>(image->height - origin.y), static_cast<int16_t>(image->width - origin.x)});
    }
    if (rect_is_empty(shapes))
        return bounds;
    rectangle result = bounds;
    const int16_t width = rect_width(shapes), height = rect_height(shapes);
    include_rect(result,
        offset_rect(shapes, static_cast<int16_t>(bounds.left + width / 2), static_cast<int16_t>(bounds.top + height / 2)));
    return result;
}

// A disabled control is half as opaque. Even an enabled one is blended, at 256.
uint16_t get_control_transparency(uint16_t transparency, bool is_enabled)
{
    return static_cast<uint16_t>(65535 - (65535u - transparency) * (is_enabled ? 255u : 127u) / 256u);
}

} // namespace vask
