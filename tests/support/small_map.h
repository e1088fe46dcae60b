// A map of 2 x 2 submeshes in a tag store, with what it needs to load, some scenery and a house.
#pragma once

#include "simulation/world/markers.h"
#include "simulation/world/model_definitions.h"
#include "tests/support/map_modules.h"

#include <cstring>
#include <string>
#include <vector>

constexpr vask::angle upright_facing = 16384, upright_elevation = 49152; // a model as its geometry stands

struct small_map : map_modules {
    small_map()
    {
        using namespace vask;
        add_landscape();
        add_sprite();
        make_definition_tag(media_definitions, "dry "_tag, media_with("post"_tag));
        build_new_mesh(mesh, "map "_tag, "dry "_tag, 2, 2);
        prepare_for_map();
    }

    // Writes the map, loads it and places its markers.
    bool start_map()
    {
        using namespace vask;
        if (!load_map())
            return false;
        reset_map_markers();
        place_map_markers();
        place_map_connectors();
        return true;
    }

    int16_t add_palette_entry(vask::marker_type type, vask::tag definition)
    {
        mesh.palette.push_back({.type = type, .definition_tag = definition});
        int16_t index = -1;
        for (const vask::marker_palette_entry &entry : mesh.palette)
            index += entry.type == type;
        return index;
    }

    vask::marker_data &add_marker(vask::marker_type type, int16_t palette_index, int32_t x, int32_t y)
    {
        vask::marker_data &marker = mesh.markers.emplace_back();
        marker.type = type;
        marker.palette_index = palette_index;
        marker.location = {x, y, 0};
        marker.facing = upright_facing;
        marker.elevation = upright_elevation;
        return marker;
    }

    // Scenery with the one sprite that there is: 100 world units wide, 250 high.
    void add_scenery_definition(vask::tag code, uint32_t flags, int16_t ruined_sequence = vask::NONE)
    {
        using namespace vask;
        make_definition_tag(object_definitions, code, get_default_object_definition());
        scenery_definition scenery = get_default_scenery_definition();
        scenery.flags = flags;
        scenery.collection_reference_tag = "post"_tag;
        scenery.object_tag = code;
        scenery.undamaged_sequence = 0;
        scenery.ruined_sequence = ruined_sequence;
        make_definition_tag(scenery_definitions, code, scenery);
    }

