// What the world sounds like by itself: wind, water, weather, fire, birds.
//
// Each tick all that is near the listener is gathered, and what comes from the same ambient sound is
// merged. The two strongest loop on the ambient channels; the stereo channel loops what is heard everywhere.
#pragma once

#include <cstdint>

namespace vask {

struct ambient_sound_definition;

constexpr int32_t ambient_hearing_range = 24576; // in x and in y
constexpr uint16_t maximum_ambient_contributions = 7;

// Fire is heard even when the player wants no ambience.
void update_ambient_sounds(int16_t global_ambient_sound, bool wants_ambience, int16_t ticks);

int32_t get_ambient_volume_at(const ambient_sound_definition &definition, int32_t distance, int32_t volume);

} // namespace vask
