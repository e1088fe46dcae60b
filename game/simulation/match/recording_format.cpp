#include "simulation/match/recording_format.h"

#include "cseries/byte_swapping.h"
#include "cseries/errors.h"
#include "simulation/units/monster_initializers.h"
#include "tag_files/local_tags.h"
#include "tag_files/tag_groups.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int16_t header_codes[] = {_begin_bs_array, 1, _2byte, _2byte, _begin_bs_array, 8, _4byte, _end_bs_array,
    sizeof(game_setup), _4byte, _4byte, _end_bs_array};
constexpr int16_t block_codes[] = {_begin_bs_array, 1, _4byte, _2byte, _2byte, _end_bs_array};
constexpr int16_t saved_game_codes[] = {_begin_bs_array, 1, _2byte, _2byte, _4byte, _4byte, _2byte, 2, _2byte, 2, _4byte,
    _begin_bs_array, message_history_length, _2byte, 256, _end_bs_array, _2byte, 2, _end_bs_array};
const registered_byte_swap_definition header_byte_order{"recording header", sizeof(recording_header), header_codes};
const registered_byte_swap_definition block_byte_order{"recording block header", sizeof(recording_block_header), block_codes};
const registered_byte_swap_definition saved_game_byte_order{"saved game header", sizeof(saved_game_header), saved_game_codes};

constexpr uint32_t maximum_initializer_size = maximum_monster_initializers * sizeof(monster_initializer);

constexpr uint16_t longest_snapshot_side = 4096;

constexpr char unreadable[] = "it can't be read", later_version[] = "it is of a later version";

const char *find_fault(const recording_header &header, uint64_t size)
{
    if (header.version > recording_version)
        return later_version;
    if (header.header_size != sizeof(recording_header) || header.first_block_offset < header.header_size ||
        header.first_block_offset > size)
        return "its commands lie outside";
    const bool is_saved_game = header.flags & recording_is_saved_game;
    if ((is_saved_game && header.extra_size < sizeof(saved_game_header)) ||
        uint64_t{header.header_size} + header.extra_size > size)
        return "its picture lies outside";
    if (header.initializer_size > maximum_initializer_size || header.initializer_size % sizeof(monster_initializer) ||
        uint64_t{header.initializer_offset} + header.initializer_size > size)
        return "its veterans lie outside";
    return game_setup_is_valid(header.setup) ? nullptr : "its game can't be set up";
}

bool report_unreadable_snapshot()
{
    return report_error(error_file_read, __FILE__, __LINE__, "unable to read the snapshot from the save game file");
}

} // namespace

bool check_recording_header(tag_identifier recording, recording_header &header, const char *&fault)
{
    if (get_tag_size(recording) < static_cast<int32_t>(sizeof(header)) ||
        !tag_file_read(recording, 0, sizeof(header), &header)) {
        fault = unreadable;
        return false;
    }
    byte_swap_recording_header(header);
    fault = find_fault(header, static_cast<uint64_t>(std::max(get_tag_size(recording), 0)));
    return !fault;
}

bool read_recording_header(tag_identifier recording, recording_header &header)
{
    const char *fault = nullptr, *name = get_tag_name(recording);
    if (check_recording_header(recording, header, fault))
        return true;
    if (fault == unreadable)
        return report_error(error_file_read, __FILE__, __LINE__, "couldn't new game data from recording '%s'", name);
    if (fault == later_version)
        return report_error(error_file_read, __FILE__, __LINE__, "recording '%s' is not the latest version. (%d != %d)", name,
            header.version, recording_version);
    return report_error(error_file_read, __FILE__, __LINE__, "couldn't read recording '%s': %s.", name, fault);
}

bool recording_tag_is_readable(tag_identifier recording)
{
    const tag group = get_tag_group(recording);
    recording_header header;
    const char *fault;
    return (group == film_group || group == saved_game_group) && get_tag_version(recording) <= recording_version &&
        check_recording_header(recording, header, fault);
}

recording_header build_recording_header(
    uint16_t flags, const game_setup &setup, uint32_t game_time, uint32_t initializer_size, uint32_t extra_size)
{
    recording_header header{};
    header.version = recording_version;
    header.flags = flags;
    header.game_time = game_time;
    header.header_size = sizeof(recording_header);
    header.extra_size = extra_size;
    header.initializer_offset = header.header_size + extra_size;
    header.initializer_size = initializer_size;
    header.command_offset = header.first_block_offset = header.initializer_offset + initializer_size;
    header.setup = setup;
    return header;
}

bool write_recording_header(tag_identifier &recording, const recording_header &header)
{
    recording_header copy = header;
    byte_swap_recording_header(copy);
    return tag_file_write(recording, 0, sizeof(copy), &copy) ||
        report_error(error_file_write, __FILE__, __LINE__, "couldn't write new game data to recording");
}

void byte_swap_recording_header(recording_header &header)
{
    byte_swap_data(header_byte_order, &header);
    byte_swap_game_setup(header.setup);
}

void byte_swap_block_header(recording_block_header &header) { byte_swap_data(block_byte_order, &header); }
void byte_swap_saved_game_header(saved_game_header &header) { byte_swap_data(saved_game_byte_order, &header); }

void byte_swap_snapshot_pixels(uint16_t *pixels, int32_t width, int32_t height)
{
    byte_swap_memory("snapshot", pixels, width * height, _2byte);
}

bool read_saved_game_header(tag_identifier saved_game, saved_game_header &header)
{
    recording_header recording;
    if (!read_recording_header(saved_game, recording))
        return false;
    if (!(recording.flags & recording_is_saved_game) ||
        !tag_file_read(saved_game, recording.header_size, sizeof(header), &header))
        return report_error(error_file_read, __FILE__, __LINE__, "couldn't read save game header");
    byte_swap_saved_game_header(header);
    header.message_count = std::min<uint16_t>(header.message_count, message_history_length);
    for (message_history_entry &entry : header.messages)
        entry.text[sizeof(entry.text) - 1] = 0;
    const uint64_t picture_size = uint64_t{header.snapshot_width} * header.snapshot_height * 2;
    return picture_size + sizeof(header) <= recording.extra_size || report_unreadable_snapshot();
}

game_snapshot read_saved_game_snapshot(tag_identifier saved_game)
{
    saved_game_header header;
    if (saved_game == no_tag_identifier || !read_saved_game_header(saved_game, header) || !header.snapshot_width ||
        !header.snapshot_height || std::max(header.snapshot_width, header.snapshot_height) > longest_snapshot_side)
        return {};
    game_snapshot snapshot{static_cast<int16_t>(header.snapshot_width), static_cast<int16_t>(header.snapshot_height),
        static_cast<int16_t>(header.pixel_format), {}};
    snapshot.pixels.resize(static_cast<size_t>(snapshot.width) * snapshot.height);
    if (!tag_file_read(saved_game, sizeof(recording_header) + sizeof(header), static_cast<uint32_t>(snapshot.pixels.size() * 2),
            snapshot.pixels.data())) {
        report_unreadable_snapshot();
        return {};
    }
    byte_swap_snapshot_pixels(snapshot.pixels.data(), snapshot.width, snapshot.height);
    return snapshot;
}

} // namespace vask
