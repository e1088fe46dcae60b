// Sound: a few voices, each playing a queue of sample blocks.
//
// Samples are 16 bits, 22050 a second. A block is copied when it is queued, and the system plays one
// after the other without a gap: no thread and nothing to refill. Without a sound card, or when the
// run has no sound, opening fails and all other calls do nothing. On a stepped clock no device is
// used: the voices are mixed in memory as the clock moves.
#pragma once

#include <cstdint>
#include <vector>

namespace platform {

constexpr int32_t sound_rate = 22050;

bool open_sound_output(int16_t voice_count); // the system may allow fewer: the last ones are mute then
void close_sound_output();

void queue_samples(int16_t voice, const int16_t *samples, int32_t count, bool is_stereo); // stereo: left, right, ...
void queue_samples_as_mono(int16_t voice, const int16_t *stereo_samples, int32_t count);
int16_t count_queued_blocks(int16_t voice); // that have not played to their end
void stop_voice(int16_t voice);             // and empties its queue
void pause_sound_output(bool pause);        // all voices stand still, and later go on from there

void set_voice_volume(int16_t voice, float gain);  // 1 is full
void set_voice_speed(int16_t voice, float factor); // 1 is the samples' own rate

// A mono voice is heard either from a side or from a place around the listener. Distance does not
// make it quieter: that is the volume's part.
void set_voice_balance(int16_t voice, float balance); // -1 left, 1 right
void set_voice_place(int16_t voice, float x, float y, float z);
void set_listener(float x, float y, float z, float front_x, float front_z); // y is up

// The sound of the room around the listener, where the system can do it. No decay time: none.
void set_reverb(float volume, float decay_seconds, float damping);
void send_voice_to_reverb(int16_t voice); // the others stay dry

// On a stepped clock: the stereo mix since the last call. The first call starts keeping it.
std::vector<int16_t> take_sound_mix();

} // namespace platform
