#include "simulation/units/active_squads.h"

#include <algorithm>

namespace vask {

data_array_of<active_squad> active_squads{"active_squads", 16};

namespace {

constexpr int16_t maximum_links = 256;
constexpr squad_link free_link = {NONE, NONE};
squad_link links[maximum_links];

// The place that names the squad's link of this unit, or the end of its chain.
int16_t *find_link(active_squad &squad, int16_t monster)
{
    int16_t *link = &squad.first_link;
    while (*link != NONE && links[*link].monster != monster)
        link = &links[*link].next;
    return link;
}

void leave_squads(int16_t monster, int16_t squad_to_keep)
{
    for (int16_t index = 0; index < active_squads.high_water_count; ++index) {
        active_squad *squad = active_squads.get(index);
        int16_t *link = squad ? find_link(*squad, monster) : nullptr;
        if (!link || *link == NONE)
            continue;
        squad_link &left = links[*link];
        *link = left.next;
        left = free_link;
        if (squad->first_link == NONE && index != squad_to_keep)
            delete_datum(active_squads, index);
    }
}

} // namespace

void initialize_active_squads() { allocate_data_array(active_squads); }

void initialize_active_squads_for_new_map()
{
    initialize_data_array(active_squads);
    std::fill_n(links, maximum_links, free_link);
}

void dispose_active_squads() { dispose_data_array(active_squads); }
void update_active_squads() {}

int16_t new_active_squad(const active_squad_description &description)
{
    const int16_t index = new_datum(active_squads);
    if (index == NONE)
        return NONE;
    active_squads[index].first_link = NONE;
    active_squads[index].value = description.value;
    add_monsters_to_active_squad(index, description.monsters, description.count);
    return index;
}

void add_monsters_to_active_squad(int16_t squad, const int16_t *monsters, int16_t count)
{
    for (int16_t i = 0; i < count; ++i)
        leave_squads(monsters[i], squad);
    for (int16_t i = 0; i < count; ++i) {
        const int16_t link = find_free_squad_link();
        if (link == NONE)
            continue;
        links[link].monster = monsters[i];
        *find_link(active_squads[squad], NONE) = link;
    }
}

void remove_monsters_from_active_squads(const int16_t *monsters, int16_t count)
{
    for (int16_t i = 0; i < count; ++i)
        leave_squads(monsters[i], NONE);
}

int16_t find_free_squad_link()
{
    const squad_link *link =
        std::find_if(links, links + maximum_links, [](const squad_link &it) { return it.monster == NONE; });
    return link == links + maximum_links ? NONE : static_cast<int16_t>(link - links);
}

const squad_link &get_squad_link(int16_t link) { return links[link]; }

} // namespace vask
