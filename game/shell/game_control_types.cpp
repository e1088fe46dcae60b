#include "shell/game_control_types.h"

// The control types that dialog tags can name.

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/list_control.h"
#include "bitmap_dialogs/pictures.h"
#include "bitmap_dialogs/popups.h"
#include "bitmap_dialogs/scrolling_text.h"
#include "bitmap_dialogs/static_text.h"
#include "bitmap_dialogs/string_lists.h"
#include "bitmap_dialogs/tag_lists.h"
#include "bitmap_dialogs/text_fields.h"
#include "bitmap_dialogs/value_controls.h"
#include "interface/statistics_panel.h"
#include "multiplayer/buddy_lists.h"
#include "multiplayer/chat_list.h"
#include "multiplayer/game_lists.h"
#include "multiplayer/game_panel.h"
#include "multiplayer/room_controls.h"
#include "screens/banners.h"
#include "screens/icon_popup.h"
#include "screens/map_lists.h"
#include "screens/player_list.h"
#include "screens/plugin_lists.h"
#include "screens/post_game_graph.h"
#include "screens/post_game_report.h"
#include "screens/post_game_table.h"
#include "screens/snapshots.h"

#include <algorithm>

namespace vask {

namespace {

struct control_type_row {
    tag type;
    control_handler handler;
};

constexpr control_type_row standard_types[] = {
    {"butt"_tag, button_control_handler},
    {"stat"_tag, static_text_handler},
    {"bitm"_tag, bitmap_control_handler},
    {"radi"_tag, radio_button_handler},
    {"chek"_tag, checkbox_control_handler},
    {"edit"_tag, edit_control_handler},
    {"list"_tag, list_control_handler},
    {"popu"_tag, popup_control_handler},
    {"slst"_tag, string_list_handler},
    {"pass"_tag, password_control_handler},
    {"colr"_tag, color_control_handler},
    {"prog"_tag, progress_bar_handler},
    {"slid"_tag, slider_handler},
    {"numb"_tag, number_field_handler},
    {"tabc"_tag, tabbed_buttons_handler},
    {"sacc"_tag, gauge_handler},
};

constexpr control_type_row game_types[] = {
    {"chat"_tag, chat_control_handler},
    {"game"_tag, game_control_handler},
    {"bann"_tag, banner_handler},
    {"map_"_tag, map_control_handler},
    {"ipop"_tag, icon_popup_handler},
    {"lstp"_tag, plugin_list_handler},
    {"popm"_tag, popup_menu_handler},
    {"prol"_tag, scrolling_text_handler},
    {"keyb"_tag, key_field_handler},
    {"lstg"_tag, tag_list_handler},
    {"lstm"_tag, map_list_handler},
    {"snap"_tag, snapshot_control_handler},
    {"plli"_tag, player_list_handler},
    {"pbli"_tag, buddy_list_handler},
    {"poli"_tag, order_list_handler},
    {"gaml"_tag, game_list_handler},
    {"opak"_tag, opak_list_handler},
    {"room"_tag, room_control_handler},
    {"rlst"_tag, room_list_handler},
    {"repo"_tag, report_control_handler},
    {"cstt"_tag, postgame_table_handler},
    {"ched"_tag, postgame_header_handler},
    {"cgrf"_tag, postgame_graph_handler},
    {"STAT"_tag, statistics_panel_handler},
};

bool register_types(const control_type_row *first, const control_type_row *last)
{
    return std::all_of(
        first, last, [](const control_type_row &row) { return register_dialog_control_type(row.type, row.handler); });
}

} // namespace

bool register_standard_control_types() { return register_types(std::begin(standard_types), std::end(standard_types)); }

void register_game_control_types()
{
    register_standard_control_types();
    register_types(std::begin(game_types), std::end(game_types));
}

} // namespace vask
