// A few soldiers who stand still, to be placed, armed and hurt by hand.
#pragma once

#include "simulation/combat/attacks.h"
#include "simulation/combat/projectiles.h"
#include "tests/support/battle_effects.h"

struct duel : battlefield {
    static constexpr int32_t centre = 64 * vask::world_one;

    // The first is the player's, the others his enemies.
    static void start_duel(
        std::initializer_list<soldier_kind> kinds = {bowman, swordsman}, void (*land)(vask::mesh_file &mesh) = nullptr)
    {
        std::vector<placed_soldier> soldiers;
        for (soldier_kind kind : kinds)
            soldiers.push_back(
                {kind, static_cast<int16_t>(!soldiers.empty()), 64 + 2 * static_cast<int32_t>(soldiers.size()), 64});
        start_battle(soldiers, 1, land);
    }

    static vask::object &body_of(int16_t monster) { return vask::get_body(vask::monsters[monster]); }

    static void move_to(int16_t monster, int32_t x, int32_t y)
    {
        vask::remove_object_from_mesh(vask::monsters[monster].object);
        body_of(monster).location = {x, y, vask::get_mesh_height(x, y, vask::surface_ground)};
        vask::add_object_to_mesh(vask::monsters[monster].object);
    }

    static void set_target(int16_t monster, int16_t target)
    {
        vask::monsters[monster].target = target;
        vask::monsters[monster].flags |= vask::monster_has_attack_order | vask::monster_attacks_target;
    }

    static void set_vitality(int16_t monster, int16_t vitality)
    {
        body_of(monster).vitality = body_of(monster).maximum_vitality = vitality;
    }

    static vask::projectile_definition &weapon_of(int16_t monster)
    {
        return *vask::get_projectile_definition(vask::get_monster_attack(monster, 0)->projectile);
    }

    // A loose thing of this kind on the ground.
    static int16_t lay_down(int16_t definition, int32_t x, int32_t y)
    {
        vask::new_projectile_request request;
        request.definition = definition;
        request.origin = {x, y, 0};
        const int16_t projectile = vask::new_projectile(request);
        const int16_t object = vask::projectiles[projectile].object;
        vask::end_projectile(projectile);
        return object;
    }

    // How often the game's random stream was drawn from.
    template <class procedure> static int32_t count_draws(procedure act)
    {
        vask::random_stream stream{vask::get_game_random_seed()};
        act();
        int32_t count = 0;
        for (; stream.seed != vask::get_game_random_seed() && count < 1000; ++count)
            stream.draw();
        return count;
    }
};
