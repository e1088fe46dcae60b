#include "shell/main_loop.h"

#include "bitmap_dialogs/dialogs.h"
#include "cseries/errors.h"
#include "cseries/exit_procedures.h"
#include "cseries/resource_strings.h"
#include "definitions/memory_budget.h"
#include "hardware/hardware_renderer.h"
#include "hardware/screen.h"
#include "hardware/screen_windows.h"
#include "images/colors.h"
#include "images/drawing.h"
#include "images/hardware_drawing.h"
#include "images/mouse_cursor.h"
#include "input/action_queue.h"
#include "input/application.h"
#include "input/input_devices.h"
#include "input/key_codes.h"
#include "interface/command_line.h"
#include "interface/game_view.h"
#include "interface/hardware_dialogs.h"
#include "interface/map_description.h"
#include "interface/overhead_map.h"
#include "interface/selected_units.h"
#include "interface/selection.h"
#include "interface/tutorial_watcher.h"
#include "networking/modules/network_modules.h"
#include "networking/network_session.h"
#include "platform/lock.h"
#include "platform/message_box.h"
#include "platform/sound_output.h"
#include "render/auto_camera.h"
#include "render/observer.h"
#include "render/renderer.h"
#include "shell/game_control_types.h"
#include "shell/shell.h"
#include "shell/vask.h"
#include "shell/world_update.h"
#include "sound/cd_audio.h"
#include "sound/sound_manager.h"

#include <chrono>
#include <utility>

