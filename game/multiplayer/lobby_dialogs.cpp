#include "multiplayer/lobby_dialogs.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/control_drawing.h"
#include "bitmap_dialogs/pictures.h"
#include "bitmap_dialogs/static_text.h"
#include "bitmap_dialogs/string_lists.h"
#include "bitmap_dialogs/text_fields.h"
#include "bitmap_dialogs/value_controls.h"
#include "cseries/errors.h"
#include "cseries/exit_procedures.h"
#include "cseries/system_services.h"
#include "images/collections.h"
#include "images/fonts.h"
#include "multiplayer/lobby.h"
#include "multiplayer/lobby_screen.h"
#include "multiplayer/lobby_state.h"
#include "multiplayer/network_alerts.h"
#include "multiplayer/room_controls.h"
#include "platform/system.h"
#include "screens/map_lists.h"
#include "simulation/world/mesh_file.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <utility>

namespace vask {

namespace {

constexpr uint32_t every_string = 0xFFFFFFFF;

struct {
    dialog *player_search = nullptr;
    std::optional<std::string> asked_name; // of the player whose information is shown
    std::optional<player_info_record> info;
} waiting;

struct sub_dialog {
    dialog *owner;

    sub_dialog(tag layout, tag background, uint16_t default_item, uint16_t cancel_item)
        : owner(new_lobby_dialog(layout, background, default_item, cancel_item))
    {
        lobby.has_sub_dialog = true;
    }
    ~sub_dialog()
    {
        lobby.has_sub_dialog = false;
        waiting = {};
        dispose_dialog(owner);
    }
};

// Finding a player.

enum player_search_item : uint16_t { go_item = 1, stop_search_item, results_item, wanted_name_item = 5, look_item };

std::string get_room_suffix(uint32_t room)
{
    return " (" + (room < named_room_count ? get_lobby_text(lobby_text_first_room + static_cast<int32_t>(room)) : "") + ')';
}

// A player's information.

enum player_info_item : uint16_t {
    accept_info_item = 1,
    close_info_item,
    player_name_item,
    login_name_item,
    order_name_item,
    shows_order_item = 14,
    game_types_item,
    rank_item,
    points_item, // each of these four is followed by its gauge
    wins_item = 19,
    damage_done_item = 21,
    damage_taken_item = 23,
    icon_item = 25,
    games_played_item = 27,
    legend_item,
};
constexpr uint16_t info_text_items[info_text_count] = {7, 9, 11, 13}; // each has its label before it
constexpr uint16_t long_text_item = 13;
constexpr int32_t full_gauge = 256;

// A player's records, and his order's: one unused, all games, and then each kind.
constexpr int32_t overall_record = 1, first_kind_record = 2, first_order_record = 18;
constexpr scoring_type listed_kinds[] = { // in the list, behind "all"
    scoring_steal_the_bacon, scoring_last_man_on_the_hill, scoring_flag_rally, scoring_capture_the_flag, scoring_body_count,
    scoring_territories, scoring_captures, scoring_king_of_the_hill, scoring_stampede, scoring_assassination, scoring_hunting,
    scoring_balls_on_parade, scoring_scavenger_hunt};

int16_t get_gauge_value(int64_t value, uint32_t best)
{
    return static_cast<int16_t>(best ? std::clamp<int64_t>(value * full_gauge / best, 0, full_gauge) : 0);
}

void show_player_statistics(dialog *owner, const player_info_record &info, int32_t game_type, bool is_of_order)
{
    const bool is_kind = game_type >= 1 && game_type <= std::ssize(listed_kinds);
    const int32_t number =
        (is_of_order ? first_order_record : 0) + (is_kind ? first_kind_record + listed_kinds[game_type - 1] : overall_record);
    const results_record &results = info.results[number];
    const reference_record &all = info.references[number];
    const struct {
        uint16_t item;
        lobby_text text;
        int32_t value;
        reference_record::measure reference;
    } lines[] = {
        {points_item, lobby_text_points, results.points, all.points},
        {wins_item, lobby_text_wins, results.wins, all.wins},
        {damage_done_item, lobby_text_damage_done, results.damage_done, all.damage_done},
        {damage_taken_item, lobby_text_damage_taken, results.damage_taken, all.damage_taken},
    };
    for (const auto &[item, text, value, reference] : lines) {
        static_text_set_text(owner, item, get_lobby_text(text, {value}).c_str());
        gauge_set_first_value(owner, item + 1, get_gauge_value(value, reference.best));
        gauge_set_second_value(owner, item + 1, get_gauge_value(reference.average, reference.best));
    }
    static_text_set_text(owner, rank_item,
        get_lobby_text(lobby_text_rank, {results.rank, is_of_order ? info.ranked_orders : info.ranked_players}).c_str());
    static_text_set_text(owner, games_played_item, get_lobby_text(lobby_text_games_played, {results.games}).c_str());
    static_text_set_text(owner, legend_item, get_lobby_text(lobby_text_legend).c_str());
}

void set_up_player_info(dialog *owner, bool is_own)
{
    for (const uint16_t item : info_text_items) {
        static_text_set_style(owner, item - 1, NONE, plain_text, nullptr, text_is_right_aligned | text_has_shadow);
        set_dialog_item_enabled(owner, item, is_own);
        edit_control_set_text(owner, item, "");
    }
    edit_control_set_flags(owner, long_text_item, edit_has_no_width_limit, true);
    edit_control_set_text_flags(owner, long_text_item, text_wraps, true);
    edit_control_set_text_flags(owner, long_text_item, text_is_centered_vertically, false);
    set_dialog_item_visible(owner, order_name_item, false);
    set_dialog_item_visible(owner, shows_order_item, false);

    string_list_add_strings(owner, game_types_item, "inas"_tag, every_string, true);
    list_control_set_flags(owner, game_types_item, list_keeps_selection | list_takes_the_focus, true);
    list_control_set_flags(owner, game_types_item, list_has_dark_background, false);
    string_list_select_value(owner, game_types_item, 0);
    set_dialog_focus(owner, game_types_item);
    set_dialog_item_enabled(owner, game_types_item, false);
    show_player_statistics(owner, {}, 0, false);
}

// They share what room a player's record has for them.
void limit_info_texts(dialog *owner)
{
    size_t room = info_texts_size - info_text_count;
    for (const uint16_t item : info_text_items)
        room -= std::min(room, get_field_text(owner, item).size());
    for (const uint16_t item : info_text_items)
        edit_control_limit_length(owner, item, static_cast<int16_t>(get_field_text(owner, item).size() + room + 1));
}

void show_player(dialog *owner, const player_info_record &info, int16_t icons)
{
    set_dialog_item_enabled(owner, game_types_item, true);
    static_text_set_text(owner, login_name_item, get_lobby_text(lobby_text_login_name, {info.login_name}).c_str());
    static_text_set_text(owner, player_name_item, get_lobby_text(lobby_text_player_name, {info.player_name}).c_str());
    static_text_set_text(owner, order_name_item, get_lobby_text(lobby_text_order_name, {info.order_name}).c_str());
    bitmap_control_set_shape(owner, icon_item, icons, 0, static_cast<int16_t>(info.icon));
    bitmap_control_set_colors(owner, icon_item, info.primary_color, info.secondary_color);
    set_dialog_item_visible(owner, order_name_item, info.order != 0);
    set_dialog_item_visible(owner, shows_order_item, info.order != 0);
}

// Finding a game.

enum game_search_item : uint16_t {
    game_name_item = 2,
    by_map_item,
    maps_item,
    by_type_item,
    types_item,
    alliances_item, // each of these four is followed by its label
    veterans_item = 9,
    enemies_on_map_item = 11,
    teams_item = 13,
    cancel_search_item = 15,
    accept_search_item,
};
constexpr int16_t wish_button_sequence = 19;

constexpr struct {
    uint16_t item;
    game_search_word word;
    lobby_text first_text;
} wish_buttons[] = {
    {alliances_item, alliances_word, lobby_text_alliances_wish},
    {veterans_item, veterans_word, lobby_text_veterans_wish},
    {teams_item, teams_word, lobby_text_teams_wish},
    {enemies_on_map_item, enemies_on_map_word, lobby_text_enemies_on_map_wish},
};
constexpr search_wish wishes[] = {search_either, search_without, search_with}; // by the button's state

size_t get_wish_state(dialog *owner, uint16_t item)
{
    return static_cast<size_t>(button_get_state(owner, item)) % std::size(wishes);
}

const map_list_row *get_wanted_map(dialog *owner)
{
    return checkbox_get_state(owner, by_map_item) ? map_list_get_selected(owner, maps_item) : nullptr;
}

void fill_game_types(dialog *owner, int32_t selected)
{
    const map_list_row *map = get_wanted_map(owner);
    list_control_remove_all(owner, types_item);
    string_list_add_strings(owner, types_item, "innn"_tag, map ? map->flags & map_scoring_types_mask : every_string, false);
    string_list_select_value(owner, types_item, selected);
}

void show_game_search(dialog *owner, const game_search_query &query, tag map_to_search)
{
    edit_control_set_text(owner, game_name_item, query.game_name);
    edit_control_limit_length(owner, game_name_item, sizeof(query.game_name));
    set_dialog_focus(owner, game_name_item);
    edit_control_set_selection(owner, game_name_item, 0, sizeof(query.game_name));

    checkbox_set_state(owner, by_map_item, query.map_name[0]);
    map_list_fill(owner, maps_item, every_map, map_to_search, false);
    if (!query.map_name[0])
        list_control_deselect_all(owner, maps_item);
    for (int32_t row = 0; const auto *map = list_control_get_record<map_list_row>(owner, maps_item, row); ++row)
        if (query.map_name[0] && std::strcmp(map->printed_name, query.map_name) == 0)
            list_control_select_row(owner, maps_item, row);

    checkbox_set_state(owner, by_type_item, query.words[game_type_word] != any_game_type);
    fill_game_types(owner, query.words[game_type_word]);
    for (const auto &[item, word, first_text] : wish_buttons) {
        button_set_shape(owner, item, load_dialog_collection(), wish_button_sequence);
        button_set_state(
            owner, item, static_cast<int32_t>((std::ranges::find(wishes, query.words[word]) - wishes) % std::ssize(wishes)));
    }
}

void update_game_search(dialog *owner, uint16_t hit_item)
{
    if (hit_item == by_map_item || hit_item == by_type_item)
        list_control_deselect_all(owner, hit_item == by_map_item ? maps_item : types_item);
    if (hit_item == by_map_item || hit_item == maps_item)
        fill_game_types(owner, string_list_get_selected_value(owner, types_item));
    set_dialog_item_enabled(owner, maps_item, checkbox_get_state(owner, by_map_item));
    set_dialog_item_enabled(owner, types_item, checkbox_get_state(owner, by_type_item));
    for (const auto &[item, word, first_text] : wish_buttons)
        static_text_set_text(
            owner, item + 1, get_lobby_text(first_text + static_cast<int32_t>(get_wish_state(owner, item))).c_str());
}

game_search_query read_game_search(dialog *owner)
{
    const int32_t type = checkbox_get_state(owner, by_type_item) ? string_list_get_selected_value(owner, types_item) : NONE;
    game_search_query query{};
    query.words[game_type_word] = static_cast<uint16_t>(type);
    query.words[unused_word] = search_either;
    for (const auto &[item, word, first_text] : wish_buttons)
        query.words[word] = wishes[get_wish_state(owner, item)];
    edit_control_get_text(owner, game_name_item, query.game_name, sizeof(query.game_name));
    if (const map_list_row *map = get_wanted_map(owner))
        copy_text(query.map_name, map->printed_name);
    return query;
}

// A page that the server recommends.

std::optional<std::string> accepted_page; // the last one

// The address is the server's: it may lead to a web page, but never to a file or a program.
void open_accepted_page()
{
    if (!platform::open_web_address(accepted_page->c_str()))
        log_message(nullptr, NONE, "the web page '%.200s' can't be opened", accepted_page->c_str());
}

} // namespace

dialog *new_lobby_dialog(tag layout, tag background, uint16_t default_item, uint16_t cancel_item, uint16_t flags)
{
    dialog *owner = new_dialog(layout, nullptr, nullptr, 0, dialog_is_centered | flags);
    set_dialog_background(owner, background, 0);
    set_dialog_default_item(owner, default_item);
    set_dialog_cancel_item(owner, cancel_item);
    return owner;
}

uint16_t run_lobby_dialog(dialog *owner)
{
    if (!lobby_is_connected() || !find_dialog_item(owner, owner->cancel_item)) // without its layout nothing could end it
        return owner->cancel_item;
    const uint16_t item = run_modal_dialog();
    idle_metaserver();
    if (std::exchange(lobby.has_unsorted_players, false)) // once for all packets: sorting takes long
        player_list_sort(lobby.screen, lobby_players_item);
    return lobby_is_connected() ? item : owner->cancel_item;
}

calling_dialog::calling_dialog(uint32_t milliseconds_before) : opening_time(machine_tick_count() + milliseconds_before) {}
calling_dialog::~calling_dialog() { dispose_dialog(owner); }

bool calling_dialog::is_cancelled()
{
    enum : uint16_t { text_item = 1, cancel_item };
    if (!owner && static_cast<int32_t>(machine_tick_count() - opening_time) < 0)
        return false;
    if (!owner) {
        owner = new_lobby_dialog("prdn"_tag, "innb"_tag, no_item, cancel_item);
        static_text_set_text(owner, text_item, get_lobby_text(lobby_text_connecting).c_str());
    }
    return run_modal_dialog() == cancel_item;
}

void show_join_failed(lobby_text reason)
{
    lobby.has_sub_dialog = true;
    show_join_refusal(get_lobby_text(reason).c_str(), idle_metaserver);
    lobby.has_sub_dialog = false;
}

uint16_t run_player_search()
{
    const sub_dialog search("fipl"_tag, "infp"_tag, look_item, stop_search_item);
    dialog *owner = waiting.player_search = search.owner;
    edit_control_limit_length(owner, wanted_name_item, sizeof(player_appearance::player_name));
    list_control_set_double_click_item(owner, results_item, go_item);
    list_control_set_flags(owner, results_item, list_scrolls_to_new_rows, true); // which are selected
    set_dialog_focus(owner, wanted_name_item);
    set_dialog_item_enabled(owner, look_item, false);
    for (uint16_t item = no_item; item != stop_search_item; item = run_lobby_dialog(owner)) {
        const std::string name = get_field_text(owner, wanted_name_item);
        if (item == look_item) {
            list_control_remove_all(owner, results_item);
            find_player_by_name(name.c_str());
        }
        const auto *chosen =
            list_control_get_record<string_row>(owner, results_item, list_control_get_selection(owner, results_item));
        if (item == go_item && chosen)
            return room_index_from_text(chosen->text);
        set_dialog_item_enabled(owner, go_item, chosen);
        if (!name.empty())
            set_dialog_item_enabled(owner, look_item, true);
    }
    return no_room;
}

void add_player_search_result(const char *name, uint32_t room, int32_t value)
{
    if (!waiting.player_search)
        return;
    string_list_add_string(waiting.player_search, results_item, (name + get_room_suffix(room)).c_str(), value, true);
    string_list_select_value(waiting.player_search, results_item, value);
}

uint16_t room_index_from_text(const std::string &text)
{
    for (uint16_t room = 0; room < named_room_count; ++room)
        if (text.ends_with(get_room_suffix(room)))
            return room;
    return no_room;
}

void run_player_info(const player_list_row &player)
{
    const sub_dialog information("stat"_tag, "inst"_tag, accept_info_item, close_info_item);
    dialog *owner = information.owner;
    const bool is_own = player.id == get_metaserver_player_id();
    const int16_t icons = load_collection("nepi"_tag);
    set_up_player_info(owner, is_own);
    waiting.asked_name = player.player.appearance.player_name;
    request_player_info(player.id);

    std::optional<player_info_record> shown;
    uint16_t item;
    while ((item = run_lobby_dialog(owner)) != accept_info_item && item != close_info_item) {
        for (size_t i = 0; i < info_text_count && waiting.info && !shown; ++i)
            edit_control_set_text(owner, info_text_items[i], get_player_info_texts(*waiting.info)[i].c_str());
        limit_info_texts(owner);
        const bool is_new = waiting.info.has_value();
        if (is_new) {
            shown = std::exchange(waiting.info, std::nullopt);
            show_player(owner, *shown, icons);
        }
        if (shown && (is_new || item != no_item))
            show_player_statistics(owner, *shown, string_list_get_selected_value(owner, game_types_item),
                checkbox_get_state(owner, shows_order_item));
    }
    if (item == accept_info_item && is_own && shown) { // before that, the empty fields would wipe his texts
        player_info_texts texts;
        std::ranges::transform(info_text_items, texts.begin(), [=](uint16_t field) { return get_field_text(owner, field); });
        set_player_info_texts(texts);
    }
    unload_collection(icons);
}

void take_player_info(packet_bytes body)
{
    if (player_info_record info; unpack_player_info(info, body) && waiting.asked_name == info.player_name)
        waiting.info = info;
}

void run_game_search(tag map_to_search)
{
    const sub_dialog search("gase"_tag, "ings"_tag, accept_search_item, cancel_search_item);
    show_game_search(search.owner, load_stored_game_search(), map_to_search);
    update_game_search(search.owner, no_item);
    uint16_t item;
    while ((item = run_lobby_dialog(search.owner)) != accept_search_item && item != cancel_search_item)
        if (item != no_item)
            update_game_search(search.owner, item);
    if (item == cancel_search_item)
        return;
    const game_search_query query = read_game_search(search.owner);
    set_game_search_query(query);
    if (!game_search_asks_for_anything())
        list_control_remove_all(lobby.screen, lobby_found_games_item);
    save_lobby_preferences(no_room, nullptr, &query);
}

uint16_t run_room_choice()
{
    enum : uint16_t { accept_item = 1, cancel_item, rooms_item };
    dialog *owner = new_lobby_dialog("room"_tag, "innb"_tag, accept_item, cancel_item);
    list_control_set_double_click_item(owner, rooms_item, accept_item);
    room_list_select_room(owner, rooms_item, lobby.current_room);
    set_dialog_focus(owner, rooms_item);
    uint16_t item;
    do
        item = run_lobby_dialog(owner);
    while (item != accept_item && item != cancel_item);
    const uint16_t room = item == accept_item ? room_list_get_selected_room(owner, rooms_item) : no_room;
    dispose_dialog(owner);
    return room;
}

bool offer_web_page(const std::string &text, const std::string &address)
{
    enum : uint16_t { text_item = 1, refusal_item, accept_item };
    dialog *question = new_question_dialog("meud"_tag, accept_item, refusal_item);
    set_dialog_background(question, "innb"_tag, 0);
    static_text_set_text(question, text_item, text.c_str());
    if (!ask_question(question))
        return false;
    if (!std::exchange(accepted_page, address))
        register_atexit_function(__FILE__, __LINE__, open_accepted_page);
    return true;
}

bool ask_question(dialog *question)
{
    const uint16_t accept_item = question->default_item, refusal_item = question->cancel_item;
    uint16_t item;
    do
        item = wait_for_dialog_item(question);
    while (item != accept_item && item != refusal_item);
    dispose_dialog(question);
    return item == accept_item;
}

} // namespace vask
