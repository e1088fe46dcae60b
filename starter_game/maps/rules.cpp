#include "starter_game/maps/rules.h"

#include "simulation/units/formations.h"
#include "starter_game/art/art.h"

namespace starter_game {

using namespace vask;

namespace {

constexpr uint32_t camera_axes[7][3] = {
    // greatest speed, acceleration, braking; the same both ways
    {42, 4, 4},
    {42, 4, 4},
    {68, 4, 4},
    {546, 78, 91},
    {8, 2, 2},
    {34, 34, 34},
    {10922, 1560, 1560},
};

bool write_camera()
{
    std::vector<uint8_t> data(256);
    size_t offset = 0;
    for (const auto &axis : camera_axes)
        for (int way = 0; way < 2; ++way)
            for (uint32_t value : axis) {
                write_big_endian_32(&data[offset], value);
                offset += 4;
            }
    return write_tag("obpc"_tag, "obpc"_tag, "camera", 1, data);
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
