// The sound manager's channels, as far as ambient sound shares them.
#pragma once

#include "sound/sound_driver.h"

namespace vask {

struct sound_definition;

constexpr int16_t number_of_ordinary_channels = 5;
constexpr int16_t first_ambient_channel = 5, number_of_ambient_channels = 2;

// Draws pitch and volume. The distance counts only when it attenuates.
sound_parameters compute_sound_parameters(
    const sound_definition &definition, const world_point3d *location, int32_t pitch, bool attenuates);
int16_t choose_sound_permutation(int16_t sound); // NONE: it is silent this time

int16_t get_channel_sound(int16_t channel);                                                   // NONE: idle
void start_sound_channel(int16_t channel, int16_t sound, const sound_parameters &parameters); // with nothing queued yet
bool queue_sound_permutation(int16_t channel, int16_t permutation);                           // false: it can't be played
void apply_sound_parameters(int16_t channel, const sound_parameters &parameters, bool force);
void stop_sound_channel(int16_t channel);

} // namespace vask
