#include "simulation/world/model_definitions.h"

#include "cseries/errors.h"
#include "simulation/world/collection_references.h"
#include "tag_files/tag_files.h"

namespace vask {

namespace {

const int16_t model_codes[] = {_begin_bs_array, 1, _4byte, _4byte, 2, _2byte, _2byte, _2byte, _begin_bs_array, 4, _4byte,
    _4byte, 4, _end_bs_array, _end_bs_array};

const int16_t permutation_codes[] = {_begin_bs_array, 1, _2byte, 32, 30, _end_bs_array};
const registered_byte_swap_definition permutation_byte_swapping{
    "model premutation", sizeof(model_permutation), permutation_codes};

const int16_t cell_codes[] = {_begin_bs_array, 1, _2byte, _2byte, _2byte, 2, _end_bs_array};
const registered_byte_swap_definition cell_byte_swapping{"model cell", sizeof(model_cell), cell_codes};

// Each permutation draws with a colouring of the geometry's collection reference.
void find_permutation_collections(model_definition_data &model, int16_t geometry)
{
    const collection_reference_definition &reference =
        *collection_reference_definitions.get(geometry_definitions.get(geometry)->collection_reference);
    for (model_permutation &permutation : model.permutations) {
        permutation.collection = reference.collection;
        permutation.shading_table =
            reference.shading_tables[static_cast<uint16_t>(permutation.collection_permutation) % reference.permutation_count];
    }
}

bool read_model_data(tag_identifier source, const model_definition &definition, bool reads_ahead, std::vector<uint8_t> &data)
{
    return read_tag_data(source, definition.data.offset, definition.data.size, data, reads_ahead) ||
        report_error(error_file_read, __FILE__, __LINE__, "couldn't read data from model %s.", get_tag_name(source));
}

bool postprocess_model_definition(int16_t index, model_definition &definition)
{
    definition.geometry = NONE;
    const char *name = get_definition_tag_name(model_definitions, index);
    std::vector<uint8_t> data;
    if (!take_definition_data(model_definitions, index, data))
        return false;

    const int16_t geometry = load_definition(geometry_definitions, definition.geometry_tag);
    if (!geometry_definitions.is_usable(geometry))
        return report_error(error_unknown, __FILE__, __LINE__, "unable to get geometry '%s' for model %s.",
            tag_to_string(definition.geometry_tag), name);

    model_definition_data &model = *model_definitions.get_run_time(index);
    data_block_reader reader{data};
    reader.read(model.vertex_flags, definition.vertex_flag_count, definition.vertex_flags, "vertex flags");
    reader.read(model.permutations, definition.permutation_count, definition.permutations, "permutations");
    reader.read(model.cells, definition.cell_count, definition.cells, "footprint");
    if (!reader.fault && definition.vertex_flag_count != geometry_definitions.get(geometry)->vertex_count)
        reader.fault = "number of vertex flags";
    if (!reader.fault && definition.permutation_count < 1)
        reader.fault = "no permutations";
    if (reader.fault)
        return report_error(error_data_corrupted, __FILE__, __LINE__, "model %s is damaged: %s.", name, reader.fault);

    for (uint32_t &flags : model.vertex_flags)
        flags = swap_bytes(flags);
    byte_swap_data(permutation_byte_swapping, model.permutations.data(), static_cast<int32_t>(model.permutations.size()));
    byte_swap_data(cell_byte_swapping, model.cells.data(), static_cast<int32_t>(model.cells.size()));
    find_permutation_collections(model, geometry);
    definition.geometry = geometry;
    return true;
}

} // namespace

definition_group_of<model_definition, model_definition_data> model_definitions{{
    .name = "model",
    .group_tag = "mode"_tag,
    .version = 4,
    .maximum = 128,
    .codes = model_codes,
    .read_data = read_model_data,
    .postprocess = postprocess_model_definition,
}};

void initialize_model_definitions() { allocate_definition_group(model_definitions); }
void initialize_model_definitions_for_new_map() { initialize_definition_group(model_definitions); }
void dispose_model_definitions() { dispose_definition_group(model_definitions); }

int16_t load_model_definition(tag subgroup) { return load_usable_definition(model_definitions, subgroup); }

std::vector<uint8_t> encode_model(model_definition definition, model_definition_data model)
{
    definition.vertex_flag_count = static_cast<int16_t>(model.vertex_flags.size());
    definition.permutation_count = static_cast<int16_t>(model.permutations.size());
    definition.cell_count = static_cast<int16_t>(model.cells.size());
    for (uint32_t &flags : model.vertex_flags)
        flags = swap_bytes(flags);
    byte_swap_data(permutation_byte_swapping, model.permutations.data(), definition.permutation_count);
    byte_swap_data(cell_byte_swapping, model.cells.data(), definition.cell_count);
    data_block_writer writer{sizeof(definition)};
    definition.vertex_flags = writer.write(model.vertex_flags);
    definition.permutations = writer.write(model.permutations);
    definition.cells = writer.write(model.cells);
    definition.data = writer.get_whole();
    return writer.finish(definition, model_codes);
}

} // namespace vask
