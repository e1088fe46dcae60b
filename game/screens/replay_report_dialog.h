// The tables and graphs at the end of a film. The simulation opens it (presentation.h).
//
// Today's programs don't call replay_report_dialog_is_open.
#pragma once

namespace vask {

bool replay_report_dialog_is_open();
void close_replay_report_dialog();

} // namespace vask
