#include "hardware/frame_rate_display.h"

#include "cseries/errors.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "images/fonts.h"
#include "images/interface_definition.h"
#include "platform/settings.h"
#include "render/render_list_debug.h"
#include "render/scene.h"
#include "render/view.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <utility>

namespace vask {

namespace {

constexpr uint32_t measured_frames = 20;

struct {
    bool is_shown;
    int16_t wireframe_mode;
    uint32_t frame_count;
    uint32_t times[measured_frames]; // milliseconds, of the last frames
} frame_rate;

std::string measure_frame_rate()
{
    const uint32_t now = machine_tick_count();
    const uint32_t oldest = std::exchange(frame_rate.times[frame_rate.frame_count % measured_frames], now);
    char text[32] = "--";
    if (frame_rate.frame_count++ >= measured_frames && now != oldest)
        snprintf(text, sizeof text, "%3.2f fps", measured_frames * 1000.0 / (now - oldest));
    return text;
}

std::string describe_last_frame()
{
    constexpr struct {
        render_counter counter;
        const char *name;
    } rows[] = {{counted_triangles, "triangles"}, {counted_landscape, "landscape"},
        {counted_reflected_landscape, "reflected landscape"}, {counted_models, "models"},
        {counted_reflected_models, "reflected models"}, {counted_sprites, "sprites"},
        {counted_reflected_sprites, "reflected sprites"}};
    render_statistics statistics{};
    get_render_statistics(statistics);
    std::string text = fill_text("\r%d of %d KB",
        {static_cast<int32_t>(statistics.used_memory >> 10), static_cast<int32_t>(statistics.memory_size >> 10)});
    for (const auto &[counter, name] : rows)
        text += fill_text("\r%s: %d drawn, %d culled", {name, statistics.drawn[counter], statistics.culled[counter]});
    return text;
}

// The top right corner is the overhead map's, which is drawn later.
void write_in_bottom_right_corner(bitmap &view, const std::string &text)
{
    constexpr int16_t margin = 4;
    const int16_t font = get_interface_font(view.flags & bitmap_is_low_resolution ? low_resolution_font : high_resolution_font);
    rectangle area = get_bitmap_bounds(view);
    area.right -= margin;
    const font_metrics metrics = get_font_metrics(font);
    const auto line_count = std::ranges::count(text, '\r') + 1;
    area.top = static_cast<int16_t>(area.bottom - margin - line_count * (metrics.ascent + metrics.descent + metrics.leading));
    draw_text(view, nullptr, area, nullptr, font, plain_text, white_color, text.c_str(),
        text_is_right_aligned | text_wraps | text_has_shadow);
}

} // namespace

void toggle_frame_rate_display()
{
    frame_rate.is_shown = !frame_rate.is_shown;
    const std::string mode = platform::get_setting("wireframe_mode");
    frame_rate.wireframe_mode = static_cast<int16_t>(mode.empty() ? wireframe_nothing : std::atoi(mode.c_str()));
    if (frame_rate.wireframe_mode < wireframe_everything || frame_rate.wireframe_mode > wireframe_nothing + 1)
        log_message(nullptr, NONE, "the setting wireframe_mode goes from 0 to 5: %s means nothing", mode.c_str());
    restart_frame_rate_measurement();
}

void restart_frame_rate_measurement() { frame_rate.frame_count = 0; }

void draw_frame_rate(const view_data &view)
{
    if (!frame_rate.is_shown)
        return;
    draw_render_list_wireframe(*view.destination, render_item_is_in_second_pass, frame_rate.wireframe_mode);
    write_in_bottom_right_corner(*view.destination, measure_frame_rate() + describe_last_frame());
}

} // namespace vask
