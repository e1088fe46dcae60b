#include "bitmap_dialogs/text_fields.h"

#include "bitmap_dialogs/control_drawing.h"
#include "cseries/bit_vectors.h"
#include "cseries/characters.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "images/interface_definition.h"
#include "input/action_queue.h"
#include "input/key_codes.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

constexpr char bullet = static_cast<char>(165);
constexpr uint16_t selection_transparency = 16384;
constexpr uint32_t blink_period = 1000; // ms; the caret is lit in the first half

enum edit_mouse_state : uint16_t { mouse_is_up, press_gave_focus, press_placed_caret };

struct text_field_data : control_data {
    text_edit edit;
};

int16_t get_length(const text_edit &edit) { return static_cast<int16_t>(std::strlen(edit.text)); }

int16_t step_back(const text_edit &edit, int16_t offset)
{
    const char *position = edit.text + offset;
    get_previous_character(edit.text, position);
    return static_cast<int16_t>(position - edit.text);
}

int16_t step_forward(const text_edit &edit, int16_t offset)
{
    const char *position = edit.text + offset;
    get_next_character(position);
    return static_cast<int16_t>(std::min<ptrdiff_t>(position - edit.text, get_length(edit)));
}

bool press_backspace(text_edit &edit)
{
    if (edit.selection_start == edit.selection_end) {
        if (edit.selection_start == 0)
            return false;
        edit.selection_start = step_back(edit, edit.selection_start);
    }
    text_edit_delete_selection(edit);
    return true;
}

bool press_arrow(text_edit &edit, bool is_left, bool extends)
{
    if (is_left)
        edit.selection_start = step_back(edit, edit.selection_start);
    else
        edit.selection_end = step_forward(edit, edit.selection_end);
    if (!extends && is_left)
        edit.selection_end = edit.selection_start;
    else if (!extends)
        edit.selection_start = edit.selection_end;
    return true;
}

rectangle get_text_area(const text_edit &edit)
{
    rectangle area = edit.bounds;
    return edit.flags & edit_has_no_frame ? area : inset_rect(area, 1, 1);
}

// Wider texts are drawn with an ellipsis.
int16_t get_widest_text(const text_edit &edit)
{
    return static_cast<int16_t>(rect_width(get_text_area(edit)) - get_font_metrics(edit.font).margin - 1);
}

bool fits(const text_edit &edit, char character)
{
    const int16_t length = get_length(edit);
    if (length + 1 >= edit.maximum_length - 1)
        return false;
    if (edit.flags & edit_has_no_width_limit)
        return true;
    char longer[maximum_edit_length + 1];
    std::memcpy(longer, edit.text, static_cast<size_t>(length));
    longer[length] = character;
    longer[length + 1] = 0;
    return get_text_width(edit.font, plain_text, longer) <= get_widest_text(edit);
}

bool type_character(text_edit &edit, char character)
{
    text_edit_delete_selection(edit);
    const bool is_number = character == '-' || (character >= '0' && character <= '9');
    if ((edit.flags & edit_takes_numbers_only && !is_number) || !fits(edit, character))
        return false;
    char *place = edit.text + edit.selection_start;
    std::memmove(place + 1, place, std::strlen(place) + 1);
    *place = character;
    edit.selection_end = ++edit.selection_start;
    return true;
}

// Where the line begins so that the caret is in sight, and what is beside it.
int16_t get_scrolled_pixels(const text_edit &edit, const std::string &text)
{
    const int16_t widest = get_widest_text(edit), width = get_text_width(edit.font, plain_text, text.c_str());
    if (width <= widest || edit.text_flags & text_wraps)
        return 0;
    const std::string before_caret = text.substr(0, static_cast<size_t>(edit.selection_end));
    const int32_t caret = get_text_width(edit.font, plain_text, before_caret.c_str());
    return static_cast<int16_t>(std::clamp(caret - widest / 2, 0, width - widest));
}

// Fields.

bool field_can_take_focus(const dialog_item &item) { return item.is_enabled() && item.is_visible(); }

int32_t change_focus(const control_event &event, text_edit &edit)
{
    const int16_t length = get_length(edit);
    if (!event.has_focus)
        text_edit_set_selection(edit, length, length);
    else if (field_can_take_focus(*event.item))
        text_edit_set_selection(edit, 0, length);
    else
        return 0;
    return 1;
}

void track_press(const control_event &event, text_edit &edit)
{
    if (!test_action_flag(*event.sample, action_left_button)) {
        edit.mouse_state = mouse_is_up;
    } else if (edit.mouse_state == mouse_is_up && event.owner->focus_item != event.item->id) {
        edit.mouse_state = press_gave_focus;
        set_dialog_focus(event.owner, event.item->id);
    } else if (edit.mouse_state == mouse_is_up) {
        edit.mouse_state = press_placed_caret;
        text_edit_set_selection(edit, get_length(edit), get_length(edit));
        edit.user_value = machine_tick_count();
        redraw_control(event.owner, event.item->id);
    }
}

