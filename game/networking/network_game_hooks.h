// What the lock step and the waits of a network game ask of the game around them, which defines these.
#pragma once

namespace vask {

void idle_network_game(); // one pass of the transport, in dialogs and waits
void report_game_to_lobby();

} // namespace vask
