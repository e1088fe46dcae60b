// The list of keys that is shown while F8 is down.
#pragma once

namespace vask {

void install_key_help_overlay(); // at start-up
bool key_help_is_shown();

} // namespace vask
