// Connectors: what is strung between scenery: fences, wires, ropes. A segment blocks the cells under
// it as long as both its posts stand.
//
// Today's programs don't call delete_connector.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"
#include "definitions/definition_groups.h"

#include <cstddef>

namespace vask {

struct connector_definition {
    uint32_t flags;
    tag collection_reference_tag;
    int16_t normal_sequence;
    int16_t height_fraction; // 8.8: where between a post's lowest and highest point
    int16_t piece_length;
    int16_t damaged_sequence;
    int16_t collection_reference; // run time
    int16_t collection;           // run time
    int16_t color_table;          // run time
    uint8_t unused_22[10];
};
static_assert(sizeof(connector_definition) == 32);

extern definition_group_of<connector_definition> connector_definitions;
const connector_definition &get_default_connector_definition();

constexpr int16_t maximum_connector_points = 31;

struct connector_record {                                 // in a map
    int16_t marker_identifiers[maximum_connector_points]; // of scenery
    int16_t count;
};
static_assert(sizeof(connector_record) == 64);

struct connector_point {
    uint32_t is_linked; // to the next one; the last point's next is the first
    int16_t object;     // NONE
    uint16_t object_identifier;
    int32_t x, y;
};

struct connector {
    uint16_t identifier;
    int16_t definition;
    int16_t shading_table;
    int16_t count;
    connector_point points[maximum_connector_points];
};

extern data_array_of<connector> connectors;

void initialize_connectors();
void initialize_connectors_for_new_map();
void dispose_connectors();
void place_map_connectors(); // after the markers
int16_t new_connector(int16_t definition, const connector_point *points, int16_t count);
void delete_connector(int16_t index);
void update_connectors(); // once a tick

} // namespace vask
