#include "sound/sound_manager.h"

#include "cseries/errors.h"
#include "cseries/exit_procedures.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "definitions/preferences.h"
#include "definitions/string_definitions.h"
#include "platform/clock.h"
#include "simulation/match/game_data.h"
#include "simulation/match/game_preferences.h"
#include "simulation/presentation.h"
#include "simulation/world/media_coverage.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"
#include "simulation/world/sound_sources.h"
#include "sound/ambient_sound.h"
#include "sound/cd_audio.h"
#include "sound/sound_channels.h"
#include "sound/sound_definitions.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int32_t volume_margin = 42; // by more than this a sound must be louder to push out its equal
constexpr int16_t map_end_fade_ticks = 30, caption_ticks = 15;

struct attenuation_curve {
    int32_t near_volume, near_distance, far_distance; // silent from there on
};
constexpr struct {
    attenuation_curve in_the_open, under_media;
} attenuation_curves[number_of_loudnesses] = {
    {{256, 4096, 12288}, {0, 0, 0}},
    {{256, 6144, 18432}, {128, 0, 7168}},
    {{256, 8192, 24576}, {192, 0, 10240}},
    {{256, 6144, 18432}, {128, 0, 7168}},
};

constexpr int16_t sound_preferences_codes[] = {_begin_bs_array, 4, _2byte, _end_bs_array};
preferences_of<sound_preferences> preferences{
    {.name = "sound", .version = 1, .codes = sound_preferences_codes, .set_defaults = [](sound_preferences &it) {
         it = {sound_has_ambience, 5, full_sound_volume, normal_pitch};
     }}};

struct sound_channel {
    int16_t sound = NONE;
    int16_t object = NONE;
    sound_parameters parameters{}; // before the preferences scale them
};

struct {
    bool is_available, is_active, is_suspended, is_3d;
    int16_t global_ambient_sound;
    int32_t fade; // 256: none
    uint32_t last_update;
    sound_channel channels[number_of_sound_channels];
} manager;

void load_sound_preferences()
{
    sound_preferences &it = *load_preferences(preferences);
    const auto limit = [](uint16_t &value, int16_t lowest, int16_t highest) {
        value = static_cast<uint16_t>(std::clamp(static_cast<int16_t>(value), lowest, highest));
    };
    limit(it.reserved, 1, 5);
    limit(it.volume, 0, full_sound_volume);
    limit(it.pitch_scale, 1, 100 * normal_pitch);
}

void dispose_sound()
{
    save_preferences(preferences); // closing the window ends no map
    dispose_sound_driver();
    manager.is_available = manager.is_active = false;
}

// Where and how loud.

int32_t attenuate(const attenuation_curve &curve, int32_t distance)
{
    if (distance >= curve.far_distance)
        return 0;
    if (distance <= curve.near_distance)
        return curve.near_volume;
    return (curve.far_distance - distance) * curve.near_volume / (curve.far_distance - curve.near_distance);
}

bool is_under_media(const world_point3d &location)
{
    return point_is_on_mesh(location.x, location.y) && point_in_media_coverage(location.x >> 6, location.y >> 6) &&
        location.z < get_mesh_height(location, surface_media);
}

// The angle is that of the way from the sound to the listener, against the listener's facing.
void compute_stereo_balance(int32_t way, sound_parameters &it)
{
    const int32_t from_right = angle_difference(way + 3 * quarter_circle, 0), range = it.volume - it.volume / 4;
    const int32_t far_volume = it.volume - std::abs(from_right - quarter_circle) * range / quarter_circle;
    (from_right <= quarter_circle ? it.left_volume : it.right_volume) = far_volume;
}

void compute_positioned_parameters(
    sound_parameters &it, const sound_definition &definition, const world_point3d &location, bool attenuates)
{
    const sound_listener *listener = get_sound_listener_location();
    if (!listener)
        return;
    it.is_positioned = true;
    it.location = location;
    if (attenuates) {
        const auto &curves = attenuation_curves[definition.loudness];
        const int32_t distance = distance2d(location, listener->position);
        int32_t share = attenuate(curves.in_the_open, distance);
        if (share > 0 && !(definition.flags & sound_cannot_be_obstructed_by_media) && is_under_media(location))
            share = attenuate(curves.under_media, distance);
        it.volume = share * it.base_volume >> 8;
    }
    it.left_volume = it.right_volume = it.volume;
    if (it.volume > 0 && !manager.is_3d && (location.x != listener->position.x || location.y != listener->position.y))
        compute_stereo_balance(get_direction(location, listener->position) - listener->facing, it);
}

