// Geometries: the solid shapes of models, and the transforms that place them in the world.
//
// A model's matrix counts 512 as 1.0, directions count 16384.
//
// Today's programs don't call get_geometry_definition_count, get_geometry_extent_in_cells and
// apply_transform_to_offset.
#pragma once

#include "cseries/codes.h"
#include "cseries/world_math.h"
#include "definitions/definition_groups.h"
#include "simulation/world/data_blocks.h"

#include <cstddef>
#include <vector>

namespace vask {

struct geometry_material {
    char name[32];
    int16_t sequence;
    uint8_t unused_34[30];
};
static_assert(sizeof(geometry_material) == 64);

enum geometry_surface_flags : uint16_t {
    surface_is_translucent = 0x1,
    surface_has_two_sides = 0x2,
    surface_is_pushed_back = 0x4,
    surface_is_reflective = 0x8,
    surface_is_sorted_by_nearest_corner = 0x10,
    surface_shows_its_back = 0x20, // set while it is drawn
    surface_is_not_solid = 0x40,
};

struct geometry_corner {
    uint16_t v, u; // of the texture; 65536 would be its far edge
    int16_t vertex;
    uint16_t unused_6;
};

struct geometry_surface { // a triangle, its corners clockwise as seen from its front
    uint16_t flags;
    world_vector3d normal;  // 16384 is 1.0
    int32_t plane_constant; // normal . point + constant is positive on the normal's side
    uint16_t transparency;
    int16_t material; // NONE: not drawn
    uint16_t unused_16[6];
    geometry_corner corners[3];
    int16_t drawn_after; // where its list starts in the geometry's lists; NONE: no list
    uint16_t unused_54[5];
};
static_assert(sizeof(geometry_surface) == 64 && offsetof(geometry_surface, corners) == 28 &&
    offsetof(geometry_surface, drawn_after) == 52);

struct geometry_definition {
    uint32_t flags;
    tag collection_reference_tag;
    int16_t material_count, vertex_count, surface_count, dependency_count;
    world_vector3d origin; // the point that stands at a model's location
    int16_t unused_22;
    uint32_t unused_24;
    data_block materials, vertices, surfaces, dependencies;
    data_block data;                // offset in the tag
    world_vector3d lowest, highest; // corners of the bounding box
    uint8_t unused_100[26];
    int16_t collection_reference; // run time
};
static_assert(sizeof(geometry_definition) == 128 && offsetof(geometry_definition, lowest) == 88 &&
    offsetof(geometry_definition, collection_reference) == 126);

struct geometry_data {
    std::vector<geometry_material> materials;
    std::vector<world_vector3d> vertices;
    std::vector<geometry_surface> surfaces;
    std::vector<uint16_t> dependencies; // lists of surfaces, each ended by end_of_surface_list
};
constexpr uint16_t end_of_surface_list = 0xFFFF;

constexpr int32_t maximum_geometry_vertices = 2048, maximum_geometry_surfaces = 512, maximum_geometry_materials = 32;

extern definition_group_of<geometry_definition, geometry_data> geometry_definitions;

void initialize_geometry_definitions();
void initialize_geometry_definitions_for_new_map();
void dispose_geometry_definitions();
int16_t get_geometry_definition_count();

// Tag data of group 'geom'. Of the definition only flags, collection reference and origin count.
std::vector<uint8_t> encode_geometry(geometry_definition definition, geometry_data geometry);

void get_geometry_extent_in_cells(const geometry_definition &geometry, int16_t *x, int16_t *y);

struct model_matrix {
    int16_t elements[3][3]; // 512 is 1.0
};

// False when the scale leaves the matrix without an inverse, which is then all zero.
bool build_model_transform(const world_vector3d &forward, const world_vector3d &up, const int16_t scale[3],
    model_matrix *matrix, model_matrix *inverse);
void transform_model_point_to_world(const world_point3d &location, const world_vector3d &origin, const world_vector3d &point,
    const model_matrix &matrix, world_point3d *result);
void transform_world_point_to_model(const world_point3d &location, const world_vector3d &origin, const world_point3d &point,
    const model_matrix &inverse, world_vector3d *result);
void apply_transform_to_offset(
    world_vector3d *result, const model_matrix &matrix, const world_vector3d &from, const world_vector3d &to);
void rotate_model_vector(world_vector3d *result, const model_matrix &matrix, const world_vector3d &vector);

} // namespace vask
