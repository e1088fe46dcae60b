// Squads: up to 16 groups of units, in which each unit is at most once.
//
// Today's programs call none of it.
#pragma once

#include "cseries/data_arrays.h"

namespace vask {

struct active_squad {
    uint16_t identifier;
    int16_t first_link; // NONE: empty
    uint16_t unused;
    uint16_t value; // the creator's
};
extern data_array_of<active_squad> active_squads;

struct squad_link {
    int16_t monster; // NONE: free
    int16_t next;
};

struct active_squad_description {
    int16_t monsters[400];
    int16_t count;
    uint16_t value;
};

void initialize_active_squads();
void initialize_active_squads_for_new_map();
void dispose_active_squads();
void update_active_squads();

int16_t new_active_squad(const active_squad_description &description);                    // NONE: there are 16 already
void add_monsters_to_active_squad(int16_t squad, const int16_t *monsters, int16_t count); // they leave their old ones
void remove_monsters_from_active_squads(const int16_t *monsters, int16_t count);          // a squad left empty goes
int16_t find_free_squad_link();
const squad_link &get_squad_link(int16_t link);

} // namespace vask
