#include "images/collection_format.h"

#include "cseries/byte_swapping.h"
#include "cseries/text.h"
#include "images/collection_writer.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

constexpr int32_t blend_table_size = 65536;
constexpr int32_t blood_table_size = 256;
constexpr int64_t most_copies = 8;

template <class record> record read_record(const uint8_t *stored, const byte_swap_definition &order)
{
    record result;
    std::memcpy(static_cast<void *>(&result), stored, sizeof(result));
    byte_swap_data(order, &result);
    return result;
}

int64_t measure_decoded_bitmap(const owned_bitmap &image)
{
    if (!image.is_run_length()) // what stays in the tag's data is only looked through
        return int64_t{image.bytes_per_row} * image.height / (image.bytes ? 1 : 64);
    int64_t size = 0;
    for (int32_t y = 0; y < image.height; ++y) {
        span_header row;
        std::memcpy(&row, get_bitmap_row(image, y), sizeof(row));
        size += get_run_length_row_size(row, image.pixel_shift, 0);
    }
    return size;
}

// Reads a tag's data section by section. The first damage is kept, and then nothing more is read.
struct collection_decoder {
    std::span<uint8_t> tag_data;
    std::span<uint8_t> block;
    collection_definition definition;
    collection_contents &contents;
    std::string &fault;
    int64_t decoded_size = 0;

    bool fail(std::string what)
    {
        if (fault.empty())
            fault = std::move(what);
        return false;
    }

    bool block_holds(int64_t offset, int64_t size) const
    {
        return offset >= 0 && size >= 0 && offset + size <= static_cast<int64_t>(block.size());
    }

    // References may name the same bytes, and each gets a copy of its own.
    bool count_decoded(int64_t size)
    {
        decoded_size += size;
        return decoded_size <= most_copies * std::ssize(block) || fail("the same data is named too often");
    }

    bool section_is_inside(const collection_section &section, int32_t record_size, const char *what)
    {
        if (section.count == 0)
            return true;
        if (section.count < 0 || !block_holds(section.offset, int64_t{section.count} * record_size))
            return fail(std::string(what) + " reach beyond the data");
        return true;
    }

    // Calls read(record's bytes, index) for each record of the section until one is refused.
    template <class reader>
    bool read_section(const collection_section &section, int32_t record_size, const char *what, reader &&read)
    {
        if (!section_is_inside(section, record_size, what))
            return false;
        for (int32_t i = 0; i < section.count; ++i)
            if (!read(block.data() + section.offset + int64_t{i} * record_size, i))
                return false;
        return true;
    }

    template <class record>
    bool read_records(
        const collection_section &section, const byte_swap_definition &order, const char *what, std::vector<record> &records)
    {
        return read_section(section, sizeof(record), what, [&](const uint8_t *stored, int32_t) {
            records.push_back(read_record<record>(stored, order));
            return true;
        });
    }

    bool find_block()
    {
        if (tag_data.size() < sizeof(collection_definition))
            return fail("it is too short");
        definition = read_record<collection_definition>(tag_data.data(), collection_definition_order);
        contents.flags = definition.flags;
        if (definition.data_offset < 0 || definition.data_size < 0 ||
            int64_t{definition.data_offset} + definition.data_size > static_cast<int64_t>(tag_data.size()))
            return fail("its data block reaches beyond its end");
        block = tag_data.subspan(static_cast<size_t>(definition.data_offset)); // overhead maps state a size 4 bytes too small
        return true;
    }

    bool read_color_tables()
    {
        if (definition.color_tables.count < 1)
            return fail("it has no colour table");
        return read_section(
            definition.color_tables, sizeof(color_table), "colour tables", [&](const uint8_t *stored, int32_t i) {
                color_table &colors = contents.color_tables.emplace_back();
                std::memcpy(&colors, stored, sizeof(colors));
                byte_swap_color_table(colors);
                if (colors.color_count < 0 || colors.color_count > maximum_colors)
                    return fail("colour table " + std::to_string(i) + " has a wrong number of colours");
                return true;
            });
    }

    bool read_bitmaps()
    {
        return read_section(definition.bitmaps, sizeof(stored_reference), "bitmaps", [&](const uint8_t *stored, int32_t i) {
            const auto reference = read_record<stored_reference>(stored, bitmap_reference_order);
            const std::string name = "bitmap " + std::to_string(i);
            if (!block_holds(reference.offset, 0))
                return fail(name + " lies beyond the data");
            collection_bitmap &image = contents.bitmaps.emplace_back();
            static_cast<owned_bitmap &>(image) = decode_bitmap(block.subspan(static_cast<size_t>(reference.offset)));
            if (!image)
                return fail(name + " is damaged");
            copy_text(image.name, std::string(reference.name, strnlen(reference.name, collection_name_size)).c_str());
            image.placed_width = reference.width;
            image.placed_height = reference.height;
            image.stored_offset = static_cast<uint32_t>(definition.data_offset + reference.offset);
            return count_decoded(measure_decoded_bitmap(image));
        });
    }

