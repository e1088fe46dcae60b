// A battle whose script has every type of action at work, and a way to damage that script as it runs.
#pragma once

#include "tests/simulation/map_actions/scripted_map.h"

#include "simulation/map_actions/tag_parameters.h"

struct busy_map : scripted_map {
    identifiers heroes = add_squad(swordsman, light, 8, at(50, 60)), archers = add_squad(bowman, light, 4, at(47, 60));
    const std::vector<world_point2d> route = {at(70, 50), at(60, 55), at(70, 70)};
    const uint16_t thing = add(marker_projectile, pebble, at(72, 40)), house = add(marker_model, cottage, at(40, 40));
    const uint16_t wheel = add(marker_model_animation, mill, at(40, 50)),
                   source = add(marker_sound_source, "stor"_tag, at(52, 56));

    busy_map()
    {
        mesh.header.particle_system_tag = "rain"_tag;
        for (tag kind : {"chic"_tag, "deer"_tag, "peas"_tag, "soar"_tag})
            add_unit(kind, dark, at(56, 40 + mesh.markers.size() % 4 * 2));
        add_orders();
        add_behaviours();
        add_logic();
        add_effects();
    }

    // Each four bytes do one harm, or let time pass.
    static void damage_script(std::span<const uint8_t> plan)
    {
        for (; plan.size() >= 4 && game_data->state == game_state_playing && !(game_data->flags & game_has_ended);
             plan = plan.subspan(4)) {
            const auto action = static_cast<int16_t>(plan[1] % std::max<int32_t>(map_actions.high_water_count, 1));
            if (plan[0] >= 224)
                run(ticks_between_passes);
            else if (map_actions.get(action))
                harm(action, plan[0] % 16, plan[2], plan[3]);
        }
        run(2 * ticks_between_passes);
    }

private:
    double next_place = 40;
    identifiers foes(tag kind = swordsman, uint32_t flags = 0)
    {
        return add_squad(kind, dark, 2, at(70, next_place += 2), flags);
    }
    script_action &repeating(tag type) { return always(type).delay(60, 200); }

    void add_orders()
    {
        const identifiers band = foes(), gatherers = foes(gatherer);
        const action_label lender = script.add(no_tag).units("subj"_tag, band);
        repeating("gene"_tag).link({lender}).integer("type"_tag, order_scatter);
        repeating("move"_tag)
            .link({lender})
            .points("wayp"_tag, route)
            .flag("back"_tag)
            .integer("form"_tag, 3)
            .units("obfa"_tag, heroes);
        repeating("rout"_tag).link({lender}).points("dest"_tag, route);
        repeating("wand"_tag).link({lender}).point("cent"_tag, at(60, 60)).distance("radi"_tag, cells(5));
        repeating("atta"_tag)
            .link({lender})
            .units("obje"_tag, heroes)
            .points("poly"_tag, route)
            .flag("repo"_tag)
            .flag("near"_tag);
        repeating("atta"_tag).units("subj"_tag, foes(bomber)).points("wayp"_tag, route);
        repeating("pick"_tag).units("subj"_tag, gatherers).objects("obje"_tag, {thing});
        repeating("sham"_tag)
            .units("subj"_tag, foes(healer))
            .units("ally"_tag, band)
            .real("<vit"_tag, 0.9)
            .actions("fall"_tag, {lender});
        always("surr"_tag)
            .units("subj"_tag, foes())
            .integer("time"_tag, 20)
            .integer("loss"_tag, 1)
            .distances("radi"_tag, {0, cells(30)});
        always("foll"_tag).units("subj"_tag, gatherers).units("obje"_tag, band).distance("fora"_tag, 700).flag("stop"_tag);
        const action_label guard = script.add("guar"_tag)
                                       .point("poin"_tag, at(62, 60))
                                       .distances("radi"_tag, {cells(5), cells(15)})
                                       .actions("acti"_tag, {script.add("move"_tag).point("wayp"_tag, at(62, 60)), lender});
        const action_label split =
            repeating("spup"_tag)
                .integer("thre"_tag, 1)
                .field_names("setu"_tag, {"init"_tag, "init"_tag})
                .actions("init"_tag,
                    {script.add(no_tag).real("coun"_tag, 0.5).point("deci"_tag, at(1, 1)).actions("init"_tag, {guard})});
        always("grou"_tag).units("subj"_tag, foes()).actions("stat"_tag, {split});
        repeating("ctrl"_tag)
            .units("subj"_tag, foes(gatherer, unit_marker_waits))
            .flag("visi"_tag)
            .flag("tain"_tag)
            .flag("rein"_tag)
            .distances("heig"_tag, {0, 50})
            .reals("hefr"_tag, {0.5, 1})
            .integer("expe"_tag, 3)
            .integer("nena"_tag, 1)
            .integer("ammo"_tag, 2)
            .flag("onii"_tag)
            .flag("tran"_tag)
            .flag("remo"_tag)
            .objects("proj"_tag, {thing});
        repeating("ctrl"_tag).units("subj"_tag, foes()).flag("invi"_tag).flag("fade"_tag);
        repeating("moma"_tag).units("subj"_tag, gatherers).point("dest"_tag, at(75, 45));
        repeating("moma"_tag).units("subj"_tag, foes(bowman)).units("targ"_tag, band);
        repeating("moma"_tag).units("subj"_tag, band).integer("team"_tag, light);
    }

