// The panel in which a team's captain exchanges units before the battle (units/unit_trading.h). It takes
// the status bar's place until the captain accepts, cancels, or the planning time is over. It is opened
// (open_unit_trading_dialog, in simulation/presentation.h) with each map, and for the heir of a captain who leaves.
#pragma once

#include "images/rectangles.h"

namespace vask {

void accept_unit_trading();                              // sends what the panel shows, and closes it
void close_unit_trading_dialog();                        // the units stay as they are
bool get_unit_trading_dialog_rectangle(rectangle *area); // false: it is closed

} // namespace vask
