#include "images/interface_definition.h"
#include "interface/selected_units.h"
#include "render/object_rendering.h"
#include "render/renderer.h"
#include "tests/support/played_battle.h"

using namespace vask;

namespace {

// A swordsman of each side in front of the camera. An interface colour's red is its number.
struct unit_overlays : played_battle {
    unit_overlays()
    {
        start_battle({{swordsman, 0, 76, 62}, {swordsman, 1, 90, 63}});
        wait(8);
        for (uint8_t color = 0; color <= other_object_color; ++color) {
            get_interface_bitmap(0)->pixels[color] = color;
            get_collection_color_table(get_interface_collection())->colors[color] = {color, 0, 0, 0};
        }
    }

    // In the order in which they are made: the box first.
    static std::vector<item_rectangle> draw_overlays(int16_t unit)
    {
        for (const int16_t index : {0, 1}) {
            get_body(monsters[index]).flags &= ~object_respects_visibility;
            set_unit_highlight(index, highlight_selected, index == unit);
        }
        owned_bitmap frame = new_bitmap(320, 240, 0, pixel_format_565);
        view_data view;
        build_observer_view(view, 0);
        view.destination = &frame;
        view.flags |= view_is_demo;
        render_view(view);
        std::vector<item_rectangle> rectangles;
        for (const render_item *item : *get_current_render_list())
            if (item->kind == filled_rectangle_item)
                rectangles.insert(rectangles.begin(), item->rectangle);
        return rectangles;
    }
};

TEST_F(unit_overlays, a_box_s_colour_tells_whose_the_unit_is)
{
    const struct {
        int16_t unit, game_type;
        uint16_t status;
        interface_color color;
        bool has_second_box;
    } cases[] = {
        {0, scoring_hunting, 0, own_unit_color, false},
        {1, scoring_hunting, 0, enemy_color, false},
        {0, scoring_hunting, monster_is_berserk, ally_color, false},
        {1, scoring_hunting, monster_is_unscored, ally_color, false},
        {0, scoring_hunting, monster_is_target | monster_is_key_unit, enemy_color, false},
        {0, scoring_assassination, monster_is_target | monster_is_key_unit, own_unit_color, true},
        {1, scoring_assassination, monster_is_key_unit, enemy_color, false},
    };
    const auto game_type = game_data->net_game_type;
    for (const auto &it : cases) {
        SCOPED_TRACE(&it - cases);
        game_data->net_game_type = it.game_type;
        monsters[it.unit].status_flags = it.status;
        const std::vector<item_rectangle> rectangles = draw_overlays(it.unit);
        ASSERT_GE(rectangles.size(), 4u);
        EXPECT_EQ(rectangles[0].color.red, it.color);
        EXPECT_EQ(std::ranges::count(rectangles, rgb_color{65535, 32767, 0, 0}, &item_rectangle::color), 4 * it.has_second_box);
    }
    game_data->net_game_type = game_type;
}

TEST_F(unit_overlays, mana_is_a_bar_above_the_box)
{
    monster_definitions.get_for_change(monsters[0].definition)->maximum_mana = 1000;
    monsters[0].mana = 500;
    const std::vector<item_rectangle> rectangles = draw_overlays(0);
    ASSERT_GT(rectangles.size(), 4u);
    const item_rectangle &top_edge = rectangles.front(), &bar = rectangles.back();
    EXPECT_EQ(bar.color, (rgb_color{0, 0, 65535, 0}));
    EXPECT_EQ(bar.bottom, top_edge.top - 2);
    EXPECT_EQ(bar.right - top_edge.left, (top_edge.right - top_edge.left) / 2);
}

} // namespace
