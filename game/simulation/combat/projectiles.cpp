#include "simulation/combat/projectiles.h"

#include "simulation/combat/carried_objects.h"
#include "simulation/effects/fire.h"
#include "simulation/effects/lightning.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/effects/mesh_effects.h"
#include "simulation/effects/particle_systems.h"
#include "simulation/match/flags.h"
#include "simulation/match/game_data.h"
#include "simulation/match/game_preferences.h"
#include "simulation/presentation.h"
#include "simulation/units/cell_squares.h"
#include "simulation/units/monsters.h"
#include "simulation/world/markers.h"
#include "simulation/world/media.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/objects.h"
#include "simulation/world/wind.h"

#include <algorithm>
#include <utility>

namespace vask {

data_array_of<projectile> projectiles{"projectile", 1024};

namespace {

// The looks of pieces of stone and of burnt or electrified bodies.
struct {
    int16_t stone = NONE;    // 'indc'
    int16_t electric = NONE; // 'inst'
} built_in_projectiles;

// A projectile that detonates at once starts a group at once, which may hold more of its kind. All that
// follows from one outermost call shares a number of launches, far more than there are records. So do all
// calls of a tick: a thousand projectiles that each start such a chain would make it last for minutes.
class chain_reaction {
public:
    static void start_tick() { launches_left_in_tick = launches_per_tick; }

    chain_reaction()
    {
        if (depth++ == 0)
            launches_left = std::min(launches_per_chain, launches_left_in_tick);
    }
    ~chain_reaction() { --depth; }

