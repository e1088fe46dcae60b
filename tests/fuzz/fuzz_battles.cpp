// Whatever the units, projectiles, groups and effects that a map names are like, it is refused or its
// battle is fought and drawn somehow, and never ends in a crash or a hang.
//
//     cmake --preset fuzz && cmake --build build/fuzz --target fuzz_battles
//     build/fuzz/fuzz_battles -close_fd_mask=2 -max_total_time=1800 -timeout=60 -max_len=160 -len_control=0

#include "render/renderer.h"
#include "simulation/combat/artifacts.h"
#include "simulation/world/markers.h"
#include "tests/fuzz/spoilt_tags.h"
#include "tests/support/battle_effects.h"
#include "tests/support/without_test.h"

using namespace vask;

namespace {

struct fuzzed_battle : battlefield {
    spoilt_tags tags;
    owned_bitmap frame = new_bitmap(96, 72, 0, pixel_format_565);

    fuzzed_battle()
    {
        make_effects();
        make_weapons();
        map_submeshes = 2;
        std::vector<placed_soldier> soldiers;
        for (int32_t i = 0; i < 4; ++i)
            for (int16_t team = 0; team < 2; ++team) // at the edge, so that much flies over it
                soldiers.push_back({i & 1 ? bowman : swordsman, team, 5 + team * 4, 4 + i, team ? half_circle : angle{0}});
        start_battle(soldiers, 1, add_things);
        leave_map();
        for (tag group : {"mons"_tag, "unit"_tag, "obje"_tag, "proj"_tag, "prgr"_tag, "arti"_tag, "lpgr"_tag, "phys"_tag,
                 "meef"_tag, "ligh"_tag})
            for (tag_identifier found : list_tags_of_group(group))
                tags.add(found);
    }

    void run()
    {
        start_single_player_map(map, false);
        get_game_setup()->random_seed = local_random_stream.seed = 1;
        get_game_setup()->first_team_offset = 0;
        run_passes(3);
        for (int32_t tick = 0; tick < 300 && game_data->state == game_state_playing; tick += 5) {
            run_passes(5);
            if (game_data->state == game_state_playing)
                draw(tick);
        }
        leave_map();
    }

private:
    template <class group_type, class change> static void change_tag(group_type &group, tag code, change &&edit)
    {
        initialize_definition_group(group);
        std::remove_cvref_t<decltype(*group.get(0))> definition;
        tag_file_read(find_tag(group.group_tag, code), 0, sizeof(definition), &definition);
        byte_swap_data(*group.byte_order, &definition);
        edit(definition);
        replace_definition_tag(group, code, definition);
    }

    static void make_effects()
    {
        local_physics_definition physics{};
        physics.linear.velocity_range = {1 << 20, 1 << 20, 1 << 20};
        byte_swap_local_physics_parameters(physics);
        make_definition_tag(local_physics_definitions, "puff"_tag, physics);
        local_projectile_group_definition cloud =
            make_cloud(group_has_finite_duration | group_has_ending | projectiles_end_in_time);
        cloud.physics_tag = "puff"_tag;
        cloud.expiration = {20, 10};
        for (tag code : {"puff"_tag, "fire"_tag})
            make_definition_tag(local_projectile_group_definitions, code, cloud);
        make_definition_tag(mesh_effect_definitions, "wave"_tag, make_wave());
        lightning_definition bolt = make_bolt(lightning_scars_ground | lightning_moves_objects);
        bolt.velocity = 300;
        make_definition_tag(lightning_definitions, "bolt"_tag, bolt);
    }

