#include "bitmap_dialogs/list_engine.h"

#include "bitmap_dialogs/control_drawing.h"
#include "cseries/bit_vectors.h"
#include "cseries/sorting.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "images/interface_definition.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

constexpr int16_t scroll_bar_sequence = 0, scroll_bar_background_sequence = 4;
constexpr int16_t arrow_height = 14, thumb_height = 14;
constexpr int32_t maximum_row_size = 65535;

enum scroll_bar_view : int16_t { plain_part, held_part, part_is_not_needed };

int32_t get_view_height(const list_engine &list) { return rect_height(list.bounds) - 2 * list.vertical_margin; }
int32_t get_rows_height(const list_engine &list)
{
    return list.rows.empty() ? 0 : list.rows.back().top + list.rows.back().height;
}
int32_t get_scroll_limit(const list_engine &list) { return std::max(0, get_rows_height(list) - get_view_height(list)); }

// Above rows that don't fill the view and are aligned to its bottom.
int32_t get_free_height(const list_engine &list)
{
    return list.options & list_is_bottom_aligned ? std::max(0, get_view_height(list) - get_rows_height(list)) : 0;
}

void list_update_scroll_state(list_engine &list)
{
    set_flags(list.options, list_needs_scroll_bar, get_scroll_limit(list) > 0);
    list_set_scroll_position(list, list.scroll_position);
}

// From a row on: those before it stand as they stood.
void lay_out_rows(list_engine &list, int32_t first_row)
{
    int32_t top = first_row > 0
        ? list.rows[static_cast<size_t>(first_row - 1)].top + list.rows[static_cast<size_t>(first_row - 1)].height
        : 0;
    for (int32_t row = first_row; row < list_get_row_count(list); ++row) {
        list.rows[static_cast<size_t>(row)].top = top;
        top += list.rows[static_cast<size_t>(row)].height;
    }
    list_update_scroll_state(list);
}

int32_t find_place(const list_engine &list, const void *data, uint16_t size)
{
    int32_t row = 0;
    while (row < list_get_row_count(list)) {
        const std::vector<uint8_t> &other = list.rows[static_cast<size_t>(row)].data;
        if (list.compare(data, size, other.data(), static_cast<uint16_t>(other.size())) < 1)
            break;
        ++row;
    }
    return row;
}

// The first row that isn't wholly above the position.
int32_t find_row_at(const list_engine &list, int32_t position)
{
    auto place = std::partition_point(
        list.rows.begin(), list.rows.end(), [position](const list_row &row) { return row.top + row.height <= position; });
    return static_cast<int32_t>(place - list.rows.begin());
}

// The scroll bar.

struct scroll_bar {
    rectangle area, thumb;
    int32_t track; // pixels that the thumb moves
};

scroll_bar get_scroll_bar(const list_engine &list)
{
    scroll_bar bar = {list.bounds, list.bounds, 0};
    bar.area.left = bar.thumb.left = static_cast<int16_t>(list.bounds.right - scroll_bar_width);
    bar.track = std::max(0, rect_height(list.bounds) - 2 * arrow_height - thumb_height);
    const int32_t limit = get_scroll_limit(list);
    const int32_t moved = limit ? static_cast<int32_t>(int64_t{list.scroll_position} * bar.track / limit) : 0;
    bar.thumb.top = static_cast<int16_t>(bar.area.top + arrow_height + moved);
    bar.thumb.bottom = static_cast<int16_t>(bar.thumb.top + thumb_height);
    return bar;
}

list_part find_part(const scroll_bar &bar, int16_t y)
{
    if (y < bar.area.top + arrow_height)
        return list_up_arrow;
    if (y < bar.thumb.top)
        return list_page_up;
    if (y < bar.thumb.bottom)
        return list_thumb;
    return y < bar.area.bottom - arrow_height ? list_page_down : list_down_arrow;
}

void drag_thumb(list_engine &list, const scroll_bar &bar, int16_t y)
{
    const int32_t first = bar.area.top + arrow_height + thumb_height / 2;
    const int32_t moved = std::clamp(y - first, 0, bar.track);
    if (bar.track)
        list_set_scroll_position(list, static_cast<int32_t>(int64_t{get_scroll_limit(list)} * moved / bar.track));
}

