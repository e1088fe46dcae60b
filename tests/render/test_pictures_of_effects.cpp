#include "tests/support/rendered_map.h"

#include "render/effects/cell_sprite_layer.h"
#include "simulation/effects/lightning.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/units/monster_visibility.h"

#include <algorithm>
#include <utility>

using namespace vask;

namespace {

bool is_reflection(const render_item *item) { return item->flags & render_item_is_in_second_pass; }

// The camera looks along y at the pond's middle.
struct pictures_of_effects : rendered_map {
    static constexpr world_point3d above_pond = {pond_column * world_one, pond_row *world_one, 768};
    static constexpr int16_t wall_sequence = 2;

    pictures_of_effects()
    {
        initialize_local_projectiles();
        initialize_local_projectiles_for_new_map();
        initialize_lightning();
        initialize_lightning_for_new_map();
        add_pond();
        start_map();
        look_at(pond_column, pond_row, 90);
    }
    ~pictures_of_effects() override
    {
        dispose_lightning();
        dispose_local_projectiles();
    }

    // A group of one projectile that stays where it is.
    int16_t add_spark(uint32_t flags, int16_t sequence)
    {
        local_projectile_group_definition spark = get_default_local_projectile_group_definition();
        spark.collection_reference_tag = "figs"_tag;
        spark.flight_sequence = sequence;
        spark.flags = flags;
        spark.scale = {256, 0};
        spark.target_number = {1, 0};
        spark.radius = {0, 0};
        make_definition_tag(local_projectile_group_definitions, ++last_code, spark);
        return new_local_projectile_group(
            {.definition = load_local_projectile_group_definition(last_code), .center = above_pond});
    }
    tag last_code = "spka"_tag;
};

TEST_F(pictures_of_effects, a_spark_is_mirrored_and_casts_a_shadow_as_its_group_says)
{
    const struct {
        uint32_t flags;
        int32_t pictures, reflections;
        uint16_t shadow;
    } cases[] = {{0, 1, 0, 49151}, {projectiles_are_reflected, 1, 1, 49151}, {projectiles_ignore_ground, 1, 0, 65535},
        {projectiles_lie_on_media, 0, 1, 0}};
    for (const auto &it : cases) {
        SCOPED_TRACE(it.flags);
        const int16_t group = add_spark(it.flags, 0);
        draw();
        const auto items = get_items(bitmap_item);
        EXPECT_EQ(std::ssize(items), it.pictures + it.reflections);
        EXPECT_EQ(std::ranges::count_if(items, is_reflection), it.reflections);
        EXPECT_EQ(view.shadows->empty() ? 0 : view.shadows->front().intensity, it.shadow);
        const point2d under_water = find_on_screen({above_pond.x, above_pond.y, -above_pond.z - 200});
        EXPECT_EQ(get_thing_at(under_water.x, under_water.y), it.flags & projectiles_are_reflected ? red_figure : water);
        delete_local_projectile_group(group);
    }
}

TEST_F(pictures_of_effects, a_streak_trails_behind_its_spark_and_so_does_its_reflection)
{
    get_sequence_instance(figures, wall_sequence, 0, 0)->flags |= instance_is_streak; // 320 long and wide
    const int16_t group = add_spark(projectiles_are_reflected, wall_sequence);
    draw();
    for (const angle facing : {angle{0}, angle{half_circle}}) {
        local_projectiles[local_projectile_groups[group].first_projectile].facing = facing;
        draw();
        const int32_t behind = facing ? 160 : -160;
        for (const render_item *item : get_items(sprite_triangle_item)) {
            const auto get_x = [](const vertex_entry &corner) { return corner.vertex->position.x; };
            const auto [left, right] = std::ranges::minmax(item->corners, {}, get_x);
            const view_point middle = transform_world_point_to_view(view, {above_pond.x + behind, above_pond.y, above_pond.z});
            EXPECT_NEAR((get_x(left) + get_x(right)) / 2, middle.x, 2) << facing;
            EXPECT_FALSE(item->flags & render_item_is_culled);
        }
        EXPECT_EQ(get_items(sprite_triangle_item).size(), 4u);
        EXPECT_EQ(std::ranges::count_if(get_items(sprite_triangle_item), is_reflection), 2);
    }
}

TEST_F(pictures_of_effects, an_object_that_is_a_streak_lies_along_its_flight)
{
    get_sequence_instance(figures, wall_sequence, 0, 0)->flags |= instance_is_streak;
    const int16_t arrow = add_figure(red_figure, above_pond.x, above_pond.y - 5 * world_one);
    set_object_sequence(arrow, wall_sequence);
    const auto find_middle = [&](int32_t speed) {
        objects[arrow].velocity.i = speed;
        draw();
        EXPECT_FALSE(get_items(sprite_triangle_item).empty());
        float sum = 0;
        for (const render_item *item : get_items(sprite_triangle_item))
            for (const vertex_entry &corner : item->corners)
                sum += corner.vertex->position.x;
        return sum / static_cast<float>(3 * get_items(sprite_triangle_item).size());
    };
    EXPECT_NEAR(std::abs(find_middle(50) - find_middle(-50)), 320, 4) << "it trails by its length, however fast it flies";
}

TEST_F(pictures_of_effects, the_water_mirrors_a_bolt)
{
    lightning_definition definition = get_default_lightning_definition();
    definition.collection_reference_tag = "figs"_tag;
    definition.main_sequence = definition.fork_sequence = wall_sequence;
    definition.flags = 0;
    definition.velocity = 512;
    definition.copies = 1;
    make_definition_tag(lightning_definitions, "bolt"_tag, definition);
    const int16_t bolt = new_lightning({.definition = load_lightning_definition("bolt"_tag),
        .origin = {above_pond.x - 1024, above_pond.y, 400},
        .end = {above_pond.x + 1024, above_pond.y, 400}});
    ASSERT_NE(bolt, NONE);
    lightning_bolts[bolt].age = 100;
    for (const uint32_t flags : {0u, uint32_t{view_has_no_reflections}}) {
        draw(flags);
        const auto items = get_items(sprite_triangle_item);
        ASSERT_FALSE(items.empty());
        EXPECT_EQ(std::ranges::any_of(items, is_reflection), flags == 0);
    }
}

struct cell_sprite_layer : pictures_of_effects {
    cell_sprite_layer()
    {
        static bool is_collected = false;
        if (!std::exchange(is_collected, true))
            add_scene_collector(0, [](const view_data &seen_from, const visible_cell_rows &rows, render_list &) {
                render_cell_sprite_layer(seen_from, rows);
            });
        initialize_visibility();
    }
    ~cell_sprite_layer() override
    {
        clear_cell_sprite_layer();
        dispose_visibility();
    }
};

TEST_F(cell_sprite_layer, hangs_over_unseen_ground_while_it_is_on)
{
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
