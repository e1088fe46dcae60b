#include "multiplayer/gathering.h"

#include "cseries/bit_vectors.h"
#include "cseries/errors.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "metaserver/lobby_rooms.h"
#include "multiplayer/lobby.h"
#include "multiplayer/network_game.h"
#include "networking/network_messages.h"
#include "networking/network_session.h"
#include "networking/transport/transport_connections.h"
#include "networking/transport/transport_members.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <utility>

namespace vask {

namespace {

constexpr int32_t passes_per_idle = 8; // each record that comes takes one
constexpr int32_t smallest_order_team = 3;

using player_list = std::vector<player_information>;

struct {
    game_description game{}, hosted_game{};
    bool is_before_game = false;
    network_state state_before = network_is_off;
    remote_item pending_item = no_remote_item;
    gathering_news news;
    std::vector<int32_t> last_game_players; // by identifier; empty before a series' first game

    // What the server has published and not got back yet, by identifier. Its next change builds on that.
    std::map<int32_t, player_information> records_on_their_way;
} gathering;

bool is_gathering() { return get_network_state() == network_is_gathering; }
const player_information *find_local_player() { return find_network_player(get_local_network_player_id()); }

// Records.

player_list get_latest_players()
{
    player_list latest(get_network_players().begin(), get_network_players().end());
    for (player_information &player : latest)
        if (gathering.records_on_their_way.contains(player.identifier))
            player = gathering.records_on_their_way[player.identifier];
    return latest;
}

const player_information *find_player(const player_list &list, int32_t id)
{
    const auto found = std::ranges::find(list, id, &player_information::identifier);
    return found == list.end() ? nullptr : &*found;
}

void publish_record(const player_information &record)
{
    const auto id = static_cast<uint16_t>(record.identifier);
    if (is_network_game_server())
        gathering.records_on_their_way[id] = record;
    const player_information sent = write_player_record(record);
    if (is_service_game()) // there is no host to keep the players' data
        send_network_packet(build_player_information_packet(everyone_address, id, record));
    else
        send_transport_player_data(*get_network_transport(), id, &sent);
}

template <class change_procedure> void change_records(change_procedure change) // true: it is to be published
{
    for (player_information &player : get_latest_players())
        if (change(player))
            publish_record(player);
}

template <class change_procedure> void change_record(int32_t id, change_procedure change)
{
    change_records([&](player_information &player) { return player.identifier == id && (change(player), true); });
}

void clear_all_ready_flags()
{
    change_records([](player_information &player) { return player.is_ready = false, true; });
}

// Teams.

ptrdiff_t count_team(const player_list &list, int32_t captain)
{
    return std::ranges::count(list, captain, &player_information::captain_identifier);
}

void release(player_information &player)
{
    player.captain_identifier = NONE;
    player.team_is_locked = false;
}

// Whoever left in a game may have led others, or left one alone.
void dissolve_broken_teams()
{
    const player_list latest = get_latest_players();
    change_records([&](player_information &player) {
        const int32_t captain = player.captain_identifier;
        return captain != NONE && (!find_player(latest, captain) || count_team(latest, captain) == 1) &&
            (release(player), true);
    });
}

void disband_team(int32_t captain)
{
    change_records([=](player_information &player) { return player.captain_identifier == captain && (release(player), true); });
}

void leave_team(int32_t id)
{
    const player_list latest = get_latest_players();
    const player_information *player = find_player(latest, id);
    if (!player || player->captain_identifier == NONE)
        return;
    if (is_captain(*player) || count_team(latest, player->captain_identifier) == 2)
        disband_team(player->captain_identifier);
    else
        change_record(id, release);
}

void change_player_team(int32_t id, int32_t target)
{
    if (target == NONE)
        return leave_team(id);
    const player_list latest = get_latest_players();
    const player_information *player = find_player(latest, id), *captain = find_player(latest, target);
    if (!(gathering.hosted_game.parameters.options & option_players_form_teams) || !player || !captain || player == captain ||
        player->captain_identifier != NONE || !can_be_joined(*captain))
        return;
    const auto join = [=](player_information &record) { record.captain_identifier = target; };
    if (!is_captain(*captain))
        change_record(target, join);
    change_record(id, join);
}

void remove_departed_player_from_team(const player_information &departed)
{
    const int32_t captain = departed.captain_identifier;
    const bool is_dissolved = is_captain(departed) || count_team(get_latest_players(), captain) == 1;
    change_records([=](player_information &player) {
        if (captain == NONE || player.captain_identifier != captain)
            return false;
        player.is_ready = false;
        if (is_dissolved)
            release(player);
        return true;
    });
}

// At least two teams, each of three or more players of one order.
bool is_game_of_orders()
{
    const player_list latest = get_latest_players();
    return std::ranges::count_if(latest, is_captain) >= 2 && std::ranges::all_of(latest, [&](const player_information &player) {
        const player_information *captain = find_player(latest, player.captain_identifier);
        return captain && player.order && player.order == captain->order &&
            count_team(latest, captain->identifier) >= smallest_order_team;
    });
}

// The game.

void broadcast_game_description()
{
    gathering.hosted_game.parameters.random_seed = machine_tick_count();
    gathering.hosted_game.player_count = static_cast<uint8_t>(get_network_players().size());
    game_description sent = gathering.hosted_game;
    clear_unused_rules(sent.parameters);
    send_network_packet(build_game_description_packet(everyone_address, sent));
    report_game_to_lobby();
}

bool has_played_last_game(const player_information &player)
{
    return std::ranges::count(gathering.last_game_players, player.identifier) > 0;
}

// Veterans and standings are kept by those who have played, and every machine must have the same.
bool series_can_go_on() { return std::ranges::all_of(get_network_players(), has_played_last_game); }

void decide_whether_series_goes_on()
{
    uint32_t &options = gathering.hosted_game.parameters.options;
    const bool goes_on = series_can_go_on();
    if (goes_on == ((options & option_series_goes_on) != 0))
        return;
    set_flags(options, option_series_goes_on, goes_on);
    broadcast_game_description();
}

bool update_host_watching() // true: it changes
{
    const bool watches = gathering.hosted_game.parameters.options & option_host_watches;
    const player_list latest = get_latest_players();
    const player_information *host = find_player(latest, server_player_id);
    if (!host || watches == ((host->flags & player_wants_to_watch) != 0))
        return false;
    change_record(
        server_player_id, [=](player_information &player) { set_flags(player.flags, player_wants_to_watch, watches); });
    return true;
}

bool only_watches(const player_information &player)
{
    const player_information *captain = find_network_player(player.captain_identifier);
    return player.flags & player_wants_to_watch || (captain && captain->flags & player_wants_to_watch);
}

void send_configuration_packet(bool is_request, remote_item item, int32_t value)
{
    send_network_packet(build_configuration_packet(is_request ? server_player_id : everyone_address,
        is_request ? packet_is_request : 0, item, static_cast<uint32_t>(value)));
}

// Those to everybody would come in one pass, more than the server's queue has room to answer.
bool is_request_to_this_server(const network_packet_header &packet)
{
    return is_network_game_server() && packet.destination == server_player_id;
}

// Chat.

chat_speaker get_speaker(int32_t id)
{
    chat_speaker speaker{};
    const player_list displayed = get_displayed_players();
    if (const player_information *player = find_player(displayed, id)) {
        copy_text(speaker.name, player->appearance.player_name);
        speaker.color = player->appearance.primary_color;
    }
    return speaker;
}

void relay_chat(const chat_packet &packet)
{
    const uint8_t sender = packet.header.sender;
    if (!find_network_player(sender) || packet.audience > chat_to_everyone)
        return;
    const auto send_to = [&, speaker = get_speaker(sender)](int32_t destination) {
        send_network_packet(build_chat_packet(
            static_cast<uint8_t>(destination), speaker, 0, packet.audience, packet.target, get_chat_packet_text(packet)));
    };
    if (packet.audience == chat_to_everyone)
        return send_to(everyone_address);
    for (const player_information &player : get_latest_players())
        if (player.identifier == sender ||
            packet.target == (packet.audience == chat_to_team ? player.captain_identifier : player.identifier))
            send_to(player.identifier);
}

// Of those who come and go before the next game of a series: the host may still send them away.
void tell_everybody(network_message message, const player_information &player)
{
    if (gathering.is_before_game && !gathering.last_game_players.empty())
        send_network_packet(build_chat_packet(everyone_address, {}, packet_is_notice, chat_to_everyone, no_player_id,
            fill_text(get_network_message(message), {player.appearance.player_name}).c_str()));
}

// The setup.

int32_t choose_cooperative_leader(player_list list)
{
    std::ranges::sort(list, {}, &player_information::identifier);
    std::erase_if(list, only_watches); // or all would watch with him
    int32_t leader = list.empty() ? NONE : list.front().identifier;
    for (const player_information &player : list) {
        if (find_player(list, player.captain_identifier))
            leader = player.captain_identifier;
        if (player.identifier == server_player_id) // he obeys no team that he hasn't joined
            break;
    }
    return leader;
}

void add_computer_side(game_setup &setup, uint16_t team, const char *name, const rgb_color &primary, const rgb_color &secondary)
{
    player_information &side = setup.players[setup.player_count++];
    side = {.requested_team = team,
        .is_computer_controlled = true,
        .captain_identifier = NONE,
        .identifier = NONE,
        .lobby_player = NONE,
        .appearance = {.primary_color = primary, .secondary_color = secondary}};
    copy_text(side.appearance.player_name, name);
}

void make_cooperative(game_setup &setup)
{
    const int32_t leader = choose_cooperative_leader({setup.players, setup.players + setup.player_count});
    for (player_information &player : std::span(setup.players, setup.player_count))
        if (!only_watches(player)) {
            player.requested_team = 0;
            player.captain_identifier = leader;
        }
    setup.team_limit = no_team_limit;
    setup.time_limit = 0;
    setup.options |= option_veterans;
}

void add_computer_sides(game_setup &setup)
{
    add_computer_side(setup, 1, "Dark", {0, 0, 0xFFFF, 0}, {0, 0xFFFF, 0xFFFF, 0});
    add_computer_side(setup, 2, "Neutral", {0x4000, 0, 0, 0}, {0x4000, 0, 0, 0});
}

void tell_lobby_of_start(const game_setup &setup)
{
    const bool has_time_limit = setup.time_limit != NONE;
    report_game_start_to_lobby(get_lobby_game_id(), {setup.players, setup.player_count},
        has_time_limit ? static_cast<int32_t>((int64_t{setup.planning_time} + setup.time_limit) / ticks_per_second) : NONE);
    announce_game_to_lobby(
        lobby_updates_game, is_network_game_server() ? gathering.hosted_game : gathering.game, game_is_in_progress);
}

bool players_fit(const new_game_parameters &game)
{
    return !(game.options & option_campaign) || get_network_players().size() <= maximum_cooperative_players;
}

} // namespace

// Phases.

void reset_gathering(const game_description &game) { gathering = {game, game}; }

void begin_gathering(bool is_before_game)
{
    gathering.is_before_game = is_before_game;
    gathering.state_before = get_network_state();
    gathering.pending_item = no_remote_item;
    gathering.news.players_have_changed = true;
    gathering.records_on_their_way.clear();
    set_network_state(network_is_gathering);
    if (is_network_game_server())
        dissolve_broken_teams();
}

void end_gathering()
{
    gathering.is_before_game = false;
    set_network_state(gathering.state_before);
}

void idle_gathering()
{
    for (int32_t pass = 0; pass < passes_per_idle && gathering.pending_item == no_remote_item; ++pass)
        idle_network_game();
}

remote_item take_remote_item() { return std::exchange(gathering.pending_item, no_remote_item); }

gathering_news take_gathering_news()
{
    gathering_news news = std::exchange(gathering.news, {});
    gathering.news.game_has_changed = news.game_has_changed && !gathering.is_before_game; // the next dialog shows it
    return news;
}

// The game.

const game_description &get_network_game_description() { return gathering.game; }
game_description &get_hosted_game_description() { return gathering.hosted_game; }

// Only here do serial, seed and map change: a client that did so too might do it to the next description.
void announce_game(bool follows_game, tag next_map)
{
    game_description &game = gathering.hosted_game;
    new_game_parameters &parameters = game.parameters;
    parameters.first_team_offset =
        static_cast<uint16_t>(follows_game ? parameters.first_team_offset + 1u : machine_tick_count());
    gathering.last_game_players.clear();
    if (follows_game)
        for (const player_information &player : get_network_players())
            gathering.last_game_players.push_back(player.identifier);
    set_flags(parameters.options, option_series_goes_on, follows_game);
    if (next_map != no_tag) {
        parameters.map = next_map;
        build_game_description(game, game.name, game.password, parameters, game.port, game.flags, game.player_count);
    }
    broadcast_game_description();
}

void announce_changed_settings()
{
    const game_description &game = gathering.hosted_game;
    const player_information *host = find_local_player();
    if (update_host_watching() && host &&
        (is_captain(*host) || count_team(get_latest_players(), host->captain_identifier) == 2))
        leave_team(host->identifier);
    broadcast_game_description();
    if (!(game.parameters.options & option_players_form_teams))
        change_records([](player_information &player) { return player.captain_identifier != NONE && (release(player), true); });
    clear_all_ready_flags();
    if (is_network_game_host()) {
        set_transport_max_players(*get_network_transport(), get_player_limit(game.parameters));
        set_transport_game_password(*get_network_transport(), game.password);
        set_transport_game_name(*get_network_transport(), game.name);
    }
}

void drop_missing_plugins()
{
    gathering.hosted_game.parameters.plugin_count = 0;
    std::ranges::fill(gathering.hosted_game.parameters.plugins, 0);
    broadcast_game_description();
}

void report_game_to_lobby()
{
    if (!lobby_is_connected() || !is_network_game_server())
        return;
    game_description &game = gathering.hosted_game;
    game.player_count = static_cast<uint8_t>(get_network_players().size());
    const bool is_closed =
        !get_transport_accepting(*get_network_transport()) || game.player_count >= get_player_limit(game.parameters);
    announce_game_to_lobby(lobby_updates_game, game,
        static_cast<uint16_t>(
            (is_closed ? game_is_closed : 0) | (get_network_state() == network_is_playing ? game_is_in_progress : 0)));
}

// The players.

std::vector<player_information> get_displayed_players()
{
    player_list list(get_network_players().begin(), get_network_players().end());
    sort_player_list_by_team(list.data(), static_cast<int32_t>(list.size()), false);
    resolve_player_color_conflicts(list.data(), static_cast<int32_t>(list.size()));
    return list;
}

void set_local_player_ready(bool is_ready)
{
    change_record(get_local_network_player_id(), [=](player_information &player) { player.is_ready = is_ready; });
}

void request_team_change(int32_t target) { send_configuration_packet(true, remote_team_item, target); }

void toggle_team_lock()
{
    change_record(
        get_local_network_player_id(), [](player_information &player) { player.team_is_locked = !player.team_is_locked; });
}

void remove_player_from_team(int32_t id)
{
    if (const player_information *player = find_network_player(id);
        player && player->captain_identifier == get_local_network_player_id())
        leave_team(id);
}

void kick_network_player(uint16_t id)
{
    if (is_network_game_host() && id != server_player_id)
        drop_transport_player(*get_network_transport(), id);
}

bool can_be_joined(const player_information &player)
{
    return !player.team_is_locked && (player.captain_identifier == NONE || is_captain(player));
}

bool all_players_ready_to_start()
{
    const auto is_ready = [](const player_information &player) {
        return player.is_ready || player.identifier == server_player_id;
    };
    return find_local_player() && std::ranges::all_of(get_latest_players(), is_ready) && enough_players_to_start() &&
        (!gathering.is_before_game || players_fit(gathering.hosted_game.parameters));
}

bool enough_players_to_start()
{
    const bool is_after_game = is_gathering() && !gathering.is_before_game;
    const ptrdiff_t playing = std::ssize(get_network_players()) - std::ranges::count_if(get_network_players(), only_watches);
    return is_after_game || !get_current_room_kind_1() || playing >= fewest_players_in_ranked_room;
}

void send_chat(chat_audience audience, uint16_t target, const char *text)
{
    send_network_packet(build_chat_packet(
        server_player_id, get_speaker(get_local_network_player_id()), packet_is_request, audience, target, text));
}

void send_start_item()
{
    if (gathering.is_before_game) {
        set_transport_accepting(*get_network_transport(), false);
        decide_whether_series_goes_on();
        set_flags(gathering.hosted_game.parameters.options, option_private_game, is_game_of_orders());
        report_game_to_lobby();
    } else {
        clear_all_ready_flags();
    }
    send_configuration_packet(true, remote_start_item, 0);
}

bool build_network_game_setup(game_setup &setup)
{
    const player_information *local = find_local_player();
    if (!local || !local->is_ready || !players_fit(gathering.game.parameters))
        return false;
    setup = {gathering.game.parameters};
    setup.player_count = static_cast<uint16_t>(get_network_players().size());
    std::ranges::copy(get_network_players(), setup.players);
    sort_player_list_by_team(setup.players, setup.player_count, true);
    for (int16_t i = 0; i < setup.player_count; ++i) {
        setup.players[i].requested_team = no_requested_team;
        setup.players[i].is_computer_controlled = false;
        if (setup.players[i].identifier == local->identifier)
            setup.local_player = i;
    }
    if (setup.options & option_campaign)
        make_cooperative(setup);
    if (lobby_is_connected())
        tell_lobby_of_start(setup);
    if (setup.options & option_campaign)
        add_computer_sides(setup);
    return true;
}

// What comes through the transport.

void handle_chat_packet(const network_packet_header &header)
{
    const auto &packet = read_packet<chat_packet>(header);
    if (!is_gathering()) {
        if (get_network_state() != network_is_playing)
            log_once(nullptr, NONE, "a line of chat came too late to be shown");
        return;
    }
    if (packet.flags & packet_is_request && is_request_to_this_server(header))
        relay_chat(packet);
    if (packet.flags & packet_is_request || !comes_from_server(header))
        return;
    std::vector<chat_line> &chat = gathering.news.chat;
    if (chat.size() == maximum_chat_rows)
        chat.erase(chat.begin());
    const chat_line_kind kind = packet.flags & packet_is_notice ? chat_system_line
        : packet.audience == chat_to_everyone                   ? chat_player_line
                                                                : chat_highlighted_line;
    chat.push_back({packet.speaker, kind, get_chat_packet_text(packet)});
    std::end(chat.back().speaker.name)[-1] = 0;
}

void handle_configuration_packet(const network_packet_header &header)
{
    const auto &packet = read_packet<configuration_packet>(header);
    if (!is_gathering()) {
        log_once(nullptr, NONE, "player %d's choice for the next battle came too late", header.sender);
    } else if (!(packet.flags & packet_is_request)) {
        if (comes_from_server(header) && (packet.item == remote_start_item || packet.item == remote_leave_item)) {
            gathering.pending_item = static_cast<remote_item>(packet.item);
            end_transport_delivery(*get_network_transport());
        }
    } else if (is_request_to_this_server(header) && gathering.pending_item == no_remote_item) {
        if (packet.item == remote_team_item)
            change_player_team(header.sender, static_cast<int32_t>(packet.value));
        else if (packet.item == remote_start_item && comes_from_server(header))
            send_configuration_packet(false, remote_start_item, 0);
    }
}

void handle_game_description_packet(const network_packet_header &packet)
{
    if (!is_gathering() || !comes_from_server(packet))
        return;
    game_description game = gathering.game;
    read_game_description_packet(packet, game);
    if (!game_description_is_valid(game))
        return;
    gathering.game = game;
    gathering.news.game_has_changed = true;
}

void handle_player_information_packet(const network_packet_header &header)
{
    const auto &packet = read_packet<player_information_packet>(header);
    const player_information *stored = find_network_player(packet.player_id);
    player_information record = read_player_record(&packet + 1);
    const bool is_allowed = comes_from_server(header) ||
        (stored && is_service_game() && header.destination == everyone_address &&
            may_publish_record(header.sender, packet.player_id, *stored, record));
    if (is_allowed)
        store_player_information(packet.player_id, record);
}

void handle_player_joined(uint16_t id, const player_information &record)
{
    if (!is_gathering() || !add_network_player(id, record))
        return kick_network_player(id);
    gathering.news.players_have_changed = true;
    if (!is_network_game_server())
        return;
    broadcast_game_description();
    tell_everybody(network_message_newcomer_ends_series, record);
    update_host_watching();
    // The service told him only how the others began. Were the records for him alone, he alone would miss a change
    // that crosses them.
    if (is_service_game())
        change_records([](player_information &) { return true; });
}

void handle_gathered_player_left(const player_information &record)
{
    gathering.news.players_have_changed = true;
    const auto on_its_way = gathering.records_on_their_way.extract(record.identifier);
    if (!is_network_game_server())
        return;
    remove_departed_player_from_team(on_its_way ? on_its_way.mapped() : record);
    if (!has_played_last_game(record) && series_can_go_on())
        tell_everybody(network_message_series_goes_on, record);
    report_game_to_lobby();
}

void store_player_information(uint16_t id, const player_information &record)
{
    std::erase_if(gathering.records_on_their_way,
        [&](const auto &sent) { return sent.first == id && std::memcmp(&sent.second, &record, sizeof(record)) == 0; });
    if (is_gathering()) {
        replace_network_player(id, record);
        gathering.news.players_have_changed = true;
    } else {
        log_once(nullptr, NONE, "a change of player %d came too late", id);
    }
}

bool may_publish_record(uint16_t sender, uint16_t id, const player_information &stored, player_information &record)
{
    if (sender == server_player_id)
        return true;
    // Who says whether he is ready leaves no team by that: he may not have heard yet that he is in one.
    if (sender == id && record.is_ready != stored.is_ready && record.captain_identifier == NONE)
        record.captain_identifier = stored.captain_identifier;
    player_information allowed = stored;
    allowed.identifier = record.identifier; // nobody believes it
    if (sender == id) {
        allowed.is_ready = record.is_ready;
        allowed.team_is_locked = record.team_is_locked;
        if (record.captain_identifier == NONE)
            allowed.captain_identifier = NONE;
    } else if (stored.captain_identifier == sender) {
        release(allowed);
        allowed.is_ready = stored.is_ready && record.is_ready; // it may have changed since the captain heard of it
        if (id == server_player_id)
            allowed.is_ready = record.is_ready;
    } else {
        return false;
    }
    return std::memcmp(&allowed, &record, sizeof(record)) == 0;
}

} // namespace vask
