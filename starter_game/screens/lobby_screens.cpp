#include "starter_game/screens/lobby_screens.h"

#include "metaserver/lobby_texts.h"
#include "starter_game/art/art.h"
#include "starter_game/screens/dialogs.h"
#include "starter_game/screens/posters.h"
#include "starter_game/texts.h"

#include <algorithm>
#include <string>

namespace starter_game {

using namespace vask;

namespace {

// Texts.

std::string get_room_name(int32_t room)
{
    constexpr const char *firsts[] = {"Alder", "Heron", "Barley", "Otter", "Flint", "Willow", "Badger", "Reed", "Copper",
        "Thistle", "Raven", "Hazel", "Pike", "Amber", "Fox", "Rowan", "Salt", "Lark", "Birch", "Ember", "Moss", "Wren"};
    constexpr const char *seconds[] = {"Ford", "Hall", "Mill", "Green"};
    constexpr int32_t count = std::size(firsts);
    return firsts[room % count] + std::string(" ") + seconds[(room + room / count) % 4];
}

// Between them the rooms have their names.
constexpr numbered_text lobby_texts[] = {
    {lobby_text_connecting, "Calling the lobby..."},
    {lobby_text_bad_user_or_password, "The lobby knows no such name and password."},
    {lobby_text_wrong_version, "The lobby wants another version of the game."},
    {lobby_text_games_not_allowed, "The lobby allows no games just now. Try again later."},
    {lobby_text_unreachable, "The lobby does not answer. The setting lobby_server says where to look for it."},
    {lobby_text_no_room, "None of the lobby's rooms lets you in: they are full or closed."},
    {lobby_text_connection_lost, "The connection to the lobby is lost."},
    {lobby_text_already_logged_in, "Somebody is logged in under this name already."},
    {lobby_text_ok, "OK"},
    {lobby_text_mute, "Mute"},
    {lobby_text_unmute, "Unmute"},
    {lobby_text_default_host, "127.0.0.1"},
    {lobby_text_players, "Players"},
    {lobby_text_buddy, "Buddy"},
    {lobby_text_remove_buddy, "No Buddy"},
    {lobby_text_order, "Order"},
    {lobby_text_games, "Games"},
    {lobby_text_search_results, "Found"},
    {lobby_text_alliances_wish, "With or without alliances"},
    {lobby_text_alliances_wish + 1, "Without alliances"},
    {lobby_text_alliances_wish + 2, "With alliances"},
    {lobby_text_veterans_wish, "With or without veterans"},
    {lobby_text_veterans_wish + 1, "Without veterans"},
    {lobby_text_veterans_wish + 2, "With veterans"},
    {lobby_text_teams_wish, "With or without teams"},
    {lobby_text_teams_wish + 1, "Without teams"},
    {lobby_text_teams_wish + 2, "With teams"},
    {lobby_text_enemies_on_map_wish, "Enemies on the map or not"},
    {lobby_text_enemies_on_map_wish + 1, "Enemies not on the map"},
    {lobby_text_enemies_on_map_wish + 2, "Enemies on the map"},
    {lobby_text_games_played, "Games played: %d"},
    {lobby_text_legend, "A full bar is the best. The line marks the average."},
    {lobby_text_rank, "Rank %d of %d"},
    {lobby_text_points, "Points: %d"},
    {lobby_text_wins, "Wins: %d"},
    {lobby_text_damage_done, "Damage done: %d"},
    {lobby_text_damage_taken, "Damage taken: %d"},
    {lobby_text_login_name, "Login name: %s"},
    {lobby_text_player_name, "|b%s"},
    {lobby_text_order_name, "Order: %s"},
    {lobby_text_updating, "Updating the game..."},
    {lobby_text_asking_for_versions, "Asking what is new..."},
    {lobby_text_downloading, "The new version is coming"},
    {lobby_text_downloading_plugin, "Plug-in %d is coming"},
    {lobby_text_update_list_name, "fetched files.txt"},
    {lobby_text_update_installer_name, "new version"},
    {lobby_text_update_program_name, "updater"},
    {lobby_text_update_plugin_name, "Patch %d"},
    {lobby_text_update_plugin_folder, "plugins"},
    {lobby_text_other_data,
        "Its host has other game data than you. Compare your patches, and the tags of your own in the folder \"local\"."},
    {lobby_text_game_has_begun, "It has already begun."},
    {lobby_text_update_size, "(%d bytes in all)."},
    {lobby_text_account_is_locked, "This account is locked."},
    {lobby_text_service_is_shut_down, "This lobby has been shut down."},
    {lobby_text_listener_is_gone, "%s is not in this room. Your line was not sent. Send it again, and everybody reads it."},
    {lobby_text_listener_plays, "%s is in a game now. Your line was not sent. Send it again, and everybody reads it."},
    {lobby_text_listener_is_deselected,
        "%s is not selected any more. Your line was not sent. Send it again, and everybody reads it."},
    {lobby_text_game_is_unlisted,
        "The connection to the lobby is lost, and your game is gone from its lists: nobody new finds it there. To gather "
        "more players, leave and log in again."},
};

const text_list statistics = {"inas"_tag, "lobby statistics",
    {
        {0, "All Games"},
        {1, "Steal the Bacon"},
        {2, "Last Man on the Hill"},
        {3, "Flag Rally"},
        {4, "Capture the Flag"},
        {5, "Body Count"},
        {6, "Territories"},
        {7, "Captures"},
        {8, "King of the Hill"},
        {9, "Stampede"},
        {10, "Assassination"},
        {11, "Hunting"},
        {12, "Balls on Parade"},
        {13, "Scavenger Hunt"},
    }};

bool write_lobby_texts()
{
    std::vector<std::string> texts;
    const auto add = [&texts](int32_t number, const std::string &text) {
        texts.resize(std::max(texts.size(), static_cast<size_t>(number) + 1), " "); // empty lines would not count
        texts[static_cast<size_t>(number)] = text;
    };
    for (const auto &[number, text] : lobby_texts)
        add(number, text);
    for (int32_t room = 0; room < named_room_count; ++room)
        add(lobby_text_first_room + room, get_room_name(room));
    std::string lines;
    for (const std::string &text : texts)
        lines += text + '\n';
    return write_string_list("inms"_tag, "lobby", lines.c_str()) && write_text_list(statistics);
}

// Layouts.

constexpr int32_t sign_width = 200, sign_height = 34, game_row_width = 386, game_row_height = 46;
constexpr area games_field = {8, 52, 414, 286}, players_field = {420, 30, 632, 232}, chat_field = {8, 292, 632, 410},
               line_field = {8, 416, 546, 438};

constexpr int32_t info_width = 560, info_height = 420;
constexpr area kinds_field = {18, 208, 188, 374};
constexpr area get_gauge(int32_t line) { return {350, 256 + 25 * line, 542, 270 + 25 * line}; }

// clang-format off
const dialog dialogs[] = {
    {"medi"_tag, "lobby", {0, 0, screen_width, screen_height}, {
        {"plli", 3,        within(players_field)},                   // lobby_players_item
        {"gaml", 4,        within(games_field)},                     // lobby_games_item
        {"chat", 5,        within(chat_field)},                      // lobby_chat_item
        button(6,          {8, 449, wide},      "Leave"),            // lobby_leave_item
        button(17,         {256, 449, wide},    "Search Games..."),  // lobby_search_item
        button(7,          {384, 449, wide},    "Host a Game..."),   // lobby_host_item
        button(8,          {512, 449, wide},    "Join"),             // lobby_join_item
        {"edit", 9,        {12, 418, 496, 18}},                      // lobby_chat_line_item
        button(16,         {554, 416},          "Say"),              // lobby_send_item
        button(11,         {422, 240, 100, 20}, "About..."),         // lobby_info_item
        button(12,         {530, 240, 100, 20}, "Find..."),          // lobby_find_item
        button(10,         {422, 264, 100, 20}),                     // lobby_mute_item
        button(13,         {530, 264, 100, 20}),                     // lobby_buddy_item
        {"tabc", 14,       {420, 7, 212, 20}},                       // lobby_player_tabs_item
        {"tabc", 15,       {270, 29, 144, 20}},                      // lobby_game_tabs_item
        {"room", 2,        {6, 6, sign_width + 4, sign_height + 4}}, // lobby_room_item
        label(first_label, {216, 8, 198},       "Hold the sign to change rooms."),
    }},
    {"stat"_tag, "about a player", {40, 30, info_width, info_height}, {
        button(1,    {462, 386},      "OK"),              // accept_info_item
        button(2,    {372, 386},      "Cancel"),          // close_info_item
        {"bitm", 25, {18, 16, 28, 22}},                   // icon_item
        label(3,     {52, 19, 240}),                      // player_name_item
        label(4,     {300, 19, 242}),                     // login_name_item
        label(5,     {300, 37, 242}),                     // order_name_item
        label(6,     {14, 64, 70},    "Home"),
        {"edit", 7,  {90, 62, 452, 18}},                  // info_text_items
        label(8,     {14, 88, 70},    "Letters to"),
        {"edit", 9,  {90, 86, 452, 18}},                  // info_text_items
        label(10,    {14, 112, 70},   "Motto"),
        {"edit", 11, {90, 110, 452, 18}},                 // info_text_items
        label(12,    {14, 136, 70},   "Story"),
        {"edit", 13, {90, 134, 452, 60}},                 // info_text_items
        {"slst", 15, within(kinds_field)},                // game_types_item
        label(16,    {202, 208, 170}),                    // rank_item
        label(27,    {202, 228, 170}),                    // games_played_item
        check(14,    {380, 208, 160}, "The Whole Order"), // shows_order_item
        label(28,    {202, 358, 346}),                    // legend_item
        label(17,    {202, get_gauge(0).top - 1, 146}),   // points_item, then its gauge
        {"sacc", 18, within(get_gauge(0))},
        label(19,    {202, get_gauge(1).top - 1, 146}),   // wins_item, then its gauge
        {"sacc", 20, within(get_gauge(1))},
        label(21,    {202, get_gauge(2).top - 1, 146}),   // damage_done_item, then its gauge
        {"sacc", 22, within(get_gauge(2))},
        label(23,    {202, get_gauge(3).top - 1, 146}),   // damage_taken_item, then its gauge
        {"sacc", 24, within(get_gauge(3))},
    }},
    {"gase"_tag, "game search", {70, 60, 500, 350}, {
        button(16,             {402, 314},         "Search"),       // accept_search_item
        button(15,             {312, 314},         "Cancel"),       // cancel_search_item
        label(first_label,     {18, 16, 460},      "|bSearch All Rooms for Games"),
        label(first_label + 1, {18, 46, 100},      "Game's name"),
        {"edit", 2,            {122, 44, 240, 18}},                 // game_name_item
        check(3,               {16, 76},           "On This Map"),  // by_map_item
        {"lstm", 4,            {18, 98, 226, 140}},                 // maps_item
        check(5,               {254, 76},          "Of This Kind"), // by_type_item
        {"slst", 6,            {256, 98, 226, 140}},                // types_item
        label(first_label + 2, {18, 310, 280, 32}, "Give a name, a map or a kind. The games appear under Found."),
        button(7,              {18, 250, 30, 20}),                  // alliances_item
        label(8,               {54, 252, 190}),
        button(9,              {256, 250, 30, 20}),                 // veterans_item
        label(10,              {292, 252, 190}),
        button(11,             {18, 276, 30, 20}),                  // enemies_on_map_item
        label(12,              {54, 278, 190}),
        button(13,             {256, 276, 30, 20}),                 // teams_item
        label(14,              {292, 278, 190}),
    }},
    {"fipl"_tag, "player search", {130, 90, 380, 290}, {
        button(1,              {242, 254, wide}, "Go to His Room"), // go_item
        button(2,              {152, 254},       "Cancel"),         // stop_search_item
        label(first_label,     {18, 16, 340},    "|bFind a Player"),
        label(first_label + 1, {18, 46, 46},     "Name"),
        {"edit", 5,            {66, 44, 206, 18}},                  // wanted_name_item
        button(6,              {282, 42},        "Find"),           // look_item
        {"slst", 3,            {18, 76, 344, 166}},                 // results_item
    }},
    // As large as the progress dialog and the alert that follow in its place.
    {"woyl"_tag, "update", {140, 180, 360, 110}, {
        button(1,          {264, 76},         "Update"),  // yes_item
        button(2,          {174, 76},         "Not Now"), // refusal_item
        label(first_label, {20, 16, 320, 56},
            "The lobby has an update, and wants you to have it before you play there. "
            "If it holds a new version, the game will quit to install it."),
    }},
    {"meud"_tag, "web page", {120, 150, 400, 170}, {
        label(1,           {20, 16, 360, 80}),     // text_item
        button(3,          {304, 136},     "Yes"), // accept_item
        button(2,          {214, 136},     "No"),  // refusal_item
        label(first_label, {20, 106, 360}, "Shall the lobby's web page open when the game quits?"),
    }},
    {"room"_tag, "room choice", {180, 90, 280, 300}, {
        button(1,              {182, 264},    "OK"),     // accept_item
        button(2,              {92, 264},     "Cancel"), // cancel_item
        label(first_label,     {18, 16, 244}, "|bChoose a Room"),
        label(first_label + 1, {18, 38, 244}, "Each with its players and its games."),
        {"rlst", 3,            {18, 60, 244, 186}},      // rooms_item
    }},
};
// clang-format on

// Pictures.

canvas enlarge(const canvas &small_one, int32_t factor)
{
    canvas large(small_one.width * factor, small_one.height * factor);
    for (int32_t y = 0; y < large.height; ++y)
        for (int32_t x = 0; x < large.width; ++x)
            large.set(x, y, small_one.pixels[static_cast<size_t>(y / factor * small_one.width + x / factor)]);
    return large;
}

canvas centered(canvas it)
{
    it.put_origin_in_the_middle();
    return it;
}

canvas draw_plaque(int32_t size, const canvas &sign)
{
    canvas plaque(size, size);
    plaque.cover(plaque.whole(), leather, 3, 1);
    plaque.frame(plaque.whole(), gold, 11, 5);
    plaque.draw((size - sign.width) / 2, (size - sign.height) / 2, sign);
    return plaque;
}

// One for each kind of game.
// clang-format off
std::vector<canvas> draw_emblems()
{
    return {
        // scoring_body_count
        draw_sketch({"  nnnnnn  ", " nnnnnnnk ", " n##nn##k ", " n##nn##k ", " nnn##nkk ", "  nnnnnk  ", "  n#nn#k  ", "  nnnnkk  "}, linen),
        // scoring_steal_the_bacon
        draw_sketch({"   mmmm   ", " mmpnmmkk ", " mpnmmmkk ", "mmnmmmmkki", "mmmmmmkkii", " mmmmkkii ", " kkkkkiii ", "   iiii   "}, tiles),
        // scoring_last_man_on_the_hill
        draw_sketch({"    ppp   ", "    ppppp ", "    p     ", "    p     ", "   lkki   ", "  llkkii  ", " lllkkiig ", "llllkkiigg"}, leaves),
        // scoring_scavenger_hunt
        draw_sketch({"  nnnn    ", " n    l   ", " n p  l   ", " n    l   ", "  llllk   ", "      kk  ", "       kk ", "        kk"}, steel),
        // scoring_flag_rally
        draw_sketch({"      nnn ", "   mmmnnnn", "   mmmmk  ", "lllk  k   ", "llllk k   ", "k  k      ", "k         ", "k         "}, gold),
        // scoring_capture_the_flag
        draw_sketch({" pnnnn    ", " pnnnnmmm ", " pnnnnmmmk", " pnnnnmmmk", " p   mmmk ", " p        ", " p        ", "ppp       "}, tiles),
        // scoring_balls_on_parade
        draw_sketch({"    nm    ", "   npmk   ", "   nmkk   ", "    kk    ", " nm    nm ", "npmk  npmk", "nmkk  nmkk", " kk    kk "}, steel),
        // scoring_territories
        draw_sketch({"nnnn iiii ", "nnnn iiii ", "nnnn iiii ", "          ", "iiii nnnn ", "iiii nnnn ", "iiii nnnn "}, leaves),
        // scoring_captures
        draw_sketch({"  nnnnnn  ", " n      k ", "n  mmmm  k", "n mmppmm k", "n mmppmm k", "n  mmmm  k", " n      k ", "  kkkkkk  "}, tiles),
        // scoring_king_of_the_hill
        draw_sketch({"p   pp   p", "nn  nn  nn", "nnn nn nnk", "nnnnnnnnkk", "nmpmmmmpkk", "nmmmmmmkkk", "iiiiiiiiii"}, gold),
        // scoring_stampede
        draw_sketch({"  nnnnn   ", " npppnnngg", "nppnnnnggg", "nnnnnnnkgg", " nnnnnkk  ", "  g  g    ", "  g  g    "}, linen),
        // scoring_assassination
        draw_sketch({"        pn", "       pnk", "      pnk ", "  h  pnk  ", "   hpnk   ", "    hk    ", "  gg h    ", " gg   h   "}, steel),
        // scoring_hunting
        draw_sketch({"   mm     ", "   k mm   ", "   k   m  ", "p  k   m p", " pppppppppp", "p  k   m p", "   k   m  ", "   k mm   ", "   mm     "}, wood),
        // scoring_custom
        draw_sketch({"pn      np", " pn    np ", "  pn  np  ", "   pnnp   ", "    np    ", " h np n h ", "  hh  hh  ", " g  hh  g "}, steel),
    };
}
// clang-format on

canvas draw_highlight(int32_t width, int32_t height)
{
    canvas row(width, height);
    row.cover(row.whole(), leather, 2, 1);
    row.frame(row.whole(), gold, 14, 9);
    return centered(row);
}

bool write_game_art()
{
    collection_contents contents = make_interface_collection();
    canvas_view kinds;
    for (const canvas &emblem : draw_emblems())
        kinds.push_back(centered(draw_plaque(40, enlarge(emblem, 3))));
    add_canvas_sequence(contents, "kinds of games", {kinds});
    add_canvas_sequence(contents, "chosen row", {{draw_highlight(game_row_width, game_row_height)}});
    return write_collection("negi"_tag, "listed games", contents);
}

// A pennon in the room's own two colours, and its name.
canvas draw_room_sign(int32_t room)
{
    constexpr material cloths[] = {tiles, leaves, steel, gold, linen, fire};
    const material field = cloths[room % 6], stripe = cloths[(room + room / 6 % 5 + 1) % 6];
    canvas sign(sign_width - 4, sign_height - 2);
    for (int32_t y = 4; y < 29; ++y)
        for (int32_t x = 0; x < 19; ++x)
            if (const int32_t across = std::abs(x - 9); y < 22 + across * 7 / 9) {
                const bool is_striped[] = {(across < 3), y / 6 == 2, std::abs(y - 8 - across) < 3, (x > 9)};
                sign.set(x + 6, y, get_color(is_striped[room % 4] ? stripe : field, 11 - x / 5));
            }
    sign.fill({3, 2, 28, 4}, gold, 12);
    write(get_letters("dialogs"), get_room_name(room).c_str(), 34, 8, [&](int32_t x, int32_t y, double part) {
        if (part > 0.15)
            sign.set(x, y, get_color(gold, 4 + static_cast<int32_t>(part * 11)));
    });
    return centered(sign);
}

bool write_room_art()
{
    collection_contents contents = make_interface_collection();
    canvas_view signs;
    for (int32_t room = 0; room < named_room_count; ++room)
        signs.push_back(draw_room_sign(room));
    canvas arrow = draw_sketch({"    l    ", "   kkk   ", "  jjjjj  ", " iiiiiii ", "hhhhhhhhh"}, linen);
    arrow.origin_x = -4; // above the popup's own
    arrow.origin_y = 6;
    add_canvas_sequence(contents, "rooms", {signs});
    add_canvas_sequence(contents, "marks",
        {{draw_sketch(
              {"         ", "   nn    ", "  nnnk   ", "   nk    ", " mmmmkk  ", "mmmmmkki ", "mmmmmkki ", "mmmmkkii "}, linen),
            draw_sketch(
                {"p      p ", " p    p  ", "  p  p   ", "   pp    ", "   nn    ", " kn  nk  ", " hk  kh  ", "h      h "},
                steel),
            arrow,
            draw_sketch({"    p      ", "   ppn     ", "ppppnnnmm  ", " nnnnnmm   ", "  nnnmm    ", " nnm mmk   ",
                            " m     k   ", "           "},
                gold),
            draw_sketch({"pnnnnnnmk  ", "p nnnnm k  ", " pnnnnmk   ", "   nnm     ", "    m      ", "    m      ",
                            "  nnmmk    ", "           "},
                steel)}});
    add_canvas_sequence(contents, "chosen room", {{draw_highlight(sign_width, sign_height)}});
    return write_collection("inrg"_tag, "rooms", contents);
}

bool write_background(tag code, const char *name, const canvas_view &pieces)
{
    collection_contents contents = make_interface_collection();
    add_canvas_sequence(contents, "background", {pieces});
    return write_collection(code, name, contents);
}

canvas draw_info_board()
{
    canvas board = make_board(info_width, info_height, 4);
    for (const area &it : {kinds_field, get_gauge(0), get_gauge(1), get_gauge(2), get_gauge(3)}) {
        board.cover(it, wood, 0, 1);
        board.frame({it.left - 1, it.top - 1, it.right + 1, it.bottom + 1}, gold, 4, 9);
    }
    return board;
}

bool write_lobby_picture(const panoramas &valley)
{
    poster shown = poster{valley.pixels[evening_before]}.tinted({0.74, 0.72, 0.8});
    for (const area &it : {games_field, players_field, chat_field, line_field})
        shown.add_field(it);
    collection_contents contents = make_interface_collection();
    poster_wall(contents, {&shown}).add("background", {&shown});
    return write_collection("megr"_tag, "lobby", contents);
}

} // namespace

bool write_lobby_screens(const panoramas &valley)
{
    return write_lobby_texts() && write_dialogs(dialogs) && write_game_art() && write_room_art() &&
        write_lobby_picture(valley) && write_background("inst"_tag, "about a player", {draw_info_board()}) &&
        write_background("ings"_tag, "game search", make_box(4)) && write_background("infp"_tag, "player search", make_box(4));
}

} // namespace starter_game
