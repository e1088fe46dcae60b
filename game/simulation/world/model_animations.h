// Model animations: a place where one model follows another: a gate opens, a tower falls.
//
// Today's programs don't call find_model_animation_by_model.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"
#include "definitions/definition_groups.h"

#include <cstddef>
#include <vector>

namespace vask {

struct marker_data;
struct marker_palette_entry;

enum model_animation_definition_flags : uint32_t {
    model_animation_starts_at_random_frame = 0x1,
    model_animation_loops = 0x2,
    model_animation_goes_back_and_forth = 0x4,
    model_animation_starts_running = 0x8,
};

struct model_animation_frame {
    uint32_t unused;
    tag model_tag;
    int16_t model; // run time: model definition
    int16_t permutation;
    uint32_t unused_12;
};
static_assert(sizeof(model_animation_frame) == 16);

constexpr int16_t maximum_model_animation_frames = 31;

struct model_animation_definition {
    uint32_t flags;
    int16_t frame_count;
    int16_t ticks_per_frame;
    model_animation_frame frames[maximum_model_animation_frames];
    uint8_t unused_504[444];
    int16_t shadow_width, shadow_height, shadow_row_length; // texels
    int16_t unused_954;
    int16_t shadow_offset_x, shadow_offset_y; // from the animation's location
    tag first_frame_sound_tag, last_frame_sound_tag;
    int16_t first_frame_sound, last_frame_sound; // run time
    uint8_t unused_972[40];
    int32_t shadows_offset; // in the tag
    int32_t shadows_size;   // one map a frame; 0: none
    uint32_t unused_address;
};
static_assert(sizeof(model_animation_definition) == 1024 && offsetof(model_animation_definition, shadow_width) == 948 &&
    offsetof(model_animation_definition, shadows_offset) == 1012);

struct model_animation_shadows {
    std::vector<uint8_t> texels;
};

extern definition_group_of<model_animation_definition, model_animation_shadows> model_animation_definitions;
const model_animation_definition &get_default_model_animation_definition();
const model_animation_frame &get_default_model_animation_frame();

enum model_animation_flags : uint16_t {
    model_animation_is_forward = 0x1,
    model_animation_is_back_and_forth = 0x2,
    model_animation_is_loop = 0x4,
};

struct model_animation {
    uint16_t identifier;
    uint16_t flags;
    int16_t definition;
    int16_t is_running;
    world_point3d location;
    angle elevation;
    uint16_t tick;
    int16_t frame; // NONE: none yet
    int16_t model; // NONE: it found no place
};

constexpr int16_t maximum_model_animations = 32;
extern data_array_of<model_animation> model_animations;
inline const model_animation_definition &get_definition_of(const model_animation &it)
{
    return *model_animation_definitions.get(it.definition);
}

struct model_animation_placement {
    int16_t definition = NONE;
    world_point3d location{};
    angle elevation = 0;
};

void initialize_model_animations();
void initialize_model_animations_for_new_map();
void dispose_model_animations();
int16_t load_model_animation_definition(tag subgroup);

int16_t new_model_animation(const model_animation_placement &placement);
void delete_model_animation(int16_t index);
void start_model_animation(int16_t index);
void set_model_animation_frame(int16_t index, int16_t frame);
void advance_model_animation_frame(int16_t index);
void update_model_animations(); // once a tick
void play_model_animation_sound(int16_t index, int16_t sound);

int16_t find_model_animation(uint16_t identifier);
int16_t find_model_animations(const uint16_t *identifiers, int16_t *indices, int16_t count);
int16_t find_model_animation_by_model(int16_t model);

void prepare_model_animation_palette_entry(marker_palette_entry *entry);
int16_t new_model_animation_from_marker(marker_data *marker);

} // namespace vask
