#include "bitmap_dialogs/buttons.h"

#include "bitmap_dialogs/control_drawing.h"
#include "cseries/bit_vectors.h"
#include "cseries/text.h"
#include "images/collections.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "images/interface_definition.h"
#include "input/action_queue.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int16_t checkbox_sequence = 1, radio_button_sequence = 2;
constexpr int16_t small_button_sequence = 8, button_sequence = 3, wide_button_sequence = 11;
constexpr int16_t button_width = 66, wide_button_width = 95;
constexpr int16_t label_indent = 45, label_gap = 8, image_offset = 4;

struct button_data : control_data {
    rectangle bounds{}, label_area{};
    int16_t icon_collection = NONE, icon_sequence = NONE;
    int16_t collection = NONE, sequence = NONE;
    int16_t shading_table = NONE, shade_level = 0;
    int16_t state = 0; // the view shown
    int16_t view_count = 0;
    uint16_t transparency = 0;
    std::vector<rgb_color> hue_values;
    uint32_t style = 0;
    char label[128] = {};
    rgb_color label_color;
};

button_data *get_button(dialog *owner, uint16_t item) { return get_control_data<button_data>(owner, item); }

void place_label(dialog *owner, uint16_t item, button_data &data)
{
    data.label_area = data.bounds;
    const bitmap *first = get_sequence_bitmap(data.collection, data.sequence, -1, 0);
    if (data.style & button_has_indented_label)
        data.label_area.left = static_cast<int16_t>(data.label_area.left + label_indent);
    else if (data.style & button_has_label_beside && first)
        data.label_area.left = static_cast<int16_t>(data.label_area.left + first->width + label_gap);
    set_dialog_item_bounds(owner, item, include_shapes(data.bounds, data.collection, data.sequence));
}

void step_state(button_data &data, bool backwards)
{
    if (data.view_count <= 0 || (data.style & button_stays_on && data.state))
        return;
    data.state = static_cast<int16_t>((data.state + (backwards ? data.view_count - 1 : 1)) % data.view_count);
}

struct button_layout {
    uint32_t image_placement;
    int16_t image_offset;
    uint32_t label_flags;
};

button_layout get_layout(const button_data &data)
{
    if (data.style & button_has_indented_label)
        return {shape_by_origin, 0, text_has_shadow};
    if (data.style & button_has_label_beside)
        return {shape_by_origin | shape_at_left, image_offset, text_is_centered_vertically | text_has_shadow};
    return {shape_by_origin, 0, text_is_centered | text_is_centered_vertically | text_has_shadow};
}

void draw_button(const control_event &event, const button_data &data)
{
    if (data.collection == NONE || data.sequence == NONE)
        return;
    bitmap &destination = *event.destination;
    const bool is_enabled = event.item->is_enabled();
    const uint16_t transparency = get_control_transparency(data.transparency, is_enabled);
    const auto [placement, offset, label_flags] = get_layout(data);
    rectangle area = data.bounds;
    if (data.style & button_has_indented_label)
        area.right = data.label_area.left;

    shape_colors colors = {data.hue_values};
    uint32_t shape_flags = placement;
    if (data.shading_table != NONE) {
        colors.shading_table = get_collection_shading_table(data.collection, data.shading_table, data.shade_level);
        shape_flags |= shape_has_shading_table;
    }
    draw_shape(destination, data.collection, data.sequence, is_enabled ? data.state : int16_t{0}, event.item->hilite != 0, area,
        nullptr, colors, transparency, plain_transparency, shape_flags, offset);
    if (data.icon_sequence != NONE)
        draw_shape(destination, data.icon_collection, data.icon_sequence, 0, 0, area, nullptr, {}, transparency,
            plain_transparency, placement, offset);
    draw_text(destination, nullptr, data.label_area, nullptr, get_interface_font(system_font), plain_text, data.label_color,
        data.label, label_flags, transparency);
}

void choose_button_images(const control_event &event)
{
    const int16_t width = rect_width(event.item->bounds);
    const int16_t sequence = width < button_width ? small_button_sequence
        : width < wide_button_width               ? button_sequence
                                                  : wide_button_sequence;
    button_set_shape(event.owner, event.item->id, load_dialog_collection(), sequence);
}

