// The sound manager's channels as voices of the sound output.
//
// A channel holds at most two blocks of samples. Here volumes become gains, left and right a balance,
// and places of the world places around the listener.
#pragma once

#include "cseries/world_math.h"

namespace vask {

struct sampled_sound;
struct sound_listener;

constexpr int16_t number_of_sound_channels = 8;
constexpr int16_t stereo_channel = 7; // all others are mono
constexpr int16_t disc_voice = 8, movie_voice = 9;

struct sound_parameters {
    int32_t base_volume; // 0 to 256
    int32_t volume;      // what the distance leaves of it
    int32_t left_volume, right_volume;
    int32_t pitch; // 256 is normal
    int16_t loudness;
    bool is_positioned;
    world_point3d location;
};

enum sound_channel_state : int16_t { channel_is_idle, channel_is_playing, channel_is_full };

bool initialize_sound_driver(); // false: there is no sound device
void dispose_sound_driver();

void open_sound_channels(bool is_3d);
void close_sound_channels();

void queue_sound_channel_samples(int16_t channel, const sampled_sound &sound); // a full channel takes nothing
sound_channel_state get_sound_channel_state(int16_t channel);
void stop_sound_channel_buffer(int16_t channel);
void set_sound_channel_parameters(int16_t channel, const sound_parameters &parameters, bool force);

// With 3D sound only.
void update_sound_listener(const sound_listener &listener);
void set_reverb_environment(); // the loaded map's

float get_volume_gain(int32_t volume); // half the volume is three decibels softer; 0 is silence

} // namespace vask
