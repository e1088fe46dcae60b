#include "starter_game/art/buildings.h"

#include "cseries/text.h"
#include "simulation/world/model_definitions.h"
#include "starter_game/art/sprites.h"
#include "starter_game/dice.h"

#include <algorithm>

namespace starter_game {

using namespace vask;

namespace {

// Pictures of sides. They are modelled flat: y is across, z up, and x comes out of the wall.

enum texture : int16_t {
    plaster_wall,
    plaster_wall_with_door,
    gable_wall, // its upper half is the gable
    roof,
    stone_wall,
    planks,
    railing,
    carved_stone,
    fire_basket,
    coals,
    stakes,
    gate_leaf,
    number_of_textures_in_light,
    in_shade = number_of_textures_in_light, // added to a texture: the same on a side away from the sun
};

constexpr int32_t texture_width = 128;
constexpr double half_width = texture_width / 2;

void add_beam(model &m, double y0, double z0, double y1, double z1, double thickness, int brightness = 0)
{
    const vector3 from = {2, y0, z0}, to = {2, y1, z1}, along = (to - from) * 0.5;
    const vector3 left = normalize(along), up = cross({1, 0, 0}, left);
    m.add_box({from + along, {1, 0, 0}, left, up}, {1.5, length(along), thickness}, hair, brightness + 3);
}

void add_stones(model &m, dice &roll, double bottom, double top, double row)
{
    m.add_box({{-3, 0, (bottom + top) / 2}}, {1, half_width + 8, (top - bottom) / 2 + 4}, stone, -5);
    bool is_shifted = false;
    for (double z = bottom + row / 2; z < top; z += row, is_shifted = !is_shifted)
        for (double y = -half_width - row * 2 + (is_shifted ? row : 0); y < half_width + row * 2; y += row * 2) {
            const double out = roll(-0.6, 0.6), shade = roll(-2.9, 1.9);
            m.add_box({{out, y, z}}, {1.5, row - 0.7, row / 2 - 0.6}, stone, static_cast<int>(shade));
        }
}

void add_plaster(model &m, double height)
{
    dice roll{9};
    m.add_box({{-1, 0, height / 2}}, {1, half_width + 8, height / 2 + 8}, linen, -1);
    for (int i = 0; i < 60; ++i) {
        const vector3 at = {0.1, roll(-half_width, half_width), roll(0, height)}, size = {0.3, roll(2, 7), roll(1, 3)};
        const double shade = roll(-2.9, 0.9);
        m.add_egg({at}, size, linen, static_cast<int>(shade));
    }
    add_stones(m, roll, -2, 10, 6);
}

void add_window(model &m, double y, double z)
{
    m.add_box({{1.5, y, z}}, {1, 7.5, 8.5}, hair, 4);
    m.add_box({{2.2, y, z}}, {0.6, 5.5, 6.5}, ink, 2);
    m.add_box({{3, y, z}}, {0.5, 0.7, 6.5}, hair, 4);
    m.add_box({{3, y, z}}, {0.5, 5.5, 0.7}, hair, 4);
    m.add_box({{3.5, y, z - 9}}, {2, 8.5, 1}, wood);
}

void add_frame(model &m, double height)
{
    for (const double y : {-half_width, -22.0, 22.0, half_width})
        add_beam(m, y, 8, y, height, 2.4);
    add_beam(m, -half_width, 11, half_width, 11, 2);
    add_beam(m, -half_width, height - 2, half_width, height - 2, 2.6);
}

model make_plaster_wall()
{
    model m;
    add_plaster(m, 64);
    add_frame(m, 64);
    add_beam(m, -60, 14, -26, 58, 1.7);
    add_beam(m, 60, 14, 26, 58, 1.7);
    add_window(m, 0, 36);
    return m;
}

model make_plaster_wall_with_door()
{
    model m;
    add_plaster(m, 64);
    add_frame(m, 64);
    add_window(m, -43, 37);
    add_beam(m, 60, 14, 26, 58, 1.7);
    m.add_box({{2, 0, 22}}, {1.5, 13, 24}, hair, 2);
    for (int i = -2; i <= 2; ++i)
        m.add_box({{3.2, i * 4.2, 22}}, {1, 1.9, 22}, wood, i % 2 ? -2 : -1);
    for (const double z : {10.0, 34.0})
        m.add_box({{4.4, -1, z}}, {0.5, 9, 1}, iron, 2);
    m.add_ball({5, 7, 22}, 1.4, gold);
    return m;
}

model make_gable_wall()
{
    model m;
    add_plaster(m, 128);
    add_frame(m, 64);
    add_beam(m, -60, 14, -26, 58, 1.7);
    add_beam(m, 60, 14, 26, 58, 1.7);
    add_window(m, 0, 36);
    add_beam(m, 0, 64, 0, 128, 2.2);
    add_beam(m, -34, 66, 0, 98, 1.7);
    add_beam(m, 34, 66, 0, 98, 1.7);
    add_beam(m, -half_width - 4, 60, 0, 126, 3);
    add_beam(m, half_width + 4, 60, 0, 126, 3);
    return m;
}

model make_roof()
{
    dice roll{4};
    model m;
    m.add_box({{-6, 0, 32}}, {1, half_width + 8, 48}, tiles, -6);
    for (int row = 0; row < 12; ++row)
        for (int i = -1; i < 17; ++i) {
            const double y = -half_width + i * 8 + (row % 2 ? 4 : 0), z = row * 6.2 - 2;
            m.add_egg(placement{{row * -0.4, y, z}}.turned(0, -14, 0), {2.2, 4, 5.6}, tiles, static_cast<int>(roll(-2.9, 1.9)));
        }
    m.add_limb({3, -half_width - 4, 64}, {3, half_width + 4, 64}, 3, 3, tiles, -1);
    return m;
}

model make_stone_wall()
{
    dice roll{2};
    model m;
    add_stones(m, roll, -4, 132, 12);
    m.add_box({{1.6, 0, 74}}, {1, 4, 15}, stone, -4);
    m.add_box({{2.6, 0, 74}}, {0.5, 2.4, 13}, ink, 1);
    return m;
}

model make_planks()
{
    dice roll{6};
    model m;
    m.add_box({{-3, 0, 32}}, {1, half_width + 8, 40}, ink, 1);
    for (int i = 0; i < 13; ++i) {
        const double y = -half_width + 4 + i * 10;
        const double out = roll(-0.5, 0.5), shade = roll(-2.9, 0.9);
        m.add_box({{out, y, 32}}, {1, 4.5, 42}, wood, static_cast<int>(shade));
        for (const double z : {6.0, 58.0})
            m.add_ball({0.8, y, z}, 1.1, iron);
    }
    return m;
}

model make_railing()
{
    model m;
    for (int i = -2; i <= 2; ++i)
        m.add_box({{0, i * 32.0, 16}}, {2, 2.6, 24}, wood, -1);
    m.add_box({{1, 0, 27}}, {2, half_width + 6, 2.6}, wood);
    m.add_box({{1, 0, 13}}, {2, half_width + 6, 2}, wood, -1);
    return m;
}

// What is made of fire is dark until the building glows.

model make_carved_stone() // for a side that is three times as high as wide
{
    dice roll{21};
    model m;
    m.add_box({{-1, 0, 64}}, {1, half_width + 8, 72}, stone, -2);
    for (int i = 0; i < 150; ++i) {
        const vector3 at = {0.1, roll(-half_width, half_width), roll(0, 128)}, size = {0.3, roll(4, 14), roll(1, 3)};
        const double shade = roll(-3.9, 0.9), moss = roll(0, 60);
        m.add_egg({at}, size, at.z < moss - 25 ? leaves : stone, static_cast<int>(shade));
    }
    for (const double edge : {-half_width, half_width})
        m.add_box({{1, edge, 64}}, {1, 10, 72}, stone, 1);
    const auto cut = [&](double y, double z) { m.add_box({{1, y, z}}, {1, 4.5, 1.4}, fire); };
    for (double turn = 0; turn < 360; turn += 6) { // the moon over a hill and the river
        cut(28 * cosine(turn), 102 + 10 * sine(turn));
        cut((turn - 180) / 5, 78 - std::abs(turn - 180) / 11);
        for (const double z : {24.0, 35.0, 46.0})
            cut((turn - 180) / 5, z + 2.4 * sine(1.5 * turn));
    }
    return m;
}

void add_coals(model &m, double height, int count)
{
    dice roll{22};
    m.add_box({{-8, 0, height / 2}}, {1, half_width + 8, height / 2 + 8}, fire, 1);
    for (int i = 0; i < count; ++i) {
        const vector3 at = {roll(-5, -2), roll(-half_width, half_width), roll(0, height)};
        const double slant = roll(-50, 50), size = roll(12, 24);
        const vector3 along = {0, size * cosine(slant), size * sine(slant) * 0.6};
        m.add_limb(at - along, at + along, 4, 3.4, bark, -1);
    }
}

model make_coals()
{
    model m;
    add_coals(m, 64, 22);
    return m;
}

model make_fire_basket()
{
    model m;
    add_coals(m, 64, 14);
    for (int i = -2; i <= 2; ++i)
        m.add_box({{4, i * 32.0, 32}}, {1, 4.5, 40}, iron, 1);
    for (const double z : {3.0, 60.0})
        m.add_box({{6, 0, z}}, {1, half_width + 8, 4.5}, iron, 2);
    return m;
}

// Pointed trunks side by side, with the sky between their tips.
void add_stakes(model &m, int count, material made_of, int brightness)
{
    dice roll{23};
    const double radius = half_width / count;
    m.add_box({{-radius, 0, 48}}, {1, half_width + 8, 54}, ink, 1);
    for (int i = 0; i < count; ++i) {
        const double y = -half_width + radius * (2 * i + 1), top = roll(104, 111);
        const int shade = brightness + static_cast<int>(roll(-1.9, 1.9));
        m.add_cone({0, y, -8}, {0, y, top}, radius, radius, made_of, shade);
        m.add_cone({0, y, top}, {0, y, top + 16}, radius, 0.6, wood, shade + 1);
        for (int knot = 0; knot < 5; ++knot) {
            const vector3 at = {radius * 0.85, y + roll(-0.4, 0.4) * radius, roll(4, 100)};
            m.add_egg({at}, {radius * 0.2, 1, roll(3, 9)}, made_of, shade - 3);
        }
    }
}

model make_stakes()
{
    model m;
    add_stakes(m, 10, bark, 1);
    for (const double z : {26.0, 84.0})
        m.add_cone({8, -half_width - 4, z}, {8, half_width + 4, z}, 3, 3, wood, -2);
    return m;
}

model make_gate_leaf()
{
    model m;
    add_stakes(m, 6, wood, -1);
    for (const double z : {20.0, 88.0}) {
        m.add_box({{12, 0, z}}, {1, half_width + 4, 4}, iron, 1);
        for (int i = -2; i <= 2; ++i)
            m.add_egg({{13, i * 24.0, z}}, {2, 3, 1.8}, steel);
    }
    m.add_cone({12, -58, 26}, {12, 58, 82}, 4.5, 4.5, hair, 3);
    return m;
}

struct surface_picture {
    const char *name;
    int16_t height; // a power of two, like the width
    model (*make)();
    bool can_glow = false;
};

constexpr surface_picture surface_pictures[number_of_textures_in_light] = {
    {"plaster wall", 64, make_plaster_wall},
    {"plaster wall with door", 64, make_plaster_wall_with_door},
    {"gable wall", 128, make_gable_wall},
    {"roof", 64, make_roof},
    {"stone wall", 128, make_stone_wall},
    {"planks", 64, make_planks},
    {"railing", 32, make_railing},
    {"carved stone", 128, make_carved_stone, true},
    {"fire basket", 64, make_fire_basket, true},
    {"coals", 64, make_coals, true},
    {"stakes", 128, make_stakes},
    {"gate leaf", 128, make_gate_leaf},
};

picture draw_surface(const surface_picture &shown, bool is_shaded, building_look look)
{
    const bool is_burnt = look == burnt_building;
    model flat = shown.make();
    if (is_burnt) {
        dice roll{13};
        for (solid &s : flat.solids)
            if (roll(0, 1) < 0.45)
                s.made_of = ink, s.brightness = 1;
    }
    for (solid &s : flat.solids)
        if (s.made_of != fire)
            s.brightness = static_cast<int8_t>(s.brightness - (is_shaded ? 3 : 0) - (is_burnt ? 3 : 0));
        else if (look == glowing_building)
            s.brightness = static_cast<int8_t>(3 - 3 * s.brightness);
        else
            s.made_of = ink, s.brightness = -3;
    const picture whole = draw_model(flat, camera(0, 0));
    return cut_picture(whole, whole.origin_x - texture_width / 2, whole.origin_y - shown.height, texture_width, shown.height);
}

// Shapes. Lengths are world units; the building's middle is at 0, the ground too.

constexpr double cell = 512;

struct building {
    geometry_data geometry;
    model_definition_data model;
    std::vector<building_look> looks = {whole_building, burnt_building};

