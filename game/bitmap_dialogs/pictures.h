// Pictures: a frame of a collection or a colour, with a caption; frames can fade over.
//
// Today's programs don't call bitmap_control_set_text and bitmap_control_set_selectable.
#pragma once

#include "bitmap_dialogs/dialogs.h"

namespace vask {

constexpr uint32_t picture_fades_over = 0x80; // besides shape_placement: from the frame before

int32_t bitmap_control_handler(const control_event &event);
void bitmap_control_set_shape(
    dialog *owner, uint16_t item, int16_t collection, int16_t sequence, int16_t frame); // of all views; collection NONE: none
void bitmap_control_set_color(dialog *owner, uint16_t item, const rgb_color *color);    // null: nothing is shown
void bitmap_control_set_colors(dialog *owner, uint16_t item, const rgb_color &primary, const rgb_color &secondary);
void bitmap_control_set_flags(dialog *owner, uint16_t item, uint32_t flags);
void bitmap_control_set_transparency(dialog *owner, uint16_t item, uint16_t transparency);
void bitmap_control_set_text(
    dialog *owner, uint16_t item, int16_t font, const rgb_color &color, uint32_t flags, const char *text);
void bitmap_control_set_selectable(dialog *owner, uint16_t item, bool is_selectable); // takes the focus and keys

} // namespace vask
