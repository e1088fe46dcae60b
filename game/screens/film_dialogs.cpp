#include "screens/film_dialogs.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/static_text.h"
#include "bitmap_dialogs/text_fields.h"
#include "bitmap_dialogs/text_prompts.h"
#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "screens/dialog_backgrounds.h"
#include "screens/player_list.h"
#include "screens/snapshots.h"
#include "simulation/match/players.h"
#include "simulation/match/recording.h"
#include "tag_files/local_tags.h"

#include <algorithm>

namespace vask {

namespace {

enum dialog_item : uint16_t { accept_item = 1, cancel_item };
enum save_item : uint16_t { save_name_item = 3, save_list_item, save_picture_item = 6 };
enum load_item : uint16_t { load_list_item = 4, load_picture_item, load_delete_item };
enum film_item : uint16_t {
    film_list_item = 3,
    film_name_item = 5,
    film_players_item,
    film_keep_last_item,
    film_delete_item,
    film_play_last_item,
    film_rename_item = 13,
};

enum offered_name : int32_t { saved_game_name = 1, film_name };

std::string get_offered_name(offered_name which)
{
    const int16_t names = load_string_list("inrf"_tag);
    return which < get_string_list_count(names) ? get_string_from_list(names, which) : "Untitled Replay";
}

void fill_list(dialog *owner, uint16_t item, tag group)
{
    list_control_remove_all(owner, item);
    tag_list_fill(
        owner, item, group, [](tag_identifier it, void *) { return recording_tag_is_readable(it); }, nullptr, true);
}

dialog *open_list(tag layout, tag background, uint16_t list_item, tag group)
{
    dialog *owner = new_question_dialog(layout, accept_item, cancel_item);
    use_own_background(owner, background);
    list_control_set_double_click_item(owner, list_item, accept_item);
    fill_list(owner, list_item, group);
    return owner;
}

void enable_items(dialog *owner, std::initializer_list<uint16_t> items, bool are_enabled)
{
    for (uint16_t item : items)
        set_dialog_item_enabled(owner, item, are_enabled);
}

void delete_selected(dialog *owner, uint16_t list_item, tag group)
{
    tag_identifier selected = tag_list_get_selected_tag(owner, list_item);
    if (selected == no_tag_identifier || !confirm_tag_deletion(selected, group))
        return;
    const int32_t row = list_control_get_selection(owner, list_item);
    delete_local_tag(selected);
    fill_list(owner, list_item, group);
    list_control_select_row(owner, list_item, std::min(row, list_control_get_row_count(owner, list_item) - 1));
}

// Films.

void show_players(dialog *owner, tag_identifier film)
{
    recording_header header;
    const char *fault;
    list_control_remove_all(owner, film_players_item);
    if (film == no_tag_identifier || !check_recording_header(film, header, fault) ||
        header.setup.game_type != game_type_network)
        return;
    // They get the colours of the battle, in which those who only watch come last.
    std::ranges::stable_sort(header.setup.players, header.setup.players + header.setup.player_count, {},
        [](const player_information &it) { return it.flags & player_wants_to_watch; });
    resolve_player_color_conflicts(header.setup.players, header.setup.player_count);
    for (int32_t i = 0; i < header.setup.player_count; ++i)
        if (const player_information &it = header.setup.players[i]; !it.is_computer_controlled)
            player_list_add_player(owner, film_players_item, it, static_cast<uint32_t>(i + 1), 0, true);
}

void show_film(dialog *owner)
{
    const tag_identifier film = tag_list_get_selected_tag(owner, film_list_item);
    const bool is_selected = film != no_tag_identifier;
    static_text_set_text(owner, film_name_item, is_selected ? get_tag_name(film) : "");
    show_players(owner, film);
    set_dialog_item_visible(owner, film_players_item, list_control_get_row_count(owner, film_players_item) > 0);
    enable_items(owner, {accept_item, film_name_item, film_players_item, film_delete_item, film_rename_item}, is_selected);
    enable_items(owner, {film_keep_last_item, film_play_last_item}, find_last_recording() != no_tag_identifier);
}

void rename_film(dialog *owner)
{
    tag_identifier film = tag_list_get_selected_tag(owner, film_list_item);
    rename_tag_prompt(film, button_get_text(owner, film_rename_item), film_group);
}

void handle_film_item(dialog *owner, uint16_t item)
{
    if (item == film_delete_item)
        return delete_selected(owner, film_list_item, film_group);
    const tag selected = get_tag_subgroup(tag_list_get_selected_tag(owner, film_list_item));
    if (item == film_keep_last_item)
        save_last_recording_as(button_get_text(owner, film_keep_last_item), nullptr);
    else if (item == film_rename_item)
        rename_film(owner);
    else
        return;
    fill_list(owner, film_list_item, film_group);
    tag_list_select_tag(owner, film_list_item, selected);
}

} // namespace

bool run_save_dialog(const game_snapshot &snapshot, char (&name)[32])
{
    dialog *owner = open_list("sagd"_tag, "insg"_tag, save_list_item, saved_game_group);
    list_control_deselect_all(owner, save_list_item); // a click on any of them is a choice
    snapshot_control_set_pixels(owner, save_picture_item, snapshot);
    edit_control_set_text(owner, save_name_item, name[0] ? name : get_offered_name(saved_game_name).c_str());
    edit_control_limit_length(owner, save_name_item, sizeof(name));
    set_dialog_focus(owner, save_name_item);

    bool is_accepted = false;
    for (uint16_t item; !is_accepted && (item = wait_for_dialog_item(owner)) != cancel_item;) {
        if (item == save_list_item) // to replace it
            edit_control_set_text(owner, save_name_item, get_tag_name(tag_list_get_selected_tag(owner, save_list_item)));
        edit_control_get_text(owner, save_name_item, name, sizeof(name));
        clean_tag_name(name);
        is_accepted = item == accept_item && name[0] && confirm_tag_replacement(saved_game_group, name);
    }
    dispose_dialog(owner);
    return is_accepted;
}

tag_identifier run_saved_game_list_dialog()
{
    dialog *owner = open_list("gspo"_tag, "in#1"_tag, load_list_item, saved_game_group);
    tag_identifier selected;
    uint16_t item;
    do {
        selected = tag_list_get_selected_tag(owner, load_list_item);
        snapshot_control_set_saved_game(owner, load_picture_item, selected);
        enable_items(owner, {accept_item, load_delete_item}, selected != no_tag_identifier);
        item = wait_for_dialog_item(owner);
        if (item == load_delete_item)
            delete_selected(owner, load_list_item, saved_game_group);
    } while (item != accept_item && item != cancel_item);
    dispose_dialog(owner);
    return item == accept_item ? selected : no_tag_identifier;
}

bool run_film_dialog(game_setup &setup)
{
    dialog *owner = open_list("serd"_tag, "invs"_tag, film_list_item, film_group);
    uint16_t item;
    do {
        complete_last_recording(); // under its name: it may be renamed
        show_film(owner);
        item = wait_for_dialog_item(owner);
        handle_film_item(owner, item);
    } while (item != accept_item && item != film_play_last_item && item != cancel_item);
    const tag_identifier film =
        item == film_play_last_item ? find_last_recording() : tag_list_get_selected_tag(owner, film_list_item);
    dispose_dialog(owner);
    if (item == cancel_item || film == no_tag_identifier)
        return false;
    const bool is_open = open_recording_for_playback(film, setup);
    if (!is_open)
        show_notice(fill_text("The film \"%s\" is damaged and can't be shown.", {get_tag_name(film)}).c_str());
    return is_open;
}

bool save_last_recording_as(const char *title, const char *name)
{
    const std::string chosen = ask_for_tag_name(title, film_group, name ? name : get_offered_name(film_name).c_str());
    if (chosen.empty())
        return false;
    const bool is_saved = copy_last_recording_to_replay(chosen.c_str());
    if (!is_saved)
        show_notice(fill_text("The film \"%s\" couldn't be saved. Is the disk full?", {chosen}).c_str());
    return is_saved;
}

} // namespace vask
