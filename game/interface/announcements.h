// The notices of a game, spoken and written, one after the other.
//
// Whoever has one calls queue_announcement (presentation.h) with its number.
#pragma once

#include <cstdint>

namespace vask {

void initialize_announcements();
void start_announcements_for_map();
void stop_announcements_for_map();
void update_announcements(int16_t ticks); // once a pass

} // namespace vask
