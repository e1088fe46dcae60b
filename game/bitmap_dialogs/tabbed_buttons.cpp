// A row of overlapping tabs, one of them current and on top of the others.

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/control_drawing.h"
#include "cseries/text.h"
#include "images/collections.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "images/interface_definition.h"
#include "input/action_queue.h"

#include <cstring>

namespace vask {

namespace {

constexpr int16_t tab_sequence = 16;

struct button_tab {
    char name[32] = {};
    bool is_enabled = false;
};

struct tabbed_buttons_data : control_data {
    std::vector<button_tab> tabs;
    int16_t current_tab = 0;
    int16_t overlap = 8;
    rectangle bounds{};
    int16_t tab_width = 0, tab_height = 0;
    int16_t collection = NONE, sequence = NONE;
    uint16_t transparency = 0;
    rgb_color label_color;

    int32_t get_count() const { return static_cast<int32_t>(tabs.size()); }
    int32_t get_left(int32_t tab) const { return bounds.left + tab * (tab_width - overlap); }
};

tabbed_buttons_data *get_tabs(dialog *owner, uint16_t item) { return get_control_data<tabbed_buttons_data>(owner, item); }

button_tab *get_tab(tabbed_buttons_data *data, int16_t tab)
{
    return data && tab >= 0 && tab < data->get_count() ? &data->tabs[static_cast<size_t>(tab)] : nullptr;
}

// What lies under another tab belongs to that one.
int32_t find_tab(const tabbed_buttons_data &data, int32_t x)
{
    for (int32_t tab = 0; tab < data.get_count(); ++tab) {
        const int32_t left = data.get_left(tab) + (tab > data.current_tab ? data.overlap : 0);
        const int32_t right = data.get_left(tab) + data.tab_width - (tab < data.current_tab ? data.overlap : 0);
        if (left <= x && x < right)
            return tab;
    }
    return NONE;
}

void draw_tab(const control_event &event, const tabbed_buttons_data &data, int32_t tab)
{
    const button_tab &it = data.tabs[static_cast<size_t>(tab)];
    const uint16_t transparency = get_control_transparency(data.transparency, event.item->is_enabled() && it.is_enabled);
    rectangle area = {0, 0, data.tab_height, data.tab_width};
    offset_rect(area, static_cast<int16_t>(data.get_left(tab)), data.bounds.top);
    draw_shape(*event.destination, data.collection, data.sequence, 0, tab != data.current_tab, area, nullptr, {}, transparency,
        plain_transparency, shape_at_left | shape_at_bottom);
    draw_text(*event.destination, nullptr, area, nullptr, get_interface_font(system_font), plain_text, data.label_color,
        it.name, text_is_centered | text_is_centered_vertically | text_has_shadow, transparency);
}

void draw_tabs(const control_event &event, const tabbed_buttons_data &data)
{
    if (data.collection == NONE || data.sequence == NONE)
        return;
    for (int32_t tab = data.get_count() - 1; tab > data.current_tab; --tab)
        draw_tab(event, data, tab);
    for (int32_t tab = 0; tab < std::min<int32_t>(data.current_tab, data.get_count()); ++tab)
        draw_tab(event, data, tab);
    if (data.current_tab < data.get_count())
        draw_tab(event, data, data.current_tab);
}

} // namespace

int32_t tabbed_buttons_handler(const control_event &event)
{
    if (event.message == control_create) {
        auto data = std::make_unique<tabbed_buttons_data>();
        data->label_color = get_dialog_color(label_color);
        event.item->data = std::move(data);
        return 0;
    }
    auto *data = dynamic_cast<tabbed_buttons_data *>(event.item->data.get());
    if (!data)
        return 0;
    if (event.message == control_initialize) {
        data->bounds = event.item->bounds;
        tabbed_buttons_set_shape(event.owner, event.item->id, load_dialog_collection(), tab_sequence);
        return 0;
    }
    if (event.message == control_draw) {
        draw_tabs(event, *data);
        return 0;
    }
    const int32_t result = default_control_handler(event);
    if (event.message == control_track_click && result) {
        const int16_t tab = static_cast<int16_t>(find_tab(*data, event.sample->mouse_x));
        const button_tab *found = get_tab(data, tab);
        if (found && found->is_enabled && tab != data->current_tab)
            tabbed_buttons_set_current_tab(event.owner, event.item->id, tab);
    }
    return result;
}

void tabbed_buttons_set_tab_count(dialog *owner, uint16_t item, int16_t count)
{
    change_control<tabbed_buttons_data>(owner, item, [=](tabbed_buttons_data &data) {
        if (count != data.get_count())
            data.tabs.assign(static_cast<size_t>(std::max<int16_t>(count, 0)), {});
    });
}

void tabbed_buttons_set_tab_name(dialog *owner, uint16_t item, int16_t tab, const char *name)
{
    if (button_tab *found = get_tab(get_tabs(owner, item), tab)) {
        found->is_enabled |= std::strncmp(found->name, name, sizeof(found->name) - 1) != 0;
        copy_text(found->name, name);
        redraw_control(owner, item);
    }
}

void tabbed_buttons_set_tab_enabled(dialog *owner, uint16_t item, int16_t tab, bool is_enabled)
{
    if (button_tab *found = get_tab(get_tabs(owner, item), tab))
        found->is_enabled = is_enabled;
}

void tabbed_buttons_set_current_tab(dialog *owner, uint16_t item, int16_t tab)
{
    change_control<tabbed_buttons_data>(
        owner, item, [=](tabbed_buttons_data &data) { data.current_tab = std::max<int16_t>(tab, 0); });
}

int16_t tabbed_buttons_get_current_tab(dialog *owner, uint16_t item)
{
    const tabbed_buttons_data *data = get_tabs(owner, item);
    return data ? data->current_tab : int16_t{0};
}

void tabbed_buttons_set_overlap(dialog *owner, uint16_t item, int16_t pixels)
{
    change_control<tabbed_buttons_data>(owner, item, [=](tabbed_buttons_data &data) { data.overlap = pixels; });
}

void tabbed_buttons_set_transparency(dialog *owner, uint16_t item, uint16_t transparency)
{
    change_control<tabbed_buttons_data>(owner, item, [=](tabbed_buttons_data &data) { data.transparency = transparency; });
}

void tabbed_buttons_set_shape(dialog *owner, uint16_t item, int16_t collection, int16_t sequence)
{
    change_control<tabbed_buttons_data>(owner, item, [=](tabbed_buttons_data &data) {
        data.collection = sequence == NONE ? NONE : collection;
        data.sequence = sequence;
        const bitmap *image = get_sequence_bitmap(data.collection, sequence, -1, 0);
        data.tab_width = image ? image->width : int16_t{0};
        data.tab_height = image ? image->height : int16_t{0};
    });
}

} // namespace vask
