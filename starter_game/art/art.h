// The tags of the starter game's art, for those that refer to them.
#pragma once

#include "cseries/byte_swapping.h"
#include "starter_game/art/buildings.h"
#include "starter_game/art/creatures.h"
#include "starter_game/art/effects.h"
#include "starter_game/art/figures.h"
#include "starter_game/art/trees.h"
#include "starter_game/cast.h"

#include <future>

namespace starter_game {

using vask::operator""_tag;

// The collection, and its collection reference in the colours of each of the two armies that has such a figure.
struct figure_art {
    vask::tag collection, references[2];
    const char *name;
};
constexpr figure_art figure_arts[number_of_figure_kinds] = {
    {"swor"_tag, {"swo1"_tag, "swo2"_tag}, "swordsman"},
    {"bowm"_tag, {"bow1"_tag, "bow2"_tag}, "bowman"},
    {"bomb"_tag, {"bom1"_tag, "bom2"_tag}, "bomb thrower"},
    {"heal"_tag, {"hea1"_tag, "hea2"_tag}, "healer"},
    {"guid"_tag, {guide_unit, vask::no_tag}, "guide"},
    {"port"_tag, {porter_unit, vask::no_tag}, "porter"},
    {"boy "_tag, {runner_unit, vask::no_tag}, "runner"},
    {"vill"_tag, {villager_unit, vask::no_tag}, "villager"},
    {"powd"_tag, {vask::no_tag, powder_carrier_unit}, "powder carrier"},
    {"loot"_tag, {vask::no_tag, looter_unit}, "looter"},
    {"capt"_tag, {vask::no_tag, captain_unit}, "captain"},
};

struct named_code {
    vask::tag code;
    const char *name;
};

// Each code names a collection and its collection reference.
constexpr named_code creature_arts[number_of_creature_kinds] = {
    {hen_unit, "hen"}, {deer_unit, "deer"}, {crow_unit, "crow"}, {straw_unit, "straw figure"}};

// Each code names a geometry and a model.
constexpr named_code building_arts[number_of_building_kinds] = {
    {"cott"_tag, "cottage"},
    {"long"_tag, "long house"},
    {"towe"_tag, "tower"},
    {"brid"_tag, "bridge"},
    {gate_post_model, "gate post"},
    {beacon_model, "beacon"},
    {stockade_model, "stockade"},
};

// Each code names a collection and its collection reference.
constexpr vask::tag scenery_art = "scen"_tag;
constexpr vask::tag effect_art = "effe"_tag;
constexpr vask::tag pennant_art = "penn"_tag;
constexpr vask::tag building_surface_art = "buil"_tag;

// The pictures take their time, so all are drawn at once.
struct art_in_work {
    std::future<vask::collection_contents> figures[number_of_figure_kinds], creatures[number_of_creature_kinds], scenery,
        effects, pennants, buildings;
};
art_in_work start_drawing_art();
bool write_art_tags(art_in_work &art); // into the open tag store

// A new local tag with this data; what was there is replaced.
bool write_tag(vask::tag group, vask::tag code, const char *name, int16_t version, const std::vector<uint8_t> &data);
bool write_collection(vask::tag code, const char *name, const vask::collection_contents &contents);

// For what goes with a tag: the same code but for its last letter.
constexpr vask::tag change_last_letter(vask::tag code, char letter)
{
    return (code & 0xFFFFFF00) | static_cast<uint8_t>(letter);
}

// The stored form of a definition that has no further data.
template <class group_type, class record> std::vector<uint8_t> encode_definition(const group_type &group, record definition)
{
    vask::byte_swap_data(*group.byte_order, &definition);
    const auto *bytes = reinterpret_cast<const uint8_t *>(&definition);
    return {bytes, bytes + sizeof(definition)};
}

} // namespace starter_game
