// What all lands share: the ground around houses, and what grows by itself.
#pragma once

#include "starter_game/maps/troops.h"

#include <span>

namespace starter_game {

struct site {
    building_kind kind;
    double x, y;
};
double get_yard(std::span<const site> sites, double x, double y);        // 1 at a house, 0 a few cells away
double get_house_shade(std::span<const site> sites, double x, double y); // how much of the sun they take
marker_list add_houses(map_maker &map, std::span<const site> sites);

struct thing {
    landmark kind;
    place at;
    vask::angle facing = 0;
};
void add_things(map_maker &map, std::span<const thing> things);

// A way through a land, with its corners rounded.
class trail {
public:
    explicit trail(std::span<const place> corners);
    double get_distance(double x, double y) const;

private:
    std::vector<place> points;
};

// Cart ruts to both sides of a road's middle, from which the point is that far.
double get_ruts(double distance, double x, double y);

struct growth_plan {
    double (*get_water_distance)(double x, double y); // cells from the shore
    double (*get_way)(double x, double y);            // 0 beside it
    bool (*is_cleared)(double x, double y);           // of all that would block somebody
    bool (*has_reeds)(double x, double y);            // if there is a shore
    double least_gap = 0; // cells between two grown trees; a squad can wedge itself between close ones
};
void add_growth(map_maker &map, const growth_plan &plan); // woods, rocks, flowers, and the birds in them

void add_creatures(map_maker &map, vask::tag unit, int32_t count, const place &home, double radius,
    const marker_options &options = takes_no_orders);

} // namespace starter_game
