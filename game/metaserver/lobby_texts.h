// What the lobby says.
#pragma once

#include "cseries/text.h"
#include "definitions/string_definitions.h"

namespace vask {

enum lobby_text : int32_t {
    lobby_text_connecting,
    lobby_text_bad_user_or_password,
    lobby_text_wrong_version,
    lobby_text_games_not_allowed,
    lobby_text_unreachable,
    lobby_text_no_room,
    lobby_text_connection_lost,
    lobby_text_already_logged_in,
    lobby_text_ok,
    lobby_text_mute,
    lobby_text_unmute,
    lobby_text_default_host,
    lobby_text_players = 19,
    lobby_text_buddy, // a tab, and the button that adds one
    lobby_text_remove_buddy,
    lobby_text_order,
    lobby_text_games,
    lobby_text_search_results,
    lobby_text_alliances_wish = 27, // each of these four is three texts: either, without, with
    lobby_text_veterans_wish = 30,
    lobby_text_teams_wish = 33,
    lobby_text_enemies_on_map_wish = 36,
    lobby_text_first_room = 39,
    lobby_text_games_played = 125, // how many
    lobby_text_legend,
    lobby_text_rank = 134, // which, of how many
    lobby_text_points,     // these four: how many
    lobby_text_wins,
    lobby_text_damage_done,
    lobby_text_damage_taken,
    lobby_text_login_name, // these three: which
    lobby_text_player_name,
    lobby_text_order_name,
    lobby_text_updating = 142,
    lobby_text_asking_for_versions,
    lobby_text_downloading,
    lobby_text_downloading_plugin = 148, // which
    lobby_text_update_list_name,
    lobby_text_update_installer_name,
    lobby_text_update_program_name,      // without number and extension
    lobby_text_update_plugin_name = 157, // which
    lobby_text_update_plugin_folder,
    lobby_text_other_data,
    lobby_text_game_has_begun,
    lobby_text_update_size, // how many bytes
    lobby_text_account_is_locked,
    lobby_text_service_is_shut_down,
    lobby_text_listener_is_gone, // who; these three
    lobby_text_listener_plays,   // a game
    lobby_text_listener_is_deselected,
    lobby_text_game_is_unlisted,
};
constexpr int32_t named_room_count = lobby_text_games_played - lobby_text_first_room;

// The list goes at each map's end, while the lobby stays.
inline std::string get_lobby_text(int32_t text, std::initializer_list<text_argument> arguments = {})
{
    return fill_text(get_string_from_list(load_string_list("inms"_tag), text), arguments);
}

// The name of a file that an update brings: no plug-in has a say in it.
inline std::string get_update_text(int32_t text, std::initializer_list<text_argument> arguments = {})
{
    return fill_text(get_string_without_plugins("inms"_tag, text).c_str(), arguments);
}

} // namespace vask
