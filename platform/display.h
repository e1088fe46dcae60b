// What the window shows.
//
// There are two images of the same size in main memory, 16 bits a pixel (5-6-5), never lost. The
// program draws into the frame and copies finished parts of it to the screen image. Showing uploads
// that once; the window scales it, keeps its proportions and fills the rest with black.
#pragma once

#include <cstdint>

namespace platform {

struct surface {
    uint16_t *pixels; // null: not open
    int32_t width, height;
    int32_t bytes_per_row; // a multiple of 4
};

struct area {
    int32_t left, top, right, bottom; // right and bottom are outside
    bool operator==(const area &) const = default;
};

bool open_display(int32_t width, int32_t height); // both images black; an open one is replaced
void close_display();

surface get_frame();
surface get_screen_image();

// Stretches when the sizes differ. What lies outside the images is left out.
void copy_frame_to_screen(const area &source, const area &destination);

void show_screen();       // uploads when something was copied since the last time
void show_screen_again(); // what the window showed was lost: the next show_screen uploads in any case

} // namespace platform
