// Dialogs on a hardware device. Each is drawn into an image of its own. Those of the two bars stay on the
// graphics card; the others are copied into its frame.
#pragma once

namespace vask {

void show_dialog_images(bool uploads_unchanged_bars);

} // namespace vask