    int16_t add_vertex(const vector3 &at, uint32_t flags = 0)
    {
        const auto round = [](double value) { return static_cast<int16_t>(std::floor(value + 0.5)); };
        const world_vector3d vertex = {round(at.x), round(at.y), round(at.z)};
        for (size_t i = 0; i < geometry.vertices.size(); ++i)
            if (const world_vector3d &v = geometry.vertices[i];
                v.i == vertex.i && v.j == vertex.j && v.k == vertex.k && model.vertex_flags[i] == flags)
                return static_cast<int16_t>(i);
        geometry.vertices.push_back(vertex);
        model.vertex_flags.push_back(flags);
        return static_cast<int16_t>(geometry.vertices.size() - 1);
    }

    int16_t add_material(int16_t shown)
    {
        for (size_t i = 0; i < geometry.materials.size(); ++i)
            if (geometry.materials[i].sequence == shown)
                return static_cast<int16_t>(i);
        geometry_material &added = geometry.materials.emplace_back();
        copy_text(added.name, surface_pictures[shown % number_of_textures_in_light].name);
        added.sequence = shown;
        return static_cast<int16_t>(geometry.materials.size() - 1);
    }

    struct corner {
        vector3 at;
        double u, v;
    };

    // The corners are clockwise as seen from outside.
    void add_triangle(int16_t material, const corner (&corners)[3], uint16_t flags)
    {
        geometry_surface surface = {};
        surface.flags = flags;
        surface.material = material;
        surface.drawn_after = NONE;
        const vector3 normal = normalize(cross(corners[2].at - corners[0].at, corners[1].at - corners[0].at)) * trig_one;
        surface.normal = {static_cast<int16_t>(normal.x), static_cast<int16_t>(normal.y), static_cast<int16_t>(normal.z)};
        for (int i = 0; i < 3; ++i) {
            const auto part = [](double value) { return static_cast<uint16_t>(std::clamp(value * 65536, 0.0, 65535.0)); };
            surface.corners[i] = {part(corners[i].v), part(corners[i].u), add_vertex(corners[i].at), 0};
        }
        const world_vector3d &first = geometry.vertices[static_cast<size_t>(surface.corners[0].vertex)];
        surface.plane_constant = -evaluate_plane(surface.normal, 0, first);
        geometry.surfaces.push_back(surface);
    }

