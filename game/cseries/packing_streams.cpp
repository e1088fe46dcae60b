#include "cseries/packing_streams.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

constexpr int16_t array_header_codes[] = {_begin_bs_array, 1, _2byte, _end_bs_array};
const registered_byte_swap_definition encoded_array_header{"encoded_array_header", sizeof(int16_t), array_header_codes};

size_t measure(const byte_swap_definition &definition, int32_t count)
{
    return static_cast<size_t>(definition.size) * static_cast<size_t>(count);
}

} // namespace

bool packing_writer::write_records(const byte_swap_definition &definition, const void *records, int32_t count)
{
    if (count < 0 || !has_room(measure(definition, count)))
        return false;
    std::copy_n(static_cast<const uint8_t *>(records), measure(definition, count), buffer.data() + position);
    byte_swap_data(definition, buffer.data() + position, count);
    position += measure(definition, count);
    return true;
}

bool packing_writer::write_array(const byte_swap_definition &definition, const void *records, int16_t count)
{
    return count >= 0 && has_room(sizeof(count) + measure(definition, count)) && write_records(encoded_array_header, &count) &&
        write_records(definition, records, count);
}

bool packing_writer::write_string(const char *text, size_t maximum_length)
{
    const size_t length = strnlen(text, maximum_length);
    if (!has_room(length + 1))
        return false;
    *std::copy_n(text, length, buffer.data() + position) = 0;
    position += length + 1;
    return true;
}

bool packing_reader::read_records(const byte_swap_definition &definition, void *records, int32_t count)
{
    if (count < 0 || measure(definition, count) > rest.size())
        return false;
    std::copy_n(rest.data(), measure(definition, count), static_cast<uint8_t *>(records));
    byte_swap_data(definition, records, count);
    rest = rest.subspan(measure(definition, count));
    return true;
}

bool packing_reader::read_array(const byte_swap_definition &definition, void *records, int16_t maximum_count, int16_t &count)
{
    packing_reader ahead = *this;
    if (!ahead.read_records(encoded_array_header, &count) || count > maximum_count ||
        !ahead.read_records(definition, records, count))
        return false;
    *this = ahead;
    return true;
}

bool packing_reader::read_string(std::span<char> text)
{
    const std::span<const uint8_t> searched = rest.first(std::min(text.size(), rest.size()));
    const size_t size = static_cast<size_t>(std::ranges::find(searched, 0) - searched.begin()) + 1;
    if (size > searched.size())
        return false;
    std::copy_n(rest.data(), size, text.data());
    rest = rest.subspan(size);
    return true;
}

} // namespace vask
