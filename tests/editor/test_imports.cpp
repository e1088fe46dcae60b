#include "editor/bitmap_import.h"
#include "editor/font_import.h"
#include "editor/main_frame.h"
#include "editor/map_list_handler.h"
#include "editor/mesh_lighting.h"
#include "editor/plate_extraction.h"
#include "editor/tag_commands.h"
#include "editor/tag_name_cache.h"
#include "simulation/world/mesh_file.h"
#include "tests/editor/editor_test.h"

#include <QAction>
#include <fstream>

using namespace vask;
using namespace vask::editor;

namespace {

uint8_t get_test_pixel(int32_t x, int32_t y) { return static_cast<uint8_t>(1 + (x + 3 * y) % 15); }

// Colour i of its 16 is red i, green 2 i, blue 3 i.
std::string make_bmp(int32_t width, int32_t height, int32_t info_size = 40, int32_t depth = 8)
{
    const int32_t fields[] = {0, 0, 14 + info_size + 64, info_size, width, height, depth << 16 | 1, 0, 0, 0, 0, 16, 0};
    std::string file = "BM" + std::string(reinterpret_cast<const char *>(fields), sizeof(fields));
    file.resize(14 + info_size);
    for (char i = 0; i < 16; ++i)
        file += {static_cast<char>(3 * i), static_cast<char>(2 * i), i, 0};
    for (int32_t row = 0; row < std::abs(height); ++row)
        for (int32_t x = 0; x < (width + 3) / 4 * 4; ++x)
            file += static_cast<char>(get_test_pixel(x, height < 0 ? row : height - 1 - row));
    return file;
}

struct imports : editor_test {
    void choose_file(const std::string &name, const std::string &content)
    {
        chosen_file = folder.path + "/" + name;
        std::ofstream(chosen_file) << content;
    }
    tag_identifier import_file(bitmap_kind kind, const std::string &name, const std::string &content)
    {
        choose_file(name, content);
        return import_map_bitmap(kind);
    }
};

} // namespace

TEST_F(imports, bitmaps_become_collections_of_their_kinds_size)
{
    const struct {
        bitmap_kind kind;
        int32_t width, height, info_size;
        int16_t stored_width, stored_height;
    } cases[] = {{overhead_map_bitmap, 256, 256, 40, 128, 128}, {netmap_preview_bitmap, 101, -50, 40, 377, 190},
        {plugin_icon_bitmap, 500, 7, 124, 415, 120}};
    for (const auto &it : cases) {
        const std::string name = std::to_string(it.kind) + ".bmp";
        const std::string data = read_tag(import_file(it.kind, name, make_bmp(it.width, it.height, it.info_size)));
        collection_contents contents;
        std::string fault;
        ASSERT_TRUE(decode_collection({data.begin(), data.end()}, contents, fault)) << fault;
        const bitmap &image = contents.bitmaps.at(0);
        ASSERT_EQ(get_bitmap_bounds(image), (rectangle{0, 0, it.stored_height, it.stored_width}));
        for (int32_t y = 0; y < image.height; ++y)
            for (int32_t x = 0; x < image.width; ++x)
                ASSERT_EQ(
                    *get_bitmap_pixel_address(image, x, y), x < it.width && y < std::abs(it.height) ? get_test_pixel(x, y) : 0);
        EXPECT_EQ(contents.color_tables[0].colors[5], (rgb_color{5 << 8, 10 << 8, 15 << 8, 0}));
        EXPECT_STREQ(contents.sequences.back().name, "fire upon the deep");
        EXPECT_EQ(contents.instances.at(0).origin_x, it.stored_width / 2);

        const bool is_preview = it.kind == netmap_preview_bitmap;
        EXPECT_EQ(read_big_endian_32(&data[148]), is_preview ? 2400u : 2272u); // the shadow
        EXPECT_EQ(contents.bitmaps[0].stored_offset, 320u + (is_preview ? 2608 : 2416));
        EXPECT_EQ(read_big_endian_32(&data[100]), data.size() - 320 - 128); // its reference comes last
    }
    import_file(plugin_icon_bitmap, "second.bmp", make_bmp(4, 4));
    EXPECT_STREQ(get_tag_name(find_tag(collection_group, plugin_icon_code)), "second.bmp");
    import_file(plugin_icon_bitmap, "1.bmp", make_bmp(4, 4));
    EXPECT_STREQ(get_tag_name(find_tag(collection_group, plugin_icon_code)), "icon 1.bmp") << "a preview has the name";
    EXPECT_EQ(count_tags_of_group(collection_group), 3);
    EXPECT_TRUE(messages.empty());
}

