#include "starter_game/art/trees.h"

#include "starter_game/art/palettes.h"
#include "starter_game/art/sprites.h"
#include "starter_game/dice.h"

#include <algorithm>
#include <future>

namespace starter_game {

using namespace vask;

namespace {

// Nothing here wears cloth or has skin: those rows of the palette colour other plants.
constexpr material light_leaves = primary_cloth, needles = secondary_cloth, blossoms = skin;

void add_plant_colors(color_table &palette)
{
    const struct {
        material row;
        paint colors[4];
    } rows[] = {
        // at shades 0, 5, 10 and 15
        {light_leaves, {{44, 58, 22}, {92, 112, 40}, {146, 162, 64}, {212, 212, 116}}},
        {needles, {{14, 26, 26}, {30, 54, 46}, {56, 86, 66}, {112, 138, 100}}},
        {blossoms, {{66, 40, 66}, {124, 80, 120}, {176, 128, 166}, {228, 196, 216}}},
    };
    for (const auto &row : rows)
        for (int32_t shade = 0; shade < shades_per_material; ++shade) {
            const int32_t step = std::min(shade / 5, 2);
            const color_sample color = to_sample(mix(row.colors[step], row.colors[step + 1], (shade - step * 5) / 5.0));
            palette.colors[row.row * shades_per_material + shade] = get_rgb(color);
        }
}

// A point on a ball around the origin.
vector3 get_direction(dice &roll)
{
    for (;;) {
        const double x = roll(-1, 1), y = roll(-1, 1), z = roll(-1, 1);
        const vector3 v = {x, y, z};
        if (dot(v, v) > 0.05 && dot(v, v) <= 1)
            return normalize(v);
    }
}

void add_branches(model &m, dice &roll, double height, int count, material made_of, int brightness)
{
    for (int i = 0; i < count; ++i) {
        const double angle = 360.0 * i / count + roll(-20, 20), start = height * roll(0.45, 0.8),
                     reach = height * roll(0.18, 0.3);
        const vector3 end = {reach * cosine(angle), reach * sine(angle), start + height * roll(0.12, 0.25)};
        m.add_limb({0, 0, start}, end, 2.2, 0.9, made_of, brightness);
    }
}

void add_trunk(model &m, double height, double radius, material made_of, int brightness = 0)
{
    m.add_cone({0, 0, -1}, {0, 0, height * 0.2}, radius * 1.8, radius, made_of, brightness);
    m.add_limb({0, 0, height * 0.2}, {0.8, 0.5, height}, radius, radius * 0.45, made_of, brightness);
    for (int i = 0; i < 5; ++i) // roots
        m.add_limb({0, 0, 3}, {radius * 2.5 * cosine(i * 72 + 20), radius * 2.5 * sine(i * 72 + 20), -0.5}, radius * 0.6,
            radius * 0.3, made_of, brightness);
}

// A crown is lumps of leaves, each lump many small ones: lighter above and outside.
void add_leaves(
    model &m, dice &roll, const vector3 &center, double radius, int count, int brightness, material made_of = leaves)
{
    m.add_ball(center, radius * 0.86, made_of, brightness - 4);
    for (int i = 0; i < count; ++i) {
        const vector3 out = get_direction(roll);
        const double size = roll(1.5, 2.7);
        const int shade = static_cast<int>(roll(-2.9, 1.9) + out.z * 1.6);
        const double distance = radius * roll(0.84, 1.02), yaw = roll(0, 180), pitch = roll(-50, 50);
        m.add_egg(placement{center + out * distance}.turned(yaw, pitch, 0), {size * 1.3, size * 0.8, size * 0.8}, made_of,
            brightness + shade);
    }
}

model make_oak()
{
    dice roll{7};
    model m;
    add_trunk(m, 58, 5, bark);
    add_branches(m, roll, 70, 7, bark, -1);
    for (int i = 0; i < 7; ++i) {
        const double angle = i * 51.4 + roll(-12, 12), out = roll(15, 21), height = roll(54, 70), size = roll(14, 18);
        add_leaves(m, roll, {out * cosine(angle), out * sine(angle), height}, size, 190, -(i % 2));
    }
    add_leaves(m, roll, {2, -1, 82}, 19, 240, 0);
    return m;
}

model make_pine()
{
    dice roll{3};
    model m;
    add_trunk(m, 104, 3.6, bark, 1);
    for (int level = 0; level < 8; ++level) {
        const double height = 22 + level * 11, reach = 28 - level * 3.2;
        m.add_cone({0, 0, height + 1}, {0, 0, height + 15}, reach * 0.72, 1.5, leaves, -5);
        const int twigs = 17 - level;
        for (int i = 0; i < twigs; ++i) { // they hang from the trunk
            const double angle = 360.0 * i / twigs + level * 17 + roll(-6, 6), length = reach * roll(0.85, 1.1);
            const vector3 end = {length * cosine(angle), length * sine(angle), height - length * roll(0.1, 0.25)};
            m.add_limb({0, 0, height + 11}, end, 3, 1.7, leaves, static_cast<int>(roll(-4, -0.5)));
            m.add_ball(mix(end, {0, 0, height + 11}, 0.12), 2.3, leaves, static_cast<int>(roll(-2, 1)));
        }
    }
    m.add_cone({0, 0, 106}, {0, 0, 118}, 3.2, 0.5, leaves);
    return m;
}

// Broad and gnarled.
model make_old_oak()
{
    dice roll{57};
    model m;
    add_trunk(m, 46, 7.5, bark, -1);
    add_branches(m, roll, 66, 9, bark, -1);
    for (int i = 0; i < 9; ++i) {
        const double angle = i * 40 + roll(-14, 14), out = roll(24, 33), height = roll(44, 62), size = roll(13, 18);
        add_leaves(m, roll, {out * cosine(angle), out * sine(angle), height}, size, 150, -(i % 3));
    }
    for (int i = 0; i < 3; ++i) {
        const double x = roll(-12, 12), y = roll(-12, 12), height = roll(70, 78);
        add_leaves(m, roll, {x, y, height}, 18, 180, 0);
    }
    return m;
}

model make_birch()
{
    dice roll{33};
    model m;
    m.add_limb({0, 0, -1}, {2.5, 1, 44}, 2.9, 2.2, linen, -1);
    m.add_limb({2.5, 1, 44}, {1, 2, 84}, 2.2, 0.8, linen, -1);
    for (int i = 0; i < 11; ++i) { // its bark is torn
        const double height = roll(2, 44), angle = roll(0, 360);
        m.add_egg(placement{{2.5 * height / 44 + 1.7 * cosine(angle), height / 44 + 1.7 * sine(angle), height}},
            {1.6, 1.6, 0.7}, ink, 1);
    }
    for (int i = 0; i < 13; ++i) {
        const double part = i / 12.0, angle = i * 137.5, out = (4 + 9 * sine(180 * part)) * roll(0.8, 1.2),
                     size = 6.5 + 5 * sine(30 + 140 * part);
        add_leaves(m, roll, {1 + out * cosine(angle), 1 + out * sine(angle), 36 + 52 * part}, size, 62, -(i % 2), light_leaves);
    }
    return m;
}

// Dense down to the ground.
model make_spruce(double height, double reach, int levels)
{
    dice roll{9};
    model m;
    m.add_cone({0, 0, -1}, {0, 0, height * 0.9}, 2.6, 0.8, bark);
    for (int level = 0; level < levels; ++level) {
        const double part = static_cast<double>(level) / levels, z = 6 + (height - 12) * part,
                     own_reach = reach * (1 - part) + 2.5;
        m.add_cone({0, 0, z}, {0, 0, z + 15}, own_reach * 0.74, 1, needles, -5);
        const int twigs = 9 + static_cast<int>(own_reach * 0.55);
        for (int i = 0; i < twigs; ++i) {
            const double angle = 360.0 * i / twigs + level * 23 + roll(-7, 7), length = own_reach * roll(0.82, 1.12),
                         shade = roll(-3, 1.5);
            const vector3 end = {length * cosine(angle), length * sine(angle), z - length * 0.16}, start = {0, 0, z + 8};
            m.add_limb(start, end, 2.4, 1.1, needles, static_cast<int>(shade) - 1);
            m.add_ball(end, 1.6, needles, static_cast<int>(shade) + 2);
        }
    }
    m.add_cone({0, 0, height - 10}, {0, 0, height}, 2.4, 0.3, needles, 1);
    return m;
}

model make_young_tree()
{
    dice roll{81};
    model m;
    m.add_limb({0, 0, -1}, {1, 0, 26}, 1.5, 0.9, bark);
    for (int i = 0; i < 6; ++i) {
        const double angle = i * 137.5, out = roll(2, 6), height = 20 + i * 4.4, size = roll(5, 7.5);
        add_leaves(m, roll, {out * cosine(angle), out * sine(angle), height}, size, 48, 1, light_leaves);
    }
    return m;
}

// Tipped over to the front, and what is left in the ground.
model make_fallen_tree(const model &standing, double fall)
{
    model m = standing;
    const double settled = fall / 90;
    m.place(placement{{-30 * settled * settled, 0, 5 * settled}}.turned(0, fall, 0));
    if (fall > 0) {
        m.add_cone({0, 0, -1}, {0, 0, 7}, 8, 4.6, bark);
        m.add_cone({0, 0, 6.6}, {1, 0, 7.6}, 4.4, 4, wood, 2);
    }
    return m;
}

model make_low_bush()
{
    dice roll{27};
    model m;
    for (int i = 0; i < 4; ++i) {
        const double height = roll(3, 6), size = roll(5, 7), x = roll(-9, 9), y = roll(-9, 9);
        add_leaves(m, roll, {x, y, height}, size, 44, 1, i % 2 ? leaves : light_leaves);
    }
    return m;
}

model make_bush()
{
    dice roll{21};
    model m;
    for (int i = 0; i < 5; ++i) {
        const double height = roll(6, 9), size = roll(7, 9);
        add_leaves(m, roll, {7 * cosine(i * 72), 7 * sine(i * 72), height}, size, 60, -(i % 2));
    }
    for (int i = 0; i < 14; ++i)
        m.add_ball({roll(-13, 13), roll(-13, 13), roll(10, 17)}, 1.1, tiles, 3);
    return m;
}

void add_rock(model &m, dice &roll, const vector3 &at, double size, int brightness)
{
    for (int i = 0; i < 5; ++i) {
        const vector3 off = {roll(-0.4, 0.4), roll(-0.4, 0.4), 0.1 * i};
        const double yaw = roll(0, 90), pitch = roll(-25, 25), side = roll(-25, 25);
        m.add_box(placement{at + off * size}.turned(yaw, pitch, side),
            {size * roll(0.4, 0.7), size * roll(0.4, 0.7), size * roll(0.3, 0.6)}, stone, brightness);
    }
}

model make_rock()
{
    dice roll{5};
    model m;
    add_rock(m, roll, {0, 0, 3}, 10, 0);
    return m;
}

model make_boulders()
{
    dice roll{8};
    model m;
    add_rock(m, roll, {-4, -6, 8}, 20, 0);
    add_rock(m, roll, {10, 12, 4}, 12, -1);
    add_rock(m, roll, {14, -12, 2}, 7, 1);
    m.add_egg({{-4, -6, 17}}, {9, 8, 2.4}, leaves, -2); // moss
    return m;
}

model make_reeds()
{
    dice roll{14};
    model m;
    for (int i = 0; i < 40; ++i) {
        const double angle = roll(0, 360), out = roll(0, 15), height = roll(18, 40), lean = roll(0.05, 0.3),
                     shade = roll(-3, 2);
        const vector3 root = {out * cosine(angle), out * sine(angle), -1},
                      aside = {cosine(angle) * lean * height, sine(angle) * lean * height, 0};
        const vector3 middle = root + aside * 0.3 + vector3{0, 0, height * 0.6}, tip = root + aside + vector3{0, 0, height};
        m.add_cone(root, middle, 1, 0.8, i % 3 ? leaves : light_leaves, static_cast<int>(shade));
        m.add_cone(middle, tip, 0.8, 0.3, i % 3 ? leaves : light_leaves, static_cast<int>(shade) + 2);
        if (i % 6 == 0)
            m.add_limb(mix(middle, tip, 0.5), mix(middle, tip, 0.95), 1.4, 1.3, leather);
    }
    return m;
}

model make_barrel()
{
    model m;
    m.add_cone({0, 0, 0}, {0, 0, 9}, 6, 7, wood);
    m.add_cone({0, 0, 9}, {0, 0, 18}, 7, 6, wood);
    m.add_cone({0, 0, 17.8}, {0, 0, 18.3}, 5.2, 5.2, hair, 3);
    for (const double z : {3.0, 14.0})
        m.add_cone({0, 0, z}, {0, 0, z + 1.6}, 7, 7, iron, 2);
    return m;
}

void add_planks(model &m, int count, double spread, material made_of, int brightness)
{
    dice roll{31};
    for (int i = 0; i < count; ++i) {
        const double x = roll(-spread, spread), y = roll(-spread, spread), yaw = roll(0, 180), pitch = roll(-9, 9),
                     size = roll(5, 9), shade = roll(-2, 2);
        m.add_box(placement{{x, y, 1}}.turned(yaw, pitch, 0), {size, 1.4, 0.6}, made_of, brightness + static_cast<int>(shade));
    }
}

model make_haystack(material straw, double height, int brightness)
{
    dice roll{17};
    model m;
    m.add_cone({0, 0, 0}, {0, 0, height * 0.4}, 17, 16, straw, brightness);
    m.add_cone({0, 0, height * 0.4}, {0, 0, height}, 16, 3, straw, brightness);
    for (int i = 0; i < 130; ++i) {
        const double angle = roll(0, 360), z = roll(0, height * 0.95),
                     out = z < height * 0.4 ? 16.6 : 17 * (height - z) / (height * 0.6) * 0.93 + 1.5;
        const vector3 top = {out * cosine(angle), out * sine(angle), z};
        m.add_cone(top, top + vector3{cosine(angle) * 1.2, sine(angle) * 1.2, -6}, 0.8, 0.5, straw,
            brightness + static_cast<int>(roll(-3, 3.9)));
    }
    return m;
}

model make_fence()
{
    model m;
    for (const double y : {-24.0, 0.0, 24.0}) {
        m.add_cone({0, y, -1}, {0, y, 17}, 1.9, 1.7, wood, -1);
        m.add_cone({0, y, 17}, {0, y, 19}, 1.7, 0.4, wood);
    }
    m.add_limb({1.4, -27, 7}, {1.4, 27, 6}, 1.3, 1.3, wood);
    m.add_limb({1.4, -27, 13}, {1.4, 27, 14}, 1.3, 1.3, wood, 1);
    return m;
}

model make_broken_fence()
{
    model m;
    m.add_cone({0, -24, -1}, {2, -24, 15}, 1.9, 1.6, wood, -1);
    m.add_cone({0, 0, -1}, {0, 0, 6}, 1.9, 1.2, wood, -1);
    m.add_limb({1.4, -27, 8}, {4, -5, 1}, 1.3, 1.2, wood);
    m.add_limb({3, 4, 1}, {9, 25, 1}, 1.3, 1.3, wood, 1);
    return m;
}

model make_grave()
{
    model m;
    m.add_egg({{8, 0, 0}}, {13, 6.5, 2.6}, bark);
    const placement slab = placement{{-6, 0, 8}}.turned(0, -6, 3);
    m.add_box(slab, {1.7, 5.4, 8}, stone);
    m.add_egg(slab.moved({0, 0, 8}), {1.7, 5.4, 4}, stone);
    m.add_box(slab.moved({1.5, 0, 5}), {0.6, 0.8, 3.6}, stone, -5);
    m.add_box(slab.moved({1.5, 0, 6}), {0.6, 2.4, 0.8}, stone, -5);
    return m;
}

model make_signpost()
{
    model m;
    m.add_cone({0, 0, -1}, {0, 0, 34}, 1.7, 1.5, wood, -1);
    m.add_box(placement{{1.5, 3, 28}}.turned(8, 0, 2), {0.8, 9, 2.6}, wood, 1);
    m.add_box(placement{{-1.5, -2, 22}}.turned(-70, 0, -3), {0.8, 8, 2.4}, wood);
    return m;
}

// Small plants are drawn larger than they are, and shown smaller: finer than the ground around them.

model make_grass(uint32_t seed, int count, double height, double spread, material made_of, int brightness)
{
    dice roll{seed};
    model m;
    for (int i = 0; i < count; ++i) {
        const double angle = roll(0, 360), out = spread * roll(0, 1), lean = roll(0.15, 0.6),
                     own_height = height * roll(0.5, 1), shade = roll(-2, 3);
        const vector3 foot = {out * cosine(angle), out * sine(angle), -0.5},
                      aside = {cosine(angle) * lean * own_height, sine(angle) * lean * own_height, 0};
        const vector3 middle = foot + aside * 0.35 + vector3{0, 0, own_height * 0.62},
                      tip = foot + aside + vector3{0, 0, own_height};
        m.add_cone(foot, middle, 0.9, 0.75, made_of, brightness + static_cast<int>(shade) - 2);
        m.add_cone(middle, tip, 0.75, 0.3, made_of, brightness + static_cast<int>(shade));
    }
    return m;
}

model make_fern()
{
    model m;
    for (int i = 0; i < 9; ++i) {
        const double angle = i * 40 + 9 * (i % 3), length = 13 + 2 * (i % 4);
        const auto get_point = [=](double part) {
            return vector3{length * part * cosine(angle), length * part * sine(angle), 13 * sine(150 * part)};
        };
        const vector3 aside = {-sine(angle), cosine(angle), -0.25};
        for (int leaf = 2; leaf < 12; ++leaf)
            for (const double side : {-1.0, 1.0}) {
                const double part = leaf / 12.0;
                m.add_cone(get_point(part), get_point(part + 0.06) + aside * (side * 4.4 * (1.1 - part)), 0.9, 0.3, leaves,
                    1 + leaf % 2 + i % 2);
            }
    }
    return m;
}

model make_flowers(uint32_t seed, material petals, int brightness, int count)
{
    dice roll{seed};
    model m = make_grass(seed, 18, 8, 10, leaves, 3);
    for (int i = 0; i < count; ++i) {
        const double x = roll(-11, 11), y = roll(-11, 11), z = roll(6, 11);
        m.add_cone({x * 0.9, y * 0.9, 0}, {x, y, z}, 0.5, 0.5, leaves, 1);
        m.add_egg({{x, y, z}}, {1.7, 1.7, 0.8}, petals, brightness);
        m.add_ball({x, y, z + 0.7}, 0.7, gold, 1);
    }
    return m;
}

model make_heather()
{
    dice roll{71};
    model m;
    for (int i = 0; i < 60; ++i) {
        const double angle = roll(0, 360), out = roll(0, 12), height = roll(7, 13) * (1 - out / 22), shade = roll(-3, 3);
        const vector3 foot = {out * 0.7 * cosine(angle), out * 0.7 * sine(angle), 0},
                      tip = {out * cosine(angle), out * sine(angle), height};
        m.add_cone(foot, mix(foot, tip, 0.6), 0.9, 0.8, leaves, -2);
        m.add_cone(mix(foot, tip, 0.5), tip, 1.2, 0.6, blossoms, static_cast<int>(shade));
    }
    return m;
}

model make_pebbles()
{
    dice roll{37};
    model m;
    for (int i = 0; i < 9; ++i) {
        const double x = roll(-13, 13), y = roll(-13, 13), size = roll(1, 3.4), yaw = roll(0, 180), shade = roll(-2, 2);
        m.add_egg(
            placement{{x, y, size * 0.3}}.turned(yaw, 0, 0), {size * 1.3, size, size * 0.8}, stone, static_cast<int>(shade));
    }
    return m;
}

model make_log()
{
    dice roll{39};
    model m;
    m.add_cone({-1, -26, 4.5}, {2, 25, 4}, 4.8, 4, bark);
    m.add_cone({2, 24.8, 4}, {2.1, 26, 4}, 3.7, 3.6, wood, 1);
    m.add_limb({0, -4, 6}, {9, 1, 12}, 1.6, 1, bark, 1);
    for (int i = 0; i < 12; ++i) { // moss
        const double y = roll(-22, 20), x = roll(-2, 2.5), size = roll(1.2, 2.6);
        m.add_egg({{x, y, 8.3}}, {size, size * 1.7, 0.9}, leaves, 1);
    }
    return m;
}

model make_stump()
{
    model m;
    m.add_cone({0, 0, -1}, {0, 0, 4}, 9, 6.4, bark);
    m.add_cone({0, 0, 4}, {0.4, 0, 9}, 6.4, 6, bark);
    m.add_cone({0.4, 0, 8.8}, {0.4, 0, 9.5}, 5.2, 5.1, wood, 1);
    m.add_cone({0.4, 0, 9.4}, {0.4, 0, 9.7}, 2.4, 2.3, wood, -1);
    for (int i = 0; i < 5; ++i)
        m.add_limb({0, 0, 3}, {12 * cosine(i * 72 + 10), 12 * sine(i * 72 + 10), -0.5}, 2.8, 1, bark);
    m.add_egg({{4, 3, 6}}, {3, 3, 2}, leaves, 0);
    return m;
}

struct subject {
    const char *name;
    int16_t frame_count, radius, height;
    model (*make)(int32_t frame);
    double fineness = 1; // how much smaller it is than it is drawn
};

constexpr int32_t falling_frames = 5;
double get_fall(int32_t frame) { return 90.0 * (frame + 1) * (frame + 1) / (falling_frames * falling_frames); }

const subject subjects[number_of_scenery_sequences] = {
    {"oak", 1, 6, 100, [](int32_t) { return make_oak(); }},
    {"oak falls", falling_frames, 6, 60, [](int32_t frame) { return make_fallen_tree(make_oak(), get_fall(frame)); }},
    {"old oak", 1, 8, 94, [](int32_t) { return make_old_oak(); }},
    {"old oak falls", falling_frames, 8, 60, [](int32_t frame) { return make_fallen_tree(make_old_oak(), get_fall(frame)); }},
    {"birch", 1, 5, 98, [](int32_t) { return make_birch(); }},
    {"birch falls", falling_frames, 5, 60, [](int32_t frame) { return make_fallen_tree(make_birch(), get_fall(frame)); }},
    {"pine", 1, 5, 118, [](int32_t) { return make_pine(); }},
    {"pine falls", falling_frames, 5, 60, [](int32_t frame) { return make_fallen_tree(make_pine(), get_fall(frame)); }},
    {"spruce", 1, 5, 112, [](int32_t) { return make_spruce(114, 25, 13); }},
    {"spruce falls", falling_frames, 5, 60,
        [](int32_t frame) { return make_fallen_tree(make_spruce(114, 25, 13), get_fall(frame)); }},
    {"young tree", 1, 4, 46, [](int32_t) { return make_young_tree(); }},
    {"young spruce", 1, 4, 46, [](int32_t) { return make_spruce(48, 14, 6); }},
    {"bush", 1, 14, 18, [](int32_t) { return make_bush(); }},
    {"low bush", 1, 12, 12, [](int32_t) { return make_low_bush(); }},
    {"rock", 1, 8, 9, [](int32_t) { return make_rock(); }},
    {"boulders", 1, 20, 22, [](int32_t) { return make_boulders(); }},
    {"reeds", 1, 10, 28, [](int32_t) { return make_reeds(); }, 1.35},
    {"barrel", 1, 7, 18, [](int32_t) { return make_barrel(); }},
    {"broken barrel", 1, 7, 4,
        [](int32_t) {
            model m;
            add_planks(m, 9, 7, wood, 0);
            return m;
        }},
    {"haystack", 1, 17, 38, [](int32_t) { return make_haystack(wood, 38, 3); }},
    {"burnt haystack", 1, 17, 9, [](int32_t) { return make_haystack(ink, 9, 2); }},
    {"fence", 1, 26, 18, [](int32_t) { return make_fence(); }},
    {"broken fence", 1, 26, 12, [](int32_t) { return make_broken_fence(); }},
    {"grave", 1, 7, 18, [](int32_t) { return make_grave(); }},
    {"signpost", 1, 3, 34, [](int32_t) { return make_signpost(); }},
    {"grass", 1, 4, 6, [](int32_t) { return make_grass(11, 30, 12, 9, leaves, 4); }, 1.6},
    {"tall grass", 1, 5, 10, [](int32_t) { return make_grass(15, 40, 19, 10, light_leaves, -1); }, 1.6},
    {"fern", 1, 6, 8, [](int32_t) { return make_fern(); }, 1.4},
    {"daisies", 1, 5, 6, [](int32_t) { return make_flowers(51, linen, 3, 13); }, 1.6},
    {"buttercups", 1, 5, 6, [](int32_t) { return make_flowers(55, gold, 2, 15); }, 1.6},
    {"heather", 1, 6, 8, [](int32_t) { return make_heather(); }, 1.3},
    {"pebbles", 1, 6, 2, [](int32_t) { return make_pebbles(); }, 1.6},
    {"log", 1, 12, 8, [](int32_t) { return make_log(); }},
    {"stump", 1, 8, 8, [](int32_t) { return make_stump(); }},
};

std::vector<picture> draw_subject(const subject &shown) // frame 0's views, then frame 1's...
{
    std::vector<picture> pictures;
    for (int32_t frame = 0; frame < shown.frame_count; ++frame) {
        const model thing = shown.make(frame);
        for (int32_t view = 0; view < scenery_views; ++view)
            pictures.push_back(draw_model(thing, camera(view * 360.0 / scenery_views)));
    }
    return pictures;
}

} // namespace

int32_t get_scenery_radius(scenery_sequence sequence)
{
    return static_cast<int32_t>(subjects[sequence].radius * world_units_per_pixel / subjects[sequence].fineness);
}

picture draw_scenery(scenery_sequence sequence, int32_t view)
{
    return draw_model(subjects[sequence].make(0), camera(view * 360.0 / scenery_views));
}

collection_contents make_scenery_collection()
{
    std::vector<std::future<std::vector<picture>>> drawn; // leaf by leaf, which takes its time
    for (const subject &shown : subjects)
        drawn.push_back(std::async(std::launch::async, draw_subject, std::cref(shown)));

    collection_contents contents = make_sprite_collection();
    add_plant_colors(contents.color_tables[0]);
    const int16_t wide_shadow = add_soft_shadow(contents, 14, 110), faint_shadow = add_soft_shadow(contents, 3, 60);
    for (size_t i = 0; i < drawn.size(); ++i) {
        const subject &shown = subjects[i];
        std::vector<int16_t> instances;
        for (const picture &view : drawn[i].get())
            instances.push_back(add_picture(contents, shown.name, view));
        sequence_header header = make_sequence_header(scenery_views, shown.frame_count, 3, shown.radius, shown.height);
        header.scale = static_cast<uint32_t>(header.scale / shown.fineness);
        header.loop_frame = static_cast<int16_t>(shown.frame_count - 1);
        add_collection_sequence(contents, shown.name, header, instances);
        for (sequence_frame &frame : contents.sequences.back().frames)
            frame.shadow_map = shown.fineness > 1 && shown.height < 20 ? faint_shadow
                : shown.height > 30 && shown.frame_count == 1          ? wide_shadow
                                                                       : int16_t{0};
    }
    return contents;
}

} // namespace starter_game
