#include "multiplayer/lobby_screen.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/control_drawing.h"
#include "bitmap_dialogs/text_fields.h"
#include "cseries/system_services.h"
#include "input/action_queue.h"
#include "input/application.h"
#include "metaserver/lobby_records.h"
#include "metaserver/lobby_texts.h"
#include "multiplayer/buddy_lists.h"
#include "multiplayer/chat_list.h"
#include "multiplayer/game_lists.h"
#include "multiplayer/game_settings_dialog.h"
#include "multiplayer/lobby.h"
#include "multiplayer/lobby_dialogs.h"
#include "multiplayer/lobby_state.h"
#include "multiplayer/network_alerts.h"
#include "multiplayer/room_controls.h"
#include "platform/clock.h"
#include "tag_files/tag_files.h"

#include <string_view>
#include <utility>

namespace vask {

namespace {

constexpr int16_t player_button_sequence = 20;
constexpr int32_t maximum_listed_players = 500;
constexpr uint32_t acknowledgement_timeout = 45000; // ms

// Tabs.

struct list_tab {
    lobby_item list;
    lobby_text name;
    tag type = no_tag; // of a list that is added to the layout
};
struct tabbed_lists {
    lobby_item tabs_item, double_click_item;
    std::span<const list_tab> tabs;
};

constexpr list_tab player_tabs[] = {{lobby_players_item, lobby_text_players},
    {lobby_buddies_item, lobby_text_buddy, "pbli"_tag}, {lobby_order_item, lobby_text_order, "poli"_tag}};
constexpr list_tab game_tabs[] = {
    {lobby_games_item, lobby_text_games}, {lobby_found_games_item, lobby_text_search_results, "opak"_tag}};
constexpr tabbed_lists player_lists = {lobby_player_tabs_item, lobby_info_item, player_tabs},
                       game_lists = {lobby_game_tabs_item, lobby_join_item, game_tabs};

lobby_item get_shown_list(dialog *screen, const tabbed_lists &lists)
{
    return lists.tabs[static_cast<size_t>(tabbed_buttons_get_current_tab(screen, lists.tabs_item))].list;
}

void show_current_tab(dialog *screen, const tabbed_lists &lists)
{
    for (const list_tab &tab : lists.tabs)
        set_dialog_item_visible(screen, tab.list, tab.list == get_shown_list(screen, lists));
}

void set_up_tabs(dialog *screen, const tabbed_lists &lists)
{
    tabbed_buttons_set_tab_count(screen, lists.tabs_item, static_cast<int16_t>(lists.tabs.size()));
    for (int16_t number = 0; const list_tab &tab : lists.tabs) {
        if (tab.type != no_tag)
            add_dialog_control(screen, tab.type, tab.list, get_dialog_item_bounds(screen, lists.tabs.front().list), "");
        tabbed_buttons_set_tab_name(screen, lists.tabs_item, number++, get_lobby_text(tab.name).c_str());
        list_control_set_double_click_item(screen, tab.list, lists.double_click_item);
    }
    show_current_tab(screen, lists);
}

const player_list_row *get_selected_player(dialog *screen)
{
    return player_list_get_selected(screen, get_shown_list(screen, player_lists));
}

void deselect_players(dialog *screen)
{
    for (const list_tab &tab : player_tabs)
        list_control_deselect_all(screen, tab.list);
}

void forget_listener(dialog *screen)
{
    lobby.listener = {};
    deselect_players(screen);
}

// A line that is begun may be for the chosen player alone, and so are all lines while a modifier key's click keeps him.
bool writes_to_listener(dialog *screen)
{
    return lobby.listener.is_kept || !get_field_text(screen, lobby_chat_line_item).empty();
}

// The next line is for whom its writer chose last, whatever the tab. While he writes, the list that is shown has him selected,
// if he is on it.
void update_listener(dialog *screen, uint16_t item)
{
    const lobby_item list = get_shown_list(screen, player_lists);
    if (item != list && writes_to_listener(screen) && !lobby.listener.was_for_button &&
        !player_list_get_selected(screen, list) && player_list_get_player(screen, list, lobby.listener.id)) {
        player_list_select_player(screen, list, lobby.listener.id);
        list_control_set_flags(screen, list, list_modified_selection, lobby.listener.is_kept);
    }
    const player_list_row *row = player_list_get_selected(screen, list);
    if (!row && item == list) // a click that chose nobody
        forget_listener(screen);
    if (!row)
        return;
    lobby.listener = {row->id, row->player.appearance.player_name, player_list_test_click_flag(screen, list)};
    for (const list_tab &tab : player_tabs)
        if (tab.list != list && player_list_get_selected(screen, tab.list))
            list_control_deselect_all(screen, tab.list);
}

void show_player_tab(dialog *screen)
{
    show_current_tab(screen, player_lists);
    if (get_shown_list(screen, player_lists) == lobby_players_item && !writes_to_listener(screen))
        forget_listener(screen);
}

void show_room_players(dialog *screen)
{
    tabbed_buttons_set_current_tab(screen, lobby_player_tabs_item, 0);
    show_player_tab(screen);
}

// Buttons. They follow the lists, which the server may change at any time.

bool text_has_non_blank(std::string_view text) { return text.find_first_not_of(" \t") != text.npos; }

void update_button(dialog *screen, lobby_item item, bool is_enabled, lobby_text label)
{
    set_dialog_item_enabled(screen, item, is_enabled);
    if (const std::string text = get_lobby_text(label); text != button_get_text(screen, item))
        button_set_text(screen, item, text.c_str());
}

void update_mute_button(dialog *screen)
{
    const player_list_row *row =
        get_shown_list(screen, player_lists) == lobby_players_item ? get_selected_player(screen) : nullptr;
    update_button(screen, lobby_mute_item, row && row->id != lobby.room_player_id,
        row && row->flags & player_row_is_muted ? lobby_text_unmute : lobby_text_mute);
}

void update_buddy_button(dialog *screen)
{
    const player_list_row *row = get_selected_player(screen);
    const bool is_buddy = player_list_get_selected_buddy_state(screen, get_shown_list(screen, player_lists)) != no_buddy;
    update_button(screen, lobby_buddy_item, row && row->id != get_metaserver_player_id(),
        is_buddy ? lobby_text_remove_buddy : lobby_text_buddy);
}

void update_buttons(dialog *screen)
{
    update_mute_button(screen);
    update_buddy_button(screen);
    set_dialog_item_enabled(screen, lobby_info_item, get_selected_player(screen));
    set_dialog_item_enabled(screen, lobby_join_item, game_list_get_selected_game(screen, get_shown_list(screen, game_lists)));
    set_dialog_item_enabled(screen, lobby_send_item, text_has_non_blank(get_field_text(screen, lobby_chat_line_item)));
}

// Players.

// A line that was meant for one player goes to nobody else. Who is in a game or in another room hears nothing.
bool keeps_line_back(dialog *screen)
{
    const player_list_row *row = player_list_get_player(screen, lobby_players_item, lobby.listener.id);
    const bool hears = row && row->flags & player_row_leads_list && !lobby.listener.was_for_button;
    if (lobby.listener.id == no_lobby_id || hears)
        return false;
    const lobby_text reason = lobby.listener.was_for_button ? lobby_text_listener_is_deselected
        : row                                               ? lobby_text_listener_plays
                                                            : lobby_text_listener_is_gone;
    chat_add_line(
        screen, lobby_chat_item, chat_system_line, nullptr, nullptr, get_lobby_text(reason, {lobby.listener.name}).c_str());
    forget_listener(screen);
    return true;
}

void send_chat_line(dialog *screen)
{
    if (lobby.listener.id == lobby.room_player_id && !lobby.listener.was_for_button) // everybody reads what he tells himself
        forget_listener(screen);
    if (keeps_line_back(screen))
        return;
    const player_appearance &looks = lobby.local_player->appearance;
    const lobby_chat_message message = {looks.primary_color, lobby.listener.id != no_lobby_id, lobby.room_player_id,
        lobby.listener.id, looks.player_name, get_field_text(screen, lobby_chat_line_item)};
    edit_control_set_text(screen, lobby_chat_line_item, "");
    if (!message.is_private)
        return send_room_data(build_chat_message(message));
    send_directed_data(message.target, 1, build_chat_message(message));
    if (!lobby.listener.is_kept)
        forget_listener(screen);
}

void go_to_player(dialog *screen)
{
    const lobby_item list = get_shown_list(screen, player_lists);
    const bool is_known =
        list != lobby_players_item && list_control_row_is_selectable(screen, list, list_control_get_selection(screen, list));
    const uint16_t room = is_known ? static_cast<uint16_t>(get_selected_player(screen)->extra) : run_player_search();
    if (room != no_room && lobby_is_connected())
        connect_to_room(screen, room, 1);
    if (room != no_room || list != lobby_players_item)
        show_room_players(screen);
}

void mute_player(dialog *screen, uint32_t player_id, bool is_muted)
{
    if (is_muted)
        lobby.muted_players.insert(player_id);
    else
        lobby.muted_players.erase(player_id);
    player_list_set_player_muted(screen, lobby_players_item, player_id, is_muted);
}

void handle_player_button(dialog *screen, uint16_t item, player_list_row selected)
{
    if (item == lobby_mute_item)
        mute_player(screen, selected.id, !(selected.flags & player_row_is_muted));
    else if (item == lobby_info_item)
        run_player_info(selected);
    else
        update_buddy(selected.id, get_buddy_status(selected.id) == no_buddy);
    if (!writes_to_listener(screen))
        return forget_listener(screen);
    lobby.listener.was_for_button = true; // and the line for him, for whom was chosen before, or for all
    deselect_players(screen);
}

// Games.

bool host_game(game_description &description)
{
    if (!run_game_settings_dialog(description, pump_lobby) || !lobby_is_connected())
        return false;
    description.player_count = 1;
    announce_game_to_lobby(lobby_creates_game, description, 0);
    return true;
}

bool follow_game_to_its_room(dialog *screen, uint16_t room)
{
    lobby.player_data_is_acknowledged = false;
    if (connect_to_room(screen, room, 1) != room)
        return false;
    calling_dialog call;
    for (const uint32_t start = machine_tick_count(); !lobby.player_data_is_acknowledged && lobby_is_connected() &&
         machine_tick_count() - start < acknowledgement_timeout;) {
        if (call.is_cancelled())
            return false;
        platform::sleep_milliseconds(1);
        pump_window_messages();
        idle_metaserver();
    }
    return lobby_is_connected();
}

bool join_game(dialog *screen, game_description game, game_description &description)
{
    if (game.password[0] && !ask_game_password(game.password))
        return false;
    const bool has_other_data = game.flags & game_is_unavailable && game.tag_checksum != get_tag_checksum();
    if (game.flags & game_is_in_progress || has_other_data) {
        show_join_failed(game.flags & game_is_in_progress ? lobby_text_game_has_begun : lobby_text_other_data);
        return false;
    }
    if (game.parameters.room != lobby.current_room && !follow_game_to_its_room(screen, game.parameters.room))
        return false;
    description = game;
    return true;
}

// The screen.

void send_stored_game_search() { set_game_search_query(load_stored_game_search()); }

dialog *open_lobby_screen()
{
    dialog *screen = new_lobby_dialog("medi"_tag, "megr"_tag, lobby_send_item, lobby_leave_item, dialog_blackens_screen);
    set_up_tabs(screen, player_lists);
    set_up_tabs(screen, game_lists);
    for (const list_tab &tab : player_tabs)
        list_control_set_max_rows(screen, tab.list, maximum_listed_players);
    for (const uint16_t item : {lobby_mute_item, lobby_info_item, lobby_find_item, lobby_buddy_item})
        button_set_shape(screen, item, load_dialog_collection(), player_button_sequence);
    set_dialog_item_key(screen, lobby_host_item, 'N', action_command_key);
    set_dialog_item_key(screen, lobby_join_item, 'J', action_command_key);
    edit_control_set_flags(screen, lobby_chat_line_item, edit_has_no_frame | edit_is_chat, true);
    edit_control_set_flags(screen, lobby_chat_line_item, edit_has_focus_frame, false);
    edit_control_set_text(screen, lobby_chat_line_item, "");
    lobby.listener = {};
    set_dialog_focus(screen, lobby_chat_line_item);
    update_room_counts(screen);
    update_buttons(screen);
    game_list_start_pings();
    return screen;
}

std::optional<lobby_choice> handle_item(dialog *screen, uint16_t item, tag map_to_search, game_description &description)
{
    switch (item) {
    case lobby_host_item:
        if (host_game(description))
            return lobby_choice::host;
        break;
    case lobby_join_item:
        if (join_game(screen, *game_list_get_selected_game(screen, get_shown_list(screen, game_lists)), description))
            return lobby_choice::join;
        break;
    case lobby_mute_item:
    case lobby_info_item:
    case lobby_buddy_item: handle_player_button(screen, item, *get_selected_player(screen)); break;
    case lobby_find_item: go_to_player(screen); break;
    case lobby_room_item: show_room_players(screen); break;
    case lobby_player_tabs_item: show_player_tab(screen); break;
    case lobby_game_tabs_item: show_current_tab(screen, game_lists); break;
    case lobby_send_item: send_chat_line(screen); break;
    case lobby_search_item: run_game_search(map_to_search); break;
    default: break;
    }
    return std::nullopt;
}

} // namespace

lobby_choice run_lobby_screen(tag map_to_search, game_description &description)
{
    dialog *screen = lobby.screen = open_lobby_screen();
    send_stored_game_search();
    std::optional<lobby_choice> choice;
    while (!choice) {
        const uint16_t item = run_lobby_dialog(screen);
        update_buttons(screen);
        update_listener(screen, item);
        if (item == lobby_leave_item)
            choice = lobby_choice::leave;
        else if (dialog_item_enabled(screen, item)) // a hit is reported a moment after the click
            choice = handle_item(screen, item, map_to_search, description);
    }
    save_lobby_preferences(lobby.current_room, nullptr, nullptr);
    dispose_dialog(std::exchange(lobby.screen, nullptr));
    return *choice;
}

void show_entered_room(dialog *screen)
{
    chat_remove_all(screen, lobby_chat_item);
    game_list_remove_all(screen, lobby_games_item);
    list_control_remove_all(screen, lobby_players_item);
    update_room_counts(screen);
}

void update_room_counts(dialog *screen)
{
    room_control_set_current_room(screen, lobby_room_item, lobby.current_room,
        list_control_get_row_count(screen, lobby_players_item), list_control_get_row_count(screen, lobby_games_item));
}

} // namespace vask
