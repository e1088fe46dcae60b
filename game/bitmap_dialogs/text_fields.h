// Text fields: one line that the player edits.
//
// text_edit is the line itself, also used outside dialogs; the controls 'edit', 'pass' (bullets for
// characters) and 'keyb' (shows the name of the last key) put it into a dialog.
//
// Today's programs don't call text_edit_set_style.
#pragma once

#include "bitmap_dialogs/dialogs.h"

namespace vask {

enum edit_flags : uint16_t {
    edit_ignores_arrows = 0x01,
    edit_hides_selection = 0x02, // and caret
    edit_caret_is_lit = 0x04,
    edit_shows_bullets = 0x08,
    edit_has_no_frame = 0x10,
    edit_has_focus_frame = 0x20,
    edit_takes_numbers_only = 0x40, // '-' and digits
    edit_has_no_width_limit = 0x80, // a longer text scrolls
    edit_is_chat = 0x100,           // Escape gives up what was typed, and only then the dialog
};

constexpr int16_t maximum_edit_length = 256; // two more than the text may have

struct text_edit {
    char text[maximum_edit_length] = {};
    rgb_color color;
    int16_t font;
    uint32_t text_flags;
    uint16_t flags;
    int16_t maximum_length = maximum_edit_length;
    int16_t selection_start = 0, selection_end = 0; // equal: the caret
    rectangle bounds;
    uint32_t user_value = 0; // fields: when the caret began to blink
    uint16_t mouse_state = 0;
};

text_edit new_text_edit(const rectangle &bounds, uint16_t flags);
void text_edit_set_text(text_edit &edit, const char *text); // caret at the start
void text_edit_get_text(const text_edit &edit, char *text, int16_t size);
void text_edit_set_selection(text_edit &edit, int16_t start, int16_t end);
void text_edit_delete_selection(text_edit &edit);
void text_edit_set_max_length(text_edit &edit, int16_t length);
void text_edit_set_style(text_edit &edit, int16_t font, uint32_t text_flags, const rgb_color &color);
void text_edit_set_flags(text_edit &edit, uint16_t flags, bool on);
bool text_edit_handle_key(text_edit &edit, const input_sample &sample); // true: something changed
void text_edit_draw(const text_edit &edit, bitmap &destination, bool with_caret);

int32_t edit_control_handler(const control_event &event);
int32_t password_control_handler(const control_event &event);
int32_t key_field_handler(const control_event &event);

text_edit *get_edit_control_text_edit(dialog *owner, uint16_t item); // null when it is no text field
void edit_control_set_text(dialog *owner, uint16_t item, const char *text);
void edit_control_get_text(dialog *owner, uint16_t item, char *text, int16_t size);
std::string get_field_text(dialog *owner, uint16_t item);                   // "" when it is no text field
void edit_control_limit_length(dialog *owner, uint16_t item, int16_t size); // what is typed fits into that many bytes
void edit_control_set_selection(dialog *owner, uint16_t item, int16_t start, int16_t end);
void edit_control_set_text_flags(dialog *owner, uint16_t item, uint16_t flags, bool on); // of draw_text
void edit_control_set_flags(dialog *owner, uint16_t item, uint16_t flags, bool on);
void key_field_set_key(dialog *owner, uint16_t item, int16_t key_code);
int16_t key_field_get_key(dialog *owner, uint16_t item);

} // namespace vask
