// Messages over the view: what players say, what happens, what went wrong.
//
// The newest line stands at the bottom; each fades after three seconds. While a key is held the last
// ten are shown again.
#pragma once

#include "cseries/codes.h"

#include <cstdint>
#include <span>

namespace vask {

struct overlay_canvas;

constexpr int32_t message_history_length = 10;
struct message_history_entry { // stored
    int16_t player; // who said it; NONE: nobody
    char text[256];
};
static_assert(sizeof(message_history_entry) == 258);

// Between maps there are no messages. Replacing changes the newest line.
void add_screen_message(bool replaces, const char *format, ...) __attribute__((format(printf, 2, 3)));
void add_screen_message_text(bool replaces, int16_t player, const char *text);

std::span<const message_history_entry> get_message_history(); // oldest first
void set_message_history(const message_history_entry *entries, uint16_t count);

// The game can't go on. Only the first reason counts.
constexpr int16_t halt_out_of_sync = 0, halt_network_start_failed = 1;
void show_halt_message(int16_t message);
int16_t get_halt_message(); // NONE

// The overlays' part.
void initialize_screen_messages_for_new_map();
void dispose_screen_messages_for_map();
void draw_screen_messages(overlay_canvas &canvas, int16_t bottom);
void draw_halt_message(overlay_canvas &canvas);

} // namespace vask