bool list_track_scroll_bar(list_engine &list, const point2d &point)
{
    const scroll_bar bar = get_scroll_bar(list);
    if (list.tracked_part == list_thumb) {
        drag_thumb(list, bar, point.y);
    } else if (point_in_rect(bar.area, point)) {
        const list_part part = find_part(bar, point.y);
        if (list.tracked_part == no_list_part)
            list.tracked_part = part;
        if (list.tracked_part == part)
            list_scroll_by_part(list, part);
    }
    return list.tracked_part >= list_up_arrow && list.tracked_part <= list_page_down;
}

void draw_list_scroll_bar(const list_engine &list, bitmap &destination)
{
    const bool is_needed = list.options & list_needs_scroll_bar;
    const int16_t collection = get_dialog_collection();
    scroll_bar bar = get_scroll_bar(list);
    if (list.options & list_has_scroll_bar_background)
        draw_tiled_shape_box(destination, collection, scroll_bar_background_sequence,
            is_needed ? plain_part : part_is_not_needed, bar.area, nullptr, {});
    auto draw_part = [&](list_part part, rectangle &area, uint32_t placement) {
        const scroll_bar_view view = !is_needed ? part_is_not_needed : list.tracked_part == part ? held_part : plain_part;
        draw_shape(
            destination, collection, scroll_bar_sequence, view, part, area, nullptr, {}, 0, plain_transparency, placement);
    };
    draw_part(list_up_arrow, bar.area, shape_at_top);
    draw_part(list_down_arrow, bar.area, shape_at_bottom);
    if (is_needed)
        draw_part(list_thumb, bar.thumb, 0);
}

// Clicks.

int32_t find_row_under(const list_engine &list, const point2d &point)
{
    const int32_t x = point.x - (list.bounds.left + list.row_inset);
    const int32_t y = point.y - (list.bounds.top + list.vertical_margin) + list.scroll_position - get_free_height(list);
    const int32_t row = find_row_at(list, y);
    return x >= 0 && x < list_get_row_width(list) && y >= 0 && row < list_get_row_count(list) ? row : NONE;
}

// True: the row is selected now.
bool click_row(list_engine &list, int32_t row, uint16_t modifiers)
{
    list_row &clicked = list.rows[static_cast<size_t>(row)];
    if (list.options & list_click_deselects && clicked.state & row_is_selected) {
        clicked.state &= static_cast<uint8_t>(~row_is_selected);
        list.tracked_part = list_deselected_row;
        return false;
    }
    const bool is_selected = list_select_row(list, row, true);
    list.tracked_part = list_selected_row;
    if (is_selected && modifiers & (click_with_option_key | click_with_control_key))
        list.options |= list_modified_selection;
    return is_selected;
}

} // namespace

list_engine new_list_engine(const rectangle &bounds, uint16_t options)
{
    list_engine list;
    list.bounds = bounds;
    list.options = static_cast<uint16_t>(options | list_takes_the_focus);
    list.font = get_interface_font(system_font);
    list.row_height = get_font_line_height(list.font);
    return list;
}

// Rows.

int32_t list_get_row_count(const list_engine &list) { return static_cast<int32_t>(list.rows.size()); }
int32_t list_get_row_width(const list_engine &list) { return rect_width(list.bounds) - 2 * list.row_inset - scroll_bar_width; }

int16_t list_add_row(list_engine &list, const void *data, int32_t size, int16_t row_height, bool selectable)
{
    if (size < 0 || size > maximum_row_size || list.maximum_rows < 1)
        return NONE;
    const auto *bytes = static_cast<const uint8_t *>(data);
    list_row added = {{bytes, bytes + size}, row_height, 0, static_cast<uint8_t>(selectable ? row_is_selectable : 0)};
    const int32_t excess = list_get_row_count(list) - list.maximum_rows + 1;
    if (excess > 0)
        list_remove_rows(list, 0, excess);

    const int32_t count = list_get_row_count(list);
    const int32_t place = list.compare ? find_place(list, data, static_cast<uint16_t>(size)) : count;
    list.rows.insert(list.rows.begin() + place, std::move(added));
    lay_out_rows(list, place);
    if (!(list.options & list_scrolls_to_new_rows))
        return static_cast<int16_t>(count);
    list_scroll_row_into_view(list, place);
    return static_cast<int16_t>(place);
}

