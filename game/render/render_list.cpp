#include "render/render_list.h"

#include "cseries/errors.h"
#include "cseries/memory.h"
#include "render/view.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace vask {

namespace {

struct {
    owned_pointer<uint8_t> block;
    uint32_t used;
} render_memory_pool;

} // namespace

// What is to be sorted is gathered in one array, and put in order once.
struct depth_buckets {
    struct entry {
        uint16_t farness; // view coordinates have 16 bits
        render_item *item;
    };
    std::vector<entry> sorted, half_sorted;
    std::array<std::vector<render_item *>, number_of_depth_buckets> unsorted;
};

namespace {

// Entries with the same byte keep their order.
void sort_by_byte(const std::vector<depth_buckets::entry> &from, std::vector<depth_buckets::entry> &to, int shift)
{
    std::array<uint32_t, 256> places{};
    for (const depth_buckets::entry &entry : from)
        ++places[entry.farness >> shift & 255];
    std::exclusive_scan(places.begin(), places.end(), places.begin(), 0u);
    to.resize(from.size());
    for (const depth_buckets::entry &entry : from)
        to[places[entry.farness >> shift & 255]++] = entry;
}

} // namespace

bool allocate_render_memory_pool()
{
    render_memory_pool.block.reset(new_records<uint8_t>(render_memory_size));
    render_memory_pool.used = 0;
    return render_memory_pool.block ||
        report_error(
            error_out_of_memory, __FILE__, __LINE__, "unable to allocate %u bytes for render_memory_pool", render_memory_size);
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
    buckets.sorted.clear();
    for (auto &bucket : buckets.unsorted)
        bucket.clear();
}

void insert_render_item_by_depth(depth_buckets &buckets, render_item *item)
{
    if (!item)
        return;
    if (item->kind == landscape_triangle_item)
        buckets.unsorted[static_cast<size_t>(get_depth_bucket(item->depth))].push_back(item);
    else
        buckets.sorted.push_back(
            {static_cast<uint16_t>(INT16_MAX - std::clamp<int32_t>(item->depth, INT16_MIN, INT16_MAX)), item});
}

void merge_depth_buckets(render_list &list, depth_buckets &buckets)
{
    std::reverse(buckets.sorted.begin(), buckets.sorted.end()); // of the same depth, the later arrival is in front
    sort_by_byte(buckets.sorted, buckets.half_sorted, 0);
    sort_by_byte(buckets.half_sorted, buckets.sorted, 8);
    auto next = buckets.sorted.begin();
    for (int32_t bucket = 0; bucket < number_of_depth_buckets; ++bucket) {
        for (; next != buckets.sorted.end() && get_depth_bucket(INT16_MAX - next->farness) == bucket; ++next)
            list.push_back(next->item);
        const std::vector<render_item *> &unsorted = buckets.unsorted[static_cast<size_t>(bucket)];
        list.insert(list.end(), unsorted.begin(), unsorted.end());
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
