// The creatures as units: those that live on their own, and the straw figure, which does not.
#pragma once

namespace starter_game {

bool write_wildlife_tags();

} // namespace starter_game
