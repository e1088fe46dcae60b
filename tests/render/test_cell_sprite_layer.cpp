#include "tests/support/rendered_map.h"

#include "render/effects/cell_sprite_layer.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/units/monster_visibility.h"

#include <utility>

using namespace vask;

namespace {

struct cell_sprite_layer : rendered_map {
    cell_sprite_layer()
    {
        static bool is_collected = false;
        if (!std::exchange(is_collected, true))
            add_scene_collector(0, [](const view_data &seen_from, const visible_cell_rows &rows, render_list &) {
                render_cell_sprite_layer(seen_from, rows);
            });
        initialize_visibility();
        initialize_local_projectiles();
        initialize_local_projectiles_for_new_map();
    }
    ~cell_sprite_layer() override
    {
        clear_cell_sprite_layer();
        dispose_visibility();
        dispose_local_projectiles();
    }
};

TEST_F(cell_sprite_layer, hangs_over_unseen_ground_while_it_is_on)
{
    start_map();
    look_at(64, 64, 0);
    auto count_clouds = [&] { return draw(), count(red_figure); };
    local_projectile_group_definition cloud = get_default_local_projectile_group_definition();
    cloud.collection_reference_tag = "figs"_tag;
    cloud.flight_sequence = 0;
    cloud.scale = {256, 0};
    make_definition_tag(local_projectile_group_definitions, "clod"_tag, cloud);
    cell_sprite_layer_group = load_local_projectile_group_definition("clod"_tag);
    ASSERT_TRUE(cell_sprite_layer_is_on());
    EXPECT_EQ(count_clouds(), 0) << "all is seen";

    initialize_visibility_for_new_map();
    EXPECT_GT(count_clouds(), 320 * 240 / 10);
    clear_cell_sprite_layer();
    EXPECT_EQ(count_clouds(), 0);
}

} // namespace
