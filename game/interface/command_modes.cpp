#include "interface/command_modes.h"

#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "input/action_queue.h"
#include "input/key_codes.h"
#include "interface/command_line.h"
#include "interface/selected_units.h"
#include "interface/selection_orders.h"
#include "simulation/combat/attacks.h"
#include "simulation/match/game_data.h"
#include "simulation/match/players.h"
#include "simulation/units/unit_commands.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int16_t mode_stays_open = 7; // samples after its key was released
constexpr int16_t samples_to_store_group = 15;
constexpr int16_t longest_unit_name = 17, longest_message = 49;

struct {
    command_mode mode;
    int16_t countdown;                    // until the modes of held keys close
    int16_t group_key, group_key_samples; // the digit held, and for how long
    int16_t mode_texts, group_texts;
} command;

int16_t count_team_mates()
{
    int16_t count = 0;
    while (get_team_mate_choice(count) != NONE)
        ++count;
    return count;
}

bool is_in_the_game(const team &it) { return it.player_count && !(it.flags & team_is_out_of_the_game); }

int16_t count_teams_in_the_game()
{
    int16_t count = 0;
    for (int16_t index = 0; index < teams.high_water_count; ++index)
        if (const team *it = teams.get(index))
            count += is_in_the_game(*it);
    return count;
}

bool mode_is_allowed(command_mode mode)
{
    switch (mode) {
    case no_command_mode: return true;
    case group_mode: return !game_is_replay();
    case team_chat_mode:
    case public_chat_mode: return game_is_networked();
    case alliance_mode: return can_offer_alliance();
    default: return !game_is_replay() && selection_takes_orders();
    }
}

struct mode_caption {
    const char *title, *subtitle;
};

constexpr uint16_t ability_needs_no_target = 0, ability_needs_target = 1, no_ability = 0xFFFF;

// False: the mode isn't entered. An ability that needs no target is used at once.
bool prepare_special_ability(mode_caption &caption)
{
    uint16_t ability = no_ability;
    int16_t texts = NONE;
    for (int16_t unit : get_selection().get()) {
        int16_t unit_texts = NONE;
        const uint16_t unit_ability = get_monster_special_ability(unit, &unit_texts);
        if (unit_ability == no_ability)
            continue;
        if (ability != no_ability && ability != unit_ability)
            return false;
        if (ability == no_ability)
            texts = unit_texts;
        ability = unit_ability;
    }
    if (const selection_list users = get_users_of_special_ability(false); ability == ability_needs_no_target && users.count) {
        issue_monster_order(issued_by_player, {0, order_special_ability}, users.count, users.units);
        close_selection_order();
    }
    if (texts != NONE)
        caption = {get_string_from_list(texts, 0), get_string_from_list(texts, 1)};
    return ability == ability_needs_target;
}

void give_selection_to_player(int16_t player)
{
    if (!selection_takes_orders() || player == NONE)
        return;
    const selection_list &selection = get_selection();
    issue_detach_command(issued_by_player, {0, static_cast<uint16_t>(player)}, selection.count, selection.units);
    close_selection_order(player != get_local_player_index());
}

// False: there is nothing to choose. The units go to the only team mate, or come back to the player.
bool prepare_giving_units()
{
    const std::span<const int16_t> units = get_selection().get();
    if (!std::all_of(
            units.begin(), units.end(), [](int16_t unit) { return monsters[unit].player == get_local_player_index(); })) {
        give_selection_to_player(get_local_player_index());
        return false;
    }
    if (count_team_mates() == 1)
        give_selection_to_player(get_team_mate_choice(0));
    return count_team_mates() > 1;
}

bool prepare_mode(command_mode mode, mode_caption &caption)
{
    switch (mode) {
    case group_mode:
        command.group_key = NONE;
        command.group_key_samples = 0;
        return true;
    case formation_mode: caption.subtitle = get_formation_name(get_current_formation()); return true;
    case special_ability_mode: return prepare_special_ability(caption);
    case give_units_mode: return prepare_giving_units();
    default: return true;
    }
}

void open_entry_line(command_mode mode)
{
    const bool is_chat = mode == team_chat_mode || mode == public_chat_mode;
    const bool was_chat = command.mode == team_chat_mode || command.mode == public_chat_mode;
    if (mode == rename_mode)
        open_text_entry("", longest_unit_name);
    else if (!is_chat)
        close_text_entry();
    else if (!was_chat || get_chat_entry_text(nullptr, 0) != text_entry_open)
        open_text_entry("", longest_message);
}

bool number_may_store() { return command.group_key_samples >= samples_to_store_group / 2; }

void handle_group_key(int16_t digit)
{
    if (digit != NONE)
        command.group_key = digit;
    if (digit == NONE || !selection_takes_orders()) { // there is nobody to store
        if (command.group_key != NONE)
            recall_group(command.group_key);
    } else if (++command.group_key_samples > samples_to_store_group) {
        assign_selection_group(command.group_key);
        set_command_mode(no_command_mode);
    }
}

