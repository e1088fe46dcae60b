#include "not_built_yet.h"
#include "render/observer.h"
#include "simulation/effects/fire.h"
#include "simulation/effects/mirror_groups.h"
#include "simulation/world/mesh.h"
#include "tag_files/tag_files.h"

#include <cstdlib>

namespace vask {

namespace {

constexpr int32_t hearing_range = 24576;
constexpr uint16_t maximum_ambient_sounds = 7;

int32_t get_volume_at(int32_t distance, const ambient_sound_reach &reach, int32_t volume)
{
    if (distance >= reach.outer_radius)
        return 0;
    if (distance < reach.inner_radius || reach.outer_radius <= reach.inner_radius)
        return volume;
    return volume * (reach.outer_radius - distance) / (reach.outer_radius - reach.inner_radius);
}

} // namespace

int16_t load_fire_ambient_sound()
{
    return find_tag("amso"_tag, "amfi"_tag) == no_tag_identifier ? NONE : load_ambient_sound_definition("amfi"_tag);
}

void add_fire_ambient_sound(void *context, uint16_t &source_count, add_ambient_sound_procedure add)
{
    const sound_listener *listener = get_sound_listener_location();
    ambient_sound_reach reach;
    if (!listener || fire_cells.active_count == 0 || source_count >= maximum_ambient_sounds)
        return;
    const int16_t ambient_sound = load_fire_ambient_sound();
    if (ambient_sound == NONE || !get_ambient_sound_reach(ambient_sound, reach))
        return;

    const int32_t full_volume = reach.volume + local_random_below(reach.volume_range);
    int32_t loudest = 0;
    world_point3d place{};
    for (int16_t index = 0; index < fire_cells.high_water_count; ++index) {
        const fire_cell *it = fire_cells.get(index);
        if (!it)
            continue;
        const world_point3d center = {it->x * world_one + world_one / 2, it->y * world_one + world_one / 2, 0};
        if (std::abs(center.x - listener->position.x) > hearing_range ||
            std::abs(center.y - listener->position.y) > hearing_range)
            continue;
        const int32_t volume =
            get_volume_at(distance2d(listener->position, center), reach, full_volume) * get_mirror_group_loudness(it->flames) >>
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
