#include "platform/clock.h"

#include <ctime>
#include <time.h>

namespace platform {

namespace {

struct {
    bool stepped;
    uint32_t now;
    void (*wait)(uint32_t duration) = step_clock;
} stepped_clock;

} // namespace

uint32_t milliseconds()
{
    if (stepped_clock.stepped)
        return stepped_clock.now;
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return uint32_t(uint64_t(now.tv_sec) * 1000 + uint64_t(now.tv_nsec) / 1000000);
}

void sleep_milliseconds(uint32_t duration)
{
    if (stepped_clock.stepped) {
        stepped_clock.wait(duration);
        return;
    }
    timespec left = {time_t(duration / 1000), long(duration % 1000) * 1000000};
    while (nanosleep(&left, &left) != 0) {
    }
}

void use_stepped_clock(uint32_t start) { stepped_clock = {true, start}; }

void step_clock(uint32_t duration) { stepped_clock.now += duration; }

void leave_steps_to(void (*wait)(uint32_t duration)) { stepped_clock.wait = wait; }

void use_real_clock() { stepped_clock = {}; }

bool clock_is_stepped() { return stepped_clock.stepped; }

date_and_time local_date_and_time()
{
    const time_t now = time(nullptr);
    tm local = {};
    localtime_r(&now, &local);
    return {int16_t(local.tm_year + 1900), int16_t(local.tm_mon + 1), int16_t(local.tm_mday), int16_t(local.tm_hour),
        int16_t(local.tm_min), int16_t(local.tm_sec), int16_t(local.tm_wday)};
}

} // namespace platform
