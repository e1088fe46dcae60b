#include "editor/dialogs/projectile_dialogs.h"

#include "editor/fields.h"

namespace vask::editor {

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

} // namespace vask::editor
