#include "cseries/byte_swapping.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace vask {

namespace {

template <class value> value load(const uint8_t *bytes)
{
    value result;
    std::memcpy(&result, bytes, sizeof(result));
    return result;
}

template <class value> void store(uint8_t *bytes, value stored) { std::memcpy(bytes, &stored, sizeof(stored)); }

void swap_2bytes(uint8_t *bytes) { store(bytes, swap_bytes(load<uint16_t>(bytes))); }
void swap_4bytes(uint8_t *bytes) { store(bytes, swap_bytes(load<uint32_t>(bytes))); }

// Neighbouring fields in one go.
void swap_two_2bytes(uint8_t *bytes)
{
    const uint32_t value = load<uint32_t>(bytes);
    store(bytes, (value & 0x00FF00FF) << 8 | (value >> 8 & 0x00FF00FF));
}

void swap_four_2bytes(uint8_t *bytes)
{
    const uint64_t value = load<uint64_t>(bytes);
    store(bytes, (value & 0x00FF00FF00FF00FF) << 8 | (value >> 8 & 0x00FF00FF00FF00FF));
}

void swap_two_4bytes(uint8_t *bytes)
{
    const uint64_t value = __builtin_bswap64(load<uint64_t>(bytes));
    store(bytes, value << 32 | value >> 32);
}

// The fields of a small record, listed once for many records: the codes need not be read again for
// each of them.
struct swapped_field {
    int32_t offset;
    int16_t width; // 2 or 4
    int16_t count; // neighbours taken together
};

struct field_list {
    static constexpr int capacity = 48;
    swapped_field fields[capacity];
    int count = 0;
    bool is_complete = true;

    void add(int32_t offset, int16_t width)
    {
        if (count > 0) {
            swapped_field &last = fields[count - 1];
            const int32_t end = last.offset + last.width * last.count;
            const bool can_grow = width == 2 ? last.count == 1 || last.count == 2 || last.count == 3 : last.count == 1;
            if (last.width == width && end == offset && can_grow) {
                ++last.count;
                return;
            }
        }
        if (count == capacity)
            is_complete = false;
        else
            fields[count++] = {offset, width, 1};
    }
};

// Calls swap_field(offset, width) for each field from the bracket at codes to its end.
template <class swap_procedure> byte_swap_extent walk(int32_t start, const int16_t *codes, swap_procedure &swap_field)
{
    const int32_t repetitions = codes[1];
    int32_t offset = start;
    int32_t position = 2;
    for (int32_t i = 0; i < repetitions; ++i) {
        for (position = 2; codes[position] != _end_bs_array;) {
            const int16_t code = codes[position];
            if (code == _begin_bs_array) {
                const byte_swap_extent nested = walk(offset, codes + position, swap_field);
                offset += nested.bytes;
                position += nested.codes;
                continue;
            }
            if (code == _2byte || code == _4byte) {
                swap_field(offset, static_cast<int16_t>(-code));
                offset += -code;
            } else {
                offset += code;
            }
            ++position;
        }
    }
    return {offset - start, position + 1};
}

// One field of all records of a piece small enough to stay in the processor's nearest cache.
template <class swap_procedure> void swap_column(uint8_t *first, int32_t record_size, int32_t count, swap_procedure swap)
{
    for (int32_t i = 0; i < count; ++i, first += record_size)
        swap(first);
}

void swap_columns(uint8_t *records, int32_t record_size, int32_t record_count, const field_list &list)
{
    const int32_t piece = std::max(1, 8192 / std::max(record_size, 1));
    for (int32_t done = 0; done < record_count; done += piece) {
        const int32_t count = std::min(piece, record_count - done);
        uint8_t *start = records + static_cast<size_t>(done) * static_cast<size_t>(record_size);
        for (int i = 0; i < list.count; ++i) {
            const swapped_field &field = list.fields[i];
            uint8_t *first = start + field.offset;
            if (field.width == 4) {
                if (field.count == 2)
                    swap_column(first, record_size, count, [](uint8_t *bytes) { swap_two_4bytes(bytes); });
                else
                    swap_column(first, record_size, count, [](uint8_t *bytes) { swap_4bytes(bytes); });
                continue;
            }
            switch (field.count) {
            case 4: swap_column(first, record_size, count, [](uint8_t *bytes) { swap_four_2bytes(bytes); }); break;
            case 3: swap_column(first + 4, record_size, count, [](uint8_t *bytes) { swap_2bytes(bytes); }); [[fallthrough]];
            case 2: swap_column(first, record_size, count, [](uint8_t *bytes) { swap_two_2bytes(bytes); }); break;
            default: swap_column(first, record_size, count, [](uint8_t *bytes) { swap_2bytes(bytes); });
            }
        }
    }
}

std::vector<const byte_swap_definition *> &get_registered_definitions()
{
    static std::vector<const byte_swap_definition *> definitions;
    return definitions;
}

} // namespace

