// A flat map of 128 x 128 cells with the starter game's units and things on it, and a script. A test
// places markers, writes actions, starts the map and runs the game's own ticks. Places are in cells.
#pragma once

#include "platform/run_options.h"
#include "shell/main_loop.h"
#include "shell/shell.h"
#include "simulation/combat/projectile_definitions.h"
#include "simulation/map_actions/procedure_units.h"
#include "simulation/match/game_preferences.h"
#include "simulation/units/unit_markers.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/model_animations.h"
#include "simulation/world/unit_definitions.h"
#include "starter_game/writers/script_writer.h"
#include "tests/support/starter_data.h"
#include "tests/support/tag_store.h"

#include <cstring>

using namespace vask;

using identifiers = std::vector<uint16_t>;

constexpr tag swordsman = "swo1"_tag, bowman = "bow1"_tag, bomber = "bom1"_tag, healer = "hea1"_tag;
constexpr tag powder_carrier = "powd"_tag;
constexpr tag prey = "prey"_tag;                          // a swordsman whom scouts shadow from any distance
constexpr tag gatherer = "gath"_tag, pebble = "pebb"_tag; // a swordsman who picks things up, and what he picks up
constexpr tag cottage = "cott"_tag, mill = "mill"_tag;    // a model, and an animation of three frames
constexpr int16_t light = 0, dark = 1;

constexpr world_distance cells(double count) { return static_cast<world_distance>(count * world_one); }
constexpr world_point2d at(double x, double y) { return {cells(x), cells(y)}; }

struct scripted_map : testing::Test {
    static constexpr tag map = "scrp"_tag;
    static inline bool has_sound = false; // counts before the first fixture only
    mesh_file mesh;
    map_script script;
    bool is_made_elsewhere = false; // where nobody checked its script

    scripted_map()
    {
        static temporary_folder folder;
        static const bool is_started = start_program_in(folder.path);
        EXPECT_TRUE(is_started);
        set_drawing_enabled(false);
        leave();
        build_new_mesh(mesh, "rive"_tag, "wate"_tag, 4, 4);
        mesh.header.flags |= map_is_single_player | map_is_complete;
        mesh.header.team_count = 2;
        mesh.header.description_tag = "mt00"_tag;
        for (int32_t y = 0; y < mesh.rows(); ++y)
            for (int32_t x = 0; x < mesh.columns(); ++x)
                if (std::min({x, y, mesh.columns() - 1 - x, mesh.rows() - 1 - y}) < 3)
                    set_cell_terrain_type(mesh.cells[y * mesh.columns() + x], terrain_walking_impassable);
        add_unit(swordsman, light, at(5, 5)); // so that neither side is ever out of the game
        add_unit(swordsman, dark, at(123, 123));
    }

    uint16_t add(marker_type type, tag definition, const world_point2d &place, int16_t team = 0, uint32_t flags = 0)
    {
        const auto is_it = [&](const marker_palette_entry &it) {
            return it.type == type && it.team == team && it.definition_tag == definition;
        };
        if (std::ranges::none_of(mesh.palette, is_it))
            mesh.palette.push_back({.type = type, .team = team, .definition_tag = definition, .scoring_types = 0xFFFF});
        const auto index = std::count_if(mesh.palette.begin(), std::ranges::find_if(mesh.palette, is_it),
            [&](const marker_palette_entry &it) { return it.type == type; });
        const bool is_model = type == marker_model || type == marker_model_animation;
        mesh.markers.push_back({.flags = flags,
            .type = type,
            .palette_index = static_cast<int16_t>(index),
            .identifier = static_cast<uint16_t>(1000 + mesh.markers.size()),
            .location = {place.x, place.y, 0},
            .facing = static_cast<angle>(is_model ? 16384
                    : team == dark                ? half_circle
                                                  : 0),
            .elevation = static_cast<angle>(is_model ? 49152 : 0)});
        return mesh.markers.back().identifier;
    }
    uint16_t add_unit(tag kind, int16_t team, const world_point2d &place, uint32_t flags = 0)
    {
        return add(marker_unit, kind, place, team, flags);
    }
    identifiers add_squad(
        tag kind, int16_t team, int32_t count, const world_point2d &corner, uint32_t flags = 0) // six in a file
    {
        identifiers squad;
        for (int32_t i = 0; i < count; ++i)
            squad.push_back(add_unit(kind, team, corner + at(i / 6, i % 6), flags));
        return squad;
    }

    script_action &once(tag type) { return script.add(type).starts_active(); }
    script_action &always(tag type) { return once(type).stops(deactivates_never); }
    script_action &lamp() { return script.add(no_tag).stops(deactivates_never); } // shows that it was activated
    identifiers peaceful(const identifiers &units)                                // they start no fight
    {
        once("ctrl"_tag).units("subj"_tag, units).flag("dnat"_tag);
        return units;
    }

    void write_script()
    {
        for (const std::string &fault : is_made_elsewhere ? std::vector<std::string>{} : script.find_faults())
            ADD_FAILURE() << fault;
        EXPECT_TRUE(script.is_complete());
        mesh.header.map_action_count = script.count();
        mesh.map_actions = script.encode();
    }
    void start(uint32_t seed = 1)
    {
        leave();
        delete_tag_if_there("mesh"_tag, map);
        tag_identifier mesh_tag = create_local_tag_with_subgroup("mesh"_tag, map, "scripted", mesh_version);
        write_script();
        ASSERT_TRUE(write_mesh_file(mesh_tag, mesh) && start_single_player_map(map, false));
        get_game_setup()->random_seed = seed;
        get_game_setup()->first_team_offset = 0;
        get_game_setup()->difficulty = 2;
        ASSERT_TRUE(enter_map());
    }
    static bool enter_map()
    {
        for (int32_t pass = 0; pass < 100 && game_data->state != game_state_playing; ++pass)
            run_main_loop_pass();
        return game_data->state == game_state_playing;
    }
    static void leave()
    {
        if (game_data->state != game_state_playing)
            return;
        quit_game();
        run_main_loop_pass();
    }

