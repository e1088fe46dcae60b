#include "starter_game/sounds/waves.h"

#include "platform/sound_output.h"
#include "sound/ima4.h"
#include "starter_game/art/solids.h"

#include <algorithm>

namespace starter_game {

namespace {

constexpr double rate = platform::sound_rate;

// What is left after one frame.
double get_decay_factor(double decay)
{
    const double x = 1 / (decay * rate);
    return (2 - x) / (2 + x);
}

double find_peak(const wave &it)
{
    double peak = 1e-9;
    for (double sample : it.samples)
        peak = std::max(peak, std::abs(sample));
    return peak;
}

int16_t to_sample(double value) { return static_cast<int16_t>(std::clamp(value, -1.0, 1.0) * 32767); }

// Two integrators in a ring; its frequency may move freely.
void filter(std::vector<double> &samples, const curve &frequency, double sharpness, bool passes_band)
{
    double first = 0, second = 0, step = 0, scale = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        if (i % 16 == 0) {
            const double angle = 180 * follow(frequency, double(i) / samples.size()) / rate;
            step = sine(angle) / cosine(angle);
            scale = 1 / (1 + step * (step + 1 / sharpness));
        }
        const double band = scale * (first + step * (samples[i] - second)), low = second + step * band;
        first = 2 * band - first + 1e-20; // never so small that the processor slows down
        second = 2 * low - second;
        samples[i] = passes_band ? band / sharpness : low;
    }
}

} // namespace

double follow(const curve &values, double part)
{
    const double place = part * (values.size() - 1);
    const size_t before = std::min(static_cast<size_t>(place), values.size() - 1),
                 after = std::min(before + 1, values.size() - 1);
    return values[before] + (values[after] - values[before]) * (place - before);
}

size_t count_frames(double seconds) { return static_cast<size_t>(seconds * rate); }

wave &wave::low(const curve &frequency)
{
    filter(samples, frequency, 0.7, false);
    return *this;
}

wave &wave::band(const curve &frequency, double sharpness)
{
    filter(samples, frequency, sharpness, true);
    return *this;
}

wave &wave::shape(const curve &loudness)
{
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] *= follow(loudness, double(i) / samples.size());
    return *this;
}

wave &wave::die_away(double attack, double decay)
{
    const double factor = get_decay_factor(decay), end = samples.size();
    double rest = 1;
    for (size_t i = 0; i < samples.size(); ++i, rest *= factor)
        samples[i] *= rest * std::min({1.0, i / (attack * rate), 5 * (end - i) / end});
    return *this;
}

wave &wave::level(double peak) { return shape({peak / find_peak(*this)}); }

wave &wave::add(const wave &other, double gain, double start)
{
    const size_t first = count_frames(start);
    samples.resize(std::max(samples.size(), first + other.samples.size()));
    for (size_t i = 0; i < other.samples.size(); ++i)
        samples[first + i] += gain * other.samples[i];
    return *this;
}

wave &wave::echo(double share, double decay, int32_t room)
{
    samples.resize(samples.size() + count_frames(4 * decay));
    wave echoes = {std::vector<double>(samples.size())};
    for (const int32_t delay : {647, 739, 829, 937, 1021, 1151}) {
        std::vector<double> line(delay + 23 * room);
        const double x = line.size() / (decay * rate), kept = (2 - x) / (2 + x);
        double dull = 0;
        for (size_t i = 0, place = 0; i < samples.size(); ++i, place = place + 1 == line.size() ? 0 : place + 1) {
            echoes.samples[i] += dull += 0.6 * (line[place] - dull);
            line[place] = samples[i] + kept * dull + 1e-20;
        }
    }
    for (const int32_t delay : {113, 277}) { // scatters each echo into many
        std::vector<double> line(delay + 7 * room);
        for (size_t i = 0; i < samples.size(); ++i) {
            const double delayed = line[i % line.size()], entering = echoes.samples[i] + 0.6 * delayed;
            line[i % line.size()] = entering;
            echoes.samples[i] = delayed - 0.6 * entering;
        }
    }
    return add(echoes, share / 6);
}

wave &wave::loop(double overlap)
{
    const size_t shared = count_frames(overlap);
    const size_t length = (samples.size() - shared) / vask::ima4_packet_samples * vask::ima4_packet_samples;
    for (size_t i = 0; i < shared; ++i)
        samples[i] = samples[i] * sine(90.0 * i / shared) + samples[length + i] * cosine(90.0 * i / shared);
    samples.resize(length);
    return *this;
}

wave &wave::round_off()
{
    const double inaudible = find_peak(*this) / 200;
    while (!samples.empty() && std::abs(samples.back()) < inaudible)
        samples.pop_back();
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] *= std::min({1.0, i / (0.001 * rate), (samples.size() - 1 - i) / (0.02 * rate)});
    return *this;
}

wave make_noise(double seconds, dice &roll)
{
    wave it = {std::vector<double>(count_frames(seconds))};
    for (double &sample : it.samples)
        sample = roll(-1, 1);
    return it;
}

wave make_crackle(double seconds, const curve &per_second, dice &roll)
{
    wave it = {std::vector<double>(count_frames(seconds))};
    for (size_t i = 0; i < it.samples.size(); ++i)
        if (roll(0, rate) < follow(per_second, double(i) / it.samples.size())) {
            const double size = roll(-1, 1);
            it.samples[i] = size * std::abs(size);
        }
    return it;
}

wave make_ring(double frequency, double decay)
{
    wave it = {std::vector<double>(count_frames(6 * decay))};
    const double kept = get_decay_factor(decay), angle = 360 * frequency / rate;
    const double turn_x = kept * cosine(angle), turn_y = kept * sine(angle);
    double x = 1, y = 0;
    for (double &sample : it.samples) {
        sample = y;
        y = x * turn_y + sample * turn_x;
        x = x * turn_x - sample * turn_y;
    }
    return it;
}

wave make_tone(double seconds, const curve &frequency, const curve &harmonics, double vibrato)
{
    wave it = {std::vector<double>(count_frames(seconds))};
    double angle = 0;
    for (size_t i = 0; i < it.samples.size(); ++i) {
        const double time = i / rate, waver = vibrato ? vibrato * std::min(time * 2.5, 1.0) * sine(time * 5.2 * 360) : 0;
        angle += 360 * follow(frequency, time / seconds) * (1 + waver) / rate;
        const double twice_cosine = 2 * cosine(angle);
        double lower = 0, harmonic = sine(angle);
        for (double strength : harmonics) {
            it.samples[i] += strength * harmonic;
            const double higher = twice_cosine * harmonic - lower;
            lower = harmonic;
            harmonic = higher;
        }
    }
    return it;
}

void stereo_wave::add(const wave &other, double gain, double start, double side)
{
    left.add(other, gain * cosine(45 + 45 * side), start);
    right.add(other, gain * sine(45 + 45 * side), start);
}

std::vector<int16_t> to_samples(const wave &mono)
{
    std::vector<int16_t> samples(mono.samples.size());
    std::ranges::transform(mono.samples, samples.begin(), to_sample);
    return samples;
}

std::vector<int16_t> to_samples(const stereo_wave &stereo, double peak)
{
    const double gain = peak / std::max(find_peak(stereo.left), find_peak(stereo.right));
    std::vector<int16_t> samples;
    for (size_t i = 0; i < std::min(stereo.left.samples.size(), stereo.right.samples.size()); ++i)
        samples.insert(samples.end(), {to_sample(gain * stereo.left.samples[i]), to_sample(gain * stereo.right.samples[i])});
    return samples;
}

} // namespace starter_game
