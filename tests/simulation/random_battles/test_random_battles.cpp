// Short battles of random set-ups and orders. Each is held against its film, and one that is played alone also against a save
// of it that is played on.
//
//     test_random_battles                          ten that stay the same
//     RANDOM_BATTLES=5000+200 test_random_battles  two hundred others, from that seed on
//     RANDOM_BATTLES=5017 test_random_battles      one alone, compared after each tick

#include "networking/lock_step.h"
#include "screens/replay_report_dialog.h"
#include "shell/saved_games.h"
#include "simulation/match/game_preferences.h"
#include "simulation/match/recording.h"
#include "simulation/units/monster_initializers.h"
#include "tests/simulation/random_battles/random_orders.h"
#include "tests/support/network_players.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <map>

using namespace vask;

namespace {

// In the machine's process. One player is there; the others of a network game are played from here.

struct {
    uint32_t seed;
    int32_t ticks_between_checks;
    battle_plan plan;
    std::map<int32_t, std::vector<part_checksum>> story; // by game time
    std::string fault;                                   // the first
    bool is_over;
} battle;

void report(const std::string &fault)
{
    if (battle.fault.empty())
        battle.fault = fault;
}

void describe_game(game_description &game) { game.parameters = battle.plan.game; }

// While the host waits in the dialog before a game.
void gather_others()
{
    static bool has_started = false;
    if (has_started || get_network_state() != network_is_gathering || !find_network_player(server_player_id))
        return;
    const auto &players = battle.plan.players;
    if (get_network_players().size() < players.size()) {
        for (size_t other = 1; other < players.size(); ++other)
            handle_player_joined(static_cast<uint16_t>(players[other].identifier), players[other]);
        return;
    }
    player_information host = *find_network_player(server_player_id);
    host.captain_identifier = players.front().captain_identifier;
    store_player_information(server_player_id, host);
    has_started = press_button(start_button);
}

void set_up_game()
{
    if (battle.plan.played == company::alone) {
        start_single_player_map(battle.plan.game.map, false);
        get_game_setup()->difficulty = battle.plan.game.difficulty;
    } else {
        connect_to_game(0, 0, describe_game);
        for (const player_information &player : battle.plan.players)
            if (player.identifier != server_player_id) // nobody waits for their machines
                remove_network_player(static_cast<uint16_t>(player.identifier));
    }
    get_game_setup()->random_seed = battle.seed;
}

void enter_battle()
{
    set_next_game_state(game_state_playing);
    run_state_transitions();
    set_catch_up_limit(1);
}

void send_orders_of(const player &sender)
{
    while (const command_header *command = dequeue_outgoing_command()) {
        network_packet packet = build_command_packet(server_address, *command);
        packet.header.sender = static_cast<uint8_t>(sender.identifier);
        handle_server_command(packet.header);
    }
}

// They depend on the tick alone, so a restored game gets them again.
void give_orders()
{
    dice random(battle.seed * 10007 + static_cast<uint32_t>(game_data->game_time));
    if (!random.one_in(static_cast<size_t>(battle.plan.order_interval)))
        return;
    const uint32_t order = random.numbers();
    if (game_is_single_player()) {
        give_random_order(order, get_local_player_index());
        return;
    }
    const int16_t count = players.high_water_count;
    for (int32_t first = random.below(static_cast<size_t>(count)), i = 0; i < count; ++i) {
        const auto player = static_cast<int16_t>((first + i) % count);
        if (!players[player].is_computer_controlled && give_random_order(order, player))
            return send_orders_of(players[player]);
    }
}

void check_world(const char *what)
{
    if (game_data->game_time % battle.ticks_between_checks)
        return;
    const std::vector<part_checksum> parts = checksum_parts_of_world();
    const auto [known, is_new] = battle.story.try_emplace(game_data->game_time, parts);
    for (size_t part = 0; part < parts.size() && !is_new; ++part)
        if (parts[part].checksum != known->second[part].checksum)
            return report(fill_text("%s differs at tick %d, in \"%s\"", {what, game_data->game_time, parts[part].name}));
    if (game_data->flags & game_is_out_of_sync)
        report(fill_text("%s is out of step at tick %d", {what, game_data->game_time}));
}

bool is_ending() { return game_data->phase == phase_game_over && game_data->phase_countdown < 3; }

void play_to(int32_t end, const char *what, bool takes_orders)
{
    for (int32_t last = NONE; game_data->game_time < end && !is_ending() && game_data->state == game_state_playing;
         run_main_loop_pass()) {
        if (std::exchange(last, game_data->game_time) == game_data->game_time)
            continue;
        check_world(what);
        close_replay_report_dialog(); // it halts the film
        if (!takes_orders)
            continue;
        if (game_is_single_player() && game_data->game_time == battle.plan.save_time)
            write_saved_game("random", make_snapshot(160, 120));
        give_orders();
        if (game_is_networked() && game_data->game_time == battle.plan.departure)
            give_up_departed_player(battle.plan.players.back());
    }
}

void watch_film(const char *what)
{
    const int32_t end = game_data->game_time;
    set_next_game_state(game_state_main_menu);
    run_main_loop_pass();
    if (!open_recording_for_playback(find_last_recording(), *get_game_setup()))
        report(fill_text("%s can't be played", {what}));
    enter_battle();
    play_to(end, what, false);
    if (game_data->game_time < end)
        report(fill_text("%s ends at tick %d instead of %d", {what, game_data->game_time, end}));
    run_main_loop_pass(); // it holds its outcome against that of the battle
    if (game_data->flags & game_is_out_of_sync)
        report(fill_text("%s has another outcome", {what}));
}

void play_battle()
{
    battle.plan = make_battle_plan(battle.seed);
    set_game_preference(preference_open_information, false); // it halts the battle
    set_up_game();
    if (battle.plan.has_veterans) {
        const game_setup setup = *get_game_setup();
        enter_battle();
        while (game_data->game_time < 10)
            run_main_loop_pass();
        build_monster_initializers();
        *get_game_setup() = setup;
        get_game_setup()->options |= option_series_goes_on;
    }
    enter_battle();
    play_to(battle.plan.length, "the battle", true);
    const bool was_saved = game_is_single_player() && game_data->game_time > battle.plan.save_time; // else it ended before
    dispose_network_game(false);
    watch_film("its film");
    if (was_saved) {
        reload_game();
        enter_battle();
        play_to(battle.plan.length, "its save", true);
        watch_film("the film of its save");
    }
    battle.is_over = true;
}

// In the process that watches it.

std::string play(uint32_t seed, int32_t ticks_between_checks)
{
    machine_room room;
    game_machine &machine = room.add_machine();
    machine.ask([=] {
        battle.seed = seed;
        battle.ticks_between_checks = ticks_between_checks;
        game_machine::errand = play_battle;
    });
    const bool has_ended = room.run_until(
        [&] { return machine.ask([] { return gather_others(), battle.is_over || !battle.fault.empty(); }); }, 1000000);
    const std::string fault = has_ended ? machine.ask([] { return battle.fault; }) : "it never ends";
    return fault.empty() ? "" : machine.ask([] { return describe(battle.plan); }) + ": " + fault;
}

std::string play_to_its_end(uint32_t seed, int32_t ticks_between_checks)
{
    try {
        return play(seed, ticks_between_checks);
    } catch (const std::runtime_error &) {
        return "the game has crashed";
    }
}

} // namespace

TEST(random_battles, are_the_same_in_their_films_and_when_a_save_is_played_on)
{
    uint32_t first = 1, count = 10;
    if (const char *chosen = std::getenv("RANDOM_BATTLES"); chosen && std::sscanf(chosen, "%u+%u", &first, &count) == 1)
        count = 1;
    for (uint32_t seed = first; seed - first < count; ++seed)
        if (const std::string fault = play_to_its_end(seed, count == 1 ? 1 : 16); !fault.empty())
            ADD_FAILURE() << "seed " << seed << ": " << fault;
}
