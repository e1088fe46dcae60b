#include "screens/replay_report_dialog.h"

#include "interface/game_flow.h"
#include "screens/dialog_backgrounds.h"
#include "screens/post_game_views.h"
#include "simulation/match/game_data.h"
#include "simulation/presentation.h"

#include <utility>

namespace vask {

namespace {

constexpr uint16_t close_item = 1;
constexpr postgame_views views = {.header_item = 4, .table_item = 2, .graph_item = 3, .first_button = 5};

dialog *report;

void report_item_hit(dialog *owner, int16_t item)
{
    if (item == close_item)
        close_replay_report_dialog();
    else
        show_postgame_view(owner, views, static_cast<uint16_t>(item));
}

} // namespace

void open_replay_report_dialog()
{
    if (report || game_has_option(option_campaign) || is_restoring_saved_game()) // which it would halt for ever
        return;
    report = new_dialog("pocr"_tag, report_item_hit, nullptr, no_idle_period, dialog_is_centered);
    if (!find_dialog_item(report, close_item))
        return dispose_dialog(std::exchange(report, nullptr));
    use_own_background(report, "infs"_tag);
    set_dialog_default_item(report, close_item);
    enable_postgame_views(report, views);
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
