// Orders of every kind that a player can give, to units in whatever state they are.
#pragma once

#include "simulation/units/unit_commands.h"
#include "simulation/units/unit_trading.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"
#include "tests/simulation/random_battles/battle_plan.h"

#include <algorithm>

struct order_giver {
    dice random;
    int16_t player, team;
    std::vector<int16_t> everybody, units; // in play; those that the next order is for

    order_giver(uint32_t seed, int16_t player_index) : random(seed), player(player_index), team(vask::players[player].team)
    {
        using namespace vask;
        for (int16_t index = 0; index < monsters.high_water_count; ++index)
            if (const monster *it = monsters.get(index); it && is_in_play(*it)) {
                everybody.push_back(index);
                if (it->player == player || (it->team == team && teams[team].captain == player))
                    units.push_back(index);
            }
        for (size_t left = units.size(); left > 1; --left)
            std::swap(units[left - 1], units[static_cast<size_t>(random.below(left))]);
        if (!units.empty())
            units.resize(static_cast<size_t>(random.one_in(2) ? 1 : random.between(1, static_cast<int32_t>(units.size()))));
    }

    int16_t count() const { return static_cast<int16_t>(units.size()); }
    uint16_t some_of(uint32_t bits) { return static_cast<uint16_t>(random.numbers() & random.numbers() & bits); }
    vask::angle any_angle() { return static_cast<vask::angle>(random.below(65536)); }

    vask::world_point2d any_place() // mostly near somebody
    {
        using namespace vask;
        const world_point2d near = get_position(monsters[random.one_of(everybody)]);
        const int32_t radius = (random.one_in(4) ? 40 : 6) * world_one;
        const int32_t x = near.x + random.between(-radius, radius), y = near.y + random.between(-radius, radius);
        return {std::clamp(x, 0, loaded_mesh.width() - 1), std::clamp(y, 0, loaded_mesh.height() - 1)};
    }

    std::vector<int16_t> any_targets()
    {
        std::vector<int16_t> targets;
        const bool are_enemies = !random.one_in(5);
        for (int32_t i = random.between(1, 12); i > 0; --i)
            if (const int16_t it = random.one_of(everybody); !are_enemies || vask::monsters[it].team != team)
                targets.push_back(it);
        return targets;
    }

    int16_t any_object_on_the_ground()
    {
        using namespace vask;
        std::vector<int16_t> lying;
        for (int16_t index = 0; index < objects.high_water_count; ++index)
            if (const object *it = objects.get(index);
                it && (it->owner_kind == owner_resting_projectile || it->owner_kind == owner_flag))
                lying.push_back(index);
        return lying.empty() ? objects.high_water_count - 1 : random.one_of(lying);
    }
};

constexpr void (*orders[])(order_giver &it) = {
    [](order_giver &it) {
        const auto order = static_cast<uint16_t>(it.random.between(vask::order_stop, vask::order_celebrate));
        vask::issue_monster_order(vask::issued_by_player, {0, order}, it.count(), it.units.data());
    },
    [](order_giver &it) {
        using namespace vask;
        world_point2d way[maximum_waypoints];
        for (world_point2d &point : way)
            point = it.any_place();
        const auto formation = static_cast<uint16_t>(it.random.below(number_of_formation_types));
        const auto options = static_cast<uint16_t>(it.some_of(0x7F) | (it.random.one_in(3) ? 0 : movement_takes_formation));
        const auto length = static_cast<int16_t>(it.random.one_in(2) ? 1 : it.random.between(0, maximum_waypoints));
        issue_movement_command(
            issued_by_player, {options, formation, it.any_angle(), 0}, it.count(), it.units.data(), length, way);
    },
    [](order_giver &it) {
        const std::vector<int16_t> targets = it.any_targets();
        vask::issue_attack_command(vask::issued_by_player, {it.some_of(0x1F)}, it.count(), it.units.data(),
            static_cast<int16_t>(targets.size()), targets.data());
    },
    [](order_giver &it) {
        const vask::world_point2d place = it.any_place();
        const int32_t height = vask::get_mesh_height(place.x, place.y, vask::surface_top);
        vask::issue_attack_location_command(
            vask::issued_by_player, {it.some_of(3), 0, {place.x, place.y, height}}, it.count(), it.units.data());
    },
    [](order_giver &it) {
        const int16_t object = it.any_object_on_the_ground();
        vask::issue_pick_up_command(
            vask::issued_by_player, {0, 0, object, vask::objects[object].identifier}, it.count(), it.units.data());
    },
    [](order_giver &it) {
        vask::issue_rename_command(vask::issued_by_player, {}, it.count(), it.units.data(), it.random.one_in(2) ? "Ann" : "");
    },
    [](order_giver &it) {
        vask::issue_rotation_command(
            vask::issued_by_player, {it.some_of(0x7F), it.any_angle(), it.any_place()}, it.count(), it.units.data());
    },
    [](order_giver &it) {
        const auto heir = static_cast<int16_t>(it.random.below(static_cast<size_t>(vask::players.high_water_count)));
        if (vask::players[heir].team == it.team)
            vask::issue_detach_command(vask::issued_by_player, {0, static_cast<uint16_t>(heir)}, it.count(), it.units.data());
    },
    [](order_giver &it) {
        const auto other = static_cast<uint16_t>(it.random.below(static_cast<size_t>(vask::teams.high_water_count)));
        if (vask::game_has_option(vask::option_alliances))
            vask::issue_alliance_command(vask::issued_by_player, {0, 0, static_cast<uint16_t>(it.team), other});
    },
    [](order_giver &it) {
        vask::formation_definition formation = vask::get_default_formation_definition();
        formation.short_line_units = static_cast<int16_t>(it.random.between(1, 20));
        formation.box_separation = static_cast<int16_t>(it.random.between(100, 2000));
        vask::issue_formation_command(vask::issued_by_player, formation);
    },
    [](order_giver &it) { vask::send_chat_command(it.some_of(1), "Forward!"); },
    [](order_giver &it) {
        const vask::trading_table table = vask::build_unit_trading_table(it.team);
        std::vector<uint16_t> wanted(static_cast<size_t>(table.count));
        int32_t left = get_trading_budget(table);
        for (int16_t row = 0; row < table.count; ++row)
            left -= (wanted[row] = static_cast<uint16_t>(table.rows[row].minimum)) * table.rows[row].cost;
        for (int32_t tries = 0; tries < 50 && table.count; ++tries) {
            const int32_t row = it.random.below(wanted.size());
            if (wanted[row] < table.rows[row].maximum && table.rows[row].cost <= left)
                ++wanted[row], left -= table.rows[row].cost;
        }
        vask::send_unit_trading_command({}, table.count, wanted.data());
    },
    [](order_giver &it) {
        const uint8_t points[] = {1, 2, 30, 40};
        vask::send_overhead_map_drawing_command(it.some_of(3), 2, points);
    },
    [](order_giver &it) {
        uint16_t identifiers[vask::maximum_commanded_monsters];
        const int16_t count = std::min<int16_t>(it.count(), vask::maximum_commanded_monsters);
        vask::get_monster_identifiers(it.units.data(), identifiers, count);
        vask::send_selection_command({0, static_cast<uint16_t>(it.random.below(10))}, count, identifiers);
    },
};

// False: he has no units.
inline bool give_random_order(uint32_t seed, int16_t player)
{
    if (!vask::teams.get(vask::players[player].team))
        return false;
    order_giver it(seed, player);
    if (!it.units.empty()) // mostly one of those that battles are made of
        orders[it.random.below(it.random.one_in(4) ? std::size(orders) : 4)](it);
    return !it.units.empty();
}
