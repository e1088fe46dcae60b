#include "bitmap_dialogs/list_control.h"

#include "bitmap_dialogs/control_drawing.h"
#include "cseries/bit_vectors.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "input/action_queue.h"
#include "input/key_codes.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

constexpr uint32_t type_ahead_pause = 2000; // ms
constexpr size_t type_ahead_length = 31;

struct {
    std::string text;
    uint32_t time;
} type_ahead; // of all lists

list_engine *get_list(dialog *owner, uint16_t item)
{
    auto *data = get_control_data<list_control_data>(owner, item);
    return data ? &data->list : nullptr;
}

template <class change_procedure> void change_list(dialog *owner, uint16_t item, change_procedure change)
{
    change_control<list_control_data>(owner, item, [&](list_control_data &data) { change(data.list); });
}

uint16_t get_click_modifiers(const input_sample &sample)
{
    uint16_t modifiers = 0;
    for (int16_t i = 0; i < 4; ++i)
        if (test_action_flag(sample, static_cast<int16_t>(action_command_key + i)))
            modifiers |= static_cast<uint16_t>(1 << i);
    return modifiers;
}

void take_focus(const control_event &event, const list_engine &list)
{
    if (list.options & list_takes_the_focus && event.owner->focus_item != event.item->id)
        set_dialog_focus(event.owner, event.item->id);
}

int32_t track_click(const control_event &event, list_engine &list)
{
    const input_sample &sample = *event.sample;
    redraw_control(event.owner, event.item->id);
    if (!test_action_flag(sample, action_left_button)) {
        list_end_tracking(list);
        return 0;
    }
    const int32_t selected_before = list_next_selected_row(list, 0);
    take_focus(event, list);
    const bool is_double_click = list_track_click(list, {sample.mouse_x, sample.mouse_y}, get_click_modifiers(sample),
        test_action_flag(sample, action_left_double_click));
    if (is_double_click && list.double_click_item != no_item) {
        hit_dialog_item(event.owner, nullptr, list.double_click_item);
        return 0; // that item's hit tells the owner
    }
    return list_next_selected_row(list, 0) != selected_before;
}

// The nearest row that can be selected, from the given one on.
int32_t find_selectable_row(const list_engine &list, int32_t row, int32_t step)
{
    while (list_get_row(list, row) && !list_row_can_be_selected(list, row))
        row += step;
    return list_get_row(list, row) ? row : NONE;
}

int32_t find_typed_row(const list_engine &list)
{
    for (size_t row = 0; row < list.rows.size(); ++row) {
        const std::vector<uint8_t> &data = list.rows[row].data;
        const size_t offset = static_cast<size_t>(list.text_offset);
        if (data.size() <= offset || !list_row_can_be_selected(list, static_cast<int32_t>(row)))
            continue;
        const char *start = reinterpret_cast<const char *>(data.data()) + offset;
        const std::string text(start, strnlen(start, data.size() - offset));
        if (compare_strings_ignoring_case(text.c_str(), type_ahead.text.c_str()) >= 0)
            return static_cast<int32_t>(row);
    }
    return NONE;
}

int32_t type_ahead_to_row(const list_engine &list, char character)
{
    const uint32_t now = machine_tick_count();
    if (now - type_ahead.time >= type_ahead_pause || type_ahead.text.size() >= type_ahead_length)
        type_ahead.text.clear();
    type_ahead.time = now;
    type_ahead.text += character;
    return find_typed_row(list);
}

bool list_control_handle_key(list_engine &list, const input_sample &sample)
{
    const int32_t last = list_get_row_count(list) - 1;
    const int32_t selected = list_next_selected_row(list, 0);
    if (last < 0)
        return false;
    int32_t row = NONE;
    switch (sample.typed_key) {
    case key_page_up:
    case key_page_down: list_scroll_by_part(list, sample.typed_key == key_page_up ? list_page_up : list_page_down); return true;
    case key_up: row = selected == NONE ? find_selectable_row(list, 0, 1) : find_selectable_row(list, selected - 1, -1); break;
    case key_down:
        row = selected == NONE ? find_selectable_row(list, last, -1) : find_selectable_row(list, selected + 1, 1);
        break;
    case key_home:
    case key_end: {
        const int32_t end = sample.typed_key == key_home ? 0 : last;
        row = find_selectable_row(list, end, end ? -1 : 1);
        if (row == NONE)
            list_scroll_row_into_view(list, end);
        break;
    }
    default:
        if (sample.typed_character == NONE)
            return false;
        row = type_ahead_to_row(list, static_cast<char>(sample.typed_character));
        if (row == NONE)
            return false;
    }
    row = row == NONE ? selected : row;
    if (row != NONE) {
        list_select_row(list, row, true);
        list_scroll_row_into_view(list, row);
    }
    return true;
}

} // namespace

