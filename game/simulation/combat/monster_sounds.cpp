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

void play_unit_response_sound(const int16_t *units, int16_t count, int16_t sound_kind)
{
    constexpr int16_t smallest_chorus = 3;
    int16_t counts[INT8_MAX + 1] = {}; // by definition
    for (int16_t i = 0; i < count; ++i)
        ++counts[monsters[units[i]].definition];
    const int16_t *commonest = std::max_element(std::begin(counts), std::end(counts));
    if (*commonest >= smallest_chorus) {
        if (sound_kind == sound_attack_order)
            sound_kind = sound_multiple_attack_order;
        else if (sound_kind == sound_move_order)
            sound_kind = sound_multiple_move_order;
        else if (sound_kind == sound_selection)
            sound_kind = sound_multiple_selection;
    }
    for (int16_t i = 0; i < count; ++i)
        if (monsters[units[i]].definition == commonest - counts)
            play_monster_sound(units[i], sound_kind);
}

} // namespace vask
