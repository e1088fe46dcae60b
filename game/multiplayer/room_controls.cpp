#include "multiplayer/room_controls.h"

#include "bitmap_dialogs/list_control.h"
#include "cseries/text.h"
#include "images/collections.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "images/interface_definition.h"
#include "input/action_queue.h"
#include "metaserver/lobby_rooms.h"
#include "multiplayer/lobby.h"
#include "screens/icon_popup.h"

#include <string>
#include <utility>

namespace vask {

namespace {

// The popup.

enum room_art : int16_t { sign_sequence, mark_sequence, highlight_sequence };
enum room_mark : int16_t { players_mark, games_mark, arrow_mark, ranked_mark, tournament_mark };
constexpr uint16_t popup_columns = 2, popup_rows = 12;
constexpr int16_t count_width = 35, count_height = 14, count_indent = 23, count_step = 15, arrow_indent = 10, arrow_lift = 3;
constexpr rgb_color full_room_color = {65535, 0, 0, 0};

struct shown_room {
    uint16_t room = no_room;
    int32_t player_count = 0, game_count = 0;

    bool operator==(const shown_room &) const = default;
};

struct {
    shown_room current;
    int16_t pictures = NONE;
} popup;

bool room_has_space(int16_t index)
{
    const lobby_room *room = get_room_info(index);
    const uint16_t limit = get_current_room();
    return room && (limit == popup.current.room || room->player_count < limit);
}

shown_room get_shown_room(const icon_popup_cell &cell)
{
    const lobby_room *room = get_room_info(cell.frame);
    if (!cell.is_open || cell.frame == popup.current.room)
        return popup.current;
    return {static_cast<uint16_t>(cell.frame), room ? room->player_count : 0, room ? room->game_count : 0};
}

void draw_room(bitmap &destination, const icon_popup_cell &cell)
{
    const shown_room shown = get_shown_room(cell);
    const bool is_full = shown.room != popup.current.room && !room_has_space(cell.frame);
    const auto transparency =
        static_cast<uint16_t>(is_full || cell.is_hovered ? (65536 - cell.transparency) / 2 : cell.transparency);
    const auto draw = [&](int16_t sequence, int32_t frame, rectangle area, uint32_t placement, int16_t offset = 0) {
        draw_shape(destination, cell.collection, sequence, 0, static_cast<int16_t>(frame), area, &cell.clip, {}, transparency,
            plain_transparency, placement, offset);
        return area;
    };
    if (shown.room < get_sequence_frame_count(cell.collection, cell.sequence, count_frames))
        draw(cell.sequence, shown.room, cell.area, shape_by_origin);

    rectangle line = {0, 0, count_height, count_width};
    offset_rect(line, static_cast<int16_t>(cell.area.right - count_indent - count_width), cell.area.top);
    for (const auto &[mark, count] : {std::pair{players_mark, shown.player_count}, {games_mark, shown.game_count}}) {
        const rectangle sign = draw(mark_sequence, mark, line, shape_at_left | shape_returns_area);
        draw_text(destination, nullptr, {line.top, sign.right, line.bottom, cell.area.right}, &cell.clip,
            get_interface_font(system_font), plain_text, is_full && mark == players_mark ? full_room_color : white_color,
            std::to_string(count).c_str(), text_has_shadow, transparency);
        offset_rect(line, 0, count_step);
    }

    if (const lobby_room *room = get_room_info(shown.room);
        room && (room->kind == ranked_room || room->kind == tournament_room))
        draw(mark_sequence, room->kind == ranked_room ? ranked_mark : tournament_mark, cell.area,
            shape_at_right | shape_at_bottom);
    if (rectangle area = cell.area; !cell.is_open)
        draw(mark_sequence, arrow_mark, offset_rect(area, 0, -arrow_lift), shape_at_right | shape_by_origin, arrow_indent);
}

void offer_existing_rooms(dialog *owner, uint16_t item)
{
    for (uint16_t room = 0; room < icon_popup_get_count(owner, item); ++room)
        icon_popup_show_entry(owner, item, room, room_exists(room));
}

void set_up_popup(dialog *owner, uint16_t item)
{
    popup = {.pictures = load_collection("inrg"_tag)};
    icon_popup_setup(owner, item, popup.pictures, sign_sequence, highlight_sequence, 0);
    icon_popup_set_columns(owner, item, popup_columns);
    icon_popup_set_rows(owner, item, popup_rows);
    icon_popup_set_frame_proc(owner, item, draw_room);
    icon_popup_set_enabled_proc(owner, item, room_has_space);
    offer_existing_rooms(owner, item);
}

// In a room without a sign the popup's selection is some other room: choosing that one is a change too.
bool track_popup_click(const control_event &event)
{
    dialog *owner = event.owner;
    const uint16_t item = event.item->id;
    if (test_action_flag(*event.sample, action_left_button_pressed))
        offer_existing_rooms(owner, item);
    const bool chooses = !test_action_flag(*event.sample, action_left_button) && icon_popup_is_hovered(owner, item);
    icon_popup_handler(event);
    const uint16_t room = room_control_get_room(owner, item);
    if (!chooses || room == popup.current.room)
        return false;
    room_control_set_room(owner, item, connect_to_room(owner, room, 1));
    return true;
}

// The list.

struct room_list_row {
    char name[32];
    uint16_t room, player_count, game_count;
};

void draw_room_row(
    bitmap &destination, const rectangle &row, const rectangle &clip, const void *data, uint16_t, int16_t font, uint16_t state)
{
    const auto &it = *static_cast<const room_list_row *>(data);
    draw_text_row(destination, row, clip, font, state, get_row_color(state),
        fill_text("%s %d %d", {it.name, it.player_count, it.game_count}).c_str());
}

int32_t find_room_row(dialog *owner, uint16_t item, uint16_t room)
{
    for (int32_t row = 0; const auto *it = list_control_get_record<room_list_row>(owner, item, row); ++row)
        if (it->room == room)
            return row;
    return NONE;
}

void update_room_row(dialog *owner, uint16_t item, uint16_t index)
{
    const int32_t row = find_room_row(owner, item, index);
    const lobby_room *room = get_room_info(index);
    if (!room) {
        if (row != NONE)
            list_control_remove_row(owner, item, row);
        return;
    }
    room_list_row made = {{}, index, room->player_count, room->game_count};
    fill_text(made.name, sizeof(made.name), "Room %d", {index});
    if (row == NONE)
        list_control_add_record(owner, item, made, true);
    else
        list_control_set_row(owner, item, row, &made, sizeof(made));
}

} // namespace

int32_t room_control_handler(const control_event &event)
{
    dialog *owner = event.owner;
    const uint16_t item = event.item->id;
    if (event.message == control_initialize)
        set_up_popup(owner, item);
    if (event.message == control_dispose)
        unload_collection(popup.pictures);
    return event.message == control_track_click ? track_popup_click(event) : icon_popup_handler(event);
}

void room_control_set_room(dialog *owner, uint16_t item, uint16_t room)
{
    popup.current.room = room;
    offer_existing_rooms(owner, item);
    icon_popup_select_value(owner, item, room);
}

uint16_t room_control_get_room(dialog *owner, uint16_t item)
{
    return static_cast<uint16_t>(icon_popup_get_selection(owner, item));
}

void room_control_set_current_room(dialog *owner, uint16_t item, uint16_t room, int32_t player_count, int32_t game_count)
{
    if (room != popup.current.room)
        room_control_set_room(owner, item, room);
    if (const shown_room shown = {room, player_count, game_count}; std::exchange(popup.current, shown) != shown)
        redraw_control(owner, item);
}

int32_t room_list_handler(const control_event &event)
{
    dialog *owner = event.owner;
    const uint16_t item = event.item->id;
    if (event.message == control_initialize) {
        list_control_set_draw_proc(owner, item, draw_room_row);
        list_control_set_row_height(owner, item, get_font_line_height(get_interface_font(system_font)));
        list_control_set_max_rows(owner, item, room_table_size);
        list_control_set_flags(
            owner, item, list_keeps_selection | list_has_dark_background | list_has_scroll_bar_background, true);
    }
    if ((event.message == control_initialize || event.message == control_idle) &&
        (room_list_changed() || count_rooms() != list_control_get_row_count(owner, item)))
        for (uint16_t room = 0; room < room_table_size; ++room)
            update_room_row(owner, item, room);
    return event.message == control_wants_idle || list_control_handler(event);
}

uint16_t room_list_get_selected_room(dialog *owner, uint16_t item)
{
    const auto *row = list_control_get_record<room_list_row>(owner, item, list_control_get_selection(owner, item));
    return row ? row->room : no_room;
}

void room_list_select_room(dialog *owner, uint16_t item, uint16_t room)
{
    list_control_select_row(owner, item, find_room_row(owner, item, room));
}

} // namespace vask
