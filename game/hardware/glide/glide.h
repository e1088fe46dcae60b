// The 3dfx back end: textures of colour indexes that get their palette as they are drawn, fog, gamma and
// dithering. The game draws the mouse cursor itself.
#pragma once

#include "hardware/back_end.h"

#include <span>

namespace vask {

extern const back_end glide_back_end;

enum voodoo_type : int32_t { voodoo, voodoo_rush, voodoo_2 = 3 };

struct voodoo_board {
    int32_t type = voodoo_2;
    bool is_banshee = false, is_sli = false;
    int16_t texture_unit_count = 2;
    int32_t frame_buffer_megabytes = 4;
    uint32_t texture_memory = 64 << 20; // bytes of each unit
};

// One screen device for each that can show a picture.
void enumerate_3dfx_boards(std::span<const voodoo_board> boards);
void scan_3dfx_devices(); // the graphics card stands for one board
const voodoo_board &get_voodoo_board(const screen_device &device);

} // namespace vask
