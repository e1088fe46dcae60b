#include "starter_game/screens/network_screens.h"

#include "networking/network_messages.h"
#include "networking/transport/transport.h"
#include "starter_game/art/art.h"
#include "starter_game/screens/dialogs.h"
#include "starter_game/screens/interface_art.h"
#include "starter_game/screens/posters.h"
#include "starter_game/texts.h"

#include <algorithm>

namespace starter_game {

using namespace vask;

namespace {

// Texts.

const text_list lists[] = {
    {"inmn"_tag, "network messages",
        {
            {network_message_join_team, "Join Team"},
            {network_message_disband_team, "Disband Team"},
            {network_message_leave_team, "Leave Team"},
            {network_message_cannot_join, "You could not join the game. %s"},
            {network_message_waiting_for, "Waiting for %s... Cancel goes on without."},
            {network_message_ending, "Waiting for the others to finish..."},
            {network_message_starting, "Waiting for the others to take the field..."},
            {network_message_player_left, "%s has left the game."},
            {network_message_film_name, "Game %s"},
            {network_message_no_protocol, "This machine has no way to reach others."},
            {network_message_player_limit,
                "Gather a game, or join one on your own network or at an address that you know. Up to %d can play."},
            {network_message_unknown_protocol, "Choose a protocol."},
            {network_message_cannot_log_in, "Log In"},
            {network_message_log_in, "Log In"},
            {network_message_ok, "OK"},
            {network_message_close_game, "Close Game"},
            {network_message_open_game, "Open Game"},
            {network_message_about_lobby,
                "For those with an account on a lobby server. None comes with the game: the setting lobby_server names one. "
                "Without it, choose Direct."},
            {network_message_about_service, "Play through the online service."},
            {network_message_cannot_host, "The game could not be opened. %s"},
            {network_message_connection_lost, "The connection to the host is lost."},
            {21, "There is not enough memory."},
            {network_message_no_chat, "You are no longer connected to the others: nobody hears you here."},
            {network_message_no_new_game, "To play with them again, leave and gather or join a new game."},
            {network_message_game_name, "A Friendly Battle"},
            {network_message_team_name, "%s's Company"},
            {network_message_cannot_gather, "The game could not be gathered. %s"},
            {network_message_bad_configuration, "That is no port: it is a number from 1 to 65535."},
            {28, ""},
            {29, ""},
            {network_message_other_version, "The host has another version of the game."},
            {31, ""},
            {network_message_lock_team, "Lock Team"},
            {network_message_unlock_team, "Unlock Team"},
            {network_message_captain, "You are the captain of your team."},
            {network_message_when_ready, "Not Ready"},
            {network_message_when_not_ready, "Ready"},
            {network_message_film_not_saved, "The film could not be saved."},
            {network_message_battle_won, "The battle is won."},
            {network_message_battle_lost, "The battle is lost."},
            {network_message_no_address, "Type the address of the host first."},
            {network_message_next_game, "The host gathers the next game. New Game takes you there."},
            {network_message_campaign_won, "That was the last battle of the campaign."},
            {network_message_listener_is_gone, "%s is gone. Your line was not sent. Send it again, and everybody reads it."},
            {network_message_newcomer_ends_series,
                "%s has joined. If he stays, the next battle begins without the veterans and the points of those before it."},
            {network_message_series_goes_on,
                "%s has left. The veterans and the points of the battles before are kept after all."},
        }},
    {"inns"_tag, "transport messages",
        {
            {transport_text_joining, "Asking the host to let you in..."},
            {transport_text_cancelled, "You have given up joining."},
            {transport_text_no_answer, "The host does not answer."},
            {transport_text_cannot_connect,
                "No game lets you in there. There is none, it is full, closed or under way, or a firewall shuts the "
                "host's port, usually 3453. (Error %d)"},
            {transport_text_cannot_listen, "Its port can't be opened; another game may be using it. (Error %d)"},
            {transport_text_no_memory_for_queues, "There is not enough memory for the players."},
            {transport_text_no_memory_for_server, "There is not enough memory to host."},
            {transport_text_cannot_leave, "The connection could not be closed."},
            {transport_text_cannot_close, "The game could not be closed."},
            {transport_text_password_needed, "This game needs a password."},
            {transport_text_wrong_password, "That is not the game's password."},
            {transport_text_unknown_address, "No machine of that name can be found."},
        }},
    {"inni"_tag, "join button",
        {
            {0, "Gather"},
            {1, "Join"},
        }},
    {"innu"_tag, "no network",
        {
            {0, "This machine has no network, so you can only play alone."},
        }},
    {"ingo"_tag, "game descriptions",
        {
            {0, "%d ms"},
            {1, "%.1f s"},
            {2, "%s"},
            {3, "%s"},
            {4, " on "},
            {5, ""},
            {6, "under way"},
            {7, "%d minute"},
            {8, "%d minutes"},
            {9, "teams"},
            {10, ""},
            {11, ", "},
            {12, "Password, "},
            {13, "%d of %d players"},
            {14, "%d players"},
            {15, "%d player"},
            {16, "%d min left"},
            {17, "last minute"},
            {18, ""},
            {19, "Units can be traded"},
            {20, "Veterans serve again"},
            {21, "Players can form teams"},
            {22, "No alliances"},
            {23, "The host only watches"},
            {24, "Enemies are not on the overhead map"},
            {25, "Players can form up to %d teams"},
            {26, "Time limit: %d min"},
            {27, "Planning time: %d min"},
            {28, "Planning time: %d s"},
            {29, "Difficulty: %s"},
            {30, "The map has room for %d teams."},
            {31, "A ranked battle takes at least %d who fight."},
            {32, "Ranked"},
            {33, "Open"},
        }},
};

// Layouts. What lies on the picture of the valley needs a dark field under it.

constexpr bounds whole_screen = {0, 0, screen_width, screen_height};
constexpr area left_half = {24, 64, 312, 420}, right_half = {328, 64, 616, 420};
constexpr int32_t bottom_row = 440, way_width = 124, way_height = 62;

// Before and after a game.
constexpr area game_field = {8, 8, 414, 278}, players_field = {420, 8, 632, 278}, chat_field = {8, 284, 632, 408},
               line_field = {8, 414, 520, 436};
constexpr int32_t gathering_row = 448;

constexpr area maps_field = {413, 38, 624, 140}, kinds_field = {413, 174, 624, 332}, difficulties_field = {413, 358, 624, 438};

// clang-format off
dialog make_gathering(tag code, const char *name, const char *start, std::vector<item> items)
{
    items.insert(items.end(), {
        button(4,   {8, gathering_row, wide},   "Leave"), // gathering_leave_item
        button(5,   {512, gathering_row, wide}, start),   // gathering_start_item
        {"plli", 6, within(players_field)},               // gathering_players_item
        {"chat", 8, within(chat_field)},                  // gathering_chat_item
        {"edit", 9, {12, 416, 496, 18}},                  // gathering_chat_line_item
        button(10,  {552, 414},                 "Say"),   // gathering_send_item
    });
    return {code, name, whole_screen, std::move(items)};
}

const dialog dialogs[] = {
    {"psen"_tag, "network set-up", whole_screen, {
        button(1,              {496, bottom_row, wide}, "OK"),                    // accept_item
        button(2,              {406, bottom_row},       "Cancel"),                // cancel_item
        label(first_label,     {38, 76, 260},           "|bHow the Others See You"),
        label(23,              {30, 106, 46},           "Name"),                  // name_label
        {"edit", 3,            {80, 104, 218, 18}},                               // name_item
        label(24,              {30, 134, 46},           "Team"),                  // team_name_label
        {"edit", 4,            {80, 132, 218, 18}},                               // team_name_item
        label(25,              {30, 166, 46},           "Arms"),                  // icon_label
        {"ipop", 5,            {80, 160, 44, 25}},                                // icon_item
        label(first_label + 1, {132, 166, 170},         "Hold the button to choose."),
        label(20,              {40, 222, 119},          "First Color"),           // primary_color_label
        {"colr", 6,            {40, 244, 119, 119}},                              // primary_color_item
        label(21,              {177, 222, 119},         "Second Color"),          // secondary_color_label
        {"colr", 7,            {177, 244, 119, 119}},                             // secondary_color_item
        label(first_label + 2, {38, 378, 260, 32},      "Your army wears these colors."),
        label(first_label + 3, {342, 76, 260},          "|bWhere You Meet Them"),
        button(9,              {343, 104, way_width, way_height}),                // module_item
        button(8,              {477, 104, way_width, way_height}),                // lobby_item
        button(10,             {343, 340, way_width, way_height}),                // service_item
        label(15,              {342, 180, 260, 64}),                              // about_item
        label(17,              {342, 256, 260},         "Protocol"),              // modules_label
        {"slst", 12,           {343, 276, 258, 56}},                              // modules_item
        label(18,              {334, 258, 84},          "Login Name"),            // login_label
        {"edit", 13,           {422, 256, 180, 18}},                              // login_item
        label(19,              {334, 286, 84},          "Password"),              // password_label
        {"pass", 14,           {422, 284, 180, 18}},                              // password_item
        check(11,              {418, 314, 190},         "Remember the Password"), // remember_item
        check(16,              {418, 336, 190},         "Send My New Looks"),     // appearance_changed_item
    }},
    {"Inet"_tag, "join or gather", whole_screen, {
        button(1,          {496, bottom_row, wide}, "Join"),                              // accept_item
        button(2,          {406, bottom_row},       "Cancel"),                            // cancel_item
        {"radi", 17,       {36, 76, 260, 16},       "|bJoin a Game"},                     // join_mode_item
        label(9,           {38, 106, 260},          "Games on your network"),             // games_label
        {"slst", 4,        {39, 126, 258, 220}},                                          // games_item
        check(16,          {36, 358, 260},          "At this address (or address:port)"), // by_address_item
        {"edit", 8,        {39, 384, 258, 18}},                                           // address_item
        {"radi", 18,       {340, 76, 260, 16},      "|bGather a Game"},                   // gather_mode_item
        label(first_label, {342, 106, 260, 48},
            "You are the host: you choose the map and the rules, and the others join you."),
        label(5,           {342, 168, 76},          "Name"),                              // name_label
        {"edit", 3,        {422, 166, 180, 18}},                                          // name_item
        label(6,           {342, 196, 76},          "Password"),                          // password_label
        {"edit", 7,        {422, 194, 180, 18}},                                          // password_item
        label(12,          {342, 224, 76},          "Port"),                              // port_label
        {"edit", 11,       {422, 222, 60, 18}},                                           // port_item
        label(13,          {342, 256, 260, 80},                                           // port_note
            "The others must be able to reach this port, by TCP and UDP. "
            "A game on another port than 3453 is joined by its address."),
    }},
    make_gathering("ne#1"_tag, "before a network game", "Start", {
        {"game", 2, {22, 18, 377, 190}},                    // game_item
        button(11,  {32, 219, 100, 20}),                    // team_item
        button(15,  {161, 219, 100, 20}),                   // lock_item
        button(14,  {289, 219, 100, 20}, "Send from Team"), // release_item
        button(3,   {22, 247, wide},     "Settings..."),    // settings_item
        button(13,  {151, 247, wide}),                      // admission_item
        button(12,  {279, 247, wide},    "Send from Game"), // kick_item
        button(16,  {402, gathering_row + 1, 100, 20}),     // ready_item
    }),
    make_gathering("endi"_tag, "after a network game", "New Game", {
        button(3,    {382, gathering_row, wide}, "Save Film"), // save_film_item
        {"ched", 11, {8, 8, 406, 20}},                         // header_item
        {"cstt", 12, {8, 28, 406, 220}},                       // table_item
        {"cgrf", 13, {12, 30, 398, 218}},                      // graph_item
        button(14,   {16, 253, small, 20},       "Game"),      // first_button, then the other views
        button(15,   {82, 253, small, 20},       "Series"),
        button(16,   {148, 253, small, 20},      "Score"),
        button(17,   {214, 253, small, 20},      "Kills"),
        button(18,   {280, 253, small, 20},      "Damage"),
        button(20,   {346, 253, small, 20},      "Victims"),
    }),
    {"nepd"_tag, "game settings", whole_screen, {
        button(1,              {504, 446, wide}, "OK"),                   // accept_item
        button(2,              {414, 446},       "Cancel"),               // cancel_item
        button(34,             {18, 446, wide},  "Plug-ins..."),          // plugins_item
        {"game", 3,            {18, 18, 377, 190}},                       // game_item
        label(4,               {14, 222, 42},    "Name"),                 // name_label
        {"edit", 5,            {60, 220, 160, 18}},                       // name_item
        label(6,               {222, 222, 66},   "Password"),             // password_label
        {"edit", 7,            {292, 220, 103, 18}},                      // password_item
        label(29,              {18, 256, 110},   "Players at most"),      // player_limit_label
        {"numb", 30,           {136, 254, 70, 20}},                       // player_limit_item
        label(9,               {18, 282, 110},   "Time Limit"),           // time_limit_label
        {"numb", 11,           {136, 280, 70, 20}},                       // time_limit_item
        check(27,              {14, 308, 120},   "Planning Time"),        // has_planning_item
        {"numb", 28,           {136, 306, 70, 20}},                       // planning_time_item
        check(20,              {34, 332},        "Unit Trading"),         // trading_item
        check(8,               {14, 360},        "Teams"),                // teams_item
        check(24,              {34, 386, 96},    "At most"),              // has_team_limit_item
        {"numb", 25,           {136, 384, 70, 20}},                       // team_limit_item
        label(10,              {210, 386, 50},   "teams"),                // team_limit_label
        check(22,              {226, 256},       "Against the Computer"), // cooperative_item
        check(21,              {226, 282},       "Veterans"),             // veterans_item
        check(31,              {226, 308},       "Alliances"),            // alliances_item
        check(32,              {226, 334},       "Enemies on the Map"),   // enemies_on_map_item
        check(33,              {226, 360},       "Host Only Watches"),    // host_watches_item
        label(first_label,     {412, 18, 200},   "|bMap"),
        {"lstm", 14,           within(maps_field)},                       // maps_item
        label(15,              {412, 155, 200},  "|bKind of Game"),       // kinds_label
        {"slst", 16,           within(kinds_field)},                      // kinds_item
        label(first_label + 1, {412, 339, 200},  "|bDifficulty"),
        {"slst", 18,           within(difficulties_field)},               // difficulties_item
    }},
    {"chpl"_tag, "plug-ins", {70, 50, 500, 380}, {
        button(1,              {404, 344},     "OK"),     // accept_item
        button(2,              {314, 344},     "Cancel"), // cancel_item
        label(first_label,     {16, 16, 200},  "Plug-ins on This Machine"),
        {"lstp", 4,            {16, 36, 210, 140}},       // inactive_item
        label(first_label + 1, {274, 16, 200}, "In This Game"),
        {"lstp", 5,            {274, 36, 210, 140}},      // active_item
        button(8,              {235, 76, 30}),            // activate_item
        button(9,              {235, 108, 30}),           // deactivate_item
        {"bitm", 7,            {16, 186, 468, 150}},      // preview_item
        label(first_label + 2, {16, 348, 290}, "Every player needs the game's plug-ins."),
    }},
    {"jogf"_tag, "refusal", {70, 130, 500, 210}, {
        button(1,          {404, 174},         "OK"), // accept_item
        label(first_label, {20, 18, 460},      "|bYou can't join this game."),
        label(2,           {20, 46, 460, 80}),        // first_line_item
        label(3,           {20, 66, 460}),
        label(4,           {20, 86, 460}),
        label(5,           {20, 106, 460}),
        label(6,           {20, 126, 460}),           // last_line_item
        label(7,           {20, 152, 370, 48},        // plugins_note_item
            "You lack these plug-ins, or have other versions. Put their files into the folder \"plugins\" of your "
            "game folder, and start the game anew."),
    }},
    {"gapd"_tag, "game password", {160, 170, 320, 120}, {
        button(1,              {224, 84},     "OK"),     // accept_item
        button(2,              {134, 84},     "Cancel"), // cancel_item
        label(first_label,     {20, 16, 280}, "This game needs a password."),
        label(first_label + 1, {20, 49, 100}, "Password"),
        {"pass", 4,            {130, 48, 170, 18}},      // password_item
    }},
};
// clang-format on

// Pictures.

// Two towers and what leads from one to the other: a road, or a long way round the world.
canvas draw_way(const char *caption, int32_t arcs, bool is_on, bool is_pressed)
{
    canvas plate = make_button(way_width, way_height)[is_on || is_pressed];
    if (is_on) {
        plate.frame({1, 1, way_width - 1, way_height - 1}, gold, 15, 12);
        plate.frame({2, 2, way_width - 2, way_height - 2}, gold, 11, 8);
    }
    const canvas tower = draw_sketch({"ll ll ll", "lllllkkj", "llllkkjj", " llkkjj ", " ll##jj ", " ll##jj ", " llkkjj ",
                                         " llkkjj ", " llkkjj ", " ll##jj ", " l####j ", "ll####jj", "ll####jj"},
        linen);
    for (int32_t arc = 0; arc < arcs; ++arc)
        for (int32_t x = -26; x <= 26; ++x)
            if ((x + 27) % 4)
                plate.set(way_width / 2 + x, 29 - arc * (26 * 26 - x * x) / 80, get_color(gold, is_on ? 15 : 10));
    plate.draw(way_width / 2 - 36, 19, tower);
    plate.draw(way_width / 2 + 29, 19, tower);
    const font_source letters = get_letters("dialogs");
    const int32_t left = (way_width - write(letters, caption, 0, 0, [](int32_t, int32_t, double) {})) / 2;
    write(letters, caption, left, 39, [&](int32_t x, int32_t y, double part) {
        if (part > 0.2)
            plate.set(x, y, get_color(gold, (is_on ? 7 : 5) + static_cast<int32_t>(part * 8)));
    });
    return plate;
}

poster draw_screen(const poster &valley, const char *title, std::initializer_list<area> fields)
{
    poster shown = valley.tinted({0.74, 0.72, 0.8});
    for (const area &it : fields)
        shown.add_field(it);
    shown.write_title(title, 26, 22);
    return shown;
}

bool write_screen(tag code, const char *name, const poster &shown, void (*add_more)(collection_contents &) = nullptr)
{
    collection_contents contents = make_interface_collection();
    poster_wall(contents, {&shown}).add("background", {&shown});
    if (add_more)
        add_more(contents);
    return write_collection(code, name, contents);
}

void add_ways(collection_contents &contents)
{
    for (const auto &[caption, arcs] : {std::pair{"Online Lobby", 3}, {"Direct", 1}, {"Online Service", 2}})
        add_canvas_sequence(contents, caption,
            {{draw_way(caption, arcs, false, false), draw_way(caption, arcs, false, true)},
                {draw_way(caption, arcs, true, false), draw_way(caption, arcs, true, true)}});
}

bool write_settings_board()
{
    canvas board = make_board(screen_width, screen_height, 4);
    for (const area &it : {maps_field, kinds_field, difficulties_field, area{18, 18, 395, 208}}) {
        board.cover(it, wood, 0, 1);
        board.frame({it.left - 1, it.top - 1, it.right + 1, it.bottom + 1}, gold, 4, 9);
    }
    collection_contents contents = make_interface_collection();
    add_canvas_sequence(contents, "background", {{board}});
    return write_collection("ingo"_tag, "game settings", contents);
}

// For a map without a picture of its own, and over the lobby.
bool write_small_pictures(const poster &evening, const poster &night)
{
    const poster unknown_map = night.cut(130, 90, 377, 190);
    collection_contents map = make_interface_collection();
    add_unused_sequences(map, 1);
    poster_wall(map, {&unknown_map}).add("map", {&unknown_map});

    poster greeting = evening.cut(86, 130, 468, 60);
    greeting.write_title("The field is wide enough for all.", 20, 18);
    collection_contents banners = make_interface_collection();
    poster_wall(banners, {&greeting}).add("greeting", {&greeting});
    return write_collection("insr"_tag, "unknown map", map) && write_collection("inmb"_tag, "banners", banners);
}

} // namespace

bool write_network_screens(const panoramas &valley)
{
    const poster evening = {valley.pixels[evening_before]}, night = {valley.pixels[night_of_defeat]};
    return std::ranges::all_of(lists, write_text_list) && write_dialogs(dialogs) && write_settings_board() &&
        write_small_pictures(evening, night) &&
        write_screen("inmg"_tag, "network set-up", draw_screen(evening, "Network Game", {left_half, right_half}), add_ways) &&
        write_screen("intc"_tag, "join or gather", draw_screen(evening, "Join or Gather", {left_half, right_half})) &&
        write_screen(
            "innd"_tag, "gathered players", draw_screen(evening, "", {game_field, players_field, chat_field, line_field}));
}

} // namespace starter_game
