#include "starter_game/art/art.h"

#include "simulation/world/collection_references.h"
#include "simulation/world/model_animations.h"
#include "starter_game/art/pennants.h"
#include "starter_game/art/sprites.h"
#include "tag_files/local_tags.h"

#include <algorithm>

namespace starter_game {

using namespace vask;

namespace {

struct army_colors {
    rgb_color primary, secondary;
};
constexpr army_colors armies[2] = {
    {{0x3000, 0x5800, 0xFFFF, 0}, {0xFFFF, 0xD000, 0x3000, 0}},
    {{0xF000, 0x2000, 0x1800, 0}, {0x5000, 0x4800, 0x5800, 0}},
};

constexpr army_colors nobody = {{0xE000, 0xE000, 0xD800, 0}, {0x9000, 0x9000, 0x9000, 0}};

bool write_reference(tag code, const char *name, tag collection, const army_colors *colors = nullptr)
{
    collection_reference_definition reference = get_default_collection_reference();
    reference.collection_tag = collection;
    reference.permutation_count = 1;
    reference.tint_color.flags = color_uses_global_tint;
    std::ranges::fill(reference.hue_values[0], rgb_color{0, 0, 0, color_leaves_hue_unchanged});
    if (colors) {
        reference.hue_values[0][primary_hue] = colors->primary;
        reference.hue_values[0][secondary_hue] = colors->secondary;
    }
    return write_tag("core"_tag, code, name, 1, encode_definition(collection_reference_definitions, reference));
}

collection_contents mark_use(collection_contents contents, collection_flags use)
{
    contents.flags |= use;
    return contents;
}

// What the editor's lists of tags are filtered by: a reference's collection, the flags of a sound or a collection.
uint32_t get_user_data(tag group, const std::vector<uint8_t> &data)
{
    if (group == collection_group)
        return read_big_endian_32(&data[offsetof(collection_definition, flags)]);
    return group == "core"_tag || group == "soun"_tag ? read_big_endian_32(data.data()) : 0;
}

bool write_figure(figure_kind kind, const collection_contents &drawn)
{
    const figure_art &art = figure_arts[kind];
    for (int32_t army = 0; army < 2; ++army) {
        const std::string name = std::string(art.name) + (army ? " 2" : " 1");
        if (art.references[army] != no_tag &&
            !write_reference(art.references[army], name.c_str(), art.collection, &armies[army]))
            return false;
    }
    return write_collection(art.collection, art.name, drawn);
}

bool write_creature(const named_code &art, const collection_contents &drawn)
{
    return write_collection(art.code, art.name, drawn) && write_reference(art.code, art.name, art.code, &armies[1]);
}

bool write_model(const named_code &art, const building_tags &data)
{
    return write_tag("geom"_tag, art.code, art.name, 1, data.geometry) &&
        write_tag("mode"_tag, art.code, art.name, 4, data.model);
}

bool write_building(building_kind kind)
{
    return write_model(building_arts[kind], make_building(kind, building_arts[kind].code, building_surface_art));
}

bool write_palisade()
{
    model_animation_definition gate = get_default_model_animation_definition();
    gate.frame_count = palisade_frames;
    gate.ticks_per_frame = 3;
    gate.first_frame_sound_tag = "spli"_tag;
    for (int16_t frame = 0; frame < palisade_frames; ++frame) {
        const tag code = change_last_letter(palisade_animation, static_cast<char>('A' + frame));
        const std::string name = "palisade " + std::to_string(frame + 1);
        gate.frames[frame] = get_default_model_animation_frame();
        gate.frames[frame].model_tag = code;
        if (!write_model({code, name.c_str()}, make_palisade(frame, code, building_surface_art)))
            return false;
    }
    return write_tag("anim"_tag, palisade_animation, "palisade", 1, encode_definition(model_animation_definitions, gate));
}

} // namespace

bool write_tag(tag group, tag code, const char *name, int16_t version, const std::vector<uint8_t> &data)
{
    tag_identifier written = create_local_tag_with_subgroup(group, code, name, version);
    return written != no_tag_identifier && tag_file_write(written, 0, static_cast<uint32_t>(data.size()), data.data()) &&
        set_tag_user_data(written, get_user_data(group, data));
}

bool write_collection(tag code, const char *name, const collection_contents &contents)
{
    return write_tag(collection_group, code, name, collection_version, encode_collection(contents));
}

art_in_work start_drawing_art()
{
    art_in_work art;
    for (int32_t kind = 0; kind < number_of_figure_kinds; ++kind)
        art.figures[kind] = std::async(std::launch::async, make_figure_collection, static_cast<figure_kind>(kind));
    for (int32_t kind = 0; kind < number_of_creature_kinds; ++kind)
        art.creatures[kind] = std::async(std::launch::async, make_creature_collection, static_cast<creature_kind>(kind));
    art.scenery = std::async(std::launch::async, make_scenery_collection);
    art.effects = std::async(std::launch::async, make_effect_collection);
    art.pennants = std::async(std::launch::async, make_pennant_collection);
    art.buildings = std::async(std::launch::async, make_building_collection);
    return art;
}

bool write_art_tags(art_in_work &art)
{
    for (int32_t kind = 0; kind < number_of_figure_kinds; ++kind)
        if (!write_figure(static_cast<figure_kind>(kind), mark_use(art.figures[kind].get(), collection_holds_monsters)))
            return false;
    for (int32_t kind = 0; kind < number_of_creature_kinds; ++kind)
        if (!write_creature(creature_arts[kind], mark_use(art.creatures[kind].get(), collection_holds_monsters)))
            return false;
    for (int32_t kind = 0; kind < number_of_building_kinds; ++kind)
        if (!write_building(static_cast<building_kind>(kind)))
            return false;
    return write_palisade() &&
        write_collection(scenery_art, "scenery", mark_use(art.scenery.get(), collection_holds_scenery)) &&
        write_reference(scenery_art, "scenery", scenery_art) &&
        write_collection(effect_art, "effects", mark_use(art.effects.get(), collection_holds_projectiles)) &&
        write_reference(effect_art, "effects", effect_art) &&
        write_collection(pennant_art, "flags and sheep", art.pennants.get()) &&
        write_reference(pennant_art, "flags and sheep", pennant_art, &nobody) &&
        write_collection(building_surface_art, "buildings", art.buildings.get()) &&
        write_reference(building_surface_art, "buildings", building_surface_art);
}

} // namespace starter_game