int32_t list_control_handler(const control_event &event)
{
    if (event.message == control_create) {
        auto data = std::make_unique<list_control_data>();
        data->list = new_list_engine(event.definition->bounds, event.definition->control_flags);
        data->list.options &= static_cast<uint16_t>(~list_takes_the_focus);
        type_ahead.text.clear();
        event.item->data = std::move(data);
        return 0;
    }
    auto *data = dynamic_cast<list_control_data *>(event.item->data.get());
    if (!data)
        return 0;
    data->list.bounds = event.item->bounds;
    switch (event.message) {
    case control_track_click: return track_click(event, data->list);
    case control_key: return list_control_handle_key(data->list, *event.sample);
    case control_change_focus: return (data->list.options & list_takes_the_focus) != 0;
    case control_draw:
        draw_list(data->list, *event.destination, event.item->is_enabled());
        if (event.has_focus && data->list.options & list_has_focus_frame)
            draw_focus_frame(*event.destination, event);
        return 0;
    default: return 0;
    }
}

// Lists of texts.

int32_t handle_text_list(const control_event &event, const text_list_type &type)
{
    if (event.message == control_initialize)
        change_list(event.owner, event.item->id, [&](list_engine &list) {
            list.draw_row = type.draw_row;
            list.compare = type.compare;
            list.text_offset = static_cast<int32_t>(type.text_offset);
            list.maximum_rows = type.maximum_rows;
            list.options |= type.options | list_has_dark_background | list_has_scroll_bar_background;
        });
    return list_control_handler(event);
}

dialog_color get_row_color(uint16_t state)
{
    return state & row_is_selected  ? selected_row_text_color
        : state & row_is_selectable ? selectable_row_color
                                    : other_row_color;
}

void draw_text_row(bitmap &destination, const rectangle &row, const rectangle &clip, int16_t font, uint16_t state,
    int16_t color, const char *text, uint16_t fill_transparency)
{
    if (state & row_is_selected)
        fill_rect(destination, get_dialog_color(selected_row_fill_color), row, &clip, fill_transparency);
    draw_text(destination, nullptr, row, &clip, font, plain_text, get_dialog_color(color), text,
        state & row_is_wrapped ? uint32_t{text_wraps} : 0);
}

// Rows.

int16_t list_control_add_row(dialog *owner, uint16_t item, const void *data, int32_t size, int16_t row_height, bool selectable)
{
    int16_t row = NONE;
    change_list(owner, item, [&](list_engine &list) {
        row = list_add_row(list, data, size, list.options & list_has_row_heights ? row_height : list.row_height, selectable);
    });
    return row;
}

int16_t list_control_add_text_row(dialog *owner, uint16_t item, const char *text, bool selectable)
{
    return list_control_add_row(owner, item, text, static_cast<int32_t>(std::strlen(text)) + 1, 0, selectable);
}

const list_row *list_control_get_row(dialog *owner, uint16_t item, int32_t row)
{
    const list_engine *list = get_list(owner, item);
    return list ? list_get_row(*list, row) : nullptr;
}

void list_control_set_row(dialog *owner, uint16_t item, int32_t row, const void *data, int32_t size)
{
    list_engine *list = get_list(owner, item);
    if (!list)
        return;
    list_set_row(*list, row, data, size);
    if (!(list->options & list_is_not_redrawn_for_rows))
        redraw_control(owner, item);
}

void list_control_remove_row(dialog *owner, uint16_t item, int32_t row)
{
    change_list(owner, item, [=](list_engine &list) { list_remove_rows(list, row, 1); });
}

void list_control_remove_all(dialog *owner, uint16_t item)
{
    change_list(owner, item, [](list_engine &list) { list_remove_rows(list, 0, list_get_row_count(list)); });
}

