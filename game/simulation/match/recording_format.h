// Films and saved games as they are stored: a header with the setup that the game started from, for a
// saved game its view and picture, the units that came from earlier maps, and every command in blocks.
//
// Players exchange these files. A header that was read has been held against the size of its tag.
#pragma once

#include "simulation/match/game_data.h"
#include "tag_files/tag_files.h"

#include <cstddef>
#include <vector>

namespace vask {

constexpr int32_t message_history_length = 10;
struct message_history_entry { // stored
    int16_t player;            // who said it; NONE: nobody
    char text[256];
};
static_assert(sizeof(message_history_entry) == 258);

constexpr int16_t recording_version = 3;

enum recording_flags : uint16_t { recording_is_saved_game = 1 };

struct recording_header {
    int16_t version;
    uint16_t flags;
    uint32_t first_block_offset;
    uint32_t game_time; // at the end of the recording
    uint32_t header_size;
    uint32_t extra_size; // of a saved game's header and picture
    uint32_t initializer_offset, initializer_size;
    uint32_t command_offset, command_size;
    game_setup setup;
    uint32_t outcome; // of the battle at that time, see recording.h; 0: unknown
    uint32_t unused;
};
static_assert(sizeof(recording_header) == 2600);

enum recording_block_flags : uint32_t { recording_block_is_final = 1 };
constexpr int32_t maximum_block_size = 2048;

struct recording_block_header {
    uint32_t flags;
    int16_t size;
    uint16_t command_count;
};
static_assert(sizeof(recording_block_header) == 8);

struct saved_game_header {
    uint16_t snapshot_width, snapshot_height;
    uint32_t observer_x, observer_y;
    uint16_t observer_facing;
    uint16_t unused_14;
    uint16_t pixel_format;
    uint16_t unused_18;
    int32_t observer_zoom;
    message_history_entry messages[message_history_length];
    uint16_t message_count;
    uint16_t unused_2606;
};
static_assert(sizeof(saved_game_header) == 2608 && offsetof(saved_game_header, message_count) == 2604);

// False when it can't be used; the fault says why, and nothing is reported.
bool check_recording_header(tag_identifier recording, recording_header &header, const char *&fault);
bool read_recording_header(tag_identifier recording, recording_header &header); // reports a failure
bool recording_tag_is_readable(tag_identifier recording);                       // of films and saved games in a list

recording_header build_recording_header(
    uint16_t flags, const game_setup &setup, uint32_t game_time, uint32_t initializer_size, uint32_t extra_size);
bool write_recording_header(tag_identifier &recording, const recording_header &header);

void byte_swap_recording_header(recording_header &header);
void byte_swap_block_header(recording_block_header &header);
void byte_swap_saved_game_header(saved_game_header &header);
void byte_swap_snapshot_pixels(uint16_t *pixels, int32_t width, int32_t height);

struct game_snapshot {
    int16_t width = 0, height = 0, pixel_format = 0;
    std::vector<uint16_t> pixels; // ours, not the file's byte order
};
bool read_saved_game_header(tag_identifier saved_game, saved_game_header &header);
game_snapshot read_saved_game_snapshot(tag_identifier saved_game); // empty when there is none

} // namespace vask
