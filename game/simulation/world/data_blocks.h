// Blocks of records inside a tag's data, as maps, geometries and models hold them.
#pragma once

#include "cseries/byte_swapping.h"

#include <cstdint>
#include <cstring>
#include <iterator>
#include <span>
#include <vector>

namespace vask {

struct data_block {
    int32_t offset; // in the tag's data block
    int32_t size;
    uint32_t unused_address;
};

// Copies records out of the data, as long as all of them are there.
struct data_block_reader {
    std::span<const uint8_t> data;
    const char *fault = nullptr; // the first block that isn't there

    std::span<const uint8_t> find(int64_t offset, int64_t size, const char *name)
    {
        if (offset < 0 || size < 0 || offset + size > std::ssize(data)) {
            fault = fault ? fault : name;
            return {};
        }
        return data.subspan(static_cast<size_t>(offset), static_cast<size_t>(size));
    }

    template <class record> void read(std::vector<record> &records, int64_t count, const data_block &block, const char *name)
    {
        const std::span<const uint8_t> bytes = find(block.offset, block.size, name);
        if (count < 0 || count * static_cast<int64_t>(sizeof(record)) > std::ssize(bytes))
            fault = fault ? fault : name;
        if (fault)
            return;
        records.resize(static_cast<size_t>(count));
        if (count > 0)
            std::memcpy(records.data(), bytes.data(), records.size() * sizeof(record));
    }
};

// Builds a tag: its definition, then the blocks. Records are given in stored byte order.
struct data_block_writer {
    int32_t definition_size;
    std::vector<uint8_t> data = std::vector<uint8_t>(static_cast<size_t>(definition_size));

    template <class record> data_block write(const std::vector<record> &records)
    {
        const int32_t size = static_cast<int32_t>(records.size() * sizeof(record));
        const data_block block = {get_whole().size, size, 0};
        const auto *bytes = reinterpret_cast<const uint8_t *>(records.data());
        data.insert(data.end(), bytes, bytes + size);
        return block;
    }
    data_block get_whole() const { return {definition_size, static_cast<int32_t>(data.size()) - definition_size, 0}; }

    template <class record> std::vector<uint8_t> finish(record definition, const int16_t *codes)
    {
        byte_swap_data("definition", &definition, sizeof(definition), 1, codes);
        std::memcpy(data.data(), &definition, sizeof(definition));
        return std::move(data);
    }
};

} // namespace vask
