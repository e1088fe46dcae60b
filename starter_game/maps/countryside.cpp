#include "starter_game/maps/countryside.h"

#include "starter_game/dice.h"
#include "starter_game/sounds/sounds.h"

#include <algorithm>
#include <cmath>

namespace starter_game {

using namespace vask;

namespace {

constexpr int32_t margin = 9; // cells along a land's edge on which nothing grows

// Conifers stand on the heights and in groves, birches like company and water.
landmark choose_tree(double x, double y, double height, double from_water, double chance)
{
    const double grove = noise(x * 0.13, y * 0.13, 51);
    if (height > 560 || grove > 0.66)
        return chance < 0.5 ? spruce : chance < 0.85 ? pine : young_spruce;
    if (grove < 0.32 || from_water < 7)
        return chance < 0.7 ? birch : chance < 0.85 ? young_tree : oak;
    return chance < 0.55 ? oak : chance < 0.75 ? old_oak : chance < 0.9 ? birch : young_tree;
}

// What grows between the trees blocks nobody.
void add_plants(map_maker &map, const growth_plan &plan)
{
    dice roll{78};
    for (int32_t y = margin; y < map.get_land().rows() - margin; ++y)
        for (int32_t x = margin; x < map.get_land().columns() - margin; ++x) {
            const double here_x = x + roll(0.1, 0.9), here_y = y + roll(0.1, 0.9), chance = roll(0, 1), kind = roll(0, 1);
            const auto facing = static_cast<angle>(roll(0, 65535));
            const double slope = map.get_land().get_slope(here_x, here_y), from_water = plan.get_water_distance(here_x, here_y);
            const double way = plan.get_way(here_x, here_y), wood = map.get_land().get_cover(here_x, here_y).forest,
                         meadow = noise(here_x * 0.16, here_y * 0.16, 52);
            if (from_water < 1.6 || way > 0.5 || slope > 0.6 || map.get_land().get_cover(here_x, here_y).field > 0.2)
                continue;
            if (way > 0 || from_water < 2.4) {
                if (chance < 0.25)
                    map.add_scenery(kind < 0.5 ? pebbles : tall_grass, {here_x, here_y}, facing);
            } else if (wood > 0.3) {
                if (chance < 0.11)
                    map.add_scenery(kind < 0.6 ? fern
                            : kind < 0.8       ? low_bush
                            : kind < 0.87      ? fallen_log
                            : kind < 0.93      ? stump
                                               : tall_grass,
                        {here_x, here_y}, facing);
            } else if (slope > 0.22 && meadow > 0.5) {
                if (chance < 0.17)
                    map.add_scenery(kind < 0.6 ? heather : kind < 0.8 ? pebbles : grass, {here_x, here_y}, facing);
            } else if (chance < 0.1 + 0.18 * smooth_step(0.4, 0.75, meadow)) {
                const landmark flower = noise(here_x * 0.3, here_y * 0.3, 53) > 0.5 ? daisies : buttercups;
                map.add_scenery(kind < 0.5 ? grass
                        : kind < 0.8       ? tall_grass
                        : kind < 0.97      ? flower
                                           : low_bush,
                    {here_x, here_y}, facing);
            }
        }
}

void add_woods(map_maker &map, const growth_plan &plan)
{
    dice roll{77};
    std::vector<place> grown;
    const auto plant = [&](landmark tree, const place &at, angle facing) {
        if (tree != young_tree && tree != young_spruce) {
            if (std::ranges::any_of(grown, [&](const place &it) {
                    return length({it.x - at.x, it.y - at.y}) < plan.least_gap;
                }))
                tree = tree == spruce || tree == pine ? young_spruce : young_tree;
            else
                grown.push_back(at);
        }
        map.add_scenery(tree, at, facing);
    };
    for (int32_t y = margin; y < map.get_land().rows() - margin; ++y)
        for (int32_t x = margin; x < map.get_land().columns() - margin; ++x) {
            const double here_x = x + roll(0.2, 0.8), here_y = y + roll(0.2, 0.8), chance = roll(0, 1);
            const auto facing = static_cast<angle>(roll(0, 65535));
            const double slope = map.get_land().get_slope(here_x, here_y), from_water = plan.get_water_distance(here_x, here_y);
            if (slope > 0.6 || plan.get_way(here_x, here_y) > 0 || plan.is_cleared(here_x, here_y))
                continue;
            const double wood = map.get_land().get_cover(here_x, here_y).forest;
            if (from_water > 0.3 && from_water < 1.3 && chance < 0.3 && plan.has_reeds(here_x, here_y))
                map.add_scenery(reeds, {here_x, here_y}, facing);
            else if (from_water > 3 && chance < 0.003 + 0.2 * wood)
                plant(choose_tree(here_x, here_y, map.get_land().get_height(here_x, here_y), from_water, facing / 65536.0),
                    {here_x, here_y}, facing);
            else if (from_water > 2 && chance > 0.992 - 0.03 * wood)
                map.add_scenery(chance > 0.996 ? bush : slope > 0.3 ? boulders : rock, {here_x, here_y}, facing);
        }
}

// Far enough apart that the seven sources which can be heard at once are never all of one kind.
void add_birds(map_maker &map)
{
    const land &ground = map.get_land();
    const auto get_forest = [&](double x, double y) { return ground.get_cover(x, y).forest; };
    for (double y = 14; y < ground.rows() - margin; y += 20)
        for (double x = 14; x < ground.columns() - margin; x += 20)
            if (std::max({get_forest(x, y), get_forest(x + 5, y), get_forest(x, y + 5), get_forest(x - 5, y - 5)}) > 0.3)
                map.add_sound_source(woods_ambience, {x, y});
}

} // namespace

double get_yard(std::span<const site> sites, double x, double y)
{
    double near = 0;
    for (const site &it : sites)
        near = std::max(near, smooth_step(5.5, 3, std::sqrt((x - it.x) * (x - it.x) + (y - it.y) * (y - it.y))));
    return near;
}

double get_house_shade(std::span<const site> sites, double x, double y)
{
    constexpr struct {
        double width, depth, height;
    } sizes[] = {{2, 2, 1.5}, {4, 2, 1.5}, {1.9, 1.9, 3.4}, {}};
    double shade = 0;
    for (const site &it : sites) {
        const auto &size = sizes[it.kind];
        if (std::abs(x - it.x) > 7 || std::abs(y - it.y) > 7)
            continue;
        for (const double ray : {0.1, 0.3, 0.5, 0.7, 0.9}) { // from the foot to where the ray passes over the roof
            const double up = ray * size.height, toward_x = x + sun.x / sun.z * up - it.x,
                         toward_y = y + sun.y / sun.z * up - it.y;
            const double inside = std::min(size.width / 2 - std::abs(toward_x), size.depth / 2 - std::abs(toward_y));
            shade = std::max(shade, smooth_step(-0.25, 0.15, inside));
        }
    }
    return shade;
}

marker_list add_houses(map_maker &map, std::span<const site> sites)
{
    marker_list houses;
    for (const site &it : sites)
        houses.push_back(map.add_model(building_arts[it.kind].code, {it.x, it.y}));
    return houses;
}

void add_things(map_maker &map, std::span<const thing> things)
{
    for (const thing &it : things)
        map.add_scenery(it.kind, it.at, it.facing);
}

trail::trail(std::span<const place> corners) : points(corners.begin(), corners.end())
{
    for (int32_t round = 0; round < 2; ++round) { // each corner is cut off
        std::vector<place> rounder = {points.front()};
        for (size_t i = 1; i < points.size(); ++i)
            for (const double part : {0.25, 0.75})
                rounder.push_back({points[i - 1].x + (points[i].x - points[i - 1].x) * part,
                    points[i - 1].y + (points[i].y - points[i - 1].y) * part});
        rounder.push_back(points.back());
        points = rounder;
    }
}

double trail::get_distance(double x, double y) const
{
    double least = 1e9; // squared
    for (size_t i = 1; i < points.size(); ++i) {
        const vector3 along = {points[i].x - points[i - 1].x, points[i].y - points[i - 1].y},
                      from_start = {x - points[i - 1].x, y - points[i - 1].y};
        const vector3 aside = from_start - along * std::clamp(dot(from_start, along) / dot(along, along), 0.0, 1.0);
        least = std::min(least, dot(aside, aside));
    }
    return std::sqrt(least);
}

double get_ruts(double distance, double x, double y)
{
    return smooth_step(0.17, 0.05, std::abs(distance - 0.4)) * (0.4 + 0.6 * noise(x * 1.4, y, 47));
}

void add_growth(map_maker &map, const growth_plan &plan)
{
    add_woods(map, plan);
    add_plants(map, plan);
    add_birds(map);
}

void add_creatures(map_maker &map, tag unit, int32_t count, const place &home, double radius, const marker_options &options)
{
    dice roll{static_cast<uint32_t>(home.x * 131 + home.y)};
    for (int32_t i = 0; i < count; ++i) {
        const place at = {home.x + roll(-radius, radius), home.y + roll(-radius, radius)};
        map.add(marker_unit, neutral_team, unit, at, static_cast<angle>(roll(0, 65535)), options);
    }
}

} // namespace starter_game