    // A side with a picture on it. Its near edge is cut into columns, since the renderer stretches a
    // picture evenly over a triangle whatever its distance.
    struct side {
        vector3 bottom_left, bottom_right, top_right, top_left;
        double part_shown = 1; // of the picture's width
    };
    void add_side(int16_t shown, const side &s, int columns = 2, double top = 0, double bottom = 1, uint16_t flags = 0)
    {
        const int16_t material = add_material(shown);
        for (int i = 0; i < columns; ++i) {
            const double u0 = static_cast<double>(i) / columns, u1 = static_cast<double>(i + 1) / columns;
            const corner bl = {mix(s.bottom_left, s.bottom_right, u0), u0 * s.part_shown, bottom},
                         br = {mix(s.bottom_left, s.bottom_right, u1), u1 * s.part_shown, bottom};
            const corner tl = {mix(s.top_left, s.top_right, u0), u0 * s.part_shown, top},
                         tr = {mix(s.top_left, s.top_right, u1), u1 * s.part_shown, top};
            add_triangle(material, {bl, tl, tr}, flags);
            add_triangle(material, {bl, tr, br}, flags);
        }
    }

    // Planks to walk on, cut like the ground below: so each piece lies over its ground and behind who stands on it.
    void add_deck(double length, double width)
    {
        const int16_t material = add_material(planks);
        const int32_t columns = static_cast<int32_t>(length / cell), rows = static_cast<int32_t>(width / cell);
        for (int32_t y = -rows; y < rows; ++y)
            for (int32_t x = -columns; x < columns; ++x) {
                const auto at = [&](int32_t corner_x, int32_t corner_y) {
                    return corner{{corner_x * cell, corner_y * cell, 0},
                        (corner_x + columns) % 2 ? 0.5
                            : corner_x == x      ? 0.0
                                                 : 1.0,
                        0.5 - corner_y / (2.0 * rows)};
                };
                const corner a = at(x, y), b = at(x, y + 1), c = at(x + 1, y + 1), d = at(x + 1, y);
                if ((x ^ y) & 1) {
                    add_triangle(material, {a, b, d}, surface_is_not_solid);
                    add_triangle(material, {b, c, d}, surface_is_not_solid);
                } else {
                    add_triangle(material, {a, b, c}, surface_is_not_solid);
                    add_triangle(material, {a, c, d}, surface_is_not_solid);
                }
            }
    }

