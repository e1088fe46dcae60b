// Gathers what a frame shows, in a fixed order, and draws it in three passes.
#pragma once

#include "render/render_list.h"
#include "render/view.h"
#include "render/visible_cells.h"

#include <cstdint>

namespace vask {

// At start-up only; higher priorities come first. A collector's items are drawn over the whole scene.
using scene_collector = void (*)(const view_data &view, const visible_cell_rows &rows, render_list &list);
using post_draw_hook = void (*)(const view_data &view); // draws on the view's destination
void add_scene_collector(int32_t priority, scene_collector collector);
void add_post_draw_hook(int32_t priority, post_draw_hook hook);

void collect_scene(view_data &view, render_list &list);

// From the farthest item to the nearest, three times: media surfaces, what they reflect, all the rest.
// Dry land covers what the first two spilled over it.
template <class drawer> void for_each_item_in_drawing_order(const render_list &list, drawer &&draw)
{
    constexpr uint32_t pass_mask = render_item_is_in_first_pass | render_item_is_in_second_pass;
    for (const uint32_t pass : {render_item_is_in_first_pass, render_item_is_in_second_pass})
        for (auto item = list.rbegin(); item != list.rend(); ++item)
            if ((*item)->flags & pass && !((*item)->flags & render_item_is_culled))
                draw(**item);
    for (auto item = list.rbegin(); item != list.rend(); ++item)
        if (!((*item)->flags & (pass_mask | render_item_is_culled)))
            draw(**item);
}

void draw_frame(const view_data &view, const render_list &list);

// What is counted of a frame. The counter of a kind's reflections follows its own.
enum render_counter {
    counted_triangles, // of every kind
    counted_landscape,
    counted_reflected_landscape,
    counted_models = 5, // the two before aren't used
    counted_reflected_models,
    counted_sprites,
    counted_reflected_sprites,
    number_of_render_counters
};

struct render_statistics {
    uint32_t used_memory, memory_size;
    uint16_t drawn[number_of_render_counters], culled[number_of_render_counters];
};
void get_render_statistics(render_statistics &statistics); // of the last frame; before it nothing is written

} // namespace vask
