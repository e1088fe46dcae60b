#include "interface/selection_orders.h"

#include "images/interface_definition.h"
#include "interface/command_modes.h"
#include "interface/drag_display.h"
#include "render/object_rendering.h"
#include "render/view.h"
#include "simulation/combat/attacks.h"
#include "simulation/combat/carried_objects.h"
#include "simulation/combat/damage_reactions.h"
#include "simulation/combat/monster_sounds.h"
#include "simulation/match/alliances.h"
#include "simulation/match/players.h"
#include "simulation/presentation.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"

#include <algorithm>
#include <cstdlib>

namespace vask {

namespace {

constexpr int16_t feedback_samples = 7;
constexpr int32_t target_radius = 2; // cells
constexpr int32_t cluster_step = 5120;
constexpr int32_t marker_range = 30720;

enum command_marker_sequence : int16_t { marker_goal = 0, marker_waypoint = 1, marker_attack = 2, marker_impassable = 4 };

struct {
    int16_t current_formation;
    int16_t selection_countdown, target_countdown; // samples
    selection_list targets;
    int16_t picked_object;
    int16_t waypoint_count;
    world_point2d waypoints[maximum_waypoints];
} orders;

// What each unit was told last, at first the default. Kept beside its body, as charming it changes its own identifier.
kept_beside<int16_t> formations{objects};

const monster_definition &get_definition(int16_t unit) { return *get_definition_of(monsters[unit]); }

// Marks on the ground.

void add_marker(const world_point2d &point, int16_t sequence)
{
    if (!point_is_on_mesh(point.x, point.y))
        return;
    const int32_t height = get_mesh_height(point, surface_top);
    object_location location{};
    location.location = {point.x, point.y, height == no_height ? get_cell_at_point(point.x, point.y)->height : height};
    add_command_marker(location, get_interface_collection(), sequence);
}

bool nobody_can_stand_at(const world_point2d &point)
{
    const std::span<const int16_t> units = get_selection().get();
    return point_is_on_mesh(point.x, point.y) && std::all_of(units.begin(), units.end(), [&](int16_t unit) {
        return monsters[unit].impassable_mask >> get_terrain_type(point) & 1;
    });
}

void mark_path(const selection_list &units, const movement_payload &payload, bool is_final)
{
    world_point2d points[maximum_waypoints][maximum_commanded_monsters];
    angle facings[maximum_commanded_monsters];
    layout_movement_targets(
        payload, get_local_player_index(), units.units, units.count, orders.waypoints, orders.waypoint_count, points, facings);
    for (int32_t waypoint = 0; waypoint < orders.waypoint_count; ++waypoint) {
        const bool is_goal = is_final && waypoint == orders.waypoint_count - 1;
        for (int32_t i = 0; i < units.count; ++i)
            add_marker(points[waypoint][i],
                nobody_can_stand_at(points[waypoint][i]) ? marker_impassable
                    : is_goal                            ? marker_goal
                                                         : marker_waypoint);
    }
}

// Formations.

bool is_commanded_by_local_team(int16_t unit)
{
    return get_monster_control_flags(unit) & monster_is_commandable && monsters[unit].team == get_local_team_index();
}

bool units_stand_together() // each within reach of another
{
    const std::span<const int16_t> units = get_selection().get();
    selection_list found;
    found.units[found.count++] = units[0];
    for (int16_t i = 0; i < found.count; ++i)
        for (int16_t unit : units)
            if (!found.contains(unit) &&
                distance2d(get_position(monsters[found.units[i]]), get_position(monsters[unit])) < cluster_step)
                found.units[found.count++] = unit;
    return found.count == static_cast<int16_t>(units.size());
}

movement_payload build_movement(uint16_t options, angle facing)
{
    movement_payload payload = {options, 0, facing, 0};
    const int16_t shared = get_selection_formation();
    if (shared != NONE || !units_stand_together()) {
        payload.options |= movement_takes_formation;
        payload.formation_type = static_cast<uint16_t>(shared != NONE ? shared : get_default_formation());
    }
    return payload;
}

bool shoots(int16_t unit) { return get_definition(unit).monster_class == class_missile; }

void collect_targets(const selection_list &attackers, int16_t target, bool spreads, selection_list &targets)
{
    targets.count = 1;
    targets.units[0] = target;
    if (attackers.count <= 2 || (!spreads && std::any_of(attackers.get().begin(), attackers.get().end(), shoots)))
        return;
    const monster &model = monsters[target], &leader = monsters[attackers.units[0]];
    const bool is_inanimate = get_definition(target).flags & monster_is_inanimate;
    const bool is_friend = monsters_are_allied(leader, model); // not so a berserk one: an attack on him spares the rest
    gather_monsters_near(target, target_radius, targets, [&](const monster &it) {
        const monster_definition *definition = get_definition_of(it);
        if (!definition || static_cast<bool>(definition->flags & monster_is_inanimate) != is_inanimate)
            return false;
        const bool is_alike = it.unit_definition == model.unit_definition;
        if (spreads)
            return !teams_are_allied(leader.team, it.team) && (is_alike || definition->monster_class != class_ambient_life);
        return is_alike && it.team == model.team && monsters_are_allied(leader, it) == is_friend;
    });
}

bool is_healthy(int16_t unit) { return get_body(monsters[unit]).vitality >= get_healed_vitality(monsters[unit]); }

// The one clicked, and the wounded around him who are nearest to the healers: no more than there are healers, or nobody might
// be left for him.
void choose_patients(const selection_list &healers, selection_list &patients)
{
    int16_t *others = patients.units + 1, *end = patients.units + patients.count;
    end = std::remove_if(others, end, is_healthy);
    world_point2d center;
    get_monsters_center(healers.count, healers.units, &center);
    std::sort(others, end, [&](int16_t a, int16_t b) {
        return distance2d(get_position(monsters[a]), center) < distance2d(get_position(monsters[b]), center);
    });
    patients.count = std::min(static_cast<int16_t>(end - patients.units), healers.count);
}

void show_targets(bool is_on)
{
    for (int16_t unit : orders.targets.get())
        set_unit_highlight(unit, highlight_targeted, is_on);
    set_object_highlight(orders.picked_object, highlight_targeted, is_on);
}

} // namespace

void play_unit_response_sound(const int16_t *units, int16_t count, int16_t sound_kind)
{
    constexpr int16_t smallest_chorus = 3;
    int16_t counts[INT8_MAX + 1] = {}; // by definition
    for (int16_t i = 0; i < count; ++i)
        ++counts[monsters[units[i]].definition];
    const int16_t *commonest = std::max_element(std::begin(counts), std::end(counts));
    if (*commonest >= smallest_chorus) {
        if (sound_kind == sound_attack_order)
            sound_kind = sound_multiple_attack_order;
        else if (sound_kind == sound_move_order)
            sound_kind = sound_multiple_move_order;
        else if (sound_kind == sound_selection)
            sound_kind = sound_multiple_selection;
    }
    for (int16_t i = 0; i < count; ++i)
        if (monsters[units[i]].definition == commonest - counts)
            play_monster_sound(units[i], sound_kind);
}

void close_selection_order(bool deselects)
{
    set_command_mode(no_command_mode);
    forget_waypoints();
    if (deselects)
        deselect_all();
    show_selected(false);
    orders.selection_countdown = feedback_samples;
}

selection_list get_units_for_order()
{
    selection_list units;
    if (selection_takes_orders())
        for (int16_t unit : get_selection().get())
            if (player_orders_reach(unit))
                units.units[units.count++] = unit;
    return units;
}

void order_selection(monster_order order)
{
    const selection_list units = get_units_for_order();
    if (!units.count)
        return;
    issue_monster_order(issued_by_player, {0, order}, units.count, units.units);
    close_selection_order();
}

void rotate_selection(angle rotation)
{
    const selection_list units = get_units_for_order();
    if (units.count < 2)
        return;
    const auto get_goal = [](int16_t unit) {
        const monster &it = monsters[unit];
        return it.waypoint_count > 0 ? get_current_waypoint(it) : get_position(it);
    };
    world_point2d pivot = {0, 0};
    for (int16_t unit : units.get()) {
        const world_point2d goal = get_goal(unit);
        pivot.x += goal.x / units.count;
        pivot.y += goal.y / units.count;
    }
    issue_rotation_command(issued_by_player, {0, rotation, pivot}, units.count, units.units);

    forget_waypoints();
    for (int16_t unit : units.get()) {
        const world_point2d from = get_goal(unit);
        const int32_t distance = distance2d(pivot, from), direction = get_direction(pivot, from) + rotation;
        const world_point2d goal = {
            pivot.x + cosine_of(direction) * distance / trig_one, pivot.y + sine_of(direction) * distance / trig_one};
        const bool is_impassable =
            point_is_on_mesh(goal.x, goal.y) && monsters[unit].impassable_mask >> get_terrain_type(goal) & 1;
        add_marker(goal, is_impassable ? marker_impassable : marker_goal);
    }
    show_command_markers();
    play_unit_response_sound(units.units, units.count, sound_move_order);
    close_selection_order();
}

bool selection_can_pick_up(int16_t index)
{
    const object *it = objects.get(index);
    const std::span<const int16_t> units = get_selection().get();
    return it && selection_takes_orders() && std::all_of(units.begin(), units.end(), [&](int16_t unit) {
        return monster_may_take_object(unit, index, it->identifier);
    });
}

void order_pick_up(int16_t index)
{
    const selection_list units = get_units_for_order();
    if (!units.count)
        return;
    issue_pick_up_command(issued_by_player, {0, 0, index, objects[index].identifier}, units.count, units.units);
    clear_target_highlights();
    orders.picked_object = index;
    orders.target_countdown = feedback_samples;
    show_targets(true);
    close_selection_order();
}

void set_selection_formation(int16_t type)
{
    orders.current_formation = type;
    for (int16_t unit : get_selection().get())
        if (is_commanded_by_local_team(unit))
            set_unit_formation(unit, type);
    if (has_waypoints())
        preview_movement();
    set_command_mode(formation_mode);
}

int16_t get_selection_formation()
{
    int16_t shared = NONE;
    for (int16_t unit : get_selection().get()) {
        if (!is_commanded_by_local_team(unit))
            continue;
        const int16_t type = formations[monsters[unit].object];
        if (shared != NONE && type != shared)
            return NONE;
        shared = type;
    }
    return shared;
}

void set_unit_formation(int16_t unit, int16_t type) { formations[monsters[unit].object] = type; }

int16_t get_current_formation() { return orders.current_formation; }

monster_class get_dominant_class(const selection_list &units)
{
    int32_t counts[class_ambient_life + 2] = {};
    for (int16_t unit : units.get())
        ++counts[std::clamp<int16_t>(get_definition(unit).monster_class, 0, class_ambient_life + 1)];
    return static_cast<monster_class>(std::max_element(counts, std::end(counts)) - counts);
}

void attack_with_selection(const selection_list &attackers, int16_t target, uint16_t options, bool spreads)
{
    selection_list targets;
    collect_targets(attackers, target, spreads, targets);
    if (options & attack_with_special_ability && monsters_are_allied(monsters[attackers.units[0]], monsters[target]))
        choose_patients(attackers, targets);
    issue_attack_command(issued_by_player, {options}, attackers.count, attackers.units, targets.count, targets.units);
    highlight_targets(targets);
}

void attack_location_with_selection(const world_point3d &location, uint16_t options)
{
    const bool with_ability = options & attack_location_with_special_ability;
    selection_list attackers = with_ability ? get_users_of_special_ability(true) : get_units_for_order();
    if (!with_ability && std::ranges::any_of(attackers.get(), shoots)) // the others would only stand where it hits
        for (int16_t unit : get_selection().get())
            if (!shoots(unit))
                attackers.edit(unit, selection_remove);
    if (!attackers.count)
        return set_command_mode(no_command_mode);
    issue_attack_location_command(issued_by_player, {options, 0, location}, attackers.count, attackers.units);
    forget_waypoints();
    if (!(options & attack_location_past_models)) { // only the ground takes a mark
        object_location place{};
        place.location = location;
        add_command_marker(place, get_interface_collection(), marker_attack);
        show_command_markers();
    }
    close_selection_order();
}

selection_list get_users_of_special_ability(bool at_place)
{
    const selection_list units = get_units_for_order();
    selection_list users;
    for (int16_t unit : units.get())
        if (can_use_special_ability(unit, at_place))
            users.units[users.count++] = unit;
    return users;
}

waypoint_answer add_waypoint(const world_point2d &point)
{
    if (orders.waypoint_count == 1 && distance2d(orders.waypoints[0], point) < world_one)
        orders.waypoint_count = 0; // no loop yet: the point moves here
    for (int32_t i = 0; i < orders.waypoint_count; ++i)
        if (distance2d(orders.waypoints[i], point) < world_one)
            return i == 0 ? waypoint_closes_loop : waypoint_turns_back;
    if (orders.waypoint_count < maximum_waypoints)
        orders.waypoints[orders.waypoint_count++] = point;
    return waypoint_added;
}

void forget_waypoints()
{
    orders.waypoint_count = 0;
    drop_unstamped_command_markers();
}

bool has_waypoints() { return orders.waypoint_count; }

void preview_movement()
{
    drop_unstamped_command_markers();
    mark_path(get_selection(), build_movement(0, 0), false);
}

void move_selection(uint16_t options, angle facing)
{
    const selection_list units = get_units_for_order();
    if (!units.count)
        return forget_waypoints();
    const movement_payload payload = build_movement(options, facing);
    issue_movement_command(issued_by_player, payload, units.count, units.units, orders.waypoint_count, orders.waypoints);
    drop_unstamped_command_markers();
    mark_path(units, payload, true);
    show_command_markers();
    play_unit_response_sound(units.units, units.count, sound_move_order);
    close_selection_order();
}

void move_selection_unformed(uint16_t options, angle facing)
{
    const selection_list units = get_units_for_order();
    if (!units.count)
        return forget_waypoints();
    issue_movement_command(
        issued_by_player, {options, 0, facing, 0}, units.count, units.units, orders.waypoint_count, orders.waypoints);
    close_selection_order();
}

void draw_selection_order_markers(const view_data &view, angle facing)
{
    for (int16_t unit : get_selection().get()) {
        const world_point3d &location = get_body(monsters[unit]).location;
        if (distance2d(location, view.camera) < marker_range)
            draw_facing_arrow(view, location, facing);
    }
}

void highlight_targets(const selection_list &targets)
{
    clear_target_highlights();
    orders.targets = targets;
    orders.target_countdown = feedback_samples;
    show_targets(true);
}

void clear_target_highlights()
{
    show_targets(false);
    orders.targets.count = 0;
    orders.picked_object = NONE;
    orders.target_countdown = 0;
}

void remove_target_highlight(int16_t unit)
{
    orders.targets.edit(unit, selection_remove);
    set_unit_highlight(unit, highlight_targeted, false);
}

void update_order_feedback_before_input()
{
    if (orders.selection_countdown && --orders.selection_countdown == 0)
        show_selected(true);
}

void update_order_feedback_after_input()
{
    if (orders.target_countdown && --orders.target_countdown == 0)
        clear_target_highlights();
}

void initialize_selection_orders_for_new_map()
{
    orders = {};
    formations.clear();
    orders.current_formation = get_default_formation();
    orders.picked_object = NONE;
}

} // namespace vask