void toggle_alliance(int16_t other_team)
{
    const auto local_team = static_cast<uint16_t>(get_local_team_index());
    if (can_offer_alliance() && other_team != NONE)
        issue_alliance_command(issued_by_player, {0, 0, local_team, static_cast<uint16_t>(other_team)});
}

} // namespace

bool can_offer_alliance()
{
    return game_is_networked() && !game_has_option(option_campaign) && game_has_option(option_alliances) &&
        game_data->phase != phase_sudden_death && local_player_is_captain() && is_in_the_game(teams[get_local_team_index()]) &&
        count_teams_in_the_game() > 2;
}

void set_command_mode(command_mode mode)
{
    if (!mode_is_allowed(mode))
        return;
    mode_caption caption = {nullptr, nullptr};
    if (mode != no_command_mode)
        caption = {get_string_from_list(command.mode_texts, 2 * mode), get_string_from_list(command.mode_texts, 2 * mode + 1)};
    if (!prepare_mode(mode, caption))
        return;
    open_entry_line(mode);
    const bool counts = mode == rename_mode; // all get the one name
    set_command_mode_caption(
        caption.title, counts ? fill_text(caption.subtitle, {get_selection().count}).c_str() : caption.subtitle);
    set_command_mode_choice(mode == give_units_mode ? choice_team_mates : mode == alliance_mode ? choice_teams : choice_none);
    command.mode = mode;
    command.countdown = mode_stays_open;
}

command_mode get_command_mode() { return command.mode; }

// A line that is being typed stays: the letters to come would be taken for orders.
void leave_mode_of_lost_selection()
{
    if (!text_entry_is_open() && !mode_is_allowed(command.mode))
        set_command_mode(no_command_mode);
}

void start_chat_message()
{
    if (const team *own = teams.get(get_local_team_index()))
        set_command_mode(own->player_count < 2 || key_is_down(key_shift) ? public_chat_mode : team_chat_mode);
}

void time_out_command_mode(const input_sample &sample)
{
    if (command.mode != group_mode && command.mode != attack_mode)
        return;
    if (test_action_flag(sample, command.mode == group_mode ? action_group_mode : action_attack_mode))
        command.countdown = mode_stays_open;
    else if (command.countdown-- < 0)
        set_command_mode(no_command_mode);
}

void recall_tapped_group()
{
    if (command.mode == group_mode && command.group_key != NONE && !number_may_store() && !group_is_empty(command.group_key))
        recall_group(command.group_key);
}

bool leave_group_mode(const input_sample &sample)
{
    const bool has_number = command.group_key != NONE, may_store = number_may_store();
    const bool is_unclear = may_store && group_selects_others(command.group_key);
    if (has_number && (!may_store || is_unclear))
        recall_group(command.group_key);
    set_command_mode(no_command_mode);
    return has_number ? !is_unclear : test_action_flag(sample, action_shift_key);
}

void handle_number_keys(const input_sample &sample)
{
    if (test_action_flag(sample, action_number_key_pressed) && test_action_flag(sample, action_group_mode))
        set_command_mode(group_mode); // which the group chosen before has ended
    const auto digit = static_cast<int16_t>(get_action_flag_field(sample, action_number_key, number_key_bits));
    if (command.mode == group_mode)
        return handle_group_key(digit);
    if (digit == NONE)
        return;
    if (command.mode == give_units_mode || command.mode == alliance_mode) {
        if (command.mode == give_units_mode)
            give_selection_to_player(get_team_mate_choice(digit));
        else
            toggle_alliance(get_team_choice(digit));
        set_command_mode(no_command_mode);
    } else if (formation_type_valid(digit)) {
        set_selection_formation(digit);
    }
}

void take_entered_text()
{
    char text[101];
    const text_entry_state state = get_chat_entry_text(text, sizeof(text));
    if (state != text_entry_accepted && state != text_entry_cancelled)
        return;
    if (state == text_entry_accepted && text[0]) {
        const selection_list &selection = get_selection();
        if (command.mode == rename_mode && selection_takes_orders())
            issue_rename_command(issued_by_player, {0}, selection.count, selection.units, text);
        else if (command.mode == team_chat_mode || command.mode == public_chat_mode)
            send_chat_command(command.mode == team_chat_mode, text);
    }
    set_command_mode(no_command_mode);
}

const char *get_group_caption() { return get_string_from_list(command.group_texts, 0); }

void initialize_command_modes_for_new_map()
{
    command = {
        .mode = no_command_mode, .mode_texts = load_string_list("insm"_tag), .group_texts = load_string_list("insp"_tag)};
    set_command_mode(no_command_mode);
}

} // namespace vask
