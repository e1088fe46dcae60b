// The pictures of the starter game's interface: dark wood and gold, parchment-coloured letters.
#pragma once

namespace starter_game {

bool write_interface_art();

} // namespace starter_game
