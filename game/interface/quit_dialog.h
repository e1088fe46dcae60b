// The way out of a battle: quit, go on, start again, save, load. The status bar's quit button opens and
// closes it, and so does Escape.
#pragma once

namespace vask {

bool quit_dialog_can_be_made(); // its layout is there
void open_quit_dialog();        // a game of one player stands still meanwhile
void close_quit_dialog();
bool quit_dialog_is_open();

} // namespace vask
