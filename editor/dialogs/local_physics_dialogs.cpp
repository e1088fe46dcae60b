#include "editor/dialogs/local_physics_dialogs.h"

#include "editor/fields.h"

namespace vask::editor {

namespace {

constexpr int32_t decimals = 5;

field describe_vector(const char *title, fixed_vector3d &it)
{
    return group(title,
        {
            DDX_Fixed("I:", it.i, decimals),
            DDX_Fixed("J:", it.j, decimals),
            DDX_Fixed("K:", it.k, decimals),
        });
}

field describe_angular_velocity(short_range &it) { return DDX_ShortRange("Initial Angular Velocity:", it.lower, it.delta); }

struct CLinearPhysicsDlg : item_dialog<linear_physics_parameters> {
    using item_dialog::item_dialog;
    form describe(element &it) override
    {
        return {
            describe_vector("Linear Acceleration", it.acceleration),
            group("Initial Linear Velocity",
                {
                    DDX_FixedRange("I:", it.velocity.i, it.velocity_range.i, decimals),
                    DDX_FixedRange("J:", it.velocity.j, it.velocity_range.j, decimals),
                    DDX_FixedRange("K:", it.velocity.k, it.velocity_range.k, decimals),
                }),
            describe_vector("Random Acceleration", it.random_acceleration),
            DDX_FlagCheck("Projectiles originate within bounds", it.flags, element::starts_within_target),
            DDX_FlagCheck("Projectiles respect group yaw", it.flags, element::follows_group_facing),
        };
    }
};

struct CCylindricalPhysicsDlg : item_dialog<cylindrical_physics_parameters> {
    using item_dialog::item_dialog;
    form describe(element &it) override
    {
        return {
            DDX_Short("Angular Acceleration:", it.angular_acceleration),
            describe_angular_velocity(it.angular_velocity),
            DDX_WorldDistance("Initial Z Deviation:", it.height_deviation),
            DDX_Fixed("Attraction Constant:", it.attraction, decimals),
            DDX_Fixed("Radial Velocity:", it.radial_velocity, decimals),
            DDX_Fixed("Z Acceleration:", it.vertical_acceleration, decimals),
        };
    }
};

struct CSphericalSpringPhysicsDlg : item_dialog<spherical_spring_physics_parameters> {
    using item_dialog::item_dialog;
    form describe(element &it) override
    {
        return {
            describe_angular_velocity(it.angular_velocity),
            DDX_Fixed("Attraction Constant:", it.attraction, decimals),
            DDX_FlagCheck("Random Time Offsets", it.flags, element::starts_at_random_time),
        };
    }
};

struct CPointAttractorPhysicsDlg : item_dialog<point_attractor_physics_parameters> {
    using item_dialog::item_dialog;
    form describe(element &it) override
    {
        return {
            DDX_Fixed("Maximum Velocity:", it.maximum_velocity, decimals),
            DDX_Fixed("Radial Velocity:", it.radial_velocity, decimals),
            DDX_Fixed("Attraction Constant:", it.attraction, decimals),
            DDX_WorldDistance("Minimum Height Above Mesh:", it.height_above_mesh),
            DDX_FlagCheck("Maintain Minimum Height Above Mesh", it.flags, element::keeps_height_above_mesh),
        };
    }
};

struct CConvergingPhysicsDlg : item_dialog<converging_physics_parameters> {
    using item_dialog::item_dialog;
    form describe(element &it) override
    {
        return {
            describe_angular_velocity(it.angular_velocity),
            DDX_Angle("Phi Min:", it.elevation),
            arc_edit("Phi Delta:", it.elevation_range),
            DDX_FlagCheck("Diverge", it.flags, element::diverges),
        };
    }
};

int edit_parameters(CTagDialog &owner, local_physics_definition &it)
{
    switch (it.kind) {
    case linear_physics: return CLinearPhysicsDlg(owner, "Linear Physics", it.linear).DoModal();
    case cylindrical_physics: return CCylindricalPhysicsDlg(owner, "Cylindrical Physics", it.cylindrical).DoModal();
    case spherical_spring_physics:
        return CSphericalSpringPhysicsDlg(owner, "Spherical Spring Physics", it.spherical_spring).DoModal();
    case point_attractor_physics:
        return CPointAttractorPhysicsDlg(owner, "Point Attractor Physics", it.point_attractor).DoModal();
    case converging_physics: return CConvergingPhysicsDlg(owner, "Converging Physics", it.converging).DoModal();
    default: return IDCANCEL;
    }
}

} // namespace

form CLocalPhysicsDlg::describe(local_physics_definition &it)
{
    const auto change_kind = [this, &it] {
        store(&it.kind);
        it.linear = {}; // each kind's parameters fill the whole block
    };
    return {
        DDX_ComboIndexOffset(
            "Type:", it.kind, 0, {"Linear", "Cylindrical", "Spherical Spring", "Point Attractor", "Converging"})
            .on_change(change_kind),
        button("Edit Physics Parameters...", [this, &it] { edit_parameters(*this, it); }).enabled_when([&it] {
            return it.kind >= 0 && it.kind < number_of_local_physics_kinds;
        }),
    };
}

} // namespace vask::editor
