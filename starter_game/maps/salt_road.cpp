// The second map of the campaign: a guide leads the army along a road through the woods, past a burnt inn and
// a mere, and through a gorge to the salt works.

#include "starter_game/cast.h"
#include "starter_game/maps/contests.h"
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
    "The Salt Road\n"
    "Follow the guide, and bring him to the salt works alive: without him, the battle is lost. He goes on when your men come "
    "up to him.\n"
    "Clear the burnt inn. Powder lies about there: shoot first, and don't crowd.\n"
    "Heal the wounded, close up, and go on together. Leave nobody to walk alone.\n"
    "Save the runner from the salt works, who hides in the reeds by the mere. If he lives, he will bring help.\n"
    "Go through the gorge, with the guide among your men.\n"
    "Lead the guide on to the salt works.\n"
    "With the death of the guide, or of the last soldier who guards him, the battle is lost.";
constexpr const char *hints =
    "The guide waits for you. There is time to heal the wounded after each fight, and him too.\n"
    "Scouts run from you, and lead whoever follows them into the next fight. Let them run, and stay together.\n"
    "A looter who has found a charge throws it into the thickest crowd. Shoot him first.\n"
    "Stalkers keep away from a crowd. Wait for your throwers and porters, who are slow.\n"
    "The heights west of the gorge can be climbed from the north. Go up with everybody: the view is better there.";

// The land.

constexpr double water_level = 120, size = 128;
constexpr place first_mile = {42, 26}, clearing = {66, 40}, inn = {88, 56}, mere = {64, 79}, gorge = {43, 85},
                works = {46, 104};
constexpr place corners[] = {{30, 0}, {36, 16}, {44, 30}, {56, 38}, {72, 39}, {87, 46}, {88, 62}, {74, 69}, {56, 67}, {43, 72},
    {42, 84}, {44, 96}, {47, 106}, {54, 128}};
constexpr site sites[] = {
    {long_house, 94, 55}, {cottage, 93, 61}, {long_house, 53, 103}, {cottage, 41, 105}, {cottage, 52, 108}, {tower, 40, 101}};

double get_road_distance(double x, double y)
{
    static const trail road(corners);
    return road.get_distance(x, y);
}

double get_way(double x, double y)
{
    return smooth_step(1.3, 0.85, get_road_distance(x, y) + 0.35 * noise(x * 2.5, y * 2.5, 41));
}

double get_shore_distance(double x, double y)
{
    const double dx = (x - mere.x) / 1.5, dy = y - mere.y;
    return std::sqrt(dx * dx + dy * dy) - 6.5 + 3 * noise(x * 0.22, y * 0.22, 61);
}

double get_glade(double x, double y)
{
    return std::max({get_mound(x, y, clearing.x, clearing.y, 12), get_mound(x, y, inn.x, inn.y, 10),
        get_mound(x, y, first_mile.x, first_mile.y - 2, 9), get_mound(x, y, works.x, works.y, 11)});
}

double get_ridge(double x, double y) // which the gorge cuts through
{
    const double ragged = 3 * noise(x * 0.3, y * 0.3, 62);
    return smooth_step(10, 6.5, std::abs(y - gorge.y - 1) + ragged - 1.5) * smooth_step(60, 56, x + ragged);
}

// From the foot of the gorge's cliffs; negative on the road's side. An army in most of its formations fits between them:
// men whose places lie on the heights would climb there alone.
double get_wall_distance(double x, double y) { return get_road_distance(x, y) + 0.9 * noise(x * 0.5, y * 0.5, 65) - 7.5; }

