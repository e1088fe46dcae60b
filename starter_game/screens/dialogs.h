// The layouts of the starter game's dialogs.
#pragma once

#include "cseries/codes.h"
#include "starter_game/screens/canvas.h"

#include <vector>

namespace starter_game {

struct item {
    const char *type;
    int32_t number;
    int32_t left, top, width, height;
    const char *text = "";
};

struct dialog {
    vask::tag code;
    const char *name;
    int32_t left, top, width, height;
    std::vector<item> items;
};

// The pictures of buttons have three widths.
constexpr int32_t small = 60, normal = 80, wide = 120, button_height = 22;

inline item button(int32_t number, int32_t left, int32_t top, int32_t width, const char *text)
{
    return {"butt", number, left, top, width, button_height, text};
}
inline item check(int32_t number, int32_t left, int32_t top, const char *text, int32_t width = 170)
{
    return {"chek", number, left, top, width, 16, text};
}
inline item label(int32_t number, int32_t left, int32_t top, int32_t width, const char *text, int32_t height = 16)
{
    return {"stat", number, left, top, width, height, text};
}
inline item field(const char *type, int32_t number, int32_t left, int32_t top, int32_t width)
{
    return {type, number, left, top, width, 18};
}
inline item fill(const char *type, int32_t number, const area &a)
{
    return {type, number, a.left, a.top, a.right - a.left, a.bottom - a.top};
}
// Labels that the game never asks for are numbered from here.
constexpr int32_t first_label = 200;

bool write_dialogs(const std::vector<dialog> &dialogs);
bool write_dialogs(); // of the menus and of a battle

} // namespace starter_game
