// A small world to look at: a hilly map with a pond, one plain colour for each thing that stands there.
//
// Tests shape the ground, start the map, put figures and a house on it, and draw it from where they
// like. What a pixel shows can then be told from its colour.
#pragma once

#include "render/renderer.h"
#include "render/scene.h"
#include "simulation/world/model_definitions.h"
#include "tests/support/map_modules.h"

#include <cmath>
#include <cstring>
#include <string>
#include <vector>

enum seen_thing : uint8_t { nothing, land, water, red_figure, yellow_figure, white_wall, number_of_seen_things };

struct rendered_map : map_modules {
    static constexpr int32_t pond_column = 64, pond_row = 60, pond_radius = 6;
    static constexpr int16_t stain_sequence = 3;
    vask::owned_bitmap frame;
    vask::view_data view;
    int16_t figures = vask::NONE; // the collection; sequence n shows a figure of colour red_figure + n

    rendered_map()
    {
        using namespace vask;
        initialize_renderer();
        make_figures();
        media_definition media = get_default_media_definition();
        media.collection_reference_tag = "figs"_tag;
        media.reflection_transparency = 0;
        std::fill(std::begin(media.wobble_magnitude), std::end(media.wobble_magnitude), static_cast<int16_t>(12));
        std::fill(std::begin(media.wobble_phase), std::end(media.wobble_phase), static_cast<int16_t>(700));
        make_definition_tag(media_definitions, "pond"_tag, media);
        build_new_mesh(mesh, "map "_tag, "pond"_tag, 4, 4);
        frame = new_bitmap(320, 240, 0, pixel_format_565);
    }
    ~rendered_map() override { vask::dispose_renderer_for_map(); }

    static bool is_in_pond(double x, double y) { return std::hypot(x - pond_column, y - pond_row) < pond_radius; } // in cells

    void add_pond()
    {
        using namespace vask;
        for (int32_t y = 0; y < mesh.rows(); ++y)
            for (int32_t x = 0; x < mesh.columns(); ++x)
                if (std::hypot(x - pond_column, y - pond_row) < pond_radius + 4) {
                    mesh_cell &cell = mesh.cells[static_cast<size_t>(y * mesh.columns() + x)];
                    cell.flags |= cell_is_reflective;
                    cell.height = 0;
                    if (is_in_pond(x, y) && is_in_pond(x + 1, y) && is_in_pond(x, y + 1) && is_in_pond(x + 1, y + 1)) {
                        cell.flags |= cell_has_media_mask;
                        cell.height = -200;
                    }
                }
        for (int32_t y = 0; y < mesh.rows() * 8; ++y) {
            for (int32_t x = 1; x < mesh.columns() * 8; ++x)
                if (is_in_pond((x - 0.5) / 8, (y + 0.5) / 8) != is_in_pond((x + 0.5) / 8, (y + 0.5) / 8))
                    mesh.media_coverage.push_back(static_cast<uint16_t>(x));
            mesh.media_coverage.push_back(static_cast<uint16_t>(mesh.columns() * 8));
        }
    }

    void start_map()
    {
        using namespace vask;
        make_landscape();
        prepare_for_map();
        ASSERT_TRUE(load_map());
        const int16_t reference = load_collection_reference("figs"_tag);
        ASSERT_NE(reference, NONE);
        figures = collection_reference_definitions.get(reference)->collection;
        initialize_renderer_for_new_map();
    }

    // Figures are 160 world units wide and 400 high.
    int16_t add_figure(seen_thing color, int32_t x, int32_t y)
    {
        using namespace vask;
        object_placement placement;
        placement.location.location = {x, y, get_mesh_height(x, y, surface_ground)};
        placement.collection = figures;
        const int16_t index = new_object(placement);
        set_object_sequence(index, static_cast<int16_t>(color - red_figure));
        objects[index].flags &= ~static_cast<uint32_t>(object_is_hidden);
        return index;
    }

    // White, 2 x 2 cells, 600 high.
    int16_t add_house(int32_t column, int32_t row)
    {
        using namespace vask;
        if (find_tag("mode"_tag, "hous"_tag) == no_tag_identifier)
            make_house_tags();
        const int32_t x = column * world_one, y = row * world_one;
        model_placement placement;
        placement.definition = load_model_definition("hous"_tag);
        placement.location = {x, y, get_mesh_height(x, y, surface_ground)};
        placement.facing = 16384;
        placement.elevation = 49152;
        return new_model(placement);
    }