double get_height(double x, double y)
{
    const double from_road = get_road_distance(x, y), shore = get_shore_distance(x, y);
    const double hills = 900 * smooth_step(0.4, 0.8, rough_noise(x * 0.06, y * 0.06, 63, 2)) * smooth_step(4, 15, from_road);
    const double swells = 170 * rough_noise(x * 0.11, y * 0.11, 64, 3) * (1 - get_yard(sites, x, y));
    const double ridge = get_ridge(x, y);
    double height = 190 + (swells + hills * (1 - get_glade(x, y)) * (1 - ridge)) * smooth_step(0, 7, shore);
    height += 1150 * ridge * smooth_step(-0.8, 0.8, get_wall_distance(x, y));
    height += get_rim(x, y, size) * (1 - ridge) * (900 + 500 * noise(x * 0.5, y * 0.5, 14)) * smooth_step(2, 7, from_road);
    return -140 + (height + 140) * smooth_step(-4, 1.2, shore);
}

ground_cover get_cover(double x, double y)
{
    const double from_road = get_road_distance(x, y), ridge = get_ridge(x, y), yard = get_yard(sites, x, y);
    const double way = get_way(x, y);
    return {.road = std::max(way, 0.5 * smooth_step(0.75, 1, yard + 0.25 * (noise(x * 1.3, y * 1.3, 42) - 0.5))),
        .forest = smooth_step(0.26, 0.42, rough_noise(x * 0.1, y * 0.1, 66, 3)) * smooth_step(3, 5, from_road) *
            smooth_step(22, 14, from_road) * smooth_step(0.3, 0.1, get_glade(x, y)) * (1 - ridge) *
            smooth_step(2, 5, get_shore_distance(x, y)),
        .stones = (1 - way) *
            std::max(0.6 * ridge * smooth_step(5, 3, from_road), smooth_step(0.55, 0.9, get_mound(x, y, 58, 100, 6))),
        .rock = std::max(ridge * smooth_step(3, 5, from_road), get_rim(x, y, size)) *
            smooth_step(0.3, 0.6, rough_noise(x * 0.3, y * 0.3, 44, 3)),
        .shade = get_house_shade(sites, x, y),
        .ruts = get_ruts(from_road, x, y) * way};
}

constexpr growth_plan growth = {.get_water_distance = get_shore_distance,
    .get_way = get_way,
    .is_cleared =
        [](double x, double y) {
            return get_glade(x, y) > 0.3 || get_road_distance(x, y) < 3.5 || get_yard(sites, x, y) > 0.9;
        },
    .has_reeds = [](double, double) { return true; },
    .least_gap = 3};

void close_cliffs(map_maker &map) // along the road through the gorge, but not round its mouth, where the heights can be climbed
{
    for (double y = 0; y < size; ++y)
        for (double x = 0; x < size; ++x)
            if (std::abs(x + 0.5 - gorge.x) < 10 && get_ridge(x + 0.5, y + 0.5) > 0.3 &&
                std::abs(get_wall_distance(x + 0.5, y + 0.5) - 0.7) < 1.7)
                map.set_terrain(terrain_walking_impassable, {x, y}, {x + 1, y + 1});
}

void furnish(map_maker &map, const cue &start)
{
    constexpr thing things[] = {{signpost, {47.5, 28}, facing_east}, {grave, {60, 33.5}}, {grave, {61.2, 33.3}, 2000},
        {barrel, {91.4, 57.5}}, {barrel, {91, 58.2}, 9000}, {haystack, {99, 59}}, {signpost, {85, 48}, facing_south},
        {barrel, {50.4, 101.3}}, {barrel, {51.1, 101.1}, 7000}, {barrel, {51.8, 101.4}, 20000}, {barrel, {56, 102}},
        {barrel, {56.3, 102.7}, 4000}, {haystack, {42, 108}}, {boulders, {38.5, 74}}, {boulders, {48, 75}, 9000}};
    const marker_list houses = add_houses(map, sites);
    start.then("moef"_tag, "the inn is burnt")
        ->models("mode"_tag, {houses[0]})
        .integer("newp"_tag, burnt_building)
        .real("dura"_tag, 0.1);
    add_things(map, things);
    map.add_fire(camp_fire, {93, 53.4}, true);
    map.add_fire(camp_fire, {49, 105}, true);
    add_growth(map, growth);
    map.add_sound_source(river_ambience, mere);
    // The guide would hide from the creatures of another team.
    add_creatures(map, deer_unit, 4, {52, 31}, 2, nobodys);
    add_creatures(map, deer_unit, 3, {77, 76}, 1.5, nobodys);
    add_creatures(map, crow_unit, 6, {70, 60}, 14, nobodys);
    add_creatures(map, hen_unit, 4, {47, 107}, 1.5, nobodys);
    add_creatures(map, villager_unit, 2, {52, 112}, 1, nobodys);
}

