#include "bitmap_dialogs/popups.h"

#include "definitions/string_definitions.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "images/interface_definition.h"
#include "input/action_queue.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

constexpr rgb_color disabled_color = {32767, 32767, 32767, 0};
constexpr int16_t shadow_size = 2;

struct popup_entry {
    std::vector<uint8_t> data;
    bool is_disabled = false;
};

struct popup_data : control_data {
    popup_draw_procedure draw_entry;
    std::vector<popup_entry> entries;
    int32_t previous = NONE, current = NONE; // NONE: nothing is chosen, or hovered
    int32_t first_shown = 0, last_shown = 0;
    int16_t entry_height, font;
    rectangle closed_bounds;
    bool is_open = false;

    int32_t get_count() const { return static_cast<int32_t>(entries.size()); }
    bool has_entry(int32_t entry) const { return entry >= 0 && entry < get_count(); }
};

popup_data *get_popup(dialog *owner, uint16_t item) { return get_control_data<popup_data>(owner, item); }

void draw_popup_text(bitmap &destination, const rectangle &entry, const char *text, int16_t font, uint16_t state)
{
    const bool is_hovered = state & entry_is_hovered;
    if (is_hovered)
        fill_rect(destination, black_color, entry, nullptr);
    const rgb_color color = state & entry_is_disabled ? disabled_color : is_hovered ? white_color : black_color;
    draw_text(destination, nullptr, entry, nullptr, font, plain_text, color, text, 0);
}

void draw_popup_entry(bitmap &destination, const rectangle &entry, const void *data, int16_t size, int16_t font, uint16_t state)
{
    const char *text = static_cast<const char *>(data);
    draw_popup_text(destination, entry, std::string(text, strnlen(text, static_cast<size_t>(size))).c_str(), font, state);
}

void draw_popup_menu_entry(
    bitmap &destination, const rectangle &entry, const void *data, int16_t size, int16_t font, uint16_t state)
{
    if (size == sizeof(popup_menu_entry))
        draw_popup_text(destination, entry, static_cast<const popup_menu_entry *>(data)->text, font, state & entry_is_hovered);
}

void draw_triangle(bitmap &destination, const rectangle &line, bool points_up)
{
    constexpr int16_t lines = 6;
    const int16_t top = static_cast<int16_t>(line.top + (rect_height(line) - lines) / 2),
                  left = static_cast<int16_t>(line.right - 18);
    for (int16_t i = 0; i < lines; ++i) {
        const int16_t y = static_cast<int16_t>(top + (points_up ? lines - 1 - i : i));
        draw_line(
            destination, black_color, {static_cast<int16_t>(left + i), y}, {static_cast<int16_t>(left + 10 - i), y}, nullptr);
    }
}

void draw_box(bitmap &destination, const rectangle &bounds)
{
    rectangle box = bounds;
    box.right = static_cast<int16_t>(box.right - shadow_size);
    box.bottom = static_cast<int16_t>(box.bottom - shadow_size);
    const rectangle below = {box.bottom, static_cast<int16_t>(box.left + shadow_size), bounds.bottom, bounds.right};
    const rectangle beside = {static_cast<int16_t>(box.top + shadow_size), box.right, bounds.bottom, bounds.right};
    fill_rect(destination, white_color, box, nullptr);
    fill_rect(destination, black_color, below, nullptr);
    fill_rect(destination, black_color, beside, nullptr);
    frame_rect(destination, black_color, inset_rect(box, -1, -1), nullptr);
}

