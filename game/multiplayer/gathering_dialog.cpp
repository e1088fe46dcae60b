#include "multiplayer/gathering_dialog.h"

#include "bitmap_dialogs/text_fields.h"
#include "cseries/text.h"
#include "input/action_queue.h"
#include "multiplayer/chat_list.h"
#include "networking/network_messages.h"
#include "networking/network_session.h"
#include "screens/player_list.h"

#include <string>
#include <utility>

namespace vask {

namespace {

std::string missing_listener; // the player or team chosen for the next line, when gone

std::string get_listener(dialog *owner)
{
    const player_list_row *row = player_list_get_selected(owner, gathering_players_item);
    return !row ? "" : row->flags & player_row_is_team ? row->player.appearance.team_name : row->player.appearance.player_name;
}

void refresh_player_list(dialog *owner, uint16_t item)
{
    const std::string listener = get_listener(owner);
    for (int32_t i = 0; const auto *row = list_control_get_record<player_list_row>(owner, item, i); ++i)
        if (!find_network_player(static_cast<int32_t>(row->id))) {
            player_list_remove_player(owner, item, row->id);
            i = -1;
        }
    for (const player_information &player : get_displayed_players()) {
        const auto id = static_cast<uint32_t>(player.identifier);
        if (player_list_get_player(owner, item, id))
            player_list_update_player(owner, item, player, id);
        else
            player_list_add_player(owner, item, player, id, 0, true);
    }
    if (get_listener(owner).empty() && !listener.empty())
        missing_listener = listener;
}

// To the selected player or team, else to everybody. What was meant for one who is gone goes to nobody else.
void send_chat_from_dialog(dialog *owner)
{
    char text[maximum_edit_length];
    edit_control_get_text(owner, gathering_chat_line_item, text, sizeof(text));
    if (!text[0])
        return;
    const player_list_row *row = player_list_get_selected(owner, gathering_players_item);
    if (const std::string missing = std::exchange(missing_listener, ""); !row && !missing.empty()) {
        chat_add_line(owner, gathering_chat_item, chat_system_line, nullptr, nullptr,
            fill_text(get_network_message(network_message_listener_is_gone), {missing}).c_str());
        return;
    }
    const chat_audience audience = !row ? chat_to_everyone : row->flags & player_row_is_team ? chat_to_team : chat_to_player;
    send_chat(audience, row ? static_cast<uint16_t>(row->id) : no_player_id, text);
    if (audience == chat_to_player && !player_list_test_click_flag(owner, gathering_players_item))
        list_control_deselect_all(owner, gathering_players_item);
    edit_control_set_text(owner, gathering_chat_line_item, "");
}

void update_send_button(dialog *owner)
{
    const text_edit *line = get_edit_control_text_edit(owner, gathering_chat_line_item);
    set_dialog_item_enabled(
        owner, gathering_send_item, line && line->text[0] && get_network_transport() && !network_connection_is_lost());
}

} // namespace

dialog *open_gathering_dialog(tag layout, bool is_before_game)
{
    begin_gathering(is_before_game);
    dialog *owner = new_dialog(layout, nullptr, nullptr, 0, dialog_is_centered | dialog_blackens_screen);
    set_dialog_background(owner, "innd"_tag, 0);
    edit_control_set_flags(owner, gathering_chat_line_item, edit_has_no_frame | edit_has_no_width_limit | edit_is_chat, true);
    edit_control_set_flags(owner, gathering_chat_line_item, edit_has_focus_frame, false);
    list_control_set_flags(owner, gathering_players_item, list_click_deselects, true);
    set_dialog_focus(owner, gathering_chat_line_item);
    set_dialog_default_item(owner, gathering_send_item);
    set_dialog_cancel_item(owner, gathering_leave_item);
    set_dialog_item_key(owner, gathering_start_item, 'N', action_command_key);
    refresh_player_list(owner, gathering_players_item);
    missing_listener.clear();
    update_send_button(owner);
    return owner;
}

void close_gathering_dialog(dialog *owner)
{
    dispose_dialog(owner);
    end_gathering();
}

gathering_event run_gathering_dialog(dialog *owner)
{
    const uint16_t item = find_dialog_item(owner, gathering_leave_item) ? run_modal_dialog() : uint16_t{gathering_leave_item};
    if (player_list_get_selected(owner, gathering_players_item))
        missing_listener.clear();
    if (item == gathering_send_item)
        send_chat_from_dialog(owner);
    update_send_button(owner);

    idle_gathering();
    const gathering_news news = take_gathering_news();
    if (news.players_have_changed)
        refresh_player_list(owner, gathering_players_item);
    for (const chat_line &line : news.chat)
        chat_add_line(owner, gathering_chat_item, line.kind, line.speaker.name, &line.speaker.color, line.text.c_str());
    const remote_item remote = take_remote_item();
    return {remote == no_remote_item ? item : uint16_t{remote}, news.players_have_changed, news.game_has_changed,
        get_network_transport() && network_connection_is_lost()};
}

} // namespace vask