// The story.

constexpr army_row escort[] = {
    {swordsman, 6, 0}, {swordsman, 6, 1.3}, {bowman, 7, 2.8}, {bomb_thrower, 2, 4.3}, {healer, 2, 5.6}};
constexpr angle down_the_road = 9000;

marker_list add_enemies(
    map_maker &map, figure_kind kind, int32_t count, const place &at, const marker_options &options = comes_later)
{
    return map.add_row(enemy_team, enemy(kind), count, at, facing_north, options);
}

void lead_the_way(map_maker &map, const cue &start, const marker_list &guide, const marker_list &soldiers)
{
    const cue leading = start.keep("lead"_tag, "guide");
    leading->units("subj"_tag, soldiers).units("lead"_tag, guide).integer("type"_tag, 0);
    leading->distance("mira"_tag, cells(4)).distance("dera"_tag, cells(5)).distance("mara"_tag, cells(8));
    leading->distance("rata"_tag, cells(4)).distance("mrbf"_tag, cells(12)).distance("flra"_tag, cells(4));
    leading->points("wayp"_tag,
        {place{47, 32}, place{56, 37}, clearing, place{77, 41}, place{85, 48}, place{87, 58}, place{80, 66}, place{69, 68},
            place{57, 68}, place{46, 72}, place{42, 80}, place{43, 90}, place{45, 98}, works});

    const marker_list porters =
        map.add_row(own_team, porter_unit, 3, first_mile.moved(down_the_road, -7), down_the_road, takes_no_orders);
    start.keep("foll"_tag, "porters")->units("subj"_tag, porters).units("obje"_tag, guide).distance("fora"_tag, cells(8));
}

// What is left of the raiders' herds.
void let_sheep_stray(map_maker &map, const cue &start)
{
    const marker_list sheep = map.add_row(own_team, game_unit, 5, {58, 40}, facing_east, nobodys);
    start.then("ctrl"_tag, "nobody hunts them")->units("subj"_tag, sheep).flag(is_no_target);
    start.keep("mean"_tag, "strays")
        ->units("subj"_tag, sheep)
        .points("wayp"_tag, {place{58, 40}, clearing, place{72, 36}})
        .flag("thre"_tag);
}

// They keep their distance until the horn calls them to the fight.
void send_scouts(map_maker &map, const cue &start, const cue &horn)
{
    constexpr place middle = {64, 39};
    const marker_list scouts = add_enemies(map, bowman, 3, middle, {});
    const cue squad = start.spare("squa"_tag, "scouts"), route = start.spare("plsc"_tag, "along the road");
    squad->units("subj"_tag, scouts).point("cent"_tag, middle);
    squad->facing("faci"_tag, 0).integer("form"_tag, formation_loose_line);
    route->distances("radi"_tag, {cells(10), cells(18)})
        .points("wayp"_tag, {middle, place{55, 36}, place{74, 40}})
        .flag("loop"_tag);
    const cue platoon = start.keep("plat"_tag, "scouting");
    platoon->actions("stat"_tag, {route})
        .actions("init"_tag, {squad})
        .point("cent"_tag, middle)
        .facing("faci"_tag, facing_east);
    horn.stop({platoon}).charge(scouts);
}

