#include "multiplayer/pregame_dialog.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/control_drawing.h"
#include "bitmap_dialogs/text_fields.h"
#include "input/action_queue.h"
#include "metaserver/lobby_texts.h"
#include "multiplayer/chat_list.h"
#include "multiplayer/game_panel.h"
#include "multiplayer/game_settings_dialog.h"
#include "multiplayer/gathering_dialog.h"
#include "multiplayer/lobby.h"
#include "multiplayer/network_alerts.h"
#include "multiplayer/network_preferences.h"
#include "networking/modules/network_modules.h"
#include "networking/network_messages.h"
#include "networking/network_session.h"
#include "networking/transport/transport_connections.h"
#include "screens/player_list.h"
#include "tag_files/plugins.h"

namespace vask {

namespace {

enum pregame_item : uint16_t {
    game_item = 2,
    settings_item,
    unused_item = 7,
    team_item = 11,
    kick_item,
    admission_item,
    release_item,
    lock_item,
    ready_item,
};

constexpr int16_t player_button_sequence = 20;

// Who the buttons are about. Any may be missing.
struct chosen_players {
    const player_information *local, *selected;
    bool team_row_is_selected;

    explicit chosen_players(dialog *owner) : local(find_network_player(get_local_network_player_id()))
    {
        const player_list_row *row = player_list_get_selected(owner, gathering_players_item);
        selected = row ? find_network_player(static_cast<int32_t>(row->id)) : nullptr;
        team_row_is_selected = row && row->flags & player_row_is_team;
    }
    bool other_is_selected() const { return local && selected && selected != local; }
    bool local_is_in_team() const { return local && local->captain_identifier != NONE; }
    bool local_is_captain() const { return local && is_captain(*local); }
};

void update_button(dialog *owner, uint16_t item, bool is_enabled, network_message label)
{
    set_dialog_item_enabled(owner, item, is_enabled);
    button_set_text(owner, item, get_network_message(label));
}

void update_team_button(dialog *owner, const chosen_players &who)
{
    const bool has_teams = get_network_game_description().parameters.options & option_players_form_teams;
    const bool can_change = who.local_is_in_team() || (who.other_is_selected() && can_be_joined(*who.selected));
    update_button(owner, team_item, has_teams && can_change && !(who.local->flags & player_wants_to_watch),
        who.local_is_captain()       ? network_message_disband_team
            : who.local_is_in_team() ? network_message_leave_team
                                     : network_message_join_team);
}

void update_lock_team_button(dialog *owner, const chosen_players &who)
{
    update_button(owner, lock_item, who.local_is_captain(),
        who.local && who.local->team_is_locked ? network_message_unlock_team : network_message_lock_team);
}

void update_remove_from_team_button(dialog *owner, const chosen_players &who)
{
    set_dialog_item_enabled(
        owner, release_item, who.other_is_selected() && who.selected->captain_identifier == who.local->identifier);
}

// Once Start was pressed the host changes nothing more.
void update_buttons(dialog *owner, bool is_starting)
{
    const chosen_players who(owner);
    const bool decides = is_network_game_server() && !is_starting;
    update_team_button(owner, who);
    update_lock_team_button(owner, who);
    update_remove_from_team_button(owner, who);
    update_button(owner, ready_item, who.local && !is_network_game_server(),
        who.local && who.local->is_ready ? network_message_when_ready : network_message_when_not_ready);
    update_button(owner, admission_item, decides,
        get_transport_accepting(*get_network_transport()) ? network_message_close_game : network_message_open_game);
    set_dialog_item_enabled(owner, kick_item, decides && who.other_is_selected() && !who.team_row_is_selected);
    set_dialog_item_enabled(owner, settings_item, decides);
    set_dialog_item_enabled(owner, gathering_start_item, decides && all_players_ready_to_start());
}

dialog *open_pregame_dialog()
{
    dialog *owner = open_gathering_dialog("ne#1"_tag, true);
    for (uint16_t item : {team_item, release_item, lock_item, ready_item})
        button_set_shape(owner, item, load_dialog_collection(), player_button_sequence);
    set_dialog_item_key(owner, settings_item, 'O', action_command_key);
    set_dialog_item_key(owner, admission_item, 'W', action_command_key);
    set_dialog_item_visible(owner, unused_item, false);
    set_dialog_item_visible(owner, kick_item, is_network_game_host());
    set_dialog_item_visible(owner, admission_item, is_network_game_host());
    game_control_set_game(owner, game_item, get_network_game_description(), NONE);
    return owner;
}

bool take_changed_game(dialog *owner) // false: it can't be played here
{
    const game_description &game = get_network_game_description();
    game_control_set_game(owner, game_item, game, NONE);
    std::vector<int16_t> plugins;
    std::string missing;
    if (decode_plugin_list(plugins, game.parameters.plugins, encoded_plugin_list_size, &missing))
        return true;
    if (is_network_game_server())
        drop_missing_plugins();
    else
        show_missing_plugins(missing.c_str());
    return is_network_game_server();
}

// A game's name on the service says nothing elsewhere.
void remember_hosted_game(const new_game_parameters *played)
{
    save_network_preferences(is_service_game() ? nullptr : &get_hosted_game_description(), nullptr, played, nullptr);
}

// He was chosen for a button, not as a listener; unless a line for him is begun, or a modifier key's click keeps him.
void deselect_player(dialog *owner)
{
    if (get_field_text(owner, gathering_chat_line_item).empty() && !player_list_test_click_flag(owner, gathering_players_item))
        list_control_deselect_all(owner, gathering_players_item);
}

void handle_item(dialog *owner, uint16_t item)
{
    const chosen_players who(owner);
    network_transport &transport = *get_network_transport();
    switch (item) {
    case settings_item:
        if (run_game_settings_dialog(get_hosted_game_description(), pump_network_game)) {
            announce_changed_settings();
            remember_hosted_game(nullptr);
        }
        break;
    case gathering_start_item: send_start_item(); break;
    case team_item:
        request_team_change(who.local_is_in_team() ? NONE : who.selected->identifier);
        deselect_player(owner);
        break;
    case kick_item:
        kick_network_player(static_cast<uint16_t>(who.selected->identifier));
        deselect_player(owner);
        break;
    case admission_item:
        set_transport_accepting(transport, !get_transport_accepting(transport));
        report_game_to_lobby();
        break;
    case release_item:
        remove_player_from_team(who.selected->identifier);
        deselect_player(owner);
        break;
    case lock_item: toggle_team_lock(); break;
    case ready_item: set_local_player_ready(!who.local->is_ready); break;
    default: break;
    }
}

bool wait_for_start(dialog *owner)
{
    bool is_listed = is_network_game_server() && lobby_is_connected();
    for (bool is_starting = false;;) {
        const gathering_event event = run_gathering_dialog(owner);
        if (event.connection_is_lost && event.item != gathering_leave_item)
            show_network_alert(get_network_message(network_message_connection_lost));
        if (event.connection_is_lost || event.item == gathering_leave_item ||
            (event.game_has_changed && !take_changed_game(owner)))
            return false;
        if (event.item == remote_start_item)
            return true;
        if (event.players_have_changed)
            redraw_control(owner, game_item);
        if (is_listed && lobby_is_lost()) {
            is_listed = false;
            chat_add_line(owner, gathering_chat_item, chat_system_line, nullptr, nullptr,
                get_lobby_text(lobby_text_game_is_unlisted).c_str());
        }
        update_buttons(owner, is_starting);
        if (!dialog_item_enabled(owner, event.item)) // a hit is reported a moment after the click
            continue;
        is_starting |= event.item == gathering_start_item;
        handle_item(owner, event.item);
    }
}

} // namespace

bool run_pregame_dialog(game_setup &setup, bool follows_game, tag next_map)
{
    set_transport_accepting(*get_network_transport(), true);
    ProtocolStartAdvertising(get_network_transport_choice());
    dialog *owner = open_pregame_dialog();
    update_buttons(owner, false);
    if (is_network_game_server())
        announce_game(follows_game, next_map);

    const bool begins = wait_for_start(owner) && build_network_game_setup(setup);

    close_gathering_dialog(owner);
    set_transport_accepting(*get_network_transport(), false);
    if (begins) {
        ProtocolStopAdvertising(get_network_transport_choice());
        set_network_state(network_is_connected);
    }
    if (is_network_game_server())
        remember_hosted_game(&setup);
    return begins;
}

} // namespace vask
