#include "simulation/effects/model_effects.h"

#include "simulation/combat/projectiles.h"
#include "simulation/map_actions/map_actions.h"
#include "simulation/map_actions/scheduler.h"
#include "simulation/world/model_definitions.h"
#include "simulation/world/models.h"

#include <algorithm>
#include <vector>

namespace vask {

data_array_of<model_effect> model_effects{"model_effects", 16};

namespace {

constexpr int16_t normal_scale = 512;

// A change on its way, from 0 to the whole duration.
int32_t get_value_between(int32_t from, int32_t to, const model_effect &it)
{
    return from + static_cast<int32_t>(int64_t{to - from} * it.elapsed_ticks / it.duration);
}

std::vector<geometry_surface> &get_surfaces_of(int16_t model_index)
{
    return geometry_definitions.get_run_time(model_definitions.get(models[model_index].definition)->geometry)->surfaces;
}

uint16_t get_material_opacity(int16_t model_index, int16_t material)
{
    for (const geometry_surface &surface : get_surfaces_of(model_index))
        if (surface.material == material)
            return static_cast<uint16_t>(65535 - surface.transparency);
    return 65535;
}

void set_material_opacity(int16_t model_index, int16_t material, int32_t opacity)
{
    if (material == NONE)
        return;
    for (geometry_surface &surface : get_surfaces_of(model_index))
        if (surface.material == material)
            surface.transparency = static_cast<uint16_t>(65535 - opacity);
}

void set_model_scale(int16_t model_index, int32_t scale)
{
    std::fill(std::begin(models[model_index].scale), std::end(models[model_index].scale), static_cast<int16_t>(scale));
    rebuild_model_transform(model_index);
}

void set_model_transparency(model &it, uint8_t flags, int32_t progress)
{
    if (flags & model_effect_fades_in)
        it.transparency = static_cast<uint16_t>(65535 - progress);
    if (flags & model_effect_fades_out)
        it.transparency = static_cast<uint16_t>(progress);
}

// It goes back the way it came, to another permutation.
void turn_effect_round(int16_t index, int32_t permutation)
{
    model_effect &it = model_effects[index];
    model &changed = models[it.model];
    changed.permutation = it.final_permutation;
    it.final_permutation = changed.target_permutation = static_cast<int16_t>(permutation);
    if (it.duration != NONE)
        it.elapsed_ticks = it.duration - it.elapsed_ticks;
}

void fill_effect(model_effect &it, int16_t model_index, int32_t map_action, const model_effect_parameters &parameters)
{
    model &changed = models[model_index];
    it.model = model_index;
    it.model_identifier = changed.identifier;
    it.map_action = map_action;
    it.flags = parameters.flags;
    it.duration = parameters.duration;
    it.yaw_step = parameters.yaw_step;
    it.pitch_step = parameters.pitch_step;
    if (parameters.starting_permutation != NONE)
        changed.permutation = static_cast<int16_t>(parameters.starting_permutation);
    it.final_permutation =
        parameters.final_permutation == NONE ? changed.permutation : static_cast<int16_t>(parameters.final_permutation);
    changed.target_permutation = it.final_permutation;
    it.material = parameters.material;
    it.starting_opacity = get_material_opacity(model_index, parameters.material);
    it.final_opacity = parameters.final_opacity;
    const bool scales = parameters.flags & model_effect_scales;
    it.starting_scale = scales ? parameters.starting_scale : normal_scale;
    it.final_scale = scales ? parameters.final_scale : normal_scale;
}

bool fire_projectile(const model_effect_parameters &parameters)
{
    new_projectile_request request;
    request.definition = load_optional_definition(projectile_definitions, parameters.projectile_tag);
    if (request.definition == NONE)
        return false;
    request.flags = projectile_detonation_pending;
    request.origin = parameters.projectile_origin;
    new_projectile(request);
    return true;
}

void finish_change(const model_effect &it)
{
    model &changed = models[it.model];
    set_model_transparency(changed, it.flags, 65535);
    changed.progress = 0;
    changed.permutation = changed.target_permutation = it.final_permutation;
    set_material_opacity(it.model, it.material, it.final_opacity);
    if (it.flags & model_effect_scales)
        set_model_scale(it.model, it.final_scale);
    if (it.flags & model_effect_deletes_model)
        delete_model(it.model);
}

void continue_change(const model_effect &it)
{
    model &changed = models[it.model];
    if (it.yaw_step || it.pitch_step)
        set_model_angles(
            it.model, static_cast<angle>(changed.facing + it.yaw_step), static_cast<angle>(changed.elevation + it.pitch_step));
    if (it.duration == NONE)
        return;
    const int32_t progress = get_value_between(0, 65535, it);
    changed.progress = static_cast<uint16_t>(progress);
    set_model_transparency(changed, it.flags, progress);
    set_material_opacity(it.model, it.material, get_value_between(it.starting_opacity, it.final_opacity, it));
    if (it.flags & model_effect_scales)
        set_model_scale(it.model, get_value_between(it.starting_scale, it.final_scale, it));
}

// Its model may be gone, by another effect or an animation's next frame. The script still waits for the end.
void advance_effect(int16_t index)
{
    ++model_effects[index].elapsed_ticks;
    const model_effect it = model_effects[index];
    const bool has_model = models.get(it.model, it.model_identifier);
    if (it.duration == NONE || it.elapsed_ticks < it.duration) {
        if (has_model)
            continue_change(it);
        else if (it.duration == NONE)
            delete_datum(model_effects, index);
        return;
    }
    delete_datum(model_effects, index);
    if (has_model)
        finish_change(it);
    if (it.map_action != NONE)
        map_action_succeeded(find_map_action(static_cast<int16_t>(it.map_action)));
}

} // namespace

void initialize_model_effects() { allocate_data_array(model_effects); }
void initialize_model_effects_for_new_map() { initialize_data_array(model_effects); }
void dispose_model_effects() { dispose_data_array(model_effects); }

bool new_model_effect(int16_t model_index, int32_t map_action, const model_effect_parameters &parameters)
{
    const int16_t running = parameters.flags & model_effect_retargets ? find_model_effect(model_index) : NONE;
    if (running != NONE) {
        if (parameters.final_permutation == NONE)
            return false;
        turn_effect_round(running, parameters.final_permutation);
        return true;
    }
    const int16_t action = map_action == NONE ? NONE : find_map_action(static_cast<int16_t>(map_action));
    const bool can_start = models.get(model_index) && (parameters.duration >= 0 || parameters.duration == NONE);
    const int16_t index = can_start ? new_datum(model_effects) : NONE;
    if (index == NONE) {
        map_action_failed(action);
        return false;
    }
    fill_effect(model_effects[index], model_index, map_action, parameters);
    if (parameters.flags & model_effect_fires_projectile && !fire_projectile(parameters))
        map_action_failed(action);
    return true;
}

int16_t find_model_effect(int16_t model_index)
{
    for (int16_t index = static_cast<int16_t>(model_effects.high_water_count - 1); index >= 0; --index)
        if (const model_effect *it = model_effects.get(index);
            it && it->model == model_index && models.get(model_index, it->model_identifier))
            return index;
    return NONE;
}

void update_model_effects()
{
    for (int16_t index = 0; index < model_effects.high_water_count; ++index)
        if (model_effects.get(index))
            advance_effect(index);
}

} // namespace vask
