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
        DDX_CachedTagCombo("Landscape:", it.landscape_collection_tag, collection_group, covers(it)).required(),
        DDX_CachedTagCombo("Media:", it.media_tag, "medi"_tag).required(),
        DDX_CachedTagCombo("Mesh Lighting:", it.lighting_tag, "meli"_tag),
        DDX_CachedTagCombo("Connector:", it.connector_tag, "conn"_tag),
        DDX_CachedTagCombo("Particle System:", it.particle_system_tag, "part"_tag),
        DDX_CachedTagCombo("Wind:", it.wind_tag, "wind"_tag),
        DDX_CachedTagCombo("Ambient Sound:", it.ambient_sound_tag, "amso"_tag),
        DDX_CachedTagCombo("Map Description:", it.description_tag, "stli"_tag),
        DDX_CachedTagCombo("Hints List:", it.hints_tag, "stli"_tag),
        group("Collections",
            {
                DDX_CachedTagCombo("Pregame:", it.pre_game_collection_tag, collection_group, has_sequences),
                DDX_CachedTagCombo("Postgame:", it.post_game_collection_tag, collection_group, has_sequences),
                DDX_CachedTagCombo("Overhead Map:", it.overhead_map_collection_tag, collection_group, has_sequences),
            }),
    };
    const form story = {
        group("Storyline",
            {
                DDX_CachedTagCombo("Pregame:", it.storyline_tags[0], "text"_tag),
                DDX_CachedTagCombo("Picture Captions:", it.picture_captions_tag, "stli"_tag),
                DDX_CachedTagCombo("Narration Sound:", it.narration_tag, "soun"_tag),
            }),
        group("Cutscene Movies",
            {
                text_edit("Pregame:", it.pre_game_movie),
                text_edit("Success:", it.success_movie),
                text_edit("Failure:", it.failure_movie),
            }),
        group("Next Mesh",
            {
                DDX_CachedTagCombo("Success:", it.next_mesh_on_success_tag, "mesh"_tag),
                DDX_CachedTagCombo("Failure:", it.next_mesh_on_failure_tag, "mesh"_tag),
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
        scoring_types.push_back(DDX_FlagCheck(scoring_labels[bit], it.flags, 1u << bit));
    const form rules = {
        number_edit("Team Count:", as_short, it.team_count),
        DDX_WorldDistance("Ceiling Height:", it.ceiling_height),
        group("Flags",
            flag_checks(it.flags,
                {
                    {"Single Player Map", map_is_single_player},
                    {"Supports Unit Trading", map_supports_unit_trading},
                    {"Supports Veterans", map_supports_veterans},
                    {"Has Limited Terrain Visibility", map_has_limited_visibility},
                    {"Is Complete", map_is_complete},
                    {"Leaves Overhead Map Closed", map_leaves_overhead_map_closed},
                    {"Is Training Map", map_is_training_map},
                    {"Can Catch Fire", map_can_catch_fire},
                    {"Has Ceiling", map_has_ceiling},
                    {"Has Terrain-Following Camera", map_has_terrain_following_camera},
                    {"Models Don't Limit Rendering", map_models_do_not_limit_rendering},
                })),
    };
    return {columns({rules, {group("Game Scoring Types", scoring_types)}})};
}

form describe_map_atmosphere(mesh_header &it)
{
    const form light = {
        group("Lighting",
            {
                DDX_ShortFixed("Dark Color Fraction:", it.dark_fraction),
                color_button("Edit Dark Color...", it.dark_color),
                DDX_ShortFixed("Light Color Fraction:", it.light_fraction),
                color_button("Edit Light Color...", it.light_color),
                DDX_Fixed("Transition Point:", it.transition_point, 3),
            }),
        group("Global Tint",
            {
                DDX_ShortFixed("Tint Fraction:", it.tint_fraction),
                color_button("Edit Tint Color...", it.tint_color),
            }),
        color_button("Edit Blood Color...", it.blood_color),
    };
    const form air = {
        group("Fog",
            {
                DDX_Decimal("Density:", it.fog_density, 6),
                color_button("Edit Fog Color...", it.fog_color),
            }),
        group("Reverb Properties",
            {
                DDX_ComboIndexOffset("Environment:", it.reverb_environment, 1,
                    {"NONE", "Generic", "Padded Cell", "Room", "Bathroom", "Living Room", "Stone Room", "Auditorium",
                        "Concert Hall", "Cave", "Arena", "Hangar", "Carpeted Hallway", "Hallway", "Stone Corridor", "Alley",
                        "Forest", "City", "Mountains", "Quarry", "Plain", "Parking Lot", "Sewer Pipe", "Underwater", "Drugged",
                        "Dizzy", "Psychotic"}),
                DDX_Decimal("Volume:", it.reverb_volume, 3),
                DDX_Decimal("Decay Time:", it.reverb_decay_time, 3),
                DDX_Decimal("Damping:", it.reverb_damping, 3),
            }),
    };
    return {columns({light, air})};
}

struct CMediaProjectileGroupsDlg : item_dialog<tag[maximum_media_splashes]> {
    using item_dialog::item_dialog;
    form describe(element &splashes) override
    {
        constexpr const char *labels[] = {"Small Splash:", "Medium Splash:", "Large Splash:", "Bloody Splash:",
            "Floating Splash:", "Steam Splash:", "Disturbance:"};
        form fields;
        for (int i = 0; i < std::ssize(labels); ++i)
            fields.push_back(DDX_CachedTagCombo(labels[i], splashes[i], "prgr"_tag));
        return fields;
    }
};

field describe_wobble(const char *title, int16_t (&components)[3])
{
    return group(title,
        {
            DDX_WorldDistance("I component:", components[0]),
            DDX_WorldDistance("J component:", components[1]),
            DDX_WorldDistance("K component:", components[2]),
        });
}

struct CObserverVelocityDlg : item_dialog<observer_axis> {
    using item_dialog::item_dialog;
    form describe(observer_axis &it) override
    {
        const auto direction = [](const char *title, int32_t &maximum, int32_t &acceleration, int32_t &deceleration) {
            return group(title,
                {
                    DDX_Fixed("Maximum Velocity:", maximum, 5),
                    DDX_Fixed("Acceleration:", acceleration, 5),
                    DDX_Fixed("Deceleration:", deceleration, 5),
                });
        };
        return {two_columns({
            direction("Negative", it.maximum_negative, it.negative_acceleration, it.negative_return),
            direction("Positive", it.maximum_positive, it.positive_acceleration, it.positive_return),
        })};
    }
};

} // namespace

form CMeshDlg::describe(mesh_header &it)
{
    return {tabs({
        tab("World and Story", describe_map_references(it)),
        tab("Rules", describe_map_rules(it)),
        tab("Light and Sound", describe_map_atmosphere(it)),
    })};
}

form CMediaDlg::describe(media_definition &it)
{
    const form surface = {
        DDX_CachedTagCombo("Collection Reference:", it.collection_reference_tag, "core"_tag).required(),
        DDX_CachedTagCombo("Surface Effect:", it.effect_tag, "lpgr"_tag),
        DDX_Fraction("Surface Effect Density:", it.effect_density),
        DDX_Short("Max. Effects Per Cell:", it.effects_per_cell),
        DDX_ShortSeconds("Time Between Effects:", it.ticks_between_effects),
        plain_color_button("Reflection Tint Color:", it.tint_color.red, it.tint_color.green, it.tint_color.blue),
        DDX_ShortFixed("Reflection Tint Fraction:", it.tint_fraction),
        DDX_Fraction("Reflection Transparency:", it.reflection_transparency),
        DDX_FlagCheck("Media Does Not Reflect", it.flags, media_does_not_reflect),
    };
    const form motion = {
        describe_wobble("Wobble Magnitude", it.wobble_magnitude),
        describe_wobble("Wobble Phase Multiplier", it.wobble_phase),
        item_button<CMediaProjectileGroupsDlg>("Edit Projectile Groups...", it.splash_tags, "Media Projectile Groups"),
    };
    return {columns({surface, motion})};
}

form CMeshLightingDlg::describe(mesh_lighting_definition &it)
{
    return {
        group("Incident Light",
            {
                DDX_Fixed("I:", it.light_i, 2),
                DDX_Fixed("J:", it.light_j, 2),
                DDX_Fixed("K:", it.light_k, 2),
            }),
        DDX_Fixed("Ambient Light Intensity:", it.ambient_intensity, 2),
        DDX_Fixed("Maximum Diffuse Light Intensity:", it.maximum_diffuse_intensity, 2),
        DDX_Fixed("Model Shading Diffuse Light Intensity:", it.model_diffuse_intensity, 2),
        DDX_Fixed("Maximum Total Light Intensity:", it.maximum_total_intensity, 2),
        DDX_Short("Maximum Shadow Distance:", it.maximum_shadow_distance),
        group("Smoothing",
            {
                DDX_Short("Filter Width:", it.filter_width),
                DDX_Decimal("Gaussian Width:", it.gaussian_width, 2),
            }),
    };
}

form CObserverConstantsDlg::describe(observer_constants &it)
{
    const auto axis = [](const char *name, observer_axis &edited) {
        return item_button<CObserverVelocityDlg>(name, edited, name);
    };
    return {
        axis("Parallel Velocity", it.forward),
        axis("Orthogonal Velocity", it.sideways),
        axis("Vertical Velocity", it.vertical),
        axis("Yaw Velocity", it.turning),
        axis("Pitch Velocity", it.pitch),
        axis("Orbit Velocity", it.orbit),
        axis("Zoom Velocity", it.zoom),
    };
}

} // namespace vask::editor
