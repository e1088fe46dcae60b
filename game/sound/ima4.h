// IMA ADPCM in self-contained packets: 64 samples of 16 bits in 34 bytes.
//
// A packet begins with a big-endian word: the upper nine bits of the predictor, and the step index.
// Stereo packets alternate, left first.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace vask {

constexpr int32_t ima4_packet_size = 34, ima4_packet_samples = 64;

constexpr uint16_t make_ima4_header(int32_t predictor, int32_t step_index)
{
    return static_cast<uint16_t>((predictor & 0xFF80) | (step_index & 0x7F));
}

void decode_ima4_packet(uint16_t header, const uint8_t *codes, int16_t *samples, int32_t count = ima4_packet_samples);
void encode_ima4_samples(const int16_t *samples, int32_t count, uint8_t *codes, int32_t &step_index, int32_t &predictor);

// Whole sounds of one or two interleaved channels. The last packet is filled up with silence, so what
// is to loop needs a multiple of 64 frames.
std::vector<uint8_t> compress_samples(std::span<const int16_t> samples, int32_t channels);
std::vector<int16_t> expand_packets(std::span<const uint8_t> packets, int32_t channels);

} // namespace vask
