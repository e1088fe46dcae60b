#include "interface/hardware_dialogs.h"

#include "bitmap_dialogs/dialogs.h"
#include "hardware/hardware_renderer.h"
#include "images/drawing.h"
#include "interface/control_panel.h"
#include "interface/status_bar.h"

#include <utility>

namespace vask {

namespace {

dialog *get_bar_dialog(interface_bar bar) { return bar == top_bar ? get_status_bar_dialog() : get_control_panel_dialog(); }

void copy_into_frame(const dialog_bitmap_iterator &shown)
{
    if (bitmap *frame = lock_hardware_frame_buffer(get_dialog_bounds(shown.owner))) {
        draw_bitmap(*frame, {0, 0}, *shown.image, nullptr, nullptr);
        unlock_hardware_frame_buffer();
    }
}

} // namespace

bool get_bar_rectangle(interface_bar bar, rectangle &area)
{
    return bar == top_bar ? status_bar_is_visible(&area) : get_control_panel_rectangle(&area);
}

const bitmap *render_bar_image(interface_bar bar)
{
    dialog *owner = get_bar_dialog(bar);
    if (!owner)
        return nullptr;
    render_dialog_image(owner);
    return owner->image ? &owner->image : nullptr;
}

void show_dialog_images(bool uploads_unchanged_bars)
{
    for (dialog_bitmap_iterator shown; next_dialog_with_bitmap(shown);) {
        const bool has_changed = std::exchange(shown.owner->image_has_changed, false);
        const interface_bar bar = shown.owner == get_bar_dialog(top_bar) ? top_bar : bottom_bar;
        if (shown.owner != get_bar_dialog(bar))
            copy_into_frame(shown);
        else if (has_changed || uploads_unchanged_bars)
            upload_bar_image(bar, *shown.image);
    }
}

} // namespace vask
