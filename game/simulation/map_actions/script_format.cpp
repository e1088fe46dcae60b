#include "simulation/map_actions/script_format.h"

#include "cseries/byte_swapping.h"
#include "simulation/map_actions/parameters.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int16_t action_codes[] = {
    _begin_bs_array, 1, _2byte, _2byte, _4byte, _4byte, _4byte, _4byte, _2byte, _2byte, _4byte, _2byte, 30, 4, _end_bs_array};
const registered_byte_swap_definition action_byte_order{"map action", sizeof(map_action), action_codes};

constexpr int16_t header_codes[] = {_begin_bs_array, 1, _2byte, _2byte, _4byte, _end_bs_array};
const registered_byte_swap_definition header_byte_order{"map action parameter header", sizeof(parameter_header), header_codes};

parameter_header &get_header(std::vector<uint8_t> &parameters, size_t offset)
{
    return *reinterpret_cast<parameter_header *>(&parameters[offset]);
}

// Values of more than four bytes are made of 32-bit numbers.
void byte_swap_values(parameter_header &header)
{
    const int32_t width = std::min(map_action_parameter_size(header.type, 1, false), 4);
    if (width > 1)
        byte_swap_memory("map action parameter data", header.values(),
            map_action_parameter_size(header.type, header.count, false) / width, width == 2 ? _2byte : _4byte);
}

enum place_in_area : uint8_t { no_parameter_starts, unowned_parameter, owned_parameter };

bool decode_parameters(std::vector<uint8_t> &parameters, std::vector<place_in_area> &places)
{
    places.assign(parameters.size() + 1, no_parameter_starts);
    for (size_t offset = 0; offset < parameters.size();) {
        if (offset + sizeof(parameter_header) > parameters.size())
            return false;
        parameter_header &header = get_header(parameters, offset);
        byte_swap_data(header_byte_order, &header);
        if (header.type >= number_of_parameter_types || offset + header.size() > parameters.size())
            return false;
        byte_swap_values(header);
        places[offset] = unowned_parameter;
        offset += header.size();
    }
    return true;
}

bool claim_parameters(const map_action &action, std::vector<uint8_t> &parameters, std::vector<place_in_area> &places)
{
    size_t offset = action.parameter_offset;
    if (offset >= places.size())
        return false;
    for (int32_t left = action.parameter_count; left > 0; --left) {
        if (places[offset] != unowned_parameter)
            return false;
        places[offset] = owned_parameter;
        offset += get_header(parameters, offset).size();
    }
    return offset - action.parameter_offset == action.parameter_bytes;
}

} // namespace

std::vector<uint8_t> encode_script(script_contents script)
{
    for (size_t offset = 0; offset < script.parameters.size();) {
        parameter_header &header = get_header(script.parameters, offset);
        offset += header.size();
        byte_swap_values(header);
        byte_swap_data(header_byte_order, &header);
    }
    byte_swap_data(action_byte_order, script.actions.data(), static_cast<int32_t>(script.actions.size()));
    const auto *records = reinterpret_cast<const uint8_t *>(script.actions.data());
    script.parameters.insert(script.parameters.begin(), records, records + script.actions.size() * sizeof(map_action));
    return std::move(script.parameters);
}

bool decode_script(int32_t action_count, std::span<const uint8_t> data, script_contents &script)
{
    const size_t records_size = static_cast<size_t>(action_count) * sizeof(map_action);
    if (action_count < 0 || action_count > maximum_map_actions || records_size > data.size() ||
        data.size() - records_size >= parameter_buffer_size)
        return false;
    script.actions.resize(action_count);
    std::copy_n(data.data(), records_size, reinterpret_cast<uint8_t *>(script.actions.data()));
    byte_swap_data(action_byte_order, script.actions.data(), action_count);
    script.parameters.assign(data.begin() + static_cast<ptrdiff_t>(records_size), data.end());

    std::vector<place_in_area> places;
    return decode_parameters(script.parameters, places) &&
        std::all_of(script.actions.begin(), script.actions.end(),
            [&](const map_action &it) { return !it.identifier || claim_parameters(it, script.parameters, places); });
}

} // namespace vask
