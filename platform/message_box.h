// A message that the player must see, before there is a window too. Without a display it goes to
// standard error.
#pragma once

namespace platform {

void show_message_box(const char *title, const char *text);

} // namespace platform