// Channels.

bool channel_is_heard(int16_t channel)
{
    return manager.channels[channel].sound != NONE && get_sound_channel_state(channel) != channel_is_idle;
}

int16_t choose_sound_channel(int16_t sound, const sound_definition &definition, const sound_parameters &wanted)
{
    int16_t first_free = NONE, first_weaker = NONE, first_weaker_same = NONE;
    bool is_playing = false;
    const bool can_restart = !(definition.flags & sound_cannot_be_restarted);
    for (int16_t channel = number_of_ordinary_channels - 1; channel >= 0; --channel) {
        if (!channel_is_heard(channel)) {
            first_free = channel;
            continue;
        }
        const sound_parameters &playing = manager.channels[channel].parameters;
        const bool is_same = manager.channels[channel].sound == sound;
        const bool is_weaker = wanted.loudness > playing.loudness ||
            (wanted.loudness == playing.loudness && wanted.volume > playing.volume + volume_margin);
        is_playing |= is_same;
        if (is_weaker && (can_restart || !is_same)) {
            first_weaker = channel;
            if (is_same)
                first_weaker_same = channel;
        }
    }
    if (is_playing && !(definition.flags & sound_can_occupy_multiple_channels))
        return first_weaker_same;
    return first_free != NONE ? first_free : first_weaker;
}

void show_subtitle(const sound_definition &definition, int16_t permutation)
{
    if (permutation == NONE || definition.subtitle_list == NONE || definition.subtitle_index < 0 ||
        (get_sound_volume() > 0 && !game_preference_is_set(preference_sound_option)))
        return;
    const int32_t line = definition.subtitle_index + (definition.flags & sound_has_one_subtitle ? 0 : permutation);
    add_screen_message_text(false, NONE, get_string_from_list(static_cast<int16_t>(definition.subtitle_list), line));
}

void follow_listener_and_object(int16_t channel)
{
    const sound_channel &it = manager.channels[channel];
    if (it.sound == NONE || !it.parameters.is_positioned)
        return;
    const object *source = objects.get(it.object);
    sound_parameters moved = it.parameters;
    compute_positioned_parameters(
        moved, *sound_definitions.get(it.sound), source ? source->location : it.parameters.location, true);
    if (moved.volume > 0)
        apply_sound_parameters(channel, moved, false);
    else
        stop_sound_channel(channel);
}

void show_volume(int32_t volume)
{
    const int16_t texts = load_string_list("insv"_tag);
    const std::string subtitle = fill_text(get_string_from_list(texts, volume ? 2 : 1), {volume * 100 / full_sound_volume});
    show_caption(get_string_from_list(texts, 0), subtitle.c_str(), caption_ticks);
}

} // namespace

void initialize_sound()
{
    initialize_sound_definitions();
    initialize_sound_sources();
    manager = {.is_available = initialize_sound_driver(), .is_3d = true};
    if (manager.is_available)
        register_atexit_function(__FILE__, __LINE__, dispose_sound);
}

void initialize_sound_for_new_map()
{
    initialize_sound_definitions_for_new_map();
    initialize_sound_sources_for_new_map();
    if (!manager.is_available)
        return;
    load_sound_preferences();
    manager = {.is_available = true, .is_active = true, .global_ambient_sound = NONE, .fade = full_sound_volume};
    set_3d_sound(preferences.get()->flags & sound_is_3d);
}

void prepare_sound_driver_for_new_map()
{
    if (manager.is_active)
        set_reverb_environment();
}

void dispose_sound_for_map()
{
    if (manager.is_active) {
        fade_out_sounds(map_end_fade_ticks);
        close_sound_channels();
        manager.is_active = false;
    }
    save_preferences(preferences);
    dispose_preferences(preferences);
    dispose_sounds();
    dispose_sound_sources();
}

