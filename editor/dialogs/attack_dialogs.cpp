#include "editor/dialogs/attack_dialogs.h"

#include "editor/list_editors.h"
#include "editor/prompts.h"
#include "editor/tag_data.h"
#include "images/collection_format.h"

namespace vask::editor {

namespace {

struct CAttackSequenceDlg : item_dialog<monster_attack_sequence> {
    using item_dialog::item_dialog;
    form describe(monster_attack_sequence &it) override
    {
        return {
            DDX_SequenceCombo("Sequence:", it.sequence, GetCollectionTag()),
            DDX_Fraction("Skip Fraction:", it.skip_fraction),
            group("Flags",
                flag_checks(it.flags,
                    {
                        {"Normal", attack_sequence_normal},
                        {"Declinated", attack_sequence_declinated},
                        {"Elevated", attack_sequence_elevated},
                    })),
        };
    }
};

} // namespace

form CAttackDlg::describe(monster_attack &it)
{
    const form values = {
        DDX_CachedTagCombo("Projectile:", it.projectile_tag, "proj"_tag),
        DDX_WorldDistance("Minimum Range:", it.minimum_range),
        DDX_WorldDistance("Maximum Range:", it.maximum_range),
        DDX_Short("Repetitions:", it.repetitions),
        DDX_Fraction("Miss Fraction:", it.miss_fraction),
        DDX_WorldDistanceRange("Initial Velocity:", it.initial_velocity, it.initial_velocity_range),
        DDX_WorldDistance("Initial Velocity Error:", it.initial_velocity_error),
        DDX_WorldDistance("Velocity Experience Delta:", it.velocity_experience_delta),
        DDX_ShortSeconds("Recovery Time:", it.recovery_time),
        DDX_ShortSeconds("Recovery Time Experience Delta:", it.recovery_time_experience_delta),
        DDX_ShortFixed("Mana Cost:", it.mana_cost),
        sequence_list<CAttackSequenceDlg>("Sequences:", it.sequences, &monster_attack_sequence::sequence),
    };
    const form flags = flag_checks(it.flags,
        {
            {"Is Indirect", attack_is_indirect},
            {"Does Not Require Solution", attack_does_not_require_solution},
            {"Aimed at Target's Feet", attack_aims_at_feet},
            {"Leads Target", attack_leads_target},
            {"Uses Ammunition", attack_uses_ammunition},
            {"Uses Carried Projectile", attack_uses_carried_projectile},
            {"Is Reflexive", attack_is_reflexive},
            {"Is Special Ability", attack_is_special_ability},
            {"Cannot Be Aborted", attack_cannot_be_aborted},
            {"Is Primary Attack", attack_is_primary},
            {"Avoids Friendly Units", attack_avoids_friendly_units},
            {"Vs. Giant Sized", attack_only_vs_giants},
            {"Prohibited vs. Giant Sized", attack_never_vs_giants},
            {"Is Fixed Pitch", attack_is_fixed_pitch},
            {"Don't Shoot Over Nearby Units", attack_does_not_shoot_over_nearby_units},
            {"Lob To Hit Lower Nearby Units", attack_lobs_at_lower_nearby_units},
        });
    return {columns({values, {group("Attack Flags", flags)}})};
}

form CEffectModifiersDlg::describe(effect_modifiers &it)
{
    constexpr const char *labels[] = {"Slashing Damage:", "Kinetic Damage:", "Explosive Damage:", "Electrical Damage:",
        "Fire Damage:", "Paralysis:", "Stone:", "Gas Damage:", "Confusion:"};
    form fields;
    for (int i = 0; i < std::ssize(labels); ++i)
        fields.push_back(DDX_ShortFixed(labels[i], it[i]));
    return fields;
}

form CArtifactDlg::describe(artifact_definition &it)
{
    return {
        DDX_TagCombo("Collection:", it.collection_tag, collection_group, tag_user_data_has_bits(collection_holds_monsters))
            .required(),
        DDX_LinkedSequenceCombo("Inventory Sequence:", it.sequences[0], &it.collection_tag),
        DDX_CachedTagCombo("Monster Restriction Tag:", it.monster_restriction_tag, "mons"_tag),
        DDX_ComboIndexOffset("Specialization Restriction:", it.specialization, 1, {"None", "Bow", "Sword"}),
        DDX_CachedTagCombo("Special Ability:", it.special_ability_tag, "stli"_tag),
        DDX_CachedTagCombo("Projectile:", it.projectile_tags[0], "proj"_tag),
        DDX_ShortRange("Initial Charges:", it.initial_charges, it.initial_charges_range),
        DDX_FlagCheck("Overrides Owner Attack", it.flags, artifact_overrides_attack),
        DDX_FlagCheck("Vanishes After Last Charge", it.flags, artifact_vanishes_after_last_charge),
        row({
            item_button<CEffectModifiersDlg>(
                "Edit Bonus Effect Modifier...", it.bonus_effect_modifiers, "Bonus Effect Modifiers"),
            item_button<CAttackDlg>("Edit Override Attack", it.attack, "Override Attack").enabled_by(&it.collection_tag),
        }),
    };
}

tag CArtifactDlg::GetCollectionTag() { return get_chosen_tag(&definition.collection_tag); }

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
    const auto follow_monster = [this, &it] {
        monster_collection = get_collection_of(get_chosen_tag(&it.monster_tag));
        refill(&it.collection_reference_tag);
    };
    const auto shows_monster = [this](tag_identifier reference) {
        return monster_collection != no_tag && tag_user_data_equals(monster_collection)(reference);
    };
    return {
        DDX_CachedTagCombo("Monster:", it.monster_tag, "mons"_tag).required().on_change(follow_monster),
        DDX_TagCombo("Collection Reference:", it.collection_reference_tag, "core"_tag, shows_monster)
            .required()
            .enabled_by(&it.monster_tag)
            .on_load([this, &it] {
                if (it.monster_tag == no_tag || has_pictures_of_another(it))
                    refill(&it.collection_reference_tag);
            }),
    };
}

} // namespace vask::editor
