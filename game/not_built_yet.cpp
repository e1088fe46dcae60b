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

// networking/: the online service as the carrier of a transport
int32_t start_ten_transport(network_transport &) { return NONE; }
int32_t stop_ten_transport() { return 0; }
void send_ten_packets(network_transport &) {}
void idle_ten_arena() {}
void set_ten_accepting(bool) {}

void build_ten_game_description(game_description &) {}
void report_ten_game_results(const game_setup &) {}

// metaserver/
void run_update_download(uint32_t, uint32_t, uint16_t) {}
int32_t get_local_update_number() { return 0; }

} // namespace vask
