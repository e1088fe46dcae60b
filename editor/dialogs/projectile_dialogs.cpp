#include "editor/dialogs/projectile_dialogs.h"

#include "editor/list_editors.h"
#include "images/collection_format.h"

namespace vask::editor {

namespace {

constexpr int collection_item = 1039, contrail_limit_box = 1162, lifespan_box = 1168;
constexpr int16_t unlimited_contrails = 32767;

struct CProjectileFlagsDlg : CItemDlg<uint32_t> {
    using CItemDlg::CItemDlg;
    form describe(uint32_t &flags) override
    {
        return {two_columns(flag_checks(flags,
            {
                {1154, "Uses Owner Color Table Index", projectile_uses_owner_colors},
                {1175, "Is Guided", projectile_is_guided},
                {1174, "Is Bloody (Do Not Draw)", projectile_is_bloody},
                {1159, "Animates at Rest", projectile_animates_at_rest},
                {1158, "Becomes Dormant at Rest", projectile_becomes_dormant_at_rest},
                {1156, "Can Animate Backwards", projectile_can_animate_backwards},
                {1157, "Can Be Mirrored", projectile_can_be_mirrored},
                {1160, "Bloodies Landscape", projectile_bloodies_landscape},
                {1161, "Is On Fire", projectile_is_on_fire},
                {1162, "Passes Through Target", projectile_passes_through_target},
                {1163, "Cannot Be Mirrored Vertically", projectile_cannot_be_mirrored_vertically},
                {1120, "Floats", projectile_floats},
                {1165, "Is Media Surface Effect", projectile_is_media_surface_effect},
                {1169, "Is Only Destroyed By Lifespan", projectile_is_only_destroyed_by_lifespan},
                {1167, "Is Lightning", projectile_is_lightning},
                {1168, "Chooses Nearby Target", projectile_chooses_nearby_target},
                {1166, "Continually Detonates", projectile_continually_detonates},
                {1170, "Makes Owner Monster Visible", projectile_makes_owner_visible},
                {1171, "Can Set Landscape On Fire", projectile_can_set_landscape_on_fire},
                {1172, "Centered On Target", projectile_is_centered_on_target},
                {1173, "Markes Target As Having Been Chosen", projectile_marks_target_as_chosen},
                {1176, "Detonates Immediately", projectile_detonates_immediately},
            }))};
    }
};

struct CProjectilePartDlg : CItemDlg<projectile_group_element> {
    using CItemDlg::CItemDlg;
    form describe(projectile_group_element &it) override
    {
        return {
            DDX_CachedTagCombo(1026, "Projectile:", it.projectile_tag, "proj"_tag).required(),
            DDX_ShortRange(1024, 1025, "Count:", it.count.lower, it.count.delta),
            DDX_ShortFixedRange(1008, 1009, "Position:", it.position.lower, it.position.delta),
            DDX_Fraction(1010, "Appearing Fraction:", it.appearing_fraction),
            DDX_FlagCheck(1022, "Is Central", it.flags, projectile_group_element_is_central),
            DDX_FlagCheck(1023, "Is On Ground", it.flags, projectile_group_element_is_on_ground),
        };
    }
};

form describe_looks(projectile_definition &it)
{
    return {
        DDX_TagCombo(collection_item, "Collection:", it.collection_tag, collection_group,
            tag_user_data_has_bits(collection_holds_projectiles)),
        DDX_CachedTagCombo(1030, "Object Tag:", it.object_tag, "obje"_tag).required(),
        DDX_CachedTagCombo(1041, "Lightning Tag:", it.lightning_tag, "ligh"_tag).required_when([&it] {
            return it.flags & projectile_is_lightning;
        }),
        DDX_CachedTagCombo(1042, "Artifact Tag:", it.artifact_tag, "arti"_tag),
        DDX_CachedTagCombo(1009, "Local Proj. Group:", it.local_projectile_group_tag, "lpgr"_tag),
        DDX_ComboIndexOffset(1033, "Class:", it.projectile_class, 1,
            {"NONE", "Unknown", "Head", "Arm", "Leg", "Torso", "Bloody Chunk", "Lethal Object", "Nonlethal Object",
                "Explosive Object", "Potentially Explosive Object", "Item"}),
        group("Sequences",
            {
                DDX_LinkedSequenceCombo(collection_item, 1044, "Flight:", it.flight_sequence),
                DDX_LinkedSequenceCombo(collection_item, 1045, "Debris:", it.debris_sequence),
                DDX_LinkedSequenceCombo(collection_item, 1046, "Bounce:", it.bounce_sequence),
            }),
        group("Sound",
            {
                DDX_CachedTagCombo(1056, "Flight Tag:", it.flight_sound_tag, "soun"_tag),
                DDX_CachedTagCombo(1055, "Rebound Tag:", it.rebound_sound_tag, "soun"_tag),
            }),
    };
}

form describe_flight(projectile_definition &it, short_range &lifespan)
{
    return {
        DDX_ShortFixedRange(1187, 1188, "Animation Rate:", it.animation_rate.lower, it.animation_rate.delta),
        headed_row({
            DDX_Check(lifespan_box, "Lifespan:", lifespan.lower || lifespan.delta),
            DDX_ShortSecondsRange(1189, 1190, "", lifespan.lower, lifespan.delta).enabled_by(lifespan_box),
        }),
        DDX_ShortSecondsRange(1191, 1192, "Delay:", it.delay.lower, it.delay.delta),
        DDX_Short(1193, "Nearby Target Radius:", it.nearby_target_radius),
        DDX_Short(1194, "Tracking Priority:", it.tracking_priority),
        DDX_AngularRate(1195, "Guided Turning Speed:", it.guided_turning_speed),
        group("Physics",
            {
                DDX_ComboIndexOffset(1051, "Volume:", it.volume, 1, {"NONE", "Unwieldy", "Small", "Large"}),
                DDX_ShortFixedRange(1181, 1182, "Inertia:", it.inertia.lower, it.inertia.delta),
                DDX_WorldDistance(1183, "Random Initial Velocity:", it.random_initial_velocity),
                DDX_FlagCheck(1164, "Affected By Wind", it.flags, projectile_is_affected_by_wind),
                DDX_FlagCheck(1165, "Cannot be Accelerated", it.flags, projectile_cannot_be_accelerated),
                DDX_FlagCheck(1166, "Melee Attack", it.flags, projectile_is_melee_attack),
            }),
    };
}

field describe_detonation(projectile_definition &it)
{
    return group("Detonation",
        {
            DDX_CachedTagCombo(1047, "Tag:", it.detonation_tag, "prgr"_tag),
            DDX_CachedTagCombo(1048, "Target:", it.detonation_target_tag, "prgr"_tag),
            DDX_ComboIndexOffset(1049, "Splash/Rebound Type:", it.splash_type, 1, {"NONE", "Small", "Medium", "Large"}),
            DDX_Fraction(1173, "Normal Frequency:", it.detonation_frequency),
            DDX_Fraction(1174, "Media Frequency:", it.media_detonation_frequency),
            DDX_WorldDistance(1141, "Velocity:", it.detonation_velocity),
            DDX_FlagCheck(1154, "When Animation Loops", it.flags, projectile_detonates_when_animation_loops),
            DDX_FlagCheck(1155, "When Transfer Loops", it.flags, projectile_detonates_when_transfer_loops),
            DDX_FlagCheck(1156, "At Rest", it.flags, projectile_detonates_at_rest),
            DDX_FlagCheck(1157, "Remains After Detonation", it.flags, projectile_remains_after_detonation),
        });
}

} // namespace

form CDamageDlg::describe(damage_definition &it)
{
    const auto flag = [&](int id, const char *label, uint16_t mask) { return DDX_FlagCheck16(id, label, it.flags, mask); };
    return {
        DDX_ComboIndexOffset(1146, "Type:", it.type, 1,
            {"NONE", "Explosion", "Magical", "Holding (i.e. shocking)", "Healing", "Kinetic", "Slashing Metal", "Stoning",
                "Slashing Claws", "Explosive Electricity", "Fire", "Gas", "Charm"}),
        DDX_ShortFixedRange(1144, 1145, "Damage:", it.damage, it.damage_range),
        DDX_WorldDistanceRange(1009, 1010, "Radius:", it.radius, it.radius_range),
        DDX_WorldDistance(1148, "Rate of Expansion:", it.rate_of_expansion),
        DDX_ShortFixed(1149, "Damage to Velocity:", it.damage_to_velocity),
        group("Damage Flags",
            {columns({
                {
                    flag(1154, "Proportional to Velocity", damage_proportional_to_velocity),
                    flag(1155, "Area of Effect", damage_has_area),
                    flag(1156, "Does Not Interrupt Events", damage_does_not_interrupt),
                    flag(1158, "Can Cause Paralysis", damage_can_paralyse),
                    flag(1159, "Can Stun", damage_can_stun),
                    flag(1160, "Cannot be Blocked", damage_cannot_be_blocked),
                    flag(1135, "Cannot Be Healed", damage_cannot_be_healed),
                    flag(1161, "Does Not Affect Monsters", damage_spares_monsters),
                },
                {
                    flag(1163, "Detonates Explosive Immediately", damage_detonates_explosives),
                    flag(1164, "Proportional to Mana", damage_proportional_to_mana),
                    flag(1165, "Can Destroy Large Objects", damage_destroys_large_objects),
                    flag(1166, "Instantaneous", damage_is_instantaneous),
                    flag(1167, "Cannot Hurt Owner", damage_spares_owner),
                    flag(1168, "Does Not Make Monsters Flinch", damage_causes_no_flinch),
                    flag(1169, "Can Cause Confusion", damage_can_confuse),
                },
            })}),
    };
}

form CProjectileDlg::describe(projectile_definition &it)
{
    const bool has_limit = it.maximum_contrails != unlimited_contrails;
    contrail_limit = has_limit ? it.maximum_contrails : int16_t{0};
    lifespan = it.lifespan;
    const tag_filter is_another = tag_subgroup_differs(subgroup_tag);
    const field contrail = group("Contrail",
        {
            DDX_TagCombo(1050, "Tag:", it.contrail_tag, "proj"_tag, is_another),
            DDX_Short(1176, "Ticks Between Contrails:", it.ticks_between_contrails),
            headed_row({
                DDX_Check(contrail_limit_box, "Maximum Number:", has_limit),
                DDX_Short(1177, "", contrail_limit).enabled_by(contrail_limit_box),
            }),
            DDX_Fraction(1178, "Initial Frequency:", it.initial_contrail_frequency),
            DDX_Fraction(1179, "Final Frequency:", it.final_contrail_frequency),
            DDX_Fraction(1180, "Frequency Change Per Tick:", it.contrail_frequency_delta),
            DDX_FlagCheck(1163, "Frequency Resets After Bouncing", it.flags, projectile_contrail_resets_after_bouncing),
        });
    const field promotion = group("Promotion",
        {
            DDX_TagCombo(1052, "Projectile Tag:", it.promotion_projectile_tag, "proj"_tag, is_another),
            DDX_CachedTagCombo(1053, "Group Tag:", it.promotion_group_tag, "prgr"_tag),
            DDX_Fraction(1184, "Promotion on Detonation Fraction:", it.promotion_fraction),
            DDX_FlagCheck(1167, "Promoted at End of Lifespan", it.flags, projectile_is_promoted_at_end_of_lifespan),
        });
    return {
        tabs(1313,
            {
                tab("Looks and Flight", {columns({describe_looks(it), describe_flight(it, lifespan)})}),
                tab("Detonation, Contrail and Promotion", {columns({{describe_detonation(it)}, {contrail, promotion}})}),
            }),
        row({
            item_button<CDamageDlg>(1143, "Edit Damage...", it.damage, "Projectile Damage"),
            item_button<CProjectileFlagsDlg>(1078, "Edit Flags...", it.flags, "Projectile Flags"),
        }),
    };
}

void CProjectileDlg::encode(std::vector<uint8_t> &data)
{
    definition.maximum_contrails = is_on(contrail_limit_box) ? contrail_limit : unlimited_contrails;
    definition.lifespan = is_on(lifespan_box) ? lifespan : short_range{};
    CDefinitionDlg::encode(data);
}

form CProjectileGroupDlg::describe(projectile_group_definition &it)
{
    return {
        DDX_CachedTagCombo(1020, "Mesh Effect:", it.mesh_effect_tag, "meef"_tag),
        DDX_CachedTagCombo(1008, "Sound:", it.sound_tag, "soun"_tag),
        DDX_CachedTagCombo(1009, "Local Projectile Group:", it.local_projectile_group_tag, "lpgr"_tag),
        group("Parts",
            {DDX_ListEditor<CProjectilePartDlg>(1016, it.elements, it.element_count, &projectile_group_element::projectile_tag,
                "proj"_tag, "Projectile part#", get_default_projectile_group_element())}),
    };
}

} // namespace vask::editor
