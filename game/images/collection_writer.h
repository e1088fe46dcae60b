// Writing a collection's tag data section by section, in whatever order.
//
// It needs nothing of the engine but byte order, texts and colours: the small tools use it too.
#pragma once

#include "cseries/byte_swapping.h"
#include "images/collection_format.h"

namespace vask {

constexpr int32_t stored_frame_size = 46; // without the instances of its views

struct stored_reference { // to a bitmap or a sequence
    char name[collection_name_size];
    int32_t offset, size; // in the data block
    uint32_t unused_72;
    int16_t width, height; // of a bitmap
    uint8_t unused_80[48];
};
static_assert(sizeof(stored_reference) == 128);

extern const registered_byte_swap_definition collection_definition_order, hue_change_order, bitmap_reference_order,
    sequence_reference_order, bitmap_instance_order, sequence_header_order, sequence_frame_order, shadow_map_order,
    bitmap_header_order;

// A bitmap or a sequence as it is stored, and what its reference says of it.
struct referenced_data {
    std::string name;
    std::vector<uint8_t> bytes;
    int16_t width = 0, height = 0;

    stored_reference make_reference(int32_t offset) const;
};

std::vector<uint8_t> encode_sequence(const collection_sequence &sequence);

struct collection_writer {
    std::vector<uint8_t> block;

    int32_t get_offset() const { return static_cast<int32_t>(block.size()); }
    void write_bytes(std::span<const uint8_t> bytes) { block.insert(block.end(), bytes.begin(), bytes.end()); }

    template <class record> void write_record(record value, const byte_swap_definition &order)
    {
        byte_swap_data(order, &value);
        write_bytes({reinterpret_cast<const uint8_t *>(&value), sizeof(value)});
    }

    // Each of these gives the section for the definition.
    collection_section start_section(size_t count, int32_t record_size) const;
    collection_section write_color_tables(std::span<const color_table> tables);
    collection_section write_color_map(std::span<const uint8_t> map); // none: all zero
    collection_section write_referenced(
        std::span<const referenced_data> items, const byte_swap_definition &order); // references first

    template <class records> collection_section write_records(const records &values, const byte_swap_definition &order)
    {
        const collection_section section = start_section(std::size(values), order.size);
        for (const auto &value : values)
            write_record(value, order);
        return section;
    }

    std::vector<uint8_t> finish(collection_definition definition) const; // the tag's data
};

} // namespace vask
