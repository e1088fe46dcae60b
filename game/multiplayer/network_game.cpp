#include "multiplayer/network_game.h"

#include "cseries/errors.h"
#include "cseries/text.h"
#include "definitions/progress_dialog.h"
#include "metaserver/lobby_account.h"
#include "multiplayer/gathering.h"
#include "multiplayer/join_dialog.h"
#include "multiplayer/lobby.h"
#include "multiplayer/network_alerts.h"
#include "multiplayer/network_preferences.h"
#include "multiplayer/network_setup_dialog.h"
#include "multiplayer/postgame_dialog.h"
#include "multiplayer/pregame_dialog.h"
#include "networking/lock_step.h"
#include "networking/modules/network_modules.h"
#include "networking/network_messages.h"
#include "networking/network_session.h"
#include "networking/service_game.h"
#include "networking/synchronization.h"
#include "networking/transport/transport_connections.h"
#include "networking/transport/transport_members.h"
#include "simulation/match/statistics.h"
#include "simulation/presentation.h"
#include "simulation/world/mesh_file.h"

#include <cstring>
#include <optional>

namespace vask {

namespace {

constexpr int32_t queue_size = 16384;
constexpr int32_t passes_per_tick = 3; // a command takes the host three: deliver, forward, send
constexpr lobby_game no_lobby_game = {NONE, no_lobby_id, NONE};

uint32_t lobby_game_id = no_lobby_game.game_id;

// What the transport delivers.

void handle_player_left(uint16_t id)
{
    const player_information *found = find_network_player(id);
    if (!found || get_network_state() == network_is_closing)
        return;
    const player_information player = *found;
    remove_network_player(id);
    if (network_game_is_starting())
        note_departure_during_start(player);
    else if (get_network_state() == network_is_playing)
        give_up_departed_player(player);
    else
        handle_gathered_player_left(player);
}

void handle_connection_lost()
{
    if (get_network_state() == network_is_closing)
        return;
    note_network_connection_lost();
    if (get_network_state() != network_is_playing || game_data->flags & game_has_no_world)
        return;
    add_screen_message_text(false, NONE, get_network_message(network_message_connection_lost));
    show_halt_message(halt_network_start_failed);
}

void handle_status_packet(const network_packet_header *status)
{
    uint16_t size;
    if (status->type == status_player_joined) {
        if (const void *data = get_player_joined_status_payload(status, size); size == sizeof(player_information))
            handle_player_joined(read_packet<player_joined_status>(*status).player_id, read_player_record(data));
    } else if (status->type == status_player_data_changed) {
        if (const void *data = get_player_data_status_payload(status, size); size == sizeof(player_information))
            store_player_information(read_packet<player_data_status>(*status).player_id, read_player_record(data));
    } else if (status->type == status_player_left) {
        handle_player_left(read_packet<player_left_status>(*status).player_id);
    } else if (status->type == status_disconnected) {
        handle_connection_lost();
    } else {
        log_once(nullptr, NONE, "the network sent news of unknown kind %d", status->type & ~library_packet_bit);
    }
}

void handle_unused_packet(const network_packet_header &) {}

constexpr void (*packet_handlers[])(const network_packet_header &packet) = {
    handle_chat_packet,
    handle_command_packet,
    handle_configuration_packet,
    handle_player_data_packet,
    handle_start_packet,
    handle_unused_packet, // server commands count only at the server's address
    handle_game_description_packet,
    handle_player_information_packet,
};
static_assert(std::size(packet_handlers) == number_of_game_packet_types);

void dispatch_network_packet(network_packet_header *packet)
{
    if (packet->type & library_packet_bit)
        handle_status_packet(packet);
    else if (packet->destination == server_address)
        handle_server_command(*packet);
    else if (packet->type < number_of_game_packet_types)
        packet_handlers[packet->type](*packet);
}

// A newcomer comes alone and to play: only the server makes teams, and only its own player may watch.
bool is_newcomer(const player_information &player)
{
    return player.captain_identifier == NONE && !player.is_ready && player.flags == player_colors_its_units;
}

bool check_player_data_size(const void *data, uint16_t size, char *message)
{
    if (size == sizeof(player_information) && is_newcomer(read_player_record(data)))
        return true;
    copy_text(message, refusal_text_size, get_network_message(network_message_other_version));
    return false;
}

bool may_change_player_data(uint16_t sender, uint16_t id, const void *stored, void *changed)
{
    player_information record = read_player_record(changed);
    if (!may_publish_record(sender, id, read_player_record(stored), record))
        return false;
    record = write_player_record(record);
    std::memcpy(changed, &record, sizeof(record));
    return true;
}

// Connecting.

void reset_network_game_state(network_transport *transport, tag choice)
{
    open_network_session(transport, choice);
    reset_network_synchronization();
    reset_lock_step();
}

bool create_network_transport(tag choice)
{
    network_transport *transport =
        new_network_transport(choice == service_choice ? transport_over_service : transport_over_module, queue_size, queue_size,
            sizeof(player_information),
            {dispatch_network_packet, byte_swap_network_packet, handle_progress_dialog, get_network_status_string,
                check_player_data_size, may_change_player_data});
    if (transport)
        reset_network_game_state(transport, choice);
    return transport != nullptr;
}

bool show_failure(network_message message, const std::string &error_text)
{
    show_network_alert(fill_text(get_network_message(message), {error_text}).c_str());
    return false;
}

bool connect_at_address(const game_description &game, const join_request &request)
{
    network_transport &transport = *get_network_transport();
    const owned_config config(
        is_service_game() ? nullptr : new_host_config(get_network_transport_choice(), game.name, game.host_address, game.port));
    if (!config && !is_service_game())
        return false;
    std::string error_text;
    if (request.is_host && !host_game_through_transport(transport, config.get(), game.password, error_text))
        return show_failure(network_message_cannot_host, error_text);
    return join_game_through_transport(transport, config.get(), request, error_text) ||
        show_failure(network_message_cannot_join, error_text);
}

bool connect_network_game(game_description &game, const player_information &player, connect_mode mode)
{
    const player_information record = write_player_record(player);
    const join_request request = {
        player.appearance.player_name, game.password, &record, sizeof(record), mode == connect_as_host};
    if (mode == connect_as_host)
        game.port = hosting_port;
    if (mode == connect_by_dialog ? !run_join_gather_dialog(get_network_transport_choice(), *get_network_transport(), request,
                                        game.name, game.password)
                                  : !connect_at_address(game, request))
        return false;
    if (is_network_game_host())
        set_transport_max_players(*get_network_transport(), get_player_limit(game.parameters));
    return true;
}

// The set-up.

struct remembered_game {
    game_description description;
    player_information player;
    tag module;

