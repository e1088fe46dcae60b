// A blanket of sprites over all the ground in view that the player doesn't see now, like clouds.
//
// No map asks for it yet: the layer stays off until a group is chosen.
//
// Today's programs call none of it.
#pragma once

#include "render/view.h"
#include "render/visible_cells.h"

#include <cstdint>

namespace vask {

extern int16_t cell_sprite_layer_group; // local projectile group definition; NONE: off

void clear_cell_sprite_layer();
bool cell_sprite_layer_is_on();
void render_cell_sprite_layer(const view_data &view, const visible_cell_rows &rows);

} // namespace vask
