#include "starter_game/maps/contests.h"

#include "simulation/combat/projectile_definitions.h"
#include "simulation/units/monster_definitions.h"
#include "simulation/world/scenery.h"
#include "starter_game/art/pennants.h"
#include "starter_game/units/army.h"
#include "starter_game/units/weapons.h"

#include <algorithm>
#include <string>

namespace starter_game {

using namespace vask;

namespace {

constexpr tag ball = "ball"_tag; // its body, and what it flies as

constexpr tag get_flying_ball(int16_t number)
{
    return number == NONE ? ball : change_last_letter(ball, static_cast<char>('1' + number));
}

struct contest {
    scoring_type type;
    const char *name;
    bool has_balls, is_numbered;
};
constexpr contest contests[] = {
    {scoring_steal_the_bacon, "the one ball", true, false},
    {scoring_last_man_on_the_hill, "last flag", false, false},
    {scoring_scavenger_hunt, "hunted ball", true, true},
    {scoring_flag_rally, "rally flag", false, true},
    {scoring_capture_the_flag, "team flag", false, false},
    {scoring_balls_on_parade, "team ball", true, false},
    {scoring_territories, "territory flag", false, false},
    {scoring_captures, "captured ball", true, false},
    {scoring_king_of_the_hill, "king's flag", false, false},
    {scoring_stampede, "fold flag", false, false},
};

std::string get_numbered_name(const char *name, int16_t number)
{
    return number == NONE ? name : name + (' ' + std::to_string(number + 1));
}

// Nothing hurts it, and it never bursts.
bool write_balls()
{
    object_definition body = get_default_object_definition();
    body.vitality = 30000;
    body.elasticity = 150;
    std::ranges::fill(body.effect_modifiers, 0);
    if (!write_tag("obje"_tag, ball, "ball", 1, encode_definition(object_definitions, body)))
        return false;

    projectile_definition flying = get_default_projectile_definition();
    flying.flags = projectile_becomes_dormant_at_rest | projectile_uses_owner_colors | projectile_floats;
    flying.collection_tag = pennant_art;
    flying.object_tag = ball;
    flying.detonation_frequency = flying.media_detonation_frequency = 0;
    for (int16_t number = NONE; number < numbered_flags; ++number) {
        flying.flight_sequence = get_pennant_sequence(ball_rolls, number);
        if (!write_tag("proj"_tag, get_flying_ball(number), get_numbered_name("ball", number).c_str(), 1,
                encode_definition(projectile_definitions, flying)))
            return false;
    }
    return true;
}

bool write_flag(tag code, const contest &it, int16_t number)
{
    scenery_definition flag = get_default_scenery_definition();
    flag.flags = scenery_is_netgame_flag | (it.has_balls ? scenery_is_solid : scenery_animates);
    flag.collection_reference_tag = pennant_art;
    flag.object_tag = ball;
    flag.projectile_tag = it.has_balls ? get_flying_ball(number) : no_tag;
    flag.undamaged_sequence = get_pennant_sequence(it.has_balls ? ball_lies : flag_waves, number);
    flag.scoring_type = it.type;
    flag.flag_number = number;
    return write_tag(
        "scen"_tag, code, get_numbered_name(it.name, number).c_str(), 2, encode_definition(scenery_definitions, flag));
}

bool write_sheep(tag code, const char *name, monster_class counts_as, const char *spelling)
{
    object_definition body = get_default_object_definition();
    body.flags = object_draws_selection_box | object_draws_vitality_box;
    body.vitality = 300;

    monster_definition sheep = make_walker(code, pennant_art);
    sheep.monster_class = counts_as;
    sheep.base_movement_speed = 17;
    sheep.cost = 1;
    sheep.attack_count = 0;
    sheep.dying_tag = sheep.exploding_tag = wound_group;
    sheep.sequences[sequence_primary_idle] = sheep.sequences[sequence_flinching] = sheep_grazes;
    sheep.sequences[sequence_moving] = sheep_walks;
    sheep.sequences[sequence_head_shots] = sheep_portrait;
    return write_simple_unit({code, name}, spelling, body, sheep, pennant_art);
}

} // namespace

bool write_contest_tags()
{
    for (const contest &it : contests)
        for (int16_t number = it.is_numbered ? 0 : NONE; number < (it.is_numbered ? numbered_flags : 0); ++number)
            if (!write_flag(get_flag_tag(it.type, number), it, number))
                return false;
    return write_flag(goal_ball, {scoring_stampede, "goal ball", true}, NONE) && write_balls() &&
        write_sheep(herd_unit, "sheep", class_harmless, "Sheep") &&
        write_sheep(game_unit, "wild sheep", class_ambient_life, "Wild Sheep");
}

} // namespace starter_game
