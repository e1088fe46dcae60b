// What the builders write is held against the engine itself, and against the bytes that it doesn't look at.

#include "interface/overhead_map_picture.h"
#include "render/landscape_texels.h"
#include "simulation/presentation.h"
#include "tag_files/tag_groups.h"
#include "tests/support/small_map.h"
#include "tests/tools/data_tools/painted.h"
#include "tools/ambrel/picture_collections.h"
#include "tools/cyrel/collection_writers.h"
#include "tools/cyrel/texture_colors.h"
#include "tools/pelhune/header_text.h"

using namespace vask;

namespace {

struct built_collection : small_map {
    const std::string path = folder.path + "/local/collections/painted";

    bmp_picture read_painted(int width, int height, int seed = 0, int depth = 8)
    {
        bmp_picture picture;
        EXPECT_TRUE(cyrel::read_bmp_file(picture, paint(folder.path + "/picture.bmp", width, height, seed, depth)));
        return picture;
    }

    void convert_header()
    {
        const std::string file = get_content(path);
        const pelhune::header_text header = pelhune::split_header(file.substr(0, 64));
        put_content(path, join_header(header, get_name(header), get_tag_id(header), pelhune::current_layout) + file.substr(64));
    }

    void build(bool with_cyrel, ambrel::picture_type type, int width, int height)
    {
        const bmp_picture picture = read_painted(width, height);
        if (with_cyrel) {
            const auto write =
                type == ambrel::pregame_picture ? cyrel::write_preview_collection : cyrel::write_overhead_collection;
            ASSERT_EQ(write(path, "pain"_tag, picture), cyrel::collection_written);
        } else {
            tools::collection_builder builder;
            ASSERT_STREQ(build_picture_collection(builder, folder.path + "/picture.bmp", type), nullptr);
            ASSERT_TRUE(ambrel::write_collection(builder, path, "typed", "pain"_tag));
        }
    }

