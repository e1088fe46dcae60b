#include "editor/dialogs/monster_dialogs.h"

#include "editor/dialogs/attack_dialogs.h"
#include "editor/list_editors.h"
#include "images/collection_format.h"

#include <algorithm>
#include <utility>

namespace vask::editor {

namespace {

constexpr int collection_item = 1039;

struct CMonsterSequencesDlg : CItemDlg<decltype(monster_definition::sequences)> {
    using CItemDlg::CItemDlg;
    form describe(element &sequences) override
    {
        const auto combo = [&](monster_sequence which, const char *label) {
            return DDX_SequenceCombo(1117 + which, label, sequences[which], GetCollectionTag());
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

struct CMonsterFlagsDlg : CItemDlg<uint32_t> {
    using CItemDlg::CItemDlg;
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
            boxes.push_back(DDX_FlagCheck(1118 + bit, labels[bit], flags, 1u << bit));
        return {two_columns(boxes)};
    }
};

struct CMonsterSoundsDlg : CItemDlg<monster_definition> {
    using CItemDlg::CItemDlg;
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
                DDX_CachedTagCombo(1119 + i, "Slot " + std::to_string(i + 1) + ":", it.sound_tags[i], "soun"_tag),
                DDX_CharComboIndexOffset(1017 + i, "Type:", it.sound_kinds[i], 1, kinds),
            }));
        return slots;
    }
};

struct CTerrainParamsDlg : CItemDlg<monster_definition> {
    using CItemDlg::CItemDlg;
    form describe(monster_definition &it) override
    {
        constexpr const char *labels[] = {"Dwarf-Depth Media:", "Human-Depth Media:", "Giant-Depth Media:",
            "Really Deep Media:", "Sloped:", "Steep:", "Grass:", "Desert:", "Rocky:", "Marsh:", "Snow:", "Unused 0:",
            "Unused 1:", "Unused 2:", "Walking Impassable:", "Flying Impassable:"};
        form terrains;
        for (int i = 0; i < std::ssize(labels); ++i)
            terrains.push_back(describe_terrain(i, labels[i], it.terrain_speeds[i], it.terrain_costs[i]));
        return {DDX_WorldDistance(1120, "Base Movement Speed:", it.base_movement_speed), group("Passable Terrain", terrains)};
    }

    field describe_terrain(int terrain, const char *label, uint8_t &speed, int8_t &cost)
    {
        constexpr int8_t impassable = -1;
        const int speed_item = 1121 + terrain, cost_item = 1222 + terrain, box = 1323 + terrain;
        const auto store = [&cost](bool is_passable) {
            if (!is_passable)
                cost = impassable;
        };
        const auto offer_cost = [=, this, &cost] {
            if (is_on(box) && cost == impassable)
                set_dialog_item_integer(window, cost_item, 0);
        };
        return headed_row({
            DDX_Check(box, label, cost != impassable, store).on_change(offer_cost),
            DDX_ByteFraction(speed_item, "Speed:", speed).shown_by(box),
            DDX_Char(cost_item, "Cost:", cost).shown_by(box),
        });
    }
};

form describe_kind(monster_definition &it, procedure follow_collection)
{
    return {
        DDX_TagCombo(collection_item, "Collection:", it.collection_tag, collection_group,
            tag_user_data_has_bits(collection_holds_monsters))
            .required()
            .on_change(std::move(follow_collection)),
        DDX_CachedTagCombo(1030, "Object Tag:", it.object_tag, "obje"_tag).required(),
        DDX_ComboIndexOffset(1031, "Size:", it.size, 0, {"Small", "Man-sized", "Giant"}),
        DDX_ComboIndexOffset(1032, "Visibility:", it.visibility, 1, {"None", "Nearsighted", "Farsighted"}),
        DDX_ComboIndexOffset(
            1033, "Class:", it.monster_class, 0, {"Melee", "Missile", "Suicide", "Special", "Harmless", "Ambient Life"}),
        DDX_ComboIndexOffset(1034, "Allegiance:", it.allegiance, 0, {"Light", "Dark"}),
        DDX_CachedTagCombo(1009, "Local Projectile Group:", it.local_projectile_group_tag, "lpgr"_tag),
        DDX_CachedTagCombo(1036, "Map Action Tag:", it.map_action_tag, "temp"_tag),
        group("Attacks",
            {
                DDX_ComboIndexOffset(1037, "Desired Projectile Volume:", it.desired_projectile_volume, 1,
                    {"NONE", "Unwieldy", "Small", "Large"}),
                DDX_ListEditor<CAttackDlg>(1085, it.attacks, it.attack_count, &monster_attack::projectile_tag, "proj"_tag,
                    "Attack #", get_default_monster_attack()),
            }),
    };
}

