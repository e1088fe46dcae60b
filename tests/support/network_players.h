// Players at the machines of machines.h: they gather, press buttons and give orders.
#pragma once

#include "bitmap_dialogs/open_dialogs.h"
#include "cseries/text.h"
#include "multiplayer/gathering.h"
#include "multiplayer/network_game.h"
#include "multiplayer/network_preferences.h"
#include "networking/network_session.h"
#include "networking/transport/transport_connections.h"
#include "platform/sockets.h"
#include "simulation/match/world_checksum.h"
#include "simulation/units/monsters.h"
#include "simulation/units/unit_commands.h"
#include "tests/support/machines.h"

#include <random>

// In a machine's process.

inline vask::dialog *get_front_dialog() { return vask::open_dialogs.dialogs.back().get(); }

inline bool press_button(uint16_t item)
{
    return vask::dialog_item_enabled(get_front_dialog(), item) && vask::dialog_item_visible(get_front_dialog(), item) &&
        vask::hit_dialog_item(get_front_dialog(), nullptr, item);
}

inline bool is_in_battle()
{
    return vask::game_data->state == vask::game_state_playing && !(vask::game_data->flags & vask::game_has_no_world);
}

// As the lobby does it, past the dialogs that look for games. Port 0 hosts on a free one.
inline void connect_to_game(int32_t number, uint16_t port, void (*describe)(vask::game_description &game))
{
    using namespace vask;
    game_description game;
    player_information player;
    load_network_preferences(&game, &player, nullptr, nullptr);
    fill_text(player.appearance.player_name, sizeof(player.appearance.player_name), "P%d", {number});
    game.host_address = platform::loopback_address;
    game.port = hosting_port = port;
    if (describe)
        describe(game);
    bool join_failed;
    if (start_network_game_connection(
            *get_game_setup(), game, player, port ? connect_as_client : connect_as_host, "Inet"_tag, nullptr, join_failed))
        set_next_game_state(game_state_playing);
}

struct commander {
    static inline int32_t last_tick = INT32_MAX; // the world's checksum is taken there
    static inline uint32_t checksum = 0;
    static inline bool has_checksum = false;
    static inline std::vector<uint32_t> order_times, tick_times; // real-time ticks: of each order, and after each tick

    // After each pass. An order a second: his units, or some of his team's, go somewhere on the way to the enemy.
    static void play()
    {
        using namespace vask;
        if (!is_in_battle())
            return;
        tick_times.resize(static_cast<size_t>(game_data->game_time), game_data->real_time_ticks);
        if (game_data->game_time == last_tick) {
            checksum = checksum_world();
            has_checksum = true;
        }
        set_catch_up_limit(game_data->game_time < last_tick ? std::min(last_tick - game_data->game_time, 30) : NONE);
        const bool is_due = game_data->real_time_ticks >= (order_times.empty() ? 0 : order_times.back()) + ticks_per_second;
        if (!is_due || !game_is_networked() || get_local_team_index() == NONE || has_checksum)
            return;
        if (order_times.empty() && local_player_is_captain())
            share_units();
        give_order();
    }

    static void begin(int32_t ticks)
    {
        last_tick = ticks;
        has_checksum = false;
        order_times.clear();
        tick_times.clear();
        game_machine::routine = play;
    }

private:
    template <class condition> static std::vector<int16_t> find_units(condition fits)
    {
        std::vector<int16_t> units;
        for (int16_t index = 0; index < vask::monsters.high_water_count && units.size() < vask::maximum_commanded_monsters;
             ++index)
            if (const vask::monster *it = vask::monsters.get(index); it && is_in_play(*it) && fits(*it))
                units.push_back(index);
        return units;
    }

    static void share_units()
    {
        using namespace vask;
        const std::vector<int16_t> units = find_units([](const monster &it) { return it.player == get_local_player_index(); });
        const size_t share = units.size() / static_cast<size_t>(teams[get_local_team_index()].player_count);
        size_t given = 0;
        for (int16_t index = 0; index < players.high_water_count && share; ++index)
            if (index != get_local_player_index() && players[index].team == get_local_team_index())
                issue_detach_command(
                    issued_by_player, {0, static_cast<uint16_t>(index)}, static_cast<int16_t>(share), &units[share * given++]);
    }

    static void give_order()
    {
        using namespace vask;
        std::vector<int16_t> units = find_units([](const monster &it) { return it.player == get_local_player_index(); });
        if (units.empty())
            units = find_units([](const monster &it) { return it.team == get_local_team_index(); });
        const std::vector<int16_t> everybody = find_units([](const monster &) { return true; });
        if (units.empty())
            return;
        static std::minstd_rand dice(static_cast<uint32_t>(get_local_player_index() + 1));
        const auto scatter = [] { return static_cast<int32_t>(dice() % (8 * world_one)) - 4 * world_one; };
        world_point2d goal;
        get_monsters_center(static_cast<int16_t>(everybody.size()), everybody.data(), &goal);
        goal.x += scatter();
        goal.y += scatter();
        issue_movement_command(issued_by_player, {movement_takes_formation, formation_box, 0, 0},
            static_cast<int16_t>(units.size()), units.data(), 1, &goal);
        order_times.push_back(game_data->real_time_ticks);
    }
};

// In the process that watches them.

enum gathering_button : uint16_t { leave_button = 4, start_button = 5, close_button = 13, ready_button = 16 };

struct network_party : machine_room {
    uint16_t port = 0;

    game_machine &host() { return machines.front(); }

    bool press(game_machine &machine, uint16_t item)
    {
        const bool is_pressed = run_until([&] { return machine.ask([=] { return press_button(item); }); }, 3000);
        run_for(500);
        return is_pressed;
    }

    // The first one hosts.
    game_machine &add_player(void (*describe)(vask::game_description &game) = nullptr, uint16_t through_port = 0)
    {
        const auto number = static_cast<int32_t>(machines.size());
        game_machine &machine = add_machine();
        machine.ask([=, to = through_port ? through_port : port] {
            game_machine::errand = [=] { connect_to_game(number, to, describe); };
        });
        run_until(
            [&] {
                return machine.ask([] { return vask::find_network_player(vask::get_local_network_player_id()) != nullptr; });
            },
            2000);
        if (!port)
            port = machine.ask([] { return vask::get_transport_listening_port(*vask::get_network_transport()); });
        return machine;
    }

    bool get_ready()
    {
        for (game_machine &machine : machines)
            if (&machine != &host())
                machine.ask([] { press_button(ready_button); });
        return run_until(
            [&] { return host().ask([] { return vask::dialog_item_enabled(get_front_dialog(), start_button); }); });
    }

    bool start(int32_t last_tick)
    {
        for (game_machine &machine : machines)
            machine.ask([=] { commander::begin(last_tick); });
        return get_ready() && press(host(), start_button);
    }

    // The world's checksum at the last tick; 0 when it did not get there.
    uint32_t finish(game_machine &machine, uint32_t limit)
    {
        const bool is_there = run_until([&] { return machine.ask([] { return commander::has_checksum; }); }, limit);
        return is_there ? machine.ask([] { return commander::checksum; }) : 0;
    }
};
