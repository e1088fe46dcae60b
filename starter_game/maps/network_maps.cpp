// The maps for players against each other.

#include "simulation/units/unit_markers.h"
#include "starter_game/maps/arenas.h"
#include "starter_game/maps/contests.h"
#include "starter_game/maps/maps.h"
#include "starter_game/maps/troops.h"
#include "starter_game/maps/valley.h"
#include "starter_game/screens/menu_art.h"
#include "starter_game/screens/story_art.h"
#include "starter_game/sounds/sounds.h"
#include "starter_game/units/army.h"
#include "starter_game/units/effect_tags.h"

#include <future>
#include <string>

namespace starter_game {

using namespace vask;

namespace {

constexpr uint32_t between_players = map_is_complete | map_supports_unit_trading | map_supports_veterans;

constexpr army_row camp_army[] = {
    {swordsman, 6, 0}, {swordsman, 6, 1.3}, {bowman, 6, 2.8}, {bomb_thrower, 2, 4.3}, {healer, 2, 5.6}};

// An army, and places in its rows and before it for the units that its captain takes in exchange for others: all of them lie
// in the opening view.
void add_trading_army(map_maker &map, int16_t team, std::span<const army_row> rows, const place &front, angle facing)
{
    constexpr marker_options reserve = {
        .flags = unit_marker_waits, .palette_flags = unit_palette_can_be_traded | unit_palette_prefers_veteran};
    const auto add_pair = [&](tag unit, double ahead, double aside) {
        for (const double side : {-1.0, 1.0})
            map.add(marker_unit, team, unit, front.moved(facing, ahead, side * aside), facing, reserve);
    };
    map.add_army(team, rows, front, facing);
    constexpr struct {
        figure_kind kind;
        size_t row;
        int32_t place; // beyond the row's end
    } at_the_ends[] = {
        {bowman, 0, 1}, {bowman, 1, 1}, {bomb_thrower, 3, 1}, {bomb_thrower, 3, 2}, {healer, 4, 1}, {healer, 4, 2}};
    for (const auto &it : at_the_ends)
        add_pair(unit_tags[it.kind][team % 2], -rows[it.row].distance,
            (rows[it.row].count - 1 + 2 * it.place) / 2.0 * space_in_a_row);
    for (const int32_t place : {0, 1})
        add_pair(unit_tags[swordsman][team % 2], 1.3, (place + 0.5) * space_in_a_row);
    add_pair(powder_carrier_unit, 1.3, 2.5 * space_in_a_row);
}

uint16_t add_flag(map_maker &map, scoring_type type, int16_t holder, const place &at, int16_t number = NONE)
{
    return map.add(marker_scenery, holder, get_flag_tag(type, number), at, 8192, {.scoring_types = 1u << type});
}

// An action of the script that starts others once, in games of one type.
void in_games_of(map_maker &map, scoring_type type, const std::vector<action_label> &started)
{
    map.script.add("ngty"_tag, "the type of game").starts_active().integer("type"_tag, type).actions(on_success, started);
}

// One that waits for a phase: 'plan' is over, or 'deth' has come.
script_action &wait_for_phase(map_maker &map, tag phase, const std::vector<action_label> &started)
{
    return map.script.add("plan"_tag, "the phase").stops(deactivates_on_success).flag(phase).actions(on_success, started);
}

// What every arena has, for all types of game but Stampede.

void add_flags(map_maker &map, const arena &in)
{
    for (const scoring_type type : {scoring_steal_the_bacon, scoring_last_man_on_the_hill, scoring_territories,
             scoring_captures, scoring_king_of_the_hill})
        add_flag(map, type, NONE, in.get_place(0, 0));
    for (int16_t camp = 0; camp < in.camps; ++camp) {
        const place lookout = in.get_border(camp, lookout_distance);
        for (const scoring_type type : {scoring_capture_the_flag, scoring_balls_on_parade})
            add_flag(map, type, camp, in.get_place(camp, army_distance - 3));
        for (const scoring_type type : {scoring_territories, scoring_captures})
            add_flag(map, type, NONE, lookout);
        for (const scoring_type type : {scoring_scavenger_hunt, scoring_flag_rally})
            add_flag(map, type, NONE, lookout, camp);
    }
}

// A flock on each knoll, which strays.
void add_game(map_maker &map, const arena &in)
{
    std::vector<action_label> straying;
    for (int32_t camp = 0; camp < in.camps; ++camp) {
        const place lookout = in.get_border(camp, lookout_distance);
        marker_list flock;
        for (int32_t i = 0; i < 6; ++i) {
            const auto facing = static_cast<angle>(in.get_facing(camp) + full_circle / 2 / in.camps + i * full_circle / 6);
            flock.push_back(map.add(marker_unit, 0, game_unit, lookout.moved(facing, 2.5), facing,
                {.palette_flags = nobodys.palette_flags | unit_palette_is_target, .scoring_types = 1u << scoring_hunting}));
        }
        straying.push_back(map.script.add("wand"_tag, "the flock strays")
                               .stops(deactivates_on_failure)
                               .delay(300, 150)
                               .units("subj"_tag, flock)
                               .point("cent"_tag, lookout)
                               .distance("radi"_tag, 8 * world_one));
    }
    in_games_of(map, scoring_hunting, straying);
}

// In a plain Battle each camp's captain comes late, with a few men.
void add_latecomers(map_maker &map, const arena &in)
{
    constexpr marker_options late = {.flags = unit_marker_waits, .scoring_types = 1u << scoring_custom};
    std::vector<action_label> arrivals;
    for (int16_t camp = 0; camp < in.camps; ++camp) {
        const angle facing = in.get_facing(camp);
        const marker_list captain = map.add_row(camp, camp_captain_unit, 1, in.get_place(camp, 42.5), facing, late);
        const marker_list band =
            captain + map.add_row(camp, latecomer_units[camp % 2], 4, in.get_place(camp, 43.7), facing, late);
        const action_label march = map.script.add("move"_tag, "they come forward")
                                       .delay(120)
                                       .units("subj"_tag, band)
                                       .point("wayp"_tag, in.get_place(camp, army_distance))
                                       .facing("fifa"_tag, facing)
                                       .flag("prta"_tag);
        arrivals.push_back(map.script.add("ctrl"_tag, "the captain comes")
                               .delay(120 * 30)
                               .units("subj"_tag, band)
                               .flag("visi"_tag)
                               .flag("rein"_tag)
                               .actions("acoe"_tag, {march}));
    }
    in_games_of(map, scoring_custom, {wait_for_phase(map, "plan"_tag, arrivals)});
}

void add_camps(map_maker &map, const arena &in)
{
    map.header().flags = between_players | map_scoring_types_mask;
    map.header().team_count = in.camps;
    for (int16_t camp = 0; camp < in.camps; ++camp) {
        add_trading_army(map, camp, camp_army, in.get_place(camp, army_distance), in.get_facing(camp));
        map.add_row(camp, camp_captain_unit, 1, in.get_place(camp, army_distance + 7), in.get_facing(camp),
            {.flags = unit_marker_is_key_unit, .scoring_types = 1u << scoring_assassination});
    }
    add_flags(map, in);
    add_game(map, in);
    add_latecomers(map, in);
    wait_for_phase(map, "deth"_tag, {map.script.add("soun"_tag, "thunder").sound("soun"_tag, thunder_sound)}).starts_active();
}

// Stampede, in two ways. A herd would go home at a ball as at its fold, so no map has both.

void add_herds(map_maker &map, const arena &in)
{
    constexpr uint32_t never_changes_hands = 0x2;
    for (int16_t camp = 0; camp < in.camps; ++camp) {
        map.add_row(camp, herd_unit, 6, in.get_place(camp, army_distance + 7.3), in.get_facing(camp),
            {.flags = unit_marker_is_key_unit, .scoring_types = 1u << scoring_stampede});
        map.get_marker(add_flag(map, scoring_stampede, camp, in.get_place(camp, -28))).flags = never_changes_hands;
    }
}

// Only a camp that somebody defends is a goal.
void add_goals(map_maker &map, const arena &in)
{
    map.add(marker_scenery, NONE, goal_ball, in.get_place(0, 0), 0, {.scoring_types = 1u << scoring_stampede});
    std::vector<action_label> camps;
    for (int32_t camp = 0; camp < in.camps; ++camp) {
        const action_label goal =
            map.script.add("goal"_tag, "the line of the stones")
                .integer("team"_tag, camp)
                .points("poly"_tag, {in.get_place(camp, goal_distance, -4), in.get_place(camp, goal_distance, 4)});
        camps.push_back(map.script.add("geom"_tag, "the camp is manned")
                            .integer("team"_tag, camp)
                            .field_name("insi"_tag, "live"_tag)
                            .actions(on_success, {goal}));
    }
    in_games_of(map, scoring_stampede, camps);
}

// The tint colours all that stands on the ground; the ground itself has to be painted so.
void let_dusk_fall(map_maker &map, collection_contents &ground)
{
    map.header().tint_color = {0x2400, 0x1C00, 0x4000, 0};
    map.header().tint_fraction = 84;
    map.header().fog_color = {0x6400, 0x5800, 0x7400, 0};
    map.header().fog_density = 0.00004f;
    map.header().dark_color = {0x0400, 0x0800, 0x2000, 0};
    for (rgb_color &color : ground.color_tables[0].colors) {
        const paint by_day = get_paint(color);
        color = get_rgb(to_sample({0.7 * by_day.red + 2, 0.62 * by_day.green, 0.62 * by_day.blue + 9}));
    }
}

void play_hill(map_maker &map, const arena &hill, collection_contents &ground)
{
    const beacon_markers beacons = furnish_hill(map);
    std::vector<action_label> lighting = {
        map.script.add("lpgr"_tag, "the beacons burn").local_projectile_groups("grou"_tag, beacons.fires).flag("__on"_tag)};
    for (const uint16_t beacon : beacons.models)
        lighting.push_back(map.script.add("moef"_tag, "a beacon glows")
                               .models("mode"_tag, {beacon})
                               .integer("newp"_tag, 1)
                               .real("dura"_tag, 2));
    wait_for_phase(map, "plan"_tag, lighting).starts_active();

    marker_list crows;
    for (int32_t camp = 0; camp < hill.camps; ++camp)
        crows.push_back(map.add(marker_unit, 0, crow_unit, hill.get_border(camp, 18), 0, nobodys));
    map.script.add("soar"_tag, "crows").starts_active().stops(deactivates_never).delay(30).units("subj"_tag, crows);
    map.header().flags |= map_has_terrain_following_camera; // or the top would be too close to overlook
    add_goals(map, hill);
    let_dusk_fall(map, ground);
}

void play_pond(map_maker &map, const arena &pond, collection_contents &)
{
    furnish_pond(map, pond);
    add_herds(map, pond);
    map.add_weather(no_tag, breeze);
}

struct arena_map {
    tag code; // of its landscape too
    const char *name, *title, *hints;
    const arena &shape;
    void (*finish)(map_maker &map, const arena &in, collection_contents &ground);
    weather sky;
};

const arena_map arena_maps[] = {
    {"85gi"_tag, "mill pond", "The Mill Pond",
        "Four villages, and one island that each has always owned.\n"
        "A bridge takes two men abreast, a ford takes all of them slowly.\n"
        "Bowmen on a knoll watch the way to the ford.",
        pond_of_four, play_pond, evening_sun},
    {"thhi"_tag, "beacon hill", "Beacon Hill",
        "Whoever is first on the hill shoots farthest, and is seen by everybody.\n"
        "There are no herds here. "
        "In a Stampede, click on the ball to kick it, and bring it past the standing stones behind another camp.",
        beacon_hill, play_hill, last_light},
    {"thre"_tag, "three shires", "Three Shires", "Whichever two fight first, the third is grateful.", pond_of_three, play_pond,
        evening_sun},
};

// From a knoll between two camps.
outlook get_outlook(const arena_map &it)
{
    const place eye = it.shape.get_border(0, lookout_distance + 6), target = it.shape.get_place(0, 0);
    return {{eye.x, eye.y, 3.1}, {target.x, target.y}, it.sky,
        {{swordsman, figure_taunts, 8.4, -3.6, 168}, {swordsman, figure_idles, 8.2, -2.8, 184},
            {swordsman, figure_taunts, 8.5, -2, 196}, {bowman, figure_idles, 7, -3.2, 174},
            {bomb_thrower, figure_idles, 6.8, -2.2, 192}, {captain_figure, figure_idles, 8, -0.9, 200}}};
}

struct arena_in_work {
    land ground;
    collection_contents painted;
};

bool write_arena(const arena_map &it, arena_in_work made, const panoramas &views)
{
    map_maker map(it.code, it.name, made.ground, it.code);
    add_camps(map, it.shape);
    it.finish(map, it.shape, made.painted);
    const tag before = map.header().pre_game_collection_tag = change_last_letter(it.code, '<');
    const tag after = map.header().post_game_collection_tag = change_last_letter(it.code, '>');
    const std::string texts = it.title + std::string("\nDefeat the others. Your captain is on his way, two minutes late.");
    return map.set_hints(it.hints) && map.write(texts.c_str()) &&
        write_landscape(it.code, it.name, made.ground, made.painted) && write_story_art(before, after, it.name, views);
}

bool write_two_banks(const land &valley)
{
    map_maker map("bank"_tag, "two banks", valley, valley_landscape);
    map.header().flags = between_players | 1u << scoring_body_count | 1u << scoring_last_man_on_the_hill;
    map.header().pre_game_collection_tag = before_battle_art;
    add_trading_army(map, 0, full_army, {45, 63}, facing_east);
    add_trading_army(map, 1, full_army, {84, 64}, facing_west);
    add_flag(map, scoring_last_man_on_the_hill, NONE, {get_river_x(ford_y), ford_y});
    furnish_valley(map);
    return map.write("Two Banks\nTwo equal armies, and a ford between them.");
}

} // namespace

bool write_network_maps(const land &valley)
{
    std::vector<std::future<arena_in_work>> lands;
    std::vector<std::future<panoramas>> views;
    for (const arena_map &it : arena_maps) {
        views.push_back(start_drawing_panoramas(it.shape.plan, get_outlook(it)));
        lands.push_back(std::async(std::launch::async, [&it] {
            const land ground(it.shape.plan);
            return arena_in_work{ground, ground.paint()};
        }));
    }
    for (size_t i = 0; i < std::size(arena_maps); ++i)
        if (!write_arena(arena_maps[i], lands[i].get(), views[i].get()))
            return false;
    return write_two_banks(valley);
}

} // namespace starter_game
