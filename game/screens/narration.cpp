#include "screens/narration.h"

#include "bitmap_dialogs/pictures.h"
#include "bitmap_dialogs/scrolling_text.h"
#include "bitmap_dialogs/static_text.h"
#include "cseries/system_services.h"
#include "definitions/string_definitions.h"
#include "images/collections.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "images/interface_definition.h"
#include "input/action_queue.h"
#include "input/window_services.h"
#include "screens/cutscenes.h"
#include "screens/story_phases.h"
#include "simulation/match/game_data.h"
#include "simulation/match/game_preferences.h"
#include "simulation/world/mesh_file.h"
#include "sound/sound_definitions.h"
#include "sound/sound_manager.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <vector>

namespace vask {

namespace {

enum narration_item : uint16_t {
    cover_item = 1, // black, for fades
    unused_item,
    text_item,
    title_item,
    narrator_item,
    opening_item, // the first picture, over all others while they appear
};

enum narration_sequence : int16_t { background_sequence = 0, narrator_sequence = 2, color_sequence, opening_sequence };
enum narration_color : int16_t { title_color, text_color };

constexpr int32_t fade_steps = 6, closing_steps = 8, opening_steps = 150;
constexpr uint32_t ticks_per_line = 3;
constexpr size_t most_pictures = 19;
constexpr int16_t sound_fade_ticks = 30;

struct narration {
    dialog *owner;
    int16_t collection;
    std::vector<uint32_t> switch_times; // of the narrator's pictures, in milliseconds
    uint32_t start_time = 0;
    int16_t shown_picture = NONE;

    void set_up(const mesh_header &header, int16_t text);
    void tell();
    void close();

