// The layouts of the starter game's dialogs.
//
// An item has its type (a button, a label, or the code of another that game_control_types.cpp lists), its number, its
// place in the dialog and its text. Behind it stands the name that its number has in the source that opens the dialog;
// search for the dialog's code to find it.
#pragma once

#include "cseries/codes.h"
#include "starter_game/screens/canvas.h"

#include <span>
#include <vector>

namespace starter_game {

struct bounds {
    int32_t left, top, width = 0, height = 0;
};

constexpr bounds within(const area &a) { return {a.left, a.top, a.right - a.left, a.bottom - a.top}; }

struct item {
    const char *type;
    int32_t number;
    bounds at;
    const char *text = "";
};

struct dialog {
    vask::tag code;
    const char *name;
    bounds at; // on the screen; most are moved to its middle
    std::vector<item> items;
};

// The pictures of buttons have three widths.
constexpr int32_t small = 60, normal = 80, wide = 120, button_height = 22;

// Sizes may be left out where they are the usual ones.
constexpr item with_usual_size(item it, int32_t width, int32_t height)
{
    it.at.width = it.at.width ? it.at.width : width;
    it.at.height = it.at.height ? it.at.height : height;
    return it;
}
constexpr item button(int32_t number, const bounds &at, const char *text = "")
{
    return with_usual_size({"butt", number, at, text}, normal, button_height);
}
constexpr item check(int32_t number, const bounds &at, const char *text)
{
    return with_usual_size({"chek", number, at, text}, 170, 16);
}
constexpr item label(int32_t number, const bounds &at, const char *text = "")
{
    return with_usual_size({"stat", number, at, text}, 0, 16);
}
// Labels that the game never asks for are numbered from here.
constexpr int32_t first_label = 200;

bool write_dialogs(std::span<const dialog> dialogs);
bool write_dialogs(); // of the menus and of a battle

} // namespace starter_game
