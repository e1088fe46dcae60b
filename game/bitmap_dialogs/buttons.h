// Buttons, check boxes, radio buttons and tabs.
//
// A button shows a sequence: a view for each state, its second frame while it is pressed. A click steps
// to the next state, with Shift to the one before. The owner reads the state when it hears of the hit.
//
// Today's programs don't call button_set_shading_table, button_set_transparency,
// tabbed_buttons_set_overlap and tabbed_buttons_set_transparency.
#pragma once

#include "bitmap_dialogs/dialogs.h"

#include <span>

namespace vask {

int32_t button_control_handler(const control_event &event);
int32_t checkbox_control_handler(const control_event &event);
int32_t radio_button_handler(const control_event &event);
int32_t tabbed_buttons_handler(const control_event &event);

enum button_style : uint32_t {
    button_has_label_beside = 1,
    button_stays_on = 2, // a click leaves another state than 0 alone
    button_has_indented_label = 4,
};

void button_set_shape(dialog *owner, uint16_t item, int16_t collection, int16_t sequence); // sequence NONE: nothing is drawn
void button_set_icon(dialog *owner, uint16_t item, int16_t collection, int16_t sequence);  // NONE: none
void button_set_shading_table(dialog *owner, uint16_t item, int16_t table, int16_t level); // NONE: plain colours
void button_set_hue_values(dialog *owner, uint16_t item, std::span<const rgb_color> hue_values);
void button_set_transparency(dialog *owner, uint16_t item, uint16_t transparency);
void button_set_style(dialog *owner, uint16_t item, uint32_t style);
void button_set_state(dialog *owner, uint16_t item, int32_t state);
int16_t button_get_state(dialog *owner, uint16_t item);
void button_set_text(dialog *owner, uint16_t item, const char *text);
const char *button_get_text(dialog *owner, uint16_t item);
void button_set_text_color(dialog *owner, uint16_t item, const rgb_color &color);

inline void checkbox_set_state(dialog *owner, uint16_t item, bool is_on) { button_set_state(owner, item, is_on); }
inline bool checkbox_get_state(dialog *owner, uint16_t item) { return button_get_state(owner, item) != 0; }
inline void radio_button_set_state(dialog *owner, uint16_t item, bool is_on) { button_set_state(owner, item, is_on); }
inline bool radio_button_get_state(dialog *owner, uint16_t item) { return button_get_state(owner, item) != 0; }
void radio_button_select_in_group(dialog *owner, int16_t first_item, uint16_t selected_item, int16_t last_item);

void tabbed_buttons_set_tab_count(dialog *owner, uint16_t item, int16_t count); // another count: without names, disabled
void tabbed_buttons_set_tab_name(dialog *owner, uint16_t item, int16_t tab, const char *name); // and enables it
void tabbed_buttons_set_tab_enabled(dialog *owner, uint16_t item, int16_t tab, bool is_enabled);
void tabbed_buttons_set_current_tab(dialog *owner, uint16_t item, int16_t tab);
int16_t tabbed_buttons_get_current_tab(dialog *owner, uint16_t item);
void tabbed_buttons_set_overlap(dialog *owner, uint16_t item, int16_t pixels);
void tabbed_buttons_set_transparency(dialog *owner, uint16_t item, uint16_t transparency);
void tabbed_buttons_set_shape(dialog *owner, uint16_t item, int16_t collection, int16_t sequence);

} // namespace vask
