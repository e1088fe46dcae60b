#include "editor/map_list_handler.h"

#include "cseries/text.h"
#include "input/action_queue.h"
#include "input/key_codes.h"
#include "simulation/world/mesh_file.h"
#include "tag_files/entry_points.h"

#include <cstdlib>

namespace vask::editor {

namespace {

constexpr int32_t maximum_listed_maps = 500;

int32_t compare_rows(const void *a, uint16_t, const void *b, uint16_t)
{
    return static_cast<const listed_map *>(a)->number > static_cast<const listed_map *>(b)->number;
}

void draw_row(
    bitmap &destination, const rectangle &row, const rectangle &clip, const void *data, uint16_t, int16_t font, uint16_t state)
{
    draw_text_row(destination, row, clip, font, state, state & row_is_selected ? selected_row_text_color : selectable_row_color,
        static_cast<const listed_map *>(data)->name);
}

const listed_map &get_selected_map(dialog *owner, uint16_t item)
{
    static constexpr listed_map none = {no_tag};
    const auto *row = list_control_get_record<listed_map>(owner, item, list_control_get_selection(owner, item));
    return row ? *row : none;
}

} // namespace

int32_t map_list_handler(const control_event &event)
{
    if (event.message == control_initialize) {
        const uint16_t item = event.item->id;
        list_control_set_draw_proc(event.owner, item, draw_row);
        list_control_set_compare_proc(event.owner, item, compare_rows);
        list_control_set_flags(event.owner, item, list_has_dark_background | list_has_scroll_bar_background, true);
    }
    return list_control_handler(event);
}

std::vector<listed_map> list_maps(uint32_t wanted_flags, bool shift_is_held, bool control_is_held)
{
    std::vector<listed_map> maps;
    for (const tag_identifier mesh : search_tags({.group = "mesh"_tag}, maximum_listed_maps)) {
        mesh_header header;
        char printed_name[64];
        if (!read_mesh_header(get_tag_subgroup(mesh), &header) || !get_entry_point_printed_name(mesh, printed_name))
            continue;
        const bool is_wanted = header.flags & wanted_flags || (shift_is_held && control_is_held);
        if (!is_wanted || header.flags & map_is_training_map || !(shift_is_held || header.flags & map_is_complete))
            continue;
        maps.push_back({get_tag_subgroup(mesh), header.flags, std::atoi(get_tag_name(mesh))});
        copy_text(maps.back().name, printed_name);
    }
    return maps;
}

void fill_map_list(dialog *owner, uint16_t item, uint32_t wanted_flags, tag selected_mesh)
{
    list_control_set_max_rows(owner, item, maximum_listed_maps);
    for (const listed_map &map : list_maps(wanted_flags, key_is_down(key_shift), key_is_down(key_control)))
        list_control_add_record(owner, item, map, true);
    int32_t selected = 0;
    for (int32_t row = 0; const auto *map = list_control_get_record<listed_map>(owner, item, row); ++row)
        if (map->mesh == selected_mesh)
            selected = row;
    list_control_select_row(owner, item, selected);
}

tag get_selected_map_tag(dialog *owner, uint16_t item) { return get_selected_map(owner, item).mesh; }
const char *get_selected_map_name(dialog *owner, uint16_t item) { return get_selected_map(owner, item).name; }
uint32_t get_selected_map_flags(dialog *owner, uint16_t item) { return get_selected_map(owner, item).flags; }

} // namespace vask::editor
