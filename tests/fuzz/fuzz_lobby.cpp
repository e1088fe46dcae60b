// Whatever the lobby's servers send, at any stage and whatever the player does meanwhile, he gets out again.
//
//     cmake --preset fuzz && cmake --build build/fuzz --target fuzz_lobby game_data
//     build/fuzz/fuzz_lobby -close_fd_mask=2 -max_total_time=1800 -timeout=30
//
// It runs in a network of its own: made-up rooms and games have made-up addresses.

#include "bitmap_dialogs/list_control.h"
#include "bitmap_dialogs/open_dialogs.h"
#include "bitmap_dialogs/text_fields.h"
#include "input/action_queue.h"
#include "multiplayer/lobby.h"
#include "multiplayer/lobby_state.h"
#include "multiplayer/network_game.h"
#include "multiplayer/network_preferences.h"
#include "platform/clock.h"
#include "platform/run_options.h"
#include "shell/main_loop.h"
#include "shell/shell.h"
#include "tag_files/tag_files.h"
#include "tests/support/lobby_server.h"
#include "tests/support/network_namespace.h"
#include "tests/support/starter_data.h"
#include "tests/support/temporary_folder.h"

#include <cstdlib>
#include <fuzzer/FuzzedDataProvider.h>

using namespace vask;
using namespace lobby_wire;

namespace {

constexpr uint32_t longest_way_out = 600000; // ms

FuzzedDataProvider *input;
lobby_server *server;
uint32_t time_of_last_input;

uint8_t get_byte() { return input->ConsumeIntegral<uint8_t>(); }
uint32_t get_number() { return get_byte() < 224 ? get_byte() % 5u : input->ConsumeIntegral<uint32_t>(); }

std::string get_text()
{
    const std::string piece = input->ConsumeRandomLengthString(80);
    std::string whole = piece;
    for (int repeats = get_byte() - 220; repeats > 0; --repeats)
        whole += piece;
    return whole;
}

std::string damage(std::string bytes)
{
    while (get_byte() >= 192 && !bytes.empty())
        bytes[input->ConsumeIntegralInRange<size_t>(0, bytes.size() - 1)] = char(get_byte());
    return get_byte() >= 240 ? bytes.substr(0, input->ConsumeIntegralInRange<size_t>(0, bytes.size())) : bytes;
}

std::string make_entries(uint16_t kind)
{
    std::string list;
    for (int count = get_byte() % 8; count > 0; --count) {
        const uint32_t id = get_number(), verb = get_byte() % 4, room = get_number();
        if (kind == 2 || kind == 13) {
            const game it = {get_text(), get_tag_checksum() + get_byte() / 200, uint16_t(room), uint16_t(get_number()),
                uint16_t(get_number()), get_byte(), get_number()};
            list += lobby_wire::game_entry(uint8_t(verb), id, 0x7F000002 + id, 1, damage(it.data()), get_number());
        } else {
            const std::string data = damage(player_data(get_byte() < 64 ? "Ann" : get_text(), get_byte() % 2, get_byte()));
            list += (kind >= 14 ? u32(room) : "") +
                lobby_wire::player_entry(uint16_t(verb), id, data, room, uint16_t(get_number()), get_byte());
        }
    }
    return list;
}

// Mostly what has the shape of a packet: chance alone gets past no header.
std::string make_packet()
{
    const uint16_t choice = get_byte() % 32, kind = choice < 21 ? choice : choice < 24 ? choice + 179 : choice % 4;
    switch (get_byte() < 240 ? kind : 0xFFFF) {
    case 0: return damage(server->get_room_list());
    case 1:
    case 2:
    case 8:
    case 13:
    case 14:
    case 15:
    case 16: return damage(packet(kind, damage(make_entries(kind))));
    case 3: return packet(3, u32(get_byte() % 17) + get_text());
    case 10: return packet(10, text(get_text()));
    case 17:
        return packet(17,
            damage(player_info(
                get_text(), get_byte() < 200 ? "Ann" : get_text(), text(get_text()) + text(get_text()) + zeros(2))));
    case 200:
    case 201: return packet(kind, zeros(kind == 201 ? 8 : 0) + damage(chat(get_number(), get_text(), get_text())));
    default: return damage(packet(kind, u32(get_number()) + u32(get_number()) + get_text() + zeros(get_byte())));
    }
}

void use_dialog(dialog *front)
{
    const auto item = uint16_t(get_byte() % 21);
    const dialog_item *found = find_dialog_item(front, item);
    if (!found || !found->is_enabled() || !found->is_visible() || (item == front->cancel_item && get_byte() < 200))
        return;
    list_control_select_row(front, item, get_byte() % 4);
    edit_control_set_text(front, item, "A");
    input_sample sample = {
        .mouse_x = int16_t(found->bounds.left + get_byte()), .mouse_y = int16_t(found->bounds.top + get_byte() / 4)};
    const input_sample release = sample;
    set_action_flag(sample, action_left_button);
    if (get_byte() < 128) {
        hit_dialog_item(front, nullptr, item);
    } else {
        hit_dialog_item(front, &sample, item);
        hit_dialog_item(front, &release, item);
    }
}

void act(uint32_t duration)
{
    platform::step_clock(std::max(duration, 30u));
    server->poll();
    dialog *front = get_modal_dialog();
    if (lobby.is_entering_room && front == lobby.screen) // it takes nothing until he is there
        front = nullptr;
    if (front && front->pending_hit_item != no_item)
        front->flash_countdown = 0, front = nullptr;
    if (input->remaining_bytes() == 0) {
        if (platform::milliseconds() - time_of_last_input > longest_way_out)
            std::abort();
        if (front)
            hit_dialog_item(front, nullptr, front->cancel_item);
        return;
    }
    time_of_last_input = platform::milliseconds();
    const uint8_t action = get_byte();
    if (action < 100 && front)
        use_dialog(front);
    if (action >= 100 && action < 110)
        platform::step_clock(2000);
    if (action < 110 || server->visitors.empty())
        return;
    lobby_server::visitor &player = server->visitors.back();
    const std::string bytes = make_packet();
    for (int repeats = action >= 250 ? 60 : 1; repeats > 0 && player.outgoing.size() < 40000; --repeats)
        player.outgoing += bytes;
    player.is_closing |= action == 249;
}

} // namespace

