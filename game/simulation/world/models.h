// Models: the buildings, walls and bridges that stand on the terrain.
//
// A cell names the one model over it. A model changes the terrain under its footprint, may pull the
// ground to its own corners, and stops whatever meets its surfaces.
//
// Today's programs don't call find_models, get_model_normal and find_nearest_model_normal.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"
#include "simulation/world/geometry_definitions.h"

namespace vask {

struct marker_data;
struct marker_palette_entry;

enum model_flags : uint16_t {
    model_is_reflective = 0x1,
    model_has_no_inverse = 0x2, // scaled too far: collides with nothing
};

struct model {
    uint16_t identifier; // a marker's, when it came from one
    uint16_t flags;
    int16_t definition;
    int16_t permutation; // shown; differs from the target while an effect changes it
    int16_t target_permutation;
    uint16_t transparency; // of the target permutation; 0 opaque to 65535
    uint16_t progress;     // of the change to it, of 65535: the old one fades away over it
    int16_t animation;     // model animation that it is a frame of; NONE
    world_point3d location;
    angle facing, elevation;
    world_vector3d up, forward; // 16384 is 1.0
    int16_t scale[3];           // 512 is 1.0
    model_matrix matrix, inverse;
    model_matrix placed_matrix; // effects turn, scale and move the model; its footprint stays as it was laid
    world_point3d placed_location;
    world_point3d lowest, highest;                        // corners of its bounds
    int32_t first_column, end_column, first_row, end_row; // extent of the footprint
};

extern data_array_of<model> models;

struct model_placement {
    int16_t definition = NONE;
    int16_t permutation = 0;
    world_point3d location{};
    angle facing = 0, elevation = 0;
    int16_t animation = NONE;
};

void initialize_models();
void initialize_models_for_new_map();
void dispose_models();

int16_t new_model(const model_placement &placement); // NONE: another one stands there
void delete_model(int16_t index);
void rebuild_model_transform(int16_t index); // after its axes or scale have changed
void set_model_angles(int16_t index, angle facing, angle elevation);
void prepare_model_palette_entry(marker_palette_entry *entry);
int16_t new_model_from_marker(marker_data *marker);

int16_t find_model(uint16_t identifier);
int16_t find_models(const uint16_t *identifiers, int16_t *indices, int16_t count);
int16_t get_cell_model(int16_t cell_x, int16_t cell_y);
void get_model_center(int16_t index, world_point2d *center);

// Segments against solid surfaces. On a hit, `to` becomes the point where the segment ends, moved
// off a wall by `push`.
bool model_intersect_segment(int16_t index, const world_point3d &from, world_point3d *to, world_vector3d *normal, int32_t push);
bool models_collide_with_segment(
    const world_point3d &from, world_point3d *to, world_vector3d *normal, int16_t *model, int32_t push);
bool models_obstruct_trajectory(
    const world_point3d &from, const world_point3d &to, int32_t elevation, bool *near_start, bool *near_end);
int16_t intersect_segment_with_rectangle(int32_t x0, int32_t x1, int32_t y0, int32_t y1, const world_point2d &start,
    const world_point2d &end, world_point2d *point); // 0: through an x side, 1: a y side, NONE

// Narrows [t0, t1], parts of 65536 of a segment, to what fulfils p * t >= ... on one side of a plane.
// For x >= x0 pass (dx, x0 - start), for x <= x1 pass (-dx, start - x1). False: nothing is left.
bool clip_parameter(int32_t p, int32_t q, int32_t *t0, int32_t *t1);

// Directions over the whole sphere, by number.
constexpr int32_t number_of_model_normals = 2599;
const world_vector3d &get_model_normal(int32_t index);
int32_t find_nearest_model_normal(const world_vector3d &vector);

} // namespace vask