    explicit remembered_game(game_setup &setup) { load_network_preferences(&description, &player, &setup, &module); }
    void save(const game_setup &setup) const
    {
        save_network_preferences(is_network_game_host() ? &description : nullptr, &player, &setup, &module);
    }
};

bool play_from_lobby(game_setup &setup, remembered_game &game, bool is_first_visit)
{
    if (run_lobby(setup, game.description, game.player, game.module, is_first_visit)) {
        game.save(setup);
        return true;
    }
    dispose_network_game(true);
    ProtocolStopModule(tcp_module_type);
    return false;
}

struct lobby_login {
    uint16_t options;
    char name[sizeof(lobby_preferences::user_name)];
    char password[lobby_password_size];
};

bool ask_how_to_play(remembered_game &game, lobby_login &login)
{
    lobby_preferences &stored = load_lobby_preferences();
    login.options = stored.options;
    copy_text(login.name, stored.user_name);
    copy_text(login.password, unscramble_password(stored.scrambled_password).c_str());
    const bool is_accepted =
        run_network_setup_dialog(game.player.appearance, game.module, login.options, login.name, login.password);
    if (is_accepted) {
        // Without the lobby only what the next login must carry there counts.
        stored.options = static_cast<uint16_t>(login.options & plays_through_lobby
                ? login.options
                : (stored.options & ~(plays_through_lobby | lobby_appearance_has_changed)) |
                    (login.options & lobby_appearance_has_changed));
        save_preferences(lobby_preferences_record);
        save_network_preferences(nullptr, &game.player, nullptr, &game.module);
    }
    dispose_preferences(lobby_preferences_record);
    return is_accepted;
}

void note_appearance_was_sent()
{
    load_lobby_preferences().options &= static_cast<uint16_t>(~lobby_appearance_has_changed);
    save_preferences(lobby_preferences_record);
    dispose_preferences(lobby_preferences_record);
}

// These two answer nothing when the player is to choose anew.
std::optional<network_setup_result> play_directly(game_setup &setup, remembered_game &game, connect_mode mode, tag choice)
{
    bool join_failed;
    if (!start_network_game_connection(setup, game.description, game.player, mode, choice, nullptr, join_failed))
        return join_failed ? std::nullopt : std::optional(network_setup_was_left);
    game.save(setup);
    return network_game_is_ready;
}

std::optional<network_setup_result> play_through_lobby(game_setup &setup, remembered_game &game, const lobby_login &login)
{
    switch (log_in_to_lobby(game.player, login.name, login.password)) {
    case login_succeeded:
        note_appearance_was_sent();
        game.save(setup);
        return play_from_lobby(setup, game, true) ? network_game_is_ready : network_setup_was_left;
    case login_has_bad_password:
    case login_can_be_repeated: return std::nullopt;
    case login_ends_program: return network_setup_ends_program;
    default: return network_setup_was_left;
    }
}

// The end.

tag find_next_map(tag map, int16_t end_state)
{
    mesh_header header;
    if ((end_state != end_state_success && end_state != end_state_failure) || !read_mesh_header(map, &header))
        return no_tag;
    const tag next_map = end_state == end_state_success ? header.next_mesh_on_success_tag : header.next_mesh_on_failure_tag;
    return read_mesh_header(next_map, &header) ? next_map : no_tag;
}

// Who has left before the last tick lacks the veterans with whom the others may go on.
bool world_has_ended() { return game_data->phase == phase_game_over && game_data->phase_countdown == 0; }

bool show_results(game_setup &setup, bool is_synchronized, tag next_map) // true: another game begins
{
    if (network_game_start_failed()) { // the battle never began
        if (network_connection_is_lost())
            show_network_alert(get_network_message(network_message_connection_lost));
        return false;
    }
    const bool has_won_campaign =
        game_has_option(option_campaign) && game_data->end_state == end_state_success && next_map == no_tag;
    return run_postgame_dialog(is_synchronized, has_won_campaign) && run_pregame_dialog(setup, true, next_map);
}

bool go_on_after_game(game_setup &setup, bool is_synchronized, tag next_map)
{
    if (show_results(setup, is_synchronized, next_map))
        return true;
    dispose_network_game(false);
    if (!lobby_is_connected())
        return false;
    remembered_game game(setup);
    return play_from_lobby(setup, game, false);
}

} // namespace

network_setup_result setup_network_game(bool through_service, game_setup &setup)
{
    remembered_game game(setup);
    const game_description description = game.description;
    setup = {description.parameters};
    if (through_service)
        return play_directly(setup, game, connect_as_client, service_choice) == network_game_is_ready
            ? network_game_is_ready
            : network_setup_ends_program;
    lobby_login login;
    while (ask_how_to_play(game, login)) {
        game.description = description;
        const auto result = login.options & plays_through_lobby ? play_through_lobby(setup, game, login)
                                                                : play_directly(setup, game, connect_by_dialog, game.module);
        if (result)
            return *result;
    }
    return network_setup_was_left;
}

bool start_network_game_connection(game_setup &setup, game_description &description, player_information &player,
    connect_mode mode, tag transport_choice, const lobby_game *lobby, bool &join_failed)
{
    join_failed = false;
    if (!create_network_transport(transport_choice))
        return false;
    const lobby_game &known = lobby ? *lobby : no_lobby_game;
    lobby_game_id = known.game_id;
    player.lobby_player = known.player_id;
    player.appearance.order_key = static_cast<uint16_t>(known.icon);

    join_failed = !connect_network_game(description, player, mode);
    if (!join_failed) {
        if (is_service_game())
            build_ten_game_description(description);
        reset_gathering(description);
        const bool begins = run_pregame_dialog(setup, false, no_tag);
        description = is_network_game_server() ? get_hosted_game_description() : get_network_game_description();
        if (begins)
            return true;
    }
    dispose_network_game(false);
    return false;
}

uint32_t get_lobby_game_id() { return lobby_game_id; }

void idle_network_game()
{
    keep_lobby_alive(); // also while the results of a lost game are read
    if (!network_transport_is_active(get_network_transport()))
        return;
    idle_lock_step();
    idle_network_transport(*get_network_transport());
}

void exchange_network_commands()
{
    for (int32_t pass = 0; pass < passes_per_tick; ++pass)
        idle_network_game();
}

bool end_network_game(game_setup &setup, int16_t end_state, bool quits)
{
    const bool was_through_service = is_service_game();
    const bool is_synchronized = !quits && world_has_ended() && synchronize_network_game_end();
    if (!is_synchronized)
        dispose_network_game(quits); // the others must not wait for this machine
    if (quits)
        return false;

    recount_players_and_teams();
    mark_statistics_valid();
    if (was_through_service)
        report_ten_game_results(setup);
    report_game_result_to_lobby(lobby_game_id);
    if (!go_on_after_game(setup, is_synchronized, find_next_map(setup.map, end_state)))
        return false;
    set_network_state(network_awaits_next_game);
    return true;
}

void dispose_network_game(bool logs_out_of_lobby)
{
    if (get_network_transport()) {
        reset_lock_step();
        close_network_session();
        if (!lobby_is_connected())
            ProtocolStopModule(get_network_transport_choice());
    }
    if (logs_out_of_lobby && lobby_is_connected())
        log_out_of_lobby();
}

} // namespace vask
