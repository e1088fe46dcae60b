#include "screens/icon_popup.h"

#include "bitmap_dialogs/control_drawing.h"
#include "cseries/bit_vectors.h"
#include "cseries/world_math.h"
#include "images/collections.h"
#include "images/drawing.h"
#include "input/action_queue.h"

#include <algorithm>
#include <numeric>

namespace vask {

namespace {

constexpr int16_t box_sequence = 6, arrow_sequence = 7; // of the dialogs' collection
constexpr int32_t spacing = 2, compact_saving = 7 * spacing;
constexpr int32_t most_columns = 8, most_hue_values = 8;

void draw_plain_frame(bitmap &destination, const icon_popup_cell &cell)
{
    rectangle area = cell.area;
    draw_shape(destination, cell.collection, cell.sequence, 0, cell.frame, area, &cell.clip, {cell.hue_values},
        cell.transparency, plain_transparency, shape_by_origin);
}

struct icon_popup_data : control_data {
    int16_t collection = NONE, icon_sequence = 0, highlight_sequence = NONE;
    int32_t icon_count = 0, icon_width = 0, icon_height = 0;
    int32_t columns = 1, rows = 0;
    bool is_compact = false, is_open = false;
    std::vector<int16_t> frames; // those shown, ascending
    int32_t selected = 0;        // of them
    int32_t hovered_position = NONE;
    rectangle closed_bounds;
    std::vector<rgb_color> hue_values;
    icon_frame_procedure draw_frame = draw_plain_frame;
    icon_enabled_procedure is_enabled = nullptr;

    int32_t get_count() const { return static_cast<int32_t>(frames.size()); }
    int32_t get_rows() const { return rows ? rows : std::max(1, (get_count() + columns - 1) / columns); }

    // The selected entry stays where it is when the grid opens, and changes places with the first.
    int32_t get_entry(int32_t position) const { return position == 0 ? selected : position == selected ? 0 : position; }
    int16_t get_frame(int32_t position) const { return frames[static_cast<size_t>(get_entry(position))]; }

