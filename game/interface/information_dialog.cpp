#include "interface/information_dialog.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/static_text.h"
#include "bitmap_dialogs/string_lists.h"
#include "definitions/string_definitions.h"
#include "interface/command_line.h"
#include "interface/game_type_texts.h"
#include "interface/map_description.h"
#include "interface/quit_dialog.h"
#include "interface/status_bar.h"
#include "simulation/match/game_data.h"
#include "simulation/match/game_preferences.h"
#include "simulation/world/mesh_file.h"

#include <algorithm>
#include <string>
#include <utility>

namespace vask {

namespace {

enum information_item : uint16_t {
    close_item = 1,
    never_again_item, // doesn't open by itself
    text_item,
    objectives_item,
    next_item,
    tabs_item,
    counter_item,
};
enum information_tab : int16_t { tips_tab, hints_tab, number_of_tabs };

constexpr int32_t first_tip = 2; // after the names of the tabs
constexpr const char *bullet = "\xA5 ";

struct page_list {
    int16_t texts = NONE;
    int32_t first = 0, count = 0, page = 0;
};

struct {
    dialog *owner;
    bool halts_game;
    page_list tabs[number_of_tabs];
} information;

page_list &get_current_list()
{
    return information
        .tabs[std::clamp<int16_t>(tabbed_buttons_get_current_tab(information.owner, tabs_item), tips_tab, hints_tab)];
}

void show_page()
{
    const page_list &list = get_current_list();
    static_text_set_text(information.owner, text_item, get_string_from_list(list.texts, list.first + list.page));
    static_text_set_text(
        information.owner, counter_item, (std::to_string(list.page + 1) + " / " + std::to_string(list.count)).c_str());
}

void turn_page()
{
    page_list &list = get_current_list();
    if (++list.page >= list.count)
        list.page = 0;
}

void remember_settings()
{
    game_preferences->tip_page = static_cast<int16_t>(information.tabs[tips_tab].page);
    set_game_preference(preference_open_information, !checkbox_get_state(information.owner, never_again_item));
}

void tabbed_info_dialog_item(dialog *, int16_t item)
{
    if (item == close_item)
        return toggle_status_bar_tabbed_dialog_button(); // which closes the dialog
    if (item == next_item)
        turn_page();
    show_page();
}

void load_pages()
{
    const int16_t tips = load_string_list("ingt"_tag), hints = get_mesh_header()->hints_list;
    const int32_t tip_count = std::max(get_string_list_count(tips) - first_tip, 0);
    information.tabs[tips_tab] = {
        tips, first_tip, tip_count, std::clamp<int32_t>(game_preferences->tip_page, 0, std::max(tip_count - 1, 0))};
    information.tabs[hints_tab] = {hints, 0, get_string_list_count(hints), 0};

    tabbed_buttons_set_tab_count(information.owner, tabs_item, number_of_tabs);
    for (int16_t tab = 0; tab < number_of_tabs; ++tab)
        tabbed_buttons_set_tab_name(information.owner, tabs_item, tab, get_string_from_list(tips, tab));
    tabbed_buttons_set_tab_enabled(information.owner, tabs_item, hints_tab, information.tabs[hints_tab].count > 0);
    tabbed_buttons_set_current_tab(information.owner, tabs_item, tips_tab);
}

void add_objective(const char *text, int32_t value, bool is_current)
{
    string_list_add_string(information.owner, objectives_item, (bullet + std::string(text)).c_str(), value, is_current);
}

// Those not yet reached are lit, the others dim.
void show_objectives()
{
    string_list_set_sorted(information.owner, objectives_item, false);
    list_control_set_flags(information.owner, objectives_item, list_has_row_heights | list_ignores_row_clicks, true);
    list_control_set_flags(information.owner, objectives_item, list_takes_the_focus, false);
    if (!game_has_option(option_campaign))
        return add_objective(get_net_game_type_rules(), 0, true);
    const int16_t pages = get_mesh_header()->description_list;
    for (int32_t i = 1; i < get_string_list_count(pages); ++i)
        add_objective(get_string_from_list(pages, i), i - 1, i - 1 >= get_map_description_page());
}

bool may_open()
{
    char text[2];
    return !information.owner && !quit_dialog_is_open() && !(get_mesh_header()->flags & map_is_training_map) &&
        get_chat_entry_text(text, sizeof(text)) == text_entry_closed;
}

} // namespace

void open_tabbed_info_dialog(bool halts_game)
{
    if (!may_open())
        return;
    information.owner = new_dialog("gati"_tag, tabbed_info_dialog_item, nullptr, no_idle_period, dialog_is_centered);
    if (!find_dialog_item(information.owner, close_item)) {
        dispose_dialog(std::exchange(information.owner, nullptr));
        return;
    }
    set_dialog_background(information.owner, "ingh"_tag, 0);
    set_dialog_default_item(information.owner, close_item);
    set_dialog_cancel_item(information.owner, close_item);
    checkbox_set_state(information.owner, never_again_item, !game_preference_is_set(preference_open_information));
    load_pages();
    show_objectives();
    show_page();
    information.halts_game = halts_game;
    if (halts_game)
        set_game_halted_by_dialog(true);
}

void close_tabbed_info_dialog()
{
    if (!information.owner)
        return;
    remember_settings();
    if (std::exchange(information.halts_game, false))
        set_game_halted_by_dialog(false);
    dispose_dialog(information.owner);
    information.owner = nullptr;
}

bool tabbed_info_dialog_is_open() { return information.owner; }

} // namespace vask
