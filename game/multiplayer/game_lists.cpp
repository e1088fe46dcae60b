#include "multiplayer/game_lists.h"

#include "bitmap_dialogs/control_drawing.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "images/collections.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "images/interface_definition.h"
#include "metaserver/lobby_rooms.h"
#include "metaserver/metaserver_client.h"
#include "networking/modules/ping.h"
#include "tag_files/entry_points.h"

#include <algorithm>
#include <array>
#include <utility>

namespace vask {

namespace {

constexpr uint32_t ping_period = 1500, sort_period = 2000, countdown_period = 1000, search_period = 10000; // ms
constexpr int32_t pings_per_game = 10, maximum_games = 500;
constexpr int16_t usual_row_height = 40, row_margin = 2, text_gap = 4;
constexpr int32_t ticks_per_minute = 60 * ticks_per_second;
constexpr uint16_t closed_to_newcomers = game_is_in_progress | game_is_unavailable | game_is_closed;

enum game_art : int16_t { kind_sequence, chosen_row_sequence };

struct ping_slot {
    bool is_used;
    uint32_t address;
    int32_t sent_count, reply_count;
    uint32_t last_sent;
    int32_t sum; // of the round trips
};

struct {
    std::array<ping_slot, 32> slots;
    int16_t pictures = NONE;
} lists;

struct list_clocks {
    uint32_t sorted, counted_down, searched;
    bool has_changed;
};

bool is_due(uint32_t &last_time, uint32_t period)
{
    const bool has_passed = machine_tick_count() - last_time >= period;
    if (has_passed)
        last_time = machine_tick_count();
    return has_passed;
}

ping_slot *find_slot(uint32_t address)
{
    const auto found =
        std::ranges::find_if(lists.slots, [=](const ping_slot &it) { return it.is_used && it.address == address; });
    return found == lists.slots.end() ? nullptr : &*found;
}

const game_description *get_game(dialog *owner, uint16_t item, int32_t row)
{
    return list_control_get_record<game_description>(owner, item, row);
}

int32_t find_game(dialog *owner, uint16_t item, const listed_game_key &key)
{
    return list_control_find_record<game_description>(
        owner, item, [&](const game_description &game) { return get_key(game) == key; });
}

int32_t find_game_of_host(dialog *owner, uint16_t item, uint32_t host_address)
{
    return list_control_find_record<game_description>(
        owner, item, [=](const game_description &game) { return game.host_address == host_address; });
}

// For a lobby that names only the host, or numbers his game anew with each update.
int32_t find_game_or_host(dialog *owner, uint16_t item, const listed_game_key &key)
{
    const int32_t row = find_game(owner, item, key);
    return row != NONE ? row : find_game_of_host(owner, item, key.host_address);
}

// Order.

auto get_sort_key(const game_description &game)
{
    const bool has_begun = game.flags & game_is_in_progress;
    const int32_t group = game.flags & game_is_unavailable ? 3 + has_begun
        : has_begun                                        ? 2
        : game.flags & game_is_closed                      ? 1
                                                           : 0;
    return std::pair(group, has_begun ? int32_t{game.time_left} : game.ping ? game.ping : ping_not_measured);
}

int32_t compare_opak_rows(const void *a, uint16_t, const void *b, uint16_t)
{
    const auto first = get_sort_key(*static_cast<const game_description *>(a)),
               second = get_sort_key(*static_cast<const game_description *>(b));
    return first < second ? -1 : first > second;
}

int32_t compare_game_rows(const void *a, uint16_t, const void *b, uint16_t)
{
    const auto first = static_cast<int32_t>(static_cast<const game_description *>(a)->game_id),
               second = static_cast<int32_t>(static_cast<const game_description *>(b)->game_id);
    const int32_t order = compare_opak_rows(a, 0, b, 0);
    return order ? order : first < second ? -1 : first > second;
}

// Drawing.

enum game_text : int32_t {
    milliseconds_text,
    seconds_text,
    name_text,
    kind_text,
    between_kind_and_map_text,
    in_progress_text = 6,
    minute_text,
    minutes_text,
    teams_text,
    separator_text = 11,
    password_text,
    places_text,
    players_text,
    player_text,
    minutes_left_text,
    minute_left_text,
    ranked_room_text = 32,
    other_room_text,
};

std::string get_text(game_text text, std::initializer_list<text_argument> arguments = {})
{
    return fill_text(get_string_from_list(load_string_list("ingo"_tag), text), arguments);
}

std::string describe_status(const game_description &game)
{
    if (game.flags & game_is_in_progress)
        return game.time_left == NONE
            ? get_text(in_progress_text)
            : get_text(game.time_left <= 60 ? minute_left_text : minutes_left_text, {game.time_left / 60});
    if (game.ping == 0 || game.ping == ping_not_measured)
        return "--";
    return game.ping < 1000 ? get_text(milliseconds_text, {game.ping}) : get_text(seconds_text, {game.ping * 0.001});
}

std::string describe_battle(const game_description &game)
{
    const std::string own_name = get_entry_point_name(game.parameters.map, game.parameters.plugins),
                      map = get_text(name_text, {own_name.empty() ? game.map_name : own_name.c_str()});
    if (game.parameters.options & option_campaign)
        return map;
    return get_text(kind_text, {get_string_from_list(load_string_list("innn"_tag), game.parameters.net_game_type)}) +
        get_text(between_kind_and_map_text) + map;
}

std::string describe_details(const game_description &game)
{
    const new_game_parameters &rules = game.parameters;
    const int32_t count = game.player_count,
                  limit = game.flags & game_is_closed ? count : std::max<int32_t>(rules.player_limit, count);
    std::string line = game.flags & game_has_password ? get_text(password_text) : "";
    line += game.flags & game_is_in_progress ? get_text(count > 1 ? players_text : player_text, {count})
                                             : get_text(places_text, {count, limit});
    if (rules.options & option_campaign)
        return line;
    line += get_text(separator_text) +
        get_text(rules.time_limit > ticks_per_minute ? minutes_text : minute_text, {rules.time_limit / ticks_per_minute});
    return rules.options & option_players_form_teams ? line + get_text(separator_text) + get_text(teams_text) : line;
}

void draw_game(bitmap &destination, const rectangle &row, const rectangle &clip, const game_description &game, uint16_t state,
    const std::string &status)
{
    const bool is_selected = state & row_is_selected;
    const uint16_t transparency = state & row_is_selectable ? 0 : third_transparency;
    rectangle area = row;
    if (is_selected)
        draw_shape(destination, lists.pictures, chosen_row_sequence, 0, 0, area, &clip, {}, transparency, plain_transparency,
            shape_by_origin);
    area.right = static_cast<int16_t>(row.left + rect_height(row));
    draw_shape(destination, lists.pictures, kind_sequence, 0, static_cast<int16_t>(game.parameters.net_game_type), area, &clip,
        {}, transparency);

    const int16_t font = get_interface_font(system_font);
    const rgb_color color = get_dialog_color(game.flags & game_is_unavailable ? marked_row_color
            : is_selected                                                     ? selected_row_text_color
                                                                              : selectable_row_color);
    const auto write = [&](int32_t line, const std::string &text, int16_t style, uint32_t flags, int32_t right_margin = 0) {
        const int32_t top = row.top + line * (get_font_line_height(font) + get_font_metrics(font).leading);
        set_rect(area, static_cast<int16_t>(row.left + rect_height(row) + text_gap), static_cast<int16_t>(top),
            static_cast<int16_t>(row.right - text_gap - right_margin), row.bottom);
        draw_text(destination, nullptr, area, &clip, font, style, color, text.c_str(),
            flags | (is_selected ? 0 : uint32_t{text_has_shadow}), transparency);
    };
    const bool has_status = game.parameters.game_type != 0;
    if (has_status)
        write(0, status, plain_text, text_is_right_aligned);
    write(0, get_text(name_text, {game.name}), bold_text, text_stays_above_bottom,
        has_status ? get_text_width(font, plain_text, status.c_str()) + text_gap : 0);
    write(1, describe_battle(game), plain_text, text_stays_above_bottom);
    write(2, describe_details(game), plain_text, text_stays_above_bottom);
}

void draw_game_row(
    bitmap &destination, const rectangle &row, const rectangle &clip, const void *data, uint16_t, int16_t, uint16_t state)
{
    const auto &game = *static_cast<const game_description *>(data);
    draw_game(destination, row, clip, game, state, describe_status(game));
}

void draw_opak_row(
    bitmap &destination, const rectangle &row, const rectangle &clip, const void *data, uint16_t, int16_t, uint16_t state)
{
    const auto &game = *static_cast<const game_description *>(data);
    const lobby_room *room = get_room_info(game.parameters.room);
    draw_game(destination, row, clip, game, state,
        get_text(room && room->kind == ranked_room ? ranked_room_text : other_room_text) + ' ' + describe_status(game));
}

// Time.

int32_t measure_ping(const game_description &game)
{
    ping_slot *slot = find_slot(game.host_address);
    if (slot && slot->sent_count < pings_per_game && is_due(slot->last_sent, ping_period + 1))
        send_ping(slot->address, static_cast<uint16_t>(slot->sent_count++));
    return slot && slot->reply_count ? slot->sum / slot->reply_count : game.ping;
}

bool update_rows(dialog *owner, uint16_t item, list_clocks &clocks) // true: one has changed
{
    const bool counts_down = is_due(clocks.counted_down, countdown_period);
    bool has_changed = false;
    for (int32_t row = 0; const game_description *game = get_game(owner, item, row); ++row) {
        const int32_t ping = measure_ping(*game);
        const bool loses_second = counts_down && game->flags & game_is_in_progress && game->time_left > 0;
        if (ping == game->ping && !loses_second)
            continue;
        game_description changed = *game;
        changed.ping = ping;
        changed.time_left = static_cast<int16_t>(changed.time_left - loses_second);
        list_control_set_row(owner, item, row, &changed, sizeof(changed));
        has_changed = true;
    }
    return has_changed;
}

// The controls.

void set_up_list(dialog *owner, uint16_t item, list_draw_procedure draw, list_compare_procedure compare)
{
    lists.pictures = load_collection("negi"_tag);
    const bitmap *chosen_row = get_sequence_bitmap(lists.pictures, chosen_row_sequence, 0, 0);
    const uint32_t now = machine_tick_count();
    list_control_set_user_value(owner, item, std::make_shared<list_clocks>(list_clocks{now, now, now, false}));
    list_control_set_draw_proc(owner, item, draw);
    list_control_set_compare_proc(owner, item, compare);
    list_control_set_row_height(owner, item, chosen_row ? chosen_row->height : usual_row_height);
    list_control_set_margins(owner, item, row_margin, row_margin);
    list_control_set_max_rows(owner, item, maximum_games);
    list_control_set_flags(owner, item, list_takes_the_focus | list_has_dark_background, false);
    list_control_set_flags(owner, item, list_has_scroll_bar_background | list_every_row_is_selectable, true);
}

int32_t handle_rest(const control_event &event)
{
    if (event.message == control_dispose)
        unload_collection(lists.pictures);
    return event.message == control_wants_idle || list_control_handler(event);
}

} // namespace

int32_t game_list_handler(const control_event &event)
{
    dialog *owner = event.owner;
    const uint16_t item = event.item->id;
    if (event.message == control_initialize) {
        set_up_list(owner, item, draw_game_row, compare_game_rows);
        list_control_set_flags(owner, item, list_is_not_redrawn_for_rows, true);
    } else if (event.message == control_idle) {
        list_clocks &clocks = *list_control_get_user_value<list_clocks>(owner, item);
        clocks.has_changed |= update_rows(owner, item, clocks);
        if (is_due(clocks.sorted, sort_period) && std::exchange(clocks.has_changed, false))
            list_control_sort(owner, item);
    } else if (event.message == control_dispose) {
        stop_ping_service();
    }
    return handle_rest(event);
}

int32_t opak_list_handler(const control_event &event)
{
    dialog *owner = event.owner;
    const uint16_t item = event.item->id;
    if (event.message == control_initialize) {
        set_up_list(owner, item, draw_opak_row, compare_opak_rows);
    } else if (event.message == control_idle) {
        list_clocks &clocks = *list_control_get_user_value<list_clocks>(owner, item);
        if (update_rows(owner, item, clocks))
            list_control_sort(owner, item);
        if (is_due(clocks.searched, search_period))
            send_game_search_query();
    }
    return handle_rest(event);
}

void game_list_start_pings()
{
    lists.slots = {};
    start_ping_service(game_list_ping_reply, nullptr);
}

void game_list_ping_reply(void *, uint32_t host_address, uint16_t, uint32_t round_trip)
{
    if (ping_slot *slot = find_slot(host_address); slot && slot->reply_count < slot->sent_count) {
        ++slot->reply_count;
        slot->sum += static_cast<int32_t>(round_trip);
    }
}

void game_list_add_game(dialog *owner, uint16_t item, const game_description &game)
{
    const auto free_slot = std::ranges::find(lists.slots, false, &ping_slot::is_used);
    if (!find_slot(game.host_address) && free_slot != lists.slots.end())
        *free_slot = {.is_used = true, .address = game.host_address, .last_sent = machine_tick_count() - ping_period};
    if (find_game(owner, item, get_key(game)) != NONE)
        game_list_update_game(owner, item, game);
    else
        list_control_add_record(owner, item, game, !(game.flags & closed_to_newcomers));
}

void game_list_update_game(dialog *owner, uint16_t item, const game_description &game)
{
    const int32_t row = find_game_or_host(owner, item, get_key(game));
    if (row == NONE)
        return game_list_add_game(owner, item, game);
    game_description changed = game;
    changed.ping = get_game(owner, item, row)->ping;
    list_control_set_row(owner, item, row, &changed, sizeof(changed));
    list_control_set_row_selectable(owner, item, row, !(game.flags & closed_to_newcomers));
    list_control_sort(owner, item);
}

void game_list_remove_game(dialog *owner, uint16_t item, const listed_game_key &game)
{
    list_control_remove_row(owner, item, find_game_or_host(owner, item, game));
    if (ping_slot *slot = find_slot(game.host_address); slot && find_game_of_host(owner, item, game.host_address) == NONE)
        *slot = {};
}

void game_list_remove_all(dialog *owner, uint16_t item)
{
    lists.slots = {};
    list_control_remove_all(owner, item);
}

void game_list_select_game(dialog *owner, uint16_t item, const listed_game_key &game)
{
    list_control_select_row(owner, item, find_game(owner, item, game));
}

const game_description *game_list_get_selected_game(dialog *owner, uint16_t item)
{
    return get_game(owner, item, list_control_get_selection(owner, item));
}

} // namespace vask
