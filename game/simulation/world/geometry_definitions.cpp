#include "simulation/world/geometry_definitions.h"

#include "cseries/errors.h"
#include "simulation/world/collection_references.h"
#include "tag_files/tag_files.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

// clang-format off
const int16_t geometry_codes[] = {
    _begin_bs_array, 1, _4byte, _4byte, _begin_bs_array, 8, _2byte, _end_bs_array, 4,
    _begin_bs_array, 5, _4byte, _4byte, 4, _end_bs_array,
    _begin_bs_array, 6, _2byte, _end_bs_array, 26, 2, _end_bs_array,
};
// clang-format on

const int16_t material_codes[] = {_begin_bs_array, 1, 32, _2byte, 30, _end_bs_array};
const registered_byte_swap_definition material_byte_swapping{"geometry material", sizeof(geometry_material), material_codes};

const int16_t vertex_codes[] = {_begin_bs_array, 3, _2byte, _end_bs_array};
const registered_byte_swap_definition vertex_byte_swapping{"geometry vertex", sizeof(world_vector3d), vertex_codes};

const int16_t surface_codes[] = {_begin_bs_array, 1, _begin_bs_array, 4, _2byte, _end_bs_array, _4byte, _begin_bs_array, 25,
    _2byte, _end_bs_array, 2, _end_bs_array};
const registered_byte_swap_definition surface_byte_swapping{"geometry surface", sizeof(geometry_surface), surface_codes};

const char *find_damage(const geometry_definition &definition, const geometry_data &geometry)
{
    if (definition.vertex_count > maximum_geometry_vertices)
        return "number of vertices";
    if (definition.surface_count > maximum_geometry_surfaces)
        return "number of surfaces";
    if (definition.material_count > maximum_geometry_materials)
        return "number of materials";
    for (const geometry_surface &surface : geometry.surfaces)
        for (const geometry_corner &corner : surface.corners)
            if (corner.vertex < 0 || corner.vertex >= definition.vertex_count)
                return "corner of a surface";
    return nullptr;
}

// What names nothing is left out when a geometry is drawn.
void check_drawing_indexes(geometry_data &geometry)
{
    const auto is_index = [](int32_t index, size_t count) { return index >= 0 && index < static_cast<int32_t>(count); };
    for (uint16_t &surface : geometry.dependencies)
        if (surface >= geometry.surfaces.size())
            surface = end_of_surface_list;
    if (!geometry.dependencies.empty())
        geometry.dependencies.back() = end_of_surface_list;
    for (geometry_surface &surface : geometry.surfaces) {
        if (!is_index(surface.material, geometry.materials.size()))
            surface.material = NONE;
        if (!is_index(surface.drawn_after, geometry.dependencies.size()))
            surface.drawn_after = NONE;
    }
}

template <class record> void swap_records(const byte_swap_definition &swapping, std::vector<record> &records)
{
    byte_swap_data(swapping, records.data(), static_cast<int32_t>(records.size()));
}

void list_geometry_dependencies(const geometry_definition &definition, dependency_report report)
{
    report("core"_tag, definition.collection_reference_tag, &definition.collection_reference);
}

bool read_geometry_data(
    tag_identifier source, const geometry_definition &definition, bool reads_ahead, std::vector<uint8_t> &data)
{
    return read_tag_data(source, definition.data.offset, definition.data.size, data, reads_ahead) ||
        report_error(error_file_read, __FILE__, __LINE__, "couldn't read data from geometry %s.", get_tag_name(source));
}

