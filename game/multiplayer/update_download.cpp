#include "multiplayer/update_download.h"

#include "bitmap_dialogs/dialogs.h"
#include "bitmap_dialogs/main_loop_pass.h"
#include "cseries/errors.h"
#include "cseries/exit_procedures.h"
#include "cseries/system_services.h"
#include "definitions/loading_progress.h"
#include "definitions/progress_dialog.h"
#include "images/fonts.h"
#include "input/application.h"
#include "input/window_services.h"
#include "interface/game_flow.h"
#include "metaserver/lobby_texts.h"
#include "metaserver/metaserver_client.h"
#include "metaserver/update_files.h"
#include "metaserver/update_packets.h"
#include "multiplayer/lobby_dialogs.h"
#include "multiplayer/network_alerts.h"
#include "platform/settings.h"
#include "platform/system.h"
#include "tag_files/data_files.h"
#include "tag_files/plugins.h"
#include "tag_files/tag_files.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace vask {

namespace {

constexpr uint16_t default_data_port = 749;
constexpr uint32_t longest_silence = 300000, abort_display_time = 2400; // milliseconds
constexpr uint32_t receive_queue_size = 131072, largest_read = 65536;
constexpr int32_t control_queue_size = 4096;
constexpr int32_t reads_per_pass = 64; // a pass of the progress dialog may last a whole tick
constexpr uint32_t last_kind_without_installer = 2;
constexpr uint32_t highest_loadable_order = maximum_open_data_files - number_of_destinations; // from 2, beside the map cache

// Not among the lobby's texts: no plug-in is to word these otherwise.
constexpr const char *was_aborted = "User Cancelled or Operation Timed Out";
constexpr const char *has_bad_names = "The game's data gives the update's files names that are not safe.";
constexpr const char *cannot_listen = "The update can't come: port %s is taken or not allowed. The setting update_data_port "
                                      "names another, which the server must know.";
constexpr const char *cannot_connect = "The update server does not answer.";
constexpr const char *connection_is_lost = "The connection to the update server is lost.";
constexpr const char *makes_no_sense = "The update server's answer makes no sense.";
constexpr const char *has_bad_listed_name = "A file of the update has a name that is not safe.";
constexpr const char *has_too_many_plugins = "The update has more plug-ins than the game can load.";
constexpr const char *nothing_has_changed = " Nothing was changed.";
constexpr const char *lacks_key = "There is a new version of the game. It was not fetched: without the setting "
                                  "update_public_key nobody can tell who made it.";
constexpr const char *has_worked = "The game is up to date.";
constexpr const char *cannot_start = "The update was fetched, but its program could not be started.";
constexpr const char *cannot_load = "The game can't load its data with the update's plug-ins. The log says why.";
constexpr const char *fault_texts[] = {"", "The update can't be written. Is the disk full, or the game folder protected?",
    "A file of the update came damaged or incomplete.", "The update takes more room than it should.",
    "The update does not bear its publisher's signature.", "A plug-in of the update is not the one that was asked for.",
    "The update could be neither finished nor taken back. What it replaced is kept in the game folder, in files named "
    "\"xo94 old\". Log in again to fetch it anew.",
    was_aborted};

struct offered_versions {
    uint32_t kind, newest_number, highest_load_order;
};

struct file_transfer {
    bool is_expected = false; // the server has yet to connect
    bool is_sent = false;     // by the server's word, which may overtake the connection
    std::string listed_name;
    uint32_t received = 0;
};

struct download {
    std::unique_ptr<circular_queue, decltype(&dispose_circular_queue)> receive_queue{
        new_circular_queue("autoupdate", receive_queue_size), dispose_circular_queue};
    network_queue control_queue;
    protocol_endpoint listener, control, data;
    uint32_t server_address = 0;

    std::optional<offered_versions> versions;
    std::optional<uint32_t> size; // it is only shown
    file_transfer transfer;
    uint32_t total_received = 0;
    uint32_t last_news = 0; // milliseconds

    pending_update &files;
    std::string failure;
    bool starts_program = false, leaves_out_program = false;

