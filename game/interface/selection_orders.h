// Orders for the selected units. Each becomes a command, which runs on every machine; here it only
// shows: marks on the ground, targets that light up, an answer to hear.
#pragma once

#include "cseries/world_math.h"
#include "interface/selected_units.h"
#include "simulation/units/unit_commands.h"

#include <cstdint>

namespace vask {

struct view_data;

// The units' marks go out for a moment; the command mode ends.
void close_selection_order(bool deselects = false);

// Of the selected, those who would carry out an order now. For the others there is none: no mark, no answer.
selection_list get_units_for_order();

void order_selection(monster_order order);
void rotate_selection(angle rotation);
bool selection_can_pick_up(int16_t object); // all of it
void order_pick_up(int16_t object);

void play_unit_response_sound(const int16_t *units, int16_t count, int16_t sound_kind); // the commonest kind answers

// Formations.
void set_selection_formation(int16_t type);
int16_t get_current_formation();   // the one chosen last
int16_t get_selection_formation(); // that of all selected units; NONE: they differ

// Attacks. Spreading ones choose among the enemies near the target, others among its kind.
void attack_with_selection(const selection_list &attackers, int16_t target, uint16_t options, bool spreads);
void attack_location_with_selection(const world_point3d &location, uint16_t options); // those who shoot, if some do
selection_list get_users_of_special_ability(bool at_place);                           // the others go on with what they do
monster_class get_dominant_class(const selection_list &units);

// Movement. Waypoints gather until an order takes them.
enum waypoint_answer : int16_t { waypoint_added, waypoint_closes_loop, waypoint_turns_back };
waypoint_answer add_waypoint(const world_point2d &point);
void forget_waypoints(); // and their marks
bool has_waypoints();
void preview_movement();
void move_selection(uint16_t options, angle facing); // along the waypoints
void move_selection_unformed(
    uint16_t options, angle facing); // with no formation, mark or answer; without waypoints it only turns

void draw_selection_order_markers(const view_data &view, angle facing);

// Targets of the last order, lit up for a moment.
void highlight_targets(const selection_list &targets);
void clear_target_highlights();
void remove_target_highlight(int16_t unit);

void update_order_feedback_before_input(); // once a sample
void update_order_feedback_after_input();
void initialize_selection_orders_for_new_map();

} // namespace vask