    void select(int32_t frame)
    {
        const auto place = std::ranges::find(frames, frame);
        if (place != frames.end())
            selected = static_cast<int32_t>(place - frames.begin());
    }
};

template <class change_procedure> void change_popup(dialog *owner, uint16_t item, change_procedure change)
{
    if (auto *data = get_control_data<icon_popup_data>(owner, item)) {
        change(*data);
        redraw_control(owner, item);
    }
}

rectangle place_in(const rectangle &bounds, int32_t left, int32_t top, int32_t width, int32_t height)
{
    rectangle area = {0, 0, static_cast<int16_t>(height), static_cast<int16_t>(width)};
    return offset_rect(area, static_cast<int16_t>(bounds.left + left), static_cast<int16_t>(bounds.top + top));
}

rectangle get_open_bounds(const icon_popup_data &data)
{
    return place_in(data.closed_bounds, 0, 0,
        (data.icon_width + spacing) * data.columns + (data.is_compact ? -compact_saving : spacing),
        (data.icon_height + spacing) * data.get_rows() + spacing);
}

rectangle get_cell(const icon_popup_data &data, int32_t position)
{
    return place_in(data.closed_bounds, spacing + position % data.columns * data.icon_width,
        spacing + position / data.columns * (data.icon_height + spacing), data.icon_width - (position ? spacing : 0),
        data.icon_height);
}

int32_t find_position(const icon_popup_data &data, const point2d &point)
{
    for (int32_t position = 0; position < data.get_count() && point_in_rect(get_open_bounds(data), point); ++position)
        if (point_in_rect(get_cell(data, position), point) && (!data.is_enabled || data.is_enabled(data.get_frame(position))))
            return position;
    return NONE;
}

void set_open(const control_event &event, icon_popup_data &data, bool is_open)
{
    if (data.is_open == is_open)
        return;
    data.is_open = is_open;
    set_flags(event.item->flags, item_covers_others, is_open);
    set_dialog_item_bounds(event.owner, event.item->id, is_open ? get_open_bounds(data) : data.closed_bounds);
}

int32_t track_click(const control_event &event, icon_popup_data &data)
{
    const bool is_held = test_action_flag(*event.sample, action_left_button);
    const int32_t hovered_before = data.hovered_position, selected_before = data.selected;
    data.hovered_position = is_held ? find_position(data, {event.sample->mouse_x, event.sample->mouse_y}) : NONE;
    if (!is_held && hovered_before != NONE)
        data.selected = data.get_entry(hovered_before);
    set_open(event, data, is_held && data.get_count() > 0);
    if (data.hovered_position != hovered_before)
        redraw_control(event.owner, event.item->id);
    return data.selected != selected_before;
}

void draw_highlight(bitmap &destination, const icon_popup_data &data, rectangle cell, const rectangle &clip)
{
    if (data.highlight_sequence == NONE)
        fill_rect(destination, white_color, inset_rect(cell, -1, -1), &clip);
    else
        draw_shape(destination, data.collection, data.highlight_sequence, 0, 0, cell, &clip, {}, 0, plain_transparency,
            shape_by_origin);
}

void draw_popup(const control_event &event, const icon_popup_data &data)
{
    bitmap &destination = *event.destination;
    rectangle bounds = event.item->bounds;
    const uint16_t transparency = event.item->is_enabled() ? 0 : half_transparency;
    const int16_t parts = load_dialog_collection();
    draw_tiled_shape_box(destination, parts, box_sequence, 0, bounds, nullptr, {}, transparency);
    if (!data.is_open && data.get_count() > 0)
        draw_shape(destination, parts, arrow_sequence, 0, 0, bounds, nullptr, {}, transparency, plain_transparency,
            shape_at_right, 2 * spacing);
    unload_collection(parts);

    for (int32_t position = 0; position < std::min(data.get_count(), data.is_open ? INT16_MAX : 1); ++position) {
        const bool is_hovered = position == data.hovered_position;
        if (is_hovered)
            draw_highlight(destination, data, get_cell(data, position), bounds);
        data.draw_frame(destination,
            {data.collection, data.icon_sequence, data.get_frame(position), get_cell(data, position), bounds, data.hue_values,
                transparency, data.is_open, is_hovered});
    }
}

} // namespace

int32_t icon_popup_handler(const control_event &event)
{
    if (event.message == control_create) {
        auto made = std::make_unique<icon_popup_data>();
        made->closed_bounds = event.definition->bounds;
        event.item->data = std::move(made);
        return 0;
    }
    auto &data = static_cast<icon_popup_data &>(*event.item->data);
    if (event.message == control_draw)
        draw_popup(event, data);
    if (event.message == control_state_changed) { // no release will come
        data.hovered_position = NONE;
        set_open(event, data, false);
    }
    return event.message == control_track_click && track_click(event, data);
}

bool icon_popup_setup(dialog *owner, uint16_t item, int16_t collection, int16_t icon_sequence, int16_t highlight_sequence,
    uint16_t selected_frame)
{
    const bitmap *icon =
        get_sequence_data(collection, icon_sequence) ? get_sequence_bitmap(collection, icon_sequence, 0, 0) : nullptr;
    const bitmap *highlight =
        get_sequence_data(collection, highlight_sequence) ? get_sequence_bitmap(collection, highlight_sequence, 0, 0) : nullptr;
    if (!icon)
        return false;
    change_popup(owner, item, [=](icon_popup_data &data) {
        data.collection = collection;
        data.icon_sequence = icon_sequence;
        data.highlight_sequence = highlight ? highlight_sequence : int16_t{NONE};
        data.icon_count = get_sequence_frame_count(collection, icon_sequence, count_frames);
        data.icon_width = (highlight ? highlight : icon)->width;
        data.icon_height = (highlight ? highlight : icon)->height;
        data.columns = std::clamp<int32_t>(integer_square_root(static_cast<uint32_t>(data.icon_count)), 1, most_columns);
        data.frames.resize(static_cast<size_t>(data.icon_count));
        std::iota(data.frames.begin(), data.frames.end(), int16_t{0});
        data.hovered_position = NONE;
        data.selected = 0;
        data.select(selected_frame);
    });
    return true;
}

void icon_popup_set_colors(dialog *owner, uint16_t item, std::span<const rgb_color> hue_values)
{
    hue_values = hue_values.first(std::min<size_t>(hue_values.size(), most_hue_values));
    change_popup(owner, item, [=](icon_popup_data &data) { data.hue_values.assign(hue_values.begin(), hue_values.end()); });
}

void icon_popup_set_columns(dialog *owner, uint16_t item, uint16_t columns)
{
    change_popup(owner, item, [=](icon_popup_data &data) { data.columns = std::max<int32_t>(columns, 1); });
}

void icon_popup_set_rows(dialog *owner, uint16_t item, uint16_t rows)
{
    change_popup(owner, item, [=](icon_popup_data &data) { data.rows = rows; });
}

void icon_popup_set_compact(dialog *owner, uint16_t item, bool is_compact)
{
    change_popup(owner, item, [=](icon_popup_data &data) { data.is_compact = is_compact; });
}

void icon_popup_set_frame_proc(dialog *owner, uint16_t item, icon_frame_procedure draw)
{
    change_popup(owner, item, [=](icon_popup_data &data) { data.draw_frame = draw; });
}

void icon_popup_set_enabled_proc(dialog *owner, uint16_t item, icon_enabled_procedure is_enabled)
{
    change_popup(owner, item, [=](icon_popup_data &data) { data.is_enabled = is_enabled; });
}

int32_t icon_popup_get_count(dialog *owner, uint16_t item)
{
    const auto *data = get_control_data<icon_popup_data>(owner, item);
    return data ? data->icon_count : 0;
}

int16_t icon_popup_get_selection(dialog *owner, uint16_t item)
{
    const auto *data = get_control_data<icon_popup_data>(owner, item);
    return data && data->get_count() > 0 ? data->get_frame(0) : int16_t{NONE};
}

bool icon_popup_is_hovered(dialog *owner, uint16_t item)
{
    const auto *data = get_control_data<icon_popup_data>(owner, item);
    return data && data->hovered_position != NONE;
}

void icon_popup_select_value(dialog *owner, uint16_t item, uint16_t frame)
{
    change_popup(owner, item, [=](icon_popup_data &data) { data.select(frame); });
}

void icon_popup_show_entry(dialog *owner, uint16_t item, uint16_t frame, bool is_shown)
{
    const int16_t selected_frame = icon_popup_get_selection(owner, item);
    change_popup(owner, item, [=](icon_popup_data &data) {
        const auto place = std::ranges::lower_bound(data.frames, static_cast<int16_t>(frame));
        if (frame >= data.icon_count || is_shown == (place != data.frames.end() && *place == frame))
            return;
        if (is_shown)
            data.frames.insert(place, static_cast<int16_t>(frame));
        else
            data.frames.erase(place);
        data.hovered_position = NONE;
        data.selected = 0;
        data.select(selected_frame);
    });
}

} // namespace vask
