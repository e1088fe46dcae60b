// What of the dialogs must be drawn again, and drawing it.
//
// A dirty area is drawn with its background and all items that it touches. An item that changed alone is
// flagged, and only that one is drawn.

#include "bitmap_dialogs/control_drawing.h"
#include "bitmap_dialogs/open_dialogs.h"
#include "hardware/screen_windows.h"
#include "images/drawing.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

rectangle move_rect(rectangle r, int32_t dx, int32_t dy)
{
    return offset_rect(r, static_cast<int16_t>(dx), static_cast<int16_t>(dy));
}

// A frame around the item shows that it has the focus.
rectangle get_drawn_area(const dialog *owner, const dialog_item &item)
{
    rectangle area = item.bounds;
    return item.id == owner->focus_item ? inset_rect(area, -focus_frame_width, -focus_frame_width) : area;
}

void add_dialog_dirty_area(dialog *owner, const rectangle &area)
{
    rectangle touched;
    if (!(owner->state & dialog_is_visible) || !intersect_rect(owner->bounds, area, touched))
        return;
    include_rect(owner->dirty_area, touched);
    rectangle grown = move_rect(owner->dirty_area, -owner->bounds.left, -owner->bounds.top);
    for (bool goes_on = true; goes_on;) {
        goes_on = false;
        for (const std::unique_ptr<dialog_item> &item : owner->items) {
            const bool is_covered = item->flags & item_needs_redraw && !(item->flags & item_erases_background);
            if (!item->is_visible() || is_covered || !rects_meet(get_drawn_area(owner, *item), grown))
                continue;
            item->flags = static_cast<uint16_t>((item->flags | item_needs_redraw) & ~item_erases_background);
            include_rect(grown, get_drawn_area(owner, *item));
            goes_on = true;
        }
    }
    owner->dirty_area = move_rect(grown, owner->bounds.left, owner->bounds.top);
}

bool needs_drawing(const dialog &it) { return !rect_is_empty(it.dirty_area) || it.state & dialog_has_flagged_items; }

bool is_redrawn_now(const dialog &it) { return it.flags & dialog_is_always_redrawn && !get_modal_dialog(); }

void draw_dialog_background(bitmap &destination, const dialog *owner, const rectangle &clip)
{
    const rectangle whole = {0, 0, rect_height(owner->bounds), rect_width(owner->bounds)};
    if (owner->background_collection != NONE)
        draw_tiled_shape_box(destination, owner->background_collection, owner->background_sequence, 0, whole, &clip, {});
    else if (owner->state & dialog_has_fill_color)
        fill_rect(destination, owner->fill_color, whole, &clip);
}

void draw_item(bitmap &destination, dialog *owner, dialog_item *item)
{
    if (item->flags & item_erases_background)
        draw_dialog_background(destination, owner, item->bounds);
    send_control_message(owner, item, control_draw, {.has_focus = item->id == owner->focus_item, .destination = &destination});
    item->flags &= static_cast<uint16_t>(~(item_needs_redraw | item_erases_background));
}

void draw_dirty_dialog_items(bitmap &destination, dialog *owner)
{
    for (const int covers_others : {0, int{item_covers_others}})
        for (size_t i = 0; i < owner->items.size(); ++i) {
            dialog_item *item = owner->items[i].get();
            if (item->is_visible() && item->flags & item_needs_redraw && (item->flags & item_covers_others) == covers_others)
                draw_item(destination, owner, item);
        }
}

void draw_dialog_clipped(bitmap &screen_bitmap, dialog *owner)
{
    if (is_hardware_pixel_format(screen_bitmap.pixel_format))
        return render_dialog_image(owner);
    bitmap part = get_bitmap_part(screen_bitmap, owner->bounds);
    part.flags = 0;
    draw_dialog(part, owner);
}

} // namespace

void include_rect(rectangle &area, const rectangle &other)
{
    area = {std::min(area.top, other.top), std::min(area.left, other.left), std::max(area.bottom, other.bottom),
        std::max(area.right, other.right)};
}

bool rects_meet(const rectangle &a, const rectangle &b)
{
    rectangle common;
    return intersect_rect(a, b, common);
}

rectangle get_item_area(const dialog *owner, const dialog_item &item)
{
    return move_rect(get_drawn_area(owner, item), owner->bounds.left, owner->bounds.top);
}

// Invalidation.

namespace {

// What a dialog draws anew covers those above it.
void invalidate_dialogs_after(size_t first, rectangle area)
{
    for (size_t i = first; i < open_dialogs.dialogs.size(); ++i) {
        dialog *owner = open_dialogs.dialogs[i].get();
        add_dialog_dirty_area(owner, area);
        if (!rect_is_empty(owner->dirty_area))
            include_rect(area, owner->dirty_area);
    }
}

size_t find_open_dialog(const dialog *owner)
{
    size_t i = 0;
    while (i < open_dialogs.dialogs.size() && open_dialogs.dialogs[i].get() != owner)
        ++i;
    return i;
}

} // namespace

void invalidate_dialogs_from(const dialog *first, const rectangle &area)
{
    invalidate_dialogs_after(find_open_dialog(first), area);
}
void invalidate_dialogs_area(const rectangle &area) { invalidate_dialogs_after(0, area); }

void invalidate_dialog(dialog *owner)
{
    owner->dirty_area = empty_area;
    owner->state &= static_cast<uint16_t>(~dialog_has_flagged_items);
    invalidate_dialogs_from(owner, owner->bounds);
}

void invalidate_all_dialogs()
{
    for (const std::unique_ptr<dialog> &it : open_dialogs.dialogs)
        invalidate_dialog(it.get());
}

