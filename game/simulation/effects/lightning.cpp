#include "simulation/effects/lightning.h"

#include "images/collections.h"
#include "simulation/units/monsters.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"

namespace vask {

data_array_of<lightning_bolt> lightning_bolts{"lightning data", 32};

namespace {

constexpr int16_t definition_codes[] = {_begin_bs_array, 1, _begin_bs_array, 5, _4byte, _end_bs_array, _begin_bs_array, 19,
    _2byte, _end_bs_array, 6, _end_bs_array};

constexpr int32_t path_step = 128; // between the points that a bolt hurts and scars

void list_dependencies(const lightning_definition &definition, dependency_report report)
{
    report("core"_tag, definition.collection_reference_tag, &definition.collection_reference);
}

bool postprocess_definition(int16_t, lightning_definition &it)
{
    if (!load_pictures(it))
        return false;
    bool has_all = true;
    for (int16_t sequence : {it.fork_sequence, it.main_sequence, it.stain_sequence})
        has_all &= check_collection_sequence(it.collection, sequence);
    return has_all;
}

const lightning_definition &get_definition_of(const lightning_bolt &it) { return *lightning_definitions.get(it.definition); }

void enter_state(lightning_bolt &it, lightning_state state)
{
    it.state = state;
    it.state_ticks = 0;
}

void follow_objects(int16_t index)
{
    const lightning_bolt &it = lightning_bolts[index];
    if (it.origin_object != NONE && !objects.get(it.origin_object, it.origin_object_identifier))
        fade_lightning(index);
    if (it.target_object == NONE)
        return;
    if (objects.get(it.target_object, it.target_object_identifier)) {
        world_point3d center;
        get_object_point(object_point_middle, it.target_object, &center);
        retarget_lightning(index, nullptr, &center);
    } else {
        fade_lightning(index);
    }
}

// Two points that bend the path: a quarter and three quarters along it, aside and above.
void draw_control_points(lightning_bolt &it)
{
    const int32_t length = distance3d(it.origin, it.end), quarter = length >> 2;
    const world_point3d way = {(it.end.x - it.origin.x) / 4, (it.end.y - it.origin.y) / 4, (it.end.z - it.origin.z) / 4};
    it.first_control.x = it.origin.x + way.x - quarter + game_random_below(length >> 1);
    it.first_control.y = it.origin.y + way.y - quarter + game_random_below(length >> 1);
    it.first_control.z = it.origin.z + way.z + game_random_below(quarter);
    it.second_control.x = it.end.x - way.x - quarter + game_random_below(length >> 1);
    it.second_control.y = it.end.y - way.y - quarter + game_random_below(length >> 1);
    it.second_control.z = it.end.z - way.z + game_random_below(quarter);
}

// The unit from which the bolt comes, if it lives, has caused the damage.
damage_context describe_strike(const lightning_bolt &it, const world_point3d &point)
{
    damage_context context;
    context.centre = point;
    const object *origin = objects.get(it.origin_object, it.origin_object_identifier);
    if (const monster *owner = origin ? get_monster_of(*origin) : nullptr) {
        context.owner_unit_type = owner->unit_definition;
        context.owner = origin->owner;
        context.owner_identifier = owner->identifier;
    }
    return context;
}

void strike_point(const lightning_bolt &it, const world_point3d &point)
{
    const lightning_definition &definition = get_definition_of(it);
    if (definition.flags & lightning_moves_objects) {
        damage_context context = describe_strike(it, point);
        cause_damage(NONE, definition.damage, context);
    }
    if (definition.flags & lightning_scars_ground)
        new_mesh_stain(definition.collection, definition.stain_sequence, {point.x, point.y});
}

void strike_along(const lightning_bolt &it, const world_point3d &from, const world_point3d &to)
{
    const int32_t length = distance3d(from, to);
    for (int64_t walked = path_step; walked <= length; walked += path_step) {
        auto between = [&](int32_t a, int32_t b) { return a + static_cast<int32_t>((b - a) * walked / length); };
        strike_point(it, {between(from.x, to.x), between(from.y, to.y), between(from.z, to.z)});
    }
}

void advance_head(lightning_bolt &it, int64_t travelled)
{
    const world_point3d previous = it.head;
    const int32_t distance = distance3d(it.origin, it.end);
    const int64_t part = distance == 0 ? 256 : travelled * 256 / distance;
    it.head = part >= 256 ? it.end : get_point_on_lightning(it, static_cast<int32_t>(part));
    strike_along(it, previous, it.head); // may end whatever it hits, this bolt's objects too
}

// False: it is gone.
bool advance_state(lightning_bolt &it, int64_t travelled)
{
    const lightning_definition &definition = get_definition_of(it);
    if (definition.flags & lightning_duration_follows_length &&
        travelled > distance3d(it.origin, it.end) + int64_t{definition.tail_length})
        return false;
    switch (it.state) {
    case lightning_grows:
        if (it.state_ticks > it.ticks_to_end)
            enter_state(it, lightning_shocks);
        return true;
    case lightning_shocks:
        if (it.state_ticks > definition.shock_ticks)
            enter_state(it, lightning_fades);
        return true;
    default: return it.state_ticks <= definition.fade_ticks;
    }
}

} // namespace

definition_group_of<lightning_definition> lightning_definitions{{.name = "lightning systems",
    .group_tag = "ligh"_tag,
    .version = 1,
    .maximum = 4,
    .codes = definition_codes,
    .get_default = get_default_lightning_definition,
    .list_dependencies = list_dependencies,
    .postprocess = postprocess_definition}};

const lightning_definition &get_default_lightning_definition()
{
    static constexpr lightning_definition definition = {
        .collection_reference_tag = no_tag,
        .shock_ticks = 90,
        .fade_ticks = 90,
        .tail_length = 2560,
        .fork_sequence = NONE,
        .main_sequence = NONE,
        .stain_sequence = NONE,
        .velocity = 102,
        .scale = 255,
        .fork_segments = {2, 4},
        .fork_overlap = 10,
        .main_overlap = 20,
        .fork_angle = 12743,
        .damage = {.type = NONE},
        .copies = 1,
    };
    return definition;
}

void initialize_lightning()
{
    allocate_definition_group(lightning_definitions);
    allocate_data_array(lightning_bolts);
}

void initialize_lightning_for_new_map()
{
    initialize_definition_group(lightning_definitions);
    initialize_data_array(lightning_bolts);
}

void dispose_lightning()
{
    dispose_data_array(lightning_bolts);
    dispose_definition_group(lightning_definitions);
}

int16_t load_lightning_definition(tag subgroup) { return load_usable_definition(lightning_definitions, subgroup); }

uint32_t get_lightning_definition_flags(int16_t index)
{
    const lightning_definition *definition = lightning_definitions.get(index);
    return definition ? definition->flags : 0;
}

int16_t new_lightning(const new_lightning_request &request)
{
    const lightning_definition *definition = lightning_definitions.get_usable(request.definition);
    const int16_t index = definition && definition->velocity > 0 ? new_datum(lightning_bolts) : NONE;
    if (index == NONE)
        return NONE;
    lightning_bolt &it = lightning_bolts[index];
    auto get_identifier = [](int16_t object_index) {
        return objects.get(object_index) ? objects[object_index].identifier : uint16_t{0};
    };
    it.definition = request.definition;
    it.color_table = definition->color_table;
    it.origin_object = request.origin_object;
    it.origin_object_identifier = get_identifier(request.origin_object);
    it.target_object = request.target_object;
    it.target_object_identifier = get_identifier(request.target_object);
    it.hit_object = NONE;
    it.origin = it.head = request.origin;
    it.end = request.end;
    retarget_lightning(index, nullptr, nullptr);
    follow_objects(index);
    enter_state(it, lightning_grows); // it comes to life even when its objects are gone
    draw_control_points(it);
    return index;
}

void retarget_lightning(int16_t index, const world_point3d *origin, const world_point3d *end)
{
    lightning_bolt *it = lightning_bolts.get(index);
    if (!it)
        return;
    if (origin)
        it->origin = *origin;
    if (end)
        it->end = *end;
    const int32_t length = distance3d(it->origin, it->end);
    it->ticks_to_end = length / get_definition_of(*it).velocity;
    it->segment_count = static_cast<uint16_t>(length / path_step);
}

void fade_lightning(int16_t index)
{
    if (lightning_bolt *it = lightning_bolts.get(index))
        it->state = lightning_fades;
}

uint16_t get_lightning_state(int16_t index)
{
    const lightning_bolt *it = lightning_bolts.get(index);
    return it ? it->state : static_cast<uint16_t>(lightning_fades);
}

world_point3d get_point_on_lightning(const lightning_bolt &it, int32_t t)
{
    auto bend = [t](int32_t p0, int32_t p1, int32_t p2, int32_t p3) {
        const int32_t cubic = wrap_multiply(t, p3 + 3 * (p1 - p2) - p0) >> 8;
        const int32_t square = wrap_multiply(t, 3 * (p2 - 2 * p1 + p0) + cubic) >> 8;
        return p0 + (wrap_multiply(t, 3 * (p1 - p0) + square) >> 8);
    };
    const world_point3d &p0 = it.origin, &p1 = it.first_control, &p2 = it.second_control, &p3 = it.end;
    return {bend(p0.x, p1.x, p2.x, p3.x), bend(p0.y, p1.y, p2.y, p3.y), bend(p0.z, p1.z, p2.z, p3.z)};
}

void update_lightning()
{
    for (int16_t index = 0; index < lightning_bolts.high_water_count; ++index) {
        lightning_bolt *it = lightning_bolts.get(index);
        if (!it)
            continue;
        const int64_t travelled = int64_t{get_definition_of(*it).velocity} * it->age;
        follow_objects(index);
        ++it->age;
        ++it->state_ticks;
        if (advance_state(*it, travelled))
            advance_head(*it, travelled);
        else
            delete_datum(lightning_bolts, index);
    }
}

} // namespace vask
