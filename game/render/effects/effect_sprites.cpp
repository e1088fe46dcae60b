#include "render/effects/effect_sprites.h"

namespace vask {

bitmap_rectangle get_effect_sprite_rectangle(const view_data &view, const effect_sprite &sprite)
{
    const bitmap_instance &instance = sprite.instance;
    const screen_scale scale(view, sprite.place);
    auto get_x = [&](int32_t offset) { return scale.get_x(offset * sprite.width_scale >> 8); };
    auto get_y = [&](int32_t offset) { return scale.get_y(offset * sprite.height_scale >> 8); };
    const int32_t top = sprite.is_flipped ? -instance.bottom : instance.top,
                  bottom = sprite.is_flipped ? -instance.top : instance.bottom;
    return {get_x(instance.left), get_y(top), get_x(instance.right), get_y(bottom), sprite.place.z};
}

void add_effect_sprite(const view_data &view, const effect_sprite &sprite)
{
    const bitmap_rectangle r = get_effect_sprite_rectangle(view, sprite);
    if (!is_on_screen(view, r))
        return;
    static render_list made;
    made.clear();
    add_bitmap_rectangle_to_render_list(
        sprite.instance, made, sprite.collection, static_cast<uint8_t>(sprite.color_table), sprite.transparency, r);
    if (made.empty())
        return;
    render_item *item = made.front();
    item->flags |= render_item_is_not_dithered;
    if (sprite.is_flipped)
        item->flags ^= render_item_is_upside_down;
    if (sprite.is_reflected) {
        item->flags |= render_item_is_in_second_pass;
        item->shade_level = reflected_shade_level;
    }
    insert_render_item_by_depth(*view.buckets, item);
}

} // namespace vask