// A band comes up the road, parts to both sides of the clearing, and closes in. The cue is their horn.
cue close_pincers(map_maker &map, const cue &start, const marker_list &soldiers)
{
    const marker_list band = join({add_enemies(map, swordsman, 3, {84, 46}), add_enemies(map, swordsman, 3, {85, 47.5}),
        add_enemies(map, swordsman, 2, {86, 49}, comes_later_on_hard_levels)});
    const cue come = start.when_near(soldiers, clearing, 12).bring_in(band), split = start.spare("spup"_tag, "to both sides");
    split->integers("thre"_tag, {0}).field_names("setu"_tag, {"wing"_tag, "wing"_tag});
    std::vector<action_label> wings;
    for (const place &post : {place{68, 34}, place{68, 46}}) {
        const cue wing = start.spare(no_tag, "wing");
        wing->point("deci"_tag, post).actions("init"_tag, {start.make_guard_state(post, facing_west, 6)});
        if (wings.empty())
            wing->real("coun"_tag, 0.5);
        wings.push_back(wing);
    }
    split->actions("wing"_tag, wings);
    const cue group = come.keep("grou"_tag, "band");
    group->units("subj"_tag, band).actions("stat"_tag, {split});
    const cue horn = come.wait(20).stop({group}).play(horn_sound);
    horn.charge(band);
    return horn;
}

// The cue is the end of its guards.
cue loot_inn(map_maker &map, const cue &near)
{
    for (const place &at : {place{89, 54}, place{90.3, 55}, place{88.6, 55.8}, place{90.2, 56.6}})
        map.add(marker_projectile, enemy_team, carried_bomb, at);
    constexpr place yard = {88, 55}, back = {88, 59};
    const marker_list looters = join({map.add_row(enemy_team, looter_unit, 1, {89, 62}, facing_north, comes_later),
                          map.add_row(enemy_team, looter_unit, 1, {91, 62}, facing_north, comes_later_on_hard_levels)}),
                      swords = join({add_enemies(map, swordsman, 4, yard),
                          add_enemies(map, swordsman, 2, {88, 56.5}, comes_later_on_hard_levels)}),
                      bows = add_enemies(map, bowman, 2, back);
    const cue there = near.bring_in(looters + swords + bows);
    there.guard(swords, yard, facing_north, 6);
    there.guard(bows, back, facing_north, 8);
    const cue seen = there.when("they see us");
    seen->units("subj"_tag, swords).distance("clos"_tag, cells(11));
    seen.keep("girl"_tag, "looters")->units("subj"_tag, looters).distance("radi"_tag, cells(9)).distance("prra"_tag, cells(9));
    return there.when_gone(swords + bows);
}

void stalk(map_maker &map, const cue &passed)
{
    const marker_list stalkers =
        join({add_enemies(map, swordsman, 2, {74, 40}), add_enemies(map, swordsman, 2, {72, 39}, comes_later_on_hard_levels)});
    passed.keep("assa"_tag, "stalkers")->units("subj"_tag, stalkers).integer("dela"_tag, 6);
}

// The cue is the runner's escape.
cue hunt_runner(map_maker &map, const cue &near)
{
    constexpr place reeds_at = {57, 73};
    const marker_list runner = map.add_row(own_team, runner_unit, 1, reeds_at, facing_north, takes_no_orders),
                      hunters = join({add_enemies(map, swordsman, 4, {60, 68}), add_enemies(map, bowman, 1, {56, 67})});
    cue::at_start(map.script).then("ctrl"_tag, "he hides")->units("subj"_tag, runner).flag(is_invisible).flag(is_no_target);
    const cue there = near.bring_in(hunters), search = there.keep("invi"_tag, "search");
    search->units("invi"_tag, runner)
        .units("subj"_tag, hunters)
        .points("wayp"_tag, {place{63, 68}, place{55, 68}, place{59, 67}});
    const cue seen = there.when("they see us");
    seen->units("subj"_tag, hunters).distance("clos"_tag, cells(10)).flag("igin"_tag);
    seen.stop({search}).charge(hunters);

    const cue lives = there.when_gone(hunters).then("tuni"_tag, "he lives");
    lives->units("subj"_tag, runner).integer(more_than, 0);
    const cue out = lives.then("ctrl"_tag, "he comes out");
    out->units("subj"_tag, runner).flag(is_invisible, false);
    out.march(runner, {88, 56}, facing_north);
    return out.wait(16).take_out(runner);
}

