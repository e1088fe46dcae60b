#include "interface/drag_display.h"

#include "cseries/world_math.h"
#include "images/drawing.h"
#include "images/interface_definition.h"
#include "interface/selection.h"
#include "interface/selection_orders.h"
#include "render/scene.h"

#include <algorithm>
#include <span>

namespace vask {

namespace {

constexpr uint16_t box_transparency = 32768, inside_transparency = 54613;

void collect_interface_items(const view_data &view, const visible_cell_rows &, render_list &list)
{
    rectangle box;
    if (!get_selection_drag_box(box))
        return;
    rgb_color color;
    get_interface_color(selection_color, color);
    box_part parts[5];
    int32_t count = split_selection_box(
        box, view.width, view.height, view.flags & view_has_low_resolution ? 1 : 2, view.device != 0, parts);
    for (const box_part &part : std::span(parts, static_cast<size_t>(count))) {
        render_item *item = new_render_item(filled_rectangle_item);
        if (!item)
            return;
        item->flags = render_item_shows_nothing;
        item->transparency = part.is_inside ? inside_transparency : box_transparency;
        item->rectangle.left = part.area.left;
        item->rectangle.top = part.area.top;
        item->rectangle.right = part.area.right;
        item->rectangle.bottom = part.area.bottom;
        item->rectangle.color = part.is_inside ? black_color : color;
        list.push_back(item);
    }
}

world_point3d move_point(const world_point3d &point, int32_t distance, int32_t direction)
{
    return {point.x + distance * cosine_of(direction) / trig_one, point.y + distance * sine_of(direction) / trig_one, point.z};
}

void fill_world_polygon(const view_data &view, const rgb_color &color, std::span<const world_point3d> points)
{
    point2d corners[4];
    for (size_t i = 0; i < points.size(); ++i) {
        const view_point seen = transform_world_point_to_view(view, points[i]);
        if (seen.z >= 0)
            return; // beside or behind the eye
        float x = view.center_x - static_cast<float>(view.horizontal_focal_length * seen.x) / seen.z;
        float y = view.center_y + static_cast<float>(view.vertical_focal_length * seen.y) / seen.z;
        auto cut = [](float value) { return static_cast<int16_t>(std::clamp(value, -32768.0f, 32767.0f)); };
        corners[i] = {cut(x), cut(y)};
    }
    fill_polygon(*view.destination, color, {corners, points.size()}, nullptr);
}

void draw_interface_hud(const view_data &view)
{
    selection_order_drag drag;
    if (!get_selection_order_drag(drag))
        return;
    angle facing = get_direction(drag.start, drag.end);
    if (drag.is_on_object)
        draw_selection_order_markers(view, facing);
    else
        draw_facing_arrow(view, drag.start, facing);
}

} // namespace

void draw_facing_arrow(const view_data &view, const world_point3d &start, angle facing)
{
    rgb_color color;
    get_interface_color(selection_color, color);
    const world_point3d left = move_point(start, 32, facing + quarter_circle),
                        right = move_point(start, 32, facing - quarter_circle);
    const world_point3d shaft[] = {left, move_point(left, 768, facing), move_point(right, 768, facing), right};
    fill_world_polygon(view, color, shaft);
    const world_point3d tip = move_point(start, 896, facing);
    const world_point3d head[] = {
        tip, move_point(tip, 256, facing + half_circle + 4096), move_point(tip, 256, facing + half_circle - 4096)};
    fill_world_polygon(view, color, head);
}

int32_t split_selection_box(
    const rectangle &box, int16_t view_width, int16_t view_height, int16_t border, bool has_inside, box_part (&parts)[5])
{
    // A drag runs in any direction.
    const auto [left, right] = std::minmax(box.left, box.right);
    const auto [top, bottom] = std::minmax(box.top, box.bottom);
    auto hold = [](int32_t value, int32_t limit) { return static_cast<int16_t>(std::clamp(value, 0, limit)); };
    rectangle held = {hold(top, view_height), hold(left, view_width), hold(bottom, view_height), hold(right, view_width)};

    if (right - left <= 2 * border || bottom - top <= 2 * border) {
        if (held.right - held.left < border) {
            held.left = hold(held.left, view_width - border);
            held.right = static_cast<int16_t>(held.left + border);
        }
        if (held.bottom - held.top < border) {
            held.top = hold(held.top, view_height - border);
            held.bottom = static_cast<int16_t>(held.top + border);
        }
        parts[0] = {held, false};
        return 1;
    }

    int16_t inner_left = static_cast<int16_t>(left + border), inner_right = static_cast<int16_t>(right - border);
    int16_t inner_top = static_cast<int16_t>(top + border), inner_bottom = static_cast<int16_t>(bottom - border);
    parts[0] = {{top, left, inner_top, right}, false};
    parts[1] = {{inner_bottom, left, bottom, right}, false};
    parts[2] = {{inner_top, left, inner_bottom, inner_left}, false};
    parts[3] = {{inner_top, inner_right, inner_bottom, right}, false};
    parts[4] = {inset_rect(held, border, border), true};
    return has_inside ? 5 : 4;
}

void initialize_drag_display()
{
    add_scene_collector(0, collect_interface_items);
    add_post_draw_hook(0, draw_interface_hud);
}

} // namespace vask