    // Four upright sides around the middle; the sun stands toward lower x and lower y.
    void add_walls(int16_t shown, double x, double y, double bottom, double top, double picture_top = 0, uint16_t flags = 0)
    {
        const vector3 corners[4] = {{-x, -y, 0}, {x, -y, 0}, {x, y, 0}, {-x, y, 0}};
        for (int i = 0; i < 4; ++i) {
            const vector3 &from = corners[i], &to = corners[(i + 1) % 4];
            const int16_t shade = i == 1 || i == 2 ? in_shade : 0;
            add_side(static_cast<int16_t>(shown + shade),
                {{from.x, from.y, bottom}, {to.x, to.y, bottom}, {to.x, to.y, top}, {from.x, from.y, top}}, 2, picture_top, 1,
                flags);
        }
    }

    // Four sides that lean, around a place of their own.
    void add_pillar(
        int16_t shown, const vector3 &foot, double height, double lower_half, double upper_half, double picture_top = 0)
    {
        constexpr vector3 corners[4] = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};
        const vector3 head = foot + vector3{0, 0, height};
        for (int i = 0; i < 4; ++i) {
            const vector3 &from = corners[i], &to = corners[(i + 1) % 4];
            add_side(static_cast<int16_t>(shown + (i == 1 || i == 2 ? in_shade : 0)),
                {foot + from * lower_half, foot + to * lower_half, head + to * upper_half, head + from * upper_half}, 2,
                picture_top);
        }
    }

