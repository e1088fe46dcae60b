// Draws the world as a view sees it, in software or through a hardware back end.
#pragma once

#include "render/render_list.h"
#include "render/view.h"

namespace vask {

void initialize_renderer();
void initialize_renderer_for_new_map();
void dispose_renderer_for_map();

void render_view(view_data &view);

// Of the last frame, until the next one begins; null before a map's first frame. A preview's frame
// isn't kept: its bitmap is gone.
const view_data *get_current_view();
const render_list *get_current_render_list();

} // namespace vask