void list_remove_rows(list_engine &list, int32_t first_row, int32_t count)
{
    const int32_t first = std::clamp(first_row, 0, list_get_row_count(list)),
                  end = std::clamp(first_row + count, first, list_get_row_count(list));
    list.rows.erase(list.rows.begin() + first, list.rows.begin() + end);
    lay_out_rows(list, first);
}

const list_row *list_get_row(const list_engine &list, int32_t row)
{
    return row >= 0 && row < list_get_row_count(list) ? &list.rows[static_cast<size_t>(row)] : nullptr;
}

void list_set_row(list_engine &list, int32_t row, const void *data, int32_t size)
{
    if (!list_get_row(list, row))
        return;
    std::vector<uint8_t> &bytes = list.rows[static_cast<size_t>(row)].data;
    std::memcpy(bytes.data(), data, std::min(bytes.size(), static_cast<size_t>(std::max(size, 0))));
}

int32_t list_find_row(const list_engine &list, const void *data, int32_t size, list_match_procedure match)
{
    for (int32_t row = 0; row < list_get_row_count(list); ++row) {
        const std::vector<uint8_t> &bytes = list.rows[static_cast<size_t>(row)].data;
        const bool is_equal = match
            ? match(bytes.data(), data, static_cast<uint16_t>(bytes.size()), static_cast<uint16_t>(size))
            : bytes.size() <= static_cast<size_t>(size) && !std::memcmp(bytes.data(), data, bytes.size());
        if (is_equal)
            return row;
    }
    return NONE;
}

void list_set_row_height(list_engine &list, int16_t height)
{
    list.row_height = height;
    for (list_row &row : list.rows)
        row.height = height;
    lay_out_rows(list, 0);
}

void list_sort(list_engine &list)
{
    if (!list.compare)
        return;
    // Row numbers are sorted, so that rows move only once.
    std::vector<int32_t> order(list.rows.size());
    for (size_t i = 0; i < order.size(); ++i)
        order[i] = static_cast<int32_t>(i);
    heapsort(order.data(), static_cast<uint32_t>(order.size()), [&list](int32_t a, int32_t b) {
        const std::vector<uint8_t> &first = list.rows[static_cast<size_t>(a)].data,
                                   &second = list.rows[static_cast<size_t>(b)].data;
        return list.compare(
            first.data(), static_cast<uint16_t>(first.size()), second.data(), static_cast<uint16_t>(second.size()));
    });
    std::vector<list_row> sorted;
    sorted.reserve(order.size());
    for (int32_t row : order)
        sorted.push_back(std::move(list.rows[static_cast<size_t>(row)]));
    list.rows = std::move(sorted);
    lay_out_rows(list, 0);
}

// Selection.

void list_set_row_selectable(list_engine &list, int32_t row, bool selectable)
{
    if (list_get_row(list, row))
        set_flags(list.rows[static_cast<size_t>(row)].state, row_is_selectable, selectable);
}

bool list_row_is_selectable(const list_engine &list, int32_t row)
{
    const list_row *found = list_get_row(list, row);
    return found && found->state & row_is_selectable;
}

bool list_row_can_be_selected(const list_engine &list, int32_t row)
{
    return list.options & list_every_row_is_selectable ? list_get_row(list, row) != nullptr : list_row_is_selectable(list, row);
}

bool list_select_row(list_engine &list, int32_t row, bool select)
{
    const bool can_be_selected = list_row_can_be_selected(list, row);
    if (select && (can_be_selected || !(list.options & list_keeps_selection)))
        list_deselect_all(list);
    if (!list_get_row(list, row))
        return false;
    uint8_t &state = list.rows[static_cast<size_t>(row)].state;
    if (select && can_be_selected)
        state |= row_is_selected;
    else if (!select)
        state &= static_cast<uint8_t>(~row_is_selected);
    return can_be_selected;
}

void list_deselect_all(list_engine &list)
{
    for (list_row &row : list.rows)
        row.state &= static_cast<uint8_t>(~row_is_selected);
}

