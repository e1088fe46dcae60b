#include "tests/support/small_map.h"

#include <gtest/gtest.h>

using namespace vask;

namespace {

// A map with something in every block.
mesh_file make_full_mesh()
{
    mesh_file mesh;
    build_new_mesh(mesh, "map "_tag, "dry "_tag, 2, 3);
    uint16_t value = 1;
    for (mesh_cell &cell : mesh.cells) {
        value = static_cast<uint16_t>(value * 75 + 74);
        cell.height = static_cast<int16_t>(value >> 4);
        cell.normals = value;
        cell.media_height = 77;
        cell.flags = static_cast<uint16_t>(value & ~cell_is_burning);
    }
    mesh.palette = {{.type = marker_scenery, .definition_tag = "post"_tag},
        {.type = marker_model, .team = 3, .definition_tag = "hous"_tag}};
    mesh.markers.push_back({.flags = 5, .type = marker_model, .identifier = 1000, .location = {600, 700, 0}, .user_data = {4}});
    mesh.markers.push_back({.type = marker_scenery, .identifier = 1000, .location = {6000, 7000, 12}, .facing = 99});
    mesh.header.map_action_count = 1;
    mesh.map_actions.resize(64 + 8 + 4);
    mesh.map_actions[0] = 0x80;   // in use
    mesh.map_actions[21] = 1;     // one parameter
    mesh.map_actions[23] = 12;    // of so many bytes
    mesh.map_actions[64 + 3] = 3; // of type 0, three bytes
    const std::vector<uint16_t> shore = {8, 40, 2 * 32 * 8};
    for (int row = 0; row < 3 * 32 * 8; ++row)
        mesh.media_coverage.insert(mesh.media_coverage.end(), shore.begin(), shore.end());
    mesh.lod_data.assign(mesh.cells.size() / 4, 0x00F0);
    mesh.connectors.push_back({.marker_identifiers = {1000, 1001}, .count = 2});
    std::strcpy(mesh.header.success_movie, "hurray");
    return mesh;
}

bool decode_mesh(std::span<const uint8_t> tag_data, mesh_file &mesh, std::string &fault)
{
    if (tag_data.size() < sizeof(mesh_header)) {
        fault = "header";
        return false;
    }
    std::memcpy(&mesh.header, tag_data.data(), sizeof(mesh_header));
    byte_swap_data("mesh header", &mesh.header, sizeof(mesh_header), 1, mesh_header_codes);
    return decode_data_blocks(tag_data, mesh, fault);
}

TEST(mesh_file, encodes_what_it_decodes)
{
    initialize_world_math();
    mesh_file empty;
    build_new_mesh(empty, "map "_tag, "dry "_tag, 2, 2);
    for (const mesh_file &original : {make_full_mesh(), empty}) {
        const std::vector<uint8_t> data = encode_mesh(original);
        mesh_file copy;
        std::string fault;
        ASSERT_TRUE(decode_mesh(data, copy, fault)) << fault;
        EXPECT_EQ(encode_mesh(copy), data);
        EXPECT_EQ(copy.markers.size(), original.markers.size());
        EXPECT_TRUE(std::ranges::equal(copy.cells, original.cells, {}, &mesh_cell::flags, &mesh_cell::flags));
        EXPECT_EQ(copy.cells.back().height, original.cells.back().height);
    }
    const std::vector<uint8_t> data = encode_mesh(empty);
    EXPECT_EQ(read_big_endian_32(&data[16]), 49152u) << "size of the cells";
    EXPECT_EQ(read_big_endian_32(&data[28]), 49152u) << "size of the data block";
    EXPECT_EQ(data[1024 + 5], 0x66) << "terrain of the first cell";
}

// Each row changes one field of a good map. Offsets are those of the header, or, behind it, of the blocks.
TEST(mesh_file, refuses_damaged_maps)
{
    const std::vector<uint8_t> good = encode_mesh(make_full_mesh());
    const uint32_t data_start = 1024;
    auto block_start = [&](size_t header_offset) { return data_start + read_big_endian_32(&good[header_offset]); };
    const uint32_t markers = block_start(56), actions = block_start(132), coverage = block_start(192),
                   connector = block_start(288);
    const struct {
        const char *what;
        size_t offset;
        int width;
        uint32_t value;
    } cases[] = {
        {"width", 8, 2, 1},
        {"width", 8, 2, 128},
        {"width", 8, 2, 0xFFFF},
        {"height", 10, 2, 1},
        {"height", 10, 2, 4},
        {"data block", 24, 4, 1023},
        {"data block", 24, 4, 0x7FFFFFFF},
        {"data block", 28, 4, 0xFFFFFFFF},
        {"data block", 28, 4, 0x7FFFFFFF},
        {"cells", 12, 4, 0xFFFFFFF0},
        {"cells", 16, 4, 100},
        {"cells", 16, 4, 0x7FFFFFFF},
        {"palette", 36, 4, 3},
        {"palette", 36, 4, 0xFFFFFFFF},
        {"palette", 40, 4, 0x7FFFFFFF},
        {"markers", 52, 4, 3},
        {"markers", 52, 4, 0x08000001},
        {"markers", 60, 4, 0xFFFFFFFF},
        {"marker type", markers + 4, 2, 12},
        {"marker type", markers + 4, 2, 0xFFFF},
        {"actions", 128, 4, 1025},
        {"actions", 128, 4, 2},
        {"actions", 136, 4, 70},
        {"action parameter", actions + 66, 2, 0xFFFF},
        {"action parameter type", actions + 64, 2, 21},
        {"action parameter offset", actions + 24, 4, 0xFFFFFFF0},
        {"action parameter count", actions + 20, 2, 2},
        {"coverage", 196, 4, 4},
        {"coverage", 196, 4, 0x7FFFFFFF},
        {"coverage without an end", coverage + 4, 2, 7},
        {"level of detail", 208, 4, 10},
        {"connectors", 284, 4, 2},
        {"connector points", connector + 62, 2, 32},
        {"connector points", connector + 62, 2, 0xFFFF},
    };
    for (const auto &it : cases) {
        std::vector<uint8_t> data = good;
        it.width == 2 ? write_big_endian_16(&data[it.offset], static_cast<uint16_t>(it.value))
                      : write_big_endian_32(&data[it.offset], it.value);
        mesh_file mesh;
        std::string fault;
        EXPECT_FALSE(decode_mesh(data, mesh, fault)) << it.what << " " << it.value;
        EXPECT_FALSE(fault.empty());
    }
    for (const size_t size : {size_t{0}, size_t{1023}, good.size() - 1}) {
        mesh_file mesh;
        std::string fault;
        EXPECT_FALSE(decode_mesh(std::span(good).first(size), mesh, fault)) << size;
    }
}

TEST(mesh_file, survives_noise)
{
    const std::vector<uint8_t> good = encode_mesh(make_full_mesh());
    initialize_world_math();
    set_game_random_seed(5);
    for (int round = 0; round < 300; ++round) {
        std::vector<uint8_t> data = good;
        for (int i = game_random() % 8; i >= 0; --i) {
            const size_t place = game_random();
            data[i % 2 ? place % 1024 : (place * 7) % data.size()] = static_cast<uint8_t>(game_random());
        }
        mesh_file mesh;
        std::string fault;
        if (decode_mesh(data, mesh, fault))
            set_loaded_mesh(std::move(mesh));
    }
    dispose_mesh();
}

TEST_F(small_map, written_again_is_the_same)
{
    mesh_file full = make_full_mesh();
    full.header.submesh_height = 2;
    full.header.connector_tag = no_tag;
    for (mesh_cell &cell : full.cells) // from these, loading derives other flags
        cell.flags &= ~(cell_has_media_mask | cell_is_under_model);
    for (const bool is_empty : {false, true}) {
        if (!is_empty)
            mesh = full;
        else
            build_new_mesh(mesh, "map "_tag, "dry "_tag, 2, 2);
        tag_identifier mesh_tag = create_local_tag_with_subgroup("mesh"_tag, "map "_tag, "map", 9);
        ASSERT_TRUE(write_mesh_file(mesh_tag, mesh));
        EXPECT_EQ(get_tag_version(mesh_tag), 11);
        const std::string first = read_tag(mesh_tag);
        ASSERT_TRUE(initialize_mesh_for_new_map("map "_tag));
        EXPECT_EQ(get_pending_error(), error_none);
        ASSERT_TRUE(write_mesh_tag());
        const std::string second = read_tag(find_tag("mesh"_tag, "map "_tag));
        EXPECT_TRUE(first == second);
        dispose_mesh();
    }
}

TEST_F(small_map, made_anew_loads_as_flat_grass)
{
    tag_identifier mesh_tag = create_local_tag_with_subgroup("mesh"_tag, "map "_tag, "map", mesh_version);
    ASSERT_TRUE(new_mesh_tag(mesh_tag, "dry "_tag, 2, 2));
    ASSERT_TRUE(initialize_mesh_for_new_map("map "_tag));
    EXPECT_EQ(get_pending_error(), error_none);
    EXPECT_EQ(get_terrain_type(64 * 512 - 1, 64 * 512 - 1), terrain_grass);
}

TEST_F(small_map, does_not_start_without_what_it_names)
{
    // clang-format off
    const struct { const char *what; tag mesh_header::*reference; } cases[] = {
        {"landscape", &mesh_header::landscape_collection_tag}, {"media", &mesh_header::media_tag},
        {"overhead map", &mesh_header::overhead_map_collection_tag}, {"connectors", &mesh_header::connector_tag},
        {"description", &mesh_header::description_tag}, {"hints", &mesh_header::hints_tag},
    };
    // clang-format on
    for (const auto &it : cases) {
        build_new_mesh(mesh, "map "_tag, "dry "_tag, 2, 2);
        mesh.header.*it.reference = "none"_tag;
        EXPECT_FALSE(start_map()) << it.what;
        EXPECT_NE(get_pending_error(), error_none);
        clear_pending_error();
        dispose_map();
        prepare_for_map();
    }
    build_new_mesh(mesh, "map "_tag, "dry "_tag, 2, 3);
    EXPECT_FALSE(start_map()) << "textures for 4 submeshes only";
    clear_pending_error();
}

TEST_F(small_map, of_old_versions_gets_the_defaults_of_what_came_later)
{
    mesh.header.dark_fraction = 1;
    mesh.header.hints_tag = mesh.header.connector_tag = mesh.header.particle_system_tag = 0;
    std::strcpy(mesh.header.failure_movie, "rubbish");
    tag_identifier mesh_tag = create_local_tag_with_subgroup("mesh"_tag, "map "_tag, "map", 11);
    ASSERT_TRUE(write_mesh_file(mesh_tag, mesh));
    set_tag_version(mesh_tag, 5);
    ASSERT_TRUE(initialize_mesh_for_new_map("map "_tag));
    const mesh_header &header = *get_mesh_header();
    EXPECT_EQ(header.dark_fraction, 230);
    EXPECT_EQ(header.hints_tag, no_tag);
    EXPECT_EQ(header.connector_tag, no_tag);
    EXPECT_EQ(header.particle_system_tag, no_tag);
    EXPECT_STREQ(header.failure_movie, "");
    EXPECT_EQ(header.fog_color, white_color);
    dispose_mesh();
    set_tag_version(mesh_tag, 4);
    EXPECT_FALSE(initialize_mesh_for_new_map("map "_tag));
    clear_pending_error();
}

} // namespace
