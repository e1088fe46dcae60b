#include "sound/ima4.h"

#include "cseries/byte_swapping.h"

#include <algorithm>
#include <cstdlib>

namespace vask {

namespace {

constexpr int32_t last_step_index = 88;
constexpr int16_t steps[last_step_index + 1] = {7, 8, 9, 10, 11, 12, 13, 14, 16, 17, 19, 21, 23, 25, 28, 31, 34, 37, 41, 45, 50,
    55, 60, 66, 73, 80, 88, 97, 107, 118, 130, 143, 157, 173, 190, 209, 230, 253, 279, 307, 337, 371, 408, 449, 494, 544, 598,
    658, 724, 796, 876, 963, 1060, 1166, 1282, 1411, 1552, 1707, 1878, 2066, 2272, 2499, 2749, 3024, 3327, 3660, 4026, 4428,
    4871, 5358, 5894, 6484, 7132, 7845, 8630, 9493, 10442, 11487, 12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086,
    29794, 32767};
constexpr int8_t index_changes[8] = {-1, -1, -1, -1, 2, 4, 6, 8};
constexpr int32_t negative = 8;

inline void apply_code(int32_t code, int32_t &step_index, int32_t &predictor)
{
    const int32_t step = steps[step_index];
    const int32_t difference = (step >> 3) + (code >> 2 & 1) * step + (code >> 1 & 1) * (step >> 1) + (code & 1) * (step >> 2);
    predictor = std::clamp(predictor + (code & negative ? -difference : difference), -32768, 32767);
    step_index = std::clamp(step_index + index_changes[code & 7], 0, last_step_index);
}

int32_t choose_code(int32_t difference, int32_t step)
{
    int32_t code = difference < 0 ? negative : 0, rest = std::abs(difference);
    for (int32_t bit = 4; bit; bit >>= 1, step >>= 1)
        if (rest >= step) {
            code |= bit;
            rest -= step;
        }
    return code;
}

} // namespace

void decode_ima4_packet(uint16_t header, const uint8_t *codes, int16_t *samples, int32_t count)
{
    int32_t predictor = static_cast<int16_t>(header & 0xFF80), step_index = std::min(header & 0x7F, last_step_index);
    for (int32_t i = 0; i < count; ++i) {
        apply_code(codes[i / 2] >> 4 * (i & 1) & 15, step_index, predictor);
        samples[i] = static_cast<int16_t>(predictor);
    }
}

void encode_ima4_samples(const int16_t *samples, int32_t count, uint8_t *codes, int32_t &step_index, int32_t &predictor)
{
    step_index = std::clamp(step_index, 0, last_step_index);
    int32_t kept = 0;
    for (int32_t i = 0; i < count; ++i) {
        const int32_t code = choose_code(samples[i] - predictor, steps[step_index]);
        if (i & 1)
            codes[i / 2] = static_cast<uint8_t>(code << 4 | kept);
        kept = code;
        apply_code(code, step_index, predictor);
    }
}

std::vector<uint8_t> compress_samples(std::span<const int16_t> samples, int32_t channels)
{
    const size_t group_samples = ima4_packet_samples * channels;
    const size_t groups = (samples.size() + group_samples - 1) / group_samples;
    std::vector<uint8_t> packets(groups * channels * ima4_packet_size);
    for (int32_t channel = 0; channel < channels; ++channel) {
        int32_t step_index = 0, predictor = 0;
        for (size_t group = 0; group < groups; ++group) {
            int16_t block[ima4_packet_samples] = {};
            for (size_t i = 0, from = group * group_samples + channel; i < std::size(block) && from < samples.size();
                 ++i, from += channels)
                block[i] = samples[from];
            uint8_t *packet = &packets[(group * channels + channel) * ima4_packet_size];
            if (group == 0) { // a trial finds the step: a loop that began with the smallest would click
                predictor = block[0];
                encode_ima4_samples(block, 16, packet + 2, step_index, predictor);
                predictor = block[0];
            }
            predictor = std::min(predictor + 64, 32767) & ~0x7F; // as much of it as the decoder will know
            write_big_endian_16(packet, make_ima4_header(predictor, step_index));
            encode_ima4_samples(block, ima4_packet_samples, packet + 2, step_index, predictor);
        }
    }
    return packets;
}

std::vector<int16_t> expand_packets(std::span<const uint8_t> packets, int32_t channels)
{
    const size_t count = packets.size() / ima4_packet_size / channels * channels;
    std::vector<int16_t> samples(count * ima4_packet_samples);
    for (size_t number = 0; number < count; ++number) {
        const uint8_t *packet = &packets[number * ima4_packet_size];
        int16_t block[ima4_packet_samples];
        decode_ima4_packet(read_big_endian_16(packet), packet + 2, block);
        const size_t channel = number % channels, first = (number - channel) * ima4_packet_samples + channel;
        for (size_t i = 0; i < std::size(block); ++i)
            samples[first + i * channels] = block[i];
    }
    return samples;
}

} // namespace vask