    static void run(int32_t ticks)
    {
        const int32_t end = game_data->game_time + ticks;
        for (int32_t pass = 0; pass < 2 * ticks + 100 && game_data->game_time < end; ++pass)
            run_main_loop_pass();
    }
    template <class test> static bool run_until(test &&is_so, int32_t longest = 3000)
    {
        for (int32_t tick = 0; tick < longest && !is_so(); ++tick)
            run(1);
        return is_so();
    }

    static int16_t index_of(action_label action) { return find_map_action(action.identifier); }
    static uint32_t trigger(action_label action) { return trigger_map_action(index_of(action)) & ~result_executed; }
    static bool has(action_label action, uint32_t flag) { return get_map_action_record(action.identifier)->flags & flag; }
    static bool is_active(action_label action) { return has(action, map_action_is_active); }
    static identifiers listed_in(action_label action, tag name, int16_t type = parameter_monster)
    {
        const identifier_list list = read_identifiers(index_of(action), name, type);
        return {list.begin(), list.end()};
    }

    static int16_t unit(uint16_t identifier) // NONE
    {
        int16_t index = NONE;
        find_monsters_by_identifier(&identifier, &index, 1);
        return index;
    }
    static monster &record(uint16_t identifier) { return monsters[unit(identifier)]; }
    static object &body(uint16_t identifier) { return get_body(record(identifier)); }
    static bool is_there(uint16_t identifier) { return unit(identifier) != NONE && is_in_play(record(identifier)); }
    static bool is_hurt(uint16_t identifier)
    {
        return unit(identifier) == NONE || body(identifier).vitality < body(identifier).maximum_vitality;
    }
    static bool any_is_hurt(const identifiers &units) { return std::ranges::any_of(units, is_hurt); }
    static world_point2d where(uint16_t identifier) { return get_position(record(identifier)); }
    static world_point2d where(const identifiers &units)
    {
        identifier_list list;
        std::ranges::for_each(units, [&](uint16_t it) { list.add(it); });
        return get_centre(find_units(list));
    }
    template <class who> static double way_to(const who &units, const world_point2d &point)
    {
        return distance2d(where(units), point) / double{world_one};
    }
    template <class who>
    static bool arrives(const who &units, const world_point2d &point, double tolerance = 1.5, int32_t longest = 3000)
    {
        return run_until([&] { return way_to(units, point) < tolerance; }, longest);
    }
    static world_point2d destination_of(uint16_t identifier) { return record(identifier).waypoints[0]; }
    static void put(uint16_t identifier, const world_point2d &place)
    {
        relocate_unit(unit(identifier), place_on_ground(place));
    }
    static void kill(uint16_t identifier) { delete_monster(unit(identifier), true); }

private:
    template <class definition> static definition read_definition(const definition_group_of<definition> &group, tag code)
    {
        definition it{};
        EXPECT_TRUE(tag_file_read(find_tag(group.group_tag, code), 0, sizeof(it), &it));
        byte_swap_data(*group.byte_order, &it);
        return it;
    }

    template <class changer> static void make_swordsman_variant(tag code, changer &&change)
    {
        unit_definition unit = read_definition(unit_definitions, swordsman);
        monster_definition monster = read_definition(monster_definitions, unit.monster_tag);
        change(monster);
        unit.monster_tag = code;
        make_definition_tag(monster_definitions, code, monster);
        make_definition_tag(unit_definitions, code, unit);
    }

    // Creatures have the code of their behaviour.
    static void make_tags()
    {
        for (tag kind : {"chic"_tag, "deer"_tag, "peas"_tag, "soar"_tag})
            make_swordsman_variant(kind, [&](monster_definition &it) {
                it.map_action_tag = kind;
                it.monster_class = class_ambient_life;
                it.attack_count = 0;
                it.flags |= monster_cannot_be_autotargeted | (kind == "soar"_tag ? uint32_t{monster_flies} : 0);
            });
        make_swordsman_variant(gatherer, [](monster_definition &it) { it.desired_projectile_volume = 1; });
        make_swordsman_variant(prey, [](monster_definition &it) { it.flags |= monster_is_anti_missile_target; });

        projectile_definition thing = get_default_projectile_definition();
        const projectile_definition arrow = read_definition(projectile_definitions, "arro"_tag);
        thing.collection_tag = arrow.collection_tag;
        thing.object_tag = arrow.object_tag;
        thing.flight_sequence = arrow.flight_sequence;
        thing.flags = projectile_becomes_dormant_at_rest;
        thing.detonation_frequency = 0;
        thing.volume = 1;
        make_definition_tag(projectile_definitions, pebble, thing);

        model_animation_definition animation{
            .frame_count = 3, .ticks_per_frame = 10, .first_frame_sound_tag = no_tag, .last_frame_sound_tag = no_tag};
        for (int16_t frame = 0; frame < animation.frame_count; ++frame)
            animation.frames[frame] = {.model_tag = cottage, .permutation = static_cast<int16_t>(frame & 1)};
        make_definition_tag(model_animation_definitions, mill, animation);
    }

    static bool start_program_in(const std::string &folder)
    {
        copy_starter_game(folder);
        platform::run_options options = platform::make_unattended({});
        options.game_folder = folder;
        options.has_sound = has_sound;
        if (!platform::use_run_options(options))
            return false;
        start_program("");
        set_drawing_enabled(false);
        set_game_preference(preference_open_information, false);
        run_main_loop_pass();
        make_tags();
        return true;
    }
};
