#include "input/input_devices.h"

#include "cseries/system_services.h"
#include "input/key_codes.h"
#include "input/key_sets.h"
#include "platform/input.h"

namespace vask {

namespace {

bool devices_are_paused;

bool button_is_down(uint16_t code)
{
    switch (code) {
    case mouse_left: return platform::button_is_down(platform::left_button);
    case mouse_right: return platform::button_is_down(platform::right_button);
    case mouse_middle: return platform::button_is_down(platform::middle_button);
    default: return false;
    }
}

} // namespace

void set_direct_input_paused(bool is_paused)
{
    devices_are_paused = is_paused;
    platform::skip_input();
}

void poll_input_devices() { platform::apply_input_until(get_timer_task_time()); }

void get_cursor_position(int16_t &x, int16_t &y) { platform::get_pointer(x, y); }

bool binding_is_down(const key_binding &binding)
{
    if (devices_are_paused)
        return false;
    if (binding.device == mouse_device)
        return button_is_down(binding.code);
    if (binding.device != keyboard_device)
        return false;
    const platform_keys keys = get_platform_keys(static_cast<int16_t>(binding.code));
    return (keys.first && platform::key_is_down(keys.first)) || (keys.second && platform::key_is_down(keys.second));
}

} // namespace vask