    void add_behaviours()
    {
        for (tag type : {"plmo"_tag, "plsc"_tag}) {
            const action_label platoon = script.new_label();
            const action_label state = script.add(type)
                                           .points("wayp"_tag, route)
                                           .flag("loop"_tag)
                                           .flag("ntrp"_tag)
                                           .flag("cong"_tag)
                                           .distance("spac"_tag, cells(3))
                                           .distances("radi"_tag, {cells(4), cells(20)})
                                           .distances("wayr"_tag, {0, 600})
                                           .actions("alli"_tag, {platoon});
            const action_label squad = script.add("squa"_tag)
                                           .units("subj"_tag, foes())
                                           .point("cent"_tag, at(2, 1))
                                           .facing("faci"_tag, 0)
                                           .integer("form"_tag, 1);
            script.add(platoon, "plat"_tag)
                .starts_active()
                .stops(deactivates_never)
                .actions("stat"_tag, {state})
                .actions("init"_tag, {squad})
                .point("cent"_tag, at(1, 1))
                .facing("faci"_tag, 9000);
        }
        always("legi"_tag)
            .points("line"_tag, {at(80, 62), at(55, 62)})
            .integer("coun"_tag, 2)
            .points("grce"_tag, {at(0, 0), at(-3, 1)})
            .integers("grgd"_tag, {NONE, 0})
            .integers("grfo"_tag, {2, 4})
            .distances("atra"_tag, {9000, 12000})
            .real("pora"_tag, 0.2)
            .actions(
                "grun"_tag, {script.add(no_tag).units("subj"_tag, foes()), script.add(no_tag).units("subj"_tag, foes(bowman))});
        always("lead"_tag)
            .units("subj"_tag, heroes)
            .units("lead"_tag, {archers[0]})
            .distance("mira"_tag, 1000)
            .distance("dera"_tag, 2000)
            .distance("mara"_tag, 4000)
            .integer("type"_tag, 0)
            .points("wayp"_tag, route)
            .units("mons"_tag, {1001})
            .objects("obje"_tag, {thing})
            .integers("deby"_tag, {30, 90})
            .integers("debe"_tag, {30, 90})
            .distance("flra"_tag, 900);
        const uint16_t ghost = add_unit(swordsman, light, at(62, 80));
        once("ctrl"_tag).units("subj"_tag, {ghost}).flag("majk"_tag);
        always("mean"_tag).units("subj"_tag, {ghost}).points("wayp"_tag, route).flag("thre"_tag).integer("tscw"_tag, 2);
        always("invi"_tag).units("invi"_tag, {ghost}).units("subj"_tag, foes(bomber)).points("wayp"_tag, route);
        always("assa"_tag).units("subj"_tag, foes(swordsman, unit_marker_waits)).integer("dela"_tag, 4);
        always("suic"_tag).units("subj"_tag, foes(bomber, unit_marker_waits)).integer("dela"_tag, 4).distance("dera"_tag, 2000);
        always("girl"_tag).units("subj"_tag, foes(gatherer)).point("wayp"_tag, at(80, 40)).distance("radi"_tag, cells(22));
        always("mele"_tag).units("subj"_tag, foes()).units("obje"_tag, heroes).integer("form"_tag, 4);
        const action_label gates[] = {script.new_label(), script.new_label(), script.new_label()};
        for (size_t i = 0; i < std::size(gates); ++i) {
            script_action &gate =
                script.add(gates[i], "knot"_tag)
                    .starts_active()
                    .stops(deactivates_never)
                    .models("mode"_tag, {house})
                    .model_animations("anim"_tag, {wheel})
                    .point("cent"_tag, at(70, 44 + 20.0 * i))
                    .distance("radi"_tag, 900)
                    .real("dura"_tag, 1)
                    .actions("wave"_tag, {script.add(no_tag).units("subj"_tag, foes(swordsman, unit_marker_waits))});
            if (i < 2)
                gate.actions("next"_tag, {gates[1 - i]});
        }
    }

