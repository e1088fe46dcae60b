// Frames of 1024 x 768 pixels, seen as the player sees them: a hilly shore with a pond and six houses,
// and 400 figures that stand among them and in the water.

#include "images/drawing.h"
#include "images/processor.h"
#include "render/rasterizers.h"
#include "tests/support/rendered_map.h"
#include "tests/support/without_test.h"

#include <benchmark/benchmark.h>

using namespace vask;

namespace {

struct crowded_shore : rendered_map {
    crowded_shore()
    {
        for (int32_t y = 0; y < mesh.rows(); ++y)
            for (int32_t x = 0; x < mesh.columns(); ++x)
                mesh.cells[static_cast<size_t>(y * mesh.columns() + x)].height =
                    static_cast<int16_t>(200 * std::sin(x * 0.37) * std::cos(y * 0.23));
        add_pond();
        start_map();
        frame = new_bitmap(1024, 768, 0, pixel_format_565);
        for (int32_t i = 0; i < 6; ++i)
            add_house(53 + i * 4, i & 1 ? 70 : 73);
        for (int32_t i = 0; i < 400; ++i)
            add_figure(i & 1 ? red_figure : yellow_figure, 58 * world_one + i % 25 * 250 + i * 97 % 100,
                (57 + i / 25) * world_one + i * 61 % 400);
        view.destination = &frame;
        view.yaw = quarter_circle;
        view.pitch = 60620;
        view.camera = {64 * world_one, 50 * world_one, 4096};
    }
};

void draw_frames(benchmark::State &state, int32_t step)
{
    without_test<crowded_shore> shore;
    const int32_t start = shore.view.camera.x;
    for (auto _ : state) {
        ++shore.view.time;
        shore.view.camera.x = start + static_cast<int32_t>(shore.view.time) * step % 1024;
        shore.draw(view_filters_landscape);
    }
    render_statistics statistics{};
    get_render_statistics(statistics);
    state.counters["land"] = statistics.drawn[counted_landscape];
    state.counters["models"] = statistics.drawn[counted_models];
    state.counters["sprites"] = statistics.drawn[counted_sprites];
    state.counters["reflected"] = statistics.drawn[counted_reflected_models] + statistics.drawn[counted_reflected_sprites];
}

void frame_while_the_camera_moves(benchmark::State &state) { draw_frames(state, 42); }
void frame_while_it_rests(benchmark::State &state) { draw_frames(state, 0); }

void resting_frame_without_wide_pixels(benchmark::State &state)
{
    allow_wide_pixels(false);
    draw_frames(state, 0);
    allow_wide_pixels(true);
}

void collecting_a_frame(benchmark::State &state)
{
    without_test<crowded_shore> shore;
    shore.draw();
    render_list list;
    for (auto _ : state) {
        reset_render_memory();
        collect_scene(shore.view, list);
        cull_render_items(shore.view, list);
    }
}

// All items of one kind in the frame; the counter tells the time for each pixel that they cover.
void draw_items(benchmark::State &state, render_item_kind kind, void (*rasterize)(bitmap &, const render_item &),
    uint32_t flags = 0, uint16_t transparency = 0)
{
    without_test<crowded_shore> shore;
    shore.draw(flags);
    std::vector<render_item> items;
    for (const render_item *item : *get_current_render_list())
        if (item->kind == kind && !(item->flags & (render_item_is_culled | render_item_is_in_second_pass)))
            items.push_back(*item);
    int64_t pixels = 0;
    for (render_item &item : items) {
        item.transparency = transparency;
        std::memset(shore.frame.pixels, 0, static_cast<size_t>(shore.frame.bytes_per_row * shore.frame.height));
        rasterize(shore.frame, item);
        const auto *frame = reinterpret_cast<const uint16_t *>(shore.frame.pixels);
        pixels += 1024 * 768 - std::count(frame, frame + 1024 * 768, 0);
    }
    for (auto _ : state)
        for (const render_item &item : items)
            rasterize(shore.frame, item);
    state.counters["time_per_pixel"] = benchmark::Counter(
        static_cast<double>(pixels), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void draw_land(benchmark::State &state) { draw_items(state, landscape_triangle_item, rasterize_landscape_triangle); }
void draw_land_filtered(benchmark::State &state)
{
    draw_items(state, landscape_triangle_item, rasterize_landscape_triangle, view_filters_landscape);
}
void draw_models(benchmark::State &state) { draw_items(state, model_triangle_item, rasterize_model_triangle); }
void draw_sprites(benchmark::State &state) { draw_items(state, bitmap_item, rasterize_bitmap_rectangle); }
void draw_sprites_blended(benchmark::State &state) { draw_items(state, bitmap_item, rasterize_bitmap_rectangle, 0, 30000); }

void fill_the_frame_once(benchmark::State &state)
{
    owned_bitmap frame = new_bitmap(1024, 768, 0, pixel_format_565);
    for (auto _ : state)
        fill_rect(frame, white_color, get_bitmap_bounds(frame), nullptr);
}

BENCHMARK(frame_while_the_camera_moves)->Unit(benchmark::kMillisecond);
BENCHMARK(frame_while_it_rests)->Unit(benchmark::kMillisecond);
BENCHMARK(resting_frame_without_wide_pixels)->Unit(benchmark::kMillisecond);
BENCHMARK(collecting_a_frame)->Unit(benchmark::kMicrosecond);
BENCHMARK(draw_land)->Unit(benchmark::kMicrosecond);
BENCHMARK(draw_land_filtered)->Unit(benchmark::kMicrosecond);
BENCHMARK(draw_models)->Unit(benchmark::kMicrosecond);
BENCHMARK(draw_sprites)->Unit(benchmark::kMicrosecond);
BENCHMARK(draw_sprites_blended)->Unit(benchmark::kMicrosecond);
BENCHMARK(fill_the_frame_once)->Unit(benchmark::kMicrosecond);

} // namespace
