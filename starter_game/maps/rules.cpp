#include "starter_game/maps/rules.h"

#include "render/observer.h"
#include "simulation/units/formations.h"
#include "starter_game/art/art.h"

namespace starter_game {

using namespace vask;

namespace {

// A new tag's camera is hardly faster than a man walks, and takes half a minute to turn round.
bool write_camera()
{
    observer_constants camera = get_default_observer_constants();
    camera.forward = camera.sideways = {160, 16, 32, 160, 16, 32}; // some nine cells a second
    camera.turning = {360, 40, 72, 360, 40, 72};                   // 60 degrees a second
    return write_tag(
        "obpc"_tag, observer_constants_tag, "camera", 1, encode_definition(observer_constants_definitions, camera));
}

bool write_formations()
{
    formation_definition formations = get_default_formation_definition();
    byte_swap_data("formations", &formations, sizeof(formations), 1, formation_definition_codes);
    const auto *bytes = reinterpret_cast<const uint8_t *>(&formations);
    return write_tag("form"_tag, "info"_tag, "formations", 1, {bytes, bytes + sizeof(formations)});
}

} // namespace

bool write_rule_tags() { return write_camera() && write_formations(); }

} // namespace starter_game
