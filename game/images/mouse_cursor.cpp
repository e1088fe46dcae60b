#include "images/mouse_cursor.h"

#include "cseries/errors.h"
#include "images/collections.h"
#include "images/drawing.h"
#include "images/hardware_drawing.h"
#include "images/interface_definition.h"
#include "platform/window.h"

#include <algorithm>
#include <array>

namespace vask {

namespace {

constexpr int32_t maximum_cursor_size = 16;

struct {
    int16_t number = NONE;
    int16_t collection = NONE; // none is drawn
    int16_t sequence = 0, shading_table = 0, view = 0, frame = 0;
} cursor;

void show_as_pointer(int16_t collection, const bitmap &image, const point2d &origin)
{
    std::array<uint8_t, maximum_cursor_size * maximum_cursor_size> indexes;
    uint8_t *position = indexes.data();
    build_bitmap_texels(nullptr, image, position, maximum_cursor_size, maximum_cursor_size, maximum_cursor_size, index_texels);
    const color_table &colors = *get_collection_color_table(collection);
    std::array<uint32_t, indexes.size()> pixels;
    std::ranges::transform(indexes, pixels.begin(),
        [&](uint8_t index) { return index ? encode_pixel(colors.colors[index], pixel_format_8888) : 0; });
    platform::set_pointer_image(pixels.data(), maximum_cursor_size, origin.x, origin.y);
    platform::show_pointer(device_shows_system_cursor());
}

} // namespace

void initialize_mouse_cursor() { clear_mouse_cursor(); }

void initialize_mouse_cursor_for_new_map() { set_mouse_cursor(1); }

void clear_mouse_cursor() { cursor.number = cursor.collection = NONE; }

void set_mouse_cursor(int16_t number)
{
    if (number == cursor.number)
        return;
    cursor.number = number;
    set_mouse_cursor_shape(get_interface_collection(), cursor_sequence, get_interface_shading_table(), number, 0);
}

void set_mouse_cursor_from_sequence(int16_t collection, int16_t sequence)
{
    cursor.number = NONE;
    set_mouse_cursor_shape(collection, sequence, 0, 0, 0);
}

void set_mouse_cursor_shape(int16_t collection, int16_t sequence, int16_t shading_table, int16_t view, int16_t frame)
{
    point2d origin = {0, 0};
    const bitmap *image = get_sequence_bitmap(collection, sequence, view, frame, &origin);
    if (image && (image->width > maximum_cursor_size || image->height > maximum_cursor_size))
        log_message(__FILE__, __LINE__, "mouse cursor larger than #%dx#%d", maximum_cursor_size, maximum_cursor_size);
    else if (image)
        show_as_pointer(collection, *image, origin);
    cursor.collection = collection;
    cursor.sequence = sequence;
    cursor.shading_table = shading_table;
    cursor.view = view;
    cursor.frame = frame;
}

void draw_mouse_cursor(bitmap &destination, point2d mouse)
{
    if (cursor.collection == NONE)
        return;
    point2d origin = {0, 0};
    const bitmap *image = get_sequence_bitmap(cursor.collection, cursor.sequence, cursor.view, cursor.frame, &origin);
    if (!image)
        return;
    offset_point(mouse, static_cast<int16_t>(-origin.x), static_cast<int16_t>(-origin.y));
    draw_bitmap(destination, mouse, *image, nullptr, get_collection_shading_table(cursor.collection, cursor.shading_table, 0));
}

} // namespace vask
