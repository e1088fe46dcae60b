// Scrolling texts: a long text that moves upwards and fades at both edges.
#pragma once

#include "bitmap_dialogs/dialogs.h"

namespace vask {

int32_t scrolling_text_handler(const control_event &event);
void scrolling_text_set_text(
    dialog *owner, uint16_t item, uint16_t parameter, const rgb_color &color, int16_t font, const char *text);
void scrolling_text_advance(dialog *owner, uint16_t item);                     // by a pixel
void scrolling_text_set_fade(dialog *owner, uint16_t item, uint32_t fraction); // 0 shown, 65535 gone
bool is_scrolling_text(dialog *owner, uint16_t item);
bool scrolling_text_is_finished(dialog *owner, uint16_t item);
bool scrolling_text_was_clicked(dialog *owner, uint16_t item); // a key counts too

} // namespace vask
