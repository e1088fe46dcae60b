#include "multiplayer/lobby.h"

#include "metaserver/lobby_records.h"
#include "metaserver/lobby_texts.h"
#include "multiplayer/lobby_dialogs.h"
#include "multiplayer/lobby_screen.h"
#include "multiplayer/lobby_state.h"
#include "multiplayer/network_alerts.h"
#include "multiplayer/network_game.h"
#include "multiplayer/update_download.h"
#include "networking/synchronization.h"
#include "simulation/match/game_result.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace vask {

lobby_state lobby;

namespace {

constexpr struct lobby_ending {
    lobby_status status;
    std::optional<lobby_text> alert;
    login_result result = login_was_left;
} endings[] = {
    {lobby_refuses_password, lobby_text_bad_user_or_password, login_has_bad_password},
    {lobby_refuses_version, lobby_text_wrong_version},
    {lobby_allows_no_games, lobby_text_games_not_allowed},
    {lobby_is_unreachable, lobby_text_unreachable},
    {lobby_has_no_room, lobby_text_no_room},
    {lobby_has_account_already, lobby_text_already_logged_in, login_can_be_repeated},
    {lobby_is_left_for_web_page, std::nullopt, login_ends_program},
    {lobby_connection_is_lost, lobby_text_connection_lost},
    {lobby_has_moved, std::nullopt, login_can_be_repeated},
    {lobby_account_is_locked, lobby_text_account_is_locked},
    {lobby_is_shut_down, lobby_text_service_is_shut_down},
};

void show_lobby_alert(lobby_text text, lobby_text button_text)
{
    show_network_alert(get_lobby_text(text).c_str(), get_lobby_text(button_text).c_str());
}

login_result log_out_and_tell_why()
{
    const lobby_ending *ending = std::ranges::find(endings, lobby.status, &lobby_ending::status);
    log_out_of_lobby();
    if (ending == std::end(endings))
        return login_was_left;
    if (ending->alert)
        show_lobby_alert(*ending->alert, lobby_text_ok);
    return ending->result;
}

void run_connecting_dialog(const char *host, const login_record &login)
{
    calling_dialog call(0);
    const auto is_over = [&] {
        if (lobby.status == lobby_is_logging_in && call.is_cancelled())
            lobby.status = lobby_login_was_cancelled;
        return lobby.status != lobby_is_logging_in;
    };
    for (bool is_first_pass = true; !is_over(); is_first_pass = false) {
        if (is_first_pass)
            metaserver_login(host, handle_lobby_event, login, is_over);
        idle_metaserver();
        if (lobby.status == lobby_login_was_cancelled)
            break;
        if (lobby.offer)
            lobby.status = lobby_offers_update;
        else if (lobby.status == lobby_is_logging_in && !metaserver_is_connected())
            lobby.status = lobby_is_unreachable;
    }
}

void publish_player(const player_information &player, lobby_player_state state)
{
    set_metaserver_player_data(pack_player_data(player.appearance, state));
}

// All that came meanwhile is dropped, and the room sends its lists anew.
void return_to_room(const player_information &player)
{
    set_metaserver_player_mode(false);
    remove_metaserver_game();
    publish_player(player, player_is_in_lobby);
    send_room_ready();
}

bool start_chosen_game(
    game_setup &setup, game_description &description, player_information &player, tag transport_choice, lobby_choice choice)
{
    publish_player(player, player_has_chosen_game);
    set_metaserver_player_mode(true);
    const bool hosts = choice == lobby_choice::host;
    const lobby_game game = {static_cast<int32_t>(lobby.room_player_id), hosts ? no_lobby_id : description.game_id,
        static_cast<int16_t>(lobby.local_rank_icon)};
    bool join_failed;
    return start_network_game_connection(
        setup, description, player, hosts ? connect_as_host : connect_as_client, transport_choice, &game, join_failed);
}

} // namespace

login_result log_in_to_lobby(player_information &player, const char *user_name, const char *password)
{
    clear_room_table();
    lobby = {.status = lobby_is_logging_in, .local_player = &player, .offer = lobby.offer};
    const std::vector<uint8_t> player_data = pack_player_data(player.appearance, player_is_in_lobby);
    std::string host;
    const login_record login = build_login_record(player_data, user_name, password, host, lobby.current_room);
    run_connecting_dialog(host.c_str(), login);
    lobby.local_player = nullptr;
    if (lobby.status == lobby_offers_update) {
        const update_offer offer = *std::exchange(lobby.offer, std::nullopt);
        run_update_download(offer.size, offer.address, offer.port);
    }
    return lobby_is_connected() ? login_succeeded : log_out_and_tell_why();
}

