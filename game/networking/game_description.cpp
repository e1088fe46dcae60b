#include "networking/game_description.h"

#include "cseries/bit_vectors.h"
#include "cseries/text.h"
#include "tag_files/entry_points.h"

#include <algorithm>

namespace vask {

void build_game_description(game_description &description, const char *name, const char *password,
    const new_game_parameters &parameters, uint16_t port, uint16_t flags, uint8_t player_count)
{
    game_description built = {
        .parameters = parameters, .ping = ping_not_measured, .port = port, .flags = flags, .player_count = player_count};
    copy_text(built.name, name);
    copy_text(built.password, password);
    copy_text(built.map_name, get_entry_point_name(parameters.map, parameters.plugins).c_str());
    set_flags(built.flags, game_has_password, built.password[0] != 0);
    description = built;
}

void clear_unused_rules(new_game_parameters &parameters)
{
    if (!(parameters.options & option_players_form_teams))
        parameters.team_limit = no_team_limit;
    if (!(parameters.options & option_campaign))
        return;
    parameters.net_game_type = net_game_type_single_player;
    parameters.options &= ~option_unit_trading;
    parameters.time_limit = NONE;
    parameters.planning_time = 0;
    parameters.player_limit = static_cast<uint16_t>(get_player_limit(parameters));
    parameters.team_limit = no_team_limit;
}

bool game_description_is_valid(const game_description &description)
{
    const game_setup setup = {description.parameters};
    return setup.game_type == game_type_network && setup.net_game_type <= net_game_type_single_player &&
        game_setup_is_valid(setup);
}

int16_t get_player_limit(const new_game_parameters &parameters)
{
    const int32_t places = parameters.options & option_campaign ? maximum_cooperative_players : maximum_players;
    return static_cast<int16_t>(std::clamp<int32_t>(parameters.player_limit, 1, places));
}

void clean_player_names(player_appearance &appearance)
{
    for (char(*name)[32] : {&appearance.player_name, &appearance.team_name})
        std::fill(std::find(*name, std::end(*name) - 1, 0), std::end(*name), 0);
}

} // namespace vask
