// Lightning bolts: a head that grows along a bent curve, shocks, and fades.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"

namespace vask {

struct view_data;
struct visible_cell_rows;

enum lightning_state : uint16_t { lightning_grows, lightning_shocks, lightning_fades };
enum lightning_flags : uint32_t {
    lightning_duration_follows_length = 0x1,
    lightning_scars_ground = 0x2,
    lightning_moves_objects = 0x4,
    lightning_ignores_models = 0x8,
};

struct lightning_bolt {
    uint16_t identifier;
    int16_t definition;
    int16_t color_table;
    int16_t origin_object;
    uint16_t origin_object_identifier;
    int16_t target_object;
    uint16_t target_object_identifier;
    world_point3d origin, end;
    world_point3d first_control, second_control;
    world_point3d previous_head;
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
int16_t new_lightning(const new_lightning_request &request);
void retarget_lightning(int16_t bolt, const world_point3d *origin, const world_point3d *end); // null: as it is
void fade_lightning(int16_t bolt);
uint16_t get_lightning_state(int16_t bolt);

void render_lightning(const view_data &view, const visible_cell_rows &rows);

} // namespace vask
