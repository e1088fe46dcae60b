#include "images/fades.h"

#include "cseries/system_services.h"
#include "images/hardware_drawing.h"
#include "platform/clock.h"

#include <algorithm>
#include <cmath>

namespace vask {

namespace {

constexpr int32_t full = 65536;

// How a channel changes: its value, the fade's colour there, the intensity, and the largest channel of
// the whole colour.
using fade_procedure = int32_t (*)(int32_t value, int32_t color, int32_t intensity, int32_t brightest);

uint16_t noise = 1;

uint16_t next_noise() { return noise = static_cast<uint16_t>(noise & 1 ? noise >> 1 ^ 0xB400 : noise >> 1); }

int32_t tint(int32_t value, int32_t color, int32_t intensity, int32_t)
{
    return value + ((color - value) * (intensity >> 8) >> 8);
}

int32_t add_noise(int32_t value, int32_t, int32_t intensity, int32_t)
{
    int32_t mask = 0;
    while (mask < std::clamp(intensity, 0, 65535))
        mask = mask << 1 | 1;
    return (value + (next_noise() & mask)) & 0xFFFF;
}

int32_t invert(int32_t value, int32_t color, int32_t intensity, int32_t)
{
    int32_t rest = full - intensity;
    return value > 32768 ? std::min(value, (color ^ value) + rest) : std::max(value, (color ^ value) - rest);
}

constexpr int32_t multiply_channels(int32_t a, int32_t b)
{
    return static_cast<int32_t>(static_cast<uint32_t>(a) * static_cast<uint32_t>(b) >> 16);
}

int32_t burn(int32_t value, int32_t color, int32_t intensity, int32_t)
{
    return std::min(value, 65535 - multiply_channels(65535 - color, value) - intensity);
}

int32_t multiply(int32_t value, int32_t color, int32_t intensity, int32_t)
{
    return std::min(value, multiply_channels(color, value) + full - intensity);
}

int32_t colorize(int32_t value, int32_t color, int32_t intensity, int32_t brightest)
{
    return tint(value, color * (brightest >> 8) >> 8, intensity, brightest);
}

struct fade_type {
    fade_procedure change;
    rgb_color color;
    int32_t start, end; // intensities
    int16_t duration;   // milliseconds
    int16_t priority = 0;
    bool jitters = false;
};

constexpr fade_type fade_types[number_of_fade_types] = {
    {tint, {0, 0, 0, 0}, full, full, 0},
    {tint, {0, 0, 0, 0}, full, 0, 500},
    {tint, {0, 0, 0, 0}, full, 0, 1500},
    {tint, {0, 0, 0, 0}, 0, full, 500},
    {tint, {0, 0, 0, 0}, 0, 0, 0},
    {tint, {65535, 0, 0, 0}, 49152, 0, 250},
    {tint, {65535, 0, 0, 0}, full, 0, 750, 25},
    {tint, {0, 65535, 0, 0}, 32768, 0, 250},
    {tint, {65535, 65535, 50000, 0}, full, 0, 333},
    {tint, {65535, 65535, 50000, 0}, full, 0, 4000, 100},
    {tint, {65535, 65535, 0, 0}, full, 0, 500, 50},
    {tint, {65535, 65535, 0, 0}, full, 0, 1000, 75},
    {tint, {55040, 27392, 65535, 0}, 49152, 0, 250},
    {tint, {43264, 65535, 57344, 0}, 49152, 0, 500},
    {tint, {65535, 65535, 65535, 0}, 32768, 0, 250},
    {tint, {65535, 65535, 65535, 0}, full, 0, 500, 25},
    {tint, {65535, 32768, 0, 0}, full, 0, 250},
    {tint, {65535, 32768, 0, 0}, 16384, 0, 3000, 25},
    {tint, {0, 65535, 0, 0}, 49152, 0, 500},
    {tint, {65535, 0, 65535, 0}, 16384, 0, 3000, 25},
    {add_noise, {0, 0, 0, 0}, full, 0, 375},
    {invert, {65535, 65535, 65535, 0}, full, 0, 500},
    {invert, {65535, 65535, 65535, 0}, full, 0, 1500, 25},
    {invert, {0, 65535, 0, 0}, full, 0, 500, 0, true},
    {burn, {0, 65535, 0, 0}, full, 0, 750},
    {multiply, {0, 65535, 65535, 0}, full, 0, 1000},
    {burn, {0, 0, 65535, 0}, full, 0, 1500},
    {multiply, {0, 65535, 0, 0}, full, 0, 2000},
    {colorize, {35072, 0, 35072, 0}, full, 0, 2000},
    {colorize, {0, 0, 65535, 0}, full, 0, 2000},
    {colorize, {65535, 16384, 0, 0}, full, 0, 2000},
    {colorize, {32768, 65535, 0, 0}, full, 0, 2000},
};

struct {
    const fade_type *type = nullptr; // null: none runs
    uint32_t start_time = 0;
    const color_table *source = nullptr;
    color_table *animated = nullptr;
} fade;

void apply_fade(const fade_type &type, int32_t intensity, const color_table &source, color_table &animated)
{
    animated.color_count = source.color_count;
    for (int32_t i = 0; i < std::min(source.color_count, maximum_colors); ++i) {
        const rgb_color &from = source.colors[i];
        int32_t brightest = std::max({from.red, from.green, from.blue});
        auto change = [&](uint16_t value, uint16_t color) {
            return static_cast<uint16_t>(std::clamp(type.change(value, color, intensity, brightest), 0, 65535));
        };
        animated.colors[i] = {change(from.red, type.color.red), change(from.green, type.color.green),
            change(from.blue, type.color.blue), from.flags};
    }
    set_screen_palette(animated);
}

bool keeps_running(const fade_type &next)
{
    constexpr uint32_t repeat_time = 500;
    return fade.type &&
        (fade.type->priority > next.priority || (fade.type == &next && machine_tick_count() - fade.start_time < repeat_time));
}

} // namespace

void initialize_fades() { fade = {}; }

void start_fade(int16_t type, const color_table &source, color_table &animated)
{
    if (type < 0 || type >= number_of_fade_types || keeps_running(fade_types[type]))
        return;
    const fade_type &next = fade_types[type];
    apply_fade(next, next.start, source, animated);
    fade = {};
    if (next.duration)
        fade = {&next, machine_tick_count(), &source, &animated};
}

bool update_fades()
{
    constexpr int32_t first_step_time = 125;
    if (!fade.type)
        return false;
    const fade_type &type = *fade.type;
    int32_t elapsed = static_cast<int32_t>(std::min<uint32_t>(machine_tick_count() - fade.start_time, 65535));
    if (elapsed >= type.duration) {
        stop_fade();
        return false;
    }
    if (elapsed >= first_step_time) {
        int32_t intensity = type.start + (type.end - type.start) * elapsed / type.duration;
        if (type.jitters && intensity != type.end)
            intensity += next_noise() % (type.end - intensity);
        apply_fade(type, intensity, *fade.source, *fade.animated);
    }
    return true;
}

void stop_fade()
{
    if (fade.type)
        apply_fade(*fade.type, fade.type->end, *fade.source, *fade.animated);
    fade = {};
}

void run_fade_to_end(int16_t type, const color_table &colors)
{
    color_table animated = colors;
    start_fade(type, colors, animated);
    while (update_fades())
        platform::sleep_milliseconds(1);
}

bool fade_finished() { return !fade.type; }

int16_t get_fade_duration(int16_t type)
{
    return type >= 0 && type < number_of_fade_types ? fade_types[type].duration : int16_t{0};
}

void gamma_correct_color_table(const color_table &source, color_table &result, int16_t level)
{
    constexpr double powers[] = {1.3, 1.0, 0.9, 0.77};
    double power = powers[std::clamp<int16_t>(level, 0, 3)];
    auto correct = [&](uint16_t value) { return static_cast<uint16_t>(65535 * std::pow(value / 65535.0, power)); };
    result.color_count = source.color_count;
    for (int32_t i = 0; i < std::min(source.color_count, maximum_colors); ++i) {
        const rgb_color &from = source.colors[i];
        result.colors[i] = {correct(from.red), correct(from.green), correct(from.blue), from.flags};
    }
}

} // namespace vask
