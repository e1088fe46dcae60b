// Damaged collections and fonts must be refused or drawn somehow, never end in a crash or a hang.
//
//     cmake --preset fuzz && cmake --build build/fuzz --target fuzz_pictures
//     build/fuzz/fuzz_pictures -close_fd_mask=2 -max_total_time=600 -timeout=5

#include "cseries/errors.h"
#include "cseries/world_math.h"
#include "definitions/definition_groups.h"
#include "definitions/string_definitions.h"
#include "images/collections.h"
#include "images/drawing.h"
#include "images/fonts.h"
#include "platform/files.h"
#include "tag_files/local_tags.h"
#include "tests/support/temporary_folder.h"

#include <cstdint>

using namespace vask;

namespace {

struct tag_data {
    tag_identifier identifier;
    std::vector<uint8_t> sound, written;
};

struct {
    temporary_folder folder;
    tag_data collection, font;
} state;

std::vector<uint8_t> build_collection()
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
    return encode_collection(contents);
}

std::vector<uint8_t> build_font()
{
    font_source font = {6, 2, 1, {no_tag, "font"_tag, no_tag, no_tag}, {}};
    for (uint16_t code : {'a', 'b', '.'})
        font.glyphs.push_back({code, 5, 4, 6, 0, 6, std::vector<uint8_t>(24, static_cast<uint8_t>(code))});
    return encode_font(font);
}

tag_data make_tag(tag group, tag code, int16_t version, std::vector<uint8_t> data)
{
    tag_data made = {create_local_tag_with_subgroup(group, code, tag_to_string(code), version), data, data};
    tag_file_write(made.identifier, 0, static_cast<uint32_t>(data.size()), data.data());
    return made;
}

// Each three bytes replace one.
void damage(tag_data &damaged, const uint8_t *data, size_t size)
{
    damaged.written = damaged.sound;
    for (; size >= 3; data += 3, size -= 3)
        damaged.written[(data[0] << 8 | data[1]) % damaged.written.size()] = data[2];
    tag_file_write(damaged.identifier, 0, static_cast<uint32_t>(damaged.written.size()), damaged.written.data());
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

} // namespace

extern "C" int LLVMFuzzerInitialize(int *, char ***)
{
    platform::set_game_folder(state.folder.path.c_str());
    initialize_world_math();
    initialize_tag_files();
    open_tag_files();
    initialize_definitions();
    initialize_string_definitions();
    initialize_bitmap_text();
    initialize_shapes();
    make_tag("stli"_tag, "in#1"_tag, 1, {'0', '\r', '.', '\r', ' ', '\r', ' ', '\r', '|', '\r', '!', '\r', '1'});
    state.collection = make_tag(collection_group, "pict"_tag, collection_version, build_collection());
    state.font = make_tag("font"_tag, "font"_tag, 1, build_font());
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    static owned_bitmap screen = new_bitmap(32, 24, 0, pixel_format_565);
    if (size == 0)
        return 0;
    initialize_string_definitions_for_new_map();
    initialize_bitmap_text_for_new_map();
    initialize_shapes_for_new_map();
    if (*data & 1) {
        damage(state.collection, data + 1, size - 1);
        draw_collection(screen);
    } else {
        damage(state.font, data + 1, size - 1);
        draw_texts(screen);
    }
    dispose_shapes();
    dispose_fonts();
    dispose_string_definitions();
    clear_pending_error();
    return 0;
}
