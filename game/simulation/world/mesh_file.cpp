#include "simulation/world/mesh_file.h"

#include "cseries/errors.h"
#include "definitions/string_definitions.h"
#include "images/collections.h"
#include "simulation/map_actions/map_actions.h"
#include "simulation/map_actions/script_format.h"
#include "simulation/map_actions/tag_parameters.h"
#include "simulation/match/players.h"
#include "simulation/presentation.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/media.h"
#include "simulation/world/media_coverage.h"
#include "tag_files/entry_points.h"
#include "tag_files/local_tags.h"

#include <algorithm>
#include <cstring>
#include <iterator>

namespace vask {

// clang-format off
const int16_t mesh_header_codes[] = {
    _begin_bs_array, 1,
    _4byte, _4byte, _2byte, _2byte,
    _4byte, _4byte, 4,                 // cells
    _4byte, _4byte, 4,                 // data block
    _4byte, _4byte, _4byte, 4,         // marker palette
    _4byte, _4byte, _4byte, 4,         // markers
    _4byte, _4byte, _4byte, _4byte, _4byte,
    _begin_bs_array, 10, _2byte, _end_bs_array, // lighting
    _4byte, _2byte, 2,
    _begin_bs_array, 4, _2byte, _end_bs_array,  // insets
    _begin_bs_array, 17, _4byte, _end_bs_array, // from ambient sound to storyline
    _4byte, _4byte, 4,                 // media coverage
    _4byte, _4byte, 4,                 // level of detail
    _begin_bs_array, 5, _2byte, _end_bs_array, 2, // tint
    _begin_bs_array, 4, _4byte, _end_bs_array,
    _begin_bs_array, 4, _2byte, _end_bs_array,   // blood
    _begin_bs_array, 12, _4byte, _end_bs_array,  // from picture captions to connectors
    192,                               // movie names
    _4byte,
    _begin_bs_array, 4, _2byte, _end_bs_array,   // fog
    _4byte, _4byte,
    482, 14, 16,
    _end_bs_array,
};
// clang-format on

namespace {

const int16_t mesh_cell_codes[] = {_begin_bs_array, 1, _2byte, _2byte, _2byte, 2, _2byte, 2, _end_bs_array};
const registered_byte_swap_definition mesh_cell_byte_swapping{"mesh cell", sizeof(mesh_cell), mesh_cell_codes};

const int16_t connector_codes[] = {_begin_bs_array, 32, _2byte, _end_bs_array};
const registered_byte_swap_definition connector_byte_swapping{"connectors", sizeof(connector_record), connector_codes};

struct {
    mesh_file file;
    std::vector<uint16_t> built_lod_data; // of a map that came without
} loaded;

int32_t count_mesh_cells(const mesh_header &header)
{
    return header.submesh_width * header.submesh_height * submesh_cells * submesh_cells;
}

void end_movie_names(mesh_header &header)
{
    for (char *movie : {header.pre_game_movie, header.success_movie, header.failure_movie})
        movie[sizeof(header.pre_game_movie) - 1] = 0;
}

void set_default_lighting(mesh_header &header)
{
    header.dark_fraction = 230;
    header.light_fraction = 25;
    header.dark_color = {0, 0, 3932, 0};
    header.light_color = {65535, 41287, 0, 0};
    header.transition_point = 0xF333;
}

bool media_coverage_is_valid(std::span<const uint16_t> region, int32_t columns, int32_t rows)
{
    if (region.empty())
        return true;
    const auto ends =
        std::count_if(region.begin(), region.end(), [&](uint16_t x) { return static_cast<int16_t>(x) >= columns * 8; });
    return ends >= rows * 8;
}

// Along a side: a frame looks at 64 x 64 cells, and texels are counted in 16 bits.
constexpr int16_t fewest_submeshes = 2, most_submeshes = 127;

// Beyond the largest map. What lies farther away would overflow the simulation's arithmetic.
constexpr int32_t farthest_coordinate = 1 << 22;

void swap_words(std::vector<uint16_t> &words)
{
    for (uint16_t &word : words)
        word = swap_bytes(word);
}

void swap_palette(std::vector<marker_palette_entry> &palette)
{
    byte_swap_marker_palette(palette.data(), static_cast<int32_t>(palette.size()));
}

const char *read_blocks(data_block_reader &reader, mesh_file &mesh)
{
    const mesh_header &header = mesh.header;
    reader.read(mesh.cells, count_mesh_cells(header), header.cells, "cells");
    reader.read(mesh.palette, header.palette_count, header.palette, "marker palette");
    reader.read(mesh.markers, header.marker_count, header.markers, "markers");
    reader.read(mesh.map_actions, header.map_actions_size, {header.map_actions_offset, header.map_actions_size}, "map actions");
    reader.read(mesh.media_coverage, header.media_coverage.size / 2, header.media_coverage, "media coverage");
    reader.read(mesh.lod_data, header.lod_data.size / 2, header.lod_data, "level of detail");
    reader.read(mesh.connectors, header.connector_count, header.connectors, "connectors");
    return reader.fault;
}

// What the blocks say, still in file order.
const char *check_blocks(const mesh_file &mesh)
{
    for (const marker_data &marker : mesh.markers)
        if (swap_bytes(static_cast<uint16_t>(marker.type)) >= number_of_marker_types)
            return "marker type";
    for (const connector_record &connector : mesh.connectors)
        if (swap_bytes(static_cast<uint16_t>(connector.count)) > maximum_connector_points)
            return "connector";
    if (script_contents script; !decode_script(mesh.header.map_action_count, mesh.map_actions, script))
        return "map action";
    if (!mesh.lod_data.empty() && std::ssize(mesh.lod_data) < count_mesh_cells(mesh.header) / 4)
        return "level of detail";
    return nullptr;
}

const char *decode_blocks(std::span<const uint8_t> tag_data, mesh_file &mesh)
{
    mesh_header &header = mesh.header;
    auto is_valid_size = [](int16_t submeshes) { return submeshes >= fewest_submeshes && submeshes <= most_submeshes; };
    if (!is_valid_size(header.submesh_width) || !is_valid_size(header.submesh_height))
        return "size of the map";
    end_movie_names(header);

    data_block_reader whole{tag_data};
    data_block_reader reader{whole.find(header.data_offset, header.data_size, "data block")};
    if (whole.fault || header.data_offset < static_cast<int32_t>(sizeof(mesh_header)))
        return "data block";
    if (const char *fault = read_blocks(reader, mesh))
        return fault;
    if (const char *fault = check_blocks(mesh))
        return fault;

    byte_swap_data(mesh_cell_byte_swapping, mesh.cells.data(), static_cast<int32_t>(mesh.cells.size()));
    swap_palette(mesh.palette);
    byte_swap_markers_from_file(mesh.markers.data(), static_cast<int32_t>(mesh.markers.size()));
    for (marker_data &marker : mesh.markers)
        for (int32_t *coordinate : {&marker.location.x, &marker.location.y, &marker.location.z})
            *coordinate = std::clamp(*coordinate, -farthest_coordinate, farthest_coordinate);
    swap_words(mesh.media_coverage);
    swap_words(mesh.lod_data);
    byte_swap_data(connector_byte_swapping, mesh.connectors.data(), static_cast<int32_t>(mesh.connectors.size()));
    return media_coverage_is_valid(mesh.media_coverage, mesh.columns(), mesh.rows()) ? nullptr : "media coverage";
}

} // namespace

bool decode_data_blocks(std::span<const uint8_t> tag_data, mesh_file &mesh, std::string &fault)
{
    const char *damaged = decode_blocks(tag_data, mesh);
    if (damaged)
        fault = damaged;
    return !damaged;
}

// Encoding.

namespace {

// Burning, links and instances belong to a running map. All other flags stay: loading goes by them.
void clear_run_time_data(mesh_file &mesh)
{
    for (mesh_cell &cell : mesh.cells) {
        cell.flags &= ~cell_is_burning;
        cell.first_object = cell.model = NONE;
    }
    for (marker_palette_entry &entry : mesh.palette) {
        entry.instance_count = 0;
        entry.definition = NONE;
    }
    for (marker_data &marker : mesh.markers) {
        marker.instance = NONE;
        marker.instance_identifier = 0xFFFF;
    }
    mesh_header &header = mesh.header;
    for (data_block *block :
        {&header.cells, &header.palette, &header.markers, &header.media_coverage, &header.lod_data, &header.connectors})
        block->unused_address = 0;
    header.unused_32 = 0;
    header.connector_definition = header.description_list = header.overhead_map_collection = header.landscape_collection = 0;
    header.ambient_sound = header.media = header.hints_list = 0;
}

struct block_writer {
    std::vector<uint8_t> data;

