#include "editor/dialogs/monster_dialogs.h"

#include "editor/dialogs/attack_dialogs.h"
#include "editor/list_editors.h"
#include "images/collection_format.h"
#include "simulation/world/mesh.h"

#include <algorithm>
#include <utility>

namespace vask::editor {

namespace {

struct CMonsterSequencesDlg : item_dialog<decltype(monster_definition::sequences)> {
    using item_dialog::item_dialog;
    form describe(element &sequences) override
    {
        const auto combo = [&](monster_sequence which, const char *label) {
            return DDX_SequenceCombo(label, sequences[which], GetCollectionTag());
        };
        return {columns({
            {
                group("Idle Sequences",
                    {
                        combo(sequence_primary_idle, "Primary:"),
                        combo(sequence_transition_to_secondary, "Transition to Secondary:"),
                        combo(sequence_secondary_idle, "Secondary:"),
                        combo(sequence_transition_to_primary, "Transition to Primary:"),
                    }),
                combo(sequence_placeholder, "Placeholder:"),
                combo(sequence_head_shots, "Head Shots:"),
                combo(sequence_ammunition_icon, "Ammunition Icon:"),
            },
            {
                combo(sequence_moving, "Moving:"),
                combo(sequence_running, "Running:"),
                combo(sequence_gliding, "Gliding:"),
                combo(sequence_turning, "Turning:"),
                combo(sequence_pausing, "Pausing for Obstacle:"),
                combo(sequence_picking_up, "Picking Up Object:"),
                combo(sequence_holding_for_attack, "Holding for Attack:"),
                combo(sequence_blocking, "Blocking:"),
                combo(sequence_flinching, "Flinching:"),
                combo(sequence_taunting, "Taunting:"),
                combo(sequence_celebration, "Celebration:"),
            },
        })};
    }
};

struct CMonsterFlagsDlg : item_dialog<uint32_t> {
    using item_dialog::item_dialog;
    form describe(uint32_t &flags) override
    {
        constexpr const char *labels[] = {"Translates Continuously", "Holds with Clear Shot", "Floats", "Flies",
            "Allows Projectiles to Pass Through", "Experience Proportional to Damage", "Is Anti-Missile Unit",
            "Is Anti-Missile Target", "Turns to Stone When Killed", "Concentrates on a Single Target", "Is Undead",
            "Cannot Be Autotargeted", "Is Giant Sized", "Does Not Respect Visibility", "Is Not Solid", "Leaves Contrail",
            "Invisible On Overhead Map", "Cannot Be Healed", "Does Not Drop Ammo When Dying", "Is Inanimate Object",
            "Is Skittish"};
        form boxes;
        for (int bit = 0; bit < std::ssize(labels); ++bit)
            boxes.push_back(DDX_FlagCheck(labels[bit], flags, 1u << bit));
        return {two_columns(boxes)};
    }
};

struct CMonsterSoundsDlg : item_dialog<monster_definition> {
    using item_dialog::item_dialog;
    form describe(monster_definition &it) override
    {
        const combo_entries kinds = {"None", "Attack Order", "Multiple Attack Order", "Attack Order vs. Undead", "Move Order",
            "Multiple Move Order", "Selection", "Multiple Selection", "Hit Friendly Unit", "Hit By Friendly Unit",
            "Attack Obstructed By Friendly Unit", "Attack Enemy Unit", "Attack Enemy Unit With Friends Nearby",
            "Sprayed By Gore", "Caused Enemy Death", "Caused Friendly Death", "Caused Death of Enemy Undead",
            "Caused Multiple Enemy Deaths"};
        form slots;
        for (int i = 0; i < number_of_monster_sounds; ++i)
            slots.push_back(row({
                DDX_CachedTagCombo("Slot " + std::to_string(i + 1) + ":", it.sound_tags[i], "soun"_tag),
                DDX_CharComboIndexOffset("Type:", it.sound_kinds[i], 1, kinds),
            }));
        return slots;
    }
};

struct CTerrainParamsDlg : item_dialog<monster_definition> {
    using item_dialog::item_dialog;
    form describe(monster_definition &it) override
    {
        constexpr const char *labels[number_of_terrain_types] = {"Dwarf-Depth Media:", "Human-Depth Media:",
            "Giant-Depth Media:", "Really Deep Media:", "Sloped:", "Steep:", "Grass:", "Desert:", "Rocky:", "Marsh:", "Snow:",
            "Unused 0:", "Unused 1:", "Unused 2:", "Walking Impassable:", "Flying Impassable:"};
        form terrains;
        for (int i = 0; i < number_of_terrain_types; ++i) {
            is_passable[i] = it.terrain_costs[i] != impassable;
            costs[i] = is_passable[i] ? it.terrain_costs[i] : int8_t{0};
            terrains.push_back(headed_row({
                check_box(labels[i], is_passable[i]),
                DDX_ByteFraction("Speed:", it.terrain_speeds[i]).shown_by(&is_passable[i]),
                DDX_Char("Cost:", costs[i]).shown_by(&is_passable[i]),
            }));
        }
        return {DDX_WorldDistance("Base Movement Speed:", it.base_movement_speed), group("Passable Terrain", terrains)};
    }

