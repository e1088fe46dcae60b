#include "simulation/match/recording.h"

#include "cseries/checksums.h"
#include "cseries/errors.h"
#include "cseries/exit_procedures.h"
#include "cseries/text.h"
#include "cseries/world_math.h"
#include "definitions/string_definitions.h"
#include "simulation/match/commands.h"
#include "simulation/match/recording_format.h"
#include "simulation/presentation.h"
#include "simulation/units/monster_initializers.h"
#include "simulation/units/monsters.h"
#include "simulation/units/unit_commands.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/objects.h"
#include "tag_files/local_tags.h"
#include "tag_files/tag_groups.h"

#include <algorithm>
#include <cstring>
#include <deque>
#include <string>

namespace vask {

namespace {

enum recorder_state : uint16_t {
    recorder_is_idle,
    recorder_records,
    recorder_is_opened,    // the recording plays with the next map
    recorder_plays,        // and reads blocks
    recorder_read_all,     // and waits for the recording's end
    recorder_has_finished, // playing
};

// Synchronisation commands stand in every recording a few seconds apart. A saved game with a gap much
// longer than that is damaged, and would run for years.
constexpr uint32_t longest_gap = 180 * ticks_per_second;

struct stored_block {
    recording_block_header header;
    uint8_t commands[maximum_block_size];
};

struct {
    recorder_state state = recorder_is_idle;
    stored_block block{};                 // that is being filled
    std::deque<stored_block> unwritten{}; // for which the disk has had no room
    bool lacks_end = false;               // the battle is over, and its film not written to the end

    // Tags are found by name: subgroups change when the store is opened anew.
    tag group = no_tag;
    char name[32] = "";
    uint32_t position = 0; // of the next block

