#include "interface/selection_description.h"

#include "definitions/string_definitions.h"
#include "interface/selected_units.h"
#include "simulation/combat/artifacts.h"
#include "simulation/match/game_data.h"
#include "simulation/match/players.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/objects.h"
#include "simulation/world/unit_definitions.h"

#include <algorithm>

namespace vask {

namespace {

const monster *get_single_unit()
{
    const selection_list &selection = get_selection();
    return selection.count == 1 ? monsters.get(selection.units[0]) : nullptr;
}

const monster *get_single_unit_of_local_team()
{
    const monster *it = get_single_unit();
    return it && it->team == get_local_team_index() ? it : nullptr;
}

void append_to_list(std::string &list, const std::string &text)
{
    if (!list.empty())
        list += ", ";
    list += text;
}

std::string describe_unit(const monster &it)
{
    std::string text = std::string("(") + get_monster_definition_name(it.definition, 1) + ")";
    const player *owner = players.get(it.player);
    const bool needs_no_owner =
        it.player == get_local_player_index() || (game_has_option(option_campaign) && (it.team == 1 || it.team == 2));
    if (owner && !needs_no_owner)
        text += std::string(" ") + owner->appearance.player_name;
    return text;
}

unit_picture get_unit_picture(const monster &it, int16_t sequence)
{
    const unit_definition *unit = unit_definitions.get(it.unit_definition);
    const monster_definition *definition = get_definition_of(it);
    const collection_reference_definition *reference =
        unit ? collection_reference_definitions.get(unit->collection_reference) : nullptr;
    if (!definition || !reference)
        return {};
    const int16_t permutation = find_collection_reference_permutation(unit->collection_reference, get_body(it).shading_table);
    return {reference->collection, definition->sequences[sequence], 0, reference->hue_values[permutation]};
}

int16_t find_commonest_unit() // one of that kind; NONE
{
    const std::span<const int16_t> units = get_selection().get();
    int16_t found = NONE;
    int64_t most = 0;
    for (int16_t unit : units) {
        const int64_t count = std::count_if(units.begin(), units.end(),
            [&](int16_t other) { return monsters[other].unit_definition == monsters[unit].unit_definition; });
        if (count > most) {
            most = count;
            found = unit;
        }
    }
    return found;
}

} // namespace

std::string get_selection_description()
{
    if (const monster *it = get_single_unit())
        return describe_unit(*it);
    int32_t counts[256] = {}; // by definition
    for (int16_t unit : get_selection().get())
        ++counts[static_cast<uint8_t>(monsters[unit].definition)];
    std::string text;
    for (int16_t definition = 0; definition < 256; ++definition)
        if (const int32_t count = counts[definition])
            append_to_list(
                text, std::to_string(count) + " " + get_monster_definition_name(definition, static_cast<int16_t>(count)));
    return text;
}

std::string get_selection_names()
{
    if (const monster *it = get_single_unit()) {
        const monster_definition *definition = get_definition_of(*it);
        const int32_t count = definition ? get_string_list_count(definition->flavor_list) : 0;
        return count ? get_string_from_list(definition->flavor_list, std::max<int32_t>(it->name_index, 0) % count) : "";
    }
    std::string text;
    for (int16_t unit : get_selection().get())
        if (const char *name = get_monster_name(unit); name[0])
            append_to_list(text, name);
    return text.empty() ? text : text + ".";
}

std::string get_single_selection_name() { return get_single_unit() ? get_monster_name(get_selection().units[0]) : ""; }

int16_t get_single_selection_name_index()
{
    const selection_list &selection = get_selection();
    return selection.count ? monsters[selection.units[0]].name_index : NONE;
}

unit_picture get_selection_portrait()
{
    const int16_t unit = find_commonest_unit();
    return unit == NONE ? unit_picture{} : get_unit_picture(monsters[unit], sequence_head_shots);
}

unit_picture get_single_selection_counter()
{
    const monster *it = get_single_unit_of_local_team();
    if (!it || it->ammunition <= 0)
        return {};
    unit_picture picture = get_unit_picture(*it, sequence_ammunition_icon);
    picture.number = it->ammunition;
    return picture;
}

unit_picture get_single_selection_carried()
{
    const monster *it = get_single_unit_of_local_team();
    const object *carried = it ? objects.get(it->carried_object) : nullptr;
    if (!carried)
        return {};
    const artifact_definition *artifact =
        it->carried_artifact == NONE ? nullptr : get_artifact_definition(it->carried_artifact);
    if (!artifact)
        return get_unit_picture(*it, sequence_ammunition_icon);
    return {artifact->collection, artifact->sequences[0], carried->charges == 255 ? int16_t{0} : int16_t{carried->charges}, {}};
}

unit_record get_single_selection_details()
{
    const monster *it = get_single_unit();
    const monster_definition *definition = it ? get_definition_of(*it) : nullptr;
    return definition ? unit_record{it->experience, it->carried_byte, definition->allegiance} : unit_record{};
}

} // namespace vask
