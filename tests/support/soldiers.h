// A field with soldiers on it: swordsmen and bowmen of two sides, on a flat map with a rim that none
// can enter. Tests place them, start the map and run the game's own ticks.
#pragma once

#include "simulation/combat/projectile_definitions.h"
#include "simulation/match/players.h"
#include "simulation/units/monsters.h"
#include "simulation/units/unit_commands.h"
#include "simulation/world/objects.h"
#include "simulation/world/unit_definitions.h"
#include "tests/support/running_game.h"

#include <vector>

enum soldier_kind : int16_t { swordsman, bowman, number_of_soldier_kinds };

struct placed_soldier {
    soldier_kind kind;
    int16_t team;
    int32_t cell_x, cell_y;
    vask::angle facing = 0;
};

struct battlefield : running_game {
    static constexpr vask::tag map = vask::operator""_tag("fght", 4);
    static inline std::vector<placed_soldier> army;
    static inline int16_t map_submeshes = 4; // of 32 cells, along each side
    static inline void (*shape_land)(vask::mesh_file &mesh) = nullptr;

    // Frames take most of a battle's time, and nothing here looks at them.
    battlefield()
    {
        vask::set_drawing_enabled(false);
        static bool has_tags = false;
        if (!has_tags)
            make_soldier_tags();
        has_tags = true;
    }

    static void make_soldier_tags()
    {
        using namespace vask;
        collection_contents pictures;
        pictures.color_tables.push_back({.color_count = 256});
        const int16_t picture = add_collection_bitmap(pictures, "man", new_bitmap(8, 16, 8, pixel_format_8_bit));
        auto add_sequence = [&](const char *name, int16_t frames, int16_t key_frame) {
            sequence_header header;
            header.view_count = 1;
            header.frame_count = frames;
            header.key_frame = key_frame;
            header.ticks_per_frame = 3;
            header.pixel_radius = 6 << 16;
            header.pixel_highest_point = 15 << 16;
            std::vector<int16_t> instances;
            for (int16_t frame = 0; frame < frames; ++frame) {
                instances.push_back(add_bitmap_instance(pictures, picture, 4, 15));
                pictures.instances.back().key_point_x = 4;
                pictures.instances.back().key_point_y = 5;
            }
            return add_collection_sequence(pictures, name, header, instances);
        };
        const int16_t idle = add_sequence("idle", 2, 0), walk = add_sequence("walk", 4, 0),
                      strike = add_sequence("strike", 5, 3);
        make_collection_tag("sold"_tag, pictures);
        make_definition_tag(
            collection_reference_definitions, "sold"_tag, {.collection_tag = "sold"_tag, .permutation_count = 1});

        object_definition body = get_default_object_definition();
        body.vitality = 512;
        make_definition_tag(object_definitions, "man"_tag, body);
        body.gravity = -2;
        make_definition_tag(object_definitions, "thng"_tag, body);

        projectile_definition blade = get_default_projectile_definition();
        blade.object_tag = "thng"_tag;
        blade.flags = projectile_is_melee_attack;
        blade.damage = {damage_slashing_metal, 0, 128, 64, 0, 0, 0, 0};
        make_definition_tag(projectile_definitions, "blad"_tag, blade);
        projectile_definition arrow = get_default_projectile_definition();
        arrow.object_tag = "thng"_tag;
        arrow.collection_tag = "sold"_tag;
        arrow.flight_sequence = idle;
        arrow.damage = {damage_slashing_metal, 0, 96, 64, 0, 0, 0, 0};
        make_definition_tag(projectile_definitions, "arow"_tag, arrow);

        for (soldier_kind kind : {swordsman, bowman}) {
            const bool shoots = kind == bowman;
            monster_definition man = get_default_monster_definition();
            man.collection_tag = "sold"_tag;
            man.object_tag = "man"_tag;
            man.entrance_tag = no_tag;
            man.sequences[sequence_primary_idle] = idle;
            man.sequences[sequence_moving] = walk;
            man.sequences[sequence_flinching] = idle;
            for (int type = 0; type < 16; ++type) {
                man.terrain_speeds[type] = type >= terrain_walking_impassable ? 0 : 255;
                man.terrain_costs[type] = type >= terrain_walking_impassable ? -1 : 0;
            }
            man.monster_class = shoots ? class_missile : class_melee;
            man.longest_range = shoots ? 5120 : 512;
            man.activation_distance = 10240;
            man.combined_power = 1;
            man.attack_count = 1;
            monster_attack &attack = man.attacks[0];
            attack.flags = attack_is_primary | (shoots ? attack_leads_target : 0);
            attack.projectile_tag = shoots ? "arow"_tag : "blad"_tag;
            attack.minimum_range = shoots ? 512 : 0;
            attack.maximum_range = shoots ? 5120 : 768;
            attack.initial_velocity = 120;
            attack.sequences[0].sequence = strike;
            byte_swap_monster_attacks(man.attacks, maximum_monster_attacks);
            const tag code = shoots ? "bowm"_tag : "swor"_tag;
            make_definition_tag(monster_definitions, code, man);
            unit_definition unit = get_default_unit_definition();
            unit.monster_tag = code;
            unit.collection_reference_tag = "sold"_tag;
            make_definition_tag(unit_definitions, code, unit);
        }
    }