byte_swap_extent byte_swap_walk(void *data, const int16_t *codes)
{
    if (!data) {
        auto measure = [](int32_t, int16_t) {};
        return walk(0, codes, measure);
    }
    auto swap_field = [bytes = static_cast<uint8_t *>(data)](int32_t offset, int16_t width) {
        if (width == 4)
            swap_4bytes(bytes + offset);
        else
            swap_2bytes(bytes + offset);
    };
    return walk(0, codes, swap_field);
}

void byte_swap_data(const char *name, void *data, int32_t record_size, int32_t record_count, const int16_t *codes)
{
    if (!data || record_count <= 0)
        return;
    constexpr int32_t worth_listing = 8;
    if (record_count >= worth_listing) {
        field_list list;
        auto add_field = [&list](int32_t offset, int16_t width) { list.add(offset, width); };
        walk(0, codes, add_field);
        if (list.is_complete) {
            swap_columns(static_cast<uint8_t *>(data), record_size, record_count, list);
            return;
        }
    }
    auto *record = static_cast<uint8_t *>(data);
    for (int32_t i = 0; i < record_count; ++i, record += record_size)
        byte_swap_walk(record, codes);
}

void byte_swap_memory(const char *name, void *data, int32_t value_count, int16_t code)
{
    auto *bytes = static_cast<uint8_t *>(data);
    if (code == _4byte) {
        for (; value_count >= 2; value_count -= 2, bytes += 8)
            swap_two_4bytes(bytes);
        if (value_count > 0)
            swap_4bytes(bytes);
    } else if (code == _2byte) {
        for (; value_count >= 4; value_count -= 4, bytes += 8)
            swap_four_2bytes(bytes);
        for (; value_count > 0; --value_count, bytes += 2)
            swap_2bytes(bytes);
    }
}

void byte_swap_copy_data(
    const char *name, void *destination, const void *source, int32_t record_size, int32_t record_count, const int16_t *codes)
{
    if (!destination || !source || record_count <= 0)
        return;
    std::memcpy(destination, source, static_cast<size_t>(record_size) * static_cast<size_t>(record_count));
    byte_swap_data(name, destination, record_size, record_count, codes);
}

uint16_t read_big_endian_16(const void *bytes) { return swap_bytes(load<uint16_t>(static_cast<const uint8_t *>(bytes))); }
uint32_t read_big_endian_32(const void *bytes) { return swap_bytes(load<uint32_t>(static_cast<const uint8_t *>(bytes))); }
void write_big_endian_16(void *bytes, uint16_t value) { store(static_cast<uint8_t *>(bytes), swap_bytes(value)); }
void write_big_endian_32(void *bytes, uint32_t value) { store(static_cast<uint8_t *>(bytes), swap_bytes(value)); }

registered_byte_swap_definition::registered_byte_swap_definition(const char *name, int32_t size, const int16_t *codes)
    : byte_swap_definition{name, size, codes}
{
    get_registered_definitions().push_back(this);
}

std::span<const byte_swap_definition *const> get_byte_swap_definitions() { return get_registered_definitions(); }

} // namespace vask
