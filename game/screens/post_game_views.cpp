#include "screens/post_game_views.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/control_drawing.h"
#include "screens/post_game_graph.h"
#include "screens/post_game_table.h"

namespace vask {

namespace {

constexpr uint16_t table_count = 2, view_count = 7;
constexpr int16_t button_sequence = 10;

bool view_is_valid(uint16_t view)
{
    return view < table_count ? postgame_table_mode_is_valid(view) : postgame_graph_mode_is_valid(view - table_count);
}

} // namespace

void enable_postgame_views(dialog *owner, const postgame_views &views)
{
    for (uint16_t view = 0; view < view_count; ++view) {
        const uint16_t item = views.first_button + view;
        button_set_style(owner, item, button_stays_on);
        button_set_shape(owner, item, load_dialog_collection(), button_sequence);
        set_dialog_item_enabled(owner, item, view_is_valid(view));
    }
    show_postgame_view(owner, views, views.first_button);
}

void show_postgame_view(dialog *owner, const postgame_views &views, uint16_t button)
{
    const uint16_t view = button - views.first_button;
    if (view >= view_count)
        return;
    radio_button_select_in_group(owner, views.first_button, button, views.first_button + view_count - 1);
    if (!view_is_valid(view))
        return;
    const bool is_graph = view >= table_count;
    const uint16_t mode = is_graph ? view - table_count : view;
    set_dialog_item_visible(owner, views.table_item, !is_graph);
    set_dialog_item_visible(owner, views.graph_item, is_graph);
    if (is_graph)
        postgame_graph_set_mode(owner, views.graph_item, mode);
    else
        postgame_table_set_mode(owner, views.table_item, mode);
    postgame_header_set_mode(owner, views.header_item, mode, is_graph);
    invalidate_dialog(owner);
}

} // namespace vask
