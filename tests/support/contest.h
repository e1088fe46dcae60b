// A game between players, of any type, on the field with soldiers and flags.
#pragma once

#include "simulation/combat/damage_reactions.h"
#include "simulation/match/flags.h"
#include "simulation/match/scoring.h"
#include "simulation/world/scenery.h"
#include "tests/support/battle_effects.h"

struct placed_flag {
    int32_t cell_x, cell_y;
    int16_t holder = vask::NONE, number = vask::NONE;
    bool is_ball = false;
    uint32_t marker_flags = 0;
};

struct contest : battlefield {
    static inline std::vector<placed_flag> placed_flags;
    static vask::tag get_flag_tag(size_t index) { return vask::operator""_tag("flg0", 4) + static_cast<vask::tag>(index); }

    static void make_flag_tags(int16_t type)
    {
        using namespace vask;
        projectile_definition ball = make_thing(projectile_becomes_dormant_at_rest);
        ball.detonation_frequency = 0;
        replace_definition_tag(projectile_definitions, "ball"_tag, ball);
        for (size_t i = 0; i < placed_flags.size(); ++i) {
            scenery_definition it = get_default_scenery_definition();
            it.flags = scenery_is_netgame_flag | (placed_flags[i].is_ball ? scenery_is_solid : 0u);
            it.collection_reference_tag = "sold"_tag;
            it.object_tag = "thng"_tag;
            it.projectile_tag = placed_flags[i].is_ball ? "ball"_tag : no_tag;
            it.undamaged_sequence = 0;
            it.scoring_type = type;
            it.flag_number = placed_flags[i].number;
            replace_definition_tag(scenery_definitions, get_flag_tag(i), it);
        }
    }

    static void add_flags(vask::mesh_file &mesh)
    {
        using namespace vask;
        for (size_t i = 0; i < placed_flags.size(); ++i) {
            const placed_flag &it = placed_flags[i];
            mesh.palette.push_back({.type = marker_scenery, .team = it.holder, .definition_tag = get_flag_tag(i)});
            mesh.markers.push_back({.flags = it.marker_flags,
                .type = marker_scenery,
                .palette_index = static_cast<int16_t>(i),
                .location = {it.cell_x * world_one + 256, it.cell_y * world_one + 256, 0}});
        }
    }

    // Two players, each a team. The soldiers keep the order in which they are named.
    static void start_contest(int16_t type, std::vector<placed_soldier> soldiers, std::vector<placed_flag> with_flags = {},
        int32_t time_limit = 0, void (*prepare)(vask::game_setup &setup) = nullptr)
    {
        using namespace vask;
        start_battle({{swordsman, 0, 20, 20}}); // tags can't be changed while a map uses them
        leave_battle();
        placed_flags = std::move(with_flags);
        make_flag_tags(type);
        start_battle(std::move(soldiers), 1, add_flags);
        restart_map();
        game_setup &setup = *get_game_setup();
        setup.net_game_type = static_cast<uint16_t>(type);
        setup.options &= ~(option_campaign | option_no_scoreboard | option_series_goes_on);
        setup.time_limit = time_limit;
        setup.player_count = 2;
        setup.players[1].is_computer_controlled = false;
        if (prepare)
            prepare(setup);
        run_state_transitions();
        ASSERT_EQ(game_data->state, game_state_playing);
    }

    static int16_t find_soldier(size_t number)
    {
        using namespace vask;
        for (const marker_data &it : get_marker_list())
            if (it.type == marker_unit && it.location.x >> 9 == army[number].cell_x &&
                it.location.y >> 9 == army[number].cell_y)
                return it.instance;
        return NONE;
    }
    static vask::monster &soldier(size_t number) { return vask::monsters[find_soldier(number)]; }

    static void put(int16_t object, int32_t x, int32_t y)
    {
        vask::remove_object_from_mesh(object);
        vask::objects[object].location.x = x;
        vask::objects[object].location.y = y;
        vask::add_object_to_mesh(object);
    }
    static void put_soldier(size_t number, int32_t cell_x, int32_t cell_y)
    {
        put(soldier(number).object, cell_x * 512 + 256, cell_y * 512 + 256);
    }

    // With one blow of a whole vitality.
    static void slay(size_t killer, size_t victim)
    {
        using namespace vask;
        const monster &it = soldier(victim);
        record_damage_statistics(soldier(killer).unit_definition, it.unit_definition, 512, true,
            it.status_flags & (monster_is_key_unit | monster_is_target), false, it.player);
        delete_monster(find_soldier(victim), true);
    }

    // No unit moves or fights meanwhile.
    static void evaluate(int32_t times = 1)
    {
        for (int32_t i = 0; i < times; ++i) {
            vask::game_data->game_time += 16;
            vask::game_data->command_time += 16;
            vask::evaluate_game_end_now();
        }
    }
    static bool has_ended() { return vask::game_data->flags & vask::game_has_ended; }
};
