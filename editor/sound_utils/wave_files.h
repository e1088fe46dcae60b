// WAVE files: a RIFF form with a format chunk and a chunk of samples.
#pragma once

#include <cstdint>
#include <span>

namespace vask::editor {

struct wave_file {
    uint16_t channels = 0;
    uint32_t sample_rate = 0;
    uint16_t bits_per_sample = 0;
    std::span<const uint8_t> samples; // in the file's content; taken as linear, whatever the format says
};

// The result says what is wrong with the file; null when nothing is.
const char *read_wave_file(std::span<const uint8_t> content, wave_file &wave);

} // namespace vask::editor
