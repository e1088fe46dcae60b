// Shows over the view how fast frames come and what the last one was made of: in numbers, and as the
// wireframe that the setting "wireframe_mode" asks for.
#pragma once

namespace vask {

struct view_data;

void toggle_frame_rate_display();
void restart_frame_rate_measurement();
void draw_frame_rate(const view_data &view); // a post-draw hook

} // namespace vask
