#include "simulation/effects/fire.h"
#include "simulation/effects/mirror_groups.h"
#include "sound/ambient_sound.h"
#include "sound/fire_sound.h"
#include "tests/sound/heard_battle.h"

using namespace vask;

namespace {

struct heard_fire {
    world_point3d place{};
    int16_t volume = 0;
};

heard_fire hear_fire(uint16_t other_sounds = 0)
{
    heard_fire heard;
    add_fire_ambient_sound(&heard, other_sounds, [](void *context, const world_point3d *place, int16_t, int16_t volume) {
        *static_cast<heard_fire *>(context) = {*place, volume};
    });
    return heard;
}

using burning_ground = heard_battle;

TEST_F(burning_ground, is_heard_from_its_loudest_cell)
{
    ambient_sound_definition crackle = default_ambient_sound_definition;
    crackle.inner_radius = 1024, crackle.outer_radius = 9216;
    crackle.background_sound_tag = store(encode(default_sound_definition));
    make_definition_tag(ambient_sound_definitions, "amfi"_tag, crackle);
    start([](mesh_file &mesh) { mesh.header.flags |= map_can_catch_fire; });
    const world_point3d far = from_listener(5120), near = from_listener(0);
    auto light = [](const world_point3d &point) {
        try_ignite_cell(NONE, NONE, 0, static_cast<int16_t>(point.x / world_one), static_cast<int16_t>(point.y / world_one));
    };

    light(far);
    EXPECT_NEAR(hear_fire().volume, 128, 12);
    light(near);
    EXPECT_EQ(hear_fire().volume, 256);
    EXPECT_LT(distance2d(hear_fire().place, near), world_one);
    EXPECT_EQ(hear_fire(maximum_ambient_contributions).volume, 0);

    end_mirror_group(fire_cells[1].flames);
    for (int32_t tick = 0; tick < 120; ++tick)
        update_mirror_groups();
    EXPECT_LT(distance2d(hear_fire().place, far), world_one) << "the near one is dying down";
}

} // namespace
