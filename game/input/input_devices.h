// The keyboard and the mouse as they are at the moment of a sample.
#pragma once

#include <cstdint>

namespace vask {

struct key_binding;

void set_direct_input_paused(bool is_paused); // while the window is inactive every key is up
void poll_input_devices();                    // once a sample
void get_cursor_position(int16_t &x, int16_t &y);
bool binding_is_down(const key_binding &binding);

} // namespace vask
