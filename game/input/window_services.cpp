#include "input/window_services.h"

#include "cseries/codes.h"
#include "cseries/exit_procedures.h"
#include "cseries/system_services.h"
#include "input/key_codes.h"
#include "platform/clock.h"
#include "platform/display.h"
#include "platform/input.h"
#include "platform/window.h"

namespace vask {

int32_t wait_for_click_or_key(uint32_t time_out)
{
    constexpr uint32_t no_limit = 0xFFFFFFFF;
    const uint32_t start = machine_tick_count();
    for (;;) {
        platform::take_system_events();
        platform::show_screen();
        platform::input_press press;
        if (platform::take_press(press)) {
            const int16_t key = press.is_key ? find_key_code(press.code) : NONE;
            return key == NONE || key == key_windows ? -1 : get_virtual_key(key);
        }
        if (time_out != no_limit && machine_tick_count() - start >= time_out)
            return -1;
        platform::sleep_milliseconds(10);
    }
}

void hide_cursor() { platform::show_pointer(false); }
void show_cursor() { platform::show_pointer(true); }
void set_cursor_position(int16_t x, int16_t y) { platform::set_pointer(x, y); }

void kill_screen_saver()
{
    platform::allow_screen_saver(false);
    register_atexit_function(__FILE__, __LINE__, restore_screen_saver);
}

void restore_screen_saver() { platform::allow_screen_saver(true); }

} // namespace vask
