#include "interface/quit_dialog.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/pictures.h"
#include "bitmap_dialogs/text_prompts.h"
#include "images/collections.h"
#include "images/drawing.h"
#include "interface/command_modes.h"
#include "interface/game_flow.h"
#include "interface/information_dialog.h"
#include "interface/screen_messages.h"
#include "interface/status_bar.h"
#include "networking/lock_step.h"
#include "networking/network_session.h"
#include "simulation/match/game_data.h"
#include "simulation/match/game_result.h"
#include "simulation/presentation.h"
#include "simulation/units/monster_initializers.h"

namespace vask {

namespace {

enum quit_dialog_item : uint16_t {
    quit_item = 1,
    resume_item,
    restore_item,
    restart_item,
    save_item,
    server_note_item, // what becomes of the others
    load_item,
    client_note_item,
    picture_item,
    veterans_note_item, // what becomes of them
};

constexpr uint32_t bit(int32_t item) { return 1u << item; }
constexpr uint32_t always_shown = bit(quit_item) | bit(resume_item) | bit(picture_item);
constexpr uint32_t shown_items[] = {
    // by game type; 0: the dialog doesn't open
    always_shown,
    always_shown,
    always_shown | bit(restore_item) | bit(restart_item) | bit(save_item) | bit(load_item),
    0,
};

constexpr int16_t single_player_picture = 1, other_picture = 2;
constexpr uint32_t choice_style = button_has_label_beside | button_has_indented_label;

dialog *quit_dialog;

void quit_battle()
{
    if (game_is_single_player() && game_data->flags & game_has_ended) {
        game_data->phase_countdown = 1; // what it was won or lost for is told at once
        return;
    }
    // The others need this machine through the last ticks, and it needs them for its veterans.
    const bool is_in_last_ticks = game_is_networked() && game_data->flags & game_has_ended && get_halt_message() == NONE;
    if (is_in_last_ticks && !server_is_silent())
        return;
    if (!is_in_last_ticks) // else its result stands
        build_game_result(get_halt_message() == NONE ? game_was_left : game_broke_down);
    quit_game();
}

bool always() { return true; }

void save_game_or_tell()
{
    if (!save_game())
        show_notice("The game couldn't be saved. Is the disk full?");
}

struct choice {
    uint16_t item;
    int16_t sequence; // of its picture; NONE: a plain button
    bool (*is_enabled)();
    void (*run)();
};
constexpr choice choices[] = {
    {quit_item, NONE, always, quit_battle},
    {resume_item, NONE, always, [] {}},
    {save_item, 3, can_save_game, save_game_or_tell},
    {restart_item, 4, always, restart_map},
    {load_item, 5, always, load_game},
    {restore_item, 6, has_last_saved_game, reload_game},
};

void quit_dialog_item_hit(dialog *, int16_t item)
{
    for (const choice &it : choices) {
        if (it.item != item)
            continue;
        close_quit_dialog();
        toggle_status_bar_quit_button();
        return it.run();
    }
}

bool would_send_veterans_home() // after a victory the way out leads to the report
{
    int16_t count;
    get_monster_initializers(&count);
    const bool ends_for_all = game_is_single_player() || is_network_game_server(); // else the others play on
    return ends_for_all && game_has_option(option_veterans) && count > 0 && !(game_data->flags & game_has_ended);
}

uint32_t get_shown_items()
{
    const uint32_t shown = shown_items[game_data->type] | (would_send_veterans_home() ? bit(veterans_note_item) : 0);
    if (!game_is_networked())
        return shown;
    if (is_network_game_server())
        return shown | bit(server_note_item);
    const bool game_goes_on = get_halt_message() == NONE && !server_is_silent();
    return game_goes_on ? shown | bit(client_note_item) : shown;
}

} // namespace

bool quit_dialog_can_be_made() { return dialog_layout_has_item("qudi"_tag, quit_item); }

void open_quit_dialog()
{
    if (quit_dialog || tabbed_info_dialog_is_open() || !shown_items[game_data->type])
        return;
    if (get_command_mode() >= rename_mode)
        set_command_mode(no_command_mode); // it would go on taking keys
    const int16_t collection = load_collection("ingp"_tag);
    quit_dialog = new_dialog("qudi"_tag, quit_dialog_item_hit, nullptr, no_idle_period, dialog_is_centered);
    set_dialog_background(quit_dialog, collection, 0);
    for (const choice &it : choices) {
        if (it.sequence != NONE) {
            button_set_style(quit_dialog, it.item, choice_style);
            button_set_shape(quit_dialog, it.item, collection, it.sequence);
        }
        set_dialog_item_enabled(quit_dialog, it.item, it.is_enabled());
    }
    bitmap_control_set_shape(
        quit_dialog, picture_item, collection, game_is_single_player() ? single_player_picture : other_picture, 0);
    bitmap_control_set_flags(quit_dialog, picture_item, shape_at_left);
    for (uint16_t item = quit_item; item <= veterans_note_item; ++item)
        set_dialog_item_visible(quit_dialog, item, get_shown_items() & bit(item));

    set_game_halted_by_dialog(true);
}

void close_quit_dialog()
{
    if (!quit_dialog)
        return;
    set_game_halted_by_dialog(false);
    dispose_dialog(quit_dialog);
    quit_dialog = nullptr;
}

bool quit_dialog_is_open() { return quit_dialog; }

} // namespace vask
