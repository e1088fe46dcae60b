// Whatever setup and commands a saved game holds, it is refused or restored, and never ends in a crash or a hang.
// Films and other players bring the same commands.
//
//     cmake --preset fuzz && cmake --build build/fuzz --target fuzz_saves
//     build/fuzz/fuzz_saves -close_fd_mask=2 -max_total_time=1800 -timeout=60 -max_len=600 -len_control=0

#include "shell/saved_games.h"
#include "simulation/match/commands.h"
#include "tag_files/tag_groups.h"
#include "tests/support/soldiers.h"
#include "tests/support/without_test.h"

#include <fuzzer/FuzzedDataProvider.h>

using namespace vask;

namespace {

template <class record> std::string to_bytes(const record &it) { return {reinterpret_cast<const char *>(&it), sizeof(it)}; }

std::string to_word(int32_t value) { return {static_cast<char>(value >> 8), static_cast<char>(value)}; }

// Mostly small counts and indexes, and places on the map.
std::string make_words(FuzzedDataProvider &input, int32_t count)
{
    constexpr int32_t extremes[] = {0xFFFF, 0x7FFF, 0x8000, 255, 256, 1000};
    std::string words;
    for (; count > 0; --count) {
        const uint8_t choice = input.ConsumeIntegral<uint8_t>();
        words += to_word(choice < 64 ? 0
                : choice < 192       ? choice % 10
                : choice < 224       ? (choice - 192) * 1024
                : choice < 248       ? extremes[choice % std::size(extremes)]
                                     : input.ConsumeIntegral<uint16_t>());
    }
    return words;
}

// In the shape of an order, which chance alone doesn't find: some fields, a list of units, and one of targets or places.
std::string make_payload(FuzzedDataProvider &input)
{
    std::string payload = make_words(input, input.ConsumeIntegralInRange(0, 9));
    const int32_t units = input.ConsumeIntegralInRange(0, 4), goals = input.ConsumeIntegralInRange(0, 3);
    payload += to_word(units) + make_words(input, units);
    return payload + to_word(goals) + make_words(input, 4 * goals);
}

std::string make_block(FuzzedDataProvider &input)
{
    std::string commands;
    recording_block_header block{recording_block_is_final};
    for (int32_t time = 0; input.remaining_bytes() > 0 && commands.size() < maximum_block_size - 100; ++block.command_count) {
        command_header header;
        header.type = input.ConsumeIntegralInRange<uint8_t>(0, number_of_command_types);
        header.player = static_cast<uint8_t>(input.ConsumeIntegralInRange(-1, 2));
        header.time = time += input.ConsumeIntegralInRange(0, 15);
        const std::string payload = make_payload(input);
        header.size = static_cast<int16_t>(sizeof(header) + payload.size());
        byte_swap_command_header(&header);
        commands += to_bytes(header) + payload;
    }
    block.size = static_cast<int16_t>(commands.size());
    byte_swap_block_header(block);
    return to_bytes(block) + commands;
}

struct fuzzed_save : battlefield {
    std::string head; // all that lies before the commands

    fuzzed_save()
    {
        map_submeshes = 2;
        std::vector<placed_soldier> soldiers;
        for (int32_t i = 0; i < 8; ++i)
            soldiers.push_back({i & 2 ? bowman : swordsman, static_cast<int16_t>(i & 1), i & 1 ? 32 : 20, 20 + i});
        start_battle(soldiers);
        run_to(200);
        const tag_identifier saved = write_saved_game("spoilt", make_snapshot(16, 12));
        recording_header header;
        read_recording_header(saved, header);
        head = read_tag(saved).substr(0, header.first_block_offset);
    }

    void restore(FuzzedDataProvider &input) const
    {
        std::string data = head;
        while (input.ConsumeIntegral<uint8_t>() >= 128) {
            const size_t reach = input.ConsumeBool() ? 80 : input.ConsumeBool() ? 900 : data.size();
            const size_t place = input.ConsumeIntegralInRange<size_t>(0, reach - 2);
            data.replace(place & ~size_t{1}, 2, make_words(input, 1));
        }
        data += make_block(input);
        write_whole_local_tag(saved_game_group, "spoilt", recording_version, std::vector<uint8_t>(data.begin(), data.end()));
        reload_game();
        run_passes(10);
        leave_battle();
        clear_pending_error();
    }
};

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    static without_test<fuzzed_save> save;
    FuzzedDataProvider input(data, size);
    save.restore(input);
    return 0;
}
