#include "interface/control_panel.h"

#include "bitmap_dialogs/buttons.h"
#include "definitions/string_definitions.h"
#include "hardware/screen.h"
#include "hardware/screen_windows.h"
#include "images/collections.h"
#include "input/action_queue.h"
#include "input/key_codes.h"
#include "interface/command_modes.h"
#include "interface/selection_orders.h"
#include "simulation/match/game_data.h"
#include "simulation/match/game_preferences.h"
#include "simulation/units/formations.h"
#include "tag_files/tag_files.h"

#include <algorithm>
#include <span>

namespace vask {

namespace {

constexpr int16_t panel_height = 32;

enum panel_command : int16_t {
    panel_chat,
    panel_stop,
    panel_stand_ground,
    panel_scatter,
    panel_scatter_again,
    panel_special_ability,
    panel_first_formation,
    panel_last_formation = 15,
    panel_alliance,
    panel_unused, // the button is hidden
};

// The items of each screen size's dialog, in order, and the pictures of its formations. All others
// share one picture.
constexpr int16_t plain_button_sequence = 1, first_formation_sequence = 2;
constexpr int16_t form(formation_type type) { return static_cast<int16_t>(int{panel_first_formation} + type); }
constexpr int16_t small_panel[] = {panel_chat, panel_stop, panel_stand_ground, panel_scatter, panel_scatter_again,
    panel_special_ability, form(formation_short_line), form(formation_long_line), form(formation_staggered_line),
    form(formation_box), form(formation_deep_encirclement), form(formation_vanguard), form(formation_circle)};
constexpr int16_t medium_panel[] = {panel_chat, panel_stop, panel_stand_ground, panel_scatter, panel_scatter_again,
    panel_special_ability, panel_alliance, form(formation_short_line), form(formation_long_line), form(formation_loose_line),
    form(formation_staggered_line), form(formation_box), form(formation_mob), form(formation_shallow_encirclement),
    form(formation_deep_encirclement), form(formation_vanguard), form(formation_circle)};
constexpr int16_t large_panel[] = {panel_chat, panel_unused, panel_unused, panel_unused, panel_stop, panel_stand_ground,
    panel_scatter, panel_scatter_again, panel_special_ability, panel_alliance, form(formation_short_line),
    form(formation_long_line), form(formation_loose_line), form(formation_staggered_line), form(formation_box),
    form(formation_mob), form(formation_shallow_encirclement), form(formation_deep_encirclement), form(formation_vanguard),
    form(formation_circle)};

struct panel_layout {
    tag code; // of the dialog and its pictures
    std::span<const int16_t> commands;
};
constexpr panel_layout layouts[number_of_screen_sizes] = {
    {"icb6"_tag, small_panel}, {"icb8"_tag, medium_panel}, {"icb1"_tag, large_panel}};

struct {
    dialog *panel;
    panel_layout layout;
    bool is_visible;
    int16_t chat_labels = NONE; // a string list: to the team, to everyone
    bool chats_with_everyone;   // as the label says
} control;

bool is_formation(int16_t command) { return command >= panel_first_formation && command <= panel_last_formation; }

uint16_t find_command_item(panel_command command) // no_item: this panel has none
{
    const std::span<const int16_t> commands = control.layout.commands;
    const auto place = std::find(commands.begin(), commands.end(), command);
    return place == commands.end() ? no_item : static_cast<uint16_t>(place - commands.begin() + 1);
}

void run_command(dialog *, int16_t item)
{
    if (item < 1 || static_cast<size_t>(item) > control.layout.commands.size())
        return;
    const int16_t command = control.layout.commands[static_cast<size_t>(item) - 1];
    if (is_formation(command))
        return set_selection_formation(static_cast<int16_t>(command - panel_first_formation));
    switch (command) {
    case panel_chat: return start_chat_message();
    case panel_stop: return order_selection(order_stop);
    case panel_stand_ground: return order_selection(order_stand_ground);
    case panel_scatter:
    case panel_scatter_again: return order_selection(order_scatter);
    case panel_special_ability: return set_command_mode(special_ability_mode);
    case panel_alliance: return set_command_mode(alliance_mode);
    }
}

const team *get_local_team() { return teams.get(get_local_team_index()); }

bool has_team_mates()
{
    const team *own_team = get_local_team();
    return own_team && own_team->player_count > 1;
}

void set_chat_label(bool to_everyone)
{
    control.chats_with_everyone = to_everyone;
    if (control.chat_labels != NONE)
        button_set_text(control.panel, find_command_item(panel_chat), get_string_from_list(control.chat_labels, to_everyone));
}

void set_up_buttons(int16_t collection)
{
    int16_t formation_sequence = first_formation_sequence;
    uint16_t item = 0;
    for (int16_t command : control.layout.commands) {
        ++item;
        button_set_shape(control.panel, item, collection, is_formation(command) ? formation_sequence++ : plain_button_sequence);
        button_set_text_color(control.panel, item, white_color);
        set_dialog_item_visible(control.panel, item, command != panel_unused);
        dialog_item *button = find_dialog_item(control.panel, item);
        if (button && command != panel_chat && command != panel_alliance) // a click would end what these open
            button->flags |= item_precedes_clicks;
    }
    set_dialog_item_enabled(control.panel, find_command_item(panel_chat), game_is_networked() && get_local_team());
    set_dialog_item_enabled(control.panel, find_command_item(panel_alliance), can_offer_alliance());
}

// Who reads the line that is being typed, or one that a click would open.
bool everyone_reads_chat()
{
    const command_mode mode = get_command_mode();
    return mode == public_chat_mode || (mode != team_chat_mode && (!has_team_mates() || key_is_down(key_shift)));
}

} // namespace

void create_control_panel(bool is_visible)
{
    constexpr tag labels = "incb"_tag;
    control = {};
    control.layout = layouts[std::clamp<int16_t>(screen.size_index, 0, number_of_screen_sizes - 1)];
    control.is_visible = is_visible;
    control.chat_labels = find_tag("stli"_tag, labels) == no_tag_identifier ? NONE : load_string_list(labels);

    const int16_t collection = load_collection(control.layout.code);
    control.panel =
        new_dialog(control.layout.code, run_command, nullptr, no_idle_period, is_visible ? 0 : dialog_starts_hidden);
    set_dialog_background(control.panel, collection, 0);
    set_up_buttons(collection);
    if (!has_team_mates())
        set_chat_label(true);
}

void dispose_control_panel()
{
    dispose_dialog(control.panel);
    control.panel = nullptr;
}

void update_control_panel()
{
    if (!control_panel_is_visible() || !game_is_networked())
        return;
    if (control.chats_with_everyone != everyone_reads_chat())
        set_chat_label(!control.chats_with_everyone);
    set_dialog_item_enabled(control.panel, find_command_item(panel_alliance), can_offer_alliance());
}

void set_control_panel_visible(bool is_visible)
{
    if (!control.panel || game_is_replay() || !get_local_team())
        return;
    control.is_visible = is_visible;
    show_dialog(control.panel, is_visible);
    set_game_preference(preference_show_control_panel, is_visible);
}

dialog *get_control_panel_dialog() { return control.panel; }
bool control_panel_is_visible() { return control.panel && control.is_visible; }

bool get_control_panel_rectangle(rectangle *area)
{
    if (control_panel_is_visible() && area) {
        get_screen_rectangle(*area);
        area->top = static_cast<int16_t>(area->bottom - panel_height);
    }
    return control_panel_is_visible();
}

} // namespace vask
