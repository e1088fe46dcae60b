// Operations that other modules call and no module offers yet: under their real names and
// signatures, answering "nothing there". The module that brings one deletes it here.

#include "not_built_yet.h"

#include "bitmap_dialogs/dialogs.h"
#include "hardware/hardware_renderer.h"
#include "images/hardware_drawing.h"
#include "interface/screen_overlays.h"
#include "simulation/combat/projectiles.h"
#include "simulation/effects/fire.h"
#include "simulation/match/game_data.h"
#include "simulation/match/statistics.h"
#include "simulation/presentation.h"
#include "simulation/units/monsters.h"
#include "simulation/world/markers.h"
#include "simulation/world/objects.h"

namespace vask {

// hardware/: software drawing keeps the screen's format.
void get_hardware_shading_pixel_format(int16_t *, int16_t *) {}
bool device_needs_square_textures() { return false; }
void start_hardware_renderer() {}
void stop_hardware_renderer() {}
void begin_hardware_scene() {}
void end_hardware_scene() {}
void draw_frame_on_hardware(const view_data &, const render_list &) {}
void draw_hardware_line(bitmap &, uint32_t, const point2d &, const point2d &) {}
void fill_hardware_rect(bitmap &, uint32_t, int32_t, int32_t, int32_t, int32_t) {}
void fill_hardware_polygon(bitmap &, uint32_t, std::span<const point2d>) {}
void draw_hardware_bitmap(bitmap &, const bitmap &, const void *, const rectangle &, const point2d &, uint16_t) {}
void draw_hardware_character(bitmap &, const font_character &, uint32_t, int32_t, int32_t, int32_t, int32_t, int32_t, int32_t)
{
}
bool hardware_device_supports_fog(const screen_device &) { return false; }
bool hardware_device_supports_gamma(const screen_device &) { return false; }

// networking/: the online service as the carrier of a transport
int32_t start_ten_transport(network_transport &) { return NONE; }
int32_t stop_ten_transport() { return 0; }
void send_ten_packets(network_transport &) {}
void idle_ten_arena() {}
void set_ten_accepting(bool) {}

void build_ten_game_description(game_description &) {}
void report_ten_game_results(const game_setup &) {}

// metaserver/
void run_update_download(uint32_t, uint32_t, uint16_t) {}
int32_t get_local_update_number() { return 0; }

} // namespace vask
