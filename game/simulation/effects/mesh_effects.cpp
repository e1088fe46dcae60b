#include "simulation/effects/mesh_effects.h"

#include "images/collections.h"
#include "simulation/presentation.h"
#include "simulation/units/monsters.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"

#include <algorithm>
#include <cstdlib>

namespace vask {

data_array_of<mesh_effect> mesh_effects{"mesh effect", 16};

namespace {

constexpr int16_t definition_codes[] = {_begin_bs_array, 1, _4byte, _begin_bs_array, 6, _2byte, _end_bs_array, _4byte,
    _begin_bs_array, 4, _2byte, _end_bs_array, 8, _end_bs_array};

void list_dependencies(const mesh_effect_definition &definition, dependency_report report)
{
    report("core"_tag, definition.collection_reference_tag, &definition.collection_reference);
}

bool postprocess_definition(int16_t, mesh_effect_definition &it)
{
    it.collection_reference = it.collection = it.color_table = NONE;
    return !(it.flags & mesh_effect_has_shockwave) ||
        (load_pictures(it) && check_collection_sequence(it.collection, it.sequence));
}

const mesh_effect_definition &get_definition_of(const mesh_effect &it) { return *mesh_effect_definitions.get(it.definition); }

cell_rectangle get_cells_within(const mesh_effect &it, int32_t margin)
{
    const int32_t reach = (get_definition_of(it).cutoff_radius + world_one - 1) >> world_one_bits;
    return get_cells_around(it.cell_x, it.cell_y, reach + margin);
}

// The wave at one moment.
struct crest {
    int64_t radius, height;