    bool read_sequences()
    {
        return read_section(definition.sequences, sizeof(stored_reference), "sequences", [&](const uint8_t *stored, int32_t i) {
            const auto reference = read_record<stored_reference>(stored, sequence_reference_order);
            const std::string name = "sequence " + std::to_string(i);
            if (!block_holds(reference.offset, sizeof(sequence_header)))
                return fail(name + " lies beyond the data");
            collection_sequence &sequence = contents.sequences.emplace_back();
            copy_text(sequence.name, std::string(reference.name, strnlen(reference.name, collection_name_size)).c_str());

            const uint8_t *position = block.data() + reference.offset;
            sequence.header = read_record<sequence_header>(position, sequence_header_order);
            position += sizeof(sequence_header);
            const int32_t views = sequence.header.view_count, frames = sequence.header.frame_count;
            const int64_t frame_size = stored_frame_size + 2 * int64_t{views};
            if (views < 0 || frames < 0 || (frames > 0 && views == 0) ||
                !block_holds(reference.offset, sizeof(sequence_header) + frames * frame_size))
                return fail(name + " has wrong numbers of frames and views");

            for (int32_t frame = 0; frame < frames; ++frame, position += frame_size) {
                sequence.frames.push_back(read_record<sequence_frame>(position, sequence_frame_order));
                for (int32_t view = 0; view < views; ++view)
                    sequence.instances.push_back(
                        static_cast<int16_t>(read_big_endian_16(position + stored_frame_size + 2 * view)));
            }
            return count_decoded(frames * frame_size);
        });
    }

    template <class bytes> bool read_color_map(const collection_section &section, int32_t size, const char *what, bytes &map)
    {
        if (!section_is_inside(section, size, what))
            return false;
        if (section.count > 0)
            map.assign(block.begin() + section.offset, block.begin() + section.offset + size);
        return true;
    }

    bool check_indexes()
    {
        const auto names_nothing_or = [](int32_t index, size_t count) {
            return index == NONE || (index >= 0 && index < static_cast<int32_t>(count));
        };
        for (const bitmap_instance &instance : contents.instances)
            if (!names_nothing_or(instance.bitmap, contents.bitmaps.size()))
                return fail("an instance names a bitmap that isn't there");
        for (const shadow_map &shadow : contents.shadow_maps)
            if (!names_nothing_or(shadow.bitmap, contents.bitmaps.size()))
                return fail("a shadow names a bitmap that isn't there");
        for (const collection_sequence &sequence : contents.sequences) {
            for (const sequence_frame &frame : sequence.frames)
                if (!names_nothing_or(frame.shadow_map, contents.shadow_maps.size()))
                    return fail("a frame names a shadow that isn't there");
            for (const int16_t instance : sequence.instances)
                if (instance < 0 || instance >= static_cast<int32_t>(contents.instances.size()))
                    return fail("a frame names an instance that isn't there");
        }
        return true;
    }

    bool decode()
    {
        return find_block() && read_color_tables() &&
            read_records(definition.hue_changes, hue_change_order, "hue changes", contents.hue_changes) && read_bitmaps() &&
            read_records(definition.instances, bitmap_instance_order, "instances", contents.instances) && read_sequences() &&
            read_records(definition.shadow_maps, shadow_map_order, "shadows", contents.shadow_maps) &&
            read_color_map(definition.blend_table, blend_table_size, "blend tables", contents.blend_table) &&
            read_color_map(definition.blood_table, blood_table_size, "blood tables", contents.blood_table) && check_indexes();
    }
};

} // namespace

int16_t add_collection_bitmap(collection_contents &contents, const char *name, owned_bitmap &&image)
{
    collection_bitmap &added = contents.bitmaps.emplace_back();
    static_cast<owned_bitmap &>(added) = std::move(image);
    copy_text(added.name, name);
    added.placed_width = added.width;
    added.placed_height = added.height;
    return static_cast<int16_t>(contents.bitmaps.size() - 1);
}

int16_t add_bitmap_instance(collection_contents &contents, int16_t bitmap, int16_t origin_x, int16_t origin_y)
{
    bitmap_instance &added = contents.instances.emplace_back();
    added.bitmap = bitmap;
    added.origin_x = added.key_point_x = origin_x;
    added.origin_y = added.key_point_y = origin_y;
    return static_cast<int16_t>(contents.instances.size() - 1);
}

int16_t add_collection_sequence(
    collection_contents &contents, const char *name, const sequence_header &header, std::span<const int16_t> instances)
{
    collection_sequence &added = contents.sequences.emplace_back();
    copy_text(added.name, name);
    added.header = header;
    added.frames.resize(static_cast<size_t>(header.frame_count));
    added.instances.assign(instances.begin(), instances.end());
    return static_cast<int16_t>(contents.sequences.size() - 1);
}

std::vector<uint8_t> encode_collection(const collection_contents &contents)
{
    std::vector<referenced_data> sequences, bitmaps;
    for (const collection_sequence &sequence : contents.sequences)
        sequences.push_back({sequence.name, encode_sequence(sequence)});
    for (const collection_bitmap &image : contents.bitmaps)
        bitmaps.push_back({image.name, encode_bitmap(image), image.placed_width, image.placed_height});

    collection_writer writer;
    collection_definition definition;
    definition.flags = contents.flags;
    definition.color_tables = writer.write_color_tables(contents.color_tables);
    definition.hue_changes = writer.write_records(contents.hue_changes, hue_change_order);
    definition.blend_table = writer.write_color_map(contents.blend_table);
    definition.blood_table = writer.write_color_map(contents.blood_table);
    definition.instances = writer.write_records(contents.instances, bitmap_instance_order);
    definition.sequences = writer.write_referenced(sequences, sequence_reference_order);
    definition.shadow_maps = writer.write_records(contents.shadow_maps, shadow_map_order);
    definition.bitmaps = writer.write_referenced(bitmaps, bitmap_reference_order);
    return writer.finish(definition);
}

bool decode_collection(std::vector<uint8_t> &&tag_data, collection_contents &contents, std::string &fault)
{
    contents = {};
    fault.clear();
    contents.tag_data = std::move(tag_data);
    collection_decoder decoder{contents.tag_data, {}, {}, contents, fault};
    return decoder.decode();
}

} // namespace vask
