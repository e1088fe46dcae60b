// The whole engine is linked into this program, so that every stored record is here.

#include "cseries/byte_swapping.h"
#include "simulation/units/unit_command_codes.h"
#include "simulation/units/unit_commands.h"

#include <gtest/gtest.h>

using namespace vask;

TEST(byte_swap_definitions, every_code_array_covers_its_record)
{
    ASSERT_FALSE(get_byte_swap_definitions().empty());
    for (const byte_swap_definition *definition : get_byte_swap_definitions()) {
        const byte_swap_extent extent = byte_swap_walk(nullptr, definition->codes);
        EXPECT_EQ(extent.bytes, definition->size) << definition->name;
    }
}

// Their codes go with the payload wherever it is written or read, without a definition.
TEST(byte_swap_definitions, the_orders_codes_cover_their_payloads)
{
    const struct {
        const char *payload;
        const int16_t *codes;
        size_t size;
    } rows[] = {
        {"attack", command_codes_2, sizeof(attack_payload)},
        {"monster order", command_codes_2_2, sizeof(monster_order_payload)},
        {"synchronization", command_codes_synchronization, sizeof(synchronization_payload)},
        {"movement", command_codes_movement, sizeof(movement_payload)},
        {"attack location", command_codes_attack_location, sizeof(attack_location_payload)},
        {"pick up", command_codes_pick_up, sizeof(pick_up_payload)},
        {"rotation", command_codes_rotation, sizeof(rotation_payload)},
        {"alliance", command_codes_alliance, sizeof(alliance_payload)},
        {"waypoint", command_codes_point, sizeof(world_point2d)},
        {"point drawn on the map", command_codes_raw_2, 2},
    };
    for (const auto &it : rows)
        EXPECT_EQ(byte_swap_walk(nullptr, it.codes).bytes, it.size) << it.payload;
}