    // A box of 2 x 2 cells, 512 high, solid underneath; its permutations look the same.
    void add_house(vask::tag code, int16_t permutation_count = 1)
    {
        using namespace vask;
        std::vector<world_vector3d> vertices;
        for (int i = 0; i < 8; ++i)
            vertices.push_back({static_cast<int16_t>(i & 1 ? 1024 : 0), static_cast<int16_t>(i & 2 ? 1024 : 0),
                static_cast<int16_t>(i & 4 ? 512 : 0)});
        std::vector<geometry_surface> surfaces;
        auto add_side = [&](world_vector3d normal, int32_t constant, int a, int b, int c, int d) {
            for (const std::vector<int> &corners : {std::vector<int>{a, b, c}, std::vector<int>{a, c, d}}) {
                geometry_surface &surface = surfaces.emplace_back();
                surface.normal = normal;
                surface.plane_constant = constant;
                for (size_t i = 0; i < 3; ++i)
                    surface.corners[i].vertex = static_cast<int16_t>(corners[i]);
            }
        };
        // Corners run so that (point - corner) x edge has the normal's side.
        add_side({0, 0, 16384}, -512 * 16384, 4, 6, 7, 5);
        add_side({-16384, 0, 0}, 0, 0, 2, 6, 4);
        add_side({16384, 0, 0}, -1024 * 16384, 1, 5, 7, 3);
        add_side({0, -16384, 0}, 0, 0, 4, 5, 1);
        add_side({0, 16384, 0}, -1024 * 16384, 2, 3, 7, 6);

        geometry_definition geometry{};
        geometry.collection_reference_tag = "post"_tag;
        geometry.vertex_count = 8;
        geometry.surface_count = static_cast<int16_t>(surfaces.size());
        geometry.highest = {1024, 1024, 512};
        geometry.vertices = {0, 48, 0};
        geometry.surfaces = {48, static_cast<int32_t>(surfaces.size() * sizeof(geometry_surface)), 0};
        geometry.data = {sizeof(geometry), 48 + geometry.surfaces.size, 0};
        const int16_t vertex_codes[] = {_begin_bs_array, 3, _2byte, _end_bs_array};
        const int16_t surface_codes[] = {_begin_bs_array, 1, _begin_bs_array, 4, _2byte, _end_bs_array, _4byte, _begin_bs_array,
            26, _2byte, _end_bs_array, _end_bs_array};
        byte_swap_data("vertices", vertices.data(), 6, 8, vertex_codes);
        byte_swap_data("surfaces", surfaces.data(), 64, static_cast<int32_t>(surfaces.size()), surface_codes);
        tag_identifier geometry_tag = make_definition_tag(geometry_definitions, code, geometry);
        write_behind(geometry_tag, vertices);
        write_behind(geometry_tag, surfaces);

        std::vector<uint32_t> vertex_flags(8);
        std::vector<model_permutation> permutations(static_cast<size_t>(permutation_count));
        std::vector<model_cell> cells = {
            {0, 0, 0x0100, 0}, {0x0100, 0, 0x0100, 0}, {0, 0x0100, 0x0100, 0}, {0x0100, 0x0100, 0x0100, 0}};
        model_definition model{};
        model.geometry_tag = code;
        model.vertex_flag_count = 8;
        model.permutation_count = permutation_count;
        model.cell_count = 4;
        model.vertex_flags = {0, 32, 0};
        model.permutations = {32, 64 * permutation_count, 0};
        model.cells = {32 + 64 * permutation_count, 32, 0};
        model.data = {sizeof(model), 64 + 64 * permutation_count, 0};
        tag_identifier model_tag = make_definition_tag(model_definitions, code, model);
        write_behind(model_tag, vertex_flags);
        write_behind(model_tag, permutations);
        write_behind(model_tag, cells);
    }

private:
    template <class record> static void write_behind(vask::tag_identifier &identifier, const std::vector<record> &records)
    {
        EXPECT_TRUE(vask::tag_file_write(identifier, static_cast<uint32_t>(vask::get_tag_size(identifier)),
            static_cast<uint32_t>(records.size() * sizeof(record)), records.data()));
    }

    static vask::media_definition media_with(vask::tag collection_reference)
    {
        vask::media_definition media = vask::get_default_media_definition();
        media.collection_reference_tag = collection_reference;
        return media;
    }

    static void add_landscape()
    {
        using namespace vask;
        collection_contents landscape;
        landscape.flags = collection_holds_terrain;
        landscape.color_tables.push_back({.color_count = 256});
        for (int texture = 0; texture < 8; ++texture) {
            owned_bitmap image = new_bitmap(256, 256, 0, pixel_format_8_bit);
            std::memset(image.pixels, texture & 1 ? 255 : 10, 65536);
            add_collection_bitmap(landscape, "texture", std::move(image));
        }
        landscape.blood_table.assign(256, 99);
        landscape.blend_table.assign(65536, 0);
        make_collection_tag("map "_tag, landscape);
    }

    static void add_sprite()
    {
        using namespace vask;
        collection_contents sprites;
        sprites.color_tables.push_back({.color_count = 256});
        add_collection_bitmap(sprites, "post", new_bitmap(10, 25, 0, pixel_format_8_bit));
        sequence_header header;
        header.view_count = 1;
        header.frame_count = 2;
        header.ticks_per_frame = 3;
        header.pixel_radius = 10 << 16;
        header.pixel_highest_point = 25 << 16;
        const int16_t instances[2] = {add_bitmap_instance(sprites, 0, 5, 24), add_bitmap_instance(sprites, 0, 5, 24)};
        add_collection_sequence(sprites, "standing", header, instances);
        add_collection_sequence(sprites, "ruined", header, instances);
        make_collection_tag("post"_tag, sprites);
        make_definition_tag(
            collection_reference_definitions, "post"_tag, {.collection_tag = "post"_tag, .permutation_count = 1});
    }
};
