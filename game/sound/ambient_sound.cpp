#include "sound/ambient_sound.h"

#include "render/effects/particles.h"
#include "simulation/match/game_data.h"
#include "simulation/presentation.h"
#include "simulation/world/mesh.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/sound_sources.h"
#include "sound/fire_sound.h"
#include "sound/sound_channels.h"
#include "sound/sound_definitions.h"
#include "sound/sound_manager.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>

namespace vask {

namespace {

struct ambient_entry {
    int16_t ambient_sound;
    int16_t background_sound;
    sound_parameters parameters;
};

// A loop keeps to the middle of its range: a new volume each tick would make it flutter.
int32_t get_loop_volume(const sound_definition &it) { return it.volume_lower_bound + it.volume_range / 2; }

struct ambient_entries {
    int32_t capacity, count = 0;
    ambient_entry all[maximum_ambient_contributions];

    ambient_entry *begin() { return all; }
    ambient_entry *end() { return all + count; }
    void remove(ambient_entry *entry) { count = static_cast<int32_t>(std::copy(entry + 1, end(), entry) - all); }
};

void add_ambient_contribution(void *context, const world_point3d *location, int16_t ambient_sound, int16_t volume)
{
    ambient_entries &entries = *static_cast<ambient_entries *>(context);
    const ambient_sound_definition *definition = ambient_sound_definitions.get_usable(ambient_sound);
    if (!definition)
        return;
    const sound_definition *background = sound_definitions.get_usable(definition->background_sound);
    ambient_entry *entry = background && background->flags & sound_can_occupy_multiple_channels
        ? entries.end()
        : std::ranges::find(entries, ambient_sound, &ambient_entry::ambient_sound);
    if (entry == entries.end()) {
        if (entries.count == entries.capacity)
            return;
        ++entries.count;
        *entry = {ambient_sound, definition->background_sound,
            {.base_volume = volume,
                .pitch = normal_pitch,
                .is_positioned = location != nullptr,
                .location = location ? *location : world_point3d{}}};
    }
    if (!background)
        return;
    sound_definition steady = *background;
    steady.volume_lower_bound = static_cast<int16_t>(get_loop_volume(steady));
    steady.volume_range = 0;
    const sound_parameters heard = compute_sound_parameters(steady, location, normal_pitch, false);
    for (const auto part : {&sound_parameters::volume, &sound_parameters::left_volume, &sound_parameters::right_volume})
        entry->parameters.*part = std::max(entry->parameters.*part, heard.*part * volume >> 8);
}

void add_map_ambient_sound(ambient_entries &entries)
{
    if (get_sound_listener_location() && get_mesh_header())
        add_ambient_contribution(&entries, nullptr, get_mesh_header()->ambient_sound, full_sound_volume);
}

void add_nearby_ambient_sounds(ambient_entries &entries, uint16_t count)
{
    const sound_listener *listener = get_sound_listener_location();
    if (!listener)
        return;
    const world_point3d here = listener->position;
    const auto add = [&](const world_point3d &location, int16_t ambient_sound, int32_t volume) {
        if (volume > 0 && count++ < maximum_ambient_contributions)
            add_ambient_contribution(&entries, &location, ambient_sound, static_cast<int16_t>(volume));
    };
    if (int16_t weather, density; get_particle_system_ambient_sound(&weather, &density)) {
        const int32_t lack = full_sound_volume - std::clamp<int32_t>(density, 0, full_sound_volume);
        add(here, weather, full_sound_volume - (lack * lack >> 8));
    }
    for (int16_t index = 0; index < sound_sources.high_water_count; ++index) {
        sound_source *source = sound_sources.get(index);
        const ambient_sound_definition *definition =
            source ? ambient_sound_definitions.get_usable(source->ambient_sound) : nullptr;
        if (!definition)
            continue;
        const int32_t volume = update_sound_source_volume(*source);
        const world_point3d &there = get_sound_source_location(*source);
        if (std::abs(int64_t{there.x} - here.x) <= ambient_hearing_range &&
            std::abs(int64_t{there.y} - here.y) <= ambient_hearing_range)
            add(there, source->ambient_sound, get_ambient_volume_at(*definition, distance2d(here, there), volume));
    }
}

void update_random_sound(int16_t ambient_sound, world_point3d location, int16_t ticks)
{
    ambient_sound_definition &it = *ambient_sound_definitions.get_for_change(ambient_sound);
    if (it.random_sound == NONE)
        return;
    it.random_timer = static_cast<uint16_t>(std::min(it.random_timer + ticks, 0xFFFF));
    if (it.random_timer <= it.random_period)
        return;
    if (it.random_period != 0) {
        const int32_t distance = local_random_below(it.random_sound_radius);
        translate_point2d(location, distance, local_random());
        keep_on_mesh(location);
        play_sound(it.random_sound, NONE, &location, normal_pitch);
    }
    it.random_timer = 0;
    it.random_period = static_cast<uint16_t>(it.random_period_lower_bound + local_random_below(it.random_period_range));
}

void keep_strongest_backgrounds(ambient_entries &entries, int32_t count)
{
    for (ambient_entry *entry = entries.end(); entry != entries.begin();) {
        sound_parameters &it = (--entry)->parameters;
        const sound_definition *background = sound_definitions.get_usable(entry->background_sound);
        const int32_t scale = background ? get_loop_volume(*background) : 0;
        for (int32_t *volume : {&it.volume, &it.left_volume, &it.right_volume})
            *volume = std::min(*volume * scale >> 8, full_sound_volume);
        if (it.volume > 0)
            it.loudness = background->loudness;
        else
            entries.remove(entry);
    }
    const auto strength = [](const ambient_entry &it) { return std::tuple(it.parameters.loudness, it.parameters.volume); };
    while (entries.count > count) {
        ambient_entry *weakest = entries.begin();
        for (ambient_entry &entry : entries)
            if (strength(entry) <= strength(*weakest))
                weakest = &entry;
        entries.remove(weakest);
    }
}

void feed_channel(int16_t channel)
{
    for (int16_t queued = get_sound_channel_state(channel); queued < channel_is_full; ++queued)
        if (!queue_sound_permutation(channel, choose_sound_permutation(get_channel_sound(channel))))
            return;
}

// A loop that is heard already keeps its channel.
void play_backgrounds(ambient_entries &entries, int16_t first_channel, int16_t channel_count)
{
    keep_strongest_backgrounds(entries, channel_count);
    bool is_claimed[number_of_ambient_channels] = {};
    for (int16_t i = 0; i < channel_count; ++i) {
        ambient_entry *entry =
            std::ranges::find(entries, get_channel_sound(first_channel + i), &ambient_entry::background_sound);
        if ((is_claimed[i] = entry != entries.end())) {
            apply_sound_parameters(first_channel + i, entry->parameters, false);
            entries.remove(entry);
        }
    }
    for (int16_t i = 0; i < channel_count; ++i) {
        const int16_t channel = first_channel + i;
        if (!is_claimed[i]) {
            stop_sound_channel(channel);
            if (entries.count == 0)
                continue;
            start_sound_channel(channel, entries.all[0].background_sound, entries.all[0].parameters);
            entries.remove(entries.begin());
        }
        feed_channel(channel);
    }
}

void update_global_ambient_sound(int16_t global_ambient_sound, bool wants_ambience, int16_t ticks)
{
    const bool is_in_game = get_state_under_dialogs() == game_state_playing;
    ambient_entries entries = {.capacity = 1};
    if (wants_ambience || !is_in_game) {
        add_ambient_contribution(&entries, nullptr, global_ambient_sound, full_sound_volume);
        add_map_ambient_sound(entries);
    }
    if (const sound_listener *listener = get_sound_listener_location(); listener && is_in_game) // it is all around
        for (const ambient_entry &entry : entries)
            update_random_sound(entry.ambient_sound, listener->position, ticks);
    if (is_in_game || (entries.count > 0 && entries.all[0].background_sound != NONE)) // else music or a story may play there
        play_backgrounds(entries, stereo_channel, 1);
}

void update_local_ambient_sounds(bool wants_ambience, int16_t ticks)
{
    ambient_entries entries = {.capacity = maximum_ambient_contributions};
    uint16_t count = 0;
    add_fire_ambient_sound(&entries, count, add_ambient_contribution);
    if (wants_ambience)
        add_nearby_ambient_sounds(entries, count);
    for (const ambient_entry &entry : entries)
        update_random_sound(entry.ambient_sound, entry.parameters.location, ticks);
    play_backgrounds(entries, first_ambient_channel, number_of_ambient_channels);
}

} // namespace

void update_ambient_sounds(int16_t global_ambient_sound, bool wants_ambience, int16_t ticks)
{
    update_global_ambient_sound(global_ambient_sound, wants_ambience, ticks);
    update_local_ambient_sounds(wants_ambience, ticks);
}

int32_t get_ambient_volume_at(const ambient_sound_definition &it, int32_t distance, int32_t volume)
{
    if (distance >= it.outer_radius)
        return 0;
    if (distance < it.inner_radius || it.outer_radius <= it.inner_radius)
        return volume;
    return volume * (it.outer_radius - distance) / (it.outer_radius - it.inner_radius);
}

} // namespace vask
