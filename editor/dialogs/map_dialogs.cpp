#include "editor/dialogs/map_dialogs.h"

#include "editor/color_picker.h"
#include "editor/fields.h"
#include "editor/tag_data.h"
#include "images/collection_format.h"

namespace vask::editor {

namespace {

// The game takes no ground that is smaller than the map, and shows a larger one in disorder.
tag_filter covers(const mesh_header &map)
{
    const int32_t bitmaps = 2 * map.submesh_width * map.submesh_height;
    return [bitmaps](tag_identifier collection) {
        collection_definition it;
        return read_definition(collection_group, get_tag_subgroup(collection), it) && it.flags & collection_holds_terrain &&
            it.bitmaps.count == bitmaps;
    };
}

bool has_sequences(tag_identifier collection) // as the game shows the first: a map's ground has none
{
    collection_definition it;
    return read_definition(collection_group, get_tag_subgroup(collection), it) && it.sequences.count > 0;
}

form describe_map_references(mesh_header &it)
{
    const form world = {
        DDX_CachedTagCombo(1207, "Landscape:", it.landscape_collection_tag, collection_group, covers(it)).required(),
        DDX_CachedTagCombo(1008, "Media:", it.media_tag, "medi"_tag).required(),
        DDX_CachedTagCombo(1009, "Mesh Lighting:", it.lighting_tag, "meli"_tag),
        DDX_CachedTagCombo(1026, "Connector:", it.connector_tag, "conn"_tag),
        DDX_CachedTagCombo(1234, "Particle System:", it.particle_system_tag, "part"_tag),
        DDX_CachedTagCombo(1013, "Wind:", it.wind_tag, "wind"_tag),
        DDX_CachedTagCombo(1010, "Ambient Sound:", it.ambient_sound_tag, "amso"_tag),
        DDX_CachedTagCombo(1012, "Map Description:", it.description_tag, "stli"_tag),
        DDX_CachedTagCombo(1027, "Hints List:", it.hints_tag, "stli"_tag),
        group("Collections",
            {
                DDX_CachedTagCombo(1015, "Pregame:", it.pre_game_collection_tag, collection_group, has_sequences),
                DDX_CachedTagCombo(1017, "Postgame:", it.post_game_collection_tag, collection_group, has_sequences),
                DDX_CachedTagCombo(1016, "Overhead Map:", it.overhead_map_collection_tag, collection_group, has_sequences),
            }),
    };
    const form story = {
        group("Storyline",
            {
                DDX_CachedTagCombo(1023, "Pregame:", it.storyline_tags[0], "text"_tag),
                DDX_CachedTagCombo(1024, "Picture Captions:", it.picture_captions_tag, "stli"_tag),
                DDX_CachedTagCombo(1014, "Narration Sound:", it.narration_tag, "soun"_tag),
            }),
        group("Cutscene Movies",
            {
                DDX_Text(1020, "Pregame:", it.pre_game_movie),
                DDX_Text(1021, "Success:", it.success_movie),
                DDX_Text(1022, "Failure:", it.failure_movie),
            }),
        group("Next Mesh",
            {
                DDX_CachedTagCombo(1018, "Success:", it.next_mesh_on_success_tag, "mesh"_tag),
                DDX_CachedTagCombo(1019, "Failure:", it.next_mesh_on_failure_tag, "mesh"_tag),
            }),
    };
    return {columns({world, story})};
}

form describe_map_rules(mesh_header &it)
{
    constexpr const char *scoring_labels[number_of_scoring_types] = {"Body Count", "Steal The Bacon", "Last Man on the Hill",
        "Scavenger Hunt", "Flag Rally", "Capture the Flag", "Balls on Parade", "Territories", "Captures", "King of the Hill",
        "Stampede!", "Assassination", "Hunting", "Custom"};
    form scoring_types;
    for (int bit = 0; bit < number_of_scoring_types; ++bit)
        scoring_types.push_back(DDX_FlagCheck(1323 + bit, scoring_labels[bit], it.flags, 1u << bit));
    const form rules = {
        DDX_Number(1239, "Team Count:", as_short, it.team_count),
        DDX_WorldDistance(1240, "Ceiling Height:", it.ceiling_height),
        group("Flags",
            flag_checks(it.flags,
                {
                    {1208, "Single Player Map", map_is_single_player},
                    {1209, "Supports Unit Trading", map_supports_unit_trading},
                    {1210, "Supports Veterans", map_supports_veterans},
                    {1211, "Has Limited Terrain Visibility", map_has_limited_visibility},
                    {1212, "Is Complete", map_is_complete},
                    {1214, "Leaves Overhead Map Closed", map_leaves_overhead_map_closed},
                    {1215, "Is Training Map", map_is_training_map},
                    {1213, "Can Catch Fire", map_can_catch_fire},
                    {1216, "Has Ceiling", map_has_ceiling},
                    {1217, "Has Terrain-Following Camera", map_has_terrain_following_camera},
                    {1219, "Models Don't Limit Rendering", map_models_do_not_limit_rendering},
                })),
    };
    return {columns({rules, {group("Game Scoring Types", scoring_types)}})};
}

form describe_map_atmosphere(mesh_header &it)
{
    const form light = {
        group("Lighting",
            {
                DDX_ShortFixed(1232, "Dark Color Fraction:", it.dark_fraction),
                color_button(1230, "Edit Dark Color...", it.dark_color),
                DDX_ShortFixed(1233, "Light Color Fraction:", it.light_fraction),
                color_button(1231, "Edit Light Color...", it.light_color),
                DDX_Fixed(1235, "Transition Point:", it.transition_point, 3),
            }),
        group("Global Tint",
            {
                DDX_ShortFixed(1032, "Tint Fraction:", it.tint_fraction),
                color_button(1236, "Edit Tint Color...", it.tint_color),
            }),
        color_button(1241, "Edit Blood Color...", it.blood_color),
    };
    const form air = {
        group("Fog",
            {
                DDX_Decimal(1243, "Density:", it.fog_density, 6),
                color_button(1242, "Edit Fog Color...", it.fog_color),
            }),
        group("Reverb Properties",
            {
                DDX_ComboIndexOffset(1025, "Environment:", it.reverb_environment, 1,
                    {"NONE", "Generic", "Padded Cell", "Room", "Bathroom", "Living Room", "Stone Room", "Auditorium",
                        "Concert Hall", "Cave", "Arena", "Hangar", "Carpeted Hallway", "Hallway", "Stone Corridor", "Alley",
                        "Forest", "City", "Mountains", "Quarry", "Plain", "Parking Lot", "Sewer Pipe", "Underwater", "Drugged",
                        "Dizzy", "Psychotic"}),
                DDX_Decimal(1051, "Volume:", it.reverb_volume, 3),
                DDX_Decimal(1237, "Decay Time:", it.reverb_decay_time, 3),
                DDX_Decimal(1238, "Damping:", it.reverb_damping, 3),
            }),
    };
    return {columns({light, air})};
}

struct CMediaProjectileGroupsDlg : CItemDlg<tag[maximum_media_splashes]> {
    using CItemDlg::CItemDlg;
    form describe(element &splashes) override
    {
        constexpr const char *labels[] = {"Small Splash:", "Medium Splash:", "Large Splash:", "Bloody Splash:",
            "Floating Splash:", "Steam Splash:", "Disturbance:"};
        form fields;
        for (int i = 0; i < std::ssize(labels); ++i)
            fields.push_back(DDX_CachedTagCombo(1254 + i, labels[i], splashes[i], "prgr"_tag));
        return fields;
    }
};

field describe_wobble(const char *title, int first_id, int16_t (&components)[3])
{
    return group(title,
        {
            DDX_WorldDistance(first_id, "I component:", components[0]),
            DDX_WorldDistance(first_id + 1, "J component:", components[1]),
            DDX_WorldDistance(first_id + 2, "K component:", components[2]),
        });
}

struct CObserverVelocityDlg : CItemDlg<observer_axis> {
    using CItemDlg::CItemDlg;
    form describe(observer_axis &it) override
    {
        const auto direction = [](const char *title, int first_id, int32_t &maximum, int32_t &acceleration,
                                   int32_t &deceleration) {
            return group(title,
                {
                    DDX_Fixed(first_id, "Maximum Velocity:", maximum, 5),
                    DDX_Fixed(first_id + 1, "Acceleration:", acceleration, 5),
                    DDX_Fixed(first_id + 2, "Deceleration:", deceleration, 5),
                });
        };
        return {two_columns({
            direction("Negative", 1238, it.maximum_negative, it.negative_acceleration, it.negative_return),
            direction("Positive", 1241, it.maximum_positive, it.positive_acceleration, it.positive_return),
        })};
    }
};

} // namespace

form CMeshDlg::describe(mesh_header &it)
{
    return {tabs(1313,
        {
            tab("World and Story", describe_map_references(it)),
            tab("Rules", describe_map_rules(it)),
            tab("Light and Sound", describe_map_atmosphere(it)),
        })};
}

form CMediaDlg::describe(media_definition &it)
{
    const form surface = {
        DDX_CachedTagCombo(1029, "Collection Reference:", it.collection_reference_tag, "core"_tag).required(),
        DDX_CachedTagCombo(1030, "Surface Effect:", it.effect_tag, "lpgr"_tag),
        DDX_Fraction(1240, "Surface Effect Density:", it.effect_density),
        DDX_Short(1241, "Max. Effects Per Cell:", it.effects_per_cell),
        DDX_ShortSeconds(1242, "Time Between Effects:", it.ticks_between_effects),
        plain_color_button(1243, "Reflection Tint Color:", it.tint_color.red, it.tint_color.green, it.tint_color.blue),
        DDX_ShortFixed(1239, "Reflection Tint Fraction:", it.tint_fraction),
        DDX_Fraction(1251, "Reflection Transparency:", it.reflection_transparency),
        DDX_FlagCheck(1244, "Media Does Not Reflect", it.flags, media_does_not_reflect),
    };
    const form motion = {
        describe_wobble("Wobble Magnitude", 1245, it.wobble_magnitude),
        describe_wobble("Wobble Phase Multiplier", 1248, it.wobble_phase),
        item_button<CMediaProjectileGroupsDlg>(1076, "Edit Projectile Groups...", it.splash_tags, "Media Projectile Groups"),
    };
    return {columns({surface, motion})};
}

form CMeshLightingDlg::describe(mesh_lighting_definition &it)
{
    return {
        group("Incident Light",
            {
                DDX_Fixed(1156, "I:", it.light_i, 2),
                DDX_Fixed(1157, "J:", it.light_j, 2),
                DDX_Fixed(1158, "K:", it.light_k, 2),
            }),
        DDX_Fixed(1159, "Ambient Light Intensity:", it.ambient_intensity, 2),
        DDX_Fixed(1160, "Maximum Diffuse Light Intensity:", it.maximum_diffuse_intensity, 2),
        DDX_Fixed(1161, "Model Shading Diffuse Light Intensity:", it.model_diffuse_intensity, 2),
        DDX_Fixed(1162, "Maximum Total Light Intensity:", it.maximum_total_intensity, 2),
        DDX_Short(1163, "Maximum Shadow Distance:", it.maximum_shadow_distance),
        group("Smoothing",
            {
                DDX_Short(1165, "Filter Width:", it.filter_width),
                DDX_Decimal(1164, "Gaussian Width:", it.gaussian_width, 2),
            }),
    };
}

form CObserverConstantsDlg::describe(observer_constants &it)
{
    const auto axis = [](int id, const char *name, observer_axis &edited) {
        return item_button<CObserverVelocityDlg>(id, name, edited, name);
    };
    return {
        axis(1237, "Parallel Velocity", it.forward),
        axis(1238, "Orthogonal Velocity", it.sideways),
        axis(1239, "Vertical Velocity", it.vertical),
        axis(1240, "Yaw Velocity", it.turning),
        axis(1241, "Pitch Velocity", it.pitch),
        axis(1242, "Orbit Velocity", it.orbit),
        axis(1243, "Zoom Velocity", it.zoom),
    };
}

} // namespace vask::editor
