#include "simulation/units/monsters.h"

#include "cseries/errors.h"
#include "definitions/string_definitions.h"
#include "simulation/combat/artifacts.h"
#include "simulation/combat/attacks.h"
#include "simulation/combat/damage_reactions.h"
#include "simulation/combat/projectiles.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/match/alliances.h"
#include "simulation/match/game_data.h"
#include "simulation/match/game_preferences.h"
#include "simulation/match/players.h"
#include "simulation/match/statistics.h"
#include "simulation/presentation.h"
#include "simulation/units/ambient_life.h"
#include "simulation/units/formations.h"
#include "simulation/units/monster_initializers.h"
#include "simulation/units/monster_visibility.h"
#include "simulation/units/movement.h"
#include "simulation/units/path.h"
#include "simulation/units/unit_markers.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/markers.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"
#include "simulation/world/unit_definitions.h"

#include <algorithm>
#include <bitset>
#include <cstring>

namespace vask {

data_array_of<monster> monsters{"monster", maximum_monsters};

namespace {

constexpr int32_t maximum_removal_hooks = 8;
constexpr int16_t corpse_push = 40;

// Modules register at start-up in any order, some before initialize_monsters.
struct {
    monster_removal_hook hooks[maximum_removal_hooks];
    int32_t count = 0;
} removal_hooks;

// A unit definition made for a player.
template <class test> int16_t find_variant(int16_t player, test is_wanted)
{
    for (int16_t index = 0; index < unit_definitions.count; ++index) {
        const unit_definition *unit = unit_definitions.get_usable(index);
        if (unit && unit->player == player && is_wanted(*unit))
            return index;
    }
    return NONE;
}
int16_t find_variant_of_monster(int16_t player, int16_t monster_definition)
{
    return find_variant(player, [=](const unit_definition &unit) { return unit.monster == monster_definition; });
}
int16_t find_variant_of_unit(int16_t player, tag unit_tag)
{
    return find_variant(player, [=](const unit_definition &unit) { return unit.unit_tag == unit_tag; });
}

uint8_t get_shading_table(const unit_definition &unit, int16_t permutation)
{
    const collection_reference_definition *reference = collection_reference_definitions.get_usable(unit.collection_reference);
    return reference ? static_cast<uint8_t>(std::max<int16_t>(reference->shading_tables[permutation], 0)) : 0;
}

// Which unit a marker stands for, and the veteran that takes its place. NONE: no unit.
int16_t choose_unit_definition(
    const marker_data &marker, const marker_palette_entry &entry, const monster_initializer *&veteran)
{
    const bool waits = marker.flags & unit_marker_waits;
    if (waits && !(entry.flags & unit_palette_needs_veteran))
        return NONE;
    const bool is_too_easy = game_data->difficulty < marker.minimum_difficulty;
    const team *own_team = teams.get(entry.team);
    const bool comes_too_late =
        own_team && own_team->flags & team_is_out_of_the_game && !(entry.flags & unit_palette_is_neutral);
    if (!palette_entry_takes_part(entry) || is_too_easy || comes_too_late || entry.team == NONE)
        return NONE;

    int16_t definition = entry.definition;
    if (entry.flags & unit_palette_prefers_veteran || (entry.flags & unit_palette_needs_veteran && waits)) {
        veteran = take_monster_initializer(definition);
        if (veteran && veteran->unit_tag != entry.definition_tag) {
            marker_palette_entry other = entry;
            other.definition_tag = veteran->unit_tag;
            prepare_unit_marker_palette_entry(&other);
            definition = other.definition;
        }
        if (!veteran && entry.flags & unit_palette_needs_veteran)
            return NONE;
    }
    return unit_definitions.is_usable(definition) ? definition : NONE;
}

int16_t new_monster_object(
    int16_t index, const unit_definition &unit, const monster_definition &definition, const marker_data &marker)
{
    const object_definition *body = object_definitions.get(definition.object_definition);
    object_placement placement;
    placement.definition = static_cast<uint8_t>(definition.object_definition);
    placement.owner_kind = owner_monster;
    placement.owner = index;
    placement.scale = static_cast<int16_t>(body->scale + game_random_below(body->scale_range));
    placement.location.location = marker.location;
    placement.location.height_above_ground = marker.height_above_ground;
    placement.location.facing = marker.facing;
    placement.collection = definition.collection;
    placement.shading_table = get_shading_table(unit, 0);
    return new_object(placement);
}

// Of his kind and team: those on the map, and the veterans who may still come.
std::bitset<256> find_names_of_comrades(const monster &it)
{
    std::bitset<256> names;
    for (int16_t index = 0; index < monsters.high_water_count; ++index)
        if (const monster *other = monsters.get(index);
            other && other != &it && other->definition == it.definition && other->team == it.team)
            names.set(static_cast<uint8_t>(other->name_index));
    const player *owner = players.get(it.player);
    if (!owner || owner->is_computer_controlled)
        return names;
    int16_t count;
    const monster_initializer *veterans = get_monster_initializers(&count);
    for (int16_t i = 0; i < count; ++i)
        if (veterans[i].monster_tag == get_definition_subgroup(monster_definitions, it.definition))
            names.set(static_cast<uint8_t>(veterans[i].name_index));
    return names;
}

// One that no comrade bears, while the list has any.
int8_t take_name_index(const monster &it, monster_definition &definition)
{
    if (definition.name_counter < 0)
        definition.name_counter = static_cast<int16_t>(game_random() >> 1);
    const int32_t names = get_string_list_count(definition.names_list), first = definition.name_counter;
    const auto get_index = [=](int32_t counter) { return names > 0 ? counter % names : counter & 127; };
    const std::bitset<256> taken = find_names_of_comrades(it);
    int32_t passed = 0;
    while (passed < names && taken[static_cast<uint8_t>(get_index(first + passed))])
        ++passed;
    passed = passed < names ? passed : 0;
    definition.name_counter = static_cast<int16_t>(first + passed + 1);
    return static_cast<int8_t>(get_index(first + passed));
}

// Units of a kind differ a little in speed and ammunition.
void set_starting_values(monster &it, const monster_definition &definition)
{
    it.path = it.carried_object = it.target = it.carried_artifact = it.effect_group = it.veteran = NONE;
    it.last_attacker = it.commanding_action = it.steering_value = it.ambient_state = it.fetch_object = NONE;
    const int32_t ammunition = definition.initial_ammunition + game_random_below(definition.initial_ammunition_range);
    it.ammunition = static_cast<int8_t>(std::clamp(ammunition, 0, INT8_MAX));
    it.impassable_mask = definition.impassable_terrain_mask;
    it.neighbourhood = get_impassable_neighbourhood(it.impassable_mask, get_position(it));
    it.mana = definition.maximum_mana;
    const int32_t variation = definition.base_movement_speed * 7 / 256;
    const int32_t draw = game_random();
    it.base_speed = static_cast<int16_t>(definition.base_movement_speed + draw * 2 * variation / 65536 - variation);
}

void join_team(monster &it, int16_t team_index)
{
    const team *own_team = teams.get(team_index);
    it.team = static_cast<int8_t>(team_index);
    it.player = static_cast<int8_t>(own_team ? own_team->captain : NONE);
    it.formation_identifier = new_formation_identifier();
    it.formation_slot = NONE;
}

void take_over_veteran(monster &it, const monster_initializer &veteran)
{
    int16_t count;
    it.veteran = static_cast<int16_t>(&veteran - get_monster_initializers(&count));
    it.experience = veteran.experience;
    it.carried_byte = veteran.carried_byte;
    it.name_index = veteran.name_index;
    std::memcpy(it.own_name, veteran.own_name, sizeof(it.own_name));
    it.own_name[sizeof(it.own_name) - 1] = 0;
}

void give_object_its_looks(object &body, const monster_definition &definition)
{
    struct {
        uint32_t definition_flag, object_flags;
    } constexpr looks[] = {
        {monster_is_invisible_on_overhead_map, object_is_not_on_overhead_map},
        {monster_lets_projectiles_pass, object_is_soft},
        {monster_floats, object_floats | object_leaves_no_tracks},
    };
    body.flags |= object_is_blasted_first | object_is_solid;
    for (const auto &look : looks)
        if (definition.flags & look.definition_flag)
            body.flags |= look.object_flags;
    if (!(definition.flags & monster_ignores_visibility))
        body.flags |= object_respects_visibility;
    if (game_random() < definition.left_handed_fraction)
        body.flags |= object_is_mirrored;
}

monster *get_marker_monster(const marker_data &marker) { return monsters.get(marker.instance, marker.instance_identifier); }

void start_unit_group(int16_t group, const monster &it, const marker_data &marker)
{
    if (group == NONE)
        return;
    projectile_group_request request;
    request.group = group;
    request.source_object = request.origin_object = it.object;
    request.owner = static_cast<int16_t>(&it - &monsters[0]);
    request.point = marker.location;
    new_projectile_group(request);
}

// Puts a waiting unit behind an effect that will reveal it. False: it simply stands there.
bool start_entrance(int16_t index, int16_t transition, const marker_data &marker)
{
    monster &it = monsters[index];
    if (transition == transition_with_own_effect) {
        const int16_t group = get_definition_of(it)->entrance_group;
        if (group == NONE)
            return false;
        start_unit_group(group, it, marker);
        return true;
    }
    const int16_t delay = static_cast<int16_t>(game_random_below(60));
    const bool has_light = transition == transition_with_light;
    const int16_t appearing = new_expiring_copy(it.object, object_appears, delay, has_light ? 30 : 60);
    if (appearing == NONE)
        return false;
    projectiles[appearing].owner = index;
    projectiles[appearing].delayed_group = get_built_in_projectile_group(has_light ? effect_appears : effect_appears_electric);
    return true;
}

void start_exit(int16_t index, int16_t transition, const marker_data &marker)
{
    monster &it = monsters[index];
    switch (transition) {
    case transition_with_own_effect: start_unit_group(get_definition_of(it)->exit_group, it, marker); break;
    case transition_with_light:
    case transition_with_lightning: {
        const bool has_light = transition == transition_with_light;
        const int16_t index_of_fading = new_expiring_copy(it.object, object_fades, 0, has_light ? 30 : 60);
        if (index_of_fading == NONE)
            break;
        projectile &fading = projectiles[index_of_fading];
        objects[fading.object].ticks_per_frame = 0;
        fading.delayed_group = get_built_in_projectile_group(has_light ? effect_vanishes : effect_vanishes_electric);
        fading.delay_left = static_cast<int16_t>(game_random_below(30));
        break;
    }
    case transition_fades:
        new_expiring_copy(it.object, object_fades, 0, static_cast<int16_t>(30 + game_random_below(30)));
        break;
    default: break;
    }
}

void find_target_for_new_monster(int16_t index)
{
    const int16_t target = find_monster_target(index, search_ahead);
    if (target != NONE)
        set_monster_target(index, target, target_found_by_search | target_calls_for_help);
}

// With reduced gore a body takes the place of what the death throws about.
void show_body(const monster &it)
{
    const marker_data *marker = find_marker(marker_unit, it.identifier);
    const monster_definition *definition = get_definition_of(it);
    if (!game_preference_is_set(preference_reduced_gore) || (marker && marker->flags & unit_marker_is_taken_out) ||
        !definition || definition->flags & monster_is_inanimate)
        return;
    new_local_projectile_group_around(load_optional_definition(local_projectile_group_definitions, "nobd"_tag), it.object);
}

// The unit that was fought is gone: another, or back to idle.
void replace_target(int16_t index)
{
    monster &it = monsters[index];
    int16_t other = find_monster_target(index, search_for_another);
    if (other == NONE)
        other = find_monster_target(index, search_around_target);

    it.status_flags &= ~monster_could_not_attack;
    it.flags &= ~(monster_has_order | monster_attack_is_forced | monster_attacks_target | monster_found_no_solution |
        monster_uses_secondary_attack | monster_special_ability_requested | monster_is_locked_on_target);
    if (!(it.flags & monster_attacks_location))
        it.flags &= ~monster_has_attack_order;
    it.flags |= monster_target_changed;
    it.target = NONE;

    const bool has_new_target = other != NONE && set_monster_target(index, other, 0);
    if (!has_new_target)
        it.status_flags &= ~monster_is_berserk;
    if (other == NONE && is_on_patrol(it)) {
        it.flags = (it.flags | monster_has_order | monster_plans_movement) & ~monster_keeps_going;
    } else if (other == NONE) {
        if (it.action != action_attacking && it.action < action_picking_up)
            set_monster_action(index, action_idle, 0);
        it.waypoint_count = 0;
        it.flags &= ~monster_takes_final_facing;
    }
}

template <class test> int16_t keep_monsters(int16_t *indices, int16_t count, test is_kept)
{
    return static_cast<int16_t>(
        std::remove_if(indices, indices + count, [&](int16_t index) { return !is_kept(monsters[index]); }) - indices);
}

} // namespace

void initialize_monsters()
{
    allocate_data_array(monsters);
    allocate_definition_group(monster_definitions);
    initialize_artifacts();
    allocate_definition_group(unit_definitions);
    initialize_paths();
    initialize_visibility();
    initialize_monster_initializers();
    initialize_ambient_life();
    add_monster_removal_hook(monster_removed_by_monsters);
}

void initialize_monsters_for_new_map()
{
    initialize_data_array(monsters);
    initialize_definition_group(monster_definitions);
    initialize_artifacts_for_new_map();
    initialize_definition_group(unit_definitions);
    initialize_paths_for_new_map();
    resolve_built_in_projectile_groups();
    reset_monster_initializer_use();
    initialize_ambient_life_for_new_map();
}

void dispose_monsters_map()
{
    dispose_data_array(monsters);
    dispose_definition_group(monster_definitions);
    dispose_artifacts();
    dispose_definition_group(unit_definitions);
    dispose_paths();
    dispose_visibility();
}

int16_t new_monster(marker_data *marker)
{
    marker_palette_entry *entry = get_marker_palette_entry(marker_unit, marker->palette_index);
    if (!entry)
        return NONE;
    const monster_initializer *veteran = nullptr;
    const int16_t unit_index = choose_unit_definition(*marker, *entry, veteran);
    if (unit_index == NONE)
        return NONE;
    const unit_definition &unit = *unit_definitions.get(unit_index);
    monster_definition &definition = *get_monster_definition(unit.monster);

    const int16_t index = new_datum(monsters);
    if (index == NONE)
        return NONE;
    set_datum_identifier(monsters, index, marker->identifier);
    monster &it = monsters[index];
    it.object = new_monster_object(index, unit, definition, *marker);
    if (it.object == NONE) {
        delete_datum(monsters, index);
        return NONE;
    }
    object &body = get_body(it);

    it.definition = static_cast<int8_t>(unit.monster);
    it.unit_definition = unit_index;
    set_starting_values(it, definition);
    join_team(it, entry->team);
    record_unit_statistics(unit_index, 1, body.vitality);

    it.name_index = take_name_index(it, definition);
    if (entry->flags & unit_palette_cannot_be_commanded) {
        it.flags |= monster_cannot_be_commanded;
        it.status_flags |= monster_gives_no_visibility;
    }
    set_monster_action(index, action_idle, 0);
    if (marker->flags & unit_marker_is_key_unit)
        it.status_flags |= monster_is_key_unit;
    if (entry->flags & unit_palette_is_neutral)
        it.status_flags |= monster_is_unscored;
    if (entry->flags & unit_palette_is_target)
        it.status_flags |= monster_is_target;
    give_object_its_looks(body, definition);
    if (definition.flags & monster_cannot_be_autotargeted)
        it.status_flags |= monster_is_not_autotargeted;

    if (veteran)
        take_over_veteran(it, *veteran);
    marker->instance = index;
    marker->instance_identifier = it.identifier;
    find_target_for_new_monster(index);
    new_local_projectile_group_around(definition.local_projectile_group, it.object);
    ++entry->instance_count;

    if (marker->flags & unit_marker_is_corpse) {
        damage_context context;
        context.centre = body.location;
        context.push = corpse_push;
        kill_monster(index, nullptr, context, death_hard);
        return NONE;
    }
    if (definition.map_action_tag != no_tag)
        attach_ambient_life(index, definition.map_action_tag);
    if (marker->flags & unit_marker_is_taken_out)
        teleport_out_monster(marker->identifier, NONE);
    return index;
}

void delete_monster(int16_t index, bool is_death)
{
    delete_tint_overlay(monsters[index].object);
    notify_monster_removed(index, is_death);
    delete_object(monsters[index].object);
    delete_path(&monsters[index].path);
    delete_datum(monsters, index);
}

void add_monster_removal_hook(monster_removal_hook hook)
{
    if (removal_hooks.count == maximum_removal_hooks) {
        report_error(error_assertion_failure, __FILE__, __LINE__, "too many monster removal hooks.");
        return;
    }
    removal_hooks.hooks[removal_hooks.count++] = hook;
}

void notify_monster_removed(int16_t index, bool is_death)
{
    for (int32_t i = 0; i < removal_hooks.count; ++i)
        removal_hooks.hooks[i](index, is_death);
}

void monster_removed_by_monsters(int16_t removed, bool is_death)
{
    if (is_death)
        show_body(monsters[removed]);
    for (int16_t index = 0; index < monsters.high_water_count; ++index) {
        monster *it = monsters.get(index);
        if (!it || !is_in_play(*it))
            continue;
        if (it->last_attacker == removed)
            it->last_attacker = NONE;
        if (it->flags & monster_attacks_target && it->target == removed)
            replace_target(index);
    }
}

world_point2d get_position(const monster &it) { return without_height(get_body(it).location); }

void forget_monster_target(monster &it)
{
    it.status_flags &= ~(monster_could_not_attack | monster_shoots_past_models);
    it.flags &= ~(monster_has_attack_order | monster_has_order | monster_attack_is_forced | monster_attacks_target |
        monster_attacks_location | monster_found_no_solution | monster_keeps_away | monster_backs_away |
        monster_special_ability_requested | monster_idles_after_attack | monster_is_locked_on_target);
    it.flags |= monster_target_changed;
    it.target = NONE;
}

void get_monster_identifiers(const int16_t *indices, uint16_t *identifiers, int16_t count)
{
    for (int16_t i = 0; i < count; ++i)
        identifiers[i] = monsters[indices[i]].identifier;
}

int16_t find_monsters_by_identifier(const uint16_t *identifiers, int16_t *indices, int16_t count)
{
    int16_t found = 0;
    for (int16_t i = 0; i < count; ++i) {
        const uint16_t identifier = identifiers[i]; // the two lists may share their memory
        for (int16_t index = 0; identifier && index < monsters.high_water_count; ++index)
            if (monsters[index].identifier == identifier) {
                indices[found++] = index;
                break;
            }
    }
    return found;
}

int16_t remove_monsters_in_action_13(int16_t *indices, int16_t count)
{
    return keep_monsters(indices, count, [](const monster &it) { return it.action != action_stoned; });
}

int16_t remove_player_commanded_monsters(int16_t *indices, int16_t count)
{
    return keep_monsters(indices, count, [](const monster &it) { return !(it.flags & monster_is_ordered_by_player); });
}

int16_t remove_inactive_monsters(int16_t *indices, int16_t count) { return keep_monsters(indices, count, is_in_play); }

const char *get_monster_definition_name(int16_t definition_index, int16_t count)
{
    const monster_definition *definition = get_monster_definition(definition_index);
    if (!definition)
        return "";
    const bool is_plural = count != 1 && get_string_list_count(definition->spelling_list) != 1;
    return get_string_from_list(definition->spelling_list, is_plural);
}

const char *get_monster_name(int16_t index)
{
    const monster &it = monsters[index];
    const monster_definition *definition = get_definition_of(it);
    if (it.own_name[0] || !definition || definition->names_list == NONE)
        return it.own_name;
    return get_string_from_list(definition->names_list, static_cast<uint8_t>(it.name_index)); // a list may be long
}

int32_t get_monsters_center(int16_t count, const int16_t *indices, world_point2d *center)
{
    if (count < 1) {
        *center = {-1, -1};
        return 0;
    }
    int64_t sum_x = 0, sum_y = 0;
    world_point2d lowest{INT32_MAX, INT32_MAX}, highest{INT32_MIN, INT32_MIN};
    for (int16_t i = 0; i < count; ++i) {
        const world_point3d &location = get_body(monsters[indices[i]]).location;
        sum_x += location.x;
        sum_y += location.y;
        lowest = {std::min(lowest.x, location.x), std::min(lowest.y, location.y)};
        highest = {std::max(highest.x, location.x), std::max(highest.y, location.y)};
    }
    *center = {static_cast<int32_t>(sum_x / count), static_cast<int32_t>(sum_y / count)};
    return std::max({center->x - lowest.x, center->y - lowest.y, highest.x - center->x, highest.y - center->y});
}

int16_t get_monster_placeholder_sequence(int16_t definition_index)
{
    const monster_definition *definition = get_monster_definition(definition_index);
    if (!definition)
        return NONE;
    const int16_t placeholder = definition->sequences[sequence_placeholder];
    return placeholder != NONE ? placeholder : definition->sequences[sequence_primary_idle];
}

uint16_t get_monster_control_flags(int16_t index)
{
    const monster &it = monsters[index];
    const int16_t local_player = get_local_player_index(), local_team = get_local_team_index();
    if (local_team == NONE || !teams_are_allied(local_team, it.team))
        return 0;
    uint16_t flags = monster_is_allied;
    if (it.player == local_player)
        flags |= monster_is_owned;
    const team *own_team = teams.get(it.team);
    const bool is_led = it.player == local_player || (own_team && own_team->captain == local_player);
    if (is_led && !(it.flags & monster_cannot_be_commanded) && !game_is_replay())
        flags |= monster_is_commandable;
    return flags;
}

void change_monster_owner(int16_t index, int16_t player_index)
{
    monster &it = monsters[index];
    const player *new_player = players.get(player_index);
    if (it.player == player_index || !new_player || new_player->flags & player_is_spectator)
        return;
    const int16_t variant = find_variant_of_monster(player_index, it.definition);
    if (variant == NONE || variant == it.unit_definition)
        return;

    object &body = get_body(it);
    record_unit_statistics(it.unit_definition, -1, -body.vitality);
    record_unit_statistics(variant, 1, body.vitality);

    const int16_t local_player = get_local_player_index();
    if (it.player == local_player) {
        remove_monster_from_selection_and_groups(index, false);
        queue_announcement(announcement_unit_left);
    } else if (player_index == local_player) {
        queue_announcement(announcement_unit_joined);
    }

    const unit_definition &unit = *unit_definitions.get(variant);
    if (new_player->flags & player_colors_its_units) {
        const unit_definition *old_unit = unit_definitions.get(it.unit_definition);
        const int16_t permutation =
            old_unit ? find_collection_reference_permutation(old_unit->collection_reference, body.shading_table) : 0;
        body.shading_table = get_shading_table(unit, permutation);
    }
    it.unit_definition = variant;
    it.player = static_cast<int8_t>(player_index);
    it.team = static_cast<int8_t>(new_player->team);
}

int16_t bring_in_monster(uint16_t marker_identifier, int16_t transition)
{
    marker_data *marker = find_marker(marker_unit, marker_identifier);
    if (!marker)
        return NONE;
    marker->flags &= ~unit_marker_waits;

    int16_t index;
    if (marker->instance == NONE) {
        index = new_monster(marker);
    } else {
        monster *it = get_marker_monster(*marker);
        if (!it)
            return NONE;
        it->flags &= ~monster_is_inactive;
        get_body(*it).flags &= ~object_is_hidden;
        index = marker->instance;
    }
    if (index == NONE || transition == NONE || marker->flags & unit_marker_is_taken_out ||
        !start_entrance(index, transition, *marker))
        return index;
    if (!monsters.get(index)) // its own effect has killed it
        return NONE;

    monster &it = monsters[index];
    object &body = get_body(it);
    it.flags |= monster_is_inactive;
    body.flags |= object_is_hidden | object_is_at_rest;
    body.location.z = get_mesh_height(body.location, surface_ground);
    body.velocity.k = 0;
    return index;
}

void teleport_out_monster(uint16_t marker_identifier, int16_t transition)
{
    marker_data *marker = find_marker(marker_unit, marker_identifier);
    if (!marker)
        return;
    marker->flags |= unit_marker_waits;
    monster *it = get_marker_monster(*marker);
    if (!it)
        return;

    const int16_t index = marker->instance;
    start_exit(index, transition, *marker);
    if (!monsters.get(index)) // its own effect has killed it
        return;
    stop_local_projectile_group_around(it->object, it->effect_group);
    constexpr uint32_t orders = monster_has_attack_order | monster_attacks_target | monster_special_ability_requested;
    if (it->flags & monster_has_attack_order) // his march goes on, a fight doesn't
        it->flags |= it->waypoint_count ? monster_plans_movement : monster_stops;
    it->flags = (it->flags & ~orders) | monster_is_inactive;
    get_body(*it).flags |= object_is_hidden;
    notify_monster_removed(index, false);
}

void kill_team_monsters(int16_t team_index)
{
    for (int16_t index = 0; index < monsters.high_water_count; ++index) {
        const monster *it = monsters.get(index);
        if (!it || it->team != team_index)
            continue;
        const marker_data *marker = find_marker(marker_unit, it->identifier);
        const marker_palette_entry *entry = marker ? get_marker_palette_entry(marker_unit, marker->palette_index) : nullptr;
        if (entry && entry->flags & unit_palette_is_neutral)
            continue;
        damage_context context;
        context.centre = get_body(*it).location;
        kill_monster(index, nullptr, context, death_quiet);
    }
}

void prepare_unit_marker_palette_entry(marker_palette_entry *entry)
{
    entry->definition = NONE;
    if (entry->flags & unit_palette_is_neutral) {
        entry->definition = load_definition(unit_definitions, entry->definition_tag);
        if (unit_definition *unit = unit_definitions.get_for_change(entry->definition))
            unit->player = 0;
        const player *first = players.get(0);
        entry->team = first ? first->team : NONE;
        return;
    }
    if (entry->team == NONE)
        return;

    for (int16_t index = 0; index < players.high_water_count; ++index) {
        const player *it = players.get(index);
        if (!it || it->team != entry->team || find_variant_of_unit(index, entry->definition_tag) != NONE)
            continue;
        const bool has_colors = it->flags & player_colors_its_units;
        const int16_t variant = new_unit_definition_variant(entry->definition_tag,
            has_colors ? &it->appearance.primary_color : nullptr, has_colors ? &it->appearance.secondary_color : nullptr);
        if (unit_definition *unit = unit_definitions.get_for_change(variant))
            unit->player = index;
    }
    const team *own_team = teams.get(entry->team);
    if (entry->flags & unit_palette_cannot_be_commanded && game_data->net_game_type == net_game_type_single_player)
        entry->definition = load_definition(unit_definitions, entry->definition_tag);
    else if (own_team && own_team->captain != NONE) // or it would find the plain definition, which is no player's
        entry->definition = find_variant_of_unit(own_team->captain, entry->definition_tag);
}

void prepare_unit_marker_palette_entries(int16_t team_index)
{
    marker_palette_iterator iterator;
    initialize_marker_palette_iterator(&iterator, marker_unit, no_tag);
    while (marker_palette_entry *entry = marker_palette_iterator_next(&iterator))
        if (entry->team == team_index && !(entry->flags & unit_palette_is_neutral))
            prepare_unit_marker_palette_entry(entry);
}

} // namespace vask
