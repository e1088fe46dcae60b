// Movies: files in the folder "cutscenes".
//
// Nothing here decodes them: whoever can sets a movie player. Without one no movie exists, and what
// would show one goes on as if it had been seen.
#pragma once

#include "cseries/codes.h"

#include <cstdint>

namespace vask {

struct movie_player {
    bool (*open)(const char *path);
    void (*set_volume)(int32_t volume); // 0 to 256
    bool (*show_next_frame)();          // waits until it is due; false at the end or when the viewer has had enough
    void (*close)();
};
void set_movie_player(const movie_player *player); // null: none

bool cutscene_exists(const char *file_name);

// True when it was played. The running map is gone then.
bool play_cutscene(const char *file_name, int32_t volume = 256);

// One of the movies that a map names: 0 before it, 1 after a victory, 2 after a defeat.
bool play_map_cutscene(tag map_tag, int16_t slot, int32_t volume = 256);

} // namespace vask
