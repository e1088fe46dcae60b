#include "screens/main_menu.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/static_text.h"
#include "bitmap_dialogs/text_prompts.h"
#include "cseries/errors.h"
#include "hardware/screen.h"
#include "images/collections.h"
#include "images/fonts.h"
#include "images/interface_definition.h"
#include "input/action_queue.h"
#include "input/key_codes.h"
#include "interface/game_flow.h"
#include "networking/network_messages.h"
#include "screens/cutscenes.h"
#include "screens/dialog_backgrounds.h"
#include "screens/film_dialogs.h"
#include "screens/map_lists.h"
#include "screens/preferences_dialog.h"
#include "simulation/match/game_preferences.h"
#include "simulation/match/recording.h"
#include "simulation/world/mesh_file.h"
#include "sound/sound_definitions.h"
#include "sound/sound_manager.h"
#include "tag_files/plugins.h"

#include <algorithm>
#include <utility>

namespace vask {

namespace {

constexpr tag menu_tags[number_of_screen_sizes] = {"imm6"_tag, "imm8"_tag, "imm1"_tag};
tag get_menu_tag() { return menu_tags[std::clamp<int16_t>(screen.size_index, 0, number_of_screen_sizes - 1)]; }

constexpr int16_t background_sequence = 9;
constexpr uint16_t version_item = 1000, unused_item = 1, quit_item = 9;
constexpr const char *version_text = "|iv1.2|p"; // in italics

struct {
    dialog *menu;
    bool holds_shift; // as he clicks
    bool shows_films; // again, after one was seen
    size_t last_music;
} main_menu;

// Network play.

enum network_warning_item : uint16_t { warning_accept_item = 1, warning_never_again_item, warning_text_item };

void warn_without_network(const char *text)
{
    dialog *warning = new_question_dialog("flen"_tag, warning_accept_item, warning_accept_item);
    static_text_set_text(warning, warning_text_item, text);
    uint16_t item;
    do
        item = wait_for_dialog_item(warning);
    while (item != warning_accept_item && item != warning_never_again_item);
    if (item == warning_never_again_item) {
        set_game_preference(preference_warn_without_network, false);
        save_game_preferences();
    }
    dispose_dialog(warning);
}

bool network_check(bool warns)
{
    std::string text;
    const bool is_available = get_network_status_text(text);
    if (!is_available && warns && !text.empty() && game_preference_is_set(preference_warn_without_network))
        warn_without_network(text.c_str());
    return is_available;
}

// The entries.

void watch_film()
{
    if (!run_film_dialog(*get_game_setup()))
        return;
    if (game_preference_is_set(preference_automatic_camera))
        get_game_setup()->options |= option_automatic_camera;
    main_menu.shows_films = true;
    set_next_game_state(game_state_playing);
}

struct menu_entry {
    uint16_t item;
    int16_t sequence;
    char key; // with Alt
    bool (*is_enabled)();
    void (*choose)();
};
bool always() { return true; }
constexpr menu_entry entries[] = {
    {4, 1, 'C', [] { return count_saved_games() != 0; }, load_game},
    {3, 2, 'G', [] { return network_check(false); }, [] { set_next_game_state(game_state_network_setup); }},
    {2, 0, 'N', always, [] { start_single_player_map(no_tag, false); }},
    {5, 3, 'F', [] { return count_replays() != 0; }, watch_film},
    {6, 4, 'T', always, [] { start_single_player_map(tutorial_map, false); }},
    {7, 5, 'I', [] { return cutscene_exists(prologue_movie); }, [] { set_next_game_state(game_state_prologue); }},
    {8, 6, 'P', always, run_preferences_dialog},
    {quit_item, 7, 'Q', always, [] { set_next_game_state(game_state_quit); }},
};

// Music.

struct menu_music {
    tag sound;
    uint32_t weight;
};
constexpr menu_music music[] = {{"mamm"_tag, 20}, {"mamn"_tag, 20}, {"mamo"_tag, 10}, {"mamp"_tag, 20}};

// Another piece than the last, by weight.
void play_music()
{
    if (!sound_is_available() || sound_is_playing(NONE))
        return;
    uint32_t sum = 0;
    for (size_t i = 0; i < std::size(music); ++i)
        sum += i == main_menu.last_music ? 0 : music[i].weight;
    uint32_t chosen = local_random() * sum >> 16;
    size_t piece = 0;
    for (;; ++piece) {
        if (piece == main_menu.last_music)
            continue;
        if (chosen < music[piece].weight)
            break;
        chosen -= music[piece].weight;
    }
    main_menu.last_music = piece;
    if (find_tag("soun"_tag, music[piece].sound) != no_tag_identifier)
        play_exclusive_sound(load_sound_definition(music[piece].sound));
}

void enable_entries()
{
    for (const menu_entry &entry : entries)
        set_dialog_item_enabled(main_menu.menu, entry.item, entry.is_enabled());
}

// The entry is reported a moment later, when he may have let go.
bool note_shift(dialog *, uint16_t)
{
    main_menu.holds_shift = key_is_down(key_shift);
    return true;
}

void handle_menu_item(dialog *, int16_t item)
{
    if (item == NONE)
        return play_music();
    for (const menu_entry &entry : entries)
        if (entry.item == item)
            entry.choose();
    enable_entries(); // the last film or saved game may be gone
}

void show_version(dialog *menu)
{
    rgb_color color;
    get_interface_color(ally_color, color);
    add_dialog_control(menu, "stat"_tag, version_item, {0, 0, 60, 640}, version_text);
    static_text_set_style(menu, version_item, get_interface_font(narration_body_font), plain_text, &color, keep_text_flags);
}

} // namespace

bool main_menu_can_be_made()
{
    const char *name = tag_to_string(get_menu_tag());
    return (dialog_layout_has_item(get_menu_tag(), quit_item) ||
               report_error(error_data_missing, __FILE__, __LINE__, "the main menu '%s' offers no way out.", name)) &&
        (get_sequence_bitmap(load_collection(get_menu_tag()), background_sequence, 0, 0) ||
            report_error(error_data_missing, __FILE__, __LINE__, "the main menu '%s' has no picture.", name));
}

void open_main_menu(const char *notice)
{
    const tag menu_tag = get_menu_tag();
    const int16_t collection = load_collection(menu_tag);
    dialog *menu = new_dialog(menu_tag, handle_menu_item, note_shift, 1, dialog_is_centered | dialog_blackens_screen);
    main_menu.menu = menu;
    show_version(menu);
    set_dialog_background(menu, collection, background_sequence);
    set_dialog_item_visible(menu, unused_item, false);
    for (const menu_entry &entry : entries) {
        button_set_shape(menu, entry.item, collection, entry.sequence);
        set_dialog_item_key(menu, entry.item, entry.key, action_command_key);
    }
    enable_entries();
    if (notice)
        show_notice(notice);
    network_check(true);
    if (std::exchange(main_menu.shows_films, false))
        watch_film();
}

void close_main_menu()
{
    dispose_dialog(main_menu.menu);
    main_menu.menu = nullptr;
}

// The choice of a map.

namespace {

enum map_choice_item : uint16_t { choice_accept_item = 1, choice_cancel_item, choice_maps_item };

void set_chosen_map(game_setup &setup, tag map, int16_t plugin)
{
    initialize_new_game_parameters(setup, game_type_single_player, map);
    if (plugin == NONE)
        return;
    setup.plugin_count = 1;
    encode_plugin_list({&plugin, 1}, setup.plugins);
}

} // namespace

bool choose_map_in_dialog(game_setup &setup)
{
    dialog *owner = new_question_dialog("nega"_tag, choice_accept_item, choice_cancel_item);
    use_own_background(owner, "inng"_tag);
    list_control_set_double_click_item(owner, choice_maps_item, choice_accept_item);
    const bool only_first_map = map_list_fill(owner, choice_maps_item, map_is_single_player, first_map, main_menu.holds_shift);
    uint16_t item = no_item;
    while (!only_first_map && item != choice_accept_item && item != choice_cancel_item)
        item = wait_for_dialog_item(owner);
    const map_list_row *chosen = map_list_get_selected(owner, choice_maps_item);
    const bool is_chosen = chosen && (only_first_map || item == choice_accept_item);
    if (is_chosen)
        set_chosen_map(setup, chosen->map, chosen->plugin);
    dispose_dialog(owner);
    return is_chosen;
}

} // namespace vask
