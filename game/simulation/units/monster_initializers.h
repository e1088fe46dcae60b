// Veterans: units that survived a map and serve again on the next.
#pragma once

#include "cseries/codes.h"

#include <cstdint>

namespace vask {

struct monster_initializer { // stored in recordings
    uint32_t is_used;
    uint32_t player_identifier;
    tag unit_tag;
    tag monster_tag;
    int8_t experience;
    uint8_t carried_byte; // plus one
    uint8_t condition;
    int8_t name_index;
    uint16_t unused;
    char own_name[18];
};
static_assert(sizeof(monster_initializer) == 40);

constexpr int32_t maximum_monster_initializers = 400;

void initialize_monster_initializers();
void clear_monster_initializers();
void reset_monster_initializer_use();
void set_monster_initializers(const void *data, int32_t size);
void get_monster_initializers_for_recording(void *buffer, int32_t *size); // a null buffer asks for the size
monster_initializer *get_monster_initializers(int16_t *count);
void backup_monster_initializers();
void restore_monster_initializers();
void note_survivors();             // as the game is decided: who falls in its last seconds counts
void build_monster_initializers(); // at the end of a game
monster_initializer *take_monster_initializer(int16_t unit_definition); // null: none fits
void release_monster_initializer(int16_t index);                        // its unit was never there; NONE: it had none
void byte_swap_monster_initializers(monster_initializer *list, int32_t count);

} // namespace vask
