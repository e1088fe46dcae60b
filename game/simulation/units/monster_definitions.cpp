#include "simulation/units/monster_definitions.h"

#include "cseries/byte_swapping.h"
#include "definitions/definition_groups.h"
#include "definitions/string_definitions.h"
#include "images/collections.h"
#include "simulation/combat/projectile_definitions.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/presentation.h"
#include "simulation/world/objects.h"

#include <algorithm>

namespace vask {

namespace {

// clang-format off
constexpr int16_t monster_definition_codes[] = {
    _begin_bs_array, 1,
    _4byte, _4byte, _begin_bs_array, 32, _2byte, _end_bs_array, 16,
    _2byte, _2byte, 16, _begin_bs_array, 7, _2byte, _end_bs_array, 2,
    _begin_bs_array, 4, _2byte, _end_bs_array, _4byte, _2byte, _2byte, 256,
    _4byte, _2byte, _2byte, _4byte, 2, _begin_bs_array, 3, _2byte, _end_bs_array,
    _begin_bs_array, 5, _4byte, _end_bs_array, 2, _begin_bs_array, 3, _2byte, _end_bs_array,
    _begin_bs_array, 13, _4byte, _end_bs_array, _begin_bs_array, 4, _2byte, _end_bs_array, 12,
    _begin_bs_array, 4, _4byte, _end_bs_array, _begin_bs_array, 4, _2byte, _end_bs_array, 484,
    _end_bs_array,
};
// clang-format on

// clang-format off
constexpr int16_t monster_attack_codes[] = {
    _begin_bs_array, 1,
    _2byte, _2byte, _4byte, _2byte, _2byte,
    _begin_bs_array, 4, _2byte, _2byte, _2byte, 2, _end_bs_array,
    _begin_bs_array, 9, _2byte, _end_bs_array, 2,
    _end_bs_array,
};
// clang-format on
const registered_byte_swap_definition monster_attack_byte_order{"monster attack", sizeof(monster_attack), monster_attack_codes};

constexpr tag old_default_entrance = 0xFFFFFFFE; // what new tags begin with; it names nothing

// clang-format off
constexpr monster_attack default_attack = {
    .flags = 0, .miss_fraction = 0, .projectile_tag = no_tag, .minimum_range = 512, .maximum_range = 512,
    .sequences = {{1, NONE, 0, 0}, {1, NONE, 0, 0}, {1, NONE, 0, 0}, {1, NONE, 0, 0}},
    .repetitions = 1, .initial_velocity = 25, .initial_velocity_range = 0, .initial_velocity_error = 0,
    .recovery_time = 30, .recovery_time_experience_delta = 3, .velocity_experience_delta = 0, .mana_cost = 0,
    .is_marked_special_ability = 0, .unused = 0, .projectile = 0,
};
// clang-format on

monster_definition make_default_definition()
{
    monster_definition it{};
    it.collection_tag = it.object_tag = it.map_action_tag = it.exploding_tag = it.melee_impact_tag = it.dying_tag = no_tag;
    it.spelling_tag = it.names_tag = it.flavor_tag = it.blocked_impact_tag = it.absorbed_impact_tag = it.ammunition_tag =
        no_tag;
    it.local_projectile_group_tag = it.special_ability_tag = it.exit_tag = no_tag;
    it.entrance_tag = old_default_entrance;
    std::fill(std::begin(it.sequences), std::end(it.sequences), NONE);
    std::fill(std::begin(it.sound_tags), std::end(it.sound_tags), no_tag);
    std::fill(std::begin(it.sound_kinds), std::end(it.sound_kinds), static_cast<int8_t>(NONE));
    std::fill(std::begin(it.attacks), std::end(it.attacks), default_attack);
    it.pathfinding_radius = 51;
    it.warning_distance = 1024;
    it.critical_distance = 6144;
    it.healing_fraction = 204;
    it.activation_distance = 2048;
    it.turning_speed = 546;
    it.base_movement_speed = 25;
    it.left_handed_fraction = 32768;
    it.size = monster_is_man_sized;
    it.unused_400 = 30;
    it.hard_death_system_shock = 32768;
    it.flinch_system_shock = 6553;
    it.experience_point_value = 1;
    it.cost = 1;
    return it;
}

void list_monster_definition_dependencies(const monster_definition &definition, dependency_report report)
{
    report(".256"_tag, definition.collection_tag, &definition.collection);
    report("obje"_tag, definition.object_tag, &definition.object_definition);

    for (int32_t i = 0; i < std::min<int32_t>(definition.attack_count, maximum_monster_attacks); ++i)
        report("proj"_tag, definition.attacks[i].projectile_tag, &definition.attacks[i].projectile);

    report("prgr"_tag, definition.exploding_tag, &definition.exploding_group);
    report("prgr"_tag, definition.dying_tag, &definition.dying_group);
    report("prgr"_tag, definition.melee_impact_tag, &definition.melee_impact_group);
    report("stli"_tag, definition.spelling_tag, &definition.spelling_list);
    report("stli"_tag, definition.names_tag, &definition.names_list);
    report("stli"_tag, definition.flavor_tag, &definition.flavor_list);
}

void forget_run_time_indexes(monster_definition &definition)
{
    definition.name_counter = definition.ammunition_projectile = definition.spelling_list = definition.names_list = NONE;
    definition.flavor_list = definition.special_ability_list = definition.exploding_group = definition.melee_impact_group =
        NONE;
    definition.dying_group = definition.blocked_impact_group = definition.absorbed_impact_group = definition.entrance_group =
        NONE;
    definition.exit_group = definition.local_projectile_group = definition.collection = definition.object_definition = NONE;
    std::fill(std::begin(definition.sounds), std::end(definition.sounds), NONE);
    for (monster_attack &attack : definition.attacks)
        attack.projectile = NONE;
}

bool resolve_late_field(tag subgroup, int16_t (*load)(tag subgroup), int16_t &index)
{
    return resolve_late_reference(subgroup == old_default_entrance ? no_tag : subgroup, load, index);
}

bool use_sequence(const monster_definition &definition, int16_t sequence)
{
    if (sequence == NONE)
        return true;
    if (!check_collection_sequence(definition.collection, sequence))
        return false;
    const int16_t idle = definition.sequences[sequence_primary_idle];
    if (idle != NONE && sequence != idle)
        copy_sequence_dimensions(definition.collection, idle, sequence);
    return true;
}

bool resolve_attacks(monster_definition &definition)
{
    byte_swap_monster_attacks(definition.attacks, maximum_monster_attacks);
    for (monster_attack &attack : definition.attacks)
        attack.projectile = NONE;
    definition.attack_count = std::clamp<int16_t>(definition.attack_count, 0, maximum_monster_attacks);
    for (int32_t i = 0; i < definition.attack_count; ++i) {
        monster_attack &attack = definition.attacks[i];
        if (!resolve_reference(attack.projectile_tag, load_projectile_definition, attack.projectile))
            return false;
        for (const monster_attack_sequence &choice : attack.sequences)
            if (!use_sequence(definition, choice.sequence))
                return false;
    }
    return true;
}

bool resolve_references(monster_definition &it)
{
    const bool has_all = resolve_reference(it.exploding_tag, load_projectile_group_definition, it.exploding_group) &&
        resolve_reference(it.dying_tag, load_projectile_group_definition, it.dying_group) &&
        resolve_reference(it.melee_impact_tag, load_projectile_group_definition, it.melee_impact_group) &&
        resolve_reference(it.blocked_impact_tag, load_projectile_group_definition, it.blocked_impact_group) &&
        resolve_reference(it.absorbed_impact_tag, load_projectile_group_definition, it.absorbed_impact_group) &&
        resolve_late_field(it.entrance_tag, load_projectile_group_definition, it.entrance_group) &&
        resolve_late_field(it.exit_tag, load_projectile_group_definition, it.exit_group) &&
        resolve_reference(it.ammunition_tag, load_projectile_definition, it.ammunition_projectile) &&
        resolve_reference(it.spelling_tag, load_string_list, it.spelling_list) &&
        resolve_late_field(it.special_ability_tag, load_string_list, it.special_ability_list) &&
        resolve_reference(it.names_tag, load_string_list, it.names_list) &&
        resolve_reference(it.flavor_tag, load_string_list, it.flavor_list) &&
        resolve_late_field(it.local_projectile_group_tag, load_local_projectile_group_definition, it.local_projectile_group);
    for (int32_t i = 0; i < number_of_monster_sounds && has_all; ++i)
        if (!resolve_reference(it.sound_tags[i], load_sound_definition, it.sounds[i]))
            return false;
    return has_all;
}

bool postprocess_monster_definition(int16_t, monster_definition &definition)
{
    forget_run_time_indexes(definition);
    definition.collection = load_collection(definition.collection_tag);
    definition.object_definition = load_definition(object_definitions, definition.object_tag);
    if (definition.collection == NONE || !object_definitions.is_usable(definition.object_definition) ||
        !resolve_attacks(definition))
        return false;

    definition.impassable_terrain_mask = 0;
    for (int32_t type = 0; type < 16; ++type)
        if (definition.terrain_costs[type] < 0)
            definition.impassable_terrain_mask |= 1 << type;

    return resolve_references(definition) &&
        std::all_of(definition.sequences, definition.sequences + number_of_monster_sequences,
            [&definition](int16_t sequence) { return use_sequence(definition, sequence); });
}

} // namespace

definition_group_of<monster_definition> monster_definitions{{.name = "monster",
    .group_tag = "mons"_tag,
    .version = 1,
    .maximum = 32,
    .codes = monster_definition_codes,
    .get_default = get_default_monster_definition,
    .list_dependencies = list_monster_definition_dependencies,
    .postprocess = postprocess_monster_definition}};

int16_t load_monster_definition(tag subgroup) { return load_definition(monster_definitions, subgroup); }

const monster_definition &get_default_monster_definition()
{
    static const monster_definition definition = make_default_definition();
    return definition;
}

void byte_swap_monster_attacks(monster_attack *attacks, int32_t count)
{
    byte_swap_data(monster_attack_byte_order, attacks, count);
}

const monster_attack &get_default_monster_attack() { return default_attack; }

void preload_monster_sequences()
{
    for (int16_t index = 0; index < monster_definitions.count; ++index)
        if (const monster_definition *it = monster_definitions.get_usable(index))
            for (int32_t shown : {sequence_primary_idle, sequence_moving, sequence_turning, sequence_transition_to_secondary,
                     sequence_secondary_idle})
                if (it->sequences[shown] != NONE)
                    preload_sequence_bitmaps(it->collection, it->sequences[shown]);
}

} // namespace vask
