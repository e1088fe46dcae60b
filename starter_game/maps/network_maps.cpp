// The maps for players against each other.

#include "simulation/units/unit_markers.h"
#include "starter_game/dice.h"
#include "starter_game/maps/contests.h"
#include "starter_game/maps/map_maker.h"
#include "starter_game/maps/maps.h"
#include "starter_game/maps/valley.h"
#include "starter_game/screens/menu_art.h"
#include "starter_game/texts.h"
#include "starter_game/units/army.h"

#include <algorithm>

namespace starter_game {

using namespace vask;

namespace {

constexpr army_row small_army[] = {
    {swordsman, 6, 0}, {swordsman, 5, 1.3}, {bowman, 5, 2.8}, {bomb_thrower, 2, 4.3}, {healer, 1, 5.6}};

// The Common: four camps round the middle of the plain, for every type of game between players.

constexpr double common_middle = 128;
struct quarter { // where a team's things lie: from the middle toward its camp
    double east, north;
    double x(double part) const { return common_middle + east * 30 * part; }
    double y(double part) const { return common_middle + north * 24 * part; }
};
constexpr quarter quarters[] = {{-1, -1}, {1, 1}, {1, -1}, {-1, 1}};

uint16_t add_flag(map_maker &map, scoring_type type, int16_t holder, double x, double y, int16_t number = NONE)
{
    return map.add(marker_scenery, holder, get_flag_tag(type, number), {x, y}, 8192, {.scoring_types = 1u << type});
}

// Places beside an army for units that its captain takes in exchange for others.
void add_reserve(map_maker &map, int16_t team, const place &front, angle facing)
{
    for (int32_t kind : {swordsman, bowman, bomb_thrower, healer})
        for (double aside : {-9.0, -7.5, 7.5, 9.0})
            map.add(marker_unit, team, unit_tags[kind][team], front.moved(facing, -1.5 * kind, aside), facing,
                {.flags = unit_marker_waits, .palette_flags = unit_palette_can_be_traded | unit_palette_prefers_veteran});
}

void add_contests(map_maker &map, int16_t team)
{
    constexpr uint32_t never_changes_hands = 0x2;
    const quarter &it = quarters[team];
    const angle facing = it.east < 0 ? facing_east : facing_west;
    for (scoring_type type : {scoring_capture_the_flag, scoring_balls_on_parade})
        add_flag(map, type, team, it.x(0.88), it.y(0.88));
    for (scoring_type type : {scoring_territories, scoring_captures})
        add_flag(map, type, NONE, it.x(0.5), it.y(0.5));
    for (scoring_type type : {scoring_scavenger_hunt, scoring_flag_rally}) // between the camps
        add_flag(map, type, NONE, it.x(team < 2), it.y(team >= 2), team);
    map.get_marker(add_flag(map, scoring_stampede, team, it.x(-0.65), it.y(-0.65))).flags = never_changes_hands;

    map.add(marker_unit, team, unit_tags[healer][team % 2], {it.x(1.25), it.y(1)}, facing,
        {.flags = unit_marker_is_key_unit, .scoring_types = 1u << scoring_assassination});
    constexpr uint16_t wild = unit_palette_is_neutral | unit_palette_is_target | unit_palette_cannot_be_commanded;
    dice roll{static_cast<uint32_t>(80 + team)};
    for (int32_t i = 0; i < 6; ++i) {
        map.add(marker_unit, team, herd_unit, {it.x(1.3), it.y(1) + 1.2 * (i - 2.5)}, facing,
            {.flags = unit_marker_is_key_unit, .scoring_types = 1u << scoring_stampede});
        const double x = it.x(0.1 + 0.08 * i), y = it.y(roll(0.05, 0.6));
        map.add(marker_unit, 0, game_unit, {x, y}, static_cast<angle>(roll(0, 65535)),
            {.palette_flags = wild, .scoring_types = 1u << scoring_hunting});
    }
}

// The same in each quarter, so that no camp is the better one.
void add_groves(map_maker &map, const quarter &it)
{
    constexpr struct {
        double x, y, radius;
    } groves[] = {{17, 4, 4}, {6, 16, 4}, {38, 9, 6}, {17, 34, 6}, {50, 36, 9}};
    dice roll{79};
    for (int32_t y = 0; y < 48; ++y)
        for (int32_t x = 0; x < 62; ++x) {
            const double here_x = x + roll(0.2, 0.8), here_y = y + roll(0.2, 0.8), chance = roll(0, 1), kind = roll(0, 1);
            double wood = 0;
            for (const auto &grove : groves)
                wood = std::max(wood, get_mound(here_x, here_y, grove.x, grove.y, grove.radius + 1));
            const auto plant = [&](landmark what) {
                map.add_scenery(
                    what, {common_middle + it.east * here_x, common_middle + it.north * here_y}, static_cast<angle>(x * 9973));
            };
            if (chance < 0.22 * wood)
                plant(kind < 0.4 ? oak : kind < 0.7 ? birch : kind < 0.9 ? spruce : boulders);
            else if (chance > 0.95)
                plant(kind < 0.45 ? grass : kind < 0.75 ? tall_grass : kind < 0.95 ? daisies : bush);
        }
}

// For players against each other: equal armies on the two banks.
bool write_network_river(const land &ground)
{
    map_maker map("85gi"_tag, "two banks", ground, valley_landscape);
    map.header().flags = map_is_complete | map_supports_unit_trading | map_supports_veterans | 1u << scoring_body_count |
        1u << scoring_last_man_on_the_hill;
    map.add_army(0, full_army, {45, 63}, facing_east);
    map.add_army(1, full_army, {84, 64}, facing_west);
    add_reserve(map, 0, {45, 63}, facing_east);
    add_reserve(map, 1, {84, 64}, facing_west);
    add_flag(map, scoring_last_man_on_the_hill, NONE, get_river_x(ford_y), ford_y);
    furnish_valley(map);
    map.set_story(crossing_story, before_battle_art, after_battle_art);
    return map.write("Two Banks\nTwo equal armies, and a ford between them.");
}

bool write_common(const land &ground)
{
    map_maker map("comm"_tag, "common", ground, plain_landscape);
    map.header().flags = map_is_complete | map_supports_unit_trading | map_supports_veterans | ((1u << scoring_custom) - 1);
    map.header().team_count = std::size(quarters);
    for (int16_t team = 0; team < std::ssize(quarters); ++team) {
        const quarter &it = quarters[team];
        map.add_army(team, small_army, {it.x(1), it.y(1)}, it.east < 0 ? facing_east : facing_west);
        add_contests(map, team);
        add_groves(map, it);
    }
    for (scoring_type type : {scoring_steal_the_bacon, scoring_last_man_on_the_hill, scoring_territories, scoring_captures,
             scoring_king_of_the_hill})
        add_flag(map, type, NONE, common_middle, common_middle);
    return map.write("The Common\nFour camps, and open ground between them.");
}

// Where games through the online service begin, for as many as come.
bool write_muster(const land &ground)
{
    map_maker map("thhi"_tag, "muster", ground, plain_landscape);
    map.header().flags = map_is_complete | map_supports_unit_trading | map_supports_veterans | 1u << scoring_body_count |
        1u << scoring_last_man_on_the_hill;
    map.header().team_count = std::size(quarters);
    for (int16_t team = 0; team < std::ssize(quarters); ++team) {
        const quarter &it = quarters[team];
        map.add_army(team, full_army, {it.x(1), it.y(1)}, it.east < 0 ? facing_east : facing_west);
        add_groves(map, it);
    }
    add_flag(map, scoring_last_man_on_the_hill, NONE, common_middle, common_middle);
    return map.write("The Muster\nUp to four whole armies, and one flag in their midst.");
}

} // namespace

bool write_network_maps(const land &valley, const land &plain)
{
    return write_network_river(valley) && write_common(plain) && write_muster(plain);
}

} // namespace starter_game
