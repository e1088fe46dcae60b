#include "shell/shell.h"

#include "bitmap_dialogs/text_prompts.h"
#include "cseries/errors.h"
#include "cseries/exit_procedures.h"
#include "cseries/resource_strings.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "definitions/loading_progress.h"
#include "definitions/string_definitions.h"
#include "hardware/frame_rate_display.h"
#include "hardware/screen.h"
#include "input/action_queue.h"
#include "input/application.h"
#include "input/key_codes.h"
#include "input/key_sets.h"
#include "interface/command_modes.h"
#include "interface/control_panel.h"
#include "interface/information_dialog.h"
#include "interface/overhead_map.h"
#include "interface/quit_dialog.h"
#include "interface/screen_messages.h"
#include "interface/status_bar.h"
#include "multiplayer/network_game.h"
#include "networking/synchronization.h"
#include "platform/message_box.h"
#include "render/auto_camera.h"
#include "screens/cutscenes.h"
#include "screens/epilogue.h"
#include "screens/main_menu.h"
#include "screens/narration.h"
#include "screens/preferences_dialog.h"
#include "screens/replay_report_dialog.h"
#include "shell/main_loop.h"
#include "shell/saved_games.h"
#include "shell/vask.h"
#include "shell/world_update.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/match/game_preferences.h"
#include "simulation/match/game_result.h"
#include "simulation/match/recording.h"
#include "simulation/presentation.h"
#include "sound/cd_audio.h"
#include "sound/sound_manager.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>
#include <utility>

