// The player's input in dialogs, and modal runs.

#include "bitmap_dialogs/list_control.h"
#include "bitmap_dialogs/main_loop_pass.h"
#include "bitmap_dialogs/open_dialogs.h"
#include "bitmap_dialogs/text_fields.h"
#include "hardware/screen_windows.h"
#include "input/action_queue.h"
#include "input/key_codes.h"
#include "simulation/match/game_data.h"

#include <algorithm>
#include <array>
#include <utility>

namespace vask {

namespace {

constexpr int32_t flash_samples = 9;     // from the hit to its report
constexpr int32_t flash_released_at = 3; // samples left
constexpr size_t dialogs_with_input = 8;

void report_hit(dialog *owner, uint16_t item)
{
    if (owner == get_modal_dialog())
        open_dialogs.run->result = item;
    if (owner->item_hit)
        owner->item_hit(owner, static_cast<int16_t>(item));
}

void set_hilite(dialog *owner, uint16_t item, bool is_on)
{
    if (dialog_item *found = find_dialog_item(owner, item)) {
        found->hilite = is_on;
        redraw_item(owner, *found);
    }
}

void report_pending_hit(dialog *owner)
{
    set_hilite(owner, owner->pending_hit_item, false);
    report_hit(owner, std::exchange(owner->pending_hit_item, no_item));
}

void flash_dialog_item(dialog *owner, dialog_item &item)
{
    if (owner->pending_hit_item != no_item && owner->pending_hit_item != item.id)
        report_pending_hit(owner); // two items pressed by the program at once
    const bool flashes = item.flags & item_flashes_when_hit;
    owner->pending_hit_item = item.id;
    owner->flash_countdown = flashes ? flash_samples : 0;
    item.hilite = flashes;
    redraw_item(owner, item);
}

bool step_flash(dialog *owner) // false: none is in progress
{
    const uint16_t item = owner->pending_hit_item;
    if (item == no_item)
        return false;
    if (--owner->flash_countdown > 0) {
        set_hilite(owner, item, owner->flash_countdown > flash_released_at);
        return true;
    }
    owner->pending_hit_item = no_item;
    owner->flash_countdown = 0;
    report_hit(owner, item);
    return true;
}

int16_t to_upper_case(int16_t character)
{
    return character >= 'a' && character <= 'z' ? static_cast<int16_t>(character - 32) : character;
}

bool is_cancel_key(const input_sample &sample)
{
    return sample.typed_key == key_escape || (sample.typed_character == '.' && test_action_flag(sample, action_command_key));
}

bool is_key_equivalent(const dialog *owner, const dialog_item &item, const input_sample &sample)
{
    if (item.id == owner->default_item && (sample.typed_key == key_enter || sample.typed_key == keypad_enter))
        return true;
    if (item.id == owner->cancel_item && is_cancel_key(sample))
        return true;
    return item.key_character != NONE && sample.typed_character != NONE &&
        to_upper_case(item.key_character) == to_upper_case(sample.typed_character) &&
        (item.key_action_flag == NONE || test_action_flag(sample, item.key_action_flag));
}

bool press_key_equivalent(dialog *owner, const input_sample &sample)
{
    for (const std::unique_ptr<dialog_item> &item : owner->items) {
        if (!item->is_enabled() || !item->is_visible() || !is_key_equivalent(owner, *item, sample))
            continue;
        hit_dialog_item(owner, nullptr, item->id);
        return true;
    }
    return false;
}

// A damaged layout may have no Cancel, or one that can't be hit: a modal run ends all the same.
bool cancel_modal_run(dialog *owner, const input_sample &sample)
{
    const dialog_item *item = find_dialog_item(owner, owner->cancel_item);
    const bool is_withheld = item && (!item->is_enabled() || !item->is_visible());
    if (owner != get_modal_dialog() || owner->cancel_item == no_item || is_withheld || !is_cancel_key(sample))
        return false;
    if (!item || !hit_dialog_item(owner, nullptr, item->id))
        report_hit(owner, owner->cancel_item);
    return true;
}

void count_idle_period(dialog *owner)
{
    if (owner == get_modal_dialog() || owner->idle_period == no_idle_period || --owner->idle_countdown > 0)
        return;
    owner->idle_countdown = owner->idle_period;
    if (owner->item_hit)
        owner->item_hit(owner, NONE);
}

bool dialog_handle_key(dialog *owner, const input_sample &sample)
{
    if (sample.typed_key == NONE && sample.typed_character == NONE)
        return false;
    if (sample.typed_key == key_tab && !(owner->flags & dialog_keeps_tab))
        return advance_dialog_focus(owner, !test_action_flag(sample, action_shift_key));
    const uint16_t focus = owner->focus_item;
    dialog_item *item = find_dialog_item(owner, focus);
    if (!item || !send_control_message(owner, item, control_key, {.sample = &sample}))
        return false;
    report_hit(owner, focus);
    if (!owner->is_closed)
        redraw_control(owner, focus);
    return true;
}

bool presses_dialog(const dialog *owner, const input_sample &sample)
{
    rectangle screen_area, area = owner->bounds;
    get_screen_rectangle(screen_area);
    return test_action_flag(sample, action_left_button_pressed) &&
        point_in_rect(offset_rect(area, screen_area.left, screen_area.top), {sample.mouse_x, sample.mouse_y});
}

bool track_mouse(dialog *owner, input_sample sample)
{
    const bool is_pressed = presses_dialog(owner, sample);
    rectangle screen_area;
    get_screen_rectangle(screen_area);
    sample.mouse_x = static_cast<int16_t>(sample.mouse_x - screen_area.left - owner->bounds.left);
    sample.mouse_y = static_cast<int16_t>(sample.mouse_y - screen_area.top - owner->bounds.top);
    const point2d point = {sample.mouse_x, sample.mouse_y};
    if (is_pressed) {
        auto hit = std::find_if(owner->items.begin(), owner->items.end(), [point](const std::unique_ptr<dialog_item> &item) {
            return item->is_enabled() && item->is_visible() && point_in_rect(item->bounds, point);
        });
        owner->tracked_item = hit == owner->items.end() ? no_item : (*hit)->id;
    }
    if (owner->tracked_item == no_item)
        return is_pressed;
    hit_dialog_item(owner, &sample, owner->tracked_item);
    if (!test_action_flag(sample, action_left_button))
        owner->tracked_item = no_item;
    return true;
}

bool give_up_chat_line(dialog *owner, const input_sample &sample)
{
    const text_edit *line = get_edit_control_text_edit(owner, owner->focus_item);
    if (sample.typed_key != key_escape || !line || !(line->flags & edit_is_chat) || !line->text[0])
        return false;
    edit_control_set_text(owner, owner->focus_item, "");
    return true;
}

bool dialog_handle_action(dialog *owner, const input_sample &sample)
{
    if (give_up_chat_line(owner, sample) || cancel_modal_run(owner, sample) || press_key_equivalent(owner, sample))
        return true;
    count_idle_period(owner);
    if (owner->is_closed)
        return false;
    return dialog_handle_key(owner, sample) || (!owner->is_closed && track_mouse(owner, sample));
}

// A new press or key for the dialog can't wait for the flash to end: the hit is reported first, then comes its turn.
bool ends_flash(const dialog *owner, const input_sample &sample)
{
    return owner->pending_hit_item != no_item &&
        (presses_dialog(owner, sample) || sample.typed_key != NONE || sample.typed_character != NONE);
}

bool ends_flash_from_beside(dialog *owner, const input_sample &sample)
{
    const dialog_item *item = find_dialog_item(owner, owner->pending_hit_item);
    return item && item->flags & item_precedes_clicks && !presses_dialog(owner, sample) &&
        (test_action_flag(sample, action_left_button_pressed) || test_action_flag(sample, action_right_button_pressed));
}

bool offer_sample(dialog *owner, const input_sample &sample)
{
    if (ends_flash_from_beside(owner, sample)) {
        report_pending_hit(owner);
        return false;
    }
    if (ends_flash(owner, sample)) {
        open_dialogs.late_samples.push_front(sample);
        report_pending_hit(owner);
        // It waits for the next run; or another dialog has opened or closed, for which it was not meant.
        if (open_dialogs.late_samples.empty() || (owner == get_modal_dialog() && open_dialogs.run->result != no_item))
            return true;
        open_dialogs.late_samples.pop_front();
    } else if (step_flash(owner)) {
        return false;
    }
    return !owner->is_closed && owner->state & dialog_is_visible && dialog_handle_action(owner, sample);
}

input_sample take_late_sample()
{
    const input_sample sample = open_dialogs.late_samples.front();
    open_dialogs.late_samples.pop_front();
    return sample;
}

} // namespace

bool dialogs_handle_action(const input_sample &sample)
{
    dialogs_in_use guard;
    if (dialog *modal = get_modal_dialog()) {
        if (open_dialogs.run->result == no_item)
            return offer_sample(modal, sample);
        open_dialogs.late_samples.push_back(sample); // a second hit would take the place of the first
        return true;
    }
    open_dialogs.late_samples.clear();
    std::array<dialog *, dialogs_with_input> offered;
    size_t count = std::min(open_dialogs.dialogs.size(), offered.size());
    for (size_t i = 0; i < count; ++i)
        offered[i] = open_dialogs.dialogs[i].get();
    while (count--)
        if (!offered[count]->is_closed && offer_sample(offered[count], sample))
            return true;
    return false;
}

bool hit_dialog_item(dialog *owner, const input_sample *sample, uint16_t item)
{
    dialogs_in_use guard;
    dialog_item *found = find_dialog_item(owner, item);
    if (!found || (owner->item_filter && !owner->item_filter(owner, item)) || owner->is_closed)
        return false;
    const rectangle &bounds = found->bounds;
    const input_sample click = {.time = game_data->real_time_ticks,
        .flags = {},
        .mouse_x = static_cast<int16_t>(bounds.left + rect_width(bounds) / 2),
        .mouse_y = static_cast<int16_t>(bounds.top + rect_height(bounds) / 2),
        .typed_character = NONE,
        .typed_key = NONE};
    if (!send_control_message(owner, found, control_track_click, {.sample = sample ? sample : &click}))
        return false;
    flash_dialog_item(owner, *found);
    return true;
}

// Modal runs.

uint16_t run_modal_dialog()
{
    if (open_dialogs.dialogs.empty())
        return no_item;
    dialogs_in_use guard;
    modal_run run = {open_dialogs.dialogs.back().get(), no_item, open_dialogs.run};
    open_dialogs.run = &run;
    const int16_t state = game_data->state, previous_state = game_data->previous_state;
    if (state != game_state_modal_dialog)
        game_data->previous_state = state;
    game_data->state = game_state_modal_dialog;

    const int16_t time_out = run.owner->idle_period;
    while (run.goes_on() && !open_dialogs.late_samples.empty())
        offer_sample(run.owner, take_late_sample());
    for (int32_t passes_left = time_out; run.goes_on() && (time_out == no_idle_period || passes_left-- >= 0);)
        run_main_loop_pass();

    game_data->state = state;
    game_data->previous_state = previous_state;
    open_dialogs.run = run.outer;
    return run.owner ? run.result : no_item;
}

uint16_t wait_for_dialog_item(dialog *owner)
{
    const uint16_t cancel_item = owner->cancel_item;
    if (!find_dialog_item(owner, owner->default_item)) // its layout is missing: nothing could end it
        return cancel_item;
    const uint16_t item = run_modal_dialog();
    return item == no_item ? cancel_item : item;
}

bool modal_dialog_is_running() { return get_modal_dialog(); }

bool dialog_takes_text()
{
    const auto takes_text = [](dialog *owner) {
        const dialog_item *focus = find_dialog_item(owner, owner->focus_item);
        if (!focus || !(owner->state & dialog_is_visible) || focus->handler == key_field_handler)
            return false;
        return get_edit_control_text_edit(owner, focus->id) || get_control_data<list_control_data>(owner, focus->id);
    };
    if (dialog *modal = get_modal_dialog())
        return takes_text(modal);
    return std::ranges::any_of(open_dialogs.dialogs, [&](const auto &it) { return takes_text(it.get()); });
}

} // namespace vask
