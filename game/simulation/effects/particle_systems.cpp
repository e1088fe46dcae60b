#include "simulation/effects/particle_systems.h"

#include "cseries/errors.h"
#include "images/collections.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/presentation.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/mesh.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int16_t definition_codes[] = {_begin_bs_array, 1, _begin_bs_array, 5, _4byte, _end_bs_array, _begin_bs_array, 4,
    _2byte, _end_bs_array, _begin_bs_array, 6, _4byte, _end_bs_array, _begin_bs_array, 16, _2byte, _end_bs_array, _4byte,
    _4byte, _begin_bs_array, 6, _2byte, _end_bs_array, 24, _end_bs_array};

struct particle_system_state {
    const particle_system_definition *definition; // null: no weather
    int32_t state;
    bool is_switching;
    int32_t countdown;
    int32_t transition_length;
    uint16_t intensity, previous_intensity; // of 65535
    uint16_t multiplier;                    // 256 is 1.0
} weather;

void list_dependencies(const particle_system_definition &definition, dependency_report report)
{
    report("core"_tag, definition.collection_reference_tag, &definition.collection_reference);
}

bool postprocess_definition(int16_t, particle_system_definition &it)
{
    it.ambient_sound = it.splash_definition = NONE;
    if (!load_pictures(it))
        return false;
    const bool has_pictures = check_collection_sequence(it.collection, it.sequence);
    const bool has_sound = resolve_late_reference(it.ambient_sound_tag, load_ambient_sound_definition, it.ambient_sound);
    return resolve_late_reference(it.splash_tag, load_local_projectile_group_definition, it.splash_definition) && has_sound &&
        has_pictures;
}

int32_t draw(const word_range &range) { return range.lower + game_random_below(range.delta); }
uint16_t draw_intensity(const particle_system_state_definition &state) { return static_cast<uint16_t>(draw(state.intensity)); }

void start_switching()
{
    weather.is_switching = true;
    weather.countdown = weather.transition_length = draw(weather.definition->states[weather.state].transition);
    weather.previous_intensity = weather.intensity;
    weather.intensity = draw_intensity(weather.definition->states[1 - weather.state]);
}

void finish_switching()
{
    weather.is_switching = false;
    weather.countdown = draw(weather.definition->states[weather.state].duration); // of the state that has ended
    weather.state = 1 - weather.state;
}

int32_t get_current_intensity()
{
    if (!weather.is_switching || weather.transition_length == 0)
        return weather.intensity;
    const int64_t cosine = cosine_of(
        static_cast<int32_t>(int64_t{32768} * (weather.transition_length - weather.countdown) / weather.transition_length));
    const int64_t before = weather.previous_intensity, after = weather.intensity;
    if (after <= before)
        return static_cast<int32_t>(after + ((before - after) * std::min<int64_t>((trig_one + cosine) * 2, 65535) >> 16));
    return static_cast<int32_t>(before + ((after - before) * std::min<int64_t>((trig_one - cosine) * 2, 65535) >> 16));
}

} // namespace

definition_group_of<particle_system_definition> particle_system_definitions{{.name = "particle system",
    .group_tag = "part"_tag,
    .version = 1,
    .maximum = 1,
    .codes = definition_codes,
    .get_default = get_default_particle_system_definition,
    .list_dependencies = list_dependencies,
    .postprocess = postprocess_definition}};

const particle_system_definition &get_default_particle_system_definition()
{
    static constexpr particle_system_definition definition = {
        .collection_reference_tag = no_tag,
        .minimum_distance = 1024,
        .fading_distance = 3584,
        .greatest_distance = 4096,
        .sequence = NONE,
        .maximum_particles = 1000,
        .unused_24 = 3,
        .scale = 64,
        .density_at_low_x = 128,
        .density_at_high_x = 256,
        .density_at_low_y = 128,
        .density_at_high_y = 256,
        .states = {{{150, 0}, {6553, 0}, {1000, 0}}, {{200, 0}, {65535, 0}, {500, 0}}},
        .ambient_sound_tag = no_tag,
        .splash_tag = no_tag,
        .grid_width = 4,
        .respawn_height = 1536,
        .splashes_per_cell = 4,
        .ticks_between_splashes = 3,
    };
    return definition;
}

void initialize_particle_systems()
{
    allocate_definition_group(particle_system_definitions);
    weather = {};
}

bool initialize_particle_systems_for_new_map(tag subgroup)
{
    weather = {};
    if (subgroup == 0 || subgroup == no_tag)
        return false;
    initialize_definition_group(particle_system_definitions);
    const int16_t index = load_definition(particle_system_definitions, subgroup);
    weather.definition = particle_system_definitions.get_usable(index);
    if (!weather.definition)
        return report_error(error_data_missing, __FILE__, __LINE__, "particle system missing.");
    weather.multiplier = 256;
    weather.intensity = draw_intensity(weather.definition->states[0]);
    weather.countdown = draw(weather.definition->states[0].duration);
    initialize_particles_for_new_map();
    return true;
}

void dispose_particle_systems()
{
    weather = {};
    dispose_particles();
    dispose_definition_group(particle_system_definitions);
}

const particle_system_definition *get_particle_system() { return weather.definition; }

void update_particle_system_state()
{
    if (!weather.definition || (!weather.is_switching && weather.definition->flags & particle_states_last) ||
        --weather.countdown >= 1)
        return;
    if (weather.is_switching)
        finish_switching();
    else
        start_switching();
}

void switch_particle_system_state()
{
    if (weather.definition)
        start_switching();
}

void set_particle_number_multiplier(uint16_t multiplier) { weather.multiplier = multiplier; }

uint16_t get_particle_density(const world_point3d &point)
{
    if (!weather.definition)
        return 0;
    const particle_system_definition &it = *weather.definition;
    auto get_factor = [](int32_t position, int32_t cells, int32_t low, int32_t high) {
        return int64_t{low + ((high - low) * ((position >> world_one_bits) * 256 / cells) >> 8)};
    };
    const int64_t x_factor = get_factor(point.x, loaded_mesh.columns, it.density_at_low_x, it.density_at_high_x);
    const int64_t y_factor = get_factor(point.y, loaded_mesh.rows, it.density_at_low_y, it.density_at_high_y);
    const int64_t density = weather.multiplier * (y_factor * x_factor * get_current_intensity() >> 16) >> 8;
    return static_cast<uint16_t>(std::clamp<int64_t>(density, 0, 65535));
}

uint16_t get_precipitation_chance(const world_point3d &point)
{
    return !weather.definition || weather.definition->flags & particles_spare_projectiles ? uint16_t{0}
                                                                                          : get_particle_density(point);
}

} // namespace vask
