// The settings that every map needs: how the camera moves, how formations stand, and what is announced.
#pragma once

namespace starter_game {

bool write_rule_tags();

} // namespace starter_game
