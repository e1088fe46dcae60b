#include "starter_game/maps/maps.h"

#include "starter_game/maps/valley.h"
#include "starter_game/screens/menu_art.h"
#include "starter_game/sounds/sounds.h"
#include "starter_game/texts.h"
#include "starter_game/units/effect_tags.h"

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

// The battle ends as soon as one side is gone.
void end_with_last_unit(map_maker &map)
{
    map_script &script = map.script;
    for (int32_t team : {1, 0}) {
        const action_label ending = script.new_label();
        script_action &watch = script.add("geom"_tag, "somebody is left").starts_active().stops(deactivates_on_failure);
        watch.integer("team"_tag, team).field_name("insi"_tag, "live"_tag).actions("acof"_tag, {ending});
        script_action &end = script.add(ending, "endg"_tag, team ? "victory" : "defeat").only_once();
        if (team)
            end.flag("ligh"_tag);
    }
}

constexpr army_row small_army[] = {
    {swordsman, 6, 0}, {swordsman, 5, 1.3}, {bowman, 5, 2.8}, {bomb_thrower, 2, 4.3}, {healer, 1, 5.6}};

bool write_river(
    tag code, const char *name, const land &ground, std::span<const army_row> enemies, tag story, tag next, const char *texts)
{
    map_maker map(code, name, ground, valley_landscape);
    map.add_weather(showers, breeze);
    map.header().fog_color = {44000, 47500, 50000, 0}; // a haze, where the device has fog
    map.header().fog_density = 0.00003f;
    map.add_army(0, full_army, {45, 63}, facing_east);
    map.add_army(1, enemies, {84, 64}, facing_west);
    furnish_valley(map);
    map.set_story(story, before_battle_art, after_battle_art);
    map.header().next_mesh_on_success_tag = next;
    end_with_last_unit(map);
    map.script.add("cdau"_tag, "march").starts_active().integer("trak"_tag, march_track).flag("fain"_tag);
    return map.write(texts);
}

bool write_training(const land &ground)
{
    map_maker map("mt00"_tag, "training", ground, valley_landscape);
    map.header().flags = map_is_single_player | map_is_complete;
    constexpr army_row own[] = {{swordsman, 5, 0}, {bowman, 3, 2}, {healer, 1, 4}}, enemies[] = {{swordsman, 3, 0}};
    map.add_army(0, own, {57, 46}, facing_east);
    map.add_army(1, enemies, {76, 46}, facing_west);
    furnish_valley(map);
    end_with_last_unit(map);
    return map.write("Training\nSelect your men: click on one, or drag a box around them.\nLead them over the bridge: click on "
                     "the far bank.\n"
                     "Drive off the three who guard it: click on one of them.");
}

bool write_plain(const land &ground)
{
    map_maker map(plain_landscape, "plain400", ground, plain_landscape);
    constexpr army_row rows[] = {
        {swordsman, 50, 0}, {swordsman, 50, 2}, {bowman, 50, 4}, {bomb_thrower, 25, 6}, {healer, 25, 8}};
    map.add_army(0, rows, {112, 128}, facing_east);
    map.add_army(1, rows, {144, 128}, facing_west);
    end_with_last_unit(map);
    return map.write("The Plain\nDefeat the other army.");
}

} // namespace

bool write_map_tags()
{
    const land valley(get_valley()), plain(plain_plan);
    const auto paint = [](const land &ground) { return std::async(std::launch::async, [&ground] { return ground.paint(); }); };
    std::future<collection_contents> painted_valley = paint(valley), painted_plain = paint(plain);
    return write_river("rive"_tag, "river", valley, full_army, river_story, plain_landscape,
               "The River\nDefeat the army on the far bank.") &&
        write_river("l1  "_tag, "l1", valley, small_army, crossing_story, "rive"_tag,
            "The Crossing\nDefeat the army on the far bank. A bridge and a ford lead there.") &&
        write_network_maps(valley) && write_training(valley) && write_plain(plain) &&
        write_landscape(valley_landscape, "river", valley, painted_valley.get()) &&
        write_landscape(plain_landscape, "plain400", plain, painted_plain.get());
}

} // namespace starter_game
