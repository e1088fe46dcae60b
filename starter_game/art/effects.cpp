#include "starter_game/art/effects.h"

#include "starter_game/art/mist.h"
#include "starter_game/art/sprites.h"
#include "starter_game/dice.h"
#include "starter_game/maps/land.h"

#include <algorithm>

namespace starter_game {

using namespace vask;

namespace {

// Smoke, dust and fire are soft blots that drift apart while they thin out. Time runs from 0 to 1.

constexpr paint flame_core = {255, 240, 170}, flame_body = {255, 156, 34}, flame_edge = {206, 58, 10}, ember = {96, 20, 8};
constexpr paint pale_smoke = {204, 202, 184}, grass_smoke = {212, 210, 190}, young_smoke = {112, 108, 80}, soot = {50, 48, 40},
                raised_dust = {138, 116, 86};
constexpr paint fresh_blood = {128, 10, 8}, dark_blood = {78, 4, 6}, spray = {206, 220, 226};

paint get_heat_color(double heat) // 1 is the hottest
{
    return heat > 0.7 ? mix(flame_body, flame_core, std::min(1.0, (heat - 0.7) / 0.3))
        : heat > 0.35 ? mix(flame_edge, flame_body, (heat - 0.35) / 0.35)
                      : mix(ember, flame_edge, std::max(0.0, heat / 0.35));
}

// Air tears holes into it, which travel up with it.
void tear(mist &m, double grain, double climb, uint32_t seed, double softness)
{
    m.thin([=](double x, double y) {
        return smooth_step(0.46 - softness, 0.46 + softness, rough_noise(100 + x / grain, 100 + (y - climb) / grain, seed, 3));
    });
}

struct smoke_style {
    uint32_t seed;
    int32_t count;
    double reach, rise, size; // how far the blots get, how high, their radius in the end
    double opacity;
    paint young, old;
};

void add_smoke(mist &m, const smoke_style &style, double time)
{
    dice roll{style.seed};
    const double way = 1 - (1 - time) * (1 - time), thickness = style.opacity * std::min(1.0, 0.4 + time * 5) * (1 - time);
    for (int32_t i = 0; i < style.count; ++i) {
        const double aside = roll(-1, 1), up = roll(0.15, 1), size = style.size * roll(0.65, 1.25), shade = roll(-14, 14);
        const paint color = mix(style.young, style.old, time) + paint{shade, shade, shade};
        m.add_blot(style.reach * aside * (0.35 + 0.65 * way), size * 0.4 + style.rise * up * way, size * (0.4 + 0.6 * way),
            color, thickness);
    }
}

mist make_smoke(double time)
{
    mist m(72, 80, 36, 70);
    add_smoke(m, {5, 14, 15, 40, 18, 0.8, young_smoke, pale_smoke}, time);
    tear(m, 9, 14 * time, 91, 0.34);
    return m;
}

mist make_grass_smoke(double time)
{
    mist m(80, 120, 40, 106);
    add_smoke(m, {61, 16, 14, 70, 20, 0.62, young_smoke, grass_smoke}, time);
    tear(m, 10, 26 * time, 92, 0.34);
    m.origin_y -= 80; // the game starts it high above the flames
    return m;
}

mist make_dust(double time)
{
    mist m(72, 44, 36, 36);
    add_smoke(m, {19, 14, 20, 12, 12, 0.7, raised_dust, raised_dust * 1.2}, time);
    tear(m, 8, 4 * time, 93, 0.36);
    return m;
}

mist make_explosion(double time)
{
    mist m(144, 120, 72, 96);
    add_smoke(m, {43, 26, 44, 60, 27, 0.5 * smooth_step(0.08, 0.4, time), soot, pale_smoke * 0.6}, time);
    dice roll{41};
    const double way = 1 - (1 - time) * (1 - time) * (1 - time);
    for (int32_t i = 0; i < 44; ++i) {
        const double aside = roll(-1, 1), up = roll(0, 1), size = roll(9, 18), end = roll(0.35, 0.75);
        if (time < end)
            m.add_blot(42 * aside * (1.1 - up * 0.6) * way, 6 + 58 * up * way, size * (0.6 + way * 0.6),
                get_heat_color(1.2 - 1.1 * time / end - 0.25 * up), 1 - smooth_step(0.6, 1, time / end));
    }
    tear(m, 8, 12 * time, 94, 0.62 - 0.25 * time);
    if (time < 0.15)
        for (int32_t i = 0; i < 9; ++i) { // the flash throws spikes
            const double angle = 10 + i * 20, reach = roll(14, 30);
            for (double part = 0; part < 1; part += 0.12)
                m.add_blot(reach * part * cosine(angle), 10 + reach * part * sine(angle), 14 * (1 - part) + 2,
                    mix(flame_core, flame_body, part), 0.7 - 4 * time);
        }
    for (int32_t i = 0; i < 22; ++i) { // burning earth
        const double angle = roll(10, 170), speed = roll(40, 78), size = roll(0.4, 1.1);
        m.add_drop(speed * cosine(angle) * time * 1.1, 6 + speed * sine(angle) * time * 1.9 - 90 * time * time, size,
            get_heat_color(1 - time), 1 - time * time);
    }
    return m;
}

// Drops fly in arcs; the faster ones are drawn out.
void add_drops(mist &m, uint32_t seed, int32_t count, double speed, double fall, double size, const paint &color, double time)
{
    dice roll{seed};
    for (int32_t i = 0; i < count; ++i) {
        const double angle = roll(25, 155), own_speed = speed * roll(0.35, 1), own_size = size * roll(0.5, 1.15),
                     end = roll(0.6, 1.1), shade = roll(0.75, 1.2);
        for (const double earlier : {0.05, 0.025, 0.0}) {
            const double t = time - earlier;
            if (t >= 0 && t < end)
                m.add_drop(own_speed * cosine(angle) * t, own_speed * sine(angle) * t - fall * t * t,
                    own_size * (1 - 8 * earlier), color * shade, 0.95 - 8 * earlier);
        }
    }
}

mist make_blood(double time)
{
    mist m(56, 48, 28, 32);
    if (time < 0.45)
        m.add_blot(0, 2, 5 + 14 * time, fresh_blood, 0.55 - 1.2 * time);
    add_drops(m, 23, 18, 34, 30, 1.1, fresh_blood, time + 0.04);
    return m;
}

mist make_blood_drops(double time)
{
    mist m(20, 20, 10, 10);
    add_drops(m, 26, 3, 9, 9, 1.2, dark_blood, 0.1 + 0.5 * time);
    return m;
}

// A ring on the water or the ground, seen from the side.
void add_ring(mist &m, double radius, double width, const paint &color, double opacity)
{
    m.cover([=](double x, double y) {
        const double distance = std::sqrt(x * x + y * y * 5);
        return mist::layer{color, opacity * std::clamp(1 - std::abs(distance - radius) / width, 0.0, 1.0) * (y < 0 ? 1 : 0.7)};
    });
}

mist make_splash(double time)
{
    mist m(64, 56, 32, 42);
    add_ring(m, 4 + 22 * time, 3, spray, 0.6 * (1 - time));
    if (time < 0.6)
        m.add_blot(0, 4 + 8 * time, 9 + 8 * time, spray, 0.55 - 0.9 * time);
    add_drops(m, 29, 22, 58, 62, 1.2, spray, time);
    return m;
}

mist make_ripple(double time)
{
    mist m(28, 20, 14, 14);
    add_ring(m, 2 + 11 * time, 1.8, spray, 0.85 * (1 - time));
    if (time < 0.5)
        m.add_drop(0, 1 + 22 * time * (0.5 - time) * 4, 0.7, spray, 0.8);
    return m;
}

// One of many that rise from a fire: it flares up, cools, and ends as smoke.
mist make_rising_flame(double time)
{
    constexpr double burning = 0.36;
    mist m(72, 84, 36, 62);
    if (const double age = (time - 0.2) / 0.8; age > 0)
        add_smoke(m, {7, 9, 11, 26, 17, 0.5 * smooth_step(0, 0.2, age), soot, pale_smoke}, age);
    tear(m, 9, 20 * time, 95, 0.36);
    if (time >= burning)
        return m;
    const double age = time / burning, size = 11 * (1 - 0.65 * age);
    for (const double core : {0.0, 1.0})
        for (double up = 0; up < 1; up += 0.08)
            m.add_blot(4 * up * sine(500 * age - 260 * up), size * (0.4 + (2.8 - core) * up),
                size * (1 - 0.8 * up) * (1 - 0.4 * core), get_heat_color(0.72 + 0.45 * core - 0.3 * up - 0.45 * age),
                0.6 * smooth_step(1, 0.6, age));
    return m;
}

// A low bank that gathers and thins out again.
mist make_evening_mist(double time)
{
    mist m(176, 48, 88, 38);
    m.cover([=](double x, double y) {
        const double body = smooth_step(1, 0.1, length({x / 86, (y - 14) / 22}));
        const double streaks = smooth_step(0.2, 0.8, rough_noise(50 + (x - 24 * time) / 34, 50 + y / 7, 96, 3));
        const double grain = (noise(x + 500, y + 500, 97) - 0.5) / 12; // hides the steps of opacity
        const double opacity = 0.36 * body * streaks * sine(180 * time);
        return mist::layer{spray, opacity > 0.01 ? std::max(0.0, opacity + grain) : 0};
    });
    return m;
}

// A few tongues, each with a life of its own: it shoots up, licks aside, breaks off and dies.
mist make_flames(double time)
{
    mist m(60, 72, 30, 64);
    dice roll{12};
    for (int32_t i = 0; i < 8; ++i) {
        const double foot = roll(-19, 19), birth = roll(0, 0.5), size = roll(0.4, 1), lean = roll(-7, 7);
        const auto seed = static_cast<uint32_t>(roll(100, 200));
        const double age = (time - birth) / 0.5;
        if (age <= 0 || age >= 1)
            continue;
        const double height = 50 * size * smooth_step(0, 0.35, age) * (1 - 0.35 * smooth_step(0.5, 1, age)),
                     half_width = 8.5 * size, broken = height * smooth_step(0.45, 1.05, age);
        m.cover([=](double x, double y) {
            const double up = std::max(0.0, y / height), lift = 40 * age;
            if (up > 1 || y < -4 || height < 3)
                return mist::layer{{}, 0};
            const double sway = lean * up * up + 13 * up * (noise(50 + (y - lift) * 0.09, 7, seed) - 0.5);
            const double width = half_width * (y < 5 ? std::sqrt(std::max(0.0, (y + 4) / 9)) : 1) * (1 - up) *
                (0.75 + 0.6 * noise(50 + (y - lift) * 0.16, 3, seed));
            const double middle = 1 - std::abs(x - foot - sway) / std::max(width, 0.3),
                         rest = smooth_step(broken - 9, broken + 5, y + 6 * noise(x * 0.3 + 50, age * 4, seed));
            const double heat = middle * (1.25 - 0.75 * up) * (1 - 0.4 * age);
            return mist::layer{get_heat_color(0.25 + 0.85 * heat), smooth_step(0, 0.45, middle) * (0.95 - 0.35 * up) * rest};
        });
    }
    return m;
}

model make_spark(double time)
{
    model m;
    m.add_ball({}, 2.2 * (1 - time) + 0.8, fire, 10);
    return m;
}

// A soft glow with motes that climb around it.
mist make_healing_light(double time)
{
    constexpr paint glow = {255, 236, 150}, mote = {255, 252, 222};
    mist m(48, 84, 24, 76);
    const double strength = smooth_step(0, 0.2, time) * smooth_step(1, 0.5, time);
    m.cover([=](double x, double y) {
        const double aside = std::abs(x) / (13 - 0.08 * y);
        return mist::layer{glow, 0.55 * strength * smooth_step(1, 0, aside) * smooth_step(66, 0, y) * smooth_step(-5, 4, y)};
    });
    add_ring(m, 11 - 4 * time, 2.2, glow, 0.7 * strength);
    dice roll{3};
    for (int32_t i = 0; i < 18; ++i) {
        const double turn = roll(0, 360), out = roll(6, 15), start = roll(0, 30), climb = roll(22, 44), size = roll(0.5, 1.1),
                     birth = roll(0, 0.4);
        const double age = (time - birth) / 0.6;
        if (age > 0 && age < 1)
            m.add_drop(out * cosine(turn + 160 * time) * (1 - 0.4 * age),
                start * 0.5 + climb * age + 0.4 * out * sine(turn + 160 * time), size, mote, 4 * age * (1 - age));
    }
    return m;
}

constexpr double finer = 1.75; // thin things are drawn larger, and shown smaller

// The tip points to the left, which is where the flight goes.
model make_arrow(double)
{
    model m;
    m.add_box({{0, 0, 0}}, {0.4, 15, 0.5}, wood, 3);
    m.add_box({{0.5, -14, 0}}, {0.4, 2, 1}, steel, 4);
    m.add_box({{0.5, 12, 0}}, {0.4, 3, 0.9}, linen, -3);
    return m;
}

model make_stuck_arrow(double)
{
    model m;
    const vector3 foot = {0, 0, -1}, end = {-12, 2, 19};
    m.add_cone(foot, end, 0.62, 0.62, wood, -1);
    for (const double side : {-1.0, 1.0})
        m.add_cone(mix(foot, end, 0.74) + vector3{0, side * 0.5, 0}, end + vector3{0, side * 0.9, 0}, 0.3, 0.75, linen, -2);
    m.scale(finer);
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

enum effect_look : uint8_t {
    plain_effect = 0,
    glowing_effect = 1,
    streak_effect = 2,
    lighting_effect = 4,
    looping_effect = 8,
    shimmering_effect = 16,
    fine_effect = 32
};

struct effect {
    const char *name;
    int16_t view_count, frame_count, ticks_per_frame, radius;
    int look;
    model (*make)(double time);
    mist (*make_soft)(double time) = nullptr;
};

constexpr effect effects[] = {
    {"arrow", 1, 1, 30, 2, streak_effect, make_arrow},
    {"stuck arrow", 8, 1, 30, 2, fine_effect, make_stuck_arrow},
    {"bomb", 1, 8, 2, 4, looping_effect, make_flying_bomb},
    {"explosion", 1, 16, 2, 30, lighting_effect, nullptr, make_explosion},
    {"smoke", 1, 14, 4, 10, plain_effect, nullptr, make_smoke},
    {"smoke of grass", 1, 16, 5, 10, plain_effect, nullptr, make_grass_smoke},
    {"spark", 1, 4, 2, 2, glowing_effect | fine_effect, make_spark},
    {"blood", 1, 10, 2, 6, plain_effect, nullptr, make_blood},
    {"blood drops", 1, 6, 2, 2, looping_effect, nullptr, make_blood_drops},
    {"dust", 1, 12, 2, 8, plain_effect, nullptr, make_dust},
    {"healing light", 1, 12, 3, 10, lighting_effect, nullptr, make_healing_light},
    {"burning grass", 1, 20, 2, 10, shimmering_effect | looping_effect, nullptr, make_flames},
    {"splinter", 1, 8, 2, 4, looping_effect, make_flying_splinter},
    {"stone", 1, 8, 2, 4, looping_effect, make_flying_stone},
    {"splash", 1, 10, 2, 8, plain_effect, nullptr, make_splash},
    {"ripple", 1, 8, 2, 8, plain_effect, nullptr, make_ripple},
    {"flame of a fire", 1, 30, 2, 10, plain_effect, nullptr, make_rising_flame},
    {"mist", 1, 24, 10, 10, plain_effect, nullptr, make_evening_mist},
};

int16_t add_mist(collection_contents &contents, const char *name, const mist &drawn, color_finder &find)
{
    const int16_t bitmap = add_collection_bitmap(contents, name, run_length_encode_bitmap(drawn.make_bitmap(find)));
    return add_bitmap_instance(contents, bitmap, static_cast<int16_t>(drawn.origin_x), static_cast<int16_t>(drawn.origin_y));
}

void add_effect(collection_contents &contents, const effect &shown, int16_t light, int16_t shimmer, color_finder &find)
{
    std::vector<int16_t> instances;
    for (int32_t frame = 0; frame < shown.frame_count; ++frame) {
        const double time = static_cast<double>(frame) / shown.frame_count;
        if (shown.make_soft) {
            instances.push_back(add_mist(contents, shown.name, shown.make_soft(time), find));
            continue;
        }
        const model thing = shown.make(time);
        for (int32_t view = 0; view < shown.view_count; ++view) {
            if (shown.look & streak_effect) { // the renderer stretches it over a strip: its sides are powers of two
                const picture whole = draw_model(thing, camera(0, 0));
                instances.push_back(
                    add_texture(contents, shown.name, cut_picture(whole, whole.origin_x - 16, whole.origin_y - 2, 32, 4)));
                contents.instances.back().flags = instance_is_streak;
            } else {
                instances.push_back(
                    add_picture(contents, shown.name, draw_model(thing, camera(view * 360.0 / shown.view_count))));
                contents.instances.back().flags = shown.look & glowing_effect ? uint32_t{instance_glows} : 0u;
                if (shown.look & glowing_effect) // the glow of hardware
                    contents.bitmaps.back().flags |= bitmap_alpha_is_brightness;
            }
        }
    }
    sequence_header header =
        make_sequence_header(shown.view_count, shown.frame_count, shown.ticks_per_frame, shown.radius, shown.radius);
    if (shown.look & fine_effect)
        header.scale = static_cast<uint32_t>(header.scale / finer);
    header.flags = shown.view_count == 1 ? uint32_t{sequence_has_no_rotation} : 0u;
    header.loop_frame = static_cast<int16_t>(shown.look & looping_effect ? 0 : shown.frame_count - 1);
    add_collection_sequence(contents, shown.name, header, instances);
    if (shown.look & (lighting_effect | shimmering_effect))
        for (sequence_frame &frame : contents.sequences.back().frames)
            frame.shadow_map = shown.look & lighting_effect ? light : shimmer;
}

// Strips, which are laid along a line: their sides are powers of two.

struct strip {
    const char *name;
    int32_t width, height, units_per_pixel;
    mist::layer (*get)(double along, double across); // 0 to 1; -1 to 1
};

mist::layer get_raindrop(double along, double) // thin even before the eye, and thinner toward its end
{
    return {spray, 0.42 * smooth_step(0, 1, along + 0.2) * smooth_step(1, 0.9, along)};
}

mist::layer get_bolt(double, double across)
{
    constexpr paint core = {255, 255, 250}, halo = {140, 170, 255};
    const double middle = 1 - std::abs(across);
    return {mix(halo, core, smooth_step(0.3, 0.6, middle)),
        0.25 * smooth_step(0, 0.4, middle) + 0.75 * smooth_step(0.35, 0.7, middle)};
}

mist::layer get_ground_ring(double along, double across)
{
    return {mix(raised_dust, pale_smoke, 0.6),
        smooth_step(1, 0.1, std::abs(across)) * (0.6 + 0.4 * noise(along * 3, across * 2 + 9, 95))};
}

constexpr strip strips[] = {
    {"raindrop", 64, 2, 3, get_raindrop},
    {"lightning", 16, 16, 4, get_bolt},
    {"lightning fork", 16, 8, 4, get_bolt},
    {"ground ring", 32, 32, world_units_per_pixel, get_ground_ring},
};

void add_strip(collection_contents &contents, const strip &shown, color_finder &find)
{
    mist drawn(shown.width, shown.height, shown.width / 2, shown.height / 2);
    for (int32_t y = 0; y < shown.height; ++y)
        for (int32_t x = 0; x < shown.width; ++x) {
            const mist::layer here =
                shown.get((x + 0.5) / shown.width, shown.height > 2 ? 2 * (y + 0.5) / shown.height - 1 : 0);
            drawn.add(x, y, here.color, here.opacity);
        }
    const int16_t bitmap = add_collection_bitmap(contents, shown.name, drawn.make_bitmap(find));
    const int16_t instance =
        add_bitmap_instance(contents, bitmap, static_cast<int16_t>(drawn.origin_x), static_cast<int16_t>(drawn.origin_y));
    contents.instances.back().flags = instance_is_streak;
    sequence_header header = make_sequence_header(1, 1, 30, shown.width / 2, shown.height / 2);
    header.flags = sequence_has_no_rotation;
    header.scale = collection_scale_one * static_cast<uint32_t>(shown.units_per_pixel) / 10;
    add_collection_sequence(contents, shown.name, header, {&instance, 1});
}

// Nothing here wears cloth or has hair: those rows of the palette hold what smoke, fire and blood need.
void add_soft_colors(color_table &palette)
{
    const struct {
        material row;
        paint dark, bright;
    } ramps[] = {
        {hair, soot * 0.8, soot + pale_smoke * 0.3},
        {leaves, soot + pale_smoke * 0.3, pale_smoke * 1.07},
        {skin, dark_blood * 0.6, fresh_blood * 1.3},
        {primary_cloth, ember, flame_edge},
        {secondary_cloth, flame_edge, flame_body},
        {gold, flame_body, flame_core},
        {bark, raised_dust * 0.7, raised_dust * 1.2},
    };
    for (const auto &ramp : ramps)
        for (int32_t i = 0; i < shades_per_material; ++i) {
            const color_sample color = to_sample(mix(ramp.dark, ramp.bright, i / 15.0));
            palette.colors[ramp.row * shades_per_material + i] = get_rgb(color);
        }
}

// A stain is two pictures of the same size, in texels of the ground (8 to a cell): colours, and how
// much darker the ground gets.
constexpr int32_t no_color = -1;
void add_stains(collection_contents &contents, const char *name, int32_t size, material made_of, int32_t shade,
    int32_t darkness, double blot_size = 1)
{
    constexpr int32_t count = 4;
    dice roll{static_cast<uint32_t>(size)};
    std::vector<int16_t> instances, shadows;
    for (int32_t n = 0; n < count; ++n) {
        picture colors = {
            size, size, size / 2, size / 2, size / 2, size / 2, std::vector<uint8_t>(static_cast<size_t>(size * size))};
        picture shadow = colors;
        for (int32_t blot = 0; blot < 9; ++blot) {
            const double radius = blot_size * size * roll(0.08, blot ? 0.2 : 0.34), x = size * (blot ? roll(0.2, 0.8) : 0.5),
                         y = size * (blot ? roll(0.2, 0.8) : 0.5);
            for (int32_t i = 0; i < size * size; ++i) {
                const double dx = i % size + 0.5 - x, dy = i / size + 0.5 - y,
                             part = 1 - (dx * dx + dy * dy) / (radius * radius);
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
    const int16_t shimmer = add_soft_shadow(contents, 13, 80); // there are many of these
    contents.shadow_maps.back().flags = shadow_map_is_light;
    add_soft_colors(contents.color_tables[0]);
    color_finder find(contents.color_tables[0]);
    for (const effect &shown : effects)
        add_effect(contents, shown, light, shimmer, find);
    for (const strip &shown : strips)
        add_strip(contents, shown, find);
    add_stains(contents, "scorch mark", 14, hair, 1, 95);
    add_stains(contents, "burnt grass", 12, ink, no_color, 44);
    add_stains(contents, "singed line", 4, ink, no_color, 60);
    add_stains(contents, "blood stain", 5, skin, 7, 8, 0.55);
    return contents;
}

} // namespace starter_game
