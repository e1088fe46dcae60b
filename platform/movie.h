// Movies and music: files in the game folder or on the disc, known by their content whatever their names.
//
// Pictures and sound have a reader each, so that neither waits for the other. A file is outside input:
// only formats that hold all their data themselves are read, and nothing else can be opened on its word.
#pragma once

#include "platform/files.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace platform {

struct media_file;

class media_reader {
public:
    media_reader();
    ~media_reader();
    void close();
    const char *get_fault() const { return fault; } // why opening failed or reading ended early; null: neither did

protected:
    std::unique_ptr<media_file> file;
    const char *fault = nullptr;
};

struct movie_picture {
    int32_t width = 0, height = 0;
    std::vector<uint16_t> pixels; // 5-6-5; rows are `stride` pixels apart
    int32_t stride = 0;
    uint32_t time = 0, duration = 0; // milliseconds; the first picture's time is 0
};

class picture_reader : public media_reader {
public:
    bool open(const char *name, file_root root);

    // Larger pictures are scaled down in proportion. False at the end.
    bool read(movie_picture &picture, int32_t greatest_width, int32_t greatest_height);
};

// All tracks mixed, as stereo at the sound output's rate.
class sound_reader : public media_reader {
public:
    bool open(const char *name, file_root root);              // false also when there is no sound in it
    bool read(std::vector<int16_t> &samples, int32_t frames); // at most so many; false at the end
};

// Keeps two seconds of it in the voice's queue. False when all of it is there, or was.
bool feed_voice(int16_t voice, sound_reader &reader);

} // namespace platform