    // Its edges are cut where those of the walls below are: else the ground shows through the seam.
    void add_top(int16_t shown, double x, double y, double z, uint16_t flags = 0)
    {
        for (const double middle : {-y / 2, y / 2})
            add_side(shown, {{-x, middle - y / 2, z}, {x, middle - y / 2, z}, {x, middle + y / 2, z}, {-x, middle + y / 2, z}},
                2, 0, 1, flags);
    }

    // Under a solid footprint no ground is drawn: the foundation reaches a little beyond. The ground in
    // front covers what is buried.
    void add_foundation(double x, double y)
    {
        constexpr double depth = 100, top = 24, overlap = 10;
        x += overlap;
        y += overlap;
        add_walls(stone_wall, x, y, -depth, top, 0.75, surface_is_pushed_back);
        add_top(stone_wall, x, y, top, surface_is_pushed_back);
    }

    // What is added from now on covers what is there.
    struct layer {
        size_t first_surface;
        int16_t list;
    };
    layer start_layer()
    {
        const auto list = static_cast<int16_t>(geometry.dependencies.size());
        for (size_t i = 0; i < geometry.surfaces.size(); ++i)
            geometry.dependencies.push_back(static_cast<uint16_t>(i));
        geometry.dependencies.push_back(end_of_surface_list);
        return {geometry.surfaces.size(), list};
    }
    void end_layer(const layer &upper)
    {
        for (size_t i = upper.first_surface; i < geometry.surfaces.size(); ++i)
            geometry.surfaces[i].drawn_after = upper.list;
    }

