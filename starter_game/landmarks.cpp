#include "starter_game/landmarks.h"

#include "starter_game/art.h"
#include "world/media.h"
#include "world/scenery.h"

namespace starter_game {

using namespace vask;

namespace {

struct landmark_kind {
    const char *name;
    uint32_t flags;
    int16_t vitality;
    scenery_sequence stands, ruined;
};

constexpr landmark_kind landmark_kinds[number_of_landmarks] = {
    {"oak", scenery_is_solid | scenery_is_large | scenery_marks_terrain_impassable, 1280, oak_stands, oak_falls},
    {"pine", scenery_is_solid | scenery_is_large | scenery_marks_terrain_impassable, 1024, pine_stands, pine_falls},
};

bool write_landmark(landmark kind)
{
    const landmark_kind &it = landmark_kinds[kind];
    object_definition body = default_object_definition;
    body.vitality = it.vitality;
    body.scale = 224;
    body.scale_range = 64;

    scenery_definition scenery = default_scenery_definition;
    scenery.flags = it.flags;
    scenery.collection_reference_tag = scenery_art;
    scenery.object_tag = landmark_tags[kind];
    scenery.undamaged_sequence = it.stands;
    scenery.ruined_sequence = it.ruined;
    return write_tag("obje"_tag, landmark_tags[kind], it.name, 1, encode_definition(object_definitions, body)) &&
        write_tag("scen"_tag, landmark_tags[kind], it.name, 2, encode_definition(scenery_definitions, scenery));
}

bool write_water()
{
    media_definition water = default_media_definition;
    water.collection_reference_tag = scenery_art;
    water.tint_fraction = 110;
    water.tint_color = {0x2800, 0x4800, 0x5800, 0};
    water.wobble_magnitude[2] = 8;
    water.wobble_phase[2] = 700;
    water.reflection_transparency = 32768;
    return write_tag("medi"_tag, "wate"_tag, "water", 1, encode_definition(media_definitions, water));
}

} // namespace

bool write_landmark_tags()
{
    for (int32_t kind = 0; kind < number_of_landmarks; ++kind)
        if (!write_landmark(static_cast<landmark>(kind)))
            return false;
    return write_water();
}

} // namespace starter_game
