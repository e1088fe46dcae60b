// The pictures of what is not a person: animals, and a man of straw.
#pragma once

#include "images/collection_format.h"
#include "starter_game/art/solids.h"

namespace starter_game {

enum creature_kind { hen_creature, deer_creature, crow_creature, straw_creature, number_of_creature_kinds };

// The same in every creature's collection.
enum creature_sequence : int16_t {
    creature_idles,
    creature_moves,
    creature_hurries, // a hen flutters, a deer bounds, a crow glides
    creature_flinches,
    creature_dies,
    creature_lies_dead,
    creature_portrait,
    number_of_creature_sequences,
};

vask::collection_contents make_creature_collection(creature_kind kind);

} // namespace starter_game
