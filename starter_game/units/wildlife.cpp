#include "starter_game/units/wildlife.h"

#include "starter_game/art/art.h"
#include "starter_game/units/army.h"
#include "starter_game/units/weapons.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace starter_game {

using namespace vask;

namespace {

struct creature {
    const char *spelling;
    tag behaviour;
    int16_t vitality, speed;
    uint32_t flags;
};

constexpr tag template_group = "temp"_tag; // Clang 14 leaves a literal in a generic lambda unevaluated
constexpr uint32_t unnoticed = monster_cannot_be_autotargeted | monster_is_invisible_on_overhead_map;
constexpr creature creatures[number_of_creature_kinds] = {
    {"Hen\nHens", "chic"_tag, 40, 11, unnoticed},
    {"Deer\nDeer", "deer"_tag, 260, 18, unnoticed},
    {"Crow\nCrows", "soar"_tag, 40, 34, unnoticed | monster_flies | monster_floats | monster_is_not_solid},
    {"Straw Figure\nStraw Figures", no_tag, 280, 0, monster_cannot_be_autotargeted | monster_is_inanimate},
};

bool write_creature(creature_kind kind)
{
    const creature &it = creatures[kind];
    const tag code = creature_arts[kind].code;
    object_definition body = get_default_object_definition();
    body.flags = object_draws_selection_box | object_draws_vitality_box;
    body.vitality = it.vitality;

    monster_definition monster = make_walker(code, code);
    monster.flags |= it.flags;
    monster.monster_class = class_ambient_life;
    monster.map_action_tag = it.behaviour;
    monster.base_movement_speed = it.speed;
    monster.cost = monster.experience_point_value = 0;
    monster.dying_tag = get_death_group(code);
    monster.exploding_tag = get_violent_death_group(code);
    monster.sequences[sequence_primary_idle] = creature_idles;
    monster.sequences[sequence_moving] = creature_moves;
    monster.sequences[kind == crow_creature ? sequence_gliding : sequence_running] = creature_hurries;
    monster.sequences[sequence_flinching] = creature_flinches;
    monster.sequences[sequence_head_shots] = creature_portrait;
    if (kind == crow_creature) {
        body.flags |= object_keeps_height;
        body.gravity = 0;
        monster.turning_speed = 400;
        std::ranges::fill(monster.terrain_speeds, 255);
        std::ranges::fill(monster.terrain_costs, 0);
    }
    if (kind == straw_creature) {
        monster.monster_class = class_harmless;
        monster.combined_power = 1;
        monster.melee_impact_tag = splinter_group;
    }
    return write_simple_unit(creature_arts[kind], it.spelling, body, monster, code);
}

// The game knows a behaviour by its code alone; the editor offers those that have a template.
bool write_behaviour_templates()
{
    constexpr std::pair<tag, std::string_view> behaviours[] = {
        {"chic"_tag, "hen"}, {"deer"_tag, "deer"}, {"peas"_tag, "villager"}, {"soar"_tag, "soaring bird"}};
    return std::ranges::all_of(behaviours, [](const auto &it) {
        const auto &[code, name] = it;
        return write_tag(template_group, code, name.data(), 1, {name.begin(), name.end()});
    });
}

} // namespace

bool write_wildlife_tags()
{
    for (int32_t kind = 0; kind < number_of_creature_kinds; ++kind)
        if (!write_creature(static_cast<creature_kind>(kind)))
            return false;
    return write_behaviour_templates();
}

} // namespace starter_game
