#include "simulation/effects/mirror_groups.h"

#include "simulation/effects/fire.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/world/mesh.h"

namespace vask {

data_array_of<mirror_group> mirror_groups{"mirror groups", 256};

namespace {

constexpr int16_t stains_per_mirror_group = 7;

void enter_phase(mirror_group &it, mirror_group_phase phase)
{
    it.phase = phase;
    it.phase_ticks = 0;
}

// The part of it that is not there, of 65535; NONE at its end.
int32_t advance_phase(mirror_group &it, int16_t index)
{
    if (it.phase == mirror_holds) {
        if (it.hold_ticks != NONE && --it.hold_ticks < 0)
            end_mirror_group(index);
        return 0;
    }
    ++it.phase_ticks;
    if (it.phase == mirror_fades_in) {
        if (it.phase_ticks < it.fade_in_ticks)
            return 65535 - it.phase_ticks * 65536 / it.fade_in_ticks;
        enter_phase(it, mirror_holds);
        return 0;
    }
    return it.phase_ticks < it.fade_out_ticks ? it.phase_ticks * 65536 / it.fade_out_ticks : NONE;
}

} // namespace

void initialize_mirror_groups() { allocate_data_array(mirror_groups); }
void initialize_mirror_groups_for_new_map() { initialize_data_array(mirror_groups); }
void dispose_mirror_groups() { dispose_data_array(mirror_groups); }

int16_t new_mirror_group(const new_mirror_group_request &request)
{
    const int16_t index = new_datum(mirror_groups);
    if (index == NONE)
        return NONE;
    mirror_group &it = mirror_groups[index];
    it.group = request.group;
    it.position = request.position;
    it.hold_ticks = request.hold_ticks;
    it.fade_in_ticks = request.fade_in_ticks;
    it.fade_out_ticks = request.fade_out_ticks;
    it.is_fire = request.is_fire;
    it.stains_left = stains_per_mirror_group;
    return index;
}

void end_mirror_group(int16_t index)
{
    if (mirror_group *it = mirror_groups.get(index); it && it->phase != mirror_fades_out)
        enter_phase(*it, mirror_fades_out);
}

void update_mirror_groups()
{
    for (int16_t index = 0; index < mirror_groups.high_water_count; ++index) {
        mirror_group *it = mirror_groups.get(index);
        if (!it)
            continue;
        const int32_t fade = advance_phase(*it, index);
        if (fade != NONE) {
            it->intensity = static_cast<uint16_t>(static_cast<uint32_t>(65535 - fade) * 65535u >> 16);
            continue;
        }
        const mirror_group ended = *it;
        delete_datum(mirror_groups, index);
        if (ended.is_fire)
            extinguish_fire_cell(static_cast<int16_t>(ended.position.x >> world_one_bits),
                static_cast<int16_t>(ended.position.y >> world_one_bits));
    }
}

void delete_mirror_groups_of(int16_t group)
{
    for (int16_t index = 0; index < mirror_groups.high_water_count; ++index) {
        mirror_group *it = mirror_groups.get(index);
        if (!it || it->group != group)
            continue;
        if (it->is_fire)
            it->group = NONE;
        else
            delete_datum(mirror_groups, index);
    }
}

void stain_under_mirror_groups(int16_t group, const world_point3d &offset)
{
    const local_projectile_group_definition &definition =
        *local_projectile_group_definitions.get(local_projectile_groups[group].definition);
    if (definition.stain_sequence == NONE)
        return;
    for (int16_t index = 0; index < mirror_groups.high_water_count; ++index) {
        mirror_group *it = mirror_groups.get(index);
        if (!it || it->group != group || it->stains_left < 1)
            continue;
        --it->stains_left;
        const world_point3d place = offset_point(it->position, offset);
        if (point_is_on_mesh(place.x, place.y))
            new_local_mesh_stain(definition.collection, definition.stain_sequence, {place.x, place.y});
    }
}

int32_t get_mirror_group_loudness(int16_t index)
{
    const mirror_group *it = mirror_groups.get(index);
    return it && it->phase == mirror_fades_out && it->fade_out_ticks ? 256 - it->phase_ticks * 256 / it->fade_out_ticks : 256;
}

} // namespace vask
