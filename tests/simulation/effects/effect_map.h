// The small map with all effects ready on it. Their pictures are the one sprite that there is.
#pragma once

#include "render/effects/particles.h"
#include "simulation/combat/damage.h"
#include "simulation/effects/fire.h"
#include "simulation/effects/lightning.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/effects/mesh_effects.h"
#include "simulation/effects/mirror_groups.h"
#include "simulation/effects/model_effects.h"
#include "simulation/effects/particle_systems.h"
#include "simulation/world/wind.h"
#include "tests/support/small_map.h"

struct effect_map : small_map {
    effect_map()
    {
        using namespace vask;
        initialize_damage();
        initialize_damage_for_new_map();
        initialize_local_projectiles();
        initialize_local_projectiles_for_new_map();
        initialize_mesh_effects();
        initialize_mesh_effects_for_new_map();
        initialize_model_effects();
        initialize_model_effects_for_new_map();
        initialize_lightning();
        initialize_lightning_for_new_map();
        initialize_fire();
        initialize_particle_systems();
        initialize_particles();
        initialize_wind();
        local_random_stream.seed = 1;
        game_data->game_time = 0;
    }
    ~effect_map() override
    {
        using namespace vask;
        dispose_wind();
        dispose_particle_systems();
        dispose_fire();
        dispose_lightning();
        dispose_model_effects();
        dispose_mesh_effects();
        dispose_local_projectiles();
        dispose_damage();
    }

    static constexpr vask::world_point3d middle = {32 * 512, 32 * 512, 0};

    static vask::local_projectile_group_definition make_cloud(uint32_t flags, int16_t count)
    {
        vask::local_projectile_group_definition cloud = vask::get_default_local_projectile_group_definition();
        cloud.collection_reference_tag = vask::operator""_tag("post", 4);
        cloud.flight_sequence = 0;
        cloud.flags = flags;
        cloud.target_number = {count, 0};
        return cloud;
    }
    static int16_t add_cloud(vask::tag code, const vask::local_projectile_group_definition &cloud)
    {
        make_definition_tag(vask::local_projectile_group_definitions, code, cloud);
        return vask::load_local_projectile_group_definition(code);
    }
    static void add_physics(vask::tag code, vask::local_physics_definition physics)
    {
        vask::byte_swap_local_physics_parameters(physics);
        make_definition_tag(vask::local_physics_definitions, code, physics);
    }

    static int16_t add_body(const vask::world_point3d &place)
    {
        vask::object_placement placement;
        placement.at_rest = true;
        placement.location.location = place;
        placement.collection = 0;
        return vask::new_object(placement);
    }
};