int32_t blink_caret(const control_event &event, text_edit &edit)
{
    if (event.owner->focus_item != event.item->id || edit.selection_start != edit.selection_end)
        return 0;
    const bool is_lit = (machine_tick_count() - edit.user_value) % blink_period < blink_period / 2;
    if (is_lit == ((edit.flags & edit_caret_is_lit) != 0))
        return 0;
    text_edit_set_flags(edit, edit_caret_is_lit, is_lit);
    return 1;
}

void draw_field(const control_event &event, const text_edit &edit)
{
    if (event.has_focus && edit.flags & edit_has_focus_frame)
        draw_focus_frame(*event.destination, event);
    text_edit_draw(edit, *event.destination, event.has_focus);
}

void create_field(const control_event &event)
{
    auto data = std::make_unique<text_field_data>();
    data->edit =
        new_text_edit(event.definition->bounds, static_cast<uint16_t>(event.definition->control_flags | edit_has_focus_frame));
    text_edit_set_text(data->edit, event.text);
    data->edit.user_value = machine_tick_count();
    event.item->data = std::move(data);
}

text_edit *get_edit(const dialog_item &item)
{
    auto *data = dynamic_cast<text_field_data *>(item.data.get());
    return data ? &data->edit : nullptr;
}

} // namespace

// The line.

text_edit new_text_edit(const rectangle &bounds, uint16_t flags)
{
    text_edit edit;
    edit.color = get_dialog_color(field_text_color);
    edit.font = get_interface_font(system_font);
    edit.text_flags = text_is_centered_vertically | text_has_shadow;
    edit.flags = flags;
    edit.bounds = bounds;
    return edit;
}

void text_edit_set_text(text_edit &edit, const char *text)
{
    copy_text(edit.text, text);
    edit.selection_start = edit.selection_end = 0;
}

void text_edit_get_text(const text_edit &edit, char *text, int16_t size) { copy_text(text, size, edit.text); }

void text_edit_set_selection(text_edit &edit, int16_t start, int16_t end)
{
    edit.selection_end = std::clamp<int16_t>(end, 0, get_length(edit));
    edit.selection_start = std::clamp<int16_t>(start, 0, edit.selection_end);
}

void text_edit_delete_selection(text_edit &edit)
{
    char *end = edit.text + edit.selection_end;
    std::memmove(edit.text + edit.selection_start, end, std::strlen(end) + 1);
    edit.selection_end = edit.selection_start;
}

void text_edit_set_max_length(text_edit &edit, int16_t length) { edit.maximum_length = std::min(length, maximum_edit_length); }

void text_edit_set_style(text_edit &edit, int16_t font, uint32_t text_flags, const rgb_color &color)
{
    edit.font = font;
    edit.text_flags = text_flags;
    edit.color = color;
}

void text_edit_set_flags(text_edit &edit, uint16_t flags, bool on) { set_flags(edit.flags, flags, on); }

bool text_edit_handle_key(text_edit &edit, const input_sample &sample)
{
    const int16_t key = sample.typed_key;
    if (key == key_tab)
        return false;
    if (key == key_backspace)
        return press_backspace(edit);
    if ((key == key_left || key == key_right) && !(edit.flags & edit_ignores_arrows))
        return press_arrow(edit, key == key_left, test_action_flag(sample, action_shift_key));
    return sample.typed_character != NONE && type_character(edit, static_cast<char>(sample.typed_character));
}

void text_edit_draw(const text_edit &edit, bitmap &destination, bool with_caret)
{
    if (!(edit.flags & edit_has_no_frame))
        draw_dark_field(destination, edit.bounds);
    const rectangle area = get_text_area(edit);
    std::string text = edit.text;
    if (edit.flags & edit_shows_bullets)
        std::fill(text.begin(), text.end(), bullet);
    const size_t start = static_cast<size_t>(edit.selection_start), end = static_cast<size_t>(edit.selection_end);
    const std::string before = text.substr(0, start), selected = text.substr(start, end - start), after = text.substr(end);

    rectangle line = area;
    if (const int16_t scrolled = with_caret ? get_scrolled_pixels(edit, text) : int16_t{0}) {
        line.left = static_cast<int16_t>(area.left - scrolled);
        line.right = static_cast<int16_t>(area.right + get_text_width(edit.font, plain_text, text.c_str()));
    }
    point2d pen = {0, 0};
    auto draw_part = [&](const std::string &part, const rgb_color &color, uint32_t flags) {
        if (!part.empty())
            draw_text(destination, &pen, line, &area, edit.font, plain_text, color, part.c_str(), flags);
    };
    draw_part(before, edit.color, edit.text_flags);

    const int16_t left = static_cast<int16_t>(line.left + get_font_metrics(edit.font).margin + pen.x);
    const bool shows_caret = with_caret && !(edit.flags & edit_hides_selection);
    if (shows_caret && !selected.empty()) {
        const int16_t width = get_text_width(edit.font, plain_text, selected.c_str());
        const rectangle highlight = {
            area.top, left, area.bottom, after.empty() ? area.right : std::min(area.right, static_cast<int16_t>(left + width))};
        fill_rect(destination, white_color, highlight, &area, selection_transparency);
        draw_part(selected, black_color, edit.text_flags & ~uint32_t{text_has_shadow});
    } else {
        draw_part(selected, edit.color, edit.text_flags);
    }
    if (shows_caret && selected.empty() && edit.flags & edit_caret_is_lit) {
        const int16_t height = get_font_line_height(edit.font);
        const int16_t indent =
            edit.text_flags & text_is_centered_vertically ? static_cast<int16_t>((rect_height(area) - height) / 2) : int16_t{0};
        const int16_t top = static_cast<int16_t>(area.top + pen.y + indent);
        draw_line(destination, edit.color, {left, top}, {left, static_cast<int16_t>(top + height - 1)}, &area);
    }
    draw_part(after, edit.color, edit.text_flags);
}

