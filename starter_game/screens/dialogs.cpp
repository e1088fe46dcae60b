#include "starter_game/screens/dialogs.h"

#include "starter_game/art/art.h"

#include <cstring>
#include <string>

namespace starter_game {

using namespace vask;

namespace {

dialog make_question(tag code, const char *name)
{
    return {code, name, 150, 170, 340, 120,
        {button(1, 242, 84, normal, "Yes"), button(2, 150, 84, normal, "No"), label(3, 20, 18, 300, "", 56)}};
}

dialog make_status_bar(tag code, const char *name, int32_t width)
{
    const int32_t buttons = width - 124, texts = 72, texts_width = buttons - texts - 12;
    return {code, name, 0, 0, width, 64,
        {{"butt", 1, buttons + 80, 6, 34, 22}, {"STAT", 2, texts, 7, texts_width, 20}, {"stat", 3, texts, 27, texts_width, 32},
            {"butt", 4, 5, 3, 60, 56}, {"butt", 5, buttons, 6, 34, 22}, {"butt", 6, buttons + 40, 32, 34, 22},
            {"butt", 7, buttons, 32, 34, 22}, {"stat", 8, 8, 7, texts_width, 20}, {"stat", 9, 8, 27, texts_width, 32},
            {"butt", 10, buttons + 40, 6, 34, 22}}};
}

// The orders that have a wide button, then the formations. The second of the two that scatter is left out.
dialog make_control_panel(tag code, const char *name, int32_t width, int32_t top, int32_t button_width,
    const std::vector<const char *> &orders, int32_t formations)
{
    dialog panel = {code, name, 0, top, width, 32, {}};
    int32_t number = 1, left = 3;
    for (const char *order : orders) {
        if (order)
            panel.items.push_back({"butt", number, left, 6, button_width, 24, order});
        if (order && *order)
            left += button_width + 2;
        ++number;
    }
    for (int32_t i = 0; i < formations; ++i, left += 35)
        panel.items.push_back({"butt", number++, left, 6, 34, 24});
    return panel;
}

dialog make_main_menu()
{
    constexpr const char *labels[] = {
        "New Game", "Network Game", "Load Game", "Films", "Tutorial", "Prologue", "Preferences", "Quit"};
    dialog menu = {"imm6"_tag, "main menu", 0, 0, 640, 480, {{"stat", 1, 0, 0, 10, 10}}};
    for (int32_t i = 0; i < 8; ++i)
        menu.items.push_back({"butt", i + 2, 420, 172 + 34 * i, 170, 28, labels[i]});
    return menu;
}

// Two columns of kinds of units, in the status bar's place.
dialog make_unit_trading(tag code, const char *name, int32_t width)
{
    constexpr int32_t first_row = 28, row_height = 24, buttons = first_row + 4 * row_height + 2;
    constexpr struct {
        const char *heading;
        int32_t left, width;
    } cells[] = {{"Unit", 0, 120}, {"Cost", 120, 50}, {"Range", 175, 50}, {"Number", 240, 55}};
    dialog trading = {code, name, 0, 0, width, buttons + button_height + 10,
        {
            button(1, width - 100, buttons, normal, "Accept"),
            button(2, width - 190, buttons, normal, "Cancel"),
            button(3, width - 280, buttons, normal, "Reset"),
            {"stat", 44, 20, buttons + 4, 200, 16},
        }};
    for (int32_t column = 0; column < 2; ++column) {
        const int32_t left = column * width / 2 + 20;
        for (int32_t i = 0; i < 4; ++i)
            trading.items.push_back(label(4 + 4 * column + i, left + cells[i].left, 10, cells[i].width, cells[i].heading));
        for (int32_t row = 0; row < 4; ++row)
            for (int32_t i = 0; i < 4; ++i) {
                const int32_t number = 12 + 16 * column + 4 * row + i, top = first_row + row * row_height;
                if (i < 3)
                    trading.items.push_back(label(number, left + cells[i].left, top + 2, cells[i].width, ""));
                else
                    trading.items.push_back({"numb", number, left + cells[i].left, top, cells[i].width, 20});
            }
    }
    return trading;
}

dialog make_file_list(tag code, const char *name, std::vector<item> &&items)
{
    return {code, name, 80, 60, 480, 340, std::move(items)};
}

std::vector<dialog> make_dialogs()
{
    return {
        make_status_bar("isb6"_tag, "status bar 640", 640),
        make_status_bar("isb8"_tag, "status bar 800", 800),
        make_status_bar("isb1"_tag, "status bar 1024", 1024),
        make_control_panel(
            "icb6"_tag, "control panel 640", 640, 448, small, {"Team", "Stop", "Guard", "Scatter", nullptr, "Special"}, 7),
        make_control_panel("icb8"_tag, "control panel 800", 800, 568, small,
            {"Team", "Stop", "Guard", "Scatter", nullptr, "Special", "Ally"}, 10),
        make_control_panel("icb1"_tag, "control panel 1024", 1024, 736, 76,
            {"Team", "", "", "", "Stop", "Guard", "Scatter", nullptr, "Special", "Ally"}, 10),
        {"gati"_tag, "tips", 120, 90, 400, 300,
            {
                button(1, 304, 266, normal, "Close"),
                check(2, 16, 270, "Do not show this by itself", 230),
                {"stat", 3, 20, 184, 360, 70},
                {"slst", 4, 16, 14, 368, 128},
                button(5, 210, 152, normal, "Next"),
                {"tabc", 6, 16, 152, 144, 20},
                {"stat", 7, 310, 156, 70, 16},
            }},
        {"qudi"_tag, "quit", 170, 110, 300, 250,
            {
                button(1, 164, 212, wide, "Quit"),
                button(2, 16, 212, wide, "Resume"),
                {"butt", 3, 60, 130, 180, 14, "Restore Last Save"},
                {"butt", 4, 60, 100, 180, 14, "Restart Battle"},
                {"butt", 5, 60, 70, 180, 14, "Save Game"},
                label(6, 24, 150, 252, "You are the host: if you leave, the battle ends for everybody.", 40),
                {"butt", 7, 60, 160, 180, 14, "Load Game"},
                label(8, 24, 150, 252, "You can't come back. The others play on while two sides are left.", 40),
                {"bitm", 9, 20, 12, 260, 40},
            }},

        // The main menu and its screens.
        make_main_menu(),
        {"flen"_tag, "network warning", 130, 160, 380, 140,
            {
                button(1, 282, 104, normal, "OK"),
                button(2, 20, 104, wide, "Don't Tell Again"),
                label(3, 20, 18, 340, "", 76),
            }},
        make_file_list("nega"_tag, "new game",
            {
                button(1, 384, 304, normal, "Play"),
                button(2, 294, 304, normal, "Cancel"),
                {"lstm", 3, 16, 40, 448, 242},
                label(first_label, 16, 16, 300, "Choose a Battle"),
            }),
        {"prdb"_tag, "progress", 140, 180, 360, 110,
            {
                {"stat", 1, 20, 16, 320, 18},
                button(2, 264, 76, normal, "Cancel"),
                {"prog", 3, 20, 42, 320, 14},
                {"stat", 4, 20, 80, 230, 16},
            }},
        {"prdn"_tag, "waiting", 140, 180, 360, 110,
            {
                {"stat", 1, 20, 16, 320, 56},
                button(2, 264, 76, normal, "Cancel"),
                {"stat", 4, 20, 80, 230, 16},
            }},
        {"prdi"_tag, "narration", 0, 0, 640, 480,
            {
                {"bitm", 1, 0, 0, 640, 480},
                {"bitm", 6, 0, 0, 640, 480},
                {"stat", 2, 0, 0, 10, 10},
                {"prol", 3, 60, 90, 320, 340},
                {"stat", 4, 60, 40, 520, 30},
                {"bitm", 5, 420, 90, 180, 240},
            }},
        make_file_list("gspo"_tag, "load game",
            {
                button(1, 384, 304, normal, "Load"),
                button(2, 294, 304, normal, "Cancel"),
                {"lstg", 4, 16, 40, 240, 242},
                {"snap", 5, 268, 40, 196, 150},
                button(6, 16, 304, normal, "Delete"),
                label(first_label, 16, 16, 300, "Saved Games"),
            }),
        make_file_list("sagd"_tag, "save game",
            {
                button(1, 384, 304, normal, "Save"),
                button(2, 294, 304, normal, "Cancel"),
                {"edit", 3, 16, 270, 240, 18},
                {"lstg", 4, 16, 40, 240, 214},
                {"snap", 6, 268, 40, 196, 150},
                label(first_label, 16, 16, 300, "Save This Battle As"),
            }),
        make_file_list("serd"_tag, "films",
            {
                button(1, 384, 304, normal, "Play"),
                button(2, 294, 304, normal, "Cancel"),
                {"lstg", 3, 16, 40, 224, 200},
                {"stat", 5, 252, 40, 212, 30},
                {"plli", 6, 252, 76, 212, 160},
                button(7, 16, 250, wide, "Save Last Film"),
                button(8, 16, 304, normal, "Delete"),
                button(9, 144, 250, wide, "Play Last Film"),
                button(13, 106, 304, normal, "Rename"),
                label(first_label, 16, 16, 300, "Films"),
            }),
        make_file_list("stpt"_tag, "name a file",
            {
                button(1, 384, 304, normal, "OK"),
                button(2, 294, 304, normal, "Cancel"),
                {"edit", 3, 16, 270, 448, 18},
                {"lstg", 4, 16, 40, 448, 214},
                {"stat", 5, 16, 16, 440, 16},
            }),
        make_question("suyw"_tag, "replace"),
        make_question("su01"_tag, "delete"),
        {"pref"_tag, "preferences", 60, 40, 520, 400,
            {
                button(1, 420, 366, normal, "OK"),
                button(2, 330, 366, normal, "Cancel"),
                {"slid", 4, 100, 46, 150, 16},
                {"stat", 11, 20, 66, 75, 16, "Brightness"},
                {"slid", 12, 100, 66, 150, 16},
                check(5, 16, 86, "3D Sound"),
                check(6, 16, 106, "Ambient Sounds"),
                check(16, 16, 126, "Subtitles"),
                check(7, 266, 46, "High Resolution"),
                check(8, 266, 66, "View Detail"),
                check(21, 266, 86, "Fog"),
                check(22, 266, 106, "Status Bar"),
                check(23, 266, 126, "Control Panel"),
                {"slst", 10, 20, 174, 230, 60},
                {"slst", 19, 270, 174, 230, 60},
                {"slst", 14, 20, 266, 230, 74},
                label(18, 270, 268, 230, "", 48),
                button(15, 380, 320, wide, "Hide Gore..."),
                button(17, 20, 366, wide, "Keys..."),
                label(first_label, 20, 16, 200, "Preferences"),
                label(first_label + 1, 20, 46, 75, "Volume"),
                label(first_label + 2, 20, 156, 200, "Display"),
                label(first_label + 3, 270, 156, 200, "Screen Size"),
                label(first_label + 4, 20, 248, 200, "Difficulty"),
            }},
        {"kepd"_tag, "keys", 20, 20, 600, 440,
            {
                button(1, 504, 406, normal, "OK"),
                button(2, 414, 406, normal, "Cancel"),
                label(3, 20, 384, 560, ""),
                {"slst", 5, 20, 30, 150, 74},
                button(6, 280, 406, wide, "Defaults"),
                check(7, 190, 16, "Turn in the Top Corners", 190),
                check(8, 190, 36, "Orbit in the Bottom Corners", 200),
                check(9, 190, 56, "Reverse Corners and Edges", 230),
                check(10, 400, 16, "Scroll at the Edges"),
                check(13, 400, 36, "Right Button Deselects"),
                {"stat", 11, 20, 112, 270, 16},
                {"stat", 12, 310, 112, 270, 16},
                label(first_label, 20, 12, 150, "Keys"),
            }},
        {"nobp"_tag, "lock", 160, 160, 320, 150,
            {
                button(1, 224, 114, normal, "OK"),
                button(2, 134, 114, normal, "Cancel"),
                {"pass", 3, 130, 48, 170, 18},
                {"pass", 4, 130, 76, 170, 18},
                label(first_label, 20, 16, 280, "Hide gore until this password is given"),
                label(first_label + 1, 20, 49, 100, "Password"),
                label(first_label + 2, 20, 77, 100, "Once More"),
            }},
        {"nobu"_tag, "unlock", 160, 160, 320, 120,
            {
                button(1, 224, 84, normal, "OK"),
                button(2, 134, 84, normal, "Cancel"),
                {"pass", 3, 130, 48, 170, 18},
                label(first_label, 20, 16, 280, "Show gore again"),
                label(first_label + 1, 20, 49, 100, "Password"),
            }},

        // Before, after and beside a battle.
        make_unit_trading("untr"_tag, "unit trading 640", 640),
        make_unit_trading("unt8"_tag, "unit trading 800", 800),
        make_unit_trading("unt1"_tag, "unit trading 1024", 1024),
        {"epdi"_tag, "after the battle", 0, 0, 640, 480,
            {
                {"bitm", 1, 0, 0, 640, 480},
                button(2, 490, 430, wide, "Next Battle"),
                button(3, 490, 334, wide, "Load Game"),
                button(4, 490, 430, wide, "Try Again"),
                button(5, 490, 398, wide, "Main Menu"),
                button(6, 490, 302, wide, "Go On"),
                {"repo", 7, 44, 40, 330, 410},
                {"stat", 8, 0, 0, 10, 10},
                button(9, 490, 366, wide, "Save Film"),
            }},
        {"inge"_tag, "end", 0, 0, 640, 480,
            {
                {"prol", 1, 120, 60, 400, 360},
            }},
        {"pocr"_tag, "film report", 40, 50, 560, 380,
            {
                button(1, 464, 344, normal, "Close"),
                {"cstt", 2, 16, 70, 528, 262},
                {"ched", 4, 16, 50, 528, 18},
                {"cgrf", 3, 16, 50, 528, 282},
                button(5, 16, 16, normal, "Game"),
                button(6, 104, 16, normal, "Series"),
                button(7, 200, 16, normal, "Score"),
                button(8, 288, 16, normal, "Kills"),
                button(9, 376, 16, normal, "Damage"),
                button(11, 464, 16, normal, "Victims"),
            }},
    };
}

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
    append(data, {1, static_cast<int32_t>(it.items.size()), it.top, it.left, it.top + it.height, it.left + it.width});
    for (const item &control : it.items) {
        data.insert(data.end(), control.type, control.type + 4);
        append(data,
            {0, control.number, 0, 0, 0, 0, control.top, control.left, control.top + control.height,
                control.left + control.width});
    }
    for (const item &control : it.items)
        data.insert(data.end(), control.text, control.text + std::strlen(control.text) + 1);
    return data;
}

} // namespace

bool write_dialogs() { return write_dialogs(make_dialogs()); }

bool write_dialogs(const std::vector<dialog> &dialogs)
{
    for (const dialog &it : dialogs)
        if (!write_tag("bina"_tag, it.code, it.name, 1, encode_dialog(it)))
            return false;
    return true;
}

} // namespace starter_game
