// What the servers' packets do to the lobby: to its status, its rooms, and the lists of its screen.

#include "cseries/bit_vectors.h"
#include "cseries/errors.h"
#include "metaserver/lobby_records.h"
#include "metaserver/update_files.h"
#include "multiplayer/chat_list.h"
#include "multiplayer/game_lists.h"
#include "multiplayer/lobby.h"
#include "multiplayer/lobby_dialogs.h"
#include "multiplayer/lobby_screen.h"
#include "multiplayer/lobby_state.h"
#include "tag_files/entry_points.h"
#include "tag_files/plugins.h"
#include "tag_files/tag_files.h"

#include <set>

namespace vask {

namespace {

// Rooms.

// While a room is being entered, a refusal only ends that attempt.
void leave_refusing_room(packet_bytes)
{
    if (lobby.is_entering_room)
        return;
    remove_room(lobby.current_room);
    connect_to_room(lobby.screen, lobby.current_room, 1);
}

void handle_shut_down(packet_bytes)
{
    end_lobby_with(lobby_is_shut_down);
    leave_refusing_room({});
}

void handle_room_list(packet_bytes packet)
{
    clear_room_table();
    for (int32_t i = 0; const std::optional<room_entry> entry = get_room_list_entry(packet, i); ++i)
        set_room(entry->room, {entry->address, entry->port, entry->player_count, entry->game_count, entry->kind});
    if (lobby.status == lobby_is_logging_in && !lobby.is_entering_room)
        connect_to_room(lobby.screen, lobby.current_room, 1);
}

void handle_room_login(packet_bytes packet)
{
    const auto body = read_record<room_login_successful_body>(get_packet_body(packet));
    lobby.room_player_id = body.player_id;
    set_current_room(body.room_word);
}

// Players.

struct unpacked_player {
    player_information player = {.requested_team = no_requested_team, .captain_identifier = NONE};
    uint16_t state = player_is_in_lobby;
    bool is_sound;

