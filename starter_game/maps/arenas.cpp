#include "starter_game/maps/arenas.h"

#include "starter_game/dice.h"
#include "starter_game/sounds/sounds.h"
#include "starter_game/units/effect_tags.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace starter_game {

using namespace vask;

namespace {

constexpr int16_t arena_submeshes = 5;
constexpr double middle = arena_submeshes * submesh_cells / 2, arena_radius = 54;
constexpr double water_level = 120, bank_height = 190, deep_bed = -170, shallow_bed = water_level - 55;

double get_bearing(int32_t camps, double camp) { return 180 + 360 * camp / camps; }

// To a 512th, so that mirrored places are mirrored to the last bit.
place get_turned_place(double bearing, double out, double aside)
{
    const auto round = [](double cells) { return middle + std::floor(cells * 512 + 0.5) / 512; };
    return {round(out * cosine(bearing) - aside * sine(bearing)), round(out * sine(bearing) + aside * cosine(bearing))};
}

// A point as the nearest camp sees it, without left and right.
struct spot {
    double out, aside, radius;
    double border_out, border_aside; // the same along the border with the next camp

    double get_noise(double grain, uint32_t seed) const { return rough_noise(20 + out * grain, 20 + aside * grain, seed, 2); }
    double from_border_place(double at) const { return length({border_out - at, border_aside}); }
    double from_place(double at_out, double at_aside) const { return length({out - at_out, aside - at_aside}); }
};

template <int32_t camps> spot fold(double x, double y)
{
    static const auto ways = [] {
        std::array<vector3, camps + 1> all = {vector3{cosine(180.0 / camps), sine(180.0 / camps)}};
        for (int32_t camp = 0; camp < camps; ++camp) {
            const place end = get_turned_place(get_bearing(camps, camp), 1024, 0);
            all[camp + 1] = vector3{end.x - middle, end.y - middle} * (1.0 / 1024);
        }
        return all;
    }();
    const vector3 point = {x - middle, y - middle}, &border = ways[0];
    const vector3 &way = *std::max_element(
        ways.begin() + 1, ways.end(), [&](const vector3 &a, const vector3 &b) { return dot(a, point) < dot(b, point); });
    const vector3 seen = {dot(way, point), std::abs(cross(way, point).z)};
    return {seen.x, seen.y, length(point), dot(border, seen), std::abs(cross(border, seen).z)};
}

// What both lands have.

double get_cliffs(const spot &it)
{
    return smooth_step(arena_radius - 1, arena_radius + 7, it.radius + 5 * (it.get_noise(0.25, 60) - 0.5));
}
double get_camp(const spot &it) { return smooth_step(15, 11, it.aside) * smooth_step(13, 9, std::abs(it.out - 39)); }

double get_rolling_ground(const spot &it, double knoll_height)
{
    const double knoll = smooth_step(10.5, 2.5, it.from_border_place(lookout_distance) + 2 * (it.get_noise(0.3, 61) - 0.5));
    return 260 * smooth_step(0.3, 0.8, it.get_noise(0.11, 62)) * (1 - get_camp(it)) * (1 - knoll) + knoll_height * knoll +
        get_cliffs(it) * (1200 + 900 * it.get_noise(0.4, 63));
}

double get_track(double distance, double x, double y)
{
    return smooth_step(1.15, 0.7, distance + 0.35 * noise(x * 2.5, y * 2.5, 41));
}

ground_cover get_common_cover(const spot &it, double x, double y)
{
    ground_cover cover;
    const double outer = smooth_step(41, 47, it.radius + 8 * (it.get_noise(0.16, 64) - 0.5));
    const double grove = smooth_step(5, 2.5, it.from_place(25, 9.5) + 3 * (it.get_noise(0.4, 65) - 0.5));
    cover.forest = std::max(outer, grove) * (1 - get_camp(it)) * smooth_step(6, 9, it.from_border_place(lookout_distance));
    cover.rock = smooth_step(0.1, 0.6, get_cliffs(it)) * smooth_step(0.25, 0.55, rough_noise(x * 0.3, y * 0.3, 44, 3));
    cover.road = get_track(it.aside, x, y) * smooth_step(50, 46, it.out) * smooth_step(3, 7, it.out);
    cover.ruts = cover.road * smooth_step(0.17, 0.05, std::abs(it.aside - 0.4)) * (0.4 + 0.6 * noise(x * 1.4, y * 1.4, 47));
    return cover;
}

// The pond.

constexpr double pond_radius = 15;

template <int32_t camps> double get_pond_height(double x, double y)
{
    const spot it = fold<camps>(x, y);
    const double bridged = camps == 4 ? smooth_step(5, 2, it.aside) : 0;
    const double ford = smooth_step(5, 2.2, camps == 4 ? it.border_aside : std::min(it.border_aside, it.aside + 1));
    const double from_water = std::abs(it.radius - pond_radius + 2.4 * (it.get_noise(0.2, 66) - 0.5) * (1 - bridged));
    const double width = 2.7 - 1.2 * bridged, bed = deep_bed + (shallow_bed - deep_bed) * ford;
    const double height =
        bank_height + 330 * smooth_step(11, 3, it.radius) + get_rolling_ground(it, 720) * smooth_step(20, 27, it.radius);
    return bed + (height - bed) * smooth_step(width - 1.2, width + 1.3 + 1.5 * ford, from_water);
}

template <int32_t camps> ground_cover get_pond_cover(double x, double y)
{
    const spot it = fold<camps>(x, y);
    ground_cover cover = get_common_cover(it, x, y);
    cover.stones = 0.8 * smooth_step(4, 1.5, it.border_aside) * smooth_step(7, 4, std::abs(it.radius - pond_radius));
    cover.road = std::max(cover.road, 0.6 * smooth_step(4.5, 3, it.radius + noise(x, y, 67)));
    cover.field = 0.85 *
        smooth_step(0, 0.4, std::min(3 - std::abs(it.out - 46), 2.5 - std::abs(it.aside - 10)) + 0.3 * noise(x * 2, y * 2, 43));
    return cover;
}

// The hill.

constexpr double pool_distance = 24;

double get_hill_height(double x, double y)
{
    const spot it = fold<4>(x, y);
    const double hill =
        1350 * smooth_step(22, 8, it.radius + 3 * (it.get_noise(0.22, 68) - 0.5) * smooth_step(8, 12, it.radius));
    const double from_pool =
        length({(it.border_out - pool_distance) * 1.7, it.border_aside}) + 3 * (it.get_noise(0.35, 69) - 0.5);
    const double height = bank_height + hill + get_rolling_ground(it, 460) * smooth_step(20, 30, it.radius);
    return shallow_bed - 40 + (height - shallow_bed + 40) * smooth_step(3.5, 9, from_pool);
}

ground_cover get_hill_cover(double x, double y)
{
    const spot it = fold<4>(x, y);
    ground_cover cover = get_common_cover(it, x, y);
    cover.forest = std::max(cover.forest, 0.28 * smooth_step(0.45, 0.6, rough_noise(x * 0.15, y * 0.15, 70, 3))); // heath
    cover.stones = 0.7 * smooth_step(6.5, 3, it.radius + 3 * noise(x * 0.9, y * 0.9, 71));
    cover.rock = std::max(cover.rock,
        smooth_step(0.58, 0.7, it.get_noise(0.45, 72)) * smooth_step(5, 2, std::abs(it.radius - 14)) *
            smooth_step(2, 4, it.aside));
    return cover;
}

// What grows.

struct flora {
    std::array<landmark, 4> trees, undergrowth, meadow, stones, loners;
};

void add_mirrored(map_maker &map, const arena &in, landmark kind, double out, double aside)
{
    for (int32_t camp = 0; camp < in.camps; ++camp)
        for (const double side : {-1.0, 1.0}) {
            const place at = in.get_place(camp, out, side * aside);
            map.add_scenery(kind, at, static_cast<angle>(static_cast<uint32_t>(at.x * 9973 + at.y * 7919)));
        }
}

void plant(map_maker &map, const arena &in, const flora &grows)
{
    const land &ground = map.get_land();
    const double half_share = 180.0 / in.camps;
    dice roll{79};
    for (int32_t row = 0; row < 60; ++row)
        for (int32_t column = 0; column < 60; ++column) {
            const double out = column + roll(0.25, 0.75), aside = row + roll(0.25, 0.75), chance = roll(0, 1);
            const auto kind = static_cast<size_t>(roll(0, 4));
            const place at = in.get_place(0, out, aside);
            const double radius = length({out, aside}), above_water = ground.get_height(at.x, at.y) - water_level;
            const ground_cover cover = ground.get_cover(at.x, at.y);
            if (out * sine(half_share) - aside * cosine(half_share) < 0.4 || radius > arena_radius + 2 || aside < 1.6 ||
                std::max({cover.road, cover.stones, cover.field}) > 0.3 || above_water < -25)
                continue;
            if (above_water < 45 && chance < 0.45)
                add_mirrored(map, in, reeds, out, aside);
            else if (cover.forest > 0.3 && chance < 0.3 * cover.forest)
                add_mirrored(map, in, (chance < 0.19 * cover.forest ? grows.trees : grows.undergrowth)[kind], out, aside);
            else if (cover.rock > 0.3 && chance < (radius < army_distance ? 0.4 : 0.12))
                add_mirrored(map, in, grows.stones[kind], out, aside);
            else if (radius > 10 && radius < 31 && above_water > 45 && chance > 0.975)
                add_mirrored(map, in, grows.loners[kind], out, aside);
            else if (cover.forest <= 0.3 && chance < 0.07 + 0.3 * smooth_step(0.4, 0.75, noise(out * 0.2, aside * 0.2, 73)))
                add_mirrored(map, in, grows.meadow[kind], out, aside);
        }
}

// Nobody climbs out.
void close_cliffs(map_maker &map)
{
    for (double y = 0; y < 2 * middle; ++y)
        for (double x = 0; x < 2 * middle; ++x)
            if (length({x + 0.5 - middle, y + 0.5 - middle}) > arena_radius)
                map.set_terrain(terrain_walking_impassable, {x, y}, {x + 1, y + 1});
}

place get_nearest_corner(const place &at) { return {std::floor(at.x + 0.5), std::floor(at.y + 0.5)}; }

void add_bridge(map_maker &map, const arena &pond, int32_t camp)
{
    const place at = pond.get_place(camp, pond_radius), reach = camp % 2 ? place{1, 3} : place{3, 1};
    const uint16_t span = map.add_model(building_arts[bridge].code, at, camp % 2 ? quarter_circle : 0);
    map.get_marker(span).location.z = static_cast<int32_t>(bank_height);
    map.set_terrain(terrain_grass, {at.x - reach.x, at.y - reach.y}, {at.x + reach.x, at.y + reach.y});
}

} // namespace

