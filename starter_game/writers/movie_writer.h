// Making movies and music for platform/movie.h to read. Sound is stereo at the sound output's rate.
#pragma once

#include <cstdint>
#include <functional>
#include <span>

namespace vask {

struct movie_pictures {
    int32_t width, height; // both even
    int32_t per_second, count;
    std::function<void(int32_t number, uint8_t *pixels)> draw; // red, green and blue, row after row
};

bool write_movie(const char *name, const movie_pictures &pictures, std::span<const int16_t> sound); // Matroska
bool write_music(const char *name, std::span<const int16_t> sound);                                 // FLAC

} // namespace vask
