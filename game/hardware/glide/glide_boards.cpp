#include "hardware/glide/glide.h"

#include "cseries/codes.h"
#include "cseries/errors.h"

#include <cstdio>

namespace vask {

namespace {

voodoo_board voodoo_boards[maximum_screen_devices]; // by the devices' own word

void log_board(const char *name, const voodoo_board &board)
{
    if (board.type == voodoo_rush)
        log_message(nullptr, NONE, "\t%s card is a Voodoo Rush card", name);
    if (board.is_banshee)
        log_message(nullptr, NONE, "\t%s card is a Banshee card", name);
    if (board.is_sli)
        log_message(nullptr, NONE, "\t%s card is SLI configured", name);
    if (board.texture_unit_count > 1)
        log_message(nullptr, NONE, "\t%s card has %d TMUs", name, board.texture_unit_count);
}

// Two buffers of 16 bits must fit. The largest size is never offered.
void add_modes(screen_device &device, const voodoo_board &board)
{
    const int64_t memory = int64_t{board.frame_buffer_megabytes} << (board.is_sli ? 21 : 20);
    for (int16_t size = number_of_screen_sizes - 2; size >= 0; --size)
        if (const screen_mode mode = get_screen_mode_of_size(size); mode.width * mode.height * 4 < memory)
            device.modes[device.mode_count++] = mode;
}

} // namespace

void enumerate_3dfx_boards(std::span<const voodoo_board> boards)
{
    uint32_t count = 0;
    for (voodoo_board board : boards) {
        if (board.type != voodoo && board.type != voodoo_rush && board.type != voodoo_2) {
            log_message(nullptr, NONE, "\tUnknown Voodoo card type %d", board.type);
            continue;
        }
        if (board.type == voodoo_rush)
            board.is_banshee = board.is_sli = false;
        screen_device device{.kind = glide_device, .name = "3Dfx", .device_word = count};
        if (boards.size() > 1)
            snprintf(device.name, sizeof device.name, "3Dfx #%u", count + 1);
        log_board(device.name, board);
        add_modes(device, board);
        if (device.mode_count == 0 || count == std::size(voodoo_boards))
            continue;
        voodoo_boards[count++] = board;
        add_screen_device(device);
    }
}

void scan_3dfx_devices()
{
    if (platform::open_gpu())
        enumerate_3dfx_boards({{voodoo_board{}}});
}

const voodoo_board &get_voodoo_board(const screen_device &device) { return voodoo_boards[device.device_word]; }

} // namespace vask
