#include "bitmap_dialogs/tag_lists.h"

#include "cseries/text.h"

namespace vask {

namespace {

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
    draw_text_row(destination, row, clip, font, state, get_row_color(state), static_cast<const tag_row *>(data)->name, 0);
}

} // namespace

int32_t tag_list_handler(const control_event &event)
{
    return handle_text_list(
        event, {draw_tag_row, compare_tag_rows, offsetof(tag_row, name), list_keeps_selection | list_takes_the_focus});
}

void tag_list_fill(dialog *owner, uint16_t item, tag group, tag_filter_procedure filter, void *argument, bool selectable)
{
    tag_info criteria;
    criteria.group = group;
    for (tag_identifier found : search_tags(criteria)) {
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

void tag_list_select_tag(dialog *owner, uint16_t item, tag subgroup)
{
    for (int32_t row = 0; const auto *it = list_control_get_record<tag_row>(owner, item, row); ++row)
        if (it->subgroup == subgroup)
            return list_control_select_row(owner, item, row);
}

} // namespace vask
