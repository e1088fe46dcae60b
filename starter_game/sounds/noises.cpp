#include "starter_game/sounds/noises.h"

#include "starter_game/art/solids.h"
#include "starter_game/sounds/music.h"

namespace starter_game {

namespace {

wave make_thud(double frequency, double decay)
{
    return make_tone(5 * decay, {1.7 * frequency, frequency, 0.85 * frequency, 0.8 * frequency, 0.75 * frequency}, {1, 0.3})
        .die_away(0.002, decay);
}

wave make_tap(double frequency, double decay, dice &roll)
{
    return make_noise(6 * decay, roll).band({frequency, 0.6 * frequency}, 1.2).low({4200}).die_away(0.001, decay).level(1);
}

curve make_wandering(int32_t steps, double low, double high, dice &roll)
{
    curve values(steps);
    for (double &value : values)
        value = roll(low, high);
    values.back() = values.front();
    return values;
}

curve scale(curve values, double factor, double offset = 0)
{
    for (double &value : values)
        value = value * factor + offset;
    return values;
}

void add_bubbles(wave &water, int32_t count, double seconds, double gain, dice &roll)
{
    for (int32_t i = 0; i < count; ++i) {
        const double frequency = roll(330, 1300), start = roll(0, seconds), size = roll(0.2, 1);
        water.add(make_tone(0.06, {frequency, 1.6 * frequency}).die_away(0.003, 0.011), gain * size * size, start);
    }
}

wave make_gusts(double seconds, double frequency, dice &roll)
{
    const curve gusts = make_wandering(static_cast<int32_t>(seconds / 1.4), 0.3, 1, roll);
    wave air = make_noise(seconds, roll).band(scale(gusts, frequency, frequency / 2), 1.6).low({1500}).shape(gusts).level(1);
    return air.add(make_noise(seconds, roll).low({170}).level(0.5));
}

} // namespace

wave make_swing(dice &roll)
{
    const double top = roll(900, 1400), seconds = roll(0.15, 0.2);
    return make_noise(seconds, roll).band({400, top, 500}, 2.5).low({2600}).shape({0, 0.3, 1, 0.35, 0});
}

wave make_hit(dice &roll)
{
    const double body = roll(105, 150), slap = roll(900, 1500), mail = roll(1900, 2500);
    wave hit = make_thud(body, 0.035);
    return hit.add(make_tap(slap, 0.022, roll), 0.9).add(make_ring(mail, 0.018), 0.1, 0.004);
}

wave make_clang(dice &roll)
{
    const double lowest = roll(520, 720);
    wave steel = make_tap(2000, 0.008, roll);
    double strength = 0.6, decay = roll(0.07, 0.1);
    for (const double mode : {1.0, 1.59, 2.32, 2.76, 3.61, 4.47, 5.4}) {
        const double frequency = lowest * mode * roll(0.97, 1.03);
        steel.add(make_ring(frequency, decay), strength * roll(0.5, 1));
        strength *= 0.8, decay *= 0.88;
    }
    return steel.add(make_thud(190, 0.015), 0.4);
}

wave make_bowstring(dice &roll)
{
    const double pitch = roll(135, 180);
    wave string = make_tone(0.2, {1.25 * pitch, pitch, 0.97 * pitch, 0.96 * pitch}, {1, 0.7, 0.5, 0.3, 0.2, 0.1});
    return string.die_away(0.002, 0.04).low({2400, 400}).add(make_tap(1300, 0.008, roll), 1.1);
}

wave make_arrow_flight(dice &roll)
{
    const double top = roll(1900, 2500);
    return make_noise(0.22, roll).band({top, 0.55 * top}, 5).low({3200}).shape({0, 1, 0.6, 0.25, 0});
}

wave make_arrow_landing(dice &roll)
{
    const double shaft = roll(260, 380);
    return make_tap(1100, 0.01, roll).add(make_thud(170, 0.014), 0.8).add(make_ring(shaft, 0.028), 0.3);
}

wave make_fuse(dice &roll)
{
    wave hiss = make_noise(0.7, roll).band({2600}, 1.5).level(0.5);
    return hiss.add(make_crackle(0.7, {90}, roll).band({1900}, 2).level(1)).low({3600}).shape({0, 1, 0.9, 0.7, 0.5, 0.3, 0});
}

wave make_bump(dice &roll)
{
    const double body = roll(150, 230);
    return make_tap(700, 0.012, roll).add(make_thud(body, 0.02), 1.4);
}

wave make_fall(dice &roll)
{
    const double body = roll(75, 100), bounce = roll(0.09, 0.14);
    wave fall = make_thud(body, 0.05).add(make_thud(1.3 * body, 0.03), 0.45, bounce);
    fall.add(make_tap(600, 0.04, roll), 0.6);
    return fall.add(make_crackle(0.25, {260, 0}, roll).band({2100}, 7).level(0.16), 1, 0.01);
}

wave make_blast(dice &roll)
{
    const double boom = roll(52, 70), opening = roll(1900, 2800);
    wave blast = make_noise(1.1, roll).low({opening, 700, 380, 260, 190, 150, 120, 100, 90}).die_away(0.003, 0.24).level(1);
    blast.add(make_thud(boom, 0.13), 0.7);
    return blast.add(make_crackle(0.8, {20, 110, 50, 0}, roll).band({1300}, 1.5).low({3000}).level(0.1), 1, 0.12);
}

wave make_spark(dice &roll)
{
    wave arc = make_crackle(0.35, {2500, 700, 200}, roll).band({2200, 900}, 0.9).low({3800}).die_away(0.002, 0.12).level(1);
    return arc.add(make_noise(0.7, roll).low({900, 250, 120}).die_away(0.01, 0.17).level(0.7));
}

wave make_splinters(dice &roll)
{
    const double grain = roll(650, 950);
    return make_crackle(0.3, {420, 120, 20}, roll)
        .band({grain}, 4)
        .die_away(0.001, 0.12)
        .level(1)
        .add(make_thud(140, 0.025), 0.6);
}

wave make_splash(dice &roll)
{
    wave water = make_noise(0.45, roll).band({700, 1800, 1400, 1100}, 0.9).low({3400}).die_away(0.02, 0.1).level(1);
    add_bubbles(water, 12, 0.35, 0.45, roll);
    return water;
}

wave make_chimes(dice &roll)
{
    const double apart = roll(0.06, 0.1);
    const int32_t turn = roll(0, 1) < 0.5 ? 5 : 7;
    wave chimes;
    double start = 0;
    for (const int32_t step : {0, turn, 12}) {
        chimes.add(make_ring(get_pitch(12 + step), 0.14).die_away(0.02, 1), 1 - start * 2, start);
        start += apart;
    }
    return chimes;
}

wave make_thunder(dice &roll)
{
    const curve rolling = make_wandering(26, 0.3, 1, roll);
    wave thunder = make_noise(4, roll).low({900, 300, 200, 150, 120, 100, 80}).shape(rolling).die_away(0.04, 1.3).level(1);
    return thunder.add(make_crackle(0.6, {1800, 300, 0}, roll).band({1300, 500}, 0.8).die_away(0.01, 0.2).level(0.6));
}

wave make_bird(dice &roll)
{
    const double pitch = roll(1900, 2700), sweep = roll(0.8, 1.25), seconds = roll(0.05, 0.13), drift = roll(0.95, 1.03);
    const auto count = static_cast<int32_t>(roll(0.35, 0.6) / seconds);
    wave song;
    double top = pitch;
    for (int32_t i = 0; i < count; ++i, top *= drift)
        song.add(make_tone(seconds, {top, 1.1 * top, sweep * top}).shape({0, 0.8, 1, 0.5, 0}),
            sine(180 * (i + 0.7) / (count + 0.4)), i * 1.6 * seconds);
    return song.echo(0.3, 0.08);
}

wave make_wind(dice &roll) { return make_gusts(17, 420, roll).loop(1.5); }

wave make_rain(dice &roll)
{
    wave rain = make_noise(6, roll).band({1700}, 0.5).level(0.6);
    rain.add(make_crackle(6, {240}, roll).band({1500}, 2.5).level(0.8));
    return rain.add(make_crackle(6, {400}, roll).band({2700}, 2).level(0.6)).low({3800}).loop(0.5);
}

wave make_river(dice &roll)
{
    const curve eddies = make_wandering(70, 550, 1000, roll);
    wave river = make_noise(8, roll).band(eddies, 1).low({2400}).level(0.7);
    add_bubbles(river, 520, 7.9, 0.4, roll);
    return river.loop(0.6);
}

wave make_fire(dice &roll)
{
    const curve flicker = make_wandering(40, 0.5, 1, roll);
    wave fire = make_noise(6, roll).low({320}).shape(flicker).level(0.6);
    fire.add(make_crackle(6, {26}, roll).band({1700}, 1.6).level(1));
    return fire.add(make_crackle(6, {9}, roll).band({700}, 3).level(0.7)).low({3800}).loop(0.5);
}

wave make_storm(dice &roll)
{
    wave storm = make_gusts(13, 700, roll);
    return storm.add(make_noise(13, roll).band({1800}, 0.5).low({3400}).level(0.35)).loop(1.5);
}

wave make_morning(dice &roll)
{
    wave morning = make_gusts(16, 420, roll);
    for (const double start : {1.6, 4.1, 5.4, 8.8, 12.3}) {
        const double near = roll(0.3, 0.8);
        morning.add(make_bird(roll).level(near), 1, start);
    }
    return morning.loop(1.5);
}

wave make_night(dice &roll)
{
    wave night = make_gusts(16, 280, roll);
    for (const double start : {2.0, 9.0})
        night.add(make_bell(get_pitch(-12), 0.8).level(0.9), 1, start);
    return night.loop(1.5);
}

// The folds of the throat open slowly and snap shut, never twice alike; the mouth picks out the vowel.
wave make_call(const call &said, double pitch, dice &roll)
{
    const double seconds = said.seconds * roll(0.9, 1.1), own_pitch = pitch * roll(0.94, 1.06);
    const double mouth = (0.86 + pitch / 900) * roll(0.97, 1.03); // smaller men have higher voices
    wave throat = make_noise(seconds + said.breath, roll);
    const size_t first = count_frames(said.breath), length = throat.samples.size() - first;
    double phase = 0, unevenness = 1;
    for (size_t i = 0; i < throat.samples.size(); ++i) {
        if (i < first) {
            throat.samples[i] *= 0.22 * i / first;
            continue;
        }
        const double part = double(i - first) / length;
        phase += own_pitch * follow(said.tune, part) * unevenness / count_frames(1);
        if (phase >= 1) {
            phase -= 1;
            unevenness = roll(0.98, 1.02);
        }
        const double open = phase / 0.62, flow = open < 1 ? open * (2 - 3 * open) : 0;
        throat.samples[i] = (flow + throat.samples[i] * (open < 1 ? 0.13 : 0.04)) * follow(said.loudness, part);
    }
    wave voice = wave(throat).band(scale({said.from.first, said.from.first, said.to.first}, mouth), 6);
    voice.add(wave(throat).band(scale({said.from.second, said.from.second, said.to.second}, mouth), 10), -0.75);
    voice.add(wave(throat).band({2550 * mouth}, 12), 0.4);
    return voice.add(wave(throat).low({300}), 0.15).low({3400});
}

} // namespace starter_game