    void add_logic()
    {
        const action_label receiver = script.add("atta"_tag).flag("_all"_tag);
        const action_label test = always("tuni"_tag)
                                      .units("subj"_tag, heroes)
                                      .points("radi"_tag, route)
                                      .real("devi"_tag, 0.1)
                                      .real("por<"_tag, 9)
                                      .real("mana"_tag, 0.1)
                                      .point("fwan"_tag, at(1, 1))
                                      .distances("clos"_tag, {1000, 9000});
        const action_label look = always("look"_tag).units("subj"_tag, heroes);
        repeating("geom"_tag)
            .units("subj"_tag, archers)
            .integer("team"_tag, dark)
            .flag("bmon"_tag)
            .units("cemo"_tag, heroes)
            .distance("radi"_tag, 4000)
            .integer("_max"_tag, 30)
            .field_name("insi"_tag, "near"_tag)
            .field_name("oulo"_tag, "far "_tag)
            .actions("resu"_tag, {receiver});
        always("dela"_tag).units("subj"_tag, foes()).real("time"_tag, 10).actions("resu"_tag, {receiver});
        repeating("acli"_tag)
            .actions("acti"_tag, {receiver, test})
            .reals("acch"_tag, {0.5, 0.5})
            .flag("rand"_tag)
            .actions("deac"_tag, {look});
        repeating("mung"_tag)
            .actions("prep"_tag, {receiver})
            .integer("loss"_tag, 1)
            .actions("papp"_tag, {receiver})
            .flag("near"_tag)
            .actions("asuc"_tag, {look});
        always("lock"_tag)
            .actions("keys"_tag, {test, look})
            .actions(string_to_tag("1"), {receiver, script.add("plan"_tag).integer("time"_tag, -9)});
        repeating("ngty"_tag).integer("team"_tag, light).flag("ties"_tag).integer("scor"_tag, 1);
        script.add("prta"_tag).integers("free"_tag, {scoring_custom, 7});
        repeating("goal"_tag).integer("team"_tag, light).points("poly"_tag, route);
        script.add("endg"_tag).flag("noce"_tag);
        script.add("snif"_tag).integer("case"_tag, 52).integers("time"_tag, {10, 10});
    }