void draw_popup(const control_event &event, const popup_data &data)
{
    bitmap &destination = *event.destination;
    const rectangle &bounds = event.item->bounds;
    draw_box(destination, bounds);
    const int32_t first = std::max(data.first_shown, 0), last = std::min(data.last_shown, data.get_count() - 1);
    rectangle line = {bounds.top, bounds.left, static_cast<int16_t>(bounds.top + data.entry_height),
        static_cast<int16_t>(bounds.right - shadow_size)};
    for (int32_t entry = first; entry <= last; ++entry) {
        const popup_entry &it = data.entries[static_cast<size_t>(entry)];
        const bool is_hovered = data.is_open && entry == data.current;
        if (data.is_open || data.has_entry(data.current))
            data.draw_entry(destination, line, it.data.data(), static_cast<int16_t>(it.data.size()), data.font,
                static_cast<uint16_t>((it.is_disabled ? entry_is_disabled : 0) | (is_hovered ? entry_is_hovered : 0)));
        if (first != last && entry == first && first > 0)
            draw_triangle(destination, line, true);
        if (first != last && entry == last && last < data.get_count() - 1)
            draw_triangle(destination, line, false);
        offset_rect(line, 0, data.entry_height);
    }
}

void show_current(popup_data &data) { data.first_shown = data.last_shown = data.current; }

// As many entries as there is room for in the dialog, the current one in its place.
void open_popup(const control_event &event, popup_data &data)
{
    data.previous = data.current;
    const int32_t current = data.has_entry(data.current) ? data.current : 0, height = std::max<int32_t>(data.entry_height, 1);
    const int32_t room_above = data.closed_bounds.top / height;
    const int32_t room_below = (rect_height(event.owner->bounds) - data.closed_bounds.bottom) / height;
    const int32_t above = std::clamp(room_above, 0, current), below = std::clamp(room_below, 0, data.get_count() - current - 1);
    data.is_open = true;
    event.item->flags |= item_covers_others;
    data.first_shown = current - above;
    data.last_shown = current + below;
    rectangle bounds = data.closed_bounds;
    bounds.top = static_cast<int16_t>(bounds.top - above * height);
    bounds.bottom = static_cast<int16_t>(bounds.bottom + below * height);
    set_dialog_item_bounds(event.owner, event.item->id, bounds);
}

void close_popup(const control_event &event, popup_data &data, bool keeps_choice)
{
    data.is_open = false;
    event.item->flags &= static_cast<uint16_t>(~item_covers_others);
    if (!keeps_choice)
        data.current = data.previous;
    show_current(data);
    set_dialog_item_bounds(event.owner, event.item->id, data.closed_bounds);
    invalidate_dialog(event.owner); // the frame lay outside the bounds
}

void hover(const control_event &event, popup_data &data)
{
    const int32_t line = (event.sample->mouse_y - event.item->bounds.top) / std::max<int32_t>(data.entry_height, 1);
    data.current = std::clamp(line + data.first_shown, data.first_shown, data.last_shown);
    const int32_t shift = data.current == data.first_shown && data.first_shown > 0  ? -1
        : data.current == data.last_shown && data.last_shown < data.get_count() - 1 ? 1
                                                                                    : 0;
    data.first_shown += shift;
    data.last_shown += shift;
}

int32_t track_click(const control_event &event, popup_data &data)
{
    if (data.entries.empty())
        return 0;
    const bool is_inside = point_in_rect(event.item->bounds, {event.sample->mouse_x, event.sample->mouse_y});
    const bool is_held = test_action_flag(*event.sample, action_left_button);
    if (is_held && is_inside) {
        if (!data.is_open)
            open_popup(event, data);
        hover(event, data);
    } else if (is_held) {
        data.current = NONE;
    } else if (data.is_open) {
        close_popup(event, data, is_inside && data.current != NONE);
    }
    redraw_control(event.owner, event.item->id);
    return !is_held;
}

void create_popup(const control_event &event)
{
    auto data = std::make_unique<popup_data>();
    data->draw_entry = draw_popup_entry;
    data->font = get_interface_font(system_font);
    data->entry_height = get_font_line_height(data->font);
    data->closed_bounds = event.definition->bounds;
    data->closed_bounds.bottom = static_cast<int16_t>(data->closed_bounds.top + data->entry_height + shadow_size);
    event.item->data = std::move(data);
}

} // namespace

