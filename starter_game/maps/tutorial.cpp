// The training map: one lesson after the other in the meadow by the village, then a first fight at the bridge.
//
// While a lesson waits for an order, every other order is dropped. So no enemy is in play before the last
// one. Each kind of soldier only arrives for the lesson that needs him, and the others rest meanwhile.

#include "interface/tutorial_watcher.h"
#include "simulation/match/game_data.h"
#include "simulation/units/unit_commands.h"
#include "starter_game/cast.h"
#include "starter_game/maps/countryside.h"
#include "starter_game/maps/cues.h"
#include "starter_game/maps/maps.h"
#include "starter_game/maps/troops.h"
#include "starter_game/maps/valley.h"
#include "starter_game/sounds/sounds.h"
#include "starter_game/units/weapons.h"

namespace starter_game {

using namespace vask;

namespace {

// A page a lesson.
constexpr const char *pages =
    "Training\n"
    "So you are the new captain. First learn to look about you. Hold F8 to see your keys, then hold the one for Move Forward.\n"
    "Good. Hold Turn Left or Turn Right to turn your head. F8 shows these keys too.\n"
    "Hold Orbit Left or Orbit Right to circle round whatever you are looking at.\n"
    "Hold Zoom In to look closer, or Zoom Out to draw back.\n"
    "Press Tab for the overhead map. Click on it to go to a place. Then press Tab again to put it away.\n"
    "These five are yours. Hold the left mouse button and drag a box around all of them.\n"
    "Send them to the fire: click on the ground beside it.\n"
    "The number keys choose a formation. With the men selected, press 9 for the Vanguard, then click on the ground.\n"
    "When something with a fuse lands among them, there is no time for formations. Press B (Scatter), and they run apart.\n"
    "Here come three bowmen. Drag a box around them, then click on one of the straw men.\n"
    "The stout fellow throws bombs. Click on him. Then hold Ctrl and click on the ground between the straw men.\n"
    "He also carries charges, which lie still until a blast sets them off. Click on one of the three by the barrels, and he "
    "fetches it.\n"
    "Somebody stood too close. Click on the healer with the staff, press T (Special Ability), and click on the swordsman to "
    "the left of him.\n"
    "Raiders at the bridge, and these are not straw! Drag a box around your swordsmen and bowmen, then click on an enemy. "
    "Leave the thrower out of it: he hits friends too.\n"
    "That is all there is to it, except for the rest: G (Guard), for one, keeps swordsmen from running after everybody. "
    "New Game leads to the war, and the preferences set how hard it is.\n"
    "All your men are dead, and the battle is lost. Choose Tutorial in the main menu to try again.";

constexpr place drill_ground = {42, 62}, fire = {48, 58}, straw_men = {54, 65}, store = {46, 67}, challenge = {55, 53};

struct cast {
    marker_list swordsmen, bowmen, thrower, healer, wounded, straw, raiders, fires;
    marker_list get_men() const { return swordsmen + bowmen + thrower + healer + wounded; }
};

cast add_cast(map_maker &map)
{
    constexpr thing things[] = {{barrel, {45, 68.4}}, {barrel, {45.7, 68.8}, 9000}, {barrel, {47.2, 68.6}, 30000},
        {haystack, {56, 62.4}}, {fallen_log, {48.2, 56.6}, facing_south}, {stump, {49.4, 58.8}}};
    add_things(map, things);
    for (const double aside : {-0.9, 0.0, 0.9})
        map.add(marker_projectile, own_team, carried_bomb, store.moved(facing_south, 0, aside));
    add_creatures(map, hen_unit, 5, {48, 46}, 2);
    add_creatures(map, crow_unit, 3, {60, 60}, 8);
    map.add_camera(own_team, drill_ground, facing_east);
    return {.swordsmen = map.add_row(own_team, own(swordsman), 5, drill_ground, facing_east),
        .bowmen = map.add_row(own_team, own(bowman), 3, {39, 64}, facing_east, comes_later),
        .thrower = map.add_row(own_team, own(bomb_thrower), 1, {42, 61.5}, facing_east, comes_later),
        .healer = map.add_row(own_team, own(starter_game::healer), 1, {39, 61}, facing_east, comes_later),
        .wounded = map.add_row(own_team, own(swordsman), 1, {39, 63.5}, facing_east, comes_later),
        .straw = map.add_row(enemy_team, straw_unit, 4, straw_men, facing_west),
        .raiders = map.add_row(enemy_team, enemy(swordsman), 4, {70, bridge_y}, facing_west, comes_later),
        .fires = {map.add_fire(camp_fire, fire, false)}};
}

// It succeeds when the player does what it waits for. Anything else rings the reminder.
cue watch(const cue &before, watch_code code)
{
    const cue watcher = before.then("snif"_tag, "lesson"), reminder = before.spare("soun"_tag, "reminder");
    reminder->sound("soun"_tag, reminder_sound);
    watcher->integer("case"_tag, code)
        .integer("inde"_tag, ticks_per_second)
        .integers("time"_tag, {3 * ticks_per_second, 0})
        .actions(on_error, {reminder});
    if (code >= watch_stop)
        watcher->flag("nclr"_tag); // or other orders would get through until the next lesson
    return watcher;
}

cue set_commandable(const cue &before, const marker_list &units, bool is_commandable)
{
    const cue next = before.then("ctrl"_tag, "commandable");
    next->units("subj"_tag, units)
        .flag(cannot_be_commanded, !is_commandable)
        .flag("user"_tag, false); // the script may move them again
    return next;
}

cue teach_camera(cue now)
{
    for (const watch_code code : {watch_move, watch_turn, watch_orbit, watch_zoom})
        now = watch(now, code).wait(2).turn_page();

    // While the map is open, a click on it would take the next lesson out of sight.
    const cue map_is_open = watch(now, watch_overhead_map_key).wait(1).then("snif"_tag, "the map is open"),
              map_is_away = now.spare("tuni"_tag, "the map is put away");
    map_is_open->integer("case"_tag, watch_overhead_map_is_shown).stops(deactivates_on_failure);
    map_is_open->actions(on_failure, {map_is_away});
    return map_is_away.turn_page();
}

cue teach_marching(cue now, const cast &it)
{
    now = set_commandable(now.show({44, 61}, facing_east), it.swordsmen, true);
    watch(now, watch_movement);
    now = now.when("all are selected");
    now->units("subj"_tag, it.swordsmen).flag("sele"_tag);
    now = now.light(it.fires).turn_page();
    now = now.when_near(it.swordsmen, fire, 3.5, 2).turn_page();
    now = watch(now, watch_vanguard).wait(4).turn_page();
    return watch(now, watch_scatter).wait(3);
}

cue teach_shooting(cue now, const cast &it)
{
    set_commandable(now, it.swordsmen, false).march(it.swordsmen, {44, 56}, facing_east);
    now = now.show({47, 64}, facing_east).bring_in(it.bowmen);
    now.march(it.bowmen, {45, 64}, facing_east);
    watch(now.wait(2).turn_page(), watch_attack);
    now = now.wait(3).when_fewer(it.straw, static_cast<int32_t>(it.straw.size())).wait(1);

    now.then("gene"_tag, "cease fire")->units("subj"_tag, it.bowmen).integer("type"_tag, order_stop);
    now = set_commandable(now, it.bowmen, false).bring_in(it.thrower);
    now.march(it.thrower, {46, 61.5}, facing_east);
    return watch(now.wait(3).turn_page(), watch_attack_location).wait(7);
}

cue teach_fetching(cue now, const cast &it)
{
    now.then("ctrl"_tag, "room for a charge")->units("subj"_tag, it.thrower).integer("ammo"_tag, 0);
    now.then("gene"_tag, "no more bombs")->units("subj"_tag, it.thrower).integer("type"_tag, order_stop);
    now = now.show({47, 65}, facing_east).turn_page();
    const cue charges = now.keep("geom"_tag, "charges are left"), no_charges = now.spare("tuni"_tag, "no charge is left");
    charges->stops(deactivates_on_failure).field_name("type"_tag, carried_bomb).flag("_map"_tag);
    charges->field_name("insi"_tag, "left"_tag).actions(on_failure, {no_charges});
    return watch(now, watch_pick_up)
        .wait(5)
        .or_else(no_charges)
        .or_else(now.when_gone(it.thrower)); // all may have been blown up
}

cue teach_healing(cue now, const cast &it)
{
    now = set_commandable(now.bring_in(it.healer + it.wounded), it.thrower + it.wounded, false);
    now.then("ctrl"_tag, "wound")->units("subj"_tag, it.wounded).real("hefr"_tag, 0.2);
    now.march(it.healer, {43, 60.5}, facing_east);
    now.march(it.wounded, {43, 63.5}, facing_east);
    now = now.show({45, 62}, facing_east).wait(2).turn_page();
    watch(now, watch_special_attack_on_others);
    const cue healed = now.when("he is healed");
    healed->units("subj"_tag, it.wounded).real(">vit"_tag, 0.4);
    return healed.or_else(now.when_fewer(it.healer + it.wounded, 2)).wait(2);
}

cue fight(cue now, const cast &it)
{
    watch(now, watch_nothing);
    set_commandable(now.take_out(it.straw), it.get_men(), true);
    now = now.bring_in(it.raiders).play(horn_sound).turn_page().show({46, 59}, 57344);
    const cue arrived = now.march(it.raiders, challenge, facing_south);
    arrived.then("gene"_tag, "taunt")->only_once().units("subj"_tag, it.raiders).integer("type"_tag, order_taunt);
    now.wait(35).charge(it.raiders);
    return now.when_gone(it.raiders).turn_page().wait(3);
}

} // namespace

bool write_tutorial(const land &valley)
{
    map_maker map("mt00"_tag, "training", valley, valley_landscape);
    map.header().flags = map_is_single_player | map_is_complete | map_is_training_map | map_leaves_overhead_map_closed;
    furnish_valley(map);
    const cast it = add_cast(map);

    const cue start = cue::at_start(map.script);
    start.then("ctrl"_tag, "only when told")->units("subj"_tag, it.straw).flag(is_no_target);
    cue now = teach_camera(set_commandable(start, it.swordsmen, false));
    for (const auto lesson : {teach_marching, teach_shooting, teach_fetching, teach_healing})
        now = lesson(now, it);
    const cue victory = fight(now, it);
    victory.win();
    start.when_gone(it.get_men()).lose(victory);
    return map.write(pages);
}

} // namespace starter_game