void update_sound(int16_t ticks)
{
    if (!manager.is_active || manager.last_update == game_data->real_time_ticks)
        return;
    manager.last_update = game_data->real_time_ticks;
    for (int16_t channel = 0; channel < number_of_sound_channels; ++channel)
        if (!channel_is_heard(channel))
            stop_sound_channel(channel);
    if (const sound_listener *listener = get_sound_listener_location(); listener && manager.is_3d) {
        update_sound_listener(*listener);
        for (int16_t channel = 0; channel < number_of_ordinary_channels; ++channel)
            follow_listener_and_object(channel);
    }
    update_ambient_sounds(manager.global_ambient_sound, preferences.get()->flags & sound_has_ambience, ticks);
}

bool sound_is_available() { return manager.is_available; }

void play_sound(int16_t sound, int16_t object, const world_point3d *location, int32_t pitch)
{
    const sound_definition *definition = manager.is_active ? sound_definitions.get_usable(sound) : nullptr;
    if (!definition)
        return;
    if (sound_is_suspended())
        return show_subtitle(*definition, choose_sound_permutation(sound));
    const sound_parameters parameters = compute_sound_parameters(*definition, location, pitch, true);
    if (parameters.volume <= 0)
        return;
    const int16_t permutation = choose_sound_permutation(sound);
    show_subtitle(*definition, permutation);
    const int16_t channel = permutation == NONE ? NONE : choose_sound_channel(sound, *definition, parameters);
    if (channel == NONE)
        return;
    start_sound_channel(channel, sound, parameters);
    manager.channels[channel].object = location ? object : NONE;
    if (!queue_sound_permutation(channel, permutation))
        stop_sound_channel(channel);
}

void play_exclusive_sound(int16_t sound)
{
    const sound_definition *definition = sound_is_suspended() ? nullptr : sound_definitions.get_usable(sound);
    if (!definition)
        return;
    const sound_parameters parameters = compute_sound_parameters(*definition, nullptr, normal_pitch, false);
    if (parameters.volume <= 0)
        return;
    if (get_channel_sound(stereo_channel) == sound) // it follows itself
        apply_sound_parameters(stereo_channel, parameters, true);
    else
        start_sound_channel(stereo_channel, sound, parameters);
    queue_sound_permutation(stereo_channel, choose_sound_permutation(sound));
}

void set_global_ambient_sound(int16_t ambient_sound) { manager.global_ambient_sound = ambient_sound; }

void stop_sounds_of_source(int16_t object)
{
    for (int16_t channel = 0; manager.is_active && channel < number_of_ordinary_channels; ++channel) {
        sound_channel &it = manager.channels[channel];
        if (it.sound == NONE || it.object != object)
            continue;
        it.object = NONE;
        if (sound_definitions.get(it.sound)->flags & sound_stops_with_its_source)
            stop_sound_channel(channel);
    }
}

bool sound_is_playing(int16_t sound)
{
    for (int16_t channel = 0; manager.is_active && channel < number_of_sound_channels; ++channel)
        if ((sound == NONE || manager.channels[channel].sound == sound) && channel_is_heard(channel))
            return true;
    return false;
}

// No input samples are made meanwhile, so this goes by the machine's clock.
void fade_out_sounds(int16_t ticks)
{
    if (!sound_is_playing(NONE))
        return;
    const uint32_t start = machine_tick_count(), length = std::max<int32_t>(ticks, 0) * 1000 / ticks_per_second;
    for (uint32_t elapsed = 0; elapsed < length && get_sound_volume() > 0 && sound_is_playing(NONE);
         elapsed = machine_tick_count() - start) {
        const auto rest = static_cast<int32_t>((length - elapsed) * full_sound_volume / length);
        manager.fade = rest * rest >> 8; // the gain goes by the root of the volume
        reapply_sound_parameters();
        update_cd_audio(1);
        platform::sleep_milliseconds(1000 / ticks_per_second);
    }
    for (int16_t channel = 0; channel < number_of_sound_channels; ++channel)
        stop_sound_channel(channel);
    manager.fade = full_sound_volume;
}

void set_sound_suspended(bool is_suspended) { manager.is_suspended = is_suspended; }

bool sound_is_suspended() { return !manager.is_active || manager.is_suspended || get_sound_volume() == 0; }

