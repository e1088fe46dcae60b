#include "simulation/map_actions/action_types.h"

#include "cseries/errors.h"

#include <algorithm>

namespace vask {

namespace {

constexpr map_action_type types[] = {
    {"guar"_tag, run_guard},
    {"grou"_tag, run_group},
    {"rout"_tag, run_rout},
    {"spup"_tag, run_group_split},
    {"gene"_tag, run_general_order},
    {"move"_tag, run_move},
    {"atta"_tag, run_attack},
    {"plat"_tag, run_platoon},
    {"plmo"_tag, run_platoon_state},
    {"plsc"_tag, run_platoon_state},
    {"squa"_tag, run_squad},
    {"mung"_tag, run_munger},
    {"soun"_tag, run_sound},
    {"endg"_tag, run_end_of_game},
    {"tuni"_tag, run_unit_test},
    {"ctrl"_tag, run_unit_control},
    {"wand"_tag, run_wander},
    {"acli"_tag, run_action_list},
    {"surr"_tag, run_surround},
    {"look"_tag, run_look},
    {"obmo"_tag, run_camera},
    {"part"_tag, run_weather},
    {"snif"_tag, run_tutorial_watch},
    {"goal"_tag, run_goal},
    {"plan"_tag, run_phase_test},
    {"ngty"_tag, run_standing_test},
    {"pick"_tag, run_pick_up},
    {"lead"_tag, run_leader},
    {"obco"_tag, run_object_reveal},
    {"legi"_tag, run_legion},
    {"geom"_tag, run_geometry_filter},
    {"moef"_tag, run_model_effect},
    {"knot"_tag, run_gate},
    {"lock"_tag, run_lock},
    {"ambi"_tag, run_ambient_sound_fade},
    {"foll"_tag, run_follow},
    {"mece"_tag, run_cell_change},
    {"sham"_tag, run_healer},
    {"suic"_tag, run_suicide_squad},
    {"mele"_tag, run_melee},
    {"lpgr"_tag, run_local_projectile_groups},
    {"girl"_tag, run_harassers},
    {"assa"_tag, run_assassins},
    {"invi"_tag, run_search_party},
    {"mean"_tag, run_meander},
    {"ligh"_tag, run_lightning},
    {"dela"_tag, run_delayed_hand_over},
    {"moma"_tag, run_relocation},
    {"cdau"_tag, run_music},
    {"anim"_tag, run_model_animation},
    {"miss"_tag, run_mission_page},
    {"chic"_tag, run_chicken},
    {"deer"_tag, run_deer},
    {"soar"_tag, run_soaring_bird},
    {"peas"_tag, run_peasant},
};

} // namespace

std::span<const map_action_type> get_map_action_types() { return types; }

map_action_procedure find_map_action_proc(tag type)
{
    const map_action_type *found = std::ranges::find(types, type, &map_action_type::type);
    return found == std::end(types) ? nullptr : found->procedure;
}

void check_map_action_types()
{
    for (const map_action_type &it : types)
        if (std::ranges::find(&it + 1, std::end(types), it.type, &map_action_type::type) != std::end(types))
            report_error(error_assertion_failure, __FILE__, __LINE__, "duplicate action tag '%s'", tag_to_string(it.type));
}

} // namespace vask
