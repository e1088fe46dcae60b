#include "images/interface_definition.h"

#include "cseries/errors.h"
#include "definitions/definition_groups.h"
#include "images/collections.h"
#include "images/fonts.h"
#include "images/mouse_cursor.h"

#include <algorithm>

namespace vask {

// clang-format off
const int16_t interface_codes[] = {
    _begin_bs_array, 1, _4byte, _4byte, _4byte, _4byte, _4byte, _4byte, _4byte, _4byte, _4byte, 200, 16, 4, _end_bs_array,
};
// clang-format on

namespace {

void list_interface_dependencies(const interface_definition &definition, dependency_report report)
{
    report(collection_group, definition.collection, &definition.collection_index);
    for (int16_t font = system_font; font <= narration_caption_font; ++font)
        report("font"_tag, definition.fonts[font], &definition.font_indexes[font]);
}

bool postprocess_interface(int16_t, interface_definition &definition)
{
    std::fill(std::begin(definition.font_indexes), std::end(definition.font_indexes), int16_t{NONE});
    definition.shading_table = NONE;
    definition.collection_index = load_collection(definition.collection);
    if (definition.collection_index == NONE)
        return false;
    definition.shading_table = add_collection_shading_table(definition.collection_index, {}, shading_table_tinted);
    if (definition.shading_table == NONE)
        return false;
    bool has_fonts = true;
    for (int16_t font : {system_font, high_resolution_font, low_resolution_font}) {
        definition.font_indexes[font] = load_font(definition.fonts[font]);
        has_fonts = has_fonts && definition.font_indexes[font] != NONE;
    }
    adjust_font_leading(definition.font_indexes[system_font], -2);
    return has_fonts;
}

definition_group_of<interface_definition> interfaces{{.name = "interface",
    .group_tag = "inte"_tag,
    .version = 1,
    .maximum = 1,
    .codes = interface_codes,
    .get_default = get_default_interface_definition,
    .list_dependencies = list_interface_dependencies,
    .postprocess = postprocess_interface}};

interface_definition *get_interface() { return interfaces.is_usable(0) ? interfaces.get_for_change(0) : nullptr; }

} // namespace

void initialize_interface()
{
    allocate_definition_group(interfaces);
    initialize_mouse_cursor();
}

bool initialize_interface_for_new_map(tag interface_tag)
{
    initialize_definition_group(interfaces);
    if (!interfaces.is_usable(load_definition(interfaces, interface_tag)))
        return report_error(error_data_missing, __FILE__, __LINE__, "interface appearance missing.");
    initialize_mouse_cursor_for_new_map();
    return true;
}

void dispose_interface()
{
    clear_mouse_cursor();
    dispose_definition_group(interfaces);
}

int16_t get_interface_collection()
{
    const interface_definition *definition = get_interface();
    return definition ? definition->collection_index : NONE;
}

int16_t get_interface_shading_table()
{
    const interface_definition *definition = get_interface();
    return definition ? definition->shading_table : NONE;
}

const void *get_interface_brightest_shading()
{
    return get_collection_brightest_shading(get_interface_collection(), get_interface_shading_table());
}

bitmap *get_interface_bitmap(int16_t index) { return get_collection_bitmap(get_interface_collection(), index); }

int16_t get_interface_font(int16_t font)
{
    interface_definition *definition = get_interface();
    if (!definition || font < 0 || font >= number_of_interface_fonts)
        return NONE;
    int16_t &index = definition->font_indexes[font];
    if (index == NONE && definition->fonts[font] != no_tag) {
        index = load_font(definition->fonts[font]);
        if (index == NONE)
            definition->fonts[font] = no_tag; // not tried again
    }
    return index;
}

int16_t get_interface_palette_index(int16_t color)
{
    const bitmap *colors = get_interface_bitmap(0);
    bool exists = colors && colors->pixels && colors->bits_per_pixel == 8 && !colors->is_run_length() && colors->height > 0 &&
        color >= 0 && color < colors->width;
    return exists ? get_bitmap_row(*colors, 0)[color] : NONE;
}

void get_interface_color(int16_t color, rgb_color &result)
{
    int16_t index = get_interface_palette_index(color);
    const color_table *colors = get_collection_color_table(get_interface_collection());
    result = colors && index != NONE ? colors->colors[index] : white_color;
}

const interface_definition &get_default_interface_definition()
{
    static constexpr interface_definition definition = {.collection_index = 0, .shading_table = 0};
    return definition;
}

} // namespace vask
