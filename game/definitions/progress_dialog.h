// The dialog that shows progress. bitmap_dialogs/ defines this.
#pragma once

#include <cstdint>

namespace vask {

// Only a poll can answer true: Cancel was hit.
enum progress_operation : int16_t {
    progress_open_with_bar, // with the text
    progress_open,
    progress_close,
    progress_poll,
    progress_set_bar, // to the value, 0 to 256
    progress_set_text,
    progress_redraw,   // when its area needs it
    progress_set_note, // the small text below
    progress_hide_cancel,
};
bool handle_progress_dialog(int16_t operation, const char *text, int32_t value);

} // namespace vask
