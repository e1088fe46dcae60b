#include "shell/world_update.h"

#include "cseries/world_math.h"
#include "interface/announcements.h"
#include "interface/control_panel.h"
#include "interface/map_description.h"
#include "interface/status_bar.h"
#include "interface/tutorial_watcher.h"
#include "interface/unit_trading_dialog.h"
#include "multiplayer/network_game.h"
#include "networking/network_messages.h"
#include "networking/network_session.h"
#include "render/auto_camera.h"
#include "render/camera_flights.h"
#include "render/effects/particles.h"
#include "screens/epilogue.h"
#include "screens/post_game_report.h"
#include "screens/story_phases.h"
#include "shell/checksum_file.h"
#include "shell/shell.h"
#include "simulation/combat/damage.h"
#include "simulation/combat/projectiles.h"
#include "simulation/effects/fire.h"
#include "simulation/effects/lightning.h"
#include "simulation/effects/mesh_effects.h"
#include "simulation/effects/mirror_groups.h"
#include "simulation/effects/model_effects.h"
#include "simulation/effects/particle_systems.h"
#include "simulation/map_actions/scheduler.h"
#include "simulation/match/commands.h"
#include "simulation/match/game_data.h"
#include "simulation/match/game_preferences.h"
#include "simulation/match/recording.h"
#include "simulation/match/statistics.h"
#include "simulation/presentation.h"
#include "simulation/units/formations.h"
#include "simulation/units/monster_initializers.h"
#include "simulation/units/monsters.h"
#include "simulation/units/unit_commands.h"
#include "simulation/world/connectors.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/model_animations.h"
#include "simulation/world/scenery.h"
#include "simulation/world/wind.h"
#include "sound/sound_manager.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int32_t synchronization_point_period = 512;
constexpr uint32_t stall_window_length = 600;
constexpr int16_t stalls_before_larger_reserve = 12;
constexpr int16_t captain_caption_ticks = 150;

bool next_tick_is_first;

// Who joins in a tick, in this order: part of what every machine and every recording agrees on.
constexpr void (*tick_updates[])() = {
    update_lightning,
    update_projectiles,
    update_monsters,
    update_mesh_effects,
    update_map_actions,
    update_explosions,
    update_particle_system_state,
    update_statistics,
    update_model_effects,
    update_fire,
    update_mirror_groups,
    update_auto_camera,
    update_action_camera,
    update_connectors,
    update_animated_scenery,
    update_wind,
    update_model_animations,
};

// Whole ticks worth of the elapsed real time; the rest waits in the fraction.
int32_t scale_elapsed_ticks(int16_t elapsed)
{
    int32_t value = get_game_speed() * elapsed + game_data->tick_fraction;
    game_data->tick_fraction = value & 0xFF;
    return value >> 8;
}

int32_t choose_ticks_to_run(int32_t wanted)
{
    game_data_record &game = *game_data;
    int32_t available = game.command_time - game.game_time;
    if (game.waits_for_reserve) {
        if (available >= game.reserve_ticks)
            game.waits_for_reserve = false;
        else
            available = 0;
    }
    if (wanted >= available)
        return available;
    if (available >= game.reserve_ticks)
        return std::max(wanted, available - game.reserve_ticks); // catching up
    return wanted;
}

// Commands that come too late again and again need a larger reserve.
void note_stall()
{
    game_data_record &game = *game_data;
    auto open_window = [&] {
        game.stall_window_start = game.real_time_ticks;
        game.stalls_in_window = 0;
    };
    if (game.real_time_ticks - game.stall_window_start > stall_window_length)
        open_window();
    if (++game.stalls_in_window >= stalls_before_larger_reserve) {
        game.reserve_ticks += 2;
        open_window();
    }
    game.waits_for_reserve = true;
}

int32_t get_scaled_catch_up_limit()
{
    int32_t limit = game_data->catch_up_limit;
    return game_data->speed_index <= normal_speed_index ? limit : limit * get_game_speed() / 256;
}

void start_first_tick()
{
    if (!is_restoring_saved_game()) {
        set_sound_suspended(false);
        if (!game_is_replay())
            send_player_formation();
    }
    if (game_preference_is_set(preference_open_information) && game_is_single_player())
        toggle_status_bar_tabbed_dialog_button();
    next_tick_is_first = false;
}

void tell_captain()
{
    bool leads_others = game_is_networked() && game_data->game_time == 1 && local_player_is_captain() &&
        get_local_team_index() != NONE && teams[get_local_team_index()].player_count > 1;
    if (leads_others)
        show_caption(get_network_message(network_message_captain), "", captain_caption_ticks);
}

void announce_time_left()
{
    constexpr struct {
        int32_t ticks;
        int16_t announcement;
    } notices[] = {
        {5 * 60 * ticks_per_second, announcement_five_minutes_left},
        {60 * ticks_per_second, announcement_one_minute_left},
        {30 * ticks_per_second, announcement_30_seconds_left},
    };
    for (const auto &notice : notices)
        if (game_data->phase == phase_time_limit && game_data->phase_countdown == notice.ticks)
            queue_announcement(notice.announcement);
}