    explicit unpacked_player(const listed_player &listed) : is_sound(unpack_player_data(listed.data, player.appearance, state))
    {
        player.identifier = player.lobby_player = static_cast<int32_t>(listed.entry.player_id);
        player.order = listed.entry.order;
        player.appearance.order_key = no_rank;
    }
};

void set_local_rank(uint16_t rank_icon) { lobby.local_player->appearance.order_key = lobby.local_rank_icon = rank_icon; }

void list_room_player(const listed_player &listed)
{
    const player_entry &entry = listed.entry;
    unpacked_player it(listed);
    if (!it.is_sound)
        return;
    it.player.appearance.order_key = entry.flags & entry_has_highest_rank ? last_rank : entry.rank_icon;
    set_flags(it.player.flags, player_has_pattern, entry.flags & entry_has_pattern);
    player_list_put_player(
        lobby.screen, lobby_players_item, it.player, entry.player_id, entry.extra, it.state == player_is_in_lobby);
    player_list_set_player_muted(
        lobby.screen, lobby_players_item, entry.player_id, lobby.muted_players.contains(entry.player_id));
    if (it.player.lobby_player == lobby.local_player->lobby_player)
        set_local_rank(it.player.appearance.order_key);
}

void handle_player_list(packet_bytes packet)
{
    for (int32_t i = 0; const std::optional<listed_player> listed = get_player_list_entry(packet, i); ++i) {
        lobby.has_unsorted_players = true;
        if (listed->entry.verb == verb_remove) {
            player_list_drop_player(lobby.screen, lobby_players_item, listed->entry.player_id);
            lobby.muted_players.erase(listed->entry.player_id);
        } else if (listed->entry.verb == verb_add || listed->entry.verb == verb_update) {
            list_room_player(*listed);
        }
    }
    update_room_counts(lobby.screen);
}

enum class presence { left_out, absent, present };

void replace_players(lobby_item list, packet_bytes packet, presence (*get_presence)(uint32_t player_id))
{
    std::set<uint32_t> kept;
    for (int32_t i = 0; const std::optional<listed_player> listed = get_room_player_list_entry(packet, i); ++i) {
        const uint32_t id = listed->entry.player_id;
        if (const presence is = get_presence(id); is != presence::left_out) {
            player_list_put_player(
                lobby.screen, list, unpacked_player(*listed).player, id, listed->entry.extra, is == presence::present);
            kept.insert(id);
        }
    }
    for (int32_t row = list_control_get_row_count(lobby.screen, list) - 1; row >= 0; --row)
        if (!kept.contains(list_control_get_record<player_list_row>(lobby.screen, list, row)->id))
            list_control_remove_row(lobby.screen, list, row);
    player_list_sort(lobby.screen, list);
}

presence get_buddy_presence(uint32_t player_id)
{
    const uint8_t status = get_buddy_status(player_id);
    if (status == no_buddy && std::ranges::count(get_buddy_list(), player_id, &buddy_entry::player_id))
        return presence::left_out;
    return status == buddy_is_present ? presence::present : presence::absent;
}

presence get_order_presence(uint32_t player_id)
{
    const auto is_he = [=](const order_member &it) { return it.player_id == player_id && it.is_present; };
    return std::ranges::any_of(get_order_member_list(), is_he) ? presence::present : presence::absent;
}

void handle_player_search_results(packet_bytes packet)
{
    for (int32_t i = 0; const std::optional<listed_player> listed = get_room_player_list_entry(packet, i); ++i)
        if (const unpacked_player it(*listed); it.is_sound)
            add_player_search_result(it.player.appearance.player_name, listed->room, i);
}

void handle_own_player_data(packet_bytes packet)
{
    const std::optional<listed_player> listed = get_player_data_packet_entry(packet);
    if (!listed || !lobby.local_player)
        return;
    if (const unpacked_player it(*listed); it.is_sound) {
        lobby.local_player->appearance = it.player.appearance;
        lobby.local_player->lobby_player = it.player.lobby_player;
        set_local_rank(listed->entry.rank_icon);
        lobby.player_data_is_acknowledged = true;
    }
}

void handle_buddy_list(packet_bytes packet)
{
    set_buddy_list(read_record<buddy_list>(get_packet_body(packet)));
    request_buddy_list();
}

void handle_order_member_list(packet_bytes packet)
{
    set_order_member_list(get_order_member_entries(packet));
    request_order_list();
}

// Games.

bool read_listed_game(const listed_game &listed, game_description &game)
{
    if (!unpack_game_description(listed, game))
        return false;
    std::vector<int16_t> plugins;
    set_flags(game.flags, game_is_unavailable,
        get_entry_point_name(game.parameters.map, game.parameters.plugins).empty() || game.tag_checksum != get_tag_checksum() ||
            !decode_plugin_list(plugins, game.parameters.plugins, encoded_plugin_list_size));
    return true;
}

void handle_game_list(packet_bytes packet)
{
    for (int32_t i = 0; const std::optional<listed_game> listed = get_game_list_entry(packet, i); ++i) {
        game_description game;
        if (listed->entry.verb == verb_remove)
            game_list_remove_game(lobby.screen, lobby_games_item, {listed->entry.address, listed->entry.game_id});
        else if (listed->entry.verb == verb_add && read_listed_game(*listed, game))
            game_list_add_game(lobby.screen, lobby_games_item, game);
        else if (listed->entry.verb == verb_update && read_listed_game(*listed, game))
            game_list_update_game(lobby.screen, lobby_games_item, game);
    }
    update_room_counts(lobby.screen);
}

void keep_found_games(const std::set<listed_game_key> &kept)
{
    for (int32_t row = list_control_get_row_count(lobby.screen, lobby_found_games_item) - 1; row >= 0; --row) {
        const listed_game_key game =
            get_key(*list_control_get_record<game_description>(lobby.screen, lobby_found_games_item, row));
        if (!kept.contains(game))
            game_list_remove_game(lobby.screen, lobby_found_games_item, game);
    }
}

void handle_game_search_results(packet_bytes packet)
{
    if (!game_search_asks_for_anything()) // the answer to an earlier one
        return;
    std::set<listed_game_key> kept;
    for (int32_t i = 0; const std::optional<listed_game> listed = get_game_list_entry(packet, i); ++i)
        if (game_description game; read_listed_game(*listed, game)) {
            game_list_add_game(lobby.screen, lobby_found_games_item, game);
            kept.insert(get_key(game));
        }
    keep_found_games(kept);
}

// Words.

void handle_chat(packet_bytes body)
{
    const std::optional<lobby_chat_message> message = read_chat_message(body);
    if (!message)
        return;
    const player_list_row *sender = player_list_get_player(lobby.screen, lobby_players_item, message->sender);
    if (!lobby.muted_players.contains(message->sender))
        chat_add_line(lobby.screen, lobby_chat_item, message->is_private ? chat_highlighted_line : chat_player_line,
            sender ? sender->player.appearance.player_name : message->name.c_str(), &message->color, message->text.c_str());
}

void handle_server_text(packet_bytes packet)
{
    packet_bytes body = get_packet_body(packet);
    if (const std::optional<std::string> text = take_text(body))
        chat_add_line(lobby.screen, lobby_chat_item, chat_system_line, nullptr, nullptr, text->c_str());
}

void handle_other_message(packet_bytes packet)
{
    log_message(__FILE__, __LINE__, "Unknown Msg: **%.150s**;g", get_metaserver_message_text(packet).c_str());
}

void handle_update_offer(packet_bytes packet)
{
    if (!lobby.has_sub_dialog)
        lobby.offer = read_record<update_offer>(get_packet_body(packet));
}

// Sending the player elsewhere.

bool player_follows_message(packet_bytes packet)
{
    return offer_web_page(get_metaserver_message_text(packet), get_metaserver_message_second_text(packet));
}

void handle_page_instead_of_lobby(packet_bytes packet)
{
    end_lobby_with(player_follows_message(packet) ? lobby_is_left_for_web_page : lobby_login_was_cancelled);
}

// No dialog edits the host: what can't be one must not take the place of the one that works.
void handle_new_host(packet_bytes packet)
{
    const std::string host = get_metaserver_message_text(packet);
    if (host.empty() || host.size() >= sizeof(lobby_preferences::host))
        return;
    save_lobby_preferences(no_room, host.c_str(), nullptr);
    end_lobby_with(lobby_has_moved);
}

template <lobby_status reason> void end_lobby(packet_bytes) { end_lobby_with(reason); }

constexpr bool on_screen = true;
constexpr struct event_handler {
    metaserver_event event;
    void (*handle)(packet_bytes data);
    bool needs_screen = false;
} event_handlers[] = {
    {lobby_event_logged_in, [](packet_bytes) { lobby.status = lobby_is_logged_in; }},
    {lobby_event_wrong_version, end_lobby<lobby_refuses_version>},
    {lobby_event_games_not_allowed, end_lobby<lobby_allows_no_games>},
    {lobby_event_bad_user_or_password, end_lobby<lobby_refuses_password>},
    {lobby_event_already_logged_in, end_lobby<lobby_has_account_already>},
    {lobby_event_room_is_full, leave_refusing_room},
    {lobby_event_account_is_locked, end_lobby<lobby_account_is_locked>},
    {lobby_event_service_is_shut_down, handle_shut_down},
    {lobby_event_page_instead_of_lobby, handle_page_instead_of_lobby},
    {lobby_event_first_page_offer, [](packet_bytes packet) { player_follows_message(packet); }},
    {lobby_event_second_page_offer, [](packet_bytes packet) { player_follows_message(packet); }},
    {lobby_event_data_chunk, [](packet_bytes) {}},
    {lobby_event_new_host, handle_new_host},
    {lobby_event_connection_lost, end_lobby<lobby_connection_is_lost>},
    {lobby_event_room_data, handle_chat, on_screen},
    {lobby_event_directed_data, handle_chat, on_screen},
    {lobby_event_player_list, handle_player_list, on_screen},
    {lobby_event_room_list, handle_room_list},
    {lobby_event_game_list, handle_game_list, on_screen},
    {lobby_event_own_player_data, handle_own_player_data},
    {lobby_event_room_login, handle_room_login},
    {lobby_event_other_message, handle_other_message},
    {lobby_event_server_text, handle_server_text, on_screen},
    {lobby_event_version_request,
        [](packet_bytes) { send_version_reply(static_cast<int32_t>(get_local_update_number()), get_highest_plugin_order()); }},
    {lobby_event_game_search_results, handle_game_search_results, on_screen},
    {lobby_event_player_search_results, handle_player_search_results},
    {lobby_event_buddies_online, [](packet_bytes list) { replace_players(lobby_buddies_item, list, get_buddy_presence); },
        on_screen},
    {lobby_event_order_members_online, [](packet_bytes list) { replace_players(lobby_order_item, list, get_order_presence); },
        on_screen},
    {lobby_event_player_info, [](packet_bytes packet) { take_player_info(get_packet_body(packet)); }},
    {lobby_event_update_offer, handle_update_offer},
    {lobby_event_buddy_list, handle_buddy_list},
    {lobby_event_order_member_list, handle_order_member_list},
};

} // namespace

void handle_lobby_event(metaserver_event event, packet_bytes data)
{
    const event_handler *handler = std::ranges::find(event_handlers, event, &event_handler::event);
    if (handler == std::end(event_handlers))
        log_message(__FILE__, __LINE__, "Got an unknown event! %d", event);
    else if (lobby.screen || !handler->needs_screen)
        handler->handle(data);
}

} // namespace vask
