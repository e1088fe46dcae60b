#include "starter_game/effects.h"

#include "starter_game/dice.h"
#include "starter_game/sprites.h"

#include <algorithm>

namespace starter_game {

using namespace vask;

namespace {

// Puffs fly apart, cool down and vanish one by one. Time runs from 0 to 1.

struct puff_style {
    uint32_t seed;
    int32_t count;
    double reach, rise, size; // how far they get, how high on top of it, their radius
    material hot, cold;
    double cooling; // when they turn
    int hot_shade, cold_shade;
};

model make_puffs(const puff_style &style, double time)
{
    dice roll{style.seed};
    model m;
    const double spread = 1 - (1 - time) * (1 - time);
    for (int32_t i = 0; i < style.count; ++i) {
        const double angle = roll(0, 360), out = style.reach * roll(0.15, 1) * spread;
        const double start = roll(0, style.size), up = start + style.rise * roll(0.3, 1) * spread;
        const double end = roll(0.55, 1.05), turn = style.cooling * roll(0.6, 1.4), size = style.size * roll(0.6, 1.2);
        if (time > end)
            continue;
        const double growth = std::min(1.0, 0.45 + time * 3) * std::min(1.0, (end - time) * 4 + 0.35);
        const bool is_hot = time < turn;
        const int shade = static_cast<int>(is_hot ? style.hot_shade - 7 * time / turn : style.cold_shade + roll(-2, 2));
        m.add_ball({out * cosine(angle), out * sine(angle), up}, size * growth, is_hot ? style.hot : style.cold, shade);
    }
    return m;
}

model make_explosion(double time)
{
    model m = make_puffs({41, 46, 34, 44, 10, fire, ink, 0.42, 9, 4}, time);
    if (time < 0.2)
        m.add_ball({0, 0, 12}, 20 - 40 * time, fire, 12);
    return m;
}

model make_smoke(double time) { return make_puffs({5, 14, 10, 34, 6.5, stone, stone, 0, 0, -1}, time); }
model make_grass_smoke(double time) // the game starts it high above the flames
{
    model m = make_puffs({61, 12, 7, 70, 6, stone, stone, 0, 0, -4}, time);
    m.place({{0, 0, -80}});
    return m;
}
model make_dust(double time) { return make_puffs({19, 14, 15, 9, 4.5, wood, wood, 0, 0, 1}, time); }
model make_blood(double time) { return make_puffs({23, 22, 12, 14, 1.6, fire, fire, 0, 0, -9}, time); }
model make_splash(double time) { return make_puffs({29, 30, 12, 26, 2, steel, steel, 0, 0, 4}, time); }

model make_spark(double time)
{
    model m;
    m.add_ball({}, 2.4 * (1 - time) + 0.6, fire, 10);
    return m;
}

// Rings that climb, with small stars around them.
model make_healing_light(double time)
{
    dice roll{3};
    model m;
    for (int ring = 0; ring < 3; ++ring) {
        const double height = 44 * time + 7 * ring, radius = 11 * (1 - time * 0.5);
        for (int i = 0; i < 14; ++i)
            if (roll(0, 1) > time * 0.8)
                m.add_ball({radius * cosine(i * 25.7 + time * 200), radius * sine(i * 25.7 + time * 200), height}, 1.5 - 0.3 * ring, fire, 9);
    }
    return m;
}

model make_flames(double time)
{
    dice roll{12};
    model m;
    for (int i = 0; i < 44; ++i) {
        const double x = roll(-9, 9), y = roll(-9, 9), own = time + roll(0, 1), part = own - std::floor(own);
        const double height = 30 * part * roll(0.6, 1.1), size = 3.6 * (1 - part) + 0.6;
        m.add_egg({{x * (1 - part * 0.7) + 1.5 * sine(360 * (part + time)), y * (1 - part * 0.7), height}}, {size * 0.8, size * 0.8, size * 1.8}, fire,
            static_cast<int>(5 - 8 * part));
    }
    return m;
}

// The tip points to the left, which is where the flight goes.
model make_arrow(double)
{
    model m;
    m.add_box({{0, 0, 0}}, {0.4, 15, 0.5}, wood, 3);
    m.add_box({{0.5, -14, 0}}, {0.4, 2, 1}, steel, 4);
    m.add_box({{0.5, 12, 0}}, {0.4, 3, 1.4}, linen, 4);
    return m;
}

model make_stuck_arrow(double)
{
    model m;
    const vector3 foot = {0, 0, -1}, end = {-9, 0, 17};
    m.add_cone(foot, end, 0.7, 0.7, wood, 2);
    for (const double side : {-1.0, 1.0})
        m.add_limb(mix(foot, end, 0.75) + vector3{0, side, 0}, end + vector3{0, side, 0}, 0.9, 0.9, linen, 2);
    return m;
}

model make_flying_bomb(double time)
{
    model m;
    m.add_ball({}, 3.4, iron);
    const vector3 up = {0, sine(360 * time), cosine(360 * time)};
    m.add_cone(up * 2.8, up * 4.4, 1.1, 1.1, leather);
    m.add_ball(up * 5.6, 1.7, fire, 3);
    m.add_ball(up * 7.2, 1, fire, 6);
    return m;
}

model make_flying_splinter(double time)
{
    model m;
    m.add_box(placement{}.turned(0, 360 * time, 180 * time), {5, 1.2, 0.8}, wood);
    return m;
}

model make_flying_stone(double time)
{
    model m;
    m.add_box(placement{}.turned(0, 360 * time, 30), {2.6, 2.2, 1.8}, stone);
    m.add_box(placement{}.turned(45, 360 * time, 60), {2.2, 2.4, 1.9}, stone);
    return m;
}

enum effect_look : uint8_t { plain_effect = 0, glowing_effect = 1, streak_effect = 2, lighting_effect = 4, looping_effect = 8, shimmering_effect = 16 };

struct effect {
    const char *name;
    int16_t view_count, frame_count, ticks_per_frame, radius;
    int look;
    model (*make)(double time);
};

constexpr effect effects[] = {
    {"arrow", 1, 1, 30, 2, streak_effect, make_arrow},
    {"stuck arrow", 8, 1, 30, 2, plain_effect, make_stuck_arrow},
    {"bomb", 1, 8, 2, 4, looping_effect, make_flying_bomb},
    {"explosion", 1, 12, 2, 30, lighting_effect, make_explosion},
    {"smoke", 1, 10, 4, 10, plain_effect, make_smoke},
    {"smoke of grass", 1, 12, 5, 10, plain_effect, make_grass_smoke},
    {"spark", 1, 4, 2, 2, glowing_effect, make_spark},
    {"blood", 1, 8, 2, 6, plain_effect, make_blood},
    {"dust", 1, 8, 3, 8, plain_effect, make_dust},
    {"healing light", 1, 12, 3, 10, glowing_effect | lighting_effect, make_healing_light},
    {"flames", 1, 10, 2, 10, glowing_effect | lighting_effect | looping_effect, make_flames},
    {"burning grass", 1, 10, 2, 10, shimmering_effect | looping_effect, make_flames},
    {"splinter", 1, 8, 2, 4, looping_effect, make_flying_splinter},
    {"stone", 1, 8, 2, 4, looping_effect, make_flying_stone},
    {"splash", 1, 8, 2, 8, plain_effect, make_splash},
};

void add_effect(collection_contents &contents, const effect &shown, int16_t light, int16_t shimmer)
{
    std::vector<int16_t> instances;
    for (int32_t frame = 0; frame < shown.frame_count; ++frame) {
        const model thing = shown.make(static_cast<double>(frame) / shown.frame_count);
        for (int32_t view = 0; view < shown.view_count; ++view) {
            if (shown.look & streak_effect) { // the renderer stretches it over a strip: its sides are powers of two
                const picture whole = draw_model(thing, camera(0, 0));
                instances.push_back(add_texture(contents, shown.name, cut_picture(whole, whole.origin_x - 16, whole.origin_y - 2, 32, 4)));
                contents.instances.back().flags = instance_is_streak;
            } else {
                instances.push_back(add_picture(contents, shown.name, draw_model(thing, camera(view * 360.0 / shown.view_count))));
                contents.instances.back().flags = shown.look & glowing_effect ? uint32_t{instance_glows} : 0u;
            }
        }
    }
    sequence_header header = make_sequence_header(shown.view_count, shown.frame_count, shown.ticks_per_frame, shown.radius, shown.radius);
    header.flags = shown.view_count == 1 ? uint32_t{sequence_has_no_rotation} : 0u;
    header.loop_frame = static_cast<int16_t>(shown.look & looping_effect ? 0 : shown.frame_count - 1);
    add_collection_sequence(contents, shown.name, header, instances);
    if (shown.look & (lighting_effect | shimmering_effect))
        for (sequence_frame &frame : contents.sequences.back().frames)
            frame.shadow_map = shown.look & lighting_effect ? light : shimmer;
}

// Strips: their sides are powers of two, and each pixel has a shade of one material, or none.

struct strip {
    const char *name;
    int32_t width, height;
    material made_of;
    int32_t (*get_shade)(int32_t x, int32_t y); // 0: transparent
};

int32_t shade_drop(int32_t x, int32_t y) { return y == 1 ? 8 + x / 4 : 0; }
int32_t shade_trunk(int32_t, int32_t y)
{
    constexpr int32_t shades[8] = {0, 11, 14, 15, 15, 14, 11, 0};
    return shades[y];
}
int32_t shade_fork(int32_t, int32_t y)
{
    constexpr int32_t shades[4] = {0, 15, 13, 0};
    return shades[y];
}
int32_t shade_ring(int32_t x, int32_t y)
{
    const int32_t grain = (x * 7 + y * 11 + x * y * 3) % 16;
    return grain < (y < 8 ? y : 16 - y) * 2 ? 9 + grain % 4 : 0;
}

constexpr strip strips[] = {
    {"raindrop", 16, 4, steel, shade_drop},
    {"lightning", 16, 8, linen, shade_trunk},
    {"lightning fork", 16, 4, linen, shade_fork},
    {"ground ring", 16, 16, wood, shade_ring},
};

void add_strip(collection_contents &contents, const strip &shown)
{
    picture drawn = {shown.width, shown.height, shown.width / 2, shown.height / 2, 0, 0, {}};
    for (int32_t y = 0; y < shown.height; ++y)
        for (int32_t x = 0; x < shown.width; ++x) {
            const int32_t shade = shown.get_shade(x, y);
            drawn.pixels.push_back(shade ? static_cast<uint8_t>(shown.made_of * shades_per_material + shade) : uint8_t{0});
        }
    const int16_t instance = add_texture(contents, shown.name, drawn);
    contents.instances.back().flags = instance_is_streak;
    sequence_header header = make_sequence_header(1, 1, 30, shown.width / 2, shown.height / 2);
    header.flags = sequence_has_no_rotation;
    add_collection_sequence(contents, shown.name, header, {&instance, 1});
}

// A stain is two pictures of the same size, in texels of the ground (8 to a cell): colours, and how
// much darker the ground gets.
constexpr int32_t no_color = -1;
void add_stains(collection_contents &contents, const char *name, int32_t size, material made_of, int32_t shade, int32_t darkness)
{
    constexpr int32_t count = 4;
    dice roll{static_cast<uint32_t>(size)};
    std::vector<int16_t> instances, shadows;
    for (int32_t n = 0; n < count; ++n) {
        picture colors = {size, size, size / 2, size / 2, size / 2, size / 2, std::vector<uint8_t>(static_cast<size_t>(size * size))};
        picture shadow = colors;
        for (int32_t blot = 0; blot < 9; ++blot) {
            const double radius = size * roll(0.08, blot ? 0.2 : 0.34), x = size * (blot ? roll(0.2, 0.8) : 0.5), y = size * (blot ? roll(0.2, 0.8) : 0.5);
            for (int32_t i = 0; i < size * size; ++i) {
                const double dx = i % size + 0.5 - x, dy = i / size + 0.5 - y, part = 1 - (dx * dx + dy * dy) / (radius * radius);
                if (part <= 0)
                    continue;
                const auto texel = static_cast<size_t>(i);
                shadow.pixels[texel] = static_cast<uint8_t>(std::min(darkness * 1.0, shadow.pixels[texel] + darkness * part));
                if (part > 0.25 && shade != no_color)
                    colors.pixels[texel] = static_cast<uint8_t>(made_of * shades_per_material + shade + i % 2);
            }
        }
        instances.push_back(add_texture(contents, name, colors));
        shadow_map &dark = contents.shadow_maps.emplace_back();
        add_texture(contents, name, shadow);
        dark.bitmap = static_cast<int16_t>(contents.bitmaps.size() - 1);
        shadows.push_back(static_cast<int16_t>(contents.shadow_maps.size() - 1));
    }
    add_collection_sequence(contents, name, make_sequence_header(1, count, 30, size, 0), instances);
    for (size_t n = 0; n < count; ++n)
        contents.sequences.back().frames[n].shadow_map = shadows[n];
}

} // namespace

collection_contents make_effect_collection()
{
    collection_contents contents = make_sprite_collection();
    const int16_t light = add_soft_shadow(contents, 24, 150);
    contents.shadow_maps.back().flags = shadow_map_is_light;
    const int16_t shimmer = add_soft_shadow(contents, 9, 70); // there are many of these
    contents.shadow_maps.back().flags = shadow_map_is_light;
    for (const effect &shown : effects)
        add_effect(contents, shown, light, shimmer);
    for (const strip &shown : strips)
        add_strip(contents, shown);
    add_stains(contents, "scorch mark", 14, ink, 2, 130);
    add_stains(contents, "burnt grass", 12, ink, no_color, 44);
    add_stains(contents, "singed line", 4, ink, no_color, 60);
    add_stains(contents, "blood stain", 7, fire, 0, 60);
    return contents;
}

} // namespace starter_game
