// Blocks of records inside a tag's data, as maps, geometries and models hold them.
#pragma once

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

    template <class record>
    void read(std::vector<record> &records, int64_t count, const data_block &block, const char *name)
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

} // namespace vask
