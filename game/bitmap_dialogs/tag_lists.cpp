#include "bitmap_dialogs/tag_lists.h"

#include "cseries/text.h"

namespace vask {

namespace {

constexpr int32_t maximum_listed_tags = 500;

struct tag_row {
    tag group, subgroup;
    char name[32];
};

int32_t compare_tag_rows(const void *a, uint16_t, const void *b, uint16_t)
{
    return compare_strings_ignoring_case(static_cast<const tag_row *>(a)->name, static_cast<const tag_row *>(b)->name);
}

void draw_tag_row(
    bitmap &destination, const rectangle &row, const rectangle &clip, const void *data, uint16_t, int16_t font, uint16_t state)
{
    const int16_t color = state & row_is_selected ? selected_row_text_color
        : state & row_is_selectable               ? selectable_row_color
                                                  : other_row_color;
    draw_text_row(destination, row, clip, font, state, color, static_cast<const tag_row *>(data)->name, 0);
}

} // namespace

int32_t tag_list_handler(const control_event &event)
{
    if (event.message == control_initialize) {
        const uint16_t item = event.item->id;
        list_control_set_draw_proc(event.owner, item, draw_tag_row);
        list_control_set_compare_proc(event.owner, item, compare_tag_rows);
        list_control_set_text_offset(event.owner, item, offsetof(tag_row, name));
        list_control_set_flags(event.owner, item,
            list_keeps_selection | list_takes_the_focus | list_has_dark_background | list_has_scroll_bar_background, true);
    }
    return list_control_handler(event);
}

void tag_list_fill(dialog *owner, uint16_t item, tag group, tag_filter_procedure filter, void *argument, bool selectable)
{
    tag_info criteria;
    criteria.group = group;
    list_control_set_max_rows(owner, item, maximum_listed_tags);
    for (tag_identifier found : search_tags(criteria, maximum_listed_tags)) {
        if (filter && !filter(found, argument))
            continue;
        tag_row row = {group, get_tag_subgroup(found), {}};
        copy_text(row.name, get_tag_name(found));
        list_control_add_record(owner, item, row, selectable);
    }
    if (list_control_get_row_count(owner, item))
        list_control_select_row(owner, item, 0);
}

tag_identifier tag_list_get_selected_tag(dialog *owner, uint16_t item)
{
    const auto *row = list_control_get_record<tag_row>(owner, item, list_control_get_selection(owner, item));
    return row ? find_tag(row->group, row->subgroup) : no_tag_identifier;
}

} // namespace vask