void log_out_of_lobby()
{
    lobby.status = lobby_is_off;
    metaserver_logout();
    dispose_room_table();
}

bool lobby_is_connected() { return lobby.status == lobby_is_logged_in; }

void keep_lobby_alive()
{
    if (lobby_is_connected())
        metaserver_keep_alive();
}

bool lobby_is_lost() { return lobby_is_connected() && !metaserver_is_connected(); }

void end_lobby_with(lobby_status reason)
{
    if (lobby.status == lobby_is_logging_in || lobby.status == lobby_is_logged_in)
        lobby.status = reason;
}

bool run_lobby(
    game_setup &setup, game_description &description, player_information &player, tag transport_choice, bool is_first_visit)
{
    game_description own_game = description;
    lobby.local_player = &player;
    if (!is_first_visit)
        return_to_room(player);
    save_lobby_preferences(no_room, nullptr, nullptr);
    player.lobby_player = static_cast<int32_t>(get_metaserver_player_id());
    player.order = get_login_value();

    lobby_choice choice;
    while ((choice = run_lobby_screen(setup.map, description)) != lobby_choice::leave &&
        !start_chosen_game(setup, description, player, transport_choice, choice)) {
        if (choice == lobby_choice::host) // what he has set stays for the next try
            own_game = description;
        description = own_game;
        return_to_room(player);
    }
    lobby.local_player = nullptr;
    if (!lobby_is_connected())
        log_out_and_tell_why();
    return choice != lobby_choice::leave;
}

uint16_t connect_to_room(dialog *screen, uint16_t first_room, int32_t direction)
{
    calling_dialog call;
    bool is_cancelled = false;
    const auto gives_up = [&] { return is_cancelled = call.is_cancelled(); };
    uint16_t last_room = lobby_is_connected() ? lobby.current_room : no_room;

    set_current_room_kind_1(false);
    lobby.is_entering_room = true;
    uint16_t index = room_exists(first_room) ? first_room : next_room(first_room, direction);
    // A room may list the others anew, also those that have refused.
    for (int32_t attempts = 1; index != no_room; ++attempts) {
        const lobby_room room = *get_room_info(index);
        lobby.current_room = index;
        is_cancelled = false;
        if (connect_to_room_server(room.address, room.port, gives_up)) {
            set_current_room_kind_1(room.kind == ranked_room);
            break;
        }
        if (is_cancelled) { // back to where he was, and from there out of the lobby
            index = std::exchange(last_room, no_room);
            index = room_exists(index) ? index : no_room;
        } else {
            remove_room(index);
            index = attempts < room_table_size ? next_room(index, direction) : no_room;
        }
    }
    lobby.is_entering_room = false;
    lobby.current_room = index;
    if (index == no_room)
        end_lobby_with(is_cancelled ? lobby_login_was_cancelled : lobby_has_no_room);
    else if (screen)
        show_entered_room(screen);
    return index;
}

void announce_game_to_lobby(lobby_announcement operation, const game_description &description, uint16_t flags)
{
    if (operation == lobby_removes_game) {
        remove_metaserver_game();
        return;
    }
    game_description game;
    build_game_description(
        game, description.name, description.password, description.parameters, hosting_port, flags, description.player_count);
    clear_unused_rules(game.parameters);
    const auto announce = operation == lobby_creates_game ? create_metaserver_game : update_metaserver_game;
    announce(game.port, game.parameters.options & option_private_game, pack_game_description(game, lobby.current_room));
}

void report_game_start_to_lobby(uint32_t game_id, std::span<const player_information> players, int32_t seconds)
{
    if (!lobby_is_connected())
        return;
    std::vector<uint32_t> player_ids;
    for (const player_information &player : players)
        player_ids.push_back(static_cast<uint32_t>(player.lobby_player));
    send_game_started();
    send_game_players(game_id, player_ids);
    send_start_game(static_cast<uint32_t>(seconds));
}

void report_game_result_to_lobby(uint32_t game_id)
{
    if (lobby_is_connected() && !network_game_start_failed())
        send_game_score(game_id, get_metaserver_game_result());
}

} // namespace vask
