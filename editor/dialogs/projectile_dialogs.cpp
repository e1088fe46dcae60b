#include "editor/dialogs/projectile_dialogs.h"

#include "editor/list_editors.h"
#include "images/collection_format.h"

namespace vask::editor {

namespace {

constexpr int16_t unlimited_contrails = 32767;

struct CProjectileFlagsDlg : item_dialog<uint32_t> {
    using item_dialog::item_dialog;
    form describe(uint32_t &flags) override
    {
        return {two_columns(flag_checks(flags,
            {
                {"Uses Owner Color Table Index", projectile_uses_owner_colors},
                {"Is Guided", projectile_is_guided},
                {"Is Bloody (Do Not Draw)", projectile_is_bloody},
                {"Animates at Rest", projectile_animates_at_rest},
                {"Becomes Dormant at Rest", projectile_becomes_dormant_at_rest},
                {"Can Animate Backwards", projectile_can_animate_backwards},
                {"Can Be Mirrored", projectile_can_be_mirrored},
                {"Bloodies Landscape", projectile_bloodies_landscape},
                {"Is On Fire", projectile_is_on_fire},
                {"Passes Through Target", projectile_passes_through_target},
                {"Cannot Be Mirrored Vertically", projectile_cannot_be_mirrored_vertically},
                {"Floats", projectile_floats},
                {"Is Media Surface Effect", projectile_is_media_surface_effect},
                {"Is Only Destroyed By Lifespan", projectile_is_only_destroyed_by_lifespan},
                {"Is Lightning", projectile_is_lightning},
                {"Chooses Nearby Target", projectile_chooses_nearby_target},
                {"Continually Detonates", projectile_continually_detonates},
                {"Makes Owner Monster Visible", projectile_makes_owner_visible},
                {"Can Set Landscape On Fire", projectile_can_set_landscape_on_fire},
                {"Centered On Target", projectile_is_centered_on_target},
                {"Markes Target As Having Been Chosen", projectile_marks_target_as_chosen},
                {"Detonates Immediately", projectile_detonates_immediately},
            }))};
    }
};

struct CProjectilePartDlg : item_dialog<projectile_group_element> {
    using item_dialog::item_dialog;
    form describe(projectile_group_element &it) override
    {
        return {
            DDX_CachedTagCombo("Projectile:", it.projectile_tag, "proj"_tag).required(),
            DDX_ShortRange("Count:", it.count.lower, it.count.delta),
            DDX_ShortFixedRange("Position:", it.position.lower, it.position.delta),
            DDX_Fraction("Appearing Fraction:", it.appearing_fraction),
            DDX_FlagCheck("Is Central", it.flags, projectile_group_element_is_central),
            DDX_FlagCheck("Is On Ground", it.flags, projectile_group_element_is_on_ground),
        };
    }
};

form describe_looks(projectile_definition &it)
{
    return {
        DDX_TagCombo("Collection:", it.collection_tag, collection_group, tag_user_data_has_bits(collection_holds_projectiles)),
        DDX_CachedTagCombo("Object Tag:", it.object_tag, "obje"_tag).required(),
        DDX_CachedTagCombo("Lightning Tag:", it.lightning_tag, "ligh"_tag).required_when([&it] {
            return it.flags & projectile_is_lightning;
        }),
        DDX_CachedTagCombo("Artifact Tag:", it.artifact_tag, "arti"_tag),
        DDX_CachedTagCombo("Local Proj. Group:", it.local_projectile_group_tag, "lpgr"_tag),
        DDX_ComboIndexOffset("Class:", it.projectile_class, 1,
            {"NONE", "Unknown", "Head", "Arm", "Leg", "Torso", "Bloody Chunk", "Lethal Object", "Nonlethal Object",
                "Explosive Object", "Potentially Explosive Object", "Item"}),
        group("Sequences",
            {
                DDX_LinkedSequenceCombo("Flight:", it.flight_sequence, &it.collection_tag),
                DDX_LinkedSequenceCombo("Debris:", it.debris_sequence, &it.collection_tag),
                DDX_LinkedSequenceCombo("Bounce:", it.bounce_sequence, &it.collection_tag),
            }),
        group("Sound",
            {
                DDX_CachedTagCombo("Flight Tag:", it.flight_sound_tag, "soun"_tag),
                DDX_CachedTagCombo("Rebound Tag:", it.rebound_sound_tag, "soun"_tag),
            }),
    };
}

form describe_flight(projectile_definition &it, bool &has_lifespan, short_range &lifespan)
{
    return {
        DDX_ShortFixedRange("Animation Rate:", it.animation_rate.lower, it.animation_rate.delta),
        headed_row({
            check_box("Lifespan:", has_lifespan),
            DDX_ShortSecondsRange("", lifespan.lower, lifespan.delta).enabled_by(&has_lifespan),
        }),
        DDX_ShortSecondsRange("Delay:", it.delay.lower, it.delay.delta),
        DDX_Short("Nearby Target Radius:", it.nearby_target_radius),
        DDX_Short("Tracking Priority:", it.tracking_priority),
        DDX_AngularRate("Guided Turning Speed:", it.guided_turning_speed),
        group("Physics",
            {
                DDX_ComboIndexOffset("Volume:", it.volume, 1, {"NONE", "Unwieldy", "Small", "Large"}),
                DDX_ShortFixedRange("Inertia:", it.inertia.lower, it.inertia.delta),
                DDX_WorldDistance("Random Initial Velocity:", it.random_initial_velocity),
                DDX_FlagCheck("Affected By Wind", it.flags, projectile_is_affected_by_wind),
                DDX_FlagCheck("Cannot be Accelerated", it.flags, projectile_cannot_be_accelerated),
                DDX_FlagCheck("Melee Attack", it.flags, projectile_is_melee_attack),
            }),
    };
}

field describe_detonation(projectile_definition &it)
{
    return group("Detonation",
        {
            DDX_CachedTagCombo("Tag:", it.detonation_tag, "prgr"_tag),
            DDX_CachedTagCombo("Target:", it.detonation_target_tag, "prgr"_tag),
            DDX_ComboIndexOffset("Splash/Rebound Type:", it.splash_type, 1, {"NONE", "Small", "Medium", "Large"}),
            DDX_Fraction("Normal Frequency:", it.detonation_frequency),
            DDX_Fraction("Media Frequency:", it.media_detonation_frequency),
            DDX_WorldDistance("Velocity:", it.detonation_velocity),
            DDX_FlagCheck("When Animation Loops", it.flags, projectile_detonates_when_animation_loops),
            DDX_FlagCheck("When Transfer Loops", it.flags, projectile_detonates_when_transfer_loops),
            DDX_FlagCheck("At Rest", it.flags, projectile_detonates_at_rest),
            DDX_FlagCheck("Remains After Detonation", it.flags, projectile_remains_after_detonation),
        });
}

} // namespace

form CDamageDlg::describe(damage_definition &it)
{
    const auto flag = [&](const char *label, uint16_t mask) { return DDX_FlagCheck16(label, it.flags, mask); };
    return {
        DDX_ComboIndexOffset("Type:", it.type, 1,
            {"NONE", "Explosion", "Magical", "Holding (i.e. shocking)", "Healing", "Kinetic", "Slashing Metal", "Stoning",
                "Slashing Claws", "Explosive Electricity", "Fire", "Gas", "Charm"}),
        DDX_ShortFixedRange("Damage:", it.damage, it.damage_range),
        DDX_WorldDistanceRange("Radius:", it.radius, it.radius_range),
        DDX_WorldDistance("Rate of Expansion:", it.rate_of_expansion),
        DDX_ShortFixed("Damage to Velocity:", it.damage_to_velocity),
        group("Damage Flags",
            {columns({
                {
                    flag("Proportional to Velocity", damage_proportional_to_velocity),
                    flag("Area of Effect", damage_has_area),
                    flag("Does Not Interrupt Events", damage_does_not_interrupt),
                    flag("Can Cause Paralysis", damage_can_paralyse),
                    flag("Can Stun", damage_can_stun),
                    flag("Cannot be Blocked", damage_cannot_be_blocked),
                    flag("Cannot Be Healed", damage_cannot_be_healed),
                    flag("Does Not Affect Monsters", damage_spares_monsters),
                },
                {
                    flag("Detonates Explosive Immediately", damage_detonates_explosives),
                    flag("Proportional to Mana", damage_proportional_to_mana),
                    flag("Can Destroy Large Objects", damage_destroys_large_objects),
                    flag("Instantaneous", damage_is_instantaneous),
                    flag("Cannot Hurt Owner", damage_spares_owner),
                    flag("Does Not Make Monsters Flinch", damage_causes_no_flinch),
                    flag("Can Cause Confusion", damage_can_confuse),
                },
            })}),
    };
}

form CProjectileDlg::describe(projectile_definition &it)
{
    has_contrail_limit = it.maximum_contrails != unlimited_contrails;
    contrail_limit = has_contrail_limit ? it.maximum_contrails : int16_t{0};
    lifespan = it.lifespan;
    has_lifespan = lifespan.lower || lifespan.delta;
    const tag_filter is_another = tag_subgroup_differs(subgroup_tag);
    const field contrail = group("Contrail",
        {
            DDX_TagCombo("Tag:", it.contrail_tag, "proj"_tag, is_another),
            DDX_Short("Ticks Between Contrails:", it.ticks_between_contrails),
            headed_row({
                check_box("Maximum Number:", has_contrail_limit),
                DDX_Short("", contrail_limit).enabled_by(&has_contrail_limit),
            }),
            DDX_Fraction("Initial Frequency:", it.initial_contrail_frequency),
            DDX_Fraction("Final Frequency:", it.final_contrail_frequency),
            DDX_Fraction("Frequency Change Per Tick:", it.contrail_frequency_delta),
            DDX_FlagCheck("Frequency Resets After Bouncing", it.flags, projectile_contrail_resets_after_bouncing),
        });
    const field promotion = group("Promotion",
        {
            DDX_TagCombo("Projectile Tag:", it.promotion_projectile_tag, "proj"_tag, is_another),
            DDX_CachedTagCombo("Group Tag:", it.promotion_group_tag, "prgr"_tag),
            DDX_Fraction("Promotion on Detonation Fraction:", it.promotion_fraction),
            DDX_FlagCheck("Promoted at End of Lifespan", it.flags, projectile_is_promoted_at_end_of_lifespan),
        });
    return {
        tabs({
            tab("Looks and Flight", {columns({describe_looks(it), describe_flight(it, has_lifespan, lifespan)})}),
            tab("Detonation, Contrail and Promotion", {columns({{describe_detonation(it)}, {contrail, promotion}})}),
        }),
        row({
            item_button<CDamageDlg>("Edit Damage...", it.damage, "Projectile Damage"),
            item_button<CProjectileFlagsDlg>("Edit Flags...", it.flags, "Projectile Flags"),
        }),
    };
}

void CProjectileDlg::encode(std::vector<uint8_t> &data)
{
    definition.maximum_contrails = has_contrail_limit ? contrail_limit : unlimited_contrails;
    definition.lifespan = has_lifespan ? lifespan : short_range{};
    definition_dialog::encode(data);
}

form CProjectileGroupDlg::describe(projectile_group_definition &it)
{
    return {
        DDX_CachedTagCombo("Mesh Effect:", it.mesh_effect_tag, "meef"_tag),
        DDX_CachedTagCombo("Sound:", it.sound_tag, "soun"_tag),
        DDX_CachedTagCombo("Local Projectile Group:", it.local_projectile_group_tag, "lpgr"_tag),
        group("Parts",
            {DDX_ListEditor<CProjectilePartDlg>(it.elements, it.element_count, &projectile_group_element::projectile_tag,
                "proj"_tag, "Projectile part#", get_default_projectile_group_element())}),
    };
}

} // namespace vask::editor