    // From so many cells away and so high above the point, in degrees.
    void look_at(double column, double row, double yaw, double elevation = 30, double distance = 12)
    {
        using namespace vask;
        const double a = yaw * M_PI / 180, e = elevation * M_PI / 180;
        const int32_t x = static_cast<int32_t>(column * world_one), y = static_cast<int32_t>(row * world_one);
        const double away = distance * world_one * std::cos(e);
        view.destination = &frame;
        view.yaw = static_cast<angle>(static_cast<int32_t>(yaw * full_circle / 360));
        view.pitch = static_cast<angle>(static_cast<int32_t>(-elevation * full_circle / 360));
        view.camera = {x - static_cast<int32_t>(std::cos(a) * away), y - static_cast<int32_t>(std::sin(a) * away),
            get_mesh_height(x, y, surface_ground) + static_cast<int32_t>(std::sin(e) * distance * world_one)};
    }

    void draw(uint32_t flags = 0)
    {
        view.flags = flags;
        vask::render_view(view);
    }

    seen_thing get_thing_at(int32_t x, int32_t y) const
    {
        return identify(reinterpret_cast<const uint16_t *>(vask::get_bitmap_row(frame, y))[x]);
    }

    int32_t count(seen_thing thing) const
    {
        int32_t result = 0;
        for (int32_t y = 0; y < frame.height; ++y)
            for (int32_t x = 0; x < frame.width; ++x)
                result += get_thing_at(x, y) == thing;
        return result;
    }

    static std::vector<const vask::render_item *> get_items(vask::render_item_kind kind) // of the last frame
    {
        std::vector<const vask::render_item *> items;
        for (const vask::render_item *item : *vask::get_current_render_list())
            if (item->kind == kind)
                items.push_back(item);
        return items;
    }

    vask::point2d find_on_screen(const vask::world_point3d &point) const
    {
        vask::view_vertex vertex = {0, 0, 0, vask::transform_world_point_to_view(view, point), 0, 0};
        vask::project_view_vertex(view, vertex);
        return {vertex.screen_x, vertex.screen_y};
    }

private:
    // Light changes how bright a colour is, not which one it is.
    static seen_thing identify(uint16_t pixel)
    {
        const bool red = pixel >> 11 > 4, green = (pixel >> 5 & 63) > 8, blue = (pixel & 31) > 4;
        constexpr seen_thing things[8] = {nothing, red_figure, land, yellow_figure, water, nothing, nothing, white_wall};
        return things[red | green << 1 | blue << 2];
    }

    static vask::color_table make_palette()
    {
        vask::color_table colors{.color_count = 256};
        colors.colors[land] = {0, 50000, 0, 0};
        colors.colors[water] = {0, 0, 50000, 0};
        colors.colors[red_figure] = {60000, 0, 0, 0};
        colors.colors[yellow_figure] = {60000, 60000, 0, 0};
        colors.colors[white_wall] = {60000, 60000, 60000, 0};
        return colors;
    }

    static vask::owned_bitmap make_plain_picture(int16_t width, int16_t height, uint8_t color)
    {
        vask::owned_bitmap image = vask::new_bitmap(width, height, 0, vask::pixel_format_8_bit);
        std::memset(image.pixels, color, static_cast<size_t>(width * height));
        return image;
    }

    void make_landscape()
    {
        using namespace vask;
        collection_contents landscape;
        landscape.flags = collection_holds_terrain;
        landscape.color_tables.push_back(make_palette());
        for (int32_t submesh = 0; submesh < mesh.header.submesh_width * mesh.header.submesh_height; ++submesh) {
            owned_bitmap colors = make_plain_picture(256, 256, land), light = make_plain_picture(256, 256, 255);
            const int32_t left = submesh % mesh.header.submesh_width * 32, top = submesh / mesh.header.submesh_width * 32;
            for (int32_t y = 0; y < 256 && !mesh.media_coverage.empty(); ++y)
                for (int32_t x = 0; x < 256; ++x)
                    if (is_in_pond(left + (x + 0.5) / 8, top + (y + 0.5) / 8)) {
                        colors.pixels[y * 256 + x] = water;
                        light.pixels[y * 256 + x] = (x ^ y) & 4 ? 255 : 220; // so that waves can be seen
                    }
            add_collection_bitmap(landscape, "colors", std::move(colors));
            add_collection_bitmap(landscape, "shadow", std::move(light));
        }
        landscape.blood_table.assign(256, red_figure);
        for (int32_t i = 0; i < 65536; ++i)
            landscape.blend_table.push_back(static_cast<uint8_t>(i & 255));
        mesh.header.dark_fraction = 256;
        mesh.header.transition_point = fixed_one;
        make_collection_tag("map "_tag, landscape);
    }

