#include "starter_game/sounds/music.h"

#include "starter_game/sounds/noises.h"

#include <algorithm>
#include <cstdlib>
#include <string>

namespace starter_game {

namespace {

using instrument = wave (*)(double pitch, double seconds);

wave blow_horn(double pitch, double seconds)
{
    curve lips(12, pitch), breath(static_cast<size_t>(seconds / 0.045) + 4, 1);
    lips[0] *= 0.965;
    breath.front() = breath.back() = 0;
    breath[breath.size() - 2] = 0.45;
    return make_tone(seconds + 0.05, lips, {1, 0.8, 0.55, 0.36, 0.22, 0.13, 0.07, 0.04}, 0.002)
        .low({2 * pitch, 5 * pitch, 4.2 * pitch, 3.6 * pitch, 2.2 * pitch})
        .shape(breath)
        .level(1);
}

wave blow_flute(double pitch, double seconds)
{
    dice roll{static_cast<uint32_t>(pitch)};
    curve breath(static_cast<size_t>(seconds / 0.07) + 4, 1);
    breath.front() = breath.back() = 0;
    wave tone = make_tone(seconds + 0.06, {pitch}, {1, 0.24, 0.1, 0.03}, 0.005);
    return tone.add(make_noise(seconds + 0.06, roll).band({2 * pitch}, 7), 0.3).shape(breath).shape({0.8, 1, 0.9, 0.7});
}

wave pluck(double pitch, double)
{
    wave string;
    double harmonic = 0;
    for (const double strength : {1.0, 0.5, 0.3, 0.14, 0.08, 0.04})
        ++harmonic, string.add(make_ring(pitch * harmonic, 0.55 / harmonic), strength);
    return string.die_away(0.004, 9);
}

wave bow(double pitch, double seconds)
{
    const curve harmonics = {1, 0.55, 0.36, 0.22, 0.13, 0.07};
    wave strings = make_tone(seconds + 0.5, {pitch * 0.998}, harmonics);
    return strings.add(make_tone(seconds + 0.5, {pitch * 1.002}, harmonics), 0.6)
        .shape({0, 0.8, 1, 1, 1, 0.9, 0.7, 0})
        .level(1);
}

wave beat_drum(double pitch, double)
{
    dice roll{5};
    wave skin = make_tone(0.5, {0.36 * pitch, 0.26 * pitch, 0.25 * pitch, 0.24 * pitch, 0.24 * pitch}).die_away(0.002, 0.1);
    return skin.add(make_ring(0.42 * pitch, 0.05), 0.4).add(make_noise(0.1, roll).low({900}).die_away(0.001, 0.02), 0.8);
}

wave play(instrument sound, const std::string &tune, double beat)
{
    wave played;
    double time = 0;
    for (const char *next = tune.c_str(); *next;) {
        if (*next == ' ' || *next == '|') {
            ++next;
            continue;
        }
        const bool is_rest = *next == 'r';
        char *end = nullptr;
        const auto note = static_cast<int32_t>(std::strtol(next + is_rest, &end, 10));
        const double seconds = beat * (*end == ':' ? std::strtol(end + 1, &end, 10) : 1);
        if (!is_rest)
            played.add(sound(get_pitch(note), seconds), 1, time);
        time += seconds;
        next = end;
    }
    return played;
}

struct score {
    double beat;
    instrument lead;
    const char *tune;
    const char *chords; // a letter a bar: d, g and a are minor, C, F, G, B flat and D major
    const char *drum;   // one bar
};

// Six beats to the bar.
// clang-format off
const score scores[] = {
    {0.42, blow_flute,
        "r:6 | 7:3 10:2 12 | 14:4 12 10 | 12:3 7:2 5 | 7:6 | 3:2 5 7:2 10 | 9:3 5:3 | 3:2 5 2:2 -2 | 0:6",
        "ddCdaFGCdd", ""},
    {0.33, blow_flute,
        "r:12 | 15:2 14 12:2 10 | 12:3 7:3 | 10:2 12 14:2 17 | 14:6 | 15:2 17 19:2 15 | 17:2 15 14:2 10 | 12:2 10 7:2 10 | 12:6",
        "dCFdCaFCadd", ""},
    {0.5, blow_horn,
        "r:6 | -5:3 0:3 | 3:4 2 0 | -2:3 -4:2 -2 | -5:6 | -7:2 -5 -4:2 0 | -2:3 -5:2 -2 | 0:6",
        "ddBgagCdd", ""},
    {0.34, blow_flute,
        "r:6 | 7:2 12 12:2 14 | 16:3 12:3 | 17:2 16 14:2 12 | 14:6 | 12:2 9 5:2 9 | 10:2 14 17:3 | 16:2 14 12:2 10 | 12:6",
        "DDDGCGCDDD", "0:3 r:2 5"},
    {0.46, blow_flute, "r:6 | 7:4 5 3 | 5:3 10:3 | 7:6", "ddCdd", ""},
    {0.27, blow_horn,
        "r:24 | -5:2 0 0:2 2 | 3:3 0:3 | 5:2 3 2:2 -2 | 0:6 | -5:2 0 0:2 2 | 3:3 7:3 | 5:2 3 2:2 5 | 7:6 |"
        "r:24 | 8:3 7:2 5 | 7:3 3:3 | 5:3 3:2 2 | 2:6 | 0:2 3 8:3 | 7:2 5 3:3 | 2:2 3 2:2 -2 | 0:6",
        "ddCdddCddFCaBFgaBFgaBFCdd", "0:2 5 0:2 7"},
    {0.42, blow_horn, "r:9 -5:3 | 0:4 2 3 | 5:3 2:3 | 3:2 5 7:3 | 7:2 0:5", "ddBCFd", ""},
};

struct chord {
    char name;
    int32_t root, third;
};
constexpr chord chords[] = {
    {'d', -12, 3}, {'D', -12, 4}, {'F', -9, 4}, {'g', -19, 3}, {'G', -19, 4}, {'a', -17, 3}, {'B', -16, 4},
    {'C', -14, 4},
};
// clang-format on

struct accompaniment {
    std::string harp, bass, drum;
};

// The harp goes up and down each chord, and lets the last one ring.
accompaniment accompany(const score &it)
{
    accompaniment parts;
    for (const char *bar = it.chords; *bar; ++bar)
        for (const chord &chord : chords) {
            if (chord.name != *bar)
                continue;
            const int32_t steps[] = {0, 7, 12, 12 + chord.third, 12, 7};
            for (int32_t i = 0; i < (bar[1] ? 6 : 4); ++i)
                parts.harp += std::to_string(chord.root + steps[i]) + ' ';
            parts.bass += std::to_string(chord.root) + ":6 ";
            parts.drum += std::string(it.drum) + ' ';
        }
    return parts;
}

} // namespace

double get_pitch(int32_t semitones)
{
    constexpr double semitone = 1.0594630943592953;
    double pitch = 293.665;
    for (int32_t i = 0; i < std::abs(semitones); ++i)
        pitch = semitones > 0 ? pitch * semitone : pitch / semitone;
    return pitch;
}

wave make_bell(double pitch, double decay)
{
    wave bell;
    double strength = 1;
    for (const double mode : {1.0, 2.0, 2.4, 3.0, 4.07, 5.33}) {
        bell.add(make_ring(pitch * mode, decay), strength);
        strength *= 0.62, decay *= 0.75;
    }
    return bell.die_away(0.004, 9);
}

wave play_horn(const char *tune, double beat) { return play(blow_horn, tune, beat); }
wave play_harp(const char *tune, double beat) { return play(pluck, tune, beat); }
wave play_drum(const char *tune, double beat) { return play(beat_drum, tune, beat); }

std::vector<int16_t> play_piece(piece which)
{
    const score &it = scores[which];
    const accompaniment parts = accompany(it);
    stereo_wave band;
    band.add(play(it.lead, it.tune, it.beat), it.lead == blow_horn ? 0.75 : 0.5, 0, 0.25);
    band.add(play(pluck, parts.harp, it.beat), 0.3, 0, -0.4);
    band.add(play(bow, parts.bass, it.beat), 0.22, 0, 0.1);
    band.add(play(beat_drum, parts.drum, it.beat), 0.5, 0, -0.1);
    if (which == flight_over_the_valley) {
        dice roll{9};
        band.add(make_morning(roll).shape({0, 1, 1, 0.7, 0.5, 0.3, 0}), 0.3, 0, 0);
    }
    band.left.echo(0.45, 0.3, 0);
    band.right.echo(0.45, 0.3, 1);
    const size_t length = std::max(band.left.round_off().samples.size(), band.right.round_off().samples.size());
    band.left.samples.resize(length);
    band.right.samples.resize(length);
    return to_samples(band, which == march ? 0.3 : 0.45); // the march lies under a battle
}

} // namespace starter_game
