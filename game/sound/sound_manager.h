// Playing sounds: which permutation, on which channel, how loud and from where.
//
// Five channels carry the sounds of a battle, and a louder sound pushes out a softer one. Two carry the
// ambient sounds near the listener, and one music, narration or what is heard everywhere. Between maps,
// and without a sound device, nothing plays and all of this is harmless.
//
// Today's programs don't call get_3d_sound.
#pragma once

#include "cseries/world_math.h"

namespace vask {

enum sound_preference_flags : uint16_t { sound_is_3d = 0x1, sound_has_ambience = 0x2 };

struct sound_preferences { // stored
    uint16_t flags;
    uint16_t reserved;
    uint16_t volume;      // 0 to 256
    uint16_t pitch_scale; // 256 is normal
};
static_assert(sizeof(sound_preferences) == 8);

void initialize_sound();
void initialize_sound_for_new_map();
void prepare_sound_driver_for_new_map(); // once the mesh is loaded
void dispose_sound_for_map();            // fades out what plays
void update_sound(int16_t ticks);        // once a pass of the main loop
bool sound_is_available();

// Without a location it is heard in the middle, wherever the listener is. With 3D sound it follows its
// object, if it has one.
void play_sound(int16_t sound, int16_t object, const world_point3d *location, int32_t pitch); // 256 is normal
void play_exclusive_sound(int16_t sound);
void set_global_ambient_sound(int16_t ambient_sound); // NONE: none
void stop_sounds_of_source(int16_t object);
bool sound_is_playing(int16_t sound); // NONE: any
void fade_out_sounds(int16_t ticks);  // returns when all are silent

void set_sound_suspended(bool is_suspended);
bool sound_is_suspended();

enum volume_adjustment : int16_t { volume_louder, volume_softer, volume_silent, volume_loudest };
void adjust_sound_volume(int16_t mode);
int32_t get_sound_volume();                 // 256 when there are no preferences
sound_preferences *get_sound_preferences(); // null: no sound
void reapply_sound_parameters();            // after the volume has changed

void set_3d_sound(bool is_on); // until the map ends
bool get_3d_sound();

} // namespace vask
