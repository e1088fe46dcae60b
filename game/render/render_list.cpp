#include "render/render_list.h"

#include "cseries/errors.h"
#include "cseries/memory.h"
#include "render/view.h"

#include <algorithm>
#include <array>

namespace vask {

namespace {

struct {
    owned_pointer<uint8_t> block;
    uint32_t used;
} render_memory_pool;

} // namespace

// Buckets are filled as plain arrays and put in order once.
struct depth_buckets {
    struct entry {
        uint64_t order; // nearer first; of the same depth, the later arrival first
        render_item *item;
    };
    std::array<std::vector<entry>, number_of_depth_buckets> sorted;
    std::array<std::vector<render_item *>, number_of_depth_buckets> unsorted;
    uint32_t arrivals = 0;
};

bool allocate_render_memory_pool()
{
    render_memory_pool.block.reset(new_records<uint8_t>(render_memory_size));
    render_memory_pool.used = 0;
    return render_memory_pool.block || report_error(error_out_of_memory, __FILE__, __LINE__,
        "unable to allocate %u bytes for render_memory_pool", render_memory_size);
}

void reset_render_memory() { render_memory_pool.used = 0; }
uint32_t get_used_render_memory() { return render_memory_pool.used; }

void *allocate_render_memory(uint32_t size)
{
    const uint32_t aligned = (size + 7) & ~7u;
    if (!render_memory_pool.block || aligned < size || aligned > render_memory_size - render_memory_pool.used)
        return nullptr;
    void *record = render_memory_pool.block.get() + render_memory_pool.used;
    render_memory_pool.used += aligned;
    return record;
}

render_item *new_render_item(render_item_kind kind)
{
    auto *item = static_cast<render_item *>(allocate_render_memory(sizeof(render_item)));
    if (!item)
        return nullptr;
    *item = {};
    item->kind = kind;
    if (!is_triangle(*item))
        item->rectangle = {0, 0, 0, 0, INT16_MIN, INT16_MAX, {}};
    return item;
}

view_vertex *new_view_vertex()
{
    auto *vertex = static_cast<view_vertex *>(allocate_render_memory(sizeof(view_vertex)));
    if (vertex)
        *vertex = {};
    return vertex;
}

depth_buckets &get_depth_buckets()
{
    static depth_buckets buckets;
    return buckets;
}

void clear_depth_buckets(depth_buckets &buckets)
{
    for (auto &bucket : buckets.sorted)
        bucket.clear();
    for (auto &bucket : buckets.unsorted)
        bucket.clear();
    buckets.arrivals = 0;
}

void insert_render_item_by_depth(depth_buckets &buckets, render_item *item)
{
    if (!item)
        return;
    const size_t bucket = static_cast<size_t>(get_depth_bucket(item->depth));
    if (item->kind == landscape_triangle_item) {
        buckets.unsorted[bucket].push_back(item);
        return;
    }
    const uint32_t farness = 0x7FFFFFFFu - static_cast<uint32_t>(item->depth);
    buckets.sorted[bucket].push_back({uint64_t{farness} << 32 | ~buckets.arrivals++, item});
}

void merge_depth_buckets(render_list &list, depth_buckets &buckets)
{
    for (size_t i = 0; i < number_of_depth_buckets; ++i) {
        auto &sorted = buckets.sorted[i];
        std::sort(sorted.begin(), sorted.end(), [](const auto &a, const auto &b) { return a.order < b.order; });
        for (const auto &entry : sorted)
            list.push_back(entry.item);
        list.insert(list.end(), buckets.unsorted[i].begin(), buckets.unsorted[i].end());
    }
}

void cull_render_items(const view_data &view, render_list &list)
{
    for (render_item *item : list) {
        if (!is_triangle(*item) || item->flags & render_item_is_culled)
            continue;
        uint16_t all = 0xFFFF, any = 0;
        for (const vertex_entry &corner : item->corners) {
            if (!(corner.vertex->flags & vertex_is_projected))
                project_view_vertex(view, *corner.vertex);
            all &= corner.vertex->flags;
            any |= corner.vertex->flags;
        }
        const view_vertex &a = *item->corners[0].vertex, &b = *item->corners[1].vertex, &c = *item->corners[2].vertex;
        const int64_t area = int64_t{b.screen_x - a.screen_x} * (c.screen_y - a.screen_y) -
            int64_t{c.screen_x - a.screen_x} * (b.screen_y - a.screen_y);
        if (all & vertex_outside_mask || any & vertex_cannot_be_projected || area <= 0)
            item->flags |= render_item_is_culled;
    }
}

} // namespace vask
