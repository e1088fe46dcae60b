#include "simulation/world/scenery.h"

#include "images/collections.h"
#include "simulation/combat/damage.h"
#include "simulation/combat/projectile_definitions.h"
#include "simulation/combat/projectiles.h"
#include "simulation/effects/model_effects.h"
#include "simulation/match/flags.h"
#include "simulation/match/game_data.h"
#include "simulation/units/movement.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/markers.h"
#include "simulation/world/mesh.h"
#include "simulation/world/model_animations.h"
#include "simulation/world/model_definitions.h"
#include "simulation/world/models.h"

#include <algorithm>

namespace vask {

data_array_of<animated_scenery> animated_sceneries{"anim. scenery", 128};

// clang-format off
const scenery_definition &get_default_scenery_definition()
{
    static constexpr scenery_definition definition = {
        .flags = 0, .collection_reference_tag = no_tag, .object_tag = no_tag, .projectile_tag = no_tag,
        .scoring_type = NONE, .flag_number = 0, .unused_20 = 0,
        .damaged_group_tag = no_tag, .destroyed_group_tag = no_tag, .unused_tags = {no_tag, no_tag},
        .undamaged_sequence = NONE, .ruined_sequence = NONE, .unused_44 = {NONE, NONE, NONE, NONE},
        .model_permutation_delta = 0, .unused_54 = {}, .damaged_group = 0, .destroyed_group = 0, .unused_116 = 0,
        .collection_reference = 0, .unused_122 = 0, .object_definition = 0, .projectile = 0,
    };
    return definition;
}
// clang-format on

namespace {

// clang-format off
const int16_t scenery_codes[] = {
    _begin_bs_array, 1, _4byte, _4byte, _4byte, _4byte, _2byte, _2byte, 4, _4byte, _4byte, _4byte, _4byte,
    _begin_bs_array, 7, _2byte, _end_bs_array, 58, 8, 8, _end_bs_array,
};
// clang-format on

constexpr int32_t plumb_line_height = 4096;

void list_scenery_dependencies(const scenery_definition &definition, dependency_report report)
{
    report("obje"_tag, definition.object_tag, &definition.object_definition);
}

bool postprocess_scenery_definition(int16_t, scenery_definition &definition)
{
    definition.damaged_group = definition.destroyed_group = definition.projectile = NONE;
    definition.object_definition = load_usable_definition(object_definitions, definition.object_tag);
    definition.collection_reference = load_collection_reference(definition.collection_reference_tag);
    if (definition.object_definition == NONE || definition.collection_reference == NONE)
        return false;

    bool all_loaded = resolve_reference(definition.projectile_tag, load_projectile_definition, definition.projectile);
    all_loaded &= resolve_reference(definition.damaged_group_tag, load_projectile_group_definition, definition.damaged_group);
    all_loaded &=
        resolve_reference(definition.destroyed_group_tag, load_projectile_group_definition, definition.destroyed_group);
    const int16_t collection = collection_reference_definitions.get(definition.collection_reference)->collection;
    return check_collection_sequence(collection, definition.undamaged_sequence) &&
        check_collection_sequence(collection, definition.ruined_sequence) && all_loaded;
}

} // namespace

definition_group_of<scenery_definition> scenery_definitions{{
    .name = "scenery",
    .group_tag = "scen"_tag,
    .version = 2,
    .maximum = 32,
    .codes = scenery_codes,
    .get_default = get_default_scenery_definition,
    .list_dependencies = list_scenery_dependencies,
    .postprocess = postprocess_scenery_definition,
}};

void initialize_scenery()
{
    allocate_definition_group(scenery_definitions);
    allocate_data_array(animated_sceneries);
}

void initialize_scenery_for_new_map()
{
    initialize_definition_group(scenery_definitions);
    initialize_data_array(animated_sceneries);
}

void dispose_scenery()
{
    dispose_data_array(animated_sceneries);
    dispose_definition_group(scenery_definitions);
}

// Creation.

void prepare_scenery_palette_entry(marker_palette_entry *entry)
{
    entry->definition = load_usable_definition(scenery_definitions, entry->definition_tag);
}

int16_t new_scenery_object(int16_t definition_index, const object_location &location)
{
    const scenery_definition *definition = scenery_definitions.get_usable(definition_index);
    if (!definition)
        return NONE;
    const object_definition &body = *object_definitions.get(definition->object_definition);
    const collection_reference_definition &reference = *collection_reference_definitions.get(definition->collection_reference);

    object_placement placement;
    placement.at_rest = true;
    placement.definition = static_cast<uint8_t>(definition->object_definition);
    placement.owner_kind = definition->projectile == NONE ? owner_scenery : owner_resting_projectile;
    placement.owner = definition->projectile == NONE ? definition_index : definition->projectile;
    placement.scale = static_cast<int16_t>(body.scale + game_random_below(body.scale_range));
    placement.location = location;
    placement.collection = reference.collection;
    placement.shading_table = static_cast<uint8_t>(reference.shading_tables[game_random() % reference.permutation_count]);
    if (definition->flags & scenery_has_random_facing) {
        placement.location.facing = game_random();
        placement.location.spin = game_random();
    }

    const int16_t index = new_object(placement);
    if (index == NONE)
        return NONE;
    set_object_sequence(index, definition->undamaged_sequence, 256, 0, 0, sequence_all_random);
    object &it = objects[index];
    it.flags |= object_came_to_rest;
    if (definition->flags & scenery_is_solid)
        it.flags |= object_is_solid;
    if (definition->flags & scenery_respects_visibility)
        it.flags |= object_respects_visibility;
    return index;
}

namespace {

int32_t get_blocked_radius(const scenery_definition &definition)
{
    const object_definition &body = *object_definitions.get(definition.object_definition);
    const int16_t collection = collection_reference_definitions.get(definition.collection_reference)->collection;
    const sequence_header *sequence = get_sequence_data(collection, definition.undamaged_sequence);
    return sequence ? (body.scale + body.scale_range) * sequence->radius >> 8 : 0;
}

void animate_scenery(int16_t object_index)
{
    const int16_t index = new_datum(animated_sceneries);
    if (index == NONE)
        return;
    object &source = objects[object_index];
    animated_scenery &it = animated_sceneries[index];
    it.is_backward = (source.flags & object_animates_backwards) != 0;
    it.object = object_index;
    it.collection = source.collection;
    it.sequence = source.sequence;
    it.frame = static_cast<uint8_t>(source.frame);
    it.frame_tick = static_cast<uint8_t>(source.frame_tick);
    it.ticks_per_frame = static_cast<uint8_t>(source.ticks_per_frame);
    source.animated_scenery = static_cast<uint8_t>(index);
}

} // namespace

int16_t new_scenery_from_marker(marker_data *marker)
{
    marker->instance = NONE;
    marker->instance_identifier = 0xFFFF;
    marker_palette_entry *entry = get_marker_palette_entry(marker_scenery, marker->palette_index);
    const scenery_definition *definition = entry ? scenery_definitions.get_usable(entry->definition) : nullptr;
    if (!definition || game_data->difficulty < marker->minimum_difficulty || !palette_entry_takes_part(*entry))
        return NONE;
    const int16_t index = new_scenery_object(entry->definition, get_object_location(*marker));
    if (index == NONE)
        return NONE;
    marker->instance = index;
    marker->instance_identifier = objects[index].identifier;
    ++entry->instance_count;

    if (definition->flags & scenery_marks_terrain_impassable)
        mark_scenery_terrain({marker->location.x, marker->location.y}, get_blocked_radius(*definition), true);
    if (definition->flags & scenery_is_netgame_flag &&
        (game_data->net_game_type != definition->scoring_type || !new_flag(marker, definition->flag_number))) {
        delete_object(index);
        marker->instance = NONE;
        marker->instance_identifier = 0xFFFF;
        return NONE;
    }
    if (definition->flags & scenery_animates)
        animate_scenery(index);
    return index;
}

// Terrain.

namespace {

cell_rectangle get_square_around(const world_point2d &point, int32_t radius, int32_t border)
{
    return {((point.x - radius) >> world_one_bits) - border, ((point.y - radius) >> world_one_bits) - border,
        ((point.x + radius) >> world_one_bits) + border + 1, ((point.y + radius) >> world_one_bits) + border + 1};
}

void change_terrain(mesh_cell &cell, int32_t x, int32_t y, terrain_type type)
{
    const uint16_t old_flags = cell.flags;
    if (old_flags & cell_is_under_model)
        return;
    set_cell_terrain_type(cell, type);
    if (cell.flags != old_flags)
        invalidate_monsters_near_cell(static_cast<int16_t>(x), static_cast<int16_t>(y));
}

bool corner_is_within(const world_point2d &point, int32_t radius, int32_t x, int32_t y)
{
    for (int corner = 0; corner < 4; ++corner)
        if (distance2d(point, {(x + (corner & 1)) * world_one, (y + (corner >> 1)) * world_one}) < radius)
            return true;
    return false;
}

void mark_terrain_again(const mesh_cell &cell)
{
    for (int16_t index = cell.first_object; index != NONE; index = objects[index].next_object) {
        const object &it = objects[index];
        if (it.owner_kind != owner_scenery)
            continue;
        const scenery_definition *definition = scenery_definitions.get_usable(it.owner);
        if (definition && definition->flags & scenery_marks_terrain_impassable)
            mark_scenery_terrain({it.location.x, it.location.y}, get_blocked_radius(*definition), true);
    }
}

} // namespace

void mark_scenery_terrain(const world_point2d &point, int32_t radius, bool place)
{
    const cell_rectangle square = get_square_around(point, radius, 0);
    if (place) {
        for_each_cell(square, [&](mesh_cell &cell, int32_t x, int32_t y) {
            if (radius < 256 || corner_is_within(point, radius, x, y))
                change_terrain(cell, x, y, terrain_impassable);
        });
        return;
    }
    for_each_cell(square, [](mesh_cell &cell, int32_t x, int32_t y) { change_terrain(cell, x, y, terrain_default); });
    // What else stands near keeps its own.
    for_each_cell(
        get_square_around(point, radius, 3), [](const mesh_cell &cell, int32_t, int32_t) { mark_terrain_again(cell); });
}

// Damage.

namespace {

model *get_model_under(const object &it)
{
    return point_is_on_mesh(it.location.x, it.location.y) ? models.get(get_cell_at_point(it.location.x, it.location.y)->model)
                                                          : nullptr;
}

// The animation that shows the model under the object; NONE.
int16_t get_animation_under(const object &it)
{
    const model *under = get_model_under(it);
    return under && model_animations.get(under->animation) ? under->animation : NONE;
}

void drop_onto_model(object &it, int16_t model_index)
{
    const world_point3d above = {it.location.x, it.location.y, plumb_line_height};
    world_point3d end = {it.location.x, it.location.y, get_mesh_height(it.location, surface_top)};
    world_vector3d normal;
    if (models.get(model_index))
        model_intersect_segment(model_index, above, &end, &normal, 0);
    it.location.z = end.z;
}

void show_damage_in_model_animation(object &it, bool is_destroyed)
{
    const int16_t animation = get_animation_under(it);
    if (animation == NONE)
        return;
    const model_animation &shown = model_animations[animation];
    const int32_t last = model_animation_definitions.get(shown.definition)->frame_count - 1;
    int32_t frame = last;
    if (!is_destroyed && it.maximum_vitality)
        frame = (255 - (it.vitality << 8) / it.maximum_vitality) * last >> 8;
    if (frame == shown.frame)
        return;
    set_model_animation_frame(animation, static_cast<int16_t>(frame));
    drop_onto_model(it, shown.model);
}

void change_permutation_under(const object &it, int16_t delta)
{
    const model *under = get_model_under(it);
    if (!under)
        return;
    const int32_t last = model_definitions.get(under->definition)->permutation_count - 1;
    model_effect_parameters parameters;
    parameters.flags = model_effect_retargets;
    parameters.final_permutation = std::clamp(under->permutation + delta, 0, last);
    new_model_effect(static_cast<int16_t>(under - &models[0]), NONE, parameters);
}

// False: nothing is left of it.
bool ruin_scenery(int16_t index, const scenery_definition &definition, const damage_context &context)
{
    object &it = objects[index];
    world_point3d middle;
    get_object_point(object_point_middle, index, &middle);
    world_vector3d push;
    build_vector3d_toward(push, middle, context.centre, context.push);
    it.velocity.i = static_cast<int16_t>(it.velocity.i + push.i);
    it.velocity.j = static_cast<int16_t>(it.velocity.j + push.j);
    it.velocity.k = static_cast<int16_t>(it.velocity.k + push.k);

    if (definition.flags & scenery_adjusts_model_permutation)
        change_permutation_under(it, definition.model_permutation_delta);
    if (definition.ruined_sequence == NONE) {
        it.owner = NONE; // it stands until it has burst, and its own blast must not destroy it once more
        return false;
    }
    set_object_sequence(index, definition.ruined_sequence, 256, 0, 0, sequence_all_random);
    it.owner_kind = owner_none;
    it.animated_scenery = no_animation;
    it.flags &= ~object_is_solid;
    return true;
}

void burst_scenery(int16_t index, int16_t group, damage_context &context)
{
    context.mode |= damage_reported_impact;
    context.impact_group = group;
    projectile_group_request request;
    request.group = group;
    request.source_object = request.origin_object = index;
    request.point = context.centre;
    request.speed = context.push;
    new_projectile_group(request);
}

} // namespace

void damage_scenery(const damage_definition &damage, damage_context &context, int16_t index)
{
    object &it = objects[index];
    const scenery_definition *definition = scenery_definitions.get_usable(it.owner);
    if (!definition)
        return;
    uint16_t result;
    int16_t damage_done;
    const bool is_destroyed = damage_object(index, damage, context.amount, 0, &result, &damage_done);
    if (!is_destroyed && result & damage_result_missed)
        return;

    if (definition->flags & scenery_affects_model_animation_frame)
        show_damage_in_model_animation(it, is_destroyed);
    bool is_gone = false;
    if (is_destroyed) {
        const int16_t animation = get_animation_under(it);
        if (definition->flags & scenery_destruction_starts_model_animation && animation != NONE)
            start_model_animation(animation);
        is_gone = !ruin_scenery(index, *definition, context);
    }
    const int16_t group = is_destroyed ? definition->destroyed_group : definition->damaged_group;
    if (group != NONE)
        burst_scenery(index, group, context);

    if (is_gone) {
        const world_point2d place = without_height(it.location);
        delete_object(index);
        if (definition->flags & scenery_marks_terrain_impassable)
            mark_scenery_terrain(place, get_blocked_radius(*definition), false);
    }
}

// Animation.

void update_animated_scenery()
{
    for (int16_t index = 0; index < animated_sceneries.high_water_count; ++index) {
        animated_scenery *it = animated_sceneries.get(index);
        if (!it)
            continue;
        if (const object *body = objects.get(it->object); !body || body->animated_scenery != index) { // it is gone, or a ruin
            delete_datum(animated_sceneries, index);
            continue;
        }
        ++it->age;
        if (it->ticks_per_frame < 1)
            continue;
        if (it->frame_tick < it->ticks_per_frame) {
            ++it->frame_tick;
            continue;
        }
        it->frame_tick = 0;
        const sequence_header *data = get_sequence_data(it->collection, it->sequence);
        if (!data)
            continue;
        if (it->is_backward)
            it->frame = static_cast<uint8_t>(it->frame == 0 ? data->frame_count - 1 : it->frame - 1);
        else if (++it->frame >= data->frame_count)
            it->frame = static_cast<uint8_t>(data->loop_frame);
    }
}

void get_animated_scenery_frame(uint16_t index, int16_t *sequence, int16_t *frame)
{
    if (const animated_scenery *it = index == 0xFFFF ? nullptr : animated_sceneries.get(index)) {
        *sequence = it->sequence;
        *frame = it->frame;
    }
}

} // namespace vask
