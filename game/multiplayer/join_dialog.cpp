#include "multiplayer/join_dialog.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/string_lists.h"
#include "bitmap_dialogs/text_fields.h"
#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "multiplayer/game_settings_dialog.h"
#include "multiplayer/network_alerts.h"
#include "networking/modules/config_strings.h"
#include "networking/network_messages.h"
#include "networking/transport/transport.h"
#include "tag_files/tag_files.h"

#include <cstdlib>

namespace vask {

namespace {

enum join_item : uint16_t {
    accept_item = 1,
    cancel_item,
    name_item,
    games_item,
    name_label,
    password_label,
    password_item,
    address_item,
    games_label,
    port_item = 11,
    port_label,
    port_note,
    by_address_item = 16,
    join_mode_item,
    gather_mode_item,
};

enum accept_label : int32_t { gather_label, join_label };
constexpr int16_t passes_between_idles = 2;
constexpr int16_t config_text_size = 1024;

bool gathers(dialog *owner) { return radio_button_get_state(owner, gather_mode_item); }
bool joins_by_address(dialog *owner) { return checkbox_get_state(owner, by_address_item); }

// Configs.

bool make_module_config_text(tag module, const char *game_name, char (&text)[config_text_size])
{
    protocol_config *config = nullptr;
    return ProtocolCreateConfig(module, network_game_id, game_name, nullptr, config) == protocol_no_error &&
        ProtocolGetConfigString(owned_config(config).get(), text, sizeof(text)) == protocol_no_error;
}

// The module's usual config, with what the player says.
owned_config make_config(tag module, const char *game_name, const std::string &port_text = "", const std::string &address = "")
{
    protocol_config *config = nullptr;
    char text[config_text_size];
    if (!make_module_config_text(module, game_name, text))
        return nullptr;
    const long port = port_text.empty() ? hosting_port : std::strtol(port_text.c_str(), nullptr, 10);
    const bool is_made = port > 0 && port <= UINT16_MAX &&
        put_config_value(text, sizeof(text), "IPport", config_string, std::to_string(port).c_str()) &&
        put_config_value(text, sizeof(text), "IPaddr", config_string, address.c_str()) &&
        ProtocolCreateConfig(module, network_game_id, game_name, text, config) == protocol_no_error;
    return owned_config(is_made ? config : nullptr);
}

struct host_address {
    std::string host, port;
};

// Blanks around it are nothing, and a port may follow behind a colon.
host_address read_address(std::string text)
{
    text.erase(0, text.find_first_not_of(' '));
    text.erase(text.find_last_not_of(' ') + 1);
    const size_t colon = text.find(':');
    if (colon == std::string::npos)
        return {text, std::to_string(hosting_port)};
    return {text.substr(0, colon), text.substr(colon + 1)};
}

// The list of games.

void join_dialog_enumeration_procedure(void *context, enumeration_event event, const enumeration_item *host)
{
    dialog *owner = static_cast<dialog *>(context);
    const int32_t selected = string_list_get_selected_value(owner, games_item);
    if (event == enumeration_list_reset)
        list_control_remove_all(owner, games_item);
    if (event == enumeration_host_lost || event == enumeration_host_renamed)
        string_list_remove_value(owner, games_item, static_cast<int32_t>(host->host_id));
    if (event == enumeration_host_found || event == enumeration_host_renamed)
        string_list_add_string(owner, games_item, host->name, static_cast<int32_t>(host->host_id), !joins_by_address(owner));
    if (!string_list_select_value(owner, games_item, selected) && event == enumeration_host_found)
        string_list_select_first(owner, games_item);
}

void switch_to_address(dialog *owner, bool is_on)
{
    checkbox_set_state(owner, by_address_item, is_on);
    edit_control_set_text(owner, address_item, "");
    list_control_deselect_all(owner, games_item);
    for (int32_t row = 0; row < list_control_get_row_count(owner, games_item); ++row)
        list_control_set_row_selectable(owner, games_item, row, !is_on);
    string_list_select_first(owner, games_item);
}

// The dialog.

bool join_dialog_can_proceed(dialog *owner)
{
    if (gathers(owner))
        return name_has_visible_character(get_field_text(owner, name_item).c_str());
    return joins_by_address(owner) || list_control_get_selection(owner, games_item) != NONE;
}

void show_mode(dialog *owner)
{
    const bool is_gathering = gathers(owner);
    for (uint16_t item : {name_label, name_item, password_label, password_item, port_label, port_item, port_note})
        set_dialog_item_visible(owner, item, is_gathering);
    for (uint16_t item : {games_label, by_address_item})
        set_dialog_item_visible(owner, item, !is_gathering);
    set_dialog_item_visible(owner, address_item, joins_by_address(owner));
    set_dialog_item_enabled(owner, games_item, !is_gathering);
    set_dialog_focus(owner, is_gathering ? name_item : joins_by_address(owner) ? address_item : games_item);
    button_set_text(
        owner, accept_item, get_string_from_list(load_string_list("inni"_tag), is_gathering ? gather_label : join_label));
}

dialog *open_join_dialog(tag module, const char *game_name, const char *game_password)
{
    const tag layout = find_tag("bina"_tag, module) == no_tag_identifier ? "necg"_tag : module;
    dialog *owner = new_dialog(layout, nullptr, nullptr, passes_between_idles, dialog_is_centered | dialog_blackens_screen);
    set_dialog_background(owner, "intc"_tag, 0);
    set_dialog_default_item(owner, accept_item);
    set_dialog_cancel_item(owner, cancel_item);
    list_control_set_double_click_item(owner, games_item, accept_item);
    edit_control_set_text(owner, name_item, game_name);
    edit_control_set_text(owner, password_item, game_password);
    edit_control_set_text(owner, port_item, std::to_string(hosting_port).c_str());
    edit_control_limit_length(owner, name_item, sizeof(game_description::name));
    edit_control_limit_length(owner, password_item, sizeof(game_description::password));
    edit_control_set_flags(owner, port_item, edit_takes_numbers_only, true);
    for (uint16_t item : {password_item, address_item})
        edit_control_set_flags(owner, item, edit_has_no_width_limit, true);
    radio_button_select_in_group(owner, join_mode_item, join_mode_item, gather_mode_item);
    show_mode(owner);
    return owner;
}

bool wait_for_choice(dialog *owner, network_transport &transport, protocol_config *search) // false: cancelled
{
    while (find_dialog_item(owner, cancel_item)) {
        set_dialog_item_enabled(owner, accept_item, join_dialog_can_proceed(owner));
        const uint16_t item = run_modal_dialog();
        if (item == cancel_item || (item == accept_item && join_dialog_can_proceed(owner)))
            return item == accept_item;
        if (item == join_mode_item || item == gather_mode_item)
            radio_button_select_in_group(owner, join_mode_item, item, gather_mode_item);
        if (item == by_address_item || item == gather_mode_item)
            switch_to_address(owner, !gathers(owner) && joins_by_address(owner));
        if (item >= by_address_item && item <= gather_mode_item)
            show_mode(owner);
        idle_network_transport(transport);
        ProtocolIdleEnumeration(search);
    }
    return false;
}

// Getting in.

bool show_failure(const std::string &text)
{
    show_network_alert(text.c_str());
    return false;
}

// A refusal names whom the player has called.
bool join_network_game(
    network_transport &transport, protocol_config *config, join_request request, const std::string &called = "")
{
    char password[32] = "";
    request.password = password;
    std::string error_text;
    if (join_game_through_transport(transport, config, request, error_text))
        return true;
    if (error_text != get_transport_status_string(transport, transport_text_password_needed))
        return show_failure(called + error_text);
    return ask_game_password(password) &&
        (join_game_through_transport(transport, config, request, error_text) || show_failure(called + error_text));
}

bool gather_network_game(network_transport &transport, protocol_config *config, join_request request)
{
    request.is_host = true;
    std::string error_text;
    if (!host_game_through_transport(transport, config, request.password, error_text))
        return show_failure(fill_text(get_network_message(network_message_cannot_gather), {error_text}));
    return join_game_through_transport(transport, config, request, error_text) || show_failure(error_text);
}

} // namespace

bool run_join_gather_dialog(
    tag module, network_transport &transport, join_request player, char (&game_name)[32], char (&game_password)[32])
{
    dialog *owner = open_join_dialog(module, game_name, game_password);
    bool is_in_game = false;
    for (bool is_cancelled = false; !is_in_game && !is_cancelled;) {
        const owned_config search = make_config(module, game_name);
        ProtocolStartEnumeration(search.get(), join_dialog_enumeration_procedure, owner);
        is_cancelled = !wait_for_choice(owner, transport, search.get());
        if (is_cancelled) {
            ProtocolStopModule(module);
        } else if (gathers(owner)) {
            edit_control_get_text(owner, name_item, game_name, sizeof(game_name));
            edit_control_get_text(owner, password_item, game_password, sizeof(game_password));
            player.password = game_password;
            const owned_config config = make_config(module, game_name, get_field_text(owner, port_item));
            is_in_game = config ? gather_network_game(transport, config.get(), player)
                                : show_failure(get_network_message(network_message_bad_configuration));
        } else if (joins_by_address(owner)) {
            const host_address called = read_address(get_field_text(owner, address_item));
            const owned_config config = make_config(module, "", called.port, called.host);
            is_in_game = called.host.empty() ? show_failure(get_network_message(network_message_no_address))
                : config ? join_network_game(transport, config.get(), player, called.host + ':' + called.port + '\r')
                         : show_failure(get_network_message(network_message_bad_configuration));
        } else {
            const auto host = static_cast<uint32_t>(string_list_get_selected_value(owner, games_item));
            is_in_game = ProtocolBindEnumerationToConfig(search.get(), host) == protocol_no_error &&
                join_network_game(transport, search.get(), player);
        }
        ProtocolEndEnumeration(search.get());
    }
    dispose_dialog(owner);
    return is_in_game;
}

} // namespace vask
