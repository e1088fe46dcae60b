// The open dialogs and the modal runs: shared by the sources of the dialog manager, and only by them.
#pragma once

#include "bitmap_dialogs/dialogs.h"
#include "input/action_queue.h"

#include <deque>

namespace vask {

struct modal_run {
    dialog *owner; // null once it was disposed
    uint16_t result;
    modal_run *outer; // which goes on when this one ends

    bool goes_on() const { return owner && result == no_item; }
};

struct open_dialog_list {
    std::vector<std::unique_ptr<dialog>> dialogs; // oldest first; the last is on top
    modal_run *run = nullptr;
    // What came after the hit in the last pass of a modal run. It waits for the next run of the same dialog.
    std::deque<input_sample> late_samples;
};
extern open_dialog_list open_dialogs;

inline dialog *get_modal_dialog() { return open_dialogs.run ? open_dialogs.run->owner : nullptr; }

// While one exists, what is disposed is only set aside: callers further up still hold it.
class dialogs_in_use {
public:
    dialogs_in_use();
    ~dialogs_in_use();
    dialogs_in_use(const dialogs_in_use &) = delete;
    dialogs_in_use &operator=(const dialogs_in_use &) = delete;
};

constexpr rectangle empty_area = {32767, 32767, -32768, -32768};
void include_rect(rectangle &area, const rectangle &other);
bool rects_meet(const rectangle &a, const rectangle &b);
rectangle get_item_area(const dialog *owner, const dialog_item &item); // on the screen, with its focus frame

int32_t send_control_message(dialog *owner, dialog_item *item, control_message message, control_event event = {});
void instantiate_dialog_item(dialog *owner, const control_definition &definition, const char *text, int16_t base_item);
void load_dialog_definition(dialog *owner, tag layout, rectangle *bounds, int16_t base_item);

void redraw_item(dialog *owner, dialog_item &item);
void invalidate_dialogs_from(const dialog *first, const rectangle &area); // it and those above it

} // namespace vask
