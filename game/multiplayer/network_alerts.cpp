#include "multiplayer/network_alerts.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/static_text.h"
#include "bitmap_dialogs/text_fields.h"
#include "networking/network_messages.h"

#include <algorithm>
#include <string>
#include <string_view>

namespace vask {

namespace {

enum alert_item : uint16_t { alert_text_item = 1, alert_button_item };
enum question_item : uint16_t { accept_item = 1, cancel_item, password_item = 4 };
enum join_failed_item : uint16_t { first_line_item = 2, last_line_item = 6, plugins_note_item };

std::string next_text_line(std::string_view &rest)
{
    const std::string line(rest.substr(0, rest.find('\r')));
    rest.remove_prefix(std::min(line.size() + 1, rest.size()));
    return line;
}

dialog *open_join_failed_dialog(std::string_view text, bool names_plugins)
{
    dialog *owner = new_question_dialog("jogf"_tag, accept_item, accept_item);
    set_dialog_background(owner, "injg"_tag, 0);
    for (uint16_t item = first_line_item; item <= last_line_item; ++item) {
        const std::string line = next_text_line(text);
        static_text_set_text(owner, item, line.c_str());
        set_dialog_item_visible(owner, item, !line.empty());
    }
    set_dialog_item_visible(owner, plugins_note_item, names_plugins);
    return owner;
}

void wait_for_button(dialog *owner)
{
    while (wait_for_dialog_item(owner) != get_dialog_default_item(owner)) {
    }
    dispose_dialog(owner);
}

} // namespace

void show_network_alert(const char *text, const char *button_label)
{
    dialog *alert = new_question_dialog("prdn"_tag, alert_button_item, alert_button_item);
    set_dialog_background(alert, "innb"_tag, 0);
    static_text_set_text(alert, alert_text_item, text);
    button_set_text(alert, alert_button_item, button_label);
    wait_for_button(alert);
}

void show_network_alert(const char *text) { show_network_alert(text, get_network_message(network_message_ok)); }

void show_missing_plugins(const char *lines) { wait_for_button(open_join_failed_dialog(lines, true)); }

void show_join_refusal(const char *reason, void (*idle)())
{
    dialog *owner = open_join_failed_dialog(reason, false);
    for (owner->idle_period = 0; find_dialog_item(owner, accept_item) && run_modal_dialog() != accept_item;)
        idle();
    dispose_dialog(owner);
}

bool ask_game_password(char (&password)[32])
{
    dialog *owner = new_question_dialog("gapd"_tag, accept_item, cancel_item);
    set_dialog_background(owner, "innb"_tag, 0);
    edit_control_limit_length(owner, password_item, sizeof(password));
    set_dialog_focus(owner, password_item);
    uint16_t item;
    do
        item = wait_for_dialog_item(owner);
    while (item != accept_item && item != cancel_item);
    if (item == accept_item)
        edit_control_get_text(owner, password_item, password, sizeof(password));
    dispose_dialog(owner);
    return item == accept_item;
}

} // namespace vask
