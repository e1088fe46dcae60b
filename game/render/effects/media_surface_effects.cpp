#include "render/effects/effect_rendering.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/world/media.h"
#include "simulation/world/mesh.h"

namespace vask {

namespace {

struct {
    int16_t group = NONE;
    uint16_t group_identifier; // the group may end, and another take its place
    int32_t ticks_to_next;
} surface_effects;

void add_surface_effects(const media_definition &media, int32_t x, int32_t y)
{
    const mesh_cell &cell = *get_mesh_cell(x, y);
    if ((cell.flags & cell_has_media_mask) != cell_has_media_mask)
        return;
    for (int16_t n = 0; n < media.effects_per_cell; ++n) {
        if (local_random() >= media.effect_density)
            continue;
        int32_t offset_x = local_random() >> 7;
        int32_t offset_y = local_random() >> 7;
        add_local_projectile_to_group(
            surface_effects.group, {x * world_one + offset_x, y * world_one + offset_y, cell.media_height});
    }
}

} // namespace

void initialize_media_surface_effects(int16_t index)
{
    surface_effects = {};
    const media_definition *media = media_definitions.get(index);
    if (!media || media->effect_definition == NONE)
        return;
    surface_effects.group = new_local_projectile_group({
        .definition = media->effect_definition,
        .center = {loaded_mesh.width() / 2, loaded_mesh.height() / 2, 0},
        .central_object = NONE,
        .target_object = NONE,
        .opacity = 65535,
        .owner_color_table = NONE,
    });
    if (surface_effects.group != NONE) {
        surface_effects.group_identifier = local_projectile_groups[surface_effects.group].identifier;
        set_local_projectile_group_target_number(surface_effects.group, NONE); // it holds only what is added below
    }
    surface_effects.ticks_to_next = -1;
}

void update_media_surface_effects(int16_t elapsed_ticks, const visible_cell_rows &rows)
{
    const media_definition *media = get_map_media();
    if (!media || !local_projectile_groups.get(surface_effects.group, surface_effects.group_identifier))
        return;
    surface_effects.ticks_to_next -= elapsed_ticks;
    if (surface_effects.ticks_to_next >= 0)
        return;
    for (int32_t y = rows.first_row; y < rows.end_row; ++y)
        for (int32_t x = rows.spans[y - rows.first_row].first; x < rows.spans[y - rows.first_row].end; ++x)
            add_surface_effects(*media, x, y);
    surface_effects.ticks_to_next = media->ticks_between_effects;
}

} // namespace vask
