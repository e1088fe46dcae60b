#include "render/triangle_rows.h"

#include "images/processor.h"
#include "render/view.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int spare_bits = 2; // a whole texture's width must fit

struct corner {
    int32_t x, y;
};

screen_triangle::edge make_edge(corner from, corner to)
{
    const uint32_t step = to.y == from.y ? 0 : static_cast<uint32_t>(int64_t{to.x - from.x} * 65536 / (to.y - from.y));
    return {(static_cast<uint32_t>(from.x) << 16) - static_cast<uint32_t>(from.y) * step, step};
}

// Slivers and corners far outside the screen give steps of any size.
inline uint32_t cut_to_integer(float value)
{
    constexpr float largest = 0x1p31f - 128;
    const float not_too_low = value > -largest ? value : -largest;
    return static_cast<uint32_t>(static_cast<int32_t>(not_too_low < largest ? not_too_low : largest));
}

// True when some row goes on behind the widest.
FOR_ANY_VECTORS bool find_triangle_rows(
    triangle_rows &__restrict rows, const screen_triangle &triangle, int32_t columns_done, int32_t widest)
{
    const screen_triangle it = triangle; // of a copy the compiler knows that it can be read in every case
    const int32_t first_y = rows.first_y;
    int32_t has_more = 0;
    for (int32_t i = 0; i < triangle_rows::maximum; ++i) {
        const int32_t y = first_y + i;
        auto get_column = [&](const screen_triangle::edge(&edges)[2]) {
            const uint32_t upper = edges[0].x + static_cast<uint32_t>(y) * edges[0].step,
                           lower = edges[1].x + static_cast<uint32_t>(y) * edges[1].step;
            return static_cast<int32_t>(y < it.middle_y ? upper : lower) >> 16;
        };
        const int32_t x = std::clamp(get_column(it.left_edges), 0, it.end_x) + columns_done;
        const int32_t rest = std::min(get_column(it.right_edges), it.end_x) - x, width = std::clamp(rest, 0, widest);
        has_more |= (rest > widest) & (y < it.end_y);
        rows.first_x[i] = std::min(x, it.end_x - 1);
        rows.widths[i] = width;

        const auto columns = static_cast<float>(std::max(width, 1));
        auto get_first = [&](const screen_triangle::plane &p) {
            return p.at_origin + static_cast<float>(x) * p.per_column + static_cast<float>(y) * p.per_row;
        };
        auto get_last = [&](const screen_triangle::plane &p) { return get_first(p) + columns * p.per_column; };
        const float first_near = std::max(get_first(it.nearness), it.farthest),
                    last_near = std::max(get_last(it.nearness), it.farthest);
        const float inverse = 1 / (first_near * last_near * columns); // one division for all three
        auto place = [&](const screen_triangle::plane &p, uint32_t origin, uint32_t &start, uint32_t &step) {
            const float first = get_first(p) * (inverse * last_near * columns),
                        last = get_last(p) * (inverse * first_near * columns);
            start = origin + (cut_to_integer(first) << spare_bits);
            step = cut_to_integer((last - first) * (inverse * first_near * last_near) * (1 << spare_bits));
        };
        place(it.u, it.origin_u, rows.u[i], rows.u_steps[i]);
        place(it.v, it.origin_v, rows.v[i], rows.v_steps[i]);
    }
    return has_more;
}

corner get_corner(const vertex_entry &entry) { return {entry.vertex->screen_x, entry.vertex->screen_y}; }

void lay_texture(screen_triangle &it, const render_item &item, int coordinate_bits)
{
    using four_floats = float __attribute__((vector_size(16))); // nearness, u and v
    const auto scale = static_cast<float>(int64_t{1} << (32 - coordinate_bits - spare_bits));
    four_floats values[3];
#pragma GCC unroll 3
    for (int i = 0; i < 3; ++i) {
        const vertex_entry &entry = item.corners[i];
        const float near = 1 / static_cast<float>(std::max(-entry.vertex->position.z, 1));
        values[i] = four_floats{1, static_cast<float>(entry.u - item.corners[0].u) * scale,
                        static_cast<float>(entry.v - item.corners[0].v) * scale} *
            near;
    }
    const corner a = get_corner(item.corners[0]), b = get_corner(item.corners[1]), c = get_corner(item.corners[2]);
    const auto bx = static_cast<float>(b.x - a.x), by = static_cast<float>(b.y - a.y);
    const auto cx = static_cast<float>(c.x - a.x), cy = static_cast<float>(c.y - a.y);
    four_floats per_column{}, per_row{};
    if (const float area = bx * cy - cx * by; area != 0) {
        const four_floats to_b = values[1] - values[0], to_c = values[2] - values[0];
        per_column = (to_b * cy - to_c * by) / area;
        per_row = (to_c * bx - to_b * cx) / area;
    }
    const four_floats at_origin = values[0] - static_cast<float>(a.x) * per_column - static_cast<float>(a.y) * per_row;
    it.nearness = {at_origin[0], per_column[0], per_row[0]};
    it.u = {at_origin[1], per_column[1], per_row[1]};
    it.v = {at_origin[2], per_column[2], per_row[2]};
    it.farthest = std::min({values[0][0], values[1][0], values[2][0]});
    it.origin_u = static_cast<uint32_t>(item.corners[0].u) << (32 - coordinate_bits);
    it.origin_v = static_cast<uint32_t>(item.corners[0].v) << (32 - coordinate_bits);
}

void find_edges(screen_triangle &it, const render_item &item, const bitmap &destination)
{
    corner a = get_corner(item.corners[0]), b = get_corner(item.corners[1]), c = get_corner(item.corners[2]);
    auto put_in_order = [](corner &upper, corner &lower) {
        if (lower.y < upper.y)
            std::swap(upper, lower);
    };
    put_in_order(a, b);
    put_in_order(b, c);
    put_in_order(a, b);
    it.first_y = std::max(a.y, 0);
    it.middle_y = b.y;
    it.end_y = std::min<int32_t>(c.y, destination.height);
    it.end_x = destination.width;
    const bool bulges_right = int64_t{b.x - a.x} * (c.y - a.y) > int64_t{c.x - a.x} * (b.y - a.y);
    screen_triangle::edge *straight = bulges_right ? it.left_edges : it.right_edges,
                          *bent = bulges_right ? it.right_edges : it.left_edges;
    straight[0] = straight[1] = make_edge(a, c);
    bent[0] = make_edge(a, b);
    bent[1] = make_edge(b, c);
}

} // namespace

triangle_scan::triangle_scan(const bitmap &destination, const render_item &item, int coordinate_bits, int32_t widest)
    : widest(widest)
{
    find_edges(triangle, item, destination);
    lay_texture(triangle, item, coordinate_bits);
    next_y = triangle.first_y;
}

bool triangle_scan::find_next_rows()
{
    if (next_y >= triangle.end_y)
        return false;
    rows.first_y = next_y;
    rows.count = std::min(triangle.end_y - next_y, triangle_rows::maximum);
    if (find_triangle_rows(rows, triangle, columns_done, widest)) {
        columns_done += widest;
    } else {
        columns_done = 0;
        next_y += rows.count;
    }
    return true;
}

} // namespace vask