    // What they answer decides what draws random numbers next.
    void add_effects()
    {
        const action_label drawing = script.add("acli"_tag).actions("acti"_tag, {lamp()}).real("acch"_tag, 0.5);
        const auto effect = [&](tag type) -> script_action & { return repeating(type).actions("acos"_tag, {drawing}); };
        effect("mece"_tag)
            .points("pnts"_tag, {at(60, 62), at(61, 62)})
            .flag("kill"_tag)
            .integer("teco"_tag, terrain_walking_impassable);
        effect("anim"_tag)
            .model_animations("subj"_tag, {wheel})
            .flag("stba"_tag)
            .flag("rese"_tag)
            .flag("back"_tag)
            .flag("adva"_tag);
        effect("moef"_tag)
            .models("mode"_tag, {house})
            .real("dura"_tag, 2)
            .facing("dyaw"_tag, 50)
            .integer("newp"_tag, 1)
            .integer("perm"_tag, 0)
            .integer("mate"_tag, 0)
            .real("mafi"_tag, 0.5)
            .reals("insc"_tag, {1, 1.2})
            .field_name("proj"_tag, pebble)
            .point3d("orig"_tag, {9000, 9000, 500});
        effect("obco"_tag).field_name("type"_tag, pebble).flag("rera"_tag);
        effect("part"_tag).flag("swit"_tag).real("mult"_tag, 0.7);
        effect("ligh"_tag)
            .units("subj"_tag, archers)
            .sound_sources("soun"_tag, {source})
            .distance("radi"_tag, 9000)
            .projectile("proj"_tag, "bolt"_tag);
        const uint16_t sparks = add(marker_local_projectile_group, "burs"_tag, at(60, 60));
        effect("lpgr"_tag)
            .local_projectile_groups("grou"_tag, {sparks})
            .flag("__on"_tag)
            .real("opac"_tag, 0.5)
            .flag("_off"_tag);
        effect("soun"_tag).units("subj"_tag, heroes).flag("over"_tag).sound("soun"_tag, "horn"_tag);
        effect("ambi"_tag).sound_sources("subj"_tag, {source}).real("volu"_tag, 0.5).real("dura"_tag, 1);
        effect("cdau"_tag).integer("trak"_tag, 2).flag("fain"_tag).flag("faou"_tag);
        effect("miss"_tag).flag("adva"_tag);
        const identifiers doomed = foes();
        once("ctrl"_tag).delay(500).units("subj"_tag, doomed).flag("dele"_tag);
        effect("obmo"_tag)
            .integer("mode"_tag, 1)
            .units("subj"_tag, {doomed[0]})
            .distance("line"_tag, 90)
            .integer("angu"_tag, 9)
            .flag("shak"_tag)
            .real("dura"_tag, 1)
            .distance("inte"_tag, 90);
    }

    static void harm_value(const map_action_parameter_reference &it, uint8_t place, uint8_t choice)
    {
        constexpr int32_t extremes[] = {0, 1, -1, 2, 7, 16, 33, 127, 255, 1002, 1020, 32767, 0x8009, 65535, 65536, 1 << 22,
            INT32_MAX, INT32_MIN, -70000, -512};
        const int32_t width =
            it.type == parameter_string ? 2 << choice % 2 : std::min(map_action_parameter_size(it.type, 1, false), 4);
        const int32_t places = map_action_parameter_size(it.type, it.count, false) / width;
        const int32_t value = it.type == parameter_action ? 0x8000 + choice % 128 : extremes[choice / 2 % std::size(extremes)];
        if (places)
            std::memcpy(get_values<uint8_t>(it).data() + (place + choice * 256) % places * width, &value, width);
    }

    static void harm_stored_form(int32_t place, uint8_t value)
    {
        int32_t count;
        std::vector<uint8_t> data = pack_map_actions(&count);
        data[place * 37 % data.size()] = value;
        if (load_map_actions(count, data))
            postprocess_map_action_parameters();
        clear_pending_error(); // of tags that aren't there
    }

    static void harm(int16_t action, uint8_t kind, uint8_t a, uint8_t b)
    {
        map_action_parameter_reference it;
        const int32_t count = map_actions[action].parameter_count;
        const bool takes_state = kind < 3; // which is written last
        if (!get_map_action_parameter(it, action, takes_state ? count - 1 : a % std::max(count, 1)))
            return;
        switch (kind) {
        case 9: set_map_action_parameter_values(it, b % 3 ? b % 4 : b, nullptr); break;
        case 10: delete_map_action_parameter(it); break;
        case 11:
            add_map_action_parameter(
                b % map_actions.high_water_count, it.name, it.type, it.count, get_map_action_parameter_data(it));
            break;
        case 12: map_actions[action].type = get_map_action_types()[b % get_map_action_types().size()].type; break;
        case 13:
            b % 8 ? write_action(action, b & 1 ? "link"_tag : "trsi"_tag, 0x8000 + a % 128) : delete_map_action(action);
            break;
        case 14: return harm_stored_form(action * 256 + a, b);
        default: harm_value(it, takes_state ? a : a / count, b);
        }
        if (kind == 8 || kind == 15)
            delete_map_action_parameters(action, "#glo"_tag, parameter_string);
        if (!is_of_type(action, "endg"_tag))
            trigger_map_action(action);
    }
};
