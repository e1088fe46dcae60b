#include "multiplayer/network_setup_dialog.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/static_text.h"
#include "bitmap_dialogs/string_lists.h"
#include "bitmap_dialogs/text_fields.h"
#include "bitmap_dialogs/value_controls.h"
#include "cseries/bit_vectors.h"
#include "cseries/text.h"
#include "images/collections.h"
#include "images/fonts.h"
#include "networking/game_description.h"
#include "networking/modules/network_modules.h"
#include "networking/network_messages.h"
#include "networking/service_game.h"
#include "networking/transport/transport_connections.h"
#include "screens/icon_popup.h"

#include <cstring>
#include <string>
#include <utility>

namespace vask {

namespace {

enum setup_item : uint16_t {
    accept_item = 1,
    cancel_item,
    name_item,
    team_name_item,
    icon_item,
    primary_color_item,
    secondary_color_item,
    lobby_item,
    module_item,
    service_item,
    remember_item,
    modules_item,
    login_item,
    password_item,
    about_item,
    appearance_changed_item,
    modules_label,
    login_label,
    password_label,
    primary_color_label,
    secondary_color_label,
    name_label = 23,
    team_name_label,
    icon_label,
};
constexpr uint16_t centered_labels[] = {primary_color_label, secondary_color_label},
                   right_aligned_labels[] = {login_label, password_label, name_label, team_name_label, icon_label};

constexpr int16_t icon_sequence = 0, highlight_sequence = 3;
constexpr uint16_t icon_columns = 9, icon_rows = 7;

bool is_internet_module(tag module) { return module == "INET"_tag || module == "Inet"_tag || module == "inet"_tag; }

// A modem or a cable joins two machines.
int32_t get_module_max_players(tag module) { return module == "Modm"_tag || module == "Serl"_tag ? 2 : maximum_players; }

bool field_is_empty(dialog *owner, uint16_t item)
{
    const text_edit *field = get_edit_control_text_edit(owner, item);
    return !field || !field->text[0];
}

void fill_field(dialog *owner, uint16_t item, const char *text, int16_t size)
{
    edit_control_set_text(owner, item, text);
    edit_control_limit_length(owner, item, size);
}

// The appearance.

void color_icon(dialog *owner)
{
    const rgb_color colors[] = {
        color_control_get_color(owner, primary_color_item), color_control_get_color(owner, secondary_color_item)};
    icon_popup_set_colors(owner, icon_item, colors);
}

void set_player_appearance_in_dialog(dialog *owner, const player_appearance &appearance)
{
    fill_field(owner, name_item, appearance.player_name, sizeof(appearance.player_name));
    fill_field(owner, team_name_item, appearance.team_name, sizeof(appearance.team_name));
    icon_popup_setup(owner, icon_item, load_collection("nepi"_tag), icon_sequence, highlight_sequence, appearance.icon);
    icon_popup_set_columns(owner, icon_item, icon_columns);
    icon_popup_set_rows(owner, icon_item, icon_rows);
    icon_popup_set_compact(owner, icon_item, true);
    color_control_set_color(owner, primary_color_item, appearance.primary_color);
    color_control_set_color(owner, secondary_color_item, appearance.secondary_color);
    color_icon(owner);
}

player_appearance get_player_appearance_from_dialog(dialog *owner, player_appearance appearance)
{
    edit_control_get_text(owner, name_item, appearance.player_name, sizeof(appearance.player_name));
    edit_control_get_text(owner, team_name_item, appearance.team_name, sizeof(appearance.team_name));
    clean_player_names(appearance);
    appearance.icon = static_cast<uint16_t>(icon_popup_get_selection(owner, icon_item));
    appearance.primary_color = color_control_get_color(owner, primary_color_item);
    appearance.secondary_color = color_control_get_color(owner, secondary_color_item);
    return appearance;
}

// The way to the others.

tag list_modules(dialog *owner, tag selected) // the first one that reaches the lobby; no_tag
{
    tag internet_module = no_tag, module;
    char name[32];
    for (int16_t index = 0; get_protocol_module_name(index, name, module); ++index) {
        string_list_add_string(owner, modules_item, name, static_cast<int32_t>(module), true);
        if (internet_module == no_tag && is_internet_module(module))
            internet_module = module;
    }
    if (!string_list_select_value(owner, modules_item, static_cast<int32_t>(selected)))
        string_list_select_first(owner, modules_item);
    return internet_module;
}

tag get_selected_module(dialog *owner) { return static_cast<tag>(string_list_get_selected_value(owner, modules_item)); }

void show_choice(dialog *owner, const std::string &about, network_message accept_label, bool can_accept)
{
    static_text_set_text(owner, about_item, about.c_str());
    button_set_text(owner, accept_item, get_network_message(accept_label));
    set_dialog_item_enabled(owner, accept_item, can_accept);
}

void update_network_setup_dialog(dialog *owner, uint16_t &options, uint16_t choice)
{
    const bool uses_lobby = choice == lobby_item;
    set_flags(options, plays_through_lobby, uses_lobby);
    radio_button_select_in_group(owner, lobby_item, choice, service_item);
    for (uint16_t item : {login_label, login_item, password_label, password_item, remember_item, appearance_changed_item})
        set_dialog_item_visible(owner, item, uses_lobby);
    for (uint16_t item : {modules_label, modules_item})
        set_dialog_item_visible(owner, item, choice == module_item);
    if (!dialog_item_visible(owner, get_dialog_focus(owner)))
        set_dialog_focus(owner, name_item);

    if (uses_lobby) {
        const bool can_log_in = !field_is_empty(owner, login_item) && !field_is_empty(owner, password_item);
        set_flags(options, lobby_forgets_player_id, !can_log_in);
        checkbox_set_state(owner, remember_item, options & lobby_remembers_password);
        checkbox_set_state(owner, appearance_changed_item, options & lobby_appearance_has_changed);
        set_dialog_item_enabled(owner, remember_item, !field_is_empty(owner, password_item));
        show_choice(owner, get_network_message(network_message_about_lobby),
            can_log_in ? network_message_log_in : network_message_cannot_log_in, can_log_in);
    } else if (choice == service_item) {
        show_choice(owner, get_network_message(network_message_about_service), network_message_ok, true);
    } else if (const tag module = get_selected_module(owner); module != no_tag) {
        show_choice(owner, fill_text(get_network_message(network_message_player_limit), {get_module_max_players(module)}),
            network_message_ok, true);
    } else {
        const bool has_modules = list_control_get_row_count(owner, modules_item) > 0;
        show_choice(owner, get_network_message(has_modules ? network_message_unknown_protocol : network_message_no_protocol),
            network_message_ok, false);
    }
}

void handle_option_item(dialog *owner, uint16_t item, std::string &login_name, uint16_t &options)
{
    if (item == remember_item || item == appearance_changed_item)
        set_flags(options, item == remember_item ? lobby_remembers_password : lobby_appearance_has_changed,
            checkbox_get_state(owner, item));
    const std::string earlier_name = std::exchange(login_name, get_field_text(owner, login_item));
    if (item == login_item && login_name != earlier_name && options & lobby_remembers_password) { // that was another account's
        set_flags(options, lobby_remembers_password, false);
        edit_control_set_text(owner, password_item, "");
    }
}

dialog *open_network_setup_dialog()
{
    dialog *owner = new_dialog("psen"_tag, nullptr, nullptr, no_idle_period, dialog_is_centered | dialog_blackens_screen);
    const int16_t pictures = load_collection("inmg"_tag);
    set_dialog_background(owner, pictures, 0);
    set_dialog_default_item(owner, accept_item);
    set_dialog_cancel_item(owner, cancel_item);
    for (uint16_t item : {lobby_item, module_item, service_item}) {
        button_set_style(owner, item, button_stays_on);
        button_set_shape(owner, item, pictures, static_cast<int16_t>(item - lobby_item + 1));
        button_set_text(owner, item, "");
    }
    set_dialog_item_visible(owner, service_item, ten_button_available());
    for (uint16_t item : centered_labels)
        static_text_set_style(owner, item, NONE, plain_text, nullptr, text_is_centered | text_has_shadow);
    for (uint16_t item : right_aligned_labels)
        static_text_set_style(owner, item, NONE, plain_text, nullptr, text_is_right_aligned | text_has_shadow);
    return owner;
}

} // namespace

bool run_network_setup_dialog(player_appearance &appearance, tag &module, uint16_t &options, char (&login_name)[32],
    char (&password)[lobby_password_size])
{
    dialog *owner = open_network_setup_dialog();
    set_player_appearance_in_dialog(owner, appearance);
    fill_field(owner, login_item, login_name, sizeof(login_name));
    fill_field(owner, password_item, options & lobby_remembers_password ? password : "", sizeof(password));
    const tag internet_module = list_modules(owner, module);
    set_dialog_item_enabled(owner, lobby_item, internet_module != no_tag);
    uint16_t choice = options & plays_through_lobby && internet_module != no_tag ? lobby_item : module_item;
    set_dialog_focus(owner, choice == lobby_item ? password_item : name_item);

    const player_appearance at_first = get_player_appearance_from_dialog(owner, appearance);
    player_appearance edited = at_first;
    std::string edited_login_name = login_name;
    uint16_t item = no_item;
    for (bool was_changed = false; item != accept_item && item != cancel_item;) {
        update_network_setup_dialog(owner, options, choice);
        item = wait_for_dialog_item(owner);
        if (item >= lobby_item && item <= service_item)
            choice = item;
        handle_option_item(owner, item, edited_login_name, options);
        edited = get_player_appearance_from_dialog(owner, appearance);
        color_icon(owner);
        if (!was_changed && std::memcmp(&edited, &at_first, sizeof(edited)) != 0) {
            was_changed = true;
            options |= lobby_appearance_has_changed;
        }
    }
    if (item == accept_item) {
        appearance = edited;
        edit_control_get_text(owner, login_item, login_name, sizeof(login_name));
        edit_control_get_text(owner, password_item, password, sizeof(password));
        if (choice == service_item) {
            launch_ten_client();
        } else {
            module = choice == lobby_item ? internet_module : get_selected_module(owner);
            ProtocolStartModule(module);
        }
    }
    dispose_dialog(owner);
    return item == accept_item;
}

} // namespace vask