    int32_t get_height_at(int32_t distance, int32_t dissipation) const
    {
        const int64_t beside = radius - distance;
        return static_cast<int32_t>(std::max<int64_t>(height - ((beside * beside >> 9) * dissipation >> 8), 0));
    }
};

crest get_crest(const mesh_effect_definition &definition, int32_t radius)
{
    const int64_t left = std::max<int64_t>(fixed_one - int64_t{radius} * fixed_one / definition.cutoff_radius, 0);
    return {radius, definition.amplitude * left >> 16};
}

bool touches_model(int32_t x, int32_t y)
{
    const int32_t left = std::max(x - 1, 0), above = std::max(y - 1, 0);
    return get_mesh_cell(x, y)->model != NONE || get_mesh_cell(left, y)->model != NONE ||
        get_mesh_cell(x, above)->model != NONE || get_mesh_cell(left, above)->model != NONE;
}

bool is_flying_unit(const object &it)
{
    const monster *unit = get_monster_of(it);
    return unit && get_definition_of(*unit)->flags & monster_flies;
}

void seat_resting_objects(const mesh_cell &cell)
{
    for (int16_t index = cell.first_object; index != NONE; index = objects[index].next_object) {
        object &it = objects[index];
        if (!(it.flags & object_is_at_rest) || it.flags & object_is_hidden || is_flying_unit(it))
            continue;
        const bool floats = it.flags & object_floats && cell_has_media(cell);
        it.location.z = get_mesh_height(it.location, floats ? surface_media : surface_ground);
    }
}

void move_ground(const mesh_effect &it, int32_t radius)
{
    const mesh_effect_definition &definition = get_definition_of(it);
    const crest now = get_crest(definition, radius);
    const crest before = it.age == 0 ? crest{radius, 0} : get_crest(definition, radius - definition.velocity);
    for_each_cell(get_cells_within(it, 0), [&](mesh_cell &cell, int32_t x, int32_t y) {
        if (touches_model(x, y))
            return;
        const uint32_t dx = static_cast<uint32_t>(std::abs(x - it.cell_x) * world_one),
                       dy = static_cast<uint32_t>(std::abs(y - it.cell_y) * world_one);
        const int32_t distance = integer_square_root(dx * dx + dy * dy);
        int32_t change =
            now.get_height_at(distance, definition.dissipation) - before.get_height_at(distance, definition.dissipation);
        if (definition.flags & mesh_effect_is_inverted)
            change = -change;
        int16_t &height = cell_has_media(cell) ? cell.media_height : cell.height;
        height = static_cast<int16_t>(height + change);
        seat_resting_objects(cell);
    });
}

void animate_shockwave(mesh_effect &it)
{
    const mesh_effect_definition &definition = get_definition_of(it);
    const sequence_header *sequence = get_sequence_data(definition.collection, definition.sequence);
    if (!sequence || it.frame_tick < sequence->ticks_per_frame) {
        ++it.frame_tick;
        return;
    }
    it.frame_tick = 0;
    if (++it.frame >= sequence->frame_count)
        it.frame = 0;
}

// False: it is over.
bool advance_mesh_effect(mesh_effect &it)
{
    const mesh_effect_definition &definition = get_definition_of(it);
    if (definition.cutoff_radius < 1)
        return false;
    const int32_t radius = get_mesh_effect_radius(it);
    move_ground(it, radius); // beyond the cutoff it takes the last crest back
    if (radius > definition.cutoff_radius) {
        const cell_rectangle window = get_cells_within(it, 1);
        rebuild_mesh_lod_data(window.x0, window.y0, window.x1 - 1, window.y1 - 1);
        return false;
    }
    ++it.age;
    if (definition.flags & mesh_effect_has_shockwave)
        animate_shockwave(it);
    return true;
}

} // namespace

definition_group_of<mesh_effect_definition> mesh_effect_definitions{{.name = "mesh_effect",
    .group_tag = "meef"_tag,
    .version = 1,
    .maximum = 32,
    .codes = definition_codes,
    .get_default = get_default_mesh_effect_definition,
    .list_dependencies = list_dependencies,
    .postprocess = postprocess_definition}};

// clang-format off
const mesh_effect_definition &get_default_mesh_effect_definition()
{
    static constexpr mesh_effect_definition definition = {
        .amplitude = 409, .cutoff_radius = 2048, .dissipation = 256, .velocity = 102, .camera_shake = NONE,
        .collection_reference_tag = no_tag, .sequence = NONE, .point_count = 32, .thickness = 512, .height_offset = 512,
    };
    return definition;
}
// clang-format on

void initialize_mesh_effects()
{
    allocate_definition_group(mesh_effect_definitions);
    allocate_data_array(mesh_effects);
}

void initialize_mesh_effects_for_new_map()
{
    initialize_definition_group(mesh_effect_definitions);
    initialize_data_array(mesh_effects);
}

void dispose_mesh_effects()
{
    dispose_data_array(mesh_effects);
    dispose_definition_group(mesh_effect_definitions);
}

int16_t load_mesh_effect_definition(tag subgroup) { return load_usable_definition(mesh_effect_definitions, subgroup); }

int16_t new_mesh_effect(const new_mesh_effect_request &request)
{
    const mesh_effect_definition *definition = mesh_effect_definitions.get_usable(request.definition);
    const bool would_end = definition &&
        (definition->velocity > 0 || definition->cutoff_radius < 1 || definition->epicentre_offset > definition->cutoff_radius);
    const bool can_pass = would_end && point_is_on_mesh(request.epicentre.x, request.epicentre.y);
    const int16_t index = can_pass ? new_datum(mesh_effects) : NONE;
    if (index == NONE)
        return NONE;
    mesh_effect &it = mesh_effects[index];
    it.definition = request.definition;
    it.cell_x = static_cast<int16_t>((request.epicentre.x + world_one / 2) >> world_one_bits);
    it.cell_y = static_cast<int16_t>((request.epicentre.y + world_one / 2) >> world_one_bits);
    it.ground_height = get_mesh_height(request.epicentre, surface_top);
    if (definition->camera_shake != NONE)
        shake_observer(definition->camera_shake);
    if (definition->cutoff_radius > 0) {
        const cell_rectangle window = get_cells_within(it, 1);
        mark_mesh_lod_full_detail(window.x0, window.y0, window.x1 - 1, window.y1 - 1);
    }
    return index;
}

int32_t get_mesh_effect_radius(const mesh_effect &it)
{
    const mesh_effect_definition &definition = get_definition_of(it);
    return it.age * definition.velocity + definition.epicentre_offset;
}

void update_mesh_effects()
{
    for (int16_t index = 0; index < mesh_effects.high_water_count; ++index)
        if (mesh_effect *it = mesh_effects.get(index); it && !advance_mesh_effect(*it))
            delete_datum(mesh_effects, index);
}

} // namespace vask
