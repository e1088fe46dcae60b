// The starter game's sounds, and which of them goes with what.
#pragma once

#include "cseries/codes.h"
#include "starter_game/art/figures.h"

namespace vask {
struct monster_definition;
}

namespace starter_game {

using vask::operator""_tag;

// For scripts and maps.
constexpr vask::tag reminder_sound = "remi"_tag, horn_sound = "horn"_tag, thunder_sound = "thun"_tag, story_sound = "stor"_tag;
constexpr vask::tag wind_ambience = "wind"_tag, rain_ambience = "rain"_tag, river_ambience = "rive"_tag,
                    woods_ambience = "wood"_tag,
                    storm_ambience = "stor"_tag; // heard from far: for a source that a script fades in
constexpr int16_t march_track = 2;

// By the code of a projectile or of a projectile group; no_tag: it is silent.
vask::tag get_flight_sound(vask::tag projectile);
vask::tag get_rebound_sound(vask::tag projectile);
vask::tag get_group_sound(vask::tag group);

void give_voice(vask::monster_definition &monster, figure_kind kind);
void add_frame_sounds(vask::sequence_header &header, figure_kind kind, figure_sequence sequence);

bool write_sound_tags();
bool write_music_tracks();

} // namespace starter_game