namespace vask {

namespace {

constexpr int32_t restored_ticks_per_step = 1800;
constexpr int16_t caption_ticks = 15;
constexpr int16_t cd_fade_ticks = 60;
constexpr const char *cannot_record = "The battle can't begin: its film can't be written to the folder \"recordings\". Is the "
                                      "disk full, or the folder protected?";
constexpr const char *end_is_not_saved =
    "The battle's end can't be saved. Is the disk full? Make room before you go on or quit, "
    "and nothing is lost.";
constexpr const char *cannot_start_map = "The map or a plug-in is missing or damaged. vask_log.txt says more.";
constexpr const char *cannot_take_part = "The game's map is missing or damaged on this machine. vask_log.txt says more.";
constexpr const char *save_is_of_other_version =
    "The saved game can't go on: it was saved with another version of the game, or with other game data. It stays as it is.";
constexpr const char *film_is_of_other_version =
    "The film can't be shown as the battle was: it was recorded with another version of the game, or with other game data.";
constexpr const char *cannot_restore = "The saved game could not be restored. vask_log.txt says more.";
constexpr const char *cannot_show_film = "The film's map or a plug-in is missing or damaged. vask_log.txt says more.";

struct {
    int32_t pending_state = NONE;
    game_setup setup;
    bool is_restoring;
    restored_game restored;
    uint16_t startup_flags;
    uint16_t service_identifier = 0xFFFF;
    tag start_map;
    const char *notice; // why the main menu is back
} shell;

// Short names are codes filled up with blanks.
tag find_map_code(const char *name, size_t length)
{
    return length > 4 ? string_to_tag(std::string(name, length).c_str()) : operator""_tag(name, length);
}

// -mesh NAME starts in that map, -ten NUMBER in a network game.
void parse_command_line(const char *text)
{
    while ((text = std::strchr(text, '-'))) {
        ++text;
        if (!std::strncmp(text, "ten ", 4)) {
            shell.startup_flags |= startup_through_service;
            shell.service_identifier = static_cast<uint16_t>(std::strtol(text + 4, nullptr, 10));
        } else if (!std::strncmp(text, "mesh ", 5)) {
            text += 5;
            size_t length = std::strcspn(text, " ");
            shell.startup_flags |= startup_in_map;
            shell.start_map = find_map_code(text, length);
            text += length;
        }
    }
    shell.startup_flags |= startup_is_parsed;
}

struct side {
    const char *name;
    uint16_t red, green, blue;
    bool is_computer_controlled;
};
constexpr side single_player_sides[] = {
    {"Light", 65535, 65535, 65535, false},
    {"Dark", 16384, 16384, 16384, true},
    {"Neutral", 16384, 0, 0, true},
};

void add_side(game_setup &setup, const side &description)
{
    uint16_t index = setup.player_count++;
    player_information &record = setup.players[index];
    record = {};
    record.requested_team = index;
    record.is_computer_controlled = description.is_computer_controlled;
    record.captain_identifier = NONE;
    record.identifier = index;
    copy_text(record.appearance.player_name, description.name);
    copy_text(record.appearance.team_name, description.name);
    record.appearance.primary_color =
        record.appearance.secondary_color = {description.red, description.green, description.blue, 0};
}

bool choose_single_player_map(game_setup &setup, tag map)
{
    if (map == no_tag)
        return choose_map_in_dialog(setup);
    // The same map again, or the next one, may come from the plug-in of this one.
    const int16_t state = get_state_under_dialogs();
    const bool follows_map = state == game_state_playing || state == game_state_after_map;
    const new_game_parameters before = setup;
    initialize_new_game_parameters(setup, game_type_single_player, map);
    if (follows_map) {
        setup.plugin_count = before.plugin_count;
        std::copy(std::begin(before.plugins), std::end(before.plugins), setup.plugins);
        setup.options |= option_series_goes_on;
    }
    return true;
}

bool setup_single_player_game(game_setup &setup, tag map)
{
    if (!choose_single_player_map(setup, map))
        return false;
    setup.net_game_type = net_game_type_single_player;
    setup.options = (setup.options & ~option_restart) | option_units_need_visible_cells | option_no_scoreboard |
        option_campaign | option_enemies_on_overhead_map;
    setup.time_limit = 0;
    setup.random_seed = machine_tick_count();
    setup.first_team_offset = static_cast<uint16_t>(setup.random_seed);
    setup.difficulty = game_preferences->difficulty;
    setup.player_count = 0;
    setup.local_player = 0;
    for (const side &description : single_player_sides)
        add_side(setup, description);
    return true;
}

// The screen of each state but the game's is the fixed menu mode.
void set_display_mode_for_state(int32_t state)
{
    screen_state before = screen;
    apply_screen_settings();
    if (state != game_state_playing) {
        screen.device = screen.mode = NONE;
        screen.flags |= screen_high_resolution;
    }
    if (screen.device != before.device || screen.mode != before.mode || screen.flags != before.flags)
        switch_screen_mode(before.device, before.mode);
}

void forget_input()
{
    game_data->real_time_ticks = 0;
    flush_action_queue();
}

// All modules without a world, as dialogs need them.
void leave_world()
{
    if (initialize_vask_for_new_map(nullptr))
        return;
    dispose_vask_map();
    platform::show_message_box(get_application_name(), "The game's data is missing or damaged. vask_log.txt says more.");
    exit_program(1);
}

void enter_main_menu()
{
    leave_world();
    forget_input();
    const bool has_film = complete_last_recording(), has_levels = save_reached_levels();
    if (!(has_film && has_levels) && !shell.notice)
        shell.notice = end_is_not_saved;
    open_main_menu(std::exchange(shell.notice, nullptr));
}

void give_up_game(const char *notice)
{
    shell.notice = notice;
    shell.is_restoring = false;
    set_next_game_state(game_state_main_menu);
}

void restore_saved_game()
{
    const restored_game &saved = shell.restored;
    set_catch_up_limit(restored_ticks_per_step);
    set_sound_suspended(true);
    begin_saved_game_progress(static_cast<int16_t>(saved.game_time / restored_ticks_per_step + 1), get_recording_name());
    int32_t time_shown = 0;
    while (!recorder_is_not_playing()) { // a pass ends with the commands read, so it may run fewer ticks
        const int32_t before = game_data->game_time;
        update_world(restored_ticks_per_step);
        advance_persistent_local_projectile_groups(static_cast<int16_t>(game_data->game_time - before));
        for (; time_shown < game_data->game_time; time_shown += restored_ticks_per_step)
            step_saved_game_progress();
    }
    set_sound_suspended(false);
    pass_over_requested_track(); // the march that the battle began with
    end_saved_game_progress();
    if (game_data->flags & game_is_out_of_sync)
        return give_up_game(save_is_of_other_version);
    if (!recorder_is_recording()) // played on, it would be another battle, or one that can't be saved
        return give_up_game(game_data->game_time < saved.game_time ? cannot_restore : cannot_record);

    shell.setup.game_type = game_data->type = game_type_single_player; // it was a replay until now
    set_catch_up_limit(NONE);
    game_data->state = game_state_playing;
    game_data->real_time_ticks = game_data->command_time;
    set_observer_location(saved.location, saved.zoom);
    set_message_history(saved.messages, saved.message_count);
    game_preferences->difficulty = shell.setup.difficulty;
    flush_action_queue(); // or the time that it took would now pass in the battle
    shell.is_restoring = false;
}

bool synchronize_start()
{
    if (synchronize_network_game_start())
        return true;
    show_halt_message(halt_network_start_failed);
    handle_error();
    build_game_result(game_broke_down);
    quit_game();
    return false;
}

// Null, or why there is no game.
const char *start_map()
{
    if (initialize_vask_for_new_map(&shell.setup))
        return nullptr;
    if (shell.setup.game_type == game_type_replay)
        return shell.is_restoring ? cannot_restore : cannot_show_film;
    return shell.setup.game_type == game_type_network ? cannot_take_part : cannot_start_map;
}

// The men who have come along from the last battle wait until there is room: the main menu would send them home.
bool start_film(const game_setup &setup)
{
    start_recording_for_new_map(setup);
    while (game_is_to_be_recorded(shell.setup) && !recorder_is_recording()) {
        if (!game_is_single_player() || !offer_another_try(cannot_record, "Main Menu"))
            return false;
        start_recording_for_new_map(setup);
    }
    return true;
}

void refuse_game(const char *notice)
{
    if (shell.setup.game_type == game_type_network)
        end_network_game(shell.setup, game_data->end_state, true);
    give_up_game(notice);
}

void enter_game()
{
    const game_setup setup = shell.setup; // for the film: the start changes the list of players
    if (const char *reason = start_map())
        return refuse_game(reason);
    if (!start_film(setup))
        return refuse_game(game_is_single_player() ? nullptr : cannot_record);
    forget_input();
    if (shell.is_restoring) {
        restore_saved_game();
    } else {
        if (game_is_networked() && !synchronize_start())
            return;
        game_data->real_time_ticks = 0;
    }
    set_status_bar_visible(game_preference_is_set(preference_show_status_bar));
    set_control_panel_visible(game_preference_is_set(preference_show_control_panel));
}

// One of its dialogs may have opened since the game was told to end.
void leave_game()
{
    stop_recording(); // while there is a world, whose outcome it holds
    compare_recorded_outcome();
    if (game_is_replay() && game_data->flags & game_is_out_of_sync && !shell.notice)
        shell.notice = film_is_of_other_version;
    stop_cd_audio(cd_fade_ticks);
    close_replay_report_dialog();
    close_quit_dialog();
    close_tabbed_info_dialog();
}

void enter_network_setup()
{
    leave_world();
    constexpr int32_t next_states[] = {game_state_main_menu, game_state_playing, game_state_quit};
    set_next_game_state(next_states[setup_network_game(shell.startup_flags & startup_through_service, shell.setup)]);
}

void enter_after_network_game()
{
    leave_world();
    if (end_network_game(shell.setup, game_data->end_state, false))
        set_next_game_state(game_state_playing);
    else
        set_next_game_state(was_launched_from_command_line() ? game_state_quit : game_state_main_menu);
}

void enter_before_map()
{
    if (!open_tag_files_for_game(shell.setup)) // its story may lie in a plug-in
        return give_up_game(cannot_start_map);
    leave_world();
    if (shell.setup.game_type == game_type_single_player)
        run_pregame_narration(shell.setup.map);
    set_next_game_state(game_state_playing);
}

void enter_after_map()
{
    leave_world();
    if (shell.setup.game_type == game_type_single_player)
        run_epilogue(shell.setup.map); // chooses what follows
    if (shell.pending_state == NONE)
        set_next_game_state(was_launched_from_command_line() ? game_state_quit : game_state_main_menu);
}

void enter_prologue()
{
    leave_world();
    play_cutscene(prologue_movie, get_sound_volume());
    set_next_game_state(game_state_main_menu);
}

void enter_preferences()
{
    leave_world();
    run_preferences_dialog();
    set_next_game_state(game_state_main_menu);
}

struct state_row {
    int32_t state;
    void (*enter)();
    void (*leave)(); // before dispose_vask_map
};
constexpr state_row states[] = {
    {game_state_main_menu, enter_main_menu, close_main_menu},
    {game_state_playing, enter_game, leave_game},
    {game_state_network_setup, enter_network_setup, nullptr},
    {game_state_preferences, enter_preferences, nullptr},
    {game_state_after_network_game, enter_after_network_game, nullptr},
    {game_state_before_map, enter_before_map, nullptr},
    {game_state_after_map, enter_after_map, nullptr},
    {game_state_prologue, enter_prologue, nullptr},
};

const state_row *find_state(int32_t state)
{
    for (const state_row &row : states)
        if (row.state == state)
            return &row;
    return nullptr;
}

void enter_game_state(int32_t state)
{
    const state_row *old_row = find_state(game_data->state);
    game_data->state = static_cast<int16_t>(state);
    if (old_row) {
        if (old_row->leave)
            old_row->leave();
        dispose_vask_map();
    }
    if (state == game_state_quit)
        set_next_game_state(game_state_leave_main_loop);
    const state_row *row = find_state(state);
    if (!row)
        return;
    set_display_mode_for_state(state);
    row->enter();
}

void take_saved_game(bool is_loaded, bool was_high_resolution)
{
    if (is_loaded) {
        shell.is_restoring = true;
        set_next_game_state(game_state_playing);
    } else if (was_high_resolution != screen_is_high_resolution()) {
        screen.flags ^= screen_high_resolution;
    }
}

// Keys.

bool is_in_game() { return game_data->state == game_state_playing; }
bool uses_software() { return !screen_is_hardware(); }

void show_setting(tag texts_tag, int32_t title, int32_t on, bool is_on)
{
    int16_t texts = load_string_list(texts_tag);
    show_caption(get_string_from_list(texts, title), get_string_from_list(texts, is_on ? on : on + 1), caption_ticks);
}

void toggle_screen_setting(uint32_t flag)
{
    screen_settings settings;
    load_screen_settings(settings);
    settings.flags ^= flag;
    save_screen_settings(settings);
    screen.flags = (screen.flags & ~flag) | (settings.flags & flag);
}

bool press_quit_button(const input_sample &)
{
    if (get_command_mode() >= give_units_mode)
        set_command_mode(no_command_mode); // whichever dialog the key opens or closes
    return is_in_game() && toggle_status_bar_quit_button();
}

bool change_speed(const input_sample &sample)
{
    if (game_world_is_live() && shell.setup.map != tutorial_map)
        change_game_speed(sample.typed_key == key_f2, test_action_flag(sample, action_shift_key));
    return false;
}

bool change_volume(const input_sample &sample)
{
    bool louder = sample.typed_key == key_f4, to_the_limit = test_action_flag(sample, action_shift_key);
    adjust_sound_volume(
        louder ? (to_the_limit ? volume_loudest : volume_louder) : (to_the_limit ? volume_silent : volume_softer));
    return false;
}

bool toggle_resolution(const input_sample &)
{
    if (game_world_is_live() && uses_software()) {
        toggle_screen_setting(screen_high_resolution);
        switch_screen_mode(screen.device, screen.mode);
        show_setting("inrp"_tag, 0, 1, screen_is_high_resolution());
    }
    return false;
}

bool toggle_panel(const input_sample &sample)
{
    if (!is_in_game())
        return false;
    if (test_action_flag(sample, action_shift_key))
        set_control_panel_visible(!control_panel_is_visible());
    else
        set_status_bar_visible(!status_bar_is_visible(nullptr));
    return false;
}

bool cycle_map(const input_sample &)
{
    if (game_is_networked() && get_local_team_index() != NONE)
        cycle_overhead_map_mode();
    return false;
}

bool toggle_detail(const input_sample &)
{
    if (is_in_game() && uses_software()) {
        toggle_screen_setting(screen_view_detail);
        show_setting("ingp"_tag, 1, 2, screen.flags & screen_view_detail);
    }
    return false;
}

bool only_watches()
{
    const team *own_team = teams.get(get_local_team_index());
    return game_is_replay() || (game_is_networked() && (!own_team || own_team->flags & team_is_out_of_the_game));
}

bool toggle_automatic_camera(const input_sample &)
{
    if (is_in_game() && only_watches()) {
        set_camera_mode(get_camera_mode() & camera_is_automatic ? 0 : camera_is_automatic); // also during a script's flight
        set_game_preference(preference_automatic_camera, get_camera_mode() & camera_is_automatic);
        show_setting("inct"_tag, 0, 1, get_camera_mode() & camera_is_automatic);
    }
    return false;
}

bool press_command_q(const input_sample &sample)
{
    bool others_play = game_is_networked() && count_teams_with_players() >= 2;
    if (test_action_flag(sample, action_control_key) && !others_play)
        quit_program();
    return game_world_is_live() && press_quit_button(sample);
}

bool open_information(const input_sample &)
{
    if (is_in_game() && !tabbed_info_dialog_is_open())
        toggle_status_bar_tabbed_dialog_button();
    return false;
}

bool toggle_frame_rate(const input_sample &)
{
    if (game_world_is_live()) // a dialog's text field has the key for itself
        toggle_frame_rate_display();
    return false;
}

// For those who test maps. A player whose keys these are ends nothing.
bool end_map(const input_sample &sample)
{
    if (!key_is_down(key_control) || !is_in_game() || !game_is_single_player() || current_key_set_uses(sample.typed_key))
        return false;
    bool is_won = sample.typed_key == keypad_plus;
    game_data->winning_team = is_won ? 0 : 1;
    end_game();
    if (is_won)
        game_data->end_state = end_state_success;
    return false;
}

struct shell_key {
    int16_t key;
    bool (*press)(const input_sample &sample);
};
constexpr shell_key shell_keys[] = {
    {key_escape, press_quit_button},
    {key_f1, change_speed},
    {key_f2, change_speed},
    {key_f3, change_volume},
    {key_f4, change_volume},
    {key_f5, toggle_resolution},
    {key_f6, toggle_panel},
    {key_f9, cycle_map},
    {key_f11, toggle_detail},
    {key_f12, toggle_automatic_camera},
    {key_f15, press_quit_button},
    {key_slash, open_information},
    {key_delete, toggle_frame_rate},
    {keypad_minus, end_map},
    {keypad_plus, end_map},
};

} // namespace

void initialize_shell(const char *command_line)
{
    shell = {};
    parse_command_line(command_line);
    if (shell.startup_flags & startup_in_map)
        start_single_player_map(shell.start_map, false);
    else if (shell.startup_flags & startup_through_service)
        set_next_game_state(game_state_network_setup);
    else if (game_preferences->launch_count == 1)
        set_next_game_state(game_state_prologue);
    else
        set_next_game_state(game_state_main_menu);
}

void set_next_game_state(int32_t state) { shell.pending_state = state; }

void run_state_transitions()
{
    while (shell.pending_state != NONE)
        enter_game_state(std::exchange(shell.pending_state, NONE));
}

game_setup *get_game_setup() { return &shell.setup; }
bool is_restoring_saved_game() { return shell.is_restoring; }
uint16_t get_startup_flags() { return shell.startup_flags; }
uint16_t get_service_identifier() { return shell.service_identifier; }
bool was_launched_from_command_line() { return shell.startup_flags & (startup_in_map | startup_through_service); }
bool was_map_named_on_command_line() { return shell.startup_flags & startup_in_map; }

bool start_single_player_map(tag map, bool restart)
{
    forget_last_saved_game();
    if (!setup_single_player_game(shell.setup, map))
        return false;
    if (restart)
        shell.setup.options |= option_restart;
    set_next_game_state(restart ? game_state_playing : game_state_before_map);
    return true;
}

void restart_map() { start_single_player_map(shell.setup.map, true); }

void reload_game()
{
    bool was_high_resolution = screen_is_high_resolution();
    take_saved_game(reload_last_saved_game(shell.setup, shell.restored), was_high_resolution);
}

void load_game()
{
    bool was_high_resolution = screen_is_high_resolution();
    take_saved_game(load_saved_game(shell.setup, shell.restored), was_high_resolution);
}

void end_of_game()
{
    if (game_is_single_player())
        set_next_game_state(game_state_after_map);
    else
        quit_game();
}

void quit_game()
{
    struct row {
        const char *message;
        int32_t next_state;
    };
    const row rows[] = {
        {"Quitting replay...", game_state_main_menu},
        {"Quitting networked game...", game_state_after_network_game},
        {"Quitting single player game...", was_launched_from_command_line() ? game_state_quit : game_state_main_menu},
        {"Quitting demo...", game_state_main_menu},
    };
    const row &it = rows[game_data->type];
    log_message(nullptr, NONE, "%s", it.message);
    set_next_game_state(it.next_state);
}

bool process_shell_action(const input_sample &sample)
{
    if (sample.typed_key != NONE && test_action_flag(sample, action_command_key) && get_key_name(sample.typed_key) == "Q")
        return press_command_q(sample);
    for (const shell_key &row : shell_keys)
        if (row.key == sample.typed_key)
            return row.press(sample);
    return false;
}

const char *get_application_name() { return find_resource_string(first_resource_string_list, string_application_name); }

} // namespace vask