extern "C" int LLVMFuzzerInitialize(int *, char ***)
{
    if (!enter_own_network())
        std::abort();
    static const temporary_folder folder;
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    setenv("XDG_CONFIG_HOME", folder.path.c_str(), 1);
    link_starter_game(folder.path);
    platform::use_run_options(platform::make_unattended({.game_folder = folder.path}));
    start_program("");
    set_next_game_state(game_state_main_menu);
    set_input_sampling_enabled(true);
    run_main_loop_pass();
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    FuzzedDataProvider provider(data, size);
    lobby_server servers;
    input = &provider;
    server = &servers;
    servers.intercept = [](lobby_server::visitor &from, uint16_t, const std::string &) {
        const uint8_t choice = get_byte();
        from.outgoing += choice >= 224 ? make_packet() : "";
        return choice >= 248;
    };
    setenv("VASK_LOBBY_SERVER", servers.get_address().c_str(), 1);
    time_of_last_input = platform::milliseconds();
    platform::leave_steps_to(act);

    game_setup setup{};
    game_description game;
    player_information player;
    tag module;
    load_network_preferences(&game, &player, &setup, &module);
    std::strcpy(player.appearance.player_name, "Ann");
    const size_t dialog_count = open_dialogs.dialogs.size();
    if (log_in_to_lobby(player, "ann", servers.password.c_str()) == login_succeeded)
        run_lobby(setup, game, player, module, true);
    dispose_network_game(true);
    platform::leave_steps_to(nullptr);
    if (open_dialogs.dialogs.size() != dialog_count || metaserver_is_connected())
        std::abort();
    return 0;
}
