#include "interface/game_view.h"

#include "hardware/screen.h"
#include "hardware/screen_windows.h"
#include "images/drawing.h"
#include "interface/control_panel.h"
#include "interface/status_bar.h"
#include "interface/unit_trading_dialog.h"

namespace vask {

void get_game_view_rectangle(rectangle &r)
{
    get_screen_rectangle(r);
    rectangle bar;
    if (status_bar_is_visible(&bar) || get_unit_trading_dialog_rectangle(&bar))
        r.top = static_cast<int16_t>(r.top + rect_height(bar));
    if (get_control_panel_rectangle(&bar))
        r.bottom = static_cast<int16_t>(r.bottom - rect_height(bar));
}

void get_frame_view_rectangle(rectangle &r)
{
    rectangle whole;
    get_screen_rectangle(whole);
    get_game_view_rectangle(r);
    offset_rect(r, static_cast<int16_t>(-whole.left), static_cast<int16_t>(-whole.top));
    if (screen_is_high_resolution())
        return;
    r.left = static_cast<int16_t>(r.right - rect_width(r) / 2);
    r.top = static_cast<int16_t>(r.bottom - rect_height(r) / 2);
}

void expand_half_size_view()
{
    if (screen_is_high_resolution())
        return;
    rectangle half, whole;
    get_frame_view_rectangle(half);
    get_game_view_rectangle(whole);
    const bitmap *frame = lock_frame_buffer({0, 0, screen.height, screen.width});
    if (!frame)
        return;
    // Doubling goes from the top left, so it never reaches a row that is still to be read.
    bitmap destination = get_bitmap_part(*frame, whole);
    double_bitmap(get_bitmap_part(*frame, half), destination);
}

} // namespace vask
