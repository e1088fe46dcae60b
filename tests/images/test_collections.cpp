#include "images/collections.h"

#include "cseries/byte_swapping.h"
#include "cseries/errors.h"
#include "cseries/text.h"
#include "definitions/definition_groups.h"
#include "platform/files.h"
#include "tag_files/local_tags.h"
#include "tests/support/temporary_folder.h"

#include <algorithm>
#include <cstring>
#include <gtest/gtest.h>

using namespace vask;

namespace {

constexpr int16_t views = 8;
constexpr tag test_collection = "test"_tag;

owned_bitmap make_picture(int16_t width, int16_t height, int32_t row_bytes = 0)
{
    owned_bitmap picture = new_bitmap(width, height, row_bytes, pixel_format_8_bit);
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x)
            get_bitmap_row(picture, y)[x] = static_cast<uint8_t>((x + y) % 3);
    return picture;
}

// A raw, a padded and a run-length bitmap, and one frame seen from 8 sides, three of them mirrored.
collection_contents make_contents()
{
    collection_contents contents;
    color_table &colors = contents.color_tables.emplace_back();
    colors = {};
    colors.color_count = 256;
    for (int32_t i = 0; i < 256; ++i)
        colors.colors[i] = {static_cast<uint16_t>(i * 257), static_cast<uint16_t>(65535 - i * 257), 0, 0};

    hue_change &change = contents.hue_changes.emplace_back();
    copy_text(change.name, "tunic");
    change.flags = hue_change_takes_primary_color;
    change.reference_hue = 21845;
    change.colors[1] = 0x03; // colours 8 and 9, both green

    add_collection_bitmap(contents, "Raw", make_picture(20, 30));
    add_collection_bitmap(contents, "padded", make_picture(20, 30, 24));
    add_collection_bitmap(contents, "spans", run_length_encode_bitmap(make_picture(20, 30)));
    shadow_map &shadow = contents.shadow_maps.emplace_back();
    shadow.bitmap = 1;

    sequence_header header;
    header.flags = sequence_is_mirrored;
    header.view_count = views;
    header.frame_count = 1;
    header.pixel_highest_point = 25 << 16;
    std::vector<int16_t> instances;
    for (int16_t view = 0; view < views; ++view) {
        instances.push_back(add_bitmap_instance(contents, view % 3, 10, 28));
        constexpr int16_t key_point_x[views] = {10, 13, 14, 13, 10, 0, 0, 0};
        contents.instances.back().key_point_x = key_point_x[view];
        contents.instances.back().key_point_y = 8;
    }
    add_collection_sequence(contents, "Idle", header, instances);
    contents.sequences[0].frames[0].shadow_map = 0;
    return contents;
}

// A game folder with one collection tag, and the shapes ready for a map.
struct collections_on_a_map : testing::Test {
    temporary_folder folder;

    void SetUp() override
    {
        platform::set_game_folder(folder.path.c_str());
        initialize_tag_files();
        initialize_definitions();
        static bool is_started = false;
        if (!is_started)
            initialize_shapes();
        is_started = true;
        clear_pending_error();
    }
    void TearDown() override
    {
        dispose_shapes();
        close_tag_files();
        clear_pending_error();
    }
    void start_map(const std::vector<uint8_t> &data)
    {
        open_tag_files();
        tag_identifier stored = create_local_tag_with_subgroup(collection_group, test_collection, "test", collection_version);
        ASSERT_TRUE(tag_file_write(stored, 0, static_cast<uint32_t>(data.size()), data.data()));
        initialize_shapes_for_new_map();
    }
};

} // namespace

TEST(collection_format, decodes_what_it_encoded)
{
    const std::vector<uint8_t> data = encode_collection(make_contents());
    std::vector<uint8_t> stored = data;
    write_big_endian_32(&stored[252], read_big_endian_32(&data[252]) - 4); // as many overhead maps have it
    collection_contents decoded;
    std::string fault;
    ASSERT_TRUE(decode_collection(std::move(stored), decoded, fault)) << fault;

    const collection_contents original = make_contents();
    ASSERT_EQ(decoded.bitmaps.size(), 3u);
    for (size_t i = 0; i < 3; ++i) {
        EXPECT_STREQ(decoded.bitmaps[i].name, original.bitmaps[i].name);
        for (int32_t y = 0; y < 30; ++y)
            EXPECT_EQ(std::memcmp(get_bitmap_row(decoded.bitmaps[i], y), get_bitmap_row(original.bitmaps[i], y), 20), 0)
                << i << " " << y;
    }
    EXPECT_EQ(decoded.instances[2].key_point_x, 14);
    EXPECT_EQ(decoded.sequences[0].instances, original.sequences[0].instances);
    EXPECT_EQ(decoded.hue_changes[0].flags, hue_change_takes_primary_color);
    EXPECT_EQ(encode_collection(decoded), data);
}

