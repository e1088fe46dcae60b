// Texts that are drawn over the view: messages, a caption in the middle, the command line.
#pragma once

namespace vask {

void initialize_screen_overlays(); // at start-up
bool initialize_screen_overlays_for_new_map();
void dispose_screen_overlays_for_map();

} // namespace vask