    ~download()
    {
        for (const protocol_endpoint endpoint : {data, control, listener})
            ProtocolCloseEndpoint(endpoint, true);
    }
};

bool fail(download &it, const std::string &reason)
{
    if (it.failure.empty())
        it.failure = reason;
    return false;
}

bool succeeds(download &it, update_fault fault)
{
    return fault == update_fault::none || fail(it, fault_texts[static_cast<size_t>(fault)]);
}

// The control connection.

void handle_update_packet(download &it, const update_packet &packet)
{
    switch (packet.kind) {
    case update_versions:
        if (!it.versions)
            it.versions = {packet.numbers[0], packet.numbers[1], packet.numbers[2]};
        break;
    case update_file_name:
        if (const char *name = get_update_packet_name(packet); name && is_plain_file_name(name))
            it.transfer.listed_name = name;
        else
            fail(it, has_bad_listed_name);
        break;
    case update_file_is_sent: it.transfer.is_sent = true; break;
    case update_size: it.size = packet.numbers[0]; break;
    default: break;
    }
}

// One piece an event: a server that never stops talking must not keep the player from Cancel.
void receive_control_packets(download &it)
{
    uint8_t piece[sizeof(update_packet)];
    uint32_t length = sizeof(piece);
    if (const int32_t error = ProtocolReceive(it.control, piece, length)) {
        if (error != protocol_no_data) {
            log_once(nullptr, NONE, "the connection to the update's server broke: error %d", error);
            fail(it, connection_is_lost);
        }
        return;
    }
    enqueue_network_queue_data(piece, static_cast<int32_t>(length), it.control_queue);
    update_packet packet;
    packet_reading reading;
    while ((reading = read_update_packet(it.control_queue, packet)) == packet_reading::taken)
        if (byte_swap_update_packet(packet, false))
            handle_update_packet(it, packet);
    if (reading == packet_reading::broken)
        fail(it, makes_no_sense);
}

void update_control_event(protocol_endpoint endpoint, void *context, protocol_event event, int32_t, protocol_endpoint)
{
    download &it = *static_cast<download *>(context);
    if (event == event_stream_data)
        receive_control_packets(it);
    else if (event == event_connection_lost)
        ProtocolCloseEndpoint(endpoint, true);
    else if (event == event_closed)
        it.control = {};
}

bool open_update_control_connection(download &it, uint16_t port)
{
    const owned_config config = create_metaserver_config(format_ipv4_address(it.server_address).c_str(), port);
    const auto is_cancelled = [&] {
        return update_progress_bar(0, get_lobby_text(lobby_text_updating).c_str()) && !fail(it, was_aborted);
    };
    return (init_network_queue("update control queue", it.control_queue, control_queue_size) &&
               ProtocolOpenEndpoint(config.get(), update_control_event, &it, it.control, true, is_cancelled) ==
                   protocol_no_error) ||
        fail(it, cannot_connect);
}

bool send_update_request(download &it, update_packet packet)
{
    const uint16_t length = packet.length;
    byte_swap_update_packet(packet, true);
    it.last_news = machine_tick_count();
    const int32_t result = ProtocolSend(it.control, &packet, length, send_everything);
    if (result == length)
        return true;
    log_message(__FILE__, __LINE__, "Err %d on ProtocolSend (length sent was %d)!", result, length);
    return fail(it, connection_is_lost);
}

// The data connections.

// What finds no room waits in the connection.
void receive_update_data(download &it)
{
    uint8_t bytes[largest_read];
    uint32_t length = std::min(largest_read, static_cast<uint32_t>(get_network_queue_space(*it.receive_queue)));
    const int32_t error = length ? ProtocolReceive(it.data, bytes, length) : protocol_no_data;
    if (error == protocol_no_error) {
        enqueue_circular_queue_data(*it.receive_queue, bytes, static_cast<int32_t>(length));
        it.last_news = machine_tick_count();
    } else if (error != protocol_no_data) {
        log_once(nullptr, NONE, "the connection that brings the update broke: error %d", error);
        fail(it, connection_is_lost);
    }
}

void take_data_connection(download &it, protocol_endpoint endpoint)
{
    if (get_endpoint_addresses(endpoint).peer.address != it.server_address) {
        ProtocolCloseEndpoint(endpoint, false);
        return;
    }
    it.data = endpoint;
    it.transfer.is_expected = false;
}

void update_data_event(protocol_endpoint endpoint, void *context, protocol_event event, int32_t value, protocol_endpoint)
{
    download &it = *static_cast<download *>(context);
    if (event == event_was_accepted) {
        take_data_connection(it, endpoint);
    } else if (event == event_stream_data) {
        receive_update_data(it);
    } else if (event == event_connection_lost) { // all that it brought was received
        if (value != 0)
            fail(it, connection_is_lost);
        ProtocolCloseEndpoint(std::exchange(it.data, {}), true);
    }
}

void update_listener_event(protocol_endpoint listener, void *context, protocol_event event, int32_t, protocol_endpoint)
{
    if (event != event_connection_waiting)
        return;
    if (!static_cast<download *>(context)->transfer.is_expected)
        ProtocolRejectConnection(listener);
    else if (ProtocolAcceptConnection(listener, update_data_event, context))
        log_once(nullptr, NONE, "the connection that brings the update could not be accepted");
}

bool open_update_listener(download &it)
{
    const std::string setting = platform::get_setting("update_data_port"),
                      text = setting.empty() ? std::to_string(default_data_port) : setting;
    const long port = std::strtol(text.c_str(), nullptr, 10);
    const owned_config config = create_metaserver_config("localhost", static_cast<uint16_t>(port));
    return (port > 0 && port <= UINT16_MAX &&
               ProtocolOpenEndpoint(config.get(), update_listener_event, &it, it.listener, false) == protocol_no_error) ||
        fail(it, fill_text(cannot_listen, {text}));
}

bool write_update_data(download &it) // true: there was some
{
    std::vector<uint8_t> bytes(get_circular_queue_size(*it.receive_queue));
    if (bytes.empty())
        return false;
    const auto size = static_cast<uint32_t>(bytes.size());
    dequeue_circular_queue_data(*it.receive_queue, bytes.data(), static_cast<int32_t>(size), true);
    if (size > maximum_update_size - it.transfer.received)
        return fail(it, makes_no_sense);
    if (open_file file;
        !file.open(update_download_file, platform::write_access) || !file.write(it.transfer.received, size, bytes.data()))
        return succeeds(it, update_fault::cannot_write);
    it.transfer.received += size;
    return true;
}

// Waiting.

// A server may hang up once it has said all, while its last file is still on the way.
bool wait_for(download &it, const std::string &text, const auto &has_answered)
{
    for (;;) {
        pump_window_messages();
        for (int32_t i = 0; write_update_data(it) && i < reads_per_pass; ++i)
            pump_window_messages();
        if (!it.failure.empty())
            return false;
        if (has_answered() && !it.transfer.is_expected && !it.data)
            return true;
        if (!has_answered() && !it.control)
            return fail(it, connection_is_lost);
        if (update_progress_bar(it.total_received + it.transfer.received, text.c_str()) ||
            machine_tick_count() - it.last_news > longest_silence)
            return fail(it, was_aborted);
    }
}

bool ask_for_versions(download &it)
{
    const std::string text = get_lobby_text(lobby_text_asking_for_versions);
    return send_update_request(it, build_update_pair_packet(update_versions_request, 1, 1)) &&
        wait_for(it, text, [&] { return it.versions.has_value(); }) && send_update_request(it, build_update_empty_packet()) &&
        wait_for(it, text, [&] { return it.size.has_value(); });
}

bool fetch_file(download &it, const update_packet &request, const std::string &label)
{
    it.total_received += it.transfer.received;
    it.transfer = {.is_expected = true};
    platform::delete_file(update_download_file);
    if (platform::create_new_file(update_download_file))
        return succeeds(it, update_fault::cannot_write);
    const bool needs_name = request.kind != update_program_request;
    return send_update_request(it, request) &&
        wait_for(it, label + ' ' + get_lobby_text(lobby_text_update_size, {*it.size}),
            [&] { return it.transfer.is_sent && (!needs_name || !it.transfer.listed_name.empty()); });
}

// The steps.

bool player_wants_update()
{
    enum : uint16_t { yes_item = 1, refusal_item };
    dialog *question = new_question_dialog("woyl"_tag, yes_item, refusal_item);
    set_dialog_background(question, "innb"_tag, 0);
    return ask_question(question);
}

bool fetch_program_and_installer(download &it)
{
    const uint32_t number = it.versions->newest_number;
    const bool has_installer = it.versions->kind > last_kind_without_installer,
               needs_program = number != get_local_update_number() || (has_installer && update_program_is_empty(number));
    if (!updates_can_be_checked()) {
        it.leaves_out_program = has_installer;
        return has_installer || !needs_program || succeeds(it, it.files.install_update_number(number));
    }
    const auto fetch = [&](update_packet_kind kind) {
        return fetch_file(it, build_update_pair_packet(kind, 1, static_cast<uint16_t>(get_language_code())),
            get_lobby_text(lobby_text_downloading));
    };
    if (needs_program && !(fetch(update_program_request) && succeeds(it, it.files.install_update_program(number))))
        return false;
    it.starts_program = has_installer;
    return !has_installer ||
        (fetch(update_installer_request) && succeeds(it, it.files.install_update_file(number, it.transfer.listed_name)));
}

bool fetch_plugins(download &it)
{
    for (int32_t order = get_highest_plugin_order() + 1; order <= static_cast<int32_t>(it.versions->highest_load_order);
         ++order)
        if (!fetch_file(it,
                build_update_plugin_request(static_cast<uint32_t>(order), static_cast<uint16_t>(get_language_code())),
                get_lobby_text(lobby_text_downloading_plugin, {order})) ||
            !succeeds(it, it.files.install_update_plugin(order, it.transfer.listed_name)))
            return false;
    return true;
}

struct download_result {
    std::string failure;
    std::string program; // to be started
    bool leaves_out_program;
};

download_result download_and_install(uint32_t server_address, uint16_t port, pending_update &files)
{
    download it = {.server_address = server_address, .files = files};
    const bool is_there = (update_names_are_safe() || fail(it, has_bad_names)) && open_update_listener(it) &&
        open_update_control_connection(it, port) && ask_for_versions(it) &&
        (it.versions->highest_load_order <= highest_loadable_order || fail(it, has_too_many_plugins)) &&
        fetch_program_and_installer(it) && fetch_plugins(it);
    const update_fault fault = is_there ? it.files.commit() : update_fault::none;
    if (!succeeds(it, fault) || !is_there) {
        const bool says_enough = it.failure == was_aborted || fault == update_fault::is_half_installed;
        return {says_enough ? it.failure : it.failure + nothing_has_changed};
    }
    return {"", it.starts_program ? get_update_program_name(it.versions->newest_number) : "", it.leaves_out_program};
}

bool load_data_anew()
{
    rescan_plugins();
    clear_pending_error(); // what is no sound plug-in is passed over
    const bool all_is_open = open_tag_files() && !handle_error();
    return restart_vask_without_world() && all_is_open;
}

void abort_update_download(const std::string &reason)
{
    log_message(nullptr, NONE, "%s", reason.c_str());
    if (reason == was_aborted) {
        handle_progress_dialog(progress_set_text, was_aborted, 0);
        redraw_screen();
        wait_for_click_or_key(abort_display_time);
    }
    close_progress_bar();
    if (reason != was_aborted)
        show_network_alert(reason.c_str());
}

} // namespace

void run_update_download(uint32_t total_size, uint32_t server_address, uint16_t port)
{
    if (!player_wants_update())
        return;
    const std::string title = get_lobby_text(lobby_text_updating);
    open_progress_bar(title.c_str(), total_size);
    pending_update files;
    const download_result result = download_and_install(server_address, port, files);
    if (!result.failure.empty())
        return abort_update_download(result.failure);
    close_progress_bar();

    if (!result.program.empty() &&
        platform::start_other_program(platform::get_system_path(result.program.c_str()), platform::get_game_folder())) {
        files.delete_old_files();
        exit_program(0);
    }
    if (!load_data_anew()) {
        const bool is_undone = files.take_back();
        load_data_anew();
        return show_network_alert((cannot_load + std::string(is_undone ? nothing_has_changed : "")).c_str());
    }
    files.delete_old_files();
    show_network_alert(result.leaves_out_program ? lacks_key : result.program.empty() ? has_worked : cannot_start);
}

} // namespace vask