TEST(collection_format, refuses_damaged_data)
{
    const std::vector<uint8_t> sound = encode_collection(make_contents());
    const auto word = [&](size_t position) { return read_big_endian_32(&sound[position]); };
    const size_t block = sizeof(collection_definition);
    const size_t instances = block + word(116), bitmaps = block + word(100), sequences = block + word(132),
                 shadows = block + word(148);
    const size_t sequence = block + word(sequences + 64), raw = block + word(bitmaps + 64),
                 spans = block + word(bitmaps + 256 + 64);

    const struct {
        const char *what;
        size_t position;
        int size;
        uint32_t value;
    } cases[] = {
        {"data block behind the end", 248, 4, 321},
        {"negative block size", 252, 4, 0xFFFFFFFF},
        {"no colour table", 64, 4, 0},
        {"too many colours", block, 4, 257},
        {"too many hue changes", 80, 4, 0x7FFFFFFF},
        {"negative instance count", 112, 4, 0xFFFFFFFE},
        {"bitmaps behind the end", 100, 4, 0x7FFFFFF0},
        {"bitmap behind the end", bitmaps + 64, 4, 0x7FFFFFF0},
        {"negative height", raw + 2, 2, 0xFFFF},
        {"rows shorter than the width", raw + 4, 2, 19},
        {"bitmap larger than the data", raw + 2, 2, 0x7FFF},
        {"depth of 24 bits", raw + 8, 2, 24},
        {"too many spans", spans + 48 + 4 * 30, 2, 0x7FFF},
        {"instance of no bitmap", instances + 28, 2, 3},
        {"frames without views", sequence + 8, 2, 0},
        {"more frames than there are", sequence + 10, 2, 0x7FFF},
        {"frame of no instance", sequence + 64 + 46, 2, 8},
        {"frame of no shadow", sequence + 64, 2, 1},
        {"shadow of no bitmap", shadows + 12, 2, 3},
    };
    for (const auto &damage : cases) {
        std::vector<uint8_t> data = sound;
        if (damage.size == 4)
            write_big_endian_32(&data[damage.position], damage.value);
        else
            write_big_endian_16(&data[damage.position], static_cast<uint16_t>(damage.value));
        collection_contents decoded;
        std::string fault;
        EXPECT_FALSE(decode_collection(std::move(data), decoded, fault)) << damage.what;
        EXPECT_FALSE(fault.empty()) << damage.what;
    }
    for (const size_t size : {size_t{0}, size_t{319}, size_t{320}, sound.size() - 1}) {
        collection_contents decoded;
        std::string fault;
        EXPECT_FALSE(decode_collection({sound.begin(), sound.begin() + static_cast<ptrdiff_t>(size)}, decoded, fault)) << size;
    }
}

TEST_F(collections_on_a_map, mirrors_views_and_measures_in_world_units)
{
    start_map(encode_collection(make_contents()));
    const int16_t collection = load_collection(test_collection);
    ASSERT_NE(collection, NONE);

    constexpr int16_t bitmap_of_view[views] = {0, 1, 2, 0, 1, 0, 2, 1};
    for (int32_t view = 0; view < views; ++view) {
        const bitmap_instance *instance = get_sequence_instance(collection, 0, view, 0);
        EXPECT_EQ(instance->bitmap, bitmap_of_view[view]) << view;
        EXPECT_EQ(instance->flags, view < 5 ? 0u : instance_is_mirrored) << view;
        EXPECT_EQ(instance->top, 280);
        EXPECT_EQ(instance->left, -100);
        EXPECT_EQ(instance->right, 100);
        EXPECT_EQ(instance->bottom, -20);
    }
    const sequence_frame *frame = get_sequence_frame(collection, 0, 0);
    EXPECT_EQ(frame->key_lateral, 0);
    EXPECT_EQ(frame->key_depth, 40);
    EXPECT_EQ(frame->key_height, 200);
    EXPECT_EQ(get_sequence_data(collection, 0)->highest_point, 250);

    EXPECT_EQ(get_sequence_bitmap_index(collection, 0, 10, 5), 2);  // view 2
    EXPECT_EQ(get_sequence_bitmap_index(collection, 0, -1, 14), 2); // view 6
    EXPECT_EQ(get_sequence_bitmap_index(collection, 0, 0, -1), 0);  // a remainder of 0
    EXPECT_EQ(find_collection_sequence(collection, "IDLE"), 0);
    EXPECT_EQ(get_collection_bitmap(collection, 1)->index, 1);
    EXPECT_TRUE(get_collection_bitmap(collection, 0)->has_transparent_index());
    EXPECT_EQ(get_collection_color_table(collection)->colors[0], black_color);
    EXPECT_EQ(get_pending_error(), error_none);

    EXPECT_EQ(get_sequence_bitmap_index(collection, 1, 0, 0), NONE);
    EXPECT_EQ(get_pending_error(), error_out_of_bounds);
}

