// Actions that change the world other than through its units: ground, models, things, weather, sounds.
//
// Sounds and local projectile groups belong to this machine alone: no result here depends on them.

#include "cseries/bit_vectors.h"
#include "simulation/combat/projectiles.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/effects/model_effects.h"
#include "simulation/effects/particle_systems.h"
#include "simulation/map_actions/procedure_units.h"
#include "simulation/presentation.h"
#include "simulation/units/monster_visibility.h"
#include "simulation/units/movement.h"
#include "simulation/world/markers.h"
#include "simulation/world/model_animations.h"
#include "simulation/world/models.h"
#include "simulation/world/sound_sources.h"

namespace vask {

namespace {

// Model animations.

// The sound that goes with it; NONE.
int16_t start_animation(int16_t index, bool is_forward, bool rewinds)
{
    model_animation &it = model_animations[index];
    const model_animation_definition &definition = *model_animation_definitions.get(it.definition);
    const auto first = static_cast<int16_t>(is_forward ? 0 : definition.frame_count - 1);
    set_flags(it.flags, model_animation_is_forward, is_forward);
    start_model_animation(index);
    if (rewinds)
        set_model_animation_frame(index, first);
    return it.frame != first ? int16_t{NONE} : is_forward ? definition.first_frame_sound : definition.last_frame_sound;
}

void command_animation(int16_t action, int16_t index)
{
    if (has_flag(action, "back"_tag))
        model_animations[index].flags |= model_animation_is_back_and_forth;
    if (has_flag(action, "cycl"_tag))
        model_animations[index].flags |= model_animation_is_loop;
    int16_t sound = NONE;
    for (const bool is_forward : {true, false})
        if (has_flag(action, is_forward ? "stfo"_tag : "stba"_tag))
            if (const int16_t its_sound = start_animation(index, is_forward, has_flag(action, "rese"_tag)); its_sound != NONE)
                sound = its_sound;
    if (has_flag(action, "adva"_tag))
        advance_model_animation_frame(index);
    if (has_flag(action, "stop"_tag))
        model_animations[index].is_running = false;
    if (sound != NONE)
        play_model_animation_sound(index, sound);
}

// Model effects.

int16_t read_model(int16_t action)
{
    if (const std::optional<uint16_t> identifier = read_identifier(action, "anim"_tag, parameter_model_animation))
        if (const model_animation *animation = model_animations.get(find_model_animation(*identifier)))
            return animation->model;
    const std::optional<uint16_t> identifier = read_identifier(action, "mode"_tag, parameter_model);
    return identifier ? find_model(*identifier) : int16_t{NONE};
}

void read_change_of_look(int16_t action, model_effect_parameters &effect)
{
    effect.final_permutation = read_integer(action, "newp"_tag).value_or(NONE);
    if (effect.final_permutation != NONE)
        trace_map_action(action, "changing permutation to %d", effect.final_permutation);
    effect.starting_permutation = read_integer(action, "perm"_tag).value_or(NONE);
    if (effect.starting_permutation != NONE)
        trace_map_action(action, "setting permutation to %d", effect.starting_permutation);
    const std::optional<int32_t> material = read_integer(action, "mate"_tag);
    if (const std::optional<fixed> transparency = read_fixed(action, "mafi"_tag); material && transparency) {
        effect.material = static_cast<int16_t>(*material);
        effect.final_opacity = static_cast<uint16_t>(UINT16_MAX - std::clamp(*transparency, 0, UINT16_MAX));
        trace_map_action(
            action, "material index: %d fading to transparency of %2.4f", *material, *transparency / double{fixed_one});
    }
}

void read_change_of_scale(int16_t action, model_effect_parameters &effect)
{
    const auto to_scale = [](fixed value) { return static_cast<int16_t>(std::clamp(value / (fixed_one / 512), 0, INT16_MAX)); };
    const std::optional<fixed> first = read_fixed(action, "insc"_tag, 0), last = read_fixed(action, "insc"_tag, 1);
    if (last) {
        effect.flags |= model_effect_scales;
        effect.starting_scale = to_scale(*first);
        effect.final_scale = to_scale(*last);
    } else if (first) {
        trace_map_action_error(action, "got an initial scale but no final scale!");
    }
}

void read_shot(int16_t action, model_effect_parameters &effect)
{
    const std::optional<tag> projectile = read_field_name(action, "proj"_tag);
    if (!projectile)
        return;
    if (!get_map_action_parameter_point3d(action, "orig"_tag, effect.projectile_origin))
        return trace_map_action_error(action, "got a projectile to create scale but no origin!");
    keep_on_mesh(effect.projectile_origin);
    effect.projectile_origin.z = std::clamp(effect.projectile_origin.z, INT16_MIN, INT16_MAX);
    effect.flags |= model_effect_fires_projectile;
    effect.projectile_tag = *projectile;
}

// Sounds.

// Of those whom this machine's player sees; NONE.
int16_t find_unit_nearest_to_listener(monster_list units)
{
    units.keep_if([](int16_t unit) {
        const world_point2d place = get_position(monsters[unit]);
        return get_cell_visibility(place.x >> world_one_bits, place.y >> world_one_bits) != 0;
    });
    const sound_listener *listener = get_sound_listener_location();
    const auto get_distance = [&](int16_t unit) {
        return listener ? distance3d(get_body(monsters[unit]).location, listener->position) : 0;
    };
    return units.is_empty() ? int16_t{NONE} : *std::ranges::min_element(units, {}, get_distance);
}

int16_t read_definition(int16_t action, tag name, int16_t type) // NONE
{
    int32_t index = NONE;
    get_map_action_parameter_long(action, name, type, index);
    return static_cast<int16_t>(index >= 0 && index <= INT16_MAX ? index : NONE);
}

} // namespace

uint32_t run_cell_change(int16_t action)
{
    value_list<world_point2d, 64> points;
    points.count =
        get_map_action_parameter_values(action, "pnts"_tag, parameter_point2d, points.values, std::size(points.values));
    if (points.is_empty())
        return give_up(action, "No cells found for operation!");
    const std::optional<bool> kills = read_flag_value(action, "kill"_tag);
    if (kills)
        trace_map_action(action, *kills ? "Killing cells" : "Unkilling cells");
    const int32_t terrain = read_integer(action, "teco"_tag).value_or(NONE);
    const bool sets_terrain = terrain >= 0 && terrain < number_of_terrain_types;
    if (sets_terrain)
        trace_map_action(action, "Setting terrain cost to %d", terrain);

    for (const world_point2d &point : points) {
        const int32_t x = point.x >> world_one_bits, y = point.y >> world_one_bits;
        if (!cell_is_on_mesh(x, y)) {
            trace_map_action_error(action, "Cell out of bounds: %d not in [0, %d] or %d not in [0, %d]!", x,
                loaded_mesh.columns - 1, y, loaded_mesh.rows - 1);
            continue;
        }
        if (sets_terrain)
            set_cell_terrain_type(*get_mesh_cell(x, y), terrain);
        if (kills) {
            set_flags(get_mesh_cell(x, y)->flags, cell_is_under_model, *kills);
            refresh_mesh_lod_open_cells(x, y, x, y);
        }
        invalidate_monsters_near_cell(static_cast<int16_t>(x), static_cast<int16_t>(y));
    }
    return result_succeeded;
}

uint32_t run_model_animation(int16_t action)
{
    constexpr int16_t maximum_animations = 32;
    const identifier_list identifiers = read_identifiers(action, "subj"_tag, parameter_model_animation, maximum_animations);
    value_list<int16_t, maximum_animations> animations;
    animations.count = find_model_animations(identifiers.values, animations.values, identifiers.count);
    if (animations.is_empty())
        return give_up(action, "no model animations found");
    bool all_pass = true;
    for (int16_t index : animations) {
        if (number_passes_tests(action, "frame", model_animations[index].frame, " "))
            command_animation(action, index);
        else
            all_pass = false;
    }
    return succeeds_if(all_pass);
}

uint32_t run_model_effect(int16_t action)
{
    constexpr std::pair<tag, model_effect_flags> switches[] = {{"fain"_tag, model_effect_fades_in},
        {"faou"_tag, model_effect_fades_out}, {"dele"_tag, model_effect_deletes_model}, {"peon"_tag, model_effect_retargets}};
    const int16_t model = read_model(action);
    if (!models.get(model))
        return give_up(action, "no model found");
    const std::optional<int32_t> duration = read_seconds_as_ticks(action, "dura"_tag);
    model_effect_parameters effect{.duration = static_cast<int16_t>(duration ? std::clamp(*duration, 0, INT16_MAX) : NONE),
        .yaw_step = static_cast<int16_t>(read_angle(action, "dyaw"_tag).value_or(0)),
        .pitch_step = static_cast<int16_t>(read_angle(action, "dpit"_tag).value_or(0))};
    for (const auto &[name, flag] : switches)
        set_flags(effect.flags, flag, has_flag(action, name));
    read_change_of_look(action, effect);
    read_change_of_scale(action, effect);
    read_shot(action, effect);
    if (!new_model_effect(model, map_actions[action].identifier, effect))
        trace_map_action_error(action, "unable to create the model effect");
    return 0;
}

uint32_t run_object_reveal(int16_t action)
{
    const std::optional<tag> type = read_field_name(action, "type"_tag);
    if (!type)
        return give_up(action, "no projectile type found!");
    const monster_list carriers = find_all_units([](const monster &it) { return it.carried_object != NONE; });
    const auto is_carried = [&](int16_t index) {
        return std::any_of(
            carriers.begin(), carriers.end(), [=](int16_t unit) { return monsters[unit].carried_object == index; });
    };
    value_list<object *, 16> found;
    for (int16_t index = 0; index < objects.high_water_count; ++index)
        if (object *it = objects.get(index); it && is_resting_projectile(*it, *type) && !is_carried(index))
            found.add(it);
    trace_map_action(action, "found %d objects of type %s", found.count, tag_to_string(*type));
    if (found.is_empty())
        return 0;
    if (has_flag(action, "real"_tag)) {
        trace_map_action(action, "revealing %d objects", found.count);
        for (object *it : found)
            if (!(it->keep_hidden & 1))
                it->flags &= ~object_is_hidden;
        return result_succeeded;
    }
    if (!has_flag(action, "rera"_tag))
        return 0;
    const int32_t chosen = draw_scaled(found.count);
    trace_map_action(action, "revealing object %d", chosen);
    for (int32_t i = 0; i < found.count; ++i)
        if (i != chosen)
            found[i]->flags |= object_is_hidden;
        else if (!(found[i]->flags & object_advanced_frame))
            found[i]->flags &= ~object_is_hidden;
    return result_succeeded;
}

uint32_t run_weather(int16_t action)
{
    const bool switches = has_flag(action, "swit"_tag);
    if (switches) {
        trace_map_action(action, "Switching particle system state");
        switch_particle_system_state();
    }
    const std::optional<fixed> multiplier = read_fixed(action, "mult"_tag);
    if (multiplier) {
        trace_map_action(action, "changing target particle number multiplier");
        set_particle_number_multiplier(static_cast<uint16_t>(*multiplier >> 8));
    }
    return switches || multiplier ? uint32_t{result_succeeded} : give_up(action, "nothing to change");
}

// It starts at a sound source, which is there on machines without sound too.
uint32_t run_lightning(int16_t action)
{
    monster_list victims = read_units(action);
    if (victims.is_empty())
        return give_up(action, "no subjects found!");
    const std::optional<uint16_t> source = read_identifier(action, "soun"_tag, parameter_sound_source);
    if (!source)
        return give_up(action, "no central sound source identifier found!");
    const std::optional<world_distance> radius = read_distance(action, "radi"_tag);
    if (!radius)
        return give_up(action, "no radius parameter found!");
    new_projectile_request request{
        .definition = read_definition(action, "proj"_tag, parameter_projectile), .flags = projectile_detonation_pending};
    if (!get_projectile_definition(request.definition))
        return give_up(action, "no lightning tag found!");

    get_sound_source_location(*source, request.origin);
    keep_on_mesh(request.origin);
    const world_point2d origin = without_height(request.origin);
    victims.keep_if([&](int16_t unit) { return is_within(get_position(monsters[unit]), origin, *radius); });
    request.target_monster = find_nearest_unit(victims, origin);
    new_projectile(request);
    return 0;
}

uint32_t run_local_projectile_groups(int16_t action)
{
    constexpr int16_t maximum_groups = 96;
    const identifier_list identifiers = read_identifiers(action, "grou"_tag, parameter_local_projectile_group, maximum_groups);
    if (has_parameter(action, "__on"_tag))
        for (uint16_t identifier : identifiers) {
            marker_data *marker = find_marker(marker_local_projectile_group, identifier);
            if (marker && !local_projectile_groups.get(marker->instance, marker->instance_identifier)) {
                marker->flags &= ~marker_starts_no_group;
                new_local_projectile_group_at_marker(marker);
            }
        }
    value_list<int16_t, maximum_groups> groups;
    groups.count = find_local_projectile_groups(identifiers.values, groups.values, identifiers.count);
    if (const std::optional<fixed> opacity = read_fixed(action, "opac"_tag))
        for (int16_t group : groups)
            set_local_projectile_group_opacity(group, static_cast<uint16_t>(std::clamp(*opacity, 0, UINT16_MAX)));
    if (has_parameter(action, "_off"_tag))
        std::ranges::for_each(groups, stop_local_projectile_group);
    return result_succeeded;
}

uint32_t run_sound(int16_t action)
{
    constexpr int32_t normal_pitch = 256;
    const int16_t sound = read_definition(action, "soun"_tag, parameter_sound);
    // Reading is part of the script's effort: a machine that can't use the sound does it all the same.
    const bool has_speakers = count_values(action, "subj"_tag, parameter_monster);
    const monster_list speakers = has_flag(action, "over"_tag) ? read_units(action) : read_units_left_to_script(action);
    if (sound == NONE)
        return result_succeeded;
    if (!has_speakers)
        play_sound(sound, NONE, nullptr, normal_pitch);
    else if (const int16_t speaker = find_unit_nearest_to_listener(speakers); speaker != NONE)
        play_object_sound(monsters[speaker].object, sound);
    return result_succeeded;
}

uint32_t run_ambient_sound_fade(int16_t action)
{
    constexpr int16_t maximum_sources = 20;
    const identifier_list sources = read_identifiers(action, "subj"_tag, parameter_sound_source, maximum_sources);
    if (sources.is_empty())
        return give_up(action, "missing sound source identifier list");
    const std::optional<fixed> volume = read_fixed(action, "volu"_tag);
    const std::optional<int32_t> ticks = read_seconds_as_ticks(action, "dura"_tag);
    if (!volume || !ticks)
        return give_up(action, volume ? "missing fade duration" : "missing volume");
    for (uint16_t source : sources) {
        trace_map_action(
            action, "setting ambient sound identifier %d volume to 0x%x over %d ticks", source, *volume >> 8, *ticks);
        fade_sound_source_volume(source, static_cast<int16_t>(std::clamp(*volume >> 8, 0, INT16_MAX)),
            static_cast<int16_t>(std::clamp(*ticks, 0, INT16_MAX)));
    }
    return 0;
}

} // namespace vask
