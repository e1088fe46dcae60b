#include "starter_game/maps/valley.h"

#include "starter_game/dice.h"
#include "starter_game/maps/map_maker.h"
#include "starter_game/sounds/sounds.h"

#include <algorithm>
#include <cmath>

namespace starter_game {

using namespace vask;

namespace {

constexpr double river_level = 120, river_bed = -170, bank_height = 190;

double get_river_width(double y) // to each side; narrow under the bridge, wide at the ford
{
    return 3 + 0.9 * noise(y * 0.2, 0, 13) - 1.5 * smooth_step(6, 2, std::abs(y - bridge_y)) +
        smooth_step(8, 2, std::abs(y - ford_y));
}

// The road from camp to camp over the bridge, and the path through the ford.
double get_road_y(double x) { return bridge_y + 2.6 * sine((x - bridge_x) * 4.5) * smooth_step(5, 16, std::abs(x - bridge_x)); }
double get_path_y(double x) { return ford_y + 3 * sine((x - 60) * 4) * smooth_step(5, 16, std::abs(x - 60)); }
double get_way_distance(double x, double y) { return std::min(std::abs(y - get_road_y(x)), std::abs(y - get_path_y(x))); }

double get_way(double x, double y)
{
    const double edge = 0.35 * noise(x * 2.5, y * 2.5, 41);
    return std::max(smooth_step(1.2, 0.8, std::abs(y - get_road_y(x)) + edge),
        0.75 * smooth_step(0.95, 0.5, std::abs(y - get_path_y(x)) + edge));
}

double get_ruts(double x, double y) // of the carts, to both sides of the road's middle
{
    const double aside = std::abs(std::abs(y - get_road_y(x) + 0.2 * (noise(x * 0.8, 0, 46) - 0.5)) - 0.4);
    return smooth_step(0.17, 0.05, aside) * (0.4 + 0.6 * noise(x * 1.4, y, 47));
}

// The village on the near bank, around a green.
struct site {
    building_kind kind;
    double x, y;
};
// clang-format off
constexpr site sites[] = {
    {cottage, 47, 41}, {cottage, 52, 40}, {long_house, 50, 51}, {cottage, 44, 50}, {tower, 73, 41}, {cottage, 80, 51},
};
// clang-format on
double get_village(double x, double y)
{
    double near = 0;
    for (const site &it : sites)
        near = std::max(near, smooth_step(5.5, 3, std::sqrt((x - it.x) * (x - it.x) + (y - it.y) * (y - it.y))));
    return near;
}

// How much of the sun the houses take.
double get_house_shade(double x, double y)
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

double get_river_height(double x, double y)
{
    const double from_river = std::abs(x - get_river_x(y));
    const double hills = 1250 * smooth_step(0.47, 0.8, rough_noise(x * 0.05, y * 0.05, 11, 2));
    const double swells = 150 * rough_noise(x * 0.12, y * 0.12, 12, 3) - 50;
    const double open =
        std::max({smooth_step(9, 3, get_way_distance(x, y)), get_village(x, y), smooth_step(26, 16, std::abs(y - 64)) * 0.6});
    double height =
        bank_height + (swells + hills * (1 - open)) * smooth_step(5, 18, from_river) * (1 - 0.8 * get_village(x, y));
    height += 620 * get_mound(x, y, 43, 76, 9) + 760 * get_mound(x, y, 83, 75, 10) + 560 * get_mound(x, y, 30, 56, 8);
    height += get_rim(x, y, 128) * (1150 + 700 * noise(x * 0.5, y * 0.5, 14)) * smooth_step(4, 8, from_river);

    const double ford = smooth_step(6, 2.5, std::abs(y - ford_y));
    const double bed = river_bed + (river_level - 55 - river_bed) * ford, width = get_river_width(y);
    return bed + (height - bed) * smooth_step(width - 1.2, width + 1.3 + 2.5 * ford, from_river);
}

double get_camp(double x, double y) // where the armies gather, no tree stands
{
    const auto gather = [&](double camp_x, double camp_y) {
        return smooth_step(15, 11, std::abs(y - camp_y)) * smooth_step(10, 6, std::abs(x - camp_x));
    };
    return std::max(gather(42, 63), gather(87, 64));
}

double get_forest(double x, double y)
{
    return smooth_step(0.5, 0.6, rough_noise(x * 0.09, y * 0.09, 21, 3)) * smooth_step(2.5, 6, get_way_distance(x, y)) *
        smooth_step(6, 10, std::abs(x - get_river_x(y))) * (1 - get_village(x, y)) * (1 - get_camp(x, y));
}

ground_cover get_river_cover(double x, double y)
{
    ground_cover cover;
    cover.road =
        std::max(get_way(x, y), 0.5 * smooth_step(0.75, 1, get_village(x, y) + 0.25 * (noise(x * 1.3, y * 1.3, 42) - 0.5)));
    cover.ruts = get_ruts(x, y) * get_way(x, y);
    cover.forest = get_forest(x, y);
    cover.shade = get_house_shade(x, y);
    cover.field = 0.85 * smooth_step(0, 0.4, std::min({x - 34, 42 - x, y - 36, 43 - y}) + 0.3 * noise(x * 2, y * 2, 43));
    cover.rock = get_rim(x, y, 128) * smooth_step(0.3, 0.6, rough_noise(x * 0.3, y * 0.3, 44, 3));
    cover.stones = 0.8 * smooth_step(5, 2, std::abs(y - ford_y)) * smooth_step(8, 4, std::abs(x - get_river_x(y)));
    return cover;
}

void add_village(map_maker &map)
{
    for (const site &it : sites)
        map.add_model(building_arts[it.kind].code, {it.x, it.y});
    map.get_marker(map.add_model(building_arts[bridge].code, {bridge_x, bridge_y})).location.z =
        static_cast<int32_t>(bank_height);
    map.set_terrain(terrain_grass, {bridge_x - 3, bridge_y - 1}, {bridge_x + 3, bridge_y + 1});
}

// Conifers stand on the heights and in groves, birches like company and water.
landmark choose_tree(double x, double y, double height, double from_river, double chance)
{
    const double grove = noise(x * 0.13, y * 0.13, 51);
    if (height > 560 || grove > 0.66)
        return chance < 0.5 ? spruce : chance < 0.85 ? pine : young_spruce;
    if (grove < 0.32 || from_river < 7)
        return chance < 0.7 ? birch : chance < 0.85 ? young_tree : oak;
    return chance < 0.55 ? oak : chance < 0.75 ? old_oak : chance < 0.9 ? birch : young_tree;
}

// What grows between the trees blocks nobody.
void add_plants(map_maker &map)
{
    dice roll{78};
    for (int32_t y = 9; y < 119; ++y)
        for (int32_t x = 9; x < 119; ++x) {
            const double here_x = x + roll(0.1, 0.9), here_y = y + roll(0.1, 0.9), chance = roll(0, 1), kind = roll(0, 1);
            const auto facing = static_cast<angle>(roll(0, 65535));
            const double slope = map.get_land().get_slope(here_x, here_y),
                         from_river = std::abs(here_x - get_river_x(here_y)) - get_river_width(here_y);
            const double way = get_way(here_x, here_y), wood = get_forest(here_x, here_y),
                         meadow = noise(here_x * 0.16, here_y * 0.16, 52);
            if (from_river < 1.6 || way > 0.5 || slope > 0.6 || get_river_cover(here_x, here_y).field > 0.2)
                continue;
            if (way > 0 || from_river < 2.4) {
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

void add_woods(map_maker &map)
{
    dice roll{77};
    for (int32_t y = 9; y < 119; ++y)
        for (int32_t x = 9; x < 119; ++x) {
            const double here_x = x + roll(0.2, 0.8), here_y = y + roll(0.2, 0.8), chance = roll(0, 1);
            const auto facing = static_cast<angle>(roll(0, 65535));
            const double slope = map.get_land().get_slope(here_x, here_y),
                         from_river = std::abs(here_x - get_river_x(here_y)) - get_river_width(here_y);
            if (slope > 0.6 || get_way(here_x, here_y) > 0 ||
                std::max(get_village(here_x, here_y), get_camp(here_x, here_y)) > 0.3)
                continue;
            const double wood = get_forest(here_x, here_y);
            if (from_river > 0.3 && from_river < 1.3 && chance < 0.3 && std::abs(here_y - ford_y) > 6)
                map.add_scenery(reeds, {here_x, here_y}, facing);
            else if (from_river > 3 && chance < 0.003 + 0.2 * wood)
                map.add_scenery(
                    choose_tree(here_x, here_y, map.get_land().get_height(here_x, here_y), from_river, facing / 65536.0),
                    {here_x, here_y}, facing);
            else if (from_river > 2 && chance > 0.992 - 0.03 * wood)
                map.add_scenery(chance > 0.996 ? bush : slope > 0.3 ? boulders : rock, {here_x, here_y}, facing);
        }
}

void add_household(map_maker &map)
{
    constexpr struct {
        landmark kind;
        double x, y;
        angle facing;
    } things[] = {
        {barrel, 45.6, 42.6, 0},
        {barrel, 46, 43.1, 9000},
        {haystack, 41.5, 45, 0},
        {haystack, 39.4, 44.6, 20000},
        {barrel, 53.4, 48.9, 0},
        {signpost, 57.5, 44.2, 49152},
        {grave, 54.5, 36.5, 0},
        {grave, 55.5, 36.6, 2000},
        {grave, 56.5, 36.4, 64000},
        {barrel, 74.8, 42.6, 0},
    };
    for (const auto &it : things)
        map.add_scenery(it.kind, {it.x, it.y}, it.facing);
    for (int32_t x = 34; x < 42; ++x) {
        map.add_scenery(fence, {x + 0.5, 36}, 16384);
        map.add_scenery(fence, {x + 0.5, 43}, 16384);
    }
}

// Far enough apart that the seven which can be heard at once are never all of one kind.
void add_sound_sources(map_maker &map)
{
    for (double y = 10; y < 128; y += 12)
        map.add_sound_source(river_ambience, {get_river_x(y), y});
    for (double y = 14; y < 120; y += 20)
        for (double x = 14; x < 120; x += 20)
            if (std::max({get_forest(x, y), get_forest(x + 5, y), get_forest(x, y + 5), get_forest(x - 5, y - 5)}) > 0.3)
                map.add_sound_source(woods_ambience, {x, y});
}

} // namespace

double get_river_x(double y)
{
    const double bend = 7 * sine(y * 3.1 + 60) + 3 * sine(y * 7.3);
    return bridge_x + bend * smooth_step(3, 12, std::abs(y - bridge_y));
}

const land_plan &get_valley()
{
    static constexpr land_plan plan = {4, 4, river_level, get_river_height, get_river_cover};
    return plan;
}

void furnish_valley(map_maker &map)
{
    add_village(map);
    add_household(map);
    add_woods(map);
    add_plants(map);
    add_sound_sources(map);
}

} // namespace starter_game
