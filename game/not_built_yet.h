// Operations that have no module and no header yet. A module that arrives declares its own and
// deletes them here and in not_built_yet.cpp.
#pragma once

#include "cseries/codes.h"
#include "cseries/world_math.h"
#include "images/rectangles.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vask {

struct command_header;
struct game_description;
struct game_setup;
struct player_information;
struct input_sample;
struct marker_data;
struct marker_palette_entry;
struct screen_device;

// map_actions/
int32_t load_map_actions(int32_t count, int32_t size, void *data, bool swap);
void postprocess_map_action_parameters();
int16_t find_map_action(int16_t identifier); // index; NONE
void map_action_succeeded(int16_t index);    // NONE does nothing
void map_action_failed(int16_t index);
int16_t new_map_action(int16_t template_action); // NONE: full
struct map_action_edit_record {
    int16_t deactivation_kind;
    bool activates_only_once, is_initially_active, has_no_first_delay, has_no_check_delay;
    std::string name, type;          // the type's four characters
    std::string delay, latest_delay; // seconds
};
void get_map_action_for_editing(int16_t action, map_action_edit_record &record);
void set_map_action_from_editing(int16_t action, const map_action_edit_record &record);
struct map_action_parameter_reference {
    tag name;
    uint16_t type, count;
    int16_t action, parameter;
};
bool find_map_action_parameter(
    map_action_parameter_reference &reference, int16_t action, uint16_t flags, tag name, int16_t type);
const int32_t *get_map_action_parameter_data(const map_action_parameter_reference &reference);
bool new_map_action_parameter(map_action_parameter_reference &reference, int16_t action, tag name, uint16_t type);
bool append_map_action_parameter_values(map_action_parameter_reference &reference, uint16_t count, const void *values);
void initialize_chic_ambient_state(int16_t monster); // they fill get_ambient_state(monster)
void initialize_deer_ambient_state(int16_t monster);
void initialize_peas_ambient_state(int16_t monster);
void initialize_soar_ambient_state(int16_t monster);
std::vector<uint8_t> pack_map_actions(int32_t *count);
void dispose_map_actions();
void update_map_actions();

// hardware/
bool hardware_device_supports_fog(const screen_device &device);
bool hardware_device_supports_gamma(const screen_device &device);
void get_hardware_shading_pixel_format(int16_t *bits_per_pixel, int16_t *pixel_format);

// interface/
void sniff_input_sample(const input_sample &sample);
bool tutorial_allows_command(const command_header &command);

// networking/: the online service as the carrier of a transport
struct network_transport;
int32_t start_ten_transport(network_transport &transport); // 0: started
int32_t stop_ten_transport();
void send_ten_packets(network_transport &transport);
void idle_ten_arena();
void set_ten_accepting(bool is_accepting);

void build_ten_game_description(game_description &description);
void report_ten_game_results(const game_setup &setup);

// metaserver/
int16_t log_in_to_lobby(const player_information &player, const char *user_name, const char *password);
bool run_lobby(
    game_setup &setup, game_description &description, player_information &player, tag transport_choice, bool is_first_visit);
void log_out_of_lobby();
bool lobby_is_connected();
void keep_lobby_alive();
void announce_game_to_lobby(int16_t operation, const game_description &description, uint16_t flags);
void report_game_start_to_lobby(uint32_t game_id, std::span<const player_information> players, int32_t seconds);
void report_game_result_to_lobby(uint32_t game_id, const game_setup &setup, bool is_synchronized);

} // namespace vask
