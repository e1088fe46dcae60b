#include "images/mouse_cursor.h"

#include "cseries/errors.h"
#include "images/collections.h"
#include "images/drawing.h"
#include "images/interface_definition.h"
#include "input/action_queue.h"
#include "platform/window.h"

#include <array>

namespace vask {

namespace {

constexpr int32_t maximum_cursor_size = 16;

struct {
    int16_t number = NONE;
    int16_t collection = NONE; // none is drawn
    int16_t sequence = 0, shading_table = 0, view = 0, frame = 0;
} cursor;

} // namespace

void initialize_mouse_cursor()
{
    clear_mouse_cursor();
}

void initialize_mouse_cursor_for_new_map()
{
    set_mouse_cursor(1);
}

void clear_mouse_cursor()
{
    cursor.number = cursor.collection = NONE;
}

void set_mouse_cursor(int16_t number)
{
    if (number == cursor.number)
        return;
    cursor.number = number;
    set_mouse_cursor_shape(get_interface_collection(), cursor_sequence, get_interface_shading_table(), number, 0);
}

void set_mouse_cursor_shape(int16_t collection, int16_t sequence, int16_t shading_table, int16_t view, int16_t frame)
{
    const bitmap *image = get_sequence_bitmap(collection, sequence, view, frame);
    if (image && (image->width > maximum_cursor_size || image->height > maximum_cursor_size))
        log_message(__FILE__, __LINE__, "mouse cursor larger than #%dx#%d", maximum_cursor_size, maximum_cursor_size);
    else
        platform::show_pointer(true);
    cursor.collection = collection;
    cursor.sequence = sequence;
    cursor.shading_table = shading_table;
    cursor.view = view;
    cursor.frame = frame;
}

void draw_mouse_cursor(bitmap &destination)
{
    if (cursor.collection == NONE)
        return;
    point2d origin = {0, 0}, mouse = {0, 0};
    const bitmap *image = get_sequence_bitmap(cursor.collection, cursor.sequence, cursor.view, cursor.frame, &origin);
    if (!image)
        return;
    get_mouse_location(mouse.x, mouse.y);
    offset_point(mouse, static_cast<int16_t>(-origin.x), static_cast<int16_t>(-origin.y));
    draw_bitmap(destination, mouse, *image, nullptr, get_collection_shading_table(cursor.collection, cursor.shading_table, 0));
}

} // namespace vask
