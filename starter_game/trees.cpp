#include "starter_game/trees.h"

#include "starter_game/dice.h"
#include "starter_game/sprites.h"

#include <algorithm>

namespace starter_game {

using namespace vask;

namespace {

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
        const double angle = 360.0 * i / count + roll(-20, 20), start = height * roll(0.45, 0.8), reach = height * roll(0.18, 0.3);
        const vector3 end = {reach * cosine(angle), reach * sine(angle), start + height * roll(0.12, 0.25)};
        m.add_limb({0, 0, start}, end, 2.2, 0.9, made_of, brightness);
    }
}

void add_trunk(model &m, double height, double radius, material made_of, int brightness = 0)
{
    m.add_cone({0, 0, -1}, {0, 0, height * 0.2}, radius * 1.8, radius, made_of, brightness);
    m.add_limb({0, 0, height * 0.2}, {0.8, 0.5, height}, radius, radius * 0.45, made_of, brightness);
    for (int i = 0; i < 5; ++i) // roots
        m.add_limb({0, 0, 3}, {radius * 2.5 * cosine(i * 72 + 20), radius * 2.5 * sine(i * 72 + 20), -0.5}, radius * 0.6, radius * 0.3, made_of, brightness);
}

// A crown is lumps of leaves, each lump many small ones: lighter above and outside.
void add_leaves(model &m, dice &roll, const vector3 &center, double radius, int count, int brightness)
{
    m.add_ball(center, radius * 0.86, leaves, brightness - 4);
    for (int i = 0; i < count; ++i) {
        const vector3 out = get_direction(roll);
        const double size = roll(1.5, 2.7);
        const int shade = static_cast<int>(roll(-2.9, 1.9) + out.z * 1.6);
        const double distance = radius * roll(0.84, 1.02), yaw = roll(0, 180), pitch = roll(-50, 50);
        m.add_egg(placement{center + out * distance}.turned(yaw, pitch, 0), {size * 1.3, size * 0.8, size * 0.8}, leaves, brightness + shade);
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

model make_burnt_tree(double height, int branches)
{
    dice roll{11};
    model m;
    add_trunk(m, height, 4.2, ink, 1);
    add_branches(m, roll, height, branches, ink, 1);
    for (int i = 0; i < 9; ++i) {
        const double x = roll(-9, 9), y = roll(-9, 9), size = roll(1, 2.6), shade = roll(-1, 4);
        m.add_ball({x, y, 0}, size, ink, static_cast<int>(shade));
    }
    m.add_ball({4, 1, 9}, 1, fire, -4);
    m.add_ball({-3, -3, 20}, 0.9, fire, -5);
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
        m.add_box(placement{at + off * size}.turned(yaw, pitch, side), {size * roll(0.4, 0.7), size * roll(0.4, 0.7), size * roll(0.3, 0.6)}, stone, brightness);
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
    for (int i = 0; i < 26; ++i) {
        const vector3 root = {roll(-10, 10), roll(-10, 10), 0};
        const vector3 tip = root + vector3{roll(-4, 4), roll(-4, 4), roll(16, 30)};
        m.add_cone(root, tip, 1, 0.4, leaves, static_cast<int>(roll(-1, 3)));
        if (i % 4 == 0)
            m.add_limb(mix(root, tip, 0.85), tip, 1.3, 1.2, leather);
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
        const double x = roll(-spread, spread), y = roll(-spread, spread), yaw = roll(0, 180), pitch = roll(-9, 9), size = roll(5, 9), shade = roll(-2, 2);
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
        const double angle = roll(0, 360), z = roll(0, height * 0.95), out = z < height * 0.4 ? 16.6 : 17 * (height - z) / (height * 0.6) * 0.93 + 1.5;
        const vector3 top = {out * cosine(angle), out * sine(angle), z};
        m.add_cone(top, top + vector3{cosine(angle) * 1.2, sine(angle) * 1.2, -6}, 0.8, 0.5, straw, brightness + static_cast<int>(roll(-3, 3.9)));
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

struct subject {
    const char *name;
    int16_t frame_count, radius, height;
    model (*make)(int32_t frame);
};

constexpr int32_t falling_frames = 8;
double get_fall(int32_t frame) { return 90.0 * (frame + 1) * (frame + 1) / (falling_frames * falling_frames); }

const subject subjects[number_of_scenery_sequences] = {
    {"oak", 1, 6, 100, [](int32_t) { return make_oak(); }},
    {"oak falls", falling_frames, 6, 60, [](int32_t frame) { return make_fallen_tree(make_oak(), get_fall(frame)); }},
    {"fallen oak", 1, 20, 20, [](int32_t) { return make_fallen_tree(make_oak(), 90); }},
    {"burnt oak", 1, 6, 60, [](int32_t) { return make_burnt_tree(62, 7); }},
    {"pine", 1, 5, 118, [](int32_t) { return make_pine(); }},
    {"pine falls", falling_frames, 5, 60, [](int32_t frame) { return make_fallen_tree(make_pine(), get_fall(frame)); }},
    {"fallen pine", 1, 20, 20, [](int32_t) { return make_fallen_tree(make_pine(), 90); }},
    {"burnt pine", 1, 5, 84, [](int32_t) { return make_burnt_tree(86, 12); }},
    {"bush", 1, 14, 18, [](int32_t) { return make_bush(); }},
    {"rock", 1, 8, 9, [](int32_t) { return make_rock(); }},
    {"boulders", 1, 20, 22, [](int32_t) { return make_boulders(); }},
    {"reeds", 1, 10, 28, [](int32_t) { return make_reeds(); }},
    {"barrel", 1, 7, 18, [](int32_t) { return make_barrel(); }},
    {"broken barrel", 1, 7, 4, [](int32_t) { model m; add_planks(m, 9, 7, wood, 0); return m; }},
    {"haystack", 1, 17, 38, [](int32_t) { return make_haystack(wood, 38, 3); }},
    {"burnt haystack", 1, 17, 9, [](int32_t) { return make_haystack(ink, 9, 2); }},
    {"fence", 1, 26, 18, [](int32_t) { return make_fence(); }},
    {"broken fence", 1, 26, 12, [](int32_t) { return make_broken_fence(); }},
    {"grave", 1, 7, 18, [](int32_t) { return make_grave(); }},
    {"signpost", 1, 3, 34, [](int32_t) { return make_signpost(); }},
};

} // namespace

collection_contents make_scenery_collection()
{
    collection_contents contents = make_sprite_collection();
    const int16_t wide_shadow = add_soft_shadow(contents, 14, 110);
    for (const subject &shown : subjects) {
        std::vector<int16_t> instances;
        for (int32_t frame = 0; frame < shown.frame_count; ++frame) {
            const model thing = shown.make(frame);
            for (int32_t view = 0; view < scenery_views; ++view)
                instances.push_back(add_picture(contents, shown.name, draw_model(thing, camera(view * 360.0 / scenery_views))));
        }
        sequence_header header = make_sequence_header(scenery_views, shown.frame_count, 3, shown.radius, shown.height);
        header.loop_frame = static_cast<int16_t>(shown.frame_count - 1);
        add_collection_sequence(contents, shown.name, header, instances);
        for (sequence_frame &frame : contents.sequences.back().frames)
            frame.shadow_map = shown.height > 30 && shown.frame_count == 1 ? wide_shadow : int16_t{0};
    }
    return contents;
}

} // namespace starter_game
