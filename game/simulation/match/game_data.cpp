#include "simulation/match/game_data.h"

#include "cseries/bit_vectors.h"
#include "cseries/errors.h"
#include "cseries/memory.h"
#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "simulation/match/alliances.h"
#include "simulation/match/game_result.h"
#include "simulation/match/scoring.h"
#include "simulation/presentation.h"
#include "simulation/units/monster_initializers.h"
#include "simulation/units/unit_commands.h"
#include "simulation/world/mesh_file.h"

#include <algorithm>
#include <cstdarg>
#include <cstddef>

namespace vask {

game_data_record *game_data;

namespace {

bool playback_has_single_player_rules, playback_shows_network_game;
int32_t halting_dialogs; // the world waits until each has closed

constexpr int16_t new_game_parameter_codes[] = {_begin_bs_array, 1, _2byte, _2byte, _4byte, _4byte, _4byte, _2byte, _2byte,
    _2byte, _2byte, _4byte, _4byte, 8, _2byte, _2byte, _end_bs_array};
constexpr int32_t swapped_parameter_size = offsetof(new_game_parameters, plugins);
const registered_byte_swap_definition new_game_parameter_definition{
    "new game parameter data", swapped_parameter_size, new_game_parameter_codes};
static_assert(swapped_parameter_size == 44);

constexpr new_game_parameters default_parameters = {
    .game_type = game_type_demo,
    .net_game_type = scoring_last_man_on_the_hill,
    .options = option_units_need_visible_cells | option_unit_trading | option_veterans | option_alliances |
        option_enemies_on_overhead_map,
    .time_limit = 10 * 60 * ticks_per_second,
    .map = first_map,
    .difficulty = 2,
    .player_limit = maximum_players,
    .first_team_offset = 0xDEAD,
    .team_limit = no_team_limit,
    .random_seed = 0xDEADBEEF,
};

// Ticks a tick of real time is worth, in 1/256.
constexpr uint16_t speeds[] = {0, 16, 32, 64, 128, 256, 512, 1024, 2048, 4096};

constexpr int16_t halted_speed_index = 0, half_speed_index = 4;
constexpr int16_t local_catch_up_limit = 4, network_catch_up_limit = 30; // ticks a pass
constexpr int16_t initial_reserve_ticks = 5;
constexpr int32_t synchronization_period = 170;
constexpr int32_t game_over_countdown = 10 * ticks_per_second;
constexpr int16_t speed_caption_ticks = 15;

int16_t get_default_catch_up_limit() { return game_is_networked() ? network_catch_up_limit : local_catch_up_limit; }

void set_game_flag(uint32_t flag, bool is_set) { set_flags(game_data->flags, flag, is_set); }

void start_first_phase(const game_setup &setup)
{
    game_data->time_limit = 0;
    game_data->phase_countdown = 0;
    game_data->phase = phase_no_time_limit;
    if (setup.time_limit < 1)
        return;
    game_data->time_limit = setup.time_limit;
    bool is_planned = setup.planning_time >= 1;
    game_data->phase = is_planned ? phase_planning : phase_time_limit;
    game_data->phase_countdown = is_planned ? setup.planning_time : setup.time_limit;
}

} // namespace

void allocate_game_data()
{
    game_data = new_records<game_data_record>(1);
    if (!game_data)
        report_error(error_out_of_memory, __FILE__, __LINE__, "couldn't allocate #%d bytes for game_data.",
            static_cast<int>(sizeof(game_data_record)));
    game_data->state = game_state_none;
}

bool game_has_option(uint32_t option) { return game_data->options & option; }

int16_t get_state_under_dialogs()
{
    return game_data->state == game_state_modal_dialog ? game_data->previous_state : game_data->state;
}

void set_playback_rules(const game_setup &recorded)
{
    playback_has_single_player_rules = recorded.game_type == game_type_single_player || recorded.options & option_campaign;
    playback_shows_network_game = recorded.game_type == game_type_network;
}

bool playback_uses_single_player_rules() { return playback_has_single_player_rules; }
bool game_is_or_shows_network_game() { return game_is_networked() || (game_is_replay() && playback_shows_network_game); }

void initialize_new_game_parameters(new_game_parameters &parameters, int16_t type, tag map)
{
    parameters = default_parameters;
    parameters.game_type = type;
    parameters.map = map;
    if (type == game_type_replay || type == game_type_demo)
        parameters.options &= ~option_units_need_visible_cells;
}

bool game_setup_is_valid(const game_setup &setup)
{
    return setup.game_type >= game_type_replay && setup.game_type <= game_type_demo && setup.difficulty <= highest_difficulty &&
        setup.net_game_type < number_of_scoring_types && setup.player_count <= maximum_players && setup.local_player >= NONE &&
        setup.local_player < std::max<int32_t>(setup.player_count, 1);
}

void set_game_from_parameters(const game_setup &setup)
{
    int16_t state = game_data->state, previous_state = game_data->previous_state;
    *game_data = {
        .state = state,
        .previous_state = previous_state,
        .difficulty = setup.difficulty,
        .type = setup.game_type,
        .net_game_type = setup.net_game_type,
        .first_team_offset = setup.first_team_offset,
        .team_limit = setup.team_limit,
        .options = setup.options,
        .speed_index = normal_speed_index,
        .reserve_ticks = initial_reserve_ticks,
        .winning_team = NONE,
        .end_state = end_state_none,
        .sync_random_seed = setup.random_seed,
        .sync_countdown = synchronization_period,
    };
    game_data->catch_up_limit = get_default_catch_up_limit();
    halting_dialogs = 0;
    start_first_phase(setup);
}

void byte_swap_new_game_parameters(new_game_parameters &parameters)
{
    byte_swap_data(new_game_parameter_definition, &parameters);
}

void byte_swap_game_setup(game_setup &setup)
{
    byte_swap_new_game_parameters(setup);
    setup.player_count = swap_bytes(setup.player_count);
    setup.local_player = static_cast<int16_t>(swap_bytes(static_cast<uint16_t>(setup.local_player)));
    for (player_information &record : setup.players)
        byte_swap_player_information(record);
}

void change_game_speed(bool faster, bool to_the_limit)
{
    if (!game_is_replay() && !game_is_single_player())
        return;
    if (const mesh_header *map = get_mesh_header(); map && map->flags & map_is_training_map)
        return;

    int16_t lowest = game_is_replay() ? halted_speed_index : half_speed_index;
    int16_t index = game_data->speed_index;
    if (faster)
        index = to_the_limit ? highest_speed_index : index + 1;
    else if (to_the_limit)
        index = game_is_replay() ? halted_speed_index : normal_speed_index;
    else
        index -= 1;
    index = std::clamp(index, lowest, highest_speed_index);
    if (index == game_data->speed_index)
        return;
    int16_t texts = load_string_list("inrs"_tag);
    show_caption(get_string_from_list(texts, 0), get_string_from_list(texts, index + 1), speed_caption_ticks);
    game_data->speed_index = index;
}

uint16_t get_game_speed() { return speeds[game_data->speed_index]; }

void set_catch_up_limit(int32_t ticks)
{
    game_data->catch_up_limit = ticks == NONE ? get_default_catch_up_limit() : static_cast<int16_t>(ticks);
}

void count_real_time_tick()
{
    if (!(game_data->flags & game_real_time_is_frozen))
        ++game_data->real_time_ticks;
}

void set_game_halted_by_dialog(bool is_halted)
{
    if (game_is_networked())
        return;
    halting_dialogs = std::max(halting_dialogs + (is_halted ? 1 : -1), 0);
    set_game_flag(game_is_halted_by_dialog, halting_dialogs > 0);
}

void set_real_time_frozen(bool is_frozen)
{
    if (!game_is_networked())
        set_game_flag(game_real_time_is_frozen, is_frozen);
}

void set_scores_tied(bool are_tied) { set_game_flag(game_scores_are_tied, are_tied); }

void end_game()
{
    int16_t phase, countdown, announcement;
    if (game_data->flags & game_scores_are_tied) {
        set_game_flag(game_had_sudden_death, true);
        phase = phase_sudden_death;
        countdown = 1;
        announcement = announcement_sudden_death;
    } else {
        build_game_result(game_was_played_out);
        choose_winning_team();
        clear_option_4_unless_campaign();
        set_game_flag(game_has_ended, true);
        game_data->end_state = end_state_over;
        phase = phase_game_over;
        countdown = game_over_countdown;
        announcement = announcement_game_over;
    }
    if (game_data->phase >= phase)
        return;
    if (phase == phase_game_over)
        note_survivors();
    game_data->phase = phase;
    game_data->phase_countdown = countdown;
    queue_announcement(announcement);
    if (phase == phase_sudden_death) // two friends would hold a flag together for good
        break_all_alliances();
}

void clear_option_4_unless_campaign()
{
    if (!game_has_option(option_campaign))
        game_data->options &= ~option_units_need_visible_cells;
}

void mark_game_out_of_sync(const char *reason, ...)
{
    if (game_data->flags & game_is_out_of_sync)
        return;
    char text[128];
    va_list arguments;
    va_start(arguments, reason);
    bounded_vsprintf(text, sizeof(text), reason, arguments);
    va_end(arguments);
    log_message(__FILE__, __LINE__, "out of step at tick %d: %s", game_data->game_time, text);
    if (!game_is_replay()) // whose end tells
        show_halt_message(halt_out_of_sync);
    set_game_flag(game_is_out_of_sync, true);
}

void send_periodic_synchronization(int16_t ticks)
{
    game_data->sync_countdown -= ticks;
    if (game_data->sync_countdown >= 0)
        return;
    send_synchronization_command();
    game_data->sync_countdown = synchronization_period;
}

} // namespace vask
