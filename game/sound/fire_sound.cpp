#include "sound/fire_sound.h"

#include "simulation/effects/fire.h"
#include "simulation/effects/mirror_groups.h"
#include "simulation/presentation.h"
#include "simulation/world/mesh.h"
#include "sound/ambient_sound.h"
#include "sound/sound_definitions.h"

#include <algorithm>
#include <cstdlib>

namespace vask {

void add_fire_ambient_sound(void *context, uint16_t &source_count, add_ambient_sound_procedure add)
{
    const sound_listener *listener = get_sound_listener_location();
    if (!listener || fire_cells.active_count == 0 || source_count >= maximum_ambient_contributions)
        return;
    const int16_t ambient_sound = load_fire_ambient_sound();
    const ambient_sound_definition *definition = ambient_sound_definitions.get(ambient_sound);
    const sound_definition *background = definition ? sound_definitions.get(definition->background_sound) : nullptr;
    if (!background)
        return;

    const int32_t full_volume =
        std::min(background->volume_lower_bound + local_random_below(background->volume_range), full_sound_volume);
    int32_t loudest = 0;
    world_point3d place{};
    for (int16_t index = 0; index < fire_cells.high_water_count; ++index) {
        const fire_cell *it = fire_cells.get(index);
        if (!it)
            continue;
        const world_point3d center = {it->x * world_one + world_one / 2, it->y * world_one + world_one / 2, 0};
        if (std::abs(center.x - listener->position.x) > ambient_hearing_range ||
            std::abs(center.y - listener->position.y) > ambient_hearing_range)
            continue;
        const int32_t volume = get_ambient_volume_at(*definition, distance2d(listener->position, center), full_volume) *
                get_mirror_group_loudness(it->flames) >>
            8;
        if (volume > loudest) {
            loudest = volume;
            place = center;
        }
    }
    if (loudest == 0)
        return;
    place.z = get_mesh_height(place, surface_ground);
    add(context, &place, ambient_sound, static_cast<int16_t>(loudest));
    ++source_count;
}

} // namespace vask