int32_t list_control_get_row_count(dialog *owner, uint16_t item)
{
    const list_engine *list = get_list(owner, item);
    return list ? list_get_row_count(*list) : 0;
}

// Selection.

int32_t list_control_get_selection(dialog *owner, uint16_t item) { return list_control_get_next_selected(owner, item, 0); }

int32_t list_control_get_next_selected(dialog *owner, uint16_t item, int32_t first_row)
{
    const list_engine *list = get_list(owner, item);
    return list ? list_next_selected_row(*list, first_row) : NONE;
}

void list_control_select_row(dialog *owner, uint16_t item, int32_t row)
{
    change_list(owner, item, [=](list_engine &list) {
        const bool was_selected = list_next_selected_row(list, row) == row;
        for (int32_t other = 0; (other = list_next_selected_row(list, other)) != NONE; ++other)
            if (other != row)
                list_select_row(list, other, false);
        if (list_select_row(list, row, true) && !was_selected)
            list_scroll_row_into_view(list, row);
    });
}

void list_control_deselect_all(dialog *owner, uint16_t item) { change_list(owner, item, list_deselect_all); }

void list_control_set_row_selectable(dialog *owner, uint16_t item, int32_t row, bool selectable)
{
    change_list(owner, item, [=](list_engine &list) { list_set_row_selectable(list, row, selectable); });
}

bool list_control_row_is_selectable(dialog *owner, uint16_t item, int32_t row)
{
    const list_engine *list = get_list(owner, item);
    return list && list_row_is_selectable(*list, row);
}

// Settings.

void list_control_set_flags(dialog *owner, uint16_t item, uint16_t options, bool on)
{
    change_list(owner, item, [=](list_engine &list) { set_flags(list.options, options, on); });
}

uint16_t list_control_test_flags(dialog *owner, uint16_t item, uint16_t options)
{
    const list_engine *list = get_list(owner, item);
    return list ? list->options & options : uint16_t{0};
}

void list_control_set_draw_proc(dialog *owner, uint16_t item, list_draw_procedure draw_row)
{
    change_list(owner, item, [=](list_engine &list) { list.draw_row = draw_row; });
}

void list_control_set_compare_proc(dialog *owner, uint16_t item, list_compare_procedure compare)
{
    change_list(owner, item, [=](list_engine &list) { list.compare = compare; });
}

void list_control_sort(dialog *owner, uint16_t item) { change_list(owner, item, list_sort); }

void list_control_set_max_rows(dialog *owner, uint16_t item, int32_t count)
{
    if (list_engine *list = get_list(owner, item))
        list->maximum_rows = std::min(count, most_rows);
}

void list_control_set_margins(dialog *owner, uint16_t item, int16_t row_inset, int16_t vertical_margin)
{
    change_list(owner, item, [=](list_engine &list) {
        list.row_inset = row_inset == NONE ? list.row_inset : row_inset;
        list.vertical_margin = vertical_margin == NONE ? list.vertical_margin : vertical_margin;
    });
}

void list_control_set_scroll_step(dialog *owner, uint16_t item, int16_t pixels)
{
    change_list(owner, item, [=](list_engine &list) { list.scroll_step = pixels; });
}

void list_control_set_row_height(dialog *owner, uint16_t item, int16_t height)
{
    change_list(owner, item, [=](list_engine &list) { list_set_row_height(list, height); });
}

void list_control_set_double_click_item(dialog *owner, uint16_t item, uint16_t hit_item)
{
    change_list(owner, item, [=](list_engine &list) { list.double_click_item = hit_item; });
}

void list_control_set_user_value(dialog *owner, uint16_t item, std::shared_ptr<void> value)
{
    if (auto *data = get_control_data<list_control_data>(owner, item))
        data->user_value = std::move(value);
}

int16_t list_control_get_row_height(dialog *owner, uint16_t item)
{
    const list_engine *list = get_list(owner, item);
    return list ? list->row_height : int16_t{0};
}

int16_t list_control_get_width(dialog *owner, uint16_t item)
{
    const list_engine *list = get_list(owner, item);
    return list ? static_cast<int16_t>(list_get_row_width(*list)) : int16_t{0};
}

int16_t list_control_get_font(dialog *owner, uint16_t item)
{
    const list_engine *list = get_list(owner, item);
    return list ? list->font : NONE;
}

} // namespace vask
