// Sound as numbers to work on: noise, tones, filters and rooms.
//
// As with the pictures, the arithmetic is only + - * / and square roots, so that the same bytes come
// out on every machine. Times are seconds, frequencies Hz, and 1 is the loudest sample.
#pragma once

#include "starter_game/dice.h"

#include <cstddef>
#include <vector>

namespace starter_game {

// Values at even steps from a sound's start to its end.
using curve = std::vector<double>;
double follow(const curve &values, double part);

size_t count_frames(double seconds);

struct wave {
    std::vector<double> samples;

    wave &low(const curve &frequency);
    wave &band(const curve &frequency, double sharpness);
    wave &shape(const curve &loudness);
    wave &die_away(double attack, double decay); // down to a third in each decay time
    wave &level(double peak);
    wave &add(const wave &other, double gain = 1, double start = 0); // grows to hold it
    wave &echo(double share, double decay, int32_t room = 0);        // rooms differ only in their details
    wave &loop(double overlap); // its end goes over into its start, and it fills whole packets
    wave &round_off();          // no step at either end, and no silence behind
};

wave make_noise(double seconds, dice &roll);
wave make_crackle(double seconds, const curve &per_second, dice &roll);
wave make_ring(double frequency, double decay); // something struck
wave make_tone(double seconds, const curve &frequency, const curve &harmonics = {1}, double vibrato = 0);

struct stereo_wave {
    wave left, right;
    void add(const wave &other, double gain, double start, double side); // -1 left, 1 right
};

std::vector<int16_t> to_samples(const wave &mono);
std::vector<int16_t> to_samples(const stereo_wave &stereo, double peak);

} // namespace starter_game
