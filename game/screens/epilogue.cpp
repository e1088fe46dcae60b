#include "screens/epilogue.h"

#include "bitmap_dialogs/pictures.h"
#include "bitmap_dialogs/scrolling_text.h"
#include "definitions/string_definitions.h"
#include "images/collections.h"
#include "images/interface_definition.h"
#include "input/action_queue.h"
#include "input/window_services.h"
#include "interface/game_flow.h"
#include "screens/cutscenes.h"
#include "screens/film_dialogs.h"
#include "screens/post_game_report.h"
#include "screens/story_phases.h"
#include "simulation/units/monster_initializers.h"
#include "simulation/world/mesh_file.h"
#include "sound/sound_definitions.h"
#include "sound/sound_manager.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int32_t fade_steps = 8;
constexpr int16_t report_color_sequence = 2;

int16_t last_end_state = end_state_none;

struct outcome {
    int16_t picture, movie;
    tag ambient_sound;
};
constexpr outcome victory = {0, 1, "wisc"_tag}, defeat = {1, 2, "losc"_tag};

// A defeat from which the story goes on is shown as a victory. Null: the game has not ended.
const outcome *get_outcome(const mesh_header &header)
{
    switch (last_end_state) {
    case end_state_success: return &victory;
    case end_state_failure: return is_named(header.next_mesh_on_failure_tag) ? &victory : &defeat;
    case end_state_over: return &defeat;
    default: return nullptr;
    }
}

bool exists(tag group, tag subgroup) { return find_tag(group, subgroup) != no_tag_identifier; }
bool never(uint16_t) { return false; }

void set_cover(dialog *owner, uint16_t item, uint16_t transparency)
{
    bitmap_control_set_color(owner, item, &black_color);
    bitmap_control_set_transparency(owner, item, transparency);
    invalidate_dialog(owner);
}

// The report and the choice.

void offer_choices(dialog *owner, const outcome &result)
{
    const bool is_won = &result == &victory, can_load = !is_won && has_last_saved_game();
    set_dialog_item_visible(owner, epilogue_next_map, is_won);
    set_dialog_item_visible(owner, epilogue_load_game, can_load);
    set_dialog_item_visible(owner, epilogue_try_again, !is_won);
    set_dialog_item_visible(owner, epilogue_go_on_beaten, !is_won && last_end_state == end_state_failure);
    int16_t veteran_count;
    get_monster_initializers(&veteran_count);
    const bool has_veterans = veteran_count > 0; // after a defeat those who came along
    set_dialog_item_visible(owner, epilogue_veterans_note, has_veterans);
    set_dialog_default_item(owner, is_won ? epilogue_next_map : can_load ? epilogue_load_game : epilogue_try_again);
    if (!has_veterans) // or a quick Escape would send them home
        set_dialog_cancel_item(owner, epilogue_main_menu);
}

void show_picture(dialog *owner, int16_t collection, int16_t picture)
{
    set_dialog_background(owner, collection, picture);
    bitmap_control_set_flags(owner, epilogue_cover, 0);
    set_dialog_item_enabled(owner, epilogue_cover, false);
    rgb_color colors[] = {white_color, white_color, white_color};
    for (int16_t i = 0; i < std::ssize(colors); ++i)
        get_sequence_swatch_color(collection, report_color_sequence, i, &colors[i]);
    report_control_set_colours(owner, epilogue_report, &colors[0], &colors[1], &colors[2]);
}

bool is_choice(dialog *owner, uint16_t item)
{
    if (item == epilogue_save_film) {
        if (save_last_recording_as("Save This Film As", nullptr))
            set_dialog_item_enabled(owner, item, false);
        invalidate_dialog(owner);
    }
    constexpr uint16_t others[] = {
        no_item, epilogue_cover, epilogue_report, epilogue_decoration, epilogue_save_film, epilogue_veterans_note};
    return std::ranges::count(others, item) == 0;
}

uint16_t wait_for_choice(dialog *owner)
{
    uint16_t choice = no_item;
    const auto takes_choice = [&](uint16_t item) { return is_choice(owner, choice = item); };
    const auto fade = [=](uint16_t (*get_transparency)(int32_t)) {
        return [=](int32_t, int32_t part) {
            set_cover(owner, epilogue_cover, get_transparency(part));
            return true;
        };
    };
    if (run_story_phase(fade_steps, 1, fade(get_fading_out), takes_choice)) {
        bitmap_control_set_color(owner, epilogue_cover, nullptr);
        invalidate_dialog(owner);
        while (!takes_choice(run_modal_dialog())) {
        }
    }
    run_story_phase(fade_steps, 1, fade(get_fading_in), never);
    return choice;
}

