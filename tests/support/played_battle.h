// A battle with somebody at mouse and keyboard.
#pragma once

#include "tests/support/hands.h"
#include "tests/support/soldiers.h"

struct played_battle : battlefield, hands {
    played_battle() { vask::set_drawing_enabled(true); }
};