int32_t popup_control_handler(const control_event &event)
{
    if (event.message == control_create) {
        create_popup(event);
        return 0;
    }
    auto *data = dynamic_cast<popup_data *>(event.item->data.get());
    if (!data)
        return 0;
    switch (event.message) {
    case control_initialize: set_dialog_item_bounds(event.owner, event.item->id, data->closed_bounds); return 0;
    case control_track_click: return track_click(event, *data);
    case control_draw: draw_popup(event, *data); return 0;
    default: return default_control_handler(event);
    }
}

int32_t popup_menu_handler(const control_event &event)
{
    if (event.message == control_initialize)
        popup_set_draw_proc(event.owner, event.item->id, draw_popup_menu_entry);
    return popup_control_handler(event);
}

int32_t popup_add_entry(dialog *owner, uint16_t item, const void *data, int16_t size)
{
    popup_data *popup = get_popup(owner, item);
    if (!popup || size < 0)
        return NONE;
    const auto *bytes = static_cast<const uint8_t *>(data);
    popup->entries.push_back({{bytes, bytes + size}});
    return popup->get_count() - 1;
}

int32_t popup_add_string(dialog *owner, uint16_t item, const char *text)
{
    return popup_add_entry(owner, item, text, static_cast<int16_t>(std::min<size_t>(std::strlen(text) + 1, 32767)));
}

void popup_add_strings(dialog *owner, uint16_t item, tag strings, uint32_t enabled_mask)
{
    const int16_t texts = load_string_list(strings);
    const int32_t count = get_string_list_count(texts);
    for (int32_t n = 0; n < count; ++n) {
        const int32_t entry = popup_add_string(owner, item, get_string_from_list(texts, n));
        popup_set_entry_enabled(owner, item, entry, n < 32 && enabled_mask >> n & 1);
    }
    if (count)
        popup_select(owner, item, 0);
}

void popup_add_all_strings(dialog *owner, uint16_t item, tag strings) { popup_add_strings(owner, item, strings, 0xFFFFFFFF); }

void popup_set_entry_enabled(dialog *owner, uint16_t item, int32_t entry, bool is_enabled)
{
    popup_data *data = get_popup(owner, item);
    if (data && data->has_entry(entry))
        data->entries[static_cast<size_t>(entry)].is_disabled = !is_enabled;
}

void popup_remove_all(dialog *owner, uint16_t item)
{
    if (popup_data *data = get_popup(owner, item))
        data->entries.clear();
}

int32_t popup_get_count(dialog *owner, uint16_t item)
{
    const popup_data *data = get_popup(owner, item);
    return data ? data->get_count() : NONE;
}

const std::vector<uint8_t> *popup_get_entry(dialog *owner, uint16_t item, int32_t entry)
{
    const popup_data *data = get_popup(owner, item);
    return data && data->has_entry(entry) ? &data->entries[static_cast<size_t>(entry)].data : nullptr;
}

void popup_select(dialog *owner, uint16_t item, int32_t entry)
{
    popup_data *data = get_popup(owner, item);
    if (!data)
        return;
    if (data->has_entry(entry)) {
        data->current = entry;
        show_current(*data);
    } else if (data->entries.empty()) {
        data->current = NONE;
    }
    redraw_control(owner, item);
}

int32_t popup_get_selection(dialog *owner, uint16_t item)
{
    const popup_data *data = get_popup(owner, item);
    return data && data->has_entry(data->current) ? data->current : NONE;
}

void popup_set_draw_proc(dialog *owner, uint16_t item, popup_draw_procedure draw)
{
    if (popup_data *data = get_popup(owner, item)) {
        data->draw_entry = draw;
        redraw_control(owner, item);
    }
}

const popup_menu_entry *popup_menu_get_selected(dialog *owner, uint16_t item)
{
    const std::vector<uint8_t> *data = popup_get_entry(owner, item, popup_get_selection(owner, item));
    return data && data->size() == sizeof(popup_menu_entry) ? reinterpret_cast<const popup_menu_entry *>(data->data())
                                                            : nullptr;
}

} // namespace vask
