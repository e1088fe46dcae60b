// The units that the local player has selected, and the groups kept for later. Nothing here changes the battle.
#pragma once

#include "simulation/units/monsters.h"

#include <cstdint>
#include <functional>
#include <span>

namespace vask {

enum selection_edit : int16_t { selection_add, selection_remove, selection_toggle };

struct selection_list {
    int16_t count = 0;
    int16_t units[maximum_commanded_monsters];

    std::span<const int16_t> get() const { return {units, static_cast<size_t>(count)}; }
    bool contains(int16_t unit) const;
    void edit(int16_t unit, selection_edit edit); // further units than it holds are left out
};

const selection_list &get_selection();
bool selection_takes_orders();                          // someone is selected, and not only looked at
bool selection_is_foreign();                            // one unit that the player does not command
void edit_selection(int16_t unit, selection_edit edit); // by the player: it also forgets the waypoints
void lose_selected_unit(int16_t unit);                  // the others keep their waypoints
void select_alone(int16_t unit);
void select_all(const selection_list &units);
void inspect_unit(int16_t unit); // alone, as foreign
void deselect_all();             // also leaves the command mode and forgets the waypoints
void drop_unseen_foreign_unit();

void select_similar_units(int16_t unit, bool adds);
void select_all_visible(); // or nobody, when all of them are selected
void center_camera_on_selection();

// What the selection tells the status bar.
bool selection_needs_redraw(); // true: something about it changed since the last call

// Groups 0 to 15; the keys 1 to 0 reach the first ten.
constexpr int32_t number_of_groups = 16;
void assign_selection_group(int16_t group);
void recall_group(int16_t group);
bool group_is_empty(int16_t group);
bool group_selects_others(int16_t group); // than are selected now
void select_next_group(bool backward);
void clear_selected_group();

// From a unit on, those that belong to it: each one found is a new start, that many cells wide.
void gather_monsters_near(
    int16_t seed, int32_t radius, selection_list &found, const std::function<bool(const monster &)> &belongs);

void show_selected(bool is_on); // the selected units' marks; they blink when an order is given
void set_unit_highlight(int16_t unit, uint8_t highlights, bool is_on);
void highlight_local_player_monsters(bool is_on);
void update_hovered_unit(int16_t unit); // NONE: nobody

void initialize_selected_units_for_new_map();

} // namespace vask
