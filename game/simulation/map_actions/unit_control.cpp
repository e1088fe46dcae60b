// Actions that change units instead of ordering them: they come and go, are given things, and are moved.

#include "cseries/bit_vectors.h"
#include "simulation/combat/carried_objects.h"
#include "simulation/combat/damage_reactions.h"
#include "simulation/map_actions/procedure_units.h"
#include "simulation/match/players.h"
#include "simulation/match/statistics.h"
#include "simulation/presentation.h"
#include "simulation/world/markers.h"
#include "simulation/world/unit_definitions.h"

#include <cstring>

namespace vask {

namespace {

// Coming and going.

void raise_markers(int16_t action, const identifier_list &identifiers)
{
    const std::optional<world_distance> first = read_distance(action, "heig"_tag);
    if (!first)
        return;
    const auto [lowest, highest] = std::minmax({*first, read_distance(action, "heig"_tag, 1).value_or(*first)});
    for (uint16_t identifier : identifiers)
        if (marker_data *marker = find_marker(marker_unit, identifier)) {
            const world_distance height = lowest + (highest > lowest ? draw_modulo(highest - lowest) : 0);
            marker->location.z = limit_distance(wrap_add(marker->location.z, height));
            marker->height_above_ground = static_cast<int16_t>(marker->height_above_ground + height);
        }
}

int16_t read_transition(int16_t action)
{
    if (has_flag(action, "tain"_tag))
        return transition_with_lightning;
    if (has_flag(action, "blam"_tag))
        return transition_with_light;
    return has_flag(action, "moen"_tag) ? transition_with_own_effect : NONE;
}

void bring_in_or_take_out(int16_t action, const identifier_list &identifiers)
{
    const int16_t transition = read_transition(action);
    if (has_flag(action, "visi"_tag) || has_flag(action, "moso"_tag)) {
        const bool announces = has_flag(action, "rein"_tag);
        for (uint16_t identifier : identifiers) {
            const monster *it = monsters.get(bring_in_monster(identifier, transition));
            if (it && announces && it->team == get_local_team_index())
                queue_announcement(announcement_unit_joined);
        }
    }
    if (has_flag(action, "invi"_tag))
        for (uint16_t identifier : identifiers)
            teleport_out_monster(identifier, has_flag(action, "fade"_tag) ? int16_t{transition_fades} : transition);
}

void give_objects(int16_t action, const monster_list &units)
{
    const identifier_list gifts = read_identifiers(action, "proj"_tag, parameter_object);
    for (int16_t i = 0; i < std::min(gifts.count, units.count); ++i)
        if (const int16_t gift = find_object_in_use(gifts[i]); gift != NONE && monsters.get(units[i]))
            if (!monster_pick_up_object(units[i], gift))
                trace_map_action_error(action, "couldn't give object #%d to monster #%d", gift, units[i]);
}

// Settings. Each is applied to all units before the next.

void set_commandability(int16_t unit, int32_t is_ignored)
{
    set_flags(monsters[unit].flags, monster_cannot_be_commanded, is_ignored);
    if (is_ignored)
        remove_monster_from_selection(unit);
    else
        monsters[unit].status_flags &= ~monster_gives_no_visibility;
}

void remove_carried_object(int16_t unit, int32_t)
{
    monster &it = monsters[unit];
    if (!objects.get(it.carried_object))
        return;
    delete_object(it.carried_object);
    it.carried_object = it.carried_artifact = NONE;
    refresh_unit_description(unit);
    if (it.sub_action == static_cast<uint8_t>(artifact_attack))
        it.sub_action = static_cast<uint8_t>(NONE);
}

int8_t limit_count(int32_t count) { return static_cast<int8_t>(std::clamp(count, 0, INT8_MAX)); }

void set_ammunition(int16_t unit, int32_t count)
{
    monsters[unit].ammunition = limit_count(count);
    refresh_unit_description(unit);
}

void set_name(int16_t unit, int32_t index)
{
    monsters[unit].name_index = static_cast<int8_t>(index);
    refresh_unit_description(unit);
}

// A fade that is turned round goes back from where it is.
void start_fade(int16_t unit, int32_t is_on)
{
    constexpr int8_t fade_ticks = 30;
    const uint8_t wanted = is_on ? object_action_starts_to_shimmer : object_action_holds;
    const uint8_t opposite = is_on ? object_action_holds : object_action_starts_to_shimmer;
    object &body = get_body(monsters[unit]);
    if (body.action == wanted)
        return;
    body.action_tick =
        static_cast<int8_t>(body.action == opposite ? std::clamp(fade_ticks - body.action_tick, 0, +fade_ticks) : 0);
    body.action_ticks = fade_ticks;
    body.action = wanted;
}

void delete_as_killed(int16_t unit, int32_t)
{
    const monster &it = monsters[unit];
    record_damage_statistics(NONE, it.unit_definition, get_body(it).vitality, true, false, false, it.player);
    delete_monster(unit, false);
}

std::optional<int32_t> read_switch(int16_t action, tag name) { return read_flag_value(action, name); }
std::optional<int32_t> read_presence(int16_t action, tag name)
{
    return has_flag(action, name) ? std::optional{1} : std::nullopt;
}
std::optional<int32_t> read_number(int16_t action, tag name) { return read_integer(action, name); }

struct unit_setting {
    tag name;
    std::optional<int32_t> (*read)(int16_t action, tag name);
    void (*apply)(int16_t unit, int32_t value);
};
constexpr unit_setting settings_before_health[] = {
    {"user"_tag, read_switch,
        [](int16_t unit, int32_t on) { set_flags(monsters[unit].flags, monster_is_ordered_by_player, on); }},
    {"igno"_tag, read_switch, set_commandability},
    {"dnat"_tag, read_switch, [](int16_t unit, int32_t on) { set_flags(monsters[unit].status_flags, monster_is_passive, on); }},
    {"cnba"_tag, read_switch,
        [](int16_t unit, int32_t on) { set_flags(monsters[unit].status_flags, monster_is_not_autotargeted, on); }},
    {"remo"_tag, read_presence, remove_carried_object},
};
constexpr unit_setting settings_after_health[] = {
    {"ammo"_tag, read_number, set_ammunition},
    {"nena"_tag, read_number, set_name},
    {"expe"_tag, read_number, [](int16_t unit, int32_t value) { monsters[unit].experience = limit_count(value); }},
    {"lesu"_tag, read_number, [](int16_t unit, int32_t value) { monsters[unit].carried_byte = static_cast<uint8_t>(value); }},
    {"majk"_tag, read_switch, [](int16_t unit, int32_t on) { set_monster_invisibility(unit, on); }},
    {"tran"_tag, read_switch,
        [](int16_t unit, int32_t on) { set_flags(get_body(monsters[unit]).flags, object_is_translucent, on); }},
    {"onii"_tag, read_switch, start_fade},
    {"dele"_tag, read_presence, delete_as_killed},
};

void apply_settings(int16_t action, const monster_list &units, std::span<const unit_setting> settings)
{
    for (const unit_setting &setting : settings)
        if (const std::optional<int32_t> value = setting.read(action, setting.name))
            for (int16_t unit : units)
                if (monsters.get(unit)) // one that is listed twice is deleted once
                    setting.apply(unit, *value);
}

void set_health(int16_t action, const monster_list &units)
{
    const std::optional<fixed> lowest = read_fixed(action, "hefr"_tag);
    if (!lowest)
        return;
    const auto range = static_cast<int32_t>((int64_t{read_fixed(action, "hefr"_tag, 1).value_or(*lowest)} - *lowest) >> 8);
    for (int16_t unit : units) {
        const int64_t fraction = (*lowest >> 8) + (range > 0 ? draw_scaled(range) : 0);
        object &body = get_body(monsters[unit]);
        body.vitality = static_cast<int16_t>(std::clamp<int64_t>(fraction * body.maximum_vitality >> 8, 0, INT16_MAX));
    }
}

// Moving.

uint16_t get_closed_terrain(const marker_data &marker)
{
    const marker_palette_entry *entry = get_marker_palette_entry(marker_unit, marker.palette_index);
    const unit_definition *unit = entry ? unit_definitions.get_usable(entry->definition) : nullptr;
    const monster_definition *definition = unit ? get_monster_definition(unit->monster) : nullptr;
    return definition ? definition->impassable_terrain_mask : uint16_t{0};
}

void move_markers_to_team(int16_t action, int32_t team)
{
    const spatial_supergroup *largest = nullptr;
    for (const spatial_supergroup *it = get_first_spatial_supergroup(); it; it = it->next)
        if (it->team == team && (!largest || it->unit_count > largest->unit_count))
            largest = it;
    if (!largest)
        return trace_map_action(action, "team %d has nobody to join", team);
    value_list<marker_data *, maximum_listed_things> markers;
    int32_t coming = 0;
    uint16_t closed_terrain = 0;
    for (uint16_t identifier : read_identifiers(action, "subj"_tag, parameter_monster))
        if (marker_data *marker = find_marker(marker_unit, identifier)) {
            markers.add(marker);
            coming += marker->instance == NONE;
            closed_terrain |= get_closed_terrain(*marker);
        }

    // Men who appear in one point never get away from each other.
    const world_point2d centre = without_height(place_on_ground(largest->centre));
    place_list places = find_free_places_near(centre, coming, 0, closed_terrain);
    if (places.is_empty())
        places.add(centre);
    int32_t next = 0;
    for (marker_data *marker : markers) {
        const world_point2d &place = places[next % places.count];
        marker->location = place_on_ground(place);
        marker->facing = get_direction(place, centre);
        next += marker->instance == NONE;
    }
}

void shift_units(const monster_list &units, const world_point2d &destination)
{
    const world_point2d shift = destination - get_centre(units);
    for (int16_t unit : units) {
        remove_monster_from_selection(unit);
        relocate_unit(unit, place_on_ground(get_position(monsters[unit]) + shift));
    }
}

void take_place_of(int16_t unit, int16_t other)
{
    remove_monster_from_selection(unit);
    object &body = get_body(monsters[unit]);
    const object model = get_body(monsters[other]);
    relocate_unit(unit, model.location);
    get_object_location(body) = get_object_location(model);
    body.vitality = model.vitality;
    body.maximum_vitality = model.maximum_vitality;
    body.scale = model.scale;
    body.radius = model.radius;
    body.lowest = model.lowest;
    body.highest = model.highest;
    if (body.collection != model.collection) { // its own colours may not exist there, and it would never be drawn
        body.shading_table = model.shading_table;
        body.tint = model.tint;
    }
    body.collection = model.collection; // for good; a sequence that it lacks is shown as its first
    body.sequence = model.sequence;
    body.frame = model.frame;
    body.view = model.view;

    monster &it = monsters[unit], &replaced = monsters[other];
    it.carried_byte = replaced.carried_byte;
    it.name_index = replaced.name_index;
    it.ammunition = replaced.ammunition;
    it.experience = replaced.experience;
    std::memmove(it.own_name, replaced.own_name, sizeof(it.own_name));
    replaced.carried_byte = 0;
    replaced.experience = 0;
}

} // namespace

uint32_t run_unit_control(int16_t action)
{
    const identifier_list identifiers = read_identifiers(action, "subj"_tag, parameter_monster);
    raise_markers(action, identifiers);
    bring_in_or_take_out(action, identifiers);
    const monster_list units = find_units(identifiers);
    give_objects(action, units);
    apply_settings(action, units, settings_before_health);
    set_health(action, units);
    apply_settings(action, units, settings_after_health);
    return result_succeeded;
}

uint32_t run_relocation(int16_t action)
{
    if (const std::optional<int32_t> team = read_integer(action, "team"_tag)) {
        move_markers_to_team(action, *team);
    } else if (const std::optional<world_point2d> destination = read_point(action, "dest"_tag)) {
        shift_units(read_units(action), *destination);
    } else {
        const monster_list units = read_units(action), targets = read_units(action, "targ"_tag);
        for (int16_t i = 0; i < std::min(units.count, targets.count); ++i)
            take_place_of(units[i], targets[i]);
    }
    return result_succeeded;
}

} // namespace vask
