// Sounds, ambient sounds and sound lists as tags hold them. None of it needs a sound device.
//
// A sound has several permutations, of which one is played; their samples are decoded at its first
// play. A sound that is missing can't be loaded. One that is damaged is logged and stays silent.
#pragma once

#include "definitions/definition_groups.h"

#include <cstddef>
#include <span>
#include <vector>

namespace vask {

constexpr int32_t full_sound_volume = 256, normal_pitch = 256;
constexpr uint32_t maximum_sound_permutations = 16;

enum sound_flags : uint32_t {
    sound_cannot_be_restarted = 0x1,
    sound_can_occupy_multiple_channels = 0x2,
    sound_stops_with_its_source = 0x4,
    sound_cannot_be_obstructed_by_media = 0x8,
    sound_has_one_subtitle = 0x40,
};

enum sound_loudness : int16_t { loudness_quiet, loudness_normal, loudness_loud, loudness_narration, number_of_loudnesses };

struct sound_definition { // stored, at the start of its tag
    uint32_t flags;
    int16_t loudness;
    uint16_t play_fraction; // the chance that a request plays at all
    int16_t external_frequency_modifier;
    int16_t pitch_lower_bound, pitch_range;
    int16_t volume_lower_bound, volume_range;
    int16_t subtitle_index;
    uint32_t samples_offset, samples_size; // the headers, and behind them all packets
    tag subtitle_list_tag;                 // 0 too means none
    int32_t subtitle_list;                 // run time
    uint32_t permutation_count, permutations_offset, permutations_size;
    uint32_t unused_48;

    // Run time.
    uint16_t play_count;        // channels that play it
    uint16_t used_permutations; // a bit each
    uint32_t last_choice_time;
    uint32_t unused_60;
};
static_assert(sizeof(sound_definition) == 64 && offsetof(sound_definition, samples_offset) == 20 &&
    offsetof(sound_definition, permutation_count) == 36 && offsetof(sound_definition, play_count) == 52);

struct sound_permutation { // stored
    uint16_t unused_0;
    uint16_t skip_fraction; // the chance that it is passed over
    uint16_t unused_4;
    char name[26];
};
static_assert(sizeof(sound_permutation) == 32);

constexpr uint32_t sampled_sound_is_compressed = 0x1; // others never play

struct sampled_sound_header { // stored
    uint32_t flags;
    uint16_t bits_per_sample, bytes_per_sample_less_one;
    uint16_t channels;
    uint16_t unused_10;
    uint32_t sample_rate;  // 16.16; all sounds are played at 22050
    uint32_t packet_count; // of both channels together
    uint32_t unused_20[3];
};
static_assert(sizeof(sampled_sound_header) == 32 && offsetof(sampled_sound_header, packet_count) == 16);

struct ambient_sound_definition { // stored
    uint32_t flags;
    int16_t inner_radius, outer_radius;                     // full volume; silence
    int16_t random_period_lower_bound, random_period_range; // ticks
    tag background_sound_tag, random_sound_tag;
    uint32_t unused_20[4];
    int16_t random_sound_radius;
    uint8_t unused_38[10];

    // Run time.
    int16_t background_sound, random_sound;
    uint8_t unused_52[8];
    uint16_t random_timer, random_period;
};
static_assert(sizeof(ambient_sound_definition) == 64 && offsetof(ambient_sound_definition, background_sound) == 48);

constexpr int32_t maximum_sound_list_entries = 30;

struct sound_list_definition { // stored
    uint16_t count;
    uint8_t unused_2[14];
    struct entry {
        tag sound_tag;
        int16_t unused_4;
        int16_t sound; // run time
    } entries[maximum_sound_list_entries];
};
static_assert(sizeof(sound_list_definition) == 256);

struct sampled_sound {
    std::vector<int16_t> samples; // empty: it never plays
    bool is_stereo;
};

struct loaded_sound {
    std::vector<sound_permutation> permutations;
    std::vector<sampled_sound> sampled; // one for each, from the first play on
};

extern definition_group_of<sound_definition, loaded_sound> sound_definitions;
extern definition_group_of<ambient_sound_definition> ambient_sound_definitions;
extern definition_group_of<sound_list_definition> sound_list_definitions;

extern const sound_definition default_sound_definition;
extern const ambient_sound_definition default_ambient_sound_definition;
extern const sound_list_definition default_sound_list_definition;
extern const registered_byte_swap_definition sound_permutation_byte_order, sampled_sound_header_byte_order;

// All three groups.
void initialize_sound_definitions();
void initialize_sound_definitions_for_new_map();
void dispose_sounds();

// The index, or NONE after a report.
int16_t load_sound_definition(tag subgroup);
int16_t load_ambient_sound_definition(tag subgroup);
int16_t load_sound_list(tag subgroup);

int16_t get_sound_list_sound(int16_t list, int16_t entry); // NONE when there is none

// The permutation's samples; null when it can't be played.
const sampled_sound *load_sound_samples(int16_t sound, int16_t permutation);

// A sound's tag as a whole.

struct stored_permutation {
    sound_permutation permutation;
    sampled_sound_header header;
    std::vector<uint8_t> packets;
};
stored_permutation compress_permutation(const char *name, std::span<const int16_t> samples, int32_t channels);

// Counts, offsets and sizes are filled in.
std::vector<uint8_t> encode_sound(const sound_definition &settings, std::span<const stored_permutation> permutations);
bool decode_sound(
    std::span<const uint8_t> data, sound_definition &it, std::vector<stored_permutation> &permutations); // false: damaged

} // namespace vask
