#include "simulation/map_actions/tag_parameters.h"

#include "simulation/combat/projectile_definitions.h"
#include "simulation/map_actions/map_actions.h"
#include "simulation/presentation.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace vask {

namespace {

struct tag_type {
    int16_t type;
    tag group;
    int16_t (*load)(tag subgroup);
};
constexpr tag_type tag_types[] = {
    {parameter_projectile_group, "prgr"_tag, load_projectile_group_definition},
    {parameter_string_list, "stli"_tag, [](tag) -> int16_t { return NONE; }}, // no procedure reads one
    {parameter_sound, "soun"_tag, load_sound_definition},
    {parameter_projectile, "proj"_tag, load_projectile_definition},
};

struct stored_tag {
    uint16_t action; // identifier
    int16_t type;
    int32_t position; // among the action's values of that type
    tag subgroup;
    int32_t loaded;
};
std::vector<stored_tag> stored_tags;

const tag_type *find_tag_type(int16_t type)
{
    const tag_type *found = std::ranges::find(tag_types, type, &tag_type::type);
    return found == std::end(tag_types) ? nullptr : found;
}

int32_t count_earlier_values(const map_action_parameter_reference &reference)
{
    int32_t count = 0;
    const parameter_header *header = get_map_action_parameter_header(reference.action, 0);
    for (int16_t number = 0; number < reference.number; ++number, header = header->next())
        count += header->type == reference.type ? header->count : 0;
    return count;
}

template <class visitor> void for_each_tag_parameter(visitor &&visit)
{
    for (int16_t action = 0; action < map_actions.high_water_count; ++action) {
        map_action_parameter_search search;
        start_map_action_parameter_search(search, action, search_own_only, no_tag, NONE);
        for (map_action_parameter_reference found; next_map_action_parameter(search, found);)
            if (const tag_type *type = find_tag_type(found.type))
                visit(found, *type);
    }
}

} // namespace

tag get_parameter_tag_group(int16_t type)
{
    const tag_type *found = find_tag_type(type);
    return found ? found->group : no_tag;
}

void postprocess_map_action_parameters()
{
    for_each_tag_parameter([](const map_action_parameter_reference &parameter, const tag_type &type) {
        int32_t position = count_earlier_values(parameter);
        for (int32_t &value : get_values<int32_t>(parameter)) {
            const tag subgroup = static_cast<tag>(value);
            value = subgroup == no_tag ? NONE : type.load(subgroup);
            stored_tags.push_back({map_actions[parameter.action].identifier, type.type, position++, subgroup, value});
        }
    });
}

void forget_stored_parameter_tags() { stored_tags.clear(); }

// A value that has moved is known by what was loaded; one that is not known at all was put there as a tag.
tag get_stored_parameter_tag(const map_action_parameter_reference &reference, int32_t index)
{
    const int32_t value = get_values<int32_t>(reference)[index];
    const int32_t position = count_earlier_values(reference) + index;
    tag subgroup = static_cast<tag>(value);
    for (const stored_tag &it : stored_tags) {
        if (it.type != reference.type || it.loaded != value)
            continue;
        if (it.action == map_actions[reference.action].identifier && it.position == position)
            return it.subgroup;
        if (value != NONE)
            subgroup = it.subgroup;
    }
    return subgroup;
}

void restore_parameter_tags(std::span<uint8_t> area)
{
    for_each_tag_parameter([&](const map_action_parameter_reference &parameter, const tag_type &) {
        const ptrdiff_t offset = get_values<uint8_t>(parameter).data() - get_map_action_parameter_area().data();
        for (int32_t index = 0; index < parameter.count; ++index) {
            const tag subgroup = get_stored_parameter_tag(parameter, index);
            std::memcpy(&area[offset + index * sizeof(tag)], &subgroup, sizeof(tag));
        }
    });
}

} // namespace vask
