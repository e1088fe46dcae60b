// What the last frame showed under the mouse, or inside a box.
//
//     pick_query query;
//     start_pick_at_point(query, mouse, pick_objects | pick_ground_point);
//     while (pick_result hit = pick_next_object(query)) ...
//
// Hits come nearest first, one a call. Before a map's first frame there are none. The ground is the one that was drawn:
// in blocks of low detail and along a shore it lies a little above or below what get_mesh_height answers.
#pragma once

#include "cseries/codes.h"
#include "cseries/world_math.h"
#include "images/rectangles.h"

#include <cstddef>
#include <cstdint>

namespace vask {

enum pick_flags : uint32_t {
    pick_is_tolerant = 0x4, // sprites close to the point count: the nearest of those before the next hit
    pick_solid_objects_only = 0x8,
    pick_ground_vertices = 0x10,
    pick_ground_point = 0x20,
    pick_model_vertices = 0x40,
    pick_model_point = 0x80,
    pick_objects = 0x100,
};

enum pick_result : int32_t { // as the flag that asked for it
    picked_nothing = 0,
    picked_ground_vertex = pick_ground_vertices,
    picked_ground_point = pick_ground_point,
    picked_model_vertex = pick_model_vertices,
    picked_model_point = pick_model_point,
    picked_object = pick_objects,
};

struct pick_query {
    uint32_t flags = 0;
    bool (*is_wanted)(int16_t object) = nullptr; // null: all are; the others are passed over as if they weren't there
    bool is_point = false;
    point2d point{};
    rectangle box{};

    // The last hit.
    pick_result result = picked_nothing;
    uint16_t vertex_x = 0, vertex_y = 0; // the ground's cell, or 0 and the model's vertex
    world_point2d ground_point{};
    int16_t object = NONE;
    bool is_near_miss = false;                   // of the object
    int16_t model = NONE, model_triangle = NONE; // the model's index has 7 bits
    world_point3d model_point{};

    // Where the next call goes on.
    size_t next_item = 0;
    int32_t next_vertex = 0;
};

void start_pick_at_point(pick_query &query, const point2d &point, uint32_t flags);
void start_pick_in_rect(pick_query &query, const rectangle &box, uint32_t flags); // empty or reversed: nothing
pick_result pick_next_object(pick_query &query);

} // namespace vask
