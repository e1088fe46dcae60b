// Damaged maps, buildings, scenery and objects must be refused or stand there somehow, never end in a
// crash or a hang.
//
//     cmake --preset fuzz && cmake --build build/fuzz --target fuzz_maps
//     build/fuzz/fuzz_maps -close_fd_mask=2 -max_total_time=600 -timeout=5

#include "render/renderer.h"
#include "tests/fuzz/spoilt_tags.h"
#include "tests/support/small_map.h"
#include "tests/support/without_test.h"

#include <cstdint>

using namespace vask;

namespace {

struct fuzzed_map : small_map {
    spoilt_tags tags;
    owned_bitmap frame = new_bitmap(96, 72, 0, pixel_format_565);

    fuzzed_map()
    {
        initialize_renderer();
        add_scenery_definition("tree"_tag, scenery_marks_terrain_impassable | scenery_is_solid, 1);
        add_house("hous"_tag, 2);
        const int16_t tree = add_palette_entry(marker_scenery, "tree"_tag), house = add_palette_entry(marker_model, "hous"_tag);
        for (int32_t i = 0; i < 6; ++i)
            add_marker(marker_scenery, tree, 12000 + i * 700, 14000 + i * 300);
        add_marker(marker_model, house, 512 * 26, 512 * 30);
        add_marker(marker_model, house, 512 * 63, 512 * 63);
        for (int32_t row = 0; row < mesh.rows() * 8; ++row)
            for (const int32_t x : {20 * 8, 30 * 8, mesh.columns() * 8})
                mesh.media_coverage.push_back(static_cast<uint16_t>(x));
        for (int32_t i = 0; i < std::ssize(mesh.cells); ++i)
            if (i % 64 > 20 && i % 64 < 30)
                mesh.cells[static_cast<size_t>(i)].flags |= cell_has_media_mask | cell_is_reflective;
        EXPECT_TRUE(start_map());
        dispose_map();
        for (const auto &[group, subgroup] :
            {std::pair{"mesh"_tag, "map "_tag}, {"mode"_tag, "hous"_tag}, {"geom"_tag, "hous"_tag}, {"scen"_tag, "tree"_tag},
                {"obje"_tag, "tree"_tag}, {"medi"_tag, "dry "_tag}, {"core"_tag, "post"_tag}})
            tags.add(find_tag(group, subgroup));
        clear_pending_error();
    }

    void run()
    {
        prepare_for_map();
        if (initialize_mesh_for_new_map("map "_tag)) {
            reset_map_markers();
            place_map_markers();
            place_map_connectors();
            let_things_happen();
            draw();
        }
        dispose_map();
        dispose_renderer_for_map();
    }

private:
    void let_things_happen()
    {
        for (int32_t i = 0; i < 8; ++i)
            add_bare_object(
                {11000 + i * 1000, 15000, 900}, {static_cast<int16_t>(i * 60 - 200), static_cast<int16_t>(90 - i * 20), 40});
        for (int32_t tick = 0; tick < 40; ++tick) {
            for (int16_t index = 0; index < objects.high_water_count; ++index)
                if (objects.get(index)) {
                    animate_object(index);
                    move_object(index);
                }
            update_model_animations();
            update_animated_scenery();
            update_connectors();
        }
    }

    void draw()
    {
        initialize_renderer_for_new_map();
        view_data view;
        view.destination = &frame;
        view.pitch = 60620;
        for (const angle yaw : {angle{0}, quarter_circle, angle{40000}}) {
            view.yaw = yaw;
            view.camera = {512 * 26, 512 * 26, 3000};
            render_view(view);
        }
    }
};

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    static without_test<fuzzed_map> map;
    map.tags.spoil(data, size, replace_byte);
    map.run();
    clear_pending_error();
    return 0;
}
