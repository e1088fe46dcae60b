#include "interface/status_bar.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/static_text.h"
#include "cseries/errors.h"
#include "hardware/screen_windows.h"
#include "images/collections.h"
#include "images/fonts.h"
#include "interface/command_line.h"
#include "interface/command_modes.h"
#include "interface/game_type_texts.h"
#include "interface/information_dialog.h"
#include "interface/map_description.h"
#include "interface/overhead_map.h"
#include "interface/quit_dialog.h"
#include "interface/selected_units.h"
#include "interface/statistics_panel.h"
#include "interface/unit_trading_dialog.h"
#include "simulation/match/game_data.h"
#include "simulation/match/game_preferences.h"
#include "simulation/presentation.h"
#include "simulation/world/mesh_file.h"

#include <algorithm>

namespace vask {

namespace {

enum status_bar_item : uint16_t {
    quit_item = 1,
    statistics_item,
    names_item,
    portrait_item,
    map_item,
    clear_drawing_item,
    draw_item,
    game_type_item,
    description_item,
    information_item,
};

enum status_bar_sequence : int16_t {
    map_button_sequence = 0,
    quit_button_sequence = 3,
    information_button_sequence,
    draw_button_sequence,
    clear_button_sequence,
    background_sequence,
    portrait_frame_sequence,
    text_color_sequence,
};

constexpr int16_t default_height = 64;

struct {
    dialog *bar;
    int16_t collection;
    int16_t height = default_height;
    bool is_visible;
    bool has_opened_map; // the map button was pressed at the start
} status;

// What the buttons do.

void press_quit_button()
{
    if (button_get_state(status.bar, quit_item))
        open_quit_dialog();
    else
        close_quit_dialog();
    button_set_state(status.bar, quit_item, quit_dialog_is_open());
}

void press_map_button()
{
    const bool is_on = button_get_state(status.bar, map_item);
    if (!is_on)
        button_set_state(status.bar, draw_item, 0);
    show_overhead_map(is_on);
}

void press_draw_button()
{
    set_overhead_map_drawing_mode(button_get_state(status.bar, draw_item));
    set_status_bar_map_button(map_button_on);
}

void press_information_button()
{
    if (button_get_state(status.bar, information_item))
        open_tabbed_info_dialog(game_is_single_player());
    else
        close_tabbed_info_dialog();
    button_set_state(status.bar, information_item, tabbed_info_dialog_is_open());
}

void status_bar_item_hit(dialog *, int16_t item)
{
    switch (item) {
    case quit_item: return press_quit_button();
    case statistics_item: return set_command_mode(rename_mode);
    case portrait_item: return center_camera_on_selection();
    case map_item: return press_map_button();
    case clear_drawing_item: return clear_overhead_map_drawing(true);
    case draw_item: return press_draw_button();
    case information_item: return press_information_button();
    }
}

bool status_bar_item_filter(dialog *, uint16_t item)
{
    char text[2];
    if (item == quit_item)
        return !tabbed_info_dialog_is_open();
    return item != information_item || (!quit_dialog_is_open() && get_chat_entry_text(text, sizeof(text)) == text_entry_closed);
}

// The parts.

struct button_look {
    uint16_t item;
    int16_t sequence;
};
constexpr button_look buttons[] = {
    {quit_item, quit_button_sequence},
    {map_item, map_button_sequence},
    {clear_drawing_item, clear_button_sequence},
    {draw_item, draw_button_sequence},
    {information_item, information_button_sequence},
    {portrait_item, NONE},
};

struct text_look {
    uint16_t item;
    int16_t color;
    uint32_t flags;
};
constexpr text_look texts[] = {
    {names_item, 1, text_wraps | text_has_shadow | text_stays_above_bottom},
    {game_type_item, 2, text_has_shadow},
    {description_item, 3, text_wraps | text_has_shadow | text_stays_above_bottom},
};

rgb_color get_text_color(int16_t index)
{
    rgb_color color = white_color;
    get_sequence_swatch_color(status.collection, text_color_sequence, index, &color);
    return color;
}

void set_up_items()
{
    for (const button_look &look : buttons)
        button_set_shape(status.bar, look.item, status.collection, look.sequence);
    button_set_icon(status.bar, portrait_item, status.collection, portrait_frame_sequence);
    for (const text_look &look : texts) {
        const rgb_color color = get_text_color(look.color);
        static_text_set_style(
            status.bar, look.item, NONE, look.item == game_type_item ? bold_text : plain_text, &color, look.flags);
    }
    statistics_panel_set_color(status.bar, statistics_item, get_text_color(0));
    static_text_set_text(status.bar, game_type_item, get_net_game_type_name());
    for (uint16_t item : {clear_drawing_item, draw_item})
        set_dialog_item_visible(status.bar, item, game_is_networked());
    set_dialog_cancel_item(status.bar, quit_item);
}

rectangle get_status_bar_rectangle()
{
    rectangle area;
    get_screen_rectangle(area);
    area.bottom = static_cast<int16_t>(area.top + status.height);
    return area;
}

void open_overhead_map_at_start()
{
    if (!status.has_opened_map && !(get_mesh_header()->flags & map_leaves_overhead_map_closed))
        set_status_bar_map_button(map_button_on);
    status.has_opened_map = true;
}

bool game_type_has_rules() { return game_is_networked() && !game_has_option(option_campaign); }

void show_selection()
{
    const unit_picture portrait = get_selection_portrait();
    const bool has_selection = portrait.collection != NONE;
    statistics_panel_set_frame(status.bar, statistics_item, std::max<int16_t>(get_single_selection_name_index(), 0));
    statistics_panel_set_title(status.bar, statistics_item, get_single_selection_name().c_str());
    statistics_panel_set_subtitle(status.bar, statistics_item, get_selection_description().c_str());
    statistics_panel_set_counts(status.bar, statistics_item, get_single_selection_details());
    statistics_panel_set_first_picture(status.bar, statistics_item, get_single_selection_counter());
    statistics_panel_set_second_picture(status.bar, statistics_item, get_single_selection_carried());
    static_text_set_text(status.bar, names_item, get_selection_names().c_str());
    button_set_shape(status.bar, portrait_item, portrait.collection, has_selection ? portrait.sequence : NONE);
    button_set_hue_values(status.bar, portrait_item, portrait.hue_values);

    for (uint16_t item : {statistics_item, names_item, portrait_item})
        set_dialog_item_visible(status.bar, item, has_selection);
    set_dialog_item_visible(status.bar, game_type_item, !has_selection);
    set_dialog_item_visible(status.bar, description_item, !has_selection && game_type_has_rules());
}

void show_description()
{
    static_text_set_text(status.bar, description_item, get_map_description_text());
    set_map_description_changed(false);
}

bool press(uint16_t item) { return status.bar && hit_dialog_item(status.bar, nullptr, item); }

} // namespace

bool create_status_bar(bool is_visible)
{
    status.is_visible = is_visible;
    const tag layout = get_status_bar_tag();
    status.collection = load_collection(layout);
    status.bar = new_dialog(layout, status_bar_item_hit, status_bar_item_filter, no_idle_period, 0);
    status.has_opened_map = false;
    set_dialog_background(status.bar, status.collection, background_sequence);
    set_up_items();
    set_status_bar_height(default_status_bar_height);
    show_selection();
    show_dialog(status.bar, is_visible);
    return (find_dialog_item(status.bar, quit_item) && quit_dialog_can_be_made()) ||
        report_error(error_data_missing, __FILE__, __LINE__, "the status bar '%s' or the quit dialog offers no way out.",
            tag_to_string(layout));
}

void dispose_status_bar()
{
    dispose_dialog(status.bar);
    status.bar = nullptr;
}

void update_status_bar()
{
    if (!status.bar)
        return;
    open_overhead_map_at_start();
    if (selection_needs_redraw())
        show_selection();
    if (map_description_changed())
        show_description();
}

void set_status_bar_visible(bool is_visible)
{
    if (!status.bar)
        return;
    status.bar->image_has_changed = true;
    if (get_unit_trading_dialog_rectangle(nullptr))
        return;
    status.is_visible = is_visible;
    show_dialog(status.bar, is_visible);
    set_game_preference(preference_show_status_bar, is_visible);
}

bool status_bar_is_visible(rectangle *area)
{
    const bool is_visible = status.bar && status.is_visible;
    if (is_visible && area)
        *area = get_status_bar_rectangle();
    return is_visible;
}

void set_status_bar_height(uint16_t height)
{
    status.height = height == default_status_bar_height ? default_height : static_cast<int16_t>(height);
    if (!status.bar)
        return;
    set_dialog_bounds(status.bar, get_status_bar_rectangle());
    status.bar->image_has_changed = true;
}

dialog *get_status_bar_dialog() { return status.bar; }

bool set_status_bar_map_button(map_button_mode mode)
{
    const bool is_on = button_get_state(status.bar, map_item);
    if (mode == map_button_toggle || is_on != (mode == map_button_on))
        press(map_item);
    return button_get_state(status.bar, map_item);
}

bool toggle_status_bar_quit_button() { return press(quit_item); }
void toggle_status_bar_tabbed_dialog_button() { press(information_item); }

} // namespace vask
