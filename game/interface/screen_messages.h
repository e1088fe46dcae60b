// Messages over the view: what players say, what happens, what went wrong.
//
// The newest line stands at the bottom; each fades after three seconds. While a key is held the last
// ten are shown again.
#pragma once

#include "cseries/codes.h"
#include "simulation/match/recording_format.h"

#include <cstdint>
#include <span>

namespace vask {

struct overlay_canvas;

std::span<const message_history_entry> get_message_history(); // oldest first
void set_message_history(const message_history_entry *entries, uint16_t count);

enum message_mode : int16_t { messages_in_battle = 1 }; // how many lines are shown, and how long
void set_message_mode(int16_t mode);

int16_t get_halt_message(); // NONE

// The overlays' part.
void initialize_screen_messages_for_new_map();
void dispose_screen_messages_for_map();
void draw_screen_messages(overlay_canvas &canvas, int16_t bottom);
void draw_halt_message(overlay_canvas &canvas);

} // namespace vask
