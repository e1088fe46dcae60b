#include "interface/key_help.h"

#include "definitions/string_definitions.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "images/interface_definition.h"
#include "input/action_queue.h"
#include "input/key_codes.h"
#include "input/key_sets.h"
#include "render/scene.h"
#include "render/view.h"
#include "tag_files/tag_files.h"

#include <algorithm>

namespace vask {

namespace {

constexpr tag action_names_tag = "inan"_tag; // by action flag
constexpr tag key_names_tag = "inkn"_tag;    // by key code
constexpr int16_t margin = 3;
constexpr uint16_t half_transparent = 32768;

struct cell_layout {
    int16_t width, height, gap;
    int16_t font;
};
constexpr cell_layout full_size = {310, 25, 10, high_resolution_font};
constexpr cell_layout half_size = {155, 10, 5, low_resolution_font};

bool binding_is_listed_key(const key_binding &binding)
{
    return binding.device == keyboard_device && binding.options & binding_is_listed;
}

void draw_cell(bitmap &view, const rectangle &cell, int16_t font, const char *action_name, const std::string &key_name)
{
    rgb_color background;
    get_interface_color(backdrop_color, background);
    fill_rect(view, background, cell, nullptr, half_transparent);
    draw_text(view, nullptr, cell, nullptr, font, plain_text, white_color, key_name.c_str(),
        text_is_centered_vertically | text_is_right_aligned);
    rectangle rest = cell;
    rest.right = static_cast<int16_t>(rest.right - get_text_width(font, plain_text, key_name.c_str()));
    draw_text(view, nullptr, rest, nullptr, font, plain_text, white_color, action_name, text_is_centered_vertically);
}

void draw_key_help_overlay(const view_data &data)
{
    if (!key_help_is_shown())
        return;
    bitmap &view = *data.destination;
    const int16_t action_names = load_string_list(action_names_tag);
    const cell_layout &layout = view.flags & bitmap_is_low_resolution ? half_size : full_size;
    const int16_t font = get_interface_font(layout.font);
    const auto &bindings = get_current_input_definition().bindings;
    const auto rows = (std::count_if(std::begin(bindings), std::end(bindings), binding_is_listed_key) + 1) / 2;

    int16_t row = 0, left = margin;
    for (const key_binding &binding : bindings) {
        if (!binding_is_listed_key(binding))
            continue;
        if (row == rows) {
            row = 0;
            left = static_cast<int16_t>(left + layout.width + layout.gap);
        }
        const int16_t top = static_cast<int16_t>(row++ * layout.height + margin);
        draw_cell(view, {top, left, static_cast<int16_t>(top + layout.height), static_cast<int16_t>(left + layout.width)}, font,
            get_string_from_list(action_names, binding.action), get_key_name(static_cast<int16_t>(binding.code)));
    }
}

} // namespace

bool key_help_is_shown()
{
    return key_is_down(key_f8) && find_tag("stli"_tag, action_names_tag) != no_tag_identifier &&
        find_tag("stli"_tag, key_names_tag) != no_tag_identifier;
}

void install_key_help_overlay()
{
    constexpr int32_t after_all_others = -500;
    add_post_draw_hook(after_all_others, draw_key_help_overlay);
}

} // namespace vask
