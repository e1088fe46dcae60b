#include "starter_game/maps/maps.h"

#include "starter_game/maps/cues.h"
#include "starter_game/maps/troops.h"
#include "starter_game/maps/valley.h"
#include "starter_game/units/effect_tags.h"

#include <algorithm>
#include <future>

namespace starter_game {

using namespace vask;

namespace {

// Plain: flat ground for large battles.

double get_plain_height(double x, double y)
{
    return 150 + 70 * rough_noise(x * 0.05, y * 0.05, 31, 3) + get_rim(x, y, 256) * 800;
}

ground_cover get_plain_cover(double x, double y)
{
    return {.forest = 0.6 * smooth_step(0.55, 0.7, rough_noise(x * 0.08, y * 0.08, 32, 3)), .rock = 0.8 * get_rim(x, y, 256)};
}

constexpr land_plan plain_plan = {8, 8, 0, get_plain_height, get_plain_cover};

// Two armies and no script but the end: for the command line and the benchmarks.
bool write_skirmish(map_maker &map, std::span<const army_row> rows, const place &west, const place &east, const char *texts)
{
    const cue start = cue::at_start(map.script);
    const auto when_beaten = [&](int16_t team) {
        const cue beaten = start.when("nobody is left");
        beaten->integer("team"_tag, team).integer(exactly, 0);
        return beaten;
    };
    map.add_army(own_team, rows, west, facing_east);
    map.add_army(enemy_team, rows, east, facing_west);
    const cue victory = when_beaten(enemy_team);
    victory.win();
    when_beaten(own_team).lose(victory);
    start.play_music();
    return map.write(texts);
}

bool write_river(const land &ground)
{
    map_maker map("rive"_tag, "river", ground, valley_landscape);
    map.add_weather(showers, breeze);
    furnish_valley(map);
    return write_skirmish(map, full_army, {45, 63}, {84, 64},
        "The River\nDefeat the army on the far bank.\nWith the death of your last man, the battle is lost.");
}

bool write_plain(const land &ground)
{
    map_maker map(plain_landscape, "plain400", ground, plain_landscape);
    constexpr army_row rows[] = {
        {swordsman, 50, 0}, {swordsman, 50, 2}, {bowman, 50, 4}, {bomb_thrower, 25, 6}, {healer, 25, 8}};
    return write_skirmish(map, rows, {112, 128}, {144, 128},
        "The Plain\nDefeat the other army.\nWith the death of your last man, the battle is lost.");
}

} // namespace

bool write_map_tags()
{
    const land valley(get_valley()), woods(get_woods()), quarry(get_quarry()), plain(plain_plan);
    struct landscape {
        tag code;
        const char *name;
        const land &ground;
        std::future<collection_contents> painted = std::async(std::launch::async, &land::paint, &ground);
    } landscapes[] = {{valley_landscape, "river", valley}, {woods_landscape, "woods", woods},
        {quarry_landscape, "quarry", quarry}, {plain_landscape, "plain400", plain}};
    return write_tutorial(valley) && write_crossing(valley) && write_salt_road(woods) && write_quarry(quarry) &&
        write_river(valley) && write_plain(plain) && write_network_maps(valley) &&
        std::ranges::all_of(
            landscapes, [](landscape &it) { return write_landscape(it.code, it.name, it.ground, it.painted.get()); });
}

} // namespace starter_game
