#include "multiplayer/postgame_dialog.h"

#include "cseries/text.h"
#include "input/action_queue.h"
#include "multiplayer/chat_list.h"
#include "multiplayer/gathering_dialog.h"
#include "networking/network_messages.h"
#include "networking/network_session.h"
#include "platform/clock.h"
#include "screens/player_list.h"
#include "screens/post_game_views.h"
#include "simulation/match/game_data.h"
#include "simulation/match/recording.h"

#include <utility>

namespace vask {

namespace {

enum postgame_item : uint16_t { unused_item = 1, save_film_item = 3 };
constexpr postgame_views views = {.header_item = 11, .table_item = 12, .graph_item = 13, .first_button = 14};

void tell(dialog *owner, network_message message)
{
    chat_add_line(owner, gathering_chat_item, chat_system_line, nullptr, nullptr, get_network_message(message));
}

std::string get_film_name()
{
    constexpr const char *months[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    const platform::date_and_time now = platform::local_date_and_time();
    char time[256];
    bounded_sprintf(
        time, "%s %2d %02d.%02d.%02d %d", months[now.month - 1], now.day, now.hour, now.minute, now.second, now.year);
    return fill_text(get_network_message(network_message_film_name), {time});
}

void save_network_game_replay(dialog *owner)
{
    if (copy_last_recording_to_replay(get_film_name().c_str()))
        set_dialog_item_enabled(owner, save_film_item, false);
    else
        tell(owner, network_message_film_not_saved);
}

void tell_no_connection(dialog *owner)
{
    set_dialog_item_enabled(owner, gathering_start_item, false);
    set_dialog_item_enabled(owner, gathering_chat_line_item, false);
    set_dialog_focus(owner, no_item);
    tell(owner, network_message_no_chat);
    tell(owner, network_message_no_new_game);
}

dialog *open_postgame_dialog(bool is_synchronized, bool has_won_campaign)
{
    dialog *owner = open_gathering_dialog("endi"_tag, false);
    set_dialog_item_key(owner, save_film_item, 'S', action_command_key);
    set_dialog_item_visible(owner, unused_item, false);
    set_dialog_item_enabled(owner, gathering_start_item, is_network_game_server());
    if (!is_synchronized)
        tell_no_connection(owner);
    // The table has no row for the computer. Whoever leaves a battle doesn't know its outcome.
    if (game_has_option(option_campaign) && game_data->end_state != end_state_none)
        tell(owner, game_data->end_state == end_state_success ? network_message_battle_won : network_message_battle_lost);
    if (has_won_campaign)
        tell(owner, network_message_campaign_won);
    enable_postgame_views(owner, views);
    return owner;
}

} // namespace

bool run_postgame_dialog(bool is_synchronized, bool has_won_campaign)
{
    dialog *owner = open_postgame_dialog(is_synchronized, has_won_campaign);
    bool is_connected = is_synchronized, goes_on = false;
    for (uint16_t item = no_item; item != gathering_leave_item && !goes_on;) {
        const gathering_event event = run_gathering_dialog(owner);
        item = event.item;
        if (event.players_have_changed)
            player_list_set_enabled(owner, gathering_players_item, false);
        if (event.connection_is_lost && std::exchange(is_connected, false))
            tell_no_connection(owner);
        if (item == save_film_item)
            save_network_game_replay(owner);
        if (item == gathering_start_item && is_network_game_server()) {
            set_dialog_item_enabled(owner, gathering_start_item, false);
            send_start_item();
        } else if (item == remote_start_item && !is_network_game_server()) { // who still reads his results may go on reading
            set_dialog_item_enabled(owner, gathering_start_item, true);
            tell(owner, network_message_next_game);
        } else {
            goes_on = item == remote_start_item || item == gathering_start_item;
        }
        show_postgame_view(owner, views, item);
    }
    close_gathering_dialog(owner);
    return goes_on;
}

} // namespace vask
