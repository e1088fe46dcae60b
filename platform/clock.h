// Time as the engine knows it: a counter of milliseconds, and the date.
//
// The counter wraps after 49.7 days: compare differences, never two absolute values. A test, or a
// run without a window, steps the clock itself; then time stands still between two steps.

#pragma once

#include <cstdint>

namespace platform {

uint32_t milliseconds();

// Waits; on a stepped clock, steps it instead.
void sleep_milliseconds(uint32_t duration);

void use_stepped_clock(uint32_t start);
void step_clock(uint32_t duration);
void leave_steps_to(
    void (*wait)(uint32_t duration)); // who sleeps calls it, and it steps the clock: several programs keep one time
void use_real_clock();
bool clock_is_stepped();

struct date_and_time {
    int16_t year, month, day; // month and day count from 1
    int16_t hour, minute, second;
    int16_t day_of_week; // 0: Sunday
};

date_and_time local_date_and_time();

} // namespace platform
