// Orders that need something more from the player: a number, a place, a name, a message.
//
// While a mode is on, the command line says what is asked for. An order, a press elsewhere or an empty
// selection ends it.
#pragma once

#include <cstdint>

namespace vask {

struct input_sample;

enum command_mode : int16_t { // each has two texts in a string list
    no_command_mode = -1,
    group_mode, // number keys store and recall groups
    formation_mode,
    attack_mode, // a click attacks a place
    special_ability_mode,
    rename_mode,
    team_chat_mode,
    public_chat_mode,
    give_units_mode,
    alliance_mode,
};

void set_command_mode(command_mode mode); // refused when it makes no sense now
command_mode get_command_mode();
void leave_mode_of_lost_selection();
bool can_offer_alliance(); // no longer once two teams are left
void start_chat_message(); // to the team, or to everyone with the shift key

// Parts of each sample, see selection.cpp.
void time_out_command_mode(const input_sample &sample);
void handle_number_keys(const input_sample &sample);
void recall_tapped_group(); // for a key that was quicker than the release of the number
// For a click; a number still down counts as tapped. False: it sends nobody, as no number was typed, or he may mean to store.
// Without a number, Alt and Shift are the click's own.
bool leave_group_mode(const input_sample &sample);
void take_entered_text();

const char *get_group_caption();
void initialize_command_modes_for_new_map();

} // namespace vask
