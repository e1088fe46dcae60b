#include "editor/dialogs/attack_dialogs.h"

#include "editor/list_editors.h"
#include "editor/prompts.h"
#include "editor/tag_data.h"
#include "images/collection_format.h"

namespace vask::editor {

namespace {

constexpr int collection_item = 1039, monster_item = 1147, reference_item = 1029;

struct CAttackSequenceDlg : CItemDlg<monster_attack_sequence> {
    using CItemDlg::CItemDlg;
    form describe(monster_attack_sequence &it) override
    {
        return {
            DDX_SequenceCombo(1021, "Sequence:", it.sequence, GetCollectionTag()),
            DDX_Fraction(1116, "Skip Fraction:", it.skip_fraction),
            group("Flags",
                flag_checks(it.flags,
                    {
                        {1113, "Normal", attack_sequence_normal},
                        {1114, "Declinated", attack_sequence_declinated},
                        {1115, "Elevated", attack_sequence_elevated},
                    })),
        };
    }
};

} // namespace

form CAttackDlg::describe(monster_attack &it)
{
    const form values = {
        DDX_CachedTagCombo(1026, "Projectile:", it.projectile_tag, "proj"_tag),
        DDX_WorldDistance(1101, "Minimum Range:", it.minimum_range),
        DDX_WorldDistance(1102, "Maximum Range:", it.maximum_range),
        DDX_Short(1103, "Repetitions:", it.repetitions),
        DDX_Fraction(1104, "Miss Fraction:", it.miss_fraction),
        DDX_WorldDistanceRange(1111, 1105, "Initial Velocity:", it.initial_velocity, it.initial_velocity_range),
        DDX_WorldDistance(1106, "Initial Velocity Error:", it.initial_velocity_error),
        DDX_WorldDistance(1107, "Velocity Experience Delta:", it.velocity_experience_delta),
        DDX_ShortSeconds(1108, "Recovery Time:", it.recovery_time),
        DDX_ShortSeconds(1109, "Recovery Time Experience Delta:", it.recovery_time_experience_delta),
        DDX_ShortFixed(1110, "Mana Cost:", it.mana_cost),
        sequence_list<CAttackSequenceDlg>(1112, "Sequences:", it.sequences, &monster_attack_sequence::sequence),
    };
    const form flags = flag_checks(it.flags,
        {
            {1086, "Is Indirect", attack_is_indirect},
            {1087, "Does Not Require Solution", attack_does_not_require_solution},
            {1088, "Aimed at Target's Feet", attack_aims_at_feet},
            {1089, "Leads Target", attack_leads_target},
            {1090, "Uses Ammunition", attack_uses_ammunition},
            {1091, "Uses Carried Projectile", attack_uses_carried_projectile},
            {1092, "Is Reflexive", attack_is_reflexive},
            {1093, "Is Special Ability", attack_is_special_ability},
            {1094, "Cannot Be Aborted", attack_cannot_be_aborted},
            {1095, "Is Primary Attack", attack_is_primary},
            {1096, "Avoids Friendly Units", attack_avoids_friendly_units},
            {1097, "Vs. Giant Sized", attack_only_vs_giants},
            {1098, "Prohibited vs. Giant Sized", attack_never_vs_giants},
            {1099, "Is Fixed Pitch", attack_is_fixed_pitch},
            {1100, "Don't Shoot Over Nearby Units", attack_does_not_shoot_over_nearby_units},
            {1113, "Lob To Hit Lower Nearby Units", attack_lobs_at_lower_nearby_units},
        });
    return {columns({values, {group("Attack Flags", flags)}})};
}

form CEffectModifiersDlg::describe(effect_modifiers &it)
{
    constexpr const char *labels[] = {"Slashing Damage:", "Kinetic Damage:", "Explosive Damage:", "Electrical Damage:",
        "Fire Damage:", "Paralysis:", "Stone:", "Gas Damage:", "Confusion:"};
    form fields;
    for (int i = 0; i < std::ssize(labels); ++i)
        fields.push_back(DDX_ShortFixed(1054 + i, labels[i], it[i]));
    return fields;
}

form CArtifactDlg::describe(artifact_definition &it)
{
    return {
        DDX_TagCombo(collection_item, "Collection:", it.collection_tag, collection_group,
            tag_user_data_has_bits(collection_holds_monsters))
            .required()
            .on_change([&it] {
                for (monster_attack_sequence &choice : it.attack.sequences)
                    choice.sequence = NONE;
            }),
        DDX_LinkedSequenceCombo(collection_item, 1021, "Inventory Sequence:", it.sequences[0]),
        DDX_CachedTagCombo(1008, "Monster Restriction Tag:", it.monster_restriction_tag, "mons"_tag),
        DDX_ComboIndexOffset(1009, "Specialization Restriction:", it.specialization, 1, {"None", "Bow", "Sword"}),
        DDX_CachedTagCombo(1010, "Special Ability:", it.special_ability_tag, "stli"_tag),
        DDX_CachedTagCombo(1026, "Projectile:", it.projectile_tags[0], "proj"_tag),
        DDX_ShortRange(1284, 1285, "Initial Charges:", it.initial_charges, it.initial_charges_range),
        DDX_FlagCheck(1286, "Overrides Owner Attack", it.flags, artifact_overrides_attack),
        DDX_FlagCheck(1287, "Vanishes After Last Charge", it.flags, artifact_vanishes_after_last_charge),
        row({
            item_button<CEffectModifiersDlg>(
                1288, "Edit Bonus Effect Modifier...", it.bonus_effect_modifiers, "Bonus Effect Modifiers"),
            item_button<CAttackDlg>(1289, "Edit Override Attack", it.attack, "Override Attack").enabled_by(collection_item),
        }),
    };
}

tag CArtifactDlg::GetCollectionTag() { return get_chosen_tag(collection_item); }

namespace {

tag get_collection_of(tag monster)
{
    monster_definition it;
    return read_definition("mons"_tag, monster, it) ? it.collection_tag : no_tag;
}

// What is only missing may lie in a plug-in, and fit.
bool has_pictures_of_another(const unit_definition &it)
{
    const tag wanted = get_collection_of(it.monster_tag), shown = get_core_collection(it.collection_reference_tag);
    return wanted != no_tag && shown != no_tag && shown != wanted;
}

} // namespace

void warn_of_mismatched_units(tag monster_or_reference)
{
    std::string names;
    for (const tag_identifier unit : list_tags_by_name("unit"_tag)) {
        unit_definition it;
        if (read_definition("unit"_tag, get_tag_subgroup(unit), it) && has_pictures_of_another(it) &&
            (it.monster_tag == monster_or_reference || it.collection_reference_tag == monster_or_reference))
            names += "\n" + get_shown_tag_name(unit);
    }
    if (!names.empty())
        show_message(
            "No map starts with these units, as they have the pictures of another monster. Open each and click OK:" + names,
            "Units", prompt_icon::warning);
}

form CUnitDlg::describe(unit_definition &it)
{
    monster_collection = get_collection_of(it.monster_tag);
    const auto follow_monster = [this] {
        monster_collection = get_collection_of(get_chosen_tag(monster_item));
        refill(reference_item);
    };
    const auto shows_monster = [this](tag_identifier reference) {
        return monster_collection != no_tag && tag_user_data_equals(monster_collection)(reference);
    };
    return {
        DDX_CachedTagCombo(monster_item, "Monster:", it.monster_tag, "mons"_tag).required().on_change(follow_monster),
        DDX_TagCombo(reference_item, "Collection Reference:", it.collection_reference_tag, "core"_tag, shows_monster)
            .required()
            .enabled_by(monster_item)
            .on_load([this, &it] {
                if (it.monster_tag == no_tag || has_pictures_of_another(it))
                    refill(reference_item);
            }),
    };
}

} // namespace vask::editor
