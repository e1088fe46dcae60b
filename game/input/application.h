// What the screen, input and sound ask of the program around them. The shell defines these.
#pragma once

namespace vask {

struct input_sample;

const char *get_application_name();
bool application_is_inactive(); // the player has turned to another program
bool application_is_paused();   // for that reason; a network game goes on

// Takes what the system has to say: focus, closing, keys and mouse. Makes the input samples that are
// due and shows the screen when it changed. Called at the start of each pass of the main loop and
// wherever the program waits.
void pump_window_messages();

void process_input_action(const input_sample &sample);

} // namespace vask
