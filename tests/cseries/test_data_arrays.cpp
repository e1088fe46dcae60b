#include "cseries/data_arrays.h"

#include "cseries/memory.h"

#include <gtest/gtest.h>

using namespace vask;

namespace {

struct record {
    uint16_t identifier;
    int16_t value;
};

struct data_arrays : testing::Test {
    data_array_of<record> array{"test", 10};

    data_arrays()
    {
        allocate_data_array(array);
        initialize_data_array(array);
    }
    ~data_arrays() override
    {
        dispose_data_array(array);
        dispose_pointer(array.elements);
    }
    void fill(int count)
    {
        for (int16_t i = 0; i < count; ++i) {
            ASSERT_EQ(new_datum(array), i);
            array[i].value = i;
        }
    }
};

TEST_F(data_arrays, a_reference_that_outlived_its_record_finds_nothing)
{
    fill(1);
    const uint16_t identifier = array[0].identifier;
    EXPECT_EQ(array.get(0, identifier), &array[0]);
    delete_datum(array, 0);
    EXPECT_EQ(array.get(0), nullptr);
    ASSERT_EQ(new_datum(array), 0);
    EXPECT_EQ(array.get(0, identifier), nullptr);
    EXPECT_EQ(array[0].value, 0);
    for (const int index : {NONE, 1, 10, 40000})
        EXPECT_EQ(array.get(index), nullptr);
}

TEST_F(data_arrays, what_is_kept_beside_a_record_ends_with_it)
{
    kept_beside<int> marks{array};
    fill(3);
    marks[1] = 5;
    EXPECT_EQ(marks[1], 5);
    delete_datum(array, 1);
    ASSERT_EQ(new_datum(array), 1);
    EXPECT_EQ(marks[1], 0);
}

TEST_F(data_arrays, identifiers_begin_again_without_zero)
{
    for (int i = 0; i < 0x8000; ++i)
        delete_datum(array, new_datum(array));
    ASSERT_EQ(new_datum(array), 0);
    EXPECT_EQ(array[0].identifier, 0x8000);
}

TEST_F(data_arrays, the_lowest_free_slot_is_taken_and_the_count_in_use_falls)
{
    fill(3);
    delete_datum(array, 2);
    EXPECT_EQ(array.high_water_count, 2);
    delete_datum(array, 0);
    EXPECT_EQ(array.high_water_count, 2);
    delete_datum(array, 1);
    delete_datum(array, 1);
    EXPECT_EQ(array.high_water_count, 0);
    EXPECT_EQ(array.active_count, 0);
    fill(10);
    EXPECT_EQ(new_datum(array), NONE);
}

TEST_F(data_arrays, stored_records_keep_their_identifiers_unless_taken)
{
    const record stored[] = {{5, 1}, {5, 2}, {9, 3}};
    insert_data(array, stored, 3);
    EXPECT_EQ(array[0].identifier, 5);
    EXPECT_EQ(array[1].identifier, array.next_identifier - 1);
    EXPECT_EQ(array[2].identifier, 9);
    EXPECT_EQ(array.get(2)->value, 3);
}

TEST_F(data_arrays, compacting_keeps_order_and_identifiers)
{
    fill(10);
    const uint16_t last_identifier = array[9].identifier;
    for (const int16_t index : {1, 2, 3, 4, 6, 7, 8})
        delete_datum(array, index);
    compact_data_array(array);
    EXPECT_EQ(array.high_water_count, 3);
    EXPECT_EQ(array.active_count, 3);
    EXPECT_EQ(array[1].value, 5);
    EXPECT_EQ(array[2].identifier, last_identifier);
    EXPECT_EQ(new_datum(array), 3);
}

TEST_F(data_arrays, a_walk_passes_free_slots_and_a_new_start_frees_all)
{
    static std::vector<int16_t> visited;
    fill(4);
    delete_datum(array, 1);
    iterate_data_array(array, [](int16_t index) { visited.push_back(index); });
    EXPECT_EQ(std::exchange(visited, {}), (std::vector<int16_t>{0, 2, 3}));
    reinitialize_data_array(array);
    fill(10);
    EXPECT_EQ(array[0].identifier, 0x8000);
}

TEST_F(data_arrays, between_maps_an_array_is_empty)
{
    fill(2);
    dispose_data_array(array);
    EXPECT_EQ(array.get(0), nullptr);
    EXPECT_EQ(new_datum(array), NONE);
}

} // namespace
