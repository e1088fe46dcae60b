// After a battle of the campaign: the report, the choice of what follows, and the end of the story.
#pragma once

#include "cseries/codes.h"

#include <cstdint>

namespace vask {

enum epilogue_item : uint16_t {
    epilogue_cover = 1, // black, for fades
    epilogue_next_map,
    epilogue_load_game,
    epilogue_try_again,
    epilogue_main_menu,
    epilogue_go_on_beaten,
    epilogue_report,
    epilogue_decoration, // chooses nothing
    epilogue_save_film,
    epilogue_veterans_note = 1000, // the main menu sends them home. Older layouts have nothing so high
};

void set_epilogue_end_state(int16_t end_state);
void run_epilogue(tag map); // chooses the next state

} // namespace vask
