// Lightning bolts: a head that grows along a bent curve, shocks, and fades.
//
// Today's programs don't call get_lightning_state.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"
#include "definitions/definition_groups.h"
#include "simulation/combat/damage.h"
#include "simulation/combat/projectile_definitions.h"

#include <cstddef>

namespace vask {

enum lightning_flags : uint32_t {
    lightning_duration_follows_length = 0x1,
    lightning_scars_ground = 0x2,
    lightning_moves_objects = 0x4,
    lightning_ignores_models = 0x8,
};

struct lightning_definition {
    uint32_t flags;
    tag collection_reference_tag;
    int32_t shock_ticks, fade_ticks;
    int32_t tail_length; // that is seen
    int16_t fork_sequence, main_sequence, stain_sequence;
    int16_t velocity; // of the head, a tick
    int16_t scale;    // not used
    short_range fork_segments;
    int16_t fork_overlap, main_overlap;
    uint16_t fork_angle;
    damage_definition damage; // along the path
    int16_t copies;           // drawn
    // Run time.
    int16_t collection_reference;
    int16_t collection;
    int16_t color_table;
};
static_assert(sizeof(lightning_definition) == 64 && offsetof(lightning_definition, damage) == 40);

extern definition_group_of<lightning_definition> lightning_definitions;
const lightning_definition &get_default_lightning_definition();

enum lightning_state : uint16_t { lightning_grows, lightning_shocks, lightning_fades };

struct lightning_bolt {
    uint16_t identifier;
    int16_t definition;
    int16_t color_table;
    int16_t origin_object; // NONE: none
    uint16_t origin_object_identifier;
    int16_t target_object;
    uint16_t target_object_identifier;
    world_point3d origin, end;
    world_point3d first_control, second_control;
    int32_t age;
    int32_t state_ticks;
    int32_t ticks_to_end;
    uint16_t segment_count;
    uint16_t state;
    world_point3d head;
    int16_t hit_object; // for the projectile that the bolt carries
    uint16_t hit_object_identifier;
};
extern data_array_of<lightning_bolt> lightning_bolts;

struct new_lightning_request {
    int16_t definition = NONE;
    int16_t origin_object = NONE;
    int16_t target_object = NONE;
    world_point3d origin{}, end{};
};

void initialize_lightning();
void initialize_lightning_for_new_map();
void dispose_lightning();
void update_lightning(); // once a tick, before the projectiles

int16_t load_lightning_definition(tag subgroup);
uint32_t get_lightning_definition_flags(int16_t definition);
int16_t new_lightning(const new_lightning_request &request);                                  // NONE: none
void retarget_lightning(int16_t bolt, const world_point3d *origin, const world_point3d *end); // null: as it is
void fade_lightning(int16_t bolt); // the ticks that it has spent in its state count as faded
uint16_t get_lightning_state(int16_t bolt);
world_point3d get_point_on_lightning(const lightning_bolt &bolt, int32_t part); // of 256

} // namespace vask
