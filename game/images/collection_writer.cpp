#include "images/collection_writer.h"

#include "cseries/text.h"

namespace vask {

const int16_t collection_definition_codes[] = {
    _begin_bs_array, 1, _4byte, _4byte, 56, _begin_bs_array, 32, _4byte, _end_bs_array, 56, _4byte, _4byte, 64, _end_bs_array};

namespace {

const int16_t hue_change_codes[] = {_begin_bs_array, 1, 64, _2byte, _2byte, 32, _2byte, _2byte, _2byte, 22, _end_bs_array};
const int16_t bitmap_reference_codes[] = {_begin_bs_array, 1, 64, _4byte, _4byte, _4byte, _2byte, _2byte, 48, _end_bs_array};
const int16_t sequence_reference_codes[] = {_begin_bs_array, 1, 64, _4byte, _4byte, _4byte, 52, _end_bs_array};
const int16_t bitmap_instance_codes[] = {
    _begin_bs_array, 1, _4byte, _2byte, _2byte, _2byte, 2, _begin_bs_array, 9, _2byte, _end_bs_array, 34, _end_bs_array};
const int16_t sequence_header_codes[] = {_begin_bs_array, 1, _4byte, _4byte, _begin_bs_array, 8, _2byte, _end_bs_array, _4byte,
    _4byte, _4byte, _2byte, _2byte, _4byte, _4byte, _4byte, _2byte, _2byte, _2byte, 6, _end_bs_array};
const int16_t sequence_frame_codes[] = {_begin_bs_array, 4, _2byte, _end_bs_array};
const int16_t bitmap_header_codes[] = {_begin_bs_array, 1, _begin_bs_array, 9, _2byte, _end_bs_array, 10, _begin_bs_array, 4,
    _2byte, _end_bs_array, 16, _end_bs_array};
const int16_t shadow_map_codes[] = {_begin_bs_array, 1, _4byte, _4byte, _4byte, _2byte, 18, _end_bs_array};

} // namespace

const registered_byte_swap_definition collection_definition_order(
    "collection definition", sizeof(collection_definition), collection_definition_codes);
const registered_byte_swap_definition hue_change_order("hue change", sizeof(hue_change), hue_change_codes);
const registered_byte_swap_definition bitmap_reference_order(
    "bitmap reference", sizeof(stored_reference), bitmap_reference_codes);
const registered_byte_swap_definition sequence_reference_order(
    "sequence reference", sizeof(stored_reference), sequence_reference_codes);
const registered_byte_swap_definition bitmap_instance_order("bitmap instance", sizeof(bitmap_instance), bitmap_instance_codes);
const registered_byte_swap_definition sequence_header_order("sequence data", sizeof(sequence_header), sequence_header_codes);
const registered_byte_swap_definition sequence_frame_order("sequence frame data", sizeof(sequence_frame), sequence_frame_codes);
const registered_byte_swap_definition shadow_map_order("shadow map", sizeof(shadow_map), shadow_map_codes);
const registered_byte_swap_definition bitmap_header_order("bitmap data", sizeof(bitmap_header), bitmap_header_codes);

stored_reference referenced_data::make_reference(int32_t offset) const
{
    stored_reference reference = {
        .offset = offset, .size = static_cast<int32_t>(bytes.size()), .width = width, .height = height};
    copy_text(reference.name, name.c_str());
    return reference;
}

std::vector<uint8_t> encode_sequence(const collection_sequence &sequence)
{
    collection_writer writer;
    writer.write_record(sequence.header, sequence_header_order);
    for (int32_t frame = 0; frame < sequence.header.frame_count; ++frame) {
        writer.write_record(sequence.frames[static_cast<size_t>(frame)], sequence_frame_order);
        writer.block.resize(writer.block.size() + stored_frame_size - sizeof(sequence_frame));
        for (int32_t view = 0; view < sequence.header.view_count; ++view) {
            uint8_t index[2];
            write_big_endian_16(index, static_cast<uint16_t>(sequence.get_instance(frame, view)));
            writer.write_bytes(index);
        }
    }
    return std::move(writer.block);
}

collection_section collection_writer::start_section(size_t count, int32_t record_size) const
{
    return {static_cast<int32_t>(count), get_offset(), static_cast<int32_t>(count) * record_size, 0};
}

collection_section collection_writer::write_color_tables(std::span<const color_table> tables)
{
    const collection_section section = start_section(tables.size(), sizeof(color_table));
    for (color_table colors : tables) {
        byte_swap_color_table(colors);
        write_bytes({reinterpret_cast<const uint8_t *>(&colors), sizeof(colors)});
    }
    return section;
}

collection_section collection_writer::write_color_map(std::span<const uint8_t> map)
{
    if (map.empty())
        return {};
    const collection_section section = start_section(1, static_cast<int32_t>(map.size()));
    write_bytes(map);
    return section;
}

collection_section collection_writer::write_referenced(
    std::span<const referenced_data> items, const byte_swap_definition &order)
{
    const collection_section section = start_section(items.size(), sizeof(stored_reference));
    int32_t offset = get_offset() + section.size;
    for (const referenced_data &item : items) {
        write_record(item.make_reference(offset), order);
        offset += static_cast<int32_t>(item.bytes.size());
    }
    for (const referenced_data &item : items)
        write_bytes(item.bytes);
    return section;
}

std::vector<uint8_t> collection_writer::finish(collection_definition definition) const
{
    definition.data_offset = sizeof(definition);
    definition.data_size = get_offset();
    collection_writer whole;
    whole.write_record(definition, collection_definition_order);
    whole.write_bytes(block);
    return std::move(whole.block);
}

} // namespace vask
