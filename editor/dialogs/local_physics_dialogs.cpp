#include "editor/dialogs/local_physics_dialogs.h"

#include "editor/fields.h"

namespace vask::editor {

namespace {

constexpr int kind_item = 1146;
constexpr int32_t decimals = 5;

field describe_vector(const char *title, int first_id, fixed_vector3d &it)
{
    return group(title,
        {
            DDX_Fixed(first_id, "I:", it.i, decimals),
            DDX_Fixed(first_id + 1, "J:", it.j, decimals),
            DDX_Fixed(first_id + 2, "K:", it.k, decimals),
        });
}

field describe_angular_velocity(short_range &it)
{
    return DDX_ShortRange(1196, 1197, "Initial Angular Velocity:", it.lower, it.delta);
}

struct CLinearPhysicsDlg : CItemDlg<linear_physics_parameters> {
    using CItemDlg::CItemDlg;
    form describe(element &it) override
    {
        return {
            describe_vector("Linear Acceleration", 1183, it.acceleration),
            group("Initial Linear Velocity",
                {
                    DDX_FixedRange(1189, 1192, "I:", it.velocity.i, it.velocity_range.i, decimals),
                    DDX_FixedRange(1190, 1193, "J:", it.velocity.j, it.velocity_range.j, decimals),
                    DDX_FixedRange(1191, 1194, "K:", it.velocity.k, it.velocity_range.k, decimals),
                }),
            describe_vector("Random Acceleration", 1186, it.random_acceleration),
            DDX_FlagCheck(1195, "Projectiles originate within bounds", it.flags, element::starts_within_target),
            DDX_FlagCheck(1196, "Projectiles respect group yaw", it.flags, element::follows_group_facing),
        };
    }
};

struct CCylindricalPhysicsDlg : CItemDlg<cylindrical_physics_parameters> {
    using CItemDlg::CItemDlg;
    form describe(element &it) override
    {
        return {
            DDX_Short(1190, "Angular Acceleration:", it.angular_acceleration),
            describe_angular_velocity(it.angular_velocity),
            DDX_WorldDistance(1191, "Initial Z Deviation:", it.height_deviation),
            DDX_Fixed(1193, "Attraction Constant:", it.attraction, decimals),
            DDX_Fixed(1194, "Radial Velocity:", it.radial_velocity, decimals),
            DDX_Fixed(1195, "Z Acceleration:", it.vertical_acceleration, decimals),
        };
    }
};

struct CSphericalSpringPhysicsDlg : CItemDlg<spherical_spring_physics_parameters> {
    using CItemDlg::CItemDlg;
    form describe(element &it) override
    {
        return {
            describe_angular_velocity(it.angular_velocity),
            DDX_Fixed(1193, "Attraction Constant:", it.attraction, decimals),
            DDX_FlagCheck(1293, "Random Time Offsets", it.flags, element::starts_at_random_time),
        };
    }
};

struct CPointAttractorPhysicsDlg : CItemDlg<point_attractor_physics_parameters> {
    using CItemDlg::CItemDlg;
    form describe(element &it) override
    {
        return {
            DDX_Fixed(1198, "Maximum Velocity:", it.maximum_velocity, decimals),
            DDX_Fixed(1194, "Radial Velocity:", it.radial_velocity, decimals),
            DDX_Fixed(1193, "Attraction Constant:", it.attraction, decimals),
            DDX_WorldDistance(1201, "Minimum Height Above Mesh:", it.height_above_mesh),
            DDX_FlagCheck(1202, "Maintain Minimum Height Above Mesh", it.flags, element::keeps_height_above_mesh),
        };
    }
};

struct CConvergingPhysicsDlg : CItemDlg<converging_physics_parameters> {
    using CItemDlg::CItemDlg;
    form describe(element &it) override
    {
        return {
            describe_angular_velocity(it.angular_velocity),
            DDX_Angle(1203, "Phi Min:", it.elevation),
            DDX_Arc(1204, "Phi Delta:", it.elevation_range),
            DDX_FlagCheck(1205, "Diverge", it.flags, element::diverges),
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
        it.kind = static_cast<int16_t>(get_control_value(window, kind_item));
        it.linear = {}; // each kind's parameters fill the whole block
    };
    return {
        DDX_ComboIndexOffset(
            kind_item, "Type:", it.kind, 0, {"Linear", "Cylindrical", "Spherical Spring", "Point Attractor", "Converging"})
            .on_change(change_kind),
        button(1182, "Edit Physics Parameters...", [this, &it] { edit_parameters(*this, it); }).enabled_when([&it] {
            return it.kind >= 0 && it.kind < number_of_local_physics_kinds;
        }),
    };
}

} // namespace vask::editor