    // The result: the player goes on listening.
    template <class step_procedure> bool run_phase(int32_t last_step, uint32_t ticks, bool can_be_skipped, step_procedure step);
    void show_story(bool show);
    void show_cover(bool show);
    void show_narrator();
};

// The name of the sequence is its timetable: how many seconds each picture is shown.
std::vector<uint32_t> read_timetable(const char *text)
{
    std::vector<uint32_t> times;
    uint32_t time = 0;
    while (text && *text && times.size() < most_pictures) {
        time += static_cast<uint32_t>(std::clamp(std::atoi(text), 0, 3600)) * 1000;
        times.push_back(time);
        text = std::strchr(text, ',');
        text += text != nullptr;
    }
    return times;
}

// Any click anywhere. No item is hit: it would be drawn alone, over all others.
bool was_clicked;
bool take_click(dialog *, uint16_t)
{
    was_clicked = true;
    return false;
}

void narration::show_story(bool show)
{
    for (uint16_t item : {title_item, narrator_item, opening_item})
        set_dialog_item_visible(owner, item, show);
    if (!show) // it stays where clicks and keys find it
        scrolling_text_set_fade(owner, text_item, 65535);
}

// Without its colour it shows nothing, and takes the clicks beside the others.
void narration::show_cover(bool show) { bitmap_control_set_color(owner, cover_item, show ? &black_color : nullptr); }

void narration::show_narrator()
{
    const uint32_t elapsed = machine_tick_count() - start_time;
    const auto end = switch_times.empty() ? switch_times.end() : switch_times.end() - 1;
    const int16_t picture = static_cast<int16_t>(
        std::find_if(switch_times.begin(), end, [=](uint32_t time) { return elapsed <= time; }) - switch_times.begin());
    if (picture == shown_picture)
        return;
    shown_picture = picture;
    bitmap_control_set_shape(owner, narrator_item, collection, narrator_sequence, picture);
    bitmap_control_set_flags(owner, narrator_item, picture_fades_over | shape_by_origin | shape_at_top);
    invalidate_dialog(owner);
}

template <class step_procedure>
bool narration::run_phase(int32_t last_step, uint32_t ticks, bool can_be_skipped, step_procedure step)
{
    return run_story_phase(last_step, ticks, step,
        [&](uint16_t) { return can_be_skipped && (was_clicked || scrolling_text_was_clicked(owner, text_item)); });
}

void narration::set_up(const mesh_header &header, int16_t text)
{
    rgb_color colors[] = {white_color, white_color};
    for (int16_t i : {title_color, text_color})
        get_sequence_swatch_color(collection, color_sequence, i, &colors[i]);
    set_dialog_item_visible(owner, unused_item, false);
    set_dialog_item_enabled(owner, opening_item, false);
    for (uint16_t item : {cover_item, opening_item})
        bitmap_control_set_flags(owner, item, 0);
    if (is_named(header.description_tag))
        static_text_set_text(owner, title_item, get_string_from_list(load_string_list(header.description_tag), 0));
    static_text_set_style(
        owner, title_item, get_interface_font(narration_header_font), plain_text, &colors[title_color], text_has_shadow);
    scrolling_text_set_text(
        owner, text_item, 150, colors[text_color], get_interface_font(narration_body_font), get_string_text(text));
    switch_times = read_timetable(get_sequence_name(collection, narrator_sequence));
    start_time = machine_tick_count();
    show_narrator();
}

void narration::tell()
{
    show_story(false);
    show_cover(true);
    set_dialog_background(owner, collection, opening_sequence);
    invalidate_dialog(owner);
    run_phase(fade_steps, 1, false, [this](int32_t, int32_t part) {
        bitmap_control_set_transparency(owner, cover_item, get_fading_out(part));
        invalidate_dialog(owner);
        return true;
    });
    show_cover(false);
    invalidate_dialog(owner);
    was_clicked = false; // until now it may have been the second half of a double click in the menu
    if (!run_phase(opening_steps, 1, true, [](int32_t, int32_t) { return true; }))
        return;

    set_dialog_background(owner, collection, background_sequence);
    bitmap_control_set_shape(owner, opening_item, collection, opening_sequence, 0);
    show_story(true);
    invalidate_dialog(owner);
    run_phase(fade_steps, 1, false, [this](int32_t, int32_t part) {
        scrolling_text_set_fade(owner, text_item, get_fading_in(part));
        static_text_set_extra(owner, title_item, get_fading_in(part));
        bitmap_control_set_transparency(owner, narrator_item, get_fading_in(part));
        bitmap_control_set_transparency(owner, opening_item, get_fading_out(part));
        invalidate_dialog(owner);
        return true;
    });
    scrolling_text_set_fade(owner, text_item, 0);
    static_text_set_extra(owner, title_item, 0);
    bitmap_control_set_transparency(owner, narrator_item, 0);
    set_dialog_item_visible(owner, opening_item, false);
    invalidate_dialog(owner);

    start_time = machine_tick_count();
    run_phase(endless_phase, ticks_per_line, true, [this](int32_t, int32_t) {
        show_narrator();
        scrolling_text_advance(owner, text_item);
        return !scrolling_text_is_finished(owner, text_item) || sound_is_playing(NONE);
    });
}

void narration::close()
{
    fade_out_sounds(sound_fade_ticks);
    show_cover(true);
    run_phase(closing_steps, 1, false, [this](int32_t step, int32_t part) {
        if (step % 4 == 0)
            scrolling_text_advance(owner, text_item);
        bitmap_control_set_transparency(owner, cover_item, get_fading_in(part));
        invalidate_dialog(owner);
        return true;
    });
    dispose_dialog(owner);
}

void tell_story(tag map, const mesh_header &header)
{
    const int16_t collection = load_collection(header.pre_game_collection_tag), text = load_string(header.storyline_tags[0]);
    if (collection == NONE || text == NONE || get_collection_sequence_count(collection) <= color_sequence)
        return;
    narration story = {new_dialog("prdi"_tag, nullptr, take_click, 0, dialog_is_centered), collection};
    if (!is_scrolling_text(story.owner, text_item)) // nothing could end the story
        return dispose_dialog(story.owner);
    story.set_up(header, text);
    mark_level_reached(map);
    if (is_named(header.narration_tag))
        play_exclusive_sound(load_sound_definition(header.narration_tag));
    story.tell();
    story.close();
}

} // namespace

void run_pregame_narration(tag map)
{
    flush_action_queue();
    hide_cursor();
    mesh_header header;
    if (read_mesh_header(map, &header) && is_named(header.pre_game_collection_tag) && is_named(header.storyline_tags[0]))
        tell_story(map, header);
    show_cursor();
    play_map_cutscene(map, 0, get_sound_volume());
}

} // namespace vask
