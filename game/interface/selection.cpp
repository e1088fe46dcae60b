#include "interface/selection.h"

#include "render/observer.h"

namespace vask {

void process_selection_input(const input_sample &sample) { handle_camera_keys(sample); }

} // namespace vask
