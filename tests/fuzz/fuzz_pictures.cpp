// Damaged collections and fonts must be refused or drawn somehow, never end in a crash or a hang.
//
//     cmake --preset fuzz && cmake --build build/fuzz --target fuzz_pictures
//     build/fuzz/fuzz_pictures -close_fd_mask=2 -max_total_time=600 -timeout=5

#include "cseries/world_math.h"
#include "images/drawing.h"
#include "tests/fuzz/spoilt_tags.h"
#include "tests/support/images_on_a_map.h"
#include "tests/support/without_test.h"

#include <cstdint>

using namespace vask;

namespace {

collection_contents build_collection()
{
    collection_contents contents;
    contents.color_tables.push_back({.color_count = 256});
    contents.hue_changes.emplace_back().flags = hue_change_takes_primary_color;
    owned_bitmap plain = new_bitmap(9, 6, 12, pixel_format_8_bit), deep = new_bitmap(6, 5, 0, pixel_format_565);
    for (int32_t i = 0; i < 60; ++i)
        plain.pixels[i] = deep.pixels[i] = static_cast<uint8_t>(i % 5 * 3);
    deep.flags |= bitmap_has_alpha_index;
    add_collection_bitmap(contents, "spans", run_length_encode_bitmap(plain));
    add_collection_bitmap(contents, "deep spans", run_length_encode_bitmap(deep));
    add_collection_bitmap(contents, "deep", std::move(deep));
    add_collection_bitmap(contents, "plain", std::move(plain));
    contents.shadow_maps.emplace_back().bitmap = 2;
    sequence_header header;
    header.flags = sequence_is_mirrored;
    header.view_count = 4;
    header.frame_count = 2;
    std::vector<int16_t> instances;
    for (int16_t i = 0; i < 8; ++i)
        instances.push_back(add_bitmap_instance(contents, i % 4, 3, 5));
    add_collection_sequence(contents, "sequence", header, instances);
    return contents;
}

font_source build_font()
{
    font_source font = {6, 2, 1, {no_tag, "font"_tag, no_tag, no_tag}, {}};
    for (uint16_t code : {'a', 'b', '.'})
        font.glyphs.push_back({code, 5, 4, 6, 0, 6, std::vector<uint8_t>(24, static_cast<uint8_t>(code))});
    return font;
}

void draw_collection(bitmap &screen)
{
    const int16_t collection = load_collection("pict"_tag);
    const rgb_color blue = {0, 0, 65535, 0};
    const int16_t table = add_player_color_shading_table(collection, {}, blue, blue, shading_table_tinted);
    const void *shading = get_collection_shading_table(collection, table, 0);
    for (int32_t i = 0; i < std::min(get_collection_bitmap_count(collection), 16); ++i) {
        const bitmap &image = *get_collection_bitmap(collection, i);
        for (const point2d &position : {point2d{-3, -2}, point2d{28, 20}})
            for (const uint16_t transparency : {0, 30000})
                draw_bitmap(screen, position, image, nullptr, shading, transparency);
        std::vector<uint8_t> texels(16 * 32);
        uint8_t *end = texels.data();
        build_bitmap_texels(get_collection_color_table(collection), image, end, 16, 16, 32, alpha_index_texels);
    }
    for (int16_t sequence = 0; sequence < std::min(get_collection_sequence_count(collection), 8); ++sequence) {
        rectangle area = {2, 2, 22, 30};
        draw_shape(screen, collection, sequence, 1, 1, area, nullptr, {}, 0, plain_transparency, shape_by_origin);
        draw_tiled_shape_box(screen, collection, sequence, 0, area, nullptr, {});
    }
    unload_collection(collection);
}

void draw_texts(bitmap &screen)
{
    const int16_t font = load_font("font"_tag);
    uint16_t height;
    measure_wrapped_text("ab a|bb. baab", font, 20, height);
    for (const uint32_t flags :
        {uint32_t{text_wraps}, text_is_centered | text_is_centered_vertically, text_grows_upward | text_has_shadow})
        draw_text(screen, nullptr, {2, 2, 22, 30}, nullptr, font, plain_text, white_color, "ab a|bb. baab", flags);
}

struct fuzzed_pictures : images_on_a_map {
    spoilt_tags tags;
    owned_bitmap screen = new_bitmap(32, 24, 0, pixel_format_565);

    fuzzed_pictures()
    {
        initialize_world_math();
        tags.add(make_collection_tag("pict"_tag, build_collection()));
        tags.add(make_font_tag("font"_tag, build_font()));
        start_map();
    }

    void run()
    {
        draw_collection(screen);
        draw_texts(screen);
        dispose_map();
        clear_pending_error();
        prepare_for_map();
    }
};

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    static without_test<fuzzed_pictures> pictures;
    pictures.tags.spoil(data, size, replace_byte);
    pictures.run();
    return 0;
}
