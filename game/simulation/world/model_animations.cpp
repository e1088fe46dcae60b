#include "simulation/world/model_animations.h"

#include "cseries/errors.h"
#include "simulation/presentation.h"
#include "simulation/world/marker_instances.h"
#include "simulation/world/markers.h"
#include "simulation/world/mesh.h"
#include "simulation/world/model_definitions.h"
#include "simulation/world/models.h"
#include "tag_files/tag_files.h"

#include <algorithm>

namespace vask {

data_array_of<model_animation> model_animations{"model animation", maximum_model_animations};

namespace {

// clang-format off
const int16_t model_animation_codes[] = {
    _begin_bs_array, 1, _4byte, _2byte, _2byte,
    _begin_bs_array, 31, _4byte, _4byte, 2, _2byte, 4, _end_bs_array,
    444, _2byte, _2byte, _2byte, 2, _2byte, _2byte, _4byte, _4byte, 4, 40, _4byte, _4byte, _4byte, _end_bs_array,
};
// clang-format on

void list_model_animation_dependencies(const model_animation_definition &definition, dependency_report report)
{
    for (int16_t frame = 0; frame < std::min(definition.frame_count, maximum_model_animation_frames); ++frame)
        report("mode"_tag, definition.frames[frame].model_tag, &definition.frames[frame].model);
}

bool shadows_are_valid(const model_animation_definition &definition)
{
    const int64_t size = int64_t{definition.frame_count} * definition.shadow_height * definition.shadow_row_length;
    return definition.shadow_width >= 0 && definition.shadow_height >= 0 &&
        definition.shadow_row_length >= definition.shadow_width && definition.shadows_size == size;
}

bool postprocess_model_animation_definition(int16_t index, model_animation_definition &definition)
{
    definition.first_frame_sound = definition.last_frame_sound = NONE;
    for (model_animation_frame &frame : definition.frames)
        frame.model = NONE;

    const char *name = get_definition_tag_name(model_animation_definitions, index);
    if (definition.frame_count < 1 || definition.frame_count > maximum_model_animation_frames)
        return report_error(
            error_data_corrupted, __FILE__, __LINE__, "model animation %s has #%d frames.", name, definition.frame_count);
    if (definition.shadows_size != 0) {
        if (!shadows_are_valid(definition))
            return report_error(error_data_corrupted, __FILE__, __LINE__, "model animation %s is damaged: shadow maps.", name);
        if (!read_tag_data(get_definition_tag(model_animation_definitions, index), definition.shadows_offset,
                definition.shadows_size, model_animation_definitions.get_run_time(index)->texels))
            return report_error(
                error_file_read, __FILE__, __LINE__, "couldn't read shadow maps from model animation %s.", name);
    }

    bool all_loaded = true;
    for (int16_t frame = 0; frame < definition.frame_count; ++frame) {
        definition.frames[frame].model = load_model_definition(definition.frames[frame].model_tag);
        all_loaded &= definition.frames[frame].model != NONE;
    }
    all_loaded &= resolve_reference(definition.first_frame_sound_tag, load_sound_definition, definition.first_frame_sound);
    all_loaded &= resolve_reference(definition.last_frame_sound_tag, load_sound_definition, definition.last_frame_sound);
    return all_loaded;
}

} // namespace

definition_group_of<model_animation_definition, model_animation_shadows> model_animation_definitions{{
    .name = "model animation",
    .group_tag = "anim"_tag,
    .version = 1,
    .maximum = 8,
    .codes = model_animation_codes,
    .get_default = get_default_model_animation_definition,
    .list_dependencies = list_model_animation_dependencies,
    .postprocess = postprocess_model_animation_definition,
}};

void initialize_model_animations()
{
    allocate_data_array(model_animations);
    allocate_definition_group(model_animation_definitions);
}

void initialize_model_animations_for_new_map()
{
    initialize_data_array(model_animations);
    initialize_definition_group(model_animation_definitions);
}

// The models and the mesh may be gone by now.
void dispose_model_animations()
{
    dispose_data_array(model_animations);
    dispose_definition_group(model_animation_definitions);
}

int16_t load_model_animation_definition(tag subgroup) { return load_usable_definition(model_animation_definitions, subgroup); }

int16_t new_model_animation(const model_animation_placement &placement)
{
    if (!model_animation_definitions.is_usable(placement.definition))
        return NONE;
    const int16_t index = new_datum(model_animations);
    if (index == NONE)
        return NONE;
    model_animation &it = model_animations[index];
    const model_animation_definition &definition = *model_animation_definitions.get(placement.definition);
    it.flags = model_animation_is_forward;
    if (definition.flags & model_animation_loops)
        it.flags |= model_animation_is_loop;
    if (definition.flags & model_animation_goes_back_and_forth)
        it.flags |= model_animation_is_back_and_forth;
    it.definition = placement.definition;
    it.is_running = (definition.flags & model_animation_starts_running) != 0;
    it.location = placement.location;
    it.elevation = placement.elevation;
    it.frame = it.model = NONE;
    save_shadows_under_model_animation(index);

    if (definition.flags & model_animation_starts_at_random_frame) {
        set_model_animation_frame(index, static_cast<int16_t>(game_random_below(definition.frame_count - 1)));
    } else {
        set_model_animation_frame(index, 0);
        if (it.is_running)
            play_model_animation_sound(index, definition.first_frame_sound);
    }
    return index;
}

namespace {

// Null when it is gone: a model effect may have deleted it, and another one may have its place.
model *get_standing_model(int16_t index)
{
    model *standing = models.get(model_animations[index].model);
    return standing && standing->animation == index ? standing : nullptr;
}

} // namespace

void delete_model_animation(int16_t index)
{
    if (get_standing_model(index))
        delete_model(model_animations[index].model);
    delete_datum(model_animations, index);
}

void start_model_animation(int16_t index) { model_animations[index].is_running = true; }

void set_model_animation_frame(int16_t index, int16_t frame)
{
    model_animation &it = model_animations[index];
    const model_animation_definition &definition = get_definition_of(it);
    it.tick = 0;
    if (frame == it.frame || frame < 0 || frame >= definition.frame_count)
        return;
    const model_animation_frame *old_frame = it.frame == NONE ? nullptr : &definition.frames[it.frame];
    const model_animation_frame &new_frame = definition.frames[frame];
    it.frame = frame;

    if (old_frame && old_frame->model == new_frame.model && old_frame->permutation != new_frame.permutation) {
        if (model *standing = get_standing_model(index))
            standing->permutation = standing->target_permutation = new_frame.permutation;
        return;
    }
    if (get_standing_model(index))
        delete_model(it.model);
    it.model = new_model({
        .definition = new_frame.model,
        .permutation = new_frame.permutation,
        .location = it.location,
        .facing = 0,
        .elevation = it.elevation,
        .animation = index,
    });
    if (const model *standing = models.get(it.model))
        refresh_mesh_lod_open_cells(standing->lowest.x >> world_one_bits, standing->lowest.y >> world_one_bits,
            (standing->highest.x >> world_one_bits) + 2, (standing->highest.y >> world_one_bits) + 2);
}

void advance_model_animation_frame(int16_t index)
{
    model_animation &it = model_animations[index];
    const model_animation_definition &definition = get_definition_of(it);
    const int16_t last = static_cast<int16_t>(definition.frame_count - 1);
    int16_t next = static_cast<int16_t>(it.flags & model_animation_is_forward ? it.frame + 1 : it.frame - 1);
    int16_t sound = NONE;
    if (it.flags & model_animation_is_loop) {
        if (next > last) {
            next = 0;
            sound = definition.first_frame_sound;
        } else if (next < 0) {
            next = last;
            sound = definition.last_frame_sound;
        }
    } else if (it.flags & model_animation_is_back_and_forth) {
        if (next > last) {
            next = last;
            it.flags &= static_cast<uint16_t>(~model_animation_is_forward);
            sound = definition.last_frame_sound;
        } else if (next < 0) {
            next = 0;
            it.flags |= model_animation_is_forward;
            sound = definition.first_frame_sound;
        }
    } else {
        next = std::clamp<int16_t>(next, 0, last);
        if (next == 0 || next == last)
            it.is_running = false;
    }
    set_model_animation_frame(index, next);
    play_model_animation_sound(index, sound);
}

void update_model_animations()
{
    for (int16_t index = 0; index < model_animations.high_water_count; ++index) {
        model_animation *it = model_animations.get(index);
        if (!it || !it->is_running)
            continue;
        const model_animation_definition &definition = get_definition_of(*it);
        if (++it->tick > definition.ticks_per_frame) {
            it->tick = 0;
            if (definition.frame_count > 1)
                advance_model_animation_frame(index);
        }
    }
}

void play_model_animation_sound(int16_t index, int16_t sound)
{
    if (sound != NONE)
        play_sound(sound, NONE, &model_animations[index].location, 256);
}

int16_t find_model_animation(uint16_t identifier) { return find_marker_instance(model_animations, identifier); }

int16_t find_model_animations(const uint16_t *identifiers, int16_t *indices, int16_t count)
{
    return find_marker_instances(model_animations, identifiers, indices, count);
}

int16_t find_model_animation_by_model(int16_t model)
{
    for (int16_t index = 0; index < model_animations.high_water_count; ++index)
        if (const model_animation *it = model_animations.get(index); it && it->model == model)
            return index;
    return NONE;
}

void prepare_model_animation_palette_entry(marker_palette_entry *entry)
{
    entry->definition = load_model_animation_definition(entry->definition_tag);
}

int16_t new_model_animation_from_marker(marker_data *marker)
{
    marker_palette_entry *entry = get_marker_palette_entry(marker_model_animation, marker->palette_index);
    if (!entry)
        return NONE;
    const int16_t index = new_model_animation({entry->definition, marker->location, marker->elevation});
    return bind_marker_instance(model_animations, index, *marker, *entry);
}

const model_animation_frame &get_default_model_animation_frame()
{
    static constexpr model_animation_frame definition = {.unused = 11, .model_tag = no_tag, .model = NONE};
    return definition;
}

const model_animation_definition &get_default_model_animation_definition()
{
    static constexpr model_animation_definition definition = {
        .ticks_per_frame = 1, .first_frame_sound_tag = no_tag, .last_frame_sound_tag = no_tag};
    return definition;
}

} // namespace vask
