#include "cseries/memory.h"

#include <gtest/gtest.h>

using namespace vask;

TEST(memory, blocks_keep_their_size)
{
    void *block = resize_pointer(nullptr, 0);
    EXPECT_EQ(block, nullptr);
    block = new_pointer(0);
    EXPECT_NE(block, nullptr);
    block = resize_pointer(block, 100);
    EXPECT_EQ(get_pointer_size(block), 100u);
    EXPECT_EQ(resize_pointer(block, 0), nullptr);
    EXPECT_EQ(new_pointer(SIZE_MAX), nullptr);
    EXPECT_GT(get_physical_memory_size(), 0);
}

TEST(memory, a_handle_keeps_its_content_when_it_grows)
{
    memory_handle *handle = new_handle(1);
    *static_cast<char *>(lock_handle(handle)) = 'x';
    EXPECT_EQ(unlock_handle(handle), 0);
    EXPECT_NE(unlock_handle(handle), 0);
    EXPECT_FALSE(resize_handle(handle, SIZE_MAX));
    ASSERT_TRUE(resize_handle(handle, 100000));
    EXPECT_EQ(std::string(static_cast<char *>(lock_handle(handle)), get_handle_size(handle)), 'x' + std::string(99999, 0));
    dispose_handle(handle);
}
