// What drawing a frame asks of the hardware back ends, which define it.
#pragma once

#include "render/render_list.h"

namespace vask {

void draw_frame_on_hardware(const view_data &view, const render_list &list);

} // namespace vask
