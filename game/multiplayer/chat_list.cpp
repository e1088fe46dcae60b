#include "multiplayer/chat_list.h"

#include "bitmap_dialogs/control_drawing.h"
#include "cseries/text.h"
#include "images/drawing.h"
#include "images/fonts.h"

#include <algorithm>
#include <cstring>
#include <string>

namespace vask {

namespace {

constexpr int16_t name_width = 90, text_indent = 96, row_margin = 3;
constexpr rgb_color highlight_color = {65535, 0, 0, 0}, system_color = {0, 0, 65535, 0};
constexpr uint32_t chat_text_flags = text_has_shadow;

int16_t get_text_left(const chat_row &row) { return row.kind == chat_system_line ? 0 : text_indent; }

// Its tip points at the text.
void draw_name_tag(bitmap &destination, const rectangle &area, const rectangle &clip, const chat_row &row, int16_t font)
{
    const auto end = static_cast<int16_t>(area.left + name_width), tip = static_cast<int16_t>(end + rect_height(area) / 2 - 1);
    const auto middle = static_cast<int16_t>((area.top + area.bottom) / 2);
    const point2d corners[] = {{area.left, area.bottom}, {area.left, area.top}, {end, area.top},
        {tip, static_cast<int16_t>(middle - 1)}, {tip, static_cast<int16_t>(middle + 1)}, {end, area.bottom}};
    fill_polygon(destination, row.color, corners, &clip);
    draw_text(destination, nullptr, {area.top, area.left, area.bottom, end}, &clip, font, plain_text, white_color, row.name,
        chat_text_flags);
}

void draw_chat_row(
    bitmap &destination, const rectangle &row_area, const rectangle &clip, const void *data, uint16_t, int16_t font, uint16_t)
{
    const chat_row &row = *static_cast<const chat_row *>(data);
    rectangle area = row_area;
    inset_rect(area, row_margin, 0);
    ++area.top;
    if (row.kind != chat_player_line)
        fill_rect(destination, row.kind == chat_system_line ? system_color : highlight_color, area, &clip, half_transparency);
    if (row.kind != chat_system_line && !row.goes_on)
        draw_name_tag(destination, area, clip, row, font);
    area.left = static_cast<int16_t>(area.left + get_text_left(row));
    draw_text(destination, nullptr, area, &clip, font, plain_text, white_color, row.text, chat_text_flags);
}

int16_t add_rows(dialog *owner, uint16_t item, chat_row row, const char *text)
{
    const auto length = static_cast<int16_t>(bounded_strlen(text, INT16_MAX));
    const int16_t font = list_control_get_font(owner, item);
    const auto width = static_cast<int16_t>(
        list_control_get_width(owner, item) - 2 * row_margin - get_text_left(row) - get_font_metrics(font).margin);
    int16_t added, start = 0;
    do {
        const size_t longest = std::min(std::strcspn(text + start, "\r\n"), sizeof(row.text) - 1);
        int16_t end = static_cast<int16_t>(std::min<size_t>(length, start + longest));
        find_line_break(font, plain_text, text, width, start, end);
        std::fill(std::copy(text + start, text + end, row.text), std::end(row.text), 0);
        added = list_control_add_record(owner, item, row, false);
        row.goes_on = true;
        for (start = end; start < length && text[start] == ' ';)
            ++start;
        for (const char line_end : {'\r', '\n'}) // either, or both together
            start += start < length && text[start] == line_end;
    } while (start < length);
    return added;
}

} // namespace

int32_t chat_control_handler(const control_event &event)
{
    const int32_t result = list_control_handler(event);
    if (event.message != control_initialize)
        return result;
    dialog *owner = event.owner;
    const uint16_t item = event.item->id;
    list_control_set_draw_proc(owner, item, draw_chat_row);
    list_control_set_row_height(owner, item, static_cast<int16_t>(list_control_get_row_height(owner, item) + 2));
    list_control_set_flags(owner, item, 0xFFFF, false);
    list_control_set_flags(
        owner, item, list_is_bottom_aligned | list_scrolls_to_new_rows | list_has_scroll_bar_background, true);
    list_control_set_margins(owner, item, 1, 4);
    list_control_set_max_rows(owner, item, maximum_chat_rows);
    return result;
}

int16_t chat_add_line(dialog *owner, uint16_t item, uint16_t kind, const char *name, const rgb_color *color, const char *text)
{
    if (kind > chat_system_line)
        return NONE;
    chat_row row = {.kind = kind, .color = color ? *color : black_color};
    copy_text(row.name, name ? name : "");
    return add_rows(owner, item, row, text);
}

} // namespace vask
