#include "simulation/match/world_checksum.h"

#include "cseries/checksums.h"
#include "cseries/data_arrays.h"
#include "cseries/world_math.h"
#include "simulation/combat/damage.h"
#include "simulation/combat/projectiles.h"
#include "simulation/effects/fire.h"
#include "simulation/effects/lightning.h"
#include "simulation/effects/mesh_effects.h"
#include "simulation/effects/model_effects.h"
#include "simulation/map_actions/map_actions.h"
#include "simulation/match/alliances.h"
#include "simulation/match/flags.h"
#include "simulation/match/game_data.h"
#include "simulation/match/players.h"
#include "simulation/match/statistics.h"
#include "simulation/units/monsters.h"
#include "simulation/units/path.h"
#include "simulation/world/mesh.h"
#include "simulation/world/model_animations.h"
#include "simulation/world/models.h"
#include "simulation/world/objects.h"
#include "simulation/world/scenery.h"

#include <cstdio>
#include <cstring>
#include <span>
#include <vector>

namespace vask {

namespace {

// What this machine alone shows or counts is not part of the world.
void forget_local_monster(void *record)
{
    monster &it = *static_cast<monster *>(record);
    it.effect_group = NONE;
    it.formation_identifier = 0; // counts on from map to map
}

void forget_local_object(void *record)
{
    object &it = *static_cast<object *>(record);
    it.flags &= ~(object_is_translucent | object_is_not_drawn);
    it.collection = 0; // counts what was loaded before the map, too
}

void forget_local_scenery(void *record) { static_cast<animated_scenery *>(record)->collection = 0; }

void forget_marker(void *record) { static_cast<flag *>(record)->marker = nullptr; }

struct simulated_array {
    const data_array *records;
    void (*forget_local_parts)(void *record);
};
const simulated_array simulated_arrays[] = {
    {&players, nullptr},
    {&teams, nullptr},
    {&flags, forget_marker},
    {&objects, forget_local_object},
    {&monsters, forget_local_monster},
    {&paths, nullptr},
    {&projectiles, nullptr},
    {&get_explosions(), nullptr},
    {&models, nullptr},
    {&model_animations, nullptr},
    {&animated_sceneries, forget_local_scenery},
    {&fire_cells, nullptr},
    {&lightning_bolts, nullptr},
    {&mesh_effects, nullptr},
    {&model_effects, nullptr},
};

template <class record> uint32_t add(uint32_t crc, std::span<const record> records)
{
    return calculate_buffer_crc(static_cast<uint32_t>(records.size_bytes()), crc, records.data());
}

uint32_t add_match(uint32_t crc)
{
    std::vector<int32_t> state = {game_data->phase, game_data->phase_countdown, game_data->winning_team};
    for (int16_t team = 0; team < maximum_teams; ++team)
        for (int16_t other = 0; other < maximum_teams; ++other)
            state.push_back(teams_are_allied(team, other));
    return add<int32_t>(crc, state);
}

uint32_t add_statistics(uint32_t crc) { return add(add(crc, get_unit_statistics()), get_statistics_history().samples); }

uint32_t add_array(uint32_t crc, const simulated_array &array)
{
    std::vector<uint8_t> copy(array.records->element_size);
    for (int16_t index = 0; index < array.records->high_water_count; ++index) {
        const datum *record = get_datum(*array.records, index);
        if (!record)
            continue;
        std::memcpy(copy.data(), record, copy.size());
        if (array.forget_local_parts)
            array.forget_local_parts(copy.data());
        crc = add<uint8_t>(crc, copy);
    }
    return crc;
}

uint32_t add_ground(uint32_t crc)
{
    const size_t cells = static_cast<size_t>(loaded_mesh.columns) * loaded_mesh.rows;
    return loaded_mesh.cells ? add<mesh_cell>(crc, {loaded_mesh.cells, cells}) : crc;
}

// visit(name, add) for each part of the world but the random seed; add(crc) goes on from an earlier part's number.
template <class visitor> void visit_parts(visitor visit)
{
    visit("match", add_match);
    visit("statistics", add_statistics);
    for (const simulated_array &array : simulated_arrays)
        visit(array.records->name, [&](uint32_t crc) { return add_array(crc, array); });
    visit("map actions", checksum_map_actions);
    visit("ground", add_ground);
}

} // namespace

uint32_t checksum_world()
{
    const uint32_t seed = get_game_random_seed();
    uint32_t crc = add<uint32_t>(0, {&seed, 1});
    visit_parts([&](const char *, auto add) { crc = add(crc); });
    return crc;
}

std::vector<part_checksum> checksum_parts_of_world()
{
    std::vector<part_checksum> parts = {{"random seed", get_game_random_seed()}};
    visit_parts([&](const char *name, auto add) { parts.push_back({name, add(0)}); });
    return parts;
}

std::string list_checksums_of_world()
{
    std::string list;
    for (const part_checksum &part : checksum_parts_of_world()) {
        char line[64];
        std::snprintf(line, sizeof(line), "%d %s %08X\n", game_data->game_time, part.name, part.checksum);
        list += line;
    }
    return list;
}

} // namespace vask
