// The items of the dialogs through which the tests' players go, by dialog. Those of the lobby's screen and of the
// dialogs before and after a game are the game's own (lobby_item, gathering_item).
#pragma once

#include <cstdint>

enum common_item : uint16_t { ok_button = 1, cancel_button };
enum main_menu_item : uint16_t { network_game_button = 3 };

enum alert_item : uint16_t { alert_text = 1, alert_button };
enum error_item : uint16_t { error_text = 3 };
enum quit_dialog_item : uint16_t { quit_button = 1, others_play_on_note = 8, veterans_go_home_note = 10 };
enum refusal_item : uint16_t { refusal_first_line = 2 };
enum web_page_item : uint16_t { no_page_button = 2, open_page_button };
enum password_question_item : uint16_t { asked_password_field = 4 };

enum set_up_item : uint16_t {
    name_field = 3,
    lobby_button = 8,
    module_button,
    service_button,
    remember_box,
    login_field = 13,
    password_field,
    about_label,
};

enum join_item : uint16_t {
    new_game_password_field = 7,
    address_field,
    port_field = 11,
    address_box = 16,
    join_choice,
    gather_choice,
};

enum game_settings_item : uint16_t {
    game_name_field = 5,
    game_password_field = 7,
    teams_box,
    time_limit_field = 11,
    cooperative_box = 22,
    team_limit_box = 24,
    team_limit_field,
    planning_box = 27,
    player_limit_field = 30,
    watching_box = 33,
    plugins_button,
};
enum plugin_chooser_item : uint16_t { unused_plugins_list = 4, use_plugin_button = 8 };

enum player_search_item : uint16_t { go_to_player_button = 1, sought_name_field = 5, find_button };
enum player_info_item : uint16_t { motto_field = 11, order_box = 14, statistics_list, rank_label };
enum game_search_item : uint16_t {
    sought_game_field = 2,
    map_box,
    maps_list,
    kind_box,
    kinds_list,
    alliances_button,
    veterans_button = 9,
    search_button = 16,
};
enum room_choice_item : uint16_t { rooms_list = 3 };
