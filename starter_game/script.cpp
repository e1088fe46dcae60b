#include "starter_game/script.h"

namespace starter_game {

using namespace vask;

namespace {

void append(std::vector<uint8_t> &data, uint32_t value, int32_t size)
{
    for (int32_t shift = 8 * (size - 1); shift >= 0; shift -= 8)
        data.push_back(static_cast<uint8_t>(value >> shift));
}

constexpr int32_t get_value_size(map_script::value_type type)
{
    return type == map_script::flag ? 1 : type == map_script::action ? 2 : 4;
}

} // namespace

void map_script::add(tag type, start begins, stop ends, std::initializer_list<parameter> parameters)
{
    constexpr uint32_t ticks_between_checks = 32;
    const size_t first = values.size();
    for (const parameter &it : parameters) {
        append(values, it.type, 2);
        append(values, static_cast<uint32_t>(it.values.size()), 2);
        append(values, it.code, 4);
        for (int32_t value : it.values)
            append(values, static_cast<uint32_t>(value), get_value_size(it.type));
        values.resize((values.size() + 3) & ~size_t{3});
    }
    append(records, static_cast<uint32_t>(get_identifier(count() + 1)), 2);
    append(records, ends, 2);
    append(records, type, 4);
    append(records, begins, 4);
    append(records, ticks_between_checks, 4);
    append(records, 0, 4);
    append(records, static_cast<uint32_t>(parameters.size()), 2);
    append(records, static_cast<uint32_t>(values.size() - first), 2);
    append(records, static_cast<uint32_t>(first), 4);
    records.resize((records.size() + record_size - 1) / record_size * record_size);
}

std::vector<uint8_t> map_script::encode() const
{
    std::vector<uint8_t> data = records;
    data.insert(data.end(), values.begin(), values.end());
    return data;
}

} // namespace starter_game
