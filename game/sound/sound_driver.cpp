#include "sound/sound_driver.h"

#include "cseries/errors.h"
#include "platform/run_options.h"
#include "platform/sound_output.h"
#include "simulation/presentation.h"
#include "simulation/world/mesh_file.h"
#include "sound/sound_definitions.h"

#include <algorithm>
#include <cmath>

namespace vask {

namespace {

constexpr int16_t number_of_voices = movie_voice + 1;

// A voice at this balance is about six decibels softer on the far side.
constexpr float balance_of_half_gain = 0.27f;

struct channel_settings {
    int32_t volume, pitch;
    float balance;
    bool is_placed;
};

struct {
    bool is_3d;
    channel_settings last[number_of_sound_channels];
} driver;

float get_balance(int32_t left, int32_t right)
{
    left = std::clamp(left, 0, full_sound_volume);
    right = std::clamp(right, 0, full_sound_volume);
    if (left == right)
        return 0;
    const float far_gain = get_volume_gain(std::min(left, right) * full_sound_volume / std::max(left, right));
    const float balance = 3 * balance_of_half_gain * (1 - far_gain) / (1 + far_gain);
    return left < right ? balance : -balance;
}

// In cells, with y up. Seen from above the world's angles turn left, and so do the output's.
struct place {
    float x, y, z;
};
place get_place(const world_point3d &point)
{
    constexpr float cell = world_one;
    return {-point.x / cell, point.z / cell, point.y / cell};
}

} // namespace

bool initialize_sound_driver()
{
    if (!platform::open_sound_output(number_of_voices)) {
        if (platform::get_run_options().has_sound)
            log_message(nullptr, NONE, "No sound driver detected!");
        return false;
    }
    for (int16_t voice = 0; voice < stereo_channel; ++voice)
        platform::send_voice_to_reverb(voice);
    return true;
}

void dispose_sound_driver() { platform::close_sound_output(); }

void open_sound_channels(bool is_3d) { driver = {.is_3d = is_3d}; }

void close_sound_channels()
{
    platform::set_reverb(0, 0, 0);
    for (int16_t channel = 0; channel < number_of_sound_channels; ++channel)
        stop_sound_channel_buffer(channel);
}

void queue_sound_channel_samples(int16_t channel, const sampled_sound &sound)
{
    if (get_sound_channel_state(channel) == channel_is_full)
        return;
    const auto count = static_cast<int32_t>(sound.samples.size());
    if (sound.is_stereo && channel != stereo_channel) // only mono has a direction
        platform::queue_samples_as_mono(channel, sound.samples.data(), count);
    else
        platform::queue_samples(channel, sound.samples.data(), count, sound.is_stereo);
}

sound_channel_state get_sound_channel_state(int16_t channel)
{
    return static_cast<sound_channel_state>(std::min<int16_t>(platform::count_queued_blocks(channel), channel_is_full));
}

void stop_sound_channel_buffer(int16_t channel) { platform::stop_voice(channel); }

void set_sound_channel_parameters(int16_t channel, const sound_parameters &parameters, bool force)
{
    const channel_settings now = {parameters.volume, parameters.pitch,
        get_balance(parameters.left_volume, parameters.right_volume), driver.is_3d && parameters.is_positioned};
    channel_settings &last = driver.last[channel];
    if (force || now.volume != last.volume)
        platform::set_voice_volume(channel, get_volume_gain(now.volume));
    if (force || now.pitch != last.pitch)
        platform::set_voice_speed(channel, now.pitch > 0 ? static_cast<float>(now.pitch) / normal_pitch : 1);
    if (now.is_placed) {
        const place where = get_place(parameters.location);
        platform::set_voice_place(channel, where.x, where.y, where.z);
    } else if (force || last.is_placed || now.balance != last.balance) {
        platform::set_voice_balance(channel, now.balance);
    }
    last = now;
}

void update_sound_listener(const sound_listener &listener)
{
    const place where = get_place(listener.position);
    const place front = get_place({cosine_of(listener.facing), sine_of(listener.facing), 0});
    platform::set_listener(where.x, where.y, where.z, front.x, front.z);
}

void set_reverb_environment()
{
    const mesh_header *map = get_mesh_header();
    if (driver.is_3d && map && map->reverb_environment != NONE &&
        std::isfinite(map->reverb_volume + map->reverb_decay_time + map->reverb_damping))
        platform::set_reverb(map->reverb_volume, map->reverb_decay_time, map->reverb_damping);
    else
        platform::set_reverb(0, 0, 0);
}

float get_volume_gain(int32_t volume)
{
    if (volume <= 0)
        return 0;
    const float hundredths_of_decibels =
        std::trunc(300 * std::log2(static_cast<float>(std::min(volume, full_sound_volume))) - 2400);
    return std::pow(10.0f, hundredths_of_decibels / 2000);
}

} // namespace vask
