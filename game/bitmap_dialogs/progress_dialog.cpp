#include "definitions/progress_dialog.h"

#include "bitmap_dialogs/dialogs.h"
#include "bitmap_dialogs/main_loop_pass.h"
#include "bitmap_dialogs/static_text.h"
#include "bitmap_dialogs/value_controls.h"
#include "cseries/system_services.h"
#include "input/application.h"

namespace vask {

namespace {

enum progress_item : uint16_t { text_item = 1, cancel_item, bar_item, note_item };

constexpr uint32_t redraw_pause = 40; // ms: what is loaded must not wait for the screen

dialog *progress;
uint32_t last_redraw;

void open_progress_dialog(tag layout, tag background, const char *text)
{
    dispose_dialog(progress);
    progress = new_dialog(layout, nullptr, nullptr, 0, dialog_is_centered);
    set_dialog_background(progress, background, 0);
    set_dialog_cancel_item(progress, cancel_item);
    static_text_set_text(progress, text_item, text);
    static_text_set_text(progress, note_item, "");
    last_redraw = machine_tick_count() - redraw_pause;
}

void redraw_progress()
{
    rectangle dirty;
    bool clears_behind;
    if (machine_tick_count() - last_redraw < redraw_pause || !get_dialogs_dirty_bounds(dirty, clears_behind))
        return;
    redraw_screen();
    pump_window_messages(); // the system must not take the program for dead
    last_redraw = machine_tick_count();
}

} // namespace

bool handle_progress_dialog(int16_t operation, const char *text, int32_t value)
{
    if (operation == progress_open_with_bar)
        open_progress_dialog("prdb"_tag, "inbp"_tag, text);
    else if (operation == progress_open)
        open_progress_dialog("prdn"_tag, "innb"_tag, text);
    if (!progress)
        return false;
    switch (operation) {
    case progress_close:
        dispose_dialog(progress);
        progress = nullptr;
        break;
    case progress_poll: return run_modal_dialog() == cancel_item;
    case progress_set_bar: progress_bar_set_value(progress, bar_item, static_cast<int16_t>(value)); break;
    case progress_set_text: static_text_set_text(progress, text_item, text); break;
    case progress_redraw: redraw_progress(); break;
    case progress_set_note: static_text_set_text(progress, note_item, text); break;
    case progress_hide_cancel: set_dialog_item_visible(progress, cancel_item, false); break;
    default: break;
    }
    return false;
}

} // namespace vask
