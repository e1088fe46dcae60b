#include "interface/screen_messages.h"

#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "input/action_queue.h"
#include "input/key_codes.h"
#include "input/key_sets.h"
#include "interface/overlay_canvas.h"
#include "simulation/match/game_data.h"
#include "simulation/match/players.h"
#include "simulation/presentation.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>

namespace vask {

namespace {

constexpr int32_t most_lines = 6, fading_ticks = 15;
constexpr int16_t history_key = key_up;
constexpr rgb_color halt_color = {32768, 0, 0, 0};

struct message_line {
    int16_t player;
    uint32_t time;
    char text[1024];
};

struct {
    bool is_active;
    int32_t line_limit, line_ticks;
    int32_t line_count;
    message_line lines[most_lines]; // newest first
    int32_t history_count;
    message_history_entry history[message_history_length]; // oldest first
    int16_t halt_message, halt_texts;
} messages;

void remember_message(int16_t player, const char *text)
{
    if (messages.history_count == message_history_length) {
        std::copy(messages.history + 1, std::end(messages.history), messages.history);
        --messages.history_count;
    }
    message_history_entry &entry = messages.history[messages.history_count++];
    entry.player = player;
    copy_text(entry.text, text);
}

void draw_message_line(
    overlay_canvas &canvas, int16_t bottom, int32_t index, int16_t player_index, const char *text, uint16_t transparency)
{
    const int16_t height = canvas.length(20), name_width = canvas.length(100);
    rectangle line = make_rect(0, bottom - (canvas.length(2) + height) * index - height, canvas.view.width, height);
    if (const player *speaker = players.get(player_index)) {
        rectangle name = line;
        name.right = line.left = name_width;
        fill_rect(canvas.view, speaker->appearance.primary_color, name, nullptr,
            static_cast<uint16_t>((transparency >> 1) + (transparency >> 2) + 16384));
        canvas.write(speaker->appearance.player_name, name,
            text_is_centered_vertically | text_is_right_aligned | text_has_shadow, canvas.color, transparency);
    }
    canvas.write(text, line, text_is_centered_vertically | text_has_shadow, canvas.color, transparency);
}

void draw_history(overlay_canvas &canvas, int16_t bottom)
{
    for (int32_t index = 0; index < messages.history_count; ++index) {
        const message_history_entry &entry = messages.history[messages.history_count - 1 - index];
        draw_message_line(canvas, bottom, index, entry.player, entry.text, 0);
    }
}

} // namespace

void add_screen_message(bool replaces, const char *format, ...)
{
    char text[sizeof(message_line::text)];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof(text) - 1, format, arguments);
    va_end(arguments);
    std::strcat(text, "\r");
    add_screen_message_text(replaces, NONE, text);
}

int16_t add_screen_message_text(bool replaces, int16_t player, const char *text)
{
    if (!messages.is_active)
        return 0;
    if (!replaces || !messages.line_count) {
        std::copy_backward(messages.lines, messages.lines + most_lines - 1, std::end(messages.lines));
        messages.line_count = std::min(messages.line_count + 1, messages.line_limit);
    }
    message_line &newest = messages.lines[0];
    newest.player = player;
    newest.time = game_data->real_time_ticks;
    copy_text(newest.text, text);
    remember_message(player, text);
    return static_cast<int16_t>(messages.history_count);
}

void set_message_mode(int16_t mode)
{
    if (mode != messages_in_battle)
        return;
    messages.line_limit = most_lines;
    messages.line_ticks = 90;
}

std::span<const message_history_entry> get_message_history()
{
    return {messages.history, static_cast<size_t>(messages.history_count)};
}

void set_message_history(const message_history_entry *entries, uint16_t count)
{
    messages.history_count = std::min<int32_t>(count, message_history_length);
    std::copy_n(entries, messages.history_count, messages.history);
    for (message_history_entry &entry : messages.history)
        entry.text[sizeof(entry.text) - 1] = 0;
}

void show_halt_message(int16_t message)
{
    if (messages.halt_message == NONE)
        messages.halt_message = message;
}

int16_t get_halt_message() { return messages.halt_message; }

void initialize_screen_messages_for_new_map()
{
    messages = {.is_active = true, .halt_message = NONE, .halt_texts = load_string_list("ince"_tag)};
    set_message_mode(messages_in_battle);
}

void dispose_screen_messages_for_map() { messages.is_active = false; }

void draw_screen_messages(overlay_canvas &canvas, int16_t bottom)
{
    if (key_is_down(history_key) && !current_key_set_uses(history_key))
        return draw_history(canvas, bottom);
    for (int32_t index = 0; index < messages.line_count; ++index) {
        const message_line &line = messages.lines[index];
        const int32_t faded = static_cast<int32_t>(game_data->real_time_ticks - line.time) - messages.line_ticks;
        if (faded >= fading_ticks) {
            messages.line_count = index; // all older ones are gone too
            return;
        }
        draw_message_line(
            canvas, bottom, index, line.player, line.text, static_cast<uint16_t>((std::max(faded, 0) << 16) / fading_ticks));
    }
}

void draw_halt_message(overlay_canvas &canvas)
{
    if ((game_data->real_time_ticks & 0x18) == 8) // it blinks
        return;
    const char *text = get_string_from_list(messages.halt_texts, messages.halt_message);
    const int16_t width = canvas.length(300); // leaves out the overhead map at 640 x 480
    uint16_t text_height;
    measure_wrapped_text(text, canvas.font, width, text_height);
    rectangle box = canvas.box_above_middle(width);
    box.bottom = std::max(box.bottom, static_cast<int16_t>(box.top + text_height + canvas.length(4)));
    fill_rect(canvas.view, halt_color, box, nullptr, 32768);
    canvas.write(text, box, text_is_centered | text_is_centered_vertically | text_wraps, white_color);
}

} // namespace vask
