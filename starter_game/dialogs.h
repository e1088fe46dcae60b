// Where everything stands in the starter game's dialogs.
#pragma once

namespace starter_game {

bool write_dialogs();

} // namespace starter_game
