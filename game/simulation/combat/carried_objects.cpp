#include "simulation/combat/carried_objects.h"

#include "simulation/combat/artifacts.h"
#include "simulation/combat/projectiles.h"
#include "simulation/presentation.h"
#include "simulation/units/monsters.h"
#include "simulation/world/objects.h"

#include <algorithm>

namespace vask {

namespace {

constexpr uint8_t charges_not_yet_known = 255;
constexpr int32_t arm_reach = world_one / 2;

bool may_carry(const monster &it, const projectile_definition &definition)
{
    if (it.carried_object != NONE)
        return false;
    const int16_t wanted = get_definition_of(it)->desired_projectile_volume;
    if (wanted != NONE && wanted == definition.volume)
        return true;
    const artifact_definition *artifact = get_artifact_definition(definition.artifact);
    return artifact &&
        (artifact->monster_restriction_tag == no_tag ||
            artifact->monster_restriction_tag == get_definition_subgroup(monster_definitions, it.definition));
}

int16_t get_projectile_definition_of(const object &it)
{
    if (it.owner_kind == owner_projectile)
        return projectiles[it.owner].definition;
    return it.owner_kind == owner_resting_projectile ? it.owner : NONE;
}

} // namespace

uint16_t monster_may_take_object(int16_t index, int16_t object_index, uint16_t object_identifier)
{
    const monster &it = monsters[index];
    const object *found = objects.get(object_index, object_identifier);
    if (!found || found->flags & object_is_hidden)
        return 0;
    if (found->flags & object_is_movable_flag)
        return may_take | may_take_unseen;

    uint16_t answer = 0;
    int16_t definition_index = get_projectile_definition_of(*found);
    for (int32_t pass = 0; pass < 2; ++pass) {
        const projectile_definition *definition = get_projectile_definition(definition_index);
        if (!definition)
            return 0;
        const monster_definition &unit = *get_definition_of(it);
        const bool is_stone = found->tint == object_tint_stone;
        if (definition_index == unit.ammunition_projectile && !is_stone &&
            it.ammunition < std::min<int16_t>(unit.maximum_ammunition, INT8_MAX))
            return answer | may_take | may_take_as_ammunition;
        if (may_carry(it, *definition))
            return answer | may_take;
        definition_index = definition->promotion_projectile;
        answer = may_take_when_promoted;
    }
    return 0;
}

bool some_unit_takes_projectile(int16_t definition_index)
{
    for (int32_t pass = 0; pass < 2; ++pass) {
        const projectile_definition *definition = get_projectile_definition(definition_index);
        if (!definition)
            return false;
        if (definition->artifact != NONE)
            return true;
        for (int16_t index = 0; index < monster_definitions.count; ++index) {
            const monster_definition *unit = get_monster_definition(index);
            if (unit &&
                (unit->ammunition_projectile == definition_index ||
                    (unit->desired_projectile_volume != NONE && unit->desired_projectile_volume == definition->volume)))
                return true;
        }
        definition_index = definition->promotion_projectile;
    }
    return false;
}

uint16_t monster_pick_up_object(int16_t index, int16_t object_index)
{
    monster &it = monsters[index];
    const uint16_t answer = monster_may_take_object(index, object_index, objects[object_index].identifier);
    if (!answer)
        return 0;
    object &found = objects[object_index];
    if (found.owner_kind == owner_projectile)
        end_projectile(found.owner);
    if (answer & may_take_when_promoted)
        found.owner = get_projectile_definition(found.owner)->promotion_projectile;
    if (answer & may_take_as_ammunition) {
        ++it.ammunition;
        refresh_unit_description(index);
        delete_object(object_index);
        return answer;
    }

    it.carried_object = object_index;
    it.carried_artifact = NONE;
    refresh_unit_description(index);
    if (found.owner_kind == owner_resting_projectile) {
        const projectile_definition *definition = get_projectile_definition(found.owner);
        it.carried_artifact = definition ? definition->artifact : NONE;
        const artifact_definition *artifact = get_artifact_definition(it.carried_artifact);
        if (artifact && found.charges == charges_not_yet_known) {
            const int32_t charges =
                static_cast<uint16_t>(artifact->initial_charges) + game_random_below(artifact->initial_charges_range);
            found.charges = static_cast<uint8_t>(std::min(charges, charges_not_yet_known - 1));
        }
    }
    found.flags |= object_is_hidden;
    return answer;
}

bool object_within_reach(int16_t index, int16_t object_index)
{
    const object &found = objects[object_index];
    return !(found.flags & object_is_movable_flag) &&
        distance2d(get_body(monsters[index]).location, found.location) <= arm_reach;
}

} // namespace vask
