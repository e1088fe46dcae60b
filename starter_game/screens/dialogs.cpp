#include "starter_game/screens/dialogs.h"

#include "starter_game/art/art.h"

#include <algorithm>
#include <cstring>
#include <string>

namespace starter_game {

using namespace vask;

namespace {

// clang-format off

// In a battle.

dialog make_status_bar(tag code, const char *name, int32_t width)
{
    const int32_t buttons = width - 124, texts = 72, texts_width = buttons - texts - 12;
    return {code, name, {0, 0, width, 64}, {
        button(1,   {buttons + 80, 6, 34}),        // quit_item
        {"STAT", 2, {texts, 7, texts_width, 20}},  // statistics_item
        label(3,    {texts, 27, texts_width, 32}), // names_item
        button(4,   {5, 3, 60, 56}),               // portrait_item
        button(5,   {buttons, 6, 34}),             // map_item
        button(6,   {buttons + 40, 32, 34}),       // clear_drawing_item
        button(7,   {buttons, 32, 34}),            // draw_item
        label(8,    {8, 7, texts_width, 20}),      // game_type_item
        label(9,    {8, 27, texts_width, 32}),     // description_item
        button(10,  {buttons + 40, 6, 34}),        // information_item
    }};
}

// The orders that have a wide button, then the formations, as control_panel.cpp lists them for each width. A null
// leaves out the second of the two that scatter, and an empty text a button that stays hidden.
dialog make_control_panel(tag code, const char *name, int32_t width, int32_t top, int32_t button_width,
    const std::vector<const char *> &orders, int32_t formations)
{
    dialog panel = {code, name, {0, top, width, 32}, {}};
    int32_t number = 1, left = 3;
    for (const char *order : orders) {
        if (order)
            panel.items.push_back(button(number, {left, 6, button_width, 24}, order));
        if (order && *order)
            left += button_width + 2;
        ++number;
    }
    for (int32_t i = 0; i < formations; ++i, left += 35)
        panel.items.push_back(button(number++, {left, 6, 34, 24}));
    return panel;
}

const dialog battle_dialogs[] = {
    make_status_bar("isb6"_tag, "status bar 640", 640),
    make_status_bar("isb8"_tag, "status bar 800", 800),
    make_status_bar("isb1"_tag, "status bar 1024", 1024),
    make_control_panel(
        "icb6"_tag, "control panel 640", 640, 448, small, {"Team", "Stop", "Guard", "Scatter", nullptr, "Special"}, 7),
    make_control_panel("icb8"_tag, "control panel 800", 800, 568, small,
        {"Team", "Stop", "Guard", "Scatter", nullptr, "Special", "Ally"}, 10),
    make_control_panel("icb1"_tag, "control panel 1024", 1024, 736, 76,
        {"Team", "", "", "", "Stop", "Guard", "Scatter", nullptr, "Special", "Ally"}, 10),
    {"gati"_tag, "tips", {120, 90, 400, 300}, {
        button(1,   {304, 266},     "Close"),                      // close_item
        check(2,    {16, 270, 230}, "Do not show this by itself"), // never_again_item
        label(3,    {20, 184, 360, 70}),                           // text_item
        {"slst", 4, {16, 14, 368, 128}},                           // objectives_item
        button(5,   {210, 152},     "Next"),                       // next_item
        {"tabc", 6, {16, 152, 144, 20}},                           // tabs_item
        label(7,    {310, 156, 70}),                               // counter_item
    }},
    {"qudi"_tag, "quit", {170, 110, 300, 250}, {
        button(1,   {164, 212, wide},   "Quit"),              // quit_item
        button(2,   {16, 212, wide},    "Resume"),            // resume_item
        button(3,   {60, 130, 180, 14}, "Restore Last Save"), // restore_item
        button(4,   {60, 100, 180, 14}, "Restart Battle"),    // restart_item
        button(5,   {60, 70, 180, 14},  "Save Game"),         // save_item
        label(6,    {24, 150, 252, 40},                       // server_note_item
            "You are the host: if you leave, the battle ends for everybody."),
        button(7,   {60, 160, 180, 14}, "Load Game"),         // load_item
        label(8,    {24, 150, 252, 40},                       // client_note_item
            "You can't come back. The others play on while two sides are left."),
        {"bitm", 9, {20, 12, 260, 40}},                       // picture_item
        label(10,   {24, 188, 252, 14},                       // veterans_note_item
            "Quit sends your unsaved veterans home."),
    }},
};

// The main menu, and what leads from it into a battle.

dialog make_main_menu()
{
    const auto entry = [](int32_t number, const char *text) {
        return button(number, {420, 104 + 34 * number, 170, 28}, text);
    };
    return {"imm6"_tag, "main menu", {0, 0, 640, 480}, {
        label(1, {0, 0, 10, 10}), // unused_item
        entry(2, "New Game"),
        entry(3, "Network Game"),
        entry(4, "Load Game"),
        entry(5, "Films"),
        entry(6, "Tutorial"),
        entry(7, "Prologue"),
        entry(8, "Preferences"),
        entry(9, "Quit"),
    }};
}

constexpr bounds file_dialog = {80, 60, 480, 340};

const dialog menu_dialogs[] = {
    make_main_menu(),
    {"flen"_tag, "network warning", {130, 160, 380, 140}, {
        button(1, {282, 104},      "OK"),               // warning_accept_item
        button(2, {20, 104, wide}, "Don't Tell Again"), // warning_never_again_item
        label(3,  {20, 18, 340, 76}),                   // warning_text_item
    }},
    {"nega"_tag, "new game", file_dialog, {
        button(1,          {384, 304},    "Play"),   // choice_accept_item
        button(2,          {294, 304},    "Cancel"), // choice_cancel_item
        {"lstm", 3,        {16, 40, 448, 242}},      // choice_maps_item
        label(first_label, {16, 16, 300}, "Choose a Battle"),
    }},
    {"prdb"_tag, "progress", {140, 180, 360, 110}, {
        label(1,    {20, 16, 320, 18}),   // text_item
        button(2,   {264, 76}, "Cancel"), // cancel_item
        {"prog", 3, {20, 42, 320, 14}},   // bar_item
        label(4,    {20, 80, 230}),       // note_item
    }},
    {"prdn"_tag, "waiting", {140, 180, 360, 110}, {
        label(1,  {20, 16, 320, 56}),   // text_item
        button(2, {264, 76}, "Cancel"), // cancel_item
        label(4,  {20, 80, 230}),       // note_item
    }},
    {"prdi"_tag, "narration", {0, 0, 640, 480}, {
        {"bitm", 1, {0, 0, 640, 480}},    // cover_item
        {"bitm", 6, {0, 0, 640, 480}},    // opening_item
        label(2,    {0, 0, 10, 10}),      // unused_item
        {"prol", 3, {60, 90, 320, 340}},  // text_item
        label(4,    {60, 40, 520, 30}),   // title_item
        {"bitm", 5, {420, 90, 180, 240}}, // narrator_item
    }},
};

// Saved games and films.

dialog make_question(tag code, const char *name)
{
    return {code, name, {150, 170, 340, 120}, {
        button(1, {242, 84}, "Yes"),  // accept_item
        button(2, {150, 84}, "No"),   // cancel_item
        label(3,  {20, 18, 300, 56}), // question_item
    }};
}

const dialog file_dialogs[] = {
    {"gspo"_tag, "load game", file_dialog, {
        button(1,          {384, 304},    "Load"),   // accept_item
        button(2,          {294, 304},    "Cancel"), // cancel_item
        {"lstg", 4,        {16, 40, 240, 242}},      // load_list_item
        {"snap", 5,        {268, 40, 196, 150}},     // load_picture_item
        button(6,          {16, 304},     "Delete"), // load_delete_item
        label(first_label, {16, 16, 300}, "Saved Games"),
    }},
    {"sagd"_tag, "save game", file_dialog, {
        button(1,          {384, 304},    "Save"),   // accept_item
        button(2,          {294, 304},    "Cancel"), // cancel_item
        {"edit", 3,        {16, 270, 240, 18}},      // save_name_item
        {"lstg", 4,        {16, 40, 240, 214}},      // save_list_item
        {"snap", 6,        {268, 40, 196, 150}},     // save_picture_item
        label(first_label, {16, 16, 300}, "Save This Battle As"),
    }},
    {"serd"_tag, "films", file_dialog, {
        button(1,          {384, 304},       "Play"),           // accept_item
        button(2,          {294, 304},       "Cancel"),         // cancel_item
        {"lstg", 3,        {16, 40, 224, 200}},                 // film_list_item
        label(5,           {252, 40, 212, 30}),                 // film_name_item
        {"plli", 6,        {252, 76, 212, 160}},                // film_players_item
        button(7,          {16, 250, wide},  "Save Last Film"), // film_keep_last_item
        button(8,          {16, 304},        "Delete"),         // film_delete_item
        button(9,          {144, 250, wide}, "Play Last Film"), // film_play_last_item
        button(13,         {106, 304},       "Rename"),         // film_rename_item
        label(first_label, {16, 16, 300},    "Films"),
    }},
    {"stpt"_tag, "name a file", file_dialog, {
        button(1,   {384, 304}, "OK"),     // accept_item
        button(2,   {294, 304}, "Cancel"), // cancel_item
        {"edit", 3, {16, 270, 448, 18}},   // name_item
        {"lstg", 4, {16, 40, 448, 214}},   // tags_item
        label(5,    {16, 16, 440}),        // title_item
    }},
    make_question("suyw"_tag, "replace"),
    make_question("su01"_tag, "delete"),
};

const dialog preferences_dialogs[] = {
    {"pref"_tag, "preferences", {60, 40, 520, 400}, {
        button(1,              {420, 366},       "OK"),              // accept_item
        button(2,              {330, 366},       "Cancel"),          // cancel_item
        {"slid", 4,            {100, 46, 150, 16}},                  // volume_item
        label(11,              {20, 66, 75},     "Brightness"),      // gamma_label_item
        {"slid", 12,           {100, 66, 150, 16}},                  // gamma_item
        check(5,               {16, 86},         "3D Sound"),        // first_sound_flag_item
        check(6,               {16, 106},        "Ambient Sounds"),  // first_sound_flag_item + 1
        check(16,              {16, 126},        "Subtitles"),       // preference_sound_option
        check(7,               {266, 46},        "High Resolution"), // high_resolution_item
        check(8,               {266, 66},        "View Detail"),     // view_detail_item
        check(21,              {266, 86},        "Fog"),             // fog_item
        check(22,              {266, 106},       "Status Bar"),      // preference_show_status_bar
        check(23,              {266, 126},       "Control Panel"),   // preference_show_control_panel
        {"slst", 10,           {20, 174, 230, 60}},                  // device_item
        {"slst", 19,           {270, 174, 230, 60}},                 // mode_item
        {"slst", 14,           {20, 266, 230, 74}},                  // difficulty_item
        label(18,              {270, 268, 230, 48}),                 // difficulty_text_item
        button(15,             {380, 320, wide}, "Hide Gore..."),    // gore_lock_item
        button(17,             {20, 366, wide},  "Keys..."),         // keyboard_pane_item
        label(first_label,     {20, 16, 200},    "Preferences"),
        label(first_label + 1, {20, 46, 75},     "Volume"),
        label(first_label + 2, {20, 156, 200},   "Display"),
        label(first_label + 3, {270, 156, 200},  "Screen Size"),
        label(first_label + 4, {20, 248, 200},   "Difficulty"),
    }},
    {"kepd"_tag, "keys", {20, 20, 600, 440}, {
        button(1,          {504, 406},       "OK"),                          // accept_item
        button(2,          {414, 406},       "Cancel"),                      // cancel_item
        label(3,           {20, 384, 560}),                                  // conflict_item
        {"slst", 5,        {20, 30, 150, 74}},                               // sets_item
        button(6,          {280, 406, wide}, "Defaults"),                    // defaults_item
        check(7,           {190, 16, 190},   "Turn in the Top Corners"),     // turn_in_corners_item
        check(8,           {190, 36, 200},   "Orbit in the Bottom Corners"), // orbit_in_corners_item
        check(9,           {190, 56, 230},   "Reverse Corners and Edges"),   // invert_item
        check(10,          {400, 16},        "Scroll at the Edges"),         // edge_scrolling_item
        check(13,          {400, 36},        "Right Button Deselects"),      // right_button_deselects_item
        label(11,          {20, 112, 270}),                                  // first_row_item
        label(12,          {310, 112, 270}),                                 // second_column_item
        label(first_label, {20, 12, 150},    "Keys"),
    }},
    {"nobp"_tag, "lock", {160, 160, 320, 150}, {
        button(1,              {224, 114},    "OK"),     // accept_item
        button(2,              {134, 114},    "Cancel"), // cancel_item
        {"pass", 3,            {130, 48, 170, 18}},      // password_item
        {"pass", 4,            {130, 76, 170, 18}},      // repeated_password_item
        label(first_label,     {20, 16, 280}, "Hide gore until this password is given"),
        label(first_label + 1, {20, 49, 100}, "Password"),
        label(first_label + 2, {20, 77, 100}, "Once More"),
    }},
    {"nobu"_tag, "unlock", {160, 160, 320, 120}, {
        button(1,              {224, 84},     "OK"),     // accept_item
        button(2,              {134, 84},     "Cancel"), // cancel_item
        {"pass", 3,            {130, 48, 170, 18}},      // password_item
        label(first_label,     {20, 16, 280}, "Show gore again"),
        label(first_label + 1, {20, 49, 100}, "Password"),
    }},
};

// Before and after a battle.

// Two columns of kinds of units, in the status bar's place.
dialog make_unit_trading(tag code, const char *name, int32_t width)
{
    constexpr int32_t first_row = 28, row_height = 24, buttons = first_row + 4 * row_height + 2;
    constexpr struct {
        const char *heading;
        int32_t left, width;
    } cells[] = {{"Unit", 0, 120}, {"Cost", 120, 50}, {"Range", 175, 50}, {"Number", 240, 55}};
    dialog trading = {code, name, {0, 0, width, buttons + button_height + 10}, {
        button(1, {width - 100, buttons}, "Accept"), // accept_item
        button(2, {width - 190, buttons}, "Cancel"), // cancel_item
        button(3, {width - 280, buttons}, "Reset"),  // reset_item
        label(44, {20, buttons + 4, 200}),           // points_item
    }};
    for (int32_t column = 0; column < 2; ++column) {
        const int32_t left = column * width / 2 + 20, first_heading_item = 4 + 4 * column,
                      first_row_item = 12 + 16 * column;
        for (int32_t i = 0; i < 4; ++i)
            trading.items.push_back(label(first_heading_item + i, {left + cells[i].left, 10, cells[i].width}, cells[i].heading));
        for (int32_t row = 0; row < 4; ++row)
            for (int32_t i = 0; i < 4; ++i) {
                const int32_t number = first_row_item + 4 * row + i, top = first_row + row * row_height;
                if (i < 3)
                    trading.items.push_back(label(number, {left + cells[i].left, top + 2, cells[i].width}));
                else
                    trading.items.push_back({"numb", number, {left + cells[i].left, top, cells[i].width, 20}});
            }
    }
    return trading;
}

const dialog trading_dialogs[] = {
    make_unit_trading("untr"_tag, "unit trading 640", 640),
    make_unit_trading("unt8"_tag, "unit trading 800", 800),
    make_unit_trading("unt1"_tag, "unit trading 1024", 1024),
};

const dialog ending_dialogs[] = {
    {"epdi"_tag, "after the battle", {0, 0, 640, 480}, {
        {"bitm", 1, {0, 0, 640, 480}},                      // epilogue_cover
        button(2,   {490, 430, wide}, "Next Battle"),       // epilogue_next_map
        button(3,   {490, 334, wide}, "Restore Last Save"), // epilogue_load_game
        button(4,   {490, 430, wide}, "Try Again"),         // epilogue_try_again
        button(5,   {490, 398, wide}, "Main Menu"),         // epilogue_main_menu
        button(6,   {490, 302, wide}, "Go On"),             // epilogue_go_on_beaten
        {"repo", 7, {44, 40, 330, 410}},                    // epilogue_report
        button(9,   {490, 366, wide}, "Save Film"),         // epilogue_save_film
        label(1000, {44, 455, 430, 18},                     // epilogue_veterans_note
            "Main Menu sends your veterans home. The other buttons keep them."),
    }},
    {"inge"_tag, "end", {0, 0, 640, 480}, {
        {"prol", 1, {120, 60, 400, 360}}, // end_text_item
    }},
    {"pocr"_tag, "film report", {40, 50, 560, 380}, {
        button(1,   {464, 344}, "Close"), // close_item
        {"cstt", 2, {16, 70, 528, 262}},  // table_item
        {"ched", 4, {16, 50, 528, 18}},   // header_item
        {"cgrf", 3, {16, 50, 528, 282}},  // graph_item
        button(5,   {16, 16},   "Game"),  // first_button, then the other views
        button(6,   {104, 16},  "Series"),
        button(7,   {200, 16},  "Score"),
        button(8,   {288, 16},  "Kills"),
        button(9,   {376, 16},  "Damage"),
        button(11,  {464, 16},  "Victims"),
    }},
};

// clang-format on

void append(std::vector<uint8_t> &data, std::initializer_list<int32_t> values)
{
    for (int32_t value : values) {
        data.push_back(static_cast<uint8_t>(value >> 8));
        data.push_back(static_cast<uint8_t>(value));
    }
}

std::vector<uint8_t> encode_dialog(const dialog &it)
{
    std::vector<uint8_t> data;
    append(data,
        {1, static_cast<int32_t>(it.items.size()), it.at.top, it.at.left, it.at.top + it.at.height, it.at.left + it.at.width});
    for (const item &control : it.items) {
        data.insert(data.end(), control.type, control.type + 4);
        append(data,
            {0, control.number, 0, 0, 0, 0, control.at.top, control.at.left, control.at.top + control.at.height,
                control.at.left + control.at.width});
    }
    for (const item &control : it.items)
        data.insert(data.end(), control.text, control.text + std::strlen(control.text) + 1);
    return data;
}

} // namespace

bool write_dialogs(std::span<const dialog> dialogs)
{
    return std::ranges::all_of(
        dialogs, [](const dialog &it) { return write_tag("bina"_tag, it.code, it.name, 1, encode_dialog(it)); });
}

bool write_dialogs()
{
    return write_dialogs(battle_dialogs) && write_dialogs(menu_dialogs) && write_dialogs(file_dialogs) &&
        write_dialogs(preferences_dialogs) && write_dialogs(trading_dialogs) && write_dialogs(ending_dialogs);
}

} // namespace starter_game
