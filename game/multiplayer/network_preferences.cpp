#include "multiplayer/network_preferences.h"

#include "cseries/system_services.h"
#include "cseries/text.h"
#include "definitions/preferences.h"
#include "networking/modules/network_modules.h"
#include "networking/network_messages.h"
#include "simulation/world/mesh_file.h"
#include "tag_files/entry_points.h"

#include <algorithm>

namespace vask {

namespace {

struct network_preferences { // stored
    game_description description;
    player_information player;
    tag module;
    uint16_t unused;
    uint16_t plugin_count;
    uint8_t plugins[sizeof(new_game_parameters::plugins)];
};
static_assert(sizeof(network_preferences) == 1356 && offsetof(network_preferences, module) == 836);

// clang-format off
constexpr int16_t network_preferences_codes[] = {_begin_bs_array, 1,
    128, // the description: its texts, its parameters, the rest
    _2byte, _2byte, _4byte, _4byte, _4byte, _2byte, _2byte, _2byte, _2byte, _4byte, _4byte, 8, _2byte, _2byte, 512,
    _4byte, _4byte, _2byte, _2byte, _4byte, _4byte, _4byte, 2, _2byte,
    _2byte, _2byte, _2byte, _2byte, _4byte, _4byte, _4byte, _4byte, _4byte, 12, // the player, and how he looks
    _2byte, _2byte, 64, _begin_bs_array, 8, _2byte, _end_bs_array,
    _4byte, _2byte, _2byte, 512, _end_bs_array};
// clang-format on

constexpr uint32_t every_option = 0x3FFFF;

void default_network_preferences(network_preferences &stored)
{
    new_game_parameters parameters;
    initialize_new_game_parameters(parameters, game_type_network, default_network_map);
    build_game_description(
        stored.description, get_network_message(network_message_game_name), "", parameters, default_game_port, 0, 1);
    player_appearance &looks = stored.player.appearance;
    get_name_from_system(looks.player_name, sizeof(looks.player_name));
    fill_text(looks.team_name, sizeof(looks.team_name), get_network_message(network_message_team_name), {looks.player_name});
    looks.primary_color = {0x5998, 0x08F3, 0x2F4B, 0};
    looks.secondary_color = {0xC424, 0x8CB2, 0x1A27, 0};
    stored.module = tcp_module_type;
}

// Nothing stored is refused; what can't be is put right.
void validate_network_preferences(network_preferences &stored)
{
    game_description &game = stored.description;
    std::end(game.name)[-1] = std::end(game.map_name)[-1] = 0;
    std::ranges::fill(game.password, 0);
    game.parameters.game_type = game_type_network;
    if (game.parameters.net_game_type > net_game_type_single_player)
        game.parameters.net_game_type = scoring_last_man_on_the_hill;
    if (game.parameters.options > every_option)
        game.parameters.options = 0;
    if (game.parameters.difficulty > highest_difficulty)
        game.parameters.difficulty = usual_difficulty;

    player_appearance looks = stored.player.appearance;
    if (std::ranges::count(looks.player_name, 0) == 0)
        get_name_from_system(looks.player_name, sizeof(looks.player_name));
    clean_player_names(looks);
    stored.player = {
        .requested_team = no_requested_team, .flags = player_colors_its_units, .captain_identifier = NONE, .appearance = looks};
}

preferences_of<network_preferences> preferences{
    {.name = "networking", .version = 2, .codes = network_preferences_codes, .set_defaults = default_network_preferences}};

} // namespace

void load_network_preferences(
    game_description *description, player_information *player, new_game_parameters *parameters, tag *module)
{
    network_preferences &stored = *load_preferences(preferences);
    validate_network_preferences(stored);
    if (description) {
        *description = stored.description;
        if (new_game_parameters &game = description->parameters;
            get_entry_point_name(game.map, game.plugins).empty()) { // a plug-in's is known too
            game.map = default_network_map;
            game.plugin_count = 0;
            std::ranges::fill(game.plugins, 0);
        }
    }
    if (player)
        *player = stored.player;
    if (parameters) {
        parameters->plugin_count = stored.plugin_count;
        std::ranges::copy(stored.plugins, parameters->plugins);
    }
    if (module)
        *module = stored.module;
    dispose_preferences(preferences);
}

void save_network_preferences(const game_description *description, const player_information *player,
    const new_game_parameters *parameters, const tag *module)
{
    network_preferences &stored = *load_preferences(preferences);
    if (description)
        stored.description = *description;
    if (player)
        stored.player = *player;
    if (parameters) {
        stored.plugin_count = parameters->plugin_count;
        std::ranges::copy(parameters->plugins, stored.plugins);
    }
    if (module)
        stored.module = *module;
    validate_network_preferences(stored);
    save_preferences(preferences);
    dispose_preferences(preferences);
}

} // namespace vask