void redraw_item(dialog *owner, dialog_item &item)
{
    if (!(item.flags & item_needs_redraw)) // else its background will be new anyway
        item.flags |= item_needs_redraw | item_erases_background;
    owner->state |= dialog_has_flagged_items;
    invalidate_dialogs_after(find_open_dialog(owner) + 1, get_item_area(owner, item));
    for (const std::unique_ptr<dialog_item> &other : owner->items) // an open popup stays on top
        if (other->flags & ~item.flags & item_covers_others && rects_meet(other->bounds, item.bounds))
            redraw_item(owner, *other);
}

void redraw_control(dialog *owner, uint16_t item)
{
    if (dialog_item *found = find_dialog_item(owner, item))
        redraw_item(owner, *found);
}

// Drawing.

void idle_dialogs()
{
    dialogs_in_use guard;
    dialog *modal = get_modal_dialog();
    for (size_t i = 0; i < open_dialogs.dialogs.size(); ++i) {
        dialog *owner = open_dialogs.dialogs[i].get();
        if (modal && owner != modal)
            continue;
        for (size_t n = 0; n < owner->items.size() && !owner->is_closed; ++n) {
            dialog_item *item = owner->items[n].get();
            if (item->flags & item_wants_idle && send_control_message(owner, item, control_idle))
                redraw_item(owner, *item);
        }
    }
}

bool get_dialogs_dirty_bounds(rectangle &bounds, bool &clears_behind)
{
    bounds = empty_area;
    clears_behind = false;
    bool found = false;
    for (const std::unique_ptr<dialog> &it : open_dialogs.dialogs) {
        if (!(it->state & dialog_is_visible))
            continue;
        clears_behind = clears_behind || it->flags & dialog_clears_behind;
        if (!needs_drawing(*it) && !is_redrawn_now(*it))
            continue;
        include_rect(bounds, it->bounds);
        found = true;
    }
    return found;
}

bool draw_dialogs(bitmap &screen_bitmap)
{
    dialogs_in_use guard;
    bool was_drawn = false;
    for (size_t i = 0; i < open_dialogs.dialogs.size(); ++i) {
        dialog *owner = open_dialogs.dialogs[i].get();
        if (!(owner->state & dialog_is_visible))
            continue;
        if (is_redrawn_now(*owner))
            invalidate_dialog(owner);
        if (!needs_drawing(*owner))
            continue;
        if (owner->flags & dialog_blackens_screen)
            fill_rect(screen_bitmap, black_color, get_bitmap_bounds(screen_bitmap), nullptr);
        owner->flags &= static_cast<uint16_t>(~dialog_blackens_screen);
        draw_dialog_clipped(screen_bitmap, owner);
        was_drawn = true;
    }
    return was_drawn;
}

void draw_dialog(bitmap &destination, dialog *owner)
{
    if (!(owner->state & dialog_is_visible) || !needs_drawing(*owner))
        return;
    if (!rect_is_empty(owner->dirty_area))
        draw_dialog_background(destination, owner, move_rect(owner->dirty_area, -owner->bounds.left, -owner->bounds.top));
    draw_dirty_dialog_items(destination, owner);
    owner->dirty_area = empty_area;
    owner->state &= static_cast<uint16_t>(~dialog_has_flagged_items);
    owner->image_has_changed = true;
}

bool rectangle_touches_dialogs(const rectangle &area)
{
    return std::any_of(open_dialogs.dialogs.begin(), open_dialogs.dialogs.end(),
        [&area](const std::unique_ptr<dialog> &it) { return it->state & dialog_is_visible && rects_meet(it->bounds, area); });
}

rectangle get_dialog_overlap(const rectangle &area)
{
    for (const std::unique_ptr<dialog> &it : open_dialogs.dialogs) {
        rectangle common;
        if (it->state & dialog_is_visible && !(it->flags & dialog_is_always_redrawn) &&
            intersect_rect(area, it->bounds, common))
            return move_rect(common, -area.left, -area.top);
    }
    return {};
}

// Images of their own.

void render_dialog_image(dialog *owner)
{
    rectangle screen_area;
    get_screen_rectangle(screen_area);
    if (!intersect_rect(owner->bounds, screen_area, screen_area)) // a layout may ask for more than that
        return;
    const int16_t width = rect_width(screen_area), height = rect_height(screen_area);
    if (!owner->image || owner->image.width != width || owner->image.height != height) {
        owner->image = new_bitmap(width, height, ((width + 1) & ~1) * 2, pixel_format_565);
        invalidate_dialog(owner);
    }
    if (!owner->image)
        return;
    if (owner->flags & dialog_is_always_redrawn)
        std::memset(
            owner->image.pixels, 0, static_cast<size_t>(owner->image.bytes_per_row) * static_cast<size_t>(owner->image.height));
    draw_dialog(owner->image, owner);
}

bool get_dialog_bitmap_info(dialog *owner, dialog_bitmap_iterator &info)
{
    if (!owner || !owner->image)
        return false;
    info = {owner, owner->bounds.left, owner->bounds.top, &owner->image};
    return true;
}

bool next_dialog_with_bitmap(dialog_bitmap_iterator &iterator)
{
    bool is_behind = !iterator.owner;
    for (const std::unique_ptr<dialog> &it : open_dialogs.dialogs) {
        if (is_behind && it->state & dialog_is_visible && get_dialog_bitmap_info(it.get(), iterator))
            return true;
        is_behind = is_behind || it.get() == iterator.owner;
    }
    return false;
}

} // namespace vask
