// Model definitions: a geometry, its textures, and what it does to the ground under it.
#pragma once

#include "cseries/codes.h"
#include "definitions/definition_groups.h"
#include "simulation/world/geometry_definitions.h"

#include <cstddef>
#include <vector>

namespace vask {

struct model_permutation {
    int16_t collection_permutation; // of the geometry's collection reference
    uint8_t material_views[32];     // 255: none
    uint8_t unused_34[26];
    int16_t collection;    // run time
    int16_t shading_table; // run time
};
static_assert(sizeof(model_permutation) == 64 && offsetof(model_permutation, collection) == 60);

enum model_cell_flags : uint16_t {
    model_cell_is_solid = 0x1,
    model_cell_is_impassable = 0x2,
    model_cell_stops_flyers = 0x4, // and all others
};

struct model_cell { // of the footprint, in the geometry's space
    int16_t x, y;
    uint16_t flags;
    int16_t unused_6;
};
static_assert(sizeof(model_cell) == 8);

enum model_vertex_flags : uint32_t {
    model_vertex_pulls_terrain = 0x1,
};

struct model_definition {
    uint32_t flags;
    tag geometry_tag;
    int16_t geometry; // run time
    int16_t vertex_flag_count, permutation_count, cell_count;
    data_block vertex_flags, permutations, cells;
    data_block data; // offset in the tag
};
static_assert(sizeof(model_definition) == 64 && offsetof(model_definition, data) == 52);

struct model_definition_data {
    std::vector<uint32_t> vertex_flags;
    std::vector<model_permutation> permutations;
    std::vector<model_cell> cells;
};

extern definition_group_of<model_definition, model_definition_data> model_definitions;

void initialize_model_definitions();
void initialize_model_definitions_for_new_map();
void dispose_model_definitions();
int16_t load_model_definition(tag subgroup); // NONE: not usable

// Tag data of group 'mode'. Of the definition only flags and geometry tag count.
std::vector<uint8_t> encode_model(model_definition definition, model_definition_data model);

} // namespace vask
