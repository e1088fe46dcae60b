// A block of sound with its description, converted in place: to packets and back, and between sample widths.
#pragma once

#include <cstdint>
#include <vector>

namespace vask::editor {

enum sound_format : int16_t {
    linear_sound = 0, // signed 16 bits in the machine's order, or bytes with silence at 128; left, right, ...
    ima4_sound = 2,   // packets as a tag holds them: see sound/ima4.h
};

struct sound_intermediate {
    sound_format format = linear_sound;
    int16_t bits_per_sample = 16; // 8 or 16: of the samples, also when they are compressed
    uint32_t sample_rate = 0;     // frames a second; nothing here resamples
    int32_t channels = 1;
    std::vector<uint8_t> data;
};

// Of all channels together. Packets are filled up with silence.
int32_t get_sound_intermediate_sample_count(const sound_intermediate &sound); // while it is compressed: packets
int32_t get_sound_intermediate_packet_count(const sound_intermediate &sound); // once it is compressed

// False: packets hold one or two channels, and the sound stays as it is.
bool set_sound_intermediate_format(sound_intermediate &sound, sound_format format);
bool compress_sound_intermediate(sound_intermediate &sound);
bool decompress_sound_intermediate(sound_intermediate &sound); // to 16 bits
bool set_sound_intermediate_bits_per_sample(sound_intermediate &sound, int16_t bits);

} // namespace vask::editor
