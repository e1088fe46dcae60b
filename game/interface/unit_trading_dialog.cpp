#include "interface/unit_trading_dialog.h"

#include "bitmap_dialogs/static_text.h"
#include "bitmap_dialogs/value_controls.h"
#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "hardware/screen.h"
#include "hardware/screen_windows.h"
#include "images/fonts.h"
#include "interface/status_bar.h"
#include "simulation/match/game_data.h"
#include "simulation/match/game_preferences.h"
#include "simulation/match/players.h"
#include "simulation/presentation.h"
#include "simulation/units/monsters.h"
#include "simulation/units/unit_commands.h"
#include "simulation/units/unit_trading.h"
#include "simulation/world/unit_definitions.h"

#include <algorithm>
#include <array>
#include <string>

namespace vask {

namespace {

enum trading_item : uint16_t {
    accept_item = 1,
    cancel_item,
    reset_item,
    first_heading_item, // for two columns of four
    first_row_item = 12,
    points_item = 44,
};
constexpr int16_t number_of_headings = 8, headings_in_column = 4, rows_in_column = 4;

enum row_item : uint16_t { name_offset, cost_offset, range_offset, count_offset, items_in_row };
uint16_t get_item(int16_t row, row_item item) { return static_cast<uint16_t>(first_row_item + row * items_in_row + item); }

struct {
    tag layout, background;
} constexpr panels[number_of_screen_sizes] = {{"untr"_tag, "inut"_tag}, {"unt8"_tag, "inuu"_tag}, {"unt1"_tag, "inuv"_tag}};

struct {
    dialog *panel;
    trading_table table;
    int32_t budget;
} trading;

using unit_counts = std::array<uint16_t, maximum_trading_rows>;

unit_counts read_unit_trading_values()
{
    unit_counts counts{};
    for (int16_t row = 0; row < trading.table.count; ++row)
        counts[row] = static_cast<uint16_t>(number_field_get_value(trading.panel, get_item(row, count_offset)));
    return counts;
}

// What is left buys more of a kind, as long as the map has more of it.
void update_unit_trading_totals()
{
    const unit_counts counts = read_unit_trading_values();
    int32_t points = trading.budget;
    for (int16_t row = 0; row < trading.table.count; ++row)
        if (const trading_row &it = trading.table.rows[row]; it.can_be_traded)
            points -= counts[row] * it.cost;
    for (int16_t row = 0; row < trading.table.count; ++row) {
        const trading_row &it = trading.table.rows[row];
        const int32_t count = counts[row], affordable = it.cost ? std::max(points, 0) / it.cost : 0;
        number_field_set(
            trading.panel, get_item(row, count_offset), it.minimum, std::min(it.maximum, count + affordable), count);
    }
    const char *text = get_string_from_list(load_string_list("inut"_tag), 0);
    static_text_set_text(trading.panel, points_item, fill_text(text, {points}).c_str());
}

void reset_unit_trading_fields()
{
    for (int16_t row = 0; row < trading.table.count; ++row) {
        const trading_row &it = trading.table.rows[row];
        number_field_set(trading.panel, get_item(row, count_offset), it.minimum, it.maximum, it.count);
    }
    update_unit_trading_totals();
}

void trading_dialog_item_hit(dialog *, int16_t item)
{
    switch (item) {
    case accept_item: return accept_unit_trading();
    case cancel_item: return close_unit_trading_dialog();
    case reset_item: return reset_unit_trading_fields();
    default:
        if (item >= first_row_item && item < points_item)
            update_unit_trading_totals();
    }
}

bool row_is_shown(int16_t row) { return row < trading.table.count && trading.table.rows[row].can_be_traded; }

void show_row(int16_t row)
{
    for (row_item item : {name_offset, cost_offset, range_offset, count_offset})
        set_dialog_item_visible(trading.panel, get_item(row, item), row_is_shown(row));
    if (!row_is_shown(row))
        return;
    const trading_row &it = trading.table.rows[row];
    const std::string range = std::to_string(it.minimum) + "/" + std::to_string(it.maximum);
    static_text_set_text(trading.panel, get_item(row, name_offset),
        get_monster_definition_name(unit_definitions.get(it.unit_definition)->monster, 2));
    static_text_set_text(trading.panel, get_item(row, cost_offset), std::to_string(it.cost).c_str());
    static_text_set_text(trading.panel, get_item(row, range_offset), range.c_str());
    for (row_item item : {cost_offset, range_offset})
        static_text_set_style(
            trading.panel, get_item(row, item), NONE, plain_text, nullptr, text_has_shadow | text_is_right_aligned);
}

void show_headings()
{
    for (int16_t i = 0; i < number_of_headings; ++i) {
        const uint16_t item = static_cast<uint16_t>(first_heading_item + i);
        const bool is_above_numbers = i % headings_in_column == 1 || i % headings_in_column == 2;
        static_text_set_style(trading.panel, item, NONE, plain_text, nullptr,
            text_has_shadow | (is_above_numbers ? uint32_t{text_is_right_aligned} : 0));
        set_dialog_item_visible(trading.panel, item, row_is_shown(i < headings_in_column ? 0 : rows_in_column));
    }
}

void place_panel()
{
    rectangle screen_area;
    get_screen_rectangle(screen_area);
    rectangle bounds = get_dialog_bounds(trading.panel);
    offset_rect(
        bounds, static_cast<int16_t>(screen_area.left - bounds.left), static_cast<int16_t>(screen_area.top - bounds.top));
    set_dialog_bounds(trading.panel, bounds);
    set_status_bar_height(static_cast<uint16_t>(rect_height(bounds)));
}

// For now only: the player's setting stays.
void hide_status_bar()
{
    const bool is_wanted = game_preference_is_set(preference_show_status_bar);
    set_status_bar_visible(false);
    set_game_preference(preference_show_status_bar, is_wanted);
}

bool may_trade()
{
    return game_has_option(option_unit_trading) && game_data->phase == phase_planning && get_local_team_index() != NONE &&
        local_player_is_captain();
}

} // namespace

void open_unit_trading_dialog()
{
    if (trading.panel || !may_trade())
        return;
    trading.table = build_unit_trading_table(get_local_team_index());
    if (!trading.table.count)
        return;
    hide_status_bar();

    const auto &[layout, background] = panels[std::clamp<int16_t>(screen.size_index, 0, number_of_screen_sizes - 1)];
    trading.panel = new_dialog(layout, trading_dialog_item_hit, nullptr, no_idle_period, 0);
    set_dialog_background(trading.panel, background, 0);
    place_panel();
    show_headings();
    trading.budget = 0;
    for (int16_t row = 0; row < maximum_trading_rows; ++row)
        show_row(row);
    for (int16_t row = 0; row < trading.table.count; ++row)
        if (const trading_row &it = trading.table.rows[row]; it.can_be_traded)
            trading.budget += it.count * it.cost;
    reset_unit_trading_fields();
}

void accept_unit_trading()
{
    if (!trading.panel)
        return;
    send_unit_trading_command({0}, trading.table.count, read_unit_trading_values().data());
    close_unit_trading_dialog();
}

void close_unit_trading_dialog()
{
    if (!trading.panel)
        return;
    set_status_bar_height(default_status_bar_height);
    dispose_dialog(trading.panel);
    trading.panel = nullptr;
    set_status_bar_visible(game_preference_is_set(preference_show_status_bar));
}

bool get_unit_trading_dialog_rectangle(rectangle *area)
{
    if (trading.panel && area)
        *area = get_dialog_bounds(trading.panel);
    return trading.panel;
}

} // namespace vask
