#include "definitions/loading_progress.h"

#include "cseries/system_services.h"
#include "cseries/text.h"
#include "definitions/preferences.h"
#include "definitions/progress_dialog.h"
#include "definitions/string_definitions.h"

#include <algorithm>
#include <string>

namespace vask {

namespace {

constexpr int32_t full_bar = 256;
constexpr int32_t usual_map_steps = 41;

constexpr tag progress_texts = "in05"_tag;
enum { loading_text, restoring_text, copying_note };

struct progress_preferences {
    uint16_t steps;
    int16_t unused_2;
    uint32_t milliseconds;
};
static_assert(sizeof(progress_preferences) == 8);

constexpr int16_t progress_preferences_codes[] = {_begin_bs_array, 1, _2byte, _2byte, _4byte, _end_bs_array};

void default_progress_preferences(progress_preferences &settings) { settings.steps = usual_map_steps; }

preferences_of<progress_preferences> progress_settings{
    {.name = "progress", .version = 1, .codes = progress_preferences_codes, .set_defaults = default_progress_preferences}};

struct {
    bool is_open;
    bool has_bar;
    int32_t steps, expected_steps;
    uint32_t start_time;

    // The bar over a known total.
    uint32_t total;
    int32_t shown_fraction;
    std::string shown_text;
} state;

void open_dialog(bool has_bar, const std::string &text, int32_t expected_steps)
{
    state.is_open = true;
    state.has_bar = has_bar;
    state.steps = 0;
    state.expected_steps = expected_steps;
    handle_progress_dialog(has_bar ? progress_open_with_bar : progress_open, text.c_str(), 0);
}

void close_dialog()
{
    if (state.is_open)
        handle_progress_dialog(progress_close, nullptr, 0);
    state.is_open = false;
}

void set_bar(int32_t value) { handle_progress_dialog(progress_set_bar, nullptr, std::clamp(value, 0, full_bar)); }

void count_step()
{
    if (!state.is_open)
        return;
    ++state.steps;
    if (state.has_bar)
        set_bar(state.steps * full_bar / (state.expected_steps < 1 ? usual_map_steps : state.expected_steps));
    handle_progress_dialog(progress_redraw, nullptr, 0);
}

std::string get_progress_text(int32_t index, const char *name)
{
    return fill_text(get_string_from_list(load_string_list(progress_texts), index), {name});
}

} // namespace

void open_progress_bar(const char *text, uint32_t total)
{
    open_dialog(true, text, 0);
    state.total = total;
    state.shown_fraction = 0;
    state.shown_text = text;
}

bool update_progress_bar(uint32_t done, const char *text)
{
    if (!state.is_open)
        return false;
    int32_t fraction = done >= state.total ? full_bar : static_cast<int32_t>(uint64_t{done} * full_bar / state.total);
    if (fraction != state.shown_fraction) {
        set_bar(fraction);
        handle_progress_dialog(progress_redraw, nullptr, 0);
        state.shown_fraction = fraction;
    }
    if (state.shown_text != text) {
        handle_progress_dialog(progress_set_text, text, 0);
        state.shown_text = text;
    }
    return handle_progress_dialog(progress_poll, nullptr, 0);
}

void close_progress_bar() { close_dialog(); }

void begin_loading_progress(const char *map_name, bool is_copying)
{
    const int32_t expected_steps = load_preferences(progress_settings)->steps;
    dispose_preferences(progress_settings);

    const std::string text = map_name ? get_progress_text(loading_text, map_name) : "";
    open_dialog(expected_steps != 0, text, expected_steps);
    handle_progress_dialog(progress_hide_cancel, nullptr, 0);
    if (is_copying)
        handle_progress_dialog(progress_set_note, get_string_from_list(load_string_list(progress_texts), copying_note), 0);
    state.start_time = machine_tick_count();
}

void reset_loading_progress()
{
    if (!state.is_open)
        return;
    handle_progress_dialog(progress_set_note, "", 0);
    state.steps = 0;
    set_bar(0);
}

void step_loading_progress() { count_step(); }

void end_loading_progress()
{
    if (!state.is_open)
        return;
    progress_preferences *settings = load_preferences(progress_settings);
    settings->steps = static_cast<uint16_t>(state.steps);
    settings->milliseconds = machine_tick_count() - state.start_time;
    save_preferences(progress_settings);
    dispose_preferences(progress_settings);
    close_dialog();
}

void cancel_loading_progress() { close_dialog(); }

void begin_saved_game_progress(int16_t steps, const char *recording_name)
{
    open_dialog(true, get_progress_text(restoring_text, recording_name), steps);
    handle_progress_dialog(progress_hide_cancel, nullptr, 0);
}

void step_saved_game_progress() { count_step(); }

void end_saved_game_progress() { close_dialog(); }

} // namespace vask
