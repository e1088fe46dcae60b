// Operations that other modules call and no module offers yet: under their real names and
// signatures, answering "nothing there". The module that brings one deletes it here.

#include "not_built_yet.h"

#include "bitmap_dialogs/dialogs.h"
#include "interface/screen_overlays.h"
#include "simulation/combat/projectiles.h"
#include "simulation/effects/fire.h"
#include "simulation/match/game_data.h"
#include "simulation/match/statistics.h"
#include "simulation/presentation.h"
#include "simulation/units/monsters.h"
#include "simulation/world/markers.h"
#include "simulation/world/objects.h"

namespace vask {

// metaserver/
void run_update_download(uint32_t, uint32_t, uint16_t) {}
int32_t get_local_update_number() { return 0; }

} // namespace vask
