#include "simulation/world/objects.h"

#include "images/collections.h"
#include "simulation/combat/artifacts.h"
#include "simulation/combat/damage.h"
#include "simulation/combat/projectiles.h"
#include "simulation/presentation.h"
#include "simulation/units/monster_visibility.h"
#include "simulation/units/monsters.h"
#include "simulation/world/media_coverage.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/models.h"

#include <algorithm>

namespace vask {

// clang-format off
const object_definition &get_default_object_definition()
{
    static constexpr object_definition definition = {
        .flags = 0, .gravity = -2, .elasticity = 128, .terminal_velocity = 0,
        .vitality = 256, .vitality_range = 0, .scale = 256, .scale_range = 0,
        .effect_modifiers = {256, 256, 256, 256, 256, 256, 256, 256, 256, 256, 256, 256, 256, 256, 256, 256},
        .minimum_damage = 0, .unused_50 = {},
    };
    return definition;
}
// clang-format on

namespace {

// clang-format off
const int16_t object_definition_codes[] = {
    _begin_bs_array, 1, _begin_bs_array, 25, _2byte, _end_bs_array, 14, _end_bs_array,
};
// clang-format on

const object_definition &get_definition_of(const object &it)
{
    const object_definition *definition = object_definitions.get(it.definition);
    return definition ? *definition : get_default_object_definition();
}

constexpr int16_t most_objects = 15000;

} // namespace

data_array_of<object> objects{"object", most_objects};

definition_group_of<object_definition> object_definitions{{
    .name = "object",
    .group_tag = "obje"_tag,
    .version = 1,
    .maximum = 64,
    .codes = object_definition_codes,
    .get_default = get_default_object_definition,
}};

void initialize_objects()
{
    allocate_data_array(objects);
    allocate_definition_group(object_definitions);
}

void initialize_objects_for_new_map()
{
    initialize_data_array(objects);
    initialize_definition_group(object_definitions);
}

// The mesh may be gone by now.
void dispose_objects()
{
    dispose_data_array(objects);
    objects.maximum_count = most_objects; // a small map has fewer
    dispose_definition_group(object_definitions);
}

// Lists of the cells.

void add_object_to_mesh(int16_t index)
{
    object &it = objects[index];
    if (!point_is_on_mesh(it.location.x, it.location.y))
        return;
    mesh_cell *cell = get_cell_at_point(it.location.x, it.location.y);
    it.next_object = cell->first_object;
    cell->first_object = index;
}

void remove_object_from_mesh(int16_t index)
{
    object &it = objects[index];
    if (!point_is_on_mesh(it.location.x, it.location.y))
        return;
    int16_t *link = &get_cell_at_point(it.location.x, it.location.y)->first_object;
    while (*link != NONE && *link != index)
        link = &objects[*link].next_object;
    if (*link == index) {
        *link = it.next_object;
        it.next_object = NONE;
    }
}

void rebuild_cell_object_lists()
{
    for (int32_t i = 0; i < loaded_mesh.columns * loaded_mesh.rows; ++i)
        loaded_mesh.cells[i].first_object = NONE;
    for (int16_t index = 0; index < objects.high_water_count; ++index)
        if (objects.get(index))
            add_object_to_mesh(index);
}

namespace {

void detach_from_carrier(int16_t index)
{
    for (int16_t carrier = 0; carrier < objects.high_water_count; ++carrier)
        if (object *it = objects.get(carrier); it && it->attached_object == index) {
            it->attached_object = NONE;
            return;
        }
}

uint32_t get_media_flags(const object &it)
{
    const mesh_cell &cell = *get_cell_at_point(it.location.x, it.location.y);
    if (!cell_has_media(cell) || it.location.z >= cell.media_height ||
        !point_in_media_coverage(it.location.x >> 6, it.location.y >> 6))
        return 0;
    return it.location.z + it.highest < cell.media_height ? object_is_in_media | object_is_under_media : object_is_in_media;
}

} // namespace

int16_t new_object(const object_placement &placement)
{
    const int16_t index = new_datum(objects);
    if (index == NONE)
        return NONE;
    object &it = objects[index];
    it.identifier = static_cast<uint16_t>(-it.identifier);
    it.scale = placement.scale;
    get_object_location(it) = placement.location;
    keep_on_mesh(it.location);
    it.height_above_ground = 0;
    it.owner = placement.owner;
    it.owner_kind = placement.owner_kind;
    it.collection = static_cast<int8_t>(placement.collection);
    it.sequence = NONE;
    it.shading_table = placement.shading_table;
    it.next_object = it.attached_object = it.ignored_object = NONE;
    it.geometry = it.charges = it.animated_scenery = 255;
    it.definition = placement.definition;

    const object_definition &definition = get_definition_of(it);
    if (definition.flags & object_keeps_height)
        it.height_above_surface = static_cast<int16_t>(it.location.z - get_mesh_height(it.location, surface_top));
    it.flags = get_media_flags(it);
    if (placement.at_rest)
        it.flags |= object_is_at_rest;
    if (placement.collection == NONE)
        it.flags |= object_is_hidden;

    add_object_to_mesh(index);
    it.vitality = it.maximum_vitality =
        static_cast<int16_t>(definition.vitality + game_random_below(definition.vitality_range));
    return index;
}

void refresh_media_flags(int16_t index)
{
    object &it = objects[index];
    it.flags = (it.flags & ~(object_is_in_media | object_is_under_media)) | get_media_flags(it);
}

void delete_object(int16_t index)
{
    remove_object_from_mesh(index);
    const object &it = objects[index];
    if (it.flags & object_is_carried)
        detach_from_carrier(index);
    stop_sounds_of_source(index);
    if (objects.get(it.attached_object))
        delete_datum(objects, it.attached_object);
    delete_datum(objects, index);
}

int16_t duplicate_object(int16_t index)
{
    const int16_t copy = new_datum(objects);
    if (copy == NONE)
        return NONE;
    object &source = objects[index];
    objects[copy] = source;
    objects[copy].attached_object = NONE;
    source.next_object = copy;
    return copy;
}

void replace_object(int16_t destination, int16_t source)
{
    remove_object_from_mesh(destination);
    object &it = objects[destination];
    const uint16_t identifier = it.identifier;
    it = objects[source];
    it.identifier = identifier;
    it.attached_object = it.next_object = NONE;
    add_object_to_mesh(destination);
    delete_object(source);
}

void attach_object(int16_t parent, int16_t child)
{
    remove_object_from_mesh(child);
    objects[parent].attached_object = child;
    objects[child].flags |= object_is_carried;
}

int16_t find_objects(const uint16_t *identifiers, int16_t *indices, int16_t count)
{
    int16_t found = 0;
    for (int16_t i = 0; i < count; ++i)
        for (int16_t index = 0; index < objects.high_water_count; ++index) {
            const object *it = objects.get(index);
            if (it && it->identifier == identifiers[i] && !(it->flags & object_is_hidden)) {
                indices[found++] = index;
                break;
            }
        }
    return found;
}

// Animation.

namespace {

int32_t game_random_modulo(int32_t count)
{
    const uint16_t draw = game_random();
    return count > 0 ? draw % count : 0;
}

void start_sequence(object &it, int16_t sequence, const sequence_header &data, int16_t speed, uint16_t flags)
{
    it.sequence = static_cast<int8_t>(sequence);
    it.view = static_cast<uint8_t>(flags & sequence_random_view ? game_random_modulo(data.view_count) : 0);
    it.ticks_per_frame = static_cast<int8_t>(speed * data.ticks_per_frame >> 8);
    if (it.ticks_per_frame < 1)
        it.ticks_per_frame = 1;
    if (flags & sequence_from_loop_frame)
        it.frame = static_cast<int8_t>(data.loop_frame);
    else
        it.frame = static_cast<int8_t>(flags & sequence_random_frame ? game_random_modulo(data.frame_count) : 0);
    it.frame_tick = 0;
    if (flags & sequence_random_frame_tick && data.ticks_per_frame != 0)
        it.frame_tick = static_cast<int8_t>(game_random_modulo(data.ticks_per_frame));
    it.flags &= ~object_animation_mask;
}

void play_object_sound_if_visible(int16_t index, int16_t sound)
{
    const object &it = objects[index];
    const int32_t x = it.location.x >> world_one_bits, y = it.location.y >> world_one_bits;
    if (sound != NONE && get_cell_visibility(x, y))
        play_object_sound(index, sound);
}

// Frames and ticks are signed bytes, so counts compare as such.
uint32_t advance_frame(int16_t index, const sequence_header &data)
{
    object &it = objects[index];
    if (it.frame == 0 && it.frame_tick == 0)
        play_object_sound_if_visible(index, data.first_frame_sound);
    if (it.frame_tick >= it.ticks_per_frame)
        it.frame_tick = 0;
    if (++it.frame_tick < it.ticks_per_frame)
        return 0;

    uint32_t status = object_advanced_frame;
    const int8_t frame_count = static_cast<int8_t>(data.frame_count);
    bool is_past_end;
    if (it.flags & object_animates_backwards) {
        it.frame = static_cast<int8_t>(it.frame - 1);
        if ((is_past_end = it.frame < 0))
            it.frame = static_cast<int8_t>(frame_count - 1);
    } else {
        it.frame = static_cast<int8_t>(it.frame + 1);
        if ((is_past_end = it.frame >= frame_count))
            it.frame = static_cast<int8_t>(data.loop_frame);
    }
    if (is_past_end) {
        status |= object_finished_sequence;
        play_object_sound_if_visible(index, data.last_frame_sound);
    }
    if (it.frame == data.key_frame) {
        status |= object_reached_key_frame;
        play_object_sound_if_visible(index, data.key_frame_sound);
    }
    return status;
}

uint32_t advance_action(int16_t index)
{
    object &it = objects[index];
    if (it.action == object_action_none)
        return 0;
    it.action_tick = static_cast<int8_t>(it.action_tick + 1);
    if (it.action_tick <= it.action_ticks)
        return 0;
    if (it.action == object_action_holds) {
        it.action_tick = it.action_ticks;
        return 0;
    }
    if (it.action == object_action_starts_to_shimmer) {
        it.action = object_action_shimmers;
        it.action_ticks = static_cast<int8_t>((index * 17 & 63) + 60);
    }
    it.action_tick = 0;
    return object_finished_action;
}

} // namespace

void set_object_sequence(int16_t index, int16_t sequence, int16_t speed, int16_t action, int16_t action_ticks, uint16_t flags)
{
    object &it = objects[index];
    const collection_sequence *reference = sequence == NONE ? nullptr : get_sequence_reference(it.collection, sequence);
    if (!reference) {
        it.flags |= object_is_hidden;
        return;
    }
    const sequence_header &data = reference->header;
    const bool gets_its_height = it.sequence == NONE;
    if (sequence != it.sequence || flags & sequence_restarts)
        start_sequence(it, sequence, data, speed, flags);
    it.radius = static_cast<int16_t>(data.radius * it.scale >> 8);
    it.lowest = static_cast<int16_t>(data.lowest_point * it.scale >> 8);
    it.highest = static_cast<int16_t>(data.highest_point * it.scale >> 8);
    if (gets_its_height && it.flags & object_is_in_media)
        refresh_media_flags(index);

    if (action == object_action_none) {
        action = data.action;
        action_ticks = static_cast<int16_t>(std::max(1, data.action_ticks * speed >> 8));
    }
    if (it.action < object_action_starts_to_shimmer || it.action > object_action_shimmers) {
        it.action = static_cast<uint8_t>(action);
        it.action_ticks = static_cast<int8_t>(action_ticks);
        it.action_tick = static_cast<int8_t>(flags & sequence_random_action_tick ? game_random_modulo(action_ticks) : 0);
    }
    if (!(it.keep_hidden & 1))
        it.flags &= ~object_is_hidden;
}

void animate_object(int16_t index)
{
    object &it = objects[index];
    if (it.flags & object_is_hidden)
        return;
    uint32_t status = 0;
    if (it.ticks_per_frame > 0)
        if (const collection_sequence *reference = get_sequence_reference(it.collection, it.sequence))
            status = advance_frame(index, reference->header);
    status |= advance_action(index);
    it.flags = (it.flags & ~object_animation_mask) | status;
}

int32_t get_object_sequence_duration(int16_t index)
{
    const object &it = objects[index];
    const sequence_header *data = get_sequence_data(it.collection, it.sequence);
    return data ? data->frame_count * data->ticks_per_frame : 0;
}

void play_object_sound(int16_t index, int16_t sound) { play_sound(sound, index, &objects[index].location, 256); }

void get_object_point(int16_t which, int16_t index, world_point3d *point)
{
    const object &it = objects[index];
    *point = it.location;
    if (which == object_point_middle)
        point->z += (it.lowest + it.highest) >> 1;
}

void get_object_key_point(int16_t index, int16_t sequence, int16_t frame, angle facing, world_point3d *point)
{
    const object &it = objects[index];
    *point = it.location;
    const sequence_header *data = get_sequence_data(it.collection, sequence);
    const sequence_frame *key =
        data ? get_sequence_frame(it.collection, sequence, frame == NONE ? data->key_frame : frame) : nullptr;
    if (!key)
        return;
    const int32_t depth = key->key_depth * it.scale >> 8;
    int32_t lateral = key->key_lateral * it.scale >> 8;
    if (it.flags & object_is_mirrored)
        lateral = -lateral;
    const int32_t cosine = cosine_of(-facing), sine = sine_of(-facing);
    point->x += wrap_add(wrap_multiply(depth, cosine), wrap_multiply(lateral, sine)) >> 14;
    point->y += wrap_subtract(wrap_multiply(lateral, cosine), wrap_multiply(depth, sine)) >> 14;
    point->z += key->key_height * it.scale >> 8;
}

// Movement.

namespace {

constexpr int32_t edge_margin = 992;
constexpr int32_t climb_per_tick = 32; // of objects that keep their height
constexpr int32_t model_search_height = 4096;

// One object's step, on its way from the old point to the new one.
struct object_step {
    int16_t index;
    object &it;
    const object_definition &definition;
    world_point3d point;
    const mesh_cell *cell;
    int32_t ground = 0;
    int32_t height_above_ground = 0;
    world_vector3d normal{};
    bool is_in_media = false;
    bool has_collided = false;
    uint32_t result = 0;
    uint32_t movement_flags = 0;
};

void bounce_off_map_edge(int32_t &position, int16_t &velocity, int32_t size, uint32_t &result)
{
    if (position >= edge_margin && position < size - edge_margin)
        return;
    position = position < edge_margin ? edge_margin : size - edge_margin - 1;
    velocity = static_cast<int16_t>(-velocity);
    result |= object_hit_map_edge;
}

void find_ground(object_step &step)
{
    step.cell = get_cell_at_point(step.point.x, step.point.y);
    step.ground = get_mesh_height(step.point, surface_ground);
    if (cell_has_media(*step.cell)) {
        step.is_in_media = point_in_media_coverage(step.point.x >> 6, step.point.y >> 6);
        if (step.it.flags & object_floats)
            step.ground = step.cell->media_height;
    }
}

// Over a model, the height at which a plumb line meets it.
int32_t find_kept_height(const object_step &step)
{
    const int32_t surface = get_mesh_height(step.point, surface_top);
    if (surface != no_height)
        return surface + step.it.height_above_surface;
    const world_point3d above = {step.point.x, step.point.y, model_search_height};
    world_point3d below = {step.point.x, step.point.y, -model_search_height};
    world_vector3d normal;
    const int16_t model = step.cell->model;
    if (model == NONE || !model_intersect_segment(model, above, &below, &normal, 0))
        return step.it.location.z;
    return below.z + step.it.height_above_surface;
}

void rise_or_fall(object_step &step)
{
    object &it = step.it;
    if (step.definition.flags & object_keeps_height) {
        step.point.z += std::clamp(find_kept_height(step) - it.location.z, -climb_per_tick, climb_per_tick);
        return;
    }
    const int16_t gravity = step.definition.gravity, terminal = step.definition.terminal_velocity;
    const bool is_highest = gravity > 0 && terminal > 0;
    if (terminal == 0 || (is_highest ? it.velocity.k < terminal : it.velocity.k > terminal))
        it.velocity.k = static_cast<int16_t>(it.velocity.k + gravity);
    step.point.z += it.velocity.k;
}

void hit_floor_or_ceiling(object_step &step, const mesh_header &map)
{
    if (step.point.z < step.ground) {
        step.result |= object_hit_ground;
        step.has_collided = true;
        step.point.z = step.ground;
        if (step.is_in_media) {
            step.movement_flags |= object_is_in_media;
            if (step.ground == step.cell->media_height) {
                step.normal = {0, 0, -trig_one};
                return;
            }
        }
        const mesh_normal *normal = get_mesh_normal(step.point);
        step.normal = {normal->x, normal->y, normal->z};
    } else if (map.flags & map_has_ceiling && step.point.z > map.ceiling_height) {
        step.result |= object_hit_ceiling;
        step.has_collided = true;
        step.point.z = map.ceiling_height;
        step.normal = {0, 0, trig_one};
    }
}

void enter_or_leave_media(object_step &step)
{
    const bool was_in_media = step.it.flags & object_is_in_media;
    if (step.is_in_media && step.point.z < step.cell->media_height) {
        if (!was_in_media)
            step.result |= object_entered_media;
        step.movement_flags |= object_is_in_media;
        if (step.point.z + step.it.highest < step.cell->media_height)
            step.movement_flags |= object_is_under_media;
    } else if (was_in_media) {
        step.result |= object_left_media;
    }
}

// False: there is no place for the object where it was stopped.
bool collide_with_models(object_step &step)
{
    int16_t model;
    if (!models_collide_with_segment(step.it.location, &step.point, &step.normal, &model, step.it.radius))
        return true;
    step.result |= object_hit_ground;
    step.has_collided = true;
    return point_is_on_mesh(step.point.x, step.point.y) && step.point.z >= get_mesh_height(step.point, surface_ground);
}

// Moves the point out of the other object, to the side from which it came.
void push_out_of_object(object_step &step, const object &other, int32_t radius, int32_t low, int32_t high)
{
    const int32_t rise_before = other.location.z - step.it.location.z;
    if (rise_before < low) {
        step.normal = {0, 0, trig_one};
        step.point.z = other.location.z + other.highest;
    } else if (rise_before > high) {
        step.normal = {0, 0, -trig_one};
        step.point.z = other.location.z + other.lowest;
    } else {
        const angle direction = get_direction(other.location, step.point);
        const int32_t cosine = cosine_of(direction), sine = sine_of(direction);
        step.normal = {static_cast<int16_t>(cosine), static_cast<int16_t>(sine), 0};
        step.point.x = other.location.x + (cosine * (radius + 32) >> 14);
        step.point.y = other.location.y + (sine * (radius + 32) >> 14);
    }
}

// False: the object stops here.
bool collide_with_object(object_step &step, int16_t other_index)
{
    const object &other = objects[other_index];
    const object &it = step.it;
    if ((other.flags & (object_is_solid | object_is_hidden)) != object_is_solid || other_index == step.index ||
        other_index == it.ignored_object)
        return true;
    const int32_t dx = step.point.x - other.location.x, dy = step.point.y - other.location.y;
    const int32_t radius = it.radius + other.radius;
    if (dx >= radius || dx <= -radius || dy >= radius || dy <= -radius ||
        int64_t{dx} * dx + int64_t{dy} * dy >= int64_t{radius} * radius)
        return true;
    const int32_t rise = other.location.z - step.point.z;
    const int32_t low = it.lowest - other.highest, high = it.highest - other.lowest;
    if (rise <= low || rise >= high)
        return true;

    if (step.result & object_hit_object) {
        step.result |= object_hit_second_object;
        return false;
    }
    push_out_of_object(step, other, radius, low, high);
    step.result |= object_hit_object | static_cast<uint32_t>(other_index) << 16;
    if ((it.flags | other.flags) & object_is_soft)
        step.result |= object_hit_softly;
    step.has_collided = true;
    return other.owner_kind != owner_projectile;
}

// Looks into the cell of the point and the three that lie nearest to it. False: the object stops.
bool collide_with_objects(object_step &step)
{
    const int32_t x = step.point.x >> world_one_bits, y = step.point.y >> world_one_bits;
    const int32_t beside = x + ((step.point.x & 511) > 255 ? 1 : -1);
    const int32_t below = y + ((step.point.y & 511) > 255 ? 1 : -1);
    const int32_t cells[4][2] = {{x, y}, {beside, y}, {x, below}, {beside, below}};
    for (const int32_t(&cell)[2] : cells) {
        if (!cell_is_on_mesh(cell[0], cell[1]))
            continue;
        for (int16_t other = get_mesh_cell(cell[0], cell[1])->first_object; other != NONE; other = objects[other].next_object)
            if (!collide_with_object(step, other))
                return false;
    }
    return true;
}

void bounce_or_rest(object_step &step)
{
    object &it = step.it;
    int32_t elasticity = step.definition.elasticity;
    const int32_t slope = std::abs(step.normal.k);
    if (!(step.result & object_hit_object) && slope < 2048 && elasticity < 192) // steep surfaces are livelier
        elasticity += (192 - elasticity) * (2048 - slope) >> 11;

    world_vector3d reflected;
    reflect_vector3d(it.velocity, step.normal, reflected);
    it.velocity = {
        static_cast<int16_t>(elasticity * reflected.i >> 8),
        static_cast<int16_t>(elasticity * reflected.j >> 8),
        static_cast<int16_t>(elasticity * reflected.k >> 8),
    };
    const int32_t speed = std::abs(it.velocity.i) + std::abs(it.velocity.j) + std::abs(it.velocity.k);
    if (step.result & object_hit_ground && speed < 5 && step.definition.gravity < 1) { // else it rises again
        it.velocity = {};
        step.movement_flags |= object_is_at_rest | object_came_to_rest;
        if (step.is_in_media && step.ground == step.cell->media_height)
            step.movement_flags |= object_rests_on_media;
    }
}

uint32_t stop_object(object_step &step)
{
    const int32_t surface = get_mesh_height(step.it.location, surface_top);
    if (surface != no_height) // on a roof it stays: under the building nobody would find it again
        step.it.location.z = surface;
    step.it.velocity = {};
    return step.result;
}

void finish_step(object_step &step)
{
    object &it = step.it;
    keep_on_mesh(step.point);
    if (get_cell_at_point(it.location.x, it.location.y) != get_cell_at_point(step.point.x, step.point.y)) {
        step.result |= object_changed_cell;
        remove_object_from_mesh(step.index);
        it.location = step.point;
        add_object_to_mesh(step.index);
    }
    it.location = step.point;
    it.height_above_ground = static_cast<int16_t>(step.height_above_ground);
    it.flags = (it.flags & ~object_movement_mask) | step.movement_flags;
    if (it.attached_object != NONE)
        get_object_location(objects[it.attached_object]) = get_object_location(it);
}

} // namespace

uint32_t move_object(int16_t index)
{
    object &it = objects[index];
    const mesh_header &map = *get_mesh_header();
    object_step step{.index = index, .it = it, .definition = get_definition_of(it), .point = it.location, .cell = nullptr};

    step.point.x += it.velocity.i;
    step.point.y += it.velocity.j;
    bounce_off_map_edge(step.point.x, it.velocity.i, loaded_mesh.width(), step.result);
    bounce_off_map_edge(step.point.y, it.velocity.j, loaded_mesh.height(), step.result);
    find_ground(step);
    rise_or_fall(step);
    hit_floor_or_ceiling(step, map);
    step.height_above_ground = step.point.z - step.ground;
    enter_or_leave_media(step);

    const bool has_moved = step.point.x != it.location.x || step.point.y != it.location.y || step.point.z != it.location.z;
    if (has_moved && !(step.definition.flags & object_ignores_collisions) && !(it.flags & object_passes_through))
        if (!collide_with_models(step) || !collide_with_objects(step))
            return stop_object(step);

    if (step.has_collided && !(step.result & object_hit_softly))
        bounce_or_rest(step);
    finish_step(step);
    return step.result;
}

// Damage.

const int16_t *get_effect_modifiers(const object &it)
{
    if (const monster *unit = get_monster_of(it); unit && unit->carried_artifact != NONE)
        if (const artifact_definition *artifact = get_artifact_definition(unit->carried_artifact))
            return artifact->bonus_effect_modifiers;
    return get_definition_of(it).effect_modifiers;
}

namespace {

bool remains_after_detonation(const object &it)
{
    if (it.owner_kind != owner_projectile)
        return false;
    const projectile *flying = projectiles.get(it.owner);
    const projectile_definition *definition = flying ? get_projectile_definition(flying->definition) : nullptr;
    return definition && definition->flags & projectile_remains_after_detonation;
}

constexpr int32_t missed = INT32_MIN;

int32_t weigh_damage(const damage_definition &damage, int32_t amount, int32_t chance, const int16_t *modifiers)
{
    switch (damage.type) {
    case damage_explosion: return modifiers[explosive_modifier] * amount >> 8;
    case damage_magical:
    case damage_fire: return modifiers[fire_modifier] * amount >> 8;
    case damage_explosive_electricity: return modifiers[electrical_modifier] * amount >> 8;
    case damage_gas: return modifiers[gas_modifier] * amount >> 8;
    default:
        if (game_random() < chance)
            return missed;
        const int32_t harm =
            modifiers[damage.flags & damage_is_from_missile ? kinetic_modifier : slashing_modifier] * amount >> 8;
        return harm == 0 ? missed : harm;
    }
}

} // namespace

bool damage_object(
    int16_t index, const damage_definition &damage, int16_t amount, int32_t chance, uint16_t *result, int16_t *damage_done)
{
    object &it = objects[index];
    const int16_t *modifiers = get_effect_modifiers(it);
    *result = 0;
    *damage_done = 0;
    if (damage.flags & damage_can_paralyse && modifiers[paralysis_modifier])
        *result |= damage_result_paralyses;
    if (damage.flags & damage_can_confuse && modifiers[confusion_modifier])
        *result |= damage_result_confuses;
    if (damage.flags & damage_can_stun)
        *result |= damage_result_stuns;
    if (damage.type == damage_charm && modifiers[confusion_modifier])
        *result |= damage_result_charms;

    int32_t harm = damage.type == damage_charm ? 0 : weigh_damage(damage, amount, chance, modifiers);
    if (harm <= get_definition_of(it).minimum_damage) {
        *result |= damage_result_missed;
        return false;
    }
    harm = std::min<int32_t>(harm, it.vitality);
    if (damage.flags & damage_cannot_be_healed)
        it.maximum_vitality = static_cast<int16_t>(it.maximum_vitality - harm);
    it.vitality = static_cast<int16_t>(it.vitality - harm);
    *damage_done = static_cast<int16_t>(harm);
    return it.vitality < 1 && !remains_after_detonation(it);
}

// For drawing and aiming.

void get_object_frame(object_frame *result, const world_point3d &viewer, int16_t index)
{
    const object &it = objects[index];
    *result = {it.sequence, it.frame, it.view, it.action, 0};
    if (it.action_ticks > 0)
        result->action_progress = static_cast<uint16_t>(it.action_tick * 65535 / it.action_ticks);
    const sequence_header *data = get_sequence_data(it.collection, it.sequence);
    if (data && data->view_count > 1 && !(data->flags & sequence_has_no_rotation)) {
        const uint16_t turned = static_cast<uint16_t>(get_direction(it.location, viewer) - it.facing);
        const int32_t view = (turned * data->view_count + half_circle) >> 16;
        result->view = static_cast<int16_t>(view == data->view_count ? 0 : view);
    }
}

int16_t find_object_along_line(int16_t self, const world_point3d &point, angle facing, angle elevation, int32_t extra_radius)
{
    constexpr int32_t reach = 1024, tolerance = 170;
    const int32_t x0 = point.x >> world_one_bits, y0 = point.y >> world_one_bits;
    int16_t nearest = NONE;
    int32_t least = reach;
    for (int32_t y = y0 - 1; y <= y0 + 1; ++y)
        for (int32_t x = x0 - 1; x <= x0 + 1; ++x) {
            if (!cell_is_on_mesh(x, y))
                continue;
            for (int16_t index = get_mesh_cell(x, y)->first_object; index != NONE; index = objects[index].next_object) {
                const object &it = objects[index];
                if (index == self || (it.flags & (object_is_solid | object_is_hidden)) != object_is_solid)
                    continue;
                const int32_t dx = it.location.x - point.x, dy = it.location.y - point.y;
                const int32_t ahead = (dx * cosine_of(facing) + dy * sine_of(facing)) >> 14;
                const int32_t aside = std::abs((dy * cosine_of(facing) - dx * sine_of(facing)) >> 14);
                const int32_t height = point.z +
                    static_cast<int32_t>(static_cast<int64_t>(ahead) * world_trig.tangent[trig_index(elevation)] >> 14);
                if (ahead >= 1 && ahead < least && aside < extra_radius + it.radius + tolerance &&
                    height > it.location.z + it.lowest - tolerance && height < it.location.z + it.highest + tolerance) {
                    nearest = index;
                    least = ahead;
                }
            }
        }
    return nearest;
}

} // namespace vask
