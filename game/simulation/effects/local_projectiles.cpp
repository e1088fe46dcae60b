#include "simulation/effects/local_projectiles.h"

#include "cseries/errors.h"
#include "images/collections.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/mirror_groups.h"
#include "simulation/presentation.h"
#include "simulation/units/monster_visibility.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/markers.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"

#include <algorithm>

namespace vask {

data_array_of<local_projectile> local_projectiles{"local projs", 512};
data_array_of<local_projectile_group> local_projectile_groups{"local proj grps", 96};

namespace {

constexpr int32_t maximum_ticks_per_frame = 6;

const local_projectile_group_definition &get_definition_of(const local_projectile_group &group)
{
    return *local_projectile_group_definitions.get(group.definition);
}

// Mirror groups show a group that is not drawn itself, and count on its place.
local_projectile_group *get_movable_group(int16_t index, const char *what)
{
    local_projectile_group *group = local_projectile_groups.get(index);
    if (!group || !(group->flags & local_projectile_group_is_not_drawn))
        return group;
    log_message(__FILE__, __LINE__, "Tried to set the %s of invisible projectile group %d", what, index);
    return nullptr;
}

int16_t draw_color_table(const local_projectile_group_definition &definition)
{
    const collection_reference_definition &reference = *collection_reference_definitions.get(definition.collection_reference);
    return reference
        .shading_tables[local_random() % std::clamp<int32_t>(reference.permutation_count, 1, maximum_color_permutations)];
}

// Null when there is no room, or no frame to show.
local_projectile *new_local_projectile(int16_t group_index, int32_t number, int32_t count)
{
    local_projectile_group &group = local_projectile_groups[group_index];
    const local_projectile_group_definition &definition = get_definition_of(group);
    const sequence_header *sequence = get_sequence_data(definition.collection, definition.flight_sequence);
    const int16_t index = sequence && sequence->frame_count > 0 ? new_datum(local_projectiles) : NONE;
    if (index == NONE)
        return nullptr;

    local_projectile &it = local_projectiles[index];
    it.group = group_index;
    start_local_projectile_motion(it, group, definition, number, count);
    it.scale = static_cast<int16_t>(draw_local(definition.scale));
    it.ticks_per_frame =
        static_cast<int16_t>(std::clamp(sequence->ticks_per_frame * draw_local(definition.animation_rate) >> 8, 1, INT16_MAX));
    if (!(definition.flags & projectiles_start_at_first_frame)) {
        it.frame = static_cast<int16_t>(local_random_below(sequence->frame_count));
        it.frame_tick = static_cast<int16_t>(local_random_below(it.ticks_per_frame));
    }
    it.color_table = draw_color_table(definition);
    if (definition.flags & projectiles_end_in_time)
        it.expiration = draw_local(definition.expiration);
    it.next = group.first_projectile;
    group.first_projectile = index;
    ++group.count;
    return &it;
}

void top_up_local_projectile_group(int16_t index, int32_t wanted)
{
    const local_projectile_group &group = local_projectile_groups[index];
    const int32_t missing = wanted - group.count;
    for (int32_t number = 0; number < missing; ++number) {
        const local_projectile *it = new_local_projectile(index, number, missing);
        if (!it)
            return;
        if (group.flags & local_projectile_group_is_shared)
            stain_under_mirror_groups(index, it->offset);
    }
}

// Animation.

void play_frame_sound(int16_t sound, const world_point3d &location)
{
    if (sound != NONE)
        play_sound(sound, NONE, &location, 256);
}

bool animate(local_projectile &it, const sequence_header &sequence, const world_point3d &location,
    int32_t ticks) // true: it came to its end
{
    bool is_past_end = false;
    for (; ticks > 0; --ticks) {
        if (it.frame == 0 && it.frame_tick == 0)
            play_frame_sound(sequence.first_frame_sound, location);
        if (++it.frame_tick < it.ticks_per_frame)
            continue;
        it.frame_tick = 0;
        if (++it.frame >= sequence.frame_count) {
            is_past_end = true;
            play_frame_sound(sequence.last_frame_sound, location);
            it.frame = sequence.loop_frame > 0 && sequence.loop_frame < sequence.frame_count ? sequence.loop_frame : int16_t{0};
        }
        if (it.frame == sequence.key_frame)
            play_frame_sound(sequence.key_frame_sound, location);
    }
    return is_past_end;
}

// False: it is gone.
bool move_local_projectile(local_projectile &it, const local_projectile_group &group,
    const local_projectile_group_definition &definition, int32_t ticks)
{
    world_point3d location = offset_point(group.center, it.offset);
    if (definition.physics != NONE) {
        advance_local_projectile_motion(it, group, definition, ticks);
        location = offset_point(group.center, it.offset);
        if (!point_is_on_mesh(location.x, location.y))
            return false;
        if (definition.flags & projectiles_end_on_ground && location.z < get_mesh_height(location, surface_top))
            return false;
    }
    if (definition.flags & (projectiles_end_in_time | projectiles_end_after_animation))
        it.age += ticks;
    if (definition.flags & projectiles_end_in_time && it.age > it.expiration)
        return false;
    return definition.flags & projectiles_stand_still ||
        !animate(it, *get_sequence_data(definition.collection, definition.flight_sequence), location, ticks) ||
        !(definition.flags & projectiles_end_after_animation);
}

void move_local_projectiles(local_projectile_group &group, int32_t ticks)
{
    const local_projectile_group_definition &definition = get_definition_of(group);
    for (int16_t *link = &group.first_projectile; *link != NONE;) {
        const int16_t index = *link;
        local_projectile &it = local_projectiles[index];
        if (move_local_projectile(it, group, definition, ticks)) {
            link = &it.next;
            continue;
        }
        *link = it.next;
        delete_datum(local_projectiles, index);
        --group.count;
        if (definition.flags & projectiles_are_not_replaced && group.target_number > 0)
            --group.target_number;
    }
}

// Startup and ending.

struct transition {
    uint32_t opacity, number, width, height; // definition flags
    bool is_ending;
};
constexpr transition startup = {
    startup_changes_opacity, startup_changes_number, startup_changes_width, startup_changes_height, false};
constexpr transition ending = {
    ending_changes_opacity, ending_changes_number, ending_changes_width, ending_changes_height, true};

void apply_transition(
    local_projectile_group &group, const transition &change, int32_t ticks, int32_t all_ticks, int32_t &wanted)
{
    const local_projectile_group_definition &definition = get_definition_of(group);
    const int64_t part = all_ticks > 0 ? int64_t{ticks} * 65536 / all_ticks : 0,
                  presence = change.is_ending ? 65536 - part : part;
    const transition_scales &scales = change.is_ending ? definition.ending_scales : definition.startup_scales;
    auto get_scale = [&](const scale_change &scale) {
        return static_cast<int16_t>(scale.from + ((scale.to - scale.from) * part >> 16));
    };
    if (definition.flags & change.opacity)
        group.shown_opacity = static_cast<uint16_t>(group.opacity * presence >> 16);
    if (definition.flags & change.number)
        wanted = static_cast<int32_t>(wanted * presence >> 16);
    if (definition.flags & change.width)
        group.width_scale = get_scale(scales.width);
    if (definition.flags & change.height)
        group.height_scale = get_scale(scales.height);
}

// Water and rain add to theirs as long as the map lasts.
bool has_finite_duration(const local_projectile_group &group)
{
    return get_definition_of(group).flags & group_has_finite_duration && group.target_number != NONE;
}

// None of its projectiles is left, and none will come.
bool has_burnt_out(const local_projectile_group &group)
{
    return get_definition_of(group).flags & group_ends_when_empty && group.target_number == 0 && group.count == 0;
}

bool has_ended(const local_projectile_group &group, uint32_t flags)
{
    return !(flags & group_has_ending) || (flags & group_ends_when_empty && group.count == 0) ||
        (group.ending_ticks != 0 && group.state_ticks >= group.ending_ticks);
}

// False: the group is gone. Wanted is the number of projectiles that it should have now.
bool advance_local_projectile_group_transition(int16_t index, int32_t ticks, int32_t &wanted)
{
    local_projectile_group &group = local_projectile_groups[index];
    const local_projectile_group_definition &definition = get_definition_of(group);
    wanted = group.target_number;
    group.shown_opacity = group.opacity;
    group.width_scale = group.height_scale = NONE;
    group.state_ticks = wrap_add(group.state_ticks, ticks);

    switch (group.state) {
    case group_starts_up:
        if (definition.flags & group_has_startup && group.state_ticks < group.startup_ticks)
            apply_transition(group, startup, group.state_ticks, group.startup_ticks, wanted);
        else
            group.state = group_runs;
        break;
    case group_runs:
        if ((has_finite_duration(group) && (group.duration_left -= ticks) < 0) || has_burnt_out(group))
            stop_local_projectile_group(index);
        break;
    case group_ends:
        if (has_ended(group, definition.flags)) {
            delete_local_projectile_group(index);
            return false;
        }
        apply_transition(group, ending, group.state_ticks, group.ending_ticks, wanted);
        if (definition.flags & ending_makes_no_projectiles)
            wanted = 0;
        break;
    }
    return true;
}

// Its projectiles come along, or stay where they are.
void follow_central_object(int16_t index)
{
    local_projectile_group &group = local_projectile_groups[index];
    if (group.central_object == NONE)
        return;
    const object *body = objects.get(group.central_object, group.central_object_identifier);
    if (!body) {
        stop_local_projectile_group(index);
        return;
    }
    const local_projectile_group_definition &definition = get_definition_of(group);
    const world_point3d old_center = group.center;
    group.center = {body->location.x, body->location.y, body->location.z + definition.height_offset};
    if (definition.flags & projectiles_stay_with_center)
        return;
    const world_point3d shift = {old_center.x - group.center.x, old_center.y - group.center.y, old_center.z - group.center.z};
    for (int16_t i = group.first_projectile; i != NONE; i = local_projectiles[i].next)
        local_projectiles[i].offset = offset_point(local_projectiles[i].offset, shift);
}

// Around what the player sees only now and then: the group is as visible as its object's cell.
void show_as_central_object(local_projectile_group &group)
{
    constexpr int32_t is_drawn = 1, is_opaque = 2;
    const object *body =
        group.central_object == NONE ? nullptr : objects.get(group.central_object, group.central_object_identifier);
    group.is_hidden = false;
    if (!body || !(body->flags & object_respects_visibility))
        return;
    const int32_t visibility = get_cell_visibility(body->location.x >> world_one_bits, body->location.y >> world_one_bits);
    group.is_hidden = !(visibility & is_drawn);
    group.opacity = group.is_hidden ? 0 : visibility & is_opaque ? 65535 : 32768;
}

void advance_local_projectile_group(int16_t index, int32_t ticks)
{
    follow_central_object(index);
    local_projectile_group &group = local_projectile_groups[index];
    const uint32_t flags = get_definition_of(group).flags;
    show_as_central_object(group);
    int32_t wanted;
    if ((group.is_hidden && !(flags & group_always_moves)) || !advance_local_projectile_group_transition(index, ticks, wanted))
        return;
    const int32_t steps = flags & group_moves_tick_by_tick ? ticks : 1;
    for (int32_t step = 0; step < steps; ++step) {
        top_up_local_projectile_group(index, wanted);
        move_local_projectiles(group, ticks / steps);
    }
}

} // namespace

void initialize_local_projectiles()
{
    allocate_definition_group(local_physics_definitions);
    allocate_definition_group(local_projectile_group_definitions);
    allocate_data_array(local_projectiles);
    allocate_data_array(local_projectile_groups);
}

void initialize_local_projectiles_for_new_map()
{
    initialize_definition_group(local_physics_definitions);
    initialize_definition_group(local_projectile_group_definitions);
    initialize_data_array(local_projectiles);
    initialize_data_array(local_projectile_groups);
}

void dispose_local_projectiles()
{
    dispose_data_array(local_projectile_groups);
    dispose_data_array(local_projectiles);
    dispose_definition_group(local_projectile_group_definitions);
    dispose_definition_group(local_physics_definitions);
}

int16_t new_local_projectile_group(const new_local_projectile_group_request &request)
{
    const local_projectile_group_definition *definition = local_projectile_group_definitions.get_usable(request.definition);
    const int16_t index = definition ? new_datum(local_projectile_groups) : NONE;
    if (index == NONE)
        return NONE;
    local_projectile_group &group = local_projectile_groups[index];
    group.flags = request.flags;
    group.definition = request.definition;
    group.target_number = static_cast<int16_t>(std::max(draw_local(definition->target_number), 0));
    group.first_projectile = NONE;
    group.center = {request.center.x, request.center.y, request.center.z + definition->height_offset};
    group.central_object = request.central_object;
    group.central_object_identifier = request.central_object_identifier;
    group.target_radius = NONE;
    if (const object *target =
            request.target_object == NONE ? nullptr : objects.get(request.target_object, request.target_object_identifier)) {
        group.target_radius = target->radius;
        group.target_lowest = target->lowest;
        group.target_highest = target->highest;
        group.target_location = target->location;
    }
    group.opacity = group.shown_opacity = request.opacity;
    group.facing = request.facing;
    group.owner_color_table = request.owner_color_table;
    group.width_scale = group.height_scale = NONE;
    group.startup_ticks = static_cast<int16_t>(draw_local(definition->startup_ticks));
    group.ending_ticks = static_cast<int16_t>(draw_local(definition->ending_ticks));
    group.duration_left = std::max(draw_local(definition->duration), -1);
    if (!(definition->flags & group_has_startup))
        top_up_local_projectile_group(index, group.target_number);
    return index;
}

int16_t new_local_projectile_group_around(int16_t definition, int16_t object_index)
{
    const object &body = objects[object_index];
    new_local_projectile_group_request request;
    request.definition = definition;
    request.center = body.location;
    request.central_object = object_index;
    request.central_object_identifier = body.identifier;
    request.facing = body.facing;
    return new_local_projectile_group(request);
}

void stop_local_projectile_group(int16_t index)
{
    local_projectile_group *group = local_projectile_groups.get(index);
    if (!group || group->state == group_ends || group->flags & local_projectile_group_is_not_drawn)
        return;
    group->state = group_ends;
    group->state_ticks = 0;
}

void stop_local_projectile_group_around(int16_t object_index, int16_t &index)
{
    const local_projectile_group *group = local_projectile_groups.get(index);
    if (group && group->central_object == object_index && objects.get(object_index, group->central_object_identifier))
        stop_local_projectile_group(index);
    index = NONE;
}

void delete_local_projectile_group(int16_t index)
{
    local_projectile_group *group = local_projectile_groups.get(index);
    if (!group)
        return;
    for (int16_t i = group->first_projectile, next; i != NONE; i = next) {
        next = local_projectiles[i].next;
        delete_datum(local_projectiles, i);
    }
    delete_mirror_groups_of(index);
    delete_datum(local_projectile_groups, index);
}

void set_local_projectile_group_target_number(int16_t index, int16_t number)
{
    if (local_projectile_group *group = local_projectile_groups.get(index))
        group->target_number = number;
}

void set_local_projectile_group_opacity(int16_t index, uint16_t opacity)
{
    if (local_projectile_group *group = local_projectile_groups.get(index))
        group->opacity = opacity;
}

void set_local_projectile_group_central_object(int16_t index, int16_t object_index, uint16_t object_identifier)
{
    if (local_projectile_group *group = get_movable_group(index, "central object")) {
        group->central_object = object_index;
        group->central_object_identifier = object_identifier;
    }
}

void set_local_projectile_group_centre(int16_t index, const world_point3d &point)
{
    if (local_projectile_group *group = get_movable_group(index, "center"))
        group->center = point;
}

void add_local_projectile_to_group(int16_t index, const world_point3d &point)
{
    local_projectile_group *group = local_projectile_groups.get(index);
    if (!group)
        return;
    group->target_number = NONE;
    if (local_projectile *it = new_local_projectile(index, 0, 1))
        it->offset = {point.x - group->center.x, point.y - group->center.y, point.z - group->center.z};
}

int16_t find_local_projectile_groups(const uint16_t *identifiers, int16_t *indices, int16_t count)
{
    int16_t found = 0;
    for (int16_t i = 0; i < count; ++i)
        for (int16_t index = 0; index < local_projectile_groups.high_water_count; ++index)
            if (local_projectile_groups.get(index, identifiers[i])) {
                indices[found++] = index;
                break;
            }
    return found;
}

void prepare_local_projectile_group_marker_palette_entry(marker_palette_entry *entry)
{
    entry->definition = load_local_projectile_group_definition(entry->definition_tag);
}

int16_t new_local_projectile_group_at_marker(marker_data *marker)
{
    const marker_palette_entry *entry = get_marker_palette_entry(marker_local_projectile_group, marker->palette_index);
    if (!entry || marker->flags & marker_starts_no_group)
        return NONE;
    new_local_projectile_group_request request;
    request.definition = entry->definition;
    request.center = marker->location;
    request.center.z += marker->height_above_ground;
    request.facing = marker->facing;
    const int16_t index = new_local_projectile_group(request);
    if (index == NONE)
        return NONE;
    set_datum_identifier(local_projectile_groups, index, marker->identifier);
    marker->instance = index;
    marker->instance_identifier = marker->identifier;
    return index;
}

void advance_local_projectile_groups(int32_t elapsed_ticks)
{
    const int32_t ticks = std::clamp(elapsed_ticks, 0, maximum_ticks_per_frame);
    for (int16_t index = 0; index < local_projectile_groups.high_water_count; ++index)
        if (local_projectile_groups.get(index))
            advance_local_projectile_group(index, ticks);
}

void advance_persistent_local_projectile_groups(int16_t ticks)
{
    for (int16_t index = 0; index < local_projectile_groups.high_water_count; ++index) {
        local_projectile_group *group = local_projectile_groups.get(index);
        if (!group)
            continue;
        follow_central_object(index);
        const uint32_t flags = get_definition_of(*group).flags;
        int32_t wanted;
        if (!(flags & group_always_moves))
            continue;
        if (has_finite_duration(*group) && !(group->flags & local_projectile_group_is_not_drawn)) {
            delete_local_projectile_group(index);
        } else if (advance_local_projectile_group_transition(index, ticks, wanted)) {
            top_up_local_projectile_group(index, wanted);
            move_local_projectiles(*group, std::clamp<int32_t>(ticks, 0, maximum_ticks_per_frame));
        }
    }
}

} // namespace vask
