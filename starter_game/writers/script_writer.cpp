#include "starter_game/writers/script_writer.h"

#include "cseries/errors.h"
#include "cseries/text.h"
#include "simulation/map_actions/script_check.h"
#include "simulation/map_actions/script_format.h"
#include "simulation/world/mesh_file.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <set>

namespace vask {

script_action &script_action::set(uint32_t flag)
{
    record.flags |= flag;
    return *this;
}

script_action &script_action::stops(deactivation_kind kind)
{
    record.deactivation_kind = kind;
    return *this;
}

script_action &script_action::delay(int32_t ticks, int32_t random_ticks)
{
    record.delay = ticks;
    record.random_delay = random_ticks;
    return *this;
}

script_action &script_action::string(tag name, const char *text)
{
    return parameter(name, parameter_string, std::strlen(text) + 1, text);
}

script_action &script_action::reals(tag name, list<double> values)
{
    std::vector<fixed> stored;
    for (double value : values)
        stored.push_back(static_cast<fixed>(std::lround(value * fixed_one)));
    return add(name, parameter_fixed, stored);
}

script_action &script_action::parameter(tag name, parameter_type type, size_t count, const void *values)
{
    const parameter_header header{static_cast<uint16_t>(type), static_cast<uint16_t>(count), name};
    const size_t start = parameters.size();
    parameters.resize(start + header.size());
    std::memcpy(&parameters[start], &header, sizeof(header));
    std::copy_n(static_cast<const uint8_t *>(values), map_action_parameter_size(type, header.count, false),
        parameters.data() + start + sizeof(header));
    ++record.parameter_count;
    return *this;
}

script_action &map_script::add(action_label label, tag type, const char *name)
{
    script_action &it = actions.emplace_back();
    it.record.identifier = label.identifier;
    it.record.type = type;
    it.name = name ? name : "";
    return name ? it.string("name"_tag, name) : it;
}

script_contents map_script::collect() const
{
    script_contents script;
    for (const script_action &it : actions) {
        map_action &record = script.actions.emplace_back(it.record);
        record.parameter_offset = static_cast<uint32_t>(script.parameters.size());
        record.parameter_bytes = static_cast<uint16_t>(it.parameters.size());
        script.parameters.insert(script.parameters.end(), it.parameters.begin(), it.parameters.end());
    }
    return script;
}

std::vector<uint8_t> map_script::encode() const { return encode_script(collect()); }

std::vector<std::string> map_script::find_faults() const
{
    const script_contents script = collect();
    std::vector<std::string> faults;
    for (const script_fault &it : find_unread_parameters(script.actions, script.parameters))
        faults.push_back(fill_text("map action #%d '%s' (%s): %s",
            {it.action, actions[it.action].name, tag_to_string(script.actions[it.action].type), it.text}));
    return faults;
}

bool map_script::is_complete() const
{
    std::set<uint16_t> written;
    for (const script_action &it : actions)
        written.insert(it.record.identifier);
    script_contents script;
    return written.size() == actions.size() && count() == next_identifier - first_identifier &&
        decode_script(count(), encode(), script);
}

bool map_script::write_to(mesh_file &mesh) const
{
    if (!is_complete())
        return report_error(
            error_data_mismatch, __FILE__, __LINE__, "a script is too large, or a label has not exactly one action.");
    const std::vector<std::string> faults = find_faults();
    for (const std::string &it : faults)
        report_error(error_data_mismatch, nullptr, NONE, "%s", it.c_str());
    if (!faults.empty())
        return false;
    mesh.header.map_action_count = count();
    mesh.map_actions = encode();
    return true;
}

} // namespace vask