    void cover_cells(int32_t columns, int32_t rows, uint16_t flags)
    {
        for (int32_t y = -rows / 2; y < rows / 2; ++y)
            for (int32_t x = -columns / 2; x < columns / 2; ++x)
                model.cells.push_back({static_cast<int16_t>(x), static_cast<int16_t>(y), flags, 0});
    }
};

building make_house(int32_t columns)
{
    constexpr double eaves = 80, wall = 640, ridge = 1220, width = cell;
    const double length = columns * cell / 2, x = length - eaves, y = width - eaves;
    const double slope = (ridge - wall) / y, low = wall - slope * eaves + 20;
    building b;
    b.add_foundation(length, width);
    for (int32_t i = 0; i < columns / 2; ++i) { // the long sides, two cells each picture
        const double x0 = -x + 2 * x * i / (columns / 2), x1 = -x + 2 * x * (i + 1) / (columns / 2);
        b.add_side(i == 0 ? plaster_wall_with_door : plaster_wall, {{x0, -y, 0}, {x1, -y, 0}, {x1, -y, wall}, {x0, -y, wall}});
        b.add_side(plaster_wall + in_shade, {{x1, y, 0}, {x0, y, 0}, {x0, y, wall}, {x1, y, wall}});
    }
    for (const double end : {-1.0, 1.0}) {
        const int16_t shown = end < 0 ? gable_wall : gable_wall + in_shade;
        const vector3 left = {end * x, -end * y, 0}, right = {end * x, end * y, 0}, up = {0, 0, wall};
        b.add_side(shown, {left, right, right + up, left + up}, 2, 0.5);
        b.add_triangle(b.add_material(shown), {{left + up, 0, 0.5}, {{end * x, 0, ridge}, 0.5, 0}, {right + up, 1, 0.5}}, 0);
    }
    const building::layer above = b.start_layer();
    for (int32_t i = 0; i < columns / 2; ++i) {
        const double x0 = -length + 2 * length * i / (columns / 2), x1 = -length + 2 * length * (i + 1) / (columns / 2);
        b.add_side(roof, {{x0, -width, low}, {x1, -width, low}, {x1, 0, ridge + 20}, {x0, 0, ridge + 20}});
        b.add_side(roof + in_shade, {{x1, width, low}, {x0, width, low}, {x0, 0, ridge + 20}, {x1, 0, ridge + 20}});
    }
    b.end_layer(above);
    b.cover_cells(columns, 2, model_cell_is_solid);
    return b;
}

building make_tower()
{
    constexpr double half = 400, top = tower_height - 150, out = 470;
    building b;
    b.add_foundation(cell, cell);
    b.add_walls(stone_wall, half, half, 0, top / 2);
    b.add_walls(stone_wall, half, half, top / 2, top);
    const building::layer parapet = b.start_layer();
    b.add_walls(stone_wall, out, out, top, top + 150, 0.8);
    b.add_top(planks, out, out, top + 150);
    b.end_layer(parapet);

    const building::layer merlons = b.start_layer();
    constexpr double size = 95, z0 = top + 150, z1 = top + 320;
    for (int i = 0; i < 9; ++i) {
        if (i == 4)
            continue;
        const double x = (i % 3 - 1) * (out - size), y = (i / 3 - 1) * (out - size);
        const vector3 corners[4] = {
            {x - size, y - size, 0}, {x + size, y - size, 0}, {x + size, y + size, 0}, {x - size, y + size, 0}};
        for (int k = 0; k < 4; ++k) {
            const vector3 &from = corners[k], &to = corners[(k + 1) % 4];
            const int16_t shown = k == 1 || k == 2 ? stone_wall + in_shade : stone_wall;
            b.add_side(shown, {{from.x, from.y, z0}, {to.x, to.y, z0}, {to.x, to.y, z1}, {from.x, from.y, z1}}, 1, 0, 0.2);
        }
        b.add_side(stone_wall,
            {{x - size, y - size, z1}, {x + size, y - size, z1}, {x + size, y + size, z1}, {x - size, y + size, z1}}, 1, 0,
            0.2);
    }
    b.end_layer(merlons);
    b.cover_cells(2, 2, model_cell_is_solid);
    return b;
}

building make_bridge()
{
    constexpr int32_t columns = 6, rows = 2;
    constexpr double length = columns * cell / 2, width = rows * cell / 2, thickness = 110, rail = 200, sunk = 16;
    building b;
    for (const double side : {-1.0, 1.0})
        for (int32_t i = 0; i < columns / 2; ++i) {
            const double x0 = side * (length - 2 * cell * i), x1 = side * (length - 2 * cell * (i + 1)), y = side * width;
            b.add_side(side < 0 ? planks : planks + in_shade,
                {{x0, y, -thickness}, {x1, y, -thickness}, {x1, y, 0}, {x0, y, 0}}, 2, 0.7);
        }
    b.add_deck(length, width);
    for (const double side : {-1.0, 1.0})
        for (int32_t i = 0; i < columns / 2; ++i) {
            const double x0 = side * (length - 2 * cell * i), x1 = side * (length - 2 * cell * (i + 1)),
                         y = side * (width - 30);
            b.add_side(railing, {{x0, y, 0}, {x1, y, 0}, {x1, y, rail}, {x0, y, rail}}, 2, 0, 1,
                surface_has_two_sides | surface_is_not_solid);
        }
    for (int32_t y = -rows / 2; y <= rows / 2; ++y) // units walk on the ground just under the planks
        for (int32_t x = -columns / 2; x <= columns / 2; ++x)
            b.add_vertex({x * cell, y * cell, -sunk}, model_vertex_pulls_terrain);
    return b;
}

// A step on a foundation of 2 x 2 cells; the result is its height.
double add_plinth(building &b)
{
    constexpr double half = 360, height = 130;
    b.add_foundation(cell, cell);
    b.cover_cells(2, 2, model_cell_is_solid);
    const building::layer step = b.start_layer();
    b.add_walls(stone_wall, half, half, 24, height, 0.85);
    b.add_top(stone_wall, half, half, height);
    b.end_layer(step);
    return height;
}

building make_gate_post()
{
    constexpr double height = 1150;
    building b;
    b.looks = {whole_building, burnt_building, whole_building, whole_building, glowing_building};
    const double foot = add_plinth(b);
    const building::layer shaft = b.start_layer();
    b.add_pillar(carved_stone, {0, 0, foot}, height, 215, 160);
    b.add_pillar(stone_wall, {0, 0, foot + height}, 200, 160, 6, 0.8);
    b.end_layer(shaft);
    return b;
}

building make_beacon()
{
    constexpr double neck = 570;
    building b;
    b.looks = {whole_building, glowing_building};
    const double foot = add_plinth(b);
    const building::layer shaft = b.start_layer();
    b.add_pillar(stone_wall, {0, 0, foot}, neck - foot, 230, 160, 0.45);
    b.end_layer(shaft);
    const building::layer basket = b.start_layer();
    b.add_pillar(fire_basket, {0, 0, neck}, beacon_height - neck, 160, 270);
    b.add_top(coals, 270, 270, beacon_height);
    b.end_layer(basket);
    return b;
}

constexpr double buried = -24, stake_tops = 760, walk_height = 560; // of a stockade

// Two rows of stakes, and a walk between them. Whatever is built against its ends covers them.
void add_rampart(building &b, double x0, double x1, double top, double walk)
{
    constexpr double y = 330;
    const vector3 corners[4] = {{x0, -y, 0}, {x1, -y, 0}, {x1, y, 0}, {x0, y, 0}};
    b.add_side(planks, {{x0, -y, walk}, {x1, -y, walk}, {x1, y, walk}, {x0, y, walk}, (x1 - x0) / (2 * cell)});
    const double cut = (top - walk) / (top - buried); // the tips are seen from within too
    for (int i = 0; i < 4; ++i) {
        const bool is_end = i % 2;
        const auto shown = static_cast<int16_t>(stakes + (i == 1 || i == 2 ? in_shade : 0));
        const auto between = [from = corners[i], to = corners[(i + 1) % 4]](double low, double high) {
            return building::side{{from.x, from.y, low}, {to.x, to.y, low}, {to.x, to.y, high}, {from.x, from.y, high},
                std::floor(length(to - from) / (2 * cell) * 10 + 0.5) / 10};
        };
        b.add_side(shown, between(buried, walk), 2, cut, 1, is_end ? surface_is_pushed_back : 0);
        if (!is_end || top > stake_tops)
            b.add_side(shown, between(walk, top), 2, 0, cut, surface_has_two_sides);
    }
}

building make_stockade()
{
    building b;
    add_rampart(b, -cell, cell, stake_tops, walk_height);
    b.cover_cells(2, 2, model_cell_is_impassable);
    return b;
}

// An animation's models stand a quarter turn to the right of how they are made.
void turn_left(building &b)
{
    const auto turn = [](world_vector3d &v) { v = {static_cast<int16_t>(-v.j), v.i, v.k}; };
    std::ranges::for_each(b.geometry.vertices, turn);
    for (geometry_surface &surface : b.geometry.surfaces)
        turn(surface.normal);
    for (model_cell &it : b.model.cells)
        it = {static_cast<int16_t>(-1 - it.y), it.x, it.flags, 0};
}

building_tags encode(building made, tag geometry_tag, tag collection_reference_tag)
{
    for (const building_look look : made.looks)
        std::ranges::fill(made.model.permutations.emplace_back().material_views, static_cast<uint8_t>(look));
    geometry_definition geometry = {};
    geometry.collection_reference_tag = collection_reference_tag;
    model_definition definition = {};
    definition.geometry_tag = geometry_tag;
    return {encode_geometry(geometry, made.geometry), encode_model(definition, made.model)};
}

} // namespace

