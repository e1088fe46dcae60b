#include "screens/preferences_dialog.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/static_text.h"
#include "bitmap_dialogs/string_lists.h"
#include "bitmap_dialogs/text_prompts.h"
#include "bitmap_dialogs/value_controls.h"
#include "cseries/bit_vectors.h"
#include "definitions/string_definitions.h"
#include "screens/gore_lock.h"
#include "screens/keyboard_dialog.h"
#include "screens/lock_dialogs.h"
#include "simulation/match/game_preferences.h"
#include "sound/sound_manager.h"

#include <algorithm>

namespace vask {

namespace {

constexpr tag difficulty_names = "indl"_tag, difficulty_texts = "in04"_tag, lock_texts = "innb"_tag;
constexpr int32_t full_volume = 256;

enum preferences_item : uint16_t {
    accept_item = 1,
    cancel_item,
    volume_item = 4,
    first_sound_flag_item, // two
    difficulty_item = 14,
    gore_lock_item,
    difficulty_text_item = 18,
};

struct {
    uint16_t item;
    uint32_t flag;
} constexpr game_checkboxes[] = {
    {16, preference_sound_option},
    {22, preference_show_status_bar},
    {23, preference_show_control_panel},
};

using preferences_pane = bool (*)(dialog *pane, int16_t message, int16_t item);
constexpr preferences_pane panes[] = {
    game_preferences_pane, sound_preferences_pane, screen_preferences_pane, input_preferences_pane};

bool tell_panes(dialog *owner, pane_message message, int16_t item)
{
    return std::ranges::count_if(panes, [=](preferences_pane pane) { return !pane(owner, message, item); }) == 0;
}

void show_difficulty_text(dialog *pane)
{
    static_text_set_text(pane, difficulty_text_item,
        get_string_from_list(load_string_list(difficulty_texts), string_list_get_selected_value(pane, difficulty_item)));
}

void show_lock(dialog *pane)
{
    button_set_text(pane, gore_lock_item,
        get_string_from_list(load_string_list(lock_texts), game_preference_is_set(preference_reduced_gore)));
}

void initialize_game_pane(dialog *pane)
{
    string_list_set_sorted(pane, difficulty_item, false);
    string_list_add_strings(pane, difficulty_item, difficulty_names, 0xFFFFFFFF, false);
    string_list_select_value(pane, difficulty_item, game_preferences->difficulty);
    for (const auto &box : game_checkboxes)
        checkbox_set_state(pane, box.item, game_preference_is_set(box.flag));
    show_difficulty_text(pane);
    show_lock(pane);
}

void toggle_gore_lock(dialog *pane)
{
    const bool is_on = game_preference_is_set(preference_reduced_gore);
    const bool may_change = is_on ? !lock_has_password() || ask_lock_password() : set_lock_password();
    if (may_change)
        set_game_preference(preference_reduced_gore, !is_on);
    invalidate_dialog(pane);
    show_lock(pane);
}

bool store_game_pane(dialog *pane)
{
    for (const auto &box : game_checkboxes)
        set_game_preference(box.flag, checkbox_get_state(pane, box.item));
    const int32_t difficulty = string_list_get_selected_value(pane, difficulty_item);
    if (difficulty != NONE)
        game_preferences->difficulty = static_cast<uint16_t>(difficulty);
    return save_game_preferences();
}

} // namespace

void run_preferences_dialog()
{
    dialog *owner = new_question_dialog("pref"_tag, accept_item, cancel_item);
    set_dialog_item_visible(owner, gore_lock_item, true);
    set_dialog_background(owner, "inmp"_tag, 0);
    tell_panes(owner, pane_initialize, NONE);
    uint16_t item;
    while ((item = wait_for_dialog_item(owner)) != accept_item && item != cancel_item)
        tell_panes(owner, pane_item_hit, static_cast<int16_t>(item));
    const bool is_saved = tell_panes(owner, item == accept_item ? pane_accept : pane_cancel, NONE);
    dispose_dialog(owner);
    if (!is_saved)
        show_notice("Your preferences couldn't be saved. Is the disk full?");
}

bool game_preferences_pane(dialog *pane, int16_t message, int16_t item)
{
    if (!game_preferences)
        return true;
    if (message == pane_initialize)
        initialize_game_pane(pane);
    else if (message == pane_item_hit && item == difficulty_item)
        show_difficulty_text(pane);
    else if (message == pane_item_hit && item == gore_lock_item)
        toggle_gore_lock(pane);
    else if (message == pane_accept)
        return store_game_pane(pane);
    return true;
}

bool sound_preferences_pane(dialog *pane, int16_t message, int16_t item)
{
    static uint16_t volume_before;
    sound_preferences *settings = get_sound_preferences();
    if (message == pane_initialize) {
        volume_before = settings ? settings->volume : uint16_t{0};
        slider_set_range(pane, volume_item, 0, full_volume);
        slider_set_value(pane, volume_item, volume_before);
        set_dialog_item_enabled(pane, volume_item, settings);
    }
    for (uint16_t i = 0; i < 2; ++i) {
        const uint16_t box = static_cast<uint16_t>(first_sound_flag_item + i), flag = static_cast<uint16_t>(1 << i);
        if (message == pane_initialize) {
            checkbox_set_state(pane, box, settings && settings->flags & flag);
            set_dialog_item_enabled(pane, box, settings);
        } else if (message == pane_accept && settings) {
            set_flags(settings->flags, flag, checkbox_get_state(pane, box));
        }
    }
    const bool moves_volume = message == pane_item_hit && item == volume_item;
    if (!settings || (!moves_volume && message != pane_cancel))
        return true;
    settings->volume = moves_volume ? static_cast<uint16_t>(slider_get_value(pane, volume_item)) : volume_before;
    reapply_sound_parameters();
    return true;
}

} // namespace vask
