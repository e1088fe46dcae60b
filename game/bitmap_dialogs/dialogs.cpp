#include "bitmap_dialogs/dialogs.h"

#include "bitmap_dialogs/control_drawing.h"
#include "bitmap_dialogs/open_dialogs.h"
#include "cseries/bit_vectors.h"
#include "cseries/errors.h"
#include "hardware/screen_windows.h"
#include "images/collections.h"
#include "input/action_queue.h"

#include <algorithm>

namespace vask {

open_dialog_list open_dialogs;

namespace {

constexpr int16_t background_sequence = 5, color_sequence = 13;

struct control_type {
    tag type;
    control_handler handler;
};
std::vector<control_type> control_types;

struct {
    int32_t uses = 0;
    std::vector<std::unique_ptr<dialog>> dialogs;
    std::vector<std::unique_ptr<dialog_item>> items;
} set_aside;

int32_t do_nothing_handler(const control_event &) { return 0; }

void dispose_dialog_items(dialog *owner, int16_t last_kept_item)
{
    for (size_t i = 0; i < owner->items.size();) {
        std::unique_ptr<dialog_item> &place = owner->items[i];
        if (static_cast<int16_t>(place->id) <= last_kept_item) {
            ++i;
            continue;
        }
        std::unique_ptr<dialog_item> item = std::move(place);
        owner->items.erase(owner->items.begin() + static_cast<ptrdiff_t>(i));
        send_control_message(owner, item.get(), control_dispose);
        if (set_aside.uses)
            set_aside.items.push_back(std::move(item));
    }
}

// The dialog's corner must lie on the screen: drawing starts there.
rectangle hold_on_screen(rectangle bounds)
{
    return offset_rect(bounds, std::max<int16_t>(0, static_cast<int16_t>(-bounds.left)),
        std::max<int16_t>(0, static_cast<int16_t>(-bounds.top)));
}

void center_on_screen(dialog *owner)
{
    rectangle screen_area;
    get_screen_rectangle(screen_area);
    center_rect(screen_area, {0, 0, rect_height(owner->bounds), rect_width(owner->bounds)}, owner->bounds, center_in_middle);
}

void stop_tracking(dialog *owner, dialog_item &item)
{
    if (owner->tracked_item != item.id)
        return;
    owner->tracked_item = owner->pending_hit_item = no_item;
    owner->flash_countdown = 0;
    item.hilite = 0;
    redraw_item(owner, item);
}

bool change_item_flag(dialog *owner, dialog_item *item, uint16_t flag, bool on)
{
    if (!item)
        return false;
    const uint16_t before = item->flags;
    set_flags(item->flags, flag, on);
    if (on)
        stop_tracking(owner, *item);
    if ((item->flags ^ before) & flag)
        send_control_message(owner, item, control_state_changed);
    return (item->flags ^ before) & flag;
}

} // namespace

dialogs_in_use::dialogs_in_use() { ++set_aside.uses; }

dialogs_in_use::~dialogs_in_use()
{
    if (--set_aside.uses)
        return;
    set_aside.items.clear();
    set_aside.dialogs.clear();
}

// Control types.

bool register_dialog_control_type(tag type, control_handler handler)
{
    if (!find_control_handler(type))
        control_types.push_back({type, handler});
    return true;
}

control_handler find_control_handler(tag type)
{
    for (const control_type &known : control_types)
        if (known.type == type)
            return known.handler;
    return nullptr;
}

int32_t send_control_message(dialog *owner, dialog_item *item, control_message message, control_event event)
{
    event.message = message;
    event.owner = owner;
    event.item = item;
    return item->handler(event);
}

int32_t default_control_handler(const control_event &event)
{
    if (event.message == control_create) {
        auto data = std::make_unique<control_text>();
        data->text = event.text;
        event.item->data = std::move(data);
    }
    if (event.message != control_track_click)
        return 0;
    const bool is_inside = point_in_rect(event.item->bounds, {event.sample->mouse_x, event.sample->mouse_y});
    const bool is_held = test_action_flag(*event.sample, action_left_button);
    if (event.item->hilite != (is_inside && is_held)) {
        event.item->hilite = is_inside && is_held;
        redraw_item(event.owner, *event.item);
    }
    return is_inside && !is_held;
}

void instantiate_dialog_item(dialog *owner, const control_definition &definition, const char *text, int16_t base_item)
{
    owner->items.insert(owner->items.begin(), std::make_unique<dialog_item>());
    dialog_item *item = owner->items.front().get();
    item->id = static_cast<uint16_t>(definition.item + base_item);
    item->hilite = static_cast<uint16_t>(definition.hilite);
    item->bounds = definition.bounds;
    item->handler = find_control_handler(definition.type);
    if (!item->handler) {
        log_message(__FILE__, __LINE__, "Didn't find handler for type: 0x%x", definition.type);
        item->handler = do_nothing_handler;
    }
    send_control_message(owner, item, control_create, {.definition = &definition, .text = text});
    item->flags = 0;
    send_control_message(owner, item, control_initialize, {.text = text, .base_item = base_item});
    if (send_control_message(owner, item, control_wants_idle, {.base_item = base_item}))
        item->flags |= item_wants_idle;
}

// Dialogs.

dialog *new_dialog(
    tag layout, item_hit_procedure item_hit, item_filter_procedure item_filter, int16_t idle_period, uint16_t flags)
{
    auto made = std::make_unique<dialog>();
    dialog *owner = made.get();
    owner->state = flags & dialog_starts_hidden ? 0 : dialog_is_visible;
    owner->background_sequence = background_sequence;
    if (!(flags & dialog_has_no_background))
        owner->background_collection = load_dialog_collection();
    owner->idle_period = owner->idle_countdown = idle_period;
    owner->item_hit = item_hit;
    owner->item_filter = item_filter;
    owner->flags = flags;
    owner->dirty_area = empty_area;
    load_dialog_definition(owner, layout, &owner->bounds, 0);
    if (flags & dialog_is_centered)
        center_on_screen(owner);
    owner->bounds = hold_on_screen(owner->bounds);
    advance_dialog_focus(owner, true);
    open_dialogs.dialogs.push_back(std::move(made));
    open_dialogs.late_samples.clear();
    invalidate_dialog(owner);
    owner->image_has_changed = true;
    return owner;
}

bool dialog_layout_has_item(tag layout, uint16_t item)
{
    dialog *owner = new_dialog(layout, nullptr, nullptr, no_idle_period, dialog_starts_hidden | dialog_has_no_background);
    const dialog_item *found = find_dialog_item(owner, item);
    rectangle shown;
    const bool is_shown =
        found && intersect_rect(found->bounds, {0, 0, rect_height(owner->bounds), rect_width(owner->bounds)}, shown);
    dispose_dialog(owner);
    return is_shown;
}

dialog *new_question_dialog(tag layout, uint16_t accept_item, uint16_t cancel_item)
{
    dialog *owner = new_dialog(layout, nullptr, nullptr, no_idle_period, dialog_is_centered);
    set_dialog_default_item(owner, accept_item);
    set_dialog_cancel_item(owner, cancel_item);
    return owner;
}

void dispose_dialog(dialog *owner)
{
    auto place = std::find_if(open_dialogs.dialogs.begin(), open_dialogs.dialogs.end(),
        [owner](const std::unique_ptr<dialog> &it) { return it.get() == owner; });
    if (place == open_dialogs.dialogs.end())
        return;
    dialogs_in_use guard;
    set_aside.dialogs.push_back(std::move(*place));
    open_dialogs.dialogs.erase(place);
    open_dialogs.late_samples.clear();
    owner->is_closed = true;
    for (modal_run *run = open_dialogs.run; run; run = run->outer)
        if (run->owner == owner)
            run->owner = nullptr;
    for (const std::unique_ptr<dialog_item> &item : owner->items)
        send_control_message(owner, item.get(), control_dispose);
    invalidate_dialogs_area(owner->bounds);
}

void append_dialog_definition(dialog *owner, tag layout)
{
    load_dialog_definition(owner, layout, nullptr, static_cast<int16_t>(owner->items.size()));
    invalidate_dialog(owner);
}

void add_dialog_control(dialog *owner, tag type, uint16_t item, const rectangle &bounds, const char *text)
{
    control_definition definition{};
    definition.type = type;
    definition.item = static_cast<int16_t>(item);
    definition.bounds = bounds;
    instantiate_dialog_item(owner, definition, text, 0);
}

void remove_dialog_items_after(dialog *owner, int16_t item)
{
    dispose_dialog_items(owner, item);
    invalidate_dialog(owner);
}

int32_t count_dialog_items(const dialog *owner) { return static_cast<int32_t>(owner->items.size()); }

void show_dialog(dialog *owner, bool is_visible)
{
    set_flags(owner->state, dialog_is_visible, is_visible);
    if (is_visible)
        invalidate_dialog(owner);
}

void set_dialog_bounds(dialog *owner, const rectangle &bounds)
{
    owner->bounds = hold_on_screen(bounds);
    invalidate_dialog(owner);
}

rectangle get_dialog_bounds(const dialog *owner) { return owner->bounds; }

void set_dialog_background(dialog *owner, int16_t collection, int16_t sequence)
{
    owner->background_collection = collection;
    owner->background_sequence = sequence;
}

void set_dialog_background(dialog *owner, tag collection, int16_t sequence)
{
    set_dialog_background(owner, load_collection(collection), sequence);
}

void set_dialog_fill_color(dialog *owner, const rgb_color &color)
{
    owner->fill_color = color;
    invalidate_dialog(owner);
    owner->state |= dialog_has_fill_color;
}

rgb_color get_dialog_color(int16_t color)
{
    rgb_color result = white_color;
    get_sequence_swatch_color(get_dialog_collection(), color_sequence, color, &result);
    return result;
}

// Items.

dialog_item *find_dialog_item(dialog *owner, uint16_t item)
{
    return get_dialog_item_at_index(owner, get_dialog_item_index(owner, item));
}

int32_t get_dialog_item_index(dialog *owner, uint16_t item)
{
    for (size_t i = 0; owner && i < owner->items.size(); ++i)
        if (owner->items[i]->id == item)
            return static_cast<int32_t>(i);
    return NONE;
}

dialog_item *get_dialog_item_at_index(dialog *owner, int32_t index)
{
    return index >= 0 && index < count_dialog_items(owner) ? owner->items[static_cast<size_t>(index)].get() : nullptr;
}

control_data *get_control_data(dialog *owner, uint16_t item)
{
    dialog_item *found = find_dialog_item(owner, item);
    return found ? found->data.get() : nullptr;
}

void set_dialog_item_user_data(dialog *owner, uint16_t item, uint32_t value)
{
    if (dialog_item *found = find_dialog_item(owner, item))
        found->user_data = value;
}

uint32_t get_dialog_item_user_data(dialog *owner, uint16_t item)
{
    dialog_item *found = find_dialog_item(owner, item);
    return found ? found->user_data : item;
}

rectangle get_dialog_item_bounds(dialog *owner, uint16_t item)
{
    dialog_item *found = find_dialog_item(owner, item);
    return found ? found->bounds : rectangle{};
}

void set_dialog_item_bounds(dialog *owner, uint16_t item, const rectangle &bounds)
{
    dialog_item *found = find_dialog_item(owner, item);
    if (!found)
        return;
    const rectangle before = get_item_area(owner, *found);
    found->bounds = bounds;
    invalidate_dialogs_from(owner, before);
    invalidate_dialogs_from(owner, get_item_area(owner, *found));
}

void set_dialog_item_key(dialog *owner, uint16_t item, int16_t character, int16_t action_flag)
{
    if (dialog_item *found = find_dialog_item(owner, item)) {
        found->key_character = character;
        found->key_action_flag = action_flag;
    }
}

bool dialog_item_enabled(dialog *owner, uint16_t item)
{
    dialog_item *found = find_dialog_item(owner, item);
    return found && found->is_enabled();
}

bool dialog_item_visible(dialog *owner, uint16_t item)
{
    dialog_item *found = find_dialog_item(owner, item);
    return found && found->is_visible();
}

void set_dialog_item_enabled(dialog *owner, uint16_t item, bool is_enabled)
{
    if (change_item_flag(owner, find_dialog_item(owner, item), item_is_disabled, !is_enabled))
        redraw_control(owner, item);
}

void set_dialog_item_visible(dialog *owner, uint16_t item, bool is_visible)
{
    dialog_item *found = find_dialog_item(owner, item);
    if (change_item_flag(owner, found, item_is_hidden, !is_visible))
        invalidate_dialogs_from(owner, get_item_area(owner, *found));
}

dialog_item *bring_dialog_item_to_front(dialog *owner, uint16_t item)
{
    const int32_t index = get_dialog_item_index(owner, item);
    if (index == NONE)
        return nullptr;
    std::rotate(owner->items.begin(), owner->items.begin() + index, owner->items.begin() + index + 1);
    return owner->items.front().get();
}

uint16_t get_dialog_default_item(const dialog *owner) { return owner->default_item; }

void set_dialog_default_item(dialog *owner, uint16_t item)
{
    if (owner->default_item != no_item) {
        redraw_control(owner, owner->default_item);
        set_dialog_item_key(owner, item, NONE, NONE);
    }
    owner->default_item = item;
    redraw_control(owner, item);
}

void set_dialog_cancel_item(dialog *owner, uint16_t item)
{
    redraw_control(owner, owner->cancel_item);
    owner->cancel_item = item;
    redraw_control(owner, item);
}

// The keyboard focus.

uint16_t get_dialog_focus(const dialog *owner) { return owner->focus_item; }

void set_dialog_focus(dialog *owner, uint16_t item)
{
    if (dialog_item *before = find_dialog_item(owner, owner->focus_item))
        send_control_message(owner, before, control_change_focus, {.has_focus = false});
    owner->focus_item = item;
    if (dialog_item *now = find_dialog_item(owner, item))
        send_control_message(owner, now, control_change_focus, {.has_focus = true});
    invalidate_dialog(owner);
}

bool advance_dialog_focus(dialog *owner, bool forward)
{
    const int32_t count = count_dialog_items(owner);
    int32_t position = get_dialog_item_index(owner, owner->focus_item);
    const int32_t step = forward && position != NONE ? -1 : 1; // the newest is first
    for (int32_t i = 0; i < count; ++i) {
        position = (count + step + position) % count;
        dialog_item *item = get_dialog_item_at_index(owner, position);
        if (send_control_message(owner, item, control_change_focus, {.has_focus = true})) {
            set_dialog_focus(owner, item->id);
            return true;
        }
    }
    return false;
}

} // namespace vask