uint16_t ask_what_follows(const mesh_header &header, const outcome &result)
{
    const int16_t collection =
        is_named(header.post_game_collection_tag) ? load_collection(header.post_game_collection_tag) : NONE;
    if (collection == NONE || get_collection_sequence_count(collection) <= result.picture)
        return no_item;
    dialog *owner = new_dialog("epdi"_tag, nullptr, nullptr, 0, dialog_is_centered);
    if (!find_dialog_item(owner, epilogue_main_menu)) { // there would be no way out
        dispose_dialog(owner);
        return no_item;
    }
    offer_choices(owner, result);
    show_picture(owner, collection, result.picture);
    if (exists("amso"_tag, result.ambient_sound))
        set_global_ambient_sound(load_ambient_sound_definition(result.ambient_sound));
    const uint16_t choice = wait_for_choice(owner);
    dispose_dialog(owner);
    return choice;
}

void start_next_map(tag map)
{
    if (is_named(map))
        start_single_player_map(map, false);
    else
        set_next_game_state(game_state_main_menu);
}

void follow_choice(uint16_t choice, tag map, const mesh_header &header)
{
    switch (choice) {
    case epilogue_next_map:
        return start_next_map(
            last_end_state == end_state_failure ? header.next_mesh_on_failure_tag : header.next_mesh_on_success_tag);
    case epilogue_go_on_beaten: return start_next_map(header.next_mesh_on_success_tag);
    case epilogue_try_again: return restart_map();
    case epilogue_main_menu: return set_next_game_state(game_state_main_menu);
    default:
        if (!has_last_saved_game()) {
            clear_monster_initializers();
            start_next_map(map);
        } else if (restart_vask_without_world()) { // it may have to be refused, which a dialog says
            reload_game();
        }
    }
}

// The end of the story.

constexpr tag end_screen = "inge"_tag, end_text = "epil"_tag, end_sound = "pean"_tag;
constexpr uint16_t end_text_item = 1, end_cover_item = 1000;
constexpr int16_t end_color_sequence = 1, end_text_speed = 150;
constexpr uint32_t ticks_per_line = 4;

void tell_end(dialog *owner)
{
    const auto scroll = [=](int32_t, int32_t) {
        scrolling_text_advance(owner, end_text_item);
        return !scrolling_text_is_finished(owner, end_text_item) || sound_is_playing(NONE);
    };
    const auto fade = [=](int32_t step, int32_t part) {
        if (step % ticks_per_line == 0)
            scrolling_text_advance(owner, end_text_item);
        scrolling_text_set_fade(owner, end_text_item, get_fading_out(part));
        set_cover(owner, end_cover_item, get_fading_in(part));
        return true;
    };
    run_story_phase(endless_phase, ticks_per_line, scroll, never);
    add_dialog_control(owner, "bitm"_tag, end_cover_item, {0, 0, rect_height(owner->bounds), rect_width(owner->bounds)}, "");
    run_story_phase(fade_steps, 1, fade, never);
}

void run_epilogue_end_screen()
{
    flush_action_queue();
    if (!exists(collection_group, end_screen) || !exists("text"_tag, end_text))
        return;
    const int16_t collection = load_collection(end_screen), text = load_string(end_text);
    if (collection == NONE || text == NONE || get_collection_sequence_count(collection) <= end_color_sequence)
        return;
    dialog *owner = new_dialog(end_screen, nullptr, nullptr, 0, dialog_is_centered);
    hide_cursor();
    set_dialog_background(owner, collection, 0);
    rgb_color color = white_color;
    get_sequence_swatch_color(collection, end_color_sequence, 1, &color);
    scrolling_text_set_text(
        owner, end_text_item, end_text_speed, color, get_interface_font(narration_body_font), get_string_text(text));
    if (exists("soun"_tag, end_sound))
        play_exclusive_sound(load_sound_definition(end_sound));
    if (is_scrolling_text(owner, end_text_item)) // else nothing could end it
        tell_end(owner);
    dispose_dialog(owner);
    show_cursor();
}

void end_campaign(tag map, const outcome &result)
{
    play_map_cutscene(map, result.movie, get_sound_volume());
    if (restart_vask_without_world()) // a movie leaves all modules disposed, even one that won't open
        run_epilogue_end_screen();
    set_next_game_state(game_state_main_menu);
}

} // namespace

void set_epilogue_end_state(int16_t end_state) { last_end_state = end_state; }

void run_epilogue(tag map)
{
    flush_action_queue();
    mesh_header header;
    if (!read_mesh_header(map, &header))
        return set_next_game_state(game_state_main_menu);
    const outcome *result = get_outcome(header);
    const bool has_next_map = is_named(header.next_mesh_on_success_tag);
    if (map == tutorial_map)
        return set_next_game_state(game_state_main_menu);
    if (!result)
        return follow_choice(no_item, map, header);
    if (last_end_state != end_state_over && !has_next_map)
        return end_campaign(map, *result);

    uint16_t choice = ask_what_follows(header, *result);
    if (choice == no_item && result == &victory) // nobody was asked
        choice = epilogue_next_map;
    play_map_cutscene(map, result->movie, get_sound_volume());
    follow_choice(choice, map, header);
}

} // namespace vask