form describe_references(monster_definition &it)
{
    return {
        group("Projectile Groups",
            {
                DDX_CachedTagCombo(1043, "Exploding:", it.exploding_tag, "prgr"_tag),
                DDX_CachedTagCombo(1044, "Melee Impact:", it.melee_impact_tag, "prgr"_tag),
                DDX_CachedTagCombo(1045, "Dying:", it.dying_tag, "prgr"_tag),
                DDX_CachedTagCombo(1046, "Blocked Impact:", it.blocked_impact_tag, "prgr"_tag),
                DDX_CachedTagCombo(1047, "Absorbed Impact:", it.absorbed_impact_tag, "prgr"_tag),
                DDX_CachedTagCombo(1048, "Entrance:", it.entrance_tag, "prgr"_tag),
            }),
        group("String Lists",
            {
                DDX_CachedTagCombo(1049, "Spelling:", it.spelling_tag, "stli"_tag),
                DDX_CachedTagCombo(1050, "Names:", it.names_tag, "stli"_tag),
                DDX_CachedTagCombo(1051, "Flavor:", it.flavor_tag, "stli"_tag),
                DDX_CachedTagCombo(1052, "Special Ability:", it.special_ability_tag, "stli"_tag),
            }),
        group("Ammunition",
            {
                DDX_CachedTagCombo(1053, "Ammo Tag:", it.ammunition_tag, "proj"_tag),
                DDX_ShortRange(1082, 1083, "Initial Count:", it.initial_ammunition, it.initial_ammunition_range),
                DDX_Short(1084, "Maximum Count:", it.maximum_ammunition),
            }),
    };
}

form describe_numbers(monster_definition &it)
{
    return {
        DDX_Fraction(1062, "Left Handed Fraction:", it.left_handed_fraction),
        DDX_AngularRate(1063, "Turning speed (°/sec):", it.turning_speed),
        DDX_Fraction(1064, "Hard Death System Shock:", it.hard_death_system_shock),
        DDX_Fraction(1065, "Flinch System Shock:", it.flinch_system_shock),
        DDX_Fraction(1066, "Absorbed Fraction:", it.absorbed_fraction),
        DDX_Number(1067, "Healing Fraction:", as_byte_fraction, it.healing_fraction),
        DDX_Short(1068, "Combined Power:", it.combined_power),
        DDX_WorldDistance(1069, "Longest Range:", it.longest_range),
        DDX_Short(1070, "Experience Point Value:", it.experience_point_value),
        DDX_Short(1071, "Cost:", it.cost),
        DDX_WorldDistance(1072, "Pathfinding Radius:", it.pathfinding_radius),
        DDX_ShortFixed(1073, "Maximum Mana:", it.maximum_mana),
        DDX_ShortFixed(1074, "Mana Recharge Rate:", it.mana_recharge_rate),
        DDX_Fraction(1086, "Berserk System Shock:", it.berserk_system_shock),
        DDX_Fraction(1087, "Berserk Health Fraction:", it.berserk_health_fraction),
        group("Distances",
            {
                DDX_WorldDistance(1079, "Warning:", it.warning_distance),
                DDX_WorldDistance(1080, "Critical:", it.critical_distance),
                DDX_WorldDistance(1081, "Activation:", it.activation_distance),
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
            item_button<CMonsterSequencesDlg>(1075, "Sequences...", it.sequences, "Monster Sequences"),
            item_button<CMonsterFlagsDlg>(1078, "Flags...", it.flags, "Monster Flags"),
            item_button<CMonsterSoundsDlg>(1076, "Sounds...", it, "Monster Sounds"),
            item_button<CTerrainParamsDlg>(1077, "Terrain Params...", it, "Terrain Parameters"),
        }),
    };
}

tag CMonsterDlg::GetCollectionTag() { return get_chosen_tag(collection_item); }

bool CMonsterDlg::write_tag_data()
{
    if (!CDefinitionDlg::write_tag_data())
        return false;
    warn_of_mismatched_units(subgroup_tag);
    return true;
}

// The collections of soldiers have sequences of the same names.
void CMonsterDlg::follow_collection()
{
    if (!is_on(collection_item))
        return;
    const tag former = std::exchange(sequence_collection, GetCollectionTag());
    const auto follow = [&](int16_t &sequence) { sequence = find_namesake(sequence, former, sequence_collection); };
    std::ranges::for_each(definition.sequences, follow);
    for (monster_attack &attack : definition.attacks)
        for (monster_attack_sequence &choice : attack.sequences)
            follow(choice.sequence);
}

} // namespace vask::editor