place arena::get_place(int32_t camp, double out, double aside) const
{
    return get_turned_place(get_bearing(camps, camp), out, aside);
}
place arena::get_border(int32_t camp, double out) const { return get_turned_place(get_bearing(camps, camp + 0.5), out, 0); }
angle arena::get_facing(int32_t camp) const { return static_cast<angle>(full_circle * camp / camps); }

const arena pond_of_three = {3, {arena_submeshes, arena_submeshes, water_level, get_pond_height<3>, get_pond_cover<3>}};
const arena pond_of_four = {4, {arena_submeshes, arena_submeshes, water_level, get_pond_height<4>, get_pond_cover<4>}};
const arena beacon_hill = {4, {arena_submeshes, arena_submeshes, water_level, get_hill_height, get_hill_cover}};

// A map has room for 32 kinds of scenery, and the flags and balls take 17.

void furnish_pond(map_maker &map, const arena &pond)
{
    close_cliffs(map);
    plant(map, pond,
        {{oak, old_oak, birch, spruce}, {fern, fern, bush, tall_grass}, {grass, tall_grass, daisies, buttercups},
            {rock, rock, boulders, bush}, {bush, old_oak, bush, birch}});
    add_mirrored(map, pond, barrel, 44.4, 3.2);
    add_mirrored(map, pond, haystack, 49.5, 8);
    for (int32_t camp = 0; camp < pond.camps; ++camp) {
        for (const double aside : {-4.0, 4.0})
            map.add_model(building_arts[cottage].code, get_nearest_corner(pond.get_place(camp, 47, aside)),
                camp % 2 ? quarter_circle : 0);
        if (pond.camps == 4)
            add_bridge(map, pond, camp);
        map.add_sound_source(river_ambience, pond.get_border(camp, pond_radius));
        map.add_sound_source(woods_ambience, pond.get_border(camp, 46));
    }
}

