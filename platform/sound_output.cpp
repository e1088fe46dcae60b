#include "platform/sound_output.h"

#include "platform/clock.h"
#include "platform/run_options.h"

#include <AL/al.h>
#include <AL/alc.h>
#define AL_ALEXT_PROTOTYPES
#include <AL/alext.h>
#include <AL/efx.h>
#include <algorithm>
#include <cmath>
#include <utility>

namespace platform {

namespace {

struct voice_state {
    ALuint source, fading_source; // the second: what was stopped last, as a wave that is cut off clicks. Perhaps 0
    bool is_stereo;               // what is in its queue
};

struct {
    ALCdevice *device;
    ALCcontext *context;
    std::vector<voice_state> voices;
    bool is_paused;
    ALuint reverb_effect, reverb_slot; // 0: the system has none

    // On a stepped clock.
    bool is_loopback, keeps_mix;
    uint32_t mixed_until;
    int32_t frame_thousandths; // left over from the last step
    std::vector<int16_t> mix;
} output;

void mix_until_now()
{
    if (!output.is_loopback || output.mixed_until == milliseconds())
        return;
    const auto elapsed = int32_t(milliseconds() - std::exchange(output.mixed_until, milliseconds()));
    const int64_t due = int64_t{std::max(elapsed, 0)} * sound_rate + output.frame_thousandths;
    output.frame_thousandths = int32_t(due % 1000);
    const size_t kept = output.keeps_mix ? output.mix.size() : 0;
    output.mix.resize(kept + size_t(due / 1000 * 2));
    if (due >= 1000)
        alcRenderSamplesSOFT(output.device, &output.mix[kept], ALCsizei(due / 1000));
}

void open_device()
{
    constexpr ALCint loopback_format[] = {
        ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_SHORT_SOFT, ALC_FREQUENCY, sound_rate, 0};
    const bool is_stepped = clock_is_stepped();
    output.device = is_stepped ? alcLoopbackOpenDeviceSOFT(nullptr) : alcOpenDevice(nullptr);
    output.context = output.device ? alcCreateContext(output.device, is_stepped ? loopback_format : nullptr) : nullptr;
    output.is_loopback = is_stepped && output.context;
    output.mixed_until = milliseconds();
}

// Whatever is done to a voice happens after all that was due before.
voice_state *find_voice(int16_t voice)
{
    mix_until_now();
    return voice >= 0 && size_t(voice) < output.voices.size() ? &output.voices[size_t(voice)] : nullptr;
}

ALuint new_source() // 0: the system's own settings allow no more
{
    ALuint source = 0;
    alGenSources(1, &source);
    if (source) {
        alSourcei(source, AL_SOURCE_RELATIVE, AL_TRUE);
        // Stereo is heard as it was made, but a mono device may then be silent, and older versions of OpenAL don't say that it
        // is one. With them only headphones get this: two speakers sound the same without it.
        constexpr ALCenum output_mode = 0x19AC; // ALC_OUTPUT_MODE_SOFT, which their header lacks
        ALCint is_for_headphones = ALC_FALSE, mode = ALC_MONO_SOFT;
        alcGetIntegerv(output.device, ALC_HRTF_SOFT, 1, &is_for_headphones);
        alcGetIntegerv(output.device, output_mode, 1, &mode);
        if (is_for_headphones || mode != ALC_MONO_SOFT)
            alSourcei(source, AL_DIRECT_CHANNELS_SOFT, AL_TRUE);
    }
    return source;
}

ALint get_source_value(ALuint source, ALenum property)
{
    ALint value = 0;
    alGetSourcei(source, property, &value);
    return value;
}

void free_first_blocks(ALuint source, ALint count)
{
    for (; count > 0; --count) {
        ALuint buffer = 0;
        alSourceUnqueueBuffers(source, 1, &buffer);
        alDeleteBuffers(1, &buffer);
    }
}

void free_played_blocks(ALuint source) { free_first_blocks(source, get_source_value(source, AL_BUFFERS_PROCESSED)); }

void empty_source(ALuint source)
{
    alSourceStop(source);
    free_played_blocks(source);
}

void copy_settings(ALuint from, ALuint to)
{
    ALfloat value, place[3];
    for (const ALenum property : {AL_GAIN, AL_PITCH}) {
        alGetSourcef(from, property, &value);
        alSourcef(to, property, value);
    }
    alGetSourcefv(from, AL_POSITION, place);
    alSourcefv(to, AL_POSITION, place);
    alSourcei(to, AL_SOURCE_RELATIVE, get_source_value(from, AL_SOURCE_RELATIVE));
}

void open_reverb()
{
    if (!alcIsExtensionPresent(output.device, "ALC_EXT_EFX"))
        return;
    alGenAuxiliaryEffectSlots(1, &output.reverb_slot);
    alGenEffects(1, &output.reverb_effect);
    alEffecti(output.reverb_effect, AL_EFFECT_TYPE, AL_EFFECT_REVERB);
}

// The blocks of one queue all have the same number of channels.
std::vector<int16_t> convert_channels(const int16_t *samples, int32_t frames, bool to_stereo)
{
    std::vector<int16_t> converted;
    converted.reserve(size_t(frames) * (to_stereo ? 2 : 1));
    for (int32_t i = 0; i < frames; ++i) {
        if (to_stereo)
            converted.insert(converted.end(), 2, samples[i]);
        else
            converted.push_back(int16_t((samples[2 * i] + samples[2 * i + 1]) / 2));
    }
    return converted;
}

} // namespace

bool open_sound_output(int16_t voice_count)
{
    close_sound_output();
    if (!get_run_options().has_sound)
        return false;
    open_device();
    if (!output.context || !alcMakeContextCurrent(output.context)) {
        close_sound_output();
        return false;
    }
    alDistanceModel(AL_NONE);
    for (ALuint source; std::ssize(output.voices) < voice_count && (source = new_source());)
        output.voices.push_back({source, 0, false});
    if (output.voices.empty()) {
        close_sound_output();
        return false;
    }
    for (voice_state &voice : output.voices)
        voice.fading_source = new_source();
    open_reverb();
    return true;
}

void close_sound_output()
{
    for (const voice_state &voice : output.voices)
        for (const ALuint source : {voice.source, voice.fading_source}) {
            empty_source(source);
            alDeleteSources(1, &source);
        }
    if (output.reverb_slot) {
        alDeleteAuxiliaryEffectSlots(1, &output.reverb_slot);
        alDeleteEffects(1, &output.reverb_effect);
    }
    alcMakeContextCurrent(nullptr);
    if (output.context)
        alcDestroyContext(output.context);
    if (output.device)
        alcCloseDevice(output.device);
    output = {};
}

void queue_samples(int16_t voice, const int16_t *samples, int32_t count, bool is_stereo)
{
    voice_state *const state = find_voice(voice);
    const int32_t frames = is_stereo ? count / 2 : count;
    if (!state || frames <= 0)
        return;
    free_played_blocks(state->source);
    if (get_source_value(state->source, AL_BUFFERS_QUEUED) == 0) {
        alSourcei(state->source, AL_BUFFER, 0);
        state->is_stereo = is_stereo;
    }
    std::vector<int16_t> converted;
    if (is_stereo != state->is_stereo) {
        converted = convert_channels(samples, frames, state->is_stereo);
        samples = converted.data();
    }
    ALuint buffer = 0;
    alGenBuffers(1, &buffer);
    alBufferData(buffer, state->is_stereo ? AL_FORMAT_STEREO16 : AL_FORMAT_MONO16, samples, frames * (state->is_stereo ? 4 : 2),
        sound_rate);
    alSourceQueueBuffers(state->source, 1, &buffer);
    if (get_source_value(state->source, AL_SOURCE_STATE) == AL_PLAYING)
        return;
    // It may have run dry while the block was copied, and would then begin again with what it has played.
    free_first_blocks(state->source, get_source_value(state->source, AL_BUFFERS_QUEUED) - 1);
    alSourcePlay(state->source);
}

void queue_samples_as_mono(int16_t voice, const int16_t *stereo_samples, int32_t count)
{
    queue_samples(voice, convert_channels(stereo_samples, count / 2, false).data(), count / 2, false);
}

int16_t count_queued_blocks(int16_t voice)
{
    const voice_state *const state = find_voice(voice);
    if (!state)
        return 0;
    free_played_blocks(state->source);
    return int16_t(get_source_value(state->source, AL_BUFFERS_QUEUED));
}

void stop_voice(int16_t voice)
{
    voice_state *const state = find_voice(voice);
    if (!state)
        return;
    if (state->fading_source && get_source_value(state->source, AL_SOURCE_STATE) == AL_PLAYING) {
        std::swap(state->source, state->fading_source);
        copy_settings(state->fading_source, state->source);
        alSourcef(state->fading_source, AL_GAIN, 0); // which the mixer reaches step by step
    }
    empty_source(state->source);
}

void pause_sound_output(bool pause)
{
    if (std::exchange(output.is_paused, pause) == pause)
        return;
    mix_until_now();
    for (const voice_state &voice : output.voices) {
        const ALint state = get_source_value(voice.source, AL_SOURCE_STATE);
        if (pause && state == AL_PLAYING)
            alSourcePause(voice.source);
        else if (!pause && state == AL_PAUSED)
            alSourcePlay(voice.source);
    }
}

void set_voice_volume(int16_t voice, float gain)
{
    if (const voice_state *const state = find_voice(voice))
        alSourcef(state->source, AL_GAIN, std::clamp(gain, 0.0f, 1.0f));
}

void set_voice_speed(int16_t voice, float factor)
{
    if (const voice_state *const state = find_voice(voice))
        alSourcef(state->source, AL_PITCH, std::clamp(factor, 0.01f, 100.0f));
}

void set_voice_balance(int16_t voice, float balance)
{
    const voice_state *const state = find_voice(voice);
    if (!state)
        return;
    balance = std::clamp(balance, -1.0f, 1.0f);
    alSourcei(state->source, AL_SOURCE_RELATIVE, AL_TRUE);
    alSource3f(state->source, AL_POSITION, balance, 0, -std::sqrt(1 - balance * balance));
}

void set_voice_place(int16_t voice, float x, float y, float z)
{
    if (const voice_state *const state = find_voice(voice)) {
        alSourcei(state->source, AL_SOURCE_RELATIVE, AL_FALSE);
        alSource3f(state->source, AL_POSITION, x, y, z);
    }
}

void set_listener(float x, float y, float z, float front_x, float front_z)
{
    if (!output.context)
        return;
    mix_until_now();
    const ALfloat orientation[] = {front_x, 0, front_z, 0, 1, 0};
    alListener3f(AL_POSITION, x, y, z);
    alListenerfv(AL_ORIENTATION, orientation);
}

void send_voice_to_reverb(int16_t voice)
{
    if (const voice_state *const state = find_voice(voice); state && output.reverb_slot)
        for (const ALuint source : {state->source, state->fading_source})
            alSource3i(source, AL_AUXILIARY_SEND_FILTER, ALint(output.reverb_slot), 0, AL_FILTER_NULL);
}

void set_reverb(float volume, float decay_seconds, float damping)
{
    if (!output.reverb_slot)
        return;
    if (decay_seconds <= 0) {
        alAuxiliaryEffectSloti(output.reverb_slot, AL_EFFECTSLOT_EFFECT, AL_EFFECT_NULL);
        return;
    }
    alEffectf(output.reverb_effect, AL_REVERB_GAIN, std::clamp(volume, AL_REVERB_MIN_GAIN, AL_REVERB_MAX_GAIN));
    alEffectf(output.reverb_effect, AL_REVERB_DECAY_TIME,
        std::clamp(decay_seconds, AL_REVERB_MIN_DECAY_TIME, AL_REVERB_MAX_DECAY_TIME));
    alEffectf(output.reverb_effect, AL_REVERB_DECAY_HFRATIO,
        std::clamp(damping, AL_REVERB_MIN_DECAY_HFRATIO, AL_REVERB_MAX_DECAY_HFRATIO));
    alAuxiliaryEffectSloti(output.reverb_slot, AL_EFFECTSLOT_EFFECT, ALint(output.reverb_effect));
}

std::vector<int16_t> take_sound_mix()
{
    mix_until_now();
    if (!std::exchange(output.keeps_mix, true))
        output.mix.clear();
    return std::exchange(output.mix, {});
}

} // namespace platform
