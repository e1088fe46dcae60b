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

#include <cstring>
#include <span>
#include <vector>

namespace vask {

namespace {

// What the player at this machine sees and selects is not part of the world.
void forget_local_monster(void *record)
{
    monster &it = *static_cast<monster *>(record);
    it.change_flags = 0;
    it.effect_group = NONE;
    it.formation_type = it.formation_identifier = 0; // identifiers are only compared with each other
}

void forget_local_object(void *record)
{
    object &it = *static_cast<object *>(record);
    it.flags &=
        ~(object_is_selected | object_is_translucent | object_is_not_drawn | object_is_targeted | object_is_under_cursor);
    it.camera_interest = 0;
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

uint32_t checksum_match()
{
    std::vector<int32_t> state = {
        static_cast<int32_t>(get_game_random_seed()), game_data->phase, game_data->phase_countdown, game_data->winning_team};
    for (int16_t team = 0; team < maximum_teams; ++team)
        for (int16_t other = 0; other < maximum_teams; ++other)
            state.push_back(teams_are_allied(team, other));
    uint32_t crc = add<int32_t>(0, state);
    crc = add(crc, get_unit_statistics());
    return add(crc, get_statistics_history().samples);
}

} // namespace

uint32_t checksum_world()
{
    uint32_t crc = checksum_match();
    std::vector<uint8_t> copy;
    for (const simulated_array &array : simulated_arrays)
        for (int16_t index = 0; index < array.records->high_water_count; ++index) {
            const datum *record = get_datum(*array.records, index);
            if (!record)
                continue;
            copy.resize(array.records->element_size);
            std::memcpy(copy.data(), record, copy.size());
            if (array.forget_local_parts)
                array.forget_local_parts(copy.data());
            crc = calculate_buffer_crc(static_cast<uint32_t>(copy.size()), crc, copy.data());
        }
    crc = checksum_map_actions(crc);
    const size_t cells = static_cast<size_t>(loaded_mesh.columns) * loaded_mesh.rows;
    return loaded_mesh.cells ? calculate_buffer_crc(static_cast<uint32_t>(cells * sizeof(mesh_cell)), crc, loaded_mesh.cells)
                             : crc;
}

} // namespace vask
