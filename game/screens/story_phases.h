// What the screens before and after a battle share: they run by themselves, step by step, and fade.
//
// Their dialogs have the idle period 0, so that a modal run is one pass of the main loop.
#pragma once

#include "bitmap_dialogs/dialogs.h"
#include "simulation/match/game_data.h"

#include <algorithm>

namespace vask {

constexpr int32_t endless_phase = -1;

// step(number, part done of 256) comes every so many ticks; false ends the phase. interrupts(item) hears of each
// pass, and the item that was hit in it; true ends the phase at once, and the result is false then.
template <class step_procedure, class pass_procedure>
bool run_story_phase(int32_t last_step, uint32_t ticks, step_procedure step, pass_procedure interrupts)
{
    for (int32_t i = 0; last_step == endless_phase || i <= last_step; ++i) {
        if (!step(i, last_step == endless_phase ? 0 : std::min(i * 256 / last_step, 255)))
            break;
        const uint32_t start = game_data->real_time_ticks;
        do {
            if (interrupts(run_modal_dialog()))
                return false;
        } while (game_data->real_time_ticks - start < ticks);
    }
    return true;
}

// Transparencies.
inline uint16_t get_fading_out(int32_t part) { return static_cast<uint16_t>(part * 256); }
inline uint16_t get_fading_in(int32_t part) { return static_cast<uint16_t>(65536 - 256 * (part + 1)); }

inline bool is_named(tag it) { return it != no_tag && it != 0; } // in a map's header

} // namespace vask