namespace vask {

namespace {

struct {
    bool is_inactive;
    bool is_paused;        // no samples are taken, and nothing moves
    bool highlights_units; // the key was down at the last frame
    bool draws = true;
    frame_times times;
} loop;

class stopwatch {
public:
    double take_milliseconds()
    {
        auto now = std::chrono::steady_clock::now();
        return std::chrono::duration<double, std::milli>(now - std::exchange(start, now)).count();
    }

private:
    std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
};

void highlight_units_while_key_is_down()
{
    bool is_down = key_is_down(key_f10);
    if (is_down || loop.highlights_units)
        highlight_local_player_monsters(is_down);
    loop.highlights_units = is_down;
}

// Under a modal dialog the world stands still but stays in sight.
bool world_is_in_sight()
{
    const int16_t state = get_state_under_dialogs();
    return (state == game_state_main_menu || state == game_state_playing) && !(game_data->flags & game_has_no_world);
}

void render_observer_view(bitmap &frame, int16_t ticks)
{
    update_auto_camera_frame();
    view_data seen;
    build_observer_view(seen, ticks);
    if (!(screen.flags & screen_view_detail))
        seen.flags &= ~view_filters_landscape;
    seen.device = screen.device_type;
    seen.destination = &frame;
    render_view(seen);
}

void draw_world_view(int16_t ticks)
{
    rectangle view, drawn;
    get_game_view_rectangle(view);
    get_frame_view_rectangle(drawn);
    if (bitmap *frame = get_frame_bitmap(drawn)) {
        render_observer_view(*frame, ticks);
        release_frame_bitmap(frame);
    }
    expand_half_size_view();
    invalidate_dialogs_area(view);
}

bool draw_dialogs_into_frame(const rectangle &bounds, bool redraw_all)
{
    idle_dialogs();
    rectangle dirty;
    bool clears_behind = false;
    if (!get_dialogs_dirty_bounds(dirty, clears_behind) && !redraw_all)
        return false;
    bitmap *frame = get_frame_bitmap(bounds);
    if (!frame)
        return false;
    if (clears_behind) {
        fill_rect(*frame, black_color, bounds, nullptr);
        invalidate_dialogs_area(bounds);
    }
    draw_dialogs(*frame);
    release_frame_bitmap(frame);
    return true;
}

void draw_cursor_into_frame(const rectangle &bounds)
{
    point2d mouse;
    get_mouse_location(mouse.x, mouse.y);
    if (bitmap *frame = get_frame_bitmap(bounds)) {
        draw_mouse_cursor(*frame, mouse);
        release_frame_bitmap(frame);
    }
}

void draw_frame(int16_t ticks_advanced, bool redraw_only)
{
    rectangle bounds;
    get_screen_rectangle(bounds);
    bool draws_world = !redraw_only && world_is_in_sight();
    begin_hardware_scene();
    if (draws_world)
        draw_world_view(ticks_advanced);
    const bool has_changed = draw_dialogs_into_frame(bounds, redraw_only) || draws_world;
    if (has_changed && hardware_renderer_is_running())
        show_dialog_images(redraw_only);
    if (draws_world && !device_shows_system_cursor()) // in other frames it would leave a trail
        draw_cursor_into_frame(bounds);
    end_hardware_scene();
    if (has_changed) {
        copy_frame_buffer_to_screen(bounds, bounds);
        show_frame();
    }
}

// Others wait for this machine: while it is connected it goes on behind other windows.
void update_pause()
{
    const bool pauses = loop.is_inactive && !get_network_transport();
    if (std::exchange(loop.is_paused, pauses) != pauses)
        set_input_sampling_enabled(!pauses);
}

// The keys of a line that is being typed are nobody else's. Function keys type nothing.
bool types_into_command_line(const input_sample &sample)
{
    return game_world_is_live() && text_entry_is_open() && (sample.typed_key < key_f1 || sample.typed_key > key_f12);
}

void forget_press(input_sample &sample)
{
    for (int16_t flag :
        {action_left_button_pressed, action_left_double_click, action_right_button_pressed, action_right_double_click})
        clear_action_flag(sample, flag);
}

void advance_game(int16_t ticks)
{
    run_game_frame(ticks, false);
    update_sound(ticks);
    update_cd_audio(ticks);
    handle_error();
}

} // namespace

void start_program(const char *command_line)
{
    if (allocate_memory_budget() == no_memory_tier) {
        platform::show_message_box("", find_resource_string(first_resource_string_list, string_not_enough_memory));
        exit_program(1);
    }
    register_game_control_types();
    initialize_vask();
    initialize_network_modules();
    initialize_shell(command_line);
}

void run_main_loop()
{
    set_input_sampling_enabled(true);
    do
        run_main_loop_pass();
    while (game_data->state != game_state_leave_main_loop);
    set_input_sampling_enabled(false);
}

void game_main(const char *command_line)
{
    if (!platform::claim_game_folder()) {
        platform::show_message_box("", find_resource_string(first_resource_string_list, string_one_copy_only));
        exit_program(exit_code_player_quit);
    }
    start_program(command_line);
    run_main_loop();
    quit_program();
}

void quit_program() { exit_program(exit_code_player_quit); }

void run_main_loop_pass()
{
    update_pause();
    if (!loop.is_paused && !modal_dialog_is_running()) // it stands on the state below it
        run_state_transitions();
    wait_for_input_sample(); // also takes what the system has to say
    platform::pause_sound_output(loop.is_paused);
    if (loop.is_paused)
        return;
    int16_t ticks = process_action_queue();
    if (ticks > 0)
        advance_game(ticks);
    handle_error();
}

void process_input_action(const input_sample &sample)
{
    input_sample for_dialogs = sample;
    if (types_into_command_line(sample))
        for_dialogs.typed_key = for_dialogs.typed_character = NONE;
    if (process_shell_action(for_dialogs) || dialogs_handle_action(for_dialogs) || !game_world_is_live())
        return;
    rectangle view, whole;
    get_game_view_rectangle(view);
    get_screen_rectangle(whole);
    input_sample in_view = sample;
    if (!point_in_rect(view, {sample.mouse_x, sample.mouse_y}))
        forget_press(in_view); // the bars are no place in the battle
    if (test_action_flag(in_view, action_left_button_pressed) || test_action_flag(in_view, action_right_button_pressed))
        show_map_description(false);
    update_camera_from_input(in_view, {view.left, view.top}, whole, screen_is_high_resolution(), get_camera_mode() != 0);
    sniff_input_sample(in_view);
    if (handle_overhead_map_input(in_view))
        forget_press(in_view); // the keys still count
    process_selection_input(in_view);
}

void run_game_frame(int16_t ticks, bool redraw_only)
{
    stopwatch watch;
    highlight_units_while_key_is_down();
    // Once a saved game is loaded the old battle stands still: its end would take the place of the restoring.
    bool is_live = !redraw_only && ticks && game_world_is_live() && !is_restoring_saved_game();
    if (is_live)
        update_world(ticks);
    loop.times.world_milliseconds = watch.take_milliseconds();
    if (loop.draws)
        draw_frame(is_live ? ticks : 0, redraw_only);
    loop.times.drawing_milliseconds = watch.take_milliseconds();
}

void redraw_screen() { run_game_frame(0, true); }

bool game_world_is_live()
{
    return (game_data->state == game_state_main_menu || game_data->state == game_state_playing) &&
        !(game_data->flags & game_has_no_world);
}

bool application_is_inactive() { return loop.is_inactive; }
bool application_is_paused() { return loop.is_paused; }

void set_application_inactive(bool is_inactive)
{
    loop.is_inactive = is_inactive;
    if (!game_data)
        return;
    pause_screen(is_inactive);
    set_direct_input_paused(is_inactive);
    update_pause();
}

const frame_times &get_last_frame_times() { return loop.times; }
void set_drawing_enabled(bool is_enabled) { loop.draws = is_enabled; }

} // namespace vask
