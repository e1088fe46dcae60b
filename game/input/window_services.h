// The pointer, the screen saver, and waiting for the player.
#pragma once

#include <cstdint>

namespace vask {

// The virtual key code of a key press; -1 for a mouse press or when the time is over. 0xFFFFFFFF: no
// limit. The game stands still meanwhile.
int32_t wait_for_click_or_key(uint32_t time_out);

void hide_cursor();
void show_cursor();
void set_cursor_position(int16_t x, int16_t y); // in screen pixels

void kill_screen_saver(); // until the program ends
void restore_screen_saver();

} // namespace vask
