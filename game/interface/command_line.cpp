#include "interface/command_line.h"

#include "bitmap_dialogs/text_fields.h"
#include "cseries/text.h"
#include "input/action_queue.h"
#include "input/key_codes.h"
#include "interface/overlay_canvas.h"
#include "simulation/match/alliances.h"
#include "simulation/match/game_data.h"
#include "simulation/match/players.h"

#include <cstdio>
#include <cstring>

namespace vask {

namespace {

constexpr int32_t caption_length = 128;
constexpr const char *caret = "\xFF";
constexpr int32_t caret_period = 30, caret_ticks = 22, caret_fading_ticks = 3;

struct {
    char title[caption_length + 1], subtitle[caption_length + 1];
    text_edit line;
    text_entry_state entry;
    uint32_t last_edit;
    command_choice choice;
} command;

void set_caption(char (&caption)[caption_length + 1], const char *text) { copy_text(caption, text ? text : ""); }

void draw_caret(overlay_canvas &canvas, const rectangle &place)
{
    const int32_t tick = static_cast<int32_t>(game_data->real_time_ticks - command.last_edit) % caret_period;
    const int32_t faded = tick - (caret_ticks - caret_fading_ticks);
    if (tick < caret_ticks)
        canvas.write(caret, place, text_is_centered_vertically, canvas.color,
            faded <= 0 ? 0 : static_cast<uint16_t>((faded << 16) / caret_fading_ticks));
}

// The number-th record that may be chosen.
template <class record, class rule>
int16_t find_choice(const data_array_of<record> &array, int32_t number, rule &&may_be_chosen)
{
    for (int16_t index = 0; index < array.high_water_count; ++index)
        if (const record *it = array.get(index); it && may_be_chosen(index, *it) && number-- == 0)
            return index;
    return NONE;
}

struct choice_text {
    char text[64];
    rgb_color color;
};

bool describe_choice(int32_t number, choice_text &result)
{
    if (command.choice == choice_team_mates) {
        const player *mate = players.get(get_team_mate_choice(number));
        if (!mate)
            return false;
        std::snprintf(result.text, sizeof(result.text), "%d. %s", number + 1, mate->appearance.player_name);
        result.color = mate->appearance.secondary_color;
        return true;
    }
    const int16_t team_index = get_team_choice(number);
    const team *chosen = teams.get(team_index);
    const player *captain = chosen ? players.get(chosen->captain) : nullptr;
    if (!captain)
        return false;
    const bool is_allied = teams_are_allied(get_local_team_index(), team_index);
    std::snprintf(result.text, sizeof(result.text), "%d. %s%s", number + 1, is_allied ? get_list_symbol_text() : "",
        get_team_name(team_index));
    result.color = captain->appearance.primary_color;
    return true;
}

} // namespace

void set_command_mode_caption(const char *title, const char *subtitle)
{
    set_caption(command.title, title);
    set_caption(command.subtitle, subtitle);
}

void open_text_entry(const char *text, int16_t maximum_length)
{
    command.entry = text_entry_open;
    command.last_edit = game_data->real_time_ticks;
    text_edit_set_max_length(command.line, static_cast<int16_t>(maximum_length + 2)); // two remain unused
    text_edit_set_text(command.line, text);
    const auto end = static_cast<int16_t>(std::strlen(text));
    text_edit_set_selection(command.line, end, end);
}

void close_text_entry() { command.entry = text_entry_closed; }

bool text_entry_is_open() { return command.entry == text_entry_open; }

bool text_entry_handle_input(const input_sample &sample)
{
    if (!text_entry_is_open())
        return false;
    if (sample.typed_key == key_enter || sample.typed_key == keypad_enter) {
        command.entry = text_entry_accepted;
        return true;
    }
    if (sample.typed_key == key_escape) {
        command.entry = text_entry_cancelled;
        return true;
    }
    if (test_action_flag(sample, action_left_button_pressed) || test_action_flag(sample, action_right_button_pressed)) {
        command.entry = text_entry_cancelled;
        return false;
    }
    if (text_edit_handle_key(command.line, sample))
        command.last_edit = game_data->real_time_ticks;
    return true;
}

text_entry_state get_chat_entry_text(char *text, int16_t size)
{
    if (command.entry != text_entry_closed && text)
        text_edit_get_text(command.line, text, size);
    return command.entry;
}

void set_command_mode_choice(command_choice choice) { command.choice = choice; }

int16_t get_team_mate_choice(int32_t number)
{
    return find_choice(players, number, [](int16_t index, const player &it) {
        return index != get_local_player_index() && it.team != NONE && it.team == get_local_team_index() &&
            !(it.flags & player_is_spectator);
    });
}

int16_t get_team_choice(int32_t number)
{
    return find_choice(
        teams, number, [](int16_t index, const team &it) { return index != get_local_team_index() && it.player_count; });
}

void initialize_command_line_for_new_map()
{
    command = {};
    command.choice = choice_none;
    command.line = new_text_edit({0, 0, 22, 640}, edit_ignores_arrows | edit_hides_selection | edit_has_no_width_limit);
}

int16_t get_command_line_height(const overlay_canvas &canvas)
{
    return command.title[0] || command.subtitle[0] ? canvas.length(30) : 0;
}

void draw_command_line(overlay_canvas &canvas)
{
    if (!get_command_line_height(canvas))
        return;
    const int16_t gap = canvas.length(4), height = canvas.length(22);
    const rectangle bar = make_rect(gap, canvas.view.height - gap - height, canvas.view.width - 2 * gap, height);
    fill_rect(canvas.view, black_color, bar, nullptr, 32768);
    canvas.write(command.title, bar, text_is_centered_vertically, canvas.color);
    canvas.write(command.subtitle, bar, text_is_centered_vertically | text_is_right_aligned, canvas.color);
    if (command.entry != text_entry_open)
        return;
    char text[101];
    text_edit_get_text(command.line, text, sizeof(text));
    rectangle place = bar;
    place.left = static_cast<int16_t>(place.left + get_text_width(canvas.font, plain_text, command.title) + 3);
    canvas.write(text, place, text_is_centered_vertically, canvas.color);
    place.left = static_cast<int16_t>(place.left + get_text_width(canvas.font, plain_text, text));
    draw_caret(canvas, place);
}

void draw_choice_list(overlay_canvas &canvas, int16_t bottom)
{
    if (command.choice == choice_none)
        return;
    choice_text choices[maximum_players];
    int32_t count = 0;
    while (count < maximum_players && describe_choice(count, choices[count]))
        ++count;
    const int16_t gap = canvas.length(4), width = canvas.length(200), height = canvas.length(22);
    for (int32_t number = 0; number < count; ++number) {
        const int32_t above = (count - number) * (height + gap);
        const rectangle box = make_rect(canvas.view.width - gap - width, bottom - above, width, height);
        fill_rect(canvas.view, choices[number].color, box, nullptr, 32768);
        canvas.write(choices[number].text, box, text_is_centered_vertically, white_color);
    }
}

} // namespace vask
