// The starter game's instruments and tunes.
#pragma once

#include "starter_game/sounds/waves.h"

namespace starter_game {

double get_pitch(int32_t semitones); // from the D above middle C

wave make_bell(double pitch, double decay);

// A tune is notes with blanks between them: semitones from that D, or "r" for a rest, and behind a
// colon the beats, when they are not one. Bar lines are only for the reader.
wave play_horn(const char *tune, double beat);
wave play_harp(const char *tune, double beat);
wave play_drum(const char *tune, double beat);

enum piece { evening_air, river_song, lament, homeward, story_prelude, march, flight_over_the_valley };
std::vector<int16_t> play_piece(piece which); // stereo

} // namespace starter_game
