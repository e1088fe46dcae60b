// 2D drawing at 640 x 480, 16 bits a pixel. The copies stand beside a memcpy of the same bytes.

#include "images/drawing.h"
#include "tests/support/images_on_a_map.h"
#include "tests/support/without_test.h"

#include <benchmark/benchmark.h>
#include <cstring>
#include <string>

using namespace vask;

namespace {

constexpr int16_t width = 640, height = 480;

owned_bitmap make_source(int16_t format, uint16_t flags = 0)
{
    owned_bitmap source = new_bitmap(width, height, 0, format, flags);
    for (int i = 0; i < source.bytes_per_row * height; ++i)
        source.pixels[i] = static_cast<uint8_t>(i * 7 + i / 640);
    return source;
}

const uint16_t *get_shading()
{
    static uint16_t shading[256];
    for (int i = 0; i < 256; ++i)
        shading[i] = static_cast<uint16_t>(i * 257);
    return shading;
}

void copy_memory(benchmark::State &state)
{
    owned_bitmap source = make_source(pixel_format_565), destination = make_source(pixel_format_565);
    for (auto _ : state) {
        std::memcpy(destination.pixels, source.pixels, size_t{width} * height * 2);
        benchmark::ClobberMemory();
    }
}
BENCHMARK(copy_memory);

void draw_copies(benchmark::State &state, int16_t format, uint16_t flags, uint16_t transparency, int16_t table)
{
    owned_bitmap source = make_source(format, flags), destination = make_source(pixel_format_565);
    for (auto _ : state) {
        draw_bitmap(destination, {0, 0}, source, nullptr, get_shading(), transparency, table);
        benchmark::ClobberMemory();
    }
}
BENCHMARK_CAPTURE(draw_copies, opaque, pixel_format_565, 0, 0, plain_transparency);
BENCHMARK_CAPTURE(draw_copies, indexes, pixel_format_8_bit, 0, 0, plain_transparency);
BENCHMARK_CAPTURE(draw_copies, indexes_without_0, pixel_format_8_bit, bitmap_has_transparent_index, 0, plain_transparency);
BENCHMARK_CAPTURE(draw_copies, blended, pixel_format_8_bit, 0, 0x8000, plain_transparency);
BENCHMARK_CAPTURE(draw_copies, blended_without_0, pixel_format_8_bit, bitmap_has_transparent_index, 0x8000, plain_transparency);
BENCHMARK_CAPTURE(draw_copies, glowing, pixel_format_8_bit, bitmap_has_transparent_index, 0x8000, glow_transparency);

// A map with one font, and one collection of 10 MB whose first sequence is a nine-piece box.
struct map_with_images : images_on_a_map {
    int16_t font = NONE, collection = NONE;

    map_with_images()
    {
        add_font();
        add_collection();
        start_map();
        font = load_font("benc"_tag);
        collection = load_collection("benc"_tag);
    }

    static void add_font()
    {
        font_source source = {10, 3, 1, {no_tag, no_tag, no_tag, no_tag}, {}};
        for (uint16_t code = ' '; code < 127; ++code) {
            font_glyph glyph = {code, 7, 8, 13, 0, 10, std::vector<uint8_t>(8 * 13, 255)};
            for (size_t i = 0; i < glyph.pixels.size(); i += 3) // a third is ink, half of that partial
                glyph.pixels[i] = i % 2 ? 0 : 128;
            source.glyphs.push_back(glyph);
        }
        make_font_tag("benc"_tag, source);
    }

    static void add_collection()
    {
        collection_contents contents;
        contents.color_tables.push_back({.color_count = 256});
        sequence_header header;
        header.view_count = 1;
        header.frame_count = 9;
        std::vector<int16_t> instances;
        for (int i = 0; i < 9; ++i)
            instances.push_back(add_bitmap_instance(
                contents, add_collection_bitmap(contents, "piece", new_bitmap(32, 32, 0, pixel_format_8_bit)), 0, 0));
        add_collection_sequence(contents, "box", header, instances);
        for (int i = 0; i < 16; ++i) {
            add_collection_bitmap(contents, "raw", make_source(pixel_format_8_bit));
            add_collection_bitmap(contents, "spans", run_length_encode_bitmap(make_source(pixel_format_8_bit)));
        }
        make_collection_tag("benc"_tag, contents);
    }
};

void draw_1000_glyphs(benchmark::State &state)
{
    without_test<map_with_images> map;
    owned_bitmap destination = make_source(pixel_format_565);
    const std::string line(50, 'e');
    for (auto _ : state)
        for (int16_t i = 0; i < 20; ++i)
            draw_text(destination, nullptr, {static_cast<int16_t>(i * 20), 0, 480, 640}, nullptr, map.font, plain_text,
                white_color, line.c_str(), 0);
}
BENCHMARK(draw_1000_glyphs);

void draw_box_over_the_screen(benchmark::State &state)
{
    without_test<map_with_images> map;
    owned_bitmap destination = make_source(pixel_format_565);
    for (auto _ : state)
        draw_tiled_shape_box(destination, map.collection, 0, 0, get_bitmap_bounds(destination), nullptr, {});
}
BENCHMARK(draw_box_over_the_screen);

void load_10_mb_collection(benchmark::State &state)
{
    without_test<map_with_images> map;
    for (auto _ : state) {
        unload_collection(map.collection);
        map.collection = load_collection("benc"_tag);
    }
}
BENCHMARK(load_10_mb_collection)->Unit(benchmark::kMillisecond);

} // namespace
