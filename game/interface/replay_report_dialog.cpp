#include "interface/replay_report_dialog.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/control_drawing.h"
#include "screens/post_game_graph.h"
#include "screens/post_game_table.h"
#include "simulation/match/game_data.h"
#include "simulation/presentation.h"

namespace vask {

namespace {

enum report_item : uint16_t {
    close_item = 1,
    table_item,
    graph_item,
    header_item,
    first_table_button,
    first_graph_button = 7,
    last_button = 11,
};
constexpr int16_t button_sequence = 10;

dialog *report;

void show_page(uint16_t button)
{
    const bool is_graph = button >= first_graph_button;
    const auto mode = static_cast<uint16_t>(button - (is_graph ? first_graph_button : first_table_button));
    set_dialog_item_visible(report, table_item, !is_graph);
    set_dialog_item_visible(report, graph_item, is_graph);
    if (is_graph)
        postgame_graph_set_mode(report, graph_item, mode);
    else
        postgame_table_set_mode(report, table_item, mode);
    postgame_header_set_mode(report, header_item, mode, is_graph);
    for (uint16_t item = first_table_button; item <= last_button; ++item)
        button_set_state(report, item, item == button);
    invalidate_dialog(report);
}

void report_item_hit(dialog *, int16_t item)
{
    if (item == close_item)
        close_replay_report_dialog();
    else if (item >= first_table_button && item <= last_button)
        show_page(static_cast<uint16_t>(item));
}

} // namespace

void open_replay_report_dialog()
{
    if (report || game_has_option(option_campaign))
        return;
    report = new_dialog("pocr"_tag, report_item_hit, nullptr, no_idle_period, dialog_is_centered);
    if (!report)
        return;
    for (uint16_t item = first_table_button; item <= last_button; ++item) {
        button_set_style(report, item, button_stays_on);
        button_set_shape(report, item, load_dialog_collection(), button_sequence);
        set_dialog_item_enabled(report, item,
            item < first_graph_button ? postgame_table_mode_is_valid(item - first_table_button)
                                      : postgame_graph_mode_is_valid(item - first_graph_button));
    }
    set_dialog_default_item(report, close_item);
    show_page(first_table_button);
    set_game_halted_by_dialog(true);
}

bool replay_report_dialog_is_open() { return report; }

void close_replay_report_dialog()
{
    if (!report)
        return;
    dispose_dialog(report);
    report = nullptr;
    set_game_halted_by_dialog(false);
}

} // namespace vask
