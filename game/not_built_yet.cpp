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

// map_actions/: kept as they are stored, so that a map written again has them.
namespace {
std::vector<uint8_t> stored_map_actions;
int32_t stored_map_action_count;
} // namespace
int32_t load_map_actions(int32_t count, int32_t size, void *data, bool)
{
    stored_map_action_count = count;
    stored_map_actions.assign(static_cast<uint8_t *>(data), static_cast<uint8_t *>(data) + size);
    return 0;
}
void postprocess_map_action_parameters() {}
bool find_map_action_parameter(map_action_parameter_reference &, int16_t, uint16_t, tag, int16_t) { return false; }
const int32_t *get_map_action_parameter_data(const map_action_parameter_reference &) { return nullptr; }
int16_t find_map_action(int16_t) { return NONE; }
void map_action_succeeded(int16_t) {}
void map_action_failed(int16_t) {}
int16_t new_map_action(int16_t) { return NONE; }
void get_map_action_for_editing(int16_t, map_action_edit_record &) {}
void set_map_action_from_editing(int16_t, const map_action_edit_record &) {}
bool new_map_action_parameter(map_action_parameter_reference &, int16_t, tag, uint16_t) { return false; }
bool append_map_action_parameter_values(map_action_parameter_reference &, uint16_t, const void *) { return false; }
void initialize_chic_ambient_state(int16_t) {}
void initialize_deer_ambient_state(int16_t) {}
void initialize_peas_ambient_state(int16_t) {}
void initialize_soar_ambient_state(int16_t) {}
std::vector<uint8_t> pack_map_actions(int32_t *count)
{
    *count = stored_map_action_count;
    return stored_map_actions;
}
void dispose_map_actions() {}
void excluded_teams_for_game_type(uint32_t &mask, uint16_t &count) { mask = 0, count = 0; }
// Scripted maps say when their battle is over; without a script it is when one of the two sides is gone.
void update_map_actions()
{
    static bool is_contested;
    bool lives[2] = {};
    for (int16_t index = 0; index < monsters.high_water_count; ++index)
        if (const monster *it = monsters.get(index); it && is_in_play(*it) && (it->team == 0 || it->team == 1))
            lives[it->team] = true;
    if (game_data->game_time == 0)
        is_contested = lives[0] && lives[1];
    if (!is_contested || lives[0] == lives[1] || game_data->flags & game_has_ended || !game_has_option(option_campaign))
        return;
    evaluate_game_end_now();
    game_data->winning_team = lives[1];
    end_game();
    game_data->end_state = lives[0] ? end_state_success : end_state_over;
    show_caption(lives[0] ? "Victory" : "Defeat", lives[0] ? "The field is yours." : "None of your men are left.",
        game_data->phase_countdown);
}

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

// interface/
void sniff_input_sample(const input_sample &) {}
bool tutorial_allows_command(const command_header &) { return true; }

// networking/: the online service as the carrier of a transport
int32_t start_ten_transport(network_transport &) { return NONE; }
int32_t stop_ten_transport() { return 0; }
void send_ten_packets(network_transport &) {}
void idle_ten_arena() {}
void set_ten_accepting(bool) {}

void build_ten_game_description(game_description &) {}
void report_ten_game_results(const game_setup &) {}

// metaserver/: never connected.
int16_t log_in_to_lobby(const player_information &, const char *, const char *) { return 2; }
bool run_lobby(game_setup &, game_description &, player_information &, tag, bool) { return false; }
void log_out_of_lobby() {}
bool lobby_is_connected() { return false; }
void keep_lobby_alive() {}
void announce_game_to_lobby(int16_t, const game_description &, uint16_t) {}
void report_game_start_to_lobby(uint32_t, std::span<const player_information>, int32_t) {}
void report_game_result_to_lobby(uint32_t, const game_setup &, bool) {}

} // namespace vask
