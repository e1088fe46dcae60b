#include "multiplayer/game_panel.h"

#include "bitmap_dialogs/control_drawing.h"
#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "images/collections.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "images/interface_definition.h"
#include "multiplayer/gathering.h"
#include "networking/game_description.h"
#include "screens/banners.h"
#include "simulation/world/mesh_file.h"
#include "tag_files/entry_points.h"
#include "tag_files/plugins.h"

namespace vask {

namespace {

// Leaves room for 14 lines: a game may have nine rules to tell.
constexpr int16_t text_margin = 11;
constexpr uint16_t veil_transparency = 40960; // white letters must be legible on a bright map
constexpr int32_t ticks_per_minute = 60 * ticks_per_second;

enum game_text : int32_t {
    name_text = 2,
    kind_text,
    unit_trading_text = 19,
    veterans_text,
    teams_text,
    no_alliances_text,
    host_watches_text,
    hidden_enemies_text,
    team_limit_text,
    time_limit_text,
    planning_minutes_text,
    planning_seconds_text,
    difficulty_text,
    map_teams_text,
    too_few_players_text,
};

struct game_panel_data : control_data {
    game_description game{};
    std::string map_name;
    int32_t team_count = 0; // NONE: the map is not there
    int16_t picture = NONE;
};

std::string get_game_text(game_text text, std::initializer_list<text_argument> arguments = {})
{
    return fill_text(get_string_from_list(load_string_list("ingo"_tag), text), arguments);
}

std::string describe_rules(const new_game_parameters &game, int32_t team_count)
{
    const auto has = [&](uint32_t option) { return (game.options & option) != 0; };
    const bool is_campaign = has(option_campaign), has_team_limit = game.team_limit != no_team_limit;
    const bool has_odd_seconds = game.planning_time % ticks_per_minute != 0;
    const struct {
        game_text text;
        bool is_told;
        text_argument value = 0;
    } rules[] = {
        {unit_trading_text, game.planning_time > 0 && has(option_unit_trading)},
        {veterans_text, !is_campaign && has(option_veterans)},
        {teams_text, has(option_players_form_teams) && !has_team_limit},
        {no_alliances_text, !is_campaign && !has(option_alliances)},
        {host_watches_text, has(option_host_watches)},
        {hidden_enemies_text, !has(option_enemies_on_overhead_map)},
        {team_limit_text, has(option_players_form_teams) && has_team_limit, game.team_limit},
        {time_limit_text, game.time_limit > 0, game.time_limit / ticks_per_minute},
        {planning_minutes_text, game.planning_time > 0 && !has_odd_seconds, game.planning_time / ticks_per_minute},
        {planning_seconds_text, has_odd_seconds, game.planning_time / ticks_per_second},
        {difficulty_text, game.difficulty != usual_difficulty,
            get_string_from_list(load_string_list("indl"_tag), game.difficulty)},
    };
    std::string lines;
    for (const auto &rule : rules)
        if (rule.is_told)
            lines += get_game_text(rule.text, {rule.value}) + '\r';
    if (is_campaign || team_count == NONE)
        return lines;
    return lines +
        (enough_players_to_start() ? get_game_text(map_teams_text, {team_count})
                                   : get_game_text(too_few_players_text, {fewest_players_in_ranked_room}));
}

void draw_panel(bitmap &destination, const rectangle &bounds, const game_panel_data &data)
{
    rectangle area = bounds;
    draw_shape(destination, data.picture, map_picture_sequence, 0, 0, area, &bounds, {});
    fill_rect(destination, black_color, bounds, nullptr, data.picture == NONE ? half_transparency : veil_transparency);

    inset_rect(area, text_margin, text_margin);
    point2d pen = {0, 0};
    const auto write = [&](const std::string &text, int16_t style, uint32_t flags) {
        draw_text(destination, &pen, area, &bounds, get_interface_font(system_font), style, white_color, text.c_str(),
            flags | text_has_shadow);
    };
    const new_game_parameters &game = data.game.parameters;
    write(get_game_text(name_text, {data.game.name}) + '\r', bold_text, 0);
    if (!(game.options & option_campaign))
        write(get_game_text(kind_text, {get_string_from_list(load_string_list("innn"_tag), game.net_game_type)}) + '\r',
            plain_text, 0);
    write(get_game_text(name_text, {data.map_name}) + "\r\r", plain_text, 0);
    write(describe_rules(game, data.team_count), plain_text, text_wraps);
}

int16_t load_map_picture(tag collection)
{
    const int16_t picture = load_optional_collection(collection);
    if (get_sequence_data(picture, map_picture_sequence))
        return picture;
    unload_collection(picture);
    return NONE;
}

// A collection is loaded whole: its plug-in is not needed to draw it.
void read_map(game_panel_data &data, int16_t plugin)
{
    unload_collection(data.picture); // another plug-in's may have the same code
    if (plugin != NONE)
        load_plugin(plugin);
    mesh_header header;
    const bool is_here = read_mesh_header(data.game.parameters.map, &header);
    data.team_count = is_here ? header.team_count : NONE;
    data.picture = is_here ? load_map_picture(header.pre_game_collection_tag) : int16_t{NONE};
    if (plugin != NONE)
        unload_plugin();
    if (data.picture == NONE)
        data.picture = load_map_picture("insr"_tag);
    data.map_name = get_entry_point_name(data.game.parameters.map, data.game.parameters.plugins);
    if (data.map_name.empty())
        data.map_name = data.game.map_name;
}

} // namespace

int32_t game_control_handler(const control_event &event)
{
    if (event.message == control_create) {
        event.item->data = std::make_unique<game_panel_data>();
        return 0;
    }
    const auto &data = static_cast<game_panel_data &>(*event.item->data);
    if (event.message == control_dispose)
        unload_collection(data.picture);
    if (event.message == control_draw)
        draw_panel(*event.destination, event.item->bounds, data);
    return default_control_handler(event);
}

void game_control_set_game(dialog *owner, uint16_t item, const game_description &description, int16_t plugin)
{
    auto *data = get_control_data<game_panel_data>(owner, item);
    if (!data)
        return;
    data->game = description;
    clear_unused_rules(data->game.parameters);
    std::vector<int16_t> plugins;
    if (plugin == NONE && decode_plugin_list(plugins, description.parameters.plugins, encoded_plugin_list_size) &&
        !plugins.empty())
        plugin = plugins.back();
    read_map(*data, plugin);
    redraw_control(owner, item);
}

} // namespace vask
