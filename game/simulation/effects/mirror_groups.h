// One cloud of local projectiles shown at many places, as the flames of burning cells are.
//
// The clouds are only for the eye, but the places are part of the simulation: a fire goes out when
// the place of its flames has faded. So they count ticks, and live on without a cloud.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"

namespace vask {

enum mirror_group_phase : uint16_t { mirror_fades_in, mirror_holds, mirror_fades_out };

struct mirror_group {
    uint16_t identifier;
    int16_t group; // the cloud; NONE: nothing is seen
    world_point3d position;
    int32_t hold_ticks;
    uint16_t fade_in_ticks, fade_out_ticks;
    int16_t stains_left;
    uint16_t intensity; // of 65535
    uint16_t phase;
    uint16_t phase_ticks;
    bool is_fire; // its end puts the cell's fire out
};
extern data_array_of<mirror_group> mirror_groups;

struct new_mirror_group_request {
    int16_t group = NONE;
    world_point3d position{};
    int32_t hold_ticks = NONE; // NONE: until it is ended
    uint16_t fade_in_ticks = 0, fade_out_ticks = 0;
    bool is_fire = false;
};

void initialize_mirror_groups();
void initialize_mirror_groups_for_new_map();
void dispose_mirror_groups();
void update_mirror_groups(); // once a tick

int16_t new_mirror_group(const new_mirror_group_request &request); // NONE: full
void end_mirror_group(int16_t index);
void delete_mirror_groups_of(int16_t local_projectile_group); // at once; those of fires go on unseen
void stain_under_mirror_groups(int16_t local_projectile_group, const world_point3d &offset);
int32_t get_mirror_group_loudness(int16_t index); // 256 until it fades out, then down to 0

} // namespace vask
