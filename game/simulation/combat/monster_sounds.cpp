#include "simulation/combat/monster_sounds.h"

#include "simulation/units/monsters.h"
#include "simulation/world/objects.h"

#include <algorithm>

namespace vask {

void play_monster_sound(int16_t index, int16_t sound_kind)
{
    const monster &it = monsters[index];
    const monster_definition &definition = *get_definition_of(it);
    const int8_t *slot =
        std::find(std::begin(definition.sound_kinds), std::end(definition.sound_kinds), static_cast<int8_t>(sound_kind));
    if (slot == std::end(definition.sound_kinds))
        return;
    const int16_t sound = definition.sounds[slot - definition.sound_kinds];
    if (sound != NONE)
        play_object_sound(it.object, sound);
}

} // namespace vask