    static void fill_map(vask::mesh_file &mesh)
    {
        using namespace vask;
        mesh.header.flags |= map_is_single_player | map_is_complete;
        mesh.header.team_count = 2;
        for (int32_t y = 0; y < mesh.rows(); ++y)
            for (int32_t x = 0; x < mesh.columns(); ++x)
                if (std::min(x, y) < 3 || std::max(x - mesh.columns(), y - mesh.rows()) >= -3)
                    set_cell_terrain_type(mesh.cells[y * mesh.columns() + x], terrain_walking_impassable);
        if (shape_land)
            shape_land(mesh);
        for (int16_t team = 0; team < 2; ++team)
            for (tag code : {"swor"_tag, "bowm"_tag})
                mesh.palette.push_back({.type = marker_unit, .team = team, .definition_tag = code, .scoring_types = 0xFFFF});
        for (const placed_soldier &soldier : army) {
            marker_data marker{};
            marker.type = marker_unit;
            marker.palette_index = soldier.team * number_of_soldier_kinds + soldier.kind;
            marker.location = {soldier.cell_x * world_one + 256, soldier.cell_y * world_one + 256, 0};
            marker.facing = soldier.facing;
            mesh.markers.push_back(marker);
        }
    }

    static void leave_battle()
    {
        if (vask::game_data->state != vask::game_state_playing)
            return;
        vask::quit_game();
        run_passes(1);
    }

    // The map anew, with these soldiers.
    static void start_battle(
        std::vector<placed_soldier> soldiers, uint32_t seed = 1, void (*land)(vask::mesh_file &mesh) = nullptr)
    {
        using namespace vask;
        leave_battle();
        army = std::move(soldiers);
        shape_land = land;
        for (tag group : {"mesh"_tag, collection_group})
            delete_tag_if_there(group, map);
        make_map_tags(map, map_submeshes, fill_map);
        ASSERT_TRUE(start_single_player_map(map, false));
        get_game_setup()->random_seed = seed;
        get_game_setup()->first_team_offset = 0;
        for (int32_t pass = 0; pass < 100 && game_data->state != game_state_playing; ++pass)
            run_passes(1);
        ASSERT_EQ(game_data->state, game_state_playing);
        ASSERT_EQ(monsters.active_count, static_cast<int16_t>(army.size()));
    }

    static int32_t count_team(int16_t team)
    {
        int32_t count = 0;
        for (int16_t index = 0; index < vask::monsters.high_water_count; ++index)
            count += vask::monsters.get(index) && vask::monsters[index].team == team;
        return count;
    }
    static vask::world_point3d where_is(int16_t monster) { return vask::get_body(vask::monsters[monster]).location; }
};