    // Big-endian numbers of 32 bits, by their place in the file.
    void expect_numbers(std::initializer_list<std::pair<size_t, uint32_t>> numbers)
    {
        const std::string file = get_content(path);
        for (const auto &[at, number] : numbers)
            EXPECT_EQ(read_big_endian_32(&file.at(at)), number) << "at " << at;
    }
    static constexpr size_t definition = 64, block = 384;
};

TEST_F(built_collection, a_texture_becomes_the_ground_of_a_map_once_its_header_is_converted)
{
    ASSERT_EQ(cyrel::write_texture_collection(path, "pain"_tag, read_painted(768, 512), read_painted(768, 512, 90)), 0);
    const uint32_t size = 67872 + 65716 * 12, tiles = 67872 + 128 * 12;
    expect_numbers({{0, "pain"_tag}, {32, ".256"_tag}, {40, 3}, {44, 0x2002}, {48, 64}, {52, 320 + size}, {60, "vask"_tag},
        {definition + 4, 256}, {definition + 84, 0}, {definition + 96, 12}, {definition + 100, 67872}, {definition + 116, 0},
        {definition + 164, 2080}, {definition + 180, 67616}, {definition + 252, size}, {block + 67872 + 64, tiles},
        {block + 67872 + 68, 65588}, {block + 67872 + 76, 0}, {block + tiles + 4, 0x010004A1}, {block + tiles + 10, 0x00080008},
        {block + tiles + 28, 0x00080008}, {block + tiles + 32, 0x01000100}, {block + tiles + 65588 + 4, 0x01000421}});
    open_tag_files();
    EXPECT_EQ(find_tag(collection_group, "pain"_tag), no_tag_identifier);

    convert_header();
    open_tag_files();
    build_new_mesh(mesh, "pain"_tag, "dry "_tag, 3, 2);
    ASSERT_TRUE(load_map());
    int32_t wrong = 0;
    for (int y = 0; y < 512; ++y)
        for (int x = 0; x < 768; ++x)
            wrong += get_landscape_texel(767 - x, y) != get_painted_pixel(x, y) ||
                get_landscape_shadow_texel(767 - x, y) != get_painted_pixel(x, y, 90);
    EXPECT_EQ(wrong, 0);
    bloody_landscape_at_point({6400, 6400});
    EXPECT_GT(get_landscape_texel(100, 100), 200);
}

TEST_F(built_collection, previews_and_overhead_maps_of_both_builders_load_pixel_for_pixel)
{
    for (const bool with_cyrel : {true, false})
        for (const ambrel::picture_type type : {ambrel::pregame_picture, ambrel::overhead_picture}) {
            const bool is_preview = type == ambrel::pregame_picture;
            const int width = is_preview ? 377 : 101, height = is_preview ? 190 : 60;
            build(with_cyrel, type, width, height);
            if (with_cyrel)
                convert_header();
            dispose_map();
            open_tag_files();
            prepare_for_map();
            const int16_t collection = load_collection("pain"_tag);
            ASSERT_NE(collection, NONE);
            const bitmap *shown = get_sequence_bitmap(collection, is_preview, 0, 0);
            ASSERT_TRUE(shown && shown->width == width && shown->height == height);
            EXPECT_FALSE(shown->flags & bitmap_undrawable_flags);
            for (int y = 0; y < height; ++y)
                for (int x = 0; x < width; ++x)
                    ASSERT_EQ(get_bitmap_row(*shown, y)[x], get_painted_pixel(x, y));
            EXPECT_EQ(get_collection_color_table(collection)->colors[0x20], (rgb_color{0x2000, 0xDF00, 0x0900, 0}));
        }
}

TEST_F(built_collection, a_map_takes_either_builders_overhead_map_up_to_384_a_side)
{
    mesh.header.overhead_map_collection_tag = "pain"_tag;
    for (const bool with_cyrel : {true, false})
        for (const int width : {101, 384, 385}) {
            build(with_cyrel, ambrel::overhead_picture, width, 60);
            if (with_cyrel)
                convert_header();
            dispose_map();
            open_tag_files();
            prepare_for_map();
            ASSERT_TRUE(load_map());
            ASSERT_EQ(prepare_overhead_picture(), width <= 384) << width;
            if (width > 384)
                continue;
            compose_overhead_picture({});
            const bitmap &shown = get_overhead_picture();
            ASSERT_TRUE(shown.width == width && shown.height == 60);
            for (int x = 0; x < width; ++x)
                ASSERT_EQ(get_bitmap_row(shown, 20)[x], get_painted_pixel(x, 20));
            dispose_overhead_picture();
        }
}

TEST_F(built_collection, pictures_have_each_builders_own_bytes)
{
    build(true, ambrel::pregame_picture, 377, 190);
    expect_numbers({{40, 4}, {44, 2}, {52, 320 + 75318}, {56, 0}, {definition + 4, 32}, {definition + 84, 0},
        {definition + 100, 2752}, {definition + 116, 2080}, {definition + 132, 2208}, {definition + 148, 2688},
        {block + 2080, 16}, {block + 2084, 0xFFFF}, {block + 2092, 188 << 16 | 189}, {block + 2104, 0}, {block + 2108, 0},
        {block + 2464, 2}, {block + 2476, 4 << 16}, {block + 2500, 4}, {block + 2504, 0xFFFFFFFF}, {block + 2528, 0xFFFF0000},
        {block + 2684, 1}, {block + 2700, 0xFFFF0000}, {block + 2820, 72438}, {block + 2828, 377 << 16 | 190},
        {block + 2908, 9 << 16 | 8}, {block + 2912, 256 << 16 | 512}});
    build(true, ambrel::overhead_picture, 100, 60);
    expect_numbers({{52, 320 + 8832}, {block + 2092, 50 << 16 | 59}, {block + 2548, 100 << 16}, {block + 2572, 0}});
    build(false, ambrel::overhead_picture, 101, 60);
    expect_numbers({{0, 0}, {4, "type"_tag}, {52, 32}, {56, 0x000402FF}, {definition + 84, 2080}, {definition + 164, 0},
        {block + 2272 + 40, 50 << 16}, {block + 2272 + 48, 60 << 16}, {block + 2548, 101 << 16 | 2},
        {block + 2572, 7 << 16 | 6}});
    build(false, ambrel::overhead_picture, 1, 1);
    expect_numbers({{block + 2572, 1 << 16 | 1}, {block + 2576, 2 << 16 | 2}});
    build(false, ambrel::pregame_picture, 377, 190);
    expect_numbers({{52, 0}, {definition + 4, 0}, {definition + 144, 2}});
}

TEST_F(built_collection, what_does_not_suit_is_refused_and_nothing_is_written)
{
    const bmp_picture tile = read_painted(256, 256), deep = read_painted(256, 256, 0, 24);
    for (const cyrel::write_result result : {cyrel::write_texture_collection(path, 0, tile, read_painted(256, 512)),
             cyrel::write_texture_collection(path, 0, read_painted(300, 256), read_painted(300, 256)),
             cyrel::write_texture_collection(path, 0, deep, tile), cyrel::write_texture_collection(path, 0, tile, deep),
             cyrel::write_preview_collection(path, 0, read_painted(377, 191)),
             cyrel::write_overhead_collection(path, 0, read_painted(513, 10)), cyrel::write_overhead_collection(path, 0, deep)})
        EXPECT_EQ(result, cyrel::bitmap_unsuitable);
    EXPECT_FALSE(std::filesystem::exists(path));
    EXPECT_EQ(cyrel::write_overhead_collection(folder.path + "/local", 0, tile), cyrel::file_not_written);
    const std::string pipe = folder.path + "/pipe"; // stands for a device
    ASSERT_EQ(run_in(folder.path, "mkfifo pipe"), "");
    EXPECT_EQ(cyrel::write_overhead_collection(pipe, 0, tile), cyrel::file_not_written);
    EXPECT_TRUE(std::filesystem::is_fifo(pipe));
    put_content(folder.path + "/elsewhere/real", "old");
    ASSERT_EQ(run_in(folder.path, "ln -s elsewhere/real link"), "");
    EXPECT_EQ(cyrel::write_overhead_collection(folder.path + "/link", 0, tile), cyrel::write_result{});
    EXPECT_TRUE(std::filesystem::is_symlink(folder.path + "/link"));
    EXPECT_NE(get_content(folder.path + "/elsewhere/real"), "old");

    const std::string bitmap = folder.path + "/picture.bmp", sound = get_content(paint(bitmap, 20, 20));
    // The offset of the pixels leaves out the palette, or everything; there are no planes.
    for (const auto &[place, careless] : {std::pair(10, "\x36\0"), {10, "\0\0"}, {26, "\0\0"}}) {
        put_content(bitmap, std::string(sound).replace(place, 2, careless, 2));
        bmp_picture picture;
        EXPECT_TRUE(cyrel::read_bmp_file(picture, bitmap));
        EXPECT_EQ(picture.pixels, read_painted(20, 20).pixels);
    }
    const std::pair<std::string, const char *> damaged[] = {{"BA" + sound.substr(2), "Invalid file type!"},
        {sound.substr(0, sound.size() - 1), "Invalid bitmap format!"},
        {std::string(sound).replace(30, 1, "\1"), "Invalid bitmap format!"},
        {std::string(sound).replace(21, 1, "\x7F"), "Invalid bitmap format!"}};
    tools::collection_builder builder;
    EXPECT_STREQ(
        build_picture_collection(builder, bitmap, ambrel::pregame_picture), "Pre-game images must be 377x190 pixels in size!");
    for (const auto &[file, message] : damaged) {
        put_content(bitmap, file);
        bmp_picture picture;
        EXPECT_FALSE(cyrel::read_bmp_file(picture, bitmap));
        EXPECT_STREQ(build_picture_collection(builder, bitmap, ambrel::overhead_picture), message);
    }
}

TEST(texture_colors, blood_shades_follow_the_ground_that_their_colours_cover)
{
    color_table table = {.color_count = maximum_colors};
    cyrel::palette_histogram histogram;
    for (uint16_t index = 0; index < maximum_colors; ++index) {
        table.colors[index] = {0, static_cast<uint16_t>(index << 8), 0, 0};
        histogram[index] = {index, index == 9 || index == 40 || index == 41 ? 0 : 1};
    }
    const std::vector<uint8_t> blends = cyrel::build_blend_table(table);
    EXPECT_EQ(
        (std::vector<int>{blends[7], blends[7 * 256], blends[7 * 256 + 7], blends[10 * 256 + 20]}), (std::vector{7, 7, 7, 15}));

    histogram[0].count = 5000;
    histogram[200].count = 101; // 352 in all, a step of 88: colour 200, 1, and 75 colours further
    const std::vector<uint8_t> blood = cyrel::build_blood_colors(table, histogram);
    EXPECT_EQ(table.colors[9], (rgb_color{32767, 200 << 7, 0, 0}));
    EXPECT_EQ(table.colors[40].green, 1 << 7);
    EXPECT_EQ(table.colors[41].green, 79 << 7);
    EXPECT_EQ((std::vector<int>{blood[0], blood[70], blood[255]}), (std::vector{40, 41, 9}));
}

} // namespace