beacon_markers furnish_hill(map_maker &map)
{
    const arena &hill = beacon_hill;
    close_cliffs(map);
    plant(map, hill,
        {{pine, spruce, spruce, birch}, {fern, young_spruce, stump, fallen_log}, {heather, heather, tall_grass, grass},
            {rock, boulders, boulders, heather}, {young_spruce, pine, grave, young_spruce}});
    add_mirrored(map, hill, barrel, 43.6, 8.6);
    beacon_markers beacons;
    for (int32_t camp = 0; camp < hill.camps; ++camp) {
        const place top = get_nearest_corner(hill.get_border(camp, 7));
        beacons.models.push_back(map.add_model(beacon_model, top));
        beacons.fires.push_back(map.add_fire(beacon_fire, top, false));
        for (const double side : {-1.0, 1.0}) {
            map.add_model(gate_post_model, hill.get_place(camp, goal_distance, 4 * side));
            map.add_fire(camp_fire, hill.get_place(camp, 42.5, 7 * side), true);
            map.add(marker_local_projectile_group, 0, evening_mist,
                hill.get_border(camp, pool_distance)
                    .moved(static_cast<angle>(hill.get_facing(camp) + full_circle / 8), 0, 3.5 * side));
        }
        map.add_sound_source(woods_ambience, hill.get_border(camp, 46));
    }
    return beacons;
}

} // namespace starter_game
