#include "networking/service_game.h"

#include "cseries/errors.h"
#include "cseries/exit_procedures.h"
#include "cseries/files.h"
#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "networking/game_packets.h"
#include "platform/game_service.h"
#include "simulation/match/scoring.h"
#include "tag_files/entry_points.h"

#include <cstdio>
#include <cstdlib>
#include <string>

namespace vask {

using platform::get_service_parameter;
using platform::make_service_value;

namespace {

struct {
    char game_name[32];
    char setup_path[maximum_path_length];
} service_game;

void read_color(const char *parameters, const char *key, rgb_color &color)
{
    if (char text[32]; get_service_parameter(parameters, key, text) == 0)
        std::sscanf(text, "%hx %hx %hx", &color.red, &color.green, &color.blue);
}

std::string describe_game(const game_setup &setup)
{
    return fill_text("mapname '%s' game_type '%s' num_players '%d' num_teams '%d' time_limit '%d' veteran_units '%d' "
                     "unit_trading '%d'\n",
        {make_service_value(get_entry_point_name(setup.map, setup.plugins)),
            make_service_value(get_string_from_list(load_string_list("innn"_tag), setup.net_game_type)), setup.player_count,
            count_teams_with_players(), setup.time_limit / ticks_per_second, (setup.options & option_veterans) != 0,
            (setup.options & option_unit_trading) != 0});
}

std::string describe_team(const team_result &result)
{
    const team *it = teams.get(result.team);
    const player *leader = it && it->player_count != 0 ? players.get(it->captain) : nullptr;
    if (!leader)
        return "";
    return fill_text("team_name '%s' team_leader '%s' num_players '%d' end_position '%d' units_killed '%d' units_lost '%d'  "
                     "points_inflicted '%d' points_lost '%d' \n",
        {make_service_value(leader->appearance.team_name), make_service_value(leader->appearance.player_name), it->player_count,
            result.place, result.kills, result.units_lost, result.damage_score >> 8, result.value_lost});
}

std::string describe_player(const player_result &result)
{
    const player *it = players.get(result.player);
    if (!it)
        return "";
    const team_result *of_team = find_team_result(it->team != NONE ? it->team : it->starting_team);
    return fill_text("name '%s' team_name '%s' end_position '%d' units_killed '%d' units_lost '%d' points_inflicted '%d' "
                     "points_lost '%d' \n",
        {make_service_value(it->appearance.player_name), make_service_value(it->appearance.team_name),
            of_team ? of_team->place : NONE, result.kills, result.units_lost, result.damage_score >> 8, result.value_lost});
}

} // namespace

void set_ten_game_name(const char *name) { copy_text(service_game.game_name, name); }

void build_ten_game_description(game_description &description)
{
    new_game_parameters parameters;
    initialize_new_game_parameters(parameters, game_type_network, first_service_map);
    build_game_description(description, service_game.game_name, "", parameters, 0, 0, 0);
}

player_information build_ten_player_information(const char *parameters, uint16_t id, char (&name)[32])
{
    player_information record = {.requested_team = no_requested_team,
        .flags = player_colors_its_units,
        .captain_identifier = NONE,
        .identifier = id,
        .lobby_player = NONE};
    player_appearance &looks = record.appearance;
    if (get_service_parameter(parameters, "name", looks.player_name) != 0)
        fill_text(looks.player_name, sizeof(looks.player_name), "PID: %d", {id});
    if (get_service_parameter(parameters, "team", looks.team_name) != 0)
        fill_text(looks.team_name, sizeof(looks.team_name), "PID's Team: %d", {id});
    if (char text[32]; get_service_parameter(parameters, "coat", text) == 0)
        looks.icon = static_cast<uint16_t>(std::strtol(text, nullptr, 10));
    read_color(parameters, "pcol", looks.primary_color);
    read_color(parameters, "scol", looks.secondary_color);
    copy_text(name, looks.player_name);
    return write_player_record(record);
}

void report_ten_game_results(const game_setup &setup)
{
    std::string text = describe_game(setup);
    for (const team_result &result : get_team_rankings())
        text += describe_team(result);
    for (const player_result &result : get_player_rankings())
        text += describe_player(result);
    if (const int32_t error = platform::report_service_result(text))
        log_message(nullptr, NONE, "the game's result could not be reported: error %d", error);
}

bool ten_button_available() { return false; } // the client exists for no system that this program runs on

void launch_ten_client()
{
    const int32_t error = platform::launch_service_client(get_ten_setup_path);
    if (error == platform::service_ok)
        exit_program(0);
    log_message(nullptr, NONE, "the online service's program can't be started: error %d", error);
}

const char *get_ten_setup_path()
{
    service_game.setup_path[0] = 0;
    if (char drive[maximum_path_length]; find_cd_drive_by_volume_name(game_disc_label, drive))
        convert_colon_path((std::string(drive) + ":TEN:SETUP.EXE").c_str(), service_game.setup_path);
    return service_game.setup_path;
}

} // namespace vask