    static void make_figures()
    {
        using namespace vask;
        collection_contents sprites;
        sprites.color_tables.push_back(make_palette());
        add_collection_bitmap(sprites, "shadow", make_plain_picture(8, 8, 255));
        sprites.shadow_maps.push_back({0, 256 << 10, 256 << 10, 0, {}});
        sequence_header header;
        header.view_count = header.frame_count = 1;
        header.flags = sequence_has_no_rotation;
        header.pixel_radius = 8 << 16;
        header.pixel_highest_point = 40 << 16;
        for (const uint8_t color : {red_figure, yellow_figure}) {
            const int16_t picture =
                add_collection_bitmap(sprites, "figure", run_length_encode_bitmap(make_plain_picture(16, 40, color)));
            const int16_t instance = add_bitmap_instance(sprites, picture, 8, 40);
            add_collection_sequence(sprites, "figure", header, {&instance, 1});
            sprites.sequences.back().frames[0].shadow_map = 0;
        }
        const int16_t wall =
            add_bitmap_instance(sprites, add_collection_bitmap(sprites, "wall", make_plain_picture(32, 32, white_wall)), 0, 0);
        add_collection_sequence(sprites, "wall", header, {&wall, 1});
        const int16_t stain =
            add_bitmap_instance(sprites, add_collection_bitmap(sprites, "stain", make_plain_picture(8, 8, red_figure)), 4, 4);
        add_collection_sequence(sprites, "stain", header, {&stain, 1});
        sprites.sequences.back().frames[0].shadow_map = 1;
        add_collection_bitmap(sprites, "half dark", make_plain_picture(8, 8, 128));
        sprites.shadow_maps.push_back({0, 0, 0, static_cast<int16_t>(sprites.bitmaps.size() - 1), {}});
        make_collection_tag("figs"_tag, sprites);
        make_definition_tag(
            collection_reference_definitions, "figs"_tag, {.collection_tag = "figs"_tag, .permutation_count = 1});
    }

    static void make_house_tags()
    {
        using namespace vask;
        geometry_data geometry;
        geometry.materials.push_back({"wall", 2, {}});
        for (int i = 0; i < 8; ++i)
            geometry.vertices.push_back({static_cast<int16_t>(i & 1 ? 512 : -512), static_cast<int16_t>(i & 2 ? 512 : -512),
                static_cast<int16_t>(i & 4 ? 600 : 0)});
        auto add_side = [&](world_vector3d normal, const int(&corners)[4]) { // clockwise as seen from outside
            for (int half = 0; half < 2; ++half) {
                geometry_surface surface{};
                surface.normal = normal;
                surface.drawn_after = NONE;
                for (int i = 0; i < 3; ++i) {
                    const int corner = i == 0 ? 0 : i + half;
                    surface.corners[i] = {static_cast<uint16_t>(corner & 2 ? 65535 : 0),
                        static_cast<uint16_t>((corner + 1) & 2 ? 65535 : 0), static_cast<int16_t>(corners[corner]), 0};
                }
                surface.plane_constant = -evaluate_plane(normal, 0, geometry.vertices[static_cast<size_t>(corners[0])]);
                geometry.surfaces.push_back(surface);
            }
        };
        add_side({0, 0, 16384}, {4, 6, 7, 5});
        add_side({-16384, 0, 0}, {0, 2, 6, 4});
        add_side({16384, 0, 0}, {1, 5, 7, 3});
        add_side({0, -16384, 0}, {0, 4, 5, 1});
        add_side({0, 16384, 0}, {2, 3, 7, 6});
        geometry_definition geometry_head{};
        geometry_head.collection_reference_tag = "figs"_tag;
        make_tag("geom"_tag, "hous"_tag, "house", to_text(encode_geometry(geometry_head, geometry)));

        model_definition_data model;
        model.vertex_flags.resize(8);
        model.permutations.resize(1);
        model_definition model_head{};
        model_head.geometry_tag = "hous"_tag;
        make_tag("mode"_tag, "hous"_tag, "house", to_text(encode_model(model_head, model)), 4);
    }
};
