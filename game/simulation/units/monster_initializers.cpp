#include "simulation/units/monster_initializers.h"

#include "cseries/byte_swapping.h"
#include "cseries/sorting.h"
#include "simulation/match/game_data.h"
#include "simulation/match/players.h"
#include "simulation/units/monsters.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/objects.h"
#include "simulation/world/unit_definitions.h"

#include <algorithm>
#include <cstring>
#include <span>
#include <vector>

namespace vask {

namespace {

constexpr int16_t initializer_codes[] = {_begin_bs_array, 1, _4byte, _4byte, _4byte, _4byte, 24, _end_bs_array};
const registered_byte_swap_definition initializer_byte_order{
    "monster initializer", sizeof(monster_initializer), initializer_codes};

struct initializer_list {
    int16_t count = 0;
    monster_initializer entries[maximum_monster_initializers];
};
initializer_list veterans, backup;

// As the game ended. Its fights go on for some seconds, and who falls then has survived it all the same.
struct {
    int16_t count = 0;
    struct {
        int16_t index;
        uint16_t identifier; // of his body: his own changes when he is charmed or goes berserk
        monster_initializer record;
    } men[maximum_monsters];
} survivors;

const player *find_player(uint32_t identifier)
{
    for (int16_t index = 0; index < players.high_water_count; ++index)
        if (const player *it = players.get(index); it && static_cast<uint32_t>(it->identifier) == identifier)
            return it;
    return nullptr;
}

bool describe_survivor(int16_t index, monster_initializer &survivor)
{
    const monster *it = monsters.get(index);
    const player *owner = it ? players.get(it->player) : nullptr;
    const unit_definition *unit = it ? unit_definitions.get(it->unit_definition) : nullptr;
    if (!owner || !unit || it->is_dying || it->action == action_stoned || owner->is_computer_controlled)
        return false;
    survivor = {};
    survivor.player_identifier = static_cast<uint32_t>(owner->identifier);
    survivor.unit_tag = unit->unit_tag;
    survivor.monster_tag = unit->monster_tag;
    survivor.experience = it->experience;
    survivor.carried_byte = static_cast<uint8_t>(it->carried_byte + 1);
    survivor.condition =
        static_cast<uint8_t>(find_collection_reference_permutation(unit->collection_reference, get_body(*it).shading_table));
    survivor.name_index = it->name_index;
    std::memcpy(survivor.own_name, it->own_name, sizeof(survivor.own_name));
    return true;
}

} // namespace

void initialize_monster_initializers() { veterans.count = backup.count = 0; }
void clear_monster_initializers() { veterans.count = 0; }

void reset_monster_initializer_use()
{
    for (int16_t i = 0; i < veterans.count; ++i)
        veterans.entries[i].is_used = 0;
}

void set_monster_initializers(const void *data, int32_t size)
{
    veterans.count = static_cast<int16_t>(
        std::clamp<int32_t>(size / static_cast<int32_t>(sizeof(monster_initializer)), 0, maximum_monster_initializers));
    std::memcpy(veterans.entries, data, veterans.count * sizeof(monster_initializer));
    byte_swap_monster_initializers(veterans.entries, veterans.count);
    for (int16_t i = 0; i < veterans.count; ++i)
        veterans.entries[i].own_name[sizeof(monster_initializer::own_name) - 1] = 0;
    reset_monster_initializer_use();
}

void get_monster_initializers_for_recording(void *buffer, int32_t *size)
{
    *size = static_cast<int32_t>(veterans.count * sizeof(monster_initializer));
    if (!buffer)
        return;
    std::memcpy(buffer, veterans.entries, *size);
    byte_swap_monster_initializers(static_cast<monster_initializer *>(buffer), veterans.count);
}

monster_initializer *get_monster_initializers(int16_t *count)
{
    *count = veterans.count;
    return veterans.entries;
}

void backup_monster_initializers() { backup = veterans; }
void restore_monster_initializers() { veterans = backup; }

void note_survivors()
{
    survivors.count = 0;
    for (int16_t index = 0; index < monsters.high_water_count; ++index)
        if (monster_initializer record; describe_survivor(index, record))
            survivors.men[survivors.count++] = {index, get_body(monsters[index]).identifier, record};
}

void build_monster_initializers()
{
    std::vector<monster_initializer> all;
    for (int16_t index = 0; index < monsters.high_water_count; ++index)
        if (monster_initializer record; describe_survivor(index, record))
            all.push_back(record);
    if (game_data->flags & game_has_ended)
        for (const auto &it : std::span(survivors.men, static_cast<size_t>(survivors.count)))
            if (monster_initializer now;
                !describe_survivor(it.index, now) || get_body(monsters[it.index]).identifier != it.identifier)
                all.push_back(it.record);

    // Veterans that stayed in reserve are carried on, but the last of them make room for who has learnt something now.
    std::vector<monster_initializer> reserve(veterans.entries, veterans.entries + veterans.count);
    std::erase_if(reserve, [](const monster_initializer &it) { return it.is_used || it.experience <= 0; });
    const auto learnt = std::ranges::count_if(all, [](const monster_initializer &it) { return it.experience > 0; });
    const auto room = static_cast<size_t>(std::max<ptrdiff_t>(maximum_monster_initializers - learnt, 0));
    reserve.resize(std::min(reserve.size(), room));
    all.insert(all.begin(), reserve.begin(), reserve.end());

    heapsort(all.data(), static_cast<uint32_t>(all.size()),
        [](const monster_initializer &a, const monster_initializer &b) { return b.experience - a.experience; });
    veterans.count = static_cast<int16_t>(std::min<size_t>(all.size(), maximum_monster_initializers));
    std::copy_n(all.begin(), veterans.count, veterans.entries);
}

monster_initializer *take_monster_initializer(int16_t unit_index)
{
    const unit_definition *unit = unit_definitions.get_usable(unit_index);
    const player *owner = unit ? players.get(unit->player) : nullptr;
    if (!game_has_option(option_veterans) || !owner)
        return nullptr;
    // Against the computer they are the one team's, whoever has led them and left.
    const bool serves_anybody = game_has_option(option_campaign) && !owner->is_computer_controlled;

    monster_initializer *best = nullptr;
    for (int16_t i = 0; i < veterans.count; ++i) {
        monster_initializer &it = veterans.entries[i];
        if (it.is_used || (it.unit_tag != unit->unit_tag && it.monster_tag != unit->monster_tag) ||
            (best && it.experience <= best->experience))
            continue;
        const player *former_owner = find_player(it.player_identifier);
        if (serves_anybody || (former_owner && (former_owner == owner || former_owner->team == owner->team)))
            best = &it;
    }
    if (best)
        best->is_used = 1;
    return best;
}

void release_monster_initializer(int16_t index)
{
    if (index != NONE)
        veterans.entries[index].is_used = 0;
}

void byte_swap_monster_initializers(monster_initializer *list, int32_t count)
{
    byte_swap_data(initializer_byte_order, list, count);
}

} // namespace vask
