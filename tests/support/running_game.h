// The whole program, started once for a test program: no window, no sound, a clock that only steps,
// and the least data that it starts with. Tests run its main loop pass by pass.
#pragma once

#include "hardware/screen.h"
#include "images/collections.h"
#include "images/fonts.h"
#include "platform/run_options.h"
#include "render/observer.h"
#include "shell/main_loop.h"
#include "shell/shell.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/media.h"
#include "simulation/world/mesh_file.h"
#include "tests/support/passes.h"
#include "tests/support/tag_store.h"

#include <gtest/gtest.h>
#include <string>
#include <vector>

inline void make_interface_tags()
{
    using namespace vask;
    make_tag("stli"_tag, "in#1"_tag, "language", "0\r...\r ,\r -\r|\r!\r1\r");
    make_tag("stli"_tag, "in05"_tag, "progress", "Loading\rRestoring\rCopying\r");
    make_tag("stli"_tag, "ince"_tag, "connection errors", "Out of step\rLost\r");
    make_tag("stli"_tag, "innn"_tag, "game types", "Type\r");
    make_tag("stli"_tag, "innr"_tag, "game rules", "Rule\r");
    make_tag("stli"_tag, "inne"_tag, "game phases", " \r \rSudden Death\rGame Over\rPlanning\r");
    make_tag("stli"_tag, "ings"_tag, "announcements", "0\r1\r2\r3\r \r5\r6\r7\r8\r9\r10\r");
    make_tag("stli"_tag, "in03"_tag, "report",
        "1 lives\r%d live\r \rDamage\rKills\rLost\r%d slain\rUnit\rSlain\rVeterans\rName\rMaps\rSkill\rdamage %.1f\r"
        "kills %.1f\r \r%s, %s\r%.0f%%\r%s\r%d\r%d of %d\runhurt\rno losses\r");
    make_tag("stli"_tag, "infn"_tag, "formations", "Line\r");
    make_tag("stli"_tag, "insm"_tag, "command modes", "Group\r...\r");
    make_tag("stli"_tag, "insp"_tag, "stored groups", "Stored\r");
    make_tag("stli"_tag, "inrs"_tag, "speeds", "Speed\r0\r1\r2\r3\r4\r5\r6\r7\r8\r9\r");
    make_tag("stli"_tag, "inal"_tag, "alliances", "%s joins %s\r%s leaves %s\ryou\r");

    font_source font = {3, 1, 1, {no_tag, no_tag, no_tag, no_tag}, {}};
    font.glyphs.push_back({'a', 3, 2, 3, 0, 3, std::vector<uint8_t>(6, 0)});
    make_font_tag("font"_tag, font);

    collection_contents pictures;
    color_table colors{};
    colors.color_count = 256;
    pictures.color_tables.push_back(colors);
    int16_t palette = add_collection_bitmap(pictures, "palette", new_bitmap(64, 1, 64, pixel_format_8_bit, 0));
    int16_t instance = add_bitmap_instance(pictures, palette, 0, 0);
    sequence_header header;
    header.view_count = header.frame_count = 1;
    sequence_header toggle = header; // off and on, as check boxes are
    toggle.view_count = 2;
    const int16_t toggle_instances[] = {instance, instance};
    add_collection_sequence(pictures, "palette", header, {&instance, 1});
    add_collection_sequence(pictures, "check box", toggle, toggle_instances);
    add_collection_sequence(pictures, "radio button", toggle, toggle_instances);
    add_collection_sequence(pictures, "cursor", header, {&instance, 1});
    make_collection_tag("stin"_tag, pictures);

    // What all dialogs are made of: every sequence shows the palette.
    for (int sequence = 4; sequence < 21; ++sequence)
        add_collection_sequence(pictures, "dialog part", header, {&instance, 1});
    for (tag dialogs : {"baie"_tag, "imm6"_tag, "inbp"_tag, "innb"_tag, "isb6"_tag, "icb6"_tag})
        make_collection_tag(dialogs, pictures);

    std::string interface(256, 0);
    const tag parts[] = {"stin"_tag, "font"_tag, "font"_tag, "font"_tag, "font"_tag, "font"_tag, "font"_tag, no_tag, no_tag};
    for (size_t i = 0; i < std::size(parts); ++i)
        write_big_endian_32(&interface[i * 4], parts[i]);
    make_tag("inte"_tag, "stin"_tag, "interface", interface);

    std::string layout(12 + 24, 0); // of one button, the way out
    write_big_endian_16(&layout[2], 1);
    write_big_endian_32(&layout[12], "butt"_tag);
    for (size_t end : {8, 10, 32, 34}) // bottom and right, of the dialog and of the button
        write_big_endian_16(&layout[end], 20);
    for (const auto &[dialogs, item] : {std::pair("isb6"_tag, 1), {"qudi"_tag, 1}, {"imm6"_tag, 9}}) {
        write_big_endian_16(&layout[18], static_cast<uint16_t>(item));
        make_tag("bina"_tag, dialogs, tag_to_string(dialogs), layout);
    }

    make_definition_tag(observer_constants_definitions, observer_constants_tag, get_default_observer_constants());
}

