// The settings that every map needs: how the camera moves, and how formations stand.
#pragma once

namespace starter_game {

bool write_rule_tags();

} // namespace starter_game
