#include "starter_game/maps/valley.h"

#include "starter_game/maps/countryside.h"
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

// The village on the near bank, around a green.
// clang-format off
constexpr site sites[] = {
    {cottage, 47, 41}, {cottage, 52, 40}, {long_house, 50, 51}, {cottage, 44, 50}, {tower, 73, 41}, {cottage, 80, 51},
};
// clang-format on
double get_village(double x, double y) { return get_yard(sites, x, y); }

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
    cover.ruts = get_ruts(std::abs(y - get_road_y(x) + 0.2 * (noise(x * 0.8, 0, 46) - 0.5)), x, y) * get_way(x, y);
    cover.forest = get_forest(x, y);
    cover.shade = get_house_shade(sites, x, y);
    cover.field = 0.85 * smooth_step(0, 0.4, std::min({x - 34, 42 - x, y - 36, 43 - y}) + 0.3 * noise(x * 2, y * 2, 43));
    cover.rock = get_rim(x, y, 128) * smooth_step(0.3, 0.6, rough_noise(x * 0.3, y * 0.3, 44, 3));
    cover.stones = 0.8 * smooth_step(5, 2, std::abs(y - ford_y)) * smooth_step(8, 4, std::abs(x - get_river_x(y)));
    return cover;
}

void add_village(map_maker &map)
{
    add_houses(map, sites);
    map.get_marker(map.add_model(building_arts[bridge].code, {bridge_x, bridge_y})).location.z =
        static_cast<int32_t>(bank_height);
    map.set_terrain(terrain_grass, {bridge_x - 3, bridge_y - 1}, {bridge_x + 3, bridge_y + 1});
}

void add_household(map_maker &map)
{
    constexpr thing things[] = {{barrel, {45.6, 42.6}}, {barrel, {46, 43.1}, 9000}, {haystack, {41.5, 45}},
        {haystack, {39.4, 44.6}, 20000}, {barrel, {53.4, 48.9}}, {signpost, {57.5, 44.2}, 49152}, {grave, {54.5, 36.5}},
        {grave, {55.5, 36.6}, 2000}, {grave, {56.5, 36.4}, 64000}, {barrel, {74.8, 42.6}}};
    add_things(map, things);
    for (int32_t x = 34; x < 42; ++x) {
        map.add_scenery(fence, {x + 0.5, 36}, 16384);
        map.add_scenery(fence, {x + 0.5, 43}, 16384);
    }
}

constexpr growth_plan growth = {
    .get_water_distance = [](double x, double y) { return std::abs(x - get_river_x(y)) - get_river_width(y); },
    .get_way = get_way,
    .is_cleared = [](double x, double y) { return std::max(get_village(x, y), get_camp(x, y)) > 0.3; },
    .has_reeds = [](double, double y) { return std::abs(y - ford_y) > 6; }};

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
    add_growth(map, growth);
    for (double y = 10; y < 128; y += 12)
        map.add_sound_source(river_ambience, {get_river_x(y), y});
}

} // namespace starter_game