int32_t list_next_selected_row(const list_engine &list, int32_t first_row)
{
    for (int32_t row = std::max(first_row, 0); row < list_get_row_count(list); ++row)
        if (list.rows[static_cast<size_t>(row)].state & row_is_selected)
            return row;
    return NONE;
}

// Scrolling.

void list_set_scroll_position(list_engine &list, int32_t position)
{
    list.scroll_position = std::clamp(position, 0, get_scroll_limit(list));
}

void list_scroll_by_part(list_engine &list, list_part part)
{
    const int32_t page = get_view_height(list) / std::max<int32_t>(list.page_divisor, 1);
    switch (part) {
    case list_up_arrow: return list_set_scroll_position(list, list.scroll_position - list.scroll_step);
    case list_down_arrow: return list_set_scroll_position(list, list.scroll_position + list.scroll_step);
    case list_page_up: return list_set_scroll_position(list, list.scroll_position - page);
    case list_page_down: return list_set_scroll_position(list, list.scroll_position + page);
    default: return;
    }
}

void list_scroll_row_into_view(list_engine &list, int32_t row)
{
    const list_row *found = list_get_row(list, row);
    if (!found)
        return;
    const int32_t view_bottom = list.scroll_position + get_view_height(list);
    if (found->top < list.scroll_position)
        list_set_scroll_position(list, found->top);
    else if (found->top + found->height > view_bottom)
        list_set_scroll_position(list, list.scroll_position + found->top + found->height - view_bottom);
}

// Drawing.

void draw_list(const list_engine &list, bitmap &destination, bool is_enabled)
{
    if (list.options & list_has_dark_background)
        draw_dark_field(destination, list.bounds);
    draw_list_scroll_bar(list, destination);
    if (!list.draw_row)
        return;
    const int32_t view_height = get_view_height(list);
    const int32_t to_dialog = list.bounds.top + list.vertical_margin - list.scroll_position + get_free_height(list);
    const int16_t left = static_cast<int16_t>(list.bounds.left + list.row_inset);
    const int16_t right = static_cast<int16_t>(left + list_get_row_width(list));
    const int32_t view_end = list.scroll_position + view_height;
    for (int32_t row = find_row_at(list, list.scroll_position); row < list_get_row_count(list); ++row) {
        const list_row &it = list.rows[static_cast<size_t>(row)];
        if (it.top >= view_end)
            break;
        const rectangle area = {
            static_cast<int16_t>(it.top + to_dialog), left, static_cast<int16_t>(it.top + it.height + to_dialog), right};
        const rectangle clip = {static_cast<int16_t>(std::max(it.top, list.scroll_position) + to_dialog), left,
            static_cast<int16_t>(std::min(it.top + it.height, view_end) + to_dialog), right};
        uint16_t state = it.state;
        if (!is_enabled)
            state &= static_cast<uint16_t>(~row_is_selectable);
        if (list.options & list_has_row_heights)
            state |= row_is_wrapped;
        list.draw_row(destination, area, clip, it.data.data(), static_cast<uint16_t>(it.data.size()), list.font, state);
    }
}

bool list_track_click(list_engine &list, const point2d &point, uint16_t modifiers, bool is_double_click)
{
    const bool has_scroll_bar = list.options & list_needs_scroll_bar;
    if ((has_scroll_bar && list_track_scroll_bar(list, point)) || list.options & list_ignores_row_clicks)
        return false;
    const int32_t row = find_row_under(list, point);
    bool is_clicked_twice = false;
    if (row == NONE) {
        list.options &= static_cast<uint16_t>(~list_modified_selection);
        if (!(list.options & list_keeps_selection))
            list_deselect_all(list);
    } else if (list.tracked_part == no_list_part) {
        list.options &= static_cast<uint16_t>(~list_modified_selection);
        is_clicked_twice = click_row(list, row, modifiers) && is_double_click && row == list.last_clicked_row;
    }
    if (!is_clicked_twice)
        list.last_clicked_row = static_cast<int16_t>(row);
    return is_clicked_twice;
}

void list_end_tracking(list_engine &list) { list.tracked_part = no_list_part; }

} // namespace vask
