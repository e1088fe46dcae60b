// The first map of the campaign: the village is cleared, the river crossed, and the camp behind it broken.

#include "simulation/units/unit_commands.h"
#include "starter_game/cast.h"
#include "starter_game/maps/countryside.h"
#include "starter_game/maps/cues.h"
#include "starter_game/maps/maps.h"
#include "starter_game/maps/troops.h"
#include "starter_game/maps/valley.h"
#include "starter_game/screens/menu_art.h"
#include "starter_game/sounds/sounds.h"
#include "starter_game/texts.h"
#include "starter_game/units/effect_tags.h"

namespace starter_game {

using namespace vask;

namespace {

constexpr const char *pages =
    "The Crossing\n"
    "Drive the raiders out of the village, cross the river, take the watchtower, and break the camp south of it.\n"
    "Cross the river, by the bridge or by the ford, and take the watchtower.\n"
    "Break the camp south of the tower, where the smoke rises. Six men from the village come to help you.\n"
    "Leave nobody under arms on the far bank.\n"
    "With the death of your last man, the battle is lost.";
constexpr const char *hints =
    "A thrower who is ordered to attack will throw, whoever stands there. Left alone, he is more careful. Make the "
    "throwers a group of their own, and the healers too.\n"
    "Bowmen can reach the far bank from the near one. Whoever comes over to complain must come by the bridge or the ford.\n"
    "Expect company as soon as you are across. Bring everybody over before you go on.\n"
    "Their healer mends the tower's guards. Let your bowmen shoot him while your swords keep the guards busy.\n"
    "Whoever lives through this battle marches with you in the next, and fights the better for each enemy he has felled. Heal "
    "the wounded.";

constexpr place muster = {42, 67}, green = {49, 46}, tower_yard = {73, 45}, camp = {89, 66};

marker_list add_enemies(map_maker &map, figure_kind kind, int32_t count, const place &at, const marker_options &options = {})
{
    return map.add_row(enemy_team, enemy(kind), count, at, facing_west, options);
}

void add_life(map_maker &map)
{
    add_creatures(map, hen_unit, 6, green, 2.5);
    add_creatures(map, hen_unit, 2, {80, 48}, 1);
    add_creatures(map, villager_unit, 3, {34, 46}, 1.5);
    add_creatures(map, deer_unit, 4, {46, 88}, 2);
    add_creatures(map, crow_unit, 5, {70, 62}, 10);
}

marker_list raid_village(map_maker &map, const cue &start)
{
    const marker_list raiders = add_enemies(map, swordsman, 4, green);
    const cue looting = start.keep("wand"_tag, "after the hens");
    looting->delay(150).no_first_delay().units("subj"_tag, raiders).point("cent"_tag, green).distance("radi"_tag, cells(3.5));
    const cue seen = start.when("they see us");
    seen->units("subj"_tag, raiders).distance("clos"_tag, cells(11));
    seen.stop({looting}).charge(raiders);
    return raiders;
}

// Swords before bows, up and down the far bank.
marker_list patrol_bank(map_maker &map, const cue &start)
{
    constexpr place middle = {74, 62};
    const marker_list swords = add_enemies(map, swordsman, 4, middle), bows = add_enemies(map, bowman, 2, {76, 62});
    const auto make_squad = [&](const marker_list &units, double behind) {
        const cue squad = start.spare("squa"_tag, "squad");
        squad->units("subj"_tag, units).point("cent"_tag, middle.moved(facing_east, -behind));
        squad->facing("faci"_tag, 0).integer("form"_tag, formation_short_line);
        return squad;
    };
    const cue route = start.spare("plmo"_tag, "along the bank");
    route->distances("radi"_tag, {cells(8), cells(13)}).flag("loop"_tag);
    route->points("wayp"_tag, {place{70, 60}, place{67, 74}, place{68, 86}, place{69, 72}});
    const cue patrol = start.keep("plat"_tag, "patrol");
    patrol->actions("stat"_tag, {route}).actions("init"_tag, {make_squad(swords, 0), make_squad(bows, 2)});
    patrol->point("cent"_tag, middle).facing("faci"_tag, facing_east);
    return swords + bows;
}

marker_list guard_tower(map_maker &map, const cue &start)
{
    constexpr place behind = {76, 45};
    const marker_list swords = join({add_enemies(map, swordsman, 4, tower_yard),
                          add_enemies(map, swordsman, 3, {74, 45}, on_hard_levels)}),
                      bows = add_enemies(map, bowman, 2, behind), mender = add_enemies(map, healer, 1, {78, 45});
    start.guard(swords, tower_yard, facing_west, 7);
    start.guard(bows, behind, facing_west, 9);
    start.keep("sham"_tag, "healer")
        ->delay(90)
        .units("subj"_tag, mender)
        .units("ally"_tag, swords + bows)
        .real("<vit"_tag, 0.6);
    const cue alone = start.when_gone(swords + bows);
    alone.march(mender, {104, bridge_y}, facing_east);
    alone.wait(20).take_out(mender);
    return swords + bows;
}

// At one of the two crossings. If the player takes the other, they come after him when he nears the camp.
void lay_ambush(map_maker &map, const cue &start, const marker_list &army)
{
    constexpr struct {
        place crossing, hiding;
    } ambushes[] = {{{69, bridge_y}, {92, 48}}, {{63, ford_y}, {86, 91}}};
    const cue choice = start.then("acli"_tag, "bridge or ford");
    choice->flag("rand"_tag);
    for (const auto &it : ambushes) {
        const marker_list band =
            join({map.add_row(enemy_team, enemy(swordsman), 4, it.hiding, facing_north, comes_later), // along the way
                map.add_row(enemy_team, enemy(swordsman), 3, it.hiding.moved(facing_east, 6), facing_north,
                    comes_later_on_hard_levels)});
        const cue chosen = start.spare("tuni"_tag, "ambush");
        choice->actions("acti"_tag, {chosen});
        chosen.when_near(army, it.crossing, 4, 3)
            .or_else(chosen.when_near(army, camp, 12))
            .bring_in(band)
            .play(horn_sound)
            .charge(band);
    }
}

// The cue is their flight.
cue hold_camp(map_maker &map, const cue &start)
{
    constexpr thing things[] = {{haystack, {93, 63}}, {haystack, {93.5, 69}, 20000}, {barrel, {91, 64}},
        {barrel, {91.4, 64.6}, 9000}, {barrel, {91.2, 68.6}, 3000}, {fallen_log, {89.5, 61.6}, facing_south},
        {fallen_log, {89.5, 70.6}, facing_south}};
    add_things(map, things);
    for (const place &at : {place{90, 63}, place{90, 69.2}, place{94, 66}})
        map.add_fire(camp_fire, at, true);

    constexpr place front = {84, 65}, back = {87, 65};
    const marker_list swords = join(
                          {add_enemies(map, swordsman, 6, front), add_enemies(map, swordsman, 3, {85.3, 65}, on_hard_levels)}),
                      shots = join(
                          {add_enemies(map, bowman, 3, back), add_enemies(map, bomb_thrower, 1, {88.5, 65}, on_hard_levels),
                              add_enemies(map, bowman, 1, {87, 67}, on_hard_levels)}),
                      men = swords + shots;
    const cue swords_guard = start.guard(swords, front, facing_west, 6), shots_guard = start.guard(shots, back, facing_west, 9);

    const cue seen = start.when("they see us");
    seen->units("subj"_tag, swords).distance("clos"_tag, cells(17));
    seen.play_music().then("gene"_tag, "taunt")->units("subj"_tag, swords).integer("type"_tag, order_taunt);

    const cue beaten = start.when("they are beaten");
    beaten->units("subj"_tag, men).real("<vit"_tag, 0.35);
    const cue flight = beaten.stop({swords_guard, shots_guard}).keep("rout"_tag, "flight");
    flight->units("subj"_tag, men).points("dest"_tag, {place{108, 46}, place{108, 88}});
    beaten.wait(14).stop({flight}).take_out(men);
    return beaten;
}

} // namespace

bool write_crossing(const land &valley)
{
    map_maker map(crossing_map, "1 crossing", valley, valley_landscape);
    map.header().next_mesh_on_success_tag = salt_road_map;
    map.set_story(crossing_story, before_battle_art, after_battle_art);
    map.add_weather(showers, breeze);
    furnish_valley(map);
    add_life(map);
    constexpr angle toward_village = 53248;
    constexpr army_row rows[] = {{swordsman, 7, 0}, {swordsman, 7, 1.3}, {bowman, 9, 2.8}, {healer, 3, 4.3}};
    const marker_list militia = map.add_row(own_team, own(swordsman), 6, {42, 46}, facing_east, comes_later);
    const marker_list army = militia +
        join({map.add_rows(own_team, rows, muster, toward_village), // the throwers aside, so that no box catches them
            map.add_row(own_team, own(bomb_thrower), 2, muster.moved(toward_village, 2.5, 6.5), toward_village)});
    map.add_camera(own_team, muster.moved(toward_village, -2), toward_village);

    const cue start = cue::at_start(map.script);
    start.play_music().wait(1).pass_by({bridge_x, bridge_y}, facing_north, 15).show(muster, toward_village, 15);
    const marker_list raiders = raid_village(map, start), patrol = patrol_bank(map, start), guards = guard_tower(map, start);
    const cue flight = hold_camp(map, start);
    lay_ambush(map, start, army);

    const cue tower_is_taken =
        start.when_gone(raiders).turn_page().play(reminder_sound).when_gone(guards).turn_page().play(reminder_sound);
    tower_is_taken.reinforce(militia).march(militia, {70, 48}, facing_south, formation_box);
    const cue broken = tower_is_taken.when("the camp is broken");
    broken->actions(only_after, {flight});
    broken.turn_page().charge(patrol);
    const cue clear = broken.when("the bank is clear"), nearly_clear = broken.wait(45).when("nobody need search the woods");
    clear->integer("team"_tag, enemy_team).integer(exactly, 0);
    nearly_clear->integer("team"_tag, enemy_team).integer(fewer_than, 3);
    const cue victory = clear.or_else(nearly_clear);
    victory.win();
    start.when_gone(army).lose(victory);
    return map.set_hints(hints) && map.write(pages);
}

} // namespace starter_game
