// The whole engine is linked into this program, so that every stored record is here.

#include "cseries/byte_swapping.h"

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
