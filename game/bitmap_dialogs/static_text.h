// Static texts.
//
// Today's programs don't call static_text_get_text.
#pragma once

#include "bitmap_dialogs/dialogs.h"

namespace vask {

int32_t static_text_handler(const control_event &event);
void static_text_set_text(dialog *owner, uint16_t item, const char *text); // 255 characters
void static_text_get_text(dialog *owner, uint16_t item, char *text, int16_t size);
void static_text_set_extra(dialog *owner, uint16_t item, uint16_t value);
constexpr uint32_t keep_text_flags = 0xFFFFFFFF;
void static_text_set_style(dialog *owner, uint16_t item, int16_t font, int16_t style, const rgb_color *color,
    uint32_t flags); // font NONE, color null: kept

} // namespace vask
