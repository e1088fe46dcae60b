// The bar at the bottom of the view while an order needs more from the player: its caption, the line
// for names and chat, and the list of players or teams to choose from.
#pragma once

#include "cseries/codes.h"

#include <cstdint>

namespace vask {

struct input_sample;
struct overlay_canvas;

void set_command_mode_caption(const char *title, const char *subtitle); // null: none

enum text_entry_state : int16_t { text_entry_closed, text_entry_open, text_entry_accepted, text_entry_cancelled };
void open_text_entry(const char *text, int16_t maximum_length);
void close_text_entry();
bool text_entry_is_open();
bool text_entry_handle_input(const input_sample &sample);       // true: the sample is used up
text_entry_state get_chat_entry_text(char *text, int16_t size); // nothing is written while it is closed

enum command_choice : int16_t { choice_none = NONE, choice_team_mates, choice_teams };
void set_command_mode_choice(command_choice choice);

// The players and teams of the choices, in the order of their numbers. NONE: no such number.
int16_t get_team_mate_choice(int32_t number); // 0 is the first
int16_t get_team_choice(int32_t number);

// The overlays' part.
void initialize_command_line_for_new_map();
int16_t get_command_line_height(const overlay_canvas &canvas); // 0: no caption
void draw_command_line(overlay_canvas &canvas);
void draw_choice_list(overlay_canvas &canvas, int16_t bottom);

} // namespace vask
