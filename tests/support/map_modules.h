// The modules that hold a map and what stands on it, without a game around them.
#pragma once

#include "cseries/world_math.h"
#include "images/collections.h"
#include "simulation/map_actions/map_actions.h"
#include "simulation/match/game_data.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/connectors.h"
#include "simulation/world/media.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/model_animations.h"
#include "simulation/world/models.h"
#include "simulation/world/objects.h"
#include "simulation/world/scenery.h"
#include "tests/support/tag_store.h"

// Of no definition and no size. It needs the objects and a mesh only.
inline int16_t add_bare_object(const vask::world_point3d &location, const vask::world_vector3d &velocity = {})
{
    vask::object_placement placement;
    placement.location.location = location;
    placement.location.velocity = velocity;
    placement.collection = 0;
    return vask::new_object(placement);
}

inline int16_t add_object(const vask::world_point3d &location, const vask::world_vector3d &velocity = {}, uint32_t flags = 0)
{
    const int16_t index = add_bare_object(location, velocity);
    vask::object &it = vask::objects[index];
    it.flags |= flags;
    it.radius = 100;
    it.highest = 200;
    return index;
}

struct map_modules : tag_store_test {
    vask::mesh_file mesh;

    map_modules()
    {
        using namespace vask;
        initialize_world_math();
        if (!game_data)
            allocate_game_data();
        *game_data = {};
        game_data->type = game_type_single_player;
        game_data->difficulty = 2;
        initialize_definitions();
        initialize_shapes();
        initialize_collection_references();
        initialize_media();
        initialize_mesh();
        initialize_objects();
        initialize_models();
        initialize_model_animations();
        initialize_scenery();
        initialize_connectors();
        initialize_map_actions();
    }
    ~map_modules() override { dispose_map(); }

    static void prepare_for_map()
    {
        using namespace vask;
        initialize_shapes_for_new_map();
        initialize_collection_references_for_new_map();
        initialize_media_for_new_map();
        initialize_objects_for_new_map();
        initialize_models_for_new_map();
        initialize_model_animations_for_new_map();
        initialize_scenery_for_new_map();
        initialize_connectors_for_new_map();
        initialize_map_actions_for_new_map();
        set_game_random_seed(1);
    }

    // In the order of the game: the mesh goes first.
    static void dispose_map()
    {
        using namespace vask;
        dispose_mesh();
        dispose_models();
        dispose_media();
        dispose_collection_references();
        dispose_objects();
        dispose_scenery();
        dispose_connectors();
        dispose_model_animations();
        dispose_shapes();
    }

    // Writes the map and loads it.
    bool load_map()
    {
        using namespace vask;
        tag_identifier mesh_tag = create_local_tag_with_subgroup("mesh"_tag, "map "_tag, "map", mesh_version);
        return write_mesh_file(mesh_tag, mesh) && initialize_mesh_for_new_map("map "_tag);
    }
};
