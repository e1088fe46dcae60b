// What the screen, input, sound and the network ask of the program around them. The shell defines these, but for
// the camera's.
#pragma once

#include <cstdint>

namespace vask {

struct input_sample;

const char *get_application_name();
bool application_is_inactive();    // the player has turned to another program
bool application_is_paused();      // for that reason; a network game goes on
bool player_is_playing();          // else pointer and keyboard are free for other windows
uint16_t get_service_identifier(); // the number after -ten; 65535 without

// Takes what the system has to say: focus, closing, keys and mouse. Makes the input samples that are
// due and shows the screen when it changed. Called at the start of each pass of the main loop and
// wherever the program waits.
void pump_window_messages();

void process_input_action(const input_sample &sample);

// How far each of the camera's controls is pressed, -1 to 1. It stands still until they are set.
void set_observer_analog_controls(float turn, float move, float slide, float orbit, float zoom);

} // namespace vask
