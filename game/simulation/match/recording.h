// The recorder: it films every battle but the tutorial, plays films back, and restores saved games by playing them.
//
// The running game is filmed into one tag, the last recording. While a film or a saved game is
// played, its blocks are the source of the commands; a saved game then goes on as a recording.
#pragma once

#include "simulation/match/game_data.h"
#include "tag_files/tag_files.h"

#include <vector>

namespace vask {

struct command_header;
struct recording_header;

void initialize_recording();
void start_recording_for_new_map(const game_setup &setup); // once it is there: the film replaces that of the last battle
void dispose_recording_for_map();
void stop_recording();
bool complete_last_recording(); // false: the disk has had no room for the film's end. It is kept until another one is opened

void record_command(const command_header &command); // as it is queued, before it is read
void read_recording_blocks(int16_t ticks);
bool film_is_over(); // the world has come to where it ends, and goes no further

// A day. No battle lasts so long, and one that claims to would be restored for hours.
constexpr int32_t longest_saved_game = 24 * 60 * 60 * ticks_per_second;

// All blocks of a saved game are there and sound; else it is reported.
bool saved_commands_are_whole(tag_identifier saved_game, const recording_header &header);

// The recording plays with the next map, after exactly one map has been disposed. The game under way is
// recorded no further, unless this fails.
bool open_recording_for_playback(tag_identifier recording, game_setup &setup);
void prepare_playback_setup(game_setup &setup);
bool recorder_is_not_playing();
bool recorder_is_recording();
bool game_is_to_be_recorded(const game_setup &setup);

const char *get_recording_name(); // of the tag in use

// Other game data, or another version of the game, make another battle of a recording. Its end tells: where the units stand,
// and the next random number. 0: nobody is left to tell by.
uint32_t sum_up_outcome();
void compare_recorded_outcome(); // once the recording has been played to its end: the game is out of sync, or was not

tag_identifier find_last_recording();
bool copy_last_recording_to_replay(const char *name); // a film of its own
int16_t count_replays();                              // 0 or 1: whether there are any
int16_t count_saved_games();

// The running game as a saved game holds it: the veterans and all blocks, the last of them with the
// commands not yet written. False, and reported, when the game is not being recorded.
bool read_recording_so_far(recording_header &header, std::vector<uint8_t> &data);

} // namespace vask
