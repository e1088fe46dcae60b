// The list of keys that is shown while F8 is down.
#pragma once

namespace vask {

void install_key_help(); // at start-up

} // namespace vask
