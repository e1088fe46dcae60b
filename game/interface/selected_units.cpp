#include "interface/selected_units.h"

#include "interface/command_modes.h"
#include "interface/selection.h"
#include "interface/selection_description.h"
#include "interface/selection_orders.h"
#include "render/object_rendering.h"
#include "render/observer.h"
#include "render/picking.h"
#include "render/renderer.h"
#include "simulation/match/game_data.h"
#include "simulation/match/players.h"
#include "simulation/presentation.h"
#include "simulation/units/monster_visibility.h"
#include "simulation/units/unit_commands.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"

#include <algorithm>
#include <utility>

namespace vask {

namespace {

constexpr int32_t similar_unit_radius = 4; // cells
constexpr int16_t group_caption_ticks = 15;

struct {
    selection_list selection;
    bool is_foreign, has_changed;
    selection_list groups[number_of_groups];
    int16_t last_group; // the one that was found last
    int16_t hovered_object;
} selected;

const object *find_body(int16_t unit) // null when the unit is gone
{
    const monster *it = monsters.get(unit);
    return it ? &get_body(*it) : nullptr;
}

bool unit_can_be_selected(int16_t unit)
{
    const monster *it = monsters.get(unit);
    const monster_definition *definition = it ? get_definition_of(*it) : nullptr;
    return definition && definition->monster_class != class_ambient_life && !(definition->flags & monster_is_inanimate);
}

bool is_commanded_by_local_player(const monster &it)
{
    return it.player == get_local_player_index() && !(it.flags & monster_cannot_be_commanded);
}

bool group_holds_selection(const selection_list &group)
{
    return std::all_of(
        selected.selection.get().begin(), selected.selection.get().end(), [&](int16_t unit) { return group.contains(unit); });
}

bool equals_selection(const selection_list &group)
{
    return group.count == selected.selection.count && group_holds_selection(group);
}

// The first one after the group found last, going round.
template <class rule> int16_t find_group(rule &&fits)
{
    for (int32_t step = 1; step <= number_of_groups; ++step) {
        const auto group = static_cast<int16_t>((selected.last_group + step) % number_of_groups);
        if (fits(selected.groups[group]))
            return group;
    }
    return NONE;
}

void change_selection(int16_t unit, selection_edit edit)
{
    selected.selection.edit(unit, edit);
    selected.has_changed = true;
    set_unit_highlight(unit, highlight_selected, selected.selection.contains(unit));
}

} // namespace

bool selection_list::contains(int16_t unit) const { return std::find(units, units + count, unit) != units + count; }

void selection_list::edit(int16_t unit, selection_edit edit)
{
    int16_t *end = units + count, *place = std::find(units, end, unit);
    if (place != end) {
        if (edit != selection_add)
            count = static_cast<int16_t>(std::copy(place + 1, end, place) - units);
    } else if (edit != selection_remove && count < maximum_commanded_monsters && unit_can_be_selected(unit)) {
        units[count++] = unit;
    }
}

const selection_list &get_selection() { return selected.selection; }
bool selection_takes_orders() { return selected.selection.count && !selected.is_foreign; }
bool selection_is_foreign() { return selected.is_foreign; }

void edit_selection(int16_t unit, selection_edit edit)
{
    change_selection(unit, edit);
    forget_waypoints();
}

void lose_selected_unit(int16_t unit)
{
    change_selection(unit, selection_remove);
    if (!selected.selection.count)
        forget_waypoints();
    else if (has_waypoints())
        preview_movement();
}

void select_alone(int16_t unit)
{
    deselect_all();
    edit_selection(unit, selection_add);
}

void select_all(const selection_list &units)
{
    for (int16_t unit : units.get())
        edit_selection(unit, selection_add);
}

void inspect_unit(int16_t unit)
{
    select_alone(unit);
    selected.is_foreign = true;
}

void deselect_all()
{
    selected.selection.count = 0;
    selected.is_foreign = false;
    selected.has_changed = true;
    for (int16_t unit = 0; unit < monsters.high_water_count; ++unit)
        set_unit_highlight(unit, all_highlights, false);
    selected.hovered_object = NONE;
    forget_waypoints();
    set_command_mode(no_command_mode);
}

void drop_unseen_foreign_unit()
{
    if (!selected.is_foreign || !selected.selection.count)
        return;
    const int16_t unit = selected.selection.units[0];
    const object *body = find_body(unit);
    const bool is_seen = body && !(body->flags & object_is_under_media) &&
        get_cell_visibility(body->location.x >> world_one_bits, body->location.y >> world_one_bits);
    if (!is_seen)
        edit_selection(unit, selection_remove);
}

void gather_monsters_near(
    int16_t seed, int32_t radius, selection_list &found, const std::function<bool(const monster &)> &belongs)
{
    found.count = 1;
    found.units[0] = seed;
    for (int16_t i = 0; i < found.count; ++i) {
        const object *body = find_body(found.units[i]);
        if (!body)
            continue;
        const int32_t cell_x = body->location.x >> world_one_bits, cell_y = body->location.y >> world_one_bits;
        for (int32_t y = std::max(cell_y - radius, 0); y <= std::min(cell_y + radius, loaded_mesh.rows - 1); ++y)
            for (int32_t x = std::max(cell_x - radius, 0); x <= std::min(cell_x + radius, loaded_mesh.columns - 1); ++x)
                for (const object *it = objects.get(get_mesh_cell(x, y)->first_object); it; it = objects.get(it->next_object)) {
                    const monster *unit = it->flags & object_is_hidden ? nullptr : get_monster_of(*it);
                    if (unit && found.count < maximum_commanded_monsters && !found.contains(it->owner) && belongs(*unit))
                        found.units[found.count++] = it->owner;
                }
    }
}

void select_similar_units(int16_t unit, bool adds)
{
    const monster *model = monsters.get(unit);
    if (!model)
        return;
    selection_list found;
    gather_monsters_near(unit, similar_unit_radius, found,
        [&](const monster &it) { return it.player == model->player && it.definition == model->definition; });
    const auto is_free = [](int16_t index) { return !(monsters[index].flags & monster_cannot_be_commanded); };
    found.count = static_cast<int16_t>(std::stable_partition(found.units, found.units + found.count, is_free) - found.units);
    const auto is_selected = [](int16_t index) { return selected.selection.contains(index); };
    if (std::all_of(found.get().begin(), found.get().end(), is_selected))
        return adds ? edit_selection(unit, selection_toggle) : select_alone(unit);
    if (!adds)
        deselect_all();
    select_all(found);
}

void select_all_visible()
{
    const view_data *view = get_current_view();
    if (game_is_replay() || !view)
        return;
    selection_list found;
    pick_query query;
    start_pick_in_rect(query, {0, 0, view->height, view->width}, pick_objects);
    while (pick_next_object(query))
        if (const int16_t unit = get_unit_of_object(query.object); unit != NONE && is_commanded_by_local_player(monsters[unit]))
            found.edit(unit, selection_add);
    const bool are_selected =
        std::all_of(found.get().begin(), found.get().end(), [](int16_t unit) { return selected.selection.contains(unit); });
    deselect_all();
    if (!are_selected)
        select_all(found);
}

void center_camera_on_selection()
{
    int64_t x = 0, y = 0, count = 0;
    for (int16_t unit : selected.selection.get())
        if (const object *body = find_body(unit)) {
            x += body->location.x;
            y += body->location.y;
            ++count;
        }
    if (count)
        place_observer_within_bounds(
            {static_cast<int32_t>(x / count), static_cast<int32_t>(y / count), get_observer_location().facing});
}

bool selection_needs_redraw() { return std::exchange(selected.has_changed, false); }

void refresh_unit_description(int16_t unit) { selected.has_changed |= selected.selection.contains(unit); }

// Groups.

void assign_selection_group(int16_t group)
{
    if (selected.is_foreign)
        return;
    selected.groups[group] = selected.selection;
    const std::string description = selected.selection.count == 1 ? get_single_selection_name() : get_selection_description();
    show_caption(get_group_caption(), description.c_str(), group_caption_ticks);
    uint16_t identifiers[maximum_commanded_monsters];
    get_monster_identifiers(selected.selection.units, identifiers, selected.selection.count);
    send_selection_command({0, static_cast<uint16_t>(group)}, selected.selection.count, identifiers);
}

void recall_group(int16_t group)
{
    deselect_all();
    select_all(selected.groups[group]);
}

void select_next_group(bool backward)
{
    const int16_t found = selection_takes_orders() ? find_group(group_holds_selection) : NONE;
    const int16_t from = found == NONE ? int16_t{number_of_groups - 1} : found; // from nobody to the first
    const int32_t step = backward && found != NONE ? number_of_groups - 1 : 1;
    int16_t next = from;
    do
        next = static_cast<int16_t>((next + step) % number_of_groups);
    while (next != from && group_is_empty(next));
    selected.last_group =
        static_cast<int16_t>((next + number_of_groups - 1) % number_of_groups); // so that it is found next time
    recall_group(next);
    center_camera_on_selection();
}

bool group_is_empty(int16_t group) { return !selected.groups[group].count; }

bool group_selects_others(int16_t group) { return !group_is_empty(group) && !equals_selection(selected.groups[group]); }

void clear_selected_group()
{
    const int16_t group = find_group([](const selection_list &it) { return it.count && equals_selection(it); });
    if (group == NONE)
        return;
    selected.groups[group].count = 0;
    deselect_all();
}

void set_selection_group(int16_t group, int16_t count, const uint16_t *identifiers)
{
    if (group < 0 || group >= number_of_groups)
        return;
    selection_list &list = selected.groups[group];
    list.count =
        find_monsters_by_identifier(identifiers, list.units, std::clamp<int16_t>(count, 0, maximum_commanded_monsters));
}

// Highlights.

void set_unit_highlight(int16_t unit, uint8_t highlights, bool is_on)
{
    if (const monster *it = monsters.get(unit))
        set_object_highlight(it->object, highlights, is_on);
}

bool unit_is_selected(int16_t unit) { return object_is_highlighted(monsters[unit].object, highlight_selected); }

void show_selected(bool is_on)
{
    for (int16_t unit : selected.selection.get())
        set_unit_highlight(unit, highlight_selected, is_on);
}

void highlight_local_player_monsters(bool is_on)
{
    for (int16_t unit = 0; unit < monsters.high_water_count; ++unit)
        if (const monster *it = monsters.get(unit))
            set_unit_highlight(unit, highlight_under_cursor, is_on && it->player == get_local_player_index());
}

void update_hovered_unit(int16_t unit)
{
    const int16_t hovered =
        unit_can_be_selected(unit) && !selected.selection.contains(unit) ? monsters[unit].object : int16_t{NONE};
    if (selected.hovered_object != hovered)
        set_object_highlight(selected.hovered_object, highlight_under_cursor, false);
    selected.hovered_object = hovered;
    set_object_highlight(hovered, highlight_under_cursor, true);
}

void initialize_selected_units_for_new_map()
{
    selected = {};
    selected.hovered_object = NONE;
}

void remove_monster_from_selection_and_groups(int16_t unit, bool)
{
    remove_monster_from_selection(unit);
    for (selection_list &group : selected.groups)
        group.edit(unit, selection_remove);
}

} // namespace vask