// A flat and empty map; what it holds beyond that is filled in before it is written.
inline void make_map_tags(vask::tag map, int16_t submeshes = 2, void (*fill)(vask::mesh_file &mesh) = nullptr)
{
    using namespace vask;
    collection_contents landscape;
    landscape.flags = collection_holds_terrain;
    landscape.color_tables.push_back({.color_count = 256});
    for (int texture = 0; texture < 2 * submeshes * submeshes; ++texture)
        add_collection_bitmap(landscape, "texture", new_bitmap(256, 256, 256, pixel_format_8_bit));
    landscape.blood_table.assign(256, 0);
    landscape.blend_table.assign(65536, 0);
    make_collection_tag(map, landscape);

    if (find_tag("medi"_tag, "dry"_tag) == no_tag_identifier) {
        media_definition media = get_default_media_definition();
        media.collection_reference_tag = "stin"_tag;
        make_definition_tag(media_definitions, "dry"_tag, media);
        make_definition_tag(
            collection_reference_definitions, "stin"_tag, {.collection_tag = "stin"_tag, .permutation_count = 1});
    }

    mesh_file mesh;
    build_new_mesh(mesh, map, "dry"_tag, submeshes, submeshes);
    if (fill)
        fill(mesh);
    tag_identifier mesh_tag = create_local_tag_with_subgroup("mesh"_tag, map, tag_to_string(map), mesh_version);
    EXPECT_TRUE(write_mesh_file(mesh_tag, mesh));
}

struct running_game : testing::Test {
    static inline bool has_sound = false; // for a whole test program

    running_game()
    {
        static temporary_folder folder;
        static bool is_started = false;
        vask::set_drawing_enabled(true);
        if (is_started)
            return;
        is_started = true;
        platform::run_options options = platform::make_unattended({});
        options.has_sound = has_sound;
        options.game_folder = folder.path;
        platform::use_run_options(options);
        vask::initialize_tag_files();
        vask::open_tag_files();
        make_interface_tags();
        make_map_tags(vask::first_map);
        vask::close_tag_files();
        vask::start_program("");
        use_smallest_screen();
        run_passes(1); // the main menu
        vask::start_single_player_map(vask::first_map, false);
        run_passes(1);
    }

    // The pictures made above have this width.
    static void use_smallest_screen()
    {
        vask::screen_settings settings;
        vask::load_screen_settings(settings);
        settings.mode = static_cast<uint16_t>(vask::get_screen_device(0)->mode_count - 1);
        vask::save_screen_settings(settings);
        vask::apply_screen_settings();
    }

    // Passes until the world has come that far.
    static void run_to(int32_t game_time)
    {
        for (int32_t pass = 0; pass < 100000 && vask::game_data->game_time < game_time; ++pass)
            vask::run_main_loop_pass();
        EXPECT_GE(vask::game_data->game_time, game_time);
    }
};