    bool take_launch()
    {
        if (launches_left == 0)
            return false;
        --launches_left;
        --launches_left_in_tick;
        return true;
    }

private:
    static constexpr int32_t launches_per_chain = 8192, launches_per_tick = 65536;
    static inline int32_t depth = 0, launches_left = 0, launches_left_in_tick = 0;
};

int16_t draw(const short_range &range) { return static_cast<int16_t>(range.lower + game_random_below(range.delta)); }

bool is_hidden_gore(const projectile_definition &it)
{
    return it.flags & projectile_is_bloody && game_preference_is_set(preference_reduced_gore);
}

void leave_stain(const projectile_definition &it, int16_t sequence, const world_point2d &place)
{
    if (is_hidden_gore(it))
        game_random(); // as the stain would have: the other players may see it
    else
        new_mesh_stain(it.collection, sequence, place);
}

int16_t get_look_contrail(uint16_t projectile_flags, int16_t own_contrail)
{
    return projectile_flags & projectile_has_stone_look   ? built_in_projectiles.stone
        : projectile_flags & projectile_has_electric_look ? built_in_projectiles.electric
                                                          : own_contrail;
}

void delete_projectile(int16_t index)
{
    delete_object(projectiles[index].object);
    delete_datum(projectiles, index);
}

// What a faded bolt has left behind does nothing more. It keeps its record, as on every machine, until
// there is no other.
bool delete_stranded_projectile()
{
    for (int16_t index = 0; index < projectiles.high_water_count; ++index) {
        const projectile *it = projectiles.get(index);
        if (it && it->lightning != NONE && !lightning_bolts.get(it->lightning, it->lightning_identifier)) {
            delete_projectile(index);
            return true;
        }
    }
    return false;
}

int16_t new_projectile_record()
{
    const int16_t index = new_datum(projectiles);
    return index == NONE && delete_stranded_projectile() ? new_datum(projectiles) : index;
}

bool lies_under_media(const world_point3d &point)
{
    return cell_has_media(*get_cell_at_point(point.x, point.y)) && point.z < get_mesh_height(point, surface_media);
}

world_vector3d draw_launch_velocity(const projectile_definition &definition, const world_vector3d &velocity)
{
    const int32_t inertia = draw(definition.inertia);
    world_vector3d result{static_cast<int16_t>(velocity.i * inertia >> 8), static_cast<int16_t>(velocity.j * inertia >> 8),
        static_cast<int16_t>(velocity.k * inertia >> 8)};
    if (const int32_t spread = definition.random_initial_velocity)
        for (int16_t *component : {&result.i, &result.j, &result.k})
            *component = static_cast<int16_t>(*component + game_random_below(2 * spread + 1) - spread);
    const fixed_vector3d *wind = get_wind_velocity();
    if (definition.flags & projectile_is_affected_by_wind && wind) {
        result.i = static_cast<int16_t>(result.i + (wind->i >> 16));
        result.j = static_cast<int16_t>(result.j + (wind->j >> 16));
        result.k = static_cast<int16_t>(result.k + (wind->k >> 16));
    }
    return result;
}

int16_t new_projectile_object(
    int16_t index, const projectile_definition &definition, const new_projectile_request &request, const world_point3d &origin)
{
    const object_definition &body = *object_definitions.get(definition.object_definition);
    object_placement placement;
    placement.definition = static_cast<uint8_t>(definition.object_definition);
    placement.owner_kind = owner_projectile;
    placement.owner = index;
    placement.scale = static_cast<int16_t>(body.scale + game_random_below(body.scale_range));
    placement.location.location = origin;
    placement.location.velocity = draw_launch_velocity(definition, request.velocity);
    placement.location.height_above_ground = static_cast<int16_t>(request.height_above_ground);
    placement.location.facing = request.facing;
    placement.location.spin = request.spin;
    placement.collection = definition.collection;
    placement.shading_table = static_cast<uint8_t>(std::max<int16_t>(definition.color_table, 0));
    if (definition.flags & projectile_is_media_surface_effect)
        placement.location.location.z = get_cell_at_point(origin.x, origin.y)->media_height;
    return new_object(placement);
}

void fill_projectile(projectile &it, const projectile_definition &definition, const new_projectile_request &request)
{
    const object &body = objects[it.object];
    it.flags = request.flags;
    it.definition = request.definition;
    it.lifespan_left = draw(definition.lifespan);
    it.delay_left = draw(definition.delay);
    it.owner_unit_type = it.owner = it.lightning = it.delayed_group = NONE;
    it.closest_distance = NONE;
    it.damage_scale = request.damage_scale;
    it.contrail_frequency = definition.initial_contrail_frequency;
    it.target_monster = request.target_monster;
    it.precipitation_chance = get_precipitation_chance(body.location);
    if (definition.flags & projectile_is_guided)
        it.guided_speed = integer_square_root(static_cast<uint32_t>(body.velocity.i * body.velocity.i) +
            static_cast<uint32_t>(body.velocity.j * body.velocity.j));
    if (request.flags & projectile_has_target_point)
        it.target_point = request.target_point;
}

void give_object_its_looks(projectile &it, const projectile_definition &definition)
{
    object &body = objects[it.object];
    struct {
        uint32_t definition_flag, object_flags;
    } constexpr looks[] = {
        {projectile_passes_through_target, object_is_soft},
        {projectile_floats, object_floats},
        {projectile_is_media_surface_effect, object_ignores_media_surface},
        {projectile_cannot_be_accelerated, object_passes_through},
    };
    for (const auto &look : looks)
        if (definition.flags & look.definition_flag)
            body.flags |= look.object_flags;
    if (is_hidden_gore(definition))
        body.flags |= object_is_not_drawn;
    if (definition.flags & projectile_bloodies_landscape)
        body.flags &= ~(object_is_in_media | object_is_under_media);
    body.flags &= ~(object_is_at_rest | object_came_to_rest);

    const int16_t speed = draw(definition.animation_rate);
    const bool starts_at_first_frame = definition.flags & projectile_detonates_when_animation_loops;
    set_object_sequence(it.object, definition.flight_sequence, speed, 0, 0,
        sequence_random_view | (starts_at_first_frame ? 0 : sequence_random_frame | sequence_random_frame_tick));
    if (it.delay_left)
        body.flags |= object_is_hidden;
    if (definition.flags & projectile_can_animate_backwards && game_random() & 1)
        body.flags |= object_animates_backwards;
    if (definition.flags & projectile_can_be_mirrored) {
        if (game_random() & 1)
            body.flags |= object_is_mirrored;
        if (!(definition.flags & projectile_cannot_be_mirrored_vertically) && game_random() & 1)
            body.flags |= object_is_upside_down;
    }
    if (is_explosive(definition))
        body.flags |= object_is_blasted_first;
    if (definition.object_group != NONE)
        body.geometry = static_cast<uint8_t>(definition.object_group);
}

void inherit_from_others(projectile &it, const projectile_definition &definition, const new_projectile_request &request)
{
    object &body = objects[it.object];
    if (const monster *owner = monsters.get(request.owner)) {
        it.owner_unit_type = owner->unit_definition;
        it.owner = request.owner;
        body.ignored_object = owner->object;
    }
    if (const object *source = objects.get(request.source_object); source && source->collection == body.collection) {
        if (definition.flags & projectile_uses_owner_colors) {
            body.shading_table = source->shading_table;
            body.tint = source->tint;
        }
        if (source->sequence == body.sequence) {
            body.frame = source->frame;
            body.view = source->view;
        }
    }
    if (const projectile *parent = projectiles.get(request.parent_projectile)) {
        it.damage_scale = parent->damage_scale;
        it.owner_unit_type = parent->owner_unit_type;
        it.owner = parent->owner;
        if (request.target_monster == NONE)
            it.target_monster = parent->target_monster;
    }
    if (monster *target = monsters.get(it.target_monster); target && definition.flags & projectile_marks_target_as_chosen)
        get_body(*target).flags |= object_was_chosen;
    if (it.flags & projectile_has_stone_look)
        body.tint = object_tint_stone;
    if (it.flags & projectile_has_electric_look)
        body.tint = object_tint_electric;
    if (definition.flags & projectile_is_centered_on_target)
        it.flags |= projectile_detonation_pending;
}

bool start_bolt(projectile &it, const projectile_definition &definition)
{
    const monster *owner = monsters.get(it.owner), *target = monsters.get(it.target_monster);
    new_lightning_request request;
    request.definition = definition.lightning;
    request.origin = objects[it.object].location;
    request.origin_object = owner ? owner->object : NONE;
    if (target) {
        request.target_object = target->object;
        get_object_point(object_point_middle, target->object, &request.end);
    } else if (it.flags & projectile_has_target_point) {
        request.end = it.target_point;
    } else {
        return false;
    }
    it.lightning = new_lightning(request);
    if (it.lightning == NONE)
        return false;
    it.lightning_identifier = lightning_bolts[it.lightning].identifier;
    return true;
}

int16_t get_target_object(const projectile &it)
{
    const monster *target = monsters.get(it.target_monster);
    return target ? target->object : NONE;
}

// What a projectile's tick comes to. A later event replaces an earlier one.
enum class outcome { none, detonates, is_promoted, ends };

void start_delayed_projectile(int16_t index)
{
    const projectile &it = projectiles[index];
    const uint16_t identifier = it.identifier;
    object &body = objects[it.object];
    if (it.delayed_group != NONE) {
        projectile_group_request request;
        request.group = it.delayed_group;
        request.source_object = request.origin_object = it.object;
        request.owner = it.owner;
        request.point = {body.location.x, body.location.y, 0};
        new_projectile_group(request);
    }
    if (it.identifier == identifier && !(body.keep_hidden & 1))
        body.flags &= ~object_is_hidden;
}

void re_aim(projectile &it, const projectile_definition &definition)
{
    const int16_t target_object = get_target_object(it);
    object &body = objects[it.object];
    if (target_object == NONE || body.flags & object_came_to_rest)
        return;
    const world_point3d &target = objects[target_object].location;
    const angle flies = arctangent(body.velocity.i, body.velocity.j);
    const angle wanted = get_direction(body.location, target);
    const int32_t turn = signed_angle_difference(flies, wanted);
    if (!turn)
        return;
    const int32_t largest_turn = static_cast<uint16_t>(8 * definition.guided_turning_speed);
    const angle facing =
        std::abs(turn) <= largest_turn ? wanted : static_cast<angle>(flies + (turn > 0 ? largest_turn : -largest_turn));
    body.velocity.i = static_cast<int16_t>(cosine_of(facing) * it.guided_speed >> 14);
    body.velocity.j = static_cast<int16_t>(sine_of(facing) * it.guided_speed >> 14);
}

constexpr uint32_t detonates_when_animated = // at rest, too
    projectile_detonates_when_transfer_loops | projectile_detonates_when_animation_loops;

void animate(projectile &it, const projectile_definition &definition, outcome &result)
{
    constexpr uint32_t animates_anyway = projectile_animates_at_rest | detonates_when_animated;
    if (objects[it.object].flags & object_came_to_rest && !(definition.flags & animates_anyway))
        return;
    animate_object(it.object);
    const uint32_t status = objects[it.object].flags;
    if ((status & object_finished_sequence && definition.flags & projectile_detonates_when_animation_loops) ||
        (status & object_finished_action && definition.flags & projectile_detonates_when_transfer_loops)) {
        it.flags &= ~projectile_is_harmless;
        result = outcome::detonates;
    }
}

// What takes an object's place, or starts where it is and moves on with it.
new_projectile_request launch_from(int16_t object_index, int16_t definition)
{
    const object &body = objects[object_index];
    new_projectile_request request;
    request.definition = definition;
    request.origin = body.location;
    request.velocity = body.velocity;
    request.height_above_ground = static_cast<uint16_t>(body.height_above_ground);
    request.facing = body.facing;
    request.spin = body.spin;
    request.source_object = object_index;
    return request;
}

new_projectile_request launch_from_projectile(int16_t index, int16_t definition)
{
    new_projectile_request request = launch_from(projectiles[index].object, definition);
    request.parent_projectile = index;
    return request;
}

void leave_contrail(int16_t index, const projectile_definition &definition)
{
    projectile &it = projectiles[index];
    if (definition.contrail_projectile == NONE || objects[it.object].flags & object_is_under_media ||
        it.contrails_made >= definition.maximum_contrails)
        return;
    if (it.contrail_ticks++ <= definition.ticks_between_contrails || game_random() > it.contrail_frequency)
        return;
    ++it.contrails_made;
    it.contrail_ticks = 0;
    const int32_t step = definition.contrail_frequency_delta, wanted = definition.final_contrail_frequency,
                  now = it.contrail_frequency;
    it.contrail_frequency = static_cast<uint16_t>(now < wanted ? std::min(now + step, wanted) : std::max(now - step, wanted));
    new_projectile(launch_from_projectile(index, get_look_contrail(it.flags, definition.contrail_projectile)));
}

void splash(int16_t index, const projectile_definition &definition)
{
    int16_t kind = definition.splash_type <= splash_large ? definition.splash_type : NONE;
    if (definition.flags & projectile_bloodies_landscape)
        kind = splash_bloody;
    if (definition.flags & projectile_floats)
        kind = splash_floating;
    if (definition.flags & projectile_is_on_fire)
        kind = splash_steam;
    const int16_t group = kind < 0 ? NONE : get_media_projectile_group(kind);
    if (group == NONE)
        return;
    const projectile &it = projectiles[index];
    const object &body = objects[it.object];
    projectile_group_request request;
    request.flags = group_velocity_given | group_position_given;
    request.group = group;
    request.source_object = request.origin_object = it.object;
    request.owner = it.owner;
    request.point = {body.location.x, body.location.y, get_cell_at_point(body.location.x, body.location.y)->media_height};
    request.velocity = {body.velocity.i, body.velocity.j, static_cast<int16_t>(2 * std::abs(body.velocity.k))};
    new_projectile_group(request);
}

void touch(projectile &it, const projectile_definition &definition, uint32_t moved, int16_t &target_object, outcome &result)
{
    object &body = objects[it.object];
    if (moved & object_hit_object) {
        target_object = static_cast<int16_t>(moved >> 16);
        body.ignored_object = target_object;
        if (const object &other = objects[target_object]; other.owner_kind == owner_monster)
            it.target_monster = other.owner;
    }
    if (game_random() <= definition.detonation_frequency) {
        const bool is_slow = std::abs(body.velocity.i) < 16 && std::abs(body.velocity.j) < 16 && std::abs(body.velocity.k) < 16;
        if (definition.damage.type != damage_kinetic || !is_slow)
            result = outcome::detonates;
    } else if (moved & object_hit_ground && definition.bounce_sequence != NONE) {
        const world_point2d point = without_height(body.location);
        if (distance2d(point, it.last_stain_point) >= 64) {
            leave_stain(definition, definition.bounce_sequence, point);
            it.last_stain_point = point;
        }
    }
    if (definition.flags & projectile_contrail_resets_after_bouncing)
        it.contrail_frequency = definition.initial_contrail_frequency;
}

void follow_target_point(projectile &it, outcome &result)
{
    object &body = objects[it.object];
    const int32_t distance = distance2d(body.location, it.target_point);
    if (it.closest_distance == NONE || distance < it.closest_distance) {
        it.closest_distance = distance;
    } else if (distance > it.closest_distance + 64) {
        result = outcome::detonates;
        it.guided_speed = 0;
        body.velocity.i = body.velocity.j = 0;
    }
}

// If all that lies for good kept its record and its object, a long battle would run out of them, and nobody could
// shoot or strike any more. So once they grow scarce, what just lies there gives its record back, and what a unit
// has shot and none can use is gone.
bool wastes_its_record(const projectile &it, const projectile_definition &definition)
{
    const bool burns_on = definition.flags & projectile_animates_at_rest && it.owner == NONE; // a torch on the map
    return projectiles.active_count > projectiles.maximum_count / 2 && !it.lifespan_left && !burns_on &&
        !(definition.flags & detonates_when_animated);
}

bool wastes_its_object(const projectile &it, const projectile_definition &definition)
{
    return objects.active_count > objects.maximum_count - projectiles.maximum_count && it.owner != NONE &&
        !is_explosive(definition) && !some_unit_takes_projectile(it.definition);
}

struct projectile_tick {
    outcome result = outcome::none;
    int16_t target_object = NONE;
    uint32_t moved = 0;
    bool rebounds = false;
    bool has_expired = false;
};

void fly(int16_t index, const projectile_definition &definition, projectile_tick &tick)
{
    projectile &it = projectiles[index];
    const uint16_t identifier = it.identifier;
    object &body = objects[it.object];
    const bool was_at_rest = body.flags & object_came_to_rest;
    if (!was_at_rest)
        tick.moved = move_object(it.object);
    if (definition.flags & projectile_is_guided && it.flags & projectile_has_target_point)
        follow_target_point(it, tick.result);

    if (tick.moved & (object_entered_media | object_left_media)) {
        splash(index, definition);
        if (it.identifier != identifier)
            return;
        if (tick.moved & object_entered_media && game_random() <= definition.media_detonation_frequency)
            tick.result = outcome::detonates;
    }
    if (tick.moved & (object_hit_ground | object_hit_ceiling | object_hit_object)) {
        tick.rebounds = true;
        touch(it, definition, tick.moved, tick.target_object, tick.result);
    }
    if (!was_at_rest && body.flags & object_came_to_rest) {
        if (definition.flags & projectile_becomes_dormant_at_rest)
            tick.result = outcome::ends;
        else if (definition.flags & projectile_detonates_at_rest)
            tick.result = outcome::detonates;
        else if (tick.result == outcome::none && wastes_its_record(it, definition))
            tick.result = outcome::ends;
    }
    if (definition.flags & projectile_is_on_fire) {
        if (body.flags & object_is_in_media)
            tick.result = outcome::is_promoted;
        if (((game_data->game_time + index) & 31) == 0 && game_random() <= it.precipitation_chance)
            tick.result = outcome::is_promoted;
    }
    tick.has_expired = it.lifespan_left && --it.lifespan_left == 0; // without a lifespan it lasts
    if (tick.has_expired)
        tick.result = definition.flags & projectile_is_promoted_at_end_of_lifespan ? outcome::is_promoted : outcome::detonates;
    if (it.flags & projectile_detonation_pending || definition.flags & projectile_continually_detonates)
        tick.result = outcome::detonates;
}

// A bolt carries its projectile at its head. One that fades on the way leaves it behind.
void move_lightning_projectile(projectile &it, projectile_tick &tick)
{
    lightning_bolt *bolt = lightning_bolts.get(it.lightning, it.lightning_identifier);
    if (!bolt)
        return;
    object &body = objects[it.object];
    body.velocity = {static_cast<int16_t>(bolt->head.x - body.location.x), static_cast<int16_t>(bolt->head.y - body.location.y),
        static_cast<int16_t>(bolt->head.z - body.location.z)};
    body.radius = 128;
    body.lowest = -64;
    body.highest = 64;
    body.flags &= ~object_is_at_rest;
    tick.moved = move_object(it.object);

    const int16_t hit_object = tick.moved & object_hit_object ? static_cast<int16_t>(tick.moved >> 16) : NONE;
    if (bolt->state == lightning_shocks) {
        remove_object_from_mesh(it.object);
        body.location = bolt->end;
        keep_on_mesh(body.location);
        add_object_to_mesh(it.object);
        if (objects.get(bolt->hit_object, bolt->hit_object_identifier))
            tick.target_object = bolt->hit_object;
        tick.result = outcome::detonates;
    } else if (hit_object != NONE && objects[hit_object].owner_kind == owner_monster) {
        tick.target_object = hit_object;
        it.target_monster = objects[hit_object].owner;
        bolt->hit_object = hit_object;
        bolt->hit_object_identifier = objects[hit_object].identifier;
        tick.result = outcome::detonates;
    } else if (tick.moved & object_hit_ground &&
        !(get_lightning_definition_flags(bolt->definition) & lightning_ignores_models)) {
        bolt->hit_object = NONE;
        const world_point3d end = bolt->head;
        retarget_lightning(it.lightning, nullptr, &end);
        tick.result = outcome::detonates;
    }
}

bool cannot_detonate(const projectile &it, const projectile_definition &definition)
{
    return it.flags & projectile_is_harmless &&
        !(definition.flags & (projectile_is_melee_attack | projectile_bloodies_landscape));
}

void finish_tick(int16_t index, const projectile_definition &definition, const projectile_tick &tick)
{
    const projectile &it = projectiles[index];
    if (tick.rebounds && tick.result != outcome::detonates && definition.rebound_sound != NONE)
        play_object_sound(it.object, definition.rebound_sound);
    switch (tick.result) {
    case outcome::none: break;
    case outcome::detonates:
        if (tick.has_expired && cannot_detonate(it, definition))
            delete_projectile(index);
        else if (definition.flags & projectile_is_only_destroyed_by_lifespan)
            detonate_projectile(nullptr, 0, index, NONE, it.lifespan_left > 0);
        else
            detonate_projectile(nullptr, 0, index, tick.target_object,
                definition.flags & projectile_remains_after_detonation || tick.moved & object_hit_softly);
        break;
    case outcome::is_promoted: promote_projectile(index); break;
    case outcome::ends: wastes_its_object(it, definition) ? delete_projectile(index) : end_projectile(index); break;
    }
}

void update_expiring_object(int16_t index)
{
    projectile &it = projectiles[index];
    animate_object(it.object);
    if (!(objects[it.object].flags & object_finished_action))
        return;
    if (it.owner != NONE)
        reveal_projectile_owner(index);
    delete_projectile(index);
}

// What it starts on its way may end the projectile itself, and another one take its place.
void update_projectile(int16_t index)
{
    projectile &it = projectiles[index];
    const uint16_t identifier = it.identifier;
    if (it.delay_left) {
        if (--it.delay_left)
            return;
        start_delayed_projectile(index);
        if (it.identifier != identifier)
            return;
    }
    if (it.definition == NONE) {
        update_expiring_object(index);
        return;
    }
    const projectile_definition &definition = *get_projectile_definition(it.definition);
    if (definition.flags & projectile_is_guided && (game_data->game_time & 7) == 7)
        re_aim(it, definition);

    projectile_tick tick;
    animate(it, definition, tick.result);
    leave_contrail(index, definition);
    if (it.identifier != identifier)
        return;
    if (definition.flags & projectile_is_lightning && it.lightning != NONE)
        move_lightning_projectile(it, tick);
    else
        fly(index, definition, tick);
    if (it.identifier == identifier)
        finish_tick(index, definition, tick);
}

damage_context describe_detonation(const projectile &it, const projectile_definition &definition)
{
    const object &body = objects[it.object];
    monster *owner = monsters.get(it.owner);
    damage_context context;
    context.owner_unit_type = it.owner_unit_type;
    context.owner = it.owner;
    context.owner_identifier = owner ? owner->identifier : 0;
    context.centre = body.location;
    context.velocity = body.velocity;
    context.scale = static_cast<int16_t>(it.damage_scale);
    if (definition.damage.flags & damage_proportional_to_mana && owner)
        context.mana = std::exchange(owner->mana, int16_t{0});
    if (definition.flags & projectile_continually_detonates)
        context.mode = damage_is_continual;
    return context;
}

void start_detonation_group(int16_t index, const projectile_definition &definition, const damage_context &context,
    int32_t fragment_speed, const world_point3d *point, int16_t target_object, uint16_t target_identifier)
{
    const projectile &it = projectiles[index];
    const bool is_harmless = it.flags & projectile_is_harmless, has_impact = context.mode & damage_reported_impact;
    projectile_group_request request;
    request.group = has_impact ? context.impact_group : definition.detonation_group;
    if (request.group == NONE)
        return;
    request.flags = (is_harmless ? group_is_harmless : 0u) | (it.flags & projectile_has_stone_look ? group_has_stone_look : 0u);
    request.speed = is_harmless ? fragment_speed : std::max<int32_t>(fragment_speed, definition.detonation_velocity);
    request.source_object = request.origin_object = it.object;
    request.owner = it.owner;
    if (has_impact && objects.get(target_object, target_identifier)) {
        request.source_object = target_object;
        get_object_point(object_point_middle, target_object, &request.point);
    } else if (point) {
        request.point = *point;
    } else {
        get_object_point(object_point_middle, it.object, &request.point);
    }
    new_projectile_group(request);
}

} // namespace

void initialize_projectiles()
{
    allocate_data_array(projectiles);
    initialize_projectile_definitions();
    add_monster_removal_hook(monster_removed_by_projectiles);
}

void initialize_projectiles_for_new_map()
{
    initialize_data_array(projectiles);
    chain_reaction::start_tick();
    initialize_projectile_definitions_for_new_map();
    built_in_projectiles = {load_optional_definition(projectile_definitions, "indc"_tag),
        load_optional_definition(projectile_definitions, "inst"_tag)};
}

void dispose_projectiles()
{
    dispose_data_array(projectiles);
    dispose_projectile_definitions();
}

void update_projectiles()
{
    chain_reaction::start_tick();
    for (int16_t index = 0; index < projectiles.high_water_count; ++index) // grows while projectiles start others
        if (projectiles.get(index))
            update_projectile(index);
}

int16_t new_projectile(const new_projectile_request &given)
{
    const projectile_definition *definition = get_projectile_definition(given.definition);
    chain_reaction chain;
    if (!definition || !chain.take_launch())
        return NONE;
    new_projectile_request request = given;
    if (definition->flags & projectile_chooses_nearby_target) {
        request.target_monster = choose_nearby_target(request.origin, definition->nearby_target_radius);
        if (request.target_monster == NONE)
            return NONE;
    }
    if (const monster *target = monsters.get(request.target_monster);
        target && definition->flags & projectile_is_centered_on_target)
        get_object_point(object_point_middle, target->object, &request.origin);
    keep_on_mesh(request.origin);
    if (definition->flags & projectile_is_on_fire && lies_under_media(request.origin))
        return NONE;

    const int16_t index = new_projectile_record();
    if (index == NONE)
        return NONE;
    projectile &it = projectiles[index];
    it.object = new_projectile_object(index, *definition, request, request.origin);
    if (it.object == NONE) {
        delete_datum(projectiles, index);
        return NONE;
    }
    fill_projectile(it, *definition, request);
    auto_camera_consider_object(it.object);
    give_object_its_looks(it, *definition);
    inherit_from_others(it, *definition, request);
    if (definition->flags & projectile_is_lightning && !start_bolt(it, *definition)) {
        delete_projectile(index);
        return NONE;
    }
    new_local_projectile_group_around(definition->local_projectile_group, it.object);
    if (definition->flight_sound != NONE)
        play_object_sound(it.object, definition->flight_sound);

    if (definition->flags & (projectile_detonates_immediately | projectile_is_melee_attack)) {
        const uint16_t identifier = it.identifier;
        if (definition->flags & projectile_detonates_immediately || it.target_monster != NONE) // else a blow into the air
            detonate_projectile(nullptr, 0, index, get_target_object(it), false);
        if (projectiles.get(index, identifier))
            delete_projectile(index);
        return NONE;
    }
    return index;
}

void new_projectile_group(const projectile_group_request &request)
{
    const projectile_group_definition *group = get_projectile_group_definition(request.group);
    const object *origin = objects.get(request.origin_object);
    if (!group || !origin)
        return;
    if (!(request.flags & group_is_harmless)) {
        if (group->mesh_effect != NONE)
            new_mesh_effect({group->mesh_effect, without_height(origin->location)});
        if (group->sound != NONE)
            play_object_sound(request.origin_object, group->sound);
    }
    if (group->local_projectile_group != NONE) {
        new_local_projectile_group_request cloud;
        cloud.definition = group->local_projectile_group;
        cloud.center = origin->location;
        cloud.center.z += (origin->lowest + origin->highest) / 2;
        cloud.target_object = request.origin_object;
        cloud.target_object_identifier = origin->identifier;
        cloud.facing = origin->facing;
        const object *source = objects.get(request.source_object);
        cloud.owner_color_table = source ? source->shading_table : NONE;
        new_local_projectile_group(cloud);
    }
    chain_reaction chain;
    for (int16_t element = 0; element < group->element_count; ++element) {
        const projectile_group_element &part = group->elements[element];
        const int32_t count = draw(part.count);
        for (int32_t i = 0; i < count && chain.take_launch(); ++i)
            if (game_random() <= part.appearing_fraction)
                new_projectile_group_element(request, part.position.lower, part.position.delta, part.projectile, part.flags,
                    request.flags & group_has_no_blood);
    }
}

int16_t new_projectile_group_element(const projectile_group_request &group, int16_t position_lower, int16_t position_delta,
    int16_t definition_index, uint32_t element_flags, bool has_no_blood)
{
    const projectile_definition *definition = get_projectile_definition(definition_index);
    const object *origin = objects.get(group.origin_object);
    if (!definition || !origin || (has_no_blood && definition->flags & projectile_bloodies_landscape))
        return NONE;

    new_projectile_request request;
    if (group.flags & group_position_given) {
        request.origin = group.point;
    } else {
        request.origin = origin->location;
        if (!(element_flags & projectile_group_element_is_central)) {
            request.origin.y += game_random_below(2 * origin->radius) - origin->radius;
            request.origin.x += game_random_below(2 * origin->radius) - origin->radius;
            const int32_t part = position_lower + game_random_below(position_delta);
            request.origin.z += origin->lowest + (part * (origin->highest - origin->lowest) >> 8);
        }
    }
    if (element_flags & projectile_group_element_is_on_ground && point_is_on_mesh(request.origin.x, request.origin.y))
        request.origin.z = get_mesh_height(request.origin, surface_ground);
    if (group.flags & group_velocity_given)
        request.velocity = group.velocity;
    else
        build_vector3d_toward(request.velocity, group.point, request.origin, group.speed);

    const bool keeps_its_look = definition->flags & (projectile_is_melee_attack | projectile_becomes_dormant_at_rest);
    request.definition = group.flags & group_has_stone_look && !keeps_its_look ? built_in_projectiles.stone : definition_index;
    request.flags =
        static_cast<uint16_t>((group.flags & group_has_stone_look ? projectile_is_harmless | projectile_has_stone_look : 0) |
            (group.flags & group_has_electric_look ? projectile_has_electric_look : 0) |
            (group.flags & group_is_harmless ? projectile_is_harmless : 0) |
            (group.flags & group_detonates_explosives && is_explosive(*definition) ? projectile_detonation_pending : 0));
    request.owner = group.owner != NONE ? group.owner : origin->owner_kind == owner_monster ? origin->owner : NONE;
    request.parent_projectile = origin->owner_kind == owner_projectile ? origin->owner : NONE;
    request.source_object = group.source_object;
    const int16_t index = new_projectile(request);

    if (group.flags & group_starts_at_random && index != NONE) {
        projectiles[index].delay_left = static_cast<int16_t>(game_random_below(30));
        if (projectiles[index].delay_left)
            objects[projectiles[index].object].flags |= object_is_hidden;
    }
    return index;
}

void detonate_projectile(const world_point3d *point, int32_t fragment_speed, int16_t index, int16_t target_object, bool keep)
{
    projectile &it = projectiles[index];
    const projectile_definition &definition = *get_projectile_definition(it.definition);
    const uint16_t identifier = it.identifier;
    const bool is_harmless = it.flags & projectile_is_harmless;
    if (cannot_detonate(it, definition))
        return;
    if (game_random() <= definition.promotion_fraction) {
        promote_projectile(index);
        return;
    }

    it.flags |= projectile_detonation_pending; // so that its own blast doesn't set it off again
    object &body = objects[it.object];
    const world_point2d place = without_height(body.location);
    if (definition.flags & projectile_bloodies_landscape && !is_hidden_gore(definition))
        bloody_landscape_at_point(place);

    const object *target = objects.get(target_object);
    const uint16_t target_identifier = target ? target->identifier : 0;
    damage_context context;
    if (!is_harmless) {
        constexpr int32_t debris_height = 3 * world_one; // from higher up it leaves no mark
        if (definition.debris_sequence != NONE && body.location.z - get_mesh_height(place, surface_ground) < debris_height)
            leave_stain(definition, definition.debris_sequence, place);
        if (definition.damage.type != NONE) {
            context = describe_detonation(it, definition);
            cause_damage(target_object, definition.damage, context);
            if (!projectiles.get(index, identifier))
                return;
        }
    }
    start_detonation_group(index, definition, context, fragment_speed, point, target_object, target_identifier);
    if (!projectiles.get(index, identifier))
        return;
    if (definition.flags & projectile_can_set_landscape_on_fire && get_mesh_header()->flags & map_can_catch_fire)
        try_ignite_cell(it.owner_unit_type, it.owner, monsters.get(it.owner) ? monsters[it.owner].identifier : 0,
            static_cast<int16_t>(body.location.x >> world_one_bits), static_cast<int16_t>(body.location.y >> world_one_bits));
    if (definition.flags & projectile_makes_owner_visible)
        reveal_projectile_owner(index);
    if (keep)
        it.flags &= ~projectile_detonation_pending;
    else
        delete_projectile(index);
}

void promote_projectile(int16_t index)
{
    const uint16_t identifier = projectiles[index].identifier;
    const projectile_definition &definition = *get_projectile_definition(projectiles[index].definition);
    projectiles[index].flags |= projectile_detonation_pending; // so that its successor's blast doesn't promote it again
    if (definition.promotion_group != NONE) {
        const object &body = objects[projectiles[index].object];
        projectile_group_request request;
        request.flags = group_velocity_given;
        request.group = definition.promotion_group;
        request.source_object = request.origin_object = projectiles[index].object;
        request.owner = projectiles[index].owner;
        request.point = body.location;
        request.speed = vector3d_magnitude(body.velocity);
        request.velocity = body.velocity;
        new_projectile_group(request);
    }
    if (definition.promotion_projectile != NONE && projectiles.get(index, identifier)) {
        new_projectile_request request = launch_from_projectile(index, definition.promotion_projectile);
        request.target_monster = projectiles[index].target_monster;
        new_projectile(request);
    }
    if (projectiles.get(index, identifier))
        delete_projectile(index);
}

void end_projectile(int16_t index)
{
    projectile &it = projectiles[index];
    object &body = objects[it.object];
    body.owner_kind = owner_resting_projectile;
    body.owner = it.definition;
    if (body.flags & object_is_movable_flag)
        flag_came_to_rest(it.object);
    body.flags |= object_is_at_rest | object_came_to_rest;
    delete_datum(projectiles, index);
}

void reveal_projectile_owner(int16_t index)
{
    if (monster *owner = monsters.get(projectiles[index].owner)) {
        owner->flags &= ~monster_is_inactive;
        get_body(*owner).flags &= ~object_is_hidden;
    }
}

int16_t new_expiring_object(int16_t mode, int16_t object_index, int16_t delay, int16_t lifetime)
{
    const int16_t index = new_projectile_record();
    if (index == NONE)
        return NONE;
    projectile &it = projectiles[index];
    it.definition = it.owner = it.owner_unit_type = it.target_monster = it.lightning = it.delayed_group = NONE;
    it.object = object_index;
    it.delay_left = delay;
    object &body = objects[object_index];
    body.owner_kind = owner_expiring;
    body.owner = index;
    body.action = mode == object_fades ? object_action_fades_out : object_action_fades_in;
    body.action_tick = 0;
    body.action_ticks = static_cast<int8_t>(lifetime);
    if (delay && mode == object_appears)
        body.flags |= object_is_hidden;
    return index;
}

int16_t new_expiring_copy(int16_t object_index, int16_t mode, int16_t delay, int16_t lifetime)
{
    const int16_t copy = duplicate_object(object_index);
    if (copy == NONE)
        return NONE;
    const int16_t index = new_expiring_object(mode, copy, delay, lifetime);
    if (index == NONE)
        delete_object(copy);
    return index;
}

void damage_loose_object(const damage_definition &definition, damage_context &context, int16_t object_index)
{
    auto get_flying = [&] {
        return objects[object_index].owner_kind == owner_projectile
            ? objects[object_index].owner
            : make_loose_object_projectile(object_index, context.owner_unit_type);
    };
    auto is_pending = [](int16_t index) { return projectiles[index].flags & projectile_detonation_pending; };
    uint16_t result;
    int16_t damage_done;
    if (definition.flags & damage_is_instantaneous) {
        if (!damage_object(object_index, definition, context.amount, 0, &result, &damage_done))
            return;
        const int16_t index = get_flying();
        if (index != NONE && !is_pending(index))
            detonate_projectile(&context.centre, 0, index, NONE, false);
        return;
    }
    if (context.push <= 0)
        return;
    const bool was_at_rest = objects[object_index].flags & object_came_to_rest;
    const int16_t index = get_flying();
    if (index == NONE || is_pending(index))
        return;

    object &body = objects[object_index];
    world_vector3d push;
    const world_point3d below{context.centre.x, context.centre.y, context.centre.z - 128};
    build_vector3d_toward(push, body.location, below, context.push);
    body.velocity = {static_cast<int16_t>(body.velocity.i + push.i), static_cast<int16_t>(body.velocity.j + push.j),
        static_cast<int16_t>(body.velocity.k + push.k)};
    if (was_at_rest) // the ground is in the way of a push from above
        body.velocity.k = static_cast<int16_t>(std::abs(body.velocity.k));
    body.flags &= ~(object_is_at_rest | object_came_to_rest);
    if (damage_object(object_index, definition, context.amount, 0, &result, &damage_done))
        detonate_projectile(&context.centre, context.push, index, NONE, false);
}

int16_t make_loose_object_projectile(int16_t object_index, int16_t owner_unit_type)
{
    const object loose = objects[object_index];
    new_projectile_request request = launch_from(object_index, loose.owner);
    if (loose.tint == object_tint_stone)
        request.flags = projectile_is_harmless | projectile_has_stone_look;
    const int16_t index = new_projectile(request);
    if (index == NONE)
        return NONE;

    projectile &it = projectiles[index];
    object &body = objects[it.object];
    body.flags |= loose.flags & (object_is_movable_flag | object_is_solid);
    body.charges = loose.charges;
    it.owner_unit_type = owner_unit_type;
    replace_object(object_index, it.object);
    it.object = object_index;
    return index;
}

int16_t choose_nearby_target(const world_point3d &point, int16_t radius)
{
    int16_t nearest = NONE;
    int32_t shortest = 0;
    for_each_cell(get_cell_square_around(point.x, point.y, 2 * (radius < 1 ? 4 : radius) + 1),
        [&](const mesh_cell &cell, int32_t, int32_t) {
            for (int16_t index = cell.first_object; index != NONE; index = objects[index].next_object) {
                const object &it = objects[index];
                if (it.owner_kind != owner_monster || it.flags & (object_is_hidden | object_was_chosen))
                    continue;
                const int32_t distance = distance2d(point, it.location);
                if (nearest == NONE || distance < shortest) {
                    nearest = index;
                    shortest = distance;
                }
            }
        });
    if (nearest == NONE)
        return NONE;
    objects[nearest].flags |= object_was_chosen;
    return objects[nearest].owner;
}

void monster_removed_by_projectiles(int16_t monster_index, bool)
{
    for (int16_t index = 0; index < projectiles.high_water_count; ++index) {
        projectile *it = projectiles.get(index);
        if (it && it->owner == monster_index)
            it->owner = NONE;
        if (it && it->target_monster == monster_index)
            it->target_monster = NONE;
    }
}

void prepare_projectile_marker_palette_entry(marker_palette_entry *entry)
{
    entry->definition = load_projectile_definition(entry->definition_tag);
}

int16_t new_projectile_from_marker(marker_data *marker)
{
    constexpr uint32_t marker_detonates = 0x4;
    marker_palette_entry *entry = get_marker_palette_entry(marker_projectile, marker->palette_index);
    const projectile_definition *definition = entry ? get_projectile_definition(entry->definition) : nullptr;
    if (!definition || game_data->difficulty < marker->minimum_difficulty)
        return NONE;
    new_projectile_request request;
    request.definition = entry->definition;
    request.origin = marker->location;
    request.velocity = marker->velocity;
    request.height_above_ground = static_cast<uint16_t>(marker->height_above_ground);
    request.facing = marker->facing;
    request.spin = marker->elevation;
    const int16_t index = new_projectile(request);
    if (index == NONE)
        return NONE;

    const int16_t object_index = projectiles[index].object;
    set_datum_identifier(objects, object_index, marker->identifier);
    if (marker->flags & marker_detonates)
        projectiles[index].flags |= projectile_detonation_pending;
    else if (!marker->velocity.k && !(definition->flags & projectile_animates_at_rest))
        end_projectile(index);
    marker->instance = object_index;
    marker->instance_identifier = objects[object_index].identifier;
    ++entry->instance_count;
    return object_index;
}

} // namespace vask