void adjust_sound_volume(int16_t mode)
{
    constexpr int32_t changes[] = {32, -32, -full_sound_volume, full_sound_volume};
    if (!manager.is_active)
        return;
    const bool is_known = mode >= 0 && mode < std::ssize(changes);
    if (!is_known)
        log_message(__FILE__, __LINE__, "%d is no way to change the volume", mode);
    const int32_t volume = std::clamp(get_sound_volume() + (is_known ? changes[mode] : 0), 0, full_sound_volume);
    if (get_state_under_dialogs() == game_state_playing)
        show_volume(volume);
    preferences.get()->volume = static_cast<uint16_t>(volume);
    manager.is_suspended = false;
    reapply_sound_parameters();
}

int32_t get_sound_volume() { return preferences.get() ? preferences.get()->volume : full_sound_volume; }

sound_preferences *get_sound_preferences() { return preferences.get(); }

void reapply_sound_parameters()
{
    for (int16_t channel = 0; manager.is_active && channel < number_of_sound_channels; ++channel)
        if (const sound_channel &it = manager.channels[channel]; it.sound != NONE)
            apply_sound_parameters(channel, it.parameters, false);
}

void set_3d_sound(bool is_on)
{
    manager.is_3d = is_on;
    open_sound_channels(is_on);
}

bool get_3d_sound() { return manager.is_available && manager.is_3d; }

// What ambient sound shares.

sound_parameters compute_sound_parameters(
    const sound_definition &definition, const world_point3d *location, int32_t pitch, bool attenuates)
{
    sound_parameters it = {.loudness = definition.loudness};
    it.pitch = (definition.pitch_lower_bound + local_random_below(definition.pitch_range)) * pitch >> 8;
    it.base_volume =
        std::clamp(definition.volume_lower_bound + local_random_below(definition.volume_range), 0, full_sound_volume);
    it.volume = it.left_volume = it.right_volume = it.base_volume;
    if (location)
        compute_positioned_parameters(it, definition, *location, attenuates);
    return it;
}

// Each has its turn before any comes again.
int16_t choose_sound_permutation(int16_t sound)
{
    sound_definition &it = *sound_definitions.get_for_change(sound);
    it.last_choice_time = game_data->real_time_ticks;
    if (local_random() > it.play_fraction || it.permutation_count == 0)
        return NONE;
    const std::vector<sound_permutation> &permutations = sound_definitions.get_run_time(sound)->permutations;
    const uint32_t count = it.permutation_count, all = (1u << count) - 1;
    if (it.used_permutations == all)
        it.used_permutations = 0;
    uint32_t choice = local_random() % count;
    for (; it.used_permutations != all; choice = (choice + count - 1) % count) {
        if (it.used_permutations >> choice & 1)
            continue;
        it.used_permutations |= 1 << choice;
        if (permutations[choice].skip_fraction <= local_random())
            break;
    }
    return static_cast<int16_t>(choice);
}

int16_t get_channel_sound(int16_t channel) { return manager.channels[channel].sound; }

void start_sound_channel(int16_t channel, int16_t sound, const sound_parameters &parameters)
{
    stop_sound_channel(channel);
    manager.channels[channel].sound = sound;
    ++sound_definitions.get_for_change(sound)->play_count;
    apply_sound_parameters(channel, parameters, true);
}

bool queue_sound_permutation(int16_t channel, int16_t permutation)
{
    const sampled_sound *samples = load_sound_samples(get_channel_sound(channel), permutation);
    if (samples)
        queue_sound_channel_samples(channel, *samples);
    return samples;
}

void apply_sound_parameters(int16_t channel, const sound_parameters &parameters, bool force)
{
    sound_parameters scaled = manager.channels[channel].parameters = parameters;
    const int32_t scale = get_sound_volume() * manager.fade >> 8;
    scaled.volume = scaled.volume * scale >> 8; // left and right count only against each other
    scaled.pitch = static_cast<int32_t>(int64_t{scaled.pitch} * preferences.get()->pitch_scale >> 8);
    set_sound_channel_parameters(channel, scaled, force);
}

void stop_sound_channel(int16_t channel)
{
    sound_channel &it = manager.channels[channel];
    if (it.sound == NONE)
        return;
    stop_sound_channel_buffer(channel);
    --sound_definitions.get_for_change(it.sound)->play_count;
    it = {};
}

} // namespace vask