    template <class record> void write(const std::vector<record> &records, int32_t *offset, int32_t *size)
    {
        const uint8_t *bytes = reinterpret_cast<const uint8_t *>(records.data());
        *offset = static_cast<int32_t>(data.size() - sizeof(mesh_header));
        *size = static_cast<int32_t>(records.size() * sizeof(record));
        data.insert(data.end(), bytes, bytes + *size);
    }
    template <class record> void write(const std::vector<record> &records, data_block &block)
    {
        write(records, &block.offset, &block.size);
    }
};

} // namespace

std::vector<uint8_t> encode_mesh(const mesh_file &source)
{
    mesh_file mesh = source;
    mesh.cells.resize(static_cast<size_t>(count_mesh_cells(mesh.header))); // without spare cells
    clear_run_time_data(mesh);

    byte_swap_data(mesh_cell_byte_swapping, mesh.cells.data(), static_cast<int32_t>(mesh.cells.size()));
    swap_palette(mesh.palette);
    byte_swap_markers_to_file(mesh.markers.data(), static_cast<int32_t>(mesh.markers.size()));
    swap_words(mesh.media_coverage);
    swap_words(mesh.lod_data);
    byte_swap_data(connector_byte_swapping, mesh.connectors.data(), static_cast<int32_t>(mesh.connectors.size()));

    mesh_header &header = mesh.header;
    header.palette_count = static_cast<int32_t>(mesh.palette.size());
    header.marker_count = static_cast<int32_t>(mesh.markers.size());
    header.connector_count = static_cast<int32_t>(mesh.connectors.size());
    block_writer writer{std::vector<uint8_t>(sizeof(mesh_header))};
    writer.write(mesh.cells, header.cells);
    writer.write(mesh.palette, header.palette);
    writer.write(mesh.markers, header.markers);
    writer.write(mesh.map_actions, &header.map_actions_offset, &header.map_actions_size);
    writer.write(mesh.media_coverage, header.media_coverage);
    writer.write(mesh.lod_data, header.lod_data);
    writer.write(mesh.connectors, header.connectors);
    header.data_offset = sizeof(mesh_header);
    header.data_size = static_cast<int32_t>(writer.data.size() - sizeof(mesh_header));
    byte_swap_data("mesh header", &header, sizeof(mesh_header), 1, mesh_header_codes);
    std::memcpy(writer.data.data(), &header, sizeof(mesh_header));
    return std::move(writer.data);
}

void build_new_mesh(mesh_file &mesh, tag mesh_subgroup, tag media_tag, int16_t submesh_width, int16_t submesh_height)
{
    mesh = {};
    mesh_header &header = mesh.header;
    header.landscape_collection_tag = mesh_subgroup;
    header.media_tag = media_tag;
    header.submesh_width = submesh_width;
    header.submesh_height = submesh_height;
    header.lighting_tag = "gras"_tag;
    header.connector_tag = header.particle_system_tag = header.ambient_sound_tag = no_tag;
    set_default_lighting(header);
    header.ceiling_height = 2048;
    header.description_tag = header.post_game_collection_tag = header.pre_game_collection_tag = no_tag;
    header.overhead_map_collection_tag = header.next_mesh_on_success_tag = header.next_mesh_on_failure_tag = no_tag;
    std::fill(std::begin(header.reserved_tags), std::end(header.reserved_tags), no_tag);
    std::fill(std::begin(header.storyline_tags), std::end(header.storyline_tags), no_tag);
    header.wind_tag = header.hints_tag = no_tag;
    header.blood_color = {65535, 0, 0, 0};
    header.reverb_volume = 0.5f;
    header.reverb_decay_time = 1.493f;
    header.reverb_damping = 0.5f;

    mesh_cell cell{};
    set_cell_terrain_type(cell, terrain_default);
    cell.first_object = cell.model = NONE;
    mesh.cells.assign(static_cast<size_t>(count_mesh_cells(header)), cell);
}

bool write_mesh_file(tag_identifier &mesh_tag, const mesh_file &mesh)
{
    const std::vector<uint8_t> data = encode_mesh(mesh);
    mesh_header header;
    std::memcpy(&header, data.data(), sizeof(header));
    byte_swap_data("mesh header", &header, sizeof(header), 1, mesh_header_codes);

    // The header comes last: what it points at is then there.
    constexpr int32_t start = sizeof(mesh_header);
    const struct {
        const char *name;
        int32_t offset, size;
    } parts[] = {
        {"mesh cells", start + header.cells.offset, header.cells.size},
        {"mesh marker palette", start + header.palette.offset, header.palette.size},
        {"mesh marker list", start + header.markers.offset, header.markers.size},
        {"map actions", start + header.map_actions_offset, header.map_actions_size},
        {"media coverage region", start + header.media_coverage.offset, header.media_coverage.size},
        {"mesh LOD data", start + header.lod_data.offset, header.lod_data.size},
        {"connectors", start + header.connectors.offset, header.connectors.size},
        {"mesh header", 0, start},
    };
    for (const auto &part : parts)
        if (part.size > 0 &&
            !tag_file_write(mesh_tag, static_cast<uint32_t>(part.offset), static_cast<uint32_t>(part.size),
                &data[static_cast<size_t>(part.offset)]))
            return report_error(
                error_file_write, __FILE__, __LINE__, "couldn't write %s from %s.", part.name, get_tag_name(mesh_tag));
    return get_tag_version(mesh_tag) >= mesh_version || set_tag_version(mesh_tag, mesh_version);
}

bool new_mesh_tag(tag_identifier &mesh_tag, tag media_tag, int16_t submesh_width, int16_t submesh_height)
{
    mesh_file mesh;
    build_new_mesh(mesh, get_tag_subgroup(mesh_tag), media_tag, submesh_width, submesh_height);
    return write_mesh_file(mesh_tag, mesh);
}

bool write_mesh_tag()
{
    if (!loaded_mesh.cells)
        return false;
    mesh_file &mesh = loaded.file;
    mesh.map_actions = pack_map_actions(&mesh.header.map_action_count);
    sort_markers_by_type(mesh.markers.data(), static_cast<int32_t>(mesh.markers.size()));
    if (teams.high_water_count >= 0)
        mesh.header.team_count = teams.high_water_count;
    tag_identifier mesh_tag = get_definition_tag(mesh_definitions, 0);
    return write_mesh_file(mesh_tag, mesh);
}

// The mesh definition: the header, and what it refers to.

namespace {

// With the header: the blocks are found from the tag's start.
bool read_mesh_data(tag_identifier source, const mesh_header &, bool reads_ahead, std::vector<uint8_t> &data)
{
    return read_tag_data(source, 0, get_tag_size(source), data, reads_ahead) ||
        report_error(error_file_read, __FILE__, __LINE__, "couldn't read mesh data from %s.", get_tag_name(source));
}

static_assert(offsetof(mesh_header, description_tag) == mesh_description_offset);

void list_mesh_dependencies(const mesh_header &header, dependency_report report)
{
    report(".256"_tag, header.landscape_collection_tag, &header.landscape_collection);
    report("medi"_tag, header.media_tag, &header.media);
}

// Texts stay loaded until the map ends, whoever else loads their tag.
int16_t load_map_texts(tag subgroup)
{
    const int16_t list = load_string_list(subgroup);
    if (list != NONE)
        detach_string_list(list);
    return list;
}

int16_t load_connector_definition(tag subgroup) { return load_usable_definition(connector_definitions, subgroup); }

bool postprocess_mesh_definition(int16_t, mesh_header &header)
{
    header.connector_definition = header.description_list = header.overhead_map_collection = header.landscape_collection = NONE;
    header.ambient_sound = header.media = header.hints_list = NONE;

    // The media's colours already take the tint.
    set_global_tint(header.tint_color, header.tint_fraction);
    const int16_t landscape = load_collection(header.landscape_collection_tag);
    const int16_t media = load_definition(media_definitions, header.media_tag);
    if (landscape == NONE || !media_definitions.is_usable(media))
        return false;
    if (!verify_mesh_texture_collection(landscape, header.submesh_width * header.submesh_height))
        return false;
    if (add_lit_shading_table(landscape,
            {header.dark_fraction, header.dark_color, header.transition_point, header.light_fraction, header.light_color}) ==
        NONE)
        return false;
    header.landscape_collection = landscape;
    header.media = media;

    bool all_loaded = resolve_reference(header.ambient_sound_tag, load_ambient_sound_definition, header.ambient_sound);
    all_loaded &= resolve_reference(header.overhead_map_collection_tag, load_collection, header.overhead_map_collection);
    all_loaded &= resolve_reference(header.description_tag, load_map_texts, header.description_list);
    all_loaded &= resolve_reference(header.connector_tag, load_connector_definition, header.connector_definition);
    all_loaded &= resolve_reference(header.hints_tag, load_map_texts, header.hints_list);
    return all_loaded;
}

// Step by step from the stored version; what came with each is given its default.
bool convert_mesh_definition(int16_t stored_version, mesh_header &header)
{
    if (stored_version < 5)
        return false;
    if (stored_version <= 5)
        header.particle_system_tag = no_tag;
    if (stored_version <= 7)
        set_default_lighting(header);
    if (stored_version <= 8)
        header.connector_tag = no_tag;
    if (stored_version <= 9) {
        std::memset(header.pre_game_movie, 0, sizeof(header.pre_game_movie));
        std::memset(header.success_movie, 0, sizeof(header.success_movie));
        std::memset(header.failure_movie, 0, sizeof(header.failure_movie));
    }
    header.hints_tag = no_tag;
    header.fog_color = {65535, 65535, 65535, 0};
    header.fog_density = 0;
    return true;
}

} // namespace

definition_group_of<mesh_header> mesh_definitions{{
    .name = "mesh",
    .group_tag = "mesh"_tag,
    .version = mesh_version,
    .maximum = 1,
    .codes = mesh_header_codes,
    .read_data = read_mesh_data,
    .list_dependencies = list_mesh_dependencies,
    .postprocess = postprocess_mesh_definition,
    .convert = convert_mesh_definition,
}};

// The map of the running game.

void initialize_mesh()
{
    allocate_definition_group(mesh_definitions);
    build_normal_table();
}

void set_loaded_mesh(mesh_file &&mesh)
{
    loaded.file = std::move(mesh);
    loaded.built_lod_data.clear();
    const mesh_header &header = loaded.file.header;
    const int32_t columns = loaded.file.columns(), rows = loaded.file.rows();

    // The vertices at the far edge lie in cells behind the last ones.
    loaded.file.cells.resize(static_cast<size_t>(columns * rows));
    loaded.file.cells.resize(static_cast<size_t>(columns * rows + columns + 1));
    loaded_mesh = {loaded.file.cells.data(), columns, rows, header.submesh_width, header.submesh_height};

    for (int32_t x = 0; x < columns; ++x)
        get_mesh_cell(x, 0)->flags &= static_cast<uint16_t>(~(cell_is_burning | cell_is_under_model));
    for (int32_t y = 0; y < rows; ++y)
        get_mesh_cell(0, y)->flags &= static_cast<uint16_t>(~(cell_is_burning | cell_is_under_model));
    clear_cell_links(0, 0, columns, rows);
    update_vertex_flags(0, 0, columns, rows);

    if (loaded.file.lod_data.empty()) {
        loaded.built_lod_data.resize(static_cast<size_t>(columns * rows / 4));
        rebuild_mesh_lod_data(0, 0, columns, rows);
    }
    initialize_media_coverage(loaded.file.media_coverage);
}

namespace {

bool load_mesh_file(tag mesh_subgroup, mesh_file &mesh)
{
    const int16_t index = load_definition(mesh_definitions, mesh_subgroup);
    if (!mesh_definitions.is_usable(index))
        return false;
    mesh.header = *mesh_definitions.get(index);

    const tag_identifier mesh_tag = get_definition_tag(mesh_definitions, index);
    std::vector<uint8_t> data;
    if (!take_definition_data(mesh_definitions, index, data))
        return false;
    std::string fault;
    if (!decode_data_blocks(data, mesh, fault))
        return report_error(
            error_data_corrupted, __FILE__, __LINE__, "the map %s is damaged: %s.", get_tag_name(mesh_tag), fault.c_str());
    return true;
}

} // namespace

bool initialize_mesh_for_new_map(tag mesh_subgroup)
{
    initialize_definition_group(mesh_definitions);
    mesh_file mesh;
    if (!load_mesh_file(mesh_subgroup, mesh))
        return false;
    set_loaded_mesh(std::move(mesh));

    load_map_actions(loaded.file.header.map_action_count, loaded.file.map_actions);
    postprocess_map_action_parameters();
    return true;
}

void dispose_mesh()
{
    if (loaded_mesh.cells) {
        loaded_mesh = {};
        loaded = {};
        dispose_media_coverage();
        dispose_map_actions();
    }
    dispose_definition_group(mesh_definitions);
}

const mesh_header *get_mesh_header() { return loaded_mesh.cells ? &loaded.file.header : nullptr; }

mesh_file *get_loaded_mesh_file() { return loaded_mesh.cells ? &loaded.file : nullptr; }

uint16_t *get_mesh_lod_data()
{
    if (!loaded_mesh.cells)
        return nullptr;
    return loaded.built_lod_data.empty() ? loaded.file.lod_data.data() : loaded.built_lod_data.data();
}

void complete_mesh_lod_data()
{
    if (!loaded.built_lod_data.empty())
        rebuild_mesh_lod_data(0, 0, loaded_mesh.columns, loaded_mesh.rows);
}

bool read_mesh_header(tag mesh_subgroup, mesh_header *header)
{
    const tag_identifier mesh_tag = find_tag("mesh"_tag, mesh_subgroup);
    if (mesh_tag == no_tag_identifier || !tag_file_read(mesh_tag, 0, sizeof(mesh_header), header))
        return false;
    byte_swap_data("mesh header", header, sizeof(mesh_header), 1, mesh_header_codes);
    end_movie_names(*header);
    return true;
}

} // namespace vask
