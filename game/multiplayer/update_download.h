// The update that the lobby offers at login.
//
// The game asks an update server what is newer than its own files. For each file the server connects back to the game,
// at the port of the setting update_data_port. A new installer file is handed to the update program, which ends the
// game; new plug-ins are simply loaded.
#pragma once

#include <cstdint>

namespace vask {

// Asks the player first, and tells him what goes wrong.
void run_update_download(uint32_t total_size, uint32_t server_address, uint16_t port);

} // namespace vask
