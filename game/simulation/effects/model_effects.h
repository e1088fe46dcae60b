// Buildings that turn, fade, grow and change into ruins, tick by tick.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"

namespace vask {

enum model_effect_flags : uint8_t {
    model_effect_fades_in = 0x1,
    model_effect_fades_out = 0x2,
    model_effect_deletes_model = 0x4,
    model_effect_scales = 0x8,
    model_effect_fires_projectile = 0x10,
    model_effect_retargets = 0x20, // turns a running effect round
};

struct model_effect {
    uint16_t identifier;
    int16_t model;
    uint16_t model_identifier;
    int32_t map_action; // identifier of the one that is told of the end; NONE
    int32_t elapsed_ticks;
    uint8_t flags;
    int16_t duration;
    int16_t yaw_step, pitch_step;
    int16_t final_permutation;
    int16_t material; // whose opacity changes; NONE
    uint16_t starting_opacity, final_opacity;
    int16_t starting_scale, final_scale;
};
extern data_array_of<model_effect> model_effects;

struct model_effect_parameters {
    uint8_t flags = 0;
    int16_t duration = 0; // ticks; NONE: without end
    int16_t yaw_step = 0, pitch_step = 0;
    int32_t final_permutation = NONE;
    int32_t starting_permutation = NONE;
    int16_t material = NONE;                         // of the model's geometry, which all models of its kind share
    uint16_t final_opacity = 0;                      // of that material
    int16_t starting_scale = 512, final_scale = 512; // 512 is 1.0
    world_point3d projectile_origin{};
    tag projectile_tag = no_tag;
};

void initialize_model_effects();
void initialize_model_effects_for_new_map();
void dispose_model_effects();
void update_model_effects(); // once a tick

bool new_model_effect(
    int16_t model, int32_t map_action, const model_effect_parameters &parameters); // false: refused, and the action failed
int16_t find_model_effect(int16_t model);                                          // the last one; NONE

} // namespace vask
