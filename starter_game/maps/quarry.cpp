// The last map of the campaign: the quarry's floor is held against waves from two galleries, three beacons open
// the palisade above the ramp, and behind it waits the captain.

#include "simulation/match/game_data.h"
#include "starter_game/cast.h"
#include "starter_game/maps/countryside.h"
#include "starter_game/maps/cues.h"
#include "starter_game/maps/maps.h"
#include "starter_game/maps/troops.h"
#include "starter_game/sounds/sounds.h"
#include "starter_game/texts.h"
#include "starter_game/units/effect_tags.h"
#include "starter_game/units/weapons.h"

#include <algorithm>
#include <cmath>

namespace starter_game {

using namespace vask;

namespace {

constexpr const char *pages =
    "The Quarry\n"
    "Hold the floor until help comes. Then keep a man at each of the three beacons, and kill the captain behind the palisade.\n"
    "Shoot the powder carriers before they reach your line.\n"
    "Light the three beacons, the sign to open the palisade: keep a man at each, all three at once.\n"
    "Break the line on the ramp, go through the gate, and kill their captain at the tower.\n"
    "With the death of your last man, the battle is lost.";
constexpr const char *hints =
    "The posts of a gallery glow before anybody comes out of it.\n"
    "A powder carrier who is shot takes his neighbours with him.\n"
    "Select a bomb thrower, press T and click: he throws a charge, which lies there until a blast sets it off.\n"
    "The rain puts a beacon out as soon as nobody tends it. One man is enough.\n"
    "Keep away from the ramp until its gate opens. The line there comes down if you hurt it: be ready, with charges on its "
    "way.";

// The land: a floor between cliffs, and a ramp up to a terrace.

constexpr double water_level = 120, size = 96, floor_height = 230, terrace_height = 760, cliff_height = 1500;
constexpr place middle = {48, 58}, galleries[] = {{23, 61}, {73, 61}}, beacons[] = {{35, 52}, {61, 52}, {48, 69}};
constexpr place ramp_head = {48, 35}, gate = {48, 30}, tower_yard = {48, 23}, pond = {36, 69};
constexpr site sites[] = {{tower, 48, 19}, {long_house, 40, 22}, {cottage, 56, 22}};

double get_wall_distance(double x, double y) // in cells; negative in the open
{
    const double dx = (x - middle.x) / 22, dy = (y - middle.y) / 17, aside = std::abs(x - middle.x);
    const double floor = (std::sqrt(dx * dx + dy * dy) - 1) * 18;
    const double gallery = std::max(std::abs(y - galleries[0].y) - 5.5, aside - 29);
    const double ramp = std::max(aside - 7, std::abs(y - 38) - 8), terrace = std::max(aside - 12, std::abs(y - 24) - 8.5);
    const double road = std::max(aside - 4, middle.y - y);
    return std::min({floor, gallery, ramp, terrace, road}) + 1.2 * (noise(x * 0.4, y * 0.4, 71) - 0.5);
}

double get_shore_distance(double x, double y)
{
    return std::sqrt((x - pond.x) * (x - pond.x) + 1.6 * (y - pond.y) * (y - pond.y)) - 4.5 + 2 * noise(x * 0.4, y * 0.4, 72);
}

double get_spoil(double x, double y) // the heaps that the beacons stand on
{
    double heap = 0;
    for (const place &it : beacons)
        heap = std::max(heap, smooth_step(6, 2, std::sqrt((x - it.x) * (x - it.x) + (y - it.y) * (y - it.y))));
    return heap;
}

double get_height(double x, double y)
{
    const double open = floor_height + (terrace_height - floor_height) * smooth_step(46, 34, y) + 260 * get_spoil(x, y) +
        50 * noise(x * 0.2, y * 0.2, 73) * smooth_step(34, 40, y);
    const double top = cliff_height + 350 * rough_noise(x * 0.1, y * 0.1, 74, 3) + 300 * smooth_step(46, 34, y);
    const double wall = get_wall_distance(x, y); // it was cut in two steps
    const double height = open + (top - open) * (0.6 * smooth_step(0, 1.4, wall) + 0.4 * smooth_step(3, 4.4, wall));
    return -60 + (height + 60) * smooth_step(-2.5, 1, get_shore_distance(x, y));
}

double get_road_distance(double x, double y)
{
    const double to_the_top =
        std::abs(x - middle.x - 1.2 * sine(y * 9) * smooth_step(34, 44, y)) + std::max(tower_yard.y - y, 0.0);
    const double across = std::abs(y - galleries[0].y - sine(x * 11)) + std::max(std::abs(x - middle.x) - 28, 0.0);
    return std::min(to_the_top, across);
}

double get_way(double x, double y)
{
    return smooth_step(1.3, 0.8, get_road_distance(x, y) + 0.4 * noise(x * 2.5, y * 2.5, 41)) * (1 - get_spoil(x, y));
}

ground_cover get_cover(double x, double y)
{
    const double wall = get_wall_distance(x, y), way = get_way(x, y), patches = rough_noise(x * 0.16, y * 0.16, 75, 3);
    const double worked = smooth_step(6, 4, wall);
    return {.road = std::max(way, 0.55 * worked * smooth_step(0.62, 0.4, patches)),
        .forest = smooth_step(6, 9, wall) * smooth_step(0.4, 0.55, rough_noise(x * 0.1, y * 0.1, 76, 3)),
        .stones = (1 - way) * worked *
            std::max({0.75 * smooth_step(0.58, 0.36, patches), 0.8 * get_spoil(x, y), 0.8 * smooth_step(-3, -0.5, wall)}),
        .rock = worked * smooth_step(-1, 0.5, wall),
        .shade = get_house_shade(sites, x, y),
        .ruts = get_ruts(get_road_distance(x, y), x, y) * way};
}

constexpr growth_plan growth = {.get_water_distance = get_shore_distance,
    .get_way = [](double x, double y) { return std::max(get_way(x, y), get_cover(x, y).stones > 0.3 ? 0.1 : 0); },
    .is_cleared = [](double x, double y) { return get_wall_distance(x, y) < 5; },
    .has_reeds = [](double, double) { return true; }};

// The result names the gate in the palisade.
uint16_t furnish(map_maker &map)
{
    for (double y = 0; y < size; ++y)
        for (double x = 0; x < size; ++x)
            if (get_wall_distance(x + 0.5, y + 0.5) > 0.3)
                map.set_terrain(terrain_walking_impassable, {x, y}, {x + 1, y + 1});
    constexpr thing things[] = {{boulders, {31, 56}}, {boulders, {65, 67}, 9000}, {boulders, {57, 71}, 20000},
        {boulders, {39, 45}, 30000}, {boulders, {58, 45.5}, 40000}, {rock, {42, 55}}, {rock, {55, 64}, 9000},
        {rock, {30, 65}, 5000}, {rock, {66, 56}, 25000}, {barrel, {43.2, 24}}, {barrel, {43.8, 24.5}, 9000},
        {barrel, {53.5, 24}}, {haystack, {57, 26}}, {signpost, {51, 78}, facing_north}};
    add_things(map, things);
    add_growth(map, growth);
    add_creatures(map, crow_unit, 6, middle, 14);
    map.add_fire(camp_fire, {41.5, 26}, true);
    for (double aside = 3; aside <= 13; aside += 2)
        for (const double side : {-aside, aside})
            map.add_model(stockade_model, gate.moved(facing_east, side));
    return map.add_model_animation(palisade_animation, gate);
}

// The waves.

struct wave {
    int32_t gallery;
    int32_t swords, bows, carriers;
};

class siege {
public:
    explicit siege(map_maker &for_map) : map(for_map)
    {
        for (int32_t i = 0; i < 2; ++i)
            for (const double aside : {-3, 3})
                posts[i].push_back(map.add_model(gate_post_model, galleries[i].moved(facing_south, aside)));
    }

