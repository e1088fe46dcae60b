#include "definitions/definition_groups.h"
#include "definitions/preload_lists.h"
#include "images/collections.h"
#include "simulation/world/mesh_file.h"
#include "tests/support/tag_store.h"

#include <gtest/gtest.h>

using namespace vask;

namespace {

struct stored_list {
    int32_t count, offset, size, unused[5];
    preload_entry entries[2];
};
constexpr int16_t stored_list_codes[] = {_begin_bs_array, 12, _4byte, _end_bs_array};

using preload_lists = tag_store_test;

TEST_F(preload_lists, are_read_or_refused)
{
    constexpr preload_entry entries[] = {{"mons"_tag, "dwar"_tag}, {"obje"_tag, "dwar"_tag}};
    const struct {
        stored_list stored;
        size_t count;
    } cases[] = {
        {{2, 32, 16, {}, {entries[0], entries[1]}}, 2},
        {{1, 40, 8, {}, {entries[0], entries[1]}}, 1},
        {{0, 32, 0, {}, {}}, 0},
        // Damaged ones.
        {{3, 32, 24, {}, {}}, 0},
        {{2, 32, 8, {}, {}}, 0},
        {{-1, 32, -8, {}, {}}, 0},
        {{2, -16, 16, {}, {}}, 0},
        {{0x20000001, 32, 8, {}, {}}, 0},
    };
    initialize_definitions();
    initialize_preload_definitions();
    for (const auto &it : cases) {
        make_record_tag("prel"_tag, "map1"_tag, it.stored, stored_list_codes);
        load_preload_data("map1"_tag);
        EXPECT_EQ(get_preload_definition().size(), it.count) << it.stored.count << ' ' << it.stored.offset;
        for (const preload_entry &entry : get_preload_definition())
            EXPECT_EQ(entry.subgroup_tag, "dwar"_tag);
        EXPECT_EQ(get_pending_error(), error_none) << "the map must still start";
        dispose_preload_data();
    }
    load_preload_data("none"_tag);
    EXPECT_EQ(get_pending_error(), error_none);
    dispose_preload_data();
}

TEST_F(preload_lists, name_what_a_loaded_map_uses)
{
    initialize_definitions();
    initialize_preload_definitions();
    initialize_shapes();
    allocate_definition_group(mesh_definitions);
    initialize_shapes_for_new_map();
    for (tag code : {"army"_tag, "icb8"_tag}) { // the second belongs to the interface
        make_collection_tag(code, {.color_tables = {{.color_count = 256}}});
        load_collection(code);
    }
    make_tag("mesh"_tag, "map1"_tag, "map1", "");
    save_preload_data("map1"_tag);
    EXPECT_EQ(find_tag("prel"_tag, "map1"_tag), no_tag_identifier); // no map is loaded

    const mesh_header map{};
    add_definition(mesh_definitions, "map1"_tag, &map);
    save_preload_data("map1"_tag);
    load_preload_data("map1"_tag);
    std::string listed;
    for (const preload_entry &entry : get_preload_definition())
        listed += tag_to_string(entry.subgroup_tag);
    EXPECT_EQ(listed, "map1army"); // in the order of their files

    dispose_preload_data();
    dispose_definition_group(mesh_definitions);
    dispose_shapes();
}

TEST_F(preload_lists, what_was_preloaded_is_not_read_again)
{
    initialize_definitions();
    initialize_shapes();
    collection_contents pictures{.color_tables = {{.color_count = 256}}};
    add_collection_bitmap(pictures, "one", new_bitmap(1, 1, 0, pixel_format_8_bit));
    make_collection_tag("army"_tag, pictures);
    const preload_entry list[] = {{collection_group, "army"_tag}, {"none"_tag, "army"_tag}};
    load_preloaded_tags(list);
    make_tag(collection_group, "army"_tag, "army", "gone", collection_version);
    initialize_shapes_for_new_map();
    EXPECT_EQ(get_collection_bitmap_count(load_collection("army"_tag)), 1);
    EXPECT_EQ(get_pending_error(), error_none);
    dispose_shapes();
}

} // namespace
