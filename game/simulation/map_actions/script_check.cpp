#include "simulation/map_actions/script_check.h"

#include "cseries/text.h"
#include "simulation/map_actions/action_types.h"

#include <algorithm>
#include <array>
#include <bit>
#include <set>

namespace vask {

namespace {

constexpr const char *kind_names[number_of_parameter_types] = { // as script_writer.h adds them
    "flag", "string", "units", "actions", "facing", "integer", "distance", "field_name", "real", "projectile_group",
    "string_list", "sound", "projectile", "point", "area", "objects", "models", "sound_sources", "point3d",
    "local_projectile_groups", "model_animations"};

constexpr size_t most_lines = 200; // a hostile script could fill the disk

using parameter_list = std::vector<map_action_parameter>;

template <class value> std::span<const value> get_values(const parameter_header &header)
{
    return {reinterpret_cast<const value *>(&header + 1), header.count};
}

constexpr bool is_private_state(tag name) { return name >> 24 == '#' || name >> 24 == '!'; }
constexpr bool is_number(tag name) { return (name | 0xFF000000) == no_tag && name >> 24 >= '0' && name >> 24 <= '9'; }

constexpr parameter_type get_written_type(const map_action_parameter &it)
{
    return it.type == any_parameter ? parameter_flag : it.type;
}

bool is_like(tag a, tag b) // one letter is another, or they are in another order
{
    const auto letters = std::bit_cast<std::array<char, 4>>(a), others = std::bit_cast<std::array<char, 4>>(b);
    int same = 0;
    for (size_t i = 0; i < 4; ++i)
        same += letters[i] == others[i];
    return same == 3 || std::ranges::is_permutation(letters, others);
}

struct script_check {
    std::span<const map_action> actions;
    std::span<const uint8_t> parameters;
    std::set<tag> given_names = {}; // by the script, to lists of its own
    std::set<uint16_t> lenders = {};
    std::vector<script_fault> faults = {};

    template <class visitor> void for_each_parameter(const map_action &it, visitor &&visit) const
    {
        const auto *header = reinterpret_cast<const parameter_header *>(parameters.data() + it.parameter_offset);
        for (int32_t left = it.parameter_count; left > 0; --left, header = header->next())
            visit(*header);
    }

    void read_names(const map_action &it, const parameter_header &header)
    {
        if (header.type == parameter_field_name)
            for (tag name : get_values<tag>(header))
                given_names.insert(name);
        if (header.type == parameter_action && (header.name == "link"_tag || it.type == "spup"_tag)) // new groups
            for (uint16_t lender : get_values<uint16_t>(header))
                lenders.insert(lender);
        if (it.type == "guar"_tag && header.name == "acti"_tag && header.type == parameter_action && header.count == 2)
            lenders.insert(get_values<uint16_t>(header)[1]); // its "radi"
    }

    void complain(const map_action &it, const std::string &text)
    {
        if (faults.size() < most_lines)
            faults.push_back({static_cast<int16_t>(&it - actions.data()), text});
    }

    bool is_read(const parameter_header &header, const parameter_list &known) const
    {
        const tag name = is_number(header.name) ? named_by_number : header.name;
        const auto has_name = [&](const map_action_parameter &it) { return it.name == name; };
        const auto is_it = [&](const map_action_parameter &it) {
            return has_name(it) && (it.type == header.type || it.type == any_parameter);
        };
        return is_private_state(name) || std::ranges::any_of(known, is_it) ||
            (given_names.contains(name) && std::ranges::none_of(known, has_name));
    }

    // The same name as another kind, or else the names like it, or else all of this kind.
    void list_what_could_be_meant(const map_action &action, const parameter_header &header, const parameter_list &known)
    {
        const auto compare = [&](const map_action_parameter &it) {
            return it.name == header.name ? 3 : is_like(it.name, header.name) ? 2 : get_written_type(it) == header.type ? 1 : 0;
        };
        int closest = 1;
        for (const map_action_parameter &it : known)
            closest = std::max(closest, compare(it));
        for (const map_action_parameter &it : known)
            if (compare(it) == closest)
                complain(action,
                    fill_text(
                        "it reads the %s \"%s\": %s", {kind_names[get_written_type(it)], tag_to_string(it.name), it.meaning}));
    }

    // What only holds parameters, lends them or gives them away has them for others, of any type.
    void check_action(const map_action &it)
    {
        const map_action_type *own_type = find_map_action_type(it.type);
        if (!own_type && it.type != no_tag)
            return complain(it, "there is no such type of action");
        if (own_type && !own_type->procedure)
            return;
        const bool serves_others = !own_type || it.type == "mung"_tag || lenders.contains(it.identifier);
        const std::span<const map_action_parameter> common = get_parameters_of_all_types();
        parameter_list known(common.begin(), common.end());
        for (const map_action_type &type : get_map_action_types())
            if (&type == own_type || serves_others)
                known.insert(known.end(), type.parameters);
        for_each_parameter(it, [&](const parameter_header &header) {
            if (is_read(header, known))
                return;
            complain(it,
                fill_text("%s the %s \"%s\"",
                    {serves_others ? "nobody reads" : "it doesn't read", kind_names[header.type], tag_to_string(header.name)}));
            if (!serves_others)
                list_what_could_be_meant(it, header, known);
        });
    }
};

} // namespace

std::vector<script_fault> find_unread_parameters(std::span<const map_action> actions, std::span<const uint8_t> parameters)
{
    script_check check{actions, parameters};
    for (const map_action &it : actions)
        if (it.identifier)
            check.for_each_parameter(it, [&](const parameter_header &header) { check.read_names(it, header); });
    for (const map_action &it : actions)
        if (it.identifier)
            check.check_action(it);
    return std::move(check.faults);
}

} // namespace vask
