#include "starter_game/maps/landmarks.h"

#include "simulation/world/media.h"
#include "simulation/world/scenery.h"
#include "starter_game/art/art.h"
#include "starter_game/units/weapons.h"

namespace starter_game {

using namespace vask;

namespace {

struct landmark_kind {
    const char *name;
    uint32_t flags;
    int16_t vitality;
    int16_t scale; // 256 is as drawn
    int16_t stands, ruined = NONE;
    bool is_splintered = false; // when it is hit and when it breaks
};

constexpr uint32_t blocks_way = scenery_is_solid | scenery_marks_terrain_impassable;
constexpr landmark_kind landmark_kinds[number_of_landmarks] = {
    {"oak", blocks_way | scenery_is_large, 1280, 224, oak_stands, oak_falls, true},
    {"old oak", blocks_way | scenery_is_large, 1600, 224, old_oak_stands, old_oak_falls, true},
    {"birch", blocks_way | scenery_is_large, 768, 208, birch_stands, birch_falls, true},
    {"pine", blocks_way | scenery_is_large, 1024, 224, pine_stands, pine_falls, true},
    {"spruce", blocks_way | scenery_is_large, 1024, 200, spruce_stands, spruce_falls, true},
    {"young tree", 0, 300, 200, young_tree_stands},
    {"young spruce", 0, 300, 200, young_spruce_stands},
    {"bush", 0, 200, 224, bush_stands},
    {"low bush", 0, 150, 224, low_bush_stands},
    {"rock", 0, 8000, 200, rock_lies},
    {"boulders", blocks_way | scenery_is_large, 16000, 224, boulders_lie},
    {"reeds", 0, 100, 200, reeds_stand},
    {"barrel", scenery_is_solid, 160, 240, barrel_stands, barrel_is_broken, true},
    {"haystack", blocks_way, 300, 240, haystack_stands, NONE, true},
    {"fence", blocks_way, 200, 256, fence_stands, NONE, true},
    {"grave", scenery_is_solid, 900, 256, grave_stands},
    {"signpost", scenery_is_solid, 200, 256, signpost_stands},
    {"grass", 0, 60, 200, grass_stands},
    {"tall grass", 0, 60, 200, tall_grass_stands},
    {"fern", 0, 60, 224, fern_stands},
    {"daisies", 0, 60, 224, daisies_stand},
    {"buttercups", 0, 60, 224, buttercups_stand},
    {"heather", 0, 80, 224, heather_stands},
    {"pebbles", 0, 8000, 224, pebbles_lie},
    {"log", 0, 900, 224, log_lies},
    {"stump", 0, 900, 224, stump_stands},
};

int16_t get_scale_range(const landmark_kind &it) { return it.scale < 256 ? 64 : 0; }

bool write_landmark(landmark kind)
{
    const landmark_kind &it = landmark_kinds[kind];
    object_definition body = get_default_object_definition();
    body.vitality = it.vitality;
    body.scale = it.scale;
    body.scale_range = get_scale_range(it);

    scenery_definition scenery = get_default_scenery_definition();
    scenery.flags = it.flags;
    scenery.collection_reference_tag = scenery_art;
    scenery.object_tag = landmark_tags[kind];
    scenery.undamaged_sequence = it.stands;
    scenery.ruined_sequence = it.ruined;
    if (it.is_splintered)
        scenery.damaged_group_tag = scenery.destroyed_group_tag = splinter_group;
    return write_tag("obje"_tag, landmark_tags[kind], it.name, 1, encode_definition(object_definitions, body)) &&
        write_tag("scen"_tag, landmark_tags[kind], it.name, 2, encode_definition(scenery_definitions, scenery));
}

bool write_water()
{
    media_definition water = get_default_media_definition();
    water.collection_reference_tag = scenery_art;
    for (media_splash splash : {splash_small, splash_medium, splash_large})
        water.splash_tags[splash] = splash_group;
    water.tint_fraction = 110;
    water.tint_color = {0x2800, 0x4800, 0x5800, 0};
    water.wobble_magnitude[2] = 8;
    water.wobble_phase[2] = 700;
    water.reflection_transparency = 32768;
    return write_tag("medi"_tag, "wate"_tag, "water", 1, encode_definition(media_definitions, water));
}

} // namespace

int32_t get_blocked_radius(landmark kind)
{
    const landmark_kind &it = landmark_kinds[kind];
    if (!(it.flags & scenery_marks_terrain_impassable))
        return 0;
    return (it.scale + get_scale_range(it)) * get_scenery_radius(static_cast<scenery_sequence>(it.stands)) >> 8;
}

bool write_landmark_tags()
{
    for (int32_t kind = 0; kind < number_of_landmarks; ++kind)
        if (!write_landmark(static_cast<landmark>(kind)))
            return false;
    return write_water();
}

} // namespace starter_game
