// The list of what players have said, newest at the bottom, each line behind a tag with its speaker's name.
#pragma once

#include "bitmap_dialogs/list_control.h"

namespace vask {

enum chat_line_kind : uint16_t {
    chat_player_line,
    chat_highlighted_line, // not meant for everybody
    chat_system_line,      // nobody's
};

struct chat_row { // a line that is too long, or has ends of lines in it, is broken into as many as it needs
    uint16_t kind;
    bool goes_on; // it is not the line's first
    char name[32];
    rgb_color color;
    char text[256];
};

constexpr int32_t maximum_chat_rows = 64;

int32_t chat_control_handler(const control_event &event); // 'chat'

// Name and colour may be null. The last row added; NONE.
int16_t chat_add_line(dialog *owner, uint16_t item, uint16_t kind, const char *name, const rgb_color *color, const char *text);
inline void chat_remove_all(dialog *owner, uint16_t item) { list_control_remove_all(owner, item); }

} // namespace vask
