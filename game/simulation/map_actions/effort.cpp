#include "simulation/map_actions/effort.h"

#include "simulation/map_actions/map_actions.h"

namespace vask {

namespace {

constexpr int32_t maximum_steps = 16 * maximum_map_actions;
constexpr int64_t maximum_looks = int64_t{256} * looks_for_a_listed_thing * maximum_map_actions; // 256 units for every action

struct {
    int32_t steps;
    int64_t looks;
} effort;

} // namespace

void renew_script_effort() { effort = {}; }

bool take_script_step()
{
    if (script_is_exhausted())
        return false;
    ++effort.steps;
    return true;
}

void spend_script_effort(int64_t looks) { effort.looks += looks; }

bool script_is_exhausted() { return effort.steps == maximum_steps || effort.looks >= maximum_looks; }

} // namespace vask
