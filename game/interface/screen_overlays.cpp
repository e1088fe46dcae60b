#include "interface/screen_overlays.h"

#include "cseries/text.h"
#include "interface/command_line.h"
#include "interface/key_help.h"
#include "interface/map_description.h"
#include "interface/overlay_canvas.h"
#include "interface/scoreboard.h"
#include "interface/screen_messages.h"
#include "render/scene.h"
#include "simulation/match/game_data.h"
#include "simulation/presentation.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int32_t caption_fading_ticks = 7;

struct {
    bool is_shown;
    uint32_t start;
    int32_t ticks;
    char title[129], subtitle[129];
} caption;

void draw_caption(overlay_canvas &canvas)
{
    const int32_t faded = static_cast<int32_t>(game_data->real_time_ticks - caption.start) - caption.ticks;
    if (faded >= caption_fading_ticks)
        caption.is_shown = false;
    if (!caption.is_shown)
        return;
    const auto transparency = static_cast<uint16_t>(faded > 0 ? (faded << 16) / caption_fading_ticks : 0);
    const int32_t title_width = get_text_width(canvas.font, plain_text, caption.title);
    const int32_t subtitle_width = get_text_width(canvas.font, plain_text, caption.subtitle);
    rectangle box = canvas.box_above_middle(title_width + subtitle_width + canvas.length(50));
    fill_rect(canvas.view, black_color, box, nullptr, static_cast<uint16_t>((transparency >> 1) + 32768));
    if (!caption.subtitle[0])
        return canvas.write(caption.title, box, text_is_centered | text_is_centered_vertically, canvas.color, transparency);
    canvas.write(caption.title, box, text_is_centered_vertically, canvas.color, transparency);
    box.left = static_cast<int16_t>(box.left + title_width + canvas.length(20));
    canvas.write(caption.subtitle, box, text_is_centered_vertically | text_is_right_aligned, canvas.color, transparency);
}

// In the top left corner, beside the overhead map. The list of keys and the score, while they are held, take its place.
void draw_map_description(overlay_canvas &canvas)
{
    const int32_t ticks_left = get_map_description_ticks_left();
    const bool has_place = !key_help_is_shown() && get_scoreboard_extent() == scoreboard_extent::nothing;
    const char *text = map_description_is_shown() && ticks_left > 0 && has_place ? get_map_description_text() : "";
    if (!*text)
        return;
    const int32_t faded = std::max(map_description_fading_ticks - ticks_left, 0);
    const auto transparency = static_cast<uint16_t>(faded * UINT16_MAX / map_description_fading_ticks);
    const int32_t margin = 5, width = canvas.length(350);
    uint16_t height;
    measure_wrapped_text(text, canvas.font, static_cast<int16_t>(width), height);
    const rectangle box = make_rect(margin, margin, width + 2 * margin, height + 2 * margin);
    fill_rect(canvas.view, black_color, box, nullptr, static_cast<uint16_t>(transparency / 4 * 3 + 16384));
    canvas.write(text, make_rect(2 * margin, 2 * margin, width, height + margin), text_wraps, canvas.color, transparency);
}

void draw_screen_overlays(const view_data &view)
{
    overlay_canvas canvas(*view.destination);
    draw_map_description(canvas);
    const auto bottom = static_cast<int16_t>(canvas.view.height - get_command_line_height(canvas));
    draw_screen_messages(canvas, bottom);
    if (get_halt_message() != NONE)
        draw_halt_message(canvas);
    else if (caption.is_shown)
        draw_caption(canvas);
    draw_command_line(canvas);
    draw_choice_list(canvas, bottom);
}

} // namespace

void initialize_screen_overlays() { add_post_draw_hook(2, draw_screen_overlays); }

bool initialize_screen_overlays_for_new_map()
{
    initialize_screen_messages_for_new_map();
    initialize_command_line_for_new_map();
    initialize_map_description_for_new_map();
    caption = {};
    return true;
}

void dispose_screen_overlays_for_map()
{
    dispose_screen_messages_for_map();
    dispose_map_description_for_map();
    caption.is_shown = false;
}

void show_caption(const char *title, const char *subtitle, int16_t ticks)
{
    caption.is_shown = true;
    caption.start = game_data->real_time_ticks;
    caption.ticks = ticks;
    copy_text(caption.title, title ? title : "");
    copy_text(caption.subtitle, subtitle ? subtitle : "");
}

} // namespace vask