    // An arrow bursts into chips, a blast and a bolt; the dead fall apart, and drop an orb.
    static void make_weapons()
    {
        projectile_definition thing = make_thing();
        thing.debris_sequence = thing.bounce_sequence = 0;
        thing.lifespan = {20, 20};
        projectile_definition blast = thing, spark = thing, orb = thing;
        for (tag code : {"chip"_tag, "indc"_tag, "inst"_tag})
            make_definition_tag(projectile_definitions, code, thing);
        blast.flags = projectile_detonates_immediately | projectile_can_set_landscape_on_fire;
        blast.damage = {damage_explosion, damage_has_area, 60, 20, 1024, 0, 100, 2048};
        make_definition_tag(projectile_definitions, "blst"_tag, blast);
        spark.flags = projectile_is_lightning | projectile_chooses_nearby_target;
        spark.lightning_tag = "bolt"_tag;
        spark.damage = {damage_explosive_electricity, 0, 60, 20, 0, 0, 0, 0};
        make_definition_tag(projectile_definitions, "sprk"_tag, spark);
        orb.flags = projectile_becomes_dormant_at_rest;
        orb.artifact_tag = "orb_"_tag;
        orb.promotion_projectile_tag = "blst"_tag;
        make_definition_tag(projectile_definitions, "orb_"_tag, orb);
        artifact_definition artifact{};
        artifact.collection_tag = "sold"_tag;
        artifact.attack.projectile_tag = no_tag;
        make_definition_tag(artifact_definitions, "orb_"_tag, artifact);

        projectile_group_definition burst = get_default_projectile_group_definition();
        burst.mesh_effect_tag = "wave"_tag;
        burst.local_projectile_group_tag = "puff"_tag;
        for (tag code : {"chip"_tag, "blst"_tag, "sprk"_tag, "orb_"_tag})
            burst.elements[burst.element_count++].projectile_tag = code;
        make_definition_tag(projectile_group_definitions, "brst"_tag, burst);
        change_tag(projectile_definitions, "arow"_tag, [](projectile_definition &arrow) {
            arrow.detonation_tag = "brst"_tag;
            arrow.contrail_tag = "chip"_tag;
            arrow.maximum_contrails = 3;
            arrow.local_projectile_group_tag = "puff"_tag;
        });
        for (tag code : {"swor"_tag, "bowm"_tag})
            change_tag(
                monster_definitions, code, [](monster_definition &man) { man.exploding_tag = man.dying_tag = "brst"_tag; });
    }

    static void add_things(mesh_file &mesh)
    {
        mesh.header.flags |= map_can_catch_fire;
        for (const auto &[type, code] :
            {std::pair{marker_projectile, "orb_"_tag}, {marker_local_projectile_group, "puff"_tag}}) {
            mesh.palette.push_back({.type = type, .definition_tag = code, .scoring_types = 0xFFFF});
            mesh.markers.push_back({.type = type, .location = {7 * world_one, 6 * world_one, 0}});
        }
    }

    static void leave_map()
    {
        leave_battle();
        run_passes(1);
        clear_pending_error();
    }

    void draw(int32_t tick)
    {
        view_data view;
        view.destination = &frame;
        view.pitch = 60620;
        view.yaw = half_circle + quarter_circle;
        view.camera = {7 * world_one, 18 * world_one, 3000};
        view.time = static_cast<uint32_t>(tick);
        view.ticks_advanced = view.world_ticks = 5;
        render_view(view);
    }
};

} // namespace

// A harm is an extreme number, any byte, or the name of another tag.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    static without_test<fuzzed_battle> battle;
    battle.tags.spoil(data, size, [](std::string &record, const uint8_t *choice) {
        constexpr int16_t extremes[] = {0, 1, 2, NONE, 255, 256, 32767, -32768};
        const std::vector<tag_identifier> &others = battle.tags.identifiers;
        const size_t place = static_cast<size_t>((choice[1] & 15) << 8 | choice[2]) % (record.size() & ~size_t{3});
        if (const int32_t kind = choice[1] >> 4; kind < 8)
            write_big_endian_16(&record[place & ~size_t{1}], static_cast<uint16_t>(extremes[choice[3] % std::size(extremes)]));
        else if (kind < 14)
            record[place] = static_cast<char>(choice[3]);
        else
            write_big_endian_32(
                &record[place & ~size_t{3}], kind == 14 ? no_tag : get_tag_subgroup(others[choice[3] % others.size()]));
    });
    battle.run();
    return 0;
}