TEST_F(collections_on_a_map, stay_until_the_last_user_unloads_them)
{
    start_map(encode_collection(make_contents()));
    const int16_t collection = load_collection(test_collection);
    EXPECT_EQ(load_collection(test_collection), collection);
    unload_collection(collection);
    EXPECT_NE(get_collection_bitmap(collection, 0), nullptr);
    unload_collection(collection);
    EXPECT_EQ(get_collection_bitmap(collection, 0), nullptr);
    EXPECT_EQ(load_collection(test_collection), collection);
}

TEST_F(collections_on_a_map, damaged_ones_are_refused_each_time)
{
    std::vector<uint8_t> data = encode_collection(make_contents());
    write_big_endian_32(&data[64], 0);
    start_map(data);
    EXPECT_EQ(load_collection(test_collection), NONE);
    EXPECT_EQ(get_pending_error(), error_data_corrupted);
    EXPECT_EQ(load_collection(test_collection), NONE);
    EXPECT_EQ(get_collection_bitmap(0, 0), nullptr);
}

TEST_F(collections_on_a_map, have_a_table_for_each_colouring)
{
    start_map(encode_collection(make_contents()));
    const int16_t collection = load_collection(test_collection);
    const rgb_color blue = {0, 0, 65535, 0};
    const auto pixel = [&](int32_t table, int32_t color) {
        return static_cast<const uint16_t *>(get_collection_shading_table(collection, table, 0))[color];
    };
    EXPECT_EQ(add_collection_shading_table(collection, {}, shading_table_tinted), 0);
    EXPECT_EQ(add_collection_shading_table(collection, {}, shading_table_tinted), 0);

    EXPECT_EQ(add_player_color_shading_table(collection, {}, blue, black_color, shading_table_tinted), 1);
    EXPECT_GT(pixel(1, 8) & 0x1F, pixel(1, 8) >> 11); // now blue
    EXPECT_EQ(pixel(1, 10), pixel(0, 10));
    const rgb_color kept = {0, 0, 65535, color_leaves_hue_unchanged};
    EXPECT_EQ(add_player_color_shading_table(collection, {}, kept, black_color, shading_table_tinted), 0);
    EXPECT_EQ(add_player_color_shading_table(collection, {}, blue, black_color, shading_table_tinted), 1) << "another kind's";

    for (uint16_t i = 2; i < maximum_shading_tables; ++i)
        ASSERT_EQ(add_collection_shading_table(collection, {&blue, 1}, shading_table_tinted, i, black_color), i);
    EXPECT_EQ(get_pending_error(), error_none);
    EXPECT_EQ(add_collection_shading_table(collection, {&blue, 1}, shading_table_tinted, 1, black_color), NONE);
    EXPECT_EQ(get_pending_error(), error_array_full);
}

TEST_F(collections_on_a_map, take_a_tint_that_comes_after_them)
{
    start_map(encode_collection(make_contents()));
    const int16_t collection = load_collection(test_collection);
    constexpr int16_t under_water = 3;
    ASSERT_EQ(add_collection_shading_table(collection, {}, shading_table_tinted), 0);
    set_shading_tint(under_water, {tint_flat, 256, {0, 65535, 0, 0}});
    EXPECT_EQ(static_cast<const uint16_t *>(get_collection_shading_table(collection, 0, under_water))[8], 0x07E0);
}

