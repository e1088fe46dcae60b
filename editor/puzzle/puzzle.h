// A pastime for map makers who give a new monster the right name.
#pragma once

class QWidget;

namespace vask {

void launch_puzzle_game(QWidget *parent); // returns when its window is closed

} // namespace vask
