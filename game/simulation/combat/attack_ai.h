// Shares computer-led units out among the enemy's groups.
//
// Today's programs don't call write_attack_requests_text.
#pragma once

#include "cseries/world_math.h"

namespace vask {

struct attack_area {
    uint32_t flags; // attack_area_has_no_limit
    world_point2d centre;
    int32_t radius;
};
enum attack_area_flags : uint32_t { attack_area_has_no_limit = 1 };

// Scripted maps ask for attacks, update and then clear the requests.
void initialize_attack_ai_for_new_map();
void update_attack_ai();
void clear_attack_requests();

void add_attack_request(const int16_t *units, int16_t count, const attack_area &area);
void request_attack_by_all_units(int16_t team); // NONE: of every team
void initialize_attack_area(attack_area &area);
void get_attack_area_from_action(attack_area &area, int16_t map_action);
void write_attack_requests_text(char *text, int32_t size);

} // namespace vask
