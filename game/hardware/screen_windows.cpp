#include "hardware/screen_windows.h"

#include "cseries/errors.h"
#include "cseries/exit_procedures.h"
#include "cseries/system_services.h"
#include "hardware/hardware_renderer.h"
#include "hardware/screen.h"
#include "images/hardware_drawing.h"
#include "input/application.h"
#include "platform/display.h"
#include "platform/message_box.h"
#include "platform/window.h"

#include <cstring>
#include <string>

namespace vask {

namespace {

bitmap frame_bitmap; // what get_frame_bitmap hands out

// A message box must be reachable.
void before_alert()
{
    platform::keep_input_in_window(false);
    pause_hardware_display(true);
}

void after_alert()
{
    pause_hardware_display(false);
    platform::show_screen_again();
}

platform::area get_area(const rectangle &r) { return {r.left, r.top, r.right, r.bottom}; }

void create_main_window()
{
    if (platform::open_window(get_application_name()))
        return;
    const std::string reason = std::string("The game can't open its window: ") + platform::get_window_error();
    log_message(__FILE__, __LINE__, "%s", reason.c_str());
    platform::show_message_box(get_application_name(), reason.c_str());
    exit_program(1);
}

void dispose_screen_windows()
{
    stop_hardware_renderer();
    release_screen_surfaces();
    platform::close_window();
}

// The software device's frame.
bitmap *lock_back_buffer(const rectangle &r)
{
    const platform::surface frame = platform::get_frame();
    if (!frame.pixels)
        return nullptr;
    bitmap whole;
    whole.width = static_cast<int16_t>(frame.width);
    whole.height = static_cast<int16_t>(frame.height);
    whole.bytes_per_row = frame.bytes_per_row;
    whole.pixel_format = pixel_format_565;
    whole.bits_per_pixel = 16;
    whole.pixel_shift = 1;
    whole.pixels = reinterpret_cast<uint8_t *>(frame.pixels);
    frame_bitmap = get_bitmap_part(whole, r);
    frame_bitmap.screen_left = r.left;
    frame_bitmap.screen_top = r.top;
    return &frame_bitmap;
}

} // namespace

void initialize_screen_windows()
{
    create_main_window();
    register_atexit_function(__FILE__, __LINE__, dispose_screen_windows);
    scan_screen_devices();
    set_alert_hooks(before_alert, after_alert);
}

bool create_screen_surfaces(int16_t device, int16_t mode)
{
    set_current_screen_mode(device, mode);
    return platform::open_display(screen.width, screen.height);
}

void release_screen_surfaces() { platform::close_display(); }

void get_screen_bounds(rectangle &bounds) { bounds = {0, 0, screen.height, screen.width}; }

void get_screen_rectangle(rectangle &r)
{
    rectangle bounds;
    get_screen_bounds(bounds);
    int16_t width, height;
    get_screen_size(screen.size_index, width, height);
    center_rect(bounds, {0, 0, height, width}, r, center_in_middle);
}

void get_device_screen_rectangle(rectangle &r)
{
    if (screen_is_hardware())
        get_screen_rectangle(r);
    else
        get_screen_bounds(r);
}

bitmap *lock_frame_buffer(const rectangle &r)
{
    return hardware_renderer_is_running() ? lock_hardware_frame_buffer(r) : lock_back_buffer(r);
}

void unlock_frame_buffer(bitmap *) { unlock_hardware_frame_buffer(); }

namespace {

void clear_screen_frame_buffer()
{
    rectangle bounds;
    get_screen_rectangle(bounds);
    begin_hardware_scene();
    if (bitmap *frame = lock_frame_buffer(bounds)) {
        if (frame->pixels)
            for (int32_t y = 0; y < frame->height; ++y)
                std::memset(get_bitmap_row(*frame, y), 0, static_cast<size_t>(frame->width) * 2);
        unlock_frame_buffer(frame);
    }
    end_hardware_scene();
}

} // namespace

bool start_renderer_for_map()
{
    if (!start_hardware_renderer())
        return false;
    clear_screen_frame_buffer();
    return true;
}

bitmap *get_frame_bitmap(const rectangle &r)
{
    if (hardware_renderer_is_running())
        return get_hardware_screen_bitmap(r);
    bitmap *frame = lock_back_buffer(r);
    if (frame && !screen_is_high_resolution())
        frame->flags |= bitmap_is_low_resolution;
    return frame;
}

void release_frame_bitmap(bitmap *frame) { release_hardware_screen_bitmap(frame); } // software draws straight into the frame

void copy_frame_buffer_to_screen(const rectangle &source, const rectangle &destination)
{
    present_hardware_frame();
    platform::copy_frame_to_screen(get_area(source), get_area(destination));
}

void show_frame() { platform::show_screen(); }

void set_screen_palette(const color_table &) {} // every mode has its colours in its pixels

} // namespace vask