// The controls.

int32_t edit_control_handler(const control_event &event)
{
    if (event.message == control_create) {
        create_field(event);
        return 0;
    }
    text_edit *edit = get_edit(*event.item);
    if (!edit)
        return 0;
    edit->bounds = event.item->bounds;
    switch (event.message) {
    case control_track_click: track_press(event, *edit); return 0; // a field is never hit
    case control_key: edit->user_value = machine_tick_count(); return text_edit_handle_key(*edit, *event.sample);
    case control_change_focus: return change_focus(event, *edit);
    case control_draw: draw_field(event, *edit); return 0;
    case control_wants_idle: return 1;
    case control_idle: return blink_caret(event, *edit);
    default: return 0;
    }
}

int32_t password_control_handler(const control_event &event)
{
    if (event.message != control_create)
        return edit_control_handler(event);
    control_definition definition = *event.definition;
    definition.control_flags |= edit_shows_bullets | edit_has_no_width_limit;
    control_event changed = event;
    changed.definition = &definition;
    return edit_control_handler(changed);
}

int32_t key_field_handler(const control_event &event)
{
    text_edit *edit = get_edit(*event.item);
    switch (event.message) {
    case control_track_click:
        if (edit && !test_action_flag(*event.sample, action_left_button)) {
            edit->mouse_state = mouse_is_up;
        } else if (edit && edit->mouse_state == mouse_is_up) {
            edit->mouse_state = press_gave_focus;
            set_dialog_focus(event.owner, event.item->id);
        }
        return 0;
    case control_key:
        if (event.sample->typed_key == NONE)
            return 0;
        key_field_set_key(event.owner, event.item->id, event.sample->typed_key);
        advance_dialog_focus(event.owner, true);
        return 1;
    default: return edit_control_handler(event);
    }
}

text_edit *get_edit_control_text_edit(dialog *owner, uint16_t item)
{
    dialog_item *found = find_dialog_item(owner, item);
    return found ? get_edit(*found) : nullptr;
}

void edit_control_set_text(dialog *owner, uint16_t item, const char *text)
{
    if (text_edit *edit = get_edit_control_text_edit(owner, item)) {
        text_edit_set_text(*edit, text);
        redraw_control(owner, item);
    }
}

void edit_control_get_text(dialog *owner, uint16_t item, char *text, int16_t size)
{
    const text_edit *edit = get_edit_control_text_edit(owner, item);
    copy_text(text, size, edit ? edit->text : "");
}

std::string get_field_text(dialog *owner, uint16_t item)
{
    const text_edit *field = get_edit_control_text_edit(owner, item);
    return field ? field->text : "";
}

void edit_control_limit_length(dialog *owner, uint16_t item, int16_t size)
{
    if (text_edit *edit = get_edit_control_text_edit(owner, item))
        text_edit_set_max_length(*edit, static_cast<int16_t>(size + 1));
}

void edit_control_set_selection(dialog *owner, uint16_t item, int16_t start, int16_t end)
{
    if (text_edit *edit = get_edit_control_text_edit(owner, item)) {
        text_edit_set_selection(*edit, start, end);
        redraw_control(owner, item);
    }
}

void edit_control_set_text_flags(dialog *owner, uint16_t item, uint16_t flags, bool on)
{
    if (text_edit *edit = get_edit_control_text_edit(owner, item))
        set_flags(edit->text_flags, flags, on);
}

void edit_control_set_flags(dialog *owner, uint16_t item, uint16_t flags, bool on)
{
    if (text_edit *edit = get_edit_control_text_edit(owner, item)) {
        text_edit_set_flags(*edit, flags, on);
        redraw_control(owner, item);
    }
}

void key_field_set_key(dialog *owner, uint16_t item, int16_t key_code)
{
    set_dialog_item_user_data(owner, item, static_cast<uint32_t>(key_code));
    edit_control_set_text(owner, item, get_key_name(key_code).c_str());
}

int16_t key_field_get_key(dialog *owner, uint16_t item) { return static_cast<int16_t>(get_dialog_item_user_data(owner, item)); }

} // namespace vask