collection_contents make_building_collection()
{
    collection_contents contents = make_sprite_collection();
    for (int32_t i = 0; i < 2 * number_of_textures_in_light; ++i) {
        const surface_picture &shown = surface_pictures[i % number_of_textures_in_light];
        std::vector<int16_t> instances;
        for (const building_look look : {whole_building, burnt_building, glowing_building})
            instances.push_back(look == glowing_building && !shown.can_glow
                    ? instances[whole_building]
                    : add_texture(contents, shown.name, draw_surface(shown, i >= in_shade, look)));
        add_collection_sequence(contents, shown.name, make_sequence_header(number_of_building_looks, 1, 30, 1, 1), instances);
    }
    return contents;
}

building_tags make_building(building_kind kind, tag geometry_tag, tag collection_reference_tag)
{
    constexpr building (*makers[number_of_building_kinds])() = {[] { return make_house(2); }, [] { return make_house(4); },
        make_tower, make_bridge, make_gate_post, make_beacon, make_stockade};
    return encode(makers[kind](), geometry_tag, collection_reference_tag);
}

building_tags make_palisade(int16_t frame, tag geometry_tag, tag collection_reference_tag)
{
    constexpr double hinge = cell, hinge_y = -200, rise = 240;
    const bool is_open = frame == palisade_frames - 1;
    const double part = frame / (palisade_frames - 1.0), swung = 78 * part * part * (3 - 2 * part);
    building b;
    for (const double side : {-1.0, 1.0}) {
        add_rampart(b, std::min(side * hinge, side * 2 * cell), std::max(side * hinge, side * 2 * cell), stake_tops + rise,
            walk_height + rise);
        const vector3 post = {side * hinge, hinge_y, buried}, up = {0, 0, stake_tops - buried};
        const vector3 edge = post + vector3{-side * cosine(swung), sine(swung), 0} * hinge;
        b.add_side(gate_leaf, {post, edge, edge + up, post + up}, 2, 0, 1, surface_has_two_sides);
    }
    b.cover_cells(4, 2, model_cell_is_impassable);
    std::erase_if(b.model.cells, [=](const model_cell &it) { return is_open && (it.x == -1 || it.x == 0); });
    turn_left(b);
    return encode(std::move(b), geometry_tag, collection_reference_tag);
}

} // namespace starter_game
