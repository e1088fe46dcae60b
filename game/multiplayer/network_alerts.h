// Small dialogs that tell the player of a network game something, or ask him for it.
#pragma once

namespace vask {

// Each waits for the player's answer, and the network waits with it.
void show_network_alert(const char *text, const char *button_label);
void show_network_alert(const char *text);                  // with "OK"
void show_missing_plugins(const char *lines);               // the first five
void show_join_refusal(const char *reason, void (*idle)()); // called after each pass of the main loop
bool ask_game_password(char (&password)[32]);               // false: cancelled

} // namespace vask
