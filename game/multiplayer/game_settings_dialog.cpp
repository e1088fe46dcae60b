#include "multiplayer/game_settings_dialog.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/control_drawing.h"
#include "bitmap_dialogs/pictures.h"
#include "bitmap_dialogs/static_text.h"
#include "bitmap_dialogs/string_lists.h"
#include "bitmap_dialogs/text_fields.h"
#include "bitmap_dialogs/value_controls.h"
#include "cseries/system_services.h"
#include "images/collections.h"
#include "images/fonts.h"
#include "metaserver/lobby_rooms.h"
#include "metaserver/metaserver_client.h"
#include "multiplayer/game_panel.h"
#include "multiplayer/gathering.h"
#include "networking/network_session.h"
#include "screens/banners.h"
#include "screens/map_lists.h"
#include "screens/plugin_lists.h"
#include "simulation/world/mesh_file.h"

#include <algorithm>
#include <string_view>

namespace vask {

namespace {

enum question_item : uint16_t { accept_item = 1, cancel_item };

dialog *open_pumped_dialog(tag layout, tag background)
{
    dialog *owner = new_dialog(layout, nullptr, nullptr, 0, dialog_is_centered);
    set_dialog_background(owner, background, 0);
    set_dialog_default_item(owner, accept_item);
    set_dialog_cancel_item(owner, cancel_item);
    return owner;
}

uint16_t wait_for_item(dialog *owner, network_pump pump)
{
    for (; find_dialog_item(owner, cancel_item); pump == pump_lobby ? idle_metaserver() : idle_gathering())
        if (const uint16_t item = run_modal_dialog(); item != no_item)
            return item;
    return cancel_item;
}

// The settings.

enum settings_item : uint16_t {
    game_item = 3,
    name_label,
    name_item,
    password_label,
    password_item,
    teams_item,
    time_limit_label,
    team_limit_label,
    time_limit_item,
    maps_item = 14,
    kinds_label,
    kinds_item,
    difficulties_item = 18,
    trading_item = 20,
    veterans_item,
    cooperative_item,
    has_team_limit_item = 24,
    team_limit_item,
    has_planning_item = 27,
    planning_time_item,
    player_limit_label,
    player_limit_item,
    alliances_item,
    enemies_on_map_item,
    host_watches_item,
    plugins_item,
};
constexpr uint16_t unused_items[] = {12, 19, 26};

constexpr struct {
    uint16_t item;
    uint32_t option;
} option_checkboxes[] = {
    {teams_item, option_players_form_teams},
    {trading_item, option_unit_trading},
    {veterans_item, option_veterans},
    {cooperative_item, option_campaign},
    {alliances_item, option_alliances},
    {enemies_on_map_item, option_enemies_on_overhead_map},
    {host_watches_item, option_host_watches},
};

constexpr int32_t minutes = 60 * ticks_per_second;
constexpr number_step time_limit_steps[] = {
    {10 * minutes, 1 * minutes}, {20 * minutes, 2 * minutes}, {90 * minutes, 5 * minutes}};
constexpr number_step planning_steps[] = {{1 * minutes, minutes / 4}, {5 * minutes, minutes / 2}, {10 * minutes, 1 * minutes}};
constexpr int32_t fewest_players = 2, fewest_teams = 2;
constexpr uint32_t competitive_maps = 0xFFFF;

void set_time_field(dialog *owner, uint16_t item, std::span<const number_step> steps, int32_t minimum, int32_t ticks)
{
    number_field_set(owner, item, minimum, steps.back().threshold, std::max(ticks, minimum));
    number_field_set_steps(owner, item, steps);
    number_field_set_formatter(owner, item, format_ticks_as_time);
}

int32_t count_map_teams(const map_list_row &map)
{
    if (map.plugin != NONE)
        load_plugin(map.plugin);
    mesh_header header;
    const int32_t count = read_mesh_header(map.map, &header) ? header.team_count : 0;
    if (map.plugin != NONE)
        unload_plugin();
    return std::clamp(count, 0, maximum_teams);
}

void update_settings_for_map(dialog *owner, int32_t kind)
{
    const map_list_row *map = map_list_get_selected(owner, maps_item);
    list_control_remove_all(owner, kinds_item);
    string_list_add_strings(owner, kinds_item, "innn"_tag, map ? map->flags & map_scoring_types_mask : 0, false);
    if (!string_list_select_value(owner, kinds_item, kind))
        string_list_select_first(owner, kinds_item);
    if (!checkbox_get_state(owner, cooperative_item)) // else it is kept for the next battle among players
        number_field_set(owner, team_limit_item, fewest_teams, map ? count_map_teams(*map) : 0, NONE);
}

// Among players, and against the computer: each has maps of its own, but a game holds only one.
new_game_parameters last_games[2] = {{.map = default_network_map}, {}};

void fill_settings_map_list(dialog *owner, const new_game_parameters &game)
{
    const bool is_cooperative = checkbox_get_state(owner, cooperative_item);
    last_games[(game.options & option_campaign) != 0] = game;
    const new_game_parameters &last = last_games[is_cooperative];
    list_control_remove_all(owner, maps_item);
    map_list_fill(
        owner, maps_item, is_cooperative ? uint32_t{map_is_single_player} : competitive_maps, last.map, false, last.plugins);
    update_settings_for_map(owner, game.net_game_type);
    number_field_set(owner, player_limit_item, 1, is_cooperative ? maximum_cooperative_players : maximum_players,
        std::max<int32_t>(game.player_limit, fewest_players));
}

void style_settings_dialog(dialog *owner, network_pump pump)
{
    const rgb_color color = get_dialog_color(label_color);
    for (uint16_t item : {name_label, password_label})
        static_text_set_style(owner, item, NONE, plain_text, nullptr, text_is_right_aligned | text_has_shadow);
    for (uint16_t item : {time_limit_label, player_limit_label})
        static_text_set_style(owner, item, NONE, plain_text, &color, text_has_shadow);
    for (uint16_t item : {maps_item, kinds_item, difficulties_item})
        list_control_set_flags(owner, item, list_has_dark_background, false);
    for (uint16_t item : unused_items)
        set_dialog_item_visible(owner, item, false);
    set_dialog_item_visible(owner, cooperative_item, !get_current_room_kind_1());
    for (uint16_t item : {password_label, password_item, player_limit_label, player_limit_item}) // the service's own business
        set_dialog_item_visible(owner, item, pump == pump_lobby || !is_service_game());
}

void fill_game_settings_dialog(dialog *owner, const game_description &description)
{
    const new_game_parameters &game = description.parameters;
    const bool is_ranked = get_current_room_kind_1();
    edit_control_set_text(owner, name_item, description.name);
    edit_control_set_text(owner, password_item, description.password);
    edit_control_limit_length(owner, name_item, sizeof(description.name));
    edit_control_limit_length(owner, password_item, sizeof(description.password));
    edit_control_set_flags(owner, password_item, edit_has_no_width_limit, true);
    set_dialog_focus(owner, name_item);

    for (const auto &[item, option] : option_checkboxes)
        checkbox_set_state(owner, item, game.options & option && !(is_ranked && item == cooperative_item));
    checkbox_set_state(owner, has_planning_item, game.planning_time != 0);
    checkbox_set_state(owner, has_team_limit_item, game.team_limit != no_team_limit);
    set_time_field(owner, planning_time_item, planning_steps, minutes / 4, game.planning_time);
    set_time_field(owner, time_limit_item, time_limit_steps, is_ranked ? 6 * minutes : 1 * minutes, game.time_limit);
    number_field_set(
        owner, team_limit_item, fewest_teams, maximum_teams, game.team_limit == no_team_limit ? fewest_teams : game.team_limit);

    string_list_set_sorted(owner, difficulties_item, false);
    string_list_add_strings(owner, difficulties_item, "indl"_tag, (2u << highest_difficulty) - 1, false);
    string_list_select_value(owner, difficulties_item, game.difficulty);
    fill_settings_map_list(owner, game);
}

void enable_settings(dialog *owner)
{
    const auto is_on = [=](uint16_t item) { return checkbox_get_state(owner, item); };
    const auto enable = [=](std::initializer_list<uint16_t> items, bool are_enabled) {
        for (uint16_t item : items)
            set_dialog_item_enabled(owner, item, are_enabled);
    };
    const map_list_row *map = map_list_get_selected(owner, maps_item);
    const bool competes = !is_on(cooperative_item);
    enable({kinds_label, kinds_item, time_limit_label, time_limit_item, alliances_item, has_planning_item}, competes);
    enable({planning_time_item}, competes && is_on(has_planning_item));
    enable({trading_item}, competes && is_on(has_planning_item) && map && map->flags & map_supports_unit_trading);
    enable({veterans_item}, competes && map && map->flags & map_supports_veterans);
    enable({has_team_limit_item}, competes && is_on(teams_item));
    enable({team_limit_label, team_limit_item}, competes && is_on(teams_item) && is_on(has_team_limit_item));

    char name[sizeof(game_description::name)];
    edit_control_get_text(owner, name_item, name, sizeof(name));
    enable({accept_item},
        map && name_has_visible_character(name) && (!competes || string_list_get_selected_value(owner, kinds_item) != NONE));
}

// What only a game against the computer disables is kept for the next battle among players.
uint32_t get_option_checkboxes(dialog *owner)
{
    const bool competes = !checkbox_get_state(owner, cooperative_item);
    uint32_t options = 0;
    for (const auto &[item, option] : option_checkboxes)
        if (checkbox_get_state(owner, item) &&
            (dialog_item_enabled(owner, item) || !competes || (item != trading_item && item != veterans_item)))
            options |= option;
    return options;
}

void list_plugins(new_game_parameters &game, int16_t map_plugin)
{
    std::vector<int16_t> plugins = get_plugins_without_maps(game.plugins);
    if (map_plugin != NONE)
        plugins.push_back(map_plugin);
    std::ranges::fill(game.plugins, 0);
    encode_plugin_list(plugins, game.plugins);
    game.plugin_count = static_cast<uint16_t>(plugins.size());
}

void read_game_settings_dialog(dialog *owner, game_description &description)
{
    const auto get_number = [=](uint16_t item, uint16_t checkbox, int32_t otherwise) {
        return checkbox_get_state(owner, checkbox) ? number_field_get_value(owner, item) : otherwise;
    };
    const auto get_choice = [=](uint16_t item, uint16_t otherwise) {
        const int32_t value = string_list_get_selected_value(owner, item);
        return value != NONE && dialog_item_enabled(owner, item) ? static_cast<uint16_t>(value) : otherwise;
    };
    const map_list_row *map = map_list_get_selected(owner, maps_item);
    new_game_parameters &game = description.parameters;
    game.options = get_option_checkboxes(owner);
    game.random_seed = machine_tick_count();
    game.map = map ? map->map : game.map;
    list_plugins(game, map ? map->plugin : int16_t{NONE});
    game.net_game_type = get_choice(kinds_item, game.net_game_type);
    game.difficulty = get_choice(difficulties_item, usual_difficulty);
    game.time_limit = number_field_get_value(owner, time_limit_item);
    game.planning_time = get_number(planning_time_item, has_planning_item, 0);
    game.team_limit = static_cast<uint16_t>(get_number(team_limit_item, has_team_limit_item, no_team_limit));
    if (const int32_t limit = number_field_get_value(owner, player_limit_item); limit != get_player_limit(game))
        game.player_limit = static_cast<uint16_t>(std::max(limit, fewest_players));
    edit_control_get_text(owner, name_item, description.name, sizeof(description.name));
    edit_control_get_text(owner, password_item, description.password, sizeof(description.password));
    build_game_description(description, description.name, description.password, game, description.port, description.flags,
        description.player_count);
    game_control_set_game(owner, game_item, description, map ? map->plugin : int16_t{NONE});
}

// The plug-ins.

enum chooser_item : uint16_t { inactive_item = 4, active_item, preview_item = 7, activate_item, deactivate_item };
constexpr int16_t activate_sequence = 17, deactivate_sequence = 18;

// All previews have one code: the last one must go before the next is loaded.
void show_preview(dialog *owner, int16_t &preview, const plugin_list_row *row)
{
    unload_collection(preview);
    preview = row && load_plugin(row->plugin) != NONE ? load_optional_collection(plugin_icon_code) : int16_t{NONE};
    unload_plugin();
    bitmap_control_set_shape(owner, preview_item, preview, 0, 0);
}

void move_selected_plugin(dialog *owner, uint16_t from, uint16_t to)
{
    const plugin_list_row *row = plugin_list_get_selected(owner, from);
    if (const int16_t plugin = row ? row->plugin : int16_t{NONE}; plugin_list_remove_plugin(owner, from, plugin))
        plugin_list_add_plugin(owner, to, plugin);
}

} // namespace

bool run_game_settings_dialog(game_description &description, network_pump pump)
{
    game_description edited = description;
    dialog *owner = open_pumped_dialog("nepd"_tag, "ingo"_tag);
    style_settings_dialog(owner, pump);
    fill_game_settings_dialog(owner, edited);
    uint16_t item = no_item;
    do {
        if (item == maps_item)
            update_settings_for_map(owner, edited.parameters.net_game_type);
        else if (item == cooperative_item)
            fill_settings_map_list(owner, edited.parameters);
        else if (item == plugins_item)
            run_plugin_chooser_dialog(edited.parameters, pump);
        enable_settings(owner);
        read_game_settings_dialog(owner, edited);
        item = wait_for_item(owner, pump);
    } while (item != cancel_item && (item != accept_item || !dialog_item_enabled(owner, accept_item)));

    if (item == accept_item) {
        read_game_settings_dialog(owner, edited);
        edited.parameters.options |= option_units_need_visible_cells | (description.parameters.options & option_series_goes_on);
        description = edited;
    }
    dispose_dialog(owner);
    return item == accept_item;
}

void run_plugin_chooser_dialog(new_game_parameters &parameters, network_pump pump)
{
    dialog *owner = open_pumped_dialog("chpl"_tag, "insp"_tag);
    plugin_list_fill(owner, inactive_item, parameters.plugins, list_inactive_plugins);
    plugin_list_fill(owner, active_item, parameters.plugins, list_active_plugins);
    list_control_set_double_click_item(owner, inactive_item, activate_item);
    list_control_set_double_click_item(owner, active_item, deactivate_item);
    button_set_shape(owner, activate_item, load_dialog_collection(), activate_sequence);
    button_set_shape(owner, deactivate_item, load_dialog_collection(), deactivate_sequence);

    int16_t preview = NONE;
    uint16_t item;
    while ((item = wait_for_item(owner, pump)) != accept_item && item != cancel_item) {
        if (item == activate_item)
            move_selected_plugin(owner, inactive_item, active_item);
        else if (item == deactivate_item)
            move_selected_plugin(owner, active_item, inactive_item);
        show_preview(owner, preview, plugin_list_get_selected(owner, item));
    }
    if (item == accept_item)
        parameters.plugin_count = plugin_list_encode(owner, active_item, parameters.plugins);
    unload_collection(preview);
    dispose_dialog(owner);
}

bool name_has_visible_character(const char *text)
{
    constexpr char delete_character = '\x7F', no_break_space = '\xCA';
    return std::ranges::any_of(std::string_view(text), [](char character) {
        return static_cast<uint8_t>(character) > ' ' && character != delete_character && character != no_break_space;
    });
}

} // namespace vask
