// A battle with sound, mixed in memory as the clock is stepped.
#pragma once

#include "platform/sound_output.h"
#include "sound/sound_channels.h"
#include "sound/sound_definitions.h"
#include "sound/sound_manager.h"
#include "tests/support/soldiers.h"

#include <cmath>
#include <fstream>

using vask::operator""_tag;

// A whole number of waves in each packet, so that it loops.
inline std::vector<int16_t> make_tone(int32_t frames, int32_t channels = 1)
{
    std::vector<int16_t> samples;
    for (int32_t i = 0; i < frames; ++i)
        samples.insert(samples.end(), channels, static_cast<int16_t>(8000 * std::cos(i * M_PI / 32)));
    return samples;
}
constexpr int32_t one_second = 22016;

struct loudness {
    double left, right;
    double both() const { return left + right; }
};
inline loudness measure(const std::vector<int16_t> &mix)
{
    double sums[2] = {};
    for (size_t i = 0; i < mix.size(); ++i)
        sums[i & 1] += double(mix[i]) * mix[i];
    return {std::sqrt(2 * sums[0] / mix.size()), std::sqrt(2 * sums[1] / mix.size())};
}
constexpr double silence = 4; // the mixer's dither

struct heard_battle : battlefield {
    static inline const bool asks_for_sound = has_sound = true;

    heard_battle()
    {
        static const auto texts = make_tag("stli"_tag, "insv"_tag, "volume", "Volume\rOff\r%d percent\r");
        (void)texts;
        start();
    }

    static void start(void (*land)(vask::mesh_file &) = nullptr)
    {
        start_battle({{swordsman, 0, 60, 60}}, 1, land);
        run_to(2);
        *vask::get_sound_preferences() = {vask::sound_has_ambience, 5, 256, 256};
        vask::set_3d_sound(false);
    }

    static vask::tag make_code()
    {
        static vask::tag next = "s000"_tag;
        return ++next % 16 > 9 ? next += 0x100 - 10 : next;
    }

    static std::vector<uint8_t> encode(vask::sound_definition settings, int32_t frames = one_second, int32_t count = 1)
    {
        return vask::encode_sound(settings, std::vector(count, vask::compress_permutation("tone", make_tone(frames), 1)));
    }
    static vask::tag store(const std::vector<uint8_t> &data)
    {
        const vask::tag code = make_code();
        make_tag("soun"_tag, code, std::to_string(code).c_str(), to_text(data));
        return code;
    }
    static int16_t make_sound(uint32_t flags = 0, int16_t loudness = vask::loudness_normal, int16_t volume = 256)
    {
        vask::sound_definition settings = vask::default_sound_definition;
        settings.flags = flags, settings.loudness = loudness, settings.volume_lower_bound = volume;
        return vask::load_sound_definition(store(encode(settings)));
    }

    static vask::world_point3d from_listener(int32_t distance, int32_t to_the_left = 0)
    {
        const vask::sound_listener listener = *vask::get_sound_listener_location();
        vask::world_point3d point = listener.position;
        vask::translate_point2d(point, distance, static_cast<vask::angle>(listener.facing + to_the_left));
        return point;
    }

    // After what was changed has settled. What was stopped fades out over the samples that are mixed at once.
    static std::vector<int16_t> listen(int32_t ticks = 6)
    {
        for (int32_t pass = 0; pass < 3; ++pass) {
            run_passes(1);
            platform::take_sound_mix();
        }
        run_passes(ticks);
        return platform::take_sound_mix();
    }

    static size_t count_in_log(const std::string &words)
    {
        std::ifstream log(platform::get_game_folder() + "/vask_log.txt");
        size_t count = 0;
        for (std::string line; std::getline(log, line);)
            count += line.find(words) != std::string::npos;
        return count;
    }
};