// True: the game is over, and the world stops.
bool end_phase()
{
    switch (game_data->phase) {
    case phase_planning:
        accept_unit_trading();
        game_data->phase = phase_time_limit;
        game_data->phase_countdown = game_data->time_limit;
        queue_announcement(announcement_battle_begins);
        return false;
    case phase_time_limit: end_game(); return false;
    case phase_sudden_death:
        game_data->phase_countdown = 1;
        end_game();
        return false;
    default: return game_data->phase == phase_game_over;
    }
}

bool run_tick()
{
    game_data_record &game = *game_data;
    if (game.game_time && game.game_time % synchronization_point_period == 0) {
        game.sync_game_time = game.game_time;
        game.sync_random_seed = get_game_random_seed();
    }
    write_checksums();
    execute_incoming_commands(game.game_time);
    if (next_tick_is_first)
        start_first_tick();
    for (void (*update)() : tick_updates)
        update();

    ++game.game_time;
    if (--game.phase_countdown == 0)
        return end_phase();
    tell_captain();
    announce_time_left();
    return false;
}

// The units that live on serve again on the next map.
bool units_carry_over()
{
    if (!game_has_option(option_campaign))
        return true;
    const team *winner = teams.get(game_data->winning_team);
    const player *captain = winner ? players.get(winner->captain) : nullptr;
    return captain && !captain->is_computer_controlled;
}

// A victory counts from this moment on, however the player leaves.
void remember_victory()
{
    if (!game_has_option(option_campaign) || game_is_replay() || game_data->end_state != end_state_success)
        return;
    if (const tag next_map = get_mesh_header()->next_mesh_on_success_tag; is_named(next_map))
        mark_level_reached(next_map);
}

void finish_game()
{
    if (units_carry_over())
        build_monster_initializers();
    build_post_game_report();
    set_epilogue_end_state(game_data->end_state);
    end_of_game();
}

// A film ends where its battle was left, once the result has been seen.
bool end_film()
{
    if (!film_is_over() || game_data->flags & game_is_halted_by_dialog)
        return false;
    if (game_data->flags & game_has_ended)
        return true;
    set_scores_tied(false);
    end_game();
    if (game_data->flags & game_is_out_of_sync) // the result would be another's
        return true;
    update_statistics(); // a report may open, and halt the game
    return !(game_data->flags & game_is_halted_by_dialog);
}

void gather_local_commands(int16_t ticks)
{
    // While a dialog halts the world its orders wait, and only so many can.
    while (command_header *command = incoming_queue_room() > 0 ? dequeue_outgoing_command() : nullptr) {
        command->time = game_data->command_time;
        command->player = static_cast<uint8_t>(get_local_player_index());
        if (!sniff_command(*command))
            continue;
        enqueue_incoming_command(command);
        record_command(*command);
    }
    game_data->command_time += ticks;
}

} // namespace

void gather_tick_commands(int16_t ticks)
{
    switch (game_data->type) {
    case game_type_replay: return read_recording_blocks(ticks);
    case game_type_network: return exchange_network_commands();
    default: return gather_local_commands(ticks);
    }
}

void update_world(int16_t real_time_ticks)
{
    game_data_record &game = *game_data;
    if (game.flags & game_is_halted_by_dialog)
        keep_map_description(real_time_ticks);
    int32_t wanted = scale_elapsed_ticks(real_time_ticks);
    if (wanted <= 0)
        return update_status_bar();

    if (game_is_networked())
        idle_network_game(); // what has come since the last frame counts for this one
    int32_t run = choose_ticks_to_run(wanted);
    if (run == 0 && !game_is_replay() && !game.waits_for_reserve)
        note_stall();
    int32_t limit = get_scaled_catch_up_limit();
    run = std::min(run, limit);
    auto gathered = static_cast<int16_t>(std::min(wanted, limit));
    if (game.flags & game_is_halted_by_dialog)
        run = gathered = 0;

    gather_tick_commands(gathered);
    if (run < 0 || game.game_time + run > game.command_time)
        mark_game_out_of_sync("%d ticks were due, but commands are known only up to tick %d", run, game.command_time);
    game.ticks_run += run;

    bool is_over = end_film();
    for (int32_t tick = 0; tick < run && !is_over; ++tick)
        is_over = run_tick();

    if (game_is_single_player() || (game_is_networked() && is_network_game_server()))
        send_periodic_synchronization(gathered);
    remember_victory();
    if (is_over) {
        finish_game();
    } else {
        update_control_panel();
        update_particles(gathered);
        update_announcements(gathered);
    }
    update_status_bar();
}

void expect_first_tick() { next_tick_is_first = true; }

} // namespace vask
