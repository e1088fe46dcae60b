#include "simulation/world/connectors.h"

#include "images/collections.h"
#include "simulation/units/movement.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/markers.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/objects.h"

#include <algorithm>

namespace vask {

data_array_of<connector> connectors{"connectors", 32};

// clang-format off
const connector_definition &get_default_connector_definition()
{
    static constexpr connector_definition definition = {
        .flags = 0, .collection_reference_tag = no_tag, .normal_sequence = NONE, .height_fraction = 256, .piece_length = 512,
        .damaged_sequence = NONE, .collection_reference = 0, .collection = 0, .color_table = 0, .unused_22 = {},
    };
    return definition;
}
// clang-format on

namespace {

// clang-format off
const int16_t connector_definition_codes[] = {
    _begin_bs_array, 1, _4byte, _4byte, _2byte, _2byte, _2byte, _2byte, 6, 10, _end_bs_array,
};
// clang-format on

void list_connector_dependencies(const connector_definition &definition, dependency_report report)
{
    report("core"_tag, definition.collection_reference_tag, &definition.collection_reference);
}

bool postprocess_connector_definition(int16_t, connector_definition &definition)
{
    return load_pictures(definition) && check_collection_sequence(definition.collection, definition.normal_sequence) &&
        check_collection_sequence(definition.collection, definition.damaged_sequence);
}

void mark_cells_between(int32_t x0, int32_t y0, int32_t x1, int32_t y1, terrain_type type)
{
    walk_cells_along_line({x0, y0}, {x1, y1}, [&](int16_t x, int16_t y) {
        set_cell_terrain_type(*get_mesh_cell(x, y), type);
        if (type == terrain_default)
            invalidate_monsters_near_cell(x, y);
        return false;
    });
}

const object *get_post(const connector_point &point) { return objects.get(point.object, point.object_identifier); }

// Between the posts as they stand now.
void mark_linked_segments(const connector &it, terrain_type type)
{
    for (int16_t i = 0; i < it.count; ++i) {
        const connector_point &point = it.points[i], &next = it.points[i + 1 < it.count ? i + 1 : 0];
        const object *from = get_post(point), *to = get_post(next);
        if (point.is_linked && from && to)
            mark_cells_between(from->location.x, from->location.y, to->location.x, to->location.y, type);
    }
}

void unlink_segment(connector_point &from, const connector_point &to)
{
    if (from.is_linked)
        mark_cells_between(from.x, from.y, to.x, to.y, terrain_default);
    from.is_linked = false;
}

void remove_point(connector &it, int16_t index)
{
    connector_point &point = it.points[index];
    unlink_segment(it.points[index > 0 ? index - 1 : it.count - 1], point);
    unlink_segment(point, it.points[index + 1 < it.count ? index + 1 : 0]);
    std::copy(it.points + index + 1, it.points + it.count, it.points + index);
    --it.count;
}

} // namespace

definition_group_of<connector_definition> connector_definitions{{
    .name = "connector definitions",
    .group_tag = "conn"_tag,
    .version = 1,
    .maximum = 4,
    .codes = connector_definition_codes,
    .get_default = get_default_connector_definition,
    .list_dependencies = list_connector_dependencies,
    .postprocess = postprocess_connector_definition,
}};

void initialize_connectors()
{
    allocate_data_array(connectors);
    allocate_definition_group(connector_definitions);
}

void initialize_connectors_for_new_map()
{
    initialize_data_array(connectors);
    initialize_definition_group(connector_definitions);
}

void dispose_connectors()
{
    dispose_data_array(connectors);
    dispose_definition_group(connector_definitions);
}

void place_map_connectors()
{
    const mesh_file *mesh = get_loaded_mesh_file();
    if (!mesh || mesh->header.connector_definition == NONE)
        return;
    for (const connector_record &record : mesh->connectors) {
        connector_point points[maximum_connector_points] = {};
        for (int16_t i = 0; i < record.count; ++i) {
            const marker_data *marker = find_marker(marker_scenery, static_cast<uint16_t>(record.marker_identifiers[i]));
            points[i].object = marker ? marker->instance : NONE;
            points[i].object_identifier = marker ? marker->instance_identifier : 0;
        }
        new_connector(mesh->header.connector_definition, points, record.count);
    }
}

int16_t new_connector(int16_t definition, const connector_point *points, int16_t count)
{
    const bool has_post =
        std::any_of(points, points + count, [](const connector_point &point) { return get_post(point) != nullptr; });
    if (!connector_definitions.is_usable(definition) || !has_post)
        return NONE;
    const int16_t index = new_datum(connectors);
    if (index == NONE)
        return NONE;
    connector &it = connectors[index];
    it.definition = definition;
    it.shading_table = connector_definitions.get(definition)->color_table;
    it.count = count;
    std::copy(points, points + count, it.points);
    for (int16_t i = 0; i < count; ++i) {
        connector_point &point = it.points[i];
        const object *post = get_post(point);
        point.is_linked = post && i + 1 < count;
        if (post) {
            point.x = post->location.x;
            point.y = post->location.y;
        } else if (i > 0) {
            it.points[i - 1].is_linked = false;
        }
    }
    mark_linked_segments(it, terrain_impassable);
    return index;
}

void delete_connector(int16_t index)
{
    mark_linked_segments(connectors[index], terrain_default);
    delete_datum(connectors, index);
}

void update_connectors()
{
    for (int16_t index = 0; index < connectors.high_water_count; ++index) {
        connector *it = connectors.get(index);
        for (int16_t i = static_cast<int16_t>(it ? it->count - 1 : -1); i >= 0; --i) {
            connector_point &point = it->points[i];
            if (const object *post = get_post(point)) {
                point.x = post->location.x;
                point.y = post->location.y;
            } else {
                remove_point(*it, i);
            }
        }
    }
}

} // namespace vask
