// What the system has to say to the program: input, the focus, sockets, the wish to close the window.

#include "input/application.h"

#include "bitmap_dialogs/dialogs.h"
#include "cseries/system_services.h"
#include "hardware/hardware_renderer.h"
#include "hardware/screen.h"
#include "hardware/screen_windows.h"
#include "interface/command_line.h"
#include "interface/quit_dialog.h"
#include "platform/display.h"
#include "platform/input.h"
#include "platform/sockets.h"
#include "platform/window.h"
#include "shell/main_loop.h"
#include "simulation/match/game_data.h"

namespace vask {

namespace {

void handle_window_events()
{
    for (;;)
        switch (platform::take_window_event()) {
        case platform::window_event::none: return;
        case platform::window_event::focus_lost: set_application_inactive(true); break;
        case platform::window_event::focus_gained: set_application_inactive(false); break;
        case platform::window_event::close_asked: quit_program();
        }
}

} // namespace

bool player_is_playing()
{
    return game_data && !application_is_inactive() && game_data->state == game_state_playing && !quit_dialog_is_open();
}

void pump_window_messages()
{
    platform::take_text_input((text_entry_is_open() && game_world_is_live()) || dialog_takes_text());
    platform::take_system_events();
    handle_window_events();
    platform::dispatch_socket_events();
    run_timer_task();
    platform::keep_input_in_window(player_is_playing());
    platform::show_screen();
}

void pause_screen(bool is_paused)
{
    pause_hardware_display(is_paused);
    if (is_paused || !screen.is_initialized)
        return;
    rectangle bounds;
    get_screen_bounds(bounds);
    invalidate_dialogs_area(bounds);
}

} // namespace vask