    uint32_t end_time = 0; // of what plays, or was recorded last
    uint32_t outcome = 0;  // 0: unknown
    uint32_t last_command_time = 0;
} recorder;

tag_identifier find_own_recording() { return find_tag_by_name(recorder.group, recorder.name); }

// As its tag is named: the text of the list may hold what a file's name can't. Each battle replaces the film of that
// name, so a plug-in must not choose it.
std::string get_last_recording_name()
{
    const std::string listed = get_string_without_plugins("inrf"_tag, 0);
    char name[sizeof(recorder.name)];
    copy_text(name, listed.empty() ? "last recording" : listed.c_str());
    clean_tag_name(name);
    return name;
}

void use_recording(recorder_state state, tag group, const char *name, uint32_t position)
{
    recorder.state = state;
    recorder.group = group;
    copy_text(recorder.name, name);
    recorder.position = position;
    recorder.block.header = {};
    recorder.unwritten.clear();
    recorder.lacks_end = false;
}

bool write_block(tag_identifier &recording, const stored_block &block)
{
    const auto size = static_cast<uint32_t>(block.header.size);
    recording_block_header header = block.header;
    byte_swap_block_header(header);
    if (!tag_file_write(recording, recorder.position, sizeof(header), &header))
        return report_error(error_file_write, __FILE__, __LINE__, "couldn't write block header to recording");
    if (size && !tag_file_write(recording, recorder.position + sizeof(header), size, block.commands))
        return report_error(error_file_write, __FILE__, __LINE__, "couldn't write command data to recording");
    recorder.position += static_cast<uint32_t>(sizeof(header)) + size;
    return true;
}

// With a block missing it would be another battle: what the disk has no room for waits, and goes before all else.
bool write_waiting_blocks(tag_identifier &recording)
{
    while (!recorder.unwritten.empty() && write_block(recording, recorder.unwritten.front()))
        recorder.unwritten.pop_front();
    return recorder.unwritten.empty();
}

void flush_recording_block(bool is_final)
{
    if (!recorder.block.header.size && !is_final)
        return;
    const bool was_waiting = !recorder.unwritten.empty();
    recorder.block.header.flags = is_final * recording_block_is_final;
    recorder.unwritten.push_back(recorder.block);
    recorder.block.header = {};

    tag_identifier recording = find_own_recording();
    if (recording == no_tag_identifier) {
        recorder.state = recorder_is_idle;
        add_screen_message(false, "The film of this battle is gone. The battle can't be saved any more.");
    } else if (is_final) {
        recorder.end_time = static_cast<uint32_t>(game_data->game_time);
        recorder.outcome = sum_up_outcome();
        recorder.lacks_end = true;
    } else if (!write_waiting_blocks(recording) && !was_waiting) {
        add_screen_message(false, "The film of this battle can't be written. Is the disk full?");
    }
}

bool write_end(tag_identifier recording)
{
    recording_header header;
    if (recording == no_tag_identifier || !write_waiting_blocks(recording) || !read_recording_header(recording, header))
        return false;
    header.game_time = recorder.end_time;
    header.outcome = recorder.outcome;
    return write_recording_header(recording, header);
}

// The commands fill the block, in the order of time. That of the last one is kept.
bool block_is_sound(const stored_block &block, uint32_t &last_time)
{
    const int32_t size = block.header.size;
    int32_t position = 0;
    uint32_t time_before = last_time;
    for (int32_t i = 0; i < block.header.command_count; ++i) {
        command_header header;
        if (position + static_cast<int32_t>(sizeof(header)) > size)
            return false;
        std::memcpy(&header, block.commands + position, sizeof(header));
        byte_swap_command_header(&header);
        const auto time = static_cast<uint32_t>(header.time);
        if (!command_is_valid(&header, size - position) || time < time_before || time - time_before > longest_gap)
            return false;
        time_before = time;
        position += header.size;
    }
    if (position == size)
        last_time = time_before;
    return position == size;
}

enum class block_fault { none, header, commands };

// The position and the time of the last command move past a block without fault.
block_fault read_block(tag_identifier recording, uint32_t &position, uint32_t &last_time, stored_block &block)
{
    const auto read = [&](uint32_t offset, uint32_t size, void *buffer) {
        return int64_t{offset} + size <= get_tag_size(recording) && tag_file_read(recording, offset, size, buffer);
    };
    recording_block_header &header = block.header;
    if (!read(position, sizeof(header), &header))
        return block_fault::header;
    byte_swap_block_header(header);
    if (header.size < 0 || header.size > maximum_block_size ||
        !read(position + sizeof(header), static_cast<uint32_t>(header.size), block.commands) ||
        !block_is_sound(block, last_time))
        return block_fault::commands;
    position += static_cast<uint32_t>(sizeof(header) + header.size);
    return block_fault::none;
}

bool read_replay_block(tag_identifier recording, uint32_t &position, uint32_t &last_time, stored_block &block)
{
    constexpr int header_size = sizeof(recording_block_header);
    switch (read_block(recording, position, last_time, block)) {
    case block_fault::header:
        return report_error(error_file_read, __FILE__, __LINE__,
            "couldn't read block header from replay '%s' offset: 0x%x size to read: %d size got: %d", get_tag_name(recording),
            position, header_size, header_size);
    case block_fault::commands:
        return report_error(
            error_file_read, __FILE__, __LINE__, "couldn't read command data from replay '%s'", get_tag_name(recording));
    default: return true;
    }
}

void play_next_block()
{
    stored_block block;
    if (!read_replay_block(find_own_recording(), recorder.position, recorder.last_command_time, block)) {
        // A film that was never closed ends here. A saved game is not played on.
        recorder.end_time = recorder.last_command_time;
        recorder.outcome = 0;
        recorder.state = recorder.group == saved_game_group ? recorder_has_finished : recorder_read_all;
        return;
    }
    for (int32_t position = 0; position < block.header.size;) {
        command_header *command = reinterpret_cast<command_header *>(block.commands + position);
        byte_swap_command_header(command);
        position += command->size;
        enqueue_incoming_command(command);
    }
    if (block.header.flags & recording_block_is_final) {
        recorder.end_time = std::min(recorder.end_time, recorder.last_command_time + longest_gap);
        recorder.state = recorder_read_all;
    }
}

// Up to here all commands of a recording are known. A film that was never closed tells no end.
uint32_t get_time_read()
{
    if (recorder.state >= recorder_read_all)
        return recorder.end_time;
    return recorder.group == saved_game_group ? std::min(recorder.last_command_time, recorder.end_time)
                                              : recorder.last_command_time;
}

bool copy_saved_blocks(tag_identifier saved_game, uint32_t position)
{
    tag_identifier recording = find_own_recording();
    stored_block block{};
    for (uint32_t last_time = 0; !(block.header.flags & recording_block_is_final);) {
        if (const block_fault fault = read_block(saved_game, position, last_time, block); fault != block_fault::none)
            return report_error(error_file_read, __FILE__, __LINE__, "couldn't read %s from last recording",
                fault == block_fault::header ? "block header" : "commands");
        stored_block copy = block;
        copy.header.flags = 0;
        if (copy.header.size && !write_block(recording, copy))
            return false;
    }
    return true;
}

void append_block(std::vector<uint8_t> &data, const stored_block &block, uint32_t flags)
{
    recording_block_header header{flags, block.header.size, block.header.command_count};
    byte_swap_block_header(header);
    const auto *bytes = reinterpret_cast<const uint8_t *>(&header);
    data.insert(data.end(), bytes, bytes + sizeof(header));
    data.insert(data.end(), block.commands, block.commands + block.header.size);
}

// The saved game's commands open a new recording, which the player's next ones continue.
void continue_recording_after_restore()
{
    const tag_identifier saved_game = find_own_recording();
    recording_header saved;
    recorder.state = recorder_is_idle;
    if (saved_game == no_tag_identifier) {
        report_error(error_file_general, __FILE__, __LINE__, "Unable to duplicate the current recording into last recording!");
    } else if (!read_recording_header(saved_game, saved)) {
        const std::string group = tag_to_string(recorder.group);
        report_error(error_file_general, __FILE__, __LINE__, "Unable to read the current recording header (%s:%s)!",
            group.c_str(), tag_to_string(get_tag_subgroup(saved_game)));
    } else {
        saved.setup.game_type = game_type_single_player;
        start_recording_for_new_map(saved.setup);
        if (recorder.state == recorder_records && !copy_saved_blocks(saved_game, saved.first_block_offset))
            recorder.state = recorder_is_idle;
    }
}

// As when the game was saved, commands are gathered some ticks ahead. Those that were not yet executed
// then wait in the queue, and the player's next ones come behind them.
void go_on_after_restore()
{
    const uint32_t gathered = recorder.end_time + static_cast<uint32_t>(game_data->reserve_ticks);
    game_data->command_time = static_cast<int32_t>(std::max(gathered, recorder.last_command_time));
    continue_recording_after_restore();
}

// There the player's input steers the script, and no recording holds that.
bool is_for_training(tag map)
{
    mesh_header header;
    return map == tutorial_map || (read_mesh_header(map, &header) && header.flags & map_is_training_map);
}

bool load_veterans(tag_identifier recording, const recording_header &header)
{
    if (!header.initializer_size) {
        clear_monster_initializers();
        return true;
    }
    std::vector<uint8_t> veterans(header.initializer_size);
    if (!tag_file_read(recording, header.initializer_offset, header.initializer_size, veterans.data()))
        return report_error(
            error_file_read, __FILE__, __LINE__, "couldn't read the veterans of recording '%s'", get_tag_name(recording));
    set_monster_initializers(veterans.data(), static_cast<int32_t>(veterans.size()));
    return true;
}

bool recording_is_at_end()
{
    return recorder.state == recorder_read_all && static_cast<uint32_t>(game_data->game_time) >= recorder.end_time;
}

} // namespace

void initialize_recording()
{
    recorder.state = recorder_is_idle;
    register_atexit_function(__FILE__, __LINE__, stop_recording);
}

void start_recording_for_new_map(const game_setup &setup)
{
    if (!game_is_to_be_recorded(setup))
        return;
    int32_t veterans_size = 0;
    get_monster_initializers_for_recording(nullptr, &veterans_size);
    recording_header header = build_recording_header(0, setup, 0, static_cast<uint32_t>(veterans_size), 0);
    const uint32_t first_block = header.first_block_offset;
    byte_swap_recording_header(header);
    std::vector<uint8_t> data(first_block);
    std::memcpy(data.data(), &header, sizeof(header));
    get_monster_initializers_for_recording(data.data() + sizeof(header), &veterans_size);

    const tag_identifier recording =
        write_whole_local_tag(film_group, get_last_recording_name().c_str(), recording_version, data);
    if (recording == no_tag_identifier)
        report_error(error_file_create, __FILE__, __LINE__, "couldn't create new recording");
    else
        use_recording(recorder_records, film_group, get_tag_name(recording), first_block);
}

void dispose_recording_for_map()
{
    if (recorder.state == recorder_records)
        stop_recording();
    else
        recorder.state = recorder.state == recorder_is_opened ? recorder_plays : recorder_is_idle;
}

void stop_recording()
{
    if (recorder.state == recorder_records) {
        flush_recording_block(true);
        recorder.state = recorder_is_idle;
    }
    complete_last_recording();
}

bool complete_last_recording()
{
    if (recorder.lacks_end) {
        recorder.lacks_end = !write_end(find_own_recording());
        flush_tag_files();
    }
    return !recorder.lacks_end;
}

void record_command(const command_header &command)
{
    if (recorder.state != recorder_records || command.type == command_empty || command.size > maximum_block_size)
        return;
    recording_block_header &block = recorder.block.header;
    if (block.size + command.size > maximum_block_size)
        flush_recording_block(false);
    uint8_t *place = recorder.block.commands + block.size;
    std::memcpy(place, &command, static_cast<size_t>(command.size));
    byte_swap_command_header(reinterpret_cast<command_header *>(place));
    block.size += command.size;
    ++block.command_count;
}

void compare_recorded_outcome()
{
    if (!recording_is_at_end() || !recorder.outcome)
        return;
    if (recorder.outcome != sum_up_outcome())
        mark_game_out_of_sync("the recording ended otherwise");
    else
        game_data->flags &= ~game_is_out_of_sync; // only the host's numbers were others
}

void read_recording_blocks(int16_t ticks)
{
    const bool is_saved_game = recorder.group == saved_game_group;
    const auto time_read = static_cast<int32_t>(get_time_read());
    if (is_saved_game)
        game_data->command_time = time_read;
    else // at the highest speeds the world could overtake the film, and run past its end
        game_data->command_time = std::clamp(time_read, game_data->command_time, game_data->command_time + ticks);

    // Orders given while a dialog halted the game all have one time, and may fill more than the queue's
    // usual share: the world waits for the rest of them.
    const bool world_waits = game_data->game_time >= time_read;
    if (recorder.state == recorder_plays && (world_waits || incoming_queue_room() >= maximum_block_size))
        play_next_block();
    const bool is_at_end = recording_is_at_end();
    compare_recorded_outcome();
    if (is_saved_game ? (game_data->flags & game_is_out_of_sync) != 0 : is_at_end) // a film shows what it can to its end
        recorder.state = recorder_has_finished;
    else if (is_at_end)
        go_on_after_restore();
}

bool film_is_over() { return recorder.state == recorder_has_finished && recorder.group == film_group; }

bool saved_commands_are_whole(tag_identifier saved_game, const recording_header &header)
{
    uint32_t position = header.first_block_offset, last_time = 0;
    stored_block block{};
    while (!(block.header.flags & recording_block_is_final))
        if (!read_replay_block(saved_game, position, last_time, block))
            return false;
    const bool fits_header = header.game_time <= longest_saved_game &&
        header.first_block_offset == header.initializer_offset + header.initializer_size + header.command_size &&
        std::max(last_time, header.game_time) - std::min(last_time, header.game_time) <= longest_gap;
    return (fits_header && position == static_cast<uint32_t>(get_tag_size(saved_game))) ||
        report_error(error_data_corrupted, __FILE__, __LINE__, "the commands of '%s' are not those that were saved",
            get_tag_name(saved_game));
}

bool open_recording_for_playback(tag_identifier recording, game_setup &setup)
{
    complete_last_recording(); // it may be this one
    recording_header header;
    if (!read_recording_header(recording, header))
        return false;
    uint32_t position = header.first_block_offset, last_time = 0;
    stored_block first;
    if (!read_replay_block(recording, position, last_time, first) || !load_veterans(recording, header))
        return false;
    stop_recording();
    setup = header.setup;
    prepare_playback_setup(setup);
    use_recording(recorder_is_opened, get_tag_group(recording), get_tag_name(recording), header.first_block_offset);
    recorder.end_time = header.game_time;
    recorder.outcome = header.outcome;
    recorder.last_command_time = 0;
    return true;
}

void prepare_playback_setup(game_setup &setup)
{
    set_playback_rules(setup);
    setup.game_type = game_type_replay;
    if (!playback_uses_single_player_rules()) {
        setup.local_player = NONE;
        setup.options &= ~option_units_need_visible_cells;
    }
}

bool recorder_is_not_playing() { return recorder.state <= recorder_records || recorder.state == recorder_has_finished; }
const char *get_recording_name() { return recorder.name; }

bool recorder_is_recording() { return recorder.state == recorder_records; }

bool game_is_to_be_recorded(const game_setup &setup)
{
    return setup.game_type == game_type_network || (setup.game_type == game_type_single_player && !is_for_training(setup.map));
}

// The world's whole checksum would also tell of a version that only keeps other records.
uint32_t sum_up_outcome()
{
    uint32_t sum = 0;
    for (int16_t index = 0; index < monsters.high_water_count; ++index)
        if (const monster *it = monsters.get(index)) {
            const world_point3d &place = get_body(*it).location;
            sum = calculate_buffer_crc(sizeof(place), sum, &place);
        }
    const uint32_t seed = get_game_random_seed();
    return sum ? calculate_buffer_crc(sizeof(seed), sum, &seed) : 0;
}

tag_identifier find_last_recording() { return find_tag_by_name(film_group, get_last_recording_name().c_str()); }

bool copy_last_recording_to_replay(const char *name)
{
    if (!complete_last_recording())
        return false;
    const tag_identifier recording = find_last_recording();
    std::vector<uint8_t> data;
    return read_tag_data(recording, 0, get_tag_size(recording), data) &&
        write_whole_local_tag(film_group, name, recording_version, data) != no_tag_identifier;
}

int16_t count_replays() { return get_nth_tag_of_group(film_group, 0) != no_tag_identifier; }
int16_t count_saved_games() { return get_nth_tag_of_group(saved_game_group, 0) != no_tag_identifier; }

bool read_recording_so_far(recording_header &header, std::vector<uint8_t> &data)
{
    const tag_identifier recording = recorder.state == recorder_records ? find_own_recording() : no_tag_identifier;
    if (recording == no_tag_identifier)
        return report_error(error_file_read, __FILE__, __LINE__, "Unable to read the current recording tag");
    if (!read_recording_header(recording, header) ||
        !read_tag_data(recording, header.initializer_offset, int64_t{recorder.position} - header.initializer_offset, data))
        return report_error(error_file_read, __FILE__, __LINE__, "Unable to read the current recording for the save");

    for (const stored_block &block : recorder.unwritten)
        append_block(data, block, 0);
    append_block(data, recorder.block, recording_block_is_final);
    return true;
}

} // namespace vask