bool postprocess_geometry_definition(int16_t index, geometry_definition &definition)
{
    definition.collection_reference = NONE;
    const char *name = get_definition_tag_name(geometry_definitions, index);
    std::vector<uint8_t> data;
    if (!take_definition_data(geometry_definitions, index, data))
        return false;

    definition.collection_reference = load_collection_reference(definition.collection_reference_tag);
    if (definition.collection_reference == NONE)
        return report_error(error_unknown, __FILE__, __LINE__, "unable to get collection reference '%s' for geometry %s.",
            tag_to_string(definition.collection_reference_tag), name);

    geometry_data &geometry = *geometry_definitions.get_run_time(index);
    data_block_reader reader{data};
    reader.read(geometry.materials, definition.material_count, definition.materials, "materials");
    reader.read(geometry.vertices, definition.vertex_count, definition.vertices, "vertices");
    reader.read(geometry.surfaces, definition.surface_count, definition.surfaces, "surfaces");
    reader.read(geometry.dependencies, definition.dependency_count, definition.dependencies, "dependency list");
    if (!reader.fault) {
        swap_records(material_byte_swapping, geometry.materials);
        swap_records(vertex_byte_swapping, geometry.vertices);
        swap_records(surface_byte_swapping, geometry.surfaces);
        for (uint16_t &dependency : geometry.dependencies)
            dependency = swap_bytes(dependency);
        reader.fault = find_damage(definition, geometry);
        check_drawing_indexes(geometry);
    }
    return !reader.fault ||
        report_error(error_data_corrupted, __FILE__, __LINE__, "geometry %s is damaged: %s.", name, reader.fault);
}

} // namespace

definition_group_of<geometry_definition, geometry_data> geometry_definitions{{
    .name = "geometry",
    .group_tag = "geom"_tag,
    .version = 1,
    .maximum = 128,
    .codes = geometry_codes,
    .read_data = read_geometry_data,
    .list_dependencies = list_geometry_dependencies,
    .postprocess = postprocess_geometry_definition,
}};

std::vector<uint8_t> encode_geometry(geometry_definition definition, geometry_data geometry)
{
    definition.material_count = static_cast<int16_t>(geometry.materials.size());
    definition.vertex_count = static_cast<int16_t>(geometry.vertices.size());
    definition.surface_count = static_cast<int16_t>(geometry.surfaces.size());
    definition.dependency_count = static_cast<int16_t>(geometry.dependencies.size());
    if (!geometry.vertices.empty())
        definition.lowest = definition.highest = geometry.vertices[0];
    for (const world_vector3d &vertex : geometry.vertices) {
        definition.lowest = {std::min(definition.lowest.i, vertex.i), std::min(definition.lowest.j, vertex.j),
            std::min(definition.lowest.k, vertex.k)};
        definition.highest = {std::max(definition.highest.i, vertex.i), std::max(definition.highest.j, vertex.j),
            std::max(definition.highest.k, vertex.k)};
    }

    swap_records(material_byte_swapping, geometry.materials);
    swap_records(vertex_byte_swapping, geometry.vertices);
    swap_records(surface_byte_swapping, geometry.surfaces);
    for (uint16_t &dependency : geometry.dependencies)
        dependency = swap_bytes(dependency);
    data_block_writer writer{sizeof(definition)};
    definition.materials = writer.write(geometry.materials);
    definition.vertices = writer.write(geometry.vertices);
    definition.surfaces = writer.write(geometry.surfaces);
    definition.dependencies = writer.write(geometry.dependencies);
    definition.data = writer.get_whole();
    return writer.finish(definition, geometry_codes);
}

void initialize_geometry_definitions() { allocate_definition_group(geometry_definitions); }
void initialize_geometry_definitions_for_new_map() { initialize_definition_group(geometry_definitions); }
void dispose_geometry_definitions() { dispose_definition_group(geometry_definitions); }
int16_t get_geometry_definition_count() { return std::max<int16_t>(geometry_definitions.count, 0); }

void get_geometry_extent_in_cells(const geometry_definition &geometry, int16_t *x, int16_t *y)
{
    *x = static_cast<int16_t>((geometry.highest.i + world_one - 1) >> world_one_bits);
    *y = static_cast<int16_t>((geometry.highest.j + world_one - 1) >> world_one_bits);
}

// Transforms.

