// The movie before the first menu: a slow flight down the valley at dawn, to where the armies wait.
#pragma once

namespace starter_game {

bool write_prologue();

} // namespace starter_game
