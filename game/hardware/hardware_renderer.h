// The 3D view on a hardware device.
#pragma once

#include "render/render_list.h"

namespace vask {

void start_hardware_renderer(); // for a map
void stop_hardware_renderer();
void begin_hardware_scene();
void end_hardware_scene();
void draw_frame_on_hardware(const view_data &view, const render_list &list);

} // namespace vask