namespace {

constexpr int32_t model_one = 512;

void copy_scaled_down(const world_matrix &source, model_matrix &result)
{
    for (int r = 0; r < 3; ++r) {
        const world_vector3d &row = source.rows[r];
        result.elements[r][0] = static_cast<int16_t>(row.i >> 5);
        result.elements[r][1] = static_cast<int16_t>(row.j >> 5);
        result.elements[r][2] = static_cast<int16_t>(row.k >> 5);
    }
}

int16_t get_cofactor(const model_matrix &matrix, int r, int c)
{
    const int16_t(*m)[3] = matrix.elements;
    const int r0 = r == 0, r1 = r == 2 ? 1 : 2;
    const int c0 = c == 0, c1 = c == 2 ? 1 : 2;
    const int32_t minor = (m[r0][c0] * m[r1][c1] >> 9) - (m[r0][c1] * m[r1][c0] >> 9);
    return static_cast<int16_t>((r + c) & 1 ? -minor : minor);
}

// Too small a scale leaves no determinant, too large a one does not fit into it.
bool invert_model_matrix(const model_matrix &matrix, model_matrix &inverse)
{
    inverse = {};
    int32_t determinant = 0;
    for (int c = 0; c < 3; ++c)
        determinant += matrix.elements[0][c] * get_cofactor(matrix, 0, c) >> 9;
    if (determinant == 0 || determinant != static_cast<int16_t>(determinant))
        return false;
    for (int r = 0; r < 3; ++r)
        for (int c = 0; c < 3; ++c)
            inverse.elements[c][r] = static_cast<int16_t>(get_cofactor(matrix, r, c) * model_one / determinant);
    return true;
}

struct long_vector {
    int32_t x, y, z;
};

long_vector multiply(const world_vector3d &vector, const model_matrix &matrix)
{
    const int16_t(*m)[3] = matrix.elements;
    const int64_t x = vector.i, y = vector.j, z = vector.k;
    auto column = [&](int i) { return static_cast<int32_t>((x * m[0][i] + y * m[1][i] + z * m[2][i]) >> 9); };
    return {column(0), column(1), column(2)};
}

bool is_unit_matrix(const model_matrix &matrix)
{
    return matrix.elements[0][0] == model_one && matrix.elements[1][1] == model_one && matrix.elements[2][2] == model_one;
}

world_vector3d subtract(const world_vector3d &a, const world_vector3d &b)
{
    return {static_cast<int16_t>(a.i - b.i), static_cast<int16_t>(a.j - b.j), static_cast<int16_t>(a.k - b.k)};
}

world_vector3d shorten(const long_vector &vector)
{
    return {static_cast<int16_t>(vector.x), static_cast<int16_t>(vector.y), static_cast<int16_t>(vector.z)};
}

} // namespace

bool build_model_transform(const world_vector3d &forward, const world_vector3d &up, const int16_t scale[3],
    model_matrix *matrix, model_matrix *inverse)
{
    world_matrix rotation;
    build_transposed_matrix_from_vectors(rotation, forward, up);
    copy_scaled_down(rotation, *matrix);
    if (scale[0] == model_one && scale[1] == model_one && scale[2] == model_one) {
        build_matrix_from_vectors(rotation, forward, up);
        copy_scaled_down(rotation, *inverse);
        return true;
    }
    for (int16_t(&row)[3] : matrix->elements)
        for (int c = 0; c < 3; ++c)
            row[c] = static_cast<int16_t>(row[c] * scale[c] >> 9);
    return invert_model_matrix(*matrix, *inverse);
}

void transform_model_point_to_world(const world_point3d &location, const world_vector3d &origin, const world_vector3d &point,
    const model_matrix &matrix, world_point3d *result)
{
    const world_vector3d offset = subtract(point, origin);
    const long_vector moved = is_unit_matrix(matrix) ? long_vector{offset.i, offset.j, offset.k} : multiply(offset, matrix);
    *result = {location.x + moved.x, location.y + moved.y, location.z + moved.z};
}

void transform_world_point_to_model(const world_point3d &location, const world_vector3d &origin, const world_point3d &point,
    const model_matrix &inverse, world_vector3d *result)
{
    const world_vector3d offset = shorten({point.x - location.x, point.y - location.y, point.z - location.z});
    const long_vector moved = is_unit_matrix(inverse) ? long_vector{offset.i, offset.j, offset.k} : multiply(offset, inverse);
    *result = shorten({moved.x + origin.i, moved.y + origin.j, moved.z + origin.k});
}

void apply_transform_to_offset(
    world_vector3d *result, const model_matrix &matrix, const world_vector3d &from, const world_vector3d &to)
{
    *result = shorten(multiply(subtract(to, from), matrix));
}

void rotate_model_vector(world_vector3d *result, const model_matrix &matrix, const world_vector3d &vector)
{
    *result = shorten(multiply(vector, matrix));
}

} // namespace vask
