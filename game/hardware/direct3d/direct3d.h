// The Direct3D back end: textures of 16 bits with their colours baked in, fog, gamma, and the largest screen.
#pragma once

#include "hardware/back_end.h"

#include <span>
#include <string>
#include <vector>

namespace vask {

extern const back_end direct3d_back_end;

struct d3d_driver {
    std::string name;
    std::vector<screen_mode> modes;
    bool has_3d = true, has_hardware_3d = true;
    bool has_video_memory_textures = true;
    bool has_triangles = true, has_perspective_correction = true;
    bool has_fog_tables = true, has_shaded_fog = true;
    bool has_mipmaps = true;
    bool has_565 = true, has_555 = true, has_1555 = true, has_4444 = true; // texture formats
    bool has_gamma = true;
    bool shows_system_cursor = true;
    bool needs_square_textures = false;
    int16_t texture_count = 3000;      // of bitmaps, at a time
    int64_t texture_bytes = 256 << 20; // of all these
};

// One screen device for each that can draw the game; the log says why the others can't.
void enumerate_d3d_devices(std::span<const d3d_driver> drivers);
d3d_driver describe_graphics_card();
void scan_direct3d_devices();
const d3d_driver &get_d3d_driver(const screen_device &device);

} // namespace vask
