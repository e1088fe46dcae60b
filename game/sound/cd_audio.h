// Music from the disc, as a map's script asks for it.
//
// Tracks are files like "music\02.ogg" (or mp3, wav, flac) in the game folder or on the disc. Without
// that folder, requests are taken and nothing happens. The player's volume holds for it too.
#pragma once

#include <cstdint>

namespace vask {

void initialize_cd_audio();
void close_cd_audio();
void update_cd_audio(int16_t ticks); // carries out what was asked for

// A track that fades in waits for the end of another one that did; all others start at once.
void play_cd_track(int16_t track, bool loops, bool fades_in, int16_t fade_ticks);
void stop_cd_audio(int16_t fade_ticks);
void pass_over_requested_track(); // its time is over, unless it loops

} // namespace vask
