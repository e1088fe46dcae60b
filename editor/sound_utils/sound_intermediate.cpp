#include "editor/sound_utils/sound_intermediate.h"

#include "sound/ima4.h"

#include <algorithm>

namespace vask::editor {

namespace {

constexpr int32_t silent_byte = 128;

bool fits_packets(const sound_intermediate &sound) { return sound.channels == 1 || sound.channels == 2; }

// Those of a linear sound's whole frames.
std::vector<int16_t> get_samples(const sound_intermediate &sound)
{
    std::vector<int16_t> samples(static_cast<size_t>(get_sound_intermediate_sample_count(sound)));
    if (sound.bits_per_sample == 16)
        std::copy_n(sound.data.begin(), 2 * samples.size(), reinterpret_cast<uint8_t *>(samples.data()));
    else
        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] = static_cast<int16_t>((sound.data[i] - silent_byte) * 256);
    return samples;
}

void set_samples(sound_intermediate &sound, const std::vector<int16_t> &samples, int16_t bits)
{
    sound.format = linear_sound;
    sound.bits_per_sample = bits;
    sound.data.resize(samples.size() * static_cast<size_t>(bits / 8));
    if (bits == 16)
        std::copy_n(reinterpret_cast<const uint8_t *>(samples.data()), sound.data.size(), sound.data.begin());
    else
        for (size_t i = 0; i < samples.size(); ++i)
            sound.data[i] = static_cast<uint8_t>((samples[i] >> 8) + silent_byte);
}

} // namespace

int32_t get_sound_intermediate_sample_count(const sound_intermediate &sound)
{
    if (sound.channels < 1)
        return 0;
    const int32_t unit = sound.format == ima4_sound ? ima4_packet_size : sound.bits_per_sample / 8;
    return static_cast<int32_t>(sound.data.size()) / unit / sound.channels * sound.channels;
}

int32_t get_sound_intermediate_packet_count(const sound_intermediate &sound)
{
    if (sound.format == ima4_sound)
        return get_sound_intermediate_sample_count(sound);
    const int32_t frames = get_sound_intermediate_sample_count(sound) / std::max(sound.channels, 1);
    return (frames + ima4_packet_samples - 1) / ima4_packet_samples * sound.channels;
}

bool set_sound_intermediate_format(sound_intermediate &sound, sound_format format)
{
    return format == ima4_sound ? compress_sound_intermediate(sound) : decompress_sound_intermediate(sound);
}

bool compress_sound_intermediate(sound_intermediate &sound)
{
    if (sound.format == linear_sound && fits_packets(sound)) {
        sound.data = compress_samples(get_samples(sound), sound.channels);
        sound.format = ima4_sound;
    }
    return sound.format == ima4_sound;
}

bool decompress_sound_intermediate(sound_intermediate &sound)
{
    if (sound.format == ima4_sound && fits_packets(sound))
        set_samples(sound, expand_packets(sound.data, sound.channels), 16);
    return sound.format == linear_sound;
}

bool set_sound_intermediate_bits_per_sample(sound_intermediate &sound, int16_t bits)
{
    if (bits == sound.bits_per_sample)
        return true;
    const sound_format format = sound.format;
    if (!decompress_sound_intermediate(sound))
        return false;
    set_samples(sound, get_samples(sound), bits);
    return set_sound_intermediate_format(sound, format);
}

} // namespace vask::editor
