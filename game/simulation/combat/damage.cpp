#include "simulation/combat/damage.h"

#include "simulation/combat/damage_reactions.h"
#include "simulation/combat/projectiles.h"
#include "simulation/match/flags.h"
#include "simulation/units/monsters.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"
#include "simulation/world/scenery.h"

#include <algorithm>
#include <vector>

namespace vask {

namespace {

constexpr int32_t maximum_explosion_targets = 88;
constexpr int16_t maximum_explosion_radius = 4096;
constexpr int16_t target_is_done = 32767;

struct explosion_target {
    int16_t object;
    uint16_t identifier;
    int16_t distance;
};

// Damage that spreads: each object in reach gets its share when the front comes to it.
struct explosion {
    uint16_t identifier;
    int16_t target_count;
    int16_t radius;
    int16_t final_radius;
    damage_definition damage;
    damage_context context;
    explosion_target targets[maximum_explosion_targets];
};

data_array_of<explosion> explosions{"explosion", 16};

// Deaths change the cells' object lists while damage is dealt, and may cause damage themselves. So
// the hits are gathered first, on a stack that nested calls share.
std::vector<explosion_target> gathered_hits;

constexpr uint32_t kinds_hurt_by_area =
    1 << owner_scenery | 1 << owner_monster | 1 << owner_projectile | 1 << owner_resting_projectile | 1 << owner_flag;

bool is_spared(const damage_definition &definition, const damage_context &context, int16_t object_index)
{
    if (!(definition.flags & damage_spares_owner))
        return false;
    const monster *owner = monsters.get(context.owner, context.owner_identifier);
    return owner && owner->object == object_index;
}

// Calls hit(object, distance) for each object that an area reaches, cell by cell.
template <class procedure>
void find_objects_in_area(
    const damage_definition &definition, const damage_context &context, int32_t radius, uint32_t kinds, procedure hit)
{
    const int32_t reach = std::clamp<int32_t>(radius, 0, maximum_explosion_radius);
    const world_point3d &centre = context.centre;
    const int32_t first_x = std::max((centre.x - radius) >> world_one_bits, 0),
                  end_x = std::min((centre.x + radius + 511) >> world_one_bits, loaded_mesh.columns);
    const int32_t first_y = std::max((centre.y - radius) >> world_one_bits, 0),
                  end_y = std::min((centre.y + radius + 511) >> world_one_bits, loaded_mesh.rows);
    for (int32_t y = first_y; y < end_y; ++y)
        for (int32_t x = first_x; x < end_x; ++x)
            for (int16_t index = get_mesh_cell(x, y)->first_object; index != NONE; index = objects[index].next_object) {
                const object &it = objects[index];
                if (it.flags & (object_is_hidden | object_passes_through) || !(kinds >> it.owner_kind & 1) ||
                    is_spared(definition, context, index))
                    continue;
                const int32_t distance = distance3d(centre, it.location);
                if (distance < reach)
                    hit(index, static_cast<int16_t>(distance));
            }
}

int16_t get_scale_at(int32_t distance, int32_t radius)
{
    return static_cast<int16_t>(std::max(256 - (distance - (distance >> 2)) * 256 / radius, 0));
}

void cause_instantaneous_damage(const damage_definition &definition, damage_context &context)
{
    const int32_t radius = definition.radius + game_random_below(definition.radius_range);
    const int32_t reach = std::clamp<int32_t>(radius, 0, maximum_explosion_radius);
    const uint32_t kinds = definition.type == damage_gas ? 1u << owner_monster : kinds_hurt_by_area;
    const size_t first = gathered_hits.size();
    find_objects_in_area(definition, context, radius, kinds, [](int16_t index, int16_t distance) {
        gathered_hits.push_back({index, objects[index].identifier, distance});
    });
    const size_t end = gathered_hits.size();
    for (size_t i = first; i < end; ++i) {
        const explosion_target hit = gathered_hits[i];
        const object *it = objects.get(hit.object, hit.identifier);
        if (!it || it->flags & object_is_hidden)
            continue;
        context.scale = get_scale_at(hit.distance, reach);
        deliver_damage(hit.object, definition, context);
    }
    gathered_hits.resize(first);
}

void add_explosion_target(explosion &it, int16_t index, int16_t distance, int32_t &next_replaced)
{
    const explosion_target target{index, objects[index].identifier, distance};
    if (it.target_count < maximum_explosion_targets) {
        it.targets[it.target_count++] = target;
        return;
    }
    // The living come before things when there is no more room.
    if (!(objects[index].flags & object_is_blasted_first))
        return;
    while (
        next_replaced < maximum_explosion_targets && objects[it.targets[next_replaced].object].flags & object_is_blasted_first)
        ++next_replaced;
    if (next_replaced < maximum_explosion_targets)
        it.targets[next_replaced++] = target;
}

void start_explosion(const damage_definition &definition, const damage_context &context)
{
    int16_t index = new_datum(explosions);
    while (index == NONE) {
        discard_most_advanced_explosion();
        index = new_datum(explosions);
    }
    explosion &it = explosions[index];
    const int32_t radius = definition.radius + game_random_below(definition.radius_range);
    it.final_radius = static_cast<int16_t>(std::clamp<int32_t>(radius, 0, maximum_explosion_radius));
    it.damage = definition;
    it.context = context;
    int32_t next_replaced = 0;
    find_objects_in_area(definition, context, radius, kinds_hurt_by_area,
        [&](int16_t object_index, int16_t distance) { add_explosion_target(it, object_index, distance, next_replaced); });
}

int32_t get_progress(const explosion &it) { return it.final_radius ? it.radius * 65536 / it.final_radius : 65536; }

// False when the record went to another explosion meanwhile.
bool deliver_to_targets(explosion &it)
{
    const uint16_t identifier = it.identifier;
    for (int16_t i = 0; i < it.target_count; ++i) {
        explosion_target &target = it.targets[i];
        if (target.distance >= it.radius)
            continue;
        const int16_t distance = target.distance;
        target.distance = target_is_done;
        if (const object *body = objects.get(target.object, target.identifier); !body || body->flags & object_is_hidden)
            continue;
        it.context.scale = get_scale_at(distance, it.final_radius);
        const damage_definition damage = it.damage;
        damage_context context = it.context;
        deliver_damage(target.object, damage, context);
        if (it.identifier != identifier)
            return false;
        it.context = context;
    }
    return true;
}

} // namespace

void initialize_damage()
{
    allocate_data_array(explosions);
    gathered_hits.reserve(8192);
}

void initialize_damage_for_new_map() { initialize_data_array(explosions); }
void dispose_damage() { dispose_data_array(explosions); }

void cause_damage(int16_t object_index, const damage_definition &definition, damage_context &context)
{
    if (definition.flags & damage_is_instantaneous) {
        cause_instantaneous_damage(definition, context);
    } else if (definition.flags & damage_has_area) {
        start_explosion(definition, context);
    } else if (const object *it = objects.get(object_index); it && !(it->flags & object_is_hidden)) {
        context.scale = 256;
        deliver_damage(object_index, definition, context);
    }
}

const data_array &get_explosions() { return explosions; }

void update_explosions()
{
    for (int16_t index = 0; index < explosions.high_water_count; ++index) {
        explosion *it = explosions.get(index);
        if (!it)
            continue;
        const int32_t radius = it->radius + it->damage.rate_of_expansion;
        const bool is_over = radius >= it->final_radius || it->damage.rate_of_expansion < 1;
        it->radius = static_cast<int16_t>(std::min<int32_t>(radius, it->final_radius));
        if (deliver_to_targets(*it) && is_over)
            delete_datum(explosions, index);
    }
}

void deliver_damage(int16_t object_index, const damage_definition &definition, damage_context &context)
{
    const int32_t amount = definition.damage + game_random_below(definition.damage_range);
    if (definition.flags & damage_proportional_to_velocity)
        context.scale = static_cast<int16_t>(std::min(vector3d_magnitude(context.velocity) * context.scale >> 8, INT16_MAX));
    context.amount = static_cast<int16_t>(std::clamp<int64_t>(int64_t{context.scale} * amount >> 8, 0, INT16_MAX));
    if (!(definition.flags & damage_is_instantaneous))
        context.push = static_cast<int16_t>(std::min(definition.damage_to_velocity * context.amount >> 12, 256));

    const object &it = objects[object_index];
    switch (it.owner_kind) {
    case owner_scenery: damage_scenery(definition, context, object_index); break;
    case owner_monster:
        if (!(definition.flags & damage_spares_monsters))
            monster_hit_by_damage(definition, context, it.owner);
        break;
    case owner_projectile:
    case owner_resting_projectile: damage_loose_object(definition, context, object_index); break;
    case owner_flag: damage_movable_flag(definition, context, it.owner); break;
    default: break;
    }
}

void discard_most_advanced_explosion()
{
    int16_t most_advanced = NONE;
    for (int16_t index = 0; index < explosions.high_water_count; ++index)
        if (explosions.get(index) &&
            (most_advanced == NONE || get_progress(explosions[index]) > get_progress(explosions[most_advanced])))
            most_advanced = index;
    if (most_advanced != NONE)
        delete_datum(explosions, most_advanced);
}

} // namespace vask
