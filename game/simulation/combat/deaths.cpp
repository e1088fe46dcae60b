// A unit's record ends with its life; what remains on the map is made of projectiles.

#include "simulation/combat/damage_reactions.h"
#include "simulation/combat/projectiles.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/units/monsters.h"
#include "simulation/world/objects.h"

#include <algorithm>

namespace vask {

namespace {

projectile_group_request describe_death(const monster &it, const damage_definition *damage, const damage_context &context)
{
    projectile_group_request request;
    request.source_object = request.origin_object = it.object;
    request.point = context.centre;
    request.speed = std::max<int32_t>(context.push, 10);
    if (damage) {
        if (damage->type == damage_explosive_electricity || damage->type == damage_fire)
            request.flags |= group_has_electric_look;
        if (damage->type == damage_gas)
            request.flags |= group_has_no_blood;
        if (damage->flags & damage_detonates_explosives)
            request.flags |= group_detonates_explosives;
    }
    if (it.action == action_stoned)
        request.flags |= group_has_stone_look | group_is_harmless;
    else if (it.action == action_being_healed)
        request.flags |= group_is_harmless;
    return request;
}

int16_t drop_projectile(const projectile_group_request &request, int16_t definition)
{
    return new_projectile_group_element(request, 128, 128, definition, 0, false);
}

void drop_ammunition(monster &it, const projectile_group_request &request)
{
    const monster_definition &definition = *get_definition_of(it);
    const projectile_definition *ammunition = get_projectile_definition(definition.ammunition_projectile);
    if (!ammunition)
        return;
    const bool explodes = request.flags & group_detonates_explosives && is_explosive(*ammunition);
    if (definition.flags & monster_keeps_ammunition_when_dying && !explodes)
        return;
    while (it.ammunition > 0) {
        --it.ammunition; // first: an explosion may come back to this unit
        drop_projectile(request, definition.ammunition_projectile);
    }
}

// The very object that was carried falls, with its identifier and charges. One that can't fly, or
// finds no room to, lies where its carrier stood.
void drop_carried_object(monster &it, const projectile_group_request &request)
{
    const int16_t carried = it.carried_object;
    it.carried_object = it.carried_artifact = NONE;
    object *body = objects.get(carried);
    if (!body)
        return;
    const uint8_t charges = body->charges;
    const int16_t index = body->owner_kind == owner_resting_projectile ? drop_projectile(request, body->owner) : NONE;
    if (index == NONE) {
        remove_object_from_mesh(carried);
        body->location = get_body(it).location;
        body->flags &= ~object_is_hidden;
        add_object_to_mesh(carried);
        return;
    }
    replace_object(carried, projectiles[index].object);
    projectiles[index].object = carried;
    objects[carried].charges = charges;
}

void start_death_groups(int16_t index, int16_t kind, projectile_group_request &request)
{
    const monster_definition &definition = *get_definition_of(monsters[index]);
    const bool is_stone = monsters[index].action == action_stoned;
    const int16_t soft = definition.dying_group, hard = definition.exploding_group;
    request.group = kind == death_soft ? (soft != NONE ? soft : hard) : (hard != NONE ? hard : soft);
    if (request.group != NONE)
        new_projectile_group(request);
    if (is_stone && get_built_in_projectile_group(effect_stone_dies) != NONE) {
        request.group = get_built_in_projectile_group(effect_stone_dies);
        new_projectile_group(request);
    }
}

} // namespace

void kill_monster(int16_t index, const damage_definition *damage, damage_context &context, int16_t kind)
{
    monster &it = monsters[index];
    if (it.is_dying) // its own death blast reaches it
        return;
    it.is_dying = true;
    if (kind == death_quiet) {
        if (it.action != action_stoned && is_in_play(it)) {
            set_monster_action(index, action_flinching, 0);
            new_expiring_copy(it.object, object_fades, 0, static_cast<int16_t>(30 + game_random_below(30)));
        }
    } else {
        if (it.action == action_paralysed)
            get_body(it).tint = 0;
        projectile_group_request request = describe_death(it, damage, context);
        start_death_groups(index, kind, request);
        drop_ammunition(it, request);
        drop_carried_object(it, request);
    }
    stop_local_projectile_group_around(it.object, it.effect_group);
    delete_monster(index, true);
}

} // namespace vask