    // The cue is their end; or, should the player stand in the gallery or take his time, a minute and a half.
    cue send(const cue &before, std::initializer_list<wave> waves)
    {
        cue beaten = before.play(horn_sound);
        for (const wave &it : waves) {
            const cue gone = send_through_gallery(before, it);
            beaten = beaten.when("this wave too");
            beaten->actions(only_after, {gone});
        }
        return beaten.or_else(before.wait(90));
    }

private:
    map_maker &map;
    marker_list posts[2];

    cue send_through_gallery(const cue &before, const wave &it)
    {
        const place &at = galleries[it.gallery];
        const angle facing = it.gallery ? facing_west : facing_east;
        marker_list fighters;
        for (int32_t i = 0; i < it.swords + 2; ++i) // the last two come on hard levels only
            fighters.push_back(map.add(marker_unit, enemy_team, enemy(swordsman), at.moved(facing, 2 - i / 3, i % 3 - 1),
                facing, i < it.swords ? comes_later : comes_later_on_hard_levels));
        fighters = fighters + map.add_row(enemy_team, enemy(bowman), it.bows, at.moved(facing, -2), facing, comes_later);
        const marker_list carriers =
            map.add_row(enemy_team, powder_carrier_unit, it.carriers, at.moved(facing, 5), facing, comes_later);

        const cue members = before.spare(no_tag, "wave"), gate_action = before.keep("knot"_tag, "gallery");
        const cue out = before.spare("tuni"_tag, "they are out");
        members->units("subj"_tag, fighters + carriers);
        gate_action->models("mode"_tag, posts[it.gallery]).point("cent"_tag, at).distance("radi"_tag, cells(1.5));
        gate_action->real("dura"_tag, 4).actions("wave"_tag, {members}).actions("acow"_tag, {out});
        out.wait(carriers.empty() ? 0 : 3).charge(fighters);
        if (!carriers.empty())
            out.keep("suic"_tag, "powder carriers")->units("subj"_tag, carriers).flag("dumb"_tag).integer("deth"_tag, 2);
        return out.when_gone(fighters + carriers);
    }
};

// The beacons.

void start_storm(map_maker &map, const cue &now)
{
    const uint16_t sky = map.add_sound_source(storm_ambience, middle, false);
    now.play(thunder_sound).then("ambi"_tag, "storm")->sound_sources("subj"_tag, {sky}).real("volu"_tag, 1).real("dura"_tag, 8);
    now.then("part"_tag, "rain")->flag("swit"_tag);
}

// The cue is that all three burn.
cue tend_beacons(map_maker &map, const cue &now, const marker_list &army)
{
    const cue lock = now.keep("lock"_tag, "three beacons");
    std::vector<action_label> keys, kindlings, quenchings;
    for (const place &at : beacons) {
        const marker_list basket = {map.add_model(beacon_model, at)}, fire = {map.add_fire(beacon_fire, at, false)};
        const auto set_look = [&](bool is_lit) {
            const cue flames = now.spare("lpgr"_tag, "flames"), look = now.spare("moef"_tag, "glow");
            look->models("mode"_tag, basket).integer("newp"_tag, is_lit).real("dura"_tag, 0.1);
            flames->local_projectile_groups("grou"_tag, fire)
                .flag("__on"_tag)
                .real("opac"_tag, is_lit)
                .actions(triggers_first, {look});
            return flames;
        };
        const cue key = now.spare("tuni"_tag, "a man is there");
        key->units("subj"_tag, army).point("radi"_tag, at).distance("crad"_tag, cells(4)).integer(more_than, 0);
        keys.push_back(key);
        kindlings.push_back(set_look(true));
        quenchings.push_back(set_look(false));
    }
    const cue opens = now.spare("acli"_tag, "the lock opens"), all_burn = now.spare("tuni"_tag, "all three burn");
    opens->actions("acti"_tag, {all_burn}).actions("deac"_tag, {lock});
    lock->actions("keys"_tag, keys).actions("acti"_tag, kindlings).actions("deac"_tag, quenchings);
    lock->actions(string_to_tag("3"), {opens});
    return all_burn;
}

// The ramp and the terrace.

marker_list add_enemies(map_maker &map, tag unit, int32_t count, const place &at, const marker_options &options = {})
{
    return map.add_row(enemy_team, unit, count, at, facing_south, options);
}

void hold_ramp(map_maker &map, const cue &start)
{
    constexpr place front = {48, 37}, back = {48, 34};
    const cue swords = start.spare(no_tag, "swords"), bows = start.spare(no_tag, "bows");
    swords->units("subj"_tag,
        join({add_enemies(map, enemy(swordsman), 6, front), add_enemies(map, enemy(swordsman), 3, {48, 35.7}),
            add_enemies(map, enemy(swordsman), 3, {48, 38.3}, on_hard_levels)}));
    bows->units("subj"_tag, add_enemies(map, enemy(bowman), 4, back));
    const cue legion = start.keep("legi"_tag, "the line on the ramp");
    legion->points("line"_tag, {front.moved(facing_north, 0.5), front})
        .point("cent"_tag, front)
        .facing("faci"_tag, facing_south);
    legion->integer("coun"_tag, 2).actions("grun"_tag, {swords, bows}).points("grce"_tag, {front, back});
    legion->facings("grfa"_tag, {facing_south, facing_south})
        .integers("grfo"_tag, {formation_short_line, formation_short_line});
    legion->distance("vira"_tag, cells(16))
        .distances("atra"_tag, {cells(8), cells(14)})
        .real("pora"_tag, 0.1)
        .real("vide"_tag, 0.1);
}

void strike_tower(map_maker &map, const cue &now, uint16_t tower_model)
{
    const place at = {sites[0].x, sites[0].y};
    const cue struck = now.play(thunder_sound).light({map.add_fire(tower_fire, at, false)});
    struck.then("obmo"_tag, "shake")->integer("mode"_tag, NONE).flag("shak"_tag).real("dura"_tag, 2).distance("inte"_tag, 90);
    struck.then("moef"_tag, "it burns")
        ->models("mode"_tag, {tower_model})
        .integer("newp"_tag, burnt_building)
        .real("dura"_tag, 6);
}

// They have lifted the bar. Through their eyes the player sees the terrace.
void free_salters(map_maker &map, const cue &now)
{
    const marker_list salters = map.add_row(own_team, porter_unit, 3, {52.5, 18.5}, facing_south, comes_later);
    now.bring_in(salters)
        .then("ctrl"_tag, "left alone")
        ->units("subj"_tag, salters)
        .flag(cannot_be_commanded)
        .flag(is_no_target);
}

// The cue is the captain's fall.
cue hold_terrace(map_maker &map, const cue &opened)
{
    constexpr place front = {48, 25.5};
    const marker_list captain = add_enemies(map, captain_unit, 1, tower_yard, comes_later),
                      guards = add_enemies(map, enemy(swordsman), 4, front, comes_later),
                      mender = add_enemies(map, enemy(healer), 1, {51, 22}, comes_later),
                      sentries = join({add_enemies(map, enemy(bowman), 2, {44.5, 25}, comes_later),
                          add_enemies(map, enemy(bowman), 2, {52, 25}, comes_later)});
    const cue there = opened.bring_in(captain + guards + mender + sentries);
    there.guard(guards, front, facing_south, 4);
    there.guard(captain, tower_yard, facing_south, 5);
    there.keep("sham"_tag, "healer")
        ->delay(120)
        .units("subj"_tag, mender)
        .units("ally"_tag, captain + guards)
        .real("<vit"_tag, 0.5);

    const uint16_t cloud = map.add_sound_source(storm_ambience, {48, 27}, false);
    map.get_marker(cloud).location.z += cells(7);
    const cue bolt = there.wait(2).keep("ligh"_tag, "lightning");
    bolt->delay(4 * ticks_per_second, 10 * ticks_per_second).no_first_delay();
    bolt->units("subj"_tag, sentries).sound_sources("soun"_tag, {cloud});
    bolt->distance("radi"_tag, cells(30)).projectile("proj"_tag, called_lightning);
    return there.when_gone(captain);
}

} // namespace

const land_plan &get_quarry()
{
    static constexpr land_plan plan = {3, 3, water_level, get_height, get_cover};
    return plan;
}

bool write_quarry(const land &quarry)
{
    map_maker map(quarry_map, "3 quarry", quarry, quarry_landscape);
    map.header().left_inset = map.header().right_inset = 30;
    map.header().top_inset = 26;
    map.set_story(quarry_story, before_quarry_art, after_quarry_art);
    map.add_weather(downpour, breeze);
    const uint16_t palisade = furnish(map), tower_model = add_houses(map, sites)[0];
    constexpr army_row helpers[] = {{swordsman, 3, 0}, {swordsman, 3, 1.3}, {bowman, 3, 2.6}};
    const marker_list first = map.add_army(own_team, full_army, {48, 58}, facing_north),
                      help = map.add_rows(own_team, helpers, {48, 86}, facing_north, veterans_come_later), army = first + help;

    const cue start = cue::at_start(map.script);
    start.play_music().wait(1).pass_by(ramp_head, facing_north, 11).show({48, 60}, facing_north, 11);
    hold_ramp(map, start);

    siege waves(map);
    cue now = waves.send(start.wait(25), {{0, 6, 0, 0}});
    now = waves.send(now.wait(10), {{1, 5, 3, 0}});
    now = waves.send(now.wait(12).turn_page(), {{0, 4, 0, 3}});
    now = waves.send(now.wait(12), {{0, 4, 2, 0}, {1, 3, 0, 2}});

    now = now.wait(4).turn_page();
    start_storm(map, now);
    now.reinforce(help).march(help, {48, 74}, facing_north, formation_box);
    const cue last_wave_is_over = waves.send(now.wait(8), {{1, 4, 0, 0}});
    const cue too_few = now.wait(25).when_fewer(army, std::size(beacons)); // they could never open the gate
    now = tend_beacons(map, now, army).or_else(too_few).when("the camera leaves no fight behind");
    now->actions(only_after, {last_wave_is_over});
    now = now.turn_page().play_music().show({48, 27}, facing_north).wait(2);
    now.then("anim"_tag, "the gate opens")->model_animations("subj"_tag, {palisade}).flag("stfo"_tag);
    free_salters(map, now);
    const cue at_tower = now.wait(4).show({48, 15}, facing_north, 8); // from so close that its top is in view
    strike_tower(map, at_tower.wait(2), tower_model);                 // the shake ends a flight
    at_tower.wait(7).show({48, 44}, facing_north, 24);
    const cue fall = hold_terrace(map, now);
    fall.win();
    start.when_gone(army).lose(fall);
    return map.set_hints(hints) && map.write(pages);
}

} // namespace starter_game