// The cue is the end of it.
cue ambush_in_gorge(map_maker &map, const cue &start, const marker_list &soldiers)
{
    const marker_list heights = join({add_enemies(map, bowman, 1, {31, 87}), add_enemies(map, bowman, 2, {54, 87})}),
                      front = join({add_enemies(map, swordsman, 4, {45, 98}),
                          add_enemies(map, swordsman, 2, {45, 99.5}, comes_later_on_hard_levels),
                          add_enemies(map, swordsman, 2, {45, 101}, comes_later_on_hard_levels)}),
                      rear = join({add_enemies(map, swordsman, 2, {60, 68}),
                          add_enemies(map, swordsman, 1, {60, 66.5}, comes_later_on_hard_levels)});
    const cue shoot = start.spare("atta"_tag, "at whoever has entered"), entered = start.keep("geom"_tag, "in the gorge");
    entered->units("subj"_tag, soldiers).point("cent"_tag, gorge).distance("radi"_tag, cells(6));
    entered->field_name("insi"_tag, "obje"_tag)
        .actions("resu"_tag, {shoot})
        .integer("_max"_tag, 30)
        .actions(on_success, {shoot});
    shoot->units("subj"_tag, heights).flag("near"_tag);

    const cue sprung = entered.then("ctrl"_tag, "ambush");
    sprung->only_once().units("subj"_tag, heights + front + rear).flag("visi"_tag);
    sprung.play(horn_sound).play_music().charge(front + rear);
    return sprung.when_gone(front + rear);
}

} // namespace

const land_plan &get_woods()
{
    static constexpr land_plan plan = {4, 4, water_level, get_height, get_cover};
    return plan;
}

bool write_salt_road(const land &woods)
{
    map_maker map(salt_road_map, "2 salt road", woods, woods_landscape);
    map.header().next_mesh_on_success_tag = quarry_map;
    map.header().bottom_inset = 28;
    map.set_story(salt_road_story, before_salt_road_art, after_salt_road_art);
    map.header().wind_tag = breeze;
    const cue start = cue::at_start(map.script);
    furnish(map, start);
    close_cliffs(map);

    const marker_list guide =
        map.add_row(own_team, guide_unit, 1, first_mile.moved(down_the_road, 4), down_the_road, takes_no_orders);
    constexpr army_row helpers[] = {{swordsman, 4, 0}, {bowman, 2, 1.5}};
    const marker_list army = map.add_army(own_team, escort, first_mile, down_the_road),
                      help = map.add_rows(own_team, helpers, {76, 67}, facing_west, veterans_come_later),
                      soldiers = army + help;
    start.play_music();
    lead_the_way(map, start, guide, soldiers);

    let_sheep_stray(map, start);
    send_scouts(map, start, close_pincers(map, start, soldiers));
    // Whoever leaves the road still gets every page.
    const cue at_gorge = start.when_near(soldiers, {45, 73}, 8),
              at_mere = start.when_near(soldiers, {70, 70}, 14).or_else(at_gorge);
    const cue at_inn = start.when_near(soldiers, inn, 21).or_else(at_mere);
    const cue past_inn = loot_inn(map, at_inn).or_else(at_mere);
    stalk(map, past_inn);
    hunt_runner(map, at_mere).reinforce(help).march(help, {56, 67}, facing_west, formation_box); // short of the gorge
    const cue past_gorge = ambush_in_gorge(map, start, soldiers);
    for (const cue &reached : {at_inn, past_inn, at_mere, at_gorge, past_gorge})
        reached.turn_page().play(reminder_sound);
    // He keeps his distance from the men, and stays behind them if they have gone ahead.
    const cue arrival =
        start.when_near(guide, works, 10).or_else(start.when_near(soldiers, works, 6).when_near(guide, works, 15));
    arrival.win();
    start.when_gone(guide).or_else(start.when_gone(soldiers)).lose(arrival);
    return map.set_hints(hints) && map.write(pages);
}

} // namespace starter_game