TEST_F(imports, the_frames_commands_import_their_kinds_and_dialogs_offer_them_at_once)
{
    const CQuillonFrameWnd frame(false);
    const auto get_last_offered_width = [] {
        const std::string data = read_tag(find_tag(collection_group, GetNameCache().Find(collection_group)->back().subgroup));
        return data.empty() ? 0 : read_big_endian_16(&data[data.size() - 128 + 76]); // in the bitmap's reference
    };
    choose_file("a.bmp", make_bmp(4, 4));
    frame.get_command(import_overhead_map_command)->trigger();
    EXPECT_EQ(get_last_offered_width(), 128);

    answer = false;
    frame.get_command(import_netmap_preview_command)->trigger();
    EXPECT_EQ(messages.back(), "Replace existing \"a.bmp\"?");
    EXPECT_EQ(get_last_offered_width(), 128);
    answer = true;
    frame.get_command(import_netmap_preview_command)->trigger();
    EXPECT_EQ(get_last_offered_width(), 377);

    choose_file("b.bmp", make_bmp(4, 4));
    in_next_dialog([](QWidget *plugin) {
        click(plugin, "Change...");
        EXPECT_EQ(get_text(plugin, "Icon:"), "b.bmp");
    });
    frame.get_command(build_plugin_command)->trigger();
    EXPECT_EQ(get_last_offered_width(), 415);
}

TEST_F(imports, other_files_are_refused_with_a_word)
{
    const std::string good = make_bmp(8, 8), invalid = "is not a valid bitmap file!",
                      unsupported = "uncompressed Windows bitmaps";
    const std::pair<std::string, std::string> cases[] = {{"", invalid}, {"BA" + good.substr(2), invalid},
        {good.substr(0, 30), invalid}, {good.substr(0, good.size() - 1), invalid}, {make_bmp(0, 8), invalid},
        {std::string(good).replace(18, 8, "\xFF\xFF\xFF\x7F\xFF\xFF\xFF\x7F"), invalid},
        {std::string(good).replace(14, 4, "\xF0\xFF\xFF\xFF"), invalid}, {make_bmp(8, 8, 40, 24), unsupported},
        {std::string(good).replace(30, 1, "\1"), unsupported}};
    for (const auto &[content, message] : cases) {
        messages.clear();
        EXPECT_EQ(import_file(overhead_map_bitmap, "bad.bmp", content), no_tag_identifier);
        EXPECT_TRUE(messages.at(0).ends_with(message)) << messages[0];
    }
    EXPECT_EQ(count_tags_of_group(collection_group), 0);
}

TEST_F(imports, a_font_has_every_character_under_its_game_code)
{
    in_next_dialog([](QWidget *dialog) {
        choose(dialog, "Font:", "DejaVu Sans");
        move_slider(dialog, "Size:", 12);
        for (const char *item : {"Bold", "Antialiased", "All Caps", "OK"})
            click(dialog, item);
        in_next_dialog([](QWidget *naming) { click(naming, IDOK); });
    });
    const tag_identifier made = run_new_tag("font"_tag);
    EXPECT_STREQ(get_tag_name(made), "dejavu sans bold antialiased");

    const std::string data = read_tag(made);
    std::vector<font_character> characters;
    ASSERT_TRUE(split_characters({reinterpret_cast<const uint8_t *>(&data.at(64)), data.size() - 64},
        static_cast<int32_t>(read_big_endian_32(&data[12])), characters));
    std::map<uint16_t, std::vector<uint8_t>> pixels;
    for (const font_character &it : characters)
        pixels[it.code].assign(it.pixels, it.pixels + it.width * it.height);
    EXPECT_EQ(pixels.size(), characters.size());
    EXPECT_NEAR(characters[0].height, 19, 1);
    EXPECT_EQ(pixels.at('a'), pixels.at('A'));
    EXPECT_EQ(std::ranges::min(pixels.at(' ')), 255);
    EXPECT_EQ(std::ranges::min(pixels.at(0xA7)), 0); // the sharp s
    EXPECT_GT(std::ranges::count_if(pixels.at('O'), [](uint8_t grey) { return grey % 255; }), 8);
    EXPECT_FALSE(pixels.contains(0xAD));

    EXPECT_EQ(reduce_glyph({'x', 5, 5, 4, 0, 0, std::vector<uint8_t>(20)}).pixels, (std::vector<uint8_t>{0, 191}));
}