TEST_F(collections_on_a_map, light_a_full_table_as_the_landscape_is_lit)
{
    start_map(encode_collection(make_contents()));
    const int16_t collection = load_collection(test_collection);
    ASSERT_EQ(add_lit_shading_table(collection, {256, {0, 0, 65535, 0}, 0x8000, 256, white_color}), 0);
    const rgb_color kept = {0, 0, 0, color_leaves_hue_unchanged};
    ASSERT_EQ(add_collection_shading_table(collection, {&kept, 1}, shading_table_full), 1);
    const auto get_pixel = [](const void *row) { return static_cast<const uint16_t *>(row)[255]; };
    EXPECT_EQ(get_pixel(get_collection_shading_table(collection, 1, 0)), 0x001F);
    EXPECT_EQ(get_pixel(get_collection_shading_table(collection, 1, 31)), 0xF800);
    EXPECT_EQ(get_pixel(get_collection_brightest_shading(collection, 1)), 0xFFFF);
}

TEST_F(collections_on_a_map, write_a_changed_bitmap_back_into_their_tag)
{
    start_map(encode_collection(make_contents()));
    int16_t collection = load_collection(test_collection);
    const int32_t padded = find_collection_bitmap(collection, "PADDED");
    ASSERT_EQ(padded, 1);
    *get_bitmap_pixel_address(*get_collection_bitmap(collection, padded), 19, 29) = 77;
    tag_identifier stored = find_tag(collection_group, test_collection);
    ASSERT_TRUE(write_collection_bitmap(collection, padded, stored));
    unload_collection(collection);

    collection = load_collection(test_collection);
    ASSERT_NE(collection, NONE) << "the bitmap behind it is whole";
    EXPECT_EQ(*get_bitmap_pixel_address(*get_collection_bitmap(collection, padded), 19, 29), 77);
    EXPECT_TRUE(check_collection_bitmap(collection, 2));
    EXPECT_FALSE(check_collection_bitmap(collection, 3));
}

TEST(hue_changes, take_ranges_that_wrap_and_can_run_backwards)
{
    color_table colors = {};
    colors.color_count = 4;
    const uint16_t hues[] = {59000, 61000, 4000, 6000};
    for (int32_t i = 0; i < 4; ++i)
        hsv_to_rgb({hues[i], 60000, 60000, 0}, colors.colors[i]);
    hue_change change;
    change.first_hue = 60000;
    change.end_hue = 5000;
    build_hue_change_mask(colors, change);
    EXPECT_EQ(change.colors[0], 0b0110);

    const auto get_hue = [&](uint16_t flags, int32_t color) {
        rgb_color target;
        hsv_to_rgb({30000, 65535, 65535, 0}, target);
        target.flags = flags;
        color_table result;
        apply_hue_changes(colors, result, {&change, 1}, {&target, 1});
        hsv_color hsv;
        rgb_to_hsv(result.colors[color], hsv);
        return hsv.hue;
    };
    EXPECT_NEAR(get_hue(0, 2), 34000, 3);
    EXPECT_NEAR(get_hue(color_reverses_hue, 2), 26000, 3);
    EXPECT_NEAR(get_hue(0, 3), 6000, 3);
}

TEST(collection_format, refuses_the_same_data_named_again_and_again)
{
    collection_contents contents = make_contents();
    sequence_header header;
    header.view_count = 1;
    header.frame_count = 2000;
    const int16_t sequence = add_collection_sequence(contents, "long", header, std::vector<int16_t>(2000));
    const int16_t picture = add_collection_bitmap(contents, "large", new_bitmap(200, 200, 0, pixel_format_565));
    header.frame_count = 0;
    for (int32_t i = 0; i < 200; ++i) {
        add_collection_sequence(contents, "empty", header, {});
        add_collection_bitmap(contents, "small", new_bitmap(1, 1, 0, pixel_format_8_bit));
    }
    const std::pair<size_t, size_t> sections[] = {
        {offsetof(collection_definition, sequences), sequence}, {offsetof(collection_definition, bitmaps), picture}};
    for (const auto &[section, large] : sections)
        for (size_t copies : {2, 200}) {
            std::vector<uint8_t> data = encode_collection(contents);
            uint8_t *offset = &data[sizeof(collection_definition) + read_big_endian_32(&data[section + 4]) + large * 128 + 64];
            for (size_t i = 1; i <= copies; ++i)
                std::copy_n(offset, 4, offset + i * 128);
            collection_contents decoded;
            std::string fault;
            EXPECT_EQ(decode_collection(std::move(data), decoded, fault), copies == 2) << section << ' ' << fault;
        }
}