int32_t initialize_toggle(const control_event &event, uint32_t style, int16_t sequence)
{
    const int32_t result = button_control_handler(event);
    if (event.message != control_initialize)
        return result;
    button_set_style(event.owner, event.item->id, style);
    button_set_shape(event.owner, event.item->id, load_dialog_collection(), sequence);
    button_set_text_color(event.owner, event.item->id, white_color);
    return result;
}

} // namespace

int32_t button_control_handler(const control_event &event)
{
    if (event.message == control_create) {
        auto data = std::make_unique<button_data>();
        copy_text(data->label, event.text);
        data->label_color = get_dialog_color(label_color);
        event.item->data = std::move(data);
        return 0;
    }
    auto *data = dynamic_cast<button_data *>(event.item->data.get());
    if (!data)
        return 0;
    if (event.message == control_initialize) {
        data->bounds = event.item->bounds;
        choose_button_images(event);
        return 0;
    }
    if (event.message == control_draw) {
        draw_button(event, *data);
        return 0;
    }
    const int32_t result = default_control_handler(event);
    if (event.message == control_track_click && result)
        step_state(*data, test_action_flag(*event.sample, action_shift_key));
    return result;
}

int32_t checkbox_control_handler(const control_event &event)
{
    return initialize_toggle(event, button_has_label_beside, checkbox_sequence);
}

int32_t radio_button_handler(const control_event &event)
{
    return initialize_toggle(event, button_has_label_beside | button_stays_on, radio_button_sequence);
}

void button_set_shape(dialog *owner, uint16_t item, int16_t collection, int16_t sequence)
{
    change_control<button_data>(owner, item, [=](button_data &data) {
        data.collection = sequence == NONE ? NONE : collection;
        data.sequence = sequence;
        data.shading_table = NONE;
        data.view_count = static_cast<int16_t>(get_sequence_frame_count(data.collection, sequence, count_views));
        set_flags(find_dialog_item(owner, item)->flags, item_flashes_when_hit, data.view_count == 1);
        if (data.view_count > 0)
            place_label(owner, item, data);
    });
}

void button_set_icon(dialog *owner, uint16_t item, int16_t collection, int16_t sequence)
{
    change_control<button_data>(
        owner, item, [=](button_data &data) { data.icon_collection = collection, data.icon_sequence = sequence; });
}

void button_set_shading_table(dialog *owner, uint16_t item, int16_t table, int16_t level)
{
    change_control<button_data>(owner, item, [=](button_data &data) { data.shading_table = table, data.shade_level = level; });
}

void button_set_hue_values(dialog *owner, uint16_t item, std::span<const rgb_color> hue_values)
{
    change_control<button_data>(
        owner, item, [=](button_data &data) { data.hue_values.assign(hue_values.begin(), hue_values.end()); });
}

void button_set_transparency(dialog *owner, uint16_t item, uint16_t transparency)
{
    change_control<button_data>(owner, item, [=](button_data &data) { data.transparency = transparency; });
}

void button_set_style(dialog *owner, uint16_t item, uint32_t style)
{
    change_control<button_data>(owner, item, [=](button_data &data) { data.style = style; });
}

void button_set_state(dialog *owner, uint16_t item, int32_t state)
{
    change_control<button_data>(owner, item, [=](button_data &data) {
        data.state = static_cast<int16_t>(std::clamp<int32_t>(state, 0, std::max(0, data.view_count - 1)));
    });
}

int16_t button_get_state(dialog *owner, uint16_t item)
{
    const button_data *data = get_button(owner, item);
    return data ? data->state : int16_t{0};
}

void button_set_text(dialog *owner, uint16_t item, const char *text)
{
    if (std::string_view(button_get_text(owner, item)) != text)
        change_control<button_data>(owner, item, [=](button_data &data) { copy_text(data.label, text); });
}

const char *button_get_text(dialog *owner, uint16_t item)
{
    const button_data *data = get_button(owner, item);
    return data ? data->label : "";
}

void button_set_text_color(dialog *owner, uint16_t item, const rgb_color &color)
{
    if (button_data *data = get_button(owner, item))
        data->label_color = color;
}

void radio_button_select_in_group(dialog *owner, int16_t first_item, uint16_t selected_item, int16_t last_item)
{
    for (int32_t item = first_item; item <= last_item; ++item)
        radio_button_set_state(owner, static_cast<uint16_t>(item), item == selected_item);
}

} // namespace vask
