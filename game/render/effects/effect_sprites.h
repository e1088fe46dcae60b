// The sprites of effects: small, many, and each made on its own.
#pragma once

#include "images/collection_format.h"
#include "render/sprites.h"
#include "render/view.h"

#include <cstdint>

namespace vask {

constexpr int32_t farthest_effect = 30720; // from the camera, on the ground

struct effect_sprite {
    const bitmap_instance &instance;
    view_point place;
    int16_t collection;
    int16_t color_table;
    uint16_t transparency;             // 0 opaque to 65535
    int32_t width_scale, height_scale; // 8.8
    bool is_reflected = false;
    bool is_flipped = false; // hangs upside down
};

bitmap_rectangle get_effect_sprite_rectangle(const view_data &view, const effect_sprite &sprite); // on screen
void add_effect_sprite(const view_data &view, const effect_sprite &sprite);                       // to the view's buckets

} // namespace vask
