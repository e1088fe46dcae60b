#include "render/effects/effect_rendering.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/effects/mirror_groups.h"

namespace vask {

void render_mirror_groups(const view_data &view, const visible_cell_rows &rows)
{
    for (int16_t index = 0; index < mirror_groups.high_water_count; ++index) {
        const mirror_group *it = mirror_groups.get(index);
        if (const local_projectile_group *group = it ? local_projectile_groups.get(it->group) : nullptr)
            render_local_projectile_group(view, rows, *group, it->position, it->intensity);
    }
}

} // namespace vask
