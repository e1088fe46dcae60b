// What dialogs ask of the main loop while they keep it waiting. The shell defines these.
#pragma once

namespace vask {

void run_main_loop_pass(); // a modal dialog enters it again from within
void redraw_screen();

} // namespace vask