    bool write_tag_data() override
    {
        for (int i = 0; i < number_of_terrain_types; ++i)
            copy.terrain_costs[i] = is_passable[i] ? costs[i] : impassable;
        return item_dialog::write_tag_data();
    }

private:
    static constexpr int8_t impassable = -1;
    bool is_passable[number_of_terrain_types] = {};
    int8_t costs[number_of_terrain_types] = {};
};

form describe_kind(monster_definition &it, procedure follow_collection)
{
    return {
        DDX_TagCombo("Collection:", it.collection_tag, collection_group, tag_user_data_has_bits(collection_holds_monsters))
            .required()
            .on_change(std::move(follow_collection)),
        DDX_CachedTagCombo("Object Tag:", it.object_tag, "obje"_tag).required(),
        DDX_ComboIndexOffset("Size:", it.size, 0, {"Small", "Man-sized", "Giant"}),
        DDX_ComboIndexOffset("Visibility:", it.visibility, 1, {"None", "Nearsighted", "Farsighted"}),
        DDX_ComboIndexOffset(
            "Class:", it.monster_class, 0, {"Melee", "Missile", "Suicide", "Special", "Harmless", "Ambient Life"}),
        DDX_ComboIndexOffset("Allegiance:", it.allegiance, 0, {"Light", "Dark"}),
        DDX_CachedTagCombo("Local Projectile Group:", it.local_projectile_group_tag, "lpgr"_tag),
        DDX_CachedTagCombo("Map Action Tag:", it.map_action_tag, "temp"_tag),
        group("Attacks",
            {
                DDX_ComboIndexOffset(
                    "Desired Projectile Volume:", it.desired_projectile_volume, 1, {"NONE", "Unwieldy", "Small", "Large"}),
                DDX_ListEditor<CAttackDlg>(it.attacks, it.attack_count, &monster_attack::projectile_tag, "proj"_tag, "Attack #",
                    get_default_monster_attack()),
            }),
    };
}

form describe_references(monster_definition &it)
{
    return {
        group("Projectile Groups",
            {
                DDX_CachedTagCombo("Exploding:", it.exploding_tag, "prgr"_tag),
                DDX_CachedTagCombo("Melee Impact:", it.melee_impact_tag, "prgr"_tag),
                DDX_CachedTagCombo("Dying:", it.dying_tag, "prgr"_tag),
                DDX_CachedTagCombo("Blocked Impact:", it.blocked_impact_tag, "prgr"_tag),
                DDX_CachedTagCombo("Absorbed Impact:", it.absorbed_impact_tag, "prgr"_tag),
                DDX_CachedTagCombo("Entrance:", it.entrance_tag, "prgr"_tag),
            }),
        group("String Lists",
            {
                DDX_CachedTagCombo("Spelling:", it.spelling_tag, "stli"_tag),
                DDX_CachedTagCombo("Names:", it.names_tag, "stli"_tag),
                DDX_CachedTagCombo("Flavor:", it.flavor_tag, "stli"_tag),
                DDX_CachedTagCombo("Special Ability:", it.special_ability_tag, "stli"_tag),
            }),
        group("Ammunition",
            {
                DDX_CachedTagCombo("Ammo Tag:", it.ammunition_tag, "proj"_tag),
                DDX_ShortRange("Initial Count:", it.initial_ammunition, it.initial_ammunition_range),
                DDX_Short("Maximum Count:", it.maximum_ammunition),
            }),
    };
}

form describe_numbers(monster_definition &it)
{
    return {
        DDX_Fraction("Left Handed Fraction:", it.left_handed_fraction),
        DDX_AngularRate("Turning speed (°/sec):", it.turning_speed),
        DDX_Fraction("Hard Death System Shock:", it.hard_death_system_shock),
        DDX_Fraction("Flinch System Shock:", it.flinch_system_shock),
        DDX_Fraction("Absorbed Fraction:", it.absorbed_fraction),
        number_edit("Healing Fraction:", as_byte_fraction, it.healing_fraction),
        DDX_Short("Combined Power:", it.combined_power),
        DDX_WorldDistance("Longest Range:", it.longest_range),
        DDX_Short("Experience Point Value:", it.experience_point_value),
        DDX_Short("Cost:", it.cost),
        DDX_WorldDistance("Pathfinding Radius:", it.pathfinding_radius),
        DDX_ShortFixed("Maximum Mana:", it.maximum_mana),
        DDX_ShortFixed("Mana Recharge Rate:", it.mana_recharge_rate),
        DDX_Fraction("Berserk System Shock:", it.berserk_system_shock),
        DDX_Fraction("Berserk Health Fraction:", it.berserk_health_fraction),
        group("Distances",
            {
                DDX_WorldDistance("Warning:", it.warning_distance),
                DDX_WorldDistance("Critical:", it.critical_distance),
                DDX_WorldDistance("Activation:", it.activation_distance),
            }),
    };
}

} // namespace

form CMonsterDlg::describe(monster_definition &it)
{
    sequence_collection = it.collection_tag;
    return {
        columns({describe_kind(it, [this] { follow_collection(); }), describe_references(it), describe_numbers(it)}),
        row({
            item_button<CMonsterSequencesDlg>("Sequences...", it.sequences, "Monster Sequences"),
            item_button<CMonsterFlagsDlg>("Flags...", it.flags, "Monster Flags"),
            item_button<CMonsterSoundsDlg>("Sounds...", it, "Monster Sounds"),
            item_button<CTerrainParamsDlg>("Terrain Params...", it, "Terrain Parameters"),
        }),
    };
}

tag CMonsterDlg::GetCollectionTag() { return get_chosen_tag(&definition.collection_tag); }

bool CMonsterDlg::write_tag_data()
{
    if (!definition_dialog::write_tag_data())
        return false;
    warn_of_mismatched_units(subgroup_tag);
    return true;
}

// The collections of soldiers have sequences of the same names. What the user chose with a collection is there again when he
// comes back to it, and follows him past those that lack it.
void CMonsterDlg::follow_collection()
{
    // With "No Tag" he may keep one that isn't there.
    const tag next = is_on(&definition.collection_tag) ? GetCollectionTag() : definition.collection_tag;
    if (next == no_tag)
        return;
    const tag former = std::exchange(sequence_collection, next);
    const auto follow = [&](int16_t &sequence, tag projectile, ptrdiff_t place) {
        const bool is_idle = &sequence == &definition.sequences[sequence_primary_idle]; // without it he is never drawn
        const auto find = [&](const sequence_choice &chosen, tag collection) {
            const int16_t found = find_counterpart(chosen.sequence, chosen.collection, collection);
            const bool takes_first =
                is_idle && found == NONE && chosen.sequence != NONE && !get_sequence_names(collection).empty();
            return takes_first ? int16_t{0} : found;
        };
        sequence_choice &there = choices[{former, projectile, place}];
        sequence_choice &here = choices[{sequence_collection, projectile, place}];
        if (find(there, former) != sequence)
            there = {former, sequence};
        if (here.collection != sequence_collection || here.sequence == NONE)
            here = there;
        sequence = find(here, sequence_collection);
    };
    for (int16_t &sequence : definition.sequences)
        follow(sequence, no_tag, &sequence - std::end(definition.sequences));
    for (monster_attack &attack : definition.attacks) {
        // When one is deleted the next ones move up.
        ptrdiff_t place = std::ssize(attack.sequences) * std::count_if(definition.attacks, &attack, [&](const auto &it) {
            return it.projectile_tag == attack.projectile_tag;
        });
        for (monster_attack_sequence &choice : attack.sequences)
            follow(choice.sequence, attack.projectile_tag, place++);
    }
}

} // namespace vask::editor
