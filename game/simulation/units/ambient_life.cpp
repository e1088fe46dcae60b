#include "simulation/units/ambient_life.h"

#include "cseries/errors.h"
#include "cseries/text.h"
#include "simulation/map_actions/ambient_creatures.h"
#include "simulation/map_actions/editing.h"
#include "simulation/map_actions/map_actions.h"
#include "simulation/units/monsters.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int16_t pool_size = 4096;

struct {
    alignas(4) uint8_t bytes[pool_size];
    int16_t used = 0;
} pool;

// A map action that runs the behaviour for this unit alone.
bool new_ambient_action(tag kind, int16_t monster)
{
    const int16_t action = new_map_action(NONE);
    if (action == NONE)
        return false;
    map_action_edit_record record;
    get_map_action_for_editing(action, record);
    record.name = fill_text("monster %d ambient action", {monster});
    record.type = tag_to_string(kind);
    record.deactivation_kind = deactivates_on_success;
    record.is_initially_active = true;
    set_map_action_from_editing(action, record);

    add_map_action_parameter(action, "subj"_tag, parameter_monster, 1, &monsters[monster].identifier);
    return true;
}

void log_idle_creature(int16_t monster, const char *what)
{
    log_once(nullptr, NONE, "some units of '%s' only stand about: the map has too many %s",
        get_definition_tag_name(monster_definitions, monsters[monster].definition), what);
}

} // namespace

void initialize_ambient_life() { pool.used = 0; }
void initialize_ambient_life_for_new_map() { pool.used = 0; }

void attach_ambient_life(int16_t monster, tag kind)
{
    if (new_ambient_action(kind, monster))
        allocate_ambient_state(kind, monster);
    else
        log_idle_creature(monster, "map actions");
}

void allocate_ambient_state(tag kind, int16_t monster)
{
    const int16_t size = get_ambient_state_size(kind);
    int16_t &place = monsters[monster].ambient_state;
    place = NONE;
    if (size > pool_size - pool.used) {
        log_idle_creature(monster, "creatures with a life of their own");
    } else if (size) {
        place = pool.used;
        pool.used = static_cast<int16_t>(pool.used + size);
        std::fill_n(pool.bytes + place, size, uint8_t{0});
        initialize_ambient_state(kind, monster);
    }
}

int16_t get_ambient_state_size(tag kind)
{
    const ambient_behaviour *found = find_ambient_behaviour(kind);
    return found ? found->state_size : int16_t{0};
}

void initialize_ambient_state(tag kind, int16_t monster)
{
    if (const ambient_behaviour *found = find_ambient_behaviour(kind))
        found->initialize(monster);
}

void *get_ambient_state(int16_t monster)
{
    const int16_t place = monsters[monster].ambient_state;
    return place == NONE ? nullptr : pool.bytes + place;
}

} // namespace vask