TEST(plate_extraction, cuts_the_shapes_between_the_borders)
{
    std::string drawing = ".#t....."
                          "########"
                          ".AB#C.D."
                          ".At#.E.."
                          "######.#"
                          "..F.....";
    std::string light(drawing.size(), 0);
    light[42] = 9;
    const auto as_plate = [](std::string &pixels) {
        return bitmap{.width = 8, .height = 6, .bytes_per_row = 8, .pixels = reinterpret_cast<uint8_t *>(pixels.data())};
    };
    const bitmap plate = as_plate(drawing), light_plate = as_plate(light);
    extraction_job job = {plate_has_colors, &plate, nullptr, &light_plate, 3, 1000};
    extract_shapes(job);
    ASSERT_EQ(job.references.size(), 3u);
    EXPECT_STREQ(job.references[1].name, "bitmap #1 (#3,#2)");
    const auto get_stored = [&](size_t shape, size_t start) {
        return to_text(job.data).substr(job.references[shape].offset + start, job.references[shape].size - start);
    };
    EXPECT_EQ(get_stored(0, 56), "ABA.");
    EXPECT_EQ(get_stored(1, 56),
        std::string("\0\2\0\2\0\0\0\1\0\2\0\3CD"
                    "\0\1\0\1\0\1\0\2E\0",
            24));
    EXPECT_EQ(get_stored(2, 52),
        "\x09"
        "F");
    EXPECT_EQ(get_stored(0, 7)[0], bitmap_is_power_of_two | bitmap_has_transparent_index);
    EXPECT_TRUE(decode_bitmap(std::span(job.data).subspan(job.references[1].offset)));
    for (const char *line : {"BROKEN AT (#6,#4)", "EXTRACTING ROW (#2,#4)", "bounds (#4,#2) (#7,#4)", "50.000% (#3) background",
             "#3/#3 shapes (100.000%)"})
        EXPECT_NE(job.report.find(line), std::string::npos) << line << "\n" << job.report;
    EXPECT_FALSE(job.warned);

    extraction_job limited = {plate_has_colors, &plate, nullptr, nullptr, 1, 1000};
    extract_shapes(limited);
    EXPECT_TRUE(limited.warned && limited.references.size() == 1);
    drawing[2] = '#';
    extract_shapes(limited);
    EXPECT_EQ(limited.error, transparent_is_border);
}

TEST(mesh_lighting, shadows_come_from_higher_cells_inside_the_map)
{
    const mesh_lighting_definition &lighting = get_mesh_lighting_default();
    EXPECT_EQ(get_shadow_reach(lighting), (std::array<int16_t, 4>{-66, -66, 0, 0}));
    std::vector<int16_t> heights(16);
    std::vector<cell_normal> normals(16, {0, 0, 16384});
    heights[0] = heights[3] = 500;
    normals[0] = normals[3] = {16384, 0, 0};
    EXPECT_EQ(shade_cell_with_shadow(lighting, 4, heights, normals, 10), 0);
    EXPECT_EQ(shade_cell_with_shadow(lighting, 4, heights, normals, 8), 52480); // not around the edge to cell 3
    EXPECT_EQ(shade_cell_with_shadow(lighting, 4, heights, normals, 1), 52480);
}

TEST_F(editor_test, the_map_list_shows_more_while_keys_are_held)
{
    const uint32_t flags[] = {map_is_complete | 1, 1, map_is_complete | 2, map_is_complete | map_is_training_map | 1};
    for (uint32_t i = 0; i < std::size(flags); ++i)
        make_record_tag("mesh"_tag, "70 a"_tag + i, mesh_header{.flags = flags[i]}, mesh_header_codes, 11);
    ASSERT_EQ(list_maps(1, false, true).size(), 1u);
    EXPECT_EQ(list_maps(1, false, false)[0].number, 70);
    EXPECT_EQ(list_maps(1, true, false).size(), 2u);
    EXPECT_EQ(list_maps(1, true, true).size(), 3u);
}
